/*
 * Makes random identifiers from the kernel's random source and splits text at a separator.
 */
#include "zilo/text.h"

#include <sys/random.h>

#include <cerrno>
#include <cstdint>
#include <cstdio>
#include <system_error>

std::string MyUuid::NewUuid() {
  uint32_t words[4];
  // So few bytes come whole or not at all.
  while (getrandom(words, sizeof(words), 0) < 0) {
    if (errno != EINTR) throw std::system_error(errno, std::generic_category(), "getrandom");
  }
  const auto [first, middle, variant, last] = words;

  char text[37];
  // The literal 4 is the version. variant >> 18 leaves 14 bits, so the fourth group runs from 8000
  // to bfff. 32 digits, 4 hyphens and the NUL fill the 37 bytes.
  snprintf(text, sizeof(text), "%08x-%04x-4%03x-%04x-%04x%08x", first, middle >> 16, middle & 0xfff,
           0x8000 | (variant >> 18), variant & 0xffff, last);
  return text;
}

void StringSplit(const std::string& text, char separator, std::vector<std::string>& parts) {
  parts.clear();
  size_t begin = 0;
  for (size_t end; (end = text.find(separator, begin)) != std::string::npos; begin = end + 1) {
    parts.push_back(text.substr(begin, end - begin));
  }
  // Text without a separator, even empty text, gives one part.
  parts.push_back(text.substr(begin));
}
