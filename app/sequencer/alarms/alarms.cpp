#include "app/sequencer/alarms/alarms.h"

#include <map>
#include <span>

#include "app/brakecontrol/brakecontrol.h"
#include "app/configwindows/configwindows.h"
#include "app/devices/devices.h"
#include "app/runcontrol/runcontrol.h"
#include "app/sequencer/alarms/frm_alarm_warning.h"
#include "app/sequencer/alarms/frm_alarms.h"
#include "app/sequencer/steps/step_test.h"
#include "app/testfiles/testfiles.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "shared/bench.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

AlarmTable Alarms;

// --- Settings --------------------------------------------------------------------------------------------------------

static constexpr std::pair<const char*, int16_t AlarmTable::*> alarmSwitches[] = {
    {"alarm_enabled", &AlarmTable::alarm_enabled},
    {"display_warning", &AlarmTable::display_warning},
    {"em_stop_relays_off", &AlarmTable::em_stop_relays_off}};

// A setting: the relays of alarms stay on when the program ends, and the next one switches them back.
static constexpr char relaysOn[] = "relays_on";

QString AlarmSettingKey(int slot) {
  return "alarm" + QString::number(slot + 1);
}

void LoadAlarms() {
  for (const auto& [key, value] : alarmSwitches) {
    Alarms.*value = ValToInteger(GetSettingValue(settingsOwner, "alarms", key, "0")) != 0;
  }
  Alarms.relays |= ValToInteger(GetSettingValue(settingsOwner, "alarms", relaysOn, "0"));
  QStringList damaged;
  for (int i = 0; i < AlarmTable::size; ++i) {
    AlarmSlot& slot = Alarms.slot[size_t(i)];
    slot.text = GetSettingValue(settingsOwner, "alarms", AlarmSettingKey(i), {});
    slot.isFree = slot.text.isEmpty();
    const AlarmRecord record = ReadAlarmRecord(slot.text).value_or(AlarmRecord());
    if (!slot.isFree && record.key == 0) damaged << QString("Alarm %1: %2").arg(i + 1).arg(slot.text.left(120));
    // A changed alarm begins anew: it must not act on leaving a band that only the old one had entered.
    if (record != slot.record || !Alarms.alarm_enabled) slot.state = {};
    slot.record = record;
  }
  if (damaged.isEmpty()) return;
  ShowMessage("These alarms are damaged, and OFF until they are corrected in the alarm list:\n\n" + damaged.join('\n'),
              MessageIcon::Warning, LangText(texts::Alarms));
}

void BeginAlarmsAnew() {
  for (AlarmSlot& slot : Alarms.slot) slot.state = {};
  HideAlarmWarning();
}

void SaveAlarms() {
  for (int i = 0; i < AlarmTable::size; ++i) {
    SaveSettingValue(settingsOwner, "alarms", AlarmSettingKey(i), Alarms.slot[size_t(i)].text);
  }
  for (const auto& [key, value] : alarmSwitches) SaveSettingValue(settingsOwner, "alarms", key, Alarms.*value);
}

void ConvertAlarms(const UnitChange& units) {
  for (AlarmSlot& slot : Alarms.slot) {
    slot.text = InOtherUnits(slot.text, units);
    slot.record = InOtherUnits(slot.record, units);
  }
  SaveAlarms();
  if (auto* editor = platform::Loaded<frmAlarms>()) editor->TakeUnits(units);
}

// --- Actions ---------------------------------------------------------------------------------------------------------

// The first free one ends the list.
static std::span<AlarmSlot> SlotsInUse() {
  return {Alarms.slot.begin(), std::ranges::find(Alarms.slot, true, &AlarmSlot::isFree)};
}

// What it does as long as it is on.
static std::array<int16_t, 2> StandingActions(const AlarmSlot& slot) {
  return {slot.state.warningOn ? slot.record.warningAction : int16_t(ALARM_MESSAGE),
          slot.state.alarmOn ? slot.record.action : int16_t(ALARM_MESSAGE)};
}

