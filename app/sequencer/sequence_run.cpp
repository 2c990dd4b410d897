#include "app/sequencer/sequence_run.h"

#include "app/analysis/analysis.h"
#include "app/brakecontrol/brakecontrol.h"
#include "app/runcontrol/runcontrol.h"
#include "app/sequencer/frm_sequencer.h"
#include "app/sequencer/frm_sequencer_status.h"
#include "app/sequencer/profile/playback.h"
#include "app/sequencer/script/script_run.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

static void SequencerTick();
static void ExecuteSequenceLine();
static void SteadyTimerTick();
static void EndSequence(bool endsRecording);

namespace {

// The phases of the fixed profile, in their order.
enum FixedPhase : int { HoldsStartSpeed, RampsUp, HoldsTopSpeed, RampsDown, HoldsEndSpeed, ProfileIsOver };

// The sequence that runs, or none. The object lives as long as the engine.
struct SequenceRun : QObject {
  using QObject::QObject;

  Timer tmrSequencer{1000, SequencerTick};
  Timer tmrSequencerStep{50, ExecuteSequenceLine};
  Timer tmrSteadyTimer{1000, SteadyTimerTick};

  bool isPaused = false, isStopping = false;
  bool isBusy = false;       // a line or phase is being carried out, and events may run in it
  bool lostItsLink = false;  // the link was lost during the sequence: the unit may not have heard of its stop
  bool startsWithPause = false;
  int mode = SEQ_SCRIPT;          // what was started last; sequencer_type follows the page that the window shows
  TestId ownTest = TestId::None;  // whose recording RecordSequence has begun
  int16_t testTypeBefore = 0;     // a sequence changes the type by which the power of new tests is computed
  Borrowed borrowed;
  std::shared_ptr<ScriptInterpreter> script;
  int ProfilePhase = HoldsStartSpeed;
  double PhaseStart = 0;
  Deadline starterRests;  // while the sequence's starter turns
};
QPointer<SequenceRun> sequence;

}  // namespace

static bool SequenceGoesOn() {
  return sequence && SequencerState.SequencerRunning && !sequence->isStopping;
}

static void ShowSequenceState() {
  if (MainWindow.estado) MainWindow.estado->Visible("sequencer", SequencerState.SequencerRunning);
  if (auto* window = Loaded<frmSequencer>()) window->ActualizaBotones(SequencerState.SequencerRunning);
  hooks::UpdateButtons();
}

void SetSequencerStatus(const QString& text) {
  const float throttle = UnitParameterOr(CMD_THR1, 0);
  if (MainWindow.estado) MainWindow.estado->Text("sequencer", text);
  if (auto* status = Loaded<frmSequencerStatus>())
    status->UpdateStatus(text, EngineControl->ChValue(CH_PID_REF), throttle);
  ShowSequencerStatus(text, throttle);
}

void SendOfSequence(int key, float value) {
  static constexpr int settings[] = {CMD_THR1_OPR, CMD_THR1_CLR, CMD_KP, CMD_TI, CMD_TD};
  if (std::ranges::find(settings, key) != std::end(settings)) return sequence->borrowed.Parameter(key, value);
  if (key == CMD_MIN_RPM || key == CMD_MAX_RPM) return LendSpeedLimit(key, value);
  SendByProgram(key, value);
}

Borrowed& LentToSequence() {
  return sequence->borrowed;
}

static void SetSequencerInterval(int milliseconds) {
  if (milliseconds > 0) sequence->tmrSequencer.start(milliseconds);
}

// --- What is recorded ------------------------------------------------------------------------------------------------

// Marked as inertial, a test would lack the brake's power; as steady or step test, that of the acceleration.
static bool LacksPower(int type) {
  return type == TM_INERTIAL || KindOfTest(type).measuresSteps;
}

static int MarkOfRecording() {
  return IsRecording() ? ToLong(TestValue(0, TD_Test_Mode)) : TM_UNKNOWN;
}

void MarkRecording(int type) {
  const int marked = MarkOfRecording();
  const bool hasSteps = marked == TM_STEP_TEST;
  if (!hasSteps && (LacksPower(type) || !LacksPower(marked))) return;
  if (hasSteps) LeaveOutSteps();
  Tests.Number(0, column::TestMode, type);
}

