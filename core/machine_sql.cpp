#include <zilo/log.h>
#include <zilo/process.h>
#include <zilo/text.h>

#include <cstdio>
#include <limits>
#include <string_view>

#include "machine_util.h"
#include "message_plug.h"

namespace {

// A request to the database proxy, filled through the plug table.
class ProxyRequest {
 public:
  ProxyRequest(uint32_t flow_no, uint32_t machine_id, const char* message_type,
               const char* extension)
      : envelope_(plug_->NewMessage(nullptr, flow_no, MyUuid::NewUuid().c_str(),
                                    plug_->GetEnumValue(message_type), *g_pWorkerIndex, false,
                                    machine_id, 0, nullptr, nullptr, nullptr),
                  plug_->ReleaseMessage),
        request_(
            plug_->MutableField(plug_->MutableField(envelope_.get(), "body", 0), extension, 0)) {}

  void Set(const char* field, std::string_view value) {
    plug_->SetFieldValue(request_, field, value.data(), static_cast<uint32_t>(value.size()), 0);
  }

  const void* Envelope() const { return envelope_.get(); }

 private:
  const message_plug_t* plug_ = plug_handle();
  std::unique_ptr<void, void (*)(void*)> envelope_;
  void* request_;
};

}  // namespace

bool MachineUtil::FormatSql(const char* database, const char* format, va_list arguments) {
  for (;;) {
    va_list unread;
    va_copy(unread, arguments);
    const int length = vsnprintf(m_pBuffer.get(), m_iBufferSize, format, unread);
    va_end(unread);
    if (length >= 0 && length < m_iBufferSize) return true;

    constexpr int kStep = 1024;
    if (length < 0 || length > std::numeric_limits<int32_t>::max() - kStep) {
      if (LogTakes(Log::kError)) {
        g_pLog->Error("Can't format the SQL text for database %s, nothing sent", database);
      }
      return false;
    }
    const int32_t size = length / kStep * kStep + kStep;
    m_pBuffer.reset(new char[size]);
    m_iBufferSize = size;
  }
}

uint32_t MachineUtil::vSendSql(const char* ip, unsigned port, const char* database,
                               unsigned want_answer, const char* format, va_list arguments) {
  if (!FormatSql(database, format, arguments)) return 0;
  const uint32_t flow_no = Flowno();
  ProxyRequest request(flow_no, m_uiMachineId, "zodori.morvento.EXECUTE_SQL_REQUEST",
                       "execute_sql_request");
  request.Set("db", database);
  request.Set("sql", m_pBuffer.get());
  request.Set("no_response", want_answer != 0 ? "0" : "1");
  SendRequest(request.Envelope(), ip, port);
  return flow_no;
}

uint32_t MachineUtil::SendSql(const char* ip, unsigned port, const char* database,
                              const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const uint32_t flow_no = vSendSql(ip, port, database, 1, format, arguments);
  va_end(arguments);
  return flow_no;
}

uint32_t MachineUtil::SendSql(const char* ip, unsigned port, const char* database,
                              unsigned want_answer, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const uint32_t flow_no = vSendSql(ip, port, database, want_answer, format, arguments);
  va_end(arguments);
  return flow_no;
}

uint32_t MachineUtil::SendSql(const char* ip, unsigned port, const char* database,
                              unsigned want_answer, const std::string& sql) {
  return SendSql(ip, port, database, want_answer, "%s", sql.c_str());
}

uint32_t MachineUtil::SendSql(const char* ip, unsigned port, const char* database,
                              const std::string& sql) {
  return SendSql(ip, port, database, 1, sql);
}

uint32_t MachineUtil::ReplaceBlob(const char* ip, unsigned port, const char* database,
                                  const std::string& blob, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const bool formatted = FormatSql(database, format, arguments);
  va_end(arguments);
  if (!formatted) return 0;

  const uint32_t flow_no = Flowno();
  ProxyRequest request(flow_no, m_uiMachineId, "zodori.morvento.REPLACE_BLOB_REQUEST",
                       "replace_blob_request");
  request.Set("db", database);
  request.Set("sql", m_pBuffer.get());
  request.Set("blob", blob);
  SendRequest(request.Envelope(), ip, port);
  return flow_no;
}
