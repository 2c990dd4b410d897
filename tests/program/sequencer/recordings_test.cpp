// What a sequence records goes by its own lines, whatever was chosen before it or has begun its recording.
#include "app/runcontrol/runcontrol.h"
#include "tests/program/sequencer/sequencer_bench.h"

using namespace app;
using namespace shared;

namespace {

// The set-up lets a run end by itself at 4000 rpm.
struct RecordingBench : SequencerBench {
  explicit RecordingBench(const Presets& presets = {}) : SequencerBench(WithStop(presets)) {}
  // Puts the stop ahead of the caller's presets, in a copy of them. It is static because the base
  // class needs the result before this object exists.
  static Presets WithStop(Presets presets) {
    presets.insert(presets.begin(), {{"modes", "inertial_auto_stop", "1"},
                                     {"modes", "stopmode", "1"},
                                     {"modes", "auto_rpm_ini", "2000"},
                                     {"modes", "auto_rpm_end", "4000"}});
    return presets;
  }

  // Scripts are written here on one line: each comma followed by a space becomes a line break, so
  // "MODE = I, THR = 100" plays as two lines. The copy is needed because replace() changes the
  // array it is called on.
  void Play(const QByteArray& lines) {
    SequencerSettings.FileName_seq = Written("lines.seq", QByteArray(lines).replace(", ", "\n"));
    StartSequencer(SEQ_SCRIPT);
  }
  // Ends a recording that still runs, closes the results and waits until the rollers stand and the
  // hold after the test is over, so that the next script on the same bench begins from a
  // standstill in third gear.
  void Rest() {
    HandleEscape(true);
    CloseResultsPopup();
    bench.driver.Stop();
    EXPECT_TRUE(Await([&] { return bench.model.Stands() && !EndOfTestHold(); }, 40));
    bench.driver.Drive({{.gear = 3}});
    Pass(1);
  }
  static double Power() { return Tests.Number(0, column::PeakPower); }
};

TEST(ScriptRecording, OfAHeldSpeedLastsToItsLastLine) {
  for (const int before : {TM_INERTIAL, TM_STEADY, TM_RAMP}) {
    SCOPED_TRACE(before);
    RecordingBench program;
    program.ChooseType(before);
    program.ChooseType(TM_SEQUENCER);
    // Recording lasts from RECORD = ON to RECORD = OFF, 8 + 8 = 16 s; the 10 s before it do not
    // count. The second speed, 4500, lies above the 4000 at which the set-up would end a run, so a
    // stop taken from there would cut the test to about half.
    program.Play(
        "MODE = S, REF = 3500, THR = 100, TIME = 10, RECORD = ON, TIME = 8, REF = 4500, TIME = 8, RECORD = OFF");
    ASSERT_TRUE(program.Await([&] { return !program.Runs(); }, 60));
    EXPECT_NEAR(Tests.Number(0, column::Duration), 16, 1);
    EXPECT_NEAR(program.Power(), 30.4, 1);
  }
}

TEST(ScriptRecording, StopsAutomaticallyWhereTheRunGetsFasterByItself) {
  // The speed in ends is where recording should stop. The test adds a wait for 5200 rpm and RECORD
  // = OFF to the lines, so a run that gets faster by itself stops at 4000 or, with AUTO_STOP =
  // OFF, at 5200. A speed held at 4800 reaches neither, unless the script asks for AUTO_STOP = ON,
  // which ends it at 4000 on the way up.
  const struct {
    const char* lines;
    double ends;
  } rows[] = {
      {"MODE = I, THR = 100, RECORD = ON", 4000},
      {"RECORD = ON, MODE = I, THR = 100", 4000},
      {"RAMP = 600, REF = 2000, MODE = S, THR = 100, WAIT_CH 35 > 1900, MODE = R, RECORD = ON", 4000},
      {"RAMP = 600, REF = 2000, MODE = S, THR = 100, WAIT_CH 35 > 1900, RECORD = ON, TIME = 3, MODE = R", 4000},
      {"BRAKE = 2, MODE = B, THR = 100, RECORD = ON", 4000},
      {"MODE = S, REF = 4800, THR = 100, RECORD = ON", 4800},
      {"AUTO_STOP = OFF, MODE = I, THR = 100, RECORD = ON", 5200},
      {"AUTO_STOP = ON, MODE = S, REF = 4800, THR = 100, RECORD = ON", 4000},
  };
  for (const int type : {TM_SEQUENCER, TM_INERTIAL, TM_STEADY, TM_RAMP}) {
    RecordingBench program;
    program.ChooseType(TM_STEADY);
    program.ChooseType(type);
    for (const auto& [lines, ends] : rows) {
      SCOPED_TRACE(testing::Message() << "type " << type << ": " << lines);
      program.Play(QByteArray(lines) + ", WAIT_CH 35 > 5200, RECORD = OFF");
      double fastest = 0;
      // The result is left unchecked on purpose: at a held 4800 nothing ends the recording and the
      // 40 s run out. Each look overwrites fastest, so it is left with the last speed seen while
      // recording.
      program.Await(
          [&] {
            if (IsRecording()) fastest = program.bench.Now().engineRpm;
            return Tests.Count() > 0 && !IsRecording();
          },
          40);
      EXPECT_NEAR(fastest, ends, 250);
      program.Pass(0.5);
      EXPECT_EQ(MainWindow.estado->Text("comment").contains("Automatic Stop"), ends == 4000);
      // Escape ends what may still be recording. The list is emptied afterwards, because
      // Tests.Count() > 0 above has to mean the test of the row being played.
      program.Rest();
      while (Tests.Count() > 0) RemoveTestFromList(0);
    }
  }
}

TEST(Sequence, StartsAfterTheRatioWasTested) {
  const std::pair<int, const char*> rows[] = {{SEQ_SCRIPT, "own.seq"}, {SEQ_DRIVE_PROFILE, "own.csv"}};
  for (const auto& [mode, file] : rows) {
    SCOPED_TRACE(file);
    SequencerBench program({{"menu", "ratio_mode", "3"}, {"main", "keep_gauges_open", "1"}});
    program.ChooseType(TM_SEQUENCER);
    SequencerSettings.FileName_seq = program.Written("own.seq", "MODE = S\nREF = 2500\nTHR = 40\nTIME = 9\n");
    SequencerSettings.FileName_csv = program.Written("own.csv", "0;2500;40\n9;2500;40\n");
    SequencerState.sequencer_type = int16_t(mode);
    for (int run = 0; run < 2; ++run) {
      // The start opens the ratio window first. The driver cruises at the speed it needs, Continue
      // lets the sequence begin, and 3 s later it is still within its 9 s. Of the two, only the
      // drive profile records without being told. The second pass goes the whole way again on the
      // same bench.
      program.Click("cmdEmpezar");
      program.Pass(1);
      const Hands ratio{platform::LoadedForm("frmRatio")};
      ASSERT_TRUE(ratio.window);
      program.bench.driver.Cruise(Config.rpm_for_ratio, 3);
      program.Pass(14);
      ratio.Click("cmdContinue");
      program.bench.driver.Drive({{.gear = 3}});
      program.Pass(3);
      EXPECT_TRUE(program.Runs());
      EXPECT_NEAR(program.bench.Parameter(CMD_THR1), 40, 1);
      EXPECT_EQ(IsRecording(), mode == SEQ_DRIVE_PROFILE);
      EXPECT_TRUE(program.Await([&] { return !program.Runs(); }, 15));
      program.Pass(1);
      EXPECT_LE(RunState(), WM_GAUGES);
      EXPECT_EQ(program.bench.Parameter(CMD_THR1), 0);
    }
  }
}

// It says itself whether it needs one.
TEST(Sequence, StartsWithoutARatioWhateverTypeWasChosenBefore) {
  for (const int before : {TM_INERTIAL, TM_STEADY}) {
    SCOPED_TRACE(before);
    // The set-up has a ratio of 0 and the script gives 3 in its first line, so the start must lead
    // straight to a running sequence.
    SequencerBench program(
        {{"menu", "ratio_mode", "0"}, {"dyno1", "ratio", "0"}, {"modes", "inertial_auto_start", "1"}});
    program.ChooseType(before);
    program.ChooseType(TM_SEQUENCER);
    SequencerState.sequencer_type = SEQ_SCRIPT;
    SequencerSettings.FileName_seq = program.Written("own.seq", "RATIO = 3\nMODE = S\nREF = 2500\nTIME = 9\n");
    program.Click("cmdEmpezar");
    program.Pass(1);
    EXPECT_TRUE(program.Runs());
  }
}

// "Record" in the sequencer window, then "Run".
TEST(Sequence, MarksTheTestInWhichItGoesOn) {
  const QByteArray profile = "0;2500;100;45;7\n8;2500;100;45;7\n12;4500;100;46;8\n16;4500;100;46;8\n";
  for (const int mode : {SEQ_DRIVE_PROFILE, SEQ_FIXED_PROFILE, SEQ_SCRIPT}) {
    double expected = 0, lasted = 0;
    // TM_SEQUENCER has to stay first: its power and duration become the figures that the other
    // types are measured against, within 2 % and 1 s.
    for (const int type : {TM_SEQUENCER, TM_INERTIAL, TM_STEADY, TM_RAMP, TM_STEP_TEST}) {
      SCOPED_TRACE(testing::Message() << "mode " << mode << ", type " << type);
      SequencerBench program;
      program.ChooseType(type);
      program.Sequencer(mode, mode == SEQ_FIXED_PROFILE   ? QString()
                              : mode == SEQ_DRIVE_PROFILE ? program.Written("own.csv", profile)
                                                          : program.Sample("sample.seq"));
      program.Tool("record");
      program.Pass(0.5);
      program.Tool("run");
      ASSERT_TRUE(program.Await([&] { return !program.Runs() && !IsRecording(); }, 60));
      const double power = Tests.Number(0, column::PeakPower), seconds = Tests.Number(0, column::Duration);
      if (type == TM_SEQUENCER) expected = power, lasted = seconds;
      EXPECT_NEAR(power, expected, expected * 0.02);
      EXPECT_NEAR(seconds, lasted, 1);
      EXPECT_FALSE(Tests.Text(0, column::Comments).contains("Manual")) << "nobody has set its speeds by hand";
      // Only the profile has columns for a position, 45;7 in its first row, so only its test may
      // have that channel.
      EXPECT_EQ(EngineControl->FindCh(0, CH_GPS_LAT) >= 0, mode == SEQ_DRIVE_PROFILE);
    }
  }
}

// A profile holds 2500 rpm for 30 s, and goes up to 4500 within two.
TEST(Sequence, CountsEachOfItsSamplesInTheAverageOverARange) {
  SequencerBench program;
  SequencerSettings.FileName_csv = program.Written("own.csv", "0;2500;100\n30;2500;100\n32;4500;100\n");
  StartSequencer(SEQ_DRIVE_PROFILE);
  RecordSequence();
  ASSERT_TRUE(program.Await([&] { return !program.Runs() && !IsRecording(); }, 60));
  // Both ranges, 100 to 9000 rpm and 0 to 99 s, take in the whole test, so the averages of modes 1
  // and 2 must agree. They would part if the long stretch at 2500 counted for less than its 30 of
  // 32 s. The second pass asks the same of the test once saved and loaded again.
  const auto average = [](int mode) {
    EngineControl->avRPMini(100), EngineControl->avRPMend(9000);
    EngineControl->avTimeIni(0), EngineControl->avTimeEnd(99);
    EngineControl->EnableAverageHP(mode);
    EngineControl->HPcalculate(0, HPC_CHECK);
    return TestValue(0, TD_AverageWHP);
  };
  const QString path = platform::HomeFolder() + "own.qvx";
  for (const bool isOpenedAgain : {false, true}) {
    ASSERT_TRUE(!isOpenedAgain || (SaveTestAs(0, path) && LoadTestFile(path)));
    EXPECT_GT(average(1), 0);
    EXPECT_NEAR(average(1), average(2), average(2) * 0.01);
  }
}

TEST(DriveProfile, EndsWhenTheStarterTurnsInVain) {
  SequencerBench program;
  program.bench.faults.missedSparks = 1;  // the clamp is off
  // The last column has a bit for each relay: 64 is 1 << 6, the relay that the scripts of the next
  // test switch with RELAY (6). The starter must still turn after 13 s and be given up by 17 s,
  // with a single message.
  SequencerSettings.FileName_csv = program.Written("crank.csv", "0;3000;20;45;7;64\n99;3000;20;45;7;64\n");
  StartSequencer(SEQ_DRIVE_PROFILE);
  program.Pass(13);
  EXPECT_TRUE(program.Cranks());
  program.Pass(4);
  EXPECT_FALSE(program.Cranks() || program.Runs());
  EXPECT_EQ(program.messages.shown.size(), 1u);
}

TEST(SampleScript, EndsWhenTheStarterTurnsInVain) {
  for (const bool hasConsole : {false, true}) {
    SequencerBench program({}, {.consoleRelays = hasConsole});
    program.bench.faults.missedSparks = 1;  // the clamp is off
    for (const char* lines : {"", "RELAY (6) = ON\nTIME = 99\n", "RELAY (6) = ON\nWAIT_CH 31 > 600\n"}) {
      if (hasConsole && *lines) continue;  // the console lets no script latch its starter
      SCOPED_TRACE(lines);
      // The scripts share one bench, and the single message expected below has to be that of the
      // current one.
      program.messages.shown.clear();
      SequencerSettings.FileName_seq = *lines ? program.Written("crank.seq", lines) : program.Sample("sample.seq");
      StartSequencer(SEQ_SCRIPT);
      program.Pass(13);
      EXPECT_TRUE(program.Cranks());
      program.Pass(4);
      EXPECT_FALSE(program.Cranks() || program.Runs());
      EXPECT_EQ(program.messages.shown.size(), 1u);
    }
  }
}

TEST(SampleScript, KeepsTheBrakeForWhoHasHisFootDown) {
  SequencerBench program;
  program.bench.driver.Hold();
  SequencerSettings.FileName_seq = program.Sample("sample.seq");
  StartSequencer(SEQ_SCRIPT);
  ASSERT_TRUE(program.Await([&] { return !program.Runs(); }, 60));
  EXPECT_EQ(Tests.Count(), 1);
  // The script is over but the foot is still down, so an engine without a brake would race past
  // 5400 rpm. The brake goes free only after the driver has stopped.
  EXPECT_FALSE(program.Await([&] { return program.bench.Now().engineRpm > 5400; }, 15));
  program.bench.driver.Stop();
  EXPECT_TRUE(program.Await([&] { return program.bench.Parameter(CMD_MODE) == 0; }, 30));
}

TEST(Script, CountsItsMetresFrom0) {
  SequencerBench program;
  SequencerSettings.FileName_seq =
      program.Written("way.seq", "MODE = S\nREF = 2500\nTHR = 50\nSKIP_IF @ > 50\nWAIT_CH @ > 100\n");
  // The second run shows that the count begins anew: if it went on from the 100 m of the first,
  // both conditions would hold from the start and the script would end far too early. Turns times
  // diameter times pi is the way the rollers have really gone.
  for (int run = 0; run < 2; ++run) {
    const double before = program.bench.model.Turns(0);
    StartSequencer(SEQ_SCRIPT);
    ASSERT_TRUE(program.Await([&] { return !program.Runs(); }, 60));
    EXPECT_NEAR((program.bench.model.Turns(0) - before) * program.bench.model.Diameter() * M_PI, 100, 5) << run;
  }
}

}  // namespace