void NoticeFreePull() {
  const bool pulls = BrakeMode() == TM_INERTIAL && UnitParameterOr(CMD_THR1, 0) > 0;
  if (pulls && KindOfTest(MarkOfRecording()).measuresSteps) MarkRecording(TM_RAMP);
}

// What a profile records, when the type that the set-up shows would leave out power.
static void RecordAs(int type) {
  if (LacksPower(Config.ActiveTestType)) Config.ActiveTestType = int16_t(type);
  MarkRecording(Config.ActiveTestType);
}

// A run that gets faster by itself stops as the operator has chosen. One whose speed the brake holds does not: it would
// end on its way past the end speed of the set-up.
void StopAsTestType() {
  const bool isHeld = KindOfTest(Config.ActiveTestType).measuresSteps;
  const bool stops = Config.inertial_auto_stop != 0 || Config.TestTypeMode == TM_RAMP;  // the set-up's ramp always does
  sequence->borrowed.Item(CTRL_AutomaticStop, stops && !isHeld);
}

bool ScriptRecord(const QString& argument) {
  if (argument == "OFF" && IsRecording()) {
    StopRun();
    if (auto* window = Loaded<frmSequencer>()) window->activateWindow();
  }
  if ((argument != "ON" && argument != "WAIT") || IsRecording()) return false;
  if (StartTest()) RunState(argument == "ON" ? WM_RECORD : WM_START);
  if (!IsRecording()) {
    StopSequencer();
    if (MainWindow.estado) MainWindow.estado->Text("comment", "Sequencer Stopped: the recording could not start");
  } else if (!SequenceGoesOn()) {
    StopRun();  // the sequence was stopped while the test was being made
  }
  return IsRecording();
}

// --- The starter -----------------------------------------------------------------------------------------------------

static bool CranksInVain() {
  constexpr double longest = 15;
  const bool turns = RelayMask() >> RELAY_START & 1;
  if (!turns) sequence->starterRests.Clear();
  if (turns && !sequence->starterRests.IsSet()) sequence->starterRests.Set(longest);
  return sequence->starterRests.Passed();
}

// It may turn an engine that runs: with the clamp off nobody sees that.
static bool EndsByItsStarter() {
  if (!CranksInVain()) return false;
  StopSequencer();
  ShowMessage(
      "The starter has turned for 15 s and was released: the sequence has ended.\n"
      "If the engine runs, its speed is not seen: check the clamp.",
      MessageIcon::Warning);
  return true;
}

// --- Script ----------------------------------------------------------------------------------------------------------

static void AdvanceScript(ScriptInterpreter::Next (ScriptInterpreter::*step)()) {
  using Next = ScriptInterpreter::Next;
  sequence->tmrSequencer.stop();
  sequence->tmrSequencerStep.stop();
  const std::shared_ptr<ScriptInterpreter> script = sequence->script;
  if (!script || std::exchange(sequence->isBusy, true)) return;
  const Next next = (*script.*step)();
  if (!sequence) return;
  sequence->isBusy = false;
  if (!SequenceGoesOn()) return;

  if (next.what != Next::End && EndsByItsStarter()) return;
  if (next.what == Next::End) {
    // The brake stays as the script has left it, unless it would lead somebody on to other speeds.
    const bool isLeft = next.error.isEmpty() && !KindOfBrakeMode(BrakeMode()).goesOn;
    isLeft ? EndSequence(true) : StopSequencer();
    if (!next.error.isEmpty()) ShowMessage(next.error, MessageIcon::Warning);
  } else if (next.what == Next::Pause || sequence->isPaused) {
    PauseSequencer();
  } else {
    (next.what == Next::Step ? sequence->tmrSequencerStep : sequence->tmrSequencer).start(next.milliseconds);
  }
}

static void ExecuteSequenceLine() {
  AdvanceScript(&ScriptInterpreter::ExecuteSequenceLine);
}

static void StartScriptRun(ScriptProgram program, bool pauses) {
  SequencerState.ScriptRunActive = true;
  RecCtrl(CTRL_Odometer, 0);
  EngineControl->ChValue(CH_ODOMETER_M, 0);  // the next frame may come after the first line
  sequence->script = std::make_shared<ScriptInterpreter>(std::move(program), LiveScriptBench());
  sequence->script->StepPauseRequested = pauses;
  ExecuteSequenceLine();
}

