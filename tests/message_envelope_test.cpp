/*
 * Checks how the head of an envelope is filled for a request and derived for a response. The
 * builders write into a given envelope or allocate one, and stamp it with version 1 or 2. That
 * version later decides which entity a response names as its source and which as its destination.
 * Heads are mostly compared through their DebugString, so a field that should not be set fails the
 * test as well.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>
#include <optional>

#include "message4c.h"
#include "zodori.pb.h"

namespace {

using zodori::Head;
using zodori::ZodoriMessage;

// The three ids differ from each other and from 0, so a swapped, replaced or missing entity shows.
constexpr uint32_t kRequester = 7;
constexpr uint32_t kAddressee = 9;
constexpr uint32_t kResponder = 42;

ZodoriMessage* FillEnvelope(ZodoriMessage& envelope, const char* call_purpose) {
  return NewMessage(&envelope, 11, std::string("session"), 1000, -3, true, kRequester, kAddressee,
                    call_purpose, "token", nullptr);
}

TEST(Envelope, NewMessageFillsTheHead) {
  ZodoriMessage envelope;
  // NewMessage fills only the head, so the body must exist for the envelope to count as
  // initialized.
  envelope.mutable_body();
  EXPECT_EQ(FillEnvelope(envelope, nullptr), &envelope);
  EXPECT_TRUE(envelope.IsInitialized());

  Head expected;
  expected.set_version(1);
  expected.set_magic_flag(305400199);
  // Copied from the result, since it cannot be predicted here.
  expected.set_random_num(envelope.head().random_num());
  expected.set_flow_no(11);
  expected.set_session_no("session");
  expected.set_message_type(1000);
  expected.set_worker_index(-3);
  expected.set_tint_flag(true);
  expected.set_source_entity(kRequester);
  expected.set_dest_entity(kAddressee);
  expected.set_access_token("token");
  EXPECT_EQ(envelope.head().DebugString(), expected.DebugString());
}

TEST(Envelope, NewMessageKeepsWhatItIsNotGiven) {
  ZodoriMessage envelope;
  envelope.mutable_head()->set_client_ip("10.0.0.1");
  FillEnvelope(envelope, "backup");
  // A null call purpose leaves the field alone instead of clearing it, so "backup" survives the
  // second call.
  FillEnvelope(envelope, nullptr);
  EXPECT_EQ(envelope.head().call_purpose(), "backup");
  EXPECT_EQ(envelope.head().client_ip(), "10.0.0.1");
  EXPECT_FALSE(envelope.has_body());
}

TEST(Envelope, RandomNumbersAreSeededOnce) {
  ZodoriMessage envelope;
  // Gets any seeding by NewMessage out of the way. If a later call seeded again, it would undo
  // srandom(5) and the number would not equal next.
  FillEnvelope(envelope, nullptr);
  srandom(5);
  const auto next = static_cast<uint32_t>(random());
  srandom(5);
  FillEnvelope(envelope, nullptr);
  EXPECT_EQ(envelope.head().random_num(), next);
}

TEST(Envelope, TheOtherBuildersDifferInVersionAndEnvelope) {
  // This builder allocates the envelope and returns it untyped, and the caller owns it.
  const std::unique_ptr<ZodoriMessage> first(static_cast<ZodoriMessage*>(NewMessageWithHead(
      11, "session", 1000, 0, false, kRequester, kAddressee, nullptr, nullptr, nullptr)));
  EXPECT_EQ(first->head().version(), 1u);

  ZodoriMessage second;
  NewMessage_v2(&second, 11, std::string("session"), 1000, 0, false, kRequester, kAddressee,
                nullptr, nullptr, nullptr);
  ZodoriMessage third;
  // Writes version 2 in spite of its name, and returns a status where the others return the
  // envelope.
  EXPECT_EQ(FillHead_v3(&third, 11, "session", 1000, 0, false, kRequester, kAddressee, nullptr,
                        nullptr, nullptr),
            0);
  // Each head drew its own random number, so the two are made equal before the comparison.
  third.mutable_head()->set_random_num(second.head().random_num());
  EXPECT_EQ(second.head().version(), 2u);
  EXPECT_EQ(third.DebugString(), second.DebugString());

  // A message of another type is refused and left empty.
  Head no_envelope;
  EXPECT_EQ(
      FillHead_v3(&no_envelope, 11, "session", 1000, 0, false, 0, 0, nullptr, nullptr, nullptr),
      kFailed);
  EXPECT_EQ(no_envelope.ByteSizeLong(), 0u);
}

TEST(Response, NamesTheEntitiesByTheRequestsVersion) {
  // Version 1 keeps the request's direction, 7 to 9, and a responder replaces the destination: 7
  // to 42. Version 2 turns it round, 9 to 7, and a responder replaces the source: 42 to 7. Version
  // 3 gets neither entity.
  const struct {
    uint32_t version;
    std::optional<uint32_t> responder;
    uint32_t source;
    uint32_t dest;
  } cases[] = {
      {1, std::nullopt, kRequester, kAddressee},
      {1, kResponder, kRequester, kResponder},
      {2, std::nullopt, kAddressee, kRequester},
      {2, kResponder, kResponder, kRequester},
      {3, std::nullopt, 0, 0},
      {3, kResponder, 0, 0},
  };
  for (const auto& [version, responder, source, dest] : cases) {
    SCOPED_TRACE(testing::Message() << "version " << version << ", " << responder.value_or(0));
    ZodoriMessage request;
    FillEnvelope(request, nullptr);
    request.mutable_head()->set_version(version);
    const auto respond = [&](ZodoriMessage* response) {
      return responder ? MakeResponseWithSourceId(&request, 1001, response, *responder)
                       : MakeResponse(&request, 1001, response);
    };
    // With no response given, a new one is allocated for the caller.
    const std::unique_ptr<ZodoriMessage> response(respond(nullptr));
    EXPECT_EQ(response->head().source_entity(), source);
    EXPECT_EQ(response->head().dest_entity(), dest);
    // The getter also gives 0 for a field that isn't set, so presence is checked as well.
    EXPECT_EQ(response->head().has_source_entity(), version != 3);

    // In place, the request would keep its own 7 and 9, while the new response has neither.
    if (version == 3) continue;
    // Source and destination share one head here, so for version 2 both must be read before either
    // is written. Otherwise 7 to 9 would become 9 to 9.
    EXPECT_EQ(respond(&request), &request);  // the request becomes its own response
    EXPECT_EQ(request.head().DebugString(), response->head().DebugString());
  }
}

TEST(Response, CopiesWhatTheRequestSaysAndKeepsTheRest) {
  ZodoriMessage request;
  FillEnvelope(request, "backup");
  request.mutable_head()->set_client_ip("10.0.0.1");
  // With no index in the request, the response must keep its own 4.
  request.mutable_head()->clear_worker_index();
  ZodoriMessage response;
  response.mutable_head()->set_worker_index(4);
  response.mutable_head()->set_target_ip("10.0.0.2");
  response.mutable_body();
  MakeResponse(&request, 1001, &response);

  Head expected = request.head();
  expected.set_message_type(1001);
  expected.set_worker_index(4);
  // The client's address is not carried over from the request, but the target address already in
  // the response stays.
  expected.clear_client_ip();
  expected.set_target_ip("10.0.0.2");
  EXPECT_EQ(response.head().DebugString(), expected.DebugString());
  EXPECT_TRUE(response.has_body());
}

TEST(ResponseDeathTest, NeedsARequestWithAHead) {
  const ZodoriMessage* none = nullptr;
  const ZodoriMessage headless;
  // A request without a head stops the process, and so does a null one. The pattern is a regular
  // expression, hence the escaped parentheses.
  EXPECT_DEATH(MakeResponse(&headless, 1001, nullptr), "pReq && pReq->has_head\\(\\)");
  EXPECT_DEATH(MakeResponseWithSourceId(none, 1001, nullptr, 1), "pReq && pReq->has_head\\(\\)");
}

}  // namespace
