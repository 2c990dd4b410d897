#include <gtest/gtest.h>

#include <QTest>

#include "app/services/services.h"
#include "platform/forms/controls.h"
#include "tests/support/looks.h"

namespace {

using namespace platform;

// Opens the chooser, does something in it and leaves it with Esc.
void ChooseColour(QWidget* control, const std::function<void(Form&)>& work) {
  QTimer::singleShot(0, [&] {
    Form& chooser = *LoadedForm("frmColorBox");
    work(chooser);
    QTest::keyClick(&chooser, Qt::Key_Escape);
  });
  app::PickControlColour(control);
}

TEST(ColourChooser, ColoursTheTextOfALabelAsTheMousePicks) {
  QLabel label;
  ForeColour(&label, 0x123456);
  const int background = BackColour(&label);
  ChooseColour(&label, [](Form& chooser) {
    EXPECT_EQ("123456", chooser.Find<QLineEdit>("txtColorHex")->text());
    EXPECT_TRUE(LooksRight(chooser));
  });
  EXPECT_EQ(0x123456, ForeColour(&label));

  ChooseColour(&label, [&](Form& chooser) {
    QTest::mouseClick(chooser.Find("picColorChart"), Qt::LeftButton, {}, {1, 0});
    EXPECT_GT(Colour(ForeColour(&label)).red(), 250);
    QTest::mouseClick(chooser.Find("picColorGradient"), Qt::LeftButton, {}, {64, 5});
    EXPECT_NEAR(127, Colour(ForeColour(&label)).red(), 1);
    QTest::mouseClick(chooser.Find("picColorGradient"), Qt::LeftButton, {}, {-40, 5});
  });
  EXPECT_EQ(0, ForeColour(&label));
  EXPECT_EQ(background, BackColour(&label));
}

TEST(ColourChooser, TakesATypedColourExactly) {
  const std::pair<const char*, int> cases[] = {{"0000FF", 0x0000FF},   {"ff00", 0x00FF00}, {"1000000", 0xFFFFFF},
                                               {"80000000", 0xFFFFFF}, {"12x4", 0x12},     {"zz", 0}};
  for (const auto& one : cases) {
    QWidget swatch;
    ChooseColour(&swatch, [&](Form& chooser) {
      auto* text = chooser.Find<QLineEdit>("txtColorHex");
      chooser.activateWindow();
      text->setFocus();
      QApplication::processEvents();
      text->setText(one.first);
    });
    EXPECT_EQ(one.second, BackColour(&swatch)) << one.first;
  }
}

}  // namespace
