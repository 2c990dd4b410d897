/*
 * Builds one sample window from the declarative parts of the window kit and drives it with key,
 * mouse and close events. The controls of KitSample write to its list `done` when their callbacks
 * run, so a test reads there what happened and in which order. The fixture sets looks and language
 * before a test builds its windows, and takes the hooks away afterwards. A window has to be opened
 * before keys are pressed, because Press sends them to whatever widget has the focus.
 */
#include <QtTest/QTest>

#include "app/services/services.h"
#include "app/services/windows/frm_text_question.h"
#include "platform/wait.h"
#include "tests/support/looks.h"

using namespace app;
using namespace platform;

namespace {

struct KitSample : ProgramWindow {
  explicit KitSample(int traits = Translated | Placed | BenchKeys | NumericKeys | EscCloses)
      : ProgramWindow("frmKit", "Kit", 189, traits) {
    // Makes a callback that logs one word. It captures the window itself, so it is valid only as
    // long as the window lives.
    const auto note = [this](const char* what) { return [this, what] { done << what; }; };
    // Built before Content, as RightClick reads this pointer while the table is made. The "?" is
    // replaced by language text 79.
    mnPoints = PopupMenu(this, "mnPoints", {Entry("mnOk", "?", 79, note("menu"))});
    // The assignments inside the tree keep pointers to the controls at the moment they are made.
    Content(Column{
        Fields{{"Weight",
                txtWeight =
                    NumberBox("txtWeight", BoundTo(weight), NumberLimits{10, 5000}, NumberDecimals{1}, note("weight")),
                "kg"},
               {"Teeth", txtTeeth = NumberBox("txtTeeth", BoundToSetting("kit", "teeth", 60),
                                              NumberCheck{[](double& teeth) { return teeth != 13; }})},
               {"Speed", Label("lblSpeed", NumberOrDash(123.44, 1), LiveValue, Chars{5}), "km/h"}},
        Frame("fraMode", "Mode",
              Row{optMode.Options("optMode", {{"Idle"}, {"Steady"}, {"Ramp"}},
                                  [this](int i) { done << QString::number(i); })}),
        grd = oGrd.Table(this, "grd", "txtGrd", GridColumns{{{"RPM"}, {"Factor"}}}, RightClick{mnPoints}),
        ScrollBar("hscr", Range{0, 100}, ScrollSteps{1, 10}),
        txtNotes = Memo("txtNotes", Height{50}),
        ButtonRow{Button("cmdOk", "OK", Confirms, note("ok")),
                  cmdCancel = Button("cmdCancel", "Cancel", Cancels, note("cancel"))},
    });
    grd->AddRow({"1000", "1.5"});
    grd->AddRow({"2000", "1.2"});
  }
  // Setting the key to 0 marks it as used, so it does not go on to the bench. The default ownKey
  // of -1 matches no key.
  void KeyDown(int& key, int) override {
    if (key == ownKey) key = 0;
  }
  bool QueryUnload() override { return !refuses; }

