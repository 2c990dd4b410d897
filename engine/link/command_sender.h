#pragma once

#include <QByteArray>
#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "engine/link/unit_param_store.h"
#include "platform/clock.h"
#include "shared/unit_commands.h"

namespace engine {

class UnitTransport;
struct UnitIdentity;

// Sends commands and parameters. An order makes safe when it closes the throttle, frees a brake, switches a fan or a
// relay off, or brakes by a fixed output: it is repeated until the unit confirms it, by an echo or in its data frames.
// Any other order is given up soon, so that no old one surprises anybody. Of the orders that a lost link holds up, only
// those that switch something off go out when it is back.
class CommandSender {
 public:
  CommandSender(UnitTransport& transport, const UnitIdentity& unit) : transport(transport), unit(unit) {}

  // Commands that the connected model does not know are dropped.
  void Send(int key, uint16_t raw);
  void SendOnce(int key, uint16_t raw);  // without a repeat, for the next value follows soon
  void ResendStep();

  void HearUnit();  // with every byte of it
  void LoseUnit();

  // False for the echo of an order that a newer one has replaced meanwhile.
  bool TakeEcho(int key, uint16_t raw);
  void TakeReport(int key, uint16_t raw);  // the unit's value, not an answer to an order
  void TakeStatus(uint16_t status);        // relays and mode, as every good frame tells them

  bool IsUnderWay(int key) const;  // ordered just now: what the unit reports may be older
  double Unheard() const;          // seconds for which an order that makes the bench safe has not been echoed

  bool awaitsEchoes = false;  // the unit has promised them; older units echo without that, or not at all

 private:
  // The last order for a parameter.
  struct Order {
    uint16_t raw = 0;
    uint16_t reported = 0;  // by the unit
    bool isOpen = false;    // neither confirmed nor given up
    bool isTold = false;    // the unit tells what it has here: else it is only hoped that the order has arrived
    int sent = 0;           // times
    platform::Deadline deadline;
    double since = 0, sentAt = -10;
    std::vector<uint16_t> unanswered;  // all that was sent and not echoed, oldest first
  };

  static bool HasOrder(int key);
  bool IsRefused(int key) const;
  Order& Of(int key) { return orders[key - UnitParamStore::firstKey]; }
  const Order& Of(int key) const { return orders[key - UnitParamStore::firstKey]; }
  bool IsBrake(int key) const;
  bool SwitchesOff(int key) const;
  bool MakesSafe(int key) const;
  bool KeepLate(int key, bool isSafe);
  bool IsRepeated(int key);

  UnitTransport& transport;
  const UnitIdentity& unit;
  platform::Deadline nextResend{0};
  bool isHeard = true;
  std::array<Order, UnitParamStore::lastKey - UnitParamStore::firstKey + 1> orders;
};

constexpr uint16_t holdBrake = 0x8000;  // set in a brake's value: it may not let the engine stall
constexpr std::array brakeOutputs{shared::CMD_BRAKE1, shared::CMD_BRAKE2, shared::CMD_BRAKE3, shared::CMD_BRAKE4};
constexpr bool IsBrakeOutput(int key) {
  return std::ranges::find(brakeOutputs, key) != brakeOutputs.end();
}

// Key, value, check: as a command travels.
QByteArray UnitCommand(int key, uint16_t raw);

}  // namespace engine
