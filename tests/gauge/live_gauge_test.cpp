/*
 * Puts real gauge widgets in a window, feeds them and checks the values they hold, what they paint
 * and how they answer the mouse and keys. Many tests hand a gauge the addresses of local variables
 * with PeekAddr, change the variables and call Tick, so that the gauge reads them while events
 * run. Results are then read back with Value, compared as grabbed images or counted as paint
 * events. The gauges keep the bare addresses, so no events may run once those variables are gone.
 * GaugeMembers goes through the numbered control interface instead, and GaugeOnTheGrid sends mouse
 * and key events.
 */
#include <gtest/gtest.h>

#include <QTest>

#include "gauge/dialix41.h"
#include "platform/clock.h"
#include "platform/controls.h"
#include "platform/wait.h"
#include "shared/slot.h"

namespace {

using namespace gauge;

struct Window : QWidget {
  Window() { resize(800, 600); }

  // A gauge that has been painted, on its place on the grid.
  Dialix41& Add(int type, const QSize& size = {200, 200}) {
    // The window owns the gauge as its Qt parent, so the returned reference lasts only as long as
    // the window.
    auto* gauge = new Dialix41(this);
    gauge->setGeometry(QRect(QPoint(100, 100), size));
    gauge->Type(type);
    gauge->enabled(true);
    gauge->show();
    show();
    // The first paints happen here, so that a test which counts paints or compares images starts
    // from a settled gauge.
    platform::RunEvents();
    return *gauge;
  }
};

// Lets the gauges read their addresses.
void Tick() {
  // Each SkipAhead below is followed by this call too, so that the gauges get to act on the later
  // time.
  platform::Wait(0.025);
}

// What is painted while `act` runs and the events after it.
int PaintsDuring(QWidget& widget, const std::function<void()>& act) {
  struct Counter : QObject {
    int paints = 0;
    bool eventFilter(QObject*, QEvent* event) override {
      paints += event->type() == QEvent::Paint;
      // False passes the event on; with true the widget would never paint.
      return false;
    }
  } counter;
  // Qt drops the filter by itself when the counter is destroyed at the end of the function.
  widget.installEventFilter(&counter);
  act();
  // An update requested by `act` is only posted, so its paint has to be let through before the
  // count is read.
  platform::RunEvents();
  return counter.paints;
}

TEST(LiveGauge, ReadsFloatsAndValueSlotsByAddress) {
  Window window;
  Dialix41& gauge = window.Add(E_GAUGE);
  float speed = 120;
  shared::ValueSlot target;
  target.Store(90);
  gauge.PeekAddr(0, 0, &speed);
  gauge.PeekAddr(1, 0, &target);
  Tick();
  EXPECT_EQ(gauge.Value(0), 120);
  EXPECT_NEAR(gauge.Value(1), 90, 0.001);

  EXPECT_EQ(PaintsDuring(gauge, Tick), 0) << "nothing has changed";
  float taken;
  // This uses up the slot's freshness, which the gauge must not depend on to keep its 90.
  target.TakeFresh(taken);
  EXPECT_EQ(PaintsDuring(gauge, Tick), 0) << "somebody else has seen the value, which is still the same";
  speed = 130;
  EXPECT_GT(PaintsDuring(gauge, Tick), 0);
  EXPECT_EQ(gauge.Value(0), 130);

  // A null address detaches the slot: speed goes on to 200, but the gauge keeps the 130 it read
  // last.
  gauge.PeekAddr(0, 0, nullptr);
  speed = 200;
  Tick();
  EXPECT_EQ(gauge.Value(0), 130);
}

TEST(LiveGauge, ShowsNoValueWhileThereIsNone) {
  Window window;
  Dialix41& gauge = window.Add(E_NUMBER, {200, 100});
  float value = 50;
  int16_t valid = 1;
  gauge.PeekAddr(0, 0, &value);
  // The second argument picks what the address is for: 0 is the value, 1 a flag that there is a
  // value, 2 a flag that holds the gauge still.
  gauge.PeekAddr(0, 1, &valid);
  Tick();
  const QImage withValue = gauge.grab().toImage();
  valid = 0;
  value = 70;
  Tick();
  const QImage withoutValue = gauge.grab().toImage();
  EXPECT_NE(withValue, withoutValue);
  // Back to the very number of the first picture, so a gauge that repaints only for a different
  // number would stay blank here.
  value = 50;
  valid = 1;
  Tick();
  EXPECT_EQ(gauge.grab().toImage(), withValue) << "the same value as before is a value";
}

TEST(LiveGauge, StandsStillWhileItIsHeld) {
  Window window;
  Dialix41& gauge = window.Add(E_GAUGE);
  float value = 100;
  int16_t hold = 0;
  gauge.PeekAddr(0, 0, &value);
  gauge.PeekAddr(0, 2, &hold);
  Tick();
  const QImage before = gauge.grab().toImage();
  hold = 1;
  value = 900;
  Tick();
  EXPECT_EQ(gauge.grab().toImage(), before);
  hold = 0;
  Tick();
  EXPECT_NE(gauge.grab().toImage(), before) << "no further value is needed";

  gauge.enabled(false);
  hold = 1;
  // Set during the hold, while the value stays at 900, so the repaint after the release must come
  // without a new number.
  gauge.Caption("Roller");
  Tick();
  hold = 0;
  EXPECT_GT(PaintsDuring(gauge, Tick), 0) << "nor one for a new caption";
}

TEST(LiveGauge, NumbersFollowSlowlyButArrive) {
  Window window;
  Dialix41& gauge = window.Add(E_NUMBER, {200, 100});
  // With a divider of 10 the values 10 to 40 leave the picture alone and the fifth, 50, changes
  // it.
  gauge.SlowDivider(10);
  const QImage start = gauge.grab().toImage();
  for (int i = 1; i <= 4; ++i) {
    gauge.Value(0, 10.0f * i);
    EXPECT_EQ(gauge.grab().toImage(), start) << i;
  }
  gauge.Value(0, 50);
  const QImage fifth = gauge.grab().toImage();
  EXPECT_NE(fifth, start);
  gauge.Value(0, 60);
  // The 60 is held back at first; after 0.3 seconds it has to show without another call to Value.
  platform::SkipAhead(0.3);
  Tick();
  EXPECT_NE(gauge.grab().toImage(), fifth) << "the last value shows although no other follows";
}

TEST(LiveGauge, WarnsOfAValueThatStaysTooHigh) {
  Window window;
  Dialix41& gauge = window.Add(E_NUMBER, {200, 100});
  float value = 120;
  gauge.WarningMax(100);
  gauge.WarningTime(0.5);
  gauge.PeekAddr(0, 0, &value);
  Tick();
  // One pixel stands for the whole background, so it has to lie clear of the digits and the
  // caption.
  const auto background = [&] { return gauge.grab().toImage().pixelColor(12, 30); };
  EXPECT_NE(background(), QColor(Qt::red));
  // The limit of 100 was passed at the first Tick; 0.6 seconds more exceed the warning time of
  // 0.5, and only then does the red appear.
  platform::SkipAhead(0.6);
  Tick();
  EXPECT_EQ(background(), QColor(Qt::red));
  EXPECT_EQ(gauge.color(IDC_BG_NUMBER), 0xD0F0D0u) << "a layout that is saved now keeps its colours";
}

TEST(LiveGauge, QueuedRowsLeaveEvenly) {
  Window window;
  Dialix41& chart = window.Add(E_SCROLLER, {400, 200});
  chart.EnableFifo(1);
  for (int row = 1; row <= 30; ++row) {
    chart.Value(1, float(-row));
    // Slot 0 comes last in each row. Further down, writing slot 0 alone is enough to fill the
    // queue.
    chart.Value(0, float(row));
  }
  EXPECT_EQ(chart.Value(0), 0) << "still queued";
  platform::SkipAhead(0.4);
  Tick();
  // About 10 rows in 0.4 seconds is 25 a second, so the 2 seconds that follow are ample for the 20
  // rows left.
  EXPECT_NEAR(chart.Value(0), 10, 2);
  EXPECT_EQ(chart.Value(1), -chart.Value(0)) << "the slots of a row stay together";
  // GetM(2) is 1 while rows are waiting and 0 once the queue has run empty.
  EXPECT_EQ(chart.GetM(2), 1);
  platform::SkipAhead(2);
  Tick();
  EXPECT_EQ(chart.Value(0), 30);
  EXPECT_EQ(chart.GetM(2), 0);

  // The 256th row fills the queue, and row 1 comes out without any time passing or events running.
  for (int row = 1; row <= 256; ++row) chart.Value(0, float(row));
  EXPECT_EQ(chart.Value(0), 1) << "a full queue shows its oldest row at once";
}

TEST(LiveGauge, AQueueThatNobodyFillsTakesTheLiveValues) {
  Window window;
  Dialix41& chart = window.Add(E_SCROLLER, {400, 200});
  float value = 7;
  chart.PeekAddr(0, 0, &value);
  chart.EnableFifo(1);
  platform::SkipAhead(0.1);
  Tick();
  EXPECT_EQ(chart.Value(0), 7);
}

TEST(LiveGauge, AStripChartMovesWithTimeOnlyWhenItReadsItsValues) {
  Window window;
  Dialix41& chart = window.Add(E_SCROLLER, {400, 200});
  chart.Key(49);
  chart.Value(0, 500);
  platform::RunEvents();
  // Lets the paints caused by setting the value die down before the count starts.
  platform::Wait(0.05);
  EXPECT_EQ(PaintsDuring(chart, [] { platform::Wait(0.1); }), 0);
  const float value = 500;
  chart.PeekAddr(0, 0, &value);
  // The value is the same 500, so the chart moves because of time. More than one paint is asked
  // for, as a single one could come from the new address.
  EXPECT_GT(PaintsDuring(chart, [] { platform::Wait(0.1); }), 1);
}

TEST(LiveGauge, ANewKindKeepsChannelAndAddresses) {
  Window window;
  Dialix41& gauge = window.Add(E_GAUGE);
  const float value = 3;
  const int16_t valid = 1, hold = 0;
  gauge.Key(53);
  gauge.PeekAddr(0, 0, &value);
  gauge.PeekAddr(0, 1, &valid);
  gauge.PeekAddr(0, 2, &hold);
  // Setting a style also sets the subtype: this one brings the short needle, which the change of
  // kind below clears while the style stays.
  gauge.Style(GS_BLUE_SHORT);
  EXPECT_EQ(gauge.Subtype(), GMASK_SHORT_NEEDLE);
  gauge.Type(E_NUMBER);
  EXPECT_EQ(gauge.Keys(0), 53);
  EXPECT_EQ(gauge.PeekAddr(0, 0), &value);
  EXPECT_EQ(gauge.PeekAddr(0, 1), &valid);
  // The address of the hold flag is the one that does not survive the change to E_NUMBER.
  EXPECT_EQ(gauge.PeekAddr(0, 2), nullptr);
  EXPECT_EQ(gauge.Style(), GS_BLUE_SHORT);
  EXPECT_EQ(gauge.Subtype(), 0);
  EXPECT_EQ(gauge.size(), QSize(200, 200));
}

TEST(GaugeMembers, AreReachedByNumber) {
  using platform::Access;
  const std::unique_ptr<QObject> object(platform::CreateControl("Dialix41Lib.Dialix41"));
  auto* gauge = qobject_cast<Dialix41*>(object.get());
  ASSERT_TRUE(gauge);
  const auto put = [&](int id, const QVariantList& arguments) { platform::Invoke(gauge, id, Access::Put, arguments); };
  const auto get = [&](int id, const QVariantList& arguments = {}) {
    return platform::Invoke(gauge, id, Access::Get, arguments);
  };
  put(1, {true});
  put(32, {0, 12.5});
  EXPECT_EQ(get(32, {0}).toFloat(), 12.5f);
  // Members 13 and 33 reach the same channel: 53 put through the first is read from slot 0 of the
  // second, and 54 goes the other way.
  put(13, {53});
  EXPECT_EQ(get(33, {0}).toInt(), 53);
  put(33, {0, 54});
  EXPECT_EQ(gauge->Key(), 54);
  // A colour travels as a signed int, so -1 has to arrive as 0xFFFFFFFF.
  put(38, {int(IDC_NUMBER), -1});
  EXPECT_EQ(gauge->color(IDC_NUMBER), 0xFFFFFFFFu);
  const float live = 1;
  put(36, {0, 0, QVariant::fromValue(reinterpret_cast<quintptr>(&live))});
  EXPECT_EQ(gauge->PeekAddr(0, 0), &live);
  // Slot 6 takes no address: the put passes without an error and 0 is read back.
  put(36, {6, 0, QVariant::fromValue(reinterpret_cast<quintptr>(&live))});
  EXPECT_EQ(get(36, {6, 0}).toULongLong(), 0u);
  EXPECT_EQ(get(31).value<quintptr>(), reinterpret_cast<quintptr>(gauge));
  EXPECT_THROW(get(99), platform::ControlError);
  // Member 32 needs a slot number; leaving it out is an error, just like the unknown member 99.
  EXPECT_THROW(get(32), platform::ControlError);

  put(21, {120});
  put(2, {"Speed"});
  put(20, {int(E_TERMO)});
  Dialix41 copy;
  // The kind, channel, maximum and caption set by number must survive the trip through Properties
  // into a second gauge.
  copy.Properties(gauge->Properties());
  EXPECT_EQ(copy.Type(), E_TERMO);
  EXPECT_EQ(copy.Key(), 54);
  EXPECT_EQ(copy.Max(), 120);
  EXPECT_EQ(copy.Caption(), "Speed");
}

void Drag(QWidget& widget, QPoint from, QPoint by) {
  // Both points are fixed in window coordinates before the press, because the gauge and its own
  // coordinates move along with the mouse.
  const QPoint start = widget.mapTo(widget.window(), from);
  QWindow* window = widget.window()->windowHandle();
  QTest::mouseMove(window, start);
  QTest::mousePress(window, Qt::LeftButton, {}, start);
  QTest::mouseMove(window, start + by);
  QTest::mouseRelease(window, Qt::LeftButton, {}, start + by);
  platform::RunEvents();
}

TEST(GaugeOnTheGrid, MovesAndResizesWithTheMouse) {
  Window window;
  Dialix41& number = window.Add(E_NUMBER, {200, 100});
  // From (100, 100) this leads to (167, 75), which the grid of 20 rounds down to (160, 60).
  Drag(number, {50, 50}, {67, -25});
  EXPECT_EQ(number.geometry(), QRect(160, 60, 200, 100));
  // Pulls at the right edge: 200 + 105 = 305 becomes 300, and the height changes although the
  // mouse did not move down.
  Drag(number, {195, 95}, {105, 0});
  EXPECT_EQ(number.size(), QSize(300, 140)) << "the height follows from the width";

  Dialix41& dial = window.Add(E_GAUGE);
  // 230 is rounded down to 220, and a dial stays square.
  Drag(dial, {195, 100}, {30, 0});
  EXPECT_EQ(dial.size(), QSize(220, 220));

  number.DoNotMove(1);
  const QRect place = number.geometry();
  Drag(number, {50, 50}, {100, 100});
  EXPECT_EQ(number.geometry(), place);
  QTest::keyClick(&number, Qt::Key_Right);
  EXPECT_EQ(number.geometry(), place.translated(20, 0)) << "keys move a locked gauge";
}

TEST(GaugeOnTheGrid, SnapsUnlessItIsLocked) {
  Window window;
  Dialix41& gauge = window.Add(E_NUMBER, {50, 40});
  // 50 x 40 is below the smallest size, so both sides are raised, to 80 x 60.
  EXPECT_EQ(gauge.geometry(), QRect(100, 100, 80, 60));
  gauge.move(135, 119);
  platform::RunEvents();
  EXPECT_EQ(gauge.pos(), QPoint(120, 100));
  gauge.DoNotMove(1);
  // Once locked, a gauge keeps a place off the grid and even a size below the minimum.
  gauge.setGeometry(33, 7, 55, 44);
  platform::RunEvents();
  EXPECT_EQ(gauge.geometry(), QRect(33, 7, 55, 44));
}

TEST(GaugeOnTheGrid, TellsOfTheMouse) {
  Window window;
  Dialix41& dial = window.Add(E_GAUGE);
  QStringList events;
  QObject::connect(&dial, &Dialix41::MouseDown, [&](int button, int shift, int x, int y) {
    events += QString("down %1 %2 %3 %4").arg(button).arg(shift).arg(x).arg(y);
  });
  QObject::connect(&dial, &Dialix41::DblClick, [&] { events += "double"; });
  QTest::mousePress(&dial, Qt::RightButton, Qt::ControlModifier, {100, 50});
  QTest::mouseDClick(&dial, Qt::LeftButton, {}, {100, 50});
  // The right button and the Control key both arrive as 2, and the double click adds no second
  // "down".
  EXPECT_EQ(events, QStringList({"down 2 2 100 50", "double"}));
  // The point is 3 pixels inside the dial's rectangle, yet no child is found there.
  EXPECT_EQ(window.childAt(103, 103), nullptr) << "the corners around a dial belong to the window";
}

}  // namespace
