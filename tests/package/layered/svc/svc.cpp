/*
 * Hands a frame to the worker with an empty connection.
 */
#include <zilo/worker.h>

bool Serve(const char* frame) { return Worker::Receive({}, frame); }
