/*
 * Tests the calls through which work enters: ProcessMessage for framed bytes,
 * ProcessInternalMessage for a message object and Routine for periodic jobs. The fixture registers
 * a machine type for echo requests and puts one waiting machine into the pool, so a test can tell
 * a new machine from one that was already there. Factory, pool, routine list and clock pointer are
 * global, which is why the fixture's destructor undoes what the tests did to them.
 */
#include <zilo/entry_points.h>
#include <zilo/machines.h>

#include "machine_fixture.h"

namespace {

using zodori::vostrelo::MY_ECHO_REQUEST;
using zodori::vostrelo::MY_ECHO_RESPONSE;

class EntryPointsTest : public MachineTest {
 protected:
  EntryPointsTest() {
    MachineFactory::Instance().Register(MY_ECHO_REQUEST,
                                        [] { return std::make_unique<EchoMachine>(); });
    // The pool takes ownership; waiting_ is just a view of the machine and dies with the Remove in
    // the destructor.
    waiting_ = MachinePool::Instance().Add(std::make_unique<EchoMachine>());
  }

  ~EntryPointsTest() override {
    MachineFactory::Instance().Unregister(MY_ECHO_REQUEST);
    MachinePool::Instance().Remove(waiting_->m_uiMachineId);
    MachineUtil::m_vecRoutings.clear();
    // The routine test points this at a local variable, which is gone by now.
    g_pNow = nullptr;
  }

  // After a success the test has to release message_ and, if a new machine was made, remove it
  // from the pool.
  int Process(const std::string& frame) {
    return ProcessMessage(nullptr, frame.data(), frame.size(), &message_, &found_);
  }

  StateMachine* Found() const { return static_cast<StateMachine*>(found_); }