static bool HoldsThrottle(const AlarmSlot& slot) {
  return std::ranges::any_of(StandingActions(slot), ClosesThrottle);
}

static bool IsWanted(int action) {
  return std::ranges::any_of(
      SlotsInUse(), [action](const AlarmSlot& slot) { return std::ranges::count(StandingActions(slot), action) > 0; });
}

// What was on before the alarm stays on, unless it is on only while somebody holds it.
static void SwitchRelay(int code, bool on) {
  const int relay = ALARM_LAST_RELAY - code, bit = 1 << relay;
  if (on && !(RelayMask() & ~MomentaryRelayMask() & bit)) Alarms.relays |= bit;
  if (!on && (IsWanted(code) || !(Alarms.relays & bit))) return;
  if (!on) Alarms.relays &= ~bit;
  SaveSettingValue(settingsOwner, "alarms", relaysOn, Alarms.relays);
  SetRelay(relay, on, true);
}

// It is never weaker than the brake that works already.
static void ApplyEmergencyBrake() {
  const float working = EngineControl->Core().link->BrakeOutput();
  SendBrakes(std::max(UnitParameterOr(CMD_BRAKE_PANIC, 0), working), SendByProgram);
  SendByProgram(CMD_MODE, float(TM_BRAKE));
  KeepEmergencyBrake(true);
  if (SequencerState.SequencerRunning) hooks::StopSequencer();  // the sequence's next line would free the brake
  FreeBrakeWhenSlow();
}

void ExecuteAlarmAction(int code, bool on) {
  if (code >= ALARM_FIRST_RELAY && code <= ALARM_LAST_RELAY) return SwitchRelay(code, on);
  if (!on) return;  // only relays switch back when the value is good again; the engine may have been restarted by then
  if (ClosesThrottle(code)) {
    SendUnitParameter(CMD_THR1, 0);  // before the brake, which would work against an open throttle
    // A self-tune or the start of a run would open the throttle again, and take the emergency brake away.
    EndBenchTests();
    HaltRuns();
  }
  if (code == ALARM_IGNITION_OFF || code == ALARM_ALL_RELAYS_OFF) {
    StopRelayMotors();  // a starter that latches would go on cranking
    code == ALARM_IGNITION_OFF ? RequestRelayState(RELAY_IGNITION, false) : SwitchAllRelaysOff();
    if (SequencerState.SequencerRunning) hooks::StopSequencer();
    BreakOffStepTest();
  } else if (code == ALARM_THROTTLE_CLOSED) {
    // A drive profile would open the throttle again with its next step.
    if (EngineControl->SimulationTime() != 0) hooks::StopSequencer();
  } else if (code == ALARM_EMERGENCY_BRAKE) {
    ApplyEmergencyBrake();
  }
}

// Until the next Start the main window says what alarms have done: the value may be good again before anybody looks. It
// names those that hold the throttle closed for as long as they do.
static constexpr char lastDeed[] = "lastDeed";  // a property of the status bar

static void TellDeed(AlarmSlot& slot, float value, int action) {
  static const std::map<int, QString> deeds = {{ALARM_IGNITION_OFF, "ignition off"},
                                               {ALARM_THROTTLE_CLOSED, "throttle closed"},
                                               {ALARM_EMERGENCY_BRAKE, "emergency brake"},
                                               {ALARM_ALL_RELAYS_OFF, "relays off"}};
  const auto deed = deeds.find(action);
  if (deed == deeds.end()) return;
  const auto info = [&slot](int item) { return EngineControl->GchKey(slot.record.key, item); };
  const QString text = QString("%1 %2 %3: %4")
                           .arg(info(ch_name).toString(), NumberOrDash(value, info(ch_decs).toInt()),
                                info(ch_unit).toString(), deed->second);
  WriteUsageLogLine(1, "Alarm: " + text);
  if (ClosesThrottle(action)) slot.deed = text;
  if (MainWindow.estado) MainWindow.estado->setProperty(lastDeed, text);
}

