// A stored test belongs to its day: whatever the bench is set to now, its figures stay what they were.
#include "app/analysis/analysis.h"
#include "app/channels/channels.h"
#include "app/configwindows/configwindows.h"
#include "shared/bench.h"
#include "shared/rec_ctrl.h"
#include "tests/program/reports/reported_tests.h"

namespace app {
namespace {

using namespace shared;

// Compares a test as it was stored with the same test opened later. Figures reads the file on
// disk, so a test has to be saved before it is asked for.
class StoredTest : public ReportedTests {
 protected:
  // All that its file says of it, but for the marks of having been edited; and what list and report show.
  QStringList Figures(int test) const {
    // Takes the file up to the first line that begins with '#', then one entry per line, so a
    // difference can be reported by its line.
    QStringList figures = FileText(Tests.Text(test, column::Path)).section("\r\n#", 0, 0).split("\r\n");
    figures.removeIf([](const QString& line) { return line.startsWith("edited=") || line.startsWith("backup_done="); });
    for (const int cell : {column::PeakPower, column::PeakTorque, column::PeakAuxTorque, column::MaxSpeed}) {
      figures << "shown: " + Tests.Text(test, cell);
    }
    // The calculated channel depends on a formula and a constant, so its peak shows whether a
    // later constant has crept in.
    const int formula = EngineControl->FindCh(test, CH_CALC_BASE);
    figures << "calculated: " + EngineControl->Info(test, formula, ch_max).toString();
    // PageTexts takes no test index. Making this test visible and hiding the others decides what
    // the page is about, and that visibility stays changed afterwards.
    for (int other = 0; other < Tests.Count(); ++other) EngineControl->Test(other, TD_Visible, other == test ? -1 : 0);
    return figures + PageTexts();
  }

  // Of an average that is made of this test alone.
  static QStringList Averaged(int test) {
    // The average joins the list at index 0 and moves the others down by one. It is removed again
    // below, so the caller's index is valid once more on return.
    EXPECT_TRUE(BuildAveragedTest({.tests = {Tests.Id(test)}, .channelKeys = {CH_POWER, CH_TORQUE}}));
    RefreshTestResults(false);
    QStringList figures;
    using namespace column;
    for (const int cell : {PeakPower, PeakTorque, MaxSpeed, MaxRollerRpm, MaxEngineRpm, column::Ratio, Weight,
                           column::CorrectionFactor, Brand})
      figures << Tests.Caption(cell) + ": " + Tests.Text(0, cell);
    RemoveTestFromList(0);
    return figures;
  }

