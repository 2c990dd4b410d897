// A value reads the same everywhere, in any unit, and a limit keeps its meaning.
#include <QTreeWidget>
#include <numbers>

#include "app/channels/channels.h"
#include "app/configwindows/configwindows.h"
#include "app/corrections/road/frm_road_simul.h"
#include "app/gauges/gauge_layout.h"
#include "app/reports/export/test_export.h"
#include "app/reports/page/report_page.h"
#include "app/sequencer/alarms/alarms.h"
#include "app/sequencer/sequencer_settings.h"
#include "app/testsetup/testsetup.h"
#include "shared/chart_options.h"
#include "shared/rec_ctrl.h"
#include "tests/program/reports/reported_tests.h"

namespace app {
namespace {

using namespace shared;

// The numbers are the choices as Bench holds them. Pressure has a default, so a set of four values
// means pressure unit 0.
struct ChosenUnits {
  int power, torque, speed, temperature, pressure = 0;
};
// As the expected texts below show, power 0, 1, 2 is HP, kW, PS; torque 0, 1, 2 is N*m, FT*LB,
// Kg*m; and 1 stands for MPH, ºF and inHg in the other three.
constexpr ChosenUnits metric{0, 0, 0, 0}, american{0, 1, 1, 1, 1}, german{2, 2, 0, 0}, kilowatts{1, 0, 1, 0};

// Reads one stored value through the chart, the channel list, the export and a gauge, and returns
// each as a number with its unit, so the texts can be compared directly.
class ShownUnits : public ReportedTests {
 protected:
  ShownUnits() {
    Choose(metric);
    ConnectionState = LINK_STOPPED;  // gauges have values
  }
  // Units and connection state are global and outlive the window, so they go back to where other
  // tests expect them.
  ~ShownUnits() override {
    ConnectionState = LINK_DOWN;
    Choose(metric);
  }

  // Bench has to hold the new units before ChangeUnits converts by them. Captions and results are
  // renewed after that, or they would still read in the old unit.
  void Choose(const ChosenUnits& units) {
    std::tie(Bench.unit_hp, Bench.unit_tq, Bench.unit_speed, Bench.unit_temp, Bench.unit_pressure) =
        std::tuple(units.power, units.torque, units.speed, units.temperature, units.pressure);
    ChangeUnits();
    window.TakeLanguage();
    window.UpdateAll(HPC_NONE, -1);
  }

  // Gives the first test a channel with the same value in all samples and as both peaks, so it
  // does not matter which sample a place happens to show.
  static int ChannelWith(int key, float value) {
    const int length = EngineControl->testsize(0), channel = EngineControl->AddCh(0, key, length);
    for (int i = 0; i < length; ++i) EngineControl->DataMatrixF(0, i, channel, value);
    for (const int item : {ch_max, ch_min}) EngineControl->Info(0, channel, item, value);
    EngineControl->Info(0, channel, ch_maxAT, 300);
    EngineControl->Info(0, channel, ch_pos, length);
    return channel;
  }