static void StopScriptRun() {
  if (const auto script = std::exchange(sequence->script, {})) script->Stop();
  auto* barcode = Loaded<frmWarning>();
  if (barcode && barcode->txtBarcode->isVisible()) barcode->close();
}

void RequestStepPause(bool on) {
  if (sequence) (sequence->script ? sequence->script->StepPauseRequested : sequence->startsWithPause) = on;
}

ScriptProgram RunningScript() {
  return sequence->script ? sequence->script->Program() : ScriptProgram();
}

// --- Fixed profile ---------------------------------------------------------------------------------------------------

// The unit moves the throttle in 50 steps a second, each of so many percent.
static float ThrottleRate(float seconds) {
  return seconds <= 0 ? 50 : std::min(SequencerSettings.seqThrottle_full / seconds / 50, 50.F);
}

static void SendInOrder(std::initializer_list<std::pair<int, float>> parameters) {
  if (!SequenceGoesOn()) return;
  for (const auto& [key, value] : parameters) SendOfSequence(key, value);
}

static void RunProfilePhase(int phase) {
  const SequencerValues& is = SequencerSettings;
  const ProfileRampRates rates = ComputeProfileRampRates();
  sequence->ProfilePhase = phase;
  sequence->PhaseStart = Now();
  SetSequencerStatus(std::array{"Started", "Ramp", "Steady", "Ramp", "Steady", "Finish"}[size_t(phase)]);
  switch (phase) {
    case HoldsStartSpeed:
      return SendInOrder({{CMD_THR1, is.seqThrottle_full},
                          {CMD_PID_TARGET, is.seqStart},
                          {CMD_MIN_RPM, is.seqEnd},
                          {CMD_MODE, TM_STEADY},
                          {CMD_THR1_OPR, ThrottleRate(is.seqOPR_time)}});
    case RampsUp:
      ScriptRecord("ON");
      return SendInOrder({{CMD_MAX_RPM, is.seqMax}, {CMD_RAMP_RATE, rates.rising}, {CMD_MODE, TM_RAMP}});
    case HoldsTopSpeed:
      return SendInOrder({{CMD_PID_TARGET, is.seqMax},
                          {CMD_MODE, TM_STEADY},
                          {CMD_THR1_CLR, ThrottleRate(is.seqCLR_time)},
                          {CMD_THR1, 0}});
    case RampsDown:
      return SendInOrder(
          {{CMD_MIN_RPM, is.seqEnd}, {CMD_RAMP_RATE, rates.falling}, {CMD_MODE, TM_RAMP}, {CMD_THR1, 0}});
    case HoldsEndSpeed:
      if (IsRecording()) StopRun();
      return SendInOrder({{CMD_PID_TARGET, is.seqEnd}, {CMD_MODE, TM_STEADY}, {CMD_THR1, 0}});
    case ProfileIsOver:
      SendInOrder({{CMD_THR1, 0}});
      StopSequencer();
  }
}

static void StartFixedProfile() {
  for (const int item : {CTRL_AutomaticStart, CTRL_AutomaticStop}) sequence->borrowed.Item(item, 0);
  SetSequencerInterval(30);
  RunProfilePhase(HoldsStartSpeed);
}

static void FixedProfileTick() {
  if (sequence->isBusy) return;
  const int phase = sequence->ProfilePhase;
  const float elapsed = float(Now() - sequence->PhaseStart), duration = SequencerSettings.seqTime[size_t(phase)];
  if (auto* window = Loaded<frmSequencer>()) window->ActualizaLinea(phase, elapsed, duration);
  if (elapsed < duration) return;
  sequence->isBusy = true;
  RunProfilePhase(phase + 1);
  if (sequence) sequence->isBusy = false;
}

// --- All kinds -------------------------------------------------------------------------------------------------------

static void SequencerTick() {
  if (sequence->mode == SEQ_FIXED_PROFILE) return FixedProfileTick();
  if (sequence->mode == SEQ_SCRIPT) return AdvanceScript(&ScriptInterpreter::ScriptWaitTick);
  UpdateCsvPlayback();
  if (!EndsByItsStarter() && EngineControl->SimulationTime() == 0) StopSequencer();
}

void RecordSequence() {
  if (IsRecording() || !StartTest()) return;
  sequence->ownTest = Tests.Id(0);
  RunState(WM_RECORD);
}

