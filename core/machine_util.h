// The base of every service's state machines: what a machine sends, and how the
// framework's work finds its machine (see <zilo/entry_points.h>).
//
// Envelopes are pointers to zodori::ZodoriMessage, untyped as in the flat API; they
// stay the caller's and unchanged. Everything that a machine sends goes through its
// one buffer, so one machine's calls must not overlap. Nothing here takes a lock.
//
// A machine whose m_bTrace is set writes a debug line for each message that it gets
// or sends, with the secrets in it masked.
#pragma once

#include <zilo/state_machine.h>

#include <cstdarg>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class LongActionMethod;

// The next flow number of the process.
extern uint32_t iFlowno;

class MachineUtil : public StateMachine {
 public:
  // Work that the process does every now and then, one piece per call of Routine().
  struct routing_machine_t {
    uint32_t uiInterval;  // seconds from one run to the next
    bool bRunOnce;
    int64_t tLastRun;  // seconds of the clock; 0 before the first run
    int32_t iRunCount;
    uintptr_t (*pfnNewMachine)();  // its result becomes Routine()'s
  };
  // Filled by the services.
  static std::vector<routing_machine_t> m_vecRoutings;

  // "No such argument" for SendResponseTo.
  static constexpr unsigned kNone = 0xFFFFFFFF;

  // The first machine fills the plug table, unless a plug or plug_handle() already did.
  MachineUtil();

  void Dump(int fd) override;
  int Timeout(bool whole_machine) override;
  int StateMachineType() override;  // stops the process: every service's machine has its own
  const char* MachineName() override;
  void PreTranslate(InternalHead_t* connection, void* message) override;

  // Unique among the process's open requests, and never 0.
  static uint32_t Flowno();

  // The body of the entry point of the same name.
  static int ProcessMessage(const InternalHead_t* connection, const char* frame, unsigned size,
                            void** message, void** machine);

  // --- Messages. A full queue of the framework stops the process.

  int SendRequest(const void* envelope, const char* ip, unsigned port);
  // `address` is in network byte order.
  int SendRequestByAddr(const void* envelope, unsigned address, unsigned port);
  // Answers the message that woke this machine, whichever way it came. After a wait that is the
  // awaited answer, not the client's request: keep the client's connection for SendResponseTo.
  int SendResponse(const void* envelope);
  // Answers on a connection, unless a reply id is given or this machine serves an internal
  // request: then the answer goes to that one. The machine id only shows in trace lines.
  int SendResponseTo(const void* envelope, const InternalHead_t& connection,
                     unsigned machine_id = kNone, unsigned reply_id = kNone);

  // Hand a copy to another machine of this process. They give the framework's result, and
  // -1 when the process has no such way.
  int SendInternalRequest(const void* envelope);
  int SendInternalResponse(const void* envelope, unsigned machine_id, int reply_id);

  // --- Background work

  // Gives the flow number of the action.
  uint32_t SendLongAction(LongActionMethod* method);
  int SendAioRead(int fd, char* buffer, unsigned long length, unsigned long offset);
  int SendAioWrite(int fd, char* buffer, unsigned long length, unsigned long offset);
  int SendAioFDSync(int fd);

  // --- SQL through the database proxy at ip and port
  // All give the flow number that the proxy's answer will carry, or 0 when the text can't be
  // formatted: then nothing is sent. The proxy runs the text as it stands, so whatever comes
  // from a request must be escaped first. A text without arguments is a format too, in which
  // "%%" stands for "%"; a std::string is no format. Either text ends at its first NUL: binary
  // values go through ReplaceBlob.

  uint32_t SendSql(const char* ip, unsigned port, const char* database, const char* format, ...)
      __attribute__((format(printf, 5, 6)));
  uint32_t SendSql(const char* ip, unsigned port, const char* database, const std::string& sql);
  uint32_t SendSql(const char* ip, unsigned port, const char* database, unsigned want_answer,
                   const char* format, ...) __attribute__((format(printf, 6, 7)));
  uint32_t SendSql(const char* ip, unsigned port, const char* database, unsigned want_answer,
                   const std::string& sql);
  uint32_t vSendSql(const char* ip, unsigned port, const char* database, unsigned want_answer,
                    const char* format, va_list arguments) __attribute__((format(printf, 6, 0)));
  // Runs a statement together with one binary value, which is sent whole.
  uint32_t ReplaceBlob(const char* ip, unsigned port, const char* database, const std::string& blob,
                       const char* format, ...) __attribute__((format(printf, 6, 7)));

 protected:
  static constexpr int32_t kFirstBufferSize = 5120;

  // Holds a frame or an SQL text on its way out. Grows as needed and never shrinks.
  std::unique_ptr<char[]> m_pBuffer;
  int32_t m_iBufferSize;
  int32_t m_iReserved = 0;  // not used by this class

 private:
  static bool LogTakes(int level);

  // Whether a trace line would be written; the Trace functions don't ask again.
  bool Traces() const;
  void Trace(unsigned machine_id, const char* direction, const void* message);
  void Trace(unsigned machine_id, const char* direction, const char* ip, int port,
             const void* message);

  void ReportNoInternalWay(const char* reason);

  // Writes the envelope's frame into the buffer and gives its length.
  int Encode(const void* envelope);
  // Writes the text into the buffer; false when it can't be formatted.
  bool FormatSql(const char* database, const char* format, va_list arguments)
      __attribute__((format(printf, 3, 0)));
};
