#include "app/services/windows/control_resizer.h"

#include <gtest/gtest.h>

#include <QtTest/QTest>

#include "app/services/settings/settings.h"
#include "app/services/windows/mouse_wheel.h"
#include "platform/forms/controls.h"
#include "platform/wait.h"
#include "tests/support/picture.h"

using namespace app;
using namespace platform;

namespace {

class frmScaled : public Form {
 public:
  frmScaled() : Form("frmScaled", "Scaled") {
    Content(Absolute{6000,
                     4500,
                     {{label = Label(At("txtPWS", 3), "Power", FontSize{10}), 120, 480, 1500, 300},
                      {stab = Tabs("stab", {{"A", {}, Column{inner = Label("inner", "inside", FontSize{10})}},
                                            {"B", {}, Column{"b"}}}),
                       120, 900, 4500, 3000}}});
  }
  void Load() override {
    resizer.Init(this);
    resizer.LoadControls();
  }
  void Unload() override { resizer.SaveControls(); }
  QLabel *label, *inner;
  QTabWidget* stab;
  app::Resize resizer;
};

class ControlResizer : public testing::Test {
 protected:
  void SetUp() override {
    allow_resize_controls = 1;
    Settings().DeleteSection(settingsOwner, "frmScaled");
  }
  void TearDown() override { allow_resize_controls = 0; }
};

TEST_F(ControlResizer, ScalesByTheSmallerRatioAndNeverBelowTheDesign) {
  frmScaled form;
  form.show();
  for (const auto& [width, height, scale] :
       {std::tuple(12000, 6750, 1.5), {6000, 9000, 1.0}, {800, 6000, 1.0}, {12000, 9000, 2.0}}) {
    form.setMinimumSize(1, 1);
    TwipRect(&form, QRectF(0, 0, width, height));
    form.resizer.resize(true);
    EXPECT_EQ(TwipRect(form.label), QRectF(120 * scale, 480 * scale, 1500 * scale, 300 * scale)) << width;
    EXPECT_EQ(form.inner->font().pointSizeF(), 10 * scale);
  }
  SavePicture(form, "scaled");
  form.stab->setCurrentIndex(1);
  form.close();
  EXPECT_EQ(Settings().Get(settingsOwner, "frmScaled", "txtPWS_3"), "120,960,3000,600,,20,");

  frmScaled again;
  again.show();
  EXPECT_EQ(TwipRect(again.label), QRectF(240, 960, 3000, 600));
  EXPECT_EQ(again.label->font().pointSizeF(), 20);
  EXPECT_EQ(again.stab->currentIndex(), 1);
}

TEST_F(ControlResizer, TakesRecordsOfHiddenPagesAndSkipsTinyFonts) {
  for (const auto& [key, value] : std::initializer_list<std::pair<QString, QString>>{
           {"__scale", "1.5"}, {"txtPWS_3", "-74880,500,1500,300,,5,"}, {"stab__tab", "9"}}) {
    Settings().Set(settingsOwner, "frmScaled", key, value);
  }
  frmScaled form;
  form.EnsureLoaded();
  EXPECT_EQ(TwipRect(form.label), QRectF(180, 500 - 500 % 15, 1500, 300));
  EXPECT_EQ(form.label->font().pointSizeF(), 10);
  EXPECT_EQ(form.stab->currentIndex(), 0);
}

TEST_F(ControlResizer, DoesNothingWhileTheSettingIsOff) {
  allow_resize_controls = 0;
  frmScaled form;
  form.show();
  TwipRect(&form, QRectF(0, 0, 12000, 9000));
  form.resizer.resize(true);
  EXPECT_EQ(TwipRect(form.label), QRectF(120, 480, 1500, 300));
}

TEST(MouseWheel, IsToldToTheWindowBeforeItsControls) {
  class frmWheel : public Form {
   public:
    frmWheel() : Form("frmWheel") { Content(Column{list = List("list", Entries{QStringList(100, "line")})}); }
    QListWidget* list;
  } form;
  form.show();
  form.move(100, 50);
  RunEvents();
  QStringList log;
  const auto hook = [&](int keys, int rotation, int x, int y) {
    log << QString("%1 %2 %3 %4")
               .arg(keys)
               .arg(rotation)
               .arg(x - form.mapToGlobal(QPoint()).x())
               .arg(y - form.mapToGlobal(QPoint()).y());
  };
  HookMouseWheel(&form, hook);
  HookMouseWheel(&form, hook);
  const auto turn = [&](QPoint at, Qt::KeyboardModifiers held) {
    QWheelEvent event(at, form.mapToGlobal(at), {}, {0, -120}, {}, held, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(form.windowHandle(), &event);
  };
  turn({40, 30}, Qt::ControlModifier);
  EXPECT_EQ(log, QStringList("8 -120 40 30"));
  EXPECT_GT(form.list->verticalScrollBar()->value(), 0);
  turn({-40, 30}, {});
  UnhookMouseWheel(&form);
  UnhookMouseWheel(&form);
  turn({40, 30}, {});
  EXPECT_EQ(log.size(), 1);
}

}  // namespace
