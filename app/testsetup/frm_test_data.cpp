// The window as a whole: its life, its keys, the lock during a run and the unit's echo.
#include "app/testsetup/frm_test_data.h"

#include "app/corrections/corrections.h"
#include "app/devices/devices.h"
#include "app/gauges/gauges.h"
#include "app/testsetup/hand_controls.h"
#include "app/testsetup/testsetup.h"
#include "shared/bench.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

frmTestData::frmTestData() : ProgramWindow("frmTestData", "Test Data", {}, KeepsFontSizes | NumericKeys | BenchKeys) {
  const Loading loading(this);
  stab = Tabs("stab", {{"Vehicle Data", 60, VehiclePage()},
                       {"Engine RPM channel", 3, EngineRpmPage()},
                       {"Weather Data", 300, WeatherPage()},
                       {"Test Type", 381, TestTypePage()}});
  stab->setCornerWidget(DriveModePanel());
  stab->tabBar()->setMinimumHeight(cmbAWDmode->sizeHint().height() + 6);
  platform::Give(stab, OnEdit([this] { StoreSetupFields(); }));
  Content(Row{stab, ThrottleFrame(), SliderPanel(), RecordFrame()});
}

std::function<void()> frmTestData::OnEdit(std::function<void()> handler) {
  return [this, handler] {
    if (!cargando) handler();
  };
}

void frmTestData::ShowFlags() {
  const Loading loading(this);
  for (const auto& [box, flag] : flags) box->setChecked(*flag != 0);
}

QToolButton* frmTestData::HelpButton(int text) {
  constexpr int ramp = 90, automaticStart = 91;
  const int picture = text == ramp ? 5 : text == automaticStart ? 6 : 0;
  QToolButton* button = IconButton(At("imgHelp", helpButtons++), "help", Tip{HelpText(text).section(';', 0, 0)},
                                   [text, picture] { ShowHelp(text, picture); });
  button->setIconSize({16, 16});
  button->setFocusPolicy(Qt::NoFocus);
  return button;
}

// --- Life ------------------------------------------------------------------------------------------------------------

void frmTestData::Load() {
  {
    const Loading loading(this);
    RestoreTab(this, stab);
  }
  LoadAll();
  SetEnable(true);
  ReserveRoom();
  resize(sizeHint());
  resizer.Init(this);
  resizer.LoadControls();
}

void frmTestData::LoadAll() {
  ApplyLoadCellCalibration();
  if (Config.CurrentTestHeader.clear_comment) Config.CurrentTestHeader.comment.clear();
  LoadVehicleLists();
  ApplyLiveTestInertias();
  LoadControls();
  LoadRampBoxes();
  LoadRatioFields();
  EngineControl->Process(-1, -1);
  {
    const Loading loading(this);
    optTestType.Index(Config.DisableInertialMode && OfferOfTestType(TM_RAMP).enabled ? TM_RAMP : TM_INERTIAL);
  }
  if (!BrakesBetweenRuns()) SendUnitParameter(CMD_MODE, TM_INERTIAL);
  UpdateQVxEnables();
  SetRatioEnabled(RatioUpdate::ShownAgain);
  // Later: this waits for the unit, and the frame around the window is not complete yet.
  QTimer::singleShot(0, this, [this] { MatchDriveMode(); });
}

void frmTestData::UpdateQVxEnables() {
  LoadDriveModes();
  ArrangeSliders();
  LoadTestTypeFields();
  ShowThrottleValue(GetUnitParameter(CMD_THR1));
  ShowAirSpeedValue(GetUnitParameter(CMD_AIR_SPEED_TEST));
  if (Config.TestTypeMode == TM_BRAKE) SendManualBrake();
  LoadStartStop();
  tmrWeather_Timer();
  UpdateWeatherStatus(0);
  ShowEngineInertia();
  fraGearsList->setVisible(Config.enable_gears);
  ShowWheelBaseDrive();
  UpdateFolderOption();
}

// The units may have changed, and applying them has removed the weather correction from the live values.
void frmTestData::SettingsChanged() {
  {
    const Loading loading(this);
    FillRpmDividerCombo(cmbRpmDivide);
  }
  if (isLocked) return StoreCorrectionFactor();
  tmrWeather_Timer();
  RefreshRampUnitFields();
}

// Each field has stored itself; what follows from them is brought up to date.
void frmTestData::StoreSetupFields() {
  CommitField();
  if (isLocked) return;
  ApplyLiveTestInertias();
  ApplyUnits();
  UpdateCorrectionFactor();
  showsRampAdvanced = false;
  ShowTestTypeFrames();
}

void frmTestData::Deactivate() {
  if (isAncestorOf(window()->focusWidget())) CommitField();
}

void frmTestData::Resize() {
  if (allow_resize_controls) tmrResize.start();
}

void frmTestData::LayOutAgain(bool force) {
  tmrResize.stop();
  resizer.resize(force);
  ArrangeSliders();
}

