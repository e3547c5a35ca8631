#include <dlfcn.h>
#include <gtest/gtest.h>
#include <zilo/machines.h>
#include <zilo/worker.h>

#include <cstring>

#include "machine_fixture.h"
#include "message_plug.h"

// The address sanitizer takes the variables that a plug shares with this library for an accident.
extern "C" const char* __asan_default_options() { return "detect_odr_violation=0"; }

namespace {

const message_plug_t table_at_load = g_sMessagePtr;
constexpr size_t kBasicSlots = 23;
constexpr size_t kSlots = 46;

// The functions in the table, without its leading member.
std::vector<void*> Functions(const message_plug_t& table) {
  std::vector<void*> functions(kSlots);
  memcpy(functions.data(), &table.NewMessage, kSlots * sizeof(void*));
  return functions;
}

std::string LibraryOf(const void* function) {
  Dl_info info;
  return dladdr(function, &info) != 0 ? info.dli_fname : "none";
}

bool IsLoaded(const char* path) {
  void* handle = dlopen(path, RTLD_NOW | RTLD_NOLOAD);
  if (handle != nullptr) dlclose(handle);
  return handle != nullptr;
}

class PlugTest : public MachineTest {
 protected:
  ~PlugTest() override {
    free_plug();
    init_plug();
    get_lasterror();
  }

