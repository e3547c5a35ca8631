/*
 * Tests how names given as text are resolved: fields of a message, with or without a namespace,
 * enum values by full name, and the steps of a dotted path. The field lookups differ in whether a
 * field must be set to be found, and the kind queries report through output pointers. No message
 * content is read here; the path cases pin down what TranslateName makes of numbers, empty steps
 * and overflow.
 */
#include <google/protobuf/descriptor.h>
#include <gtest/gtest.h>

#include "message4c.h"
#include "morvento.1000.2000.pb.h"
#include "zodori.pb.h"

namespace {

TEST(FieldLookup, ReadersSeeOnlyFieldsThatAreSet) {
  zodori::Body body;
  // The field is an extension of Body. It is declared but not set, so one lookup finds it and the
  // other does not.
  EXPECT_EQ(GetExistFieldDescriptor(&body, "execute_sql_request"), nullptr);
  ASSERT_NE(GetFieldDescriptor(&body, "execute_sql_request"), nullptr);
  EXPECT_EQ(GetExistFieldDescriptor_v3(&body, "execute_sql_request"), nullptr);
  // The v3 lookup does return a field of Body itself while it is unset; just the extension above
  // has to be present.
  EXPECT_NE(GetExistFieldDescriptor_v3(&body, "simple_response"), nullptr);

  // Asking for the mutable extension is enough to make it present, even with nothing in it.
  body.MutableExtension(zodori::morvento::execute_sql_request);
  EXPECT_EQ(GetExistFieldDescriptor(&body, "execute_sql_request"),
            GetFieldDescriptor(&body, "execute_sql_request"));
}

TEST(FieldLookup, ANamespaceIsSoughtInTheExtensionsPackage) {
  const zodori::Body body;
  const struct {
    const char* name_space;
    const char* name;
    bool found;
  } cases[] = {
      {nullptr, "execute_sql_request", true},    {"", "execute_sql_request", true},
      {"morvento", "execute_sql_request", true}, {"vostrelo", "execute_sql_request", false},
      {"sql", "execute_sql_request", false},  // that is in the name, not in the package
      {"vostrelo", "simple_response", true},  // fields of Body itself have no other namespace
      {nullptr, "no_such_request", false},
  };
  for (const auto& [name_space, name, found] : cases) {
    EXPECT_EQ(GetFieldDescriptorWithNS(&body, name_space, name) != nullptr, found)
        << (name_space != nullptr ? name_space : "NULL") << " " << name;
  }
}

TEST(FieldLookup, CheckChildTellsTheKindOfAField) {
  const zodori::HeartBeatResponse response;
  // -5 is no valid answer, so it shows whether an output was written; a failed lookup leaves all
  // three alone.
  int repeated = -5, is_message = -5, type = -5;
  EXPECT_EQ(CheckChild(&response, "nothing", &repeated, &is_message, &type), kFailed);
  EXPECT_EQ(StatFieldByName_v3(&response, "nothing", &repeated, &is_message, &type), nullptr);
  EXPECT_EQ(repeated, -5);

  EXPECT_EQ(CheckChild(&response, "payload", &repeated, &is_message, &type), 0);
  // The third number is protobuf's C++ type, where 9 is a string and 10 a message, not the
  // declared type, where a message is 11.
  EXPECT_EQ(std::vector({repeated, is_message, type}), std::vector({1, 0, 9}));
  EXPECT_NE(StatFieldByName_v3(&response, "rc", &repeated, &is_message, &type), nullptr);
  EXPECT_EQ(std::vector({repeated, is_message, type}), std::vector({0, 1, 10}));
  // A caller may pass null for outputs it does not want.
  EXPECT_EQ(CheckChildWithNS(&response, "", "rc", nullptr, nullptr, nullptr), 0);
}

TEST(EnumLookup, FindsValuesOfEveryUnitByFullName) {
  // In protobuf an enum value is named in the scope that encloses its enum, so the enum's own name
  // is not part of the full name. A result of -1 means not found.
  const struct {
    const char* name;
    int number;
  } cases[] = {
      {"zodori.morvento.EXECUTE_SQL_REQUEST", 1000},
      {"EXECUTE_SQL_REQUEST", -1},
      {"zodori.reserved.ENDING_ID", 10000000},
      {"zodori.RESOURCE_TYPE_EIP", 10},
      {"google.protobuf.FieldDescriptorProto.TYPE_INT64", 3},  // declared within a message
      {"", -1},
  };
  for (const auto& [name, number] : cases) {
    EXPECT_EQ(GetEnumValue(name), number) << name;
    EXPECT_EQ(GetEnumValue_v3(name), number) << name;
  }
}

TEST(Path, SplitsIntoStepsWithIndexes) {
  // A number behind a name is that step's index, and without one the index is 0. In "a.2.3" the 2
  // belongs to a, so 3 becomes a name, as does a number at the start. "-1" does not begin with a
  // digit and is a name too. Empty steps are dropped, and an index beyond the range of int becomes
  // -1.
  const struct {
    const char* path;
    std::vector<std::pair<std::string, int>> steps;
  } cases[] = {
      {"head.message_type", {{"head", 0}, {"message_type", 0}}},
      {"body.list.2.name", {{"body", 0}, {"list", 2}, {"name", 0}}},
      {"a.2.3", {{"a", 2}, {"3", 0}}},
      {"a.-1", {{"a", 0}, {"-1", 0}}},
      {"7.a", {{"7", 0}, {"a", 0}}},
      {"a.2x", {{"a", 2}}},
      {".a..b.", {{"a", 0}, {"b", 0}}},
      {"a.2147483647", {{"a", 2147483647}}},
      {"a.4294967298", {{"a", -1}}},  // 2 in its low 32 bits
      {"a.99999999999999999999", {{"a", -1}}},
  };
  for (const auto& [path, expected] : cases) {
    std::vector<sub_name_t> steps;
    TranslateName(path, steps);
    std::vector<std::pair<std::string, int>> found;
    for (const auto& step : steps) found.emplace_back(step.strName, step.iIndex);
    EXPECT_EQ(found, expected) << path;
  }
  // TranslateName appends without clearing: two steps from the first call and one from the second.
  std::vector<sub_name_t> steps;
  TranslateName("a.b", steps);
  TranslateName("c", steps);
  EXPECT_EQ(steps.size(), 3u);
}

TEST(PathDeathTest, NeedsAStep) {
  std::vector<sub_name_t> steps;
  // The text is a regular expression matched against the child process's error output, hence the
  // escaped parentheses.
  EXPECT_DEATH(TranslateName("", steps), "vecSubNameString.size\\(\\) >= 1");
}

}  // namespace
