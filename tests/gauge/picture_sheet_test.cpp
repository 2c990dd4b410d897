// One picture of all gauges: every kind in every style, small and large, at its limits, in warning, without a value.
// Whoever changes how gauges look has TORVANE_PICTURES name a folder and looks at gauges.png there.
#include <gtest/gtest.h>

#include <QPainter>
#include <cmath>

#include "gauge/dialix41.h"
#include "platform/wait.h"
#include "tests/support/picture.h"

namespace {

using namespace gauge;

// Stands for the dashboard: black at the top and bottom, blue in the middle.
class Sheet : public QWidget {
 public:
  // A gauge that shows `value` of 0 to 8000.
  Dialix41& Add(int type, int style, const QSize& size, float value) {
    // Starts a new row when the gauge would pass 1880, which leaves a margin of 10 in the sheet's
    // width of 1890.
    if (x + size.width() > 1880) NewRow();
    auto* gauge = new Dialix41(this);
    // Has to come before the geometry: an unlocked gauge would snap to the grid, and places such
    // as x = 10 are not on it.
    gauge->DoNotMove(1);
    gauge->setGeometry(QRect(QPoint(x, y), size));
    x += size.width() + 10;
    rowHeight = std::max(rowHeight, size.height());
    gauge->Type(type);
    // A style brings its own subtype, so callers that want another mask set Subtype after Add has
    // returned.
    gauge->Style(style);
    gauge->Caption("Engine");
    gauge->Units("RPM");
    gauge->Max(8000);
    gauge->decs(0);
    gauge->enabled(true);
    // Comes after the scale and the switching on. A caller that adds a warning limit afterwards
    // gives the value once more.
    gauge->Value(0, value);
    return *gauge;
  }

  void NewRow() {
    x = 10;
    y += rowHeight + 10;
    rowHeight = 0;
  }

  void Show() {
    // Closes the last row, so that y is now the height of the whole sheet.
    NewRow();
    resize(1890, y);
    show();
    platform::RunEvents();
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    QLinearGradient sky(0, 0, 0, height());
    sky.setColorAt(0, Qt::black);
    sky.setColorAt(0.5, QColor(0, 0, 0x50));
    sky.setColorAt(1, Qt::black);
    QPainter(this).fillRect(rect(), sky);
  }

