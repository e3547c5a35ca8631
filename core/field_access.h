// What the flat API's functions share: the way from an untyped message to the value of
// one of its fields.
#pragma once

#include <google/protobuf/descriptor.h>
#include <google/protobuf/message.h>

#include <cstdint>
#include <string>
#include <type_traits>
#include <utility>

inline const google::protobuf::Message& AsMessage(const void* message) {
  return *static_cast<const google::protobuf::Message*>(message);
}
inline google::protobuf::Message& AsMessage(void* message) {
  return *static_cast<google::protobuf::Message*>(message);
}

// False for NULL too.
bool HoldsMessage(const google::protobuf::FieldDescriptor* field);

// Whether there is an element to read or to overwrite. A singular field has one, whatever
// the index.
bool HasElement(const google::protobuf::Message& message,
                const google::protobuf::FieldDescriptor* field, int index);
// Whether the element exists or can be added, with those before it.
bool CanHaveElement(const google::protobuf::Message& message,
                    const google::protobuf::FieldDescriptor* field, int index);

// Both give NULL when the field is NULL or holds no message, and when there is no such
// element. MutableSubMessage adds what is missing.
const google::protobuf::Message* SubMessage(const google::protobuf::Message& message,
                                            const google::protobuf::FieldDescriptor* field,
                                            int index);
google::protobuf::Message* MutableSubMessage(google::protobuf::Message& message,
                                             const google::protobuf::FieldDescriptor* field,
                                             int index);

using EnumValue = const google::protobuf::EnumValueDescriptor*;

// Reads and writes the fields of one value type.
template <typename T>
struct FieldValue {
  using Type = T;
  using Message = google::protobuf::Message;
  using Field = google::protobuf::FieldDescriptor;
  using Reflection = google::protobuf::Reflection;

  // The element must exist.
  T Read(const Message& message, const Field* field, int index) const {
    const Reflection* reflection = message.GetReflection();
    return field->is_repeated() ? (reflection->*get_element)(message, field, index)
                                : (reflection->*get)(message, field);
  }

  // Elements missing up to the index are added with the type's default value.
  void Write(Message& message, const Field* field, int index, T value) const {
    const Reflection* reflection = message.GetReflection();
    if (!field->is_repeated()) {
      (reflection->*set)(&message, field, std::move(value));
      return;
    }
    while (reflection->FieldSize(message, field) <= index) {
      (reflection->*add_element)(&message, field, Default(field));
    }
    (reflection->*set_element)(&message, field, index, std::move(value));
  }

  T (Reflection::*get)(const Message&, const Field*) const;
  T (Reflection::*get_element)(const Message&, const Field*, int) const;
  void (Reflection::*set)(Message*, const Field*, T) const;
  void (Reflection::*set_element)(Message*, const Field*, int, T) const;
  void (Reflection::*add_element)(Message*, const Field*, T) const;

 private:
  static T Default([[maybe_unused]] const Field* field) {
    if constexpr (std::is_same_v<T, EnumValue>) {
      return field->default_value_enum();
    } else {
      return T();
    }
  }
};

template <typename T>
extern const FieldValue<T> kFieldValue;

#define FIELD_VALUE(type, name)                                                                   \
  template <>                                                                                     \
  inline constexpr FieldValue<type> kFieldValue<type> = {                                         \
      &google::protobuf::Reflection::Get##name, &google::protobuf::Reflection::GetRepeated##name, \
      &google::protobuf::Reflection::Set##name, &google::protobuf::Reflection::SetRepeated##name, \
      &google::protobuf::Reflection::Add##name,                                                   \
  }
FIELD_VALUE(int32_t, Int32);
FIELD_VALUE(int64_t, Int64);
FIELD_VALUE(uint32_t, UInt32);
FIELD_VALUE(uint64_t, UInt64);
FIELD_VALUE(double, Double);
FIELD_VALUE(float, Float);
FIELD_VALUE(bool, Bool);
FIELD_VALUE(EnumValue, Enum);
FIELD_VALUE(std::string, String);
#undef FIELD_VALUE

// Returns what `use` gives for the FieldValue of the field's type, and `otherwise` for a
// message field.
template <typename Use, typename Result>
Result WithFieldValue(const google::protobuf::FieldDescriptor* field, Use use, Result otherwise) {
  using google::protobuf::FieldDescriptor;
  switch (field->cpp_type()) {
    case FieldDescriptor::CPPTYPE_INT32:
      return use(kFieldValue<int32_t>);
    case FieldDescriptor::CPPTYPE_INT64:
      return use(kFieldValue<int64_t>);
    case FieldDescriptor::CPPTYPE_UINT32:
      return use(kFieldValue<uint32_t>);
    case FieldDescriptor::CPPTYPE_UINT64:
      return use(kFieldValue<uint64_t>);
    case FieldDescriptor::CPPTYPE_DOUBLE:
      return use(kFieldValue<double>);
    case FieldDescriptor::CPPTYPE_FLOAT:
      return use(kFieldValue<float>);
    case FieldDescriptor::CPPTYPE_BOOL:
      return use(kFieldValue<bool>);
    case FieldDescriptor::CPPTYPE_ENUM:
      return use(kFieldValue<EnumValue>);
    case FieldDescriptor::CPPTYPE_STRING:
      return use(kFieldValue<std::string>);
    case FieldDescriptor::CPPTYPE_MESSAGE:
      break;
  }
  return otherwise;
}
