// From a name to the field, extension or enum value that it denotes.
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <string_view>
#include <unordered_map>

#include "field_access.h"
#include "message4c.h"
#include "zodori.pb.h"

using google::protobuf::Descriptor;
using google::protobuf::DescriptorPool;
using google::protobuf::EnumValueDescriptor;
using google::protobuf::FieldDescriptor;

namespace {

using Fields = std::vector<const FieldDescriptor*>;

Fields AllExtensions(const Descriptor* type) {
  Fields extensions;  // comes in ascending number
  DescriptorPool::generated_pool()->FindAllExtensions(type, &extensions);
  return extensions;
}

// Body has some 12,000 extensions, too many to go through for every field that is written.
const std::unordered_map<std::string_view, Fields>& BodyExtensionsByName() {
  static const auto index = [] {
    std::unordered_map<std::string_view, Fields> by_name;
    for (const auto* extension : AllExtensions(zodori::Body::descriptor())) {
      by_name[extension->name()].push_back(extension);
    }
    return by_name;
  }();
  return index;
}

const FieldDescriptor* FindDeclared(const Descriptor* type, const char* name) {
  const auto* field = type->FindFieldByName(name);
  return field != nullptr ? field : type->FindExtensionByName(name);
}

// The short name is left out of the search: it may well contain another package's name.
bool IsInNamespace(const FieldDescriptor* extension, const char* name_space) {
  std::string_view scope = extension->full_name();
  scope.remove_suffix(extension->name().size());
  return name_space == nullptr || scope.find(name_space) != scope.npos;
}

// The type's extensions of that short name and namespace, in ascending number.
Fields FindExtensions(const Descriptor* type, const char* name_space, std::string_view name) {
  Fields found;
  const auto add_matching = [&](const Fields& extensions) {
    std::copy_if(extensions.begin(), extensions.end(), std::back_inserter(found),
                 [&](const auto* extension) {
                   return extension->name() == name && IsInNamespace(extension, name_space);
                 });
  };
  if (type->extension_range_count() == 0) return found;
  if (type == zodori::Body::descriptor()) {
    const auto indexed = BodyExtensionsByName().find(name);
    if (indexed != BodyExtensionsByName().end()) add_matching(indexed->second);
  }
  // A unit loaded after the index was made may have it.
  if (found.empty()) add_matching(AllExtensions(type));
  return found;
}

int Describe(const FieldDescriptor* field, int* repeated, int* is_message, int* value_type) {
  if (field == nullptr) return kFailed;
  if (repeated != nullptr) *repeated = field->is_repeated();
  if (is_message != nullptr) {
    *is_message = field->cpp_type() == FieldDescriptor::CPPTYPE_MESSAGE;
  }
  if (value_type != nullptr) *value_type = field->cpp_type();
  return 0;
}

int NumberOrFailed(const EnumValueDescriptor* value) {
  return value != nullptr ? value->number() : kFailed;
}

}  // namespace

const FieldDescriptor* GetExistFieldDescriptor(const void* message, const char* name) {
  Fields fields;
  AsMessage(message).GetReflection()->ListFields(AsMessage(message), &fields);
  for (const auto* field : fields) {
    if (field->name() == name) return field;
  }
  return nullptr;
}

const FieldDescriptor* GetFieldDescriptor(const void* message, const char* name) {
  return GetFieldDescriptorWithNS(message, nullptr, name);
}

const FieldDescriptor* GetFieldDescriptorWithNS(const void* message, const char* name_space,
                                                const char* name) {
  const Descriptor* type = AsMessage(message).GetDescriptor();
  if (const auto* field = FindDeclared(type, name)) return field;
  const Fields extensions = FindExtensions(type, name_space, name);
  return extensions.empty() ? nullptr : extensions.front();
}

const FieldDescriptor* GetFieldDescriptor_v3(const void* message, const char* name) {
  const Descriptor* type = AsMessage(message).GetDescriptor();
  if (const auto* field = FindDeclared(type, name)) return field;
  const Fields extensions = FindExtensions(type, nullptr, name);
  for (size_t i = 1; i < extensions.size(); ++i) {
    dprintf(STDOUT_FILENO, "extension field %s conflict\n", name);
  }
  return extensions.empty() ? nullptr : extensions.front();
}

const FieldDescriptor* GetExistFieldDescriptor_v3(const void* message, const char* name) {
  return AsMessage(message).GetDescriptor()->FindFieldByName(name);
}

int CheckChild(const void* message, const char* name, int* repeated, int* is_message,
               int* value_type) {
  return Describe(GetFieldDescriptor(message, name), repeated, is_message, value_type);
}

int CheckChildWithNS(const void* message, const char* name_space, const char* name, int* repeated,
                     int* is_message, int* value_type) {
  return Describe(GetFieldDescriptorWithNS(message, name_space, name), repeated, is_message,
                  value_type);
}

const FieldDescriptor* StatFieldByName_v3(const void* message, const char* name, int* repeated,
                                          int* is_message, int* value_type) {
  const auto* field = GetFieldDescriptor_v3(message, name);
  Describe(field, repeated, is_message, value_type);
  return field;
}

const EnumValueDescriptor* GetEnumDescriptor(const char* full_name) {
  const auto* pool = DescriptorPool::generated_pool();
  if (const auto* value = pool->FindEnumValueByName(full_name)) return value;

  // The pool knows the values of the units that it has built, and builds a unit when asked
  // for a type of it. A package names its ids in an enum MessageType; an enum within a
  // message is found by that message.
  const std::string name = full_name;
  const std::string scope = name.substr(0, name.rfind('.'));
  pool->FindFileContainingSymbol(scope + ".MessageType");
  if (const auto* value = pool->FindEnumValueByName(name)) return value;

  BodyExtensionsByName();  // builds every unit that has one
  return pool->FindEnumValueByName(name);
}

const EnumValueDescriptor* GetEnumDescriptor_v3(const char* full_name) {
  return GetEnumDescriptor(full_name);
}

int GetEnumValue(const char* full_name) { return NumberOrFailed(GetEnumDescriptor(full_name)); }

int GetEnumValue_v3(const char* full_name) { return GetEnumValue(full_name); }
