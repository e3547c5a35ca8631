#include "typed_values.h"

#include <cstring>

#include "field_access.h"
#include "message4c.h"

using google::protobuf::FieldDescriptor;
using google::protobuf::Message;

namespace {

// The caller's variable for a value of the field's type, or NULL.
template <typename T>
auto* Variable(const value_struct& value) {
  if constexpr (std::is_floating_point_v<T>) {
    return value.pDouble;
  } else if constexpr (std::is_same_v<T, uint32_t> || std::is_same_v<T, uint64_t>) {
    return value.pInt != nullptr ? value.pUint : nullptr;
  } else {
    return value.pInt;
  }
}

int PickString(const std::string& text, const value_struct& value) {
  if (value.ppStr == nullptr || value.pLen == nullptr) return kFailed;
  if (*value.ppStr == nullptr) {
    *value.ppStr = new char[text.size() + 1];
  } else if (*value.pLen <= text.size()) {
    return kWrongSize;
  }
  std::memcpy(*value.ppStr, text.c_str(), text.size() + 1);
  *value.pLen = static_cast<uint32_t>(text.size());
  return 0;
}

template <typename T>
int Pick(const void* message, const void* untyped_field, uint32_t index, value_struct* value) {
  const auto* field = static_cast<const FieldDescriptor*>(untyped_field);
  const int element = static_cast<int>(index);
  if (value == nullptr || !HasElement(AsMessage(message), field, element)) return kFailed;
  const auto read = [&] { return kFieldValue<T>.Read(AsMessage(message), field, element); };
  if constexpr (std::is_same_v<T, std::string>) {
    return PickString(read(), *value);
  } else {
    auto* variable = Variable<T>(*value);
    if (variable == nullptr) return kFailed;
    if constexpr (std::is_same_v<T, EnumValue>) {
      *variable = read()->number();
    } else {
      *variable = read();
    }
    return 0;
  }
}

template <typename T>
int Set(const void* message, const void* untyped_field, uint32_t index, value_struct* value) {
  const auto* field = static_cast<const FieldDescriptor*>(untyped_field);
  const int element = static_cast<int>(index);
  if (value == nullptr || !HasElement(AsMessage(message), field, element)) return kFailed;
  const auto write = [&](T new_value) {
    kFieldValue<T>.Write(AsMessage(const_cast<void*>(message)), field, element,
                         std::move(new_value));
    return 0;
  };
  if constexpr (std::is_same_v<T, std::string>) {
    if (value->ppStr == nullptr || *value->ppStr == nullptr || value->pLen == nullptr) {
      return kFailed;
    }
    if (*value->pLen == 0) *value->pLen = static_cast<uint32_t>(std::strlen(*value->ppStr));
    return write(std::string(*value->ppStr, *value->pLen));
  } else {
    const auto* variable = Variable<T>(*value);
    return variable != nullptr ? write(static_cast<T>(*variable)) : kFailed;
  }
}

// The field that the typed functions may read or write at the index, or NULL.
const FieldDescriptor* FindValueField(const void* message, const char* name, int index) {
  const auto* field = GetFieldDescriptor_v3(message, name);
  return field != nullptr && (index == 0 || field->is_repeated()) ? field : nullptr;
}

using Method = int(int type, const void* message, const void* field, uint32_t index,
                   value_struct* value);

int Call(Method method, const void* message, const char* name, int index, value_struct value) {
  const auto* field = FindValueField(message, name, index);
  if (field == nullptr) return kFailed;
  return method(field->cpp_type(), message, field, static_cast<uint32_t>(index), &value);
}

value_struct Integer(int64_t* value) {
  return {value, reinterpret_cast<uint64_t*>(value), nullptr, nullptr, nullptr};
}
value_struct Double(double* value) { return {nullptr, nullptr, value, nullptr, nullptr}; }
value_struct String(char** text, uint32_t* length) {
  return {nullptr, nullptr, nullptr, text, length};
}

const value_methods* FindMethods(int type) {
  for (const auto& methods : ps) {
    if (methods.type == type) return &methods;
  }
  return nullptr;
}

}  // namespace

