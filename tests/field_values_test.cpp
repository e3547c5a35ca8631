/*
 * Tests access to single fields by name, with values passed as text in both directions. Most tests
 * use a type made at run time with one field for each kind, and each test fills its own messages
 * of it. They cover conversion, refused writes, growth of repeated fields and its limit, buffers
 * that the caller must free, access to submessages and the listing of set fields. A recurring rule
 * is that a refused write leaves the message exactly as it was.
 */
#include <gtest/gtest.h>

#include <climits>
#include <memory>
#include <optional>

#include "made_type.h"
#include "message4c.h"
#include "morvento.1000.2000.pb.h"
#include "zodori.pb.h"

namespace {

using google::protobuf::Message;

MadeType& EveryType() {
  // Built once and kept until the program ends, so messages of this type can be made in every
  // test.
  static MadeType type({"optional int32 int32", "optional int64 int64", "optional uint32 uint32",
                        "optional uint64 uint64", "optional double double", "optional float float",
                        "optional bool bool", "optional Kind kind", "optional string string",
                        "optional bytes bytes", "optional Made made", "repeated int32 numbers",
                        "repeated Kind kinds", "repeated Made list"});
  return type;
}

// No value means that the read failed, which an unset field also causes. The text is copied by its
// length, so NUL bytes inside it survive, and the terminator is checked separately.
std::optional<std::string> Get(const Message& message, const char* name, int index = 0) {
  char* value = nullptr;
  uint32_t length = 0;
  if (GetFieldValue(&message, name, &value, &length, index) != 0) return std::nullopt;
  EXPECT_EQ(value[length], '\0');
  const std::string text(value, length);
  FreeBuffer(value);
  return text;
}

int Set(Message& message, const char* name, const std::string& value, int index = 0) {
  return SetFieldValue(&message, name, value.c_str(), static_cast<uint32_t>(value.size()), index);
}

TEST(FieldValues, AreReadAndWrittenAsText) {
  // Numbers are read up to the first character that does not fit, and text without any gives 0.
  // Values too large for 32 bits keep their low bits: 4294967295 becomes -1 as an int32,
  // 4294967297 becomes 1 as a uint32, and 4294967296 leaves 0, which is false for a bool. An enum
  // may be written by number but is read back by name.
  const struct {
    const char* name;
    std::string written;
    const char* read;
  } cases[] = {
      {"int32", "-5 apples", "-5"},
      {"int32", "4294967295", "-1"},
      {"int64", "-9223372036854775808", "-9223372036854775808"},
      {"uint32", "4294967297", "1"},
      {"uint64", "18446744073709551615", "18446744073709551615"},
      {"double", "1.5", "1.500000"},
      {"float", "1.5", "1.500000"},
      {"int32", "apples", "0"},
      {"bool", "TRUE", "1"},
      {"bool", "Yes", "1"},
      {"bool", "-1", "1"},
      {"bool", "4294967296", "0"},
      {"bool", "no", "0"},
      {"bool", "", "0"},
      {"kind", "SECOND", "SECOND"},
      {"kind", "3", "FIRST"},
      {"string", "abc", "abc"},
  };
  for (const auto& [name, written, read] : cases) {
    const auto message = EveryType().New();
    EXPECT_EQ(Get(*message, name), std::nullopt) << name;
    EXPECT_EQ(Set(*message, name, written), 0) << name << " " << written;
    EXPECT_EQ(Get(*message, name), read) << name << " " << written;
  }
}

TEST(FieldValues, AnEnumTakesOnlyItsOwnValues) {
  zodori::morvento::ExecSqlRequest request;
  EXPECT_EQ(Set(request, "stmt", "zodori.morvento.UPDATE"), 0);
  // A value needs its full name, so the bare "UPDATE" fails, and a value of another enum fails
  // even with its full name.
  for (const char* text :
       {"UPDATE", "zodori.morvento.EXECUTE_SQL_REQUEST", "15", "0", "UNKNOWN", ""}) {
    EXPECT_EQ(Set(request, "stmt", text), kFailed) << text;
  }
  EXPECT_EQ(Get(request, "stmt"), "zodori.morvento.UPDATE");
  // Protobuf reflection stores an unknown number for a closed enum among the unknown fields, so
  // this shows that none got that far.
  EXPECT_TRUE(request.unknown_fields().empty());
}

TEST(FieldValues, ARefusedWriteChangesNothing) {
  const auto message = EveryType().New();
  EXPECT_EQ(Set(*message, "nothing", "1"), kFailed);
  EXPECT_EQ(Set(*message, "made", "1"), kFailed);
  EXPECT_EQ(Set(*message, "numbers", "1", -1), kFailed);
  // An index of INT_MAX would need one element more than an int can count.
  EXPECT_EQ(Set(*message, "numbers", "1", INT_MAX), kFailed);
  // The value has to be checked before elements 0 and 1 are added, or they would remain after the
  // failure.
  EXPECT_EQ(Set(*message, "kinds", "UNKNOWN", 2), kFailed);
  EXPECT_EQ(SetFieldValue(message.get(), "string", nullptr, 0, 0), kFailed);
  // Even an empty or zero element would take up bytes, so 0 proves that none was added.
  EXPECT_EQ(message->ByteSizeLong(), 0u);
}

TEST(FieldValues, MissingElementsAreAddedWithDefaults) {
  const auto message = EveryType().New();
  // A repeated field without elements counts as missing, so the answer is an error and not 0.
  EXPECT_EQ(GetFieldSize(message.get(), "numbers"), kFailed);
  // Index 1 first adds a 0 at index 0. Index 3 then adds another at index 2, which gives 0, 8, 0,
  // 7. A missing enum element gets the first value of its enum.
  EXPECT_EQ(Set(*message, "numbers", "8", 1), 0);
  EXPECT_EQ(Set(*message, "numbers", "7", 3), 0);
  EXPECT_EQ(Set(*message, "kinds", "SECOND", 1), 0);
  EXPECT_EQ(message->ShortDebugString(),
            "numbers: 0 numbers: 8 numbers: 0 numbers: 7 kinds: FIRST kinds: SECOND");
  EXPECT_EQ(GetFieldSize(message.get(), "numbers"), 4);
  EXPECT_EQ(Get(*message, "numbers", 3), "7");
  EXPECT_EQ(Get(*message, "numbers", 4), std::nullopt);
  EXPECT_EQ(Get(*message, "numbers", -1), std::nullopt);
}

TEST(FieldValues, AWriteReachesOnlySoFarBeyondTheLastElement) {
  const struct {
    const char* way;
    const char* field;
    // Each way of writing is reduced to whether it succeeded, so one loop can hold them all to the
    // same limit.
    bool (*write)(Message& message, int index);
  } cases[] = {
      {"value", "numbers", [](Message& m, int i) { return Set(m, "numbers", "1", i) == 0; }},
      {"message", "list", [](Message& m, int i) { return MutableField(&m, "list", i) != nullptr; }},
      {"typed", "list",
       [](Message& m, int i) { return MutableFieldByName_v3(&m, "list", i) != nullptr; }},
      {"path", "list",
       [](Message& m, int i) {
         const std::string path = "list." + std::to_string(i) + ".int32";
         return SetFieldValueByFullName(&m, path.c_str(), "1", 1) == 0;
       }},
  };
  for (const auto& [way, field, write] : cases) {
    SCOPED_TRACE(way);
    const auto message = EveryType().New();
    // An index may lie at most 65536 beyond the current size. From size 0, 65536 is accepted and
    // makes 65537 elements; from there the limit is 131073, so 131074 is refused.
    EXPECT_FALSE(write(*message, 65537));
    EXPECT_EQ(message->ByteSizeLong(), 0u);
    EXPECT_TRUE(write(*message, 65536));
    EXPECT_FALSE(write(*message, 65537 + 65537));
    EXPECT_TRUE(write(*message, 65537));  // the reach counts from the field's end
    EXPECT_EQ(GetFieldSize(message.get(), field), 65538);
  }
}

TEST(FieldValues, TextsAreDeliveredWholeWhateverTheirLength) {
  const auto message = EveryType().New();
  // The empty text comes first: once written, it reads back as empty and not as missing. From 256
  // on, the texts no longer fit a buffer of 256 bytes with their terminator.
  for (const size_t length : {0, 255, 256, 5000}) {
    std::string bytes(length, 'x');
    if (length > 1) bytes[1] = '\0';
    EXPECT_EQ(Set(*message, "bytes", bytes), 0);
    EXPECT_EQ(Get(*message, "bytes"), bytes) << length;
  }
  // The given length decides, not the terminator: 3 of the 6 characters are stored.
  EXPECT_EQ(SetFieldValue(message.get(), "string", "abcdef", 3, 0), 0);
  EXPECT_EQ(Get(*message, "string"), "abc");
  EXPECT_EQ(Set(*message, "double", "1e300"), 0);
  // 1e300 has 301 digits before the point, so the text is 308 characters long.
  EXPECT_EQ(Get(*message, "double")->size(), 301 + strlen(".000000"));
}

TEST(FieldValues, AMessageFieldHasNoTextButABufferToFree) {
  zodori::SimpleResponse response;
  response.mutable_rc();
  char* value = nullptr;
  // The 5 shows that a failed read leaves the length alone, although it does set value to an empty
  // text that must be freed.
  uint32_t length = 5;
  EXPECT_EQ(GetFieldValue(&response, "rc", &value, &length, 0), kFailed);
  EXPECT_STREQ(value, "");
  EXPECT_EQ(length, 5u);
  FreeBuffer(value);
}

TEST(SubMessages, AreFoundWhenSetAndMadeWhenMissing) {
  const auto message = EveryType().New();
  EXPECT_EQ(GetField(message.get(), "made", 0), nullptr);
  void* made = MutableField(message.get(), "made", 5);  // a singular field ignores the index
  ASSERT_NE(made, nullptr);
  // For a singular field any index leads to the same submessage.
  EXPECT_EQ(GetField(message.get(), "made", 7), made);

  // Index 2 in an empty list makes three elements and returns the last.
  void* third = MutableField(message.get(), "list", 2);
  ASSERT_NE(third, nullptr);
  EXPECT_EQ(GetFieldSize(message.get(), "list"), 3);
  EXPECT_EQ(GetField(message.get(), "list", 2), third);
  EXPECT_EQ(GetField(message.get(), "list", 3), nullptr);
  EXPECT_EQ(GetFieldSize(message.get(), "made"), kWrongSize);

  EXPECT_EQ(MutableField(message.get(), "list", -1), nullptr);
  EXPECT_EQ(MutableField(message.get(), "list", INT_MAX), nullptr);
  EXPECT_EQ(MutableField(message.get(), "int32", 0), nullptr);
  EXPECT_EQ(MutableField(message.get(), "nothing", 0), nullptr);
}

TEST(FieldNames, AreListedInByteOrderAndOutliveTheMessage) {
  auto envelope = std::make_unique<zodori::ZodoriMessage>();
  envelope->mutable_head();
  envelope->mutable_body();
  void* names = EnumField(envelope.get());
  // The handle has its own copy of the names, so the message may go first.
  envelope.reset();
  // Null asks for the first name; after that, each call takes the name before the one it returns.
  const char* first = GetNextField(names, nullptr);
  EXPECT_STREQ(first, "body");
  const char* second = GetNextField(names, first);
  EXPECT_STREQ(second, "head");
  EXPECT_EQ(GetNextField(names, second), nullptr);
  // "c" would sort between the two names, but a name that is not in the list ends the walk instead
  // of leading to "head".
  EXPECT_EQ(GetNextField(names, "c"), nullptr);
  ReleaseEnumHandle(names);
}

}  // namespace
