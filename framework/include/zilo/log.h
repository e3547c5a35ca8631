#pragma once

#include <cstdarg>
#include <cstddef>
#include <functional>
#include <string>

// The process's log. It writes every line it is given: whoever composes one asks
// Takes() first, so that a line nobody wants costs nothing.
class Log {
 public:
  static constexpr int kDebug = 1;
  static constexpr int kError = 4;

  // Receives each line with the bytes attached to it, if any.
  using Sink = std::function<void(int level, const std::string& line, const std::string& bytes)>;

  explicit Log(int threshold);  // to standard error
  Log(int threshold, Sink sink);

  int Threshold() const { return threshold_; }
  bool Takes(int level) const { return threshold_ <= level; }

  void Debug(const char* format, ...) __attribute__((format(printf, 2, 3)));
  void Error(const char* format, ...) __attribute__((format(printf, 2, 3)));
  void BinaryLog(int level, const void* bytes, size_t length, const char* format, ...)
      __attribute__((format(printf, 5, 6)));
  void vBinaryLog(int level, const void* bytes, size_t length, const char* format,
                  va_list arguments) __attribute__((format(printf, 5, 0)));

 private:
  int threshold_;
  Sink sink_;
};

extern Log* g_pLog;  // null: no logging
