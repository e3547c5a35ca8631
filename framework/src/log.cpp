#include "zilo/log.h"

#include <cstdio>
#include <utility>

Log* g_pLog = nullptr;

namespace {

std::string Format(const char* format, va_list arguments) {
  va_list again;
  va_copy(again, arguments);
  const int length = vsnprintf(nullptr, 0, format, again);
  va_end(again);
  if (length < 0) return format;

  std::string text(length + 1, '\0');
  vsnprintf(text.data(), text.size(), format, arguments);
  text.pop_back();
  return text;
}

void WriteToStandardError(int level, const std::string& line, const std::string& bytes) {
  fprintf(stderr, "[%d] %s\n", level, line.c_str());
  for (const unsigned char byte : bytes) fprintf(stderr, "%02x", byte);
  if (!bytes.empty()) fputc('\n', stderr);
}

}  // namespace

Log::Log(int threshold) : Log(threshold, WriteToStandardError) {}

Log::Log(int threshold, Sink sink) : threshold_(threshold), sink_(std::move(sink)) {}

void Log::Debug(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  vBinaryLog(kDebug, nullptr, 0, format, arguments);
  va_end(arguments);
}

void Log::Error(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  vBinaryLog(kError, nullptr, 0, format, arguments);
  va_end(arguments);
}

void Log::BinaryLog(int level, const void* bytes, size_t length, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  vBinaryLog(level, bytes, length, format, arguments);
  va_end(arguments);
}

void Log::vBinaryLog(int level, const void* bytes, size_t length, const char* format,
                     va_list arguments) {
  const std::string attached =
      length == 0 ? std::string() : std::string(static_cast<const char*>(bytes), length);
  sink_(level, Format(format, arguments), attached);
}
