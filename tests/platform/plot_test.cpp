/*
 * Tests the plot by mouse and by drawing: dragging dots and turning pixels back into values, data
 * that gives no sensible range, and the look of its styles side by side. PixelOf serves as the
 * link between values and mouse positions, so a plot needs its size and curves before it is asked.
 */
#include "platform/forms/plot.h"

#include <QtTest/QTest>
#include <cmath>

#include "platform/forms/controls.h"
#include "tests/support/looks.h"

using namespace platform;

namespace {

// Presses and releases without a move between; with both points equal it is a plain click.
void DragOver(Plot& plot, QPointF from, QPointF to) {
  QTest::mousePress(&plot, Qt::LeftButton, {}, from.toPoint());
  QTest::mouseRelease(&plot, Qt::LeftButton, {}, to.toPoint());
}

TEST(Plot, GivesADraggedDotWithinItsAxes) {
  Plot plot;
  plot.resize(600, 400);
  plot.xAxis = {.to = 10, .fixed = true};
  plot.yAxis = {.to = 100, .fixed = true};
  plot.Show({{.points = {{8, 80}}, .style = Plot::Dots}, {.points = {{1, 10}, {5, 50}}, .draggable = true}});
  QList<QPointF> drops;
  plot.dropped = [&](Plot::Dot dot, QPointF value) {
    // Curve and point count from 0, so this is {5, 50}, the second point of the second curve.
    EXPECT_EQ(dot, (Plot::Dot{1, 1}));
    drops << value;
  };
  const QPointF dot = plot.PixelOf({5, 50});
  DragOver(plot, dot, dot);                    // a click
  DragOver(plot, plot.PixelOf({8, 80}), dot);  // not to be dragged
  EXPECT_TRUE(drops.isEmpty());

  DragOver(plot, dot, plot.PixelOf({7, 20}));
  DragOver(plot, dot, {2, 2});
  ASSERT_EQ(drops.size(), 2);
  // The mouse works in whole pixels, so the value comes back only roughly; both tolerances are 0.5
  // % of their axis.
  EXPECT_NEAR(drops[0].x(), 7, 0.05);
  EXPECT_NEAR(drops[0].y(), 20, 0.5);
  // Pixel {2, 2} lies left of and above the axes, so the value is held at their ends, x = 0 and y
  // = 100.
  EXPECT_EQ(drops[1], QPointF(0, 100));

  QTest::mousePress(&plot, Qt::LeftButton, {}, dot.toPoint());
  // The held dot no longer exists, so the release must not report a drop with its old index.
  plot.Show({});  // the curve goes while its dot is held
  QTest::mouseRelease(&plot, Qt::LeftButton, {}, {50, 50});
  EXPECT_EQ(drops.size(), 2);
  EXPECT_FALSE(plot.Pointed());
}

TEST(Plot, HoldsWhateverItIsGiven) {
  // One point or two equal ones give a range of zero, and NAN or INFINITY must not spoil the range
  // of the others. The first and last points are finite in each case, as their pixels are checked.
  const QList<QList<QPointF>> cases = {
      {{0, 0}}, {{-3, -0.002}, {-1, 0.004}}, {{1e20, 2e6}, {1e20, 2e6}}, {{1, 1}, {NAN, 2}, {3, INFINITY}, {4, 1}}};
  Plot plot;
  plot.resize(300, 200);
  for (const QList<QPointF>& points : cases) {
    plot.Show({{.points = points, .style = Plot::Area}});
    plot.grab();
    EXPECT_TRUE(QRectF(plot.rect()).contains(plot.PixelOf(points.first())));
    EXPECT_TRUE(QRectF(plot.rect()).contains(plot.PixelOf(points.last())));
  }
}

TEST(Plot, LooksAlikeForAllItsUses) {
  ApplyLooks(*qApp);
  auto *losses = new Plot, *histogram = new Plot, *ramp = new Plot, *empty = new Plot;
  QWidget window;
  Give(&window, Column{Row{losses, histogram}, Row{ramp, empty}});
  QList<QPointF> loss, power, counts;
  for (double rpm = 0; rpm < 3300; rpm += 400)
    loss << QPointF(rpm, 12 + rpm / 90), power << QPointF(rpm, rpm * rpm / 6e5);
  for (double ratio = 3; ratio < 4; ratio += 0.01)
    counts << QPointF(ratio, 400 / (1 + std::pow((ratio - 3.42) * 30, 2)));
  // The label has two lines: 1000 gives "1000" above "60".
  losses->xAxis = {.title = "RPM, km/h",
                   .label = [](double rpm) { return QString("%1\n%2").arg(rpm).arg(rpm * 0.06); }};
  losses->yAxis.title = "Nm";
  losses->rightAxis = {.title = "HP", .colour = colours::warning};
  losses->Show(
      {{.points = loss, .style = Plot::Dots, .name = "Torque"},
       {.points = power, .colour = colours::warning, .style = Plot::Dashed, .name = "Power", .onRight = true}});
  histogram->xAxis = {.title = "Ratio", .from = 3, .to = 4};
  // Bar 42 stands at 3 + 42 * 0.01 = 3.42, the peak of the counts and the place of the labelled
  // line.
  histogram->Show({{.points = counts, .style = Plot::Bars, .marked = 42}}, {{3.42, "3.42"}});
  ramp->Show({{.points = loss, .style = Plot::Area},
              {.points = loss, .style = Plot::OnlyDots, .marked = 2, .draggable = true}});
  empty->emptyText = "Enter the points in the table";
  empty->setEnabled(false);
  EXPECT_TRUE(LooksRight(window, "plots"));
}

}  // namespace
