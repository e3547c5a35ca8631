#pragma once

#include <memory>
#include <string>

#include "zilo/entry_points.h"
#include "zilo/machines.h"
#include "zilo/state_machine.h"

// The part of a worker process that runs machines.
class Worker {
 public:
  // Hands a frame to the machine that it is for and runs that. False when the
  // frame is bad or there is no such machine.
  static bool Receive(InternalHead_t connection, const std::string& frame);
};

// Inline, so that it is the program that names the message library's entry points. Were only the
// framework's library to name them, a linker could drop the message library as unneeded.
inline bool Worker::Receive(InternalHead_t connection, const std::string& frame) {
  void* decoded = nullptr;
  void* found = nullptr;
  if (ProcessMessage(&connection, frame.data(), static_cast<unsigned>(frame.size()), &decoded,
                     &found) != 0) {
    return false;
  }

  const std::unique_ptr<void, decltype(&DeleteMessage)> message(decoded, DeleteMessage);
  auto* machine = static_cast<StateMachine*>(found);
  machine->m_sConnection = connection;
  machine->PreTranslate(&connection, message.get());
  if (machine->DoNext(&connection, message.get()) == StateMachine::kFinished) {
    MachinePool::Instance().Remove(machine->m_uiMachineId);
  }
  return true;
}
