// The flat message API: frames, envelopes and fields, for callers that need not
// know a message's class.
//
// Conventions that hold for every function here:
//
// Messages    A `void*` message is a pointer to any generated message object; an
//             envelope is a zodori::ZodoriMessage. Pointers must not be NULL
//             unless the function says so.
// Ownership   The caller owns a returned new message and gives it back with
//             ReleaseMessage; the same goes for a returned or delivered text or
//             frame (`char*` out of a `char**`) and FreeBuffer. Pointers to
//             sub-messages point into the message and are not given back.
// Results     An int result is 0 (or a length) on success, kFailed when there is
//             no such field, element or value, or the bytes don't parse, and
//             kWrongSize when a buffer is too small or a field isn't repeated.
//             Pointer results are NULL on failure. A call that fails leaves the
//             message as it was, unless the function says otherwise.
// Names       A name is a field's short name, matched exactly. Readers see the
//             fields that are set; writers and the CheckChild functions see every
//             declared field. A Body extension goes by its short name as well:
//             where several packages declare that name, the lowest-numbered one is
//             meant unless a namespace text picks another.
// Paths       Steps joined by dots, an element's index after its field's name:
//             "body.list.2.name".
// Indexes     Select an element of a repeated field, and are ignored for a
//             singular one (the _v3 functions take only 0 there). Writers that add
//             missing elements refuse an index above the field's size + 65,536.
// Value types Are numbered as google::protobuf::FieldDescriptor::CppType.
// Threads     No function locks a message: one writer, or any readers, at a time.
//             Encoding and sizing count as writing.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace google::protobuf {
class EnumValueDescriptor;
class FieldDescriptor;
namespace io {
class ZeroCopyInputStream;
}
}  // namespace google::protobuf

namespace zodori {
class ZodoriMessage;
}

inline constexpr int kFailed = -1;
inline constexpr int kWrongSize = -100;

// One step of a path. `iIndex` is 0 where the path gives none, and -1 where the
// index it gives doesn't fit an int.
struct sub_name_t {
  std::string strName;
  int iIndex;
};

