// What is done with stored tests, profiles and files, and a restart, leave the next run as the set-up showed it.
#include "app/analysis/analysis.h"
#include "app/configwindows/configwindows.h"
#include "app/configwindows/setup/config_file.h"
#include "app/mainwindow/file_commands.h"
#include "tests/program/sequencer/plain_runs.h"

using namespace app;
using namespace shared;
using plain_runs::PlainRuns;

namespace {

// A pull with another vehicle, another day and another sensor.
QString OldTest(PlainRuns& program) {
  EngineControl->AddCh(0, CH_OBD_ENGINE, 0);
  CopyChannelToTest(0, CH_OBD_ENGINE);
  ParseLossesData(0, "K 3;0.01");
  const QString path = platform::HomeFolder() + "old.qvx";
  EXPECT_TRUE(SaveTestAs(0, path));
  program.Pass(0.1);
  return path;
}

void ChooseBench(PlainRuns& program, int profile) {
  program.Window().cmbProfiles->setCurrentIndex(profile);
  Q_EMIT program.Window().cmbProfiles->activated(profile);
  program.Pass(0.5);
}

struct KeptSetup : testing::TestWithParam<std::tuple<bool, int>> {};
INSTANTIATE_TEST_SUITE_P(GaugesKept, KeptSetup,
                         testing::Combine(testing::Bool(), testing::Values(TM_RAMP, TM_INERTIAL)));

TEST_P(KeptSetup, GivesTheSameRampAndPull) {
  const auto [keepsGauges, type] = GetParam();
  PlainRuns program(keepsGauges);
  const PlainRuns::State first = program.Run(type);
  const QString old = OldTest(program), file = platform::HomeFolder() + "bench.cfg";
  const std::pair<const char*, std::function<void()>> before[] = {
      {"opened", [&] { RemoveAllTests(), OpenTestFiles(old); }},
      {"old weather corrected", [&] { StoreProperty(Tests.Id(1), column::Temperature, "41"); }},
      {"average",
       [&] {
         StoreProperty(Tests.Id(0), column::Ratio, "9");
         const AverageRequest both = {{Tests.Id(0)}, {CH_POWER, CH_TORQUE}};
         EXPECT_TRUE(BuildAveragedTest(both));
       }},
      {"other bench and back", [&] { ChooseBench(program, 1), ChooseBench(program, 0); }},
      {"exported and imported", [&] { EXPECT_TRUE(ExportConfigFile(file, true) && ImportConfigFile(file)); }},
      {"its set-up imported", [&] { ImportTestSetup(0), ImportTestSetup(0); }},
      {"restart", [&] { program.Restart(), program.AwaitConnection(); }},
  };
  for (const auto& [name, act] : before) {
    SCOPED_TRACE(name);
    act();
    program.Rest();
    EXPECT_EQ(program.Difference(program.Run(type), first), "");
    EXPECT_LT(EngineControl->FindCh(0, CH_OBD_ENGINE), 0) << "only the opened test has that sensor";
  }
}

std::map<QString, QString> SettingsIn(platform::SettingsStore& store) {
  std::map<QString, QString> all;
  for (const QString& section : store.Sections(settingsOwner)) {
    if (section == "frmMain") continue;  // widths of columns, in whole pixels
    for (const QString& key : store.Keys(settingsOwner, section)) {
      all[section + '/' + key] = store.Get(settingsOwner, section, key).trimmed();
    }
  }
  return all;
}

std::map<QString, QString> AllSettings() {
  SaveAllSettings();
  SaveDynoProfile();
  return SettingsIn(platform::Settings());
}

// What is borrowed for the run is not the operator's: the next start would take it for his own.
TEST(SetupOfARun, OutlivesAPowerCut) {
  PlainRuns program(true);
  program.Preset("roadsimul", "enable_WLTP_cycle", "1");
  program.Preset("roadsimul", "record_test", "1");
  program.Preset("roadsimul", "WLTP_file", platform::FindFile("sample_cycle.csv"));
  const auto cycle = [&] {
    program.Choose("mnRoadSimul");
    QTest::keyClick(platform::LoadedForm("frmRoadSimul"), Qt::Key_F5);
  };
  const std::tuple<const char*, int, std::function<void()>> runs[] = {
      {"ramp", TM_RAMP, [&] { program.Click("cmdEmpezar"); }},
      {"steps", TM_STEP_TEST, [&] { program.Click("cmdEmpezar"); }},
      {"profile", TM_RAMP, [] { StartSequencer(SEQ_FIXED_PROFILE); }},
      {"script", TM_RAMP, [&] { program.Script("RECORD = ON\nTIME = 99\n"); }},
      {"cycle", TM_RAMP, cycle},
      {"cycle again", TM_RAMP, cycle},
  };
  const QRegularExpression besides("^(QVx_data|unit|forms)/|_table$|FileName_seq|simulated_mass");
  const MessageAnswers discard(Answer::Yes);
  int typed = 20;
  for (const auto& [name, type, start] : runs) {
    program.Rest();
    program.ChooseType(type);
    const auto before = AllSettings();
    program.Type("txtTemp(0)", QString::number(++typed));
    program.Type("txtTimeToStopAirSpeed", QString::number(typed));
    program.Reach("cmbRpmDivide");
    auto& factor = program.Control<QComboBox>("cmbRpmDivide");
    factor.setCurrentIndex((factor.currentIndex() + 1) % factor.count());
    const int number = Config.CurrentTestHeader.test_num;
    start();
    EXPECT_TRUE(program.Await([number] { return Config.CurrentTestHeader.test_num > number; }, 40)) << name;
    program.Pass(1);
    platform::SettingsStore onDisk(platform::DataFolder());
    QStringList changed;
    for (const auto& [key, value] : SettingsIn(onDisk)) {
      const auto own = before.find(key);
      if ((own == before.end() || own->second != value) && !key.contains(besides)) changed << key;
    }
    EXPECT_EQ(changed.join(' ').toStdString(),
              "TestData/temperature TestData/test_num channels/31_cfg sequencer/time_to_stop_airspeed")
        << name;
  }
}

TEST(ImportedConfiguration, AsksNothingWhileSomebodyHasTheBench) {
  PlainRuns program(true);
  const QString own = platform::HomeFolder() + "own.cfg";
  ASSERT_TRUE(ExportConfigFile(own, true));
  program.ChooseType(TM_RAMP);
  program.Click("cmdEmpezar");
  ASSERT_TRUE(program.AwaitState(WM_RECORD, 40));
  const MessageAnswers answers;
  EXPECT_FALSE(ImportConfigFile(own));
  EXPECT_TRUE(answers.shown.empty());
}

// The bench's own export and a file that holds one line, each taken twice.
TEST(ImportedConfiguration, ChangesNothingThatItDoesNotHold) {
  PlainRuns program(true);
  program.Run(TM_RAMP);
  const QString own = platform::HomeFolder() + "own.cfg",
                one = program.Written("one.cfg", "qv1_41|main|max_speed|255\n");
  for (const int profile : {1, 0}) ChooseBench(program, profile);
  auto before = AllSettings();
  ASSERT_TRUE(ExportConfigFile(own, true));
  for (const QString& file : {own, own, one, one}) {
    if (file == one) before["main/max_speed"] = "255";
    ASSERT_TRUE(ImportConfigFile(file));
    std::map<QString, QString> now = AllSettings();
    for (const auto& [name, value] : before) {
      const double number = TextValue(value);  // the unit rounds some
      if (now[name] == value || (number != 0 && std::abs(TextValue(now[name]) / number - 1) < 1e-5)) continue;
      ADD_FAILURE() << qPrintable(name + ": " + now[name] + " for " + value + " after " + QFileInfo(file).fileName());
    }
  }
}

// Of a run that has just been made, so that its next one might go by it: that has the same weather, and nothing else.
TEST(SlipsInTheTestList, ChangeNoFigureOfTheNextRun) {
  const std::pair<const char*, QString (*)(const QString&)> slips[] = {
      {"emptied", [](const QString&) { return QString(); }},
      {"tenfold", [](const QString& text) { return QString::number(TextValue(text) * 10); }},
      {"a tenth", [](const QString& text) { return QString::number(TextValue(text) / 10); }},
      {"a word", [](const QString&) { return QString("many"); }}};
  PlainRuns program(true);
  const PlainRuns::State first = program.Run(TM_RAMP);
  for (const auto& [name, slip] : slips) {
    SCOPED_TRACE(name);
    for (int column = 2; column < column::Count; ++column) {
      const bool isWeather = column >= column::Temperature && column <= column::Pressure;
      if (!isWeather) StoreProperty(Tests.Id(0), column, slip(Tests.Text(0, column)));
    }
    EXPECT_EQ(program.Difference(program.Run(TM_RAMP), first), "");
  }
  program.Restart();
  EXPECT_TRUE(program.AwaitConnection());
  program.Rest();
  EXPECT_EQ(program.Difference(program.Run(TM_RAMP), first), "");
}

TEST(AdvancedRamp, IsAsFastEachTime) {
  PlainRuns program(true);
  program.ChooseType(TM_RAMP);
  program.Click("optTimeRate(1)");
  program.Type("txtRampRate", "300");
  RecCtrl(CTRL_ramp_map_enabled, 1);
  SaveRampSettings();
  const PlainRuns::State first = program.Run(TM_RAMP);
  EXPECT_EQ(program.Difference(program.Run(TM_RAMP), first), "");
  EXPECT_EQ(program.Text("txtRampRate"), "300");
  EXPECT_EQ(Config.RampTime, 10);
}

TEST(OtherBench, HasItsOwnRollersRatioAndGainsAtOnceAndAfterARestart) {
  PlainRuns program(true);
  program.ChooseType(TM_RAMP);
  RecCtrl(CTRL_ramp_rpm_mode, RAM_SPEED);
  RecCtrl(CTRL_auto_speed_ini, 30);
  RecCtrl(CTRL_auto_speed_end, 90);
  SaveAutoStartSettings();
  const std::pair<int, float> tuned[] = {
      {CMD_TQ_KP, 5}, {CMD_RDS_KP, 6}, {CMD_BRAKE_TORQUE, 700}, {CMD_RPM_FILTER, 9000}, {CMD_AWD_ROL_THRES, 300}};
  for (const auto& [key, value] : tuned) SendUnitParameter(key, value);
  SendUnitParameter(CMD_APPROX, 3);
  SaveDynoProfile();

  ChooseBench(program, 1);
  const double rpmPerSpeed = 9 / (M_PI * 0.7 * 0.06);
  EXPECT_NEAR(RecCtrl(CTRL_auto_rpm_end), 90 * rpmPerSpeed, 1);
  program.Click("cmdEmpezar");
  program.Pass(1);
  EXPECT_NEAR(program.bench.Parameter(CMD_MIN_RPM), 30 * rpmPerSpeed, 1);
  EXPECT_EQ(program.bench.Parameter(CMD_RATIO), 9);
  program.Rest();
  for (const auto& [key, value] : tuned) SendUnitParameter(key, value + 1);
  SaveDynoProfile();

  ChooseBench(program, 0);
  for (const auto& [key, value] : tuned) EXPECT_EQ(program.bench.Parameter(key), value) << key;
  program.Restart();
  EXPECT_TRUE(program.AwaitConnection());
  for (const auto& [key, value] : tuned) EXPECT_EQ(program.bench.Parameter(key), value) << key;
  EXPECT_EQ(program.bench.Parameter(CMD_APPROX), 3);
}

TEST(OtherBench, ThatIsChosenWithoutTheUnitTakesNothingFromTheLastOne) {
  virtualbench::Options options{.model = 6};
  options.fourHubs = true;
  SequencerBench program({{"main", "number_dynos", "2"}, {"dyno2", "diameter0", "700"}, {"dyno2", "teeth0", "30"}},
                         options);
  const std::pair<int, float> tuned[] = {{CMD_LC_SCALE, 4000}, {CMD_AWD_KP_LR, 3}, {CMD_AWD_TI_LR, 4}};
  const auto usual = [](int key) { return key == CMD_LC_SCALE ? 5000 : key == CMD_AWD_KP_LR ? 1 : 0; };
  Config.LoadCellScale[0] = 4000;
  for (const auto& [key, value] : tuned) SendUnitParameter(key, value);
  SaveDynoProfile();
  for (const int profile : {2, 1}) {
    program.bench.Unplug();
    program.Pass(5);
    LoadDynoProfile(profile);
    SaveDynoProfile();
    program.bench.Plug();
    ASSERT_TRUE(program.AwaitConnection());
    program.Pass(1);
    for (const auto& [key, value] : tuned) {
      EXPECT_EQ(program.bench.Parameter(key), profile == 1 ? value : usual(key)) << profile << ' ' << key;
    }
  }
}

TEST(FixedRatio, OutlivesARestartAlsoWhenItWasMeasuredOrImported) {
  PlainRuns program(false);
  const float weather = TestValue(TEST_GRD, TD_WSCorrFactor);
  EXPECT_GT(weather, 1.05f);
  program.Click("optRatioMode(0)");
  RecCtrl(CTRL_fixed_ratio, 2.5f);  // the engine has measured it
  program.Click("optRatioMode(2)");
  program.Restart();
  EXPECT_EQ(Bench.GearRatio, 2.5f);
  EXPECT_EQ(TestValue(TEST_GRD, TD_WSCorrFactor), weather);
  EXPECT_FLOAT_EQ(LiveUnitOf(CH_POWER).scale * MeasurementUnits.powerFactor, weather);

  AddTestToList("old");
  Tests.Text(0, column::Ratio, "4.5");
  ImportTestSetup(0);
  program.Restart();
  EXPECT_EQ(Bench.GearRatio, 4.5f);
}

}  // namespace