static bool MayStartSequence() {
  if (!sequence || sequence->isBusy || QuestionOpen() || ProgramClosing) return false;
  const bool isRecorded = !SequencerState.SequencerRunning && IsRecording() && Tests.Id(0) == sequence->ownTest;
  return isRecorded || !RunHasBench();
}

static bool RefuseSequence(const QString& why, MessageIcon icon = MessageIcon::Warning) {
  ShowMessage(why, icon);
  return false;
}

// Loads its file. What keeps it from starting is reported.
static bool PrepareSequence(int mode, std::optional<ScriptProgram>& program) {
  if (!MayStartSequence()) return false;
  // A unit that connects during a sequence would get only the rest of it: perhaps the throttle without the brake.
  if (ConnectionState < LINK_STOPPED) return RefuseSequence("The Sequencer needs a connected unit.");
  // The engine replays the throttle of a drive profile by itself, past every later check.
  if (mode == SEQ_DRIVE_PROFILE && !hooks::MayOpenThrottle()) {
    return RefuseSequence("An alarm keeps the throttle closed: no drive profile can start.");
  }
  const QString& file = mode == SEQ_SCRIPT ? SequencerSettings.FileName_seq : SequencerSettings.FileName_csv;
  if (mode < SEQ_FIXED_PROFILE || mode > SEQ_DRIVE_PROFILE || (mode != SEQ_FIXED_PROFILE && file.isEmpty())) {
    return RefuseSequence("Choose a sequence in the Sequencer window first.", MessageIcon::Information);
  }
  if (mode == SEQ_SCRIPT && !(program = LoadSequenceScript(file))) return false;
  if (mode == SEQ_DRIVE_PROFILE && !IsProfileLoaded(file) && !LoadCsvProfile(file)) return false;
  if (!MayStartSequence()) return false;  // events have run under the questions about the file
  const bool needsRatio = program ? NeedsKnownRatio(*program) : mode == SEQ_FIXED_PROFILE || !DistanceProfile;
  if (needsRatio && Bench.GearRatio <= unknownRatio) return RefuseSequence(NoRatioYet());
  if (program && CranksByEngineSpeed(*program) && RecCtrl(CTRL_simulateRPM) != 0) {
    return RefuseSequence("The sequence would crank for ever: \"Simulate RPM\" does not tell whether the engine runs.");
  }
  return true;
}

static void BeginSequence(int mode, std::optional<ScriptProgram> program, bool pauses) {
  TakeBench();
  if (!IsRecording()) SaveAllSettings();  // as each run does; from here on the sequence borrows some
  SequencerState.SequencerRunning = true;
  if (IsRecording()) {  // the sequence goes on in that test
    IsOfSequence(0) = true;
    if (mode == SEQ_DRIVE_PROFILE) AddProfileGpsChannels(0);
  }
  sequence->mode = SequencerState.sequencer_type = int16_t(mode);
  sequence->borrowed.Item(CTRL_ramp_map_enabled, 0);  // the set-up's ramp map is not for sequences
  sequence->lostItsLink = false;
  sequence->testTypeBefore = Config.ActiveTestType;
  // The automatic start and stop of the set-up hold until a line of the script changes them: as the type of the test,
  // a ramp would stop whatever that says. For "Sequencer" the set-up shows neither, and has left those of the type
  // before.
  if (Config.TestTypeMode == TM_SEQUENCER) sequence->borrowed.Item(CTRL_AutomaticStart, Config.inertial_auto_start);
  StopAsTestType();
  sequence->borrowed.Item(CTRL_test_mode, TM_SEQUENCER);
  if (mode != SEQ_SCRIPT) RecordAs(mode == SEQ_DRIVE_PROFILE && DistanceProfile ? TM_ROAD_SIMUL : TM_RAMP);
  DecideOnLiveData();
  ShowSequenceState();
  DismissSequencerStatus();  // that of a test in which the sequence goes on
  if (Config.ShowSequencerStatus) ShowFormSafe<frmSequencerStatus>();
  if (!SequenceGoesOn()) return;
  if (mode == SEQ_FIXED_PROFILE) return StartFixedProfile();
  if (mode == SEQ_SCRIPT) return StartScriptRun(std::move(*program), pauses);
  StartCsvPlayback();
  SetSequencerInterval(100);
}