#define CONVERTER(name, function)                                                         \
  int name(const void* message, const void* field, uint32_t index, value_struct* value) { \
    return function(message, field, index, value);                                        \
  }
CONVERTER(picker_int32, Pick<int32_t>)
CONVERTER(picker_uint32, Pick<uint32_t>)
CONVERTER(picker_int64, Pick<int64_t>)
CONVERTER(picker_uint64, Pick<uint64_t>)
CONVERTER(picker_double, Pick<double>)
CONVERTER(picker_float, Pick<float>)
CONVERTER(picker_bool, Pick<bool>)
CONVERTER(picker_enum, Pick<EnumValue>)
CONVERTER(picker_string, Pick<std::string>)
CONVERTER(setter_int32, Set<int32_t>)
CONVERTER(setter_uint32, Set<uint32_t>)
CONVERTER(setter_int64, Set<int64_t>)
CONVERTER(setter_uint64, Set<uint64_t>)
CONVERTER(setter_double, Set<double>)
CONVERTER(setter_float, Set<float>)
CONVERTER(setter_bool, Set<bool>)
CONVERTER(setter_string, Set<std::string>)
#undef CONVERTER

const value_methods ps[9] = {
    {FieldDescriptor::CPPTYPE_INT32, picker_int32, setter_int32},
    {FieldDescriptor::CPPTYPE_UINT32, picker_uint32, setter_uint32},
    {FieldDescriptor::CPPTYPE_INT64, picker_int64, setter_int64},
    {FieldDescriptor::CPPTYPE_UINT64, picker_uint64, setter_uint64},
    {FieldDescriptor::CPPTYPE_DOUBLE, picker_double, setter_double},
    {FieldDescriptor::CPPTYPE_FLOAT, picker_float, setter_float},
    {FieldDescriptor::CPPTYPE_BOOL, picker_bool, setter_bool},
    {FieldDescriptor::CPPTYPE_ENUM, picker_enum, nullptr},
    {FieldDescriptor::CPPTYPE_STRING, picker_string, setter_string},
};

int get_method(int type, const void* message, const void* field, uint32_t index,
               value_struct* value) {
  const auto* methods = FindMethods(type);
  return methods != nullptr ? methods->picker(message, field, index, value) : kFailed;
}

int set_method(int type, const void* message, const void* field, uint32_t index,
               value_struct* value) {
  const auto* methods = FindMethods(type);
  if (methods == nullptr || methods->setter == nullptr) return kFailed;
  return methods->setter(message, field, index, value);
}

const void* GetFieldByName_v3(const void* message, const char* name, int index) {
  return SubMessage(AsMessage(message), FindValueField(message, name, index), index);
}

void* MutableFieldByName_v3(void* message, const char* name, int index) {
  return MutableSubMessage(AsMessage(message), FindValueField(message, name, index), index);
}

int GetIntValue_v3(const void* message, const char* name, int index, int64_t* value) {
  return Call(get_method, message, name, index, Integer(value));
}

int GetUintValue_v3(const void* message, const char* name, int index, uint64_t* value) {
  return GetIntValue_v3(message, name, index, reinterpret_cast<int64_t*>(value));
}

int GetDoubleValue_v3(const void* message, const char* name, int index, double* value) {
  return Call(get_method, message, name, index, Double(value));
}

int GetStringValue_v3(const void* message, const char* name, int index, char** buffer,
                      uint32_t capacity) {
  uint32_t length = capacity;
  const int result = Call(get_method, message, name, index, String(buffer, &length));
  return result == 0 ? static_cast<int>(length) : result;
}

int SetIntValue_v3(void* message, const char* name, int index, int64_t value) {
  return Call(set_method, message, name, index, Integer(&value));
}

int SetUintValue_v3(void* message, const char* name, int index, uint64_t value) {
  return SetIntValue_v3(message, name, index, static_cast<int64_t>(value));
}

int SetDoubleValue_v3(void* message, const char* name, int index, double value) {
  return Call(set_method, message, name, index, Double(&value));
}

int SetStringValue_v3(void* message, const char* name, int index, const char* value,
                      uint32_t length) {
  char* text = const_cast<char*>(value);
  return Call(set_method, message, name, index, String(&text, &length));
}
