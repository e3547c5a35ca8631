// What a worker process offers to the code that runs in it. All of these but
// g_pWorkerIndex are null until the host sets them.
#pragma once

#include <sys/time.h>

#include <cstdint>

extern const timeval* g_pNow;      // null: ask the system clock
extern const int* g_pWorkerIndex;  // this worker's number, 0 at first; never null

// Hand an envelope to another machine of this process, and its answer back. Both
// take the envelope over.
extern int (*ptrSendInternalRequest)(uint32_t machine_id, void* envelope);
extern int (*ptrSendInternalResponse)(void* envelope, int32_t reply_id);