void StartSequencer(int mode) {
  const bool pauses = std::exchange(sequence->startsWithPause, false);
  std::optional<ScriptProgram> program;
  if (PrepareSequence(mode, program)) BeginSequence(mode, std::move(program), pauses);
}

static void StopMotors() {
  if (sequence->mode == SEQ_DRIVE_PROFILE) StopReplayedMotors();
  StopRelayMotors();
  sequence->starterRests.Clear();
}

static void ReleaseSequenceOutputs() {
  StopMotors();
  if (sequence->mode == SEQ_DRIVE_PROFILE) StopCsvPlayback();
  if (SequencerState.stop_engine) RequestRelayState(RELAY_IGNITION, false);
  if (SequencerSettings.close_throttle) SendUnitParameter(CMD_THR1, 0);
  if (SequencerState.stop_air_speed) SendUnitParameter(CMD_AIR_SPEED_TEST, 0);
}

static void EndSequence(bool endsRecording) {
  if (!SequenceGoesOn()) return;
  sequence->isStopping = true;
  sequence->tmrSequencer.stop();
  sequence->tmrSequencerStep.stop();
  StopScriptRun();
  // Everything is given back before the recording ends, for that may ask the operator something.
  sequence->borrowed.GiveBack();  // with it the throttle's rate, by which it closes now
  ParseGearList();
  ReleaseSequenceOutputs();
  TestSetupWindow* setup = OpenTestSetup();
  if (setup && sequence->mode == SEQ_FIXED_PROFILE) setup->ReleaseBrakeSlider();
  DismissSequencerStatus();
  Config.ActiveTestType = sequence->testTypeBefore;
  if (endsRecording && IsRecording()) StopRun();

  SequencerState.SequencerRunning = SequencerState.ScriptRunActive = false;
  if (!sequence) return;
  sequence->isStopping = sequence->isPaused = false;
  SetSequencerStatus("Finish");
  ShowSequenceState();
  if (endsRecording) DecideOnLiveData();
}

void StopSequencer() {
  if (!SequenceGoesOn()) return;
  EndSequence(true);
  if (sequence) FreeBrakeWhenSlow();
}

bool IsSequencerPaused() {
  return sequence && sequence->isPaused;
}

static void SetSequencerPaused(bool paused) {
  constexpr int pauseOrResume = -2;
  const bool changes = std::exchange(sequence->isPaused, paused) != paused;
  if (changes && sequence->mode == SEQ_DRIVE_PROFILE) EngineControl->SimulationTime(pauseOrResume);
  ShowSequenceState();
}

void PauseSequencer() {
  if (!SequenceGoesOn()) return;
  sequence->tmrSequencer.stop();
  sequence->tmrSequencerStep.stop();
  StopMotors();  // starter and bed would run on unwatched
  SetSequencerPaused(true);
}

void ResumeSequencer() {
  if (!SequenceGoesOn() || !sequence->isPaused) return;
  SetSequencerPaused(false);
  SetSequencerInterval(sequence->mode == SEQ_DRIVE_PROFILE ? 100 : 30);
}

// When the link is lost or the program ends, the run control ends the recording.
static void LeaveSequence(WayOut way) {
  if (way == WayOut::LinkBack && std::exchange(sequence->lostItsLink, false)) ReleaseSequenceOutputs();
  if (way == WayOut::LinkLost && SequencerState.SequencerRunning) sequence->lostItsLink = true;
  if (way == WayOut::LinkLost || way == WayOut::ProgramEnds) EndSequence(false);
  if (way == WayOut::ProgramEnds) SaveSequencerSettings();  // the set-up window edits the stop options too
}

void PrepareSequenceRuns() {
  delete sequence;
  sequence = new SequenceRun(EngineControl);
  OnWayOut(sequence, LeaveSequence);
}

// --- Countdown of a steady test --------------------------------------------------------------------------------------

void StartSteadyTimer() {
  if (!Config.UseSteadyTimer) return;
  sequence->tmrSteadyTimer.start();
  ShowSteadyTimer(Config.SteadyTimerValue);
}

static void SteadyTimerTick() {
  if (Config.UseSteadyTimer && !CountDownSteadyTimer()) sequence->tmrSteadyTimer.stop();
}

}  // namespace app
