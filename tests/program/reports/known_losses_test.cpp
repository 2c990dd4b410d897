// Without a coast-down nobody knows what the engine gave: no figure at the wheels takes its place anywhere.
#include <QBuffer>
#include <QSvgGenerator>

#include "app/analysis/analysis.h"
#include "app/channels/channels.h"
#include "app/reports/page/report_page.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "tests/program/reports/reported_tests.h"

namespace app {
namespace {

using namespace shared;

class KnownLosses : public ReportedTests {
 protected:
  // From the oldest to the newest: "K" coasts down, "u" does not, and for "e" the operator has entered what the
  // transmission takes. Each is stronger than the one before.
  void AddRuns(const std::string& runs) {
    double strength = 1;
    for (const char run : runs) {
      AddCar(folder.filePath(QString("run %1.qvx").arg(strength)), strength);
      strength += 0.2;
      if (run == 'K') continue;
      EngineControl->Core().Test(0)->Cut(0, EngineControl->Test(0, TD_pos_negative).toInt() - 20);
      window.UpdateAll(HPC_ALL, 0);
      if (run == 'e') StoreProperty(Tests.Id(0), column::TransmissionCorrection, "8");
    }
  }

  static double Peak(int test, int key) {
    const int channel = EngineControl->FindCh(test, key);
    return UnitOf(test, channel).Shown(EngineControl->Info(test, channel, ch_max).toFloat());
  }
  static QString Label(int test, int key) { return FormatDecimals(Peak(test, key), 1); }
  static QString ListedAtEngine(int test) {
    return Tests.Text(test, column::PeakPower).section('(', 1).section(')', 0, 0);
  }
  // Without the speed.
  static QString ListedWithLosses(int test) {
    EngineControl->AddLosses(1);
    RefreshTestResults(false);
    const QString power = Tests.Text(test, column::PeakPower).section(" / ", 0, 0);
    EngineControl->AddLosses(0);
    RefreshTestResults(false);
    return power;
  }
  // In horsepower or newton metres, at this speed of the rollers.
  static std::optional<double> At(int test, int key, float speed) {
    const int channel = EngineControl->FindCh(test, key);
    const std::optional<float> value = SpeedCurve(test).At(speed, channel);
    return value ? std::optional(double(UnitOf(test, channel).Shown(*value))) : std::nullopt;
  }

