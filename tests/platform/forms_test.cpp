/*
 * Drives real forms with simulated keys, clicks and focus changes and compares what their handlers
 * saw. frmSample appends a word to its log from its life-cycle overrides and most of its handlers,
 * so a test acts on it and then checks the order of entries, the recorded key codes or the
 * resulting texts. Tests that need special behaviour declare a small form of their own. Focus and
 * activation may settle only when events are run, so many tests call RunEvents between setting the
 * scene and checking it. The fixture closes whatever form a test leaves open, since forms made by
 * Get outlive the test body.
 */
#include <gtest/gtest.h>

#include <QClipboard>
#include <QMessageBox>
#include <QtTest/QTest>

#include "platform/forms/controls.h"
#include "platform/wait.h"
#include "tests/support/picture.h"

using namespace platform;

namespace {

// A window with one of everything; it notes what happens to it.
class frmSample : public Form {
 public:
  // The control pointers are filled by assignments inside the nested Content expression, so they
  // are valid only once it has been evaluated. The handlers may use them because they capture this
  // and read them when they run.
  frmSample() : Form("frmSample", "Test Data", 12) {
    Menus({Menu("mnFile", "&File", 22,
                {Entry("mnImport", "&Import", 625, [this] { log << "import"; }), Separator,
                 Entry("mnActive", "Show Only Active", 781, Checkable)})});
    Content(
        Column{
            stab = Tabs("stab",
                        {{"Vehicle Data", 60,
                          Column{
                              Fields{{"Customer", txtCustomer = Text("txtCustomer", [this] { log << "customer"; }),
                                      "Brand", cmbBrand = Combo("cmbBrand", Entries{{"Alfa", "Beta"}}, Editable)},
                                     {"Weight",
                                      Row{txtWeight = Text("txtWeight", Chars{6}, Validate{[this] { return Weigh(); }}),
                                          "kg"},
                                      "Year", txtYear = Text("txtYear", Chars{4})},
                                     {"Comments", ToEnd(Memo("txtComments"))}},
                              Row{Frame("fraType", "Test Type", 381,
                                        Column{Many(3,
                                                    [this](int i) {
                                                      // Each option is kept in the array and also named
                                                      // through At with its index, so
                                                      // Find<QRadioButton>("optType", 2) leads to the same
                                                      // control as optType[2].
                                                      return optType[i] = Option(
                                                                 At("optType", i),
                                                                 QStringList{"Inertial", "Ramp", "Steady"}[i],
                                                                 [this, i] { log << "type " + QString::number(i); });
                                                    })}),
                                  Frame("fraOptions", "Options",
                                        Column{chkClear = Check("chkClear", "Clear comments each new test",
                                                                [this] { log << "clear"; }),
                                               Check("chkPostfix", "Add the mode to the name", Checked),
                                               Check("chkOff", "Not available", Disabled)}),
                                  Frame("fraThrottle", "Throttle",
                                        Column{Slider("vThrottle", Range{0, 100}), Progress("pgr", Range{0, 100})})},
                          }},
                         {"Weather Data", 300, Column{"Temperature"}}}),
            Row{cmdGo = Button("cmdGo", "&Go", Tip{"Starts"}, [this] { log << "go"; }),
                Button("cmdOff", "Off", Disabled), IconButton("imgHelp(0)", "help", [this] { log << "help"; }), Spring,
                Button("cmdAceptar", "OK", 79, [this] { close(); })},
        });
  }

  void Load() override { log << "load"; }
  void Activate() override { log << "activate"; }
  // The comma logs the question first and then returns mayClose as the answer; false keeps the
  // window open.
  bool QueryUnload() override { return log << "query", mayClose; }
  void Unload() override { log << "unload"; }
  void KeyDown(int& key, int shift) override {
    // Packs code and modifiers into one number: Ctrl+A, code 65 with shift 2, is noted as 65 + 2 *
    // 1000 = 2065. It is noted before the key can be swallowed, so swallowed keys appear in the
    // list too.
    keys << key + 1000 * shift;
    if (key == 27) close();
    // Setting the code to 0 uses the key up: no character of it reaches the control.
    if (key == swallow) key = 0;
  }
  // Changing the character here changes what the field receives, so a typed "1,5" arrives as
  // "1.5".
  void KeyPress(int& character) override {
    if (character == ',') character = '.';
  }
  // The validation of txtWeight. Each run leaves an entry with the text it judged, so the log
  // shows how often and when it was asked; only "bad" is refused.
  bool Weigh() { return log << "weigh " + txtWeight->text(), txtWeight->text() != "bad"; }

