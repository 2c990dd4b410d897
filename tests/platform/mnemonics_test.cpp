/*
 * Checks how captions get their Alt letters: first the plain assignment over a list of captions,
 * then menus, then tabs, buttons and fields in a live window. The window tests compare the marked
 * captions before they press Alt with a letter, because the keys to press follow from that
 * assignment.
 */
#include "platform/forms/mnemonics.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QMenuBar>
#include <QPushButton>
#include <QTest>

#include "platform/forms/controls.h"

namespace {

TEST(Mnemonics, EveryCaptionGetsALetterOfItsOwn) {
  // Captions are separated by '|'. In "ab|a" the first gives up its a, as the second has no other
  // letter. Case does not count, so in "a|A|..." the A goes without. What follows a tab is a
  // shortcut and gets no mark.
  const std::pair<const char*, const char*> cases[] = {
      {"Save|Save As|Save Image", "&Save|Save &As|Save &Image"},
      {"Open|Print Options|Pause", "&Open|&Print Options|P&ause"},
      {"Exit|E&xport|E&xtra", "&Exit|E&xport|Ex&tra"},  // a translator's mark holds, but only once
      {"ab|a", "a&b|&a"},                               // the first makes room
      {"a|A|...", "&a|A|..."},
      {"R && D|R\tCtrl+I", "R && &D|&R\tCtrl+I"},
      {"Öffnen|öl", "&Öffnen|ö&l"},
  };
  for (const auto& [plain, marked] : cases) {
    const QStringList once = platform::WithMnemonics(QString(plain).split('|'));
    EXPECT_EQ(once.join('|').toStdString(), marked);
    // Marking a marked list again must change nothing, or letters would wander with each update.
    EXPECT_EQ(platform::WithMnemonics(once), once);
  }
}

TEST(Mnemonics, MenusHaveThemInEveryLanguageAndLeaveThoseOfButtons) {
  platform::ApplyLooks(*qApp);
  QWidget window;
  new QPushButton("&Fix", &window);
  auto* bar = new QMenuBar(&window);
  QMenu* file = bar->addMenu("File");
  const QAction* open = file->addAction("Open");
  window.show();
  // The F belongs to the button, so File has to take its i. A new title is marked again, and the
  // entry is checked after its menu has popped up.
  EXPECT_EQ(file->title().toStdString(), "F&ile");
  file->setTitle("Datei");
  EXPECT_EQ(file->title().toStdString(), "&Datei");
  file->popup({});
  EXPECT_EQ(open->text().toStdString(), "&Open");
}

TEST(Mnemonics, TabsAndButtonsAnswerToTheirOwnAndKeepTheirTexts) {
  using namespace platform;
  ApplyLooks(*qApp);
  QWidget window;
  QPushButton *save = Button("save", "Save"), *send = Button("send", "Send"), *ok = Button("ok", "OK", Confirms);
  QTabWidget* tabs = Tabs("tabs", {{"Speed", {}, Row{save}}, {"Power", {}, Row{send}}});
  Give(&window, Column{tabs, ok});
  KeepControlMnemonics(&window);
  window.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
  // Speed has taken the S, so both buttons move on to their next letter, while the confirming OK
  // gets none. The marks are kept apart from text(), which still says "Save".
  EXPECT_EQ(QStringList({tabs->tabText(0), tabs->tabText(1), MarkedCaption(save), MarkedCaption(send),
                         MarkedCaption(ok), save->text()})
                .join('|')
                .toStdString(),
            "&Speed|&Power|S&ave|S&end|OK|Save");
  QTest::keyClick(&window, Qt::Key_P, Qt::AltModifier);
  EXPECT_EQ(tabs->currentIndex(), 1);
  // Send lies on the second tab, so Alt+P has to come first.
  QTest::keyClick(&window, Qt::Key_E, Qt::AltModifier);
  EXPECT_TRUE(send->isDown());
}

TEST(Mnemonics, OfFieldsAndChoicesOnlyBringTheFocus) {
  using namespace platform;
  ApplyLooks(*qApp);
  QWidget window;
  QLabel* caption = Label("caption", "HP & Torque");
  QLineEdit* field = Text("field");
  QCheckBox* check = Check("check", "Hold Brake");
  QPushButton* home = Button("home", "Home", Deliberate);
  Give(&window, Column{home, Fields{{caption, field, "Nm"}}, check});
  KeepControlMnemonics(&window);
  window.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
  // The Deliberate button gets no letter, which leaves H to the caption of the field. The
  // caption's own & is doubled in the marked form so that it does not count as a mark.
  EXPECT_EQ(QStringList({MarkedCaption(home), MarkedCaption(caption), MarkedCaption(check), caption->text()})
                .join('|')
                .toStdString(),
            "Home|&HP && Torque|Hold &Brake|HP & Torque");
  QTest::keyClick(&window, Qt::Key_B, Qt::AltModifier);
  EXPECT_TRUE(check->hasFocus() && !check->isDown() && !check->isChecked());
  QTest::keyClick(&window, Qt::Key_H, Qt::AltModifier);
  EXPECT_TRUE(field->hasFocus());
}

}  // namespace
