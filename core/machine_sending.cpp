#include <arpa/inet.h>
#include <google/protobuf/message.h>
#include <zilo/actions.h>
#include <zilo/log.h>
#include <zilo/process.h>

#include <cstdlib>

#include "machine_util.h"
#include "message_plug.h"

namespace {

[[noreturn]] void StopOnFullQueue(const char* line) {
  if (g_pLog != nullptr) g_pLog->Error("%s", line);
  abort();
}

void* CopyOf(const void* envelope) {
  void* copy = plug_handle()->NewEmptyMessage();
  static_cast<google::protobuf::Message*>(copy)->CopyFrom(
      *static_cast<const google::protobuf::Message*>(envelope));
  return copy;
}

}  // namespace

int MachineUtil::Encode(const void* envelope) {
  const message_plug_t* plug = plug_handle();
  char* buffer = m_pBuffer.get();
  int length = plug->EncodeMessage(envelope, &buffer, m_iBufferSize);
  if (length > 0) return length;

  buffer = nullptr;  // lets the frame have a new one of its size
  length = plug->EncodeMessage(envelope, &buffer, 0);
  if (length <= 0) abort();
  m_pBuffer.reset(buffer);
  m_iBufferSize = length;
  return length;
}

int MachineUtil::SendRequest(const void* envelope, const char* ip, unsigned port) {
  const int length = Encode(envelope);
  if (!SendMessageToOutProcess(ip, port, m_pBuffer.get(), length)) {
    StopOnFullQueue("OutProcess's MQ is full");
  }
  if (Traces()) Trace(m_uiMachineId, "to_proc_out", ip, static_cast<int>(port), envelope);
  return 0;
}

int MachineUtil::SendRequestByAddr(const void* envelope, unsigned address, unsigned port) {
  const std::string ip = inet_ntoa({address});
  return SendRequest(envelope, ip.c_str(), port);
}

int MachineUtil::SendResponse(const void* envelope) {
  return SendResponseTo(envelope, m_sConnection);
}

int MachineUtil::SendResponseTo(const void* envelope, const InternalHead_t& connection,
                                unsigned machine_id, unsigned reply_id) {
  if (machine_id == kNone) machine_id = m_uiMachineId;
  if (reply_id != kNone) {
    if (Traces()) Trace(machine_id, "to_internal_res", envelope);
    return SendInternalResponse(envelope, machine_id, static_cast<int>(reply_id));
  }
  if (Traces()) {
    Trace(machine_id, "to_proc_in", inet_ntoa({connection.peer_addr}), connection.peer_port,
          envelope);
  }
  if (m_iInternalReplyId != kNoInternalReply) {
    return SendInternalResponse(envelope, machine_id, m_iInternalReplyId);
  }
  const int length = Encode(envelope);
  if (!SendMessageToInProcess(&connection, m_pBuffer.get(), length)) {
    StopOnFullQueue("InProcess's MQ is full");
  }
  return 0;
}

int MachineUtil::SendInternalRequest(const void* envelope) {
  if (ptrSendInternalRequest == nullptr) {
    ReportNoInternalWay("ptrSendInternalRequest invalid");
    return -1;
  }
  if (Traces()) Trace(m_uiMachineId, "to_internal_in", envelope);
  return ptrSendInternalRequest(m_uiMachineId, CopyOf(envelope));
}

int MachineUtil::SendInternalResponse(const void* envelope, unsigned machine_id, int reply_id) {
  if (ptrSendInternalResponse == nullptr) {
    ReportNoInternalWay("ptrSendInternalResponse invalid");
    return -1;
  }
  if (Traces()) Trace(machine_id, "to_internal_out", envelope);
  return ptrSendInternalResponse(CopyOf(envelope), reply_id);
}

void MachineUtil::ReportNoInternalWay(const char* reason) {
  if (!LogTakes(Log::kDebug)) return;
  g_pLog->Debug("machine:%s(%u)|state:%s|%s", MachineName(), m_uiMachineId, StateName(m_iState),
                reason);
}

uint32_t MachineUtil::SendLongAction(LongActionMethod* method) {
  const uint32_t flow_no = Flowno();
  LongActionUtil::Instance().Perform(method, m_uiMachineId, flow_no);
  return flow_no;
}

int MachineUtil::SendAioRead(int fd, char* buffer, unsigned long length, unsigned long offset) {
  return AIOUtil::Instance().SubmitReadRequest(fd, buffer, length, offset, m_uiMachineId);
}

int MachineUtil::SendAioWrite(int fd, char* buffer, unsigned long length, unsigned long offset) {
  return AIOUtil::Instance().SubmitWriteRequest(fd, buffer, length, offset, m_uiMachineId);
}

int MachineUtil::SendAioFDSync(int fd) {
  return AIOUtil::Instance().SubmitSyncRequest(fd, m_uiMachineId);
}
