// Each kind of sequence from Run to the saved test, and every way of breaking one off.
#include "tests/program/sequencer/sequencer_bench.h"

using namespace app;
using namespace shared;

namespace {

struct WholeSequence : testing::TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(Modes, WholeSequence, testing::Values(SEQ_FIXED_PROFILE, SEQ_SCRIPT, SEQ_DRIVE_PROFILE));

// Follows each kind from its start to the saved file: it must record, reach its speed, shut the
// throttle, close the status window and leave exactly one test, without a message to the operator.
TEST_P(WholeSequence, EndsInASavedTest) {
  const int mode = GetParam();
  SequencerBench program;
  program.ChooseType(TM_SEQUENCER);
  RecCtrl(CTRL_Max_Test_Length, 100);  // of a run that nobody ends
  const Hands window = program.Sequencer(
      mode, mode == SEQ_FIXED_PROFILE ? "" : program.Sample(mode == SEQ_SCRIPT ? "sample.seq" : "sample.csv"));
  // A drive profile records when Start has begun it.
  if (mode == SEQ_DRIVE_PROFILE) program.Click("cmdEmpezar");
  if (mode != SEQ_DRIVE_PROFILE) program.Tool("run");
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 30));
  program.Pass(2.5);
  SavePicture(*window.window, QString("sequence%1").arg(mode));
  SavePicture(*program.Status(), QString("status%1").arg(mode));
  double fastest = 0;
  // The comma first brings fastest up to date and then gives the condition, so the peak is
  // followed at each look until the sequence ends.
  ASSERT_TRUE(
      program.Await([&] { return fastest = std::max(fastest, program.bench.Now().engineRpm), !program.Runs(); }));
  program.Pass(0.2);

  EXPECT_NEAR(fastest, mode == SEQ_DRIVE_PROFILE ? 4650 : 5050, 200);
  EXPECT_FALSE(IsRecording() || program.Status());
  EXPECT_EQ(program.bench.Parameter(CMD_THR1), 0);
  ASSERT_EQ(Tests.Count(), 1);
  // The array is indexed by the mode, so its order has to stay that of the SEQ_ values. The 7.0 s
  // of the fixed profile and the 5.3 s of the script are expected again in
  // EndsItsTestByItsOwnLinesAlone.
  EXPECT_NEAR(Tests.Number(0, column::Duration), (std::array{7.0, 5.3, 29.5}[size_t(mode)]), 0.7);
  EXPECT_TRUE(QFile::exists(Tests.Text(0, column::Path)));
  EXPECT_EQ(TestValue(0, TD_GPS_valid_data) != 0, mode == SEQ_DRIVE_PROFILE);
  EXPECT_THAT(program.messages.shown, testing::IsEmpty());
}

TEST(DriveProfile, KeepsItsTrackOutOfATestThatIsOpened) {
  SequencerBench program;
  ASSERT_TRUE(program.StartsSteps(0));
  program.Pass(1);
  program.Press(Qt::Key_Escape);
  const QString path = Tests.Text(0, column::Path);
  // The profile with a track is opened only after the step test has been saved. Loading that test
  // must then bring back its own channels, with no position added from the profile that is still
  // in the window.
  program.Sequencer(SEQ_DRIVE_PROFILE, program.Sample("sample.csv"));
  ASSERT_TRUE(LoadTestFile(path));
  EXPECT_FALSE(Tests.Is(0, TestList::Damaged));
  EXPECT_LT(EngineControl->FindCh(0, CH_GPS_LAT), 0);
}

TEST(DriveProfile, MayHoldOneSpeedFrom0On) {
  SequencerBench program;
  // The first row is at 0 and the last at 20, so the test has to last the full 20 s, even though
  // the speed never changes between them.
  SequencerSettings.FileName_csv = program.Written("own.csv", "0;3000;50\n20;3000;50\n");
  StartSequencer(SEQ_DRIVE_PROFILE);
  RecordSequence();
  ASSERT_TRUE(program.Await([&] { return !program.Runs() && !IsRecording(); }, 60));
  EXPECT_NEAR(Tests.Number(0, column::Duration), 20, 1);
}

