#include "message_plug.h"

#include <dlfcn.h>
#include <link.h>

#include <cstddef>
#include <cstring>
#include <utility>

namespace {

// This library's own functions. -Bsymbolic-functions binds them here whatever the host exports.
constexpr message_plug_t kOwnFunctions = {
    nullptr,
    ::NewMessage,
    ::ByteSize,
    ::DecodeMessage,
    ::EncodeMessage,
    ::MakeResponse,
    ::IsComplete,
    ::IsZodoriMessage,
    ::NewEmptyMessage,
    ::ReleaseMessage,
    ::DebugString,
    ::FreeBuffer,
    ::MutableField,
    ::GetField,
    ::SetFieldValue,
    ::SetFieldValueByFullName,
    ::GetEnumValue,
    ::GetFieldValue,
    ::GetFieldValueByFullName,
    ::GetFieldSize,
    ::GetFieldSizeByFullName,
    ::EnumField,
    ::GetNextField,
    ::ReleaseEnumHandle,
    ::ClearMessage,
    ::ParseFromZeroCopyStream,
    ::CheckChild,
    ::CheckChildWithNS,
    ::MutableFieldWithNS,
    ::NewEmptyMessageWithName,
    ::DecodeMessageWithoutSize,
    ::NewMessage_v3,
    ::DeleteMessage_v3,
    ::ClearMessage_v3,
    ::FillHead_v3,
    ::StatFieldByName_v3,
    ::GetFieldByName_v3,
    ::MutableFieldByName_v3,
    ::GetIntValue_v3,
    ::GetUintValue_v3,
    ::GetDoubleValue_v3,
    ::GetStringValue_v3,
    ::SetIntValue_v3,
    ::SetUintValue_v3,
    ::SetDoubleValue_v3,
    ::SetStringValue_v3,
    ::GetEnumValue_v3,
};

struct BasicSlot {
  const char* name;
  size_t offset;
};

#define BASIC_SLOT(function) \
  { #function, offsetof(message_plug_t, function) }

constexpr BasicSlot kBasicSlots[] = {
    BASIC_SLOT(NewMessage),
    BASIC_SLOT(ByteSize),
    BASIC_SLOT(DecodeMessage),
    BASIC_SLOT(EncodeMessage),
    BASIC_SLOT(MakeResponse),
    BASIC_SLOT(IsComplete),
    BASIC_SLOT(IsZodoriMessage),
    BASIC_SLOT(NewEmptyMessage),
    BASIC_SLOT(ReleaseMessage),
    BASIC_SLOT(DebugString),
    BASIC_SLOT(FreeBuffer),
    BASIC_SLOT(MutableField),
    BASIC_SLOT(GetField),
    BASIC_SLOT(SetFieldValue),
    BASIC_SLOT(SetFieldValueByFullName),
    BASIC_SLOT(GetEnumValue),
    BASIC_SLOT(GetFieldValue),
    BASIC_SLOT(GetFieldValueByFullName),
    BASIC_SLOT(GetFieldSize),
    BASIC_SLOT(GetFieldSizeByFullName),
    BASIC_SLOT(EnumField),
    BASIC_SLOT(GetNextField),
    BASIC_SLOT(ReleaseEnumHandle),
};

#undef BASIC_SLOT

// The failure that get_lasterror() has still to deliver. The loader's own text doesn't last: the
// next successful call, such as closing the failed plug, clears it.
std::string undelivered_error;

void KeepLoaderError() {
  const char* error = dlerror();
  undelivered_error = error != nullptr ? error : "";
}

// dlsym() also searches the libraries that the plug is linked against, and finds the host's
// functions there.
bool ComesFromPlug(void* symbol) {
  link_map* plug = nullptr;
  link_map* owner = nullptr;
  Dl_info info;
  return dlinfo(g_pSOHandle, RTLD_DI_LINKMAP, &plug) == 0 &&
         dladdr1(symbol, &info, reinterpret_cast<void**>(&owner), RTLD_DL_LINKMAP) != 0 &&
         owner == plug;
}

int MapBasicSlots(message_plug_t* table) {
  for (const BasicSlot& slot : kBasicSlots) {
    char* address = reinterpret_cast<char*>(table) + slot.offset;
    if (mapping_function(reinterpret_cast<void**>(address), slot.name) != 0) return -1;
  }
  return 0;
}

}  // namespace

// Filled from the start, so that no slot ever leads to nothing.
message_plug_t g_sMessagePtr = kOwnFunctions;
bool g_bInitFlag = false;
void* g_pSOHandle = nullptr;

int init_plug() {
  message_plug_t own = kOwnFunctions;
  own.pReserved = g_sMessagePtr.pReserved;
  g_sMessagePtr = own;
  g_bInitFlag = true;
  return 0;
}

message_plug_t* plug_handle() {
  if (!g_bInitFlag) init_plug();
  return &g_sMessagePtr;
}

int load_plug(const char* path) {
  free_plug();
  undelivered_error.clear();
  // dlopen() takes either for the host program itself.
  if (path == nullptr || *path == '\0') {
    undelivered_error = "no plug path given";
    return -1;
  }
  g_pSOHandle = dlopen(path, RTLD_NOW);
  if (g_pSOHandle == nullptr) {
    KeepLoaderError();
    return -1;
  }
  message_plug_t plugged = *plug_handle();
  if (MapBasicSlots(&plugged) != 0) {
    free_plug();
    return -1;
  }
  g_sMessagePtr = plugged;
  return 0;
}

int free_plug() {
  if (g_pSOHandle == nullptr) return 0;
  init_plug();
  dlclose(g_pSOHandle);
  g_pSOHandle = nullptr;
  return 0;
}

int mapping_function(void** slot, const char* name) {
  // Without a handle dlsym() would search the whole process.
  if (g_pSOHandle == nullptr) {
    undelivered_error = "no plug open";
    return -1;
  }
  void* function = dlsym(g_pSOHandle, name);
  if (function == nullptr) {
    KeepLoaderError();
    return -1;
  }
  if (!ComesFromPlug(function)) {
    undelivered_error = std::string("the plug has no function ") + name + " of its own";
    return -1;
  }
  std::memcpy(slot, &function, sizeof(function));
  return 0;
}

const char* get_lasterror() {
  // An error of the loader's own that is still pending is newer than ours.
  if (const char* error = dlerror()) undelivered_error = error;
  g_strErrorMessage = std::exchange(undelivered_error, std::string());
  return g_strErrorMessage.c_str();
}

void DeleteMessage(void* message) { g_sMessagePtr.ReleaseMessage(message); }
