// Where the schema departs from its own habits. Peers rely on these numbers and defaults as they
// are, however much they look like slips of the keyboard.
#include <google/protobuf/descriptor.h>
#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "message4c.h"

namespace {

using google::protobuf::DescriptorPool;

std::unique_ptr<void, void (*)(void*)> New(const std::string& type) {
  return {NewEmptyMessageWithName(("zodori." + type).c_str()), ReleaseMessage};
}

TEST(SchemaExceptions, AnExtensionCanHaveAnotherNumberThanItsMessageType) {
  const struct {
    const char* package;
    const char* extension;
    int number;
    const char* message_type;
    int id;
  } cases[] = {
      // a digit too few or too many
      {"ombrisk", "sync_replace_kv_request", 10362, "SYNC_REPLACE_KV_REQUEST", 103562},
      {"linderk", "access_describe_volume_response", 31009, "ACCESS_DESCRIBE_VOLUME_RESPONSE",
       310009},
      {"vavozir", "free_fpga_request", 1535560, "FREE_FPGA_REQUEST", 153560},
      {"plessik", "recycle_allocate_task_response", 1488803, "RECYCLE_ALLOCATE_TASK_RESPONSE",
       148803},
      {"raruzir", "create_trans_migrate_task_request", 3203886, "CREATE_TRANS_MIGRATE_TASK_REQUEST",
       320386},
      {"vantiro", "ombrisk_access_restart_group_response", 200209,
       "OMBRISK_ACCESS_RESTART_GROUP_RESPONSE", 20209},
      {"zentrak", "scale_up_vm_request", 17042, "SCALE_UP_VM_REQUEST", 170742},
      {"rinfelt", "get_item_maps_request", 28227, "GET_ITEM_MAPS_REQUEST", 288227},
      // pairs that are crossed
      {"vavozir", "erase_vavozir_with_netdisk_request", 153160,
       "ERASE_VAVOZIR_WITH_NETDISK_REQUEST", 153162},
      {"vavozir", "reset_vavozir_password_with_netdisk_request", 153162,
       "RESET_VAVOZIR_PASSWORD_WITH_NETDISK_REQUEST", 153160},
      {"vorsalet", "vostrak_receive_cut_request", 162585, "VOSTRAK_RECEIVE_CUT_REQUEST", 162583},
      {"vorsalet", "vostrak_receive_cut_primary_request", 162583,
       "VOSTRAK_RECEIVE_CUT_PRIMARY_REQUEST", 162585},
      // a request numbered as another one's answer
      {"larneto", "report_stat_data_request", 14111, "REPORT_STAT_DATA_REQUEST", 14110},
      {"feltrim", "regenerate_ping_item_request", 133004, "REGENERATE_PING_ITEM_REQUEST", 133005},
      // numbers in another package's range
      {"vudoraz", "get_reclaimer_request", 341035, "GET_RECLAIMER_REQUEST", 321035},
      {"malvost", "set_nginx_ipmi_proxy_request", 120001, "SET_NGINX_IPMI_PROXY_REQUEST", 118008},
  };
  for (const auto& [package, extension, number, message_type, id] : cases) {
    const std::string scope = std::string("zodori.") + package + ".";
    const auto* found = DescriptorPool::generated_pool()->FindExtensionByName(scope + extension);
    ASSERT_NE(found, nullptr) << extension;
    EXPECT_EQ(found->number(), number) << extension;
    EXPECT_EQ(GetEnumValue((scope + message_type).c_str()), id) << message_type;
  }
}

TEST(SchemaExceptions, AnUnsetNumberCanReadAsAnother) {
  const struct {
    const char* type;
    const char* field;
    int64_t value;
  } cases[] = {
      {"vavozir.NicInfo", "queues", 1},
      {"vavozir.SetNicInfoRequest", "queues", 0},  // where that would change them
      {"sarnik.DBInfo", "port", 3306},
      {"raruzir.Snapshot", "version", 3},
      {"vozora.LogicalChunk", "block_size", 65536},
      {"drovakin.NetworkLayer", "netmask", 32},
      {"ombrisk.ListBackupRequest", "limit", 20},
      {"ombrisk.OmbriskGetResponse", "is_over", 1},
      {"plessik.OSDInfo", "in", 1},
      {"plessik.OSDStatResponse", "in", 0},
      {"plessik.IndexOperationBaseParam", "vnode_ring", -1},
      // enums whose first value isn't 0, or isn't the default
      {"fevaldo.WatchCallback", "event", -1},
      {"vantiro.VavozirRedisIns", "state", 1},
  };
  for (const auto& [type, field, value] : cases) {
    const auto message = New(type);
    ASSERT_NE(message, nullptr) << type;
    int64_t read = 0;
    EXPECT_EQ(GetIntValue_v3(message.get(), field, 0, &read), 0) << type;
    EXPECT_EQ(read, value) << type << "." << field;
  }
}

TEST(SchemaExceptions, AnUnsetTextCanReadAsAnother) {
  const struct {
    const char* type;
    const char* field;
    const char* value;
  } cases[] = {
      {"vavozir.GetSuitableResourceRequest", "migrate_type", "offline"},
      {"ombrisk.InfoRequest", "section", "default"},
      {"drovakin.AddTunnelRequest", "bind_port", "eth-0-49"},
  };
  for (const auto& [type, field, value] : cases) {
    const auto message = New(type);
    ASSERT_NE(message, nullptr) << type;
    char text[32];
    char* buffer = text;
    EXPECT_GE(GetStringValue_v3(message.get(), field, 0, &buffer, sizeof text), 0) << type;
    EXPECT_STREQ(text, value) << type;
  }
}

// Nearly every response has its result as field 10.
TEST(SchemaExceptions, TheResultOfSomeResponsesHasAnotherNumber) {
  const struct {
    const char* type;
    int number;
  } cases[] = {
      {"zentrak.ChangePasswordResponse", 1},          {"vudoraz.AddHostBlacklistResponse", 1},
      {"malvost.AllocatePMResourceResponse", 20},     {"vozora2.GetIopsResponse", 20},
      {"pirnak.CheckPirnakFreeResourceResponse", 20},
  };
  for (const auto& [type, number] : cases) {
    const auto message = New(type);
    ASSERT_NE(message, nullptr) << type;
    const auto* rc = GetFieldDescriptor(message.get(), "rc");
    ASSERT_NE(rc, nullptr) << type;
    EXPECT_EQ(rc->number(), number) << type;
  }
}

}  // namespace