  QTabWidget* stab;
  QLineEdit *txtCustomer, *txtWeight, *txtYear;
  QComboBox* cmbBrand;
  QRadioButton* optType[3];
  QCheckBox* chkClear;
  QPushButton* cmdGo;
  // Stands idle until a test starts it, so the exact logs of the other tests hold no "tick".
  Timer timer{this, 1, [this] { log << "tick"; }};
  QStringList log;
  QList<int> keys;
  bool mayClose = true;
  // No key has the code -1, so nothing is swallowed unless a test sets this.
  int swallow = -1;
};

// Closes the forms that are left after each test, so that a shared instance with its log does not
// leak into the next one.
class Forms : public testing::Test {
 protected:
  static void SetUpTestSuite() { ApplyLooks(*qApp); }
  void TearDown() override {
    // The qualification is needed: inside this class the bare name Forms means the fixture itself.
    for (Form* form : platform::Forms()) form->close();
    RunEvents();
  }
};

// Get makes the form once and then hands out the same one; Loaded only looks. After an accepted
// close a further Get builds a new form, whose log starts again with "load".
TEST_F(Forms, OneWindowOfAClassUntilItIsClosed) {
  EXPECT_FALSE(Loaded<frmSample>());
  frmSample* form = Get<frmSample>();
  EXPECT_EQ(form, Get<frmSample>());
  EXPECT_EQ(form, Loaded<frmSample>());
  EXPECT_EQ(form, LoadedForm("frmSample"));
  form->mayClose = false;
  EXPECT_FALSE(form->close());
  EXPECT_EQ(form, Loaded<frmSample>());
  form->mayClose = true;
  form->show();
  RunEvents();
  EXPECT_TRUE(form->close());
  // The first "query" is the refused close, made before the window was shown. Showing it adds
  // "activate", and the accepted close adds the second "query" and "unload". The log is read after
  // close(), so closing must not destroy the form at once.
  EXPECT_EQ(form->log, QStringList({"load", "query", "activate", "query", "unload"}));
  EXPECT_FALSE(Loaded<frmSample>());
  EXPECT_EQ(Get<frmSample>()->log, QStringList("load"));
}

TEST_F(Forms, AModalWindowReturnsWhenItIsClosedWhileTimersGoOn) {
  frmSample form;
  int ticks = 0;
  Timer timer(1, [&] {
    // Only this close ends the outer ShowModal, so reaching 5 proves that timers tick during the
    // modal loop. No events run after it returns, which keeps the count at exactly 5.
    if (++ticks == 5) form.close();
    if (ticks == 2) form.ShowModal();  // once more does no harm
  });
  timer.start();
  form.ShowModal();
  EXPECT_EQ(ticks, 5);
  EXPECT_EQ(form.log.last(), "unload");
}

TEST_F(Forms, NoQuestionLiesBehindAWindowThatStaysOnTop) {
  Form properties("frmProperties");
  properties.Topmost(true);
  for (const bool isShown : {true, false}) {
    properties.setVisible(isShown);
    // A new question for each pass, because its flags are looked at after it was shown: with the
    // topmost window visible it must stay on top too, with that window hidden it must not.
    QWidget question;
    question.setWindowModality(Qt::ApplicationModal);
    question.show();
    EXPECT_EQ(question.windowHandle()->flags().testFlag(Qt::WindowStaysOnTopHint), isShown);
  }
}

// Else the desktop would bring the older window back over the new one.
TEST_F(Forms, AQuestionBelongsToTheWindowThatHasJustBeenShown) {
  frmSample main, tool;
  main.show();
  main.activateWindow();
  RunEvents();
  tool.show();
  // No RunEvents stands between show and this check, so the answer must not depend on events that
  // are still waiting.
  EXPECT_EQ(FrontWindow(), &tool);
  tool.close();
  QApplication::setActiveWindow(nullptr);  // on a desktop that takes its time
  EXPECT_EQ(FrontWindow(), &main);
}

TEST_F(Forms, NoTimerOfAClosedWindowTicks) {
  frmSample form;
  form.show();
  form.timer.start();
  EXPECT_TRUE(WaitUntil([&] { return form.log.contains("tick"); }, 5));
  form.close();
  // Removes the "query" and "unload" of closing, so a late tick would be the only possible entry.
  form.log.clear();
  Wait(0.02);
  EXPECT_EQ(form.log, QStringList());
}

// A window inside another: it has its own life, and its keys do not reach the frame.
TEST_F(Forms, AWindowMayLieInAnother) {
  class frmFrame : public Form {
   public:
    frmFrame() : Form("frmFrame") {}
    void KeyDown(int& key, int) override { seen = key; }
    int seen = 0;
  } frame;
  frmSample inner;
  inner.setParent(&frame);
  frame.show();
  inner.show();
  RunEvents();
  // The rectangle is in twips, 15 to a pixel: 150 / 15 = 10 and 300 / 15 = 20.
  TwipRect(&inner, {150, 300, 9000, 6000});
  EXPECT_EQ(inner.pos(), QPoint(10, 20));
  inner.txtCustomer->setFocus();
  QTest::keyClick(inner.txtCustomer, Qt::Key_F5);
  EXPECT_EQ(inner.keys, QList<int>({116}));
  EXPECT_EQ(frame.seen, 0);
  EXPECT_TRUE(inner.close());
  EXPECT_EQ(inner.log.last(), "unload");
  EXPECT_TRUE(frame.isVisible());
  // A Qt parent deletes its children, which must not happen to this one, as it lives on the stack.
  inner.setParent(nullptr);
}

TEST_F(Forms, TheWindowSeesAKeyOnceAndBeforeItsControls) {
  frmSample form;
  form.show();
  form.txtCustomer->setFocus();
  QTest::keyClick(form.txtCustomer, Qt::Key_F5);
  QTest::keyClick(form.txtCustomer, Qt::Key_A, Qt::ControlModifier);
  QTest::keyClicks(form.txtCustomer, "1,5");
  form.swallow = 'X';
  QTest::keyClicks(form.txtCustomer, "xy");
  // The codes belong to keys, not characters: F5 is 116, Ctrl alone 17 and with A 65, both plus
  // 2000, the comma key 188, and x and y are 88 and 89 as capitals. That is why swallow is set to
  // 'X' to stop a small x.
  EXPECT_EQ(form.keys, QList<int>({116, 2017, 2065, 49, 188, 53, 88, 89}));
  EXPECT_EQ(form.txtCustomer->text(), "1.5y");
  QTest::keyClick(form.txtCustomer, Qt::Key_Escape);
  EXPECT_FALSE(form.isVisible());
}

TEST_F(Forms, AKeyThatOpensABoxActsOnceAlthoughAnotherClosesTheBox) {
  class frmAsking : public Form {
   public:
    // The field lies within a frame, so a key that nobody accepts would pass through more than one
    // parent on its way to the form.
    frmAsking() : Form("frmAsking") { Content(Column{Frame("fraInner", "", Column{text = Text("text")})}); }
    void KeyDown(int& key, int) override {
      if (key != keys::F5) return;
      ++presses;
      QMessageBox box;
      // The timer fires inside the loop of exec and presses Return there, so a second key is
      // handled before the handling of F5 has returned. Had that made the form forget F5, its way
      // up through the parents would count as another press.
      QTimer::singleShot(0, &box, [&box] { QTest::keyClick(box.addButton(QMessageBox::Ok), Qt::Key_Return); });
      box.exec();
    }
    QLineEdit* text = nullptr;
    int presses = 0;
  } form;
  form.show();
  form.text->setFocus();
  QTest::keyClick(form.text, Qt::Key_F5);
  EXPECT_EQ(form.presses, 1);
}

// As after a choice in a drop-down list, whose keys go to a part of the box.
TEST_F(Forms, AKeyAfterOneForAChildOfTheSameControlIsNotLost) {
  frmSample form;
  auto* part = new QLineEdit(form.txtCustomer);
  form.show();
  form.activateWindow();
  RunEvents();
  // One event object serves for both strokes, so nothing in it tells them apart. The second must
  // still count as a new key and not as the first one passed on from the child to its parent.
  QKeyEvent stroke(QEvent::KeyPress, Qt::Key_Left, Qt::NoModifier);
  for (QWidget* control : std::initializer_list<QWidget*>{part, form.txtCustomer}) {
    control->setFocus();
    QCoreApplication::sendEvent(form.windowHandle(), &stroke);
  }
  EXPECT_EQ(form.keys.size(), 2);
}

TEST_F(Forms, AFieldIsValidatedBeforeTheFocusOrAnActionGoesOn) {
  frmSample form;
  form.show();
  RunEvents();
  // Puts the focus and a text into the field and clears the log last, so that it shows only what
  // the following action causes.
  const auto edit = [&](const char* text) {
    form.txtWeight->setFocus();
    RunEvents();
    form.txtWeight->setText(text);
    form.log.clear();
  };
  edit("80");
  QTest::keyClick(form.txtWeight, Qt::Key_Tab);
  EXPECT_EQ(form.log, QStringList("weigh 80"));
  edit("81");
  QTest::mouseClick(form.cmdGo, Qt::LeftButton);
  EXPECT_EQ(form.log, QStringList({"weigh 81", "go"}));
  edit("82");
  form.Find<QAction>("mnImport")->trigger();
  EXPECT_EQ(form.log, QStringList({"weigh 82", "import"}));

  edit("bad");
  QTest::keyClick(form.txtWeight, Qt::Key_Tab);
  RunEvents();
  EXPECT_TRUE(form.txtWeight->hasFocus());
  QTest::mouseClick(form.cmdGo, Qt::LeftButton);
  RunEvents();
  EXPECT_TRUE(form.txtWeight->hasFocus());
  form.Find<QAction>("mnImport")->trigger();
  QTest::mouseClick(form.stab->tabBar(), Qt::LeftButton, {}, form.stab->tabBar()->tabRect(1).center());
  RunEvents();
  EXPECT_EQ(form.stab->currentIndex(), 0);
  EXPECT_FALSE(form.close());
  // Five attempts were refused: Tab, the button, the menu entry, the other tab and closing. Each
  // asked once, and the absence of "go", "import" and "query" shows that validation comes before
  // the action and even before QueryUnload.
  EXPECT_EQ(form.log, QStringList(5, "weigh bad"));
  QTest::keyClicks(form.txtWeight, "1");  // what was refused is selected
  EXPECT_EQ(form.txtWeight->text(), "1");
}

// "192.168.1.1", on the way to 192.168.1.150, would cut the unit off.
TEST_F(Forms, EscAndCancelDropWhatIsBeingTyped) {
  struct Address : Form {
    Address() : Form("frmAddress") {
      // The lambda is made before text is assigned; that works because it reads the pointer only
      // when the field is validated. It returns nothing, so it stores and cannot refuse.
      const Validate store{[this] { stored = text->text(); }};
      Content(Column{text = Text("txtIP", store), Text("txtOther"),
                     cancel = Button("cmdCancel", "Cancel", Cancels, [] {}),
                     finish = Button("cmdClose", "Close", Closes, [] {})});
      text->setText("10.0.0.7");
    }
    QString stored = "10.0.0.7";
    QLineEdit* text;
    QPushButton *cancel, *finish;
  };
  // Types an unfinished address over the stored one, leaves in the given way and closes. Closing
  // validates again, so the old text must be back in the field by then or the unfinished one would
  // be stored. Each call uses a new form and returns what was stored at the end.
  const auto leave = [](void (*way)(Address&)) {
    Address form;
    form.show();
    form.activateWindow();
    RunEvents();
    form.text->setFocus();
    form.text->selectAll();
    QTest::keyClicks(form.text, "192.168.1.1");
    way(form);
    form.close();
    EXPECT_EQ(form.text->text(), form.stored);
    return form.stored.toStdString();
  };
  EXPECT_EQ(leave([](Address& form) { QTest::keyClick(form.text, Qt::Key_Escape); }), "10.0.0.7");
  EXPECT_EQ(leave([](Address& form) { QTest::mouseClick(form.cancel, Qt::LeftButton); }), "10.0.0.7");
  const auto goOn = [](Address& form) {
    QTest::keyClick(form.text, Qt::Key_Escape);
    QTest::keyClicks(form.text, "8");
  };
  EXPECT_EQ(leave(goOn), "10.0.0.78");
  // Unlike Cancels, a button marked Closes validates first, so the typed address is kept.
  EXPECT_EQ(leave([](Address& form) { QTest::mouseClick(form.finish, Qt::LeftButton); }), "192.168.1.1");
}

// Here the handler stores on every change and not on leaving. Esc must therefore also run it again
// with the old text, or the field and the stored value would differ.
TEST_F(Forms, EscDropsWhatWasStoredAsItWasTyped) {
  QString stored;
  struct Garage : Form {
    explicit Garage(QString& stored) : Form("frmGarage") {
      Content(Column{text = Text("txtName", [this, &stored] { stored = text->text(); }), Text("txtOther")});
    }
    QLineEdit* text;
  } form(stored);
  form.text->setText("North");
  form.show();
  form.activateWindow();
  RunEvents();
  form.text->setFocus();
  // A text set by code becomes the one Esc returns to. The first Esc keeps "South" and does not go
  // back to "North"; after "ern" was typed, the second one takes off just those letters.
  form.text->setText("South");  // by code, while it has the focus
  QTest::keyClick(form.text, Qt::Key_Escape);
  EXPECT_EQ(stored, "South");
  QTest::keyClicks(form.text, "ern");
  EXPECT_EQ(stored, "Southern");
  QTest::keyClick(form.text, Qt::Key_Escape);
  EXPECT_EQ(stored, "South");
}

TEST_F(Forms, WhatIsPastedIntoATextBecomesOneLine) {
  frmSample form;
  // A line break between words becomes one blank, and breaks or tabs at the outer ends vanish.
  // "Smith\n" pasted before "Garage" keeps a blank because text follows it. Plain blanks stay as
  // they are, even leading or double ones.
  const struct {
    const char *before, *pasted, *after;
  } cases[] = {{"", "Smith & Sons\r\nGarage\r\n", "Smith & Sons Garage"},
               {"", "\tB 1234\n", "B 1234"},
               {"Garage", "Smith\n", "Smith Garage"},
               {"", " two  blanks", " two  blanks"}};
  // The editable combo box has a line edit of its own, which must treat pasted text in the same
  // way.
  for (QLineEdit* text : {form.txtCustomer, form.cmbBrand->lineEdit()}) {
    for (const auto& c : cases) {
      QApplication::clipboard()->setText(c.pasted);
      text->setText(c.before);
      // setText leaves the cursor at the end, but the paste has to go before the old text.
      text->setCursorPosition(0);
      text->paste();
      EXPECT_EQ(text->text(), c.after);
    }
  }
}

// "1.00", of which only "1" was marked, would become 2.00 or 200 by the next key. A hand trembles.
TEST_F(Forms, AClickIntoANumberMarksAllOfIt) {
  frmSample form;
  form.show();
  form.activateWindow();
  RunEvents();
  const auto marked = [&](const char* text, int clicks) {
    // Takes the focus away first, so that it is the click that brings it to the field.
    form.cmdGo->setFocus();
    form.txtYear->setText(text);
    const QPoint at(8, form.txtYear->height() / 2);
    QTest::mousePress(form.txtYear, Qt::LeftButton, {}, at);
    if (clicks > 1) {
      QTest::mouseRelease(form.txtYear, Qt::LeftButton, {}, at);
      QTest::mouseDClick(form.txtYear, Qt::LeftButton, {}, at);
    }
    RunEvents();
    // A move with the button held normally starts a selection by dragging and would replace the
    // marked number with a part of it.
    QMouseEvent tremor(QEvent::MouseMove, at + QPoint(2, 1), form.txtYear->mapToGlobal(at + QPoint(2, 1)), Qt::NoButton,
                       Qt::LeftButton, {});
    QApplication::sendEvent(form.txtYear, &tremor);
    QTest::mouseRelease(form.txtYear, Qt::LeftButton, {}, at + QPoint(2, 1));
    return form.txtYear->selectedText();
  };
  for (const int clicks : {1, 2}) {
    for (const char* number : {"1.00", "1,00", "-0.5", "3400"}) {
      EXPECT_EQ(marked(number, clicks), number) << clicks;
    }
  }
  // Only numbers are marked as a whole; in other text a double click keeps its usual meaning.
  EXPECT_EQ(marked("Garage North", 2), "Garage") << "a word";
}

TEST_F(Forms, AValueSetByCodeRunsItsHandler) {
  frmSample form;
  form.txtCustomer->setText("A");
  form.optType[1]->setChecked(true);
  form.optType[2]->setChecked(true);
  form.chkClear->setChecked(true);
  // Checking option 2 unchecks option 1, yet "type 1" appears only once: the handler runs for the
  // option that becomes checked, not for the one that loses it.
  EXPECT_EQ(form.log, QStringList({"customer", "type 1", "type 2", "clear"}));
  EXPECT_EQ(form.cmbBrand->currentIndex(), -1);
  EXPECT_EQ(form.Find<QRadioButton>("optType", 2), form.optType[2]);
}

TEST_F(Forms, LooksCalm) {
  frmSample form;
  // Fills the controls before the pictures are taken, so that they show values and not only their
  // empty state.
  form.txtCustomer->setText("Garage North");
  form.optType[0]->setChecked(true);
  form.Find<QSlider>("vThrottle")->setValue(40);
  form.Find<QProgressBar>("pgr")->setValue(60);
  form.show();
  form.txtYear->setFocus();
  SavePicture(form, "sample");
  form.resize(1100, 700);
  SavePicture(form, "sample_large");
  EXPECT_LT(form.minimumSizeHint().width(), 700);
}

TEST_F(Forms, NewsCanBeClosedBesideAModalWindow) {
  class News : public Form {
   public:
    News() : Form("news", "News") {
      setAttribute(Qt::WA_ShowWithoutActivating);
      // The member named close hides the method of that name, so the handler has to call
      // Form::close() in full.
      Content(Column{close = Button("cmdClose", "X", [this] { Form::close(); })});
    }
    QPushButton* close;
  };
  News before, meanwhile, inFront;
  frmSample outer, inner;
  const auto press = [](News& news) {
    // The click goes to the window and not straight to the button, so that it would be held back
    // if a modal window blocked this one.
    QTest::mouseClick(news.windowHandle(), Qt::LeftButton, {}, news.close->geometry().center());
    return !news.isVisible();
  };
  before.show();
  // Runs once the modal loop of outer has begun. The steps are nested because each ShowModal
  // returns only after its window is closed; everything captured by reference lives until
  // outer.ShowModal() returns.
  Timer::singleShot(0, &outer, [&] {
    inFront.show();
    inFront.activateWindow();
    EXPECT_TRUE(WaitUntil([&] { return inFront.isActiveWindow(); }, 5));
    Timer::singleShot(0, &inner, [&] {
      EXPECT_TRUE(press(inFront));
      inner.close();
    });
    inner.ShowModal();
    meanwhile.show();
    {
      frmSample question;  // it is gone when the news is pressed
      Timer::singleShot(0, &question, [&question] { question.close(); });
      question.ShowModal();
    }
    // Both are pressed while outer is still modal: one was shown before it, the other during it,
    // and a further modal window has come and gone since.
    EXPECT_TRUE(press(before));
    EXPECT_TRUE(press(meanwhile));
    outer.close();
  });
  outer.ShowModal();
}

}  // namespace
