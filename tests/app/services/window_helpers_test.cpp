/*
 * Tests the helpers that windows share: keeping their place and tab between runs, filling and
 * locking controls, painting, toolbars, closing and sending keys. The placement tests pass values
 * through the "forms" section of the settings, where a key is made of the form's name, an optional
 * suffix and the kind of value. Messages are caught by MessageAnswers where a failure is expected.
 */
#include "app/services/windows/window_helpers.h"

#include <gtest/gtest.h>

#include "app/services/settings/settings.h"
#include "app/services/windows/messages.h"
#include "app/services/windows/window_placement.h"
#include "platform/controls.h"
#include "platform/forms/controls.h"
#include "platform/wait.h"

using namespace app;
using namespace platform;

namespace {

// A form with three tabs whose closing fails, so that one class serves the placement tests and the
// test of UnloadSafe.
class frmPlaced : public Form {
 public:
  explicit frmPlaced(Border border = Border::Sizable) : Form("frmPlaced", "Placed", {}, border) {
    Content(Column{tabs = Tabs("stab", {{"a", {}, Column{"a"}}, {"b", {}, Column{"b"}}, {"c", {}, Column{"c"}}})});
  }
  bool QueryUnload() override { throw ControlError{5, "Invalid argument"}; }
  QTabWidget* tabs;
};

void Store(const QString& key, const QString& value) {
  Settings().Set(settingsOwner, "forms", key, value);
}

TEST(WindowPlacement, BringsAWindowBackWithinReach) {
  // Fills VirtualScreenBounds, from which the expected rectangles below are worked out, so it has
  // to come first.
  ReadVirtualScreenBounds();
  const ScreenBounds& screen = VirtualScreenBounds;
  struct Case {
    const char* what;
    double left, top, width, height;
    int state;
    QRectF expected;
    int expectedState;
  };
  const double w = screen.width, h = screen.height;
  // Sizes are kept between 3000 x 2295 and the screen. At the right and lower edge half of the
  // window must stay visible: a width of 6000 moves the left side from w - 800 back to w - 3000. A
  // window stored as minimised comes back as a normal one.
  for (const Case& c : {
           Case{"as stored", 1200, 975, 6000, 4500, 0, {1200, 975, 6000, 4500}, 0},
           Case{"left of all screens", -20000, -300, 6000, 4500, 0, {0, 0, 6000, 4500}, 0},
           Case{"too small", 0, 0, 1000, 1000, 0, {0, 0, 3000, 2295}, 0},
           Case{"too high", 0, 0, 3000, 99999, 0, {0, 0, 3000, h}, 0},
           Case{"half of it out of sight", w - 800, h - 300, 6000, 4500, 0, {w - 3000, h - 2250, 6000, 4500}, 0},
           Case{"minimised", 300, 300, 6000, 4500, 1, {300, 300, 6000, 4500}, 0},
       }) {
    SCOPED_TRACE(c.what);
    Store("frmPlaced_window", QString("%1,%2,%3,%4,%5").arg(c.left).arg(c.top).arg(c.width).arg(c.height).arg(c.state));
    frmPlaced form;
    EXPECT_TRUE(RestoreWindowPlacement(&form));
    EXPECT_EQ(TwipRect(&form), c.expected);
    EXPECT_EQ(WindowState(&form), c.expectedState);
  }
  // A window with a fixed border still finds its stored entry, but keeps its own size.
  frmPlaced dialog(Border::Fixed);
  const QSize before = dialog.size();
  EXPECT_TRUE(RestoreWindowPlacement(&dialog));
  EXPECT_EQ(dialog.size(), before);
  // Nothing is stored under this suffix, which the result tells the caller.
  EXPECT_FALSE(RestoreWindowPlacement(&dialog, "_running"));
}

TEST(WindowPlacement, IsKeptWhileTheWindowIsMinimised) {
  frmPlaced form;
  TwipRect(&form, {1200, 900, 6000, 4500});
  SaveWindowPlacement(&form, "_a");
  EXPECT_EQ(Settings().Get(settingsOwner, "forms", "frmPlaced_a_window"), "1200,900,6000,4500,0");
  WindowState(&form, 1);
  // Saving a minimised window must leave the earlier entry alone, so the rectangle is changed to
  // make an unwanted write visible.
  TwipRect(&form, {0, 0, 6000, 4500});
  SaveWindowPlacement(&form, "_a");
  EXPECT_EQ(Settings().Get(settingsOwner, "forms", "frmPlaced_a_window"), "1200,900,6000,4500,0");
  WindowState(&form, 2);
  SaveWindowPlacement(&form, "_a");
  frmPlaced other;
  RestoreWindowPlacement(&other, "_a");
  EXPECT_EQ(WindowState(&other), 2);

  // There are three tabs, so the stored 7 is brought back to the last one, index 2.
  Store("frmPlaced_tab", "7");
  RestoreTab(&form, form.tabs);
  EXPECT_EQ(form.tabs->currentIndex(), 2);
  form.tabs->setCurrentIndex(1);
  SaveTab(&form, form.tabs);
  EXPECT_EQ(Settings().Get(settingsOwner, "forms", "frmPlaced_tab"), "1");
}

TEST(WindowPlacement, NeitherGrowsNorWandersFromTimeToTime) {
  frmPlaced form;
  TwipRect(&form, {1200, 900, 6000, 4500});
  form.show();
  RunEvents();
  // If the window had no frame, the two rectangles would be equal and a mix-up between them could
  // not show.
  ASSERT_NE(form.frameGeometry(), form.geometry());
  // A maximised window is stored with state 2 but with the rectangle it had before, so that it can
  // return to that size.
  for (const int state : {0, 2}) {
    WindowState(&form, state);
    RunEvents();
    SaveWindowPlacement(&form, "_b");
    EXPECT_EQ(Settings().Get(settingsOwner, "forms", "frmPlaced_b_window"),
              "1200,900,6000,4500," + QString::number(state));
  }
  // Several rounds are made because an error of one frame's width would add up with each start.
  for (int start = 0; start < 3; ++start) {
    frmPlaced again;
    RestoreWindowPlacement(&again, "_b");
    again.show();
    RunEvents();
    EXPECT_EQ(WindowState(&again), 2);
    SaveWindowPlacement(&again, "_b");
    EXPECT_EQ(Settings().Get(settingsOwner, "forms", "frmPlaced_b_window"), "1200,900,6000,4500,2");
  }
}

TEST(WindowHelpers, FillAndSearchLists) {
  QComboBox list;
  // An empty entry in the middle is kept, but the closing bar adds none: the items are "a", "" and
  // "b".
  FillComboFromList(&list, "a||b|");
  EXPECT_EQ(list.count(), 3);
  EXPECT_EQ(list.itemText(1) + list.itemText(2), "b");
  FillComboFromList(&list, "SAE J1349|sae x|DIN 70020");
  // Only the first 3 characters are compared, so "DIN-old" finds "DIN 70020". Without a match the
  // selection stays where it was.
  SelectComboPrefix(&list, "DIN-old", 3);
  EXPECT_EQ(list.currentIndex(), 2);
  SelectComboPrefix(&list, "ISO", 3);
  EXPECT_EQ(list.currentIndex(), 2);
}

TEST(WindowHelpers, LockControls) {
  QLineEdit text;
  LockControl(&text, true);
  EXPECT_TRUE(text.isReadOnly());
  EXPECT_EQ(BackColour(&text), 0xFFC0C0);
  LockControl(&text, false);
  EXPECT_EQ(BackColour(&text), 0xFFFFFF);
  QPlainTextEdit memo;
  LockControl(&memo, true);
  // A locked memo is read-only, not disabled.
  EXPECT_TRUE(memo.isReadOnly() && memo.isEnabled());
}

TEST(WindowHelpers, PaintFromTheEdgesToTheMiddle) {
  PictureBox box;
  box.resize(20, 20);
  // The strip begins at 2 and is 10 high, so the second colour is reached at 7 and the first
  // returns at 12. Row 3 is one fifth of the way: 100, 50 and 200 become 20, 10 and 40, which is
  // 0x140A28.
  PaintGradient(box, 2, 20, 10, 0x000000, 0x6432C8);
  const QImage image = box.Image().toImage();
  const auto at = [&](int y) { return ColourNumber(image.pixelColor(10, y)); };
  EXPECT_EQ(at(2), 0);
  EXPECT_EQ(at(12), 0);
  EXPECT_EQ(at(7), 0x6432C8);
  EXPECT_EQ(at(3), at(11));
  EXPECT_EQ(at(3), 0x140A28);
  EXPECT_EQ(ColourBrightness(0x0000FF), 76);  // 76.5 to the even one
  // Each channel is halved and rounded down: 255 to 127, 1 to 0 and 3 to 1.
  EXPECT_EQ(DarkenColour(0xFF0103), 0x7F0001);
}

TEST(WindowHelpers, AFailureToCloseIsShown) {
  MessageAnswers messages;
  frmPlaced form;
  form.show();
  // The error thrown by QueryUnload ends here as a message, titled with the form's name and not
  // its caption.
  UnloadSafe(&form);
  ASSERT_EQ(messages.shown.size(), 1);
  EXPECT_EQ(messages.shown[0].text, "Invalid argument");
  EXPECT_EQ(messages.shown[0].title, "frmPlaced");
}

TEST(WindowHelpers, ToolbarButtonsAreKnownByKey) {
  MessageAnswers messages;
  QToolBar bar;
  EXPECT_EQ(AddToolbarButton(&bar, "save", "Save the test")->objectName(), "save");
  // The fourth argument replaces the key as the button's name. An empty key makes a separator, and
  // an unknown one brings a message but still adds the button.
  EXPECT_EQ(AddToolbarButton(&bar, "save", "", "keep")->objectName(), "keep");
  EXPECT_TRUE(AddToolbarButton(&bar, "", "")->isSeparator());
  EXPECT_TRUE(messages.shown.empty());
  EXPECT_EQ(AddToolbarButton(&bar, "nothing", "tip")->toolTip(), "tip");
  EXPECT_EQ(messages.shown.size(), 1);
}

TEST(WindowHelpers, KeystrokesReachTheFocus) {
  class frmKeys : public Form {
   public:
    frmKeys() : Form("frmKeys") { Content(Column{one = Text("one"), two = Text("two")}); }
    QLineEdit *one, *two;
  } form;
  form.show();
  // The events are run so that the window is up before a field is given the focus.
  platform::RunEvents();
  form.one->setFocus();
  // {BS} removes the b and {TAB} moves on to the second field. A bare + is not typed itself, and
  // the d after it stays small; a plus sign has to be written as {+}.
  SendKeystrokes("ab{BS}c{TAB}+d{+}", true);
  EXPECT_EQ(form.one->text(), "ac");
  EXPECT_EQ(form.two->text(), "d+");
}

}  // namespace
