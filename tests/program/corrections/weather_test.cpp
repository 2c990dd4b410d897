// The weather stations, on pseudo-terminals.
#include "app/analysis/analysis.h"
#include "app/corrections/frm_weather_station.h"
#include "tests/program/safety/safety_bench.h"
#include "tests/support/instruments.h"
#include "tests/support/looks.h"

using namespace app;
using namespace shared;

namespace {

// Fixture with two serial peers: port 3 is there but gives no answer, and port 4 is a station at
// 30.5 degrees, 40 percent and 950 hPa. The peers exist before the constructor's body runs, so the
// answer can be set there. Each test starts the program itself, because its presets must come
// first.
struct WeatherBench : testing::Test, SafetyBench {
  WeatherBench() {
    platform::ApplyLooks(*qApp);
    station.Answer("D", peers::WeatherLine(30.5, 40, 950));
  }
  void AwaitReading() {
    ASSERT_TRUE(Await([] { return WeatherReadings(0).IsValid(); }, 30));
  }
  static QString SavedPort() { return GetSettingValue(settingsOwner, "weather", "weather_com", {}); }

  peers::SerialPeer nobody{3}, station{4};
};

TEST_F(WeatherBench, ReadingsHaveTheirOffsetsAndAreRecordedWithTheRun) {
  Preset("weather", "weather_com", "4");
  // The offset is written without a leading zero and must still be read as -0.5, which makes 30.5
  // into 30.
  Preset("weather", "ws_corr_temp", "-.5");
  Connect();
  AwaitReading();
  EXPECT_NEAR(WeatherReadings(0).weather.temperature, 30, 0.001);
  EXPECT_NEAR(WeatherReadings(0).weather.humidity, 40, 0.001);
  EXPECT_EQ(Window().Find<QAction>("mnWeatherConnect")->text(), "Weather Station: COM 4");
  Pass(1);
  EXPECT_FALSE(Window().lstChannels->findItems("WS Pressure", Qt::MatchExactly).isEmpty()) << "before any test";
  RecordPull(3);
  const int channel = EngineControl->FindCh(0, CH_WS_PRESS);
  ASSERT_GE(channel, 0);
  // The samples are spread over the run from its very beginning, so the pressure must be there
  // from the start and not from the station's next answer on.
  for (const int sample : {1, 25, 60, 100, 150}) EXPECT_NEAR(EngineControl->DataMatrix(0, sample, channel), 950, 0.01);
}

TEST_F(WeatherBench, ItsWindowLeavesARecordingAsItIs) {
  Preset("weather", "weather_com", "4");
  Connect();
  AwaitReading();
  Pass(1);
  Record();
  Pass(1);
  // Opening the window by the panel must not interrupt the readings of a run. Port, search and
  // offsets stay locked until the run is over.
  Q_EMIT Window().estado->PanelClick("weather");
  EXPECT_TRUE(WeatherReadings(0).IsValid());
  const auto* dialog = platform::Loaded<frmWeatherStation>();
  ASSERT_TRUE(dialog);
  const auto areEnabled = [dialog](bool enabled) {
    for (const char* name : {"cmbCOM", "cmdSearch", "txtTempComp"}) {
      EXPECT_EQ(dialog->Find(name, 0)->isEnabled(), enabled) << name;
    }
  };
  areEnabled(false);
  NextRunState(0);
  Pass(1);
  areEnabled(true);
}

TEST_F(WeatherBench, CorrectsTheNextTestAndStillDoesWhenItIsLost) {
  Preset("weather", "weather_com", "4");
  Connect();
  Config.correction = "DIN 70020";
  AwaitReading();
  // The formula of DIN 70020, with 273 added to the 30.5 degrees: 1013.25 / 950 * sqrt(303.5 /
  // 293) = 1.086. After the station is unplugged the next test must get the same factor from the
  // last reading.
  const double factor = 1013.25 / 950 * std::sqrt(303.5 / 293);
  RecordPull(2);
  EXPECT_NEAR(TestValue(0, TD_WSCorrFactor), factor, 0.001);
  station.Unplug();
  Pass(10);
  RecordPull(2);
  ASSERT_EQ(Tests.Count(), 2);
  EXPECT_NEAR(TestValue(0, TD_WSCorrFactor), factor, 0.001);
}

TEST_F(WeatherBench, ThatIsCorrectedInTheLastRunIsThatOfTheNextOneToo) {
  Connect();
  RecordPull(2);
  Pass(0.6);
  // The set-up may have opened by itself after the run. It is asked for just when it has not.
  if (!OpenTestSetup()) NextRunState(0);
  ASSERT_TRUE(OpenTestSetup());
  Config.CurrentTestHeader.pressure = 965;  // the weather has changed since
  StoreProperty(Tests.Id(0), column::Temperature, "35");
  Pass(1);
  RecordPull(2);
  // New runs are put in front, so test 1 is now the first run and no longer the last. Its 10
  // degrees must not reach the third run, which takes 35 from the second. At the end tests 0 and 1
  // are the third and the second run.
  StoreProperty(Tests.Id(1), column::Temperature, "10");
  Pass(1);
  RecordPull(2);
  ASSERT_EQ(Tests.Count(), 3);
  for (const int test : {0, 1}) {
    EXPECT_EQ(Tests.Number(test, column::Temperature), 35) << test;
    EXPECT_EQ(Tests.Number(test, column::Pressure), 965) << test;
  }
}

TEST_F(WeatherBench, CorrectsLivePowerAlsoWhileTheSetUpIsClosed) {
  Preset("weather", "weather_com", "4");
  Connect();
  Config.correction = "DIN 70020";
  const auto expectCorrected = [](double pressure) {
    const double factor = 1013.25 / pressure * std::sqrt(303.5 / 293);
    // Multiplying by the power factor takes the unit out of the live scale, so that the weather's
    // factor remains. At 800 hPa it rises from 1.086 to 1.289.
    EXPECT_NEAR(LiveUnitOf(CH_POWER).scale * MeasurementUnits.powerFactor, factor, 0.001);
  };
  AwaitReading();
  Pass(1);
  expectCorrected(950);  // it has not been open yet
  RecordPull(2);
  station.Answer("D", peers::WeatherLine(30.5, 40, 800));
  Pass(8);
  expectCorrected(800);
}

TEST_F(WeatherBench, KeepsTheLastGoodReadingThroughNonsenseAndLoss) {
  Preset("weather", "weather_com", "4");
  Start();
  AwaitReading();
  // The last one is silent: its port stays open.
  for (const QByteArray& line : {peers::WeatherLine(10, 0, 1000), peers::WeatherLine(10, 50, 299),
                                 peers::WeatherLine(200, 50, 1000), QByteArray()}) {
    station.Answer("D", line);
    Pass(8);
    EXPECT_EQ(WeatherReadings(0).connected, !line.isEmpty());
    EXPECT_NEAR(WeatherReadings(0).weather.temperature, 30.5, 0.001);
    EXPECT_NEAR(WeatherReadings(0).weather.pressure, 950, 0.001);
  }
  station.Unplug();
  Pass(3);
  EXPECT_FALSE(WeatherReadings(0).IsValid());
  EXPECT_EQ(EngineControl->GchKey(CH_WS_TEMP, ch_available), AVAIL_NONE);
}

TEST_F(WeatherBench, FrostIsTakenAsItIsAndATestHasTheDensityOfItsOwnAir) {
  Preset("weather", "weather_com", "4");
  Preset("weather", "use_intake_temp", QString::number(CH_WS_TEMP));
  station.Answer("D", peers::WeatherLine(-2, 40, 950));
  Connect();
  Config.correction = "DIN 70020";
  AwaitReading();
  RecordPull(2);
  // -2 degrees are 271 K and must not be taken for a missing value. The density is pressure /
  // (temperature * 287.058), here 95000 / (271 * 287.058) = 1.221. Correcting the test to 27
  // degrees makes it 1.103.
  EXPECT_NEAR(TestValue(0, TD_WSCorrFactor), 1013.25 / 950 * std::sqrt(271 / 293.0), 0.001);
  EXPECT_NEAR(TestValue(0, TD_AirDensity), 95000 / (271 * 287.058), 0.001);
  StoreProperty(Tests.Id(0), column::Temperature, "27");
  EXPECT_NEAR(TestValue(0, TD_AirDensity), 95000 / (300 * 287.058), 0.001);
}

TEST_F(WeatherBench, ThatWasTypedIsThatOfTheRoomWhateverTheIntakeHas) {
  Preset("TestData", "temperature", "18");
  Preset("TestData", "humidity", "70");
  Preset("weather", "use_intake_temp", QString::number(CH_OBD_INTAKE_AIR_TEMP));
  Connect();
  const NextTest& next = Config.CurrentTestHeader;
  ValueSlot intake;
  EngineControl->SetChPeekAddr(CH_OBD_INTAKE_AIR_TEMP, &intake);
  // The air keeps its moisture when the intake warms or cools it. What is 70 percent at 18 degrees
  // is 19.6 percent at 40, and at 5 degrees it would be more than the air can hold, so it ends at
  // 100.
  for (const auto& [celsius, percent] : {std::pair{5.f, 100.f}, {40, 19.6F}}) {
    intake.Store(celsius);
    Pass(1);
    EXPECT_NEAR(next.temperature, celsius, 0.01);
    EXPECT_NEAR(next.humidity, percent, 0.2);
  }
  // The channel points to a local variable and has to let go of it before the program restarts.
  // After that the typed values must be back, since those worked out for the intake do not replace
  // them.
  EngineControl->SetChPeekAddr(CH_OBD_INTAKE_AIR_TEMP, nullptr);
  Restart();
  EXPECT_NEAR(next.temperature, 18, 0.01);
  EXPECT_NEAR(next.humidity, 70, 0.01);
}

TEST_F(WeatherBench, SearchPassesASilentPortAndOffsetsOutliveTheProgram) {
  Start();
  Choose("mnWeatherConnect");
  auto* dialog = platform::Loaded<frmWeatherStation>();
  dialog->Find<QToolButton>("cmdSearch", 0)->click();
  // The search saves the port it is trying, so 3 stands there first. It gives no answer, and the
  // search goes on to 4. The offset of 2,5 is typed with a comma and gives 950 + 2.5 = 952.5.
  EXPECT_EQ(SavedPort(), "3");
  AwaitReading();
  dialog->Find<QLineEdit>("txtPresionComp", 0)->setText("2,5");
  Pass(3);
  EXPECT_EQ(dialog->Find<QLabel>("lblSearching", 0)->text(), "Found at COM 4");
  EXPECT_EQ(dialog->Find<QLineEdit>("txtPresion", 0)->text(), "952.5");
  EXPECT_TRUE(LooksRight(*dialog));
  dialog->close();
  Restart();
  AwaitReading();
  EXPECT_NEAR(WeatherReadings(0).weather.pressure, 952.5, 0.001);
}

TEST_F(WeatherBench, APortThatIsMissingOrSilentIsGivenUp) {
  Preset("weather", "weather_com", "77");
  station.Unplug();
  Start();
  Choose("mnWeatherConnect");
  // Port 77 does not exist and must be dropped from the settings at once. The search then finds
  // port 3 silent and port 4 unplugged, and must leave the setting at 0 instead of the last port
  // it tried.
  EXPECT_EQ(SavedPort(), "0");
  auto* dialog = platform::Loaded<frmWeatherStation>();
  dialog->Find<QToolButton>("cmdSearch", 0)->click();
  EXPECT_TRUE(Await([&] { return dialog->Find<QLabel>("lblSearching", 0)->text() == "Not Found..."; }));
  Pass(3);
  EXPECT_EQ(SavedPort(), "0");
  EXPECT_EQ(GetWeatherStationStatus(0), 0);
  dialog->close();
}

}  // namespace
