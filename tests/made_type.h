#pragma once

#include <google/protobuf/descriptor.pb.h>
#include <google/protobuf/dynamic_message.h>

#include <algorithm>
#include <cctype>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

// A message type "Made" with the fields that a test needs: no service's message has all of
// them side by side. Each field is written as in a .proto file, "repeated uint32 ports", and
// can also be of the type Made itself or of the enum Kind { FIRST = 3; SECOND = 5; }.
class MadeType {
 public:
  explicit MadeType(const std::vector<std::string>& fields) {
    google::protobuf::FileDescriptorProto file;
    file.set_name("made.proto");
    auto* kind = file.add_enum_type();
    kind->set_name("Kind");
    AddValue(kind, "FIRST", 3);
    AddValue(kind, "SECOND", 5);
    auto* type = file.add_message_type();
    type->set_name("Made");
    for (const std::string& field : fields) AddField(type, field);
    type_ = pool_.BuildFile(file)->message_type(0);
  }

  const google::protobuf::FieldDescriptor& Field(const std::string& name) const {
    return *type_->FindFieldByName(name);
  }

  std::unique_ptr<google::protobuf::Message> New() {
    return std::unique_ptr<google::protobuf::Message>(factory_.GetPrototype(type_)->New());
  }

 private:
  static void AddValue(google::protobuf::EnumDescriptorProto* type, const char* name, int number) {
    auto* value = type->add_value();
    value->set_name(name);
    value->set_number(number);
  }

  static void AddField(google::protobuf::DescriptorProto* message, const std::string& declaration) {
    using google::protobuf::FieldDescriptorProto;
    std::string label, type, name;
    std::istringstream(declaration) >> label >> type >> name;
    auto* field = message->add_field();
    field->set_name(name);
    field->set_number(message->field_size());
    FieldDescriptorProto::Label label_value;
    FieldDescriptorProto::Label_Parse("LABEL_" + Upper(label), &label_value);
    field->set_label(label_value);
    FieldDescriptorProto::Type type_value;
    if (FieldDescriptorProto::Type_Parse("TYPE_" + Upper(type), &type_value)) {
      field->set_type(type_value);
    } else {
      field->set_type_name(type);
    }
  }

  static std::string Upper(std::string text) {
    std::transform(text.begin(), text.end(), text.begin(), ::toupper);
    return text;
  }

  google::protobuf::DescriptorPool pool_;
  google::protobuf::DynamicMessageFactory factory_;
  const google::protobuf::Descriptor* type_;
};
