/*
 * Opens the stock windows of the program one after the other: language choice, question box,
 * warning, results popup, help, about and file dialog. Each is driven by keys, clicks and timers,
 * and its look is compared where the layout matters. Modal windows block their caller, so a test
 * queues its action with Then first and opens the window afterwards; the action runs in the event
 * loop of that window. Settings, language texts and hooks are shared by the whole process, which
 * is why SetUp loads the language anew and TearDown removes the hooks.
 */
#include <gtest/gtest.h>

#include <QFileDialog>
#include <QScopedValueRollback>
#include <QTemporaryDir>
#include <QtTest/QTest>

#include "app/services/hooks.h"
#include "app/services/program.h"
#include "app/services/settings/settings.h"
#include "app/services/text/language.h"
#include "app/services/windows/file_dialogs.h"
#include "app/services/windows/fonts.h"
#include "app/services/windows/frm_about.h"
#include "app/services/windows/frm_help.h"
#include "app/services/windows/frm_language.h"
#include "app/services/windows/frm_my_msgbox.h"
#include "app/services/windows/frm_popup.h"
#include "app/services/windows/frm_warning.h"
#include "app/services/windows/messages.h"
#include "app/services/windows/nobody_there.h"
#include "platform/files.h"
#include "platform/places.h"
#include "platform/wait.h"
#include "tests/support/looks.h"
#include "tests/support/picture.h"

using namespace app;
using namespace platform;

