#include "virtualbench/bench/relay_board.h"

#include <algorithm>

namespace virtualbench {

void RelayBoard::Set(uint8_t mask) {
  presses.clear();  // the mask came after them, and says the last word
  heldUntil = {};
  latched = mask;
}

void RelayBoard::Press(uint8_t mask) {
  constexpr double consoleDelay = 0.08;
  presses.push_back({time + consoleDelay, mask});
}

uint8_t RelayBoard::Mask() const {
  uint8_t mask = latched;
  for (size_t relay = 0; relay < heldUntil.size(); ++relay) {
    if (heldUntil[relay] > time) mask |= 1 << relay;
  }
  return mask;
}

void RelayBoard::Step(double seconds) {
  constexpr uint8_t momentary = 0b0100'0011;
  constexpr double holdTime = 0.25, bedSpeed = 20;  // mm/s
  time += seconds;
  for (; !presses.empty() && presses.front().due <= time; presses.pop_front()) {
    const uint8_t pressed = presses.front().mask;
    latched ^= pressed & ~momentary;
    for (size_t relay = 0; relay < heldUntil.size(); ++relay) {
      if ((pressed & momentary) >> relay & 1) heldUntil[relay] = time + holdTime;
    }
  }
  const int direction = (Mask() & 1) - (Mask() >> 1 & 1);
  wheelBase = std::clamp(wheelBase + direction * bedSpeed * seconds, shortest, longest);
}

}  // namespace virtualbench
