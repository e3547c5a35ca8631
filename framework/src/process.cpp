/*
 * Defines the pointers shared across the process; all start null except the worker index, which
 * points at zero.
 */
#include "zilo/process.h"

constexpr int kFirstWorker = 0;

const timeval* g_pNow = nullptr;
const int* g_pWorkerIndex = &kFirstWorker;
int (*ptrSendInternalRequest)(uint32_t machine_id, void* envelope) = nullptr;
int (*ptrSendInternalResponse)(void* envelope, int32_t reply_id) = nullptr;
