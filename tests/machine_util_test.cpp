/*
 * Checks how a machine numbers, sends and traces messages, and how it runs background work. The
 * tests drive one machine and then look at where the message came out: the outgoing queue for
 * requests, the incoming side's queue for responses, or internal_send for messages that stay in
 * the process. Trace checks compare the first line of each log entry, in order. The internal send
 * pointers and the state names are global, so the fixture sets the pointers before each test and
 * clears both afterwards.
 */
#include "machine_util.h"

#include <arpa/inet.h>
#include <zilo/actions.h>

#include <csignal>
#include <cstdio>

#include "machine_fixture.h"

namespace {

using zodori::vostrelo::MY_ECHO_REQUEST;

// Copied while the program loads, since the counter may have moved by the time a test looks at it.
const uint32_t flowno_at_load = iFlowno;

// What the process's internal way was given last.
struct InternalSend {
  std::string text;
  int64_t address = -1;  // machine or reply id
} internal_send;

int KeepInternalSend(void* envelope, int64_t address) {
  // The callee owns the envelope, so its content is saved as bytes before the release.
  internal_send = {static_cast<zodori::ZodoriMessage*>(envelope)->SerializeAsString(), address};
  ReleaseMessage(envelope);
  // An unusual value, so that a test can tell that the sender passes on this result.
  return 17;
}

class MachineUtilTest : public MachineTest {
 protected:
  MachineUtilTest() {
    // Back to address -1, so that a send from an earlier test cannot satisfy this one.
    internal_send = {};
    // The two pointers take their arguments in opposite order. Here the number is the sending
    // machine's id, below it is the reply id, and both end up in the same record.
    ptrSendInternalRequest = [](uint32_t id, void* envelope) {
      return KeepInternalSend(envelope, id);
    };
    ptrSendInternalResponse = [](void* envelope, int32_t id) {
      return KeepInternalSend(envelope, id);
    };
    // The address is in network byte order, as inet_addr gives it, but the port is a plain number.
    connection_.peer_addr = inet_addr("10.0.0.9");
    connection_.peer_port = 4000;
    machine_.m_sConnection = connection_;
  }

  ~MachineUtilTest() override {
    ptrSendInternalRequest = nullptr;
    ptrSendInternalResponse = nullptr;
    StateMachine::m_mapGlobalStateName.clear();
  }

  // The first lines of the trace, which say who sent what where.
  std::vector<std::string> Traced() const {
    std::vector<std::string> heads;
    // A line without a newline is kept whole, because find then gives npos.
    for (const LogLine& line : lines_) heads.push_back(line.text.substr(0, line.text.find('\n')));
    return heads;
  }

