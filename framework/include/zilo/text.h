#pragma once

#include <string>
#include <vector>

class MyUuid {
 public:
  static std::string NewUuid();
};

// Sets `parts` to what stands between the separators, empty parts included.
void StringSplit(const std::string& text, char separator, std::vector<std::string>& parts);
