// The chart under the mouse, its views, and the channels beside it.
#include <QTest>
#include <QTimer>

#include "app/channels/channels.h"
#include "shared/chart_options.h"
#include "shared/rec_ctrl.h"
#include "tests/app/mainwindow/opened_window.h"

using namespace app;
using namespace shared;

namespace {

// Starts each test with two runs. The newer one goes to the top, so "second" is test 0 and "first"
// is test 1; in the grid they are rows 1 and 2, below the heading.
class ChartTest : public OpenedWindow {
 protected:
  ChartTest() {
    AddRun("first");
    AddRun("second");
    platform::RunEvents();
  }
  // Sends the move straight to the chart, so the result does not depend on where the real mouse
  // is. What follows from it may be delayed, hence the RunEvents after it in some tests.
  void Point(QPoint at) const {
    QMouseEvent event(QEvent::MouseMove, at, window.oGraphs->mapToGlobal(at), Qt::NoButton, {}, {});
    QApplication::sendEvent(window.oGraphs, &event);
  }
  QPoint Middle() const { return window.oGraphs->rect().center(); }
  // Column 2 of the list holds the channel's key as text. The row is looked up anew on each call,
  // because a pointer to it may not outlive a change of the list. Null means that the channel is
  // not listed.
  QTreeWidgetItem* Row(int key) const {
    for (int i = 0; i < window.lstChannels->topLevelItemCount(); ++i) {
      if (window.lstChannels->topLevelItem(i)->text(2).toInt() == key) return window.lstChannels->topLevelItem(i);
    }
    return nullptr;
  }
  // Gives one byte for each visible channel, in channel order: key 50 becomes the character '2'.
  // Sort the result before comparing it with a fixed set.
  static QByteArray VisibleKeys() {
    QByteArray keys;
    for (int channel = 0; channel < ChannelCount(); ++channel) {
      if (EngineControl->Gch(channel, ch_visible).toInt()) keys += char(EngineControl->Gch(channel, ch_key).toInt());
    }
    return keys;
  }
};

TEST_F(ChartTest, TellsTheValuesUnderTheCursor) {
  Point(Middle());
  platform::RunEvents();
  ASSERT_TRUE(Row(CH_ENGINE));
  const int position = EngineControl->curPos(), channel = EngineControl->FindCh(0, CH_ENGINE);
  ASSERT_GT(position, 0);
  // The list shows engine speed as a whole number, so the recorded value is rounded before the two
  // are compared.
  EXPECT_EQ(TextValue(Row(CH_ENGINE)->text(1)), std::round(EngineControl->DataMatrix(0, position, channel)));
  EXPECT_TRUE(window.estado->Text("x_val").startsWith("T"));
  EXPECT_EQ(window.estado->Text("name"), "second");
}

TEST_F(ChartTest, TheMapIsSmallAndShowsTheTrackOfTheSelectedTest) {
  AddRun("without a track");
  // The new run is test 0 and gets no track; the two older ones have moved down to 1 and 2.
  for (const int test : {1, 2}) {
    EngineControl->Test(test, TD_GPS_valid_data, 1);
    for (const int key : {CH_GPS_LON, CH_GPS_LAT}) {
      const int channel = EngineControl->AddCh(test, key, 0);
      // Both tracks have the same longitudes. In test 1 the latitudes have the same wave of 100,
      // which gives a straight line; in test 2 the wave is 200, which gives a curve. So the two
      // maps must differ.
      const int wave = key == CH_GPS_LON ? 100 : 100 * test;
      for (int i = 0; i < EngineControl->testsize(test); ++i)
        EngineControl->DataMatrix(test, i, channel, float(40 + std::sin(i / double(wave))));
    }
  }
  Config.enable_gps_main_window = 1;
  QImage shown[3];
  // Row 1, the test without a track, comes last, so that the map has to disappear after it was
  // shown.
  for (const int row : {2, 3, 1}) {
    window.grd->Row(row);
    EXPECT_EQ(window.picGPS->isVisible(), row > 1) << row;
    shown[row - 1] = window.picAUX->Image().toImage();
  }
  EXPECT_FALSE(shown[1] == shown[2]);
  EXPECT_LT(window.picGPS->height(), window.height() / 4);
  EXPECT_LT(window.picGPS->width(), window.width() / 4);
}

// The clock stands still unless the test moves it. The second press comes at the same moment as
// the first and is ignored, so the view stays at 1; after a tenth of a second the next press
// counts.
TEST_F(ChartTest, KeysStepThroughTheViewsButNotTooFast) {
  const platform::HeldClock clock;
  const auto step = [this](Qt::Key key) {
    QTest::keyClick(&window, key, Qt::ControlModifier);
    return window.optX->currentIndex();
  };
  EXPECT_EQ(step(Qt::Key_Left), 1);
  EXPECT_EQ(EngineControl->Mode(), GM_MODE_SPEED);
  EXPECT_EQ(step(Qt::Key_Left), 1);
  platform::SkipAhead(0.1);
  EXPECT_EQ(step(Qt::Key_Left), 2);
  platform::SkipAhead(0.1);
  EXPECT_EQ(step(Qt::Key_Right), 1);
}

TEST_F(ChartTest, TheMenuListsTestsAndChannelsByKind) {
  Config.show_internal_channels = 0;
  QMenu* menu = window.popup.Build();
  ASSERT_TRUE(menu);
  EXPECT_EQ(menu->defaultAction()->text(), "second");
  EXPECT_FALSE(menu->findChild<QAction*>("pmTest0(1)")->isChecked());
  // The number in the entry's name is the index of the test, so this selects test 1, in row 2 of
  // the grid.
  menu->findChild<QAction*>("pmTest0(1)")->trigger();
  EXPECT_EQ(EngineControl->TestSelCUR(), 1);
  EXPECT_EQ(window.grd->Row(), 2);

  // The selected channel hides, another one shows.
  EngineControl->SelKey(CH_POWER);
  // Builds the menu afresh for each choice, so that its entries match the present state. The
  // lambda has to return nothing, since FAIL leaves it with a plain return.
  const auto toggle = [this](int key) {
    for (QAction* entry : window.popup.Build()->actions()) {
      if (entry->data().toInt() == key) return entry->trigger();
    }
    FAIL() << key;
  };
  toggle(CH_POWER);
  EXPECT_EQ(EngineControl->GchKey(CH_POWER, ch_visible), 0);
  // A hidden channel can not stay selected, so the selection moves on; showing the channel again
  // brings it back.
  EXPECT_NE(EngineControl->SelKey(), CH_POWER);
  toggle(CH_POWER);
  EXPECT_EQ(EngineControl->GchKey(CH_POWER, ch_visible), 1);
  EXPECT_EQ(EngineControl->SelKey(), CH_POWER);
}

TEST_F(ChartTest, TheCutToolShowsOneTestAndCutsIt) {
  Press("cut");
  EXPECT_TRUE(window.chart.CutToolActive);
  // While the tool is active the other test is hidden, so that the cut can only concern the one in
  // sight.
  EXPECT_EQ(EngineControl->Test(1, TD_Visible).toInt(), 0);
  EXPECT_NE(EngineControl->Test(0, TD_Visible).toInt(), 0);
  const int before = EngineControl->testsize(0);
  Point(Middle());
  // Answers what the click asks, so it has to exist before the click and until the click has been
  // handled.
  const MessageAnswers yes;
  QTest::mouseClick(window.oGraphs, Qt::LeftButton, {}, Middle());
  EXPECT_LT(EngineControl->testsize(0), before);
  EXPECT_EQ(Tests.Text(0, column::Mark), "*");
  // One cut ends the tool, and its button has to come up with it.
  EXPECT_FALSE(window.chart.CutToolActive);
  EXPECT_FALSE(window.Find<QAction>("cut")->isChecked());
}

// The list keeps comments in one line, with '|' between the lines of the text box. They are stored
// when the box loses the focus.
TEST_F(ChartTest, TypedCommentsBelongToTheTestAndCountAsAChange) {
  window.optX->addTab("Comments");
  Tests.Text(0, column::Comments, "one|two");
  window.optX->setCurrentIndex(3);
  EXPECT_EQ(window.txtComments->toPlainText(), "one\ntwo");
  window.txtComments->setFocus();
  // Leaving the box without typing must not mark the test as changed.
  window.grd->setFocus();
  EXPECT_EQ(Tests.Text(0, column::Mark), "");
  window.txtComments->setFocus();
  window.txtComments->setPlainText("#3\nnew");
  window.grd->setFocus();
  // On the way into the list '#' becomes "[]" and the line break becomes '|'.
  EXPECT_EQ(Tests.Text(0, column::Comments), "[]3|new");
  EXPECT_EQ(Tests.Text(0, column::Mark), "*");
  window.txtComments->setFocus();
  window.txtComments->setPlainText("newer");
  // A click on another view has to store the text too, before the box is hidden.
  QTest::mouseClick(window.optX, Qt::LeftButton, {}, window.optX->tabRect(0).center());
  EXPECT_EQ(Tests.Text(0, column::Comments), "newer");
  EXPECT_FALSE(window.txtComments->isVisible());
}

// What is typed belongs to test 0, which was selected when typing began. If the text were stored
// by the selection at the time of the update, it would end up in test 1.
TEST_F(ChartTest, TypedCommentsStayWithTheirTestWhateverIsSelectedMeanwhile) {
  window.optX->addTab("Comments");
  window.optX->setCurrentIndex(3);
  Press("mnShowHideAll");
  window.txtComments->setFocus();
  window.txtComments->setPlainText("typed");
  EngineControl->TestSelCUR(1);  // as a starting run does
  window.ActualizaVentanas();
  EXPECT_EQ(Tests.Text(0, column::Comments), "typed");
  EXPECT_EQ(Tests.Text(1, column::Comments), "");
  // After storing, the box shows the comments of test 1, which has none.
  EXPECT_EQ(window.txtComments->toPlainText(), "");
}

TEST_F(ChartTest, RemovingAChannelAsksAboutThatOneAndKeepsTheRollerSpeed) {
  for (const int key : {CH_POWER, CH_TORQUE}) {
    EngineControl->SelKey(key);
    // Made anew for each channel, so that its list of messages holds just the question about this
    // one.
    const MessageAnswers no(Answer::No);
    Press("mnRemoveCh");
    ASSERT_EQ(no.shown.size(), 1u);
    const QString name = EngineControl->Info(0, EngineControl->FindCh(0, key), ch_name).toString();
    EXPECT_TRUE(no.shown[0].text.contains("'" + name + "'")) << qPrintable(no.shown[0].text);
  }
  // Even when the answer is yes, the roller speed must remain at index 0.
  EngineControl->SelKey(CH_ROLLER_M);
  const MessageAnswers yes;
  Press("mnRemoveCh");
  EXPECT_EQ(EngineControl->FindCh(0, CH_ROLLER_M), 0);
}

// Taking a language sets the texts of the window again, which must neither switch back to another
// view nor hide the comments.
TEST_F(ChartTest, ANewLanguageLeavesTheViewAsItIs) {
  window.optX->addTab("Comments");
  window.optX->setCurrentIndex(3);
  window.TakeLanguage();
  EXPECT_EQ(window.optX->currentIndex(), 3);
  EXPECT_TRUE(window.txtComments->isVisible());
}

// The relay panel is shown first, so that there is something extra to hide and to bring back.
TEST_F(ChartTest, NothingButTheChartShowsInItsOwnView) {
  window.ShowRelayPanel(true);
  window.ToggleChartOnlyView();
  EXPECT_FALSE(window.fraRelay->isVisible());
  // A run begins and ends.
  window.ShowPicRec(true);
  window.ShowPicRec(false);
  // Outside this view, the end of the gauges brings the channel list back. Here it has to stay
  // hidden until the view is left.
  window.gauges.ShowGaugesRunning(false);
  EXPECT_FALSE(window.tbr->isVisible());
  EXPECT_FALSE(window.lstChannels->isVisible());
  window.ToggleChartOnlyView();
  EXPECT_TRUE(window.fraRelay->isVisible());
  EXPECT_TRUE(window.tbr->isVisible());
  EXPECT_TRUE(window.lstChannels->isVisible());
}

// Taking the tick away hides a channel on the chart; setting it shows the channel and selects it
// too.
TEST_F(ChartTest, TicksShowAndHideChannels) {
  ASSERT_TRUE(Row(CH_ENGINE) && Row(CH_POWER));
  Row(CH_ENGINE)->setCheckState(0, Qt::Unchecked);
  EXPECT_EQ(EngineControl->GchKey(CH_ENGINE, ch_visible), 0);
  Row(CH_ENGINE)->setCheckState(0, Qt::Checked);
  EXPECT_EQ(EngineControl->GchKey(CH_ENGINE, ch_visible), 1);
  EXPECT_EQ(EngineControl->SelKey(), CH_ENGINE);

  Press("mnShowHPTQ");
  QByteArray visible = VisibleKeys();
  // VisibleKeys follows the order of the channels, which does not matter here.
  std::sort(visible.begin(), visible.end());
  EXPECT_EQ(visible, "234");
  EXPECT_EQ(EngineControl->SelKey(), CH_POWER);
  EXPECT_EQ(Row(CH_ENGINE)->checkState(0), Qt::Unchecked);
  Press("mnShowAll");
  // With all of them shown, there is one visible key for every row of the list.
  EXPECT_EQ(VisibleKeys().size(), window.lstChannels->topLevelItemCount());
}

TEST_F(ChartTest, AndItsListHaveTheSameChannelSelected) {
  // Events run first, so that an update of the list that is still queued has been made. Exactly
  // one row may be selected, that of the selected channel.
  const auto expect = [this](int key) {
    platform::RunEvents();
    EXPECT_EQ(EngineControl->SelKey(), key);
    EXPECT_EQ(window.lstChannels->selectedItems(), QList{Row(key)});
  };
  const auto click = [this](int key) {
    const QRect place = window.lstChannels->visualItemRect(Row(key));
    // At 60 pixels from the left the click lands on the row and not on its tick, which would show
    // or hide the channel.
    QTest::mouseClick(window.lstChannels->viewport(), Qt::LeftButton, {}, {60, place.center().y()});
  };
  Press("mnShowHPTQ");
  expect(CH_POWER);
  click(CH_TORQUE);
  expect(CH_TORQUE);
  // The click makes this row current for the keyboard, but a channel that is not shown can not be
  // selected, so torque stays selected.
  click(CH_ENGINE);  // not on the chart
  expect(CH_TORQUE);
  const MessageAnswers no(Answer::No);
  Press("mnRemoveCh");
  // The question is about the selected channel, not about the row that was clicked last.
  EXPECT_TRUE(no.shown[0].text.contains(Row(CH_TORQUE)->text(0)));

  // Space works on the current row, which is still the engine's: the first press shows and selects
  // it, the second hides it again. The selection then moves away, but the keyboard keeps its
  // place.
  QTest::keyClick(window.lstChannels, Qt::Key_Space);
  expect(CH_ENGINE);
  QTest::keyClick(window.lstChannels, Qt::Key_Space);
  EXPECT_EQ(window.lstChannels->currentItem(), Row(CH_ENGINE)) << "the keyboard goes on from there";
  // Now the selection changes from the side of the chart and the list has to follow.
  SelectNextVisibleChannel(1);
  EngineControl->Refresh();
  expect(EngineControl->SelKey());
}

TEST_F(ChartTest, InternalChannelsComeAndGoWithoutMovingTheList) {
  EngineControl->GchKey(CH_ROLLER_DIF, ch_available, 2);
  Config.show_internal_channels = 0;
  Press("mnShowHPTQ");
  Point(Middle());
  QTreeWidget* list = window.lstChannels;
  // So low that the rows do not fit, or the list could not be scrolled to 2.
  list->setFixedHeight(100);
  // The current row is torque while power is the selected channel, so the list has to keep both
  // apart when its rows change.
  list->setCurrentItem(Row(CH_TORQUE));
  list->verticalScrollBar()->setValue(2);
  platform::RunEvents();
  ASSERT_EQ(list->verticalScrollBar()->value(), 2);
  const int listed = list->topLevelItemCount();
  const QString power = Row(CH_POWER)->text(1);
  // The first press adds rows and the second takes them away. The place, the current row, the
  // selection and the value under the cursor must survive both.
  for (const bool internal : {true, false}) {
    Press("mnInternal");
    platform::RunEvents();
    EXPECT_EQ(list->topLevelItemCount() > listed, internal);
    EXPECT_EQ(list->verticalScrollBar()->value(), 2);
    EXPECT_EQ(list->currentItem(), Row(CH_TORQUE));
    EXPECT_EQ(list->selectedItems(), QList{Row(EngineControl->SelKey())});
    EXPECT_EQ(Row(CH_POWER)->text(1), power);
  }
  // Internal channels are hidden again by now, yet the command for this one has to list it.
  ASSERT_FALSE(Row(CH_ROLLER_DIF));
  Press("mnShowRollerDif");
  EXPECT_TRUE(Row(CH_ROLLER_DIF));
}

TEST_F(ChartTest, AGroupGetsAChartOfItsOwn) {
  QTabBar* groups = window.optGroups;
  ASSERT_GT(groups->count(), 2);
  QTest::mouseClick(groups, Qt::LeftButton, {}, groups->tabRect(2).center());
  // The data of a tab is an index into ChannelGroups, whose keys become the filter of the second
  // chart.
  EXPECT_EQ(EngineControl->ChGroupFilter2().toLatin1(), ChannelGroups[size_t(groups->tabData(2).toInt())].keys);
  const int chosen = CurrentChannelGroup;
  // Has the chart painted with the new group before the mouse is put near its bottom edge, where
  // the lower chart is.
  window.oGraphs->grab();
  Point({Middle().x(), window.oGraphs->height() - 30});
  EXPECT_FALSE(window.lstChannels->isEnabled()) << "it has no part in the lower chart";
  QEvent leave(QEvent::Leave);
  QApplication::sendEvent(window.oGraphs, &leave);
  EXPECT_TRUE(window.lstChannels->isEnabled());
  // The first tab stands for no group: it empties the filter, but the group chosen last is
  // remembered.
  QTest::mouseClick(groups, Qt::LeftButton, {}, groups->tabRect(0).center());
  EXPECT_EQ(EngineControl->ChGroupFilter2(), "");
  EXPECT_EQ(CurrentChannelGroup, chosen);
  QTest::keyClick(groups, Qt::Key_Right);
  EXPECT_EQ(EngineControl->ChGroupFilter2().toLatin1(), ChannelGroups[size_t(groups->tabData(1).toInt())].keys);
}

TEST_F(ChartTest, ADoubleClickRenamesAGroup) {
  QTabBar* groups = window.optGroups;
  const QPoint tab = groups->tabRect(1).center();
  const TextAnswers answer("Mixture");
  QTest::mouseClick(groups, Qt::LeftButton, {}, tab);
  // A second on the held or real clock separates the clicks, so these two must count as single
  // ones and ask nothing.
  platform::SkipAhead(1);
  QTest::mouseClick(groups, Qt::LeftButton, {}, tab);  // too late for a second one
  EXPECT_EQ(groups->tabText(1), "Lambda");
  platform::SkipAhead(1);
  QTest::mouseClick(groups, Qt::LeftButton, {}, tab);
  QTest::mouseDClick(groups, Qt::LeftButton, {}, tab);
  EXPECT_EQ(groups->tabText(1), "Mixture");
  // The arrow keys change tabs in quick succession, which must not be taken for another double
  // click: the name has been asked for once.
  for (const Qt::Key key : {Qt::Key_Left, Qt::Key_Right, Qt::Key_Left, Qt::Key_Right}) QTest::keyClick(groups, key);
  EXPECT_EQ(answer.asked.size(), 1u);
}

TEST_F(ChartTest, F2RenamesTheGroupThatWasClicked) {
  QTabBar* groups = window.optGroups;
  const TextAnswers answer("Tom & Jerry");
  // The ampersand is doubled because a tab bar takes a single one as the mark of a shortcut key.
  // The first tab keeps its name and asks nothing, so there is one question in all.
  for (const auto& [tab, text] : {std::pair(2, "Tom && Jerry"), {0, "All"}}) {
    QTest::mouseClick(groups, Qt::LeftButton, {}, groups->tabRect(tab).center());
    // The key goes to whatever has the focus after the click, so this also checks that F2 works
    // from there.
    QTest::keyClick(window.focusWidget(), Qt::Key_F2);
    EXPECT_EQ(groups->tabText(tab), text);
  }
  EXPECT_EQ(answer.asked.size(), 1u);
}

TEST_F(ChartTest, RemovesAChannelFromTheSelectedTestOnly) {
  EngineControl->SelKey(CH_ENGINE);
  {
    // In a scope of its own, so that this answer is gone before the one that says yes takes over.
    const MessageAnswers no(Answer::No);
    Press("mnRemoveCh");
    EXPECT_EQ(no.shown.size(), 1u);
  }
  EXPECT_GE(EngineControl->FindCh(0, CH_ENGINE), 0);
  const MessageAnswers yes;
  Press("mnRemoveCh");
  // A channel that a test does not have gives -1. The other test must keep its own.
  EXPECT_EQ(EngineControl->FindCh(0, CH_ENGINE), -1);
  EXPECT_GE(EngineControl->FindCh(1, CH_ENGINE), 0);
  EXPECT_FALSE(Tests.Text(0, column::Channels).contains(QChar(CH_ENGINE)));
}

}  // namespace