TEST(DriveProfile, RecordsNothingOfTheOneBefore) {
  SequencerBench program;
  program.ChooseType(TM_SEQUENCER);
  SequencerState.sequencer_type = SEQ_DRIVE_PROFILE;
  // The order matters: a profile with a position, then one by distance, then a plain one, so that
  // each later row would show a channel left over from the row before. The 0 matches neither key,
  // which means that the plain profile may have neither channel.
  const std::pair<const char*, int> rows[] = {{"1;3000;50;45;7\n9;3000;50;45;7\n", CH_GPS_LAT},
                                              {"//TYPE=SPACE\n0;300;50\n900;300;50\n", CH_RD_COEF_A},
                                              {"1;3000;50\n9;3000;50\n", 0}};
  for (const auto& [text, own] : rows) {
    SequencerSettings.FileName_csv = program.Written("own.csv", text);
    program.Open();
    program.Click("cmdEmpezar");
    ASSERT_TRUE(program.AwaitState(WM_RECORD, 10));
    for (const int key : {CH_GPS_LAT, CH_RD_COEF_A}) EXPECT_EQ(EngineControl->FindCh(0, key) >= 0, key == own) << text;
    HandleEscape(true);
    program.Pass(1);
  }
}

struct SequenceBesideType : testing::TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(Types, SequenceBesideType, testing::Values(TM_INERTIAL, TM_STEP_TEST));

TEST_P(SequenceBesideType, RecordsRampsAsRampsAndLeavesTheType) {
  SequencerBench program;
  program.ChooseType(GetParam());
  SequencerSettings.FileName_seq = program.Sample("sample.seq");
  SequencerSettings.FileName_csv = program.Written("own.csv", "1;3000;50\n9;3000;50\n");
  for (const int mode : {SEQ_FIXED_PROFILE, SEQ_SCRIPT, SEQ_DRIVE_PROFILE}) {
    StartSequencer(mode);
    // StartTest is called for the drive profile alone, and the state moves to WM_RECORD only if it
    // agrees. The other two kinds begin recording by their own lines.
    if (mode == SEQ_DRIVE_PROFILE && StartTest()) RunState(WM_RECORD);  // as the button "Record" does
    ASSERT_TRUE(program.AwaitState(WM_RECORD, 30));
    program.Pass(2);
    StopSequencer();
    // The test is stored as a ramp, while the type chosen in the set-up is still the parameter of
    // this case: a sequence must not leave the operator with another type.
    EXPECT_EQ(TestValue(0, TD_Test_Mode), TM_RAMP) << mode;
    EXPECT_GT(Tests.Number(0, column::Duration), 1) << mode;  // less the delay of the filters
    EXPECT_EQ(Config.ActiveTestType, GetParam()) << mode;
  }
}

// The end speed of the set-up would break it off, and its script wait for ever for the speed that never comes.
TEST(Sequence, EndsItsTestByItsOwnLinesAlone) {
  for (const int type : {TM_RAMP, TM_INERTIAL}) {
    SequencerBench program;
    program.ChooseType(type);
    // The stop is on for the inertial type and off for the ramp, both with an end speed of 4000.
    // The sample script goes on to about 5050 rpm, so a stop at 4000 would show as a test shorter
    // than 7.0 or 5.3 s.
    RecCtrl(CTRL_AutomaticStop, type == TM_INERTIAL);
    RecCtrl(CTRL_ramp_rpm_mode, RAM_ENGINE);
    RecCtrl(CTRL_auto_rpm_end, 4000);
    SequencerSettings.FileName_seq = program.Sample("sample.seq");
    for (const auto& [mode, seconds] : {std::pair(SEQ_FIXED_PROFILE, 7.0), {SEQ_SCRIPT, 5.3}}) {
      SCOPED_TRACE(testing::Message() << type << ' ' << mode);
      StartSequencer(mode);
      EXPECT_TRUE(program.Await([&] { return !program.Runs(); }));
      program.Pass(0.5);
      EXPECT_NEAR(Tests.Number(0, column::Duration), seconds, 0.7);
      // Keeping the set-up's stop out of the sequence must not cost the operator his settings:
      // both have to read as they did before the start.
      EXPECT_EQ(RecCtrl(CTRL_auto_rpm_end), 4000);
      EXPECT_EQ(RecCtrl(CTRL_AutomaticStop), type == TM_INERTIAL);
      program.Pass(20);
    }
  }
}