  // Empties the list first, so the opened test is at index 0. A failed ASSERT leaves this helper
  // but not the test that called it.
  void OpenAgain(const QString& path) {
    RemoveAllTests();
    ASSERT_TRUE(LoadTestFile(path));
    SelectFirstTest();
  }
};

// Saves one run, notes its figures, then opens it again under one changed setting after another
// and expects the same figures, also after recalculating and saving.
TEST_F(StoredTest, KeepsItsFiguresUnderSettingsThatDifferInEverything) {
  Config.correction = "SAE J1349";
  Config.DynoName = "Hall 1";
  // The formula below uses K1. A later case sets this constant to 9, which would show in the
  // calculated peak if the test did not keep its own 2.5.
  EngineControl->Constant(1, 2.5f);
  AddCar("kept");
  EngineControl->AddCh(0, CH_LAMBDA1, 0);
  CopyChannelToTest(0, CH_LAMBDA1);
  EngineControl->Info(0, EngineControl->FindCh(0, CH_LAMBDA1), ch_unit, "AFR");
  EngineControl->AddCh(0, CH_CALC_BASE, 0);
  EngineControl->Info(0, CopyChannelToTest(0, CH_CALC_BASE), ch_formula, "C30 * K1");
  // Of a braked run with static losses.
  const int cell = EngineControl->AddCh(0, CH_LCELL1, 0);
  // Fills the whole load cell channel with one value, so that the brake has a part in the power
  // and leaving it out would change the figures.
  for (int i = 0; i < EngineControl->testsize(0); ++i) EngineControl->DataMatrix(0, i, cell, 40);
  for (const auto& [item, value] : {std::pair(TD_Test_Mode, int(TM_RAMP)),
                                    {TD_QVx_device, int(DEVICE_QV5)},
                                    {TD_Adds_Cell, 1},
                                    {TD_Static_Loss_Enabled, 1}})
    EngineControl->Test(0, item, value);
  EngineControl->LossesValueArray(0, 0, 15);
  Tests.Text(0, column::TestMode, QString::number(TM_RAMP));
  Tests.Text(0, column::CorrectionFactor, {});
  StoreProperty(Tests.Id(0), column::TransmissionCorrection, "0");
  ASSERT_TRUE(SaveTest(0));
  const QString path = Tests.Text(0, column::Path);
  // The reference figures are taken after opening, recalculating and saving once more, the same
  // way the later figures go. Otherwise a difference could come from the round trip instead of the
  // setting.
  OpenAgain(path);
  window.UpdateAll(HPC_ALL, 0);
  ASSERT_TRUE(SaveTest(0));
  const QStringList stored = Figures(0), average = Averaged(0);

  // The loop puts nothing back between cases, so a case runs on top of the changes before it. The
  // first one changes nothing and shows that opening and saving alone keep the figures.
  const std::pair<const char*, std::function<void()>> today[] = {
      {"nothing", [] {}},
      {"correction standard", [] { Config.correction = "DIN 70020"; }},
      {"drivetrain and engine inertia",
       [] { Config.drivetrain_corr_enable = Config.engine_corr_enable = !Config.drivetrain_corr_enable; }},
      {"bench", [] { Config.DynoName = "Hall 2"; }},
      {"vehicle and weather",
       [] {
         NextTest& next = Config.CurrentTestHeader;
         next.temperature = 40;
         next.pressure = 900;
         next.weight = 3000;
         next.vehicle_engine_inertia = 3;
       }},
      {"rollers and ratio",
       [] {
         Bench.RollerDiameter.fill(700);
         Config.RollerInertia.fill(99);
         Bench.GearRatio = 7;
       }},
      {"kind of bench",
       [] {
         Config.DynoType = DT_ENGINE;
         EngineControl->Test(TEST_GRD, TD_rollers_array, 0x101);
         Config.CurrentTestHeader.engine_type = 1;
       }},
      {"filters",
       [] {
         EngineControl->LPfilter(60);
         EngineControl->HFfilter(30);
         EngineControl->RollerFilter(5);
         Config.ClutchFilter = 3;
       }},
      {"what counts in the power",
       [] {
         // Called without a value these return the present state, so the pair turns each switch to
         // its opposite.
         EngineControl->AddStaticLosses(!EngineControl->AddStaticLosses());
         EngineControl->AddLoadCell(!EngineControl->AddLoadCell());
         EngineControl->RecCtrl(CTRL_steady_only_cell, 0);
         EngineControl->AlgorithmCompatib(2);
         EngineControl->GlitchFilter(0);
         EngineControl->Test(TEST_GRD, TD_record_accel, 0);
       }},
      {"compensation table and engine type",
       [] {
         Config.use_comp_table = 1;
         Config.table_compensation_str = "1;20|";
         Config.CurrentTestHeader.engine_type = 2;
       }},
      {"constants of formulas", [] { EngineControl->Constant(1, 9); }},
      {"sensor preset", [] { EngineControl->GchKey(CH_LAMBDA1, ch_unit, "Lambda"); }},
  };
  for (const auto& [name, set] : today) {
    SCOPED_TRACE(name);
    set();
    // Opened after the setting was changed, so that loading as well as calculating happens under
    // it.
    OpenAgain(path);
    // The new run takes index 0 and pushes the stored test to index 1, which the lines below use.
    // It also gives the program a test made under today's settings beside the old one.
    AddRun("today");
    SetAutoLowPassFilter(0);
    window.UpdateAll(HPC_ALL, -1);
    StoreProperty(Tests.Id(1), column::TransmissionCorrection, "0");
    const QString weight = Tests.Text(1, column::Weight);
    // Types another weight and then the original one, recalculating after both. The figures can
    // only match again if nothing of the 1234 stays behind.
    for (const QString& typed : {QString("1234"), weight}) {
      Tests.Number(1, column::Weight, typed);
      window.UpdateAll(HPC_ALL, 1);
    }
    ASSERT_TRUE(SaveTest(1));
    const QStringList now = Figures(1);
    EXPECT_EQ(Averaged(1).join(", ").toStdString(), average.join(", ").toStdString());
    // Stops here on a different number of lines, since the loop below uses one index for both
    // lists.
    ASSERT_EQ(now.size(), stored.size());
    for (qsizetype i = 0; i < now.size(); ++i) EXPECT_EQ(now[i].toStdString(), stored[i].toStdString());
  }
}

TEST_F(StoredTest, OfACarShowsItsSpeedAlsoOnAnEngineBench) {
  Config.DynoType = DT_CAR_AWD;
  AddCar("car");
  RefreshTestResults(false);
  const std::string speed = Tests.Text(0, column::MaxSpeed).toStdString();
  // The assignment is also the argument, so the engine's vehicle setting and the configured kind
  // of bench change together to the same value.
  EngineControl->RecCtrl(CTRL_vehicle, Config.DynoType = DT_ENGINE);
  window.UpdateAll(HPC_ALL, 0);
  EXPECT_EQ(Tests.Text(0, column::MaxSpeed).toStdString(), speed);
  // With the line breaks on both sides the whole line has to match: a speed of 120 would not be
  // found in a line that says 120.5.
  EXPECT_THAT(BuildTestHeader(0).toStdString(), testing::HasSubstr("\r\nmax_kmh=" + speed + "\r\n"));
}

// Runs three recorded modes through nine ways of getting a test, 27 runs in all, and for each asks
// for the second torque in five modes. The expected values are worked out from power and roller
// speed, independently of the torque channel.
TEST_F(StoredTest, HasTheSecondTorqueThatIsAskedForHoweverItCameToBe) {
  const auto remove = [](int key) { EngineControl->RemoveCh(0, EngineControl->FindCh(0, key)); };
  // Saves, opens again and, if a version is given, writes it into the file in between. A null
  // version leaves the file's own.
  const auto reopen = [this](const char* version = nullptr) {
    ASSERT_TRUE(SaveTest(0));
    const QString path = Tests.Text(0, column::Path);
    QByteArray file = platform::ReadFile(path);
    // The searched text is 10 characters long, two for the line break and eight for "version=", so
    // this points at the first character of the value. The value ends before the next carriage
    // return.
    const qsizetype at = file.indexOf("\r\nversion=") + 10;
    if (version) file.replace(at, file.indexOf('\r', at) - at, version);
    ASSERT_TRUE(platform::WriteFile(path, file));
    OpenAgain(path);
  };
  const std::pair<const char*, std::function<void()>> ways[] = {
      {"recorded", [] {}},
      {"calculated again", [this] { window.UpdateAll(HPC_ALL, 0); }},
      {"opened", [&] { reopen(); }},
      {"opened, of an older version", [&] { reopen("3.5"); }},
      {"added when it is opened", [&] { remove(CH_AUX_TQ), reopen(); }},
      {"without engine speed", [&] { remove(CH_ENGINE); }},
      {"opened without engine speed", [&] { remove(CH_ENGINE), reopen(); }},
      {"its ratio corrected", [&] { remove(CH_ENGINE), StoreProperty(Tests.Id(0), column::Ratio, "3"); }},
      {"averaged", [] {
         ASSERT_TRUE(BuildAveragedTest({.tests = {Tests.Id(0)}, .channelKeys = {CH_POWER, CH_TORQUE, CH_AUX_TQ}}));
       }}};
  for (const int recorded : {AT_ROLLER, AT_UNCORRECTED, AT_ENGINE_SPEED}) {
    for (const auto& [way, make] : ways) {
      SCOPED_TRACE(way + std::string(", mode ") + std::to_string(recorded));
      EngineControl->RecCtrl(CTRL_aux_torque_mode, float(recorded));
      AddCar("run");
      make();
      // Samples are compared at the peak of power, where torque is large and a relative tolerance
      // means something.
      const int at = EngineControl->Info(0, EngineControl->FindCh(0, CH_POWER), ch_maxAT).toInt();
      const auto sample = [at](int key) { return EngineControl->DataMatrix(0, at, EngineControl->FindCh(0, key)); };
      // Torque is power divided by angular speed, and rpm times pi / 30 is radians per second. At
      // 3000 rpm that is 314.16, so 31416 W gives 100 N*m.
      const double atRoller = sample(CH_POWER) / (sample(CH_ROLLER_M) * M_PI / 30);
      const double atEngine = atRoller / Tests.Number(0, column::Ratio);
      // The tolerance below is one percent of the expected torque, so a run with next to no torque
      // would make a poor comparison.
      EXPECT_GT(atEngine, 20);
      // Dividing a diameter in millimetres by 2000 gives the radius in metres: 600 becomes 0.3,
      // and 100 N*m then means a force of 333 N.
      for (const auto& [mode, torque] : {std::pair(AT_ROLLER, atRoller),
                                         {AT_WHEEL_FORCE, atRoller / (Tests.Number(0, column::Diameter1) / 2000)},
                                         {AT_UNCORRECTED, atEngine},
                                         {AT_ENGINE_SPEED, atEngine},
                                         {AT_NONE, atEngine}}) {  // the next run has none
        EngineControl->RecCtrl(CTRL_aux_torque_mode, float(mode));
        ChangeUnits();
        ApplyTestGridValues(0);
        const ShownUnit unit = UnitOf(0, EngineControl->FindCh(0, CH_AUX_TQ));
        EXPECT_NEAR(unit.Shown(sample(CH_AUX_TQ)), torque, torque * 0.01) << mode;
      }
      // The loop has ended on AT_NONE. Refreshing and checking a test that does have the torque
      // must not switch that choice for the next run.
      RefreshTestResults(false);
      CheckAuxTorqueData(0);
      EXPECT_EQ(EngineControl->RecCtrl(CTRL_aux_torque_mode), AT_NONE);
    }
  }
}

// The table is in the power unit of its day.
TEST_F(StoredTest, IsCompensatedAlikeInEveryPowerUnit) {
  // Changes the power unit as the operator would: the setting first, then the conversion, then the
  // recalculation of the tests.
  const auto choose = [this](int power) {
    Bench.unit_hp = power;
    ChangeUnits();
    window.UpdateAll(HPC_NONE, -1);
  };
  choose(0);
  Config.use_comp_table = 1;
  Config.table_compensation_str = "1;5|1000;30|";
  AddCar("table");
  // Stores "0" before each reading, so that the compared percentages have come about the same way.
  const auto percent = [] {
    StoreProperty(Tests.Id(0), column::TransmissionCorrection, "0");
    return Tests.Text(0, column::TransmissionCorrection).toStdString();
  };
  const std::string recorded = percent();
  ASSERT_TRUE(SaveTest(0));
  const QString path = Tests.Text(0, column::Path);
  // The table's first numbers are powers. If they were read in the new unit without conversion,
  // the same run would fall on another place between 5 and 30 percent.
  choose(1);
  EXPECT_EQ(percent(), recorded);
  OpenAgain(path);
  EXPECT_EQ(percent(), recorded);
  // Bench is global, so the power unit is put back for the tests that follow.
  choose(0);
}

// Refuses the backup twice before accepting it, and checks that a refusal uses up neither the menu
// entry nor the status text.
TEST_F(StoredTest, CanHaveTheBackupOfAnotherRecordingHoweverOftenItWasRefused) {
  const QString path = folder.filePath("car.qvx");
  Config.backup_files = 1;
  // Both runs are saved to the same path. The second save replaces the first recording, which from
  // then on exists only as the backup.
  for (const char* time : {"2026-03-13 10:00:00", "2026-03-14 10:00:00"}) {
    AddCar("car");
    EngineControl->Test(0, TD_Recorded, time);
    ASSERT_TRUE(SaveTestAs(0, path));
  }
  const QString status = MainWindow.estado->Text("tests");
  auto* restore = window.Find<QAction>("mnRestoreBackup");
  for (const Answer answer : {Answer::No, Answer::No, Answer::Yes}) {
    const MessageAnswers asked(answer);
    EXPECT_TRUE(restore->isEnabled());
    EXPECT_EQ(MainWindow.estado->Text("tests"), status);
    restore->trigger();
    // A refusal ends after the one question, while accepting brings a second message.
    EXPECT_EQ(asked.shown.size(), answer == Answer::No ? 1 : 2);
  }
  EXPECT_TRUE(FileText(path).contains("recorded=2026-03-13"));
}

TEST_F(StoredTest, LosesItsLossesWithItsCoastDown) {
  AddCar("run");
  const auto peak = [](int key) { return EngineControl->Info(0, EngineControl->FindCh(0, key), ch_max).toDouble(); };
  // Makes sure that there are losses to lose: before the cut the peak at the engine is more than
  // two percent above the measured one.
  EXPECT_GT(peak(CH_ENGINE_HP), peak(CH_POWER) * 1.02);
  // Puts the cursor 20 samples before the place where the coast down is noted, so the cut takes
  // all of it away.
  EngineControl->curPos(EngineControl->Test(0, TD_pos_negative).toInt() - 20);
  const MessageAnswers yes(Answer::Yes);
  CutTestAtCursor(0);
  EXPECT_NEAR(peak(CH_ENGINE_HP), peak(CH_POWER), 1);
  // However often it is calculated, and up to its end.
  for (int again = 0; again < 2; ++again) {
    window.UpdateAll(HPC_ALL, 0);
    const auto power = [](int at, int key) { return EngineControl->DataMatrixF(0, at, EngineControl->FindCh(0, key)); };
    // Begins after the samples recorded ahead of the run, and stops at the first wrong sample
    // instead of reporting thousands.
    for (int at = TestValue(0, TD_PreCount); at < EngineControl->testsize(0); ++at)
      ASSERT_NEAR(power(at, CH_ENGINE_HP), power(at, CH_POWER), 1) << at;
  }
}

}  // namespace
}  // namespace app
