/*
 * Tests reading, writing and sizing fields through dotted paths that start at an outer message. A
 * write creates the messages and elements on its way, so the tests also check that a refused path
 * leaves nothing behind, that huge indexes do not wrap around, and that nesting stops where a
 * decoder would. The last tests cover the step "ext", which is a namespace marker unless the
 * message has a field of that name.
 */
#include <gtest/gtest.h>

#include "made_type.h"
#include "message4c.h"
#include "morvento.1000.2000.pb.h"
#include "zodori.pb.h"

namespace {

int Set(google::protobuf::Message& message, const char* path, const std::string& value) {
  return SetFieldValueByFullName(&message, path, value.c_str(),
                                 static_cast<uint32_t>(value.size()));
}

TEST(FieldPaths, ReachFieldsThroughMessagesElementsAndExtensions) {
  zodori::ZodoriMessage envelope;
  EXPECT_EQ(Set(envelope, "head.message_type", "1001"), 0);
  // Index 1 makes two rows, and index 2 makes three columns in the second row, of which the last
  // gets the value.
  const char* path = "body.execute_sql_response.rows.1.column.2";
  EXPECT_EQ(Set(envelope, path, "x"), 0);
  const auto& response = envelope.body().GetExtension(zodori::morvento::execute_sql_response);
  EXPECT_EQ(response.ShortDebugString(),
            "rows { } rows { column: \"\" column: \"\" column: \"x\" }");

  char* value = nullptr;
  uint32_t length = 0;
  ASSERT_EQ(GetFieldValueByFullName(&envelope, path, &value, &length), 0);
  EXPECT_STREQ(value, "x");
  FreeBuffer(value);
  EXPECT_EQ(GetFieldSizeByFullName(&envelope, "body.execute_sql_response.rows"), 2);
  // A singular field is told apart from a missing one by its own error code.
  EXPECT_EQ(GetFieldSizeByFullName(&envelope, "head.message_type"), kWrongSize);
}

TEST(FieldPaths, PathsThatLeadNowhereAreRefused) {
  zodori::ZodoriMessage envelope;
  // With flow_no set, "head.flow_no.x" tries to go on through a scalar that exists, and the
  // comparison below starts from a message that is not empty.
  envelope.mutable_head()->set_flow_no(1);
  const std::string before = envelope.DebugString();
  // "" and "." contain no step. TranslateName aborts on such a path, but these functions have to
  // return an error.
  for (const char* path : {"", ".", "nothing", "nothing.flow_no", "head.nothing", "head.flow_no.x",
                           "head", "7.flow_no"}) {
    char* value = nullptr;
    uint32_t length = 0;
    EXPECT_EQ(Set(envelope, path, "2"), kFailed) << path;
    EXPECT_EQ(GetFieldValueByFullName(&envelope, path, &value, &length), kFailed) << path;
    // A failed read may still have allocated an empty text, as it does for a message field.
    FreeBuffer(value);
    // The code may be kFailed or, for the singular "head", kWrongSize; both are negative.
    EXPECT_LT(GetFieldSizeByFullName(&envelope, path), 0) << path;
  }
  EXPECT_EQ(envelope.DebugString(), before);
}

TEST(FieldPaths, AnIndexTooLargeForAnIntReachesNoElement) {
  zodori::HeartBeatRequest request;
  request.add_payload("first");
  request.add_payload("second");
  char* value = nullptr;
  uint32_t length = 0;
  // 4294967297 is 2^32 + 1. Cut to 32 bits it would be 1 and hit "second".
  EXPECT_EQ(Set(request, "payload.4294967297", "x"), kFailed);
  EXPECT_EQ(GetFieldValueByFullName(&request, "payload.4294967297", &value, &length), kFailed);
  EXPECT_EQ(request.payload_size(), 2);
}

TEST(FieldPaths, AWriteGoesNoDeeperThanAPeerCanDecode) {
  MadeType tree({"repeated Made tree", "optional string name"});
  MadeType with_ext({"optional Made ext", "optional string name"});
  // Protobuf parsers by default accept 100 nested messages, so 100 levels are written and 101
  // refused. In the type without a field ext, "ext.any." and the index 0 add nothing to the depth;
  // where ext is a real field, each one is a level.
  const struct {
    MadeType& type;
    const char* level;
    int levels;
    int result;
  } cases[] = {
      {tree, "tree.", 100, 0},
      {tree, "tree.", 101, kFailed},
      {tree, "tree.", 100000, kFailed},
      {tree, "ext.any.tree.0.", 100, 0},  // namespaces and indexes are no levels
      {tree, "ext.any.tree.0.", 101, kFailed},
      {with_ext, "ext.", 101, kFailed},
  };
  for (const auto& [type, level, levels, result] : cases) {
    SCOPED_TRACE(level + std::to_string(levels));
    std::string path;
    for (int i = 0; i < levels; ++i) path += level;
    const auto message = type.New();
    ASSERT_EQ(Set(*message, (path + "name").c_str(), "x"), result);
    const std::string bytes = message->SerializeAsString();
    // A refused write must not leave the upper levels behind, and whatever was written must parse
    // again.
    EXPECT_EQ(bytes.empty(), result == kFailed);
    EXPECT_TRUE(type.New()->ParseFromString(bytes));
  }
}

// The word after ext is a namespace only if a further step follows. In "ext.db" the last step is
// the field itself; in "ext.nothing.db" the namespace has no effect, because db is not an
// extension. A path that ends in ext names no field and fails.
TEST(FieldPaths, AStepExtNamesTheNextStepsNamespace) {
  const struct {
    const char* path;
    int result;
  } cases[] = {
      {"body.ext.morvento.execute_sql_request.db", 0},
      {"body.ext.vostrelo.execute_sql_request.db", kFailed},
      {"ext.nothing.body.execute_sql_request.db", 0},  // fields that are no extensions have none
      {"body.execute_sql_request.ext.db", 0},
      {"body.execute_sql_request.ext.nothing.db", 0},
      {"body.execute_sql_request.ext", kFailed},
  };
  for (const auto& [path, result] : cases) {
    zodori::ZodoriMessage envelope;
    EXPECT_EQ(Set(envelope, path, "users"), result) << path;
    EXPECT_EQ(envelope.body().GetExtension(zodori::morvento::execute_sql_request).db(),
              result == 0 ? "users" : "")
        << path;
  }
}

TEST(FieldPaths, AFieldNamedExtIsAFieldLikeOthers) {
  // Were ext taken as a marker here, "ext.entry.name" would lead to the outer entry; the expected
  // text has it inside ext.
  MadeType type({"optional Made ext", "optional Made entry", "optional string name"});
  const auto message = type.New();
  EXPECT_EQ(Set(*message, "ext.name", "a"), 0);
  EXPECT_EQ(Set(*message, "ext.entry.name", "b"), 0);
  EXPECT_EQ(message->ShortDebugString(), "ext { entry { name: \"b\" } name: \"a\" }");
}

}  // namespace