// Else the engine would stay at its limiter until the next line.
TEST(Sequence, StartsAndStopsAsTheSetUpUntilALineChangesThat) {
  // The speeds are those at which recording begins and ends. At 900 it begins at once, at 2500 it
  // has waited for the automatic start, which the ramp does not take over from the set-up. At 4000
  // the automatic stop has ended it; with AUTO_STOP = OFF the script goes on to its own wait for
  // 5500.
  const struct {
    int type;
    const char* line;
    double begins, ends;
  } rows[] = {
      {TM_INERTIAL, "", 2500, 4000},
      {TM_INERTIAL, "AUTO_START = OFF\n", 900, 4000},
      {TM_INERTIAL, "AUTO_STOP = OFF\n", 2500, 5500},
      {TM_RAMP, "", 900, 4000},
      {TM_RAMP, "AUTO_STOP = OFF\n", 900, 5500},
  };
  for (const auto& [type, line, begins, ends] : rows) {
    SCOPED_TRACE(testing::Message() << "type " << type << ' ' << line);
    SequencerBench program({{"modes", "inertial_auto_start", "1"},
                            {"modes", "inertial_auto_stop", "1"},
                            {"modes", "stopmode", "1"},
                            {"modes", "auto_rpm_ini", "2500"},
                            {"modes", "auto_rpm_end", "4000"}});
    program.ChooseType(TM_INERTIAL);
    program.ChooseType(type);
    SequencerSettings.FileName_seq =
        program.Written("auto.seq", QByteArray(line) + "RECORD = WAIT\nTHR = 100\nWAIT_CH 35 > 5500\nRECORD = OFF\n");
    StartSequencer(SEQ_SCRIPT);
    ASSERT_TRUE(program.AwaitState(WM_RECORD, 30));
    EXPECT_NEAR(program.bench.Now().engineRpm, begins, 200);
    ASSERT_TRUE(program.Await([] { return !IsRecording(); }, 30));
    EXPECT_NEAR(program.bench.Now().engineRpm, ends, 300);
    // The channel is looked up once, when the lambda is made, and not again for each sample.
    const auto speed = [roller = EngineControl->FindCh(0, CH_ROLLER_M)](int at) {
      return EngineControl->DataMatrix(0, at, roller);
    };
    // Neighbouring samples may differ by no more than 20, so a jump where the recording begins
    // would be found. The first pair compared is 1 and 2; sample 0 is left out.
    for (int at = 2; at < 60; ++at) EXPECT_NEAR(speed(at), speed(at - 1), 20) << "the curve breaks at " << at;
  }
}

TEST(Sequence, GoesOnInTheTestThatItsWindowRecords) {
  SequencerBench program;
  // The window records for 2 s before Run, and the script adds its 3 s to the same test, which
  // makes one test of 5 s. The script has no line that ends the recording, yet it must end with
  // it.
  program.Sequencer(SEQ_SCRIPT, program.Written("goes_on.seq", "THR = 30\nTIME = 3\n"));
  program.Tool("record");
  program.Pass(2);
  program.Tool("run");
  program.Pass(2);
  EXPECT_TRUE(program.Runs() && IsRecording());
  EXPECT_TRUE(program.Await([] { return !IsRecording(); }, 5));
  ASSERT_EQ(Tests.Count(), 1);
  EXPECT_NEAR(Tests.Number(0, column::Duration), 5, 0.5);

  program.Open();
  program.ChooseType(TM_INERTIAL);
  program.Click("cmdEmpezar");
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 5));
  // Here the recording belongs to a run from the set-up and not to the sequencer window, so the
  // start has to be refused.
  StartSequencer(SEQ_SCRIPT);
  EXPECT_FALSE(program.Runs()) << "a run has the bench";
}

