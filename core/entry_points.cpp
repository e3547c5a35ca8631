#include <google/protobuf/message.h>
#include <zilo/entry_points.h>
#include <zilo/log.h>
#include <zilo/machines.h>
#include <zilo/process.h>

#include <cstdlib>
#include <ctime>
#include <memory>
#include <optional>

#include "machine_util.h"
#include "message_plug.h"
#include "secret_fields.h"

namespace {

// Any peer can cause an error line, and a message's text can be a hundred times its frame.
constexpr size_t kMaxErrorText = 64 * 1024;

std::optional<int64_t> ReadNumber(const void* envelope, const char* path) {
  const message_plug_t* plug = plug_handle();
  char* text = nullptr;
  uint32_t length = 0;
  const int result = plug->GetFieldValueByFullName(envelope, path, &text, &length);
  const std::unique_ptr<char, void (*)(char*)> owner(text, plug->FreeBuffer);
  if (result != 0) return std::nullopt;
  return strtoll(text, nullptr, 10);
}

StateMachine* MachineFor(const void* envelope) {
  // A type that some service handles starts a new machine, whatever else the head says.
  if (const auto type = ReadNumber(envelope, "head.message_type")) {
    StateMachine* created = MachineFactory::Instance().NewMachine(static_cast<int>(*type));
    if (created != nullptr) {
      created->m_strOrigin = "from_proc_in";
      return created;
    }
  }
  // Anything else answers a waiting machine. A version 1 response still carries its id here.
  if (const auto id = ReadNumber(envelope, "head.source_entity")) {
    StateMachine* waiting = MachinePool::Instance().GetMachine(static_cast<uint32_t>(*id));
    if (waiting != nullptr) {
      waiting->m_strOrigin = "from_proc_out";
      return waiting;
    }
  }
  return nullptr;
}

int64_t SecondsNow() { return g_pNow != nullptr ? g_pNow->tv_sec : time(nullptr); }

bool IsDue(const MachineUtil::routing_machine_t& routine, int64_t now) {
  if (routine.bRunOnce && routine.iRunCount != 0) return false;
  return now - routine.tLastRun >= static_cast<int64_t>(routine.uiInterval);
}

}  // namespace

int MachineUtil::ProcessMessage(const InternalHead_t*, const char* frame, unsigned size,
                                void** message, void** machine) {
  const message_plug_t* plug = plug_handle();
  void* envelope = nullptr;
  if (plug->DecodeMessage(&envelope, frame, size) <= 0) {
    // The size alone: the bytes may hold an access token.
    if (LogTakes(Log::kError)) g_pLog->Error("Can't parse %u bytes machine", size);
    return -1;
  }
  StateMachine* found = MachineFor(envelope);
  if (found == nullptr) {
    if (LogTakes(Log::kError)) {
      const auto& unwanted = *static_cast<google::protobuf::Message*>(envelope);
      g_pLog->Error("Can't found machine for\n%s", MaskedText(unwanted, kMaxErrorText).c_str());
    }
    plug->ReleaseMessage(envelope);
    *message = nullptr;
    return -1;
  }
  *message = envelope;
  *machine = found;
  return 0;
}

int ProcessMessage(const InternalHead_t* connection, const char* frame, unsigned size,
                   void** message, void** machine) {
  return MachineUtil::ProcessMessage(connection, frame, size, message, machine);
}

int ProcessInternalMessage(int reply_id, void* envelope, void** machine) {
  const auto type = ReadNumber(envelope, "head.message_type");
  if (!type) return -1;
  if (g_pLog != nullptr) g_pLog->Debug("Recv new message:%d", static_cast<int>(*type));
  StateMachine* created = MachineFactory::Instance().NewMachine(static_cast<int>(*type));
  if (created == nullptr) return -1;
  created->m_iInternalReplyId = reply_id;
  *machine = created;
  return 0;
}

uintptr_t Routine(uintptr_t* result) {
  for (MachineUtil::routing_machine_t& routine : MachineUtil::m_vecRoutings) {
    const int64_t now = SecondsNow();
    if (!IsDue(routine, now)) continue;
    ++routine.iRunCount;
    routine.tLastRun = now;
    return *result = routine.pfnNewMachine();
  }
  return MachineUtil::m_vecRoutings.size();
}
