/*
 * Checks the SQL and blob requests that a machine sends to a database proxy. Each test calls a
 * send method, pops the resulting frame from the outgoing queue, decodes it and compares its head
 * and body with the arguments. Flow numbers come from a counter shared by the process, so they are
 * compared with the counter or the returned value, not with fixed numbers.
 */
#include <functional>

#include "machine_fixture.h"
#include "morvento.1000.2000.pb.h"

namespace {

constexpr const char* kIp = "10.0.0.5";
constexpr unsigned kPort = 3306;

class MachineSqlTest : public MachineTest {
 protected:
  // The proxy's view of what the machine sent.
  zodori::ZodoriMessage SentToProxy() {
    // Taking the frame empties the queue, so this works once for each send.
    const QueuedFrame frame = Sent(FrameQueue::OutProcess());
    EXPECT_EQ(frame.ip, kIp);
    EXPECT_EQ(frame.port, kPort);
    return Decode(frame.bytes);
  }

  zodori::morvento::ExecuteSqlRequest SentSql() {
    return SentToProxy().body().GetExtension(zodori::morvento::execute_sql_request);
  }
};

TEST_F(MachineSqlTest, ARequestTellsTheProxyWhomToAnswer) {
  const uint32_t flow_no = machine_.SendSql(kIp, kPort, "db", "SELECT %d", 1);
  const zodori::Head head = SentToProxy().head();
  EXPECT_EQ(head.version(), 1u);
  EXPECT_EQ(head.flow_no(), flow_no);
  EXPECT_EQ(head.message_type(), 1000);
  EXPECT_EQ(head.worker_index(), 3);
  EXPECT_EQ(head.source_entity(), 7u);
  EXPECT_FALSE(head.session_no().empty());
  EXPECT_FALSE(head.has_access_token());
}

TEST_F(MachineSqlTest, AHostThatNamesNoWorkerIsWorkerZero) {
  // Undoes the fixture's redirection, so that the index 3 cannot reach the head.
  g_pWorkerIndex = worker_index_before_;
  machine_.SendSql(kIp, kPort, "db", "SELECT %d", 1);
  EXPECT_EQ(SentToProxy().head().worker_index(), 0);
}

TEST_F(MachineSqlTest, EachFormSendsItsTextAndSaysWhetherAnAnswerIsWanted) {
  // The form without arguments must send this untouched. If it were formatted, %s would read an
  // argument that isn't there and %% would shrink to a single percent sign.
  const std::string literal = "LIKE 'a%s%%'";
  const struct {
    std::function<uint32_t()> send;
    std::string sql;
    // A number before the text says whether an answer is wanted: 0 sets this field to 1, while 2,
    // or no number at all, sets it to 0.
    unsigned no_response;
  } forms[] = {
      {[&] { return machine_.SendSql(kIp, kPort, "db", "id=%d AND n LIKE 'a%%'", 4); },
       "id=4 AND n LIKE 'a%'", 0},
      {[&] { return machine_.SendSql(kIp, kPort, "db", literal); }, literal, 0},
      {[&] { return machine_.SendSql(kIp, kPort, "db", 0, "id=%d", 4); }, "id=4", 1},
      {[&] { return machine_.SendSql(kIp, kPort, "db", 2, "id=%d", 4); }, "id=4", 0},
      {[&] { return machine_.SendSql(kIp, kPort, "db", 0, literal); }, literal, 1},
  };
  for (const auto& form : forms) {
    // Read before sending, because the send uses up the counter's current value and returns it.
    const uint32_t expected_flow_no = iFlowno;
    EXPECT_EQ(form.send(), expected_flow_no);
    const auto request = SentSql();
    EXPECT_EQ(request.db(), "db");
    EXPECT_EQ(request.sql(), form.sql);
    // An absent field would also read as 0, so its presence is checked first.
    ASSERT_TRUE(request.has_no_response());
    EXPECT_EQ(request.no_response(), form.no_response);
  }
}

TEST_F(MachineSqlTest, TheBufferGrowsWithTheText) {
  // The buffer needs room for the closing NUL and grows in steps of 1024. 5000 characters fit the
  // initial 5120 bytes, 5120 characters need 5121 and get 6144, and 10000 get 10240.
  const struct {
    size_t length;
    int32_t buffer;
  } texts[] = {{5000, 5120}, {5120, 6144}, {10000, 10240}};
  for (const auto& text : texts) {
    const std::string sql(text.length, 'x');
    // A new machine each time, so that the size comes from this text alone.
    EchoMachine machine;
    machine.SendSql(kIp, kPort, "db", "%s", sql.c_str());
    EXPECT_EQ(SentSql().sql(), sql);
    EXPECT_EQ(machine.BufferSize(), text.buffer);
  }
}

TEST_F(MachineSqlTest, ABlobIsSentWhole) {
  // The explicit length keeps the bytes after the embedded NUL.
  const std::string blob("a\0b\xff", 4);
  const uint32_t flow_no =
      machine_.ReplaceBlob(kIp, kPort, "db", blob, "UPDATE t SET b=? WHERE id=%d", 4);
  const zodori::ZodoriMessage envelope = SentToProxy();
  EXPECT_EQ(envelope.head().message_type(), 1010);
  EXPECT_EQ(envelope.head().flow_no(), flow_no);
  const auto& request = envelope.body().GetExtension(zodori::morvento::replace_blob_request);
  EXPECT_EQ(request.db(), "db");
  // Only %d is replaced. The question mark stays, and the blob travels in a field of its own.
  EXPECT_EQ(request.sql(), "UPDATE t SET b=? WHERE id=4");
  EXPECT_EQ(request.blob(), blob);
}

// The part before the bad argument would be a valid statement of its own.
TEST_F(MachineSqlTest, NothingIsSentWhenTheTextCannotBeFormatted) {
  // 0x110000 is one past the last Unicode code point, so %ls cannot convert it and the formatting
  // fails.
  const wchar_t unprintable[] = {0x110000, 0};
  const uint32_t next_flow_no = iFlowno;
  EXPECT_EQ(machine_.SendSql(kIp, kPort, "db", "DELETE FROM t %ls", unprintable), 0u);
  EXPECT_EQ(machine_.SendSql(kIp, kPort, "db", 0, "DELETE FROM t %ls", unprintable), 0u);
  EXPECT_EQ(machine_.ReplaceBlob(kIp, kPort, "db", "blob", "DELETE FROM t %ls", unprintable), 0u);
  EXPECT_TRUE(IsEmpty(FrameQueue::OutProcess()));
  // A refused send uses up no flow number.
  EXPECT_EQ(iFlowno, next_flow_no);
  ASSERT_EQ(lines_.size(), 3u);
  for (const LogLine& line : lines_) {
    EXPECT_EQ(line.level, Log::kError);
    EXPECT_EQ(line.text, "Can't format the SQL text for database db, nothing sent");
  }
}

}  // namespace
