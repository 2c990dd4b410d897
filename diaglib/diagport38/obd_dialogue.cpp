#include "diaglib/diagport38/obd_dialogue.h"

#include "diaglib/diagport38/obd_messages.h"
#include "diaglib/readings.h"

namespace diaglib {

// Reset; no echo, no line feeds, no spaces; headers, which tell the ECUs apart; find the protocol.
static constexpr const char* adapterSetUp[] = {"ATZ", "ATE0", "ATL0", "ATS0", "ATH1", "ATSP0"};
static constexpr int rpmPid = 0x0C, batteryPid = 0x42, benchBatteryPid = 0x1F, pidsPerBlock = 0x20;
static constexpr int replyPatienceMs = 1500, resetPatienceMs = 2500, searchPatienceMs = 20000, retryPauseMs = 500;
static constexpr double staleSeconds = 1;

void ObdBoard::ClearValues() {
  for (shared::ValueSlot& value : values) value.Copy(0);
}

ObdDialogue::Request ObdDialogue::Next() {
  Request request{"ATDP", 0, replyPatienceMs};
  if (stage == Stage::SettingUp) {
    request = {adapterSetUp[step], 0, resetPatienceMs};
  } else if (stage == Stage::Searching) {
    request = {PidRequest(step * pidsPerBlock), board.status == OBD_VEHICLE_SILENT ? retryPauseMs : 0,
               searchPatienceMs};
  } else if (stage == Stage::Polling) {
    request = NextQuery();
  }
  asked = request.text;
  return request;
}

QByteArray ObdDialogue::RequestFor(const ObdQuery& query) const {
  if (!query.request.isEmpty()) return query.request;
  return PidRequest(isBench && query.pid == batteryPid ? benchBatteryPid : query.pid);
}

bool ObdDialogue::IsWorthAsking(const ObdQuery& query) const {
  return !query.request.isEmpty() || (isBench && query.pid == batteryPid) || !unsupported[size_t(query.pid)];
}

// Every second request is for the engine speed: ratio and torque hang on it.
ObdDialogue::Request ObdDialogue::NextQuery() {
  const std::lock_guard locked(board.lock);
  const auto isRpm = [this](const ObdQuery& query) { return RequestFor(query) == PidRequest(rpmPid); };
  const bool wantsRpm = !unsupported[rpmPid] && std::ranges::any_of(board.queries, isRpm);
  askedRpm = wantsRpm && !askedRpm;
  for (size_t tried = 0; !askedRpm && tried < board.queries.size(); ++tried) {
    const ObdQuery& query = board.queries[turn++ % board.queries.size()];
    if (!isRpm(query) && IsWorthAsking(query)) return {RequestFor(query), 0, replyPatienceMs};
  }
  if (wantsRpm) return {PidRequest(rpmPid), 0, replyPatienceMs};
  return {PidRequest(0), retryPauseMs, replyPatienceMs};  // only to know that the vehicle is there
}

void ObdDialogue::Enter(Stage next) {
  stage = next;
  step = 0;
  if (next != Stage::SettingUp && next != Stage::Searching) return;
  unsupported.reset();
  board.ClearValues();
  const std::lock_guard locked(board.lock);
  board.protocol.clear();  // the next vehicle may be another one
}

void ObdDialogue::TakeSilence() {
  Enter(Stage::SettingUp);
  board.status = OBD_ADAPTER_SILENT;
}

void ObdDialogue::TakeReply(const QByteArray& reply, double now) {
  switch (stage) {
    case Stage::SettingUp:
      if (step == 0) isBench = reply.contains("ELM Simulator");
      if (++step < std::ssize(adapterSetUp)) return;
      Enter(Stage::Searching);
      board.status = OBD_SEARCHING;
      return;
    case Stage::Searching:
      return TakeSupport(reply);
    case Stage::NamingProtocol: {
      const std::lock_guard locked(board.lock);
      board.protocol = ReplyLines(reply, asked).value(0);
      if (board.protocol == "?") board.protocol.clear();
      heardAt = now;
      stage = Stage::Polling;
      board.status = OBD_DATA;
      return;
    }
    case Stage::Polling:
      TakeValue(reply, now);
      if (now - heardAt <= staleSeconds) return;
      Enter(Stage::SettingUp);  // the adapter may have lost its power, and with it our settings
      board.status = OBD_VEHICLE_SILENT;
  }
}

// One bit for each of the next 32 PIDs; the last of them asks for the next block.
void ObdDialogue::TakeSupport(const QByteArray& reply) {
  uint32_t supported = 0;
  bool isKnown = false;
  for (const QByteArray& data : EcuAnswers(reply, asked)) {
    if (data.size() < 4) continue;
    supported |= static_cast<uint32_t>(*PidValue(-1, data));
    isKnown = true;
  }
  if (!isKnown && step == 0) {
    board.status = OBD_VEHICLE_SILENT;
    return;
  }
  const size_t base = size_t(step) * pidsPerBlock;
  for (size_t pid = base + 1; isKnown && pid < unsupported.size(); ++pid) {
    unsupported[pid] = (supported >> (pidsPerBlock - std::min<size_t>(pid - base, pidsPerBlock)) & 1) == 0;
  }
  if ((supported & 1) && base + pidsPerBlock < unsupported.size()) {
    ++step;
  } else {
    Enter(Stage::NamingProtocol);
  }
}

// By request, not by slot: the host may have changed the list meanwhile.
void ObdDialogue::TakeValue(const QByteArray& reply, double now) {
  const QByteArray data = EcuAnswers(reply, asked).value(0);
  if (!data.isEmpty()) heardAt = now;
  const std::lock_guard locked(board.lock);
  for (size_t slot = 0; slot < board.queries.size(); ++slot) {
    ObdQuery& query = board.queries[slot];
    if (RequestFor(query) != asked) continue;
    const bool isBenchBattery = isBench && query.request.isEmpty() && query.pid == batteryPid;
    if (const auto value = PidValue(query.request.isEmpty() && !isBenchBattery ? query.pid : -1, data)) {
      PublishReading(board.values[slot], isBenchBattery ? *value / 10 : *value);
      query.answeredAt = now;
    } else if (now - query.answeredAt > staleSeconds) {
      board.values[slot].Copy(0);
    }
  }
}

}  // namespace diaglib