namespace {

class Windows : public testing::Test {
 protected:
  void SetUp() override {
    ApplyLooks(*qApp);
    LanguageSettings = {};
    LanguageSettings.name = "English";
    LoadLanguage();
  }
  void TearDown() override {
    // Hooks go first, because they refer to variables of a test that has ended and closing a form
    // could still call them. The forms are closed here since those made with Get are not local to
    // the test.
    DisconnectHooks();
    for (Form* form : Forms()) form->close();
    RunEvents();
  }
  // What an operator does once a modal window stands.
  static void Then(std::function<void()> action) { QTimer::singleShot(0, qApp, action); }
  // Keeps the message boxes that would have been shown, so a test can also prove that there were
  // none.
  MessageAnswers messages;
};

TEST_F(Windows, TheFirstStartOffersTheLanguagesButNoHelpFiles) {
  WriteFile(DataFolder() + "Deutsch.lan", "1;x");
  // The list is made from file names. This one has to be left out, while English is offered
  // without any file here.
  WriteFile(DataFolder() + "Deutsch-help.lan", "1;x");
  QString saved;
  // Copies the name at the moment of saving, which shows that the choice is set before the
  // settings are written.
  hooks::SaveAllSettings = [&] { saved = LanguageSettings.name; };
  frmLanguage form;
  form.show();
  EXPECT_TRUE(LooksRight(form, "language"));
  QStringList offered;
  for (int i = 0; i < form.cmbIdioma->count(); ++i) offered << form.cmbIdioma->itemText(i);
  EXPECT_EQ(offered, QStringList({"Deutsch", "English"}));
  EXPECT_EQ(form.cmbIdioma->currentText(), "English");
  form.cmbIdioma->setCurrentIndex(0);
  form.cmdAceptar->click();
  EXPECT_EQ(saved, "Deutsch");
  EXPECT_FALSE(form.isVisible());
  // The data folder serves other tests too, and they should not find this language.
  QFile::remove(DataFolder() + "Deutsch.lan");
}

TEST_F(Windows, AQuestionTakesOneAnswerForAll) {
  // One way to answer the box and the result it must give.
  struct Case {
    const char* what;
    QString captions;
    std::function<void(frmMyMsgbox&)> answer;
    int result;
  };
  const auto key = [](int code) { return [code](frmMyMsgbox& box) { QTest::keyClick(&box, Qt::Key(code)); }; };
  // The captions stand in the order of the buttons: yes, yes to all, no, no to all, cancel. The
  // letter after & is the key, so E belongs to "N&ein für alle", the fourth. Y is marked nowhere
  // here but still means yes. When two captions share a letter the later one wins: A in
  // "&a|&b|&a|&b|c" gives the third button, no.
  const QString german = "Ja|Ja für &alle|&Nein|N&ein für alle|Abbrechen";
  for (const Case& c : {
           Case{"a key", LangText(texts::Answers), key('N'), frmMyMsgbox::No},
           Case{"Escape", LangText(texts::Answers), key(Qt::Key_Escape), frmMyMsgbox::Cancel},
           Case{"a click", LangText(texts::Answers), [](frmMyMsgbox& box) { box.cmdButton[3]->click(); },
                frmMyMsgbox::NoToAll},
           Case{"the close box", LangText(texts::Answers), [](frmMyMsgbox& box) { box.close(); }, frmMyMsgbox::Cancel},
           Case{"Enter on the first button", LangText(texts::Answers),
                [](frmMyMsgbox& box) { QTest::keyClick(box.cmdButton[0], Qt::Key_Return); }, frmMyMsgbox::Yes},
           Case{"the time", LangText(texts::Answers), [](frmMyMsgbox& box) { box.Timer1.start(1); }, frmMyMsgbox::Yes},
           Case{"a key of the language", german, key('E'), frmMyMsgbox::NoToAll},
           Case{"a default key", german, key('Y'), frmMyMsgbox::Yes},
           Case{"two equal keys", "&a|&b|&a|&b|c", key('A'), frmMyMsgbox::No},
       }) {
    SCOPED_TRACE(c.what);
    // The table above was filled before this runs for the first time, so its English captions are
    // the loaded ones and not those of an earlier case.
    LangText(723, c.captions);
    frmMyMsgbox box;
    box.message = "Do you want to save the changes of test 'Alfa 33'?";
    box.show_yes_to_all = box.show_no_to_all = true;
    // Queued before ShowModal, which does not return until the box is answered.
    Then([&] {
      EXPECT_TRUE(LooksRight(box, "question"));
      c.answer(box);
    });
    box.ShowModal();
    EXPECT_EQ(box.result, c.result);
  }
  // The box should stand over the active window. Four pixels are allowed for rounding and frames.
  Form owner("frmOwner");
  owner.setGeometry(300, 200, 450, 350);
  owner.show();
  owner.activateWindow();
  RunEvents();
  frmMyMsgbox box;
  box.message = "Short?";
  Then([&] {
    // The two buttons for all stay hidden unless they are asked for.
    EXPECT_FALSE(box.cmdButton[1]->isVisible() || box.cmdButton[3]->isVisible());
    EXPECT_LE((box.frameGeometry().center() - owner.frameGeometry().center()).manhattanLength(), 4);
    EXPECT_TRUE(LooksRight(box, "question_short"));
    box.close();
  });
  box.ShowModal();
}

TEST_F(Windows, AWarningGoesByItself) {
  QString stored;
  hooks::StoreSetting = [&](const QString& name) { stored = name; };
  auto* form = Get<frmWarning>();
  EXPECT_TRUE(WarningWindowOpen());
  // The form looks up its text from the code when the timer fires, so both fields are set before
  // the start.
  form->show_close_option = true;
  form->show_warning_code = texts::RollersBlocked;
  form->timer0.start();
  EXPECT_TRUE(WaitUntil([&] { return form->isVisible(); }, 5));
  EXPECT_EQ(form->lblWarning->text(), LangText(texts::RollersBlocked));
  EXPECT_TRUE(LooksRight(*form, "warning"));
  // One click does three things: it sets the flag, stores the setting under its name and closes
  // the window.
  form->chkDoNotShow->click();
  EXPECT_EQ(DoNotShowRollersBlocked, 1);
  EXPECT_EQ(stored, "enables/do_not_show_rollers_blocked");
  EXPECT_FALSE(WarningWindowOpen());

  // The old window is gone, so Get makes a new one that knows nothing of the last code.
  form = Get<frmWarning>();
  EXPECT_EQ(form->show_warning_code, 0);
  form->ShowWarning(
      QString("A warning that says all about what has happened, and where to set it otherwise. ").repeated(3));
  EXPECT_TRUE(LooksRight(*form, "warning_long"));
  form->ShowWarning("EMERGENCY STOP");
  EXPECT_FALSE(form->chkDoNotShow->isVisible());
  // Started on a form that already shows its text, the same timer ends with the window closing.
  form->timer0.start();
  EXPECT_TRUE(WaitUntil([] { return !WarningWindowOpen(); }, 5));
}

TEST_F(Windows, KeysOfTheBenchWorkWhileAWarningShows) {
  QList<int> keys;
  hooks::HandleRemoteKey = [&](int& key, int) { keys << key; };
  frmWarning form;
  form.ShowWarning("x");
  QTest::keyClick(&form, Qt::Key_F5);
  QTest::keyClick(&form, Qt::Key_Escape);
  // F5 is 116 and Escape 27. Escape goes to the bench as well, although the window is gone
  // afterwards.
  EXPECT_EQ(keys, QList<int>({116, 27}));
  EXPECT_FALSE(form.isVisible());
}

TEST_F(Windows, ABarCodeNamesTheNextTestOnceItIsComplete) {
  QString name;
  hooks::NameNextTest = [&](const QString& text) { name = text; };
  frmWarning form;
  form.ShowWarning("Scan");
  form.ShowBarCode();
  RunEvents();
  // No Return follows the digits. The form must find out for itself that the code is complete, so
  // it is not yet read right after the last digit, and the hook gets the whole "4711".
  QTest::keyClicks(form.txtBarcode, "4711");
  EXPECT_TRUE(LooksRight(form, "barcode"));
  EXPECT_FALSE(form.barcode_read);
  EXPECT_TRUE(WaitUntil([&] { return form.barcode_read; }, 10));
  EXPECT_EQ(name, "4711");
}

TEST_F(Windows, APictureFillsTheScreen) {
  QImage picture(400, 100, QImage::Format_RGB32);
  picture.fill(Qt::blue);
  // A picture given without a folder is looked up here.
  DefaultFolder = DataFolder();
  picture.save(DataFolder() + "sign.png");
  frmWarning form;
  form.ShowImage("sign.png");
  EXPECT_EQ(WindowState(&form), 2);
  EXPECT_EQ(form.grab().toImage().pixelColor(form.width() / 2, form.height() / 2), QColor(Qt::blue));
  SavePicture(form, "warning_picture");
  EXPECT_TRUE(messages.shown.empty());
  form.ShowWarning("STOP");  // nothing stays behind its text
  // Near the left edge the picture would show if it were still there.
  EXPECT_EQ(form.grab().toImage().pixelColor(20, form.height() / 2), QColor(Qt::red));
  form.ShowImage("none.png");  // a script goes on with it
  EXPECT_TRUE(messages.shown.empty());
  EXPECT_TRUE(form.isVisible());
  EXPECT_TRUE(form.lblWarning->text().contains("none.png"));
}

TEST_F(Windows, ResultsFillTheirWindow) {
  PopupWindowPct = 30;
  frmPopup form;
  // The sizes are in twips, 1440 to the inch, so 4500 is a little over three inches. The font has
  // to grow and shrink with the form, even when it is already visible.
  for (const auto& [width, height, points] : {std::tuple(4500, 3150, 24), {21000, 14700, 85}, {15000, 9000, 50}}) {
    TwipRect(&form, QRectF(0, 0, width, height));
    form.show();
    EXPECT_EQ(form.lblPopup->font().pointSize(), points);
  }
  TwipRect(&form, QRectF(0, 0, 6000, 4200));
  form.lblPopup->setText("120.5 HP\n98.1 Kg*m");
  SavePicture(form, "popup");
  const QRect screen = form.screen()->geometry();
  EXPECT_EQ(form.frameGeometry().bottomRight(), screen.bottomRight());
  // Grabbed, its new width is kept.
  QTest::mouseClick(&form, Qt::LeftButton, {}, {100, 100});
  EXPECT_EQ(form.windowTitle(), "Click here to drag this message");
  // Half the screen is stored as 50. Wider than 90 percent is kept as 90 and narrower than 20 as
  // 20. One percent is allowed for whole pixels.
  for (const auto& [part, percent] : {std::pair(0.5, 50), {0.95, 90}, {0.1, 20}}) {
    form.resize(int(screen.width() * part), 200);
    EXPECT_NEAR(PopupWindowPct, percent, 1);
  }
  // Maximised while grabbed, it opens that way from now on.
  form.showMaximized();
  RunEvents();
  // 100 stands for maximised and lies above the 90 that resizing can reach, so the two are not
  // confused.
  EXPECT_EQ(PopupWindowPct, 100);
  EXPECT_FALSE(form.tmrHide.isActive());
  form.close();
  EXPECT_FALSE(PopupWindowOpen());
  frmPopup next;
  next.show();
  EXPECT_EQ(WindowState(&next), 2);
  QTest::mouseClick(&next, Qt::LeftButton, {}, {100, 100});
  next.showNormal();
  RunEvents();
  // Leaving the maximised state while grabbed takes back the 100, so later popups open small
  // again.
  EXPECT_EQ(PopupWindowPct, 30);
  QTest::keyClick(&next, Qt::Key_Escape);
  EXPECT_FALSE(next.isVisible());
}

TEST_F(Windows, HelpExplainsOneField) {
  // The name ends at the semicolon, and the two characters \r become a line break. A text without
  // a semicolon is all name and leaves the explanation empty.
  HelpText(65, "Rollers;Number of rollers\\rfront and rear");
  HelpText(66, "Only a name");
  frmHelp form;
  form.help_num = 65;
  form.pic_help = 3;
  form.show();
  EXPECT_EQ(form.lblField->text() + "|" + form.lblHelp->text(), "Rollers|Number of rollers\nfront and rear");
  // Pictures are counted from 1, so number 3 is picHelp[2].
  for (int i = 0; i < 8; ++i) EXPECT_EQ(form.picHelp[i]->isVisible(), i == 2);
  EXPECT_TRUE(LooksRight(form, "help"));
  frmHelp other;
  other.help_num = 66;
  // There are eight pictures; a number beyond them must do no harm.
  other.pic_help = 9;
  other.show();
  EXPECT_EQ(other.lblField->text() + "|" + other.lblHelp->text(), "Only a name|");
  QString shown;
  // ShowHelp makes its own form, which can be reached just as the newest one in the list while the
  // call is waiting.
  Then([&] {
    auto* help = static_cast<frmHelp*>(Forms().last());
    shown = help->lblField->text();
    help->close();
  });
  ShowHelp(65, 5);
  EXPECT_EQ(shown, "Rollers");
}

TEST_F(Windows, AboutNamesTheDistributorWhenThereIsOne) {
  frmAbout form;
  form.show();
  EXPECT_EQ(form.windowTitle(), "About");
  EXPECT_FALSE(form.lblDistributor[0]->isVisible());
  EXPECT_TRUE(LooksRight(form, "about"));
  // Set before the second form is made, and deleted at the end so that other tests find no
  // distributor.
  Settings().Set("qv1", "main", "distribuidor", "Dyno Centre North");
  frmAbout sold;
  sold.show();
  EXPECT_TRUE(sold.lblDistributor[0]->isVisible());
  EXPECT_EQ(sold.lblDistributor[1]->text(), "Dyno Centre North");
  EXPECT_TRUE(LooksRight(sold, "about_distributor"));
  Settings().DeleteApplication("qv1");
}

TEST_F(Windows, FontsAreListedByCharacterSet) {
  QComboBox list;
  EXPECT_NE(EnumerateFonts(&list, true, "", 204), 0);
  const int cyrillic = list.count();
  EXPECT_GT(cyrillic, 0);
  EXPECT_TRUE(messages.shown.empty());
  // 300 is no character set. The operator is told once, and the list is filled all the same.
  EnumerateFonts(&list, true, "", 300);
  EXPECT_EQ(messages.shown.size(), 1);
  EXPECT_GE(list.count(), cyrillic);
  // Filling the list changes its index, which calls EnumerateFonts again from within itself. The
  // inner call must give up with 0; a nested left at -1 would mean that it was never made.
  int nested = -1;
  QObject::connect(&list, &QComboBox::currentIndexChanged, [&] { nested = EnumerateFonts(&list, true, "", 0); });
  EnumerateFonts(&list, true, "", 0);
  EXPECT_EQ(nested, 0);
}

TEST_F(Windows, AFileDialogBeginsWithTheTestsAndGoesOnWhereItWas) {
  // Puts the flag back at the end, also when an assertion leaves the test early.
  const QScopedValueRollback played(IsOperatorPlayed, true);
  const QTemporaryDir folder;
  TestFolder = folder.path() + '/';
  const auto begins = [](const QString& name) {
    QString at;
    // Runs inside the dialog's own event loop, reads its folder and rejects it, so that
    // AskSaveFile returns.
    QTimer::singleShot(0, [&at] {
      auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
      at = dialog->directory().path();
      dialog->reject();
    });
    AskSaveFile("Export", "Text files (*.csv)|*.csv", name, "*.csv");
    return at;
  };
  // No name begins in the folder of the tests, and a name with a folder in that folder. A bare
  // name stays where the last dialog was, even though that one was cancelled.
  EXPECT_EQ(begins({}), folder.path());
  EXPECT_EQ(begins("/usr/lib/"), "/usr/lib");
  EXPECT_EQ(begins("Image"), "/usr/lib");
}

}  // namespace
