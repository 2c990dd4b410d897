/*
 * Loads a drive profile into the engine's simulation test, then starts, shows and ends its replay.
 * LoadCsvProfile has the file read and FillSimulationTest copy the rows; the row count in
 * `loadedProfile` is set last, so it stays 0 unless everything worked. The engine does the
 * replaying: StartCsvPlayback sets the mode and starts its clock, UpdateCsvPlayback reads back
 * where it is, and StopCsvPlayback halts the clock. DistanceProfile tells the first two whether
 * place means metres or seconds.
 */
#include "app/sequencer/profile/playback.h"

#include "app/channels/channels.h"
#include "app/configwindows/configwindows.h"
#include "app/runcontrol/runcontrol.h"
#include "app/sequencer/frm_sequencer.h"
#include "app/sequencer/profile/csv_profile.h"
#include "app/sequencer/sequence_run.h"
#include "platform/files.h"
#include "platform/places.h"
#include "platform/wait.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

// `path` and `written` are set before the file is read, so a row count above 0 alone tells that a
// profile is there. `isLoading` stops a second load, which could begin from the events run during
// the first.
static struct {
  QString path;
  QDateTime written;
  int rows = 0;
  bool isLoading = false;
} loadedProfile;

int ProfileRowCount() {
  return loadedProfile.rows;
}

static QDateTime WrittenAt(const QString& path) {
  return QFileInfo(FindPath(path)).lastModified();
}

// A profile whose file was edited since counts as not loaded; one whose file is gone can still be played.
bool IsProfileLoaded(const QString& path) {
  const QDateTime written = WrittenAt(path);
  return loadedProfile.rows > 0 && loadedProfile.path == path &&
         (!written.isValid() || written == loadedProfile.written);
}

// The samples stay in the engine; a row count of 0 is enough for IsProfileLoaded to refuse them.
// The path is kept, as LoadCsvProfile sets it before calling this and shows it with a failure.
void ForgetProfile() {
  loadedProfile.rows = 0;
  DistanceProfile = false;
  if (EngineControl) EngineControl->Test(TEST_SIMULATION, TD_GPS_valid_data, 0);
}

static void SetupProfileChannels(const CsvProfile& profile) {
  struct Head {
    int key;
    QString name, unit;
    int minzv = 0;  // 0 for a channel that is not drawn
    QVariant colour = {};
  };
  constexpr int red = 255, timeKey = 1, relaysKey = 76, gearKey = 77;
  const auto liveColour = [](int key) { return EngineControl->GchKey(key, ch_color); };
  const QString degrees = QStringLiteral("\u00BA");
  // In the order of CsvProfile::Column, because a column's number serves as its channel number in
  // FillSimulationTest and ReplayedValue. Place and target change their meaning with the kind of
  // profile.
  const Head heads[] = {
      profile.byDistance ? Head{CH_ROLLER_M, "Space", "m    ", 1000} : Head{timeKey, LangText(texts::Time), "s    ", 5},
      profile.byDistance
          ? Head{CH_ENGINE, "Load", "N", 100, red}
          : Head{CH_ENGINE, LangText(texts::EngineRpm), LangText(texts::Rpm), 1000, liveColour(CH_ENGINE)},
      {CH_SERVO_OUT, LangText(texts::Throttle), "%", 100, liveColour(CH_SERVO_OUT)},
      {CH_GPS_LAT, "GPS LAT", degrees},
      {CH_GPS_LON, "GPS LON", degrees},
      {relaysKey, "Relays", ".", 260, red},
      {gearKey, "Target Gear", ".", 5},
  };
  for (int column = 0; column < profile.columns; ++column) {
    const Head& head = heads[column];
    const int channel = EngineControl->AddCh(TEST_SIMULATION, head.key, int(profile.rows.size()));
    const auto set = [channel](int item, const QVariant& value) {
      EngineControl->Info(TEST_SIMULATION, channel, item, value);
    };
    set(ch_name, head.name);
    set(ch_unit, head.unit);
    set(ch_visible, int(column != CsvProfile::Place && head.minzv > 0));
    if (head.colour.isValid()) set(ch_color, head.colour);
    if (head.minzv > 0) set(ch_minzv, head.minzv);
    set(ch_uppb, column == CsvProfile::Throttle ? 100 : 0);
    set(ch_lowb, 0);
    set(ch_graph_side, int(column == CsvProfile::Throttle));  // of two scales side by side only one has numbers
    set(ch_freq, profile.frequency);
  }
  EngineControl->SelKey(CH_ENGINE);
}