static bool IsRunUnderWay() {
  return IsRecording() || RunState() > WM_GAUGES || SequencerState.SequencerRunning;
}

static void ForgetDeedsAtStart() {
  static bool wasUnderWay = false;
  const bool isUnderWay = IsRunUnderWay();
  if (!std::exchange(wasUnderWay, isUnderWay) && isUnderWay && MainWindow.estado) {
    MainWindow.estado->setProperty(lastDeed, {});
  }
}

// Beside the deeds stand the channels that have fallen silent, for as long as they are.
static void ShowNews() {
  if (!MainWindow.estado) return;
  QStringList news, silent;
  for (const AlarmSlot& slot : SlotsInUse()) {
    if (!Alarms.alarm_enabled || !EngineControl) break;
    if (HoldsThrottle(slot)) news << slot.deed;
    if (slot.state.lacksValue) silent << EngineControl->GchKey(slot.record.key, ch_name).toString();
  }
  news << MainWindow.estado->property(lastDeed).toString();
  news.removeDuplicates();
  if (!silent.isEmpty()) {
    const QString more = silent.size() > 1 ? QString(" and %1 more").arg(silent.size() - 1) : QString();
    news << "Alarm without a value: " + silent[0] + more;
  }
  news.removeAll("");
  MainWindow.estado->Text("alarm", news.join("; "));
  MainWindow.estado->Visible("alarm", !news.isEmpty());
}

// On its own bench an engine turns the rollers as soon as it is cranked, by the starter or by hand, and until it
// stands. It runs when it is faster than that, and has started when its pump has had time to fill the bearings with
// oil. Clamp and shaft may each tell too little: sparks are missed, and a gear may lie between engine and shaft.
static bool IsEngineStarting() {
  constexpr double fillsBearings = 5;
  static platform::Deadline hasStarted;
  if (Config.DynoType != DT_ENGINE || !IsSpeedCurrent()) return false;
  const float clamp = EngineControl->ChTimeout(CH_ENGINE) > 0 ? EngineControl->ChValue(CH_ENGINE) : 0;
  const bool runs = std::max(clamp, EngineControl->ChValue(CH_ROLLER_M)) > engineSpeeds.least;
  if (!runs) hasStarted.Clear();
  if (runs && !hasStarted.IsSet()) hasStarted.Set(fillsBearings);
  return !hasStarted.Passed();
}

// Rollers tell their speeds by their teeth: those that stand or have just begun to turn send nothing, and nothing is
// calculated from them.
static bool IsOfRollersAtRest(int key) {
  const bool isOfRollers = (key >= CH_ACCEL1 && key <= CH_ROLLER4) || key == CH_CALC_RPM;
  const auto hasSpeed = [](int roller) { return EngineControl->ChTimeout(roller) > 0; };
  const bool turns = EngineControl->ChValue(CH_ROLLER_M) > 0 &&
                     std::ranges::any_of(std::array{CH_ROLLER1, CH_ROLLER2, CH_ROLLER3, CH_ROLLER4}, hasSpeed);
  return isOfRollers && IsSpeedCurrent() && !turns;
}

static AlarmReadings ReadingsFor(int key, bool isEngineStarting) {
  const bool isLive = EngineControl->ChTimeout(key) > 0;
  return {.value = isLive ? std::optional(EngineControl->ChValue(key)) : std::nullopt,
          .isRollerAtRest = IsOfRollersAtRest(key),
          .mayTurn = !IsSpeedCurrent() || EngineControl->ChValue(CH_ROLLER_M) > 0,
          .isEngineStarting = isEngineStarting,
          .isRunUnderWay = IsRunUnderWay()};
}

bool AlarmClosesThrottle() {
  return Alarms.alarm_enabled && std::ranges::any_of(SlotsInUse(), HoldsThrottle);
}

