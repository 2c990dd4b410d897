#pragma once

#include <QByteArray>
#include <array>
#include <cstdint>

#include "engine/link/unit_param_store.h"
#include "platform/clock.h"

namespace engine {

class UnitTransport;
struct UnitIdentity;

// Sends commands and parameters, and sends a parameter again until the unit has echoed it.
class CommandSender {
 public:
  CommandSender(UnitTransport& transport, const UnitIdentity& unit) : transport(transport), unit(unit) {}

  static constexpr int usualTries = 3;

  // Commands that the connected model does not know are dropped. 0 tries: once, and nothing waits for the echo.
  void Send(int key, uint16_t raw, int tries);
  void MatchEcho(int key, uint16_t raw);
  void ResendStep();

  bool awaitsEchoes = false;

 private:
  // A parameter that the unit has not echoed yet.
  struct Awaited {
    uint16_t raw = 0;
    platform::Deadline deadline;
    int tries = 0;
  };

  UnitTransport& transport;
  const UnitIdentity& unit;
  std::array<Awaited, UnitParamStore::lastKey - UnitParamStore::firstKey + 1> awaited;
};

// Key, value, check: as a command travels.
QByteArray UnitCommand(int key, uint16_t raw);

}  // namespace engine