  // Finer than the one decimal its field shows, so writing the shown text back would be noticed.
  float weight = 1200.04f;
  int ownKey = -1;
  bool refuses = false;
  QStringList done;
  NumberField *txtWeight, *txtTeeth;
  QPlainTextEdit* txtNotes;
  QPushButton* cmdCancel;
  QMenu* mnPoints;
  OptionGroup optMode;
  FlexGrid* grd;
  grid oGrd;
};

struct WindowKit : testing::Test {
  WindowKit() {
    ApplyLooks(*qApp);
    LanguageSettings = {};
    LanguageSettings.name = "English";
    LoadLanguage();
  }
  // Hooks set by a test refer to its local variables and must not outlive them into the next test.
  ~WindowKit() override { DisconnectHooks(); }
  // Keys need an active window, since without one the application has no focus widget. A failed
  // ASSERT leaves this function, not the test that called it.
  static void Open(Form& window) {
    ShowForm(&window, false);
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
  }
  static void Press(Qt::Key key) {
    QTest::keyClick(QApplication::focusWidget(), key);
    RunEvents();
  }
  static void Type(QWidget* field, const char* text) {
    // Without this, setFocus would do nothing on a field that already has the focus, and no focus
    // event would come before the typing.
    field->clearFocus();
    field->setFocus();
    QTest::keyClicks(field, text);
  }
};

TEST_F(WindowKit, TranslatesAndPlacesOnlyWhoAsks) {
  KitSample first, again, plain(PlainWindow);
  EXPECT_TRUE(LooksRight(first));
  EXPECT_EQ(first.windowTitle(), LangText(189));
  EXPECT_EQ(first.Find<QAction>("mnOk")->text(), "OK");
  EXPECT_GT(first.Find("lblSpeed")->font().pointSizeF(), 1.5 * first.font().pointSizeF());
  first.resize(610, 520);
  // Closing stores the size, which `again` takes when it is shown: this order matters. The plain
  // window neither takes that size nor translates its title.
  first.close();
  again.show();
  plain.show();
  EXPECT_EQ(again.size(), QSize(610, 520));
  EXPECT_LT(again.txtWeight->x(), 100);  // spare room does not part it from its caption
  EXPECT_NE(plain.size(), again.size());
  EXPECT_EQ(plain.windowTitle(), "Kit");
}

TEST_F(WindowKit, KeysGoToTheCellThenTheWindowThenItsTraits) {
  KitSample window;
  QList<int> benchKeys;
  hooks::HandleRemoteKey = [&](int& key, auto...) { benchKeys << key; };
  Open(window);
  // F6 is used up by the window's own KeyDown, so the hook sees F7 alone.
  window.ownKey = keys::F6;
  Press(Qt::Key_F6);
  Press(Qt::Key_F7);
  EXPECT_EQ(benchKeys, QList{keys::F7});

  // The cell takes a decimal comma and stores a point. Return closes it and moves from row 1 to
  // row 2.
  window.grd->Current(1, 1);
  QTest::keyClicks(window.oGrd.txtGrd, "2,5");
  Press(Qt::Key_Return);
  EXPECT_EQ(window.grd->Text(1, 1), "2.5");
  EXPECT_EQ(window.grd->Row(), 2);
  Press(Qt::Key_Escape);  // closes the cell
  EXPECT_EQ(window.done, QStringList());
  Press(Qt::Key_Escape);
  EXPECT_EQ(window.done, QStringList{"cancel"});
  // With no visible Cancel button left to press, Escape falls to the EscCloses trait and unloads
  // the window.
  window.cmdCancel->hide();
  Press(Qt::Key_Escape);
  EXPECT_FALSE(window.IsLoaded());
}

TEST_F(WindowKit, EnterConfirmsWhatWasTypedButIsANewLineInAMemo) {
  KitSample window(PlainWindow);
  Open(window);
  Type(window.txtNotes, "a");
  Press(Qt::Key_Return);
  EXPECT_EQ(window.txtNotes->toPlainText(), "a\n");
  Type(window.txtWeight, "900");
  // The number is stored before the OK button runs, hence "weight" ahead of "ok". The Return in
  // the memo left no entry. With the default traits Return would go to the next field instead.
  Press(Qt::Key_Return);
  Press(Qt::Key_Escape);
  EXPECT_EQ(window.done, QStringList({"weight", "ok", "cancel"}));
}

TEST_F(WindowKit, ANumberIsStoredOnlyWhenItWasTyped) {
  KitSample window;
  Open(window);
  Type(window.txtWeight, "");
  Press(Qt::Key_Return);
  EXPECT_EQ(window.weight, 1200.04f);  // not what the field shows of it
  EXPECT_TRUE(window.txtTeeth->hasFocus());
  // A comma is read as a point, 99999 is held to the limit of 5000, and "x" is no number, so the
  // 5000 before it stays.
  for (const auto& [typed, shown] : {std::pair("77,5", "77.5"), {"99999", "5000.0"}, {"x", "5000.0"}}) {
    Type(window.txtWeight, typed);
    Press(Qt::Key_Return);
    EXPECT_EQ(window.txtWeight->text(), shown);
    EXPECT_EQ(window.weight, TextValue(shown));
  }
  // Five entries were made with the empty one and "x" among them, but just 77,5 and 99999 changed
  // the weight and called back.
  EXPECT_EQ(window.done.size(), 2);

  // The field's NumberCheck refuses 13 and the last good value, 60, comes back.
  Type(window.txtTeeth, "13");
  Press(Qt::Key_Return);
  EXPECT_EQ(window.txtTeeth->text(), "60");
  Type(window.txtTeeth, "100000");
  // No Return was pressed: closing the window takes over what is still being typed.
  window.close();
  EXPECT_EQ(GetSettingValue(settingsOwner, "kit", "teeth", ""), "100000");
  // Rounding alone would give "-0.0"; the sign of a zero is dropped.
  EXPECT_EQ(NumberOrDash(-0.04, 1), "0.0");
  EXPECT_EQ(NumberOrDash(missingNumber, 1), "–");
}

TEST_F(WindowKit, OptionsAreKnownByTheirIndex) {
  KitSample window;
  EXPECT_EQ(window.optMode.Index(), -1);
  window.optMode.Index(2);
  window.Find<QRadioButton>("optMode", 1)->click();
  EXPECT_EQ(window.optMode.Index(), 1);
  // There is no option 7, so the choice is cleared and no callback runs. Setting index 2 from code
  // did call back, just as the click did.
  window.optMode.Index(7);
  EXPECT_FALSE(window.optMode[1]->isChecked());
  EXPECT_EQ(window.done, QStringList({"2", "1"}));
}

TEST_F(WindowKit, ARightClickOnATableOpensItsMenu) {
  KitSample window;
  Open(window);
  // The viewport is what receives mouse events in a scrolling table, and both positions must name
  // the same point.
  QContextMenuEvent click(QContextMenuEvent::Mouse, {20, 30}, window.grd->mapToGlobal(QPoint(20, 30)));
  QApplication::sendEvent(window.grd->viewport(), &click);
  EXPECT_TRUE(window.mnPoints->isVisible());
}

TEST_F(WindowKit, AChildKeepsItsKeysAndClosesWithItsFrame) {
  Form frame("frame");
  frame.resize(700, 600);
  const QPointer child = frame.Adopt(Get<KitSample>());
  child->show();
  Open(frame);
  EXPECT_EQ(child->window(), &frame);
  Type(child->txtWeight, "33,5");
  // The child's refusal stops the whole frame from closing, yet the number typed in it is already
  // stored by then.
  child->refuses = true;
  EXPECT_FALSE(frame.close());
  EXPECT_EQ(child->weight, 33.5);
  child->refuses = false;
  EXPECT_TRUE(frame.close());
  EXPECT_FALSE(Loaded<KitSample>());
}

TEST_F(WindowKit, AsksForAText) {
  // With no TextAnswers alive there is no answer, which is not the same as an empty text.
  EXPECT_EQ(AskText("Name?"), std::nullopt);
  const TextAnswers answers("Lambda");
  EXPECT_EQ(AskText("Name?", "Groups", "Group 1"), "Lambda");
  EXPECT_EQ(answers.asked.at(0).proposal, "Group 1");

  for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Escape}) {
    frmTextQuestion question(
        {"Please enter the new name of this group of channels, as its tab shall show it", "Groups", "Group 1"});
    EXPECT_TRUE(LooksRight(question));
    Open(question);
    // The typed text replaces the proposal "Group 1". Return hands over "Oil", while Escape leaves
    // the answer without a value.
    QTest::keyClicks(QApplication::focusWidget(), "Oil");
    Press(key);
    EXPECT_FALSE(question.IsLoaded());
    EXPECT_EQ(question.answer.value_or("cancelled"), key == Qt::Key_Return ? "Oil" : "cancelled");
  }
}

}  // namespace
