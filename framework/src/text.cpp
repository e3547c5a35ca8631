#include "zilo/text.h"

#include <cstdint>
#include <cstdio>
#include <random>

std::string MyUuid::NewUuid() {
  std::random_device random;
  const auto word = [&random] { return static_cast<uint32_t>(random()); };
  const uint32_t middle = word();
  const uint32_t variant = word();

  char text[37];
  snprintf(text, sizeof(text), "%08x-%04x-4%03x-%04x-%04x%08x", word(), middle >> 16,
           middle & 0xfff, 0x8000 | (variant >> 18), variant & 0xffff, word());
  return text;
}

void StringSplit(const std::string& text, char separator, std::vector<std::string>& parts) {
  parts.clear();
  size_t begin = 0;
  for (size_t end; (end = text.find(separator, begin)) != std::string::npos; begin = end + 1) {
    parts.push_back(text.substr(begin, end - begin));
  }
  parts.push_back(text.substr(begin));
}
