// Fields by path.
#include <zilo/text.h>

#include <climits>
#include <cstdlib>

#include "field_access.h"
#include "message4c.h"

// A path without a step is a caller's error in every build.
#undef NDEBUG
#include <cassert>

using google::protobuf::FieldDescriptor;
using google::protobuf::Message;

namespace {

// protobuf decodes no more levels of sub-messages than this, and frees them by recursion.
constexpr size_t kMaxDepth = 100;

bool IsIndex(const std::string& part) { return part[0] >= '0' && part[0] <= '9'; }

int ToIndex(const std::string& part) {
  const long index = std::strtol(part.c_str(), nullptr, 10);
  return index <= INT_MAX ? static_cast<int>(index) : -1;
}

// Gives no step for a path that is empty or all dots.
std::vector<sub_name_t> ParsePath(const char* path) {
  std::vector<std::string> parts;
  StringSplit(path, '.', parts);
  std::vector<sub_name_t> steps;
  bool index_may_follow = false;
  for (std::string& part : parts) {
    if (part.empty()) continue;
    if (index_may_follow && IsIndex(part)) {
      steps.back().iIndex = ToIndex(part);
      index_may_follow = false;
    } else {
      steps.push_back({std::move(part), 0});
      index_may_follow = true;
    }
  }
  return steps;
}

// The message that holds the path's last field, or NULL.
const void* FindHolder(const void* message, const std::vector<sub_name_t>& steps) {
  if (steps.empty()) return nullptr;
  for (size_t i = 0; i + 1 < steps.size() && message != nullptr; ++i) {
    message = GetField(message, steps[i].strName.c_str(), steps[i].iIndex);
  }
  return message;
}

// The same for a writer, whose path can have "ext" steps (message4c.h). `enter` takes a message, a
// field of it (NULL when there is none of that name) and an index, and gives the next message.
template <typename Pointer, typename Enter>
Pointer FollowWrite(Pointer message, const std::vector<sub_name_t>& steps, Enter enter) {
  if (steps.empty()) return nullptr;
  const size_t last = steps.size() - 1;
  const char* name_space = nullptr;
  for (size_t i = 0; i < last && message != nullptr; ++i) {
    const char* name = steps[i].strName.c_str();
    if (steps[i].strName == "ext" && GetExistFieldDescriptor_v3(message, name) == nullptr) {
      if (++i < last) name_space = steps[i].strName.c_str();
      continue;
    }
    message = enter(AsMessage(message), GetFieldDescriptorWithNS(message, name_space, name),
                    steps[i].iIndex);
    name_space = nullptr;
  }
  return message;
}

// Only the types on the way tell which steps are levels, so this goes through their prototypes.
bool IsTooDeep(const void* message, const std::vector<sub_name_t>& steps) {
  if (steps.size() <= kMaxDepth) return false;
  size_t depth = 0;
  FollowWrite(message, steps, [&](const Message& holder, const FieldDescriptor* field, int) {
    const bool goes_on = HoldsMessage(field) && ++depth <= kMaxDepth;
    auto* factory = holder.GetReflection()->GetMessageFactory();
    return goes_on ? factory->GetPrototype(field->message_type()) : nullptr;
  });
  return depth > kMaxDepth;
}

}  // namespace

void TranslateName(const char* path, std::vector<sub_name_t>& steps) {
  const std::vector<sub_name_t> vecSubNameString = ParsePath(path);
  assert(vecSubNameString.size() >= 1);
  steps.insert(steps.end(), vecSubNameString.begin(), vecSubNameString.end());
}

int GetFieldSizeByFullName(const void* message, const char* path) {
  const auto steps = ParsePath(path);
  const void* holder = FindHolder(message, steps);
  return holder != nullptr ? GetFieldSize(holder, steps.back().strName.c_str()) : kFailed;
}

int GetFieldValueByFullName(const void* message, const char* path, char** value, uint32_t* length) {
  const auto steps = ParsePath(path);
  const void* holder = FindHolder(message, steps);
  if (holder == nullptr) return kFailed;
  return GetFieldValue(holder, steps.back().strName.c_str(), value, length, steps.back().iIndex);
}

int SetFieldValueByFullName(void* message, const char* path, const char* value, uint32_t length) {
  const auto steps = ParsePath(path);
  if (IsTooDeep(message, steps)) return kFailed;
  void* holder = FollowWrite(message, steps, MutableSubMessage);
  if (holder == nullptr) return kFailed;
  return SetFieldValue(holder, steps.back().strName.c_str(), value, length, steps.back().iIndex);
}