enum class BreakBy { Stop, Esc, Alarm, Panic, LostLink, Closing, AnyKey };
struct BrokenSequence : testing::TestWithParam<std::tuple<int, BreakBy>> {};
// Each of the three kinds meets each of the seven ways, which makes 21 cases.
INSTANTIATE_TEST_SUITE_P(Ways, BrokenSequence,
                         testing::Combine(testing::Values(SEQ_FIXED_PROFILE, SEQ_SCRIPT, SEQ_DRIVE_PROFILE),
                                          testing::Values(BreakBy::Stop, BreakBy::Esc, BreakBy::Alarm, BreakBy::Panic,
                                                          BreakBy::LostLink, BreakBy::Closing, BreakBy::AnyKey)));

TEST_P(BrokenSequence, LeavesTheBenchSafe) {
  const auto [mode, way] = GetParam();
  SequencerBench program({{"sequencer", "seqTime0", "0.2"},
                          {"sequencer", "stop_air_speed", "1"},
                          {"sequencer", "time_to_stop_airspeed", "100"},
                          {"sequencer", "stop_engine", "1"}});
  program.ChooseType(TM_SEQUENCER);
  // The ignition is on before the sequence begins, so finding no relay at all on afterwards shows
  // that breaking off has switched this one off as well, and not only what the sequence itself had
  // set.
  RequestRelayState(RELAY_IGNITION, true);
  // Both files keep the starter turning until they are broken off: the script waits for a value
  // above 30000, and the profile holds 192 = 128 + 64 in its relay column, with 64 the starter,
  // for 98 s. The fixed profile has no file and does not crank.
  const QString file = mode == SEQ_SCRIPT ? program.Written("crank.seq", "THR = 50\nRECORD ON\nSTART 31 > 30000\n")
                                          : program.Written("crank.csv", "1;3000;50;;;192\n99;3000;50;;;192\n");
  const Hands window = program.Sequencer(mode, mode == SEQ_FIXED_PROFILE ? "" : file);
  program.Click("cmdEmpezar");
  program.Pass(2);
  ASSERT_TRUE(program.Runs() && IsRecording());
  EXPECT_EQ(program.Cranks(), mode != SEQ_FIXED_PROFILE);

  // Marks the end of the log just before the break, so that the count below takes in only what was
  // sent because of it.
  const size_t before = program.bench.Log().size();
  if (way == BreakBy::Stop) program.Tool("stop");
  if (way == BreakBy::Esc) program.Press(Qt::Key_Escape);
  if (way == BreakBy::Alarm) ExecuteAlarmAction(ALARM_IGNITION_OFF, true);
  if (way == BreakBy::Panic) program.bench.SendLine("%PANIC");
  if (way == BreakBy::Closing) window.window->close();
  // Space has no task of its own here: any key pressed in the status window has to end the
  // sequence.
  if (way == BreakBy::AnyKey) QTest::keyClick(program.Status(), Qt::Key_Space);
  if (way == BreakBy::LostLink) {
    program.bench.faults.silent = true;
    ASSERT_TRUE(program.Await([] { return !UnitConnected; }));
    program.bench.faults.silent = false;
    ASSERT_TRUE(program.AwaitConnection());
  }
  program.Pass(1);

  EXPECT_FALSE(program.Runs() || IsRecording() || program.Status());
  EXPECT_EQ(program.bench.Relays(), 0);
  EXPECT_EQ(program.bench.Parameter(CMD_THR1), 0);
  const auto& log = program.bench.Log();
  // The air stop has to be sent once and not again from a second path that also ends the sequence.
  const auto airStops = std::count_if(log.begin() + long(before), log.end(),
                                      [](const auto& sent) { return sent.key == CMD_AIR_SPEED_TEST; });
  // What was sent into a dead link is sent again.
  EXPECT_TRUE(way == BreakBy::LostLink ? airStops >= 1 : airStops == 1) << airStops;
  EXPECT_EQ(Tests.Count(), 1);
}