  // What the charts of the page say.
  static QStringList ChartTexts() {
    const platform::Sheet sheet = ComposeReportPages(PreviewPaper(Config.landscape), 1, 1).sheets.at(0);
    QBuffer file;
    QSvgGenerator svg;
    svg.setOutputDevice(&file);
    QPainter painter(&svg);
    sheet.Paint(painter, {0, 0, 1000, 1400});
    painter.end();
    static const QRegularExpression text(">\\s*([^<>]*?)\\s*</text>");
    QStringList drawn;
    for (const auto& found : text.globalMatch(QString::fromUtf8(file.data()))) drawn << found.captured(1);
    for (const QString& written : sheet.Texts()) drawn.removeOne(written.trimmed());
    return drawn;
  }
};

TEST_F(KnownLosses, DecideEachFigureInListAverageReportAndComparison) {
  const QString dash = NumberOrDash(missingNumber, 0);
  for (const std::string runs : {"KK", "Ku", "uK", "uu", "KuK", "uuK", "eu", "Ke"}) {
    SCOPED_TRACE(runs);
    AddRuns(runs);
    const int count = int(runs.size());
    const auto isKnown = [&](int test) { return runs[size_t(count - 1 - test)] != 'u'; };
    const QStringList labels = ChartTexts();
    QStringList atEngine = PageTexts().join('|').split("*Wheel Power (eng) |").mid(1);  // of the first two
    std::vector<TestId> all;
    double wheels = 0, engine = 0, torque = 0, torqueOfAll = 0;
    int known = 0;
    constexpr float speed = 1500;
    for (int test = 0; test < count; ++test) {
      all.push_back(Tests.Id(test));
      EXPECT_EQ(ListedAtEngine(test), isKnown(test) ? Label(test, CH_ENGINE_HP) : dash);
      EXPECT_EQ(ListedWithLosses(test),
                isKnown(test) ? Label(test, CH_ENGINE_HP) : Label(test, CH_POWER) + " (" + dash + ')');
      if (test < 2) {
        EXPECT_EQ(atEngine.value(test).startsWith(missingValue + '|'), !isKnown(test))
            << atEngine.join("...").toStdString();
      }
      EXPECT_EQ(labels.count(Label(test, CH_POWER)), 1) << test << labels.join(' ').toStdString();
      if (isKnown(test)) {
        EXPECT_EQ(labels.count(Label(test, CH_ENGINE_HP)), 1) << labels.join(' ').toStdString();
      }
      wheels += *At(test, CH_POWER, speed) / count;
      torqueOfAll += *At(test, CH_TORQUE, speed) / count;
      if (!isKnown(test)) continue;
      ++known;
      engine += *At(test, CH_ENGINE_HP, speed);
      torque += *At(test, CH_TORQUE, speed);
    }

    CreateDifferenceTest(0, 1);
    EXPECT_GE(EngineControl->FindCh(1, CH_WHP_DIF), 0);
    EXPECT_EQ(EngineControl->FindCh(1, CH_EHP_DIF) >= 0, isKnown(0) && isKnown(1));
    EXPECT_EQ(EngineControl->FindCh(1, CH_TQ_DIF) >= 0, isKnown(0) == isKnown(1))
        << "both at the engine or at the wheels";

    for (const bool overTime : {false, true}) {
      ASSERT_TRUE(BuildAveragedTest({all, {CH_POWER, CH_TORQUE, CH_ENGINE_HP, CH_LOSSES_HP}, overTime}));
      const QString path = folder.filePath("mean.qvx");
      for (const char* state : {"built", "opened", "averaged again"}) {
        SCOPED_TRACE(state);
        if (state == std::string("opened")) {
          ASSERT_TRUE(SaveTestAs(0, path));
          RemoveTestFromList(0);
          ASSERT_TRUE(LoadTestFile(path));
        }
        if (state == std::string("averaged again")) {
          ASSERT_TRUE(BuildAveragedTest({{Tests.Id(0)}, {CH_POWER, CH_TORQUE, CH_ENGINE_HP, CH_LOSSES_HP}}));
        }
        SelectFirstTest();
        EXPECT_EQ(ListedAtEngine(0), known ? Label(0, CH_ENGINE_HP) : dash);
        if (overTime) continue;
        EXPECT_NEAR(*At(0, CH_POWER, speed), wheels, 0.5);
        EXPECT_NEAR(*At(0, CH_TORQUE, speed), known ? torque / known : torqueOfAll, 1);
        if (known) {
          EXPECT_NEAR(At(0, CH_ENGINE_HP, speed).value_or(0), engine / known, 0.5);
        }
      }
      RemoveTestFromList(0);
      RemoveTestFromList(0);
    }
    while (Tests.Count() > 0) RemoveTestFromList(0);
  }
}

// The newer run has no coast-down.
TEST_F(KnownLosses, NothingStandsForThoseOfARunWithoutThem) {
  AddRuns("Ku");
  const QString dash = NumberOrDash(missingNumber, 0);
  Config.column = {0, 0, 0, 0, CH_ENGINE_HP, CH_LOSSES_HP, 0, 0};
  for (const int test : {0, 1}) {
    const QString path = folder.filePath("hp.csv");
    ExportPowerSummary(test, path);
    const QStringList line = FileText(path).split("\r\n").at(8).split(';');
    EXPECT_EQ(line.at(5).isEmpty() && line.at(6).isEmpty(), test == 0) << line.join(';').toStdString();
    EXPECT_FALSE(line.at(3).isEmpty());

    Config.report_type = StandardReport;
    Config.print_data_page = DataOnOwnPage;
    EngineControl->TestSelCUR(test);
    const QStringList page = PageTexts(2);
    const auto row = page.indexOf("3000");
    ASSERT_GE(row, 0) << page.join('|').toStdString();
    EXPECT_EQ(page.mid(row + 3, 2) == QStringList({dash, dash}), test == 0) << page.mid(row, 5).join('|').toStdString();
  }
  Config.print_data_page = NoData;

  // The picture of the main chart.
  Config.report_type = ScreenshotReport;
  Config.show_peak_dots = 2;
  for (const bool showsWheels : {true, false}) {
    EngineControl->GchKey(CH_ENGINE_HP, ch_visible, 1);
    EngineControl->GchKey(CH_POWER, ch_visible, showsWheels);
    EngineControl->SelKey(CH_ENGINE_HP);
    EngineControl->grab();
    const QStringList labels = ChartTexts();
    EXPECT_EQ(labels.count(Label(0, CH_POWER)), showsWheels) << labels.join(' ').toStdString();
    EXPECT_EQ(labels.count(Label(1, CH_ENGINE_HP)), 1) << labels.join(' ').toStdString();
  }
}

}  // namespace
}  // namespace app