bool frmTestData::QueryUnload() {
  SaveTab(this, stab);
  return true;
}

void frmTestData::Unload() {
  resizer.SaveControls();
  StopWheelBaseDrive();
  if (!EngineControl || ProgramClosing) return;
  ApplyUnits();
  if (IsDriveCycleRunning()) {  // a drive cycle keeps its road, and its driver the throttle
    SendUnitParameter(CMD_THR1, 0);
    return;
  }
  const bool runGoesOn = RunState() > WM_GAUGES && RunState() != WM_START;
  if (!runGoesOn && !SequencerState.SequencerRunning) ReleaseHandControls();
}

// --- Keys ------------------------------------------------------------------------------------------------------------

void frmTestData::TurnPage(int pages) {
  stab->tabBar()->setFocus();  // which keeps the keys where the page is locked
  stab->setCurrentIndex((stab->currentIndex() + pages + stab->count()) % stab->count());
  if (stab->currentIndex() == VehicleTab) txtTestName->setFocus();
  if (stab->currentIndex() == WeatherTab) cmbWSCorrection->setFocus();
  if (stab->currentIndex() == EngineRpmTab) optRatioMode[std::max(optRatioMode.Index(), 0)]->setFocus();
  if (stab->currentIndex() == TestTypeTab) optTestType[std::max(optTestType.Index(), 0)]->setFocus();
}

void frmTestData::KeyDown(int& key, int shift) {
  const int pressed = std::exchange(key, 0);
  const bool withCtrl = shift == keys::WithCtrl;
  if (pressed == keys::F5 && shift == 0) {
    if (!keys::IsRepeat()) cmdEmpezar_Click();
  } else if (pressed == keys::Escape && SequencerState.SequencerRunning) {
    hooks::HandleEscape(true);
  } else if (pressed == keys::Escape && !Config.keep_gauges_open) {
    CloseGaugeFrame();
  } else if (pressed == keys::Escape && (EngineRecords() || RunState() > WM_RATIO)) {
    hooks::HandleEscape(true);
  } else if (withCtrl && (pressed == keys::Right || pressed == keys::Left)) {
    TurnPage(pressed == keys::Right ? 1 : -1);
  } else if (withCtrl && pressed == 'R' && allow_resize_controls) {
    LayOutAgain(true);
    resizer.SaveControls();
  } else if (pressed == keys::PageUp || pressed == keys::PageDown) {
    int stepKey = pressed;  // it steps the bench's target, and not a slider as well
    HandleRemoteKey(stepKey, shift);
  } else if (shift != 0 || !StepTestType(pressed)) {
    key = pressed;
  }
}

void frmTestData::KeyUp(int& key, int shift) {
  HandleRelayKey(key, shift);
}

// Whoever types engine speeds gives the limits as engine speeds, and whoever types road speeds as those.
void frmTestData::KeyPress(int&) {
  const auto hasFocus = [](const NumberField* box) { return box->hasFocus(); };
  const bool inRpm = std::ranges::any_of(rpmBoxes, hasFocus);
  if (!inRpm && std::ranges::none_of(speedBoxes, hasFocus)) return;
  SetRampMasterUnit(inRpm ? int(RAM_ENGINE) : SpeedMasterUnit());
  RefreshRampUnitFields();
}

// --- The lock during a run -------------------------------------------------------------------------------------------

static bool TakesText(const QWidget* control) {
  return control->testAttribute(Qt::WA_InputMethodEnabled);
}

// Locked fields would lose the keys, so the tabs have them meanwhile. Stop would take a space for its own, and end the
// run of whoever types on.
void frmTestData::LendKeyboard() {
  QWidget* now = window()->focusWidget();
  if (now == cmdEmpezar || !isAncestorOf(now)) return;
  if (TakesText(now)) keyboard = now;
  stab->tabBar()->setFocus(Qt::ActiveWindowFocusReason);  // the text keeps its caret
}

// Only a text gets the keyboard back. A slider or a preset, used before the run or in it, would open the throttle of
// whoever types on or looks for something.
void frmTestData::ReturnKeyboard() {
  QWidget *text = std::exchange(keyboard, nullptr), *now = window()->focusWidget();
  if (now == cmdEmpezar || !isAncestorOf(now) || TakesText(now)) return;
  const bool isThere = text && text->isVisibleTo(this) && text->isEnabled();
  (isThere ? text : stab->tabBar())->setFocus(Qt::ActiveWindowFocusReason);
}

// A run may lock it twice: what he has put the keyboard on in between stays in his hand.
void frmTestData::SetEnable(bool enabled) {
  const bool wasLocked = std::exchange(isLocked, !enabled);
  offersUnblock = false;
  if (isLocked) StopWheelBaseDrive();
  if (isLocked && !wasLocked) LendKeyboard();
  for (Timer* timer : {&tmrRatio, &tmrWeather}) enabled ? timer->start() : timer->stop();
  ShowStart(enabled ? LangText(texts::Start) : "Stop", enabled ? goodColour : red);
  ShowEnables();
  if (enabled && wasLocked) ReturnKeyboard();
  ShowWheelBaseDrive();
}

