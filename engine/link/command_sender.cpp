#include "engine/link/command_sender.h"

#include "engine/link/unit_identity.h"
#include "engine/link/unit_transport.h"
#include "engine/trace.h"

namespace engine {

namespace {

constexpr double echoTime = 0.3;
constexpr int resendsPerTick = 10;

}  // namespace

QByteArray UnitCommand(int key, uint16_t raw) {
  QByteArray bytes(4, Qt::Uninitialized);
  bytes[0] = static_cast<char>(key | 0x80);
  bytes[1] = static_cast<char>(raw & 0xFF);
  bytes[2] = static_cast<char>(raw >> 8);
  bytes[3] = static_cast<char>(bytes[0] ^ bytes[1] ^ bytes[2]);
  return bytes;
}

void CommandSender::Send(int key, uint16_t raw, int tries) {
  if (!unit.Takes(key)) return;
  if (awaitsEchoes && key >= UnitParamStore::firstKey && key <= UnitParamStore::lastKey) {
    Awaited& slot = awaited[key - UnitParamStore::firstKey];
    slot.raw = raw;
    slot.deadline.Set(echoTime);
    if (tries > 0) slot.tries = tries;
  }
  transport.Write(UnitCommand(key, raw), 4);
}

void CommandSender::MatchEcho(int key, uint16_t raw) {
  if (!awaitsEchoes || key < UnitParamStore::firstKey || key > UnitParamStore::lastKey) return;
  Awaited& slot = awaited[key - UnitParamStore::firstKey];
  const char* result = slot.raw != raw ? "(NOK)" : slot.tries > 0 ? "(OK)" : "(REP)";
  qCDebug(trace, "CHK FIFO: %X %u %s", key, raw, result);
  if (slot.raw == raw) slot.tries = 0;
}

void CommandSender::ResendStep() {
  if (!awaitsEchoes) return;
  int left = resendsPerTick;
  for (size_t i = 0; i < awaited.size(); ++i) {
    Awaited& slot = awaited[i];
    if (slot.tries <= 0 || !slot.deadline.Passed()) continue;
    if (left == 0) return;
    if (--slot.tries == 0) continue;
    Send(UnitParamStore::firstKey + static_cast<int>(i), slot.raw, 0);
    --left;
  }
}

}  // namespace engine