TEST(Sequence, StepsAndPausesWithoutLeavingTheConsolesStarterOn) {
  SequencerBench program({}, {.consoleRelays = true});
  const Hands window =
      program.Sequencer(SEQ_SCRIPT, program.Written("steps.seq", "THR = 10\nTHR = 20\nSTART 31 > 30000\n"));
  using Sent = SetupBench::Sent;
  // F8 plays a single line, and it must do so in the sequencer window as well as in the status
  // window. The second press goes on with the second line, so exactly one throttle value is sent
  // each time.
  EXPECT_EQ(program.SentBy([&] { window.Key(Qt::Key_F8); }), (Sent{{CMD_THR1, 10}}));
  EXPECT_EQ(program.SentBy([&] { QTest::keyClick(program.Status(), Qt::Key_F8); }), (Sent{{CMD_THR1, 20}}));
  // The START line waits for a value above 30000, so the starter turns until a tool ends it. Pause
  // must release it just as Stop does, although the script could still be continued.
  for (const char* tool : {"pause", "stop"}) {
    program.Tool("run");
    program.Pass(1.5);
    EXPECT_TRUE(program.Cranks());
    program.Tool(tool);
    program.Pass(1);
    EXPECT_FALSE(program.Cranks()) << tool;
  }
}

TEST(Sequence, LeavesTheBedStandingAndTheOtherRelaysOn) {
  // The same two relays are reached in two ways: REL1 and REL7 in the script, and 130 = 128 + 2 in
  // the profile, which are bits 7 and 1. Stopping must drop the bed relay and leave the ignition
  // on.
  constexpr int ignitionAndBed = 1 << RELAY_IGNITION | 1 << RELAY_BED_IN;
  const struct {
    int mode;
    bool consoleRelays;
  } rows[] = {{SEQ_SCRIPT, false}, {SEQ_DRIVE_PROFILE, false}, {SEQ_DRIVE_PROFILE, true}};
  for (const auto& [mode, consoleRelays] : rows) {
    SequencerBench program({}, {.consoleRelays = consoleRelays});
    SequencerSettings.FileName_seq = program.Written("bed.seq", "REL1 = ON\nREL7 = ON\nTIME = 99\n");
    SequencerSettings.FileName_csv = program.Written("bed.csv", "1;3000;10;;;130\n99;3000;10;;;130\n");
    StartSequencer(mode);
    program.Pass(1);
    EXPECT_EQ(program.bench.Relays(), ignitionAndBed);
    StopSequencer();
    program.Pass(0.5);
    EXPECT_EQ(program.bench.Relays(), 1 << RELAY_IGNITION) << mode << consoleRelays;
  }
}

TEST(Sequence, KeepsItsVariablesWhenTheWindowOpensAndWaitsForABarCode) {
  SequencerBench program;
  SequencerSettings.FileName_seq = program.Written("scan.seq", "$T = 30\nSCAN_BARCODE\nTHR = $T\nTIME = 99\n");
  StartSequencer(SEQ_SCRIPT);
  // Row 3 is the third line and column 2 its value. The grid has to show the name as it was
  // written and not the 30 it stands for.
  EXPECT_EQ(program.Sequencer(-1).Control<platform::FlexGrid>("grd").Text(3, 2), "$T");
  program.Pass(4);
  ASSERT_TRUE(WarningWindowOpen());
  platform::Get<frmWarning>()->txtBarcode->setText("A17");
  program.Pass(3);
  EXPECT_NEAR(program.bench.Parameter(CMD_THR1), 30, 0.4);
  EXPECT_EQ(Config.CurrentTestHeader.test_name, "A17");
  StopSequencer();
}

TEST(Sequence, WithAnErrorNamesTheLineAndStartsNothing) {
  SequencerBench program;
  program.ChooseType(TM_SEQUENCER);
  SequencerSettings.FileName_seq = program.Written("bad.seq", "THR = 50\na:\na:\n");
  SequencerSettings.FileName_csv = program.Written("bad.csv", "1;3000;50\n2;3000;50\n3;1e99;50\n");
  for (const int16_t mode : {SEQ_SCRIPT, SEQ_DRIVE_PROFILE}) {
    SequencerState.sequencer_type = mode;
    program.messages.shown.clear();
    EXPECT_THAT(program.SentBy([&] { program.Click("cmdEmpezar"); }), testing::IsEmpty());
    program.Pass(0.5);
    ASSERT_EQ(program.messages.shown.size(), 1u);
    EXPECT_TRUE(program.messages.shown[0].text.startsWith("Line 3"));
    EXPECT_FALSE(program.Runs() || IsRecording());
  }
}

