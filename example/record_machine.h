// A machine that waits: it reads a record through the database proxy before it answers.
//
// DoNext runs twice, for the client's request and for the proxy's answer. By then the request is
// gone and SendResponse would go to the proxy, so the machine keeps what it needs of its client.
#pragma once

#include <arpa/inet.h>

#include <algorithm>
#include <cctype>
#include <string>
#include <utility>

#include "machine_util.h"
#include "message4c.h"
#include "morvento.1000.2000.pb.h"
#include "row2object.h"
#include "vostrelo.9000000.9000010.pb.h"

namespace demo = zodori::vostrelo;

class RecordMachine : public MachineUtil {
 public:
  RecordMachine(std::string proxy_ip, unsigned proxy_port)
      : proxy_ip_(std::move(proxy_ip)), proxy_port_(proxy_port) {
    records_.m_strTable = "t_demo";
    for (const char* name : {"id", "name", "create_time", "modify_time"}) {
      records_.ColumnDefine(name, name);
    }
  }

  int StateMachineType() override { return demo::ALLOCATE_DEMO_GET_REQUEST; }
  const char* MachineName() override { return "RecordMachine"; }

  int DoNext(InternalHead_t* connection, void* message) override {
    const auto& envelope = *static_cast<const zodori::ZodoriMessage*>(message);
    if (m_iState != kWaiting) return OnRequest(*connection, envelope);
    return IsProxy(*connection) && AnswersQuery(envelope) ? OnRows(envelope) : kWaiting;
  }

 private:
  // As DoNext's result it keeps the machine alive, like anything but kFinished.
  static constexpr int kWaiting = 1;

  int OnRequest(const InternalHead_t& connection, const zodori::ZodoriMessage& request) {
    client_ = connection;
    MakeResponse(&request, demo::ALLOCATE_DEMO_GET_RESPONSE, &response_);  // keeps the head

    const std::string& id = request.body().GetExtension(demo::get_demo_info_request).id();
    if (!IsPlainId(id)) return Fail(demo::EC_VOSTRELO_REQUEST_NAME_ERROR);
    flow_no_ = SendSql(proxy_ip_.c_str(), proxy_port_, "demo",
                       records_.GenerateSql("WHERE id='" + id + "'"));
    if (flow_no_ == 0) return Fail(demo::EC_VOSTRELO_RESPONSE);
    m_iState = kWaiting;
    return kWaiting;
  }

  // Any peer can guess the machine's id and the flow number, and so get a frame this far.
  bool IsProxy(const InternalHead_t& connection) const {
    return connection.peer_addr == inet_addr(proxy_ip_.c_str()) &&
           static_cast<unsigned>(connection.peer_port) == proxy_port_;
  }

  bool AnswersQuery(const zodori::ZodoriMessage& message) const {
    return message.head().message_type() == zodori::morvento::EXECUTE_SQL_RESPONSE &&
           message.body().HasExtension(zodori::morvento::execute_sql_response) &&
           message.head().flow_no() == flow_no_;
  }

  int OnRows(const zodori::ZodoriMessage& answer) {
    const auto& result = answer.body().GetExtension(zodori::morvento::execute_sql_response);
    if (result.rc().retcode() != 0) return Fail(demo::EC_VOSTRELO_RESPONSE);
    if (result.rows().empty()) return Fail(demo::EC_VOSTRELO_REQUEST_NAME_ERROR);
    demo::GetDemoInfo record;
    if (records_.Convert(result.rows(0), &record) != 0) return Fail(demo::EC_VOSTRELO_RESPONSE);
    record.mutable_rc()->set_retcode(0);
    return Answer(record);
  }

  // The id becomes part of an SQL text, so it may hold nothing that ends its quotes.
  static bool IsPlainId(const std::string& id) {
    return std::all_of(id.begin(), id.end(),
                       [](unsigned char c) { return std::isalnum(c) || c == '-'; });
  }

  int Fail(demo::ErrorCode code) {
    demo::GetDemoInfo none;  // its fields are required even so
    none.mutable_rc()->set_retcode(code);
    none.set_id("");
    none.set_name("");
    none.set_create_time(0);
    none.set_modify_time(0);
    return Answer(none);
  }

  int Answer(const demo::GetDemoInfo& record) {
    *response_.mutable_body()->MutableExtension(demo::get_demo_info_response) = record;
    SendResponseTo(&response_, client_);
    return kFinished;
  }

  const std::string proxy_ip_;  // dotted IPv4
  const unsigned proxy_port_;
  Row2Object records_;

  InternalHead_t client_;
  zodori::ZodoriMessage response_;
  uint32_t flow_no_ = 0;  // of the query
};
