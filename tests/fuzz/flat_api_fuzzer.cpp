// Feeds arbitrary bytes to the decoders, and arbitrary paths and texts to the functions that
// take them. See CMakeLists.txt for how to run it.
#include <fuzzer/FuzzedDataProvider.h>

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "message4c.h"
#include "secret_fields.h"
#include "zodori.pb.h"

namespace {

using zodori::ZodoriMessage;

void Check(bool holds) {
  if (!holds) std::abort();
}

std::string Frame(const ZodoriMessage& envelope) {
  char* buffer = nullptr;
  const int size = EncodeMessage(&envelope, &buffer, 0);
  std::string frame(buffer, size);
  FreeBuffer(buffer);
  return frame;
}

// A complete envelope. Bytes put behind it are merged into it, so that more of them decode.
std::string CompleteEnvelope() {
  ZodoriMessage envelope;
  NewMessage(&envelope, 1, std::string("session"), 1000, 0, false, 2, 3, nullptr, nullptr, nullptr);
  envelope.mutable_body();
  return envelope.SerializeAsString();
}

// Whatever decodes must come out of another frame unchanged.
std::unique_ptr<ZodoriMessage> DecodeFrame(const std::string& payload) {
  const auto size = static_cast<uint32_t>(payload.size());
  std::string frame(4, '\0');
  for (int i = 0; i < 4; ++i) frame[i] = static_cast<char>(size >> (24 - 8 * i));
  frame += payload;

  ZodoriMessage* envelope = nullptr;
  const int result = DecodeMessage(&envelope, frame.data(), static_cast<uint32_t>(frame.size()));
  Check(result == kFailed || result == static_cast<int>(frame.size()));
  Check((envelope != nullptr) == (result > 0));
  if (envelope == nullptr) return std::make_unique<ZodoriMessage>();

  const std::string encoded = Frame(*envelope);
  ZodoriMessage* again = nullptr;
  Check(DecodeMessage(&again, encoded.data(), static_cast<uint32_t>(encoded.size())) > 0);
  Check(Frame(*again) == encoded);
  ReleaseMessage(again);
  return std::unique_ptr<ZodoriMessage>(envelope);
}

// A write makes every element up to its index, which is slow by design.
bool HasCostlyIndex(const std::string& path) {
  if (path.find_first_not_of('.') == path.npos) return false;
  std::vector<sub_name_t> steps;
  TranslateName(path.c_str(), steps);
  return std::any_of(steps.begin(), steps.end(),
                     [](const sub_name_t& step) { return step.iIndex > 100; });
}

bool HasValue(const ZodoriMessage& envelope, const std::string& path) {
  char* text = nullptr;
  uint32_t length = 0;
  const bool found = GetFieldValueByFullName(&envelope, path.c_str(), &text, &length) == 0;
  if (found) Check(text[length] == '\0');
  FreeBuffer(text);
  return found;
}

bool Write(ZodoriMessage& envelope, const std::string& path, const std::string& value) {
  return SetFieldValueByFullName(&envelope, path.c_str(), value.c_str(),
                                 static_cast<uint32_t>(value.size())) == 0;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  FuzzedDataProvider input(data, size);
  const std::string path = input.ConsumeRandomLengthString(100).c_str();  // up to a NUL
  const std::string value = input.ConsumeRandomLengthString(100);
  const std::string start = input.ConsumeBool() ? CompleteEnvelope() : "";
  const std::string payload = start + input.ConsumeRemainingBytesAsString();

  const auto envelope = DecodeFrame(payload);
  HasValue(*envelope, path);
  GetFieldSizeByFullName(envelope.get(), path.c_str());
  GetEnumValue(path.c_str());
  if (!HasCostlyIndex(path)) {
    Write(*envelope, path, value);
    ZodoriMessage written;
    const bool is_plain = path.find("ext") == path.npos;
    if (Write(written, path, value) && is_plain) Check(HasValue(written, path));
  }
  MaskedText(*envelope);
  return 0;
}