TEST(Sequence, ThatDoesNotRecordIsStoppedByTheConsolesStart) {
  SequencerBench program;
  SequencerSettings.FileName_seq = program.Written("hold.seq", "THR = 50\nTIME = 99\n");
  SequencerSettings.FileName_csv = program.Written("hold.csv", "1;3000;50\n99;3000;50\n");
  for (const int mode : {SEQ_FIXED_PROFILE, SEQ_SCRIPT, SEQ_DRIVE_PROFILE}) {
    StartSequencer(mode);
    program.Pass(1.5);
    ASSERT_TRUE(program.Runs() && !IsRecording()) << mode;
    const int state = RunState();
    // The first press ends the sequence. The second one follows at once and finds nothing running,
    // where it could pass for a fresh start; the state must therefore not rise and the list has to
    // stay empty.
    RemoteButtonStart();
    RemoteButtonStart();  // the button bounces
    program.Pass(1);
    EXPECT_FALSE(program.Runs() || IsRecording()) << mode;
    EXPECT_LE(RunState(), state) << mode;
    EXPECT_EQ(program.bench.Parameter(CMD_THR1), 0) << mode;
  }
  EXPECT_EQ(Tests.Count(), 0);
}

TEST(Sequence, DoesNotStartWithoutAUnit) {
  SequencerBench program;
  program.Pass(2);
  program.bench.faults.silent = true;
  // Waits for the program to give up the link itself, since a start in the moments before would
  // still find a unit. The refusal must tell the operator so in a single message.
  ASSERT_TRUE(program.Await([] { return ConnectionState == LINK_DOWN; }));
  StartSequencer(SEQ_FIXED_PROFILE);
  EXPECT_FALSE(program.Runs());
  EXPECT_EQ(program.messages.shown.size(), 1u);
}

TEST(Sequence, RecordsOneTestFromTheStartingSpeed) {
  SequencerBench program;
  // RECORD = WAIT holds the recording back until the engine passes MIN_RPM, so it begins near 2500
  // although the throttle opens from idle. RECORD = OFF past 4000 then ends the one test.
  SequencerSettings.FileName_seq = program.Written(
      "wait.seq", "MIN_RPM = 2500\nAUTO_START = ON\nRECORD = WAIT\nTHR = 100\nWAIT_CH 35 > 4000\nRECORD = OFF\n");
  StartSequencer(SEQ_SCRIPT);
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 30));
  EXPECT_NEAR(program.bench.Now().engineRpm, 2500, 200);
  ASSERT_TRUE(program.Await([&] { return !program.Runs(); }));
  EXPECT_EQ(Tests.Count(), 1);
  EXPECT_GT(Tests.Number(0, column::Duration), 0.5);
}

TEST(Sequence, LeavesF5ToEndItsRecordingInEveryWindow) {
  SequencerBench program;
  const Hands window = program.Sequencer(SEQ_SCRIPT, program.Written("a.seq", "RECORD = ON\nTIME = 99\n"));
  // With no status window, the sequencer window gets both presses of F5: the first starts the
  // script and the second must end the recording instead of starting it again.
  Config.ShowSequencerStatus = 0;
  window.Key(Qt::Key_F5);
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 5));
  program.Pass(1);
  window.Key(Qt::Key_F5);
  EXPECT_TRUE(program.Await([] { return !IsRecording(); }, 2));
}

