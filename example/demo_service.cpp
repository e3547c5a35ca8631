// A service that keeps small records and echoes texts, and three requests to it.
//
// A service is a set of state machines. The framework makes one for each request
// that it receives and runs it; the machine answers and is done. Here the requests
// come from main() instead of a connection, as the same frames.
#include <zilo/frame_queue.h>
#include <zilo/machines.h>
#include <zilo/worker.h>

#include <iostream>
#include <map>
#include <memory>
#include <string>

#include "machine_util.h"
#include "message4c.h"
#include "secret_fields.h"
#include "vostrelo.9000000.9000010.pb.h"

using namespace zodori::vostrelo;
using zodori::Body;
using zodori::ZodoriMessage;

namespace {

// ---- The service

std::map<std::string, AllocateDmeoRequest> records;

void Allocate(const Body& request, Body* response) {
  const AllocateDmeoRequest& record = request.GetExtension(alloc_demo_request);
  records[record.id()] = record;

  AllocateDemoResponse* answer = response->MutableExtension(alloc_demo_response);
  answer->mutable_rc()->set_retcode(0);
  answer->set_dbid(record.id());
}

void Get(const Body& request, Body* response) {
  const AllocateDmeoRequest& wanted = request.GetExtension(get_demo_info_request);
  const auto found = records.find(wanted.id());
  const AllocateDmeoRequest& record = found == records.end() ? wanted : found->second;

  GetDemoInfo* answer = response->MutableExtension(get_demo_info_response);
  answer->mutable_rc()->set_retcode(found == records.end() ? EC_VOSTRELO_REQUEST_NAME_ERROR : 0);
  answer->set_id(record.id());
  answer->set_name(record.name());
  answer->set_create_time(record.create_time());
  answer->set_modify_time(record.modify_time());
}

void Echo(const Body& request, Body* response) {
  const MyEchoRequest& text = request.GetExtension(my_echo_request);

  MyEchoResponse* answer = response->MutableExtension(my_echo_response);
  answer->mutable_rc()->set_retcode(0);
  answer->set_id(text.id());
  answer->set_name(text.name());
}

// Answers one request and is done.
class DemoMachine : public MachineUtil {
 public:
  using Handler = void (*)(const Body& request, Body* response);

  DemoMachine(MessageType request_type, MessageType response_type, Handler handler)
      : request_type_(request_type), response_type_(response_type), handler_(handler) {}

  int StateMachineType() override { return request_type_; }
  const char* MachineName() override { return "DemoMachine"; }

  int DoNext(InternalHead_t*, void* message) override {
    const auto* request = static_cast<const ZodoriMessage*>(message);
    ZodoriMessage response;
    MakeResponse(request, response_type_, &response);
    handler_(request->body(), response.mutable_body());
    SendResponse(&response);
    return kFinished;
  }

 private:
  const MessageType request_type_;
  const MessageType response_type_;
  const Handler handler_;
};

void Serve(MessageType request_type, MessageType response_type, DemoMachine::Handler handler) {
  MachineFactory::Instance().Register(request_type, [=] {
    return std::make_unique<DemoMachine>(request_type, response_type, handler);
  });
}

// ---- Its client

ZodoriMessage Request(MessageType type) {
  const std::string session = "demo-session";
  ZodoriMessage request;
  NewMessage(&request, MachineUtil::Flowno(), session, type, 0, false, 0, 0, nullptr,
             "the client's token", nullptr);
  return request;
}

void Show(const char* what, const std::string& frame) {
  ZodoriMessage message;
  ZodoriMessage* decoded = &message;
  DecodeMessage(&decoded, frame.data(), frame.size());
  std::cout << what << ", " << frame.size() << " bytes\n" << MaskedText(message) << '\n';
}

bool Call(const ZodoriMessage& request) {
  char* buffer = nullptr;
  const int size = EncodeMessage(&request, &buffer, 0);
  const std::string frame(buffer, size);
  FreeBuffer(buffer);
  Show("Request", frame);

  QueuedFrame answer;
  if (!Worker::Receive(InternalHead_t(), frame) || !FrameQueue::InProcess().Pop(&answer)) {
    std::cerr << "No answer\n";
    return false;
  }
  Show("Answer", answer.bytes);
  return true;
}

}  // namespace

int main() {
  Serve(ALLOCATE_DEMO_REQUEST, ALLOCATE_DEMO_RESPONSE, Allocate);
  Serve(ALLOCATE_DEMO_GET_REQUEST, ALLOCATE_DEMO_GET_RESPONSE, Get);
  Serve(MY_ECHO_REQUEST, MY_ECHO_RESPONSE, Echo);

  AllocateDmeoRequest record;
  record.set_id("demo-1");
  record.set_name("first record");
  record.set_create_time(1700000000);
  record.set_modify_time(1700000000);
  ZodoriMessage allocate = Request(ALLOCATE_DEMO_REQUEST);
  *allocate.mutable_body()->MutableExtension(alloc_demo_request) = record;

  record.set_name("?");
  ZodoriMessage get = Request(ALLOCATE_DEMO_GET_REQUEST);
  *get.mutable_body()->MutableExtension(get_demo_info_request) = record;

  ZodoriMessage echo = Request(MY_ECHO_REQUEST);
  MyEchoRequest* text = echo.mutable_body()->MutableExtension(my_echo_request);
  text->set_id("1");
  text->set_name("hello");

  return Call(allocate) && Call(get) && Call(echo) ? 0 : 1;
}
