/*
 * Checks the main window as a user sees it: what fits at several sizes, what the buttons and the
 * list tell, and how focus, mouse and splitters behave. The tests use the opened window of the
 * fixture directly, change its size or settings, and compare the geometry and visibility of its
 * panels. Several also save pictures, which are there to be looked at and decide nothing. Where
 * the window reacts through queued events, these have to run before the result is read.
 */
#include <QScopedValueRollback>
#include <QTest>

#include "tests/app/mainwindow/opened_window.h"

using namespace app;

using MainWindowLooks = OpenedWindow;

TEST_F(MainWindowLooks, NothingIsCutOffSmallOrLarge) {
  SavePicture(window, "main_empty");
  // Ten tests, Coupe_001 to Coupe_010, with factors from 0.92 to 1.10, so that the list and the
  // chart have something to show.
  for (int i = 1; i <= 10; ++i) AddRun(QString("Coupe_%1").arg(i, 3, 10, QChar('0')), 0.9 + i * 0.02);
  for (const auto& [width, height] : {std::pair{1366, 740}, {1920, 1040}, {3840, 2100}}) {
    window.resize(width, height);
    platform::RunEvents();
    SavePicture(window, "main_" + QString::number(width));
    // A geometry is relative to the parent of the widget, so this holds for panels that lie
    // directly in the client area.
    const auto fits = [&](QWidget* panel) { return window.client->rect().contains(panel->geometry()); };
    for (QWidget* panel : std::initializer_list<QWidget*>{window.tbr, window.lamp, window.grd, window.oGraphs,
                                                          window.optGroups, window.fraRealTime, window.estado}) {
      EXPECT_TRUE(panel->isVisible() && fits(panel)) << width << ' ' << panel->objectName().toStdString();
    }
    // At the smallest size the chart has to be higher than 370 of the 740 pixels.
    EXPECT_GT(window.oGraphs->height(), height / 2);
  }
  window.resize(1366, 740);
  Press("arrange");
  SavePicture(window, "main_arranged");
  for (const char* name : {"mnFile", "mnTest", "mnOpciones", "mnConnections"}) {
    auto* menu = window.Find<QMenu>(name);
    // Opens the menu without waiting for a choice, unlike exec, so that it can be pictured and
    // closed.
    menu->popup({0, 0});
    SavePicture(*menu, QString("menu_") + name);
    menu->close();
  }
  QMenu* menu = window.popup.Build();
  menu->popup({0, 0});
  SavePicture(*menu, "menu_chart");
  menu->close();
}

TEST_F(MainWindowLooks, ALargerFontLeavesTheMenusInSight) {
  // Puts the font size back when the test ends, also when a check fails, so that later tests start
  // with the usual one.
  const QScopedValueRollback larger(LanguageSettings.fontSize, 16.f);
  window.TakeLanguage();
  // Large menu titles may need a second row at this width, and the bar has to be high enough for
  // it.
  EXPECT_GE(window.menuBar->height(), window.menuBar->heightForWidth(window.width()));
  SavePicture(window, "main_large_font");
}

// The release of a quick tap would come before its press, which has left a field and so begun the refresh.
TEST_F(MainWindowLooks, ARefreshLeavesTheMouseForLater) {
  int moves = 0;
  QObject::connect(window.grd, &platform::FlexGrid::MouseMoved, [&moves] { ++moves; });
  // Puts a real mouse move in the queue. It must still be waiting after the refresh, so the count
  // stays 0 until the events run.
  QCursor::setPos(window.grd->mapToGlobal(window.grd->rect().center()));
  window.UpdateAll(HPC_NONE, -1);
  EXPECT_EQ(moves, 0);
  platform::RunEvents();
  EXPECT_EQ(moves, 1);
}

TEST_F(MainWindowLooks, ButtonsTellTheirNameAndKeyAndCoverNoTile) {
  for (const QAction* button : window.tbr->actions()) {
    EXPECT_TRUE(button->isSeparator() || !button->toolTip().isEmpty()) << qPrintable(button->objectName());
  }
  EXPECT_EQ(window.Find<QAction>("run")->toolTip(), "Start (F5)");
  window.ShowRelayPanel(true);
  platform::RunEvents();
  // Compares each closing cross with the widgets that share its parent, since only these have
  // geometries in the same coordinates.
  for (const QWidget* cross : {window.cmdGaugesClose, window.cmdPIDConfigClose}) {
    for (const QWidget* tile : cross->parentWidget()->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
      EXPECT_TRUE(tile == cross || !tile->geometry().intersects(cross->geometry())) << qPrintable(tile->objectName());
    }
  }
}

