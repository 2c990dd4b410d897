// A run does what the set-up shows, whatever was run, clicked or broken off before it.
#include "app/corrections/corrections.h"
#include "app/sequencer/profile/csv_profile.h"
#include "app/sequencer/profile/playback.h"
#include "app/testsetup/frm_load_cell.h"
#include "app/testsetup/frm_ratio.h"
#include "app/testsetup/frm_speed_cal.h"
#include "tests/program/sequencer/plain_runs.h"

using namespace app;
using namespace shared;
using plain_runs::PlainRuns;

namespace {

struct WhatCameBefore : testing::TestWithParam<std::tuple<bool, int>> {};
INSTANTIATE_TEST_SUITE_P(GaugesKept, WhatCameBefore,
                         testing::Combine(testing::Bool(), testing::Values(TM_RAMP, TM_INERTIAL)));

// Takes one clean run as the measure, then does each thing in the table and requires the next run
// to match it. The program is not set up afresh in between, so what one entry leaves behind can
// also show in those after it.
TEST_P(WhatCameBefore, ChangesNeitherARampNorAPull) {
  const auto [keepsGauges, type] = GetParam();
  PlainRuns program(keepsGauges);
  // Takes the type by value, as the returned function outlives this call; the program is held by
  // reference and has to outlive the table.
  const auto click = [&](int other) { return [&program, other] { program.ChooseType(other); }; };
  // These are functions so that nothing happens before the first run has been measured. Entries
  // that are "broken off" return while their run is still going and leave it to Rest to end it,
  // whereas the others wait in Finish.
  const std::pair<const char*, std::function<void()>> before[] = {
      {"steady", click(TM_STEADY)},
      {"brake", click(TM_BRAKE)},
      {"torque", click(TM_TORQUE)},
      {"steps, clicked", click(TM_STEP_TEST)},
      {"steps, broken off", [&] { EXPECT_TRUE(program.StartsSteps(1)); }},
      {"steps", [&] { EXPECT_TRUE(program.StartsSteps(1)), program.Finish(); }},
      {"reversed ramp",
       [&] { program.ChooseType(TM_RAMP), program.Click("optStopMode(2)"), program.ChooseType(TM_INERTIAL); }},
      {"profile, broken off", [&] { StartSequencer(SEQ_FIXED_PROFILE), program.Pass(1.2); }},
      {"profile", [&] { StartSequencer(SEQ_FIXED_PROFILE), program.Finish(); }},
      {"profile, link lost",
       [&] {
         // Lets the profile get under way before the link is lost, so that there are changed
         // settings in the unit to give back.
         StartSequencer(SEQ_FIXED_PROFILE), program.Pass(1.2);
         program.bench.Unplug();
         // The loss has to be noticed first; plugged in again too early, the program might never
         // see a new connection.
         EXPECT_TRUE(program.Await([] { return !UnitConnected; }, 20));
         program.bench.Plug();
         EXPECT_TRUE(program.AwaitConnection());
         // Gives the program time to put the unit in order after the connection is back.
         program.Pass(3);
       }},
      {"profile, program ended",
       [&] { StartSequencer(SEQ_FIXED_PROFILE), program.Pass(1.2), program.Restart(), program.AwaitConnection(); }},
      {"script, broken off", [&] { program.Script("TIME = 99\n"), program.Pass(1); }},
      {"script", [&] { program.Script("TIME = 0.2\n"), program.Finish(); }},
      {"ratio, trimmed and left",
       [&] {
         // The gauges or a run may still be active from the entry before, and are left before the
         // window is opened.
         HandleEscape(true), program.Pass(0.5);
         ShowRatioWindow(false), program.Pass(0.5);
         const Hands ratio{platform::Loaded<frmRatio>()};
         // Leaves just this function when the window is missing; the loop below goes on with its
         // comparison.
         ASSERT_TRUE(ratio.window);
         ratio.Type("txtRPM", "1500");
         ratio.Click("cmdBrake"), program.Pass(0.3);
         ratio.Key(Qt::Key_F7);
         // Ten presses move the trim well away from where it began, so a value left behind would
         // stand out in the next run.
         for (int i = 0; i < 10; ++i) ratio.Key(Qt::Key_PageUp);
         program.Pass(0.2);
         ratio.Key(Qt::Key_Escape), program.Pass(0.3);
         // Escape has to have closed the window, or the following run would start with it still
         // open.
         EXPECT_FALSE(platform::Loaded<frmRatio>());
       }},
      {"speedometer",
       [&] {
         ShowSpeedCalibration(), program.Pass(0.5);
         const Hands check{platform::Loaded<frmSpeedCal>()};
         ASSERT_TRUE(check.window);
         check.Click("cmdStart"), program.Pass(0.3);
         check.window->close(), program.Pass(0.3);
       }},
      {"load cells",
       [&] {
         ShowLoadCellWizard(), program.Pass(1.5);
         const Hands cells{platform::Loaded<frmLoadCell>()};
         ASSERT_TRUE(cells.window);
         cells.window->close(), program.Pass(0.3);
       }},
      {"brake pulse",
       [&] {
         ShowPIDMonitor(), program.Pass(0.5);
         const Hands monitor{platform::LoadedForm("frmPIDMonitor")};
         ASSERT_TRUE(monitor.window);
         monitor.Click("cmdBrakeConnTest"), program.Pass(0.8);
         monitor.window->close(), program.Pass(0.3);
       }},
      {"resistance of the brakes",
       [&] {
         ShowPIDMonitor(), program.Pass(0.5);
         const Hands monitor{platform::LoadedForm("frmPIDMonitor")};
         ASSERT_TRUE(monitor.window);
         // Ticked for the pulse and unticked again afterwards, so the operator's setting ends as
         // it was and any difference comes from the pulse itself.
         monitor.Click("chkEnableRmeas"), monitor.Click("cmdBrakeConnTest"), program.Pass(0.8);
         monitor.Click("chkEnableRmeas"), monitor.window->close(), program.Pass(0.3);
       }},
      {"distance, broken off",
       [&] { program.Profile("far.csv", "0;300;60;41.1;2.1\n900;400;60;41.2;2.2\n"), program.Pass(2); }},
      {"distance", [&] { program.Profile("near.csv", "0;300;60\n5;400;60\n"), program.Finish(); }},
  };
  // Has to come before the first entry, as it is what each later run is compared with.
  const PlainRuns::State first = program.Run(type);
  for (const auto& [name, act] : before) {
    SCOPED_TRACE(name);
    act();
    program.Rest();
    EXPECT_EQ(program.Difference(program.Run(type), first), "");
  }
}

TEST(SteadyTest, HasNoSpeedLimitsOfAStepTestOrSequenceBeforeIt) {
  PlainRuns program(true);
  const std::pair<const char*, std::function<void()>> before[] = {
      {"steps, clicked", [&] { program.ChooseType(TM_STEP_TEST); }},
      {"steps", [&] { EXPECT_TRUE(program.StartsSteps(1)), program.Finish(); }},
      {"profile, broken off", [&] { StartSequencer(SEQ_FIXED_PROFILE), program.Pass(1.2); }},
      {"script", [&] { program.Script("TIME = 0.2\n"), program.Finish(); }},
  };
  // Drops the ramp rate from the measure and from the later runs alike; otherwise a value that a
  // steady test does not use would count as a difference.
  const auto run = [&] {
    PlainRuns::State state = program.Run(TM_STEADY);
    state.erase("parameter " + std::to_string(CMD_RAMP_RATE));  // it has no ramp
    return state;
  };
  const PlainRuns::State first = run();
  for (const auto& [name, act] : before) {
    SCOPED_TRACE(name);
    act();
    program.Rest();
    EXPECT_EQ(program.Difference(run(), first), "");
  }
}

// Rebuilds what a killed program leaves behind: the borrowed value in the unit and the note of it
// in the settings. The sequence itself is stopped in the ordinary way, to learn the unit's own
// value.
TEST(AfterTheProgramWasKilled, TheUnitGetsBackWhatASequenceHadBorrowed) {
  SequencerBench program;
  StartSequencer(SEQ_FIXED_PROFILE);
  // Opens the stored settings a second time, from the disk and with no Pass in between, so a note
  // that was still waiting in memory to be written would be missed.
  platform::SettingsStore onDisk(platform::DataFolder());  // as soon as the unit has it
  const QString stored = onDisk.Get(settingsOwner, "unit", "lent");
  program.Pass(1);
  const auto rate = [&] { return program.bench.Parameter(CMD_THR1_OPR); };
  const double lent = rate();
  StopSequencer();
  program.Pass(0.5);
  const double own = rate();
  // If both were equal, the last check would hold even if nothing had been given back.
  ASSERT_NE(lent, own);
  // Stopping has already restored the unit, so the borrowed value is sent once more.
  EngineControl->SendCommand(CMD_THR1_OPR, float(lent));
  program.Pass(0.5);
  // The note is put back during the restart, as the ordinary stop may have cleared it.
  program.Restart([&] { program.Preset("unit", "lent", stored); });
  program.AwaitConnection();
  program.Pass(1);
  EXPECT_EQ(rate(), own);
}

TEST(DriveProfile, IsReadAgainOnceItsFileHasChanged) {
  PlainRuns program(false);
  // The same file name with one row more the second time, so rows remembered by name would give
  // the wrong count.
  for (const char* rows : {"0;300;60\n900;400;60\n", "0;300;60\n450;400;60\n900;400;60\n"}) {
    program.Profile("edited.csv", rows);
    program.Pass(0.5);
    // The expected count comes from parsing the same rows directly, with the line that marks them
    // as a profile over distance.
    EXPECT_EQ(ProfileRowCount(), ReadCsvProfile(QByteArray("//TYPE=SPACE\n") + rows).rows.size());
    StopSequencer();
  }
}

// The step test is chosen but never run; merely clicking it must not change how the next run slows
// down.
TEST(AfterStepWasClicked, ARunSlowsDownAtItsOwnRate) {
  SequencerBench program(
      {{"modes", "Brake_end_of_test", "1"}, {"modes", "decel_brake", "0"}, {"modes", "decel_ramp", "-300"}});
  program.ChooseType(TM_STEP_TEST);
  program.ChooseType(TM_INERTIAL);
  program.Click("cmdEmpezar");
  // Fast enough that there is plenty of speed left to lose when the run is ended by hand.
  ASSERT_TRUE(program.Await([&] { return program.bench.Now().engineRpm > 5500; }));
  NextRunState(0);
  const double before = program.bench.Now().engineRpm;
  program.Pass(1);
  ASSERT_EQ(program.bench.Parameter(CMD_MODE), TM_RAMP);
  // At the set rate of -300 about 300 RPM are lost in this time. The limit of 450 leaves half as
  // much again for the change of mode, while a much steeper rate would fail.
  EXPECT_GT(program.bench.Now().engineRpm, before - 450);
}

TEST(SteadyTarget, OutlastsADriveProfileAndADriveCycle) {
  // Named so that the bytes live on while the settings below use a pointer to them.
  const QByteArray file = platform::FindFile("sample_cycle.csv").toUtf8();
  SequencerBench program({{"roadsimul", "enable_WLTP_cycle", "1"}, {"roadsimul", "WLTP_file", file.constData()}});
  const MessageAnswers discard(Answer::Yes);
  program.ChooseType(TM_STEADY);
  program.Type("txtSteadyRPM", "2000");
  // Speeds of 3000 and 3500 differ from the 2000 typed above, so a target overwritten by the
  // profile would be seen in the field.
  SequencerSettings.FileName_csv = program.Written("a.csv", "0;3000;50\n2;3000;50\n9;3500;50\n");
  StartSequencer(SEQ_DRIVE_PROFILE);
  program.Pass(3);
  StopSequencer();
  program.Pass(1);
  EXPECT_EQ(program.Text("txtSteadyRPM"), "2000");

  program.Choose("mnRoadSimul");
  QTest::keyClick(platform::LoadedForm("frmRoadSimul"), Qt::Key_F5);
  program.Pass(4);
  CloseRoadSimulation();
  program.Pass(1);
  EXPECT_EQ(program.Text("txtSteadyRPM"), "2000");
}

// The box is ticked once, before the loop, so the second round shows that the first run did not
// use up the choice.
TEST(SteadyThenInertial, HoldsBeforeEveryRun) {
  PlainRuns program(true);
  program.Click("chkSteadyInertia");
  for (int run = 0; run < 2; ++run) {
    program.Click("cmdEmpezar");
    // The hold has to come first and soon; waiting for WM_RECORD alone would also pass for a run
    // that skipped it.
    EXPECT_TRUE(program.AwaitState(WM_STEADY, 2)) << run;
    ASSERT_TRUE(program.AwaitState(WM_RECORD, 40));
    program.Rest();
  }
}

}  // namespace