// Its next line would open the throttle with nobody recording.
TEST(Sequence, EndsWhenStartEndsItsRecording) {
  SequencerBench program({{"main", "keep_gauges_open", "1"}});
  // The loop sets the throttle to 60 again every second. If the script outlived its recording, the
  // throttle would open within a second, well inside the 5 s watched below.
  SequencerSettings.FileName_seq =
      program.Written("a.seq", "MODE = S\nREF = 3000\nRECORD = ON\nLOOP = 99\nTHR = 60\nTIME = 1\nEND_LOOP\n");
  const std::pair<const char*, std::function<void()>> ways[] = {
      {"console", [&] { program.bench.PressStart(); }},
      {"set-up", [&] { program.Click("cmdEmpezar"); }},
      {"key", [&] { program.Press(Qt::Key_F5); }},
  };
  for (const auto& [name, press] : ways) {
    SCOPED_TRACE(name);
    StartSequencer(SEQ_SCRIPT);
    ASSERT_TRUE(program.AwaitState(WM_RECORD, 5));
    program.Pass(2.5);
    ASSERT_GT(program.bench.Parameter(CMD_THR1), 50);
    press();
    program.Pass(0.5);
    EXPECT_FALSE(program.Runs() || IsRecording());
    EXPECT_FALSE(program.Await([&] { return program.bench.Parameter(CMD_THR1) > 0; }, 5));
  }
}

TEST(SequencerWindow, SavesWhatWasEditedOrKeepsIt) {
  SequencerBench program;
  const QString path = program.Written("edit.seq", "WAIT_CH = 31 > 3000 ; up\nTHR = 1\n");
  const Hands window = program.Sequencer(SEQ_SCRIPT, path);
  window.Control<platform::FlexGrid>("grd").Current(2, 2);
  window.Type("txtGrd", "75");
  // The path leads through a file as if it were a folder, so saving has to fail. F5 must then not
  // play the edited script, which exists nowhere but in the grid.
  window.Type("txtFileSEQ", path + "/nowhere.seq");
  window.Key(Qt::Key_F5);
  EXPECT_FALSE(program.Runs());
  EXPECT_EQ(program.messages.shown.size(), 2u);  // the question, and the failure
  window.Type("txtFileSEQ", path);
  window.Click("cmdSaveSEQ");
  // Only the value in row 2 has changed: the remark after the semicolon is kept, and the lines now
  // end in CR LF.
  EXPECT_EQ(platform::ReadFile(path), "WAIT_CH = 31 > 3000 ; up\r\nTHR = 75\r\n");

  // The name of another script replaces that one only when the operator agrees.
  const QString other = program.Written("other.seq", "THR = 0\n");
  window.Control<platform::FlexGrid>("grd").Current(2, 2);
  window.Type("txtGrd", "80");
  window.Type("txtFileSEQ", other);
  {
    // Answers for as long as it lives, so the refusal holds for this one click and not for the
    // saving further down.
    const MessageAnswers no(Answer::No);
    window.Click("cmdSaveSEQ");
    ASSERT_EQ(no.shown.size(), 1u);
    EXPECT_TRUE(no.shown[0].destroys);
  }
  EXPECT_EQ(platform::ReadFile(other), "THR = 0\n");
  window.Type("txtFileSEQ", path);

  // Deletes the wait in row 1 so that THR = 80 becomes the first line. Run then has to send 80 at
  // once, which also shows that the refused saving did not lose the edit.
  window.Control<platform::FlexGrid>("grd").Current(1, 2);
  window.Key(Qt::Key_Escape);
  window.Reach("grd").setFocus();
  window.Key(Qt::Key_Delete);
  window.Click("cmdSaveSEQ");
  EXPECT_THAT(program.SentBy([&] { program.Tool("run"); }), testing::Contains(std::pair<int, int>(CMD_THR1, 80)));
}

