/*
 * Takes one received frame through decoding, finding its machine and running that machine, which
 * leaves the pool once it is finished.
 */
#include "zilo/worker.h"

#include <memory>

#include "zilo/entry_points.h"
#include "zilo/machines.h"

bool Worker::Receive(InternalHead_t connection, const std::string& frame) {
  void* decoded = nullptr;
  void* found = nullptr;
  if (ProcessMessage(&connection, frame.data(), static_cast<unsigned>(frame.size()), &decoded,
                     &found) != 0) {
    return false;
  }

  // Frees the decoded message on every way out, including an exception from the machine.
  const std::unique_ptr<void, decltype(&DeleteMessage)> message(decoded, DeleteMessage);
  auto* machine = static_cast<StateMachine*>(found);
  machine->m_sConnection = connection;
  machine->PreTranslate(&connection, message.get());
  if (machine->DoNext(&connection, message.get()) == StateMachine::kFinished) {
    // The pool owns the machine, so it must not be touched after this.
    MachinePool::Instance().Remove(machine->m_uiMachineId);
  }
  return true;
}
