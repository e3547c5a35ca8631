// Where machines come from and where they live.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>

class StateMachine;

// Owns the live machines.
class MachinePool {
 public:
  static MachinePool& Instance();

  // Gives the machine an id that no live machine has.
  StateMachine* Add(std::unique_ptr<StateMachine> machine);
  StateMachine* GetMachine(uint32_t id);  // null when there is none
  void Remove(uint32_t id);

 private:
  std::map<uint32_t, std::unique_ptr<StateMachine>> machines_;
  uint32_t last_id_ = 0;
};

// Knows which machine handles which request.
class MachineFactory {
 public:
  using Maker = std::function<std::unique_ptr<StateMachine>()>;

  static MachineFactory& Instance();

  void Register(int message_type, Maker maker);
  void Unregister(int message_type);
  // A new machine, already in the pool; null when the type has no maker.
  StateMachine* NewMachine(int message_type);

 private:
  std::map<int, Maker> makers_;
};
