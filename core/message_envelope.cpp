// The life cycle of messages, and the heads of requests and responses.
#include <sys/time.h>

#include <atomic>
#include <cstdlib>
#include <optional>

#include "field_access.h"
#include "message4c.h"
#include "zodori.pb.h"

// A response without a request must not be sent, whatever the build.
#undef NDEBUG
#include <cassert>

using zodori::Head;
using zodori::ZodoriMessage;

namespace {

constexpr uint32_t kMagicFlag = 0x12340987;

ZodoriMessage* AsEnvelope(void* message) { return static_cast<ZodoriMessage*>(message); }

ZodoriMessage* GivenOrNew(void* envelope) {
  return envelope != nullptr ? AsEnvelope(envelope) : new ZodoriMessage;
}

void SeedRandomOnce() {
  static std::atomic<bool> bSRand{false};
  if (bSRand.exchange(true)) return;
  timeval now;
  gettimeofday(&now, nullptr);
  srandom(static_cast<unsigned>(now.tv_usec));
}

void FillHead(Head& head, uint32_t version, uint32_t flow_no, const char* session_no,
              int message_type, int worker_index, bool tint_flag, uint32_t source_entity,
              uint32_t dest_entity, const char* call_purpose, const char* access_token,
              const char* reserved) {
  head.set_version(version);
  head.set_magic_flag(kMagicFlag);
  head.set_random_num(static_cast<uint32_t>(random()));
  head.set_flow_no(flow_no);
  if (session_no != nullptr) head.set_session_no(session_no);
  head.set_message_type(message_type);
  head.set_worker_index(worker_index);
  head.set_tint_flag(tint_flag);
  head.set_source_entity(source_entity);
  head.set_dest_entity(dest_entity);
  if (call_purpose != nullptr) head.set_call_purpose(call_purpose);
  if (access_token != nullptr) head.set_access_token(access_token);
  if (reserved != nullptr) head.set_reserved(reserved);
}

// A version 1 response names the two entities as its request did, a version 2 response
// swaps them. An entity that isn't known leaves its field as it is.
void SetEntities(Head& response, uint32_t version, std::optional<uint32_t> requester,
                 std::optional<uint32_t> responder) {
  if (version != 1 && version != 2) return;
  const auto& source = version == 1 ? requester : responder;
  const auto& dest = version == 1 ? responder : requester;
  if (source) response.set_source_entity(*source);
  if (dest) response.set_dest_entity(*dest);
}

ZodoriMessage* Respond(const ZodoriMessage* pReq, int message_type, void* given_response,
                       std::optional<uint32_t> responder) {
  assert(pReq && pReq->has_head());
  const Head& request = pReq->head();
  ZodoriMessage* envelope = GivenOrNew(given_response);
  Head& response = *envelope->mutable_head();

  // The response may be the request itself: read both ids before either is written.
  std::optional<uint32_t> requester;
  if (request.has_source_entity()) requester = request.source_entity();
  if (!responder && request.has_dest_entity()) responder = request.dest_entity();

  if (request.has_version()) response.set_version(request.version());
  if (request.has_magic_flag()) response.set_magic_flag(request.magic_flag());
  if (request.has_random_num()) response.set_random_num(request.random_num());
  if (request.has_flow_no()) response.set_flow_no(request.flow_no());
  if (request.has_session_no()) response.set_session_no(request.session_no());
  response.set_message_type(message_type);
  if (request.has_worker_index()) response.set_worker_index(request.worker_index());
  if (request.has_tint_flag()) response.set_tint_flag(request.tint_flag());
  SetEntities(response, request.version(), requester, responder);
  if (request.has_call_purpose()) response.set_call_purpose(request.call_purpose());
  if (request.has_access_token()) response.set_access_token(request.access_token());
  if (request.has_reserved()) response.set_reserved(request.reserved());
  return envelope;
}

}  // namespace

void* NewEmptyMessage() { return new ZodoriMessage; }

void ClearMessage(void* message) { AsMessage(message).Clear(); }

void ReleaseMessage(void* message) { delete static_cast<google::protobuf::Message*>(message); }

void FreeBuffer(char* buffer) { delete[] buffer; }

void* NewMessage_v3() { return NewEmptyMessage(); }

