#include "engine/link/command_sender.h"

#include "engine/link/unit_identity.h"
#include "engine/link/unit_transport.h"
#include "engine/trace.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

using namespace shared;

namespace engine {

namespace {

constexpr double echoTime = 0.3;
constexpr double slowUnitTime = 0.05;  // a slow unit loses a command that follows another closely
constexpr int resendsPerTick = 10;
constexpr int usualTries = 3;
constexpr int blindTries = 5;     // to a unit that confirms nothing: a dead link may stay unnoticed for so long
constexpr double wayThere = 0.1;  // a report that comes sooner may be older than the order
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

bool CommandSender::IsRefused(int key) const {
  return unit.IsKnown() && !unit.Takes(key);
}

// A brake output that the unit has: others are never echoed.
bool CommandSender::IsBrake(int key) const {
  const auto end = brakeOutputs.begin() + std::max(unit.BrakeOutputs(), 1);
  return std::find(brakeOutputs.begin(), end, key) != end;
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
      return (order.raw & ~holdBrake) == 0 && IsBrake(key);
  }
}

bool CommandSender::MakesSafe(int key) const {
  return SwitchesOff(key) || ((key == CMD_MODE || IsBrake(key)) && Of(CMD_MODE).raw == TM_BRAKE);
}

// Whether an order may still go out late. Of one for the relays only what switches off is left.
bool CommandSender::KeepLate(int key, bool isSafe) {
  if (isSafe && key == CMD_RELAYS) Of(key).raw &= Of(key).reported;
  return isSafe;
}

void CommandSender::Send(int key, uint16_t raw) {
  SendOnce(key, raw);
  if (!HasOrder(key) || IsRefused(key)) return;
  Order& order = Of(key);
  order.sent = 1;
  order.isOpen = isHeard || KeepLate(key, SwitchesOff(key));
}

void CommandSender::SendOnce(int key, uint16_t raw) {
  if (IsRefused(key)) return;
  if (HasOrder(key)) {
    Order& order = Of(key);
    if (!order.isOpen || order.raw != raw) order.since = platform::Now();
    order.raw = raw;
    order.sentAt = platform::Now();
    order.deadline.Set(echoTime);
    if (order.unanswered.size() >= mostUnanswered) order.unanswered.erase(order.unanswered.begin());
    order.unanswered.push_back(raw);
  }
  if (unit.Takes(key)) transport.Write(UnitCommand(key, raw), 4);
}

// Whether an order that is still open is sent once more.
bool CommandSender::IsRepeated(int key) {
  const Order& order = Of(key);
  if (order.sent < usualTries) return awaitsEchoes || MakesSafe(key);
  return KeepLate(key, MakesSafe(key)) && (awaitsEchoes || order.isTold || order.sent < blindTries);
}

void CommandSender::ResendStep() {
  if (!isHeard || !unit.IsKnown() || !nextResend.Passed()) return;
  int left = resendsPerTick;
  for (int key = UnitParamStore::firstKey; key <= UnitParamStore::lastKey; ++key) {
    Order& order = Of(key);
    if (!order.isOpen || !order.deadline.Passed()) continue;
    if (left == 0) return;
    order.isOpen = IsRepeated(key);
    if (!order.isOpen) continue;
    ++order.sent;
    SendOnce(key, order.raw);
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
    Order& order = Of(key);
    order.isOpen = order.isOpen && KeepLate(key, SwitchesOff(key));
    order.sent = 1;
  }
}

bool CommandSender::TakeEcho(int key, uint16_t raw) {
  if (!HasOrder(key)) return true;
  Order& order = Of(key);
  std::vector<uint16_t>& sent = order.unanswered;
  const auto answered = std::ranges::find(sent, raw);
  order.reported = raw;
  if (answered != sent.end()) {
    order.isTold = true;
    sent.erase(sent.begin(), answered + 1);
    if (std::ranges::any_of(sent, [raw](uint16_t later) { return later != raw; })) return false;
  } else if (order.sent >= usualTries) {
    order.isOpen = false;  // the unit hears the order, but always sets another value
  }
  TakeReport(key, raw);
  return true;
}

void CommandSender::TakeReport(int key, uint16_t raw) {
  if (!HasOrder(key)) return;
  Order& order = Of(key);
  const char* result = order.raw != raw ? "(NOK)" : order.isOpen ? "(OK)" : "(REP)";
  qCDebug(trace, "CHK FIFO: %X %u %s", key, raw, result);
  if (order.raw == raw) order.isOpen = false;
}

void CommandSender::TakeStatus(uint16_t status) {
  if (awaitsEchoes) return;  // echoes are surer: a frame may have been on its way for long
  for (const auto& [key, raw] : {std::pair(CMD_RELAYS, status >> 8), {CMD_MODE, status & 255}}) {
    Order& order = Of(key);
    order.isTold = true;
    if (platform::Now() - order.sentAt < wayThere) continue;
    order.reported = uint16_t(raw);
    if (order.raw == raw) order.isOpen = false;
  }
}

bool CommandSender::IsUnderWay(int key) const {
  constexpr double longestWay = 1;
  return HasOrder(key) && !Of(key).unanswered.empty() && platform::Now() - Of(key).sentAt < longestWay;
}

double CommandSender::Unheard() const {
  double longest = 0;
  for (int key = UnitParamStore::firstKey; isHeard && awaitsEchoes && key <= UnitParamStore::lastKey; ++key) {
    if (Of(key).isOpen && MakesSafe(key)) longest = std::max(longest, platform::Now() - Of(key).since);
  }
  return longest;
}

}  // namespace engine
