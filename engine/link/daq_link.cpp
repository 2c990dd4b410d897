/*
 * Joins the parts of the link to the rest of the engine. Tick ages the live values, repeats open
 * orders, takes in values and orders from outside sources, and then empties the transport into
 * Receive. Live values lie in arrays indexed by channel key and vanish when their timeout runs
 * out, so each source has to keep renewing them. Orders go through SendCommand, which ramps and
 * encodes them, remembers them for LastSent and tells BenchControl about the brakes.
 */
#include "engine/link/daq_link.h"

#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/numbers.h"
#include "engine/link/parts.h"
#include "engine/link/unit_param_store.h"
#include "engine/link/unit_transport.h"
#include "engine/trace.h"
#include "platform/text.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

using namespace shared;

namespace engine {

DaqLink::~DaqLink() = default;

const UnitIdentity& DaqLink::Unit() const {
  return parts->unit;
}

void DaqLink::Tick() {
  // While paused nothing ages either, so the live values stay frozen instead of timing out.
  if (items[CTRL_Pause_Data] != 0) return;
  // Runs before anything is read, so a value that arrives in this tick starts with its full
  // timeout.
  CountDownTimeouts();
  parts->commands.ResendStep();
  // Stands after ResendStep, so open orders are repeated even when the recording ends the tick
  // here.
  if (parts->recording.PauseStep()) return;
  ScanSlots();
  FormulaStep();
  OutsideControlStep();
  parts->ramp.TickStep();
  int byte;
  do {
    byte = engine.transport->ReadByte();
    // Receive also gets the negative result that ends the loop.
    Receive(byte);
  } while (byte >= 0);
  FireConnected();
}

int16_t DaqLink::PortInput() {
  if (parts->recording.PauseStep()) return -1;
  const int byte = engine.transport->ReadByte();
  Receive(byte);
  return static_cast<int16_t>(byte);
}

void DaqLink::FireConnected() {
  if (!connectionPending || firingConnected) return;
  // Cleared before the signal, so a connection that becomes pending during it is kept for a later
  // tick. firingConnected stops a nested Tick from sending the signal again.
  connectionPending = false;
  connected = firingConnected = true;
  qCDebug(trace) << "FireOnConnected [START]";
  Q_EMIT engine.OnConnected();
  qCDebug(trace) << "FireOnConnected [END]";
  firingConnected = false;
}

void DaqLink::CountDownTimeouts() {
  for (size_t key = 0; key < timeout.size(); ++key) {
    // Clears a value once, as its count goes from 1 to 0; keys already at 0 are skipped.
    if (timeout[key] <= 0 || --timeout[key] > 0) continue;
    live[key] = previousFrame[key] = 0;
    raw[key] = 0;
  }
}

void DaqLink::ScanSlots() {
  for (int key = CH_OBD_BASE; key < CH_MAX_PEEK; ++key) {
    ValueSlot* slot = slots[key];
    if (!slot) continue;
    if (key == CH_OBD_LAST) {  // the other way round: whoever reads this slot gets the throttle
      slot->Copy(LastSent(CMD_THR1));
      SetKeyValue(key, LastSent(CMD_THR1));
      continue;
    }
    float value;
    // Keys up to CH_EXT_ANA_LAST are renewed at every scan, fresh or not. Later ones are renewed
    // when freshly written, and otherwise run into their timeout.
    const bool fresh = slot->TakeFresh(value);
    if (value == 0) {
      if (Unmarked(live[key]) == 0) continue;  // a zero that was measured lives as long as any other value
      ForgetValue(key);
    } else if (fresh || key <= CH_EXT_ANA_LAST) {
      // By its table of points. A 0 that this gives would, without the mark, be a value that is missing.
      ChannelSeries* input = key >= CH_EXT_ANA_BASE ? engine.Live().ChannelOf(key) : nullptr;
      if (input) value = input->Evaluate(value, LastSample());
      SetKeyValue(key, fresh || value == 0 ? Marked(value) : Unmarked(value));
    }
  }
}

void DaqLink::FormulaOutput(const QString& formula) {
  // An empty formula switches the fan's control off; the last order to the fan stays as it was.
  parts->hasFanFormula = !formula.isEmpty();
  if (parts->hasFanFormula) parts->fanFormula.Compile(formula);
}

void DaqLink::FormulaStep() {
  if (!parts->hasFanFormula) return;
  SendCommand(CMD_AIR_SPEED_TEST, parts->fanFormula.Compute(LastSample()));
}

// Orders from a control box with pedals and knobs.
void DaqLink::OutsideControlStep() {
  if (!slots[CH_HID_THR]) return;
  // Indexed by channel key; a control without a slot stays at 0 and so counts as not used.
  std::array<float, CH_HID_MODE + 1> input{};
  for (int key = CH_HID_THR; key <= CH_HID_MODE; ++key) {
    if (!slots[key]) continue;
    slots[key]->TakeFresh(input[key]);
    input[key] = Unmarked(input[key]);
  }
  const float lastMode = LastSent(CMD_MODE);
  // The brake goes before the inertial switch and that before the speed knob: with the brake at 5
  // and the knob at 2000 the mode is TM_BRAKE, and no target speed is sent.
  const float mode = input[CH_HID_BRAKE] >= 1  ? float(TM_BRAKE)
                     : input[CH_HID_MODE] >= 1 ? float(TM_INERTIAL)
                     : input[CH_HID_RPM] >= 1  ? float(TM_STEADY)
                                               : lastMode;
  // The mode is sent on a change, and ahead of the values that belong to it.
  if (mode != lastMode) SendCommand(CMD_MODE, mode);
  SendCommand(CMD_THR1, input[CH_HID_THR]);
  if (mode == float(TM_STEADY)) SendCommand(CMD_PID_TARGET, input[CH_HID_RPM]);
  SendCommand(CMD_AIR_SPEED_TEST, input[CH_HID_AIR]);
  if (mode == float(TM_BRAKE)) SendBrakes(input[CH_HID_BRAKE]);
}

void DaqLink::SendBrakes(float percent) {
  SendCommand(CMD_BRAKE1, percent);
  SendCommand(CMD_BRAKE2, percent);
  // Outputs 3 and 4 are left alone in drive modes below WD_HUB2_FRONT.
  if (engine.parameters->Current(CMD_DRIVE_MODE) < float(WD_HUB2_FRONT)) return;
  SendCommand(CMD_BRAKE3, percent);
  SendCommand(CMD_BRAKE4, percent);
}

void DaqLink::SendCommand(int16_t key, float value) {
  if (key < CMD_CONS_BUTTONS || key > CMD_MAX_KEY) return;
  // The ramp may hand back another value; that one is sent and remembered, not the caller's.
  value = parts->ramp.TakeCommand(key, value);
  uint16_t bits = UnitParamStore::ToRaw(key, value);
  // The flag goes into the transmitted bits alone, so LastSent still gives a plain percentage.
  if ((key == CMD_BRAKE1 || key == CMD_BRAKE2) && items[CTRL_brake_not_stall] != 0) bits |= holdBrake;
  parts->commands.Send(key, bits);
  lastSent[key] = value;
  // Orders from the brake tables come through here too, which is why BenchControl claims the brake
  // again after sending.
  if (IsBrakeOutput(key)) parts->bench.HearBrakeOrder();
}

void DaqLink::SendOnce(int key, float value) {
  // Bypasses the ramp, lastSent and the notice to BenchControl, so LastSent does not show this
  // value.
  parts->commands.SendOnce(key, UnitParamStore::ToRaw(key, value));
}

float DaqLink::ReadCommand(int16_t key) {
  // Whatever key is asked for, a prescaler below 1 is first raised to 1.
  if (lastSent[CMD_PRESCALER] < 1) lastSent[CMD_PRESCALER] = 1;
  return key >= 0 && key < static_cast<int>(lastSent.size()) ? lastSent[key] : 0;
}

float DaqLink::ReadCmdBuffer(int16_t id) {
  if (parts->echoes.empty()) return -1;
  const Parts::Echo echo = parts->echoes.front();
  // An id of 0 looks at the value and leaves the echo queued; any other id returns its key and
  // removes it. The value therefore has to be read first.
  if (id == 0) return echo.value;
  parts->echoes.pop_front();
  return static_cast<float>(echo.key);
}

bool DaqLink::IsUnderWay(int key) const {
  return parts->commands.IsUnderWay(key);
}

double DaqLink::Unheard() const {
  return parts->commands.Unheard();
}

QString DaqLink::GetCommsString() {
  if (parts->lines.empty()) return {};
  const QString line = platform::FromBytes(parts->lines.front());
  parts->lines.pop_front();
  return line;
}

int16_t DaqLink::EnquiryConfigData(int item) {
  return parts->settings.Enquire(item);
}

int16_t DaqLink::SendEthernetConfig(int item, const QString& value) {
  return parts->settings.Send(item, value);
}

int16_t DaqLink::SetCanData(int16_t channel, int field, int32_t value) {
  return parts->settings.SetCanData(channel, field, value, parts->unit.HasCommands());
}

int32_t DaqLink::GetCANdata(int16_t channel, int field) const {
  return parts->settings.GetCanData(channel, field);
}

void DaqLink::SetLiveValue(int key, float value) {
  key &= 255;
  live[key] = value;
  timeout[key] = ComesNowAndThen(key) ? slowTimeout : frameTimeout;
}

void DaqLink::SetKeyValue(int key, float value, uint16_t rawValue, float factor) {
  // Refuses keys below the calculated channels, except CH_HID_THR, so measured ones cannot be
  // overwritten this way.
  if ((key < CH_CALC_HP1 && key != CH_HID_THR) || key > 255) return;
  raw[key] = rawValue;
  SetLiveValue(key, value * factor);
}

void DaqLink::SetKeyValue(int key, float value) {
  SetKeyValue(key, value, static_cast<uint16_t>(Whole(value)));
}

void DaqLink::ForgetValue(int key) {
  live[key & 255] = 0;
  // With the timeout at 0, ChannelIntake treats the next value as the first and does not filter
  // it.
  timeout[key & 255] = 0;
}

float DaqLink::Map(int type, int point) const {
  return parts->bench.maps.Get(type, point);
}

void DaqLink::Map(int type, int point, float value) {
  parts->bench.maps.Set(type, point, value);
}

void DaqLink::SampleStep(int testMode, float rollerSpeed, float torque, int32_t position) {
  parts->bench.Step(testMode, rollerSpeed, torque, position, parts->recording.IsBrakedCoasting());
}

bool DaqLink::IsEmergencyBraked() const {
  // Leaving TM_BRAKE lifts the emergency brake's hold on the brake tables, even with the flag
  // still set.
  return keepsEmergencyBrake && LastSent(CMD_MODE) == float(TM_BRAKE);
}

float DaqLink::Load() const {
  return parts->bench.Load();
}

float DaqLink::BrakeOutput() const {
  constexpr std::array keys{CH_BRAKE1, CH_BRAKE2, CH_BRAKE3, CH_BRAKE4};
  float sum = 0;
  int count = 0;
  for (size_t i = 0; i < keys.size(); ++i) {
    if (!IsInUse(engine.Live().header.rollers_array, static_cast<int>(i))) continue;
    sum += live[keys[i]];
    ++count;
  }
  // A bench with a single roller lists none as in use: its brake is the first.
  return Unmarked(count > 0 ? sum / static_cast<float>(count) : live[CH_BRAKE1]);
}

DynoTest& DaqLink::ReceivingTest() const {
  return parts->recording.ReceivingTest();
}

int32_t DaqLink::LastSample() const {
  // The slot before the write position; adding the ring's size first keeps it from going negative,
  // so position 0 gives the last slot.
  return (engine.Live().posRecord + ChannelSeries::ringSize - 1) % ChannelSeries::ringSize;
}

float DaqLink::RollerDiameter() const {
  // The lower limit, in millimetres, keeps divisions by the diameter possible when none is set.
  return std::max(engine.Live().header.RollerDiameter(), 10.f);
}

float DaqLink::RollerTeeth() const {
  return std::max(items[CTRL_roller_teeth], 1.f);
}

}  // namespace engine
