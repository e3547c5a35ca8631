#include "secret_fields.h"

#include <google/protobuf/text_format.h>
#include <gtest/gtest.h>

#include "made_type.h"
#include "morvento.1000.2000.pb.h"
#include "zodori.pb.h"

namespace {

TEST(SecretFields, AreToldByNameAndType) {
  const struct {
    const char* name;
    const char* type;
    bool is_secret;
  } cases[] = {
      {"password", "string", true},
      {"luks_pwd", "string", true},
      {"zodori_pwd", "string", true},
      {"db_passwd", "string", true},
      {"newpass", "string", true},
      {"passowrd", "string", true},
      {"on_resetting_password", "uint32", false},
      {"wechat_password_pt", "uint32", false},
      {"passive_comment", "string", false},
      {"Token", "string", true},
      {"access_token", "bytes", true},
      {"wendrak_token_id", "string", false},
      {"msecret", "string", true},
      {"secret_key", "string", true},
      {"secret_id", "string", false},
      {"private_key", "string", true},
      {"privatekey", "string", true},
      {"public_key", "string", false},
      {"data_key", "string", true},
      {"encrypted_dkey", "string", true},
      {"block_key", "string", false},
      {"keypair", "string", true},
      {"keypair_id", "string", false},
      {"ssl_pem", "string", true},
      {"client_conf", "string", true},
      {"user_cred", "bytes", true},
      {"req_data", "bytes", true},
      {"req_msg", "bytes", true},
      {"cred_name", "string", false},
      {"authkey", "uint32", true},
      {"code", "string", true},
      {"code", "int32", false},
      {"phone_code", "string", true},
      {"country_code", "string", false},
      {"ipmi_info", "string", true},
      {"ipmi_info", "Made", false},
  };
  for (const auto& [name, type, is_secret] : cases) {
    const std::string declaration = std::string(type) + " " + name;
    const MadeType made({"optional " + declaration});
    EXPECT_EQ(IsSecretField(made.Field(name)), is_secret) << declaration;
  }
}

TEST(SecretFields, AKeyIsSecretOnlyWhereItIsSomebodys) {
  const MadeType pair({"optional string key", "optional string value"});
  EXPECT_FALSE(IsSecretField(pair.Field("key")));
  const MadeType vendor({"optional string account", "optional string key"});
  EXPECT_TRUE(IsSecretField(vendor.Field("key")));
  const MadeType signed_request({"optional string key", "optional string signature"});
  EXPECT_TRUE(IsSecretField(signed_request.Field("key")));
  EXPECT_TRUE(IsSecretField(signed_request.Field("signature")));
}

TEST(MaskedText, HidesSecretsWhereverTheyAre) {
  MadeType type({"repeated Made certs", "repeated string password", "optional uint32 authkey",
                 "optional Made cert_info", "optional uint32 port"});
  const auto message = type.New();
  ASSERT_TRUE(google::protobuf::TextFormat::ParseFromString(
      "certs { password: 'one' port: 1 } certs { password: 'two' } password: 'three' "
      "password: 'four' authkey: 5 cert_info { port: 6 } port: 7",
      message.get()));
  EXPECT_EQ(MaskedText(*message),
            "certs {\n  password: ***\n  port: 1\n}\n"
            "certs {\n  password: ***\n}\n"
            "password: ***\n"
            "password: ***\n"
            "authkey: ***\n"
            "cert_info {\n  ***\n}\n"
            "port: 7\n");
}

TEST(MaskedText, HidesTheEnvelopesTokenAndWhatNobodyKnows) {
  zodori::ZodoriMessage envelope;
  envelope.mutable_head()->set_access_token("letmein");
  auto* body = envelope.mutable_body();
  body->MutableExtension(zodori::morvento::execute_sql_request)->set_db("users");
  body->GetReflection()->MutableUnknownFields(body)->AddLengthDelimited(536870911, "letmein");
  EXPECT_EQ(MaskedText(envelope),
            "head {\n  access_token: ***\n}\n"
            "body {\n  [zodori.morvento.execute_sql_request] {\n    db: \"users\"\n  }\n}\n");
}

}  // namespace
