// Frames, encoding and decoding, and messages as text.
#include <arpa/inet.h>
#include <google/protobuf/io/zero_copy_stream.h>
#include <google/protobuf/message.h>

#include <climits>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <memory>

#include "field_access.h"
#include "message4c.h"
#include "zodori.pb.h"

using google::protobuf::DescriptorPool;
using google::protobuf::Message;
using google::protobuf::MessageFactory;
using google::protobuf::StringPiece;

namespace {

constexpr size_t kLengthSize = sizeof(uint32_t);

// The whole frame's size, as its length field tells. It can take more than 32 bits.
uint64_t FrameSize(const char* buffer) {
  uint32_t length;
  std::memcpy(&length, buffer, kLengthSize);
  return kLengthSize + uint64_t{ntohl(length)};
}

// Protobuf's own checked parse logs every required field that is missing, and a hostile
// frame can miss millions. ParseFrom() is ParsePartialFromArray() inlined, which a short frame
// feels.
bool Parse(Message& message, const void* bytes, size_t size) {
  return size <= INT_MAX &&
         message.ParseFrom<Message::kParsePartial>(
             StringPiece(static_cast<const char*>(bytes), size)) &&
         message.IsInitialized();
}

const Message* FindPrototype(const char* type_name) {
  const auto* type = DescriptorPool::generated_pool()->FindMessageTypeByName(type_name);
  if (type == nullptr) {
    std::fprintf(stderr, "libparcel.so: can't find name %s\n", type_name);
    return nullptr;
  }
  const Message* prototype = MessageFactory::generated_factory()->GetPrototype(type);
  if (prototype == nullptr) {
    std::fprintf(stderr, "libparcel.so: can't get prototype for name %s\n", type_name);
  }
  return prototype;
}

}  // namespace

int IsComplete(const char* buffer, uint32_t size) {
  if (size < kLengthSize) return 0;
  const uint64_t frame_size = FrameSize(buffer);
  if (frame_size > size) return 0;
  return frame_size <= INT_MAX ? static_cast<int>(frame_size) : kFailed;
}

int IsZodoriMessage(const char* buffer, uint32_t size) {
  return int64_t{IsComplete(buffer, size)} == int64_t{size};
}

int EncodeMessage(const void* message, char** buffer, uint32_t capacity) {
  const size_t size = AsMessage(message).ByteSizeLong();
  const size_t frame_size = size + kLengthSize;
  if (frame_size > INT_MAX) return kFailed;
  if (*buffer == nullptr) {
    *buffer = new char[frame_size];
  } else if (capacity < frame_size) {
    return kWrongSize;
  }
  const uint32_t length = htonl(static_cast<uint32_t>(size));
  std::memcpy(*buffer, &length, kLengthSize);
  AsMessage(message).SerializeWithCachedSizesToArray(
      reinterpret_cast<uint8_t*>(*buffer + kLengthSize));
  return static_cast<int>(frame_size);
}

int DecodeMessage(void** envelope, const char* buffer, uint32_t size) {
  if (size < kLengthSize) {
    std::printf("libparcel.so: iSize:%u\n", size);
    return 0;
  }
  const int frame_size = IsComplete(buffer, size);
  if (frame_size <= 0) return frame_size;

  std::unique_ptr<Message> created;
  if (*envelope == nullptr) created = std::make_unique<zodori::ZodoriMessage>();
  Message& target = created ? *created : AsMessage(*envelope);
  if (!Parse(target, buffer + kLengthSize, frame_size - kLengthSize)) return kFailed;
  if (created) *envelope = created.release();
  return frame_size;
}

int DecodeMessage(zodori::ZodoriMessage** envelope, const char* buffer, uint32_t size) {
  void* message = *envelope;
  const int result = DecodeMessage(&message, buffer, size);
  *envelope = static_cast<zodori::ZodoriMessage*>(message);
  return result;
}

int DecodeMessageWithoutSize(const char* type_name, void** message, const void* bytes,
                             uint32_t size) {
  const Message* prototype = FindPrototype(type_name);
  if (prototype == nullptr) return kFailed;

  std::unique_ptr<Message> created;
  if (*message == nullptr) created.reset(prototype->New());
  Message& target = created ? *created : AsMessage(*message);
  if (!Parse(target, bytes, size)) {
    std::fprintf(stderr, "libparcel.so: parse %u bytes failed for name %s\n", size, type_name);
    return kFailed;
  }
  if (created) *message = created.release();
  return 0;
}

int ParseFromZeroCopyStream(void* message, google::protobuf::io::ZeroCopyInputStream* stream) {
  Message& target = AsMessage(message);
  return target.ParsePartialFromZeroCopyStream(stream) && target.IsInitialized();
}

void* NewEmptyMessageWithName(const char* type_name) {
  const Message* prototype = FindPrototype(type_name);
  return prototype == nullptr ? nullptr : prototype->New();
}

int ByteSize(const void* message) {
  const size_t size = AsMessage(message).ByteSizeLong();
  return size <= INT_MAX ? static_cast<int>(size) : kFailed;
}

char* DebugString(const void* message, char** text) {
  const std::string rendered = AsMessage(message).DebugString();
  *text = new char[rendered.size() + 1];
  std::memcpy(*text, rendered.c_str(), rendered.size() + 1);
  return *text;
}

const char* ErrorString(const char* format, ...) {
  static char text[512];
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  return text;
}