  // "185.0 ºF", as each place shows it.
  QString InChart(int key) {
    EngineControl->GchKey(key, ch_visible, 1);
    EngineControl->SelKey(key);
    EngineControl->Refresh();
    platform::RunEvents();
    const QPoint centre = EngineControl->rect().center();
    // Moving to a point 5 pixels aside first makes the second step a real move, even if the
    // pointer was at the centre already.
    QTest::mouseMove(EngineControl, centre - QPoint(5, 0));
    QTest::mouseMove(EngineControl, centre);
    EXPECT_EQ(EngineControl->curKey(), key);
    // The status bar must show the same text as the channel list, so this helper checks one more
    // place than it returns.
    EXPECT_TRUE(window.estado->Text("channel").contains("= " + InChannelList(key) + "  [")) << key;
    return NumberOrDash(EngineControl->curValueY(), Decimals(key)) + ' ' +
           EngineControl->Info(0, EngineControl->FindCh(0, key), ch_unit).toString();
  }
  QString InChannelList(int key) {
    // Column 2 of the list holds the key and column 1 the shown value. A channel that is not
    // listed gives an empty text, which fails the comparison instead of crashing.
    const auto rows = window.lstChannels->findItems(QString::number(key), Qt::MatchExactly, 2);
    return rows.isEmpty() ? QString() : rows[0]->text(1);
  }
  QString InExport(int key) {
    const QString path = folder.filePath("units.csv");
    ExportTestText(0, {.canales = {key}, .separator = ';', .decimals = '.', .ch_scales = true}, path);
    const QStringList lines = FileText(path).split("\r\n");
    return NumberOrDash(lines[300].section(';', 0, 0).toDouble(), Decimals(key)) + ' ' + lines[2].section(';', 0, 0);
  }
  QString InGauge(int key, float value) {
    gauge::Dialix41 gauge;
    BindGaugeChannel(&gauge, 0, key);
    // A gauge gets the stored value and converts it by itself: 85 ºC times 1.8 plus 32 is the
    // 185.0 ºF expected below.
    return NumberOrDash(value * gauge.ControlScale() + gauge.ControlOffset(), Decimals(key)) + ' ' + gauge.Units();
  }
  // At one revolution per minute the rollers turn at `perRpm`.
  void ExpectSpeed(double perRpm, const QString& unit) {
    window.optX->setCurrentIndex(GM_MODE_SPEED);
    const QPoint centre = EngineControl->rect().center();
    QTest::mouseMove(EngineControl, centre - QPoint(5, 0));
    QTest::mouseMove(EngineControl, centre);
    const int roller = EngineControl->FindCh(0, CH_ROLLER_M);
    const auto speedAt = [&](int sample) { return perRpm * EngineControl->DataMatrix(0, sample, roller); };
    const auto shown = [](const QString& text) { return text.section("= ", 1).toDouble(); };
    // The cursor stands between two samples.
    EXPECT_NEAR(shown(window.estado->Text("x_val")) / speedAt(EngineControl->curPos()), 1, 0.01);
    EXPECT_TRUE(window.estado->Text("x_val").startsWith(unit));
    // The chart goes back to engine speed, because the next set of units reads its channels there.
    window.optX->setCurrentIndex(GM_MODE_RPM);

    EXPECT_NEAR(Tests.Number(0, column::MaxSpeed), perRpm * EngineControl->Info(0, roller, ch_max).toFloat(), 0.2);
    EXPECT_EQ(Tests.Caption(column::MaxSpeed), unit);
    gauge::Dialix41 gauge;
    gauge.Option(1);
    BindGaugeChannel(&gauge, 0, CH_ROLLER_M);
    EXPECT_NEAR(gauge.ControlScale(), perRpm, 1e-4);
    EXPECT_EQ(gauge.Units(), unit);
  }
  static int Decimals(int key) { return EngineControl->GchKey(key, ch_decs).toInt(); }
};

TEST_F(ShownUnits, AValueReadsTheSameInEveryPlace) {
  AddCar("Run");
  // Divided by the ratio of 2.5, the 500 N*m are the 200.00 N*m shown, and 74500 W at 745 W each
  // are 100.0 HP.
  constexpr float watts = 74500, newtonMetres = 500;  // at the rollers; the gear ratio is 2.5
  const std::pair<int, float> stored[] = {
      {CH_TERMO1, 85.f}, {CH_VRX1_TEMP, 70.f}, {CH_POWER, watts}, {CH_TORQUE, newtonMetres}, {CH_WS_PRESS, 1000.f}};
  for (const auto& [key, value] : stored) {
    EngineControl->GchKey(key, ch_available, 2);
    EngineControl->GchKey(key, ch_hide, 0);
    ChannelWith(key, value);
  }
  ChannelWith(CH_ENGINE_HP, watts);  // the report may have that one
  Bench.GearRatio = 2.5;
  Config.correction.clear();  // the test is not corrected for the weather: nor are live values
  ApplyWeather();
  Config.column = {0, 0, 0, 0, CH_TERMO1, 0, 0, 0};
  Config.report_type = StandardReport;
  Config.print_data_page = DataOnOwnPage;
  window.channels.LoadChannelListCtrl();

  // The metric set comes first and last, so a conversion that does not lead back is noticed.
  // CH_VRX1_TEMP is stored as 70 and reads 40.0 ºC throughout: it does not follow the chosen
  // temperature unit.
  const struct {
    ChosenUnits units;
    QStringList texts;  // of the five
  } cases[] = {{metric, {"85.0 ºC", "40.0 ºC", "100.0 HP", "200.00 N*m", "1000.0 mbar"}},
               {american, {"185.0 ºF", "40.0 ºC", "100.0 HP", "147.65 FT*LB", "29.5 inHg"}},
               {german, {"85.0 ºC", "40.0 ºC", "101.2 PS", "20.41 Kg*m", "1000.0 mbar"}},
               {kilowatts, {"85.0 ºC", "40.0 ºC", "74.5 kW", "200.00 N*m", "1000.0 mbar"}},
               {metric, {"85.0 ºC", "40.0 ºC", "100.0 HP", "200.00 N*m", "1000.0 mbar"}}};
  RecCtrl(CTRL_vehicle, 1);
  // The circumference in millimetres times 60 is the way per hour at one rpm, and 1e6 makes
  // kilometres of it. A roller of 500 mm gives 0.0942, or 94.2 km/h at 1000 rpm.
  const double kmhPerRpm = MainRollerDiameter() * std::numbers::pi * 60 / 1e6;
  for (const auto& [units, texts] : cases) {
    Choose(units);
    for (size_t i = 0; i < std::size(stored); ++i) {
      const auto& [key, value] = stored[i];
      const QString& text = texts[qsizetype(i)];
      EXPECT_EQ(InChart(key).toStdString(), text.toStdString());
      EXPECT_EQ(InChannelList(key).toStdString(), text.toStdString());
      EXPECT_EQ(InExport(key).toStdString(), text.toStdString());
      EXPECT_EQ(InGauge(key, value).toStdString(), text.toStdString());
      if (key != CH_VRX1_TEMP && key != CH_WS_PRESS) {
        // The report is searched for the number alone, without its unit.
        EXPECT_TRUE(PageTexts(2).contains(text.section(' ', 0, 0))) << qPrintable(text);
      }
    }
    EXPECT_EQ(Tests.Text(0, column::PeakPower).section(' ', 0, 0), texts[2].section(' ', 0, 0));
    EXPECT_TRUE(Tests.Caption(column::PeakPower).startsWith(texts[2].section(' ', 1)));
    ExpectSpeed(units.speed ? kmhPerRpm / 1.609 : kmhPerRpm, units.speed ? "MPH" : "km/h");
  }
}

TEST_F(ShownUnits, AnotherTestUnderTheCursorShowsItsOwnValue) {
  // The second run goes in at index 0 and moves the first to index 1. The one under the cursor at
  // the start is therefore the 37250 W run, which reads 50.0 HP.
  for (const float watts : {74500.F, 37250.F}) {
    AddCar("Run");
    ChannelWith(CH_POWER, watts);
  }
  window.channels.LoadChannelListCtrl();
  window.ActualizaVentanas();
  EXPECT_EQ(InChart(CH_POWER).toStdString(), "50.0 HP");
  window.chart.ChangeSelCur(1);
  window.ActualizaVentanas();
  const auto expect = [&](const char* text) {
    EXPECT_EQ(InChannelList(CH_POWER).toStdString(), text);
    EXPECT_TRUE(window.estado->Text("channel").contains(QString("= %1  [").arg(text))) << text;
  };
  expect("100.0 HP");
  // A change of unit must keep the chosen test: 74.5 kW belongs to the run at index 1, while the
  // other would read 37.2 or 37.3.
  Choose(kilowatts);
  expect("74.5 kW");
}

// Types limits in American units, converts them to metric ones, reloads the settings and converts
// back. The physical limit must stay the same on the way and the typed numbers must return.
TEST_F(ShownUnits, LimitsKeepTheirPhysicalValueThereAndBack) {
  Choose(american);
  RecCtrl(CTRL_vehicle, 1);
  RecCtrl(CTRL_ramp_rpm_mode, RAM_SPEED);
  RecCtrl(CTRL_auto_speed_end, 75);
  // The roller speed that belongs to 75 MPH. It has no unit to choose, so it must not move when
  // the end speed is converted.
  const float roller = RecCtrl(CTRL_auto_rol_end);
  EngineControl->GchKey(CH_TERMO1, ch_alarm_max, 220);
  EngineControl->GchKey(CH_TERMO1, ch_uppb, 300);
  EngineControl->GchKey(CH_TERMO1, ch_lowb, 32);
  Config.table_compensation_str = "90;7|150;10";
  SaveSettingValue(settingsOwner, "alarms", "alarm1", "42,Water,200,210,0,Higher,220,0,,0,");
  SaveSettingValue(settingsOwner, "alarms", "alarm2", "32,Power,,90,0,Higher,100,0,,0,");
  LoadAlarms();
  GaugeLayout layout;
  GaugeLayoutRecord& box = layout.boxes.emplace_back();
  box.keys = {CH_TERMO1};
  std::tie(box.max, box.min) = std::pair(250, 50);
  StoreLayout("gauges", layout);

  // Collects the limits in a fixed order, which the two lists of expected numbers below follow.
  // The layout is read from its stored form, not from the object above.
  const auto limits = [] {
    const auto channel = [](int item) { return EngineControl->GchKey(CH_TERMO1, item).toFloat(); };
    const GaugeLayoutRecord box = StoredLayout("gauges").boxes.at(0);
    return std::vector<float>{Alarms.slot[0].record.warningOff,
                              Alarms.slot[0].record.warningOn,
                              Alarms.slot[0].record.level,
                              Alarms.slot[1].record.level,
                              channel(ch_alarm_max),
                              channel(ch_uppb),
                              channel(ch_lowb),
                              box.max,
                              box.min,
                              RecCtrl(CTRL_auto_speed_end),
                              float(TextValue(Config.table_compensation_str))};
  };
  const std::vector<float> typed = limits();
  ASSERT_EQ(typed, (std::vector<float>{200, 210, 220, 100, 220, 300, 32, 250, 50, 75, 90}));
  // Goes in two steps: the first changes power and temperature but leaves speed in MPH, the second
  // changes speed alone. A limit converted again in the second step would be wrong.
  Choose(kilowatts);
  Choose({1, 0, 0, 0});
  // For example (200 - 32) / 1.8 = 93.3333, 100 HP * 0.745 = 74.5 kW, 75 MPH * 1.609 = 120.675
  // km/h and 90 HP in the table = 67.05 kW.
  const std::vector<float> expected = {93.3333f, 98.8889f,  104.4444f, 74.5f,    104.4444f, 148.8889f,
                                       0,        121.1111f, 10,        120.675f, 67.05f};
  const std::vector<float> converted = limits();
  for (size_t i = 0; i < expected.size(); ++i) EXPECT_NEAR(converted[i], expected[i], 1e-3) << i;
  EXPECT_NEAR(RecCtrl(CTRL_auto_rol_end), roller, 0.01);
  EXPECT_TRUE(Alarms.slot[0].text.startsWith("42,Water,93.3333")) << qPrintable(Alarms.slot[0].text);
  EXPECT_EQ(GetSettingValue(settingsOwner, "alarms", "alarm1", {}), Alarms.slot[0].text);
  const AlarmRecord& withoutEnd = Alarms.slot[1].record;
  // The second alarm leaves the field before its 90 empty. That gap must not turn into a real
  // limit in the conversion, so one below the start there is no warning.
  EXPECT_FALSE(withoutEnd.Warns(withoutEnd.warningOn - 1, true));
  LoadAllSettings();  // as after a restart
  LoadChannelSettings();
  LoadAlarms();
  Choose(american);
  // Compared exactly: the stored form must be precise enough that 220 comes back as 220 after
  // having been 104.4444.
  EXPECT_EQ(limits(), typed);
}

TEST_F(ShownUnits, ListedSpeedsStayWhatTheOperatorMeant) {
  const QString path = folder.filePath("cycle.csv");
  platform::WriteFile(path, "0;100;10;1\r\n100;0;10;1\r\n");
  SaveSettingValue(settingsOwner, "roadsimul", "WLTP_file", path);
  // The speeds are kept as a text with separators, in the unit chosen at the time.
  SaveSettingValue(settingsOwner, "frmSpeedCal", "speeds", "40|60|");
  const auto open = [] { ShowForm(platform::Get<frmRoadSimul>(), false); };
  const auto speeds = [] { return GetSettingValue(settingsOwner, "frmSpeedCal", "speeds", {}); };
  open();
  EXPECT_EQ(LoadedCycle.At(10).target, 100);
  Choose(american);
  // 100 km/h / 1.609 = 62.15 MPH, and the 40 of the list becomes 24.86 in the same way.
  EXPECT_NEAR(LoadedCycle.At(10).target, 62.15, 0.01);
  EXPECT_NEAR(ParseDecimal(speeds()), 24.86, 0.01);
  platform::Loaded<frmRoadSimul>()->close();
  // The file still says 100. Opening the window again under MPH has to convert what it reads, not
  // take the number as it stands.
  open();
  EXPECT_NEAR(LoadedCycle.At(10).target, 62.15, 0.01);
  Choose(metric);
  // The way back must give exactly 100 and the list its original text, without a remainder of
  // rounding.
  EXPECT_EQ(LoadedCycle.At(10).target, 100);
  EXPECT_EQ(LoadedCycle.CycleTolerance, 2);
  EXPECT_EQ(speeds(), "40|60|");
  platform::Loaded<frmRoadSimul>()->close();
}

TEST_F(ShownUnits, AirThatNobodyMeasuredHasNoTemperatureInAnyUnit) {
  AddRun("From an old file");
  const int cells[] = {column::Temperature, column::ShownTemperature, column::Pressure, column::ShownPressure};
  for (const int cell : cells) Tests.Text(0, cell, {});
  Choose(american);
  // An empty cell is not zero: converted as a number it would read 32 ºF, a temperature that
  // nobody measured.
  for (const int cell : cells) EXPECT_EQ(Tests.Text(0, cell).toStdString(), "") << cell;
}

TEST_F(ShownUnits, TheAuthorOfASequenceIsToldOfNumbersThatMeanSomethingElse) {
  SequencerSettings.FileName_seq = folder.filePath("warm.seq");
  platform::WriteFile(SequencerSettings.FileName_seq, "THR = 5\r\nWAIT_CH 41 > 85\r\nWAIT_CH 31 > 3000\r\n");
  // The german set differs from metric in power and torque only, and none of the lines is affected
  // by that, so no message appears.
  Choose(german);
  EXPECT_EQ(messages.shown.size(), 0u);
  Choose(american);
  ASSERT_EQ(messages.shown.size(), 1u);
  EXPECT_TRUE(messages.shown[0].text.contains("lines 2.")) << qPrintable(messages.shown[0].text);
  // The fixture changes the units once more when it is destroyed, and must not find this sequence
  // then.
  SequencerSettings.FileName_seq.clear();
}

}  // namespace
}  // namespace app
