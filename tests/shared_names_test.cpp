// Short names that several service packages give to extensions of Body.
#include <google/protobuf/descriptor.h>
#include <gtest/gtest.h>

#include "message4c.h"
#include "zodori.pb.h"

namespace {

using testing::internal::CaptureStdout;
using testing::internal::GetCapturedStdout;

TEST(SharedNames, TheNamespaceTextPicksThePackage) {
  const zodori::Body body;
  const struct {
    const char* name_space;
    const char* name;
    int number;
  } cases[] = {
      {nullptr, "delete_snapshot_request", 12110},  // the lowest of eight
      {"", "delete_snapshot_request", 12110},
      {"vavozir", "delete_snapshot_request", 153208},
      {"vozora", "delete_snapshot_request", 12110},
      {"vozora2", "delete_snapshot_request", 113024},
      {nullptr, "remove_raruzir_request", 154102},
      {"raruzir", "remove_raruzir_request", 320344},  // not the one that only has it in its name
  };
  for (const auto& [name_space, name, number] : cases) {
    const auto* field = GetFieldDescriptorWithNS(&body, name_space, name);
    ASSERT_NE(field, nullptr);
    EXPECT_EQ(field->number(), number) << (name_space != nullptr ? name_space : "NULL");
  }
}

TEST(SharedNames, APathPicksThePackageAsWell) {
  zodori::Body body;
  EXPECT_EQ(
      SetFieldValueByFullName(&body, "ext.vavozir.delete_snapshot_request.snapshot_id", "a", 1), 0);
  EXPECT_EQ(SetFieldValueByFullName(&body, "delete_snapshot_request.snapshot_id", "b", 1), 0);
  EXPECT_EQ(body.ShortDebugString(),
            "[zodori.vozora.delete_snapshot_request] { snapshot_id: \"b\" } "
            "[zodori.vavozir.delete_snapshot_request] { snapshot_id: \"a\" }");
}

TEST(SharedNames, TheTypedLookupReportsEachConflict) {
  const zodori::Body body;
  CaptureStdout();
  const auto* field = GetFieldDescriptor_v3(&body, "delete_snapshot_request");
  const std::string output = GetCapturedStdout();
  ASSERT_NE(field, nullptr);
  EXPECT_EQ(field->number(), 12110);
  std::string expected;
  for (int i = 0; i < 7; ++i) expected += "extension field delete_snapshot_request conflict\n";
  EXPECT_EQ(output, expected);
}

}  // namespace