TEST_F(MainWindowLooks, TheListAdvisesWhileEmptyAndRoundsTheRatioOnlyForTheEye) {
  const QWidget* advice = window.grd->findChild<QWidget*>("lblNoTests");
  EXPECT_TRUE(advice->isVisible());
  AddRun("Coupe");
  EXPECT_FALSE(advice->isVisible());
  // The cell shows three decimals, while the number behind it keeps all six for calculating.
  Tests.Text(0, column::Ratio, " 3.051485");
  EXPECT_EQ(window.grd->Text(1, column::Ratio), "3.051");
  EXPECT_EQ(Tests.Number(0, column::Ratio), 3.051485);
  RemoveTestFromList(0);
  EXPECT_TRUE(advice->isVisible());
}

TEST_F(MainWindowLooks, TheBenchProfilesTakeNeitherTheKeyboardNorWhatIsBeingTyped) {
  AddRun("Coupe");
  window.cmbProfiles->show();
  // Opens the list and takes the entry that is current in it. Doing so must not leave the focus in
  // the box.
  const auto choose = [this] {
    QTest::mouseClick(window.cmbProfiles, Qt::LeftButton);
    QTest::keyClick(window.cmbProfiles->view(), Qt::Key_Return);
    platform::RunEvents();
  };
  const auto activate = [this] {
    window.activateWindow();
    platform::RunEvents();
  };
  activate();
  window.grd->setFocus();
  choose();
  EXPECT_EQ(window.focusWidget(), window.grd);
  activate();
  // The click opens the editor in the name cell of the first test. Choosing a profile then has to
  // store the unfinished text rather than drop it.
  QTest::mouseClick(window.grd->viewport(), Qt::LeftButton, {}, {60, 45});
  QTest::keyClicks(window.Find<QLineEdit>("txtGrd"), "typed");
  choose();
  EXPECT_EQ(Tests.Text(0, column::Name), "typed");
}

TEST_F(MainWindowLooks, TheChartCanHaveTheWindowForItself) {
  const QRect before = window.oGraphs->geometry();
  // The first press gives the chart the full width, the second has to restore its place to the
  // pixel.
  for (const bool alone : {true, false}) {
    QTest::keyClick(&window, Qt::Key_F11, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_EQ(window.grd->isVisible(), !alone);
    EXPECT_EQ(window.tbr->isVisible(), !alone);
    EXPECT_EQ(window.oGraphs->width() == window.client->width(), alone);
  }
  EXPECT_EQ(window.oGraphs->geometry(), before);
}

TEST_F(MainWindowLooks, BarsMoveWhatTheyPart) {
  const int list = window.lstChannels->width(), chart = window.oGraphs->height();
  // The move is sent to the point "way" in the bar's own coordinates, not to the start plus "way".
  // The release at the start must not move the bar back.
  const auto drag = [](QWidget* bar, QPoint way) {
    const QPoint start = bar->rect().center();
    QTest::mousePress(bar, Qt::LeftButton, {}, start);
    QMouseEvent move(QEvent::MouseMove, way, bar->mapToGlobal(way), Qt::NoButton, Qt::LeftButton, {});
    QApplication::sendEvent(bar, &move);
    QTest::mouseRelease(bar, Qt::LeftButton, {}, start);
  };
  drag(window.fraSplitterH, {60, 0});
  EXPECT_EQ(window.lstChannels->width(), list + 60);
  // This bar lies below the chart's share in the sense that moving it down by 80 makes the chart
  // 80 lower in height.
  drag(window.fraSplitterV, {0, 80});
  EXPECT_EQ(window.oGraphs->height(), chart - 80);
  // A way that leads out of the window is ignored, not cut to the largest possible one, so the
  // height stays as the drag before left it.
  drag(window.fraSplitterV, {0, 5000});  // out of the window
  EXPECT_EQ(window.oGraphs->height(), chart - 80);
}
