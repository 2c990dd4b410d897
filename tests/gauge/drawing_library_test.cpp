/*
 * Drives the drawing library through its DD_ functions and checks what it stores, draws and does
 * with the mouse. The fixture ties a widget to one numbered slot, sends values and properties to
 * that slot and renders it into an image whose pixels can be compared or counted. Slots outlive a
 * test, so Bind has to set the type anew before anything else is expected of them. Colours go in
 * with red in the lowest byte, while pixels are read with blue there: 0x0000FF is found as
 * 0xFFFF0000. The last tests need no slot and check scale steps, colour conversion and the colour
 * chart.
 */
#include <gtest/gtest.h>

#include <QMouseEvent>
#include <QPainter>
#include <QWidget>

#include "gauge/dialix50/dialix50.h"
#include "gauge/scale_step.h"
#include "tests/support/picture.h"

namespace {

using namespace gauge;

class DrawingLibrary : public testing::Test {
 protected:
  static constexpr int16_t slot = 7;

  void Bind(int16_t type, QSize size = {400, 300}) {
    box.setGeometry(QRect({45, 59}, size));
    DD_Set_HWND(slot, &box, type);
    DD_Set_Type(slot, type);  // the slot may have been filled by another test
  }
  QImage Rendered() {
    QImage picture(box.size(), QImage::Format_RGB32);
    DD_Render(slot, &picture);
    return picture;
  }
  // Counts exact matches only, so blended pixels at the edge of a line are left out. RGB32 takes
  // four bytes a pixel and its rows have no padding, which allows the image to be read as one run.
  int Count(QRgb colour) {
    const QImage picture = Rendered();
    const auto* first = reinterpret_cast<const QRgb*>(picture.constBits());
    return int(std::count(first, first + picture.width() * picture.height(), colour));
  }
  // The y goes in before the x, so that it is already there when the x arrives.
  void Plot(float x, float y) {
    DD_Set_Value(slot, y, 1);
    DD_Set_Value(slot, x, 0);
  }
  void Drag(QPoint from, QPoint to) {
    const auto send = [this](QEvent::Type type, QPoint at, Qt::MouseButton button) {
      QMouseEvent event(type, at, at, button, Qt::LeftButton, {});
      QCoreApplication::sendEvent(&box, &event);
    };
    send(QEvent::MouseButtonPress, from, Qt::LeftButton);
    send(QEvent::MouseMove, to, Qt::NoButton);
    send(QEvent::MouseButtonRelease, to, Qt::LeftButton);
  }

