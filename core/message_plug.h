// The plug table: function pointers to the flat message API.
//
// The state machines, Row2Object and any outside code that asks for plug_handle()
// reach the flat API through this table. load_plug() lets another build of this
// library serve the table's basic slots. Whatever happens to a plug, every slot
// holds a working function.
//
// An int result is 0 on success and -1 on failure. Nothing here takes a lock: fill
// the table, load and free plugs while no other thread calls through it.
#pragma once

#include <cstdint>
#include <string>

#include "message4c.h"

// Each slot has the name and the signature of the function that it holds. The order
// is fixed: services are built against it.
struct message_plug_t {
  void* pReserved;  // never written

  // Basic slots, served by a loaded plug.
  void* (*NewMessage)(void* envelope, uint32_t flow_no, const char* session_no, int message_type,
                      int worker_index, bool tint_flag, uint32_t source_entity,
                      uint32_t dest_entity, const char* call_purpose, const char* access_token,
                      const char* reserved);
  decltype(&::ByteSize) ByteSize;
  int (*DecodeMessage)(void** envelope, const char* buffer, uint32_t size);
  decltype(&::EncodeMessage) EncodeMessage;
  void* (*MakeResponse)(const void* request, int message_type, void* response);
  decltype(&::IsComplete) IsComplete;
  decltype(&::IsZodoriMessage) IsZodoriMessage;
  decltype(&::NewEmptyMessage) NewEmptyMessage;
  decltype(&::ReleaseMessage) ReleaseMessage;
  decltype(&::DebugString) DebugString;
  decltype(&::FreeBuffer) FreeBuffer;
  decltype(&::MutableField) MutableField;
  decltype(&::GetField) GetField;
  decltype(&::SetFieldValue) SetFieldValue;
  decltype(&::SetFieldValueByFullName) SetFieldValueByFullName;
  decltype(&::GetEnumValue) GetEnumValue;
  decltype(&::GetFieldValue) GetFieldValue;
  decltype(&::GetFieldValueByFullName) GetFieldValueByFullName;
  decltype(&::GetFieldSize) GetFieldSize;
  decltype(&::GetFieldSizeByFullName) GetFieldSizeByFullName;
  decltype(&::EnumField) EnumField;
  decltype(&::GetNextField) GetNextField;
  decltype(&::ReleaseEnumHandle) ReleaseEnumHandle;

  // Always this library's own.
  decltype(&::ClearMessage) ClearMessage;
  decltype(&::ParseFromZeroCopyStream) ParseFromZeroCopyStream;
  decltype(&::CheckChild) CheckChild;
  decltype(&::CheckChildWithNS) CheckChildWithNS;
  decltype(&::MutableFieldWithNS) MutableFieldWithNS;
  decltype(&::NewEmptyMessageWithName) NewEmptyMessageWithName;
  decltype(&::DecodeMessageWithoutSize) DecodeMessageWithoutSize;
  decltype(&::NewMessage_v3) NewMessage_v3;
  decltype(&::DeleteMessage_v3) DeleteMessage_v3;
  decltype(&::ClearMessage_v3) ClearMessage_v3;
  decltype(&::FillHead_v3) FillHead_v3;
  decltype(&::StatFieldByName_v3) StatFieldByName_v3;
  decltype(&::GetFieldByName_v3) GetFieldByName_v3;
  decltype(&::MutableFieldByName_v3) MutableFieldByName_v3;
  decltype(&::GetIntValue_v3) GetIntValue_v3;
  decltype(&::GetUintValue_v3) GetUintValue_v3;
  decltype(&::GetDoubleValue_v3) GetDoubleValue_v3;
  decltype(&::GetStringValue_v3) GetStringValue_v3;
  decltype(&::SetIntValue_v3) SetIntValue_v3;
  decltype(&::SetUintValue_v3) SetUintValue_v3;
  decltype(&::SetDoubleValue_v3) SetDoubleValue_v3;
  decltype(&::SetStringValue_v3) SetStringValue_v3;
  decltype(&::GetEnumValue_v3) GetEnumValue_v3;
};

static_assert(sizeof(message_plug_t) == 47 * sizeof(void*));

extern "C" {

extern message_plug_t g_sMessagePtr;
extern bool g_bInitFlag;   // the table counts as filled
extern void* g_pSOHandle;  // the open plug, NULL when there is none

// Puts this library's own functions into every slot. An open plug stays open.
int init_plug();
// The table, filled with this library's own functions unless it counts as filled.
message_plug_t* plug_handle();

// Closes the plug that was open and lets the shared library at `path` serve the basic
// slots. It must define all of their functions itself: those that it merely links to
// don't count. After a failure no plug is open and this library's own functions serve.
int load_plug(const char* path);
// Puts this library's own functions back and closes the plug, if one is open.
int free_plug();
// Stores the open plug's function of that name in the slot, which keeps what it held
// when the plug has none.
int mapping_function(void** slot, const char* name);
// Why loading failed; empty when nothing failed since the last call. Valid until the
// next one.
const char* get_lasterror();

// Deletes a message through the table. NULL is allowed.
void DeleteMessage(void* message);

// What get_lasterror() delivered last.
extern std::string g_strErrorMessage;

}  // extern "C"
