// Where things stand on a chart, by numbers.
#include <gmock/gmock.h>

#include "engine/chart/axis.h"
#include "engine/chart/curve.h"
#include "engine/chart/label_places.h"
#include "engine/chart/scales.h"

using namespace engine;
using testing::ElementsAre;
using testing::FieldsAre;

namespace {

std::vector<float> Labelled(const std::vector<GridLine>& lines) {
  std::vector<float> values;
  for (const GridLine& line : lines) {
    if (line.IsLabelled()) values.push_back(line.value);
  }
  return values;
}

}  // namespace

TEST(ChartAxis, StepsAndTimesAreWrittenAsOperatorsReadThem) {
  for (const auto& [span, step] : std::initializer_list<std::pair<float, float>>{
           {0.3f, 0.05f}, {100, 10}, {101, 15}, {1500, 250}, {6000, 500}, {2000000, 500000}}) {
    EXPECT_FLOAT_EQ(NiceStep(span), step) << span;
  }
  EXPECT_EQ(FormatTimeLabel(75.5f), " 1m15.50");
  EXPECT_EQ(FormatTimeLabel(3725), "1h02m5.00");
  EXPECT_EQ(FormatTimeLabel(-12.3f), "-12.30");
  EXPECT_FLOAT_EQ(RoundDownToStep(47.2f, 20), 40);
}

TEST(ChartAxis, MapsBothWaysAndSurvivesUselessRanges) {
  AxisMap axis;
  axis.Set(0, 200, 480, -400, 1);
  // 480 - 400 * 50 / 200 = 380. The negative length makes values rise towards the top, where pixel
  // numbers are smaller.
  EXPECT_EQ(axis.ToPixel(50), 380);
  EXPECT_FLOAT_EQ(axis.ToValue(380), 50);
  axis.Set(0, 0, 10, 0, 0);  // as if the range were 0.1, one pixel long, at half size
  EXPECT_FLOAT_EQ(axis.Factor(), 5);
  axis.Set(5, 10, 100, 500, 1);
  // At 50 pixels per unit, pixel 20 would give 3.4 without this limit.
  EXPECT_FLOAT_EQ(axis.ToValue(20), 5) << "left of the axis lies its beginning";
}

TEST(ChartAxis, GridFollowsTheVisiblePart) {
  AxisMap axis;
  axis.Set(60, 100, 50, 1000, 32);  // scrolled to 60 s and enlarged: some 3 s are visible
  // 1000 / 100 * 32 makes 320 pixels per second, so pixels 50 to 1050 show 60 to 63.125 s. The
  // line at 60 would stand on the left edge and gets no label.
  EXPECT_THAT(Labelled(HorizontalGrid(axis, 0.5f, 50, 1050)), ElementsAre(60.5, 61, 61.5, 62, 62.5, 63));
}

TEST(ChartAxis, ScaleIsLabelledFromItsBeginning) {
  AxisMap axis;
  axis.Set(0, 100, 500, -500, 1);  // from 12 to 112
  // At five pixels per unit, 12 stands at pixel 500, which a height of 501 just keeps in sight.
  // Lines come every 5 and each fifth is labelled; 112 would fall on pixel 0 and gets no label.
  const std::vector<GridLine> lines = VerticalGrid(axis, 12, 25, 501);
  EXPECT_THAT(Labelled(lines), ElementsAre(12, 37, 62, 87));
  EXPECT_EQ(lines[1].value, 17);
  EXPECT_EQ(lines[1].pixel, 475);
}

TEST(ChartAxis, ScaleKeepsItsLabelsWhenItsBeginningIsOutOfSight) {
  AxisMap axis;
  // Labels still count from 0, which now stands at pixel 900, below the plot. At 10 pixels per
  // unit 40 falls on pixel 500, just outside a height of 500, so 60 is the first.
  axis.Set(0, 100, 900, -1000, 1);  // 40 to 90 are visible
  EXPECT_THAT(Labelled(VerticalGrid(axis, 0, 20, 500)), ElementsAre(60, 80));
  axis.Set(0, 100, -200, -1000, 1);  // -70 to -20
  EXPECT_THAT(Labelled(VerticalGrid(axis, 0, 20, 500)), ElementsAre(-60, -40));
}

TEST(ChartAxis, BandsAlternateAndScrollWithTheScale) {
  AxisMap axis;
  axis.Set(0, 100, 400, -400, 1);
  // A step of 20 takes 80 pixels. Every other interval is filled, counted from the value 0: 20 to
  // 40, 60 to 80, and below zero -20 to -40, cut at the bottom edge. Scrolling therefore moves the
  // bands without swapping them.
  EXPECT_THAT(GridBands(axis, 20, 500), ElementsAre(FieldsAre(480, 500), FieldsAre(240, 320), FieldsAre(80, 160)));
  axis.Set(0, 100, 600, -400, 1);  // the first line is out of sight
  EXPECT_THAT(GridBands(axis, 20, 500),
              ElementsAre(FieldsAre(440, 500), FieldsAre(280, 360), FieldsAre(120, 200), FieldsAre(0, 40)));
}

