#include "secret_fields.h"

#include <google/protobuf/descriptor.h>
#include <google/protobuf/message.h>
#include <google/protobuf/text_format.h>

#include <algorithm>
#include <string_view>

using google::protobuf::FieldDescriptor;
using google::protobuf::Message;
using google::protobuf::Reflection;
using google::protobuf::TextFormat;

namespace {

// A text whose name ends so is a secret.
constexpr std::string_view kEndings[] = {
    "password", "passwd", "pwd", "pass", "secret", "token", "private_key", "privatekey",
};

// Secrets that no ending tells, whatever their type.
constexpr std::string_view kNames[] = {
    // passwords
    "alter_icp_mm", "instance_cred", "passowrd", "user_cred",
    // keys and what contains them (a zip is the configuration of a VPN client)
    "agent_key", "app_key", "auth_key", "authkey", "cert_info", "cgi_key", "client_conf",
    "client_key", "cmk_id", "cnc_key", "conn_key", "data_key", "encrypted_dkey", "fastweb_key",
    "gate_key", "https_key", "keypair", "letv_key", "letvkey", "secret_key", "server_key",
    "session_key", "sign", "skey", "ssl_pem", "ta_key", "zip",
    // whole requests as bytes, in which no single field could be masked
    "caller_req", "req_data", "req_msg",
    // codes that let in whoever sends them
    "activation_code", "authorize_code", "codes", "invitation_code", "invite_code", "new_code",
    "old_code", "phone_code", "redeem_code", "redeem_codes", "verification_code"};

// Texts that are secrets only beside a field that names whose they are.
constexpr struct {
  std::string_view name;
  const char* beside;
} kCredentials[] = {
    {"key", "account"},   {"key", "userid"},    {"key", "username"},
    {"key", "signature"}, {"signature", "key"}, {"session_id", "user_email"},
};

bool HasSecretEnding(std::string_view name) {
  return std::any_of(std::begin(kEndings), std::end(kEndings), [&](std::string_view ending) {
    return name.size() >= ending.size() && name.substr(name.size() - ending.size()) == ending;
  });
}

bool IsCredential(const FieldDescriptor& field) {
  return std::any_of(std::begin(kCredentials), std::end(kCredentials), [&](const auto& credential) {
    return field.name() == credential.name &&
           field.containing_type()->FindFieldByName(credential.beside) != nullptr;
  });
}

// Serves one message: the printer names each field right before it prints the value.
class MaskingPrinter : public TextFormat::FastFieldValuePrinter {
 public:
  void PrintFieldName(const Message& message, int index, int count, const Reflection* reflection,
                      const FieldDescriptor* field,
                      TextFormat::BaseTextGenerator* out) const override {
    is_secret_ = IsSecretField(*field);
    FastFieldValuePrinter::PrintFieldName(message, index, count, reflection, field, out);
  }

  // Bytes come here too.
  void PrintString(const std::string& value, TextFormat::BaseTextGenerator* out) const override {
    if (is_secret_) return out->PrintLiteral("***");
    FastFieldValuePrinter::PrintString(value, out);
  }

  // The only secret numbers are of this type.
  void PrintUInt32(uint32_t value, TextFormat::BaseTextGenerator* out) const override {
    if (is_secret_) return out->PrintLiteral("***");
    FastFieldValuePrinter::PrintUInt32(value, out);
  }

  bool PrintMessageContent(const Message&, int, int, bool,
                           TextFormat::BaseTextGenerator* out) const override {
    if (is_secret_) out->PrintLiteral("***\n");
    return is_secret_;
  }

 private:
  mutable bool is_secret_ = false;
};

}  // namespace

bool IsSecretField(const FieldDescriptor& field) {
  const std::string& name = field.lowercase_name();
  const bool is_text = field.cpp_type() == FieldDescriptor::CPPTYPE_STRING;
  if (name == "code") return is_text;  // a number is the code of a result
  if (std::find(std::begin(kNames), std::end(kNames), name) != std::end(kNames)) return true;
  return is_text && (HasSecretEnding(name) || IsCredential(field));
}

std::string MaskedText(const Message& message) {
  TextFormat::Printer printer;
  printer.SetHideUnknownFields(true);
  printer.SetDefaultFieldValuePrinter(new MaskingPrinter);  // the printer owns it
  std::string text;
  printer.PrintToString(message, &text);
  return text;
}
