// Short names that several service packages give to extensions of Body.
#include <google/protobuf/descriptor.pb.h>
#include <google/protobuf/text_format.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "message4c.h"
#include "zodori.pb.h"

namespace {

using google::protobuf::DescriptorPool;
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

// A process may load a schema of its own late, after names were looked up.
void LoadLateUnit() {
  google::protobuf::FileDescriptorProto file;
  google::protobuf::TextFormat::ParseFromString(
      "name: 'late.proto' package: 'late' dependency: 'zodori.proto'"
      "extension { name: 'delete_snapshot_request' number: 536870911 extendee: '.zodori.Body'"
      "            label: LABEL_OPTIONAL type: TYPE_MESSAGE type_name: '.zodori.IpAddress' }",
      &file);
  static const std::string bytes = file.SerializeAsString();
  DescriptorPool::InternalAddGeneratedFile(bytes.data(), static_cast<int>(bytes.size()));
  DescriptorPool::generated_pool()->FindFileByName(file.name());
}

TEST(SharedNamesDeathTest, AUnitLoadedLateIsFoundByItsNamespace) {
  const zodori::Body body;
  ASSERT_EQ(GetFieldDescriptorWithNS(&body, "late", "delete_snapshot_request"), nullptr);
  const auto find = [&] {  // in a process of its own, which alone keeps the unit
    LoadLateUnit();
    return GetFieldDescriptorWithNS(&body, "late", "delete_snapshot_request") != nullptr;
  };
  EXPECT_EXIT(exit(find() ? 0 : 1), testing::ExitedWithCode(0), "");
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
