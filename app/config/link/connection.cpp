#include "app/config/link/connection.h"

#include "app/config/config_values.h"
#include "app/config/drive_mode.h"
#include "app/config/dyno_profiles.h"
#include "app/config/hooks.h"
#include "app/config/link/bench_in_use.h"
#include "app/config/link/config_exchange.h"
#include "app/config/link/frm_connecting.h"
#include "app/config/link/unit_parameters.h"
#include "app/config/link/unit_window.h"
#include "app/config/link/ways_out.h"
#include "app/config/main_window_layout.h"
#include "app/config/run_windows.h"
#include "app/services/services.h"
#include "platform/text.h"
#include "platform/timer.h"
#include "platform/wait.h"
#include "shared/bench.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/config_exchange.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

using namespace shared;
using platform::Deadline;

namespace app {

int ConnectionState = LINK_DOWN;
Deadline StopResendTime(0), ConnectDebounceTime(0);
bool UnitConnected = false, KeepUnitRunning = false, FrameSeen = false;
QString UnitVersionText, UnitPidTypeText, UnitAwdText, UnitMacText, BrakeTableReply, FirstCanDefinition;
bool FourHubUnit = false, StepperHomed = false;
int ConsoleRelayMode = 0, UnitOvType = 0;
bool ChannelListReceived = false;
QByteArray ChannelListText;
Deadline ChannelListDeadline;

static constexpr double debounceTime = 1.2;

static int stopRetries = 0;

// Down: no unit, and what the last one told is cleared. Open: the connect sequence has begun. Up: it has ended well.
static enum { Down, Open, Up } link = Down;
static bool sequenceRuns = false;  // the connect sequence is at work, and runs events
static int framesWhenSilent = -1;  // ConfigFrameCount at the moment when the unit fell silent during the sequence

static bool isExpected = false;  // no unit has told anything since the start of the program or the loss of the link

bool AwaitsUnit() {
  return isExpected;
}

// The last event that came during the sequence or the debounce time: FollowMissedEvent looks at it afterwards.
static enum { Nothing, Connected, Disconnected } missed = Nothing;

// A unit says what it is when it is told to stop. One that says so unasked has restarted.
static struct {
  int awaited = 0;
  Deadline expiry;           // an answer may get lost
  bool hasSentData = false;  // since it last said so: without data between, it is the same answer again
} identification;

void TellUnit(char order) {
  if (order == 'S') {
    ++identification.awaited;
    identification.expiry.Set(5);
  }
  if (EngineControl) EngineControl->PortOutput(platform::FromBytes(QByteArrayView(&order, 1)), 1);
}

void AskChannelList() {
  ChannelListDeadline.Clear();
  TellUnit('C');
}

// A resting unit tells its speeds twice a second: too seldom for what is calculated from their change.
static bool ShowsCalculatedValue() {
  const QWidget* panel = MainWindow.fraRealTime;
  const auto isCalculated = [panel](const gauge::Dialix41* gauge) {
    return gauge && panel->isAncestorOf(gauge) && EngineControl->GchKey(gauge->Key(), ch_IsCalculated).toInt();
  };
  return panel && Config.gauge_box_visible && std::ranges::any_of(MainWindow.gauge, isCalculated);
}

bool LiveDataNeeded() {
  // The connection window holds up live data, but not when it stays open after the sequence as a trace.
  if (platform::Loaded<frmConnecting>() && (sequenceRuns || !frmConnecting::traceMode)) return false;
  if (RecCtrlInt(CTRL_waiting) >= WM_GAUGES || EngineRecords() || SequencerState.SequencerRunning) return true;
  if (hooks::AwaitsSlowVehicle()) return true;
  if (ModalWindowOpen()) return true;  // a stopped unit would get no keep-alive, and count as lost
  return OpenWindow<LiveWindow>() || ShowsCalculatedValue();
}

bool IsSpeedCurrent() {
  // Some units have no engine speed of their own, and none is computed at a standstill.
  return EngineControl && (EngineControl->ChTimeout(CH_ROLLER_M) > 0 || EngineControl->ChTimeout(CH_CALC_RPM) > 0);
}

static int RunOrStop() {
  hooks::StartRunTimer();
  if (LiveDataNeeded()) {
    if (ConnectionState != LINK_RUNNING) TellUnit('R');
    if (RecCtrlInt(CTRL_waiting) == WM_IDLE) RecCtrl(CTRL_waiting, WM_MONITOR);
    return LINK_RUNNING;
  }
  if (ConnectionState != LINK_STOPPED) TellUnit('S');
  if (!EngineRecords()) RecCtrl(CTRL_waiting, WM_IDLE);  // a recording ends through EndTest only
  return LINK_STOPPED;
}

int SetConnectionState(int state) {
  const int before = ConnectionState;
  if (state == LINK_CONNECTING && stopRetries <= 0) state = LINK_DECIDE;
  switch (state) {
    case LINK_DOWN:
      if (Config.AutoQvx) RecCtrl(CTRL_qvx_device, 0);
      RecCtrl(CTRL_vFW, 0);
      stopRetries = 3;
      break;
    case LINK_CONNECTING:
      if (ConnectionState >= LINK_STOPPED) break;
      TellUnit('S');
      StopResendTime.Set(1.5);
      --stopRetries;
      break;
    case LINK_DECIDE:
      state = RunOrStop();
      break;
  }
  ConnectionState = state;
  if (before == LINK_CONNECTING && state > LINK_CONNECTING) UpdateConnectionStatus(true);
  ShowConnectionStep(ConnectionStep::State);
  return ConnectionState;
}

void UpdateConnectionStatus(bool connected) {
  if (!EngineControl) return;
  UnitConnected = connected;
  if (connected && ConnectionState == LINK_DOWN && StopResendTime.Passed()) SetConnectionState(LINK_CONNECTING);
  hooks::ShowConnection();
}

// Only with a unit: else the link would count as connected.
void DecideOnLiveData() {
  if (EngineControl && !ProgramClosing && ConnectionState >= LINK_STOPPED) SetConnectionState(LINK_DECIDE);
}

void KeepUnitGoing() {
  static Deadline silence(0);
  // A tick out of turn comes too soon to tell silence.
  const bool isSilent = !FrameSeen && silence.Passed();
  if (isSilent && LiveDataNeeded()) KeepUnitRunning = true;
  if (ConnectionState > LINK_CONNECTING) {
    const bool isRecording = EngineRecords();
    // The connection window keeps the unit stopped. Without a keep-alive it would count as lost.
    const bool isHeld = platform::Loaded<frmConnecting>() && !LiveDataNeeded();
    if (!isHeld && (ModalWindowOpen() || isRecording || KeepUnitRunning)) {
      if (!ModalWindowOpen() || isSilent) TellUnit('R');
    } else {
      if (ConnectionState == LINK_STOPPED) TellUnit('D');
      if (FrameSeen && !OpenWindow<UnitSearchWindow>()) UpdateConnectionStatus(true);
    }
  }
  FrameSeen = false;
  silence.Set(0.3);
}

// No second event tells of a unit that came or went during the sequence or the debounce time: the last event is looked
// at again afterwards. By then a slow unit that was only silent may be back.
static void FollowMissedEvent();
static void Miss(decltype(missed) event) {
  missed = event;
  platform::Timer::singleShot(100, EngineControl.data(), FollowMissedEvent);
}

static void FollowMissedEvent() {
  if (missed == Nothing) return;
  if (sequenceRuns || !ConnectDebounceTime.Passed()) return Miss(missed);
  const auto event = std::exchange(missed, Nothing);
  if (event == Connected && link != Up) RunConnectSequence();
  if (event == Disconnected && link != Down) OnUnitDisconnected();
}

static void TraceMoment(const QString& event) {
  Trace(QDateTime::currentDateTime().toString("yyyy-MM-dd HH:mm:ss ") + event);
}

static void Log(const QString& step) {
  Trace(step);
  ShowConnectionStep(ConnectionStep::AnyText, step);
}

// False when the link was closed meanwhile.
static bool Await(double seconds, const std::function<bool()>& done = {}) {
  const auto isClosed = [] { return !EngineControl || !EngineControl->Connected(); };
  platform::WaitUntil([&] { return isClosed() || (done && done()); }, seconds);
  if (!isClosed()) return true;
  Log("LINK LOST");
  return false;
}

static bool AgreeOnParameters() {
  for (int attempt = 1; attempt <= 3 && !ConfigAccepted; ++attempt) {
    Log(QString("InquiryConfig (%1)").arg(attempt));
    RequestUnitConfig();
    // Rounds, not seconds: a frame that does not match keeps the program busy for a while.
    for (int round = 0; round < 10 && !ConfigAccepted; ++round) {
      if (!Await(0.1, [] { return ConfigAccepted; })) return false;
    }
  }
  // A unit that has answered is good enough, even if both sides never agreed.
  if (ConfigFrameCount > 0 && ConfigFrameCount != framesWhenSilent) ConfigAccepted = true;
  if (!ConfigAccepted) Log("CONNECT TIMEOUT");
  return ConfigAccepted;
}

// A unit that holds a driver with its brake when it connects gets the rest of the profile when he is free.
static void MatchWhenFree() {
  if (link == Down) return;  // the next connection does it
  const bool mayMatch = link == Up && !RunHasBench();
  if (!mayMatch || !MatchUnitWithProfile()) return platform::Timer::singleShot(500, EngineControl, MatchWhenFree);
  AskChannelList();
}

// The rollers in use and the channels follow from the parameters, which were not known at the first list.
static bool SettleSetUp() {
  if (!MatchUnitWithProfile()) MatchWhenFree();
  hooks::SendCanSettings();
  ChannelListReceived = false;
  AskChannelList();
  return Await(0.3, [] { return ChannelListReceived; });
}

// For the older units, which take no commands.
static void SendRollersByteByByte() {
  const int teeth = Bench.RollerTeeth[0];
  for (const int byte : {int('X'), teeth, int(Bench.Prescaler)}) {
    TellUnit(char(byte));
    platform::Pause(0.05);
  }
  TellUnit(1);
  RecCtrl(CTRL_roller_teeth, float(teeth));
  RecCtrl(CTRL_roller_prescaler, Bench.Prescaler);
  SetUnitParameter(CMD_TEETH, float(teeth));
  SetUnitParameter(CMD_PRESCALER, Bench.Prescaler);
}

// The talk with a unit that has just been told to stop; false when it did not come to an end.
static bool Introduce() {
  const auto isKnown = [] { return UnitModel() > 0 && RecCtrlInt(CTRL_vFW) != 0; };
  if (!Await(5, isKnown)) return false;
  if (!isKnown()) {
    Log("CONNECT TIMEOUT");
    return false;
  }
  ChannelListDeadline.Clear();
  Log("Channels?");
  TellUnit('C');
  if (!Await(0.3)) return false;
  if (RecCtrlInt(CTRL_has_commands) != 0) {
    Log("FW VERSION?");
    TellUnit('V');
    FirstCanDefinition.clear();
    if (RecCtrlInt(CTRL_vFW) >= 5) EngineControl->EnquiryConfigData(CH_CAN_BASE);
    ConfigAccepted = false;
    if (!Await(0.3) || !AgreeOnParameters() || !SettleSetUp()) return false;
  } else if (RecCtrlInt(CTRL_has_prescaler) != 0 && Bench.RollerTeeth[0] > 1) {
    // This unit cannot be asked for its prescaler, on which every speed depends: it gets the profile's.
    Bench.Prescaler = ToInteger(EffectivePrescaler(Bench.RollerTeeth[0]));
    SendRollersByteByByte();
  }
  if (RecCtrlInt(CTRL_vFW) >= 5) EngineControl->EnquiryConfigData(CFG_MAC);
  return true;
}

static void BindDashboard() {
  if (platform::Form* gauges = OpenForm<DashboardWindow>()) hooks::BindGaugePeekAddresses(gauges, false);
}

static void RefreshWindows() {
  if (Config.gauge_box_visible) LoadMainWindowGauges();
  hooks::UpdateQVxEnables();
  if (Config.gauges_self_update) BindDashboard();
  TellWindows(&UnitWindow::UnitChanged);
  hooks::EnableGaugesOnForms(true);
  if (link == Up && LiveDataNeeded()) DecideOnLiveData();  // no window counted while the connection was shown
}

static void Connect() {
  sequenceRuns = true;
  framesWhenSilent = -1;
  link = Open;
  missed = Nothing;
  ConnectDebounceTime.Set(debounceTime);
  Trace({});
  TraceMoment("Connecting");
  BindDashboard();
  TellUnit('S');
  platform::RunEvents();
  ConfigAskCount = ConfigFrameCount = 0;
  if (!OpenWindow<UnitSearchWindow>()) {
    UpdateConnectionStatus(true);
    if (!Config.disable_connection_window) platform::Get<frmConnecting>()->show();
  }

  const bool good = Introduce();
  sequenceRuns = false;
  if (!EngineControl) return;  // the program was closed meanwhile
  ConnectDebounceTime.Set(debounceTime);
  if (good) {
    link = Up;
    isExpected = false;
    TraceMoment(QString("Connected: QV%1, firmware %2").arg(UnitModel()).arg(RecCtrlInt(CTRL_vFW)));
    SetConnectionState(LINK_DECIDE);
  } else {
    SetConnectionState(LINK_DOWN);
    UpdateConnectionStatus(false);
  }
  if (frmConnecting::traceMode) {
    Log("(End)");
  } else if (platform::Form* window = platform::Loaded<frmConnecting>()) {
    window->close();
  }
  RefreshWindows();
}

void RunConnectSequence() {
  if (!EngineControl) return;
  if (sequenceRuns || !ConnectDebounceTime.Passed()) {
    Miss(Connected);
  } else {
    Connect();
    if (!EngineControl) return;
  }
  if (link == Up && RunState() <= WM_GAUGES && !EngineRecords()) TellWayOut(WayOut::LinkBack);
  hooks::tmrRun_Timer();
  float none = 0;
  hooks::AverageLoadCell(-1, none);
  hooks::ApplyLoadCellCalibration();
  UpdateAnalogScaling();
  ConfigAskCount = 3;  // a later mismatch gets one more try
  TellWindows(&LoadCellWindow::LoadCellsChanged);
}

static void ClearLiveValues() {
  for (int key = 0; key < 256; ++key) {
    EngineControl->ChValue(key, 0);
    EngineControl->ChRaw(key, -1);
    EngineControl->ChTimeout(key, 0);  // last: a value that is set counts as a new one
  }
}

void OnUnitDisconnected() {
  if (!EngineControl) return;
  TellWayOut(WayOut::LinkLost);  // at once, whatever follows from it later
  if (sequenceRuns) framesWhenSilent = ConfigFrameCount;
  if (sequenceRuns || !ConnectDebounceTime.Passed()) return Miss(Disconnected);
  link = Down;
  isExpected = true;
  missed = Nothing;
  TraceMoment("Disconnected");
  UnloadSafe(platform::Loaded<frmConnecting>());
  if (!TellsOfEmergencyStop()) UnloadSafe(platform::Loaded<frmWarning>());
  RecCtrl(CTRL_echo_cmd_enabled, 0);
  UnitVersionText = UnitPidTypeText = UnitAwdText = UnitMacText = "---";
  SetConnectionState(LINK_DOWN);

  hooks::SetAnalogResolution(false);
  BindDashboard();
  if (Config.gauge_box_visible) ReleaseMainWindowGauges();
  TellWindows(&LoadCellWindow::LoadCellsChanged);
  UpdateConnectionStatus(false);
  ClearLiveValues();
  TellWindows(&UnitWindow::UnitChanged);
  ApplyAllUnitParameters(true);

  ChannelListReceived = false;
  ConnectDebounceTime.Set(debounceTime);
  hooks::ForgetRelays();
  ConsoleRelayMode = -1;
  FourHubUnit = false;
  StepperHomed = false;
}

void OnUnitData() {
  if (ProgramClosing) return;
  FrameSeen = true;
  identification.hasSentData = true;
  if (!UnitConnected && ConnectionState >= LINK_STOPPED) UpdateConnectionStatus(true);
}

void OnUnitIdentified() {
  if (identification.expiry.Passed()) identification.awaited = 0;
  const bool isAnswer = identification.awaited > 0 || !identification.hasSentData;
  identification.awaited = std::max(identification.awaited - 1, 0);
  identification.hasSentData = false;
  if (isAnswer || link != Up || sequenceRuns) return;
  // The unit has restarted and lost its parameters, before anybody could notice its silence.
  ConnectDebounceTime.Set(0);
  OnUnitDisconnected();
  Miss(Connected);
}

void SetUnitModel(int model) {
  const bool isNew = Config.AutoQvx && UnitModel() != model;
  if (isNew) {
    RecCtrl(CTRL_qvx_device, float(model));
    UpdateConnectionStatus(true);
  }
  TellWindows(&UnitWindow::UnitModelReported, isNew ? model : 0);
}

int EffectivePrescaler(int& teeth) {
  teeth = std::max(teeth, 1);
  if (!Config.AutoPrescaler) return Bench.Prescaler;
  return RecCtrlInt(CTRL_has_prescaler) == 0 || teeth <= 12 ? 1 : teeth < 50 ? 4 : 16;
}

int DriveModeToAwdMode(int driveMode) {
  // The profile may be that of a bench whose unit had more inputs.
  if (const int model = UnitModel(); model > 0 && model < DEVICE_QV5) return AWD_NO;
  switch (driveMode) {
    case WD_AWD_MODE:
      return AWD_2_AWD;
    case WD_HUB2_FRONT:
    case WD_HUB2_REAR:
    case WD_HUB4_AWD:
      return AWD_4_HUB;
    default:
      return AWD_NO;
  }
}

void SendRollerSettingsToUnit() {
  if (RecCtrlInt(CTRL_has_cells) != 0) {
    hooks::ApplyLoadCellCalibration();
    SendUnitParameter(CMD_LC_SCALE, float(Config.LoadCellScale[0]));
    SendUnitParameter(CMD_LC_ZERO, float(Config.LoadCellZero[0]));
  }
  const int teeth = Bench.RollerTeeth[0];
  if (RecCtrlInt(CTRL_has_commands) != 0) {
    SendUnitParameter(CMD_TEETH, float(teeth));
    SendUnitParameter(CMD_PRESCALER, Bench.Prescaler);
    return;
  }
  SendRollersByteByByte();
}

}  // namespace app