void DeleteMessage_v3(void* message) { ReleaseMessage(message); }

void ClearMessage_v3(void* message) { ClearMessage(message); }

void* NewMessage(void* envelope, uint32_t flow_no, const char* session_no, int message_type,
                 int worker_index, bool tint_flag, uint32_t source_entity, uint32_t dest_entity,
                 const char* call_purpose, const char* access_token, const char* reserved) {
  SeedRandomOnce();
  ZodoriMessage* message = GivenOrNew(envelope);
  FillHead(*message->mutable_head(), 1, flow_no, session_no, message_type, worker_index, tint_flag,
           source_entity, dest_entity, call_purpose, access_token, reserved);
  return message;
}

void* NewMessage_v2(void* envelope, uint32_t flow_no, const char* session_no, int message_type,
                    int worker_index, bool tint_flag, uint32_t source_entity, uint32_t dest_entity,
                    const char* call_purpose, const char* access_token, const char* reserved) {
  void* message = NewMessage(envelope, flow_no, session_no, message_type, worker_index, tint_flag,
                             source_entity, dest_entity, call_purpose, access_token, reserved);
  AsEnvelope(message)->mutable_head()->set_version(2);
  return message;
}

void* NewMessageWithHead(uint32_t flow_no, const char* session_no, int message_type,
                         int worker_index, bool tint_flag, uint32_t source_entity,
                         uint32_t dest_entity, const char* call_purpose, const char* access_token,
                         const char* reserved) {
  return NewMessage(static_cast<void*>(nullptr), flow_no, session_no, message_type, worker_index,
                    tint_flag, source_entity, dest_entity, call_purpose, access_token, reserved);
}

int FillHead_v3(void* envelope, uint32_t flow_no, const char* session_no, int32_t message_type,
                int32_t worker_index, bool tint_flag, uint32_t source_entity, uint32_t dest_entity,
                const char* call_purpose, const char* access_token, const char* reserved) {
  auto* message = dynamic_cast<ZodoriMessage*>(&AsMessage(envelope));
  if (message == nullptr) return kFailed;
  FillHead(*message->mutable_head(), 2, flow_no, session_no, message_type, worker_index, tint_flag,
           source_entity, dest_entity, call_purpose, access_token, reserved);
  return 0;
}

void* MakeResponse(const void* request, int message_type, void* response) {
  return Respond(static_cast<const ZodoriMessage*>(request), message_type, response, std::nullopt);
}

void* MakeResponseWithSourceId(const void* request, int message_type, void* response,
                               uint32_t responder) {
  return Respond(static_cast<const ZodoriMessage*>(request), message_type, response, responder);
}

ZodoriMessage* NewMessage(ZodoriMessage* envelope, uint32_t flow_no, const std::string& session_no,
                          int message_type, int worker_index, bool tint_flag,
                          uint32_t source_entity, uint32_t dest_entity, const char* call_purpose,
                          const char* access_token, const char* reserved) {
  return AsEnvelope(NewMessage(static_cast<void*>(envelope), flow_no, session_no.c_str(),
                               message_type, worker_index, tint_flag, source_entity, dest_entity,
                               call_purpose, access_token, reserved));
}

ZodoriMessage* NewMessage_v2(ZodoriMessage* envelope, uint32_t flow_no,
                             const std::string& session_no, int message_type, int worker_index,
                             bool tint_flag, uint32_t source_entity, uint32_t dest_entity,
                             const char* call_purpose, const char* access_token,
                             const char* reserved) {
  return AsEnvelope(NewMessage_v2(static_cast<void*>(envelope), flow_no, session_no.c_str(),
                                  message_type, worker_index, tint_flag, source_entity, dest_entity,
                                  call_purpose, access_token, reserved));
}

ZodoriMessage* MakeResponse(const ZodoriMessage* request, int message_type,
                            ZodoriMessage* response) {
  return AsEnvelope(
      MakeResponse(static_cast<const void*>(request), message_type, static_cast<void*>(response)));
}

ZodoriMessage* MakeResponseWithSourceId(const ZodoriMessage* request, int message_type,
                                        ZodoriMessage* response, uint32_t responder) {
  return AsEnvelope(MakeResponseWithSourceId(static_cast<const void*>(request), message_type,
                                             static_cast<void*>(response), responder));
}
