// What the framework calls in a process's message library, by these plain names.
// A `machine` is a StateMachine, a `message` or `envelope` a protobuf message.
#pragma once

#include <cstdint>

struct InternalHead_t;

extern "C" {

// For each frame from a connection. 0: *message is the decoded envelope, now the
// framework's, and *machine the machine to run with it.
int ProcessMessage(const InternalHead_t* connection, const char* frame, unsigned size,
                   void** message, void** machine);

// For each envelope handed over inside the process, which stays the caller's.
// 0: *machine is the new machine to run with it.
int ProcessInternalMessage(int reply_id, void* envelope, void** machine);

// Every now and then. Runs at most one periodic routine, stores its result in
// *result and returns it too. With none due it returns the number of routines and
// doesn't touch *result, so only *result shows whether one ran.
uintptr_t Routine(uintptr_t* result);

// Gives a message back to whichever build of the library made it.
void DeleteMessage(void* message);
}
