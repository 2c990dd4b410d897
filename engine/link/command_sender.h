#pragma once

#include <QByteArray>
#include <array>
#include <cstdint>
#include <vector>

#include "engine/link/unit_param_store.h"
#include "platform/clock.h"

namespace engine {

class UnitTransport;
struct UnitIdentity;

// Sends commands and parameters, and sends a parameter again until the unit has echoed it. It gives up soon, for an old
// order may surprise nobody. Only one that makes the bench safe goes on until it is echoed or replaced; one that
// switches something off waits even for a lost link to come back.
class CommandSender {
 public:
  CommandSender(UnitTransport& transport, const UnitIdentity& unit) : transport(transport), unit(unit) {}

  static constexpr int usualTries = 3;

  // Commands that the connected model does not know are dropped. 0 tries: once, and nothing waits for the echo.
  void Send(int key, uint16_t raw, int tries);
  void ResendStep();

  void HearUnit();  // with every byte of it
  void LoseUnit();

  // False for the echo of an order that a newer one has replaced meanwhile.
  bool TakeEcho(int key, uint16_t raw);
  void TakeReport(int key, uint16_t raw);  // the unit's value, not an answer to an order

  bool IsUnderWay(int key) const;  // ordered just now: what the unit reports may be older
  double Unheard() const;          // seconds for which an order that makes the bench safe has not been echoed

  bool awaitsEchoes = false;

 private:
  // The last order for a parameter.
  struct Order {
    uint16_t raw = 0;
    uint16_t reported = 0;  // by the unit
    int tries = 0;          // left until it is given up
    platform::Deadline deadline;
    double since = 0, sentAt = -10;
    std::vector<uint16_t> unanswered;  // all that was sent and not echoed, oldest first
  };

  static bool HasOrder(int key);
  Order& Of(int key) { return orders[key - UnitParamStore::firstKey]; }
  const Order& Of(int key) const { return orders[key - UnitParamStore::firstKey]; }
  bool IsBrake(int key) const;
  bool SwitchesOff(int key) const;
  bool MakesSafe(int key) const;
  bool KeepLate(int key, bool isSafe);

  UnitTransport& transport;
  const UnitIdentity& unit;
  platform::Deadline nextResend{0};
  bool isHeard = true;
  std::array<Order, UnitParamStore::lastKey - UnitParamStore::firstKey + 1> orders;
};

// Key, value, check: as a command travels.
QByteArray UnitCommand(int key, uint16_t raw);

}  // namespace engine
