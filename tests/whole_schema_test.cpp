// Every message type of the schema, sent as services send it.
#include <google/protobuf/descriptor.h>
#include <google/protobuf/message.h>
#include <google/protobuf/util/message_differencer.h>
#include <gtest/gtest.h>

#include <memory>
#include <set>
#include <string>
#include <vector>

#include "message4c.h"
#include "morvento.1000.2000.pb.h"
#include "secret_fields.h"
#include "zodori.pb.h"

namespace {

using google::protobuf::Descriptor;
using google::protobuf::DescriptorPool;
using google::protobuf::FieldDescriptor;
using google::protobuf::FileDescriptor;
using google::protobuf::Message;
using google::protobuf::MessageFactory;
using google::protobuf::util::MessageDifferencer;
using zodori::ZodoriMessage;

std::vector<const FieldDescriptor*> BodyExtensions() {
  std::vector<const FieldDescriptor*> extensions;
  DescriptorPool::generated_pool()->FindAllExtensions(zodori::Body::descriptor(), &extensions);
  return extensions;
}

void AddTypes(const Descriptor* type, std::vector<const Descriptor*>* types) {
  types->push_back(type);
  for (int i = 0; i < type->nested_type_count(); ++i) AddTypes(type->nested_type(i), types);
}

// All types of the packages that extend Body, and of the envelope's own.
std::vector<const Descriptor*> AllTypes() {
  std::set<const FileDescriptor*> files = {zodori::Body::descriptor()->file()};
  for (const auto* extension : BodyExtensions()) files.insert(extension->file());
  std::vector<const Descriptor*> types;
  for (const auto* file : files) {
    for (int i = 0; i < file->message_type_count(); ++i) AddTypes(file->message_type(i), &types);
  }
  return types;
}

constexpr int kDepth = 2;

// A value that tells the field from its neighbours, and an enum's last value, which is seldom
// what an unset field reads.
void FillValue(Message* message, const FieldDescriptor* field) {
  const auto* reflection = message->GetReflection();
  const int number = field->number();
  const bool add = field->is_repeated();
  switch (field->cpp_type()) {
#define FILL(cpp_type, Name, value)                           \
  case FieldDescriptor::cpp_type:                             \
    return add ? reflection->Add##Name(message, field, value) \
               : reflection->Set##Name(message, field, value);
    FILL(CPPTYPE_INT32, Int32, -number)
    FILL(CPPTYPE_INT64, Int64, -(int64_t{number} << 32))
    FILL(CPPTYPE_UINT32, UInt32, ~uint32_t{0} - number)
    FILL(CPPTYPE_UINT64, UInt64, ~uint64_t{0} - number)
    FILL(CPPTYPE_DOUBLE, Double, number + 0.1)
    FILL(CPPTYPE_FLOAT, Float, number + 0.5f)
    FILL(CPPTYPE_BOOL, Bool, true)
    FILL(CPPTYPE_ENUM, Enum, field->enum_type()->value(field->enum_type()->value_count() - 1))
    FILL(CPPTYPE_STRING, String, field->name())
#undef FILL
    case FieldDescriptor::CPPTYPE_MESSAGE:
      break;
  }
}

void Fill(Message* message, int depth);

void FillField(Message* message, const FieldDescriptor* field, int depth) {
  const auto* reflection = message->GetReflection();
  if (field->cpp_type() != FieldDescriptor::CPPTYPE_MESSAGE) {
    FillValue(message, field);
  } else if (field->is_repeated()) {
    Fill(reflection->AddMessage(message, field), depth - 1);
  } else {
    Fill(reflection->MutableMessage(message, field), depth - 1);
  }
}

// Fills all fields, and below `depth` levels of sub-messages only those that must be set.
void Fill(Message* message, int depth) {
  const Descriptor* type = message->GetDescriptor();
  for (int i = 0; i < type->field_count(); ++i) {
    if (depth >= 0 || type->field(i)->is_required()) FillField(message, type->field(i), depth);
  }
}

std::unique_ptr<Message> New(const Descriptor* type) {
  return std::unique_ptr<Message>(MessageFactory::generated_factory()->GetPrototype(type)->New());
}

TEST(WholeSchema, EveryPayloadComesThroughAFrame) {
  const auto extensions = BodyExtensions();
  ASSERT_GT(extensions.size(), 12000u);
  std::vector<char> buffer(1 << 20);
  for (const auto* extension : extensions) {
    SCOPED_TRACE(extension->full_name());
    ZodoriMessage sent, received;
    NewMessage(&sent, 1, std::string("session"), extension->number(), 0, false, 2, 3, nullptr,
               nullptr, nullptr);
    auto* body = sent.mutable_body();
    Fill(body->GetReflection()->MutableMessage(body, extension), kDepth);

    char* frame = buffer.data();
    const int size = EncodeMessage(&sent, &frame, buffer.size());
    ASSERT_GT(size, 0);
    auto* target = &received;
    ASSERT_EQ(DecodeMessage(&target, frame, size), size);
    ASSERT_TRUE(received.body().GetReflection()->HasField(received.body(), extension));
    ASSERT_TRUE(MessageDifferencer::Equals(sent, received));
  }
}

TEST(WholeSchema, EveryTypeIsMadeAndReadByItsName) {
  const auto types = AllTypes();
  ASSERT_GT(types.size(), 14000u);
  for (const auto* type : types) {
    SCOPED_TRACE(type->full_name());
    const auto sent = New(type);
    Fill(sent.get(), kDepth);
    const std::string bytes = sent->SerializeAsString();
    void* received = nullptr;
    ASSERT_EQ(
        DecodeMessageWithoutSize(type->full_name().c_str(), &received, bytes.data(), bytes.size()),
        0);
    EXPECT_TRUE(MessageDifferencer::Equals(*sent, *static_cast<Message*>(received)));
    ReleaseMessage(received);
  }
}

TEST(WholeSchema, MessagesKeepTheirFixedPlacesInTheirFile) {
  const struct {
    const char* type;
    int index;
  } cases[] = {
      {"zodori.vorsalet.ManifestPrepareSwitchLog", 0},
      {"zodori.vorsalet.MasterFetchVDiskAllMetaByTickResponse", 77},
      {"zodori.vorsalet.MVDiskVersionMeta", 294},
      {"zodori.vorsalet.VostrakCheckShardEmptyResponse", 977},
  };
  for (const auto& [type, index] : cases) {
    const Descriptor* found = DescriptorPool::generated_pool()->FindMessageTypeByName(type);
    ASSERT_NE(found, nullptr) << type;
    EXPECT_EQ(found->index(), index) << type;
  }
}

// The printer of logs masks the types of value that secrets have so far.
TEST(WholeSchema, NoSecretIsReadableInALog) {
  for (const auto* type : AllTypes()) {
    for (int i = 0; i < type->field_count(); ++i) {
      const auto* field = type->field(i);
      if (!IsSecretField(*field)) continue;
      const auto message = New(type);
      FillField(message.get(), field, kDepth);
      const bool is_message = field->cpp_type() == FieldDescriptor::CPPTYPE_MESSAGE;
      EXPECT_EQ(MaskedText(*message), field->name() + (is_message ? " {\n  ***\n}\n" : ": ***\n"))
          << field->full_name();
    }
  }
}

// The linker binds the classes' insides within their library, but not what programs see of them.
TEST(WholeSchema, AProgramSharesTheLibrarysObjects) {
  const Message* in_library =
      MessageFactory::generated_factory()->GetPrototype(ZodoriMessage::descriptor());
  EXPECT_EQ(in_library, &ZodoriMessage::default_instance());
  EXPECT_NE(dynamic_cast<const ZodoriMessage*>(in_library), nullptr);

  EXPECT_EQ(&ZodoriMessage().body().GetExtension(zodori::morvento::execute_sql_request),
            &zodori::morvento::ExecuteSqlRequest::default_instance());
}

}  // namespace