TEST(ChartAxis, LabelsTellNeighboursApart) {
  EXPECT_EQ(LabelDecimals(250.0f / LabelDivisor(1500)), 1) << "2.5, 5.0, 7.5: whole numbers would be wrong";
  EXPECT_EQ(LabelDecimals(0.05f), 2);
  EXPECT_EQ(LabelDecimals(20), 0);
  EXPECT_EQ(LabelStride(60, 25), 5);
}

TEST(ChartScales, MainScaleStandsNextToThePlot) {
  // Two that share a scale and the main one on the left, one on the right.
  const ScaleLayout layout = PlaceScales({{58, false, 2}, {50, false, 2}, {51, true, 3}, {49, false, 4}}, 49, 1000, 42);
  // 58 and 50 share scale 2, and 58 gets only a strip 21 wide. The main one, 49, follows at 21 +
  // 42 = 63, so the plot begins at 105.
  EXPECT_THAT(layout.scales,
              ElementsAre(FieldsAre(58, 0, 21, false, false, false), FieldsAre(50, 21, 42, false, false, true),
                          FieldsAre(51, 958, 42, true, false, true), FieldsAre(49, 63, 42, false, true, true)));
  EXPECT_EQ(layout.plotLeft, 105);
  EXPECT_EQ(layout.plotRight, 958);
}

TEST(ChartScales, LatestKeysKeepTheirScales) {
  const QueueChannel power{50, true, false, false}, torque{51, true, false, false}, enginePower{52, true, false, false};
  const QueueChannel hidden{49, false, false, false}, accelerator{40, true, true, false},
      exhaust{65, true, false, false};
  struct Case {
    const char* queue;
    int selected;
    std::vector<QueueChannel> channels;
    const char* expected;
  };
  // Each character of a queue is a key by its code: '2' is 50 and 'A' is 65. The latest stands
  // last; with room for two, the oldest leaves at the front, and a free place goes to another
  // visible channel.
  for (const auto& [queue, selected, channels, expected] : std::initializer_list<Case>{
           {"2", 51, {power, torque}, "23"},
           {"234", 49, {hidden, power, torque, enginePower}, "34"},  // a hidden channel gets none
           {"23", 50, {power, torque}, "32"},
           {"", 49, {hidden, enginePower, exhaust}, "4A"},  // nothing asked for is there
           {"2", 50, {power, torque}, "32"},                // the selected one stays the main one
           {"23", 51, {power, torque, accelerator}, "23"},
       }) {
    EXPECT_EQ(NextScalesQueue(queue, selected, channels, 2), expected) << queue << " " << selected;
  }
}

TEST(ChartCurve, KeepsEveryPeakAndDropsWhatRunsStraight) {
  std::vector<QPointF> points;
  for (int i = 0; i < 10000; ++i) points.emplace_back(i * 0.1, 100);
  points[5003].setY(20);
  const std::vector<QPointF> reduced = ReduceCurve(points, 1);
  // Only the dip at 5003 leaves the straight line; taking every n-th point could lose it.
  EXPECT_LT(reduced.size(), 10u);
  EXPECT_THAT(reduced, testing::Contains(points[5003]));

  // A run passes each speed twice: the way back is a line of its own.
  points.clear();
  for (int i = 0; i <= 200; ++i) points.emplace_back(i < 100 ? i * 5 : (200 - i) * 5, i < 100 ? 10 : 90);
  const std::vector<QPointF> back = ReduceCurve(points, 1);
  EXPECT_EQ(back.front(), points.front());
  EXPECT_EQ(back.back(), points.back());
  // Both legs cover nearly the same x, so merging points by x alone would mix heights 10 and 90
  // and lose the turn.
  EXPECT_THAT(back, testing::Contains(QPointF(500, 90)));
  EXPECT_LT(back.size(), 10u);
}

TEST(ChartLabels, NeverTouchAndStayInsideInTheOrderOfTheirPoints) {
  const QRectF area(0, 0, 400, 300);
  std::vector<PointLabel> labels;
  // The first five points lie within 28 pixels, but five labels 14 high need 70, so they have to
  // spread. The rectangles also reach x 410, past the area, and the topmost starts above it. The
  // heights are mixed so that the right order cannot come from the index.
  for (const int y : {30, 9, 16, 23, 2, 200}) labels.push_back({QPointF(390, y), QRectF(370, y - 17, 40, 14)});
  const std::vector<QRectF> places = PlaceLabels(labels, area);
  EXPECT_EQ(places[5], QRectF(360, 183, 40, 14)) << "alone: above its point";
  for (size_t i = 0; i < places.size(); ++i) {
    for (size_t j = 0; j < i; ++j) EXPECT_EQ(places[i].y() < places[j].y(), labels[i].point.y() < labels[j].point.y());
    EXPECT_TRUE(area.contains(places[i])) << i;
    for (size_t j = 0; j < i; ++j) EXPECT_FALSE(places[i].intersects(places[j])) << i << " " << j;
  }
}