  // Must stay ahead of box. Members are destroyed in reverse order, so box leaves its parent
  // first; the other way round the parent would try to delete a member.
  QWidget window;
  QWidget box{&window};
};

TEST_F(DrawingLibrary, KeepsPropertiesAndTextsUntilTheKindChanges) {
  Bind(0);
  // Bind asked for 45, 59. Both are rounded down to the grid of 20.
  EXPECT_EQ(QPoint(40, 40), box.pos());
  EXPECT_FALSE(box.mask().isEmpty());
  DD_Set_Prop(slot, DD_DECIMALS, 2.9f);
  DD_Set_Prop(slot, DD_MAX, 2000);
  DD_Set_Prop(slot, DD_KEY + 1, 51);
  DD_Set_Text(slot, std::string(150, 'c').c_str(), std::string(25, 'u').c_str());
  // Naming another type for a slot in use does not change its kind: it still reads 0, and the
  // properties stay. DD_Set_Type further down does change it and brings back the defaults.
  DD_Set_HWND(slot, &box, 2);
  EXPECT_EQ(0, DD_Get_Prop(slot, DD_TYPE));
  EXPECT_EQ(2, DD_Get_Prop(slot, DD_DECIMALS));
  EXPECT_EQ(2000, DD_Get_Prop(slot, DD_MAX));
  EXPECT_EQ(0, DD_Get_Prop(slot, DD_KEY + 1));
  char caption[100], units[20];
  int16_t captionLength = 0, unitsLength = 0;
  DD_Get_Text(slot, caption, &captionLength, units, &unitsLength);
  // The texts are cut to the buffers of 100 and 20 characters, less one for the closing zero.
  EXPECT_EQ(99, captionLength);
  EXPECT_EQ(19, unitsLength);

  DD_Set_Type(slot, 4);
  DD_Get_Text(slot, caption, &captionLength, units, &unitsLength);
  EXPECT_STREQ("Roller", caption);
  EXPECT_EQ(1000, DD_Get_Prop(slot, DD_MAX));
  EXPECT_TRUE(box.mask().isEmpty());
  for (const int16_t none : {-1, 199, 200}) EXPECT_EQ(0, DD_Get_Prop(none, DD_MAX));
}

TEST_F(DrawingLibrary, PaintsItsWindowWithValueZeroAndLetsGoOfTheLastOne) {
  for (const int16_t type : {0, 1, 2, 3}) {
    Bind(type, {type == 2 ? 100 : 400, 300});
    const QImage atRest = Rendered();
    DD_Set_Text(slot, "Torque", "N*m");
    // The picture at rest already shows value zero, and new texts alone must not alter it.
    EXPECT_EQ(atRest, Rendered());
    for (int i = 0; i < 70; ++i) DD_Set_Value(slot, float(10 * i), 0);
    EXPECT_NE(atRest, Rendered());
    SavePicture(box, "drawing_library_" + QString::number(type));
  }
  EXPECT_EQ(Rendered(), box.grab().toImage().convertToFormat(QImage::Format_RGB32));
  auto other = std::make_unique<QWidget>();
  // Giving the slot another window releases the first, which must then paint nothing but its plain
  // background.
  DD_Set_HWND(slot, other.get(), 0);
  EXPECT_EQ(box.palette().window().color(), box.grab().toImage().pixelColor(100, 100));
  other.reset();
  DD_Set_Value(slot, 1, 0);  // its window is gone
  DD_Set_Prop(slot, DD_LOCK, 1);
}

TEST_F(DrawingLibrary, AHighWarningPausesAtEverySeventhValue) {
  Bind(1);
  DD_Set_Prop(slot, DD_WARNING_MAX, 100);
  std::vector<QImage> pictures;
  for (int i = 0; i < 8; ++i) {
    DD_Set_Value(slot, 150, 0);
    pictures.push_back(Rendered());
  }
  // Index 6 is the seventh value above the limit. There the warning pauses, and the eighth picture
  // is like the first again.
  for (size_t i = 0; i < 8; ++i) EXPECT_EQ(i != 6, pictures[i] == pictures[0]) << i;
}

TEST_F(DrawingLibrary, AnyPropertyEmptiesTheScroller) {
  Bind(3);
  DD_Set_Prop(slot, DD_COLOUR, 0x0000FF);
  for (int i = 0; i < 100; ++i) DD_Set_Value(slot, 450, 0);
  const int drawn = Count(0xFFFF0000);
  DD_Set_Prop(slot, DD_OPTION, 1);
  DD_Set_Value(slot, 450, 0);
  EXPECT_LT(Count(0xFFFF0000), drawn - 150);
}

TEST_F(DrawingLibrary, ThePlotHoldsItsPeakWithTheXOfThatPoint) {
  Bind(DD_XY_PLOT, {600, 400});
  DD_Set_Prop(slot, DD_KEY + 1, 51);
  DD_Set_Prop(slot, DD_COLOUR + 1, 0x0000FF);
  // With no span the x cannot be scaled, and a huge y and a NaN follow. Neither may leave a trace:
  // setting DD_X_MAX again starts the curve over, so the peak found later is 800 and not 1e30.
  DD_Set_Prop(slot, DD_X_MAX, 0);  // no span at all
  Plot(1, 1e30f);
  Plot(NAN, 5);
  DD_Set_Prop(slot, DD_X_MAX, 8000);
  Plot(2000, 300);
  EXPECT_EQ(0, Count(0xFFFF0000)) << "one point is no line";
  Plot(6000, 600);
  Plot(4000, 800);
  Plot(7000, 400);
  // The point after the peak lies further right but lower, so both peak values stay at 4000, 800.
  EXPECT_EQ(800, DD_Get_Prop(slot, DD_PEAK_Y));
  EXPECT_EQ(4000, DD_Get_Prop(slot, DD_PEAK_X));
  SavePicture(box, "drawing_library_plot");

  DD_Set_Prop(slot, DD_OPTION, 1);
  Plot(1000, 100);
  EXPECT_EQ(100, DD_Get_Prop(slot, DD_PEAK_Y));
  EXPECT_GT(Count(0xFFFF0000), 100);
  DD_Set_Value(slot, 0, DD_RESTART);
  EXPECT_EQ(0, DD_Get_Prop(slot, DD_PEAK_Y));
  EXPECT_EQ(0, Count(0xFFFF0000));
}

TEST_F(DrawingLibrary, TheMouseMovesAndResizesOnTheGridUnlessLocked) {
  window.resize(800, 600);
  Bind(1, {120, 60});
  Drag({20, 20}, {65, 20});
  // Moved by 45 from 40, the box would be at 85 and snaps to 80. The second drag starts near the
  // lower right corner and resizes: 120 + 45 = 165 becomes 160.
  EXPECT_EQ(QRect(80, 40, 120, 60), box.geometry());
  Drag({115, 55}, {160, 200});
  EXPECT_EQ(QRect(80, 40, 160, 60), box.geometry()) << "a number keeps its height";
  DD_Set_Prop(slot, DD_LOCK, 1);
  Drag({20, 20}, {200, 200});
  EXPECT_EQ(QPoint(80, 40), box.pos());
}

TEST(PlainScale, HasWholeStepsAndCountsInHundreds) {
  EXPECT_EQ(1, ChooseScaleStep(2, true).step);
  EXPECT_EQ(1, ChooseScaleStep(1000, true).divisor);
  EXPECT_EQ(100, ChooseScaleStep(14000, true).divisor);
  EXPECT_EQ(1000, ChooseScaleStep(14001, true).divisor);
}

TEST(ColourChart, ConvertsWithItsOwnRoundings) {
  struct Case {
    float hue, saturation, lightness;
    int colour;
  };
  // Channels are cut off, not rounded: half of 255 gives 0x7F. Hue 60 comes out as 0x00FFFE, and
  // hue 360 gives black instead of the red of hue 0.
  for (const Case& c : {Case{0, 1, 0.5f, 0x0000FF},
                        {120, 1, 0.5f, 0x00FF00},
                        {240, 1, 0.5f, 0xFF0000},
                        {90, 0.5f, 0.5f, 0x3FBF7F},
                        {60, 1, 0.5f, 0x00FFFE},
                        {77, 0, 0.5f, 0x7F7F7F},
                        {360, 1, 0.5f, 0},
                        {30, 1, 1, 0xFFFFFF}}) {
    EXPECT_EQ(c.colour, DD_HSLtoRGB(c.hue, c.saturation, c.lightness)) << c.hue;
  }
  float hue = 0, saturation = 0, lightness = 0;
  DD_RGBtoHSL(0xFF00FF, &hue, &saturation, &lightness);
  EXPECT_EQ(std::tuple(300.0f, 1.0f, 0.5f), std::tuple(hue, saturation, lightness));
  DD_RGBtoHSL(0x808080, &hue, &saturation, &lightness);
  // A grey has no hue, and the expected one is still the 300 of the colour before.
  EXPECT_EQ(std::tuple(300.0f, 0.0f), std::tuple(hue, saturation));
}

TEST(ColourChart, IsAStripUpToFiftyPixelsAndPaintsUntilItIsReleased) {
  QWidget chart, strip;
  chart.resize(60, 51);
  DD_DrawColour(&chart, 0, 60, 51, 0, 0, 0.5f);
  DD_DrawColour(&strip, 1, 60, 50, 240, 1, 0);
  // Drawing again with 90 does not widen the strip: x 60 is still outside and gives -1. A chart
  // that was not drawn gives 0.
  DD_DrawColour(&strip, 1, 90, 50, 240, 1, 0);
  DD_DrawTarget(&chart, 0, 31, 0);
  // The hue runs across the width, so pixel 20 of 60 is at 120 degrees, which is green.
  EXPECT_EQ(0x00FF00, DD_GetPixel(0, 20, 0)) << "the target is not in it";
  EXPECT_EQ(QColor(Qt::black), chart.grab().toImage().pixelColor(20, 0));
  EXPECT_EQ(0xFF0000, DD_GetPixel(1, 45, 9));
  EXPECT_EQ(-1, DD_GetPixel(1, 60, 9));
  EXPECT_EQ(0, DD_GetPixel(2, 0, 0));
  DD_ColorChartExit();
  EXPECT_EQ(chart.palette().window().color(), chart.grab().toImage().pixelColor(20, 0));
}

}  // namespace
