#pragma once

#include <string>

#include "zilo/state_machine.h"

// The part of a worker process that runs machines.
class Worker {
 public:
  // Hands a frame to the machine that it is for and runs that. False when the
  // frame is bad or there is no such machine.
  static bool Receive(InternalHead_t connection, const std::string& frame);
};
