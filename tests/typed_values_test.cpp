#include "typed_values.h"

#include <google/protobuf/descriptor.h>
#include <gtest/gtest.h>

#include <memory>

#include "made_type.h"
#include "message4c.h"
#include "zodori.pb.h"

namespace {

using google::protobuf::FieldDescriptor;

class TypedValues : public testing::Test {
 protected:
  int64_t Int(const char* name) {
    int64_t value = -77;
    EXPECT_EQ(GetIntValue_v3(message.get(), name, 0, &value), 0) << name;
    return value;
  }

  MadeType type{{"optional int32 int32", "optional int64 int64", "optional uint32 uint32",
                 "optional uint64 uint64", "optional double double", "optional float float",
                 "optional bool bool", "optional Kind kind", "optional string string",
                 "optional Made made", "repeated int32 numbers", "repeated Made list"}};
  std::unique_ptr<google::protobuf::Message> message = type.New();
};

TEST_F(TypedValues, IntegersFitTheFieldsType) {
  const struct {
    const char* name;
    int64_t written;
    int64_t read;
  } cases[] = {
      {"int32", -5, -5},
      {"int32", int64_t{1} << 32, 0},
      {"int64", -5, -5},
      {"uint32", -1, 4294967295},
      {"uint64", -1, -1},
      {"bool", 2, 1},
      {"bool", int64_t{1} << 32, 1},
  };
  for (const auto& [name, written, read] : cases) {
    EXPECT_EQ(SetIntValue_v3(message.get(), name, 0, written), 0) << name;
    EXPECT_EQ(Int(name), read) << name;
  }
  uint64_t value = 0;
  EXPECT_EQ(SetUintValue_v3(message.get(), "uint64", 0, UINT64_MAX), 0);
  EXPECT_EQ(GetUintValue_v3(message.get(), "uint64", 0, &value), 0);
  EXPECT_EQ(value, UINT64_MAX);
}

TEST_F(TypedValues, DoublesServeBothFloatingTypes) {
  for (const char* name : {"double", "float"}) {
    double value = 0;
    EXPECT_EQ(SetDoubleValue_v3(message.get(), name, 0, 1.5), 0);
    EXPECT_EQ(GetDoubleValue_v3(message.get(), name, 0, &value), 0);
    EXPECT_EQ(value, 1.5);
  }
}

TEST_F(TypedValues, AFieldThatIsNotSetReadsAsItsDefault) {
  EXPECT_EQ(Int("int32"), 0);
  EXPECT_EQ(Int("kind"), 3);
  EXPECT_NE(GetFieldByName_v3(message.get(), "made", 0), nullptr);
  EXPECT_EQ(message->ByteSizeLong(), 0u);
}

TEST_F(TypedValues, AWriteThatDoesNotFitTheFieldFailsAndChangesNothing) {
  void* target = message.get();
  EXPECT_EQ(SetIntValue_v3(target, "kind", 0, 5), kFailed);
  EXPECT_EQ(SetStringValue_v3(target, "kind", 0, "SECOND", 0), kFailed);
  EXPECT_EQ(SetIntValue_v3(target, "double", 0, 1), kFailed);
  EXPECT_EQ(SetDoubleValue_v3(target, "int32", 0, 1), kFailed);
  EXPECT_EQ(SetStringValue_v3(target, "int32", 0, "1", 1), kFailed);
  EXPECT_EQ(SetStringValue_v3(target, "string", 0, nullptr, 1), kFailed);
  EXPECT_EQ(SetIntValue_v3(target, "made", 0, 1), kFailed);
  EXPECT_EQ(SetIntValue_v3(target, "nothing", 0, 1), kFailed);
  EXPECT_EQ(SetIntValue_v3(target, "int32", 1, 1), kFailed);
  EXPECT_EQ(SetIntValue_v3(target, "numbers", 0, 1), kFailed);
  EXPECT_EQ(MutableFieldByName_v3(target, "made", 1), nullptr);
  EXPECT_EQ(MutableFieldByName_v3(target, "list", -1), nullptr);
  EXPECT_EQ(message->ByteSizeLong(), 0u);
}

TEST_F(TypedValues, ElementsMustExistButMessagesAreMade) {
  SetFieldValue(message.get(), "numbers", "7", 0, 1);
  EXPECT_EQ(SetIntValue_v3(message.get(), "numbers", 1, 8), 0);
  EXPECT_EQ(SetIntValue_v3(message.get(), "numbers", 2, 9), kFailed);
  EXPECT_EQ(GetFieldByName_v3(message.get(), "list", 0), nullptr);
  void* second = MutableFieldByName_v3(message.get(), "list", 1);
  EXPECT_EQ(GetFieldByName_v3(message.get(), "list", 1), second);
  EXPECT_EQ(message->ShortDebugString(), "numbers: 0 numbers: 8 list { } list { }");
}

TEST_F(TypedValues, StringsAreCopiedWithTheirNul) {
  EXPECT_EQ(SetStringValue_v3(message.get(), "string", 0, "abc\0d", 0), 0);
  char* made = nullptr;
  EXPECT_EQ(GetStringValue_v3(message.get(), "string", 0, &made, 0), 3);
  EXPECT_STREQ(made, "abc");
  FreeBuffer(made);

  char given[] = "#####";
  char* buffer = given;
  EXPECT_EQ(GetStringValue_v3(message.get(), "string", 0, &buffer, 3), kWrongSize);
  EXPECT_STREQ(given, "#####");
  EXPECT_EQ(GetStringValue_v3(message.get(), "string", 0, &buffer, 4), 3);
  EXPECT_STREQ(given, "abc");

  EXPECT_EQ(SetStringValue_v3(message.get(), "string", 0, "ab\0cd", 5), 0);
  EXPECT_EQ(GetStringValue_v3(message.get(), "string", 0, &buffer, 6), 5);
  EXPECT_EQ(std::string(given, 6), std::string("ab\0cd\0", 6));
}

TEST_F(TypedValues, ConvertersRefuseAValueThatLacksWhatTheyNeed) {
  const char* const fields_by_type[] = {"",       "int32", "int64", "uint32", "uint64",
                                        "double", "float", "bool",  "kind",   "string"};
  double number = 0;
  value_struct only_double{nullptr, nullptr, &number, nullptr, nullptr};
  for (const auto& methods : ps) {
    const FieldDescriptor* field = &type.Field(fields_by_type[methods.type]);
    const bool takes_double = methods.type == FieldDescriptor::CPPTYPE_DOUBLE ||
                              methods.type == FieldDescriptor::CPPTYPE_FLOAT;
    const int result = takes_double ? 0 : kFailed;
    EXPECT_EQ(get_method(methods.type, message.get(), field, 0, &only_double), result);
    EXPECT_EQ(set_method(methods.type, message.get(), field, 0, &only_double), result);
    EXPECT_EQ(get_method(methods.type, message.get(), field, 0, nullptr), kFailed);
  }
  EXPECT_EQ(get_method(FieldDescriptor::CPPTYPE_MESSAGE, message.get(), &type.Field("made"), 0,
                       &only_double),
            kFailed);
}

}  // namespace
