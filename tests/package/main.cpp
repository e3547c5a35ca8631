// Sends the service one request and checks its answer.
#include <zilo/frame_queue.h>
#include <zilo/worker.h>

#include <string>

#include "readme_service.h"

// Exits with 0 when the name comes back unchanged, 1 when the frame is refused or no answer is
// queued, and 2 when the name differs.
int main() {
  RegisterMachines();

  const std::string session = "session";
  zodori::ZodoriMessage request;
  NewMessage(&request, 1, session, demo::MY_ECHO_REQUEST, 0, false, 0, 0, nullptr, nullptr,
             nullptr);
  auto* text = request.mutable_body()->MutableExtension(demo::my_echo_request);
  text->set_id("1");
  text->set_name("hello");
  char* buffer = nullptr;
  const int size = EncodeMessage(&request, &buffer, 0);

  QueuedFrame answer;
  // The answer must be queued by the time Receive returns, because Pop is tried just once and only
  // after a successful Receive.
  if (!Worker::Receive(InternalHead_t(), std::string(buffer, size)) ||
      !FrameQueue::InProcess().Pop(&answer)) {
    return 1;
  }
  FreeBuffer(buffer);

  zodori::ZodoriMessage response;
  zodori::ZodoriMessage* decoded = &response;
  DecodeMessage(&decoded, answer.bytes.data(), answer.bytes.size());
  return response.body().GetExtension(demo::my_echo_response).name() == "hello" ? 0 : 2;
}
