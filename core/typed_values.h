// How the typed value functions (message4c.h, "_v3") move a value between the caller and a
// field: the field's value type picks the converter, whichever function the caller used.
#pragma once

#include <cstdint>

// Where the caller's value is. A function sets the members that its own type of value
// needs and leaves the others NULL, which a converter that needs them refuses.
struct value_struct {
  int64_t* pInt;    // signed integers, bool, and the numbers of enum values
  uint64_t* pUint;  // unsigned integers; comes with pInt
  double* pDouble;  // double and float
  char** ppStr;     // string and bytes
  uint32_t* pLen;   // of ppStr: capacity or length on input, length on output
};

// Reads or writes one field, or one element that exists. Takes the message and its
// google::protobuf::FieldDescriptor; gives 0, kFailed or, for a string that doesn't fit the
// caller's buffer, kWrongSize.
using value_converter = int(const void* message, const void* field, uint32_t index,
                            value_struct* value);

value_converter picker_int32, picker_uint32, picker_int64, picker_uint64, picker_double,
    picker_float, picker_bool, picker_enum, picker_string;
value_converter setter_int32, setter_uint32, setter_int64, setter_uint64, setter_double,
    setter_float, setter_bool, setter_string;

struct value_methods {
  int type;  // google::protobuf::FieldDescriptor::CppType
  value_converter* picker;
  value_converter* setter;  // enum fields have none
};
extern const value_methods ps[9];

// Run the type's converter. A type without one gives kFailed.
int get_method(int type, const void* message, const void* field, uint32_t index,
               value_struct* value);
int set_method(int type, const void* message, const void* field, uint32_t index,
               value_struct* value);