void frmTestData::OfferUnblock() {
  offersUnblock = true;
  ShowStart("Unblock", goodColour);
}

// Start, brake, throttle and the steady targets stay in the operator's hand.
void frmTestData::ShowEnables() {
  const bool isRestricted = Config.UserLevel < 2 && Config.enable_auto_rpm_assign;
  const auto enable = [](std::initializer_list<QWidget*> controls, bool enabled) {
    for (QWidget* control : controls) control->setEnabled(enabled);
  };
  enable({stab->widget(VehicleTab), stab->widget(EngineRpmTab), stab->widget(WeatherTab), picDriveMode, fraInertia,
          fraStep, fraBrakeTorque, fraSequencer, picAfterRun, cmdAdvanced, picRunOptions, vAir},
         !isLocked);
  enable({picTestTypes, fraRPMrange, fraRamp, fraRampAdvanced, fraStop, cmdSetMode}, !isLocked && !isRestricted);
  const bool hasBrakes = HasBrakes();
  chkBrake->setEnabled(hasBrakes && !isRestricted);
  chkSteadyInertia->setEnabled(hasBrakes && RecCtrlInt(CTRL_last_qvx_device) > DEVICE_QV1 && IsDirectStartTestType());
  Find("chkAutomaticStart")->setEnabled(IsDirectStartTestType());

  const bool stops = Config.inertial_auto_stop || KindOfTest(optTestType.Index()).ends == TestKind::ByItself;
  enable({rpmBoxes[size_t(Limit::End)], speedBoxes[size_t(Limit::End)]}, stops);
  for (int mode = 0; mode < int(imgStop.size()); ++mode) enable({optStopMode[mode], imgStop[size_t(mode)]}, stops);

  LockControl(txtRatio, IsRpmMeasured());
  cmdUpdateRatio->setEnabled(IsRpmMeasured());
}

// --- The unit's echo: shown, never sent back -------------------------------------------------------------------------

void frmTestData::UpdateSettings(int& key, float& value) {
  // While the program connects, the unit reports what somebody has left in it: that does not enter the set-up.
  const bool isSetup = key == CMD_PID_TARGET || key == CMD_MIN_RPM;
  if (isSetup && ConnectionState < LINK_STOPPED) return;
  if (isSetup && SequencerState.SequencerRunning) return;  // nor do the orders of a sequence
  switch (key) {
    case CMD_PID_TARGET:
      // The ratio window holds a speed of its own.
      if (Config.TestTypeMode != TM_STEADY || value <= 0 || OpenWindow<RatioWindow>()) return;
      if (hooks::IsHeldSpeed(value)) return;
      if (std::abs(value - LimitIn(RAM_ENGINE, Limit::Steady)) < 1) return;  // its own target, which the unit rounds
      return TakeSteadyTarget(value);
    case CMD_MIN_RPM: {
      // A 0 is left over from a steady test.
      if (Config.TestTypeMode != TM_RAMP || value <= 0 || RecCtrlInt(CTRL_ramp_rpm_mode) != RAM_ENGINE) return;
      SetLimit(RecCtrlInt(CTRL_stopmode) == SM_STOP_REVERSED ? Limit::End : Limit::Start, std::floor(value));
      RecalcRampTimeRate();
      return RefreshRampUnitFields();
    }
    case CMD_RATIO:
      return ShowRatio();
    case CMD_PID_TARGET2:
      return txtSteadyRPM2->Echo(std::floor(value));
    case CMD_TQ_DEMAND:
      return txtTorqueDemand->Echo(std::floor(value));
    case CMD_DRIVE_MODE: {
      const Loading loading(this);
      return SelectComboByCode(cmbAWDmode, PlainNumber(value));
    }
    case CMD_MODE:
      return EchoMode(ToInteger(value));
    case CMD_THR1:
      return ShowThrottleValue(value);
    case CMD_BRAKE1:
      return ShowBrakeValue(value);
    case CMD_AIR_SPEED_TEST:
      return ShowAirSpeedValue(value);
  }
}

// The test type follows a mode that comes right after another one.
void frmTestData::EchoMode(int mode) {
  if (Config.DisableFeedback) return;
  const bool follows = modeEchoFollows.IsSet() && !modeEchoFollows.Passed();
  modeEchoFollows.Set(1);
  const int cached = ToLong(GetUnitParameter(CMD_MODE));
  if (mode > TM_SEQUENCER) mode = TM_INERTIAL;
  if (follows && mode >= 0 && mode != (cached >= 0 && cached < TM_END ? cached : 0)) optTestType.Index(mode);
}

}  // namespace app
