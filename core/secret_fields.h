// Text for logs and traces, in which no secret can be read.
#pragma once

#include <string>

namespace google::protobuf {
class FieldDescriptor;
class Message;
}  // namespace google::protobuf

// Whether the field holds what only its owner and the services may know: a password, a
// private key, a token, a one-time code. Identifiers of secrets are none.
bool IsSecretField(const google::protobuf::FieldDescriptor& field);

// The message's text form with "***" for every secret value, however deep it is. Fields that
// a class doesn't know are left out, since they would print raw. A text longer than `limit`
// bytes ends there, with a line "[cut]" after it.
std::string MaskedText(const google::protobuf::Message& message, size_t limit = std::string::npos);
