// Plays the client and the database proxy for the machines that the README shows and points to.
#include <arpa/inet.h>
#include <zilo/frame_queue.h>
#include <zilo/worker.h>

#include <cstdio>
#include <cstdlib>
#include <optional>
#include <string>
#include <vector>

#include "readme_service.h"
#include "record_machine.h"

namespace {

using zodori::ZodoriMessage;
namespace proxy = zodori::morvento;

struct Peer {
  const char* ip;
  unsigned port;
};

constexpr Peer kClient = {"10.0.0.9", 4000};
constexpr Peer kProxy = {"10.0.0.5", 3306};
// The client's answer must carry this number again, whatever number the query to the proxy uses.
constexpr uint32_t kClientFlowNo = 77;

// The first failure ends the program, so code after a check may rely on what it checked.
void Check(bool holds, const char* what) {
  if (holds) return;
  std::fprintf(stderr, "Failed: %s\n", what);
  std::exit(1);
}

// The sender exists only in the connection data, so the same message can be delivered as if from
// different peers.
void Deliver(const ZodoriMessage& message, Peer from) {
  char* buffer = nullptr;
  const int size = EncodeMessage(&message, &buffer, 0);
  InternalHead_t connection;
  connection.peer_addr = inet_addr(from.ip);
  connection.peer_port = from.port;
  // This must hold for stray messages too: they are accepted here, and the machine is expected to
  // leave them unanswered.
  Check(Worker::Receive(connection, std::string(buffer, size)), "a machine takes the frame");
  FreeBuffer(buffer);
}

// An empty queue gives no value, which callers use to prove that nothing was sent. A frame for
// another peer ends the program.
std::optional<ZodoriMessage> Take(FrameQueue& queue, Peer to) {
  QueuedFrame frame;
  if (!queue.Pop(&frame)) return std::nullopt;
  Check(frame.ip == to.ip && frame.port == to.port, "the frame goes to the right peer");
  ZodoriMessage message;
  ZodoriMessage* decoded = &message;
  Check(DecodeMessage(&decoded, frame.bytes.data(), frame.bytes.size()) > 0, "the frame decodes");
  return message;
}

ZodoriMessage Request(demo::MessageType type) {
  ZodoriMessage request;
  NewMessage(&request, kClientFlowNo, std::string("session"), type, 0, false, 0, 0, nullptr,
             nullptr, nullptr);
  return request;
}

zodori::Body ClientsAnswer() {
  const auto answer = Take(FrameQueue::InProcess(), kClient);
  // The head is read only if there is an answer, and a failed check exits before the body is used.
  Check(answer && answer->head().flow_no() == kClientFlowNo, "the client gets its answer");
  return answer->body();
}

void Echo() {
  ZodoriMessage request = Request(demo::MY_ECHO_REQUEST);
  auto* text = request.mutable_body()->MutableExtension(demo::my_echo_request);
  text->set_id("1");
  text->set_name("hello");
  Deliver(request, kClient);
  Check(ClientsAnswer().GetExtension(demo::my_echo_response).name() == "hello", "the echo");
}

// Gives what the machine sends to the proxy.
std::optional<ZodoriMessage> AskForRecord(const std::string& id) {
  ZodoriMessage request = Request(demo::ALLOCATE_DEMO_GET_REQUEST);
  auto* wanted = request.mutable_body()->MutableExtension(demo::get_demo_info_request);
  wanted->set_id(id);
  wanted->set_name("");
  wanted->set_create_time(0);
  wanted->set_modify_time(0);
  Deliver(request, kClient);
  // Has no value when the machine asks the proxy nothing, as with an id that it rejects.
  return Take(FrameQueue::OutProcess(), kProxy);
}

// The proxy's answer with that one row, or with none.
ZodoriMessage Rows(const ZodoriMessage& query, int retcode, const std::vector<std::string>& row) {
  ZodoriMessage answer;
  // Copies the query's flow number into the answer, so that it matches what the machine waits for.
  MakeResponse(&query, proxy::EXECUTE_SQL_RESPONSE, &answer);
  auto* result = answer.mutable_body()->MutableExtension(proxy::execute_sql_response);
  result->mutable_rc()->set_retcode(retcode);
  // An empty row adds no row at all, which differs from a row without columns.
  if (!row.empty()) result->add_rows()->mutable_column()->Add(row.begin(), row.end());
  return answer;
}

demo::GetDemoInfo Record() { return ClientsAnswer().GetExtension(demo::get_demo_info_response); }

void FoundRecord() {
  const auto query = AskForRecord("demo-1");
  Check(query && query->body().GetExtension(proxy::execute_sql_request).sql() ==
                     "SELECT create_time, id, modify_time, name FROM t_demo WHERE id='demo-1'",
        "the query");
  // The values follow the order of the columns in the query: create_time, id, modify_time, name.
  // The check below shows each one in its own field of the answer.
  Deliver(Rows(*query, 0, {"10", "demo-1", "20", "first"}), kProxy);
  Check(Record().ShortDebugString() ==
            R"(rc { retcode: 0 } id: "demo-1" name: "first" create_time: 10 modify_time: 20)",
        "the row becomes the answer");
}

void StrayAnswers() {
  // This one query stays open during the whole test, so each stray arrives while the machine is
  // waiting for its answer.
  const ZodoriMessage query = AskForRecord("demo-1").value();
  // A valid answer in itself. The name "forged" would show if its row were ever used.
  const ZodoriMessage forged = Rows(query, 0, {"10", "demo-1", "20", "forged"});
  ZodoriMessage other_flow = forged;
  other_flow.mutable_head()->set_flow_no(query.head().flow_no() + 1);
  ZodoriMessage other_type = forged;
  other_type.mutable_head()->set_message_type(zodori::HEART_BEAT_RESPONSE);
  ZodoriMessage no_result = forged;
  // Clear empties the body but leaves it present in the envelope.
  no_result.mutable_body()->Clear();
  ZodoriMessage heartbeat = no_result;
  heartbeat.mutable_head()->set_message_type(zodori::HEART_BEAT_REQUEST);
  heartbeat.mutable_body()->mutable_heart_beat_request();

  // The first two strays swap only the address or only the port, so a machine that compares just
  // one of them fails.
  const struct {
    const char* what;
    const ZodoriMessage& message;
    Peer from;
  } strays[] = {
      {"another address is ignored", forged, {kClient.ip, kProxy.port}},
      {"another port is ignored", forged, {kProxy.ip, kClient.port}},
      {"another flow number is ignored", other_flow, kProxy},
      {"another message type is ignored", other_type, kProxy},
      {"a body without a result is ignored", no_result, kProxy},
      {"a heartbeat is ignored", heartbeat, kProxy},
  };
  for (const auto& stray : strays) {
    Deliver(stray.message, stray.from);
    Check(!Take(FrameQueue::InProcess(), kClient), stray.what);
  }
  // The machine must still be waiting after six strays, and must take its result from this row.
  Deliver(Rows(query, 0, {"10", "demo-1", "20", "first"}), kProxy);
  Check(Record().name() == "first", "the proxy's answer still counts");
}

void MissingRecords() {
  // No rows with code 0 means that the record doesn't exist. The same empty result with code 1 is
  // reported as a failed database request instead.
  Deliver(Rows(AskForRecord("demo-2").value(), 0, {}), kProxy);
  Check(Record().rc().retcode() == demo::EC_VOSTRELO_REQUEST_NAME_ERROR, "no such record");
  Deliver(Rows(AskForRecord("demo-2").value(), 1, {}), kProxy);
  Check(Record().rc().retcode() == demo::EC_VOSTRELO_RESPONSE, "the database fails");
  // The machine turns down this id by itself: the proxy gets no query, yet the client has its
  // answer at once.
  Check(!AskForRecord("' OR ''='"), "SQL in an id reaches no database");
  Check(Record().rc().retcode() == demo::EC_VOSTRELO_REQUEST_NAME_ERROR, "a bad id");
}

}  // namespace

int main() {
  RegisterMachines();
  // Each call of the function builds a record machine that is bound to the proxy's address. It
  // must be registered before the first record request is delivered.
  MachineFactory::Instance().Register(demo::ALLOCATE_DEMO_GET_REQUEST, [] {
    return std::make_unique<RecordMachine>(kProxy.ip, kProxy.port);
  });
  // The scenarios share the process's queues, so each must take every frame it causes, or the next
  // one would find it.
  Echo();
  FoundRecord();
  StrayAnswers();
  MissingRecords();
}
