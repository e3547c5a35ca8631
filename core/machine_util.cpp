#include "machine_util.h"

#include <arpa/inet.h>
#include <google/protobuf/message.h>
#include <zilo/log.h>

#include <cstdlib>

#include "message_plug.h"
#include "secret_fields.h"

namespace {

constexpr uint32_t kFirstFlowno = 1024;

// Any message may come, so it is never taken for an envelope here.
std::string LogText(const void* message) {
  return MaskedText(*static_cast<const google::protobuf::Message*>(message));
}

}  // namespace

uint32_t iFlowno = kFirstFlowno;

MachineUtil::MachineUtil()
    : m_pBuffer(new char[kFirstBufferSize]), m_iBufferSize(kFirstBufferSize) {
  plug_handle();
}

void MachineUtil::Dump(int) {}

int MachineUtil::Timeout(bool) { return kFinished; }

int MachineUtil::StateMachineType() { abort(); }

const char* MachineUtil::MachineName() { return "MachineUtil"; }

void MachineUtil::PreTranslate(InternalHead_t* connection, void* message) {
  if (connection == nullptr || message == nullptr || !Traces()) return;
  Trace(m_uiMachineId, m_strOrigin.c_str(), inet_ntoa({connection->peer_addr}),
        connection->peer_port, message);
}

uint32_t MachineUtil::Flowno() {
  if (iFlowno == 0) iFlowno = kFirstFlowno;
  return iFlowno++;
}

bool MachineUtil::LogTakes(int level) { return g_pLog != nullptr && g_pLog->Takes(level); }

bool MachineUtil::Traces() const { return m_bTrace && LogTakes(Log::kDebug); }

void MachineUtil::Trace(unsigned machine_id, const char* direction, const void* message) {
  g_pLog->Debug("machine:%s(%u)|state:%s|%s\n%s", MachineName(), machine_id, StateName(m_iState),
                direction, LogText(message).c_str());
}

void MachineUtil::Trace(unsigned machine_id, const char* direction, const char* ip, int port,
                        const void* message) {
  g_pLog->Debug("machine:%s(%u)|state:%s|%s %s:%d\n%s", MachineName(), machine_id,
                StateName(m_iState), direction, ip, port, LogText(message).c_str());
}