  // This library's functions, whether a plug was ever loaded or not.
  const std::vector<void*> own_ = Functions(table_at_load);
};

TEST_F(PlugTest, TheTableHoldsWorkingFunctionsFromTheStart) {
  for (void* function : own_) EXPECT_NE(function, nullptr);
  EXPECT_EQ(table_at_load.pReserved, nullptr);
  EXPECT_EQ(own_[0], dlsym(RTLD_DEFAULT, "NewMessage"));
  EXPECT_EQ(own_[kSlots - 1], dlsym(RTLD_DEFAULT, "GetEnumValue_v3"));

  g_bInitFlag = false;
  DeleteMessage(nullptr);
  DeleteMessage(NewEmptyMessage());
  EXPECT_EQ(plug_handle(), &g_sMessagePtr);
  EXPECT_TRUE(g_bInitFlag);
  EXPECT_EQ(Functions(g_sMessagePtr), own_);
}

TEST_F(PlugTest, APlugServesAWholeRequest) {
  g_bInitFlag = false;
  ASSERT_EQ(load_plug(PARCEL_PLUG_PATH), 0) << get_lasterror();
  const std::vector<void*> functions = Functions(*plug_handle());
  for (size_t slot = 0; slot < kSlots; ++slot) {
    EXPECT_EQ(LibraryOf(functions[slot]) == PARCEL_PLUG_PATH, slot < kBasicSlots) << slot;
  }
  const message_plug_t& plug = *plug_handle();

  // The request, as its sender builds it.
  void* request =
      plug.NewMessage(nullptr, 5, "session", plug.GetEnumValue("zodori.vostrelo.MY_ECHO_REQUEST"),
                      0, false, 1, 2, nullptr, nullptr, nullptr);
  void* echo = plug.MutableField(plug.MutableField(request, "body", 0), "my_echo_request", 0);
  EXPECT_EQ(plug.SetFieldValue(echo, "id", "1", 1, 0), 0);
  EXPECT_EQ(plug.SetFieldValueByFullName(request, "body.my_echo_request.name", "ping", 4), 0);
  char* frame = nullptr;
  const int length = plug.EncodeMessage(request, &frame, 0);
  EXPECT_EQ(length, plug.ByteSize(request) + 4);
  plug.ReleaseMessage(request);

  // The same, as its receiver reads it.
  EXPECT_EQ(plug.IsComplete(frame, length), length);
  EXPECT_EQ(plug.IsZodoriMessage(frame, length), 1);
  void* received = nullptr;
  ASSERT_EQ(plug.DecodeMessage(&received, frame, length), length);
  plug.FreeBuffer(frame);

  const void* body = plug.GetField(received, "body", 0);
  void* names = plug.EnumField(body);
  const char* payload = plug.GetNextField(names, nullptr);
  EXPECT_STREQ(payload, "my_echo_request");
  EXPECT_EQ(plug.GetFieldSize(body, payload), -100);
  EXPECT_EQ(plug.GetFieldSizeByFullName(received, "body.my_echo_request.no_such_field"), -1);
  plug.ReleaseEnumHandle(names);

  char* text = nullptr;
  uint32_t text_length = 0;
  EXPECT_EQ(
      plug.GetFieldValueByFullName(received, "body.my_echo_request.name", &text, &text_length), 0);
  EXPECT_STREQ(text, "ping");
  plug.FreeBuffer(text);
  EXPECT_EQ(
      plug.GetFieldValue(plug.GetField(received, "head", 0), "flow_no", &text, &text_length, 0), 0);
  EXPECT_STREQ(text, "5");
  plug.FreeBuffer(text);

  // The answer.
  void* response =
      plug.MakeResponse(received, zodori::vostrelo::MY_ECHO_RESPONSE, plug.NewEmptyMessage());
  plug.DebugString(response, &text);
  EXPECT_NE(strstr(text, "flow_no: 5"), nullptr) << text;
  plug.FreeBuffer(text);
  plug.ReleaseMessage(response);
  DeleteMessage(received);
}

TEST_F(PlugTest, MachinesUseThePlugThatWasLoadedBeforeThem) {
  g_bInitFlag = false;
  ASSERT_EQ(load_plug(PARCEL_PLUG_PATH), 0) << get_lasterror();
  const EchoMachine first;
  EXPECT_EQ(LibraryOf(Functions(g_sMessagePtr)[0]), PARCEL_PLUG_PATH);
  machine_.SendSql("10.0.0.5", 3306, "db", "SELECT %d", 1);
  EXPECT_EQ(Decode(Sent(FrameQueue::OutProcess()).bytes).head().message_type(), 1000);

  EXPECT_EQ(init_plug(), 0);
  EXPECT_EQ(Functions(g_sMessagePtr), own_);
  EXPECT_TRUE(IsLoaded(PARCEL_PLUG_PATH));
}

TEST_F(PlugTest, TheWorkerGivesAnEnvelopeBackToThePlugThatMadeIt) {
  static int released;
  released = 0;
  plug_handle()->ReleaseMessage = [](void* message) {
    ++released;
    ReleaseMessage(message);
  };
  const StateMachine* waiting = MachinePool::Instance().Add(std::make_unique<EchoMachine>());
  EXPECT_TRUE(
      Worker::Receive({}, Frame(Echo(zodori::vostrelo::MY_ECHO_RESPONSE, waiting->m_uiMachineId))));
  EXPECT_EQ(released, 1);
}

TEST_F(PlugTest, APlugLeavesTheProcessAsItWas) {
  load_plug("/no/such/plug");
  const std::string error = get_lasterror();
  MachineUtil::m_vecRoutings.assign(3, {60, false, 0, 0, nullptr});
  const auto* routines = MachineUtil::m_vecRoutings.data();
  iFlowno = 5000;
  for (int round = 0; round < 2; ++round) {
    ASSERT_EQ(load_plug(PARCEL_PLUG_PATH), 0) << get_lasterror();
    // Reaches past the basic slots, as a host may.
    void** last_slot = reinterpret_cast<void**>(&g_sMessagePtr.GetEnumValue_v3);
    EXPECT_EQ(mapping_function(last_slot, "GetEnumValue_v3"), 0);
    EXPECT_EQ(free_plug(), 0);
    EXPECT_FALSE(IsLoaded(PARCEL_PLUG_PATH));
    EXPECT_EQ(g_pSOHandle, nullptr);
    EXPECT_EQ(Functions(g_sMessagePtr), own_);
  }
  EXPECT_EQ(MachineUtil::m_vecRoutings.size(), 3u);
  EXPECT_EQ(MachineUtil::m_vecRoutings.data(), routines);
  MachineUtil::m_vecRoutings.clear();
  EXPECT_EQ(g_strErrorMessage, error);
  EXPECT_EQ(iFlowno, 5000u);
}

TEST_F(PlugTest, AFileThatIsNoPlugIsRefused) {
  const struct {
    const char* path;
    const char* error;
  } files[] = {
      {nullptr, "path"},
      {"", "path"},
      {"/no/such/plug", "/no/such/plug"},
      {HALF_PLUG_PATH, "ByteSize"},
  };
  for (const auto& file : files) {
    SCOPED_TRACE(file.error);
    ASSERT_EQ(load_plug(PARCEL_PLUG_PATH), 0);
    EXPECT_EQ(load_plug(file.path), -1);
    EXPECT_EQ(g_pSOHandle, nullptr);
    EXPECT_EQ(Functions(g_sMessagePtr), own_);
    EXPECT_NE(strstr(get_lasterror(), file.error), nullptr) << g_strErrorMessage;
    EXPECT_STREQ(get_lasterror(), "");
  }
}

TEST_F(PlugTest, ASlotKeepsItsFunctionWhenThePlugHasNone) {
  void* slot = this;
  EXPECT_EQ(mapping_function(&slot, "NewMessage"), -1);  // no plug is open
  ASSERT_EQ(load_plug(PARCEL_PLUG_PATH), 0);
  EXPECT_EQ(mapping_function(&slot, "NoSuchFunction"), -1);
  EXPECT_NE(strstr(get_lasterror(), "NoSuchFunction"), nullptr);
  EXPECT_EQ(slot, this);
}

}  // namespace
