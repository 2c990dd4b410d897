#include "tests/program/gauges/dashboard.h"

#include <QTemporaryDir>

#include "platform/files.h"
#include "tests/support/picture.h"

namespace {

using namespace app;
using namespace shared;
using platform::Loaded;

TEST_F(Dashboard, OpensWithAllItsBoxesInSightAndEscCallsTheRunOff) {
  const MessageAnswers answers;
  Open();
  EXPECT_EQ(20u, Gauges().ShownBoxes().size());
  for (const Box* box : Gauges().ShownBoxes()) EXPECT_TRUE(Gauges().rect().contains(box->geometry())) << box->Key();
  EXPECT_EQ(CH_PID_REF, BoxOf(CH_ENGINE)->Keys(1));
  Pass(3);
  EXPECT_FALSE(Loaded<frmSemaphore>());
  EXPECT_TRUE(answers.shown.empty());
  EXPECT_EQ(LINK_RUNNING, ConnectionState);

  QTest::keyClick(&Gauges(), Qt::Key_Escape);
  EXPECT_FALSE(IsGaugeFrameOpen());
  EXPECT_EQ(WM_IDLE, RunState());
  EXPECT_EQ(LINK_STOPPED, ConnectionState);
  Open();
  EXPECT_EQ(20u, Gauges().ShownBoxes().size());
  Pass(1);
  QTest::keyClick(&Gauges(), Qt::Key_F5);
  ASSERT_TRUE(AwaitState(WM_RECORD, 5));
  EXPECT_FALSE(IsGaugeFrameOpen()) << "it makes way for the chart";
}

TEST_F(Dashboard, KeptVisibleItsEscStopsARecordingAndNothingElse) {
  Open();
  Gauges().chkKeepVisible->setChecked(true);
  Gauges().chkAlwaysOnTop->setChecked(true);
  QTest::keyClick(&Gauges(), Qt::Key_Escape);
  EXPECT_EQ(WM_GAUGES, RunState());
  Pass(1);
  QTest::keyClick(&Gauges(), Qt::Key_F5);
  ASSERT_TRUE(AwaitState(WM_RECORD, 5));
  Pass(1);
  QTest::keyClick(&Gauges(), Qt::Key_Escape);
  EXPECT_TRUE(Await([] { return !IsRecording(); }, 2));
  EXPECT_TRUE(IsGaugeFrameOpen());
  ASSERT_TRUE(Await(PopupWindowOpen, 2));
  EXPECT_TRUE(Loaded<frmPopup>()->windowFlags() & Qt::WindowStaysOnTopHint) << "the results are not hidden";
}

TEST_F(Dashboard, ShowsLiveValuesByAddressOrPolledAndNoneWithoutAUnit) {
  Open();
  EngineControl->GchKey(CH_TERMO1, ch_graph_scale, 1.8f);
  EngineControl->GchKey(CH_TERMO1, ch_graph_offset, 32);
  for (const int16_t selfUpdate : {1, 0}) {
    Config.gauges_self_update = selfUpdate;
    Gauges().UpdateGaugesSettings();
    if (!selfUpdate) BindGaugePeekAddresses(&Gauges(), true);
    Pass(2);
    const float temperature = EngineControl->ChValue(CH_TERMO1);
    EXPECT_GT(temperature, 0);
    const Box* box = BoxOf(CH_TERMO1);
    EXPECT_NEAR(temperature, box->Value(0) * box->ControlScale() + box->ControlOffset(), 2) << "converted once";
    BoxOf(CH_TERMO1)->Value(0, -99);
  }
  EngineControl->PortClose();
  OnUnitDisconnected();
  EXPECT_TRUE(Await([] { return !BoxOf(CH_TERMO1)->enabled(); }, 1)) << "until it is back";
}

TEST_F(Dashboard, ALayoutSurvivesAKillARestartAndAFile) {
  Open();
  Click(BoxOf(CH_TORQUE));
  Command("mnRemove");
  Command("mnAddScroller");
  Box* scroller = Gauges().sel_ctl;
  EXPECT_EQ(CH_TORQUE, scroller->Key()) << "the removed box comes back";
  BindGaugeChannel(scroller, 5, CH_POWER);
  scroller->Max(750);
  QTest::keyClick(scroller, Qt::Key_V, Qt::ControlModifier);
  Command("mnBack");
  Command("mnStyle_(4)");
  Command("mnPlainColour");
  Pass(1.1);
  const QStringList built = Boxes();
  EXPECT_EQ(21, built.size());
  EXPECT_EQ(21u, StoredLayout("gauges").boxes.size()) << "without its window being closed";

  Restart();
  Open();
  EXPECT_EQ(built, Boxes());
  const QTemporaryDir folder;
  const MessageAnswers answers;
  FileAnswers file({folder.filePath("Mine.GCFG")});
  Command("mnExport");
  Command("mnRemoveAll");
  Command("mnPlainColour");
  EXPECT_TRUE(Boxes().isEmpty());
  Command("mnImport");
  EXPECT_EQ(built, Boxes());
  EXPECT_TRUE(Gauges().Find<QAction>("mnPlainColour")->isChecked());
  EXPECT_TRUE(answers.shown.empty());

  platform::WriteFile(file.paths[0], platform::ReadFile(file.paths[0]).left(900));
  Command("mnImport");
  file.paths = {folder.filePath("Mine.cfg")};
  Command("mnImport");
  ASSERT_EQ(2u, answers.shown.size());
  EXPECT_EQ("Wrong File Format", answers.shown[1].text);
  EXPECT_EQ(built, Boxes());
}

TEST_F(Dashboard, OffersItsDefaultsOnceWhenItIsEmpty) {
  Preset("gauges", "controls", "0");
  for (const Answer answer : {Answer::No, Answer::Yes}) {
    const MessageAnswers answers(answer);
    Open();
    Gauges().Activate();
    Pass(0.1);
    EXPECT_EQ(1u, answers.shown.size());
    EXPECT_EQ(answer == Answer::Yes ? 20 : 0, Boxes().size());
    CloseGaugeFrame();
  }
}

TEST_F(Dashboard, TellsOfBoxesOutsideButNotOverTheStartLights) {
  Open();
  constexpr QPoint outside(600, 1000);  // the window was larger then
  BoxOf(CH_ENGINE)->move(outside);
  CloseGaugeFrame();
  Open();
  ASSERT_TRUE(Await([] { return MessageWindowMode == LightsMode::HiddenGauges; }, 3));
  EXPECT_EQ(outside, BoxOf(CH_ENGINE)->pos());
  Loaded<frmSemaphore>()->Find<QPushButton>("cmdFixControls")->click();
  EXPECT_TRUE(Gauges().rect().contains(BoxOf(CH_ENGINE)->geometry()));
  CloseGaugeFrame();
  EXPECT_FALSE(Loaded<frmSemaphore>());

  Open();
  RunState(WM_STEADY);
  Pass(2.5);
  EXPECT_NE(LightsMode::HiddenGauges, MessageWindowMode);
}

TEST_F(Dashboard, OfARunShowsTwoDialsAndItsClosingEndsTheRecording) {
  Open();
  Pass(1);
  NextRunState(0);
  ASSERT_TRUE(AwaitState(WM_RECORD, 5));
  GaugeFrameMode = "running";
  OpenGaugeFrame();
  Pass(1);
  EXPECT_EQ(2, Boxes().size());
  EXPECT_FALSE(OpenTestSetup());
  SavePicture(Frame(), "MDIgauge-running");
  CloseGaugeFrame();
  EXPECT_TRUE(Await([] { return !IsRecording(); }, 5));
  EXPECT_EQ(20u, StoredLayout("gauges").boxes.size());
}

TEST_F(Dashboard, SpeedGaugesFollowTheirOptionAndTheSourceOfTheEngineSpeed) {
  Open();
  RecCtrl(CTRL_vehicle, 1);
  Click(BoxOf(CH_ROLLER_M));
  ASSERT_TRUE(Gauges().cmbOptions->isVisible());
  QTest::keyClick(Gauges().cmbOptions, Qt::Key_Down);
  EXPECT_EQ(MeasurementUnits.SpeedUnitText, BoxOf(CH_ROLLER_M)->Units());
  Click(BoxOf(CH_POWER));
  EXPECT_FALSE(Gauges().cmbOptions->isVisible());

  Click(BoxOf(CH_ENGINE));
  QTest::keyClick(Gauges().cmbOptions, Qt::Key_Up);
  EXPECT_EQ("/2", platform::LoadedForm("frmTestData")->Find<QComboBox>("cmbRpmDivide")->currentText());
  QTest::keyClick(Gauges().cmbOptions, Qt::Key_Down);

  for (const float warning : {6500.f, 0.f}) {
    EngineControl->GchKey(CH_ENGINE, ch_alarm_max, warning);
    for (const int calculated : {1, 0}) {
      RecCtrl(CTRL_simulateRPM, float(calculated));
      Interchange_RPM_Controls();
      CloseGaugeFrame();
      Open();
      const Box* dial = BoxOf(calculated ? CH_CALC_RPM : CH_ENGINE);
      ASSERT_TRUE(dial);
      EXPECT_EQ(warning, dial->WarningMax() * dial->ControlScale());
    }
  }
}

TEST_F(Dashboard, TheRelayPanelIsDroppedOnTheGridAndKeepsItsLimits) {
  Open();
  RelayPanel* panel = Gauges().picRelays;
  for (const auto& [to, dropped] : {std::pair{130, 120}, {131, 140}}) {
    QTest::mousePress(panel, Qt::LeftButton, {}, {1, 1});
    const QPointF at(to - panel->x() + 1, 1);
    QMouseEvent move(QEvent::MouseMove, at, at, Qt::NoButton, Qt::LeftButton, {});
    QCoreApplication::sendEvent(panel, &move);
    QTest::mouseRelease(panel, Qt::LeftButton, {}, {1, 1});
    EXPECT_EQ(dropped, panel->x());
  }
  panel->LayoutRelayPanel({100, 100});
  QTest::keyClick(&Gauges(), Qt::Key_Plus, Qt::ShiftModifier | Qt::KeypadModifier);
  QTest::keyClick(&Gauges(), Qt::Key_Minus, Qt::ShiftModifier | Qt::KeypadModifier);
  EXPECT_EQ(QSize(151, 181), panel->size());
  Gauges().resize(300, 400);
  panel->LayoutRelayPanel({100, 100});
  EXPECT_EQ(120, panel->width());
}

TEST_F(Dashboard, TheSetupSlidesAwayAndComesBackWithTheMouse) {
  Preset("gauges", "allow_hide_dataframe", "1");
  Start();
  platform::Form* setup = nullptr;
  hooks::LoadTestSetup = [&setup] {
    setup = new platform::Form("frmTestData");
    setup->resize(600, 200);
    setup->EnsureLoaded();
    return setup;
  };
  Open();
  const QRect resting = setup->geometry();
  EXPECT_EQ(Frame().rect(), Gauges().geometry());
  EXPECT_EQ(Frame().rect().bottom(), resting.bottom());
  EXPECT_TRUE(Await([setup] { return setup->isHidden(); }, 9));
  const QPointF at(400, Gauges().height() - 50);
  QMouseEvent move(QEvent::MouseMove, at, at, Qt::NoButton, {}, {});
  QCoreApplication::sendEvent(&Gauges(), &move);
  Pass(7);
  EXPECT_TRUE(setup->isVisible());
  EXPECT_EQ(resting, setup->geometry());

  Config.allow_hide_dataframe = 0;
  Frame().Resize();
  EXPECT_EQ(resting.top(), Gauges().height());
  Gauges().close();
  EXPECT_TRUE(Await([] { return !platform::LoadedForm("frmTestData"); }, 1));
}

TEST_F(Dashboard, APictureThatIsGoneIsToldOnce) {
  const MessageAnswers answers;
  Open();
  const QTemporaryDir folder;
  QImage green(2000, 900, QImage::Format_RGB32);
  green.fill(Qt::green);
  green.save(folder.filePath("a.bmp"));
  for (const char* name : {"a.bmp", "gone.bmp"}) {
    const FileAnswers file({folder.filePath(name)});
    Command("mnBitmap");
    Pass(4);
    EXPECT_EQ(QColor(Qt::green), Gauges().Background().Image().toImage().pixelColor(5, 5));
  }
  EXPECT_EQ(1u, answers.shown.size());
  Command("mnDefaultBackground");
  EXPECT_EQ("&H400000&", back_str);
  EXPECT_EQ(QColor(Qt::black), Gauges().Background().Image().toImage().pixelColor(5, 0));
}

TEST_F(Dashboard, TilesKeepValueAndUnitTogetherThroughButtonConfigurationAndRestart) {
  Preset("dyno1", "dyno_type", QString::number(DT_CAR_SINGLE_AXLE));
  Preset("frmMain", "gauge2", HexText(CH_POWER));
  Preset("frmMain", "gauge3", HexText(CH_ROLLER_M) + "|1");
  Start();
  ASSERT_TRUE(AwaitConnection());
  const auto check = [this](const std::string& power, double watts) {
    Pass(1);
    const Box *tile = Window().gauge[2], *speed = Window().gauge[3];
    EXPECT_EQ(tile->Units().toStdString(), power);
    EXPECT_NEAR(1 / tile->ControlScale(), watts, 0.1);
    EXPECT_EQ(speed->Units(), MeasurementUnits.SpeedUnitText);
    EXPECT_FLOAT_EQ(speed->ControlScale(), RollerSpeedFactor(MainRollerDiameter()));
  };
  check("HP", 745);
  Window().Find<QAction>("hp")->trigger();
  check("kW", 1000);
  UpdateGaugeScales(0);  // as the configuration does when it closes
  check("kW", 1000);
  Restart();
  ASSERT_TRUE(AwaitConnection());
  check("kW", 1000);
}

}  // namespace
