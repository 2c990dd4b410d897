#include "platform/forms/surface.h"

#include <gtest/gtest.h>

#include <QtTest/QTest>

#include "platform/forms/colours.h"
#include "tests/support/picture.h"

using namespace platform;

TEST(PictureBox, KeepsWhatWasDrawnUntilItIsCleared) {
  PictureBox box;
  box.resize(100, 80);
  BackColour(&box, 0xFFFFFF);
  box.Line(0, 150, 1500, 150, 0x0000FF);  // red, 10 pixels down
  box.unit = Surface::Unit::Pixels;
  box.FilledBox(20, 20, 30, 30, 0xFF0000);
  box.resize(200, 160);
  box.Line(150, 100, 199, 100, 0x00FF00);
  QImage shown = box.grab().toImage();
  const double ratio = shown.devicePixelRatio();
  const auto at = [&](int x, int y) { return ColourNumber(shown.pixelColor(int(x * ratio), int(y * ratio))); };
  EXPECT_EQ(at(50, 10), 0x0000FF);
  EXPECT_EQ(at(25, 25), 0xFF0000);
  EXPECT_EQ(at(175, 100), 0x00FF00);
  EXPECT_EQ(at(5, 5), 0xFFFFFF);
  EXPECT_EQ(box.Image().toImage().pixelColor(25, 25), shown.pixelColor(25, 25));
  box.Clear();
  shown = box.grab().toImage();
  EXPECT_EQ(at(50, 10), 0xFFFFFF);
}

TEST(PictureBox, PrintsLineByLineAndTellsWhereTheMouseIs) {
  PictureBox box;
  box.resize(300, 200);
  box.Print("IN: 12\nOUT: 3");
  EXPECT_DOUBLE_EQ(box.currentY, 2 * box.TextHeight());
  EXPECT_DOUBLE_EQ(box.ScaleWidth(), 4500);
  EXPECT_NEAR(box.TextWidth("MM"), 2 * box.TextWidth("M"), 15);
  QStringList log;
  QObject::connect(&box, &PictureBox::MouseDown, [&](int button, int shift, double x, double y) {
    log << QString("%1 %2 %3 %4").arg(button).arg(shift).arg(x).arg(y);
  });
  QTest::mouseClick(&box, Qt::RightButton, Qt::ControlModifier, {10, 20});
  EXPECT_EQ(log, QStringList("2 2 150 300"));
  SavePicture(box, "picture_box");
}