extern "C" {

// --- Frames: a 32-bit big-endian length, then that many bytes of one envelope.
// A frame of 2 GiB or more is refused with kFailed.

// The length of the whole frame that the buffer begins with; 0 while it is cut.
int IsComplete(const char* buffer, uint32_t size);
// 1 when the buffer is exactly one frame (or empty), else 0.
int IsZodoriMessage(const char* buffer, uint32_t size);
// Writes the message as a frame into `*buffer`, or into a new array when that is
// NULL. Gives the frame's length, or kWrongSize when `capacity` is below it.
// Required fields are not checked.
int EncodeMessage(const void* message, char** buffer, uint32_t capacity);
// Reads the frame at the buffer's start into `*envelope`, or into a new envelope
// when that is NULL. Gives the frame's length, or 0 while the frame is cut. After
// kFailed a given envelope holds what could be read. A size below 4 also prints a
// line on standard output; ask IsComplete first to avoid that.
int DecodeMessage(void** envelope, const char* buffer, uint32_t size);
// Reads a message without a frame into `*message`, or into a new one of the named
// type ("zodori.morvento.ExecuteSqlRequest") when that is NULL.
int DecodeMessageWithoutSize(const char* type_name, void** message, const void* bytes,
                             uint32_t size);
// Gives 1 when the whole stream parsed into the message, else 0.
int ParseFromZeroCopyStream(void* message, google::protobuf::io::ZeroCopyInputStream* stream);
// The size of the encoded message, without a frame's length field.
int ByteSize(const void* message);
// The message's whole text form, secrets included: not for logs (see MaskedText).
// Stored in `*text` as well.
char* DebugString(const void* message, char** text);
// Formats into one buffer of 512 bytes that every call overwrites.
const char* ErrorString(const char* format, ...) __attribute__((format(printf, 1, 2)));

// --- Life cycle

void* NewEmptyMessage();
void* NewEmptyMessageWithName(const char* type_name);
void ClearMessage(void* message);
void ReleaseMessage(void* message);  // NULL is allowed
void FreeBuffer(char* buffer);       // NULL is allowed

// --- Heads of requests and responses

// Fills the head of the envelope, or of a new one when it is NULL, and returns the
// envelope. Of the last three texts, those that are NULL leave their field as it is.
void* NewMessage(void* envelope, uint32_t flow_no, const char* session_no, int message_type,
                 int worker_index, bool tint_flag, uint32_t source_entity, uint32_t dest_entity,
                 const char* call_purpose, const char* access_token, const char* reserved);
// NewMessage with head version 2, whose responses swap the two entity ids. As only
// `source_entity` routes an answer, it misses the machine that asked and may wake
// another one: a machine that is going to wait asks with NewMessage.
void* NewMessage_v2(void* envelope, uint32_t flow_no, const char* session_no, int message_type,
                    int worker_index, bool tint_flag, uint32_t source_entity, uint32_t dest_entity,
                    const char* call_purpose, const char* access_token, const char* reserved);
void* NewMessageWithHead(uint32_t flow_no, const char* session_no, int message_type,
                         int worker_index, bool tint_flag, uint32_t source_entity,
                         uint32_t dest_entity, const char* call_purpose, const char* access_token,
                         const char* reserved);
// Fills the response's head (a new envelope's when it is NULL) as the answer to a
// request, which must have a head and may be the response itself. A request of
// version 2 without `dest_entity`, or of a version other than 1 and 2, gives a new
// response no `source_entity`: set one, or no peer can decode the response.
void* MakeResponse(const void* request, int message_type, void* response);
// MakeResponse in the name of another entity than the one the request addressed.
void* MakeResponseWithSourceId(const void* request, int message_type, void* response,
                               uint32_t responder);

// --- Fields by name, values as text

const void* GetField(const void* message, const char* name, int index);
// The sub-message, created when missing, with all elements before it.
void* MutableField(void* message, const char* name, int index);
// MutableField where a Body extension's package must contain the namespace text.
void* MutableFieldWithNS(void* message, const char* name_space, const char* name, int index);
// The number of elements of a repeated field that has any.
int GetFieldSize(const void* message, const char* name);
// Delivers the value as a new text closed by a NUL, which `*length` doesn't count.
// An enum reads as its value's full name. A message field has no text: that gives
// kFailed and an empty text, which must be freed too.
int GetFieldValue(const void* message, const char* name, char** value, uint32_t* length, int index);
// Numbers are read in base 10 from the text's start; enum values go by full name or
// number. Only string and bytes fields use `length`. Elements missing before `index`
// are added with default values.
int SetFieldValue(void* message, const char* name, const char* value, uint32_t length, int index);

// --- Fields by path

int GetFieldSizeByFullName(const void* message, const char* path);
int GetFieldValueByFullName(const void* message, const char* path, char** value, uint32_t* length);
// Creates the sub-messages on the way, which stay when a later step fails. To pick an
// extension's package, put "ext" and a namespace text before its name
// ("body.ext.vavozir.delete_snapshot_request.snapshot_id"); where a message has a field
// named ext, that field is meant. A path through more than 100 levels of sub-messages,
// which no peer could decode, fails and creates nothing.
int SetFieldValueByFullName(void* message, const char* path, const char* value, uint32_t length);
// Appends the path's steps. The path must have at least one.
void TranslateName(const char* path, std::vector<sub_name_t>& steps);

// --- Names of the fields that are set, in byte-wise order

void* EnumField(const void* message);
// The name after `previous` (the first for NULL), valid until the handle is released.
const char* GetNextField(const void* handle, const char* previous);
void ReleaseEnumHandle(void* handle);  // NULL is allowed

// --- What a name denotes

const google::protobuf::FieldDescriptor* GetExistFieldDescriptor(const void* message,
                                                                 const char* name);
const google::protobuf::FieldDescriptor* GetFieldDescriptor(const void* message, const char* name);
// A NULL or empty namespace text leaves out no extension.
const google::protobuf::FieldDescriptor* GetFieldDescriptorWithNS(const void* message,
                                                                  const char* name_space,
                                                                  const char* name);
// Tell whether a field is repeated and holds messages (1 or 0), and its value type.
// Each output may be NULL.
int CheckChild(const void* message, const char* name, int* repeated, int* is_message,
               int* value_type);
int CheckChildWithNS(const void* message, const char* name_space, const char* name, int* repeated,
                     int* is_message, int* value_type);
// By full name, as in "zodori.morvento.EXECUTE_SQL_REQUEST".
const google::protobuf::EnumValueDescriptor* GetEnumDescriptor(const char* full_name);
// The value's number; -1 is also what a value numbered -1 gives.
int GetEnumValue(const char* full_name);

// --- Typed values
// These see every declared field: one that isn't set reads as its default. Where
// several packages declare an extension's name, each lookup says so on standard output.
// The field's type decides how a value is converted: the Int and Uint functions serve
// integer, bool and (for reading) enum fields, the Double functions double and float.

void* NewMessage_v3();
void DeleteMessage_v3(void* message);  // NULL is allowed
void ClearMessage_v3(void* message);
// NewMessage_v2 for an envelope that exists; kFailed for any other message.
int FillHead_v3(void* envelope, uint32_t flow_no, const char* session_no, int32_t message_type,
                int32_t worker_index, bool tint_flag, uint32_t source_entity, uint32_t dest_entity,
                const char* call_purpose, const char* access_token, const char* reserved);

const google::protobuf::FieldDescriptor* GetFieldDescriptor_v3(const void* message,
                                                               const char* name);
// Declared fields only, no extensions.
const google::protobuf::FieldDescriptor* GetExistFieldDescriptor_v3(const void* message,
                                                                    const char* name);
// As CheckChild, but gives the field's descriptor.
const google::protobuf::FieldDescriptor* StatFieldByName_v3(const void* message, const char* name,
                                                            int* repeated, int* is_message,
                                                            int* value_type);

const void* GetFieldByName_v3(const void* message, const char* name, int index);
void* MutableFieldByName_v3(void* message, const char* name, int index);

int GetIntValue_v3(const void* message, const char* name, int index, int64_t* value);
int GetUintValue_v3(const void* message, const char* name, int index, uint64_t* value);
int GetDoubleValue_v3(const void* message, const char* name, int index, double* value);
// Copies the string and a closing NUL into `*buffer`, or into a new array when that is
// NULL. Gives the string's length.
int GetStringValue_v3(const void* message, const char* name, int index, char** buffer,
                      uint32_t capacity);

// Elements must exist: these never add any.
int SetIntValue_v3(void* message, const char* name, int index, int64_t value);
int SetUintValue_v3(void* message, const char* name, int index, uint64_t value);
int SetDoubleValue_v3(void* message, const char* name, int index, double value);
// A length of 0 means up to the text's first NUL.
int SetStringValue_v3(void* message, const char* name, int index, const char* value,
                      uint32_t length);

int GetEnumValue_v3(const char* full_name);

}  // extern "C"

