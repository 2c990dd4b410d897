#pragma once

#include <cstdint>
#include <memory>

namespace engine {

class Engine;

// Plays the simulation test back to the bench, in step with the time or with the distance covered.
class SimulationReplay {
 public:
  explicit SimulationReplay(Engine& engine);
  ~SimulationReplay();  // stops it

  void Command(int32_t command);  // 1 starts, 0 stops, -2 pauses and resumes

  int32_t time = 0;      // microseconds since the start, as far as 32 bits go
  int32_t position = 0;  // sample of the simulation test; a write moves the replay

 private:
  struct State;
  void Step();
  void Send(int key, float value);  // as an order, and as the parameter's value in force
  Engine& engine;
  std::unique_ptr<State> state;
};

}  // namespace engine