// False when the engine has no room for the profile.
static bool FillSimulationTest(const CsvProfile& profile) {
  engine::QVView41& engine = *EngineControl;
  const int rows = int(profile.rows.size());
  // Old channels must go first, or the new ones would not be numbered from 0 like the columns.
  for (int left = engine.Test(TEST_SIMULATION, TD_Channels).toInt(); left > 0; --left)
    engine.RemoveCh(TEST_SIMULATION, 0);
  engine.testsize(TEST_SIMULATION, rows);
  engine.Test(TEST_SIMULATION, TD_Freq0, profile.frequency);
  SetupProfileChannels(profile);
  // The engine's own counts are read back before a sample is written; they differ when it had no
  // room.
  if (engine.testsize(TEST_SIMULATION) != rows || engine.Test(TEST_SIMULATION, TD_Channels) != profile.columns)
    return false;
  for (int column = 0; column < profile.columns; ++column) {
    for (int row = 0; row < rows; ++row)
      engine.DataMatrix(TEST_SIMULATION, row, column, profile.rows[size_t(row)][size_t(column)]);
  }

  engine.Test(TEST_SIMULATION, TD_GPS_valid_data, int(profile.hasGps));
  RecCtrl(CTRL_Simulation_Type, DistanceProfile = profile.byDistance);
  SequencerSettings.OriginalFreq = profile.frequency;
  UpdateChannelAvailability();
  if (profile.byDistance) {
    engine.Xratio(TEST_SIMULATION, 1);
    engine.Info(TEST_SIMULATION, CsvProfile::Place, ch_max, profile.length);
    engine.SetViewOptions(VI_SIMUL, VO_SEL_KEY, CH_ROLLER_M);
  }
  return true;
}

bool LoadCsvProfile(const QString& path) {
  if (path.isEmpty() || loadedProfile.isLoading || SequencerState.SequencerRunning) return false;
  loadedProfile.path = SequencerSettings.FileName_csv = path;
  // Forgotten before the reading, so a failure can't leave the former profile to be played under
  // the new path.
  ForgetProfile();
  ShowSequenceFileName();

  QString error;
  // Taken before the reading: if the file is edited meanwhile, the times differ and
  // IsProfileLoaded says no.
  loadedProfile.written = WrittenAt(path);
  const QByteArray file = ReadFile(FindPath(path), &error);
  if (error.isEmpty()) {
    // Lasts to the end of this block, since the progress callback runs events, from which a run
    // could be started.
    const HoldOffRuns whileLoading;
    loadedProfile.isLoading = true;
    QApplication::setOverrideCursor(Qt::WaitCursor);
    const CsvProfile profile = ReadCsvProfile(file, [](int row, int lines) {
      if (auto* window = Loaded<frmSequencer>()) window->ShowProgress(row, lines);
      RunEvents();
    });
    QApplication::restoreOverrideCursor();
    loadedProfile.isLoading = false;
    // Those events may also have closed the program, and then there is no engine to fill.
    if (!EngineControl || ProgramClosing) return false;
    error = profile.error;
    if (error.isEmpty() && !FillSimulationTest(profile)) error = "The profile is too long";
    if (error.isEmpty()) loadedProfile.rows = int(profile.rows.size());
  }
  if (auto* window = Loaded<frmSequencer>()) window->ShowProfile();
  if (!error.isEmpty()) ShowMessage(error + '\n' + loadedProfile.path, MessageIcon::Warning, "OpenFile");
  return error.isEmpty();
}

