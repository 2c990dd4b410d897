// A stored test belongs to its day: whatever the bench is set to now, its figures stay what they were.
#include "app/channels/channels.h"
#include "shared/rec_ctrl.h"
#include "tests/program/reports/reported_tests.h"

namespace app {
namespace {

using namespace shared;

class StoredTest : public ReportedTests {
 protected:
  // All that its file says of it, but for the marks of having been edited; and what list and report show.
  QStringList Figures(int test) const {
    QStringList figures = FileText(Tests.Text(test, column::Path)).section("\r\n#", 0, 0).split("\r\n");
    figures.removeIf([](const QString& line) { return line.startsWith("edited=") || line.startsWith("backup_done="); });
    for (const int cell : {column::PeakPower, column::PeakTorque, column::PeakAuxTorque, column::MaxSpeed}) {
      figures << "shown: " + Tests.Text(test, cell);
    }
    for (int other = 0; other < Tests.Count(); ++other) EngineControl->Test(other, TD_Visible, other == test ? -1 : 0);
    return figures + PageTexts();
  }

  void OpenAgain(const QString& path) {
    RemoveAllTests();
    ASSERT_TRUE(LoadTestFile(path));
    SelectFirstTest();
  }
};

TEST_F(StoredTest, KeepsItsFiguresUnderSettingsThatDifferInEverything) {
  Config.correction = "SAE J1349";
  Config.DynoName = "Hall 1";
  AddCar("kept");
  EngineControl->AddCh(0, CH_LAMBDA1, 0);
  CopyChannelToTest(0, CH_LAMBDA1);
  EngineControl->Info(0, EngineControl->FindCh(0, CH_LAMBDA1), ch_unit, "AFR");
  ASSERT_TRUE(SaveTest(0));
  const QString path = Tests.Text(0, column::Path);
  OpenAgain(path);
  window.UpdateAll(HPC_ALL, 0);
  ASSERT_TRUE(SaveTest(0));
  const QStringList stored = Figures(0);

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
      {"filters",
       [] {
         EngineControl->LPfilter(60);
         EngineControl->HFfilter(30);
         EngineControl->RollerFilter(5);
         Config.ClutchFilter = 3;
       }},
      {"sensor preset", [] { EngineControl->GchKey(CH_LAMBDA1, ch_unit, "Lambda"); }},
  };
  for (const auto& [name, set] : today) {
    SCOPED_TRACE(name);
    set();
    OpenAgain(path);
    AddRun("today");
    SetAutoLowPassFilter(0);
    window.UpdateAll(HPC_ALL, -1);
    const QString weight = Tests.Text(1, column::Weight);
    for (const QString& typed : {QString("1234"), weight}) {
      Tests.Text(1, column::Weight, typed);
      window.UpdateAll(HPC_ALL, 1);
    }
    ASSERT_TRUE(SaveTest(1));
    const QStringList now = Figures(1);
    ASSERT_EQ(now.size(), stored.size());
    for (qsizetype i = 0; i < now.size(); ++i) EXPECT_EQ(now[i].toStdString(), stored[i].toStdString());
  }
}

}  // namespace
}  // namespace app