TEST(SequencerWindow, GoesOnWithTheScriptOfWhichItHasSavedABinaryCopy) {
  SequencerBench program;
  // The remark holds one byte beyond ASCII, which must come back as that same byte after saving
  // and not be turned into a longer sequence.
  const QString path = program.Written("own.seq", "THR = 1 ; presi\xF3n\n");
  const Hands window = program.Sequencer(SEQ_SCRIPT, path);
  auto& grd = window.Control<platform::FlexGrid>("grd");
  grd.Current(1, 2);
  window.Type("txtGrd", "75");
  window.Click("cmdSaveBinary");
  // The binary copy lies beside the script under the same name with a b added. Reading it back has
  // to give the edited 75, while the window keeps working on the script itself, as the saving
  // below shows.
  EXPECT_TRUE(ReadScriptProgram(platform::ReadFile(path + 'b')).Lines.at(0).code.contains("75"));

  // Row 2 lies just below the only line of the script, so typing there adds a line.
  grd.Current(2, 1);
  window.Type("txtGrd", "TIME = 9");
  window.Click("cmdSaveSEQ");
  EXPECT_EQ(platform::ReadFile(path), "THR = 75 ; presi\xF3n\r\nTIME = 9 \r\n");
  EXPECT_EQ(SequencerSettings.FileName_seq, path);
}

TEST(SequencerWindow, LooksRightAndKeepsItsSettings) {
  SequencerBench program;
  program.Sequencer(SEQ_SCRIPT, program.Sample("sample.seq"));
  const Hands window = program.Sequencer(SEQ_DRIVE_PROFILE, program.Sample("sample.csv"));
  window.Type("txtTime(3)", "7");
  // The ramp follows the time as it is typed: -429 over 7 s makes a fall of about 3000 rpm.
  EXPECT_EQ(window.Text("lblRamp(1)"), "-429");
  window.Type("txtStepRPM", "2500");
  window.Type("txtStepTestFilter", "3");
  window.Click("cmdGenerateStepList");
  window.Click("cmdGenerateTHRList");
  // A step of 0 leads nowhere, so it must neither hang the window nor spoil the list: after the
  // restart it still runs from 5 to 95 in steps of 15 and ends with 100.
  window.Type("txtStepTHR", "0");
  window.Click("cmdGenerateTHRList");
  EXPECT_TRUE(LooksRight(*window.window));
  window.window->close();
  // The settings are read only after the window has closed and the program has restarted, so they
  // must have been stored. The filter typed as 3 comes back as 5, and a step of 2500 from 2500
  // ends at 4500 instead of 5000.
  program.Restart();
  EXPECT_EQ(SequencerSettings.seqTime[3], 7);
  EXPECT_EQ(StepTestSettings.filter, 5);
  EXPECT_EQ(ReadStepList(StepTestSettings.step_list_RPM), (StepList{2500, 4500}));
  EXPECT_EQ(ReadStepList(StepTestSettings.step_list_THR), (StepList{5, 20, 35, 50, 65, 80, 95, 100}));
}

TEST(SequencerWindow, TellsHowLongAProfileOfFewRowsLasts) {
  SequencerBench program;
  const QString path = program.Written("few.csv", "0;2500;20\n40;2500;20\n41;4000;60\n120;4000;60\n");
  const Hands window = program.Sequencer(SEQ_DRIVE_PROFILE, path);
  // The length is the time in the last row, 120 s, and has nothing to do with there being only
  // four rows.
  EXPECT_EQ(window.Text("lblTotalSim"), "120.0");
  SavePicture(*window.window, "few_rows");
}

TEST(SequencerWindow, LoadsALongProfileByDistance) {
  SequencerBench program;
  QByteArray text = "//TYPE=SPACE\n";
  // Row 100000 lies at a distance of 10000, which the window shows as the total. The second column
  // starts at 200 and grows by 1 every 500 rows, that is every 50 of distance, so after 4 s it
  // must still be within 2 of 200.
  for (int row = 1; row <= 100'000; ++row)
    text += QByteArray::number(row / 10.0) + ';' + QByteArray::number(200 + row / 500) + ";60\n";
  const Hands window = program.Sequencer(SEQ_DRIVE_PROFILE, program.Written("long.csv", text));
  EXPECT_EQ(window.Text("lblTotalSim"), "10000");
  program.Tool("run");
  program.Pass(4);
  EXPECT_EQ(program.bench.Parameter(CMD_MODE), TM_ROAD_SIMUL);
  EXPECT_NEAR(RecCtrl(CTRL_road_A), 200, 2);
  SavePicture(*window.window, "distance");
  program.Tool("stop");
}

}  // namespace
