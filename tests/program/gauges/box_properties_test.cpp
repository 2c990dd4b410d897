/*
 * Drives the properties window of the gauge boxes with real clicks and keys and reads the outcome
 * from the boxes, the channel settings and the stored settings. A test selects a box, opens the
 * window on it, types or chooses, and then leaves the field, selects another box or closes the
 * window, which is what carries a typed value over. Ranges, decimals and alarm limits belong
 * partly to the box and partly to its channel, so many tests change one side and look at the
 * other. Closing and reopening the dashboard shows what was stored.
 */
#include <QWindow>

#include "tests/program/gauges/dashboard.h"
#include "tests/support/looks.h"

namespace {

using namespace app;
using namespace shared;

class BoxProperties : public Dashboard {
 protected:
  void Edit(int key) {
    Open();
    Click(BoxOf(key));
    Command("mnProperties");
  }
  static frmBoxProperties& Dialog() { return *platform::Loaded<frmBoxProperties>(); }
  static QComboBox* List(const QString& name) { return Dialog().Find<QComboBox>(name); }
  // Selects the old text so that the keys replace it. The value is still pending when this
  // returns: the caller has to commit it by leaving the field, choosing another box or closing the
  // window.
  static void Type(const char* field, const char* text) {
    Dialog().activateWindow();
    Dialog().Find(field)->setFocus();
    Pass(0.1);
    Dialog().Find<QLineEdit>(field)->selectAll();
    QTest::keyClicks(Dialog().Find(field), text);
  }
  // Finds the entry by the channel's key and not by its position, which depends on the channels
  // that the list offers at the moment. Key 0 takes the channel out of its row.
  static void ChooseChannel(int row, int key) {
    QComboBox* list = List(platform::At("cmbChannel", row));
    list->setCurrentIndex(list->findData(key));
  }
};

TEST_F(BoxProperties, WhatIsTypedReachesTheBoxThatItWasTypedFor) {
  Edit(CH_POWER);
  const float torqueMax = BoxOf(CH_TORQUE)->Max();
  Type("txtDecimals", "-2");
  Type("txtWarningMax", "120,5");
  Type("txtUppB", "333");
  // The 333 is still in the field when another box is selected. It must go to the box it was typed
  // for, and the torque box must keep its own maximum. The decimals of -2 end at 0, and 120,5 is
  // read with its comma.
  Click(BoxOf(CH_TORQUE));
  EXPECT_EQ(333, BoxOf(CH_POWER)->Max());
  EXPECT_EQ(0, EngineControl->GchKey(CH_POWER, ch_decs).toInt());
  EXPECT_EQ(120.5, EngineControl->GchKey(CH_POWER, ch_alarm_max).toFloat());
  EXPECT_EQ(torqueMax, BoxOf(CH_TORQUE)->Max());

  Click(BoxOf(CH_ROLLER_M));
  List("cmbOptions")->setCurrentIndex(1);
  Type("txtUppB", "180.6");
  platform::CommitField();
  QTest::keyClick(Dialog().focusWidget(), Qt::Key_Escape);
  EXPECT_FALSE(platform::Loaded<frmBoxProperties>());
  // The rollers' upper bound is also the program's top speed, which is kept as a whole number:
  // 180.6 becomes 181.
  EXPECT_EQ(181, Config.max_speed);
}

TEST_F(BoxProperties, ATypedRangeStaysAndANewDialHasARealOne) {
  Edit(CH_POWER);
  EngineControl->GchKey(CH_TERMO1, ch_uppb, 900);
  Box* box = BoxOf(CH_POWER);
  List("cmbType")->setCurrentIndex(gauge::E_GAUGE);
  ChooseChannel(0, CH_TERMO1);
  EXPECT_EQ(box->Max(), 900);
  // As long as no range was typed, the dial takes its maximum from the channel, both at once and
  // after it was stored and opened again. The 333 typed further down must end this and survive the
  // same steps.
  EngineControl->GchKey(CH_TERMO1, ch_uppb, 800);
  Gauges().UpdateGaugesSettings();
  EXPECT_EQ(box->Max(), 800) << "it follows its channel";
  Pass(2);  // the dashboard is stored meanwhile
  CloseGaugeFrame();
  EngineControl->GchKey(CH_TERMO1, ch_uppb, 700);
  Open();
  // Closing the frame does away with its boxes, so the pointer has to be fetched anew after each
  // opening.
  box = BoxOf(CH_TERMO1);
  EXPECT_EQ(box->Max(), 700);
  Click(box);
  Command("mnProperties");
  Type("txtUppB", "333");
  Dialog().close();
  Gauges().UpdateGaugesSettings();
  EXPECT_EQ(box->Max(), 333);
  CloseGaugeFrame();
  Open();
  EXPECT_EQ(BoxOf(CH_TERMO1)->Max(), 333);

  Click(BoxOf(CH_TERMO1));
  Command("mnProperties");
  for (const int key : {CH_POWER, CH_TORQUE}) {
    ChooseChannel(0, key);
    EXPECT_EQ(BoxOf(key)->Max(), 500);
  }
  BoxOf(CH_ENGINE)->hide();
  ChooseChannel(0, CH_ENGINE);
  EXPECT_EQ(BoxOf(CH_ENGINE)->Max(), Config.max_engine_rpm);
}

TEST_F(BoxProperties, ADialOfTheRollersEndsAtTheBoundOfTheirChannel) {
  Open();
  EngineControl->GchKey(CH_ROLLER_M, ch_uppb, 2500);
  Gauges().UpdateGaugesSettings();
  EXPECT_EQ(BoxOf(CH_ROLLER_M)->Max(), 2500);
  CloseGaugeFrame();
  Open();
  EXPECT_EQ(BoxOf(CH_ROLLER_M)->Max(), 2500);

  Click(BoxOf(CH_ROLLER_M));
  Command("mnProperties");
  Type("txtUppB", "3100");
  Dialog().close();
  // Updating from the channel would bring back 2500 if the typed 3100 had not taken its place.
  Gauges().UpdateGaugesSettings();
  EXPECT_EQ(BoxOf(CH_ROLLER_M)->Max(), 3100) << "another one was typed";
}

TEST_F(BoxProperties, StaysAboveTheDashboardAndPassesStartOn) {
  Edit(CH_POWER);
  EXPECT_EQ(Frame().windowHandle(), Dialog().windowHandle()->transientParent());
  EXPECT_EQ(Qt::Dialog, Dialog().windowHandle()->type()) << "the desktop is told of no other window's owner";
  Pass(1);
  QTest::keyClick(&Dialog(), Qt::Key_F5);
  EXPECT_TRUE(AwaitState(WM_RECORD, 5));
}

// A desktop moves a window up by its title bar when it is resized as it appears.
TEST_F(BoxProperties, HasItsSizeBeforeItAppears) {
  Open();
  Click(BoxOf(CH_POWER));
  // Triggered directly, so that the size is read before any event is handled. A later adjustment
  // would show as a difference after the wait.
  Gauges().Find<QAction>("mnProperties")->trigger();
  const QSize size = Dialog().size();
  Pass(0.2);
  EXPECT_EQ(size, Dialog().size());
}

TEST_F(BoxProperties, KindSizeAndChannelsChangeAtOnce) {
  Edit(CH_POWER);
  Box* box = BoxOf(CH_POWER);
  const uint32_t text = box->color(gauge::IDC_TEXT);
  List("cmbSize")->setCurrentIndex(2);
  EXPECT_EQ(QSize(240, 120), box->size());
  List("cmbType")->setCurrentIndex(gauge::E_SCROLLER);
  EXPECT_EQ(text, box->color(gauge::IDC_TEXT));
  // This alarm limit belongs to the power channel. When the box changes to another channel it must
  // stay behind, which the last line checks with 0.
  Type("txtWarningMax", "50");
  platform::CommitField();
  ChooseChannel(0, CH_TERMO1);
  ChooseChannel(5, CH_TORQUE);
  EXPECT_EQ(EngineControl->GetChPeekAddr(CH_TORQUE, 0), box->PeekAddr(5, 0));
  EXPECT_EQ(EngineControl->GchKey(CH_TERMO1, ch_name).toString(), box->Caption());
  EXPECT_TRUE(LooksRight(Dialog()));
  ChooseChannel(5, 0);
  EXPECT_FALSE(box->PeekAddr(5, 0));
  Dialog().close();
  EXPECT_EQ(0, EngineControl->GchKey(CH_TERMO1, ch_alarm_max).toFloat()) << "that limit was the last channel's";
}

TEST_F(BoxProperties, UpdateChannelsShowsWhatTheUnitAnswers) {
  Edit(CH_POWER);
  // The channel becomes available after the window has filled its lists, so it is missing there
  // until the button asks the unit again. findData answers -1 for an entry that is not in the
  // list.
  EngineControl->GchKey(CH_TERMO1, ch_available, 1);
  Dialog().Find<QCheckBox>("chkShowAllCh")->setChecked(false);
  ASSERT_LT(List("cmbChannel(0)")->findData(CH_TERMO1), 0);
  Dialog().Find<QPushButton>("cmdChannels")->click();
  Pass(1.1);
  EXPECT_GT(List("cmbChannel(0)")->findData(CH_TERMO1), 0);
}

TEST_F(BoxProperties, ColoursReachTheOtherBoxesASecondAfterTheLastChange) {
  Edit(CH_POWER);
  Type("txtColorHex", "ff");
  // The colour is on its own box by now, but the others still wait. One more second must bring it
  // to them.
  Pass(2.1);
  EXPECT_EQ(0x0000FFu, BoxOf(CH_POWER)->ForeColor());
  EXPECT_NE(0x0000FFu, BoxOf(CH_TORQUE)->color(gauge::IDC_NUMBER));
  Pass(1);
  EXPECT_EQ(0x0000FFu, BoxOf(CH_TORQUE)->color(gauge::IDC_NUMBER));

  BoxOf(CH_POWER)->color(gauge::IDC_NEEDLE, 0xFF00FF);
  Dialog().Find<QPushButton>("cmdChangeColour")->click();
  // Closing must apply the change that is still waiting, as no time passes before the other box is
  // checked. The colours also have to be the same once the dashboard is opened again.
  Dialog().close();
  EXPECT_EQ(0x002AFFu, BoxOf(CH_TORQUE)->color(gauge::IDC_NUMBER));
  EXPECT_EQ(0x0000FFu, BoxOf(CH_TORQUE)->color(gauge::IDC_NEEDLE));
  const QStringList coloured = Boxes();
  CloseGaugeFrame();
  Open();
  EXPECT_EQ(coloured, Boxes());
}

TEST_F(BoxProperties, NoStyleHidesTheDriveModeOnItsBlackGround) {
  Edit(CH_POWER);
  for (int style = gauge::GS_CYAN; style <= gauge::GS_USER; ++style) {
    List("cmbStyle")->setCurrentIndex(style);
    Pass(1.1);
    // The grey value runs from 0 to 255, and above 80 the text still stands out from black. The
    // wait lets each style take effect before the colour is read.
    EXPECT_GT(qGray(platform::Colour(platform::ForeColour(Gauges().lblStatus)).rgb()), 80) << style;
  }
}

TEST_F(BoxProperties, AGaugeOfTheMainWindowOffersItsChannelOnly) {
  Start();
  Box* box = MainWindow.gauge[2];
  QTest::mouseDClick(box, Qt::LeftButton);
  // Kind and style are fixed for the gauges of the main window. The chosen channel is stored under
  // the gauge's number, and closing the window enters the decimals that were still pending.
  EXPECT_FALSE(List("cmbType")->isEnabled() || List("cmbStyle")->isEnabled());
  ChooseChannel(0, CH_TERMO1);
  Type("txtDecimals", "3");
  Dialog().close();
  EXPECT_EQ(3, EngineControl->GchKey(CH_TERMO1, ch_decs).toInt());
  EXPECT_EQ("41", platform::Settings().Get(settingsOwner, "frmMain", "gauge2"));
}

}  // namespace
