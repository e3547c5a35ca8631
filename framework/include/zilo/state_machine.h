// The base of every state machine, and the connection record that comes with
// each message.
#pragma once

#include <cstdint>
#include <map>
#include <string>

// A connection as a machine sees it. Addresses are IPv4 in network byte order.
struct InternalHead_t {
  int fd = -1;
  uint32_t peer_addr = 0;
  int peer_port = 0;
  uint32_t sock_addr = 0;
  int sock_port = 0;
};

// One piece of work in progress. The framework creates a machine for a request,
// hands it that message and every later one that is meant for it, and deletes
// it when it is done.
class StateMachine {
 public:
  // What DoNext and Timeout return when the machine may be deleted. After any
  // other result it stays in the pool and waits for its next message.
  static constexpr int kFinished = 100;
  static constexpr int kNoInternalReply = -1;

  StateMachine() = default;
  StateMachine(const StateMachine&) = delete;
  StateMachine& operator=(const StateMachine&) = delete;
  virtual ~StateMachine();

  virtual void Dump(int fd);
  // Handles a message, which stays the framework's and lives until the return.
  virtual int DoNext(InternalHead_t* connection, void* message);
  virtual int DoNext2(unsigned __int128 token, void* message);
  virtual int Timeout(bool whole_machine);
  virtual int StateMachineType() = 0;
  virtual const char* MachineName() = 0;
  // Called with each message before DoNext gets it.
  virtual void PreTranslate(InternalHead_t* connection, void* message);

  // In seconds; 0 is no limit. Kept for the machine's own use: no timer runs
  // here.
  virtual void SetMachineTimeout(unsigned seconds);
  virtual unsigned GetMachineTimeout() const;
  virtual void SetStateTimeout(unsigned seconds);
  virtual unsigned GetStateTimeout() const;

  // The state's name in m_mapGlobalStateName, or "undefined_state".
  const char* StateName(int state);

  // Queue a copy of the frame: as a request to another process, or as an answer
  // on a connection that a request came in on. False when the queue is full.
  bool SendMessageToOutProcess(const char* ip, unsigned port, const char* frame, int length);
  bool SendMessageToInProcess(const InternalHead_t* connection, const char* frame, int length);

  uint32_t m_uiMachineId = 0;  // given by the pool; 0 outside it
  int32_t m_iState = 0;
  InternalHead_t m_sConnection;  // where the message came from that woke the machine
  std::string m_strOrigin;       // shown in trace lines
  bool m_bTrace = false;
  int32_t m_iInternalReplyId = kNoInternalReply;

  // Machine type -> state -> name of the state.
  static std::map<int, std::map<int, std::string>> m_mapGlobalStateName;

 private:
  unsigned m_uiMachineTimeout = 0;
  unsigned m_uiStateTimeout = 0;
};
