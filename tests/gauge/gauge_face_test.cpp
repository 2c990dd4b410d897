/*
 * Tests the gauge faces and their helpers directly, without a window. A value enters with
 * SetSlotValue, TakeValues hands it to the drawing and returns the area that changes, and
 * DrawValue paints it over the face. Peaks and range are read back from the ConfigT that the test
 * owns, because the gauge works on that object and not on a copy. Time is moved on with SkipAhead,
 * so holding and blinking are checked without waiting.
 */
#include "gauge/gauge_face.h"

#include <gtest/gtest.h>

#include "gauge/colour.h"
#include "gauge/needle_gauge.h"
#include "gauge/panel_gauges.h"
#include "gauge/scale_step.h"
#include "gauge/scroller_gauge.h"

namespace {

using namespace gauge;

// Draws a complete picture in the order that the faces need: layout for the current size, the
// fixed face, then the values. TakeValues comes before DrawValue so that the latest values are
// shown. Size, mask and slots have to be set before the call.
QImage Picture(GaugeFace& face) {
  QImage picture(face.width, face.height, QImage::Format_ARGB32_Premultiplied);
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  face.OnResize();
  face.DrawFace(painter);
  face.TakeValues();
  face.DrawValue(painter, picture.rect());
  return picture;
}

TEST(Scale, StepsSuitTheRange) {
  struct Case {
    float range, step, divisor;
    int steps;
  };
  // The float 1.3f - 0.7f is not exactly 0.6, and still six steps must be counted. The divisor
  // shortens the labels: a range of 2000 with divisor 100 is labelled up to 20.
  for (const Case& c : {Case{0.3f, 0.05f, 1, 6},
                        {1.2f, 0.1f, 1, 12},
                        {1.3f - 0.7f, 0.1f, 1, 6},
                        {210, 15, 1, 14},
                        {1000, 100, 1, 10},
                        {2000, 200, 100, 10},
                        {3000, 500, 1000, 6},
                        {8000, 1000, 1000, 8},
                        {140000, 10000, 1000, 14},
                        {20000000, 2000000, 1000000, 10}}) {
    const ScaleStep scale = ChooseScaleStep(c.range);
    EXPECT_EQ(scale.step, c.step) << c.range;
    EXPECT_EQ(scale.divisor, c.divisor) << c.range;
    EXPECT_EQ(CountSteps(c.range, scale.step), c.steps) << c.range;
  }
}

TEST(Scale, LabelsHaveTheDecimalsThatTheyNeed) {
  EXPECT_EQ(ScaleLabel(20), "20");
  // The product is not exactly 0.3, but rounding noise must not add decimals. In the same way a
  // tiny negative number below gives "0" without a sign.
  EXPECT_EQ(ScaleLabel(0.1f * 3), "0.3");
  EXPECT_EQ(ScaleLabel(0.05), "0.05") << "not the label of the next mark";
  EXPECT_EQ(ScaleLabel(3, 2), "3.00");
  EXPECT_EQ(ScaleLabel(-1e-9), "0");
}

TEST(Dial, PointsToTheValue) {
  struct Case {
    float min, max, value;
    double degrees;  // clockwise from straight down
  };
  // A scale without negative values covers 324 degrees from its start: 70 lies halfway from 20 to
  // 120, at 162. With a negative minimum, zero is at the top and the longer side gets 162 degrees.
  // For -100 to 500 the value -100 is a fifth of that to the left, at 147.6.
  for (const Case& c : {
           Case{20, 120, 20, 0},
           {20, 120, 70, 162},
           {0, 1000, 5000, 324 * 1.02},  // a little past the end
           {0, 7800, 7800, 345},         // not on the mark of 0
           {-50, 50, 0, 180},
           {-50, 50, 50, 342},
           {-50, 50, -50, 18},
           {-100, 500, 500, 342},  // the longer side decides
           {-100, 500, -100, 180 - 162 / 5.0},
       }) {
    ConfigT config;
    config.m_min = c.min;
    config.m_max = c.max;
    NeedleGauge dial(config);
    // The image is not needed. The call is made because it lays out the dial before the angle is
    // asked for.
    Picture(dial);
    EXPECT_NEAR(dial.ScaleAngle(c.value) * 180 / M_PI, c.degrees, 0.01)
        << c.value << " of " << c.min << " to " << c.max;
  }
}

TEST(Dial, DrawsItsNeedleWhereTheScaleSaysSo) {
  ConfigT config;
  NeedleGauge dial(config);
  dial.width = dial.height = 200;
  for (const int mask : {0, int(GMASK_ARC), int(GMASK_SHORT_NEEDLE)}) {
    dial.mask = mask;
    dial.slots[0].value = 0;
    const QImage atStart = Picture(dial);
    // The value is 277.8, and 277.8 / 1000 * 324 gives 90 degrees.
    dial.slots[0].value = 500 / 1.8f;  // of 1000: 90 degrees, to the left
    const QImage atLeft = Picture(dial);
    const int x = mask == GMASK_ARC ? 9 : 30, y = mask == GMASK_ARC ? 104 : 100;
    EXPECT_NE(atStart.pixel(x, y), atLeft.pixel(x, y)) << mask;
    // The mirrored point on the right must not change, which shows that the needle went to the
    // left and not just somewhere else.
    EXPECT_EQ(atStart.pixel(199 - x, y), atLeft.pixel(199 - x, y)) << mask;
  }
}

// How many pixels differ, and where.
std::pair<int, QRect> Difference(const QImage& a, const QImage& b, int tolerance) {
  std::pair<int, QRect> difference;
  for (int y = 0; y < a.height(); ++y) {
    for (int x = 0; x < a.width(); ++x) {
      const QColor one = a.pixelColor(x, y), other = b.pixelColor(x, y);
      // A pixel is judged by the channel that differs most, opacity included. Those above the
      // tolerance are counted, and the rectangle grows to enclose them, so it tells where to look.
      const int most = std::max({std::abs(one.red() - other.red()), std::abs(one.green() - other.green()),
                                 std::abs(one.blue() - other.blue()), std::abs(one.alpha() - other.alpha())});
      if (most <= tolerance) continue;
      ++difference.first;
      difference.second |= QRect(x, y, 1, 1);
    }
  }
  return difference;
}

// What is drawn into the changed area only must give the whole new picture.
TEST(Gauges, TellWhatHasChanged) {
  for (const int mask : {0, int(GMASK_ARC), int(GMASK_SHORT_NEEDLE), GMASK_ARC | GMASK_SHORT_NEEDLE}) {
    for (const int type : {E_GAUGE, E_NUMBER, E_TERMO}) {
      ConfigT config;
      std::unique_ptr<GaugeFace> face;
      if (type == E_GAUGE) face = std::make_unique<NeedleGauge>(config);
      if (type == E_NUMBER) face = std::make_unique<NumberGauge>(config);
      if (type == E_TERMO) face = std::make_unique<ThermoGauge>(config);
      face->width = face->height = 210;
      face->mask = mask;
      face->slots[1].key = 60;
      // This picture is carried through all the values and only ever patched. An area that
      // TakeValues forgets to report therefore stays wrong and is found.
      QImage shown = Picture(*face);
      // The list holds a repeated value, where nothing moves, and values beyond both ends of the
      // range.
      for (const float value : {3.0f, 480.0f, 530.0f, 530.0f, 990.0f, 1500.0f, -100.0f, 250.0f}) {
        face->SetSlotValue(0, value);
        face->slots[0].shownValue = value;
        face->slots[1].value = 1000 - value;
        const QRect changed = face->TakeValues();
        QImage whole(face->width, face->height, QImage::Format_ARGB32_Premultiplied);
        whole.fill(Qt::transparent);
        QPainter painter(&whole);
        painter.setRenderHint(QPainter::Antialiasing);
        face->DrawFace(painter);
        face->DrawValue(painter, whole.rect());
        painter.end();
        QPainter update(&shown);
        // Source mode replaces the pixels together with their transparency. With the usual mode
        // the old needle would shine through wherever the new picture is transparent.
        update.setCompositionMode(QPainter::CompositionMode_Source);
        update.drawImage(changed, whole, changed);
        update.end();
        const auto [count, where] = Difference(shown, whole, 0);
        EXPECT_EQ(count, 0) << "type " << type << ", mask " << mask << ", value " << value << ", at " << where.x()
                            << " " << where.y() << " " << where.width() << " " << where.height();
      }
    }
  }
}

TEST(StripChart, LooksTheSameAfterItIsDrawnAgain) {
  ConfigT config;
  config.m_type = E_SCROLLER;
  ScrollerGauge chart(config);
  chart.width = 300;
  chart.height = 200;
  chart.slots[0].key = 49;
  chart.slots[0].showNumber = false;
  QImage live = Picture(chart);
  for (int i = 0; i < 170; ++i) {
    chart.SetSlotValue(0, float(500 + 400 * std::sin(i / 15.0)));
    chart.slots[0].shownValue = chart.slots[0].value;
    chart.Record();
    // The sample has been recorded all the same, so the next drawing must catch up on two at once.
    // The last round, 169, is not a multiple of 3, so the live picture is complete in the end.
    if (i % 3 == 0) continue;  // not every sample gets a picture of its own
    chart.TakeValues();
    QPainter painter(&live);
    chart.DrawValue(painter, live.rect());
  }
  const QImage again = Picture(chart);
  EXPECT_LT(Difference(live, again, 60).first, 20) << "only the joints of the lines may differ a little";
}

TEST(StripChart, GrowsWithItsValuesWhenItHasNoRange) {
  ConfigT config;
  config.m_max = config.m_current_max = 0;
  ScrollerGauge chart(config);
  // The face has to be drawn once before the flag is looked at.
  Picture(chart);
  EXPECT_TRUE(chart.autoRange);
}

TEST(Peak, IsHeldAndThenDecays) {
  ConfigT config;
  config.m_maxPeakWaitTime = 2;
  config.m_maxPeakDecayPct = 10;
  NumberGauge gauge(config);
  gauge.SetSlotValue(0, 100);
  gauge.SetSlotValue(0, 30);
  EXPECT_EQ(config.m_maxPeak, 100);
  // Just past the two seconds of holding. From here each new value takes ten percent off the peak:
  // 100, 90, 81, 72.9. The 80 that follows is higher and becomes the peak at once.
  platform::SkipAhead(2.1);
  for (const float peak : {90.0f, 81.0f, 72.9f}) {
    gauge.SetSlotValue(0, 30);
    EXPECT_NEAR(config.m_maxPeak, peak, 0.001);
  }
  gauge.SetSlotValue(0, 80);
  EXPECT_EQ(config.m_maxPeak, 80);
  // More than 100 percent is cut to 100, also in the configuration itself, so one update takes the
  // whole peak away.
  config.m_maxPeakDecayPct = 150;
  platform::SkipAhead(2.1);
  gauge.SetSlotValue(0, 5);
  EXPECT_EQ(config.m_maxPeak, 0);
  EXPECT_EQ(config.m_maxPeakDecayPct, 100);
}

TEST(Peak, ComesToRestAboveAnIdleValue) {
  ConfigT config;
  NumberGauge gauge(config);
  gauge.SetSlotValue(0, 8000);
  platform::SkipAhead(31);
  // Taking off a percentage makes ever smaller steps. After this many updates the peak must be
  // exactly zero and not a tiny remainder.
  for (int i = 0; i < 15000; ++i) gauge.SetSlotValue(0, 0);
  EXPECT_EQ(config.m_maxPeak, 0);
}

TEST(Peak, OutlivesAValueThatIsNoNumber) {
  ConfigT config;
  NumberGauge gauge(config);
  // The NaN comes first on purpose: if it became the peak, no later comparison with it would be
  // true and the 50 could not replace it.
  for (const float value : {std::numeric_limits<float>::quiet_NaN(), 50.0f, std::numeric_limits<float>::infinity()}) {
    gauge.SetSlotValue(0, value);
  }
  EXPECT_EQ(config.m_maxPeak, 50);
}

TEST(Warning, BlinksWhenHighAndStaysWhenLow) {
  ConfigT config;
  config.m_warningMax = 100;
  config.m_warningMin = 10;
  config.m_warningTime = 0.5;
  NumberGauge gauge(config);
  // Sends the value, updates the warning and appends its state as a digit: 0 for none, 1 for high
  // and 2 for low.
  const auto states = [&](float value, int updates) {
    QString text;
    for (int i = 0; i < updates; ++i) {
      gauge.SetSlotValue(0, value);
      gauge.UpdateWarning();
      text += QString::number(gauge.warning);
    }
    return text;
  };
  // The value is too high from the start, but the warning waits until that has lasted for
  // m_warningTime, half a second.
  EXPECT_EQ(states(120, 3), "000");
  platform::SkipAhead(0.6);
  // The high warning goes out at the seventh update, which makes it blink. The low one further
  // down stays on through twelve.
  EXPECT_EQ(states(120, 7), "1111110");
  EXPECT_FALSE(gauge.IsWarningDue()) << "without a new value the blink lasts long enough to be seen";
  platform::SkipAhead(0.2);
  EXPECT_TRUE(gauge.IsWarningDue());
  EXPECT_EQ(states(120, 2), "11");
  EXPECT_EQ(gauge.Colour(IDC_BG_CONTROL), 0x0000FFu);
  // A style chosen during a warning must not cover the warning colour. It shows as soon as the
  // value is back in range.
  gauge.ApplyStyle(GS_BLACK);
  EXPECT_EQ(gauge.Colour(IDC_BG_CONTROL), 0x0000FFu);
  EXPECT_EQ(states(90, 1), "0");
  EXPECT_EQ(gauge.Colour(IDC_BG_CONTROL2), 0x404040u) << "the style that was chosen meanwhile";
  EXPECT_EQ(states(5, 12), "222222222222");
  config.m_warningMin = 0;
  EXPECT_EQ(states(5, 1), "0");
}

TEST(Colours, BlendAndScaleByChannel) {
  EXPECT_EQ(BlendColour(0x0000FF, 0xFF0000, 0), 0x0000FFu);
  // A share above 1 counts as 1, so the result is the second colour and no channel overflows.
  EXPECT_EQ(BlendColour(0x0000FF, 0xFF0000, 2), 0xFF0000u);
  EXPECT_EQ(BlendColour(0x102030, 0x304050, 0.5), 0x203040u);
  // Each channel is scaled on its own and cut off: 0xFF gives 0x7F and 0x01 gives 0.
  EXPECT_EQ(ScaleColour(0xFF8001, 0.5), 0x7F4000u);
  // Darkening subtracts and stops at zero: 0x50 - 0x18 is 0x38, while 0x10 becomes 0 and borrows
  // nothing from its neighbour.
  EXPECT_EQ(DarkenColour(0x501010, 0x18), 0x380000u);
}

}  // namespace