void StartCsvPlayback() {
  for (const int item : {CTRL_AutomaticStart, CTRL_AutomaticStop}) LentToSequence().Item(item, 0);
  if (DistanceProfile) LentToSequence().Item(CTRL_road_A);  // the replay writes each place's load into this item
  SendByProgram(CMD_MODE, DistanceProfile ? TM_ROAD_SIMUL : TM_STEADY);
  // StopCsvPlayback sends the limits again from their items, whether or not they were set to 0
  // here.
  if (Config.ConfigureSteady) {
    SendByProgram(CMD_MIN_RPM, 0);
    SendByProgram(CMD_MAX_RPM, 0);
  }
  // Started last, when mode and limits have been sent.
  EngineControl->SimulationTime(1);
}

static float ReplayedValue(int column) {
  return EngineControl->DataMatrix(TEST_SIMULATION, EngineControl->SimulationPosition(), column);
}

void UpdateCsvPlayback() {
  const int microseconds = EngineControl->SimulationTime();  // the counter is full after 35 minutes
  // An int holds about 2147 s in microseconds, so after that the time is read from the row being
  // played; 1500000 is 1.5 s.
  const double time =
      microseconds < std::numeric_limits<int>::max() ? microseconds / 1e6 : ReplayedValue(CsvProfile::Place);
  const double distance = RecCtrl(CTRL_Odometer);
  if (auto* window = Loaded<frmSequencer>()) window->ShowPlayback(DistanceProfile ? distance : time);

  const auto parameter = [](int key) { return NumberOrDash(UnitParameterOr(key, float(missingNumber)), 0); };
  const QString place = DistanceProfile
                            ? "s: " + NumberOrDash(distance, 0) + " L: " + NumberOrDash(RecCtrl(CTRL_road_A), 0)
                            : "t: " + NumberOrDash(time, 1) + " R: " + parameter(CMD_PID_TARGET);
  SetSequencerStatus(place + " T: " + parameter(CMD_THR1) + '%');

  // Both values change with the replay and not by the user's hand, so an open settings window has
  // to be told.
  for (int key : {CMD_PID_TARGET, CMD_THR1}) {
    float value = GetUnitParameter(key);
    UnitWindow* window = OpenPIDConfiguration();
    if (window && HasUnitParameter(key)) window->UpdateSettings(key, value);
  }
}

void StopCsvPlayback() {
  // The replay ends first, so that it can't write over the mode and limits that follow.
  EngineControl->SimulationTime(0);
  if (!IsEmergencyBraked() && !HoldsDriver()) SendByProgram(CMD_MODE, TM_INERTIAL);  // else when he is slow
  SendByProgram(CMD_MIN_RPM, RecCtrl(CTRL_auto_rpm_ini));
  SendByProgram(CMD_MAX_RPM, RecCtrl(CTRL_auto_rpm_end));
}

// The replay switches relays without telling the relay module, which has to learn their state before it can stop any.
void StopReplayedMotors() {
  // The simulation test has more channels than CsvProfile::Relays, which is 5, only when the file
  // had relays; else the replay switched none.
  if (EngineControl->Test(TEST_SIMULATION, TD_Channels).toInt() <= CsvProfile::Relays) return;
  if (const int mask = ToLong(EngineControl->ReadCommand(CMD_RELAYS)); mask >= 0) ApplyRelayOutputs(mask);
  for (const int motor : {RELAY_BED_OUT, RELAY_BED_IN, RELAY_START}) SetRelay(motor, 0, true);
}

void AddProfileGpsChannels(int test) {
  if (TestValue(TEST_SIMULATION, TD_GPS_valid_data) == 0) return;
  // DrawGpsTrack shows a track only with this mark and both channels, so the test gets all three.
  EngineControl->Test(test, TD_GPS_valid_data, 1);
  for (const int key : {CH_GPS_LON, CH_GPS_LAT}) {
    EngineControl->AddCh(test, key, 0);
    CopyChannelToTest(test, key);
  }
}

}  // namespace app