  InternalHead_t connection_;
  const zodori::ZodoriMessage envelope_ = Echo(MY_ECHO_REQUEST, 7);
};

using Lines = std::vector<std::string>;

TEST_F(MachineUtilTest, FlowNumbersStartAt1024AgainAfterTheLast) {
  EXPECT_EQ(flowno_at_load, 1024u);
  // The last 32-bit value is still handed out. After it the counter skips 0 to 1023, so 0 stays
  // free to mean that nothing was sent.
  iFlowno = 0xFFFFFFFF;
  EXPECT_EQ(MachineUtil::Flowno(), 0xFFFFFFFF);
  EXPECT_EQ(MachineUtil::Flowno(), 1024u);
  EXPECT_EQ(MachineUtil::Flowno(), 1025u);
}

TEST_F(MachineUtilTest, OnlyAnOverriddenMachineHasAType) {
  // The base version aborts, so the call is made in a child process.
  EXPECT_EXIT(MachineUtil().StateMachineType(), testing::KilledBySignal(SIGABRT), "");
}

TEST_F(MachineUtilTest, ReceivedMessagesAreTracedWithTheirSecretsMasked) {
  StateMachine::m_mapGlobalStateName[MY_ECHO_REQUEST][2] = "answering";
  machine_.m_iState = 2;
  machine_.m_strOrigin = "from_proc_in";
  zodori::ZodoriMessage message = envelope_;

  machine_.PreTranslate(&connection_, &message);
  EXPECT_EQ(Traced(), Lines{});  // the machine's trace is off

  machine_.m_bTrace = true;
  // Even with the trace on, a null connection or message must be passed over without a line.
  machine_.PreTranslate(nullptr, &message);
  machine_.PreTranslate(&connection_, nullptr);
  // With this threshold a trace line counts as too unimportant to log, and the sink fails the test
  // if one arrives.
  Log errors_only(Log::kError,
                  [](int, const std::string& line, const std::string&) { ADD_FAILURE() << line; });
  g_pLog = &errors_only;
  machine_.PreTranslate(&connection_, &message);
  g_pLog = &log_;
  EXPECT_EQ(Traced(), Lines{});

  machine_.PreTranslate(&connection_, &message);
  EXPECT_EQ(Traced(), Lines{"machine:EchoMachine(7)|state:answering|from_proc_in 10.0.0.9:4000"});
  // Finding the name shows that the message is printed, so the token's absence is not just an
  // empty trace.
  EXPECT_NE(lines_[0].text.find("name: \"ping\""), std::string::npos);
  EXPECT_EQ(lines_[0].text.find("open sesame"), std::string::npos);
}

TEST_F(MachineUtilTest, ARequestGoesToItsPeer) {
  machine_.m_bTrace = true;
  EXPECT_EQ(machine_.SendRequestByAddr(&envelope_, inet_addr("10.0.0.1"), 80), 0);
  const QueuedFrame frame = Sent(FrameQueue::OutProcess());
  EXPECT_EQ(frame.ip, "10.0.0.1");
  EXPECT_EQ(frame.port, 80u);
  EXPECT_EQ(frame.bytes, Frame(envelope_));
  // No name is registered for the machine's state here, hence undefined_state.
  EXPECT_EQ(Traced(),
            Lines{"machine:EchoMachine(7)|state:undefined_state|to_proc_out 10.0.0.1:80"});
}

TEST_F(MachineUtilTest, AResponseGoesBackOnTheConnectionOfItsRequest) {
  machine_.m_bTrace = true;
  // The target is m_sConnection, which the fixture filled in, and the frame goes to the queue of
  // the incoming side.
  EXPECT_EQ(machine_.SendResponse(&envelope_), 0);
  const QueuedFrame frame = Sent(FrameQueue::InProcess());
  EXPECT_EQ(frame.ip, "10.0.0.9");
  EXPECT_EQ(frame.port, 4000u);
  EXPECT_EQ(frame.bytes, Frame(envelope_));
  EXPECT_EQ(Traced(),
            Lines{"machine:EchoMachine(7)|state:undefined_state|to_proc_in 10.0.0.9:4000"});
}

TEST_F(MachineUtilTest, AnInternalRequestIsAnsweredInternally) {
  machine_.m_bTrace = true;
  // Once a reply id is set, the response takes the internal way and the connection's queue stays
  // empty.
  machine_.m_iInternalReplyId = 42;
  EXPECT_EQ(machine_.SendResponse(&envelope_), 17);
  EXPECT_EQ(internal_send.address, 42);
  EXPECT_EQ(internal_send.text, envelope_.SerializeAsString());
  EXPECT_TRUE(IsEmpty(FrameQueue::InProcess()));
  // The first line still names the connection, although the message then goes the internal way,
  // which adds a line of its own.
  EXPECT_EQ(Traced(),
            (Lines{"machine:EchoMachine(7)|state:undefined_state|to_proc_in 10.0.0.9:4000",
                   "machine:EchoMachine(7)|state:undefined_state|to_internal_out"}));
}

TEST_F(MachineUtilTest, AGivenReplyIdComesBeforeTheMachinesOwn) {
  machine_.m_bTrace = true;
  machine_.m_iInternalReplyId = 42;
  // Machine id 8 and reply id 43 are used for this call in place of the machine's own 7 and 42.
  EXPECT_EQ(machine_.SendResponseTo(&envelope_, connection_, 8, 43), 17);
  EXPECT_EQ(internal_send.address, 43);
  EXPECT_TRUE(IsEmpty(FrameQueue::InProcess()));
  EXPECT_EQ(Traced(), (Lines{"machine:EchoMachine(8)|state:undefined_state|to_internal_res",
                             "machine:EchoMachine(8)|state:undefined_state|to_internal_out"}));
}

TEST_F(MachineUtilTest, AnInternalRequestNamesItsSender) {
  EXPECT_EQ(machine_.SendInternalRequest(&envelope_), 17);
  EXPECT_EQ(internal_send.address, 7);
  EXPECT_EQ(internal_send.text, envelope_.SerializeAsString());
}

// The trace flag is off here, so these two lines are logged without it.
TEST_F(MachineUtilTest, AMissingInternalWayIsReported) {
  ptrSendInternalRequest = nullptr;
  ptrSendInternalResponse = nullptr;
  EXPECT_EQ(machine_.SendInternalRequest(&envelope_), -1);
  EXPECT_EQ(machine_.SendInternalResponse(&envelope_, 8, 43), -1);
  EXPECT_EQ(
      Traced(),
      (Lines{"machine:EchoMachine(7)|state:undefined_state|ptrSendInternalRequest invalid",
             "machine:EchoMachine(7)|state:undefined_state|ptrSendInternalResponse invalid"}));
}

TEST_F(MachineUtilTest, TheBufferIsReplacedOnlyByALargerFrame) {
  EXPECT_EQ(machine_.BufferSize(), 5120);
  // 6000 characters exceed the initial 5120 bytes. The buffer then takes exactly the frame's size,
  // unlike the SQL text, which grows it in steps of 1024.
  const zodori::ZodoriMessage large = Echo(MY_ECHO_REQUEST, 7, std::string(6000, 'x'));
  const std::string large_frame = Frame(large);
  machine_.SendRequest(&large, "10.0.0.1", 80);
  EXPECT_EQ(Sent(FrameQueue::OutProcess()).bytes, large_frame);
  EXPECT_EQ(machine_.BufferSize(), static_cast<int32_t>(large_frame.size()));

  machine_.SendRequest(&envelope_, "10.0.0.1", 80);
  // The buffer is now larger than this frame, so the comparison also shows that only the frame's
  // own bytes are sent.
  EXPECT_EQ(Sent(FrameQueue::OutProcess()).bytes, Frame(envelope_));
  EXPECT_EQ(machine_.BufferSize(), static_cast<int32_t>(large_frame.size()));
}

TEST_F(MachineUtilTest, AFullQueueStopsTheProcess) {
  Log to_stderr(Log::kError + 1);  // the reason is told whatever the threshold
  g_pLog = &to_stderr;
  // With no capacity, the first frame already finds the queue full.
  FrameQueue::OutProcess().SetCapacity(0);
  FrameQueue::InProcess().SetCapacity(0);
  EXPECT_DEATH(machine_.SendRequest(&envelope_, "10.0.0.1", 80), "OutProcess's MQ is full");
  EXPECT_DEATH(machine_.SendResponse(&envelope_), "InProcess's MQ is full");
  // The queues outlive the test, so later tests need room in them again.
  FrameQueue::OutProcess().SetCapacity(1024);
  FrameQueue::InProcess().SetCapacity(1024);
}

TEST_F(MachineUtilTest, BackgroundWorkCarriesTheMachineAndItsFlowNumber) {
  struct : LongActionMethod {
    int Run(uint32_t machine_id, uint32_t flow_no) override {
      machine = machine_id;
      flow = flow_no;
      return 0;
    }
    uint32_t machine = 0;
    uint32_t flow = 0;
  } action;
  // The action lives on this stack and is read right after the call, so Run must have finished by
  // the time the call returns.
  const uint32_t flow_no = machine_.SendLongAction(&action);
  EXPECT_EQ(action.machine, 7u);
  EXPECT_EQ(action.flow, flow_no);

  // Closing the temporary file also deletes it, so fd is valid only as long as this owner.
  const std::unique_ptr<FILE, decltype(&fclose)> file(tmpfile(), fclose);
  const int fd = fileno(file.get());
  char text[] = "abc";
  EXPECT_EQ(machine_.SendAioWrite(fd, text, 3, 10), 3);
  EXPECT_EQ(machine_.SendAioFDSync(fd), 0);
  // The last argument is the file offset. "abc" was written at 10, so two bytes from 11 are "bc".
  // They replace the first two characters of text and leave its old "c", which gives "bcc".
  EXPECT_EQ(machine_.SendAioRead(fd, text, 2, 11), 2);
  EXPECT_STREQ(text, "bcc");
}

}  // namespace
