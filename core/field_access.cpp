#include "field_access.h"

using google::protobuf::FieldDescriptor;
using google::protobuf::Message;

namespace {

// How many missing elements a write may add before its own. An index can come from outside, and
// must not decide how much memory the process takes.
constexpr int kMaxGap = 65536;

}  // namespace

bool HoldsMessage(const FieldDescriptor* field) {
  return field != nullptr && field->cpp_type() == FieldDescriptor::CPPTYPE_MESSAGE;
}

bool HasElement(const Message& message, const FieldDescriptor* field, int index) {
  return !field->is_repeated() ||
         (index >= 0 && index < message.GetReflection()->FieldSize(message, field));
}

bool CanHaveElement(const Message& message, const FieldDescriptor* field, int index) {
  return !field->is_repeated() ||
         (index >= 0 && index - message.GetReflection()->FieldSize(message, field) <= kMaxGap);
}

const Message* SubMessage(const Message& message, const FieldDescriptor* field, int index) {
  if (!HoldsMessage(field) || !HasElement(message, field, index)) return nullptr;
  const auto* reflection = message.GetReflection();
  return field->is_repeated() ? &reflection->GetRepeatedMessage(message, field, index)
                              : &reflection->GetMessage(message, field);
}

Message* MutableSubMessage(Message& message, const FieldDescriptor* field, int index) {
  if (!HoldsMessage(field) || !CanHaveElement(message, field, index)) return nullptr;
  const auto* reflection = message.GetReflection();
  if (!field->is_repeated()) return reflection->MutableMessage(&message, field);
  while (reflection->FieldSize(message, field) <= index) reflection->AddMessage(&message, field);
  return reflection->MutableRepeatedMessage(&message, field, index);
}
