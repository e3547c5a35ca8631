/*
 * Tests the framework below the entry points: frame queues, the machine factory and pool, state
 * names, logging and the text helpers. Queue, factory, pool and name table exist once per process,
 * so tests that change them put them back. The program also defines its own getrandom, which
 * counts calls and passes them to the kernel, so that the cost of an identifier can be checked
 * exactly.
 */
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <memory>
#include <set>
#include <string>
#include <vector>

#include "zilo/frame_queue.h"
#include "zilo/log.h"
#include "zilo/machines.h"
#include "zilo/state_machine.h"
#include "zilo/text.h"

static int getrandom_calls;

// Takes the place of the system library's function in this program.
extern "C" ssize_t getrandom(void* buffer, size_t size, unsigned flags) {
  ++getrandom_calls;
  // The raw system call is needed because calling getrandom here would lead back into this
  // function.
  return syscall(SYS_getrandom, buffer, size, flags);
}

namespace {

// Defines just its type and name and so keeps the default handlers.
class IdleMachine : public StateMachine {
 public:
  int StateMachineType() override { return 7; }
  const char* MachineName() override { return "IdleMachine"; }
};

TEST(Framework, AFullQueueRefusesFramesUntilOneIsTaken) {
  FrameQueue& queue = FrameQueue::OutProcess();
  queue.SetCapacity(1);
  IdleMachine machine;
  // The array holds 4 bytes with its terminator. Passing 3 sends the inner NUL and leaves the last
  // one out.
  const char frame[] = "a\0b";
  EXPECT_TRUE(machine.SendMessageToOutProcess("10.0.0.1", 80, frame, 3));
  EXPECT_FALSE(machine.SendMessageToOutProcess("10.0.0.1", 80, frame, 3));

  QueuedFrame sent;
  ASSERT_TRUE(queue.Pop(&sent));
  EXPECT_EQ(sent.ip, "10.0.0.1");
  EXPECT_EQ(sent.bytes, std::string(frame, 3));
  EXPECT_FALSE(queue.Pop(&sent));
  // The queue is shared, so a capacity of 1 would also bind later users in this program.
  queue.SetCapacity(1024);
}

TEST(Framework, MachinesLiveInThePoolFromTheirCreation) {
  MachineFactory& factory = MachineFactory::Instance();
  factory.Register(7, [] { return std::make_unique<IdleMachine>(); });
  StateMachine* first = factory.NewMachine(7);
  StateMachine* second = factory.NewMachine(7);
  // The ids are copied because the machines cannot be asked for them after their removal.
  const uint32_t first_id = first->m_uiMachineId;
  const uint32_t second_id = second->m_uiMachineId;
  EXPECT_NE(first_id, second_id);
  EXPECT_EQ(MachinePool::Instance().GetMachine(first_id), first);

  MachinePool::Instance().Remove(first_id);
  EXPECT_EQ(MachinePool::Instance().GetMachine(first_id), nullptr);
  EXPECT_EQ(MachinePool::Instance().GetMachine(second_id), second);
  MachinePool::Instance().Remove(second_id);
  factory.Unregister(7);
  EXPECT_EQ(factory.NewMachine(7), nullptr);
}

TEST(Framework, StatesAreNamedByMachineType) {
  // 7 is the type that IdleMachine reports; a known type with an unknown state still gives the
  // fallback name.
  StateMachine::m_mapGlobalStateName[7][1] = "waiting";
  IdleMachine machine;
  EXPECT_STREQ(machine.StateName(1), "waiting");
  EXPECT_STREQ(machine.StateName(2), "undefined_state");
  StateMachine::m_mapGlobalStateName.clear();
  EXPECT_STREQ(machine.StateName(1), "undefined_state");
}

TEST(Framework, LogLinesAreNeverCut) {
  std::string line, attached;
  // The sink keeps the latest line, and its captured variables must outlive the log.
  Log log(Log::kError, [&](int, const std::string& text, const std::string& bytes) {
    line = text;
    attached = bytes;
  });
  EXPECT_FALSE(log.Takes(Log::kDebug));
  EXPECT_TRUE(log.Takes(Log::kError));
  const std::string text(100000, 'x');
  // The attached bytes start with a NUL, so their length is passed explicitly.
  log.BinaryLog(Log::kError, "\0\1", 2, "%s!", text.c_str());
  EXPECT_EQ(line, text + "!");
  EXPECT_EQ(attached, std::string("\0\1", 2));
}

// Every SQL request takes one. Counted, not timed: what other sources cost depends on the CPU.
TEST(Framework, AnIdIsUniqueAndCostsOneSystemCall) {
  // Set to zero here because earlier code in the process may have drawn random bytes too.
  getrandom_calls = 0;
  std::set<std::string> ids;
  for (int i = 0; i < 1000; ++i) ids.insert(MyUuid::NewUuid());
  // A set drops duplicates, so 1000 entries mean that all ids differ.
  EXPECT_EQ(ids.size(), 1000u);
  EXPECT_EQ(ids.begin()->size(), 36u);
  EXPECT_EQ(getrandom_calls, 1000);
}

TEST(Framework, SplitKeepsEmptyParts) {
  // The old entry shows that the output is cleared first. Three separators then give four parts,
  // two of them empty.
  std::vector<std::string> parts{"old"};
  StringSplit(".a..b", '.', parts);
  EXPECT_EQ(parts, (std::vector<std::string>{"", "a", "", "b"}));
}

}  // namespace
