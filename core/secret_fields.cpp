#include "secret_fields.h"

#include <google/protobuf/descriptor.h>
#include <google/protobuf/io/zero_copy_stream_impl_lite.h>
#include <google/protobuf/message.h>
#include <google/protobuf/text_format.h>

#include <algorithm>
#include <string_view>
#include <utility>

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

// Collects a text, and takes no more once it has outgrown its limit.
class LimitedText : public google::protobuf::io::CopyingOutputStream {
 public:
  explicit LimitedText(size_t limit) : limit_(limit) {}

  bool Write(const void* bytes, int size) override {
    text_.append(static_cast<const char*>(bytes), size);
    return !IsCut();
  }

  bool IsCut() const { return text_.size() > limit_; }

  std::string Take() { return IsCut() ? text_.substr(0, limit_) + "\n[cut]\n" : std::move(text_); }

 private:
  const size_t limit_;
  std::string text_;
};

// Serves one message: the printer names each field right before it prints the value.
class MaskingPrinter : public TextFormat::FastFieldValuePrinter {
 public:
  explicit MaskingPrinter(const LimitedText& text) : text_(text) {}

  void PrintFieldName(const Message& message, int index, int count, const Reflection* reflection,
                      const FieldDescriptor* field,
                      TextFormat::BaseTextGenerator* out) const override {
    // protobuf goes on after its output has ended; what is hidden is neither escaped nor entered.
    is_hidden_ = text_.IsCut() || IsSecretField(*field);
    FastFieldValuePrinter::PrintFieldName(message, index, count, reflection, field, out);
  }

  // Bytes come here too.
  void PrintString(const std::string& value, TextFormat::BaseTextGenerator* out) const override {
    if (is_hidden_) return out->PrintLiteral("***");
    FastFieldValuePrinter::PrintString(value, out);
  }

  // The only secret numbers are of this type.
  void PrintUInt32(uint32_t value, TextFormat::BaseTextGenerator* out) const override {
    if (is_hidden_) return out->PrintLiteral("***");
    FastFieldValuePrinter::PrintUInt32(value, out);
  }

  bool PrintMessageContent(const Message&, int, int, bool,
                           TextFormat::BaseTextGenerator* out) const override {
    if (is_hidden_) out->PrintLiteral("***\n");
    return is_hidden_;
  }

 private:
  const LimitedText& text_;
  mutable bool is_hidden_ = false;
};

}  // namespace

bool IsSecretField(const FieldDescriptor& field) {
  const std::string& name = field.lowercase_name();
  const bool is_text = field.cpp_type() == FieldDescriptor::CPPTYPE_STRING;
  if (name == "code") return is_text;       // a number is the code of a result
  if (name == "ipmi_info") return is_text;  // as a message it has a password field to mask
  if (std::find(std::begin(kNames), std::end(kNames), name) != std::end(kNames)) return true;
  return is_text && (HasSecretEnding(name) || IsCredential(field));
}

std::string MaskedText(const Message& message, size_t limit) {
  LimitedText text(limit);
  TextFormat::Printer printer;
  printer.SetHideUnknownFields(true);
  printer.SetDefaultFieldValuePrinter(new MaskingPrinter(text));  // the printer owns it
  if (limit != std::string::npos) printer.SetTruncateStringFieldLongerThan(limit);
  google::protobuf::io::CopyingOutputStreamAdaptor output(&text);
  printer.Print(message, &output);
  output.Flush();
  return text.Take();
}
