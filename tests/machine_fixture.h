// A machine in a process whose queues and log the test can read.
#pragma once

#include <gtest/gtest.h>
#include <zilo/frame_queue.h>
#include <zilo/log.h>
#include <zilo/process.h>

#include <memory>
#include <string>
#include <vector>

#include "machine_util.h"
#include "message4c.h"
#include "vostrelo.9000000.9000010.pb.h"
#include "zodori.pb.h"

// The overrides give the machine the type and name that the tests expect in its messages and trace
// lines. BufferSize lets them watch the base class's buffer grow.
class EchoMachine : public MachineUtil {
 public:
  int StateMachineType() override { return zodori::vostrelo::MY_ECHO_REQUEST; }
  const char* MachineName() override { return "EchoMachine"; }

  int32_t BufferSize() const { return m_iBufferSize; }
};

class MachineTest : public testing::Test {
 protected:
  struct LogLine {
    int level;
    std::string text;
    std::string bytes;
  };

  // The code under test finds its log and worker index through global pointers, so both are aimed
  // at members of this fixture for the length of one test.
  MachineTest() {
    g_pLog = &log_;
    g_pWorkerIndex = &worker_index_;
    machine_.m_uiMachineId = 7;
  }

  // The pointers must not outlast the members they aim at. The queues belong to the whole process,
  // so a frame left by a failed test would otherwise turn up in the next one.
  ~MachineTest() override {
    g_pLog = nullptr;
    g_pWorkerIndex = worker_index_before_;
    Drain(FrameQueue::OutProcess());
    Drain(FrameQueue::InProcess());
  }

  // An envelope that a peer could send, with a token that must not show in the log.
  static zodori::ZodoriMessage Echo(int message_type, uint32_t source_entity,
                                    const std::string& name = "ping") {
    zodori::ZodoriMessage envelope;
    NewMessage(&envelope, 5, std::string("session"), message_type, 0, false, source_entity, 0,
               nullptr, "open sesame", nullptr);
    auto* echo = envelope.mutable_body()->MutableExtension(zodori::vostrelo::my_echo_request);
    echo->set_id("1");
    echo->set_name(name);
    return envelope;
  }

  // A null buffer makes EncodeMessage allocate one. The bytes are copied by length, since the
  // big-endian length in front contains NULs.
  static std::string Frame(const zodori::ZodoriMessage& envelope) {
    char* buffer = nullptr;
    const int length = EncodeMessage(&envelope, &buffer, 0);
    const std::string frame(buffer, length);
    FreeBuffer(buffer);
    return frame;
  }

  // The only frame in the queue.
  static QueuedFrame Sent(FrameQueue& queue) {
    // The second Pop has to fail, which proves that there was exactly one frame.
    QueuedFrame frame, more;
    EXPECT_TRUE(queue.Pop(&frame)) << "nothing was sent";
    EXPECT_FALSE(queue.Pop(&more)) << "more than one frame was sent";
    return frame;
  }

  // It pops to find out, so a frame that is there is lost. Drain relies on that.
  static bool IsEmpty(FrameQueue& queue) {
    QueuedFrame frame;
    return !queue.Pop(&frame);
  }

  static zodori::ZodoriMessage Decode(const std::string& frame) {
    zodori::ZodoriMessage envelope;
    void* target = &envelope;
    EXPECT_EQ(DecodeMessage(&target, frame.data(), frame.size()), static_cast<int>(frame.size()));
    return envelope;
  }

  // Declared before log_, whose sink appends to it, and so destroyed after it.
  std::vector<LogLine> lines_;
  Log log_{Log::kDebug, [this](int level, const std::string& text, const std::string& bytes) {
             lines_.push_back({level, text, bytes});
           }};
  // Initialised before the constructor's body replaces the global, so it holds the pointer to put
  // back.
  const int* const worker_index_before_ = g_pWorkerIndex;
  int worker_index_ = 3;
  EchoMachine machine_;

 private:
  static void Drain(FrameQueue& queue) {
    while (!IsEmpty(queue)) continue;
  }
};
