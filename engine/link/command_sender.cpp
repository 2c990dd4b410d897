#include "engine/link/command_sender.h"

#include <algorithm>

#include "engine/link/unit_identity.h"
#include "engine/link/unit_transport.h"
#include "engine/trace.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

using namespace shared;

namespace engine {

namespace {

constexpr double echoTime = 0.3;
constexpr double slowUnitTime = 0.05;  // it loses a command that follows another closely
constexpr int resendsPerTick = 10;
constexpr int blindTries = 5;  // to a unit without echoes: until the silence of a dead link would be noticed
constexpr size_t mostUnanswered = 64;

}  // namespace

QByteArray UnitCommand(int key, uint16_t raw) {
  QByteArray bytes(4, Qt::Uninitialized);
  bytes[0] = static_cast<char>(key | 0x80);
  bytes[1] = static_cast<char>(raw & 0xFF);
  bytes[2] = static_cast<char>(raw >> 8);
  bytes[3] = static_cast<char>(bytes[0] ^ bytes[1] ^ bytes[2]);
  return bytes;
}

bool CommandSender::HasOrder(int key) {
  return key >= UnitParamStore::firstKey && key <= UnitParamStore::lastKey;
}

// A brake output that the unit has: others are never echoed.
bool CommandSender::IsBrake(int key) const {
  constexpr std::array outputs{CMD_BRAKE1, CMD_BRAKE2, CMD_BRAKE3, CMD_BRAKE4};
  const auto end = outputs.begin() + std::max(unit.BrakeOutputs(), 1);
  return std::find(outputs.begin(), end, key) != end;
}

// Whether the last order closes the throttle, frees a brake, or switches a fan or a relay off.
bool CommandSender::SwitchesOff(int key) const {
  const Order& order = Of(key);
  switch (key) {
    case CMD_RELAYS:
      return order.raw == 0 || (order.reported & ~order.raw) != 0;
    case CMD_THR1:
    case CMD_THR2:
    case CMD_AIR_SPEED_TEST:
    case CMD_MODE:
      return order.raw == 0;
    default:
      return order.raw == 0 && IsBrake(key);
  }
}

bool CommandSender::MakesSafe(int key) const {
  return SwitchesOff(key) || ((key == CMD_MODE || IsBrake(key)) && Of(CMD_MODE).raw == TM_BRAKE);
}

// An order that comes late switches no relay on.
bool CommandSender::KeepLate(int key, bool isSafe) {
  if (isSafe && key == CMD_RELAYS) Of(key).raw &= Of(key).reported;
  return isSafe;
}

void CommandSender::Send(int key, uint16_t raw, int tries) {
  if (unit.IsKnown() && !unit.Takes(key)) return;
  if (HasOrder(key)) {
    Order& order = Of(key);
    if (order.tries == 0 || order.raw != raw) order.since = platform::Now();
    order.raw = raw;
    order.sentAt = platform::Now();
    order.deadline.Set(echoTime);
    if (tries > 0) order.tries = isHeard && awaitsEchoes ? tries : MakesSafe(key) ? blindTries : 0;
    if (tries > 0 && !isHeard && !KeepLate(key, SwitchesOff(key))) order.tries = 0;
    if (order.unanswered.size() >= mostUnanswered) order.unanswered.erase(order.unanswered.begin());
    order.unanswered.push_back(raw);
  }
  if (unit.Takes(key)) transport.Write(UnitCommand(key, raw), 4);
}

void CommandSender::ResendStep() {
  if (!isHeard || !unit.IsKnown() || !nextResend.Passed()) return;
  int left = resendsPerTick;
  for (int key = UnitParamStore::firstKey; key <= UnitParamStore::lastKey; ++key) {
    Order& order = Of(key);
    if (order.tries <= 0 || !order.deadline.Passed()) continue;
    if (left == 0) return;
    if (--order.tries == 0) {
      if (!awaitsEchoes || !KeepLate(key, MakesSafe(key))) continue;
      order.tries = 1;
    }
    Send(key, order.raw, 0);
    --left;
    if (unit.HasLpc()) continue;
    nextResend.Set(slowUnitTime);
    return;
  }
}

void CommandSender::HearUnit() {
  if (std::exchange(isHeard, true)) return;
  for (Order& order : orders) order.since = platform::Now();
}

void CommandSender::LoseUnit() {
  isHeard = false;
  for (int key = UnitParamStore::firstKey; key <= UnitParamStore::lastKey; ++key) {
    int& tries = Of(key).tries;
    if (tries > 0) tries = KeepLate(key, SwitchesOff(key)) ? blindTries : 0;
  }
}

bool CommandSender::TakeEcho(int key, uint16_t raw) {
  if (!HasOrder(key)) return true;
  Order& order = Of(key);
  std::vector<uint16_t>& sent = order.unanswered;
  const auto answered = std::ranges::find(sent, raw);
  order.reported = raw;
  if (answered != sent.end()) {
    sent.erase(sent.begin(), answered + 1);
    if (std::ranges::any_of(sent, [raw](uint16_t later) { return later != raw; })) return false;
  } else if (order.tries == 1) {
    order.tries = 0;  // the unit hears the order, and makes something else of it each time
  }
  TakeReport(key, raw);
  return true;
}

void CommandSender::TakeReport(int key, uint16_t raw) {
  if (!awaitsEchoes || !HasOrder(key)) return;
  Order& order = Of(key);
  const char* result = order.raw != raw ? "(NOK)" : order.tries > 0 ? "(OK)" : "(REP)";
  qCDebug(trace, "CHK FIFO: %X %u %s", key, raw, result);
  if (order.raw == raw) order.tries = 0;
}

bool CommandSender::IsUnderWay(int key) const {
  constexpr double longestWay = 1;
  return HasOrder(key) && !Of(key).unanswered.empty() && platform::Now() - Of(key).sentAt < longestWay;
}

double CommandSender::Unheard() const {
  double longest = 0;
  for (int key = UnitParamStore::firstKey; isHeard && awaitsEchoes && key <= UnitParamStore::lastKey; ++key) {
    if (Of(key).tries > 0 && MakesSafe(key)) longest = std::max(longest, platform::Now() - Of(key).since);
  }
  return longest;
}

}  // namespace engine