// The order for an emergency brake may have been lost with the link: it goes out again if the reason still stands.
void LookAgainAfterLoss(WayOut way) {
  if (way != WayOut::LinkBack) return;
  for (AlarmSlot& slot : Alarms.slot) {
    if (slot.record.action == ALARM_EMERGENCY_BRAKE) slot.state.alarmOn = false;
    if (slot.record.warningAction == ALARM_EMERGENCY_BRAKE) slot.state.warningOn = false;
  }
}

void WarnOfIdleAlarms() {
  const auto guards = [](const AlarmSlot& slot) {
    return slot.record.key != 0 && (slot.record.warningOn != 0 || slot.record.level != 0);
  };
  if (Alarms.alarm_enabled || std::ranges::none_of(SlotsInUse(), guards)) return;
  if (ProgramClosing || !EngineControl || IsRunUnderWay() || TellsOfEmergencyStop()) return;
  platform::Get<frmWarning>()->ShowWarning("The alarms are off: tick \"Enable Alarms\" in their list");
}

// --- Check -----------------------------------------------------------------------------------------------------------

void ShowAlarmWarning() {
  platform::Get<frmAlarmWarning>()->actualizar();
}

void HideAlarmWarning() {
  if (MainWindow.estado) MainWindow.estado->Visible("warning", false);
  if (auto* window = platform::Loaded<frmAlarmWarning>()) window->close();
}

// Those of an alarm that was changed or deleted while it was on.
static void SwitchBackRelays() {
  for (int code = ALARM_FIRST_RELAY; Alarms.relays != 0 && code <= ALARM_LAST_RELAY; ++code) {
    Quietly([code] { ExecuteAlarmAction(code, false); });
  }
}

// Takes over what an alarm is now, and acts on what has changed.
static bool Follow(AlarmSlot& slot, const AlarmReadings& readings) {
  const AlarmRecord alarm = slot.record;
  const AlarmState now = NextState(alarm, slot.state, readings);
  const bool actsAgain = now.HasValueAgain(slot.state);  // while it had none, nobody has guarded what was done
  bool acted = false;
  // The state is kept first: events may run inside the action, and with them the next pass.
  const auto change = [&](bool& state, bool on, int action) {
    if (std::exchange(state, on) == on && !(on && actsAgain)) return;
    acted = true;
    if (on) TellDeed(slot, *readings.value, action);
    Quietly([=] { ExecuteAlarmAction(action, on); });
  };
  slot.state.channel = now.channel;
  slot.state.lacksValue = now.lacksValue;
  change(slot.state.warningOn, now.warningOn, alarm.warningAction);
  change(slot.state.alarmOn, now.alarmOn, alarm.action);
  return acted;
}

void CheckAlarms() {
  // While the unit connects, nobody knows which relays are on: an order for one would switch the others off, and with
  // them a lift.
  if (ProgramClosing || !EngineControl || ConnectionState < LINK_STOPPED) return;
  ForgetDeedsAtStart();
  const bool isEngineStarting = IsEngineStarting();
  if (!Alarms.alarm_enabled) {
    SwitchBackRelays();
    return ShowNews();
  }
  bool acted = false, show = false;
  for (AlarmSlot& slot : SlotsInUse()) {
    if (!EngineControl) break;
    if (slot.record.key == 0) continue;
    const AlarmReadings readings = ReadingsFor(slot.record.key, isEngineStarting);
    acted |= Follow(slot, readings);
    show |= readings.value && (slot.state.alarmOn || (slot.state.warningOn && Alarms.display_warning));
  }
  SwitchBackRelays();
  ShowNews();
  if (acted && OpenPIDConfiguration()) {
    auto mask = float(RelayMask());
    ApplyUnitParameter(CMD_RELAYS, mask);
  }
  if (!show || ProgramClosing) return HideAlarmWarning();
  if (MainWindow.estado) MainWindow.estado->Visible("warning", true);
  ShowAlarmWarning();
}

}  // namespace app