 private:
  // The place for the next gauge and the height of the tallest one in the current row, which
  // decides how far NewRow moves down.
  int x = 10, y = 10, rowHeight = 0;
};

void DrawChart(Dialix41& chart) {
  chart.Key(49);
  chart.Keys(1, 60);
  chart.Keys(2, 48);
  for (int i = 0; i < 300; ++i) {
    // A square wave: 100 rows at 3000, 100 at 5000, then 3000 again for the rest of the 300 rows.
    chart.Value(1, i % 200 < 100 ? 3000 : 5000);
    chart.Value(2, 2500 + 800 * std::sin(i / 25.0f));
    // Stays between 2000 and 6000. Slot 0 is written last, when the other two slots already have
    // this row's values.
    chart.Value(0, 4000 + 1800 * std::sin(i / 40.0f) + 200 * std::sin(i * 1.3f));
  }
}

TEST(PictureSheet, ShowsEveryKindInEveryStyle) {
  Sheet sheet;
  const QSize large(220, 220), small(100, 100);
  for (int style = GS_CYAN; style <= GS_GREEN_SHORT; ++style) sheet.Add(E_GAUGE, style, large, 5350);
  sheet.NewRow();
  for (int style = GS_CYAN; style <= GS_GREEN_SHORT; ++style) {
    sheet.Add(E_GAUGE, style, small, 5350);
    sheet.Add(E_GAUGE, style, small, 5350).Subtype(GMASK_ARC);
  }
  sheet.NewRow();
  for (const int mask :
       std::initializer_list<int>{GMASK_ARC, GMASK_SPHERE, GMASK_LITTLE_LINES, GMASK_SHORT_NEEDLE | GMASK_LITTLE_LINES,
                                  GMASK_ARC | GMASK_SHORT_NEEDLE | GMASK_SPHERE, GMASK_SPHERE | GMASK_LITTLE_LINES}) {
    // The remainder spreads the masks over GS_BLACK and the two styles after it, so they are not
    // all drawn in one colour.
    sheet.Add(E_GAUGE, GS_BLACK + mask % 3, large, 6200).Subtype(mask);
  }
  sheet.NewRow();

  // Limits, warnings, no value, two needles, a two-sided scale, a peak.
  sheet.Add(E_GAUGE, GS_BLACK, large, 0);
  // Far beyond the maximum of 8000, to show where the needle stops.
  sheet.Add(E_GAUGE, GS_BLACK, large, 20000);
  for (const int mask : {0, int(GMASK_SHORT_NEEDLE)}) {
    Dialix41& high = sheet.Add(E_GAUGE, GS_BLACK, large, 0);
    high.Subtype(mask);
    high.WarningMax(7000);
    // With no warning time the warning is there at once; otherwise the picture would have to wait
    // for it.
    high.WarningTime(0);
    // Between the warning limit of 7000 and the end of the scale at 8000.
    high.Value(0, 7400);
  }
  const auto addLow = [&](int type, int style, const QSize& size) {
    Dialix41& low = sheet.Add(type, style, size, 900);
    low.WarningMin(1000);
    // Repeats the 900 from Add, because the lower limit of 1000 was not yet set when it first
    // arrived.
    low.Value(0, 900);
    return &low;
  };
  addLow(E_GAUGE, GS_BLUE_SHORT, large);
  addLow(E_GAUGE, GS_BLACK, large);
  sheet.Add(E_GAUGE, GS_BLACK, large, 4000).enabled(false);
  sheet.Add(E_GAUGE, GS_BLUE_SHORT, large, 4000).enabled(false);
  // Falls from 6100 to 3000, so that a mark left at the peak stands apart from the needle.
  sheet.Add(E_GAUGE, GS_BLACK, large, 6100).Value(0, 3000);
  Dialix41& target = sheet.Add(E_GAUGE, GS_GREEN, large, 0);
  target.Keys(1, 60);
  target.Value(1, 4500);
  target.Value(0, 4100);
  // With a maximum of 500 zero lies in the middle for -500, and at a sixth of the scale for -100
  // (100 of 600).
  for (const float minimum : {-500.0f, -100.0f}) {
    Dialix41& torque = sheet.Add(E_GAUGE, GS_BLUE_SHORT, large, 320);
    torque.Subtype(GMASK_ARC | GMASK_LITTLE_LINES);
    torque.Caption("Torque");
    torque.Units("N*m");
    torque.Min(minimum);
    torque.Max(500);
  }
  Dialix41& noTorque = sheet.Add(E_GAUGE, GS_BLUE_SHORT, large, 0);
  noTorque.Subtype(GMASK_ARC);
  noTorque.Min(-8000);
  noTorque.enabled(false);
  // The value is given while the scale still ends at 8000. After Min and Max it lies at 0.23 /
  // 0.6, about 38 percent.
  Dialix41& lambda = sheet.Add(E_GAUGE, GS_RED, large, 0.93f);
  lambda.Min(0.7f);
  lambda.Max(1.3f);
  lambda.decs(3);
  lambda.Caption("Lambda");
  lambda.Units("");
  // Seven digits and a decimal point, to see whether a long number still fits into a dial.
  sheet.Add(E_GAUGE, GS_GREEN_SHORT, large, 123456.7f).decs(1);
  sheet.NewRow();

  for (int style = GS_CYAN; style <= GS_GREEN_SHORT; ++style) sheet.Add(E_NUMBER, style, QSize(240, 120), 5350);
  for (int style = GS_CYAN; style <= GS_GREEN_SHORT; ++style) sheet.Add(E_NUMBER, style, QSize(80, 60), 5350);
  Dialix41& hot = sheet.Add(E_NUMBER, GS_BLUE_SHORT, QSize(160, 80), 0);
  hot.Caption("Engine Temperature");
  hot.Units("°C");
  hot.WarningMax(110);
  hot.WarningTime(0);
  hot.decs(1);
  hot.Value(0, 118.4f);
  sheet.Add(E_NUMBER, GS_BLUE_SHORT, QSize(160, 80), 0).enabled(false);
  addLow(E_NUMBER, GS_BLUE_SHORT, QSize(160, 80));
  addLow(E_NUMBER, GS_GREEN, QSize(80, 60))->ShowPeak(1);
  Dialix41& peak = sheet.Add(E_NUMBER, GS_BLACK, QSize(160, 80), 7321);
  peak.Value(0, 900);
  // The peak is switched on only after the drop from 7321 to 900, so the two figures differ
  // clearly.
  peak.ShowPeak(1);
  sheet.Add(E_NUMBER, GS_BLACK, QSize(80, 60), -12345.6f).decs(1);
  sheet.Add(E_STATUS, GS_BLUE_SHORT, QSize(160, 80), 0).Caption("AWD");
  sheet.Add(E_STATUS, GS_GREEN, QSize(240, 120), 0).Caption("Ready to start");
  sheet.NewRow();

  for (int style = GS_CYAN; style <= GS_GREEN_SHORT; ++style) {
    for (const QSize& size : {QSize(80, 300), QSize(60, 200)}) {
      Dialix41& bar = sheet.Add(E_TERMO, style, size, 86.4f);
      bar.Caption("Water");
      bar.Max(style == GS_RED ? 130 : 100);
      bar.decs(1);
      // The red bars run from -20 to 130, so 86.4 fills 106.4 / 150, about 71 percent, instead of
      // 86.4 percent.
      if (style == GS_RED) bar.Min(-20);
    }
  }
  Dialix41& boiling = sheet.Add(E_TERMO, GS_BLUE_SHORT, QSize(120, 300), 0);
  boiling.Max(100);
  boiling.WarningMax(95);
  boiling.WarningTime(0);
  boiling.Value(0, 140);
  sheet.Add(E_TERMO, GS_BLACK, QSize(120, 300), 40).enabled(false);
  sheet.NewRow();

  for (const int style : {GS_CYAN, GS_GREEN, GS_BLACK, GS_RED, GS_BLUE_SHORT, GS_GREEN_SHORT}) {
    Dialix41& chart = sheet.Add(E_SCROLLER, style, QSize(500, 250), 0);
    // Cyan and black charts show no number, the two green ones that of slot 0, red and
    // GS_BLUE_SHORT those of slots 0 and 1.
    chart.ShowNumber(0, style != GS_CYAN && style != GS_BLACK);
    chart.ShowNumber(1, style == GS_RED || style == GS_BLUE_SHORT);
    DrawChart(chart);
  }
  DrawChart(sheet.Add(E_SCROLLER, GS_BLUE_SHORT, QSize(240, 160), 0));
  sheet.Add(E_SCROLLER, GS_BLUE_SHORT, QSize(240, 160), 0).enabled(false);

  sheet.Show();
  SavePicture(sheet, "gauges");
  // Reaches all gauges, since Add makes each a child of the sheet.
  for (Dialix41* gauge : sheet.findChildren<Dialix41*>()) {
    const QImage picture = gauge->grab().toImage();
    QSet<QRgb> colours;
    for (int y = 0; y < picture.height(); ++y) {
      for (int x = 0; x < picture.width(); ++x) colours += picture.pixel(x, y);
    }
    // A gauge that painted nothing but a plain fill would have a single colour. More than 20 shows
    // that something was drawn, not that it looks right.
    EXPECT_GT(colours.size(), 20) << "kind " << gauge->Type() << ", style " << gauge->Style() << " is empty";
  }
}

}  // namespace