const google::protobuf::EnumValueDescriptor* GetEnumDescriptor_v3(const char* full_name);

// --- The same functions for callers that know the envelope's class
// They take session_no as a std::string: a literal beside a typed envelope is ambiguous.

int DecodeMessage(zodori::ZodoriMessage** envelope, const char* buffer, uint32_t size);
zodori::ZodoriMessage* NewMessage(zodori::ZodoriMessage* envelope, uint32_t flow_no,
                                  const std::string& session_no, int message_type, int worker_index,
                                  bool tint_flag, uint32_t source_entity, uint32_t dest_entity,
                                  const char* call_purpose, const char* access_token,
                                  const char* reserved);
zodori::ZodoriMessage* NewMessage_v2(zodori::ZodoriMessage* envelope, uint32_t flow_no,
                                     const std::string& session_no, int message_type,
                                     int worker_index, bool tint_flag, uint32_t source_entity,
                                     uint32_t dest_entity, const char* call_purpose,
                                     const char* access_token, const char* reserved);
zodori::ZodoriMessage* MakeResponse(const zodori::ZodoriMessage* request, int message_type,
                                    zodori::ZodoriMessage* response);
zodori::ZodoriMessage* MakeResponseWithSourceId(const zodori::ZodoriMessage* request,
                                                int message_type, zodori::ZodoriMessage* response,
                                                uint32_t responder);
