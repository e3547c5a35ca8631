/*
 * Checks the functions that turn messages into bytes and back. A frame is a four-byte big-endian
 * length, which does not count itself, followed by the serialized envelope. The tests build a
 * small envelope, encode it, and feed whole, cut, overlong or impossible input to the decoders.
 * Decoding a frame gives its full size, 0 while bytes are missing, or kFailed, whereas decoding a
 * bare message gives 0 on success. Buffers and messages that the functions allocate are released
 * by the caller.
 */
#include <google/protobuf/io/zero_copy_stream_impl_lite.h>
#include <gtest/gtest.h>

#include <climits>
#include <cstring>
#include <memory>

#include "message4c.h"
#include "morvento.1000.2000.pb.h"
#include "zodori.pb.h"

namespace {

using testing::internal::CaptureStderr;
using testing::internal::CaptureStdout;
using testing::internal::GetCapturedStderr;
using testing::internal::GetCapturedStdout;
using zodori::ZodoriMessage;

using Text = std::unique_ptr<char, decltype(&FreeBuffer)>;

ZodoriMessage MakeEnvelope() {
  ZodoriMessage envelope;
  NewMessage(&envelope, 1, std::string("session"), 1000, 0, false, 2, 3, nullptr, nullptr, nullptr);
  envelope.mutable_body()->mutable_simple_response()->mutable_rc()->set_retcode(5);
  return envelope;
}

std::string Encode(const ZodoriMessage& envelope) {
  char* buffer = nullptr;
  const int size = EncodeMessage(&envelope, &buffer, 0);
  // Takes over the buffer before the string is built, so it is freed even if that throws.
  const Text owner(buffer, FreeBuffer);
  return std::string(buffer, size);
}

// Claims a size that no protobuf call can handle.
class HugeMessage : public google::protobuf::Message {
 public:
  // 2^31 is one more than the largest int, the type in which protobuf counts sizes. The other
  // overrides only make the class concrete, so a function must refuse it before serializing.
  size_t ByteSizeLong() const override { return size_t{1} << 31; }
  HugeMessage* New(google::protobuf::Arena*) const override { return new HugeMessage; }
  int GetCachedSize() const override { return 0; }
  google::protobuf::Metadata GetMetadata() const override { return {}; }
};

TEST(Codec, AFrameIsItsBigEndianLengthAndTheEnvelope) {
  const ZodoriMessage envelope = MakeEnvelope();
  const std::string bytes = envelope.SerializeAsString();
  // One byte is enough for the size only while the envelope stays below 256 bytes.
  const std::string length = {0, 0, 0, static_cast<char>(bytes.size())};
  EXPECT_EQ(Encode(envelope), length + bytes);
}

TEST(Codec, EncodesIntoABufferThatIsLongEnough) {
  const ZodoriMessage envelope = MakeEnvelope();
  const std::string frame = Encode(envelope);
  // The filler makes a single stray write visible when the encoder refuses a buffer that is one
  // byte short.
  std::string room(frame.size(), '#');
  char* buffer = room.data();
  EXPECT_EQ(EncodeMessage(&envelope, &buffer, frame.size() - 1), kWrongSize);
  EXPECT_EQ(room, std::string(frame.size(), '#'));
  EXPECT_EQ(EncodeMessage(&envelope, &buffer, frame.size()), static_cast<int>(frame.size()));
  EXPECT_EQ(room, frame);
}

TEST(Codec, EncodesAMessageThatLacksRequiredFields) {
  // Nothing is set, so the envelope serializes to no bytes and the frame is just a length of 0.
  EXPECT_EQ(Encode(ZodoriMessage()), std::string(4, '\0'));
}

TEST(Codec, FindsTheFirstFrameOfABuffer) {
  const std::string frame = Encode(MakeEnvelope());
  const std::string cut = frame.substr(0, frame.size() - 1);
  const std::string more = frame + frame.substr(0, 3);
  // Claims 4294967295 bytes. Adding the four length bytes in 32 bits would wrap to 3 and make this
  // buffer look complete.
  const std::string endless(4, '\xff');
  const int whole = static_cast<int>(frame.size());
  // complete is the size of the first frame, or 0 if it isn't all there. exact is 1 when nothing
  // follows that frame, and an empty buffer counts as exact too.
  const struct {
    const std::string& bytes;
    int complete;
    int exact;
  } cases[] = {{frame, whole, 1}, {cut, 0, 0}, {more, whole, 0}, {endless, 0, 0}, {"", 0, 1}};
  for (const auto& [bytes, complete, exact] : cases) {
    const auto size = static_cast<uint32_t>(bytes.size());
    EXPECT_EQ(IsComplete(bytes.data(), size), complete) << size;
    EXPECT_EQ(IsZodoriMessage(bytes.data(), size), exact) << size;
    // Buffers too short for a length make DecodeMessage print a note, which has a test of its own.
    if (size < 4) continue;
    ZodoriMessage* envelope = nullptr;
    EXPECT_EQ(DecodeMessage(&envelope, bytes.data(), size), complete) << size;
    ASSERT_EQ(envelope != nullptr, complete > 0) << size;
    if (envelope != nullptr) {
      // Also holds for the buffer with three extra bytes, which are not part of the first frame.
      EXPECT_EQ(Encode(*envelope), frame);
    }
    ReleaseMessage(envelope);
  }
}

TEST(Codec, SaysWhenABufferIsTooShortForALength) {
  void* envelope = nullptr;
  CaptureStdout();
  // 0 means that more bytes are needed, so this is not a failure.
  EXPECT_EQ(DecodeMessage(&envelope, "abc", 3), 0);
  EXPECT_EQ(GetCapturedStdout(), "libparcel.so: iSize:3\n");
  EXPECT_EQ(envelope, nullptr);
}

TEST(Codec, RefusesAnEnvelopeWithoutItsRequiredFieldsInSilence) {
  // A complete frame with a length of 0, so the failure comes from the missing head and not from
  // missing bytes.
  const char frame[4] = {};
  void* envelope = nullptr;
  CaptureStderr();
  EXPECT_EQ(DecodeMessage(&envelope, frame, 4), kFailed);
  EXPECT_EQ(GetCapturedStderr(), "");
  EXPECT_EQ(envelope, nullptr);

  // A caller's own message stays the caller's after a failure, but its old content is gone.
  ZodoriMessage given = MakeEnvelope();
  ZodoriMessage* pointer = &given;
  EXPECT_EQ(DecodeMessage(&pointer, frame, 4), kFailed);
  EXPECT_EQ(pointer, &given);
  EXPECT_FALSE(given.has_head());
}

TEST(Codec, RefusesSizesThatProtobufCannotHandle) {
  // The length reads as 2^31, one more than an int holds. The array ends after these four bytes
  // although the calls claim UINT32_MAX, so the refusal must come before anything else is read.
  const char frame[4] = {'\x80', 0, 0, 0};  // only the length is read
  ZodoriMessage given = MakeEnvelope();
  void* envelope = &given;
  EXPECT_EQ(IsComplete(frame, UINT32_MAX), kFailed);
  EXPECT_EQ(IsZodoriMessage(frame, UINT32_MAX), 0);
  EXPECT_EQ(DecodeMessage(&envelope, frame, UINT32_MAX), kFailed);
  EXPECT_EQ(DecodeMessageWithoutSize("zodori.Head", &envelope, frame, UINT32_MAX), kFailed);
  // The size is refused before parsing starts, so the given envelope keeps its head.
  EXPECT_TRUE(given.has_head());

  const HugeMessage huge;
  char* buffer = nullptr;
  EXPECT_EQ(ByteSize(&huge), kFailed);
  EXPECT_EQ(EncodeMessage(&huge, &buffer, 0), kFailed);
  EXPECT_EQ(buffer, nullptr);
}

TEST(Codec, DecodesABareMessageByItsTypesName) {
  zodori::morvento::ExecuteSqlRequest request;
  request.set_db("users");
  request.set_sql("SELECT 1");
  const std::string bytes = request.SerializeAsString();
  const auto size = static_cast<uint32_t>(bytes.size());

  void* message = nullptr;
  const char* type = "zodori.morvento.ExecuteSqlRequest";
  // With a null pointer the function creates a message of the named type, which the caller must
  // release.
  ASSERT_EQ(DecodeMessageWithoutSize(type, &message, bytes.data(), size), 0);
  EXPECT_EQ(static_cast<zodori::morvento::ExecuteSqlRequest*>(message)->db(), "users");

  CaptureStderr();
  void* given = message;
  EXPECT_EQ(DecodeMessageWithoutSize("zodori.Nothing", &given, bytes.data(), size), kFailed);
  EXPECT_EQ(given, message);
  void* none = nullptr;
  // One byte ends inside the first field, so parsing fails and the new message is not handed out.
  EXPECT_EQ(DecodeMessageWithoutSize(type, &none, bytes.data(), 1), kFailed);
  EXPECT_EQ(none, nullptr);
  EXPECT_EQ(NewEmptyMessageWithName("zodori.Nothing"), nullptr);
  EXPECT_EQ(GetCapturedStderr(),
            "libparcel.so: can't find name zodori.Nothing\n"
            "libparcel.so: parse 1 bytes failed for name zodori.morvento.ExecuteSqlRequest\n"
            "libparcel.so: can't find name zodori.Nothing\n");
  ReleaseMessage(message);
}

TEST(Codec, ParsesAStreamOnlyWhenItHoldsAWholeMessage) {
  const std::string bytes = MakeEnvelope().SerializeAsString();
  // The cut stream breaks off inside a field. The empty one parses to an envelope without its
  // required fields, which is refused as well.
  for (const size_t size : {bytes.size(), bytes.size() - 1, size_t{0}}) {
    google::protobuf::io::ArrayInputStream stream(bytes.data(), static_cast<int>(size));
    ZodoriMessage envelope;
    EXPECT_EQ(ParseFromZeroCopyStream(&envelope, &stream), size == bytes.size()) << size;
  }
}

TEST(Codec, GivesTextsThatEndInANul) {
  char* text = nullptr;
  zodori::ResponseCode code;
  // The text is allocated for the caller, and a message without fields gives an empty string, not
  // null.
  EXPECT_STREQ(Text(DebugString(&code, &text), FreeBuffer).get(), "");
  code.set_retcode(7);
  EXPECT_STREQ(Text(DebugString(&code, &text), FreeBuffer).get(), "retcode: 7\n");

  const std::string long_text(600, 'x');
  // The text is cut to 511 characters, which makes 512 bytes with the NUL.
  EXPECT_EQ(ErrorString("%s", long_text.c_str()), long_text.substr(0, 511));
}

}  // namespace
