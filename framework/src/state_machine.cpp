/*
 * Supplies what a machine does unless its type overrides it: handlers that report it finished,
 * stored timeouts, state names from a table shared by all machines, and sends that put a copy of
 * the frame on a shared queue.
 */
#include "zilo/state_machine.h"

#include <arpa/inet.h>

#include "zilo/frame_queue.h"

std::map<int, std::map<int, std::string>> StateMachine::m_mapGlobalStateName;

StateMachine::~StateMachine() = default;

void StateMachine::Dump(int) {}

// Worker::Receive removes a machine that returns kFinished, so a type without its own DoNext ends
// with its first message.
int StateMachine::DoNext(InternalHead_t*, void*) { return kFinished; }

int StateMachine::DoNext2(unsigned __int128, void*) { return kFinished; }

int StateMachine::Timeout(bool) { return kFinished; }

void StateMachine::PreTranslate(InternalHead_t*, void*) {}

void StateMachine::SetMachineTimeout(unsigned seconds) { m_uiMachineTimeout = seconds; }

unsigned StateMachine::GetMachineTimeout() const { return m_uiMachineTimeout; }

void StateMachine::SetStateTimeout(unsigned seconds) { m_uiStateTimeout = seconds; }

unsigned StateMachine::GetStateTimeout() const { return m_uiStateTimeout; }

// The result may point into the shared map, so it lasts only as long as that entry stays
// unchanged.
const char* StateMachine::StateName(int state) {
  const auto machine = m_mapGlobalStateName.find(StateMachineType());
  if (machine != m_mapGlobalStateName.end()) {
    const auto name = machine->second.find(state);
    if (name != machine->second.end()) return name->second.c_str();
  }
  return "undefined_state";
}

bool StateMachine::SendMessageToOutProcess(const char* ip, unsigned port, const char* frame,
                                           int length) {
  return FrameQueue::OutProcess().Push({ip, port, std::string(frame, length)});
}

bool StateMachine::SendMessageToInProcess(const InternalHead_t* connection, const char* frame,
                                          int length) {
  // inet_ntoa returns a static buffer that a later call overwrites, hence the immediate copy.
  const std::string ip = inet_ntoa(in_addr{connection->peer_addr});
  return FrameQueue::InProcess().Push(
      {ip, static_cast<unsigned>(connection->peer_port), std::string(frame, length)});
}
