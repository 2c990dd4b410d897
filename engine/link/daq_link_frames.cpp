// What the unit's messages do to live values, rings and the receiving test.
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/can_output.h"
#include "engine/link/daq_link.h"
#include "engine/link/numbers.h"
#include "engine/link/parts.h"
#include "engine/link/unit_param_store.h"
#include "engine/trace.h"
#include "platform/clock.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/config_exchange.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

using namespace shared;

namespace engine {

namespace {

// Turns what the unit sends into stored test rows. Receive feeds the parser byte by byte and hands
// each finished message to Handle. Channel records only land in raw and received; CompleteFrame
// then converts them into live values, stores the row in the receiving test and raises
// OnDataFrame. A damaged frame, or one found missing while a recording is receiving, is replaced
// by the previous row. Events may run the next step inside, so flags and queues are settled before
// an event is raised.
constexpr double partialTime = 0.8, silenceTime = 1.1;  // s without a byte: a message is broken off, the unit is lost
constexpr size_t mostEchoes = 127, mostLines = 499;

// Channels that the engine computes itself, or after all others.
bool IsHeldBack(int key) {
  // Both frame paths skip these keys in their loops, though their raw values are still kept.
  // CH_ROLLER_M is converted afterwards by ProcessMainRoller.
  return key == CH_ROLLER_M || key == CH_POWER || key == CH_TORQUE;
}

// The count stops at the top of int16_t instead of wrapping: 32760 errors and 10 more give 32767.
void CountErrors(DynoTest& test, int frames) {
  test.header.chk_errors = static_cast<int16_t>(std::min(test.header.chk_errors + frames, 32767));
}

}  // namespace

void DaqLink::Receive(int byte) {
  if (byte < 0) return WatchSilence();
  // A zero byte does not count as a sign of the unit. Here the connection is only marked as
  // pending; connected is not yet set.
  if (byte > 0 && !connectionPending && !connected) {
    connectionPending = true;
    qCDebug(trace) << ">>>(connected)";
  }
  lastByte = platform::Now();
  parts->commands.HearUnit();
  parts->parser.Put(static_cast<uint8_t>(byte));
  // One byte may release several messages, so the parser is asked until it has none left.
  for (;;) {
    UnitMessage message = parts->parser.Next();
    if (message.kind == UnitMessage::None) return;
    Handle(message);
  }
}

// Silence acts in two stages. After 0.9 s only the unfinished message is dropped; from 1.1 s on
// the unit counts as lost.
void DaqLink::WatchSilence() {
  if (lastByte < 0) return;
  const double silence = platform::Now() - lastByte;
  if (silence < partialTime) return;
  parts->parser.DropPartial();
  if (silence < silenceTime) return;
  // Cleared before anything is raised, so that the same silence is dealt with once, even if a
  // handler runs the next step.
  lastByte = -1;
  parts->commands.LoseUnit();
  UnitMessage rest = parts->parser.Restart();
  Handle(rest);
  // connected is already false when the event goes out, and the second flag keeps a nested step
  // from raising it again.
  if (!connected || firingDisconnected) return;
  connected = false;
  firingDisconnected = true;
  qCDebug(trace) << ">>>(disconnected) [START]";
  Q_EMIT engine.OnDisconnected();
  qCDebug(trace) << ">>>(disconnected) [END]";
  firingDisconnected = false;
}

void DaqLink::Handle(UnitMessage& message) {
  switch (message.kind) {
    case UnitMessage::None:
      break;
    case UnitMessage::Channel:
      HandleChannel(message.record);
      break;
    case UnitMessage::Echo:
      HandleEcho(message.record);
      break;
    case UnitMessage::Text:
      HandleText(message.text);
      break;
    case UnitMessage::Frame:
      // A damaged frame gives no records but is completed all the same, because its place in the
      // test has to be filled.
      if (message.good) HandleRecords(message.records);
      CompleteFrame(message);
      break;
    case UnitMessage::Block:
      // The records of a block stay in the message; ProcessBlock takes them after the gap before
      // them has been bridged.
      CompleteFrame(message);
      break;
    case UnitMessage::Transfer:
      if (message.good) {
        HandleRecords(message.records);
        Q_EMIT engine.OnConfigOK();
      } else {
        Q_EMIT engine.OnConfigNOK();
      }
      break;
    case UnitMessage::Reply:
      // The second byte is passed on as a signed number, so 0xFF becomes -1. The text must hold at
      // least two bytes.
      Q_EMIT engine.OnExtConfig(static_cast<int8_t>(message.text[1]), UnitSettings::ReplyText(message.text));
      break;
  }
}

void DaqLink::HandleChannel(const UnitRecord& record) {
  raw[record.key] = record.value;
  // received has 128 entries, so the key must be below 128.
  received[record.key] = true;
  // Bare records have no frame around them, so the main roller's record closes one. The message
  // stays empty because the values already lie in raw.
  if (record.key == CH_ROLLER_M && parts->unit.SendsBareRecords()) CompleteFrame({.kind = UnitMessage::Frame});
}

void DaqLink::HandleEcho(const UnitRecord& record) {
  if (!parts->commands.TakeEcho(record.key, record.value)) return;
  // When the list is full, a further echo is dropped without an event.
  if (parts->echoes.size() >= mostEchoes) return;
  parts->echoes.push_back({record.key, UnitParamStore::FromRaw(record.key, record.value)});
  Q_EMIT engine.OnCommand();
}

void DaqLink::HandleRecords(const std::vector<UnitRecord>& records) {
  bool open = false;
  for (const UnitRecord& record : records) {
    if (record.key < CMD_CONS_BUTTONS) {
      HandleChannel(record);
      continue;
    }
    // A data frame's target speed, too, makes the store forget what the unit sent before.
    if (!open) engine.parameters->SetConfig(CFG_START_OF_FRAME, 0, 0);
    open = open || record.key != CMD_PID_TARGET;
    parts->commands.TakeReport(record.key, record.value);
    const float value = UnitParamStore::FromRaw(record.key, record.value);
    engine.parameters->SetConfig(CFG_TEMP_VALUE, record.key, value);
  }
}

void DaqLink::HandleText(const QByteArray& line) {
  // The program hears of a line first. Its handler may wait for the next one, which has to be looked at after this one.
  parts->identityLines.push_back(line);
  // With the list full the program hears nothing of the line, but the unit's identity is still
  // read from it.
  if (parts->lines.size() < mostLines) {
    parts->lines.push_back(line);
    Q_EMIT engine.OnString();
  }
  // If a handler brought in further lines, the nested call has read this one first and then its
  // own, and the queue is empty here.
  for (auto& lines = parts->identityLines; !lines.empty(); lines.pop_front()) parts->unit.ReadLine(lines.front());
}

// Stores the last frame again in place of a damaged or missing one, so that the test's time stays true.
void DaqLink::RepeatFrame() {
  DynoTest& test = parts->recording.ReceivingTest();
  CountErrors(test, 1);
  parts->channels.ForgetPeriods();
  previousFrame[0] = Marked(previousFrame[0]);
  test.StoreFrame(previousFrame.data());
}

void DaqLink::BridgeGap(const UnitMessage& frame) {
  std::optional<int> number;
  if (received[CH_SAMPLE_COUNT]) number = raw[CH_SAMPLE_COUNT];
  // A block's sample number is not in raw yet, so it is looked up in the records. Without one,
  // number stays empty.
  for (const UnitRecord& record : frame.records) {
    if (record.key == CH_SAMPLE_COUNT) number = record.value;
  }
  const auto records = [this] { return !parts->recording.ReceivingTest().IsLive(); };
  const FrameGaps::Gap gap = parts->gaps.GoodFrame(number, records(), platform::Now());
  if (gap.mayFollow) parts->channels.ForgetPeriods();
  CountErrors(parts->recording.ReceivingTest(), gap.missedEarlier);
  // RepeatFrame counts its own error, so three missing frames give three rows and three errors.
  // The test is looked up again in each round, as a stored row may end it; a live test is not
  // filled up.
  for (int i = 0; i < gap.missing && records(); ++i) RepeatFrame();
}

void DaqLink::CompleteFrame(const UnitMessage& frame) {
  // The gap is filled first, so that the repeated rows come before this one. Only then are the
  // test and its position read.
  frame.good ? BridgeGap(frame) : parts->gaps.DamagedFrame();
  DynoTest& test = parts->recording.ReceivingTest();
  const int32_t position = test.posRecord;
  if (frame.good) {
    if (frame.kind == UnitMessage::Block) ProcessBlock(frame.records);
    ProcessReceived();
    CheckRelays();
    parts->channels.CountDistance(sampleTime);
    parts->resistance.Step();
    live[0] = Marked(live[0]);
    test.StoreFrame(live.data());
    previousFrame = live;
    parts->bench.HomingStep();
  } else {
    // A damaged frame brings no relay report. Setting the old value again keeps it from running
    // out, while one that has already run out stays so.
    if (timeout[CH_STATUS_RELAYS] > 0) SetLiveValue(CH_STATUS_RELAYS, live[CH_STATUS_RELAYS]);
    received.fill(false);
    parts->resistance.Step();
    RepeatFrame();
  }
  // The test may be gone by now: its end is an event.
  if (parts->unit.HasLpc()) SendCanOutput(engine, *this, parts->settings);
  // The flag is cleared before the call, so a nested step does not report the same change twice.
  if (std::exchange(stateChanged, false)) parts->recording.TellProgram();
  Q_EMIT engine.OnDataFrame(position);
}

void DaqLink::ProcessBlock(const std::vector<UnitRecord>& records) {
  for (const UnitRecord& record : records) {
    raw[record.key] = record.value;
    if (!IsHeldBack(record.key)) parts->channels.Process(record.key, record.value, true);
  }
  ProcessMainRoller(true);
}

void DaqLink::ProcessReceived() {
  const bool fine = parts->unit.model == DEVICE_QV5 && !engine.parameters->IsLegacy();
  for (int key = CH_INT1_LO; key < static_cast<int>(received.size()); ++key) {
    if (received[key] && !IsHeldBack(key)) parts->channels.Process(key, raw[key], fine);
  }
  // Cleared after each frame, so the next one converts only what it brings itself.
  received.fill(false);
  ProcessMainRoller(false);
  // A zero from CH_ROLLER1 leaves the main roller's value alone. The start and stop steps have
  // already run at this point.
  if (parts->unit.SendsBareRecords() && live[CH_ROLLER1] != 0) {  // the interval counters are more exact
    raw[CH_ROLLER_M] = raw[CH_ROLLER1];
    live[CH_ROLLER_M] = live[CH_ROLLER1];
  }
}

void DaqLink::ProcessMainRoller(bool fine) {
  // Without a processed roller value, ratio, start, stop and ramp all skip this frame.
  if (!parts->channels.Process(CH_ROLLER_M, raw[CH_ROLLER_M], fine)) return;
  const float speed = parts->channels.RollerSpeed();
  parts->ratio.Step();
  parts->recording.StartStep(speed, parts->channels.FilteredSpeed());
  parts->recording.StopStep(speed);
  parts->ramp.FrameStep();
}

// Writes the item directly, because RecCtrl would tell the program before the row is stored. Two
// states entered in one frame give one event, with the later state.
void DaqLink::EnterState(int state) {
  items[CTRL_waiting] = static_cast<float>(state);
  stateChanged = true;
}

void DaqLink::CheckRelays() {
  if (timeout[CH_STATUS_RELAYS] <= 0) return;  // without a report the raw value may read as all relays on
  statusTime = platform::Now();
  parts->commands.TakeStatus(raw[CH_STATUS_RELAYS]);
  const auto shown = static_cast<uint16_t>(Whole(live[CH_STATUS_RELAYS]));
  if (shown == raw[CH_STATUS_RELAYS]) {
    parts->relayDifferences = 0;
  } else if (parts->relayDifferences++ == 0) {
    SetLiveValue(CH_STATUS_RELAYS, shown);
  } else {
    live[CH_STATUS_RELAYS] = raw[CH_STATUS_RELAYS];
  }
}

}  // namespace engine