  StateMachine* waiting_;
  void* message_ = nullptr;
  void* found_ = nullptr;
};

TEST_F(EntryPointsTest, ARequestStartsANewMachineEvenWhereAnotherOneWaits) {
  ASSERT_EQ(Process(Frame(Echo(MY_ECHO_REQUEST, waiting_->m_uiMachineId))), 0);
  EXPECT_NE(found_, waiting_);
  EXPECT_EQ(Found(), MachinePool::Instance().GetMachine(Found()->m_uiMachineId));
  EXPECT_EQ(Found()->m_strOrigin, "from_proc_in");
  EXPECT_EQ(static_cast<zodori::ZodoriMessage*>(message_)->head().flow_no(), 5u);
  ReleaseMessage(message_);
  MachinePool::Instance().Remove(Found()->m_uiMachineId);
}

TEST_F(EntryPointsTest, AResponseReachesTheMachineInItsSourceEntity) {
  ASSERT_EQ(Process(Frame(Echo(MY_ECHO_RESPONSE, waiting_->m_uiMachineId))), 0);
  EXPECT_EQ(found_, waiting_);
  EXPECT_EQ(waiting_->m_strOrigin, "from_proc_out");
  ReleaseMessage(message_);
}

TEST_F(EntryPointsTest, AMessageWithoutMachineIsLoggedWithoutItsSecretsAndDropped) {
  // Any non-null pointer will do here: it shows that a failed call resets the output to null.
  message_ = this;
  EXPECT_EQ(Process(Frame(Echo(MY_ECHO_RESPONSE, 0xFFFFFFFF))), -1);
  EXPECT_EQ(message_, nullptr);
  EXPECT_EQ(found_, nullptr);
  ASSERT_EQ(lines_.size(), 1u);
  EXPECT_EQ(lines_[0].level, Log::kError);
  // A position of 0 means that the line begins with this text.
  EXPECT_EQ(lines_[0].text.find("Can't found machine for\nhead {"), 0u) << lines_[0].text;
  // The field's name may appear in the log, its value may not.
  EXPECT_NE(lines_[0].text.find("access_token"), std::string::npos);
  EXPECT_EQ(lines_[0].text.find("open sesame"), std::string::npos);
}

TEST_F(EntryPointsTest, APeerCannotFloodTheErrorLineButATraceIsWhole) {
  zodori::ZodoriMessage many = Echo(MY_ECHO_RESPONSE, 0xFFFFFFFF);
  auto* beat = many.mutable_body()->mutable_heart_beat_request();
  // Even an empty payload prints as 11 characters, so 50000 of them pass 500000 bytes of text
  // though the frame is far smaller. The other message reaches that size with a single value.
  for (int i = 0; i < 50000; ++i) beat->add_payload("");
  zodori::ZodoriMessage one_long = Echo(MY_ECHO_RESPONSE, 0xFFFFFFFF, std::string(500000, '\1'));

  machine_.m_bTrace = true;
  InternalHead_t connection;
  for (zodori::ZodoriMessage* message : {&many, &one_long}) {
    lines_.clear();
    EXPECT_EQ(Process(Frame(*message)), -1);
    // With tracing on, this logs the same message in full, which gives the text that the shortened
    // error line is compared with.
    machine_.PreTranslate(&connection, message);
    ASSERT_EQ(lines_.size(), 2u);
    const std::string whole = lines_[1].text.substr(lines_[1].text.find('\n') + 1);
    EXPECT_GT(whole.size(), 500000u);
    // Not EXPECT_EQ, which would print both texts.
    EXPECT_TRUE(lines_[0].text ==
                "Can't found machine for\n" + whole.substr(0, 65536) + "\n[cut]\n")
        << lines_[0].text.size() << " bytes";
  }
}

TEST_F(EntryPointsTest, ABadFrameIsReportedByItsSizeAlone) {
  std::string garbled = Frame(Echo(MY_ECHO_REQUEST, 1));
  // Byte 4 is the first one behind the length prefix. The low three bits of 0xff ask for wire type
  // 7, which protobuf does not have.
  garbled[4] = '\xff';
  const std::string cut = Frame(Echo(MY_ECHO_REQUEST, 1)).substr(0, 20);
  for (const std::string& frame : {garbled, cut, std::string()}) {
    lines_.clear();
    EXPECT_EQ(Process(frame), -1);
    EXPECT_EQ(message_, nullptr);
    ASSERT_EQ(lines_.size(), 1u);
    EXPECT_EQ(lines_[0].text, "Can't parse " + std::to_string(frame.size()) + " bytes machine");
    EXPECT_EQ(lines_[0].bytes, "");
  }
}

TEST_F(EntryPointsTest, AnInternalRequestStartsAMachineThatKnowsWhereToAnswer) {
  zodori::ZodoriMessage request = Echo(MY_ECHO_REQUEST, 1);
  ASSERT_EQ(ProcessInternalMessage(42, &request, &found_), 0);
  EXPECT_EQ(Found()->m_iInternalReplyId, 42);
  // A machine started by a frame has "from_proc_in" here; one started internally keeps the field
  // empty.
  EXPECT_EQ(Found()->m_strOrigin, "");
  EXPECT_EQ(lines_.at(0).text, "Recv new message:9000008");
  MachinePool::Instance().Remove(Found()->m_uiMachineId);

  found_ = nullptr;
  // This names a machine that does wait in the pool, yet a response is refused on the internal
  // way.
  zodori::ZodoriMessage unknown = Echo(MY_ECHO_RESPONSE, waiting_->m_uiMachineId);
  zodori::ZodoriMessage headless;
  EXPECT_EQ(ProcessInternalMessage(42, &unknown, &found_), -1);
  EXPECT_EQ(ProcessInternalMessage(42, &headless, &found_), -1);
  EXPECT_EQ(found_, nullptr);
}

TEST_F(EntryPointsTest, OneDueRoutineRunsPerCall) {
  timeval now{1000, 0};
  g_pNow = &now;
  // 99 is returned by no routine, so finding it later means that the result was not written.
  uintptr_t result = 99;
  EXPECT_EQ(Routine(&result), 0u);

  // Both are due at 1000, but a call runs just one, so the second waits for the next call. It then
  // runs at 1060 and 1120, 60 seconds apart each time; at 1059 one second is still lacking.
  MachineUtil::m_vecRoutings = {
      {0, true, 0, 0, [] { return uintptr_t{11}; }},
      {60, false, 0, 0, [] { return uintptr_t{12}; }},
  };
  const struct {
    time_t clock;
    uintptr_t returned;
    uintptr_t result;
  } calls[] = {
      {1000, 11, 11},  // runs once
      {1000, 12, 12},  // runs every minute
      {1059, 2, 99},   // none is due: the number of routines
      {1060, 12, 12},  // the next minute
      {500, 2, 99},    // the clock went back
      {1120, 12, 12},  // and has caught up
  };
  for (const auto& call : calls) {
    SCOPED_TRACE(call.clock);
    now.tv_sec = call.clock;
    result = 99;
    EXPECT_EQ(Routine(&result), call.returned);
    EXPECT_EQ(result, call.result);
  }
  EXPECT_EQ(MachineUtil::m_vecRoutings[0].iRunCount, 1);
  EXPECT_EQ(MachineUtil::m_vecRoutings[1].iRunCount, 3);
}

}  // namespace
