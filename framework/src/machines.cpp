#include "zilo/machines.h"

#include <utility>

#include "zilo/state_machine.h"

MachinePool& MachinePool::Instance() {
  static MachinePool pool;
  return pool;
}

StateMachine* MachinePool::Add(std::unique_ptr<StateMachine> machine) {
  do {
    ++last_id_;
  } while (last_id_ == 0 || machines_.count(last_id_) != 0);
  machine->m_uiMachineId = last_id_;
  return (machines_[last_id_] = std::move(machine)).get();
}

StateMachine* MachinePool::GetMachine(uint32_t id) {
  const auto found = machines_.find(id);
  return found == machines_.end() ? nullptr : found->second.get();
}

void MachinePool::Remove(uint32_t id) { machines_.erase(id); }

MachineFactory& MachineFactory::Instance() {
  static MachineFactory factory;
  return factory;
}

void MachineFactory::Register(int message_type, Maker maker) {
  makers_[message_type] = std::move(maker);
}

void MachineFactory::Unregister(int message_type) { makers_.erase(message_type); }

StateMachine* MachineFactory::NewMachine(int message_type) {
  const auto maker = makers_.find(message_type);
  return maker == makers_.end() ? nullptr : MachinePool::Instance().Add(maker->second());
}
