// Fields by name, with their values as text.
#include <strings.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <set>

#include "field_access.h"
#include "message4c.h"

using google::protobuf::EnumDescriptor;
using google::protobuf::FieldDescriptor;

namespace {

using FieldNames = std::set<std::string, std::less<>>;

// Callers may rely on this much room behind every delivered text.
constexpr size_t kMinTextCapacity = 256;

char* NewText(const std::string& text) {
  char* copy = new char[std::max(kMinTextCapacity, text.size() + 1)];
  std::memcpy(copy, text.c_str(), text.size() + 1);
  return copy;
}

template <typename T>
std::string ToText(const T& value) {
  if constexpr (std::is_same_v<T, std::string>) {
    return value;
  } else if constexpr (std::is_same_v<T, EnumValue>) {
    return value->full_name();
  } else {
    return std::to_string(value);
  }
}

EnumValue FindEnumValue(const EnumDescriptor* type, const char* text) {
  const char* last_dot = std::strrchr(text, '.');
  const auto* named = type->FindValueByName(last_dot != nullptr ? last_dot + 1 : text);
  if (named != nullptr && named->full_name() == text) return named;

  char* end;
  const long number = std::strtol(text, &end, 10);
  return end != text ? type->FindValueByNumber(static_cast<int>(number)) : nullptr;
}

bool IsTrue(const char* text) {
  return strcasecmp(text, "true") == 0 || strcasecmp(text, "yes") == 0 ||
         static_cast<int>(std::strtol(text, nullptr, 10)) != 0;
}

// Only an enum field can refuse a text.
template <typename T>
std::optional<T> FromText(const FieldDescriptor* field, const char* text, uint32_t length) {
  if constexpr (std::is_same_v<T, std::string>) {
    return std::string(text, length);
  } else if constexpr (std::is_same_v<T, EnumValue>) {
    const EnumValue value = FindEnumValue(field->enum_type(), text);
    return value != nullptr ? std::optional(value) : std::nullopt;
  } else if constexpr (std::is_same_v<T, bool>) {
    return IsTrue(text);
  } else if constexpr (std::is_same_v<T, double>) {
    return std::strtod(text, nullptr);
  } else if constexpr (std::is_same_v<T, float>) {
    return std::strtof(text, nullptr);
  } else if constexpr (std::is_signed_v<T>) {
    return static_cast<T>(std::strtol(text, nullptr, 10));
  } else {
    return static_cast<T>(std::strtoul(text, nullptr, 10));
  }
}

}  // namespace

const void* GetField(const void* message, const char* name, int index) {
  return SubMessage(AsMessage(message), GetExistFieldDescriptor(message, name), index);
}

void* MutableField(void* message, const char* name, int index) {
  return MutableFieldWithNS(message, nullptr, name, index);
}

void* MutableFieldWithNS(void* message, const char* name_space, const char* name, int index) {
  return MutableSubMessage(AsMessage(message), GetFieldDescriptorWithNS(message, name_space, name),
                           index);
}

int GetFieldSize(const void* message, const char* name) {
  const auto* field = GetExistFieldDescriptor(message, name);
  if (field == nullptr) return kFailed;
  if (!field->is_repeated()) return kWrongSize;
  return AsMessage(message).GetReflection()->FieldSize(AsMessage(message), field);
}

int GetFieldValue(const void* message, const char* name, char** value, uint32_t* length,
                  int index) {
  const auto* field = GetExistFieldDescriptor(message, name);
  if (field == nullptr || !HasElement(AsMessage(message), field, index)) return kFailed;
  const auto deliver = [&](const auto& accessors) {
    const std::string text = ToText(accessors.Read(AsMessage(message), field, index));
    *value = NewText(text);
    *length = static_cast<uint32_t>(text.size());
    return 0;
  };
  if (field->cpp_type() == FieldDescriptor::CPPTYPE_MESSAGE) *value = NewText("");
  return WithFieldValue(field, deliver, kFailed);
}

int SetFieldValue(void* message, const char* name, const char* value, uint32_t length, int index) {
  const auto* field = GetFieldDescriptor(message, name);
  if (field == nullptr || value == nullptr) return kFailed;
  if (!CanHaveElement(AsMessage(message), field, index)) return kFailed;
  const auto store = [&](const auto& accessors) {
    using Type = typename std::decay_t<decltype(accessors)>::Type;
    auto converted = FromText<Type>(field, value, length);
    if (!converted) return kFailed;
    accessors.Write(AsMessage(message), field, index, *std::move(converted));
    return 0;
  };
  return WithFieldValue(field, store, kFailed);
}

void* EnumField(const void* message) {
  std::vector<const FieldDescriptor*> fields;
  AsMessage(message).GetReflection()->ListFields(AsMessage(message), &fields);
  auto* names = new FieldNames;
  for (const auto* field : fields) names->insert(field->name());
  return names;
}

const char* GetNextField(const void* handle, const char* previous) {
  const auto& names = *static_cast<const FieldNames*>(handle);
  auto next = names.begin();
  if (previous != nullptr) {
    next = names.find(previous);
    if (next != names.end()) ++next;
  }
  return next != names.end() ? next->c_str() : nullptr;
}

void ReleaseEnumHandle(void* handle) { delete static_cast<FieldNames*>(handle); }
