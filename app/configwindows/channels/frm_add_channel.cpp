/*
 * Lets the user change the channels of one stored test and the constants their formulas use. The
 * test is remembered by its id in shown, and a command gets its present index from TestToEdit;
 * when another test has been selected meanwhile, that call shows the other one and the command
 * ends. A command that goes on checks what was typed, asks first where the step destroys data,
 * changes the test and ends in ShowChange, which refills the page and calls hooks::UpdateAll. What
 * is typed on the page does not reach the test before such a command runs.
 */
#include "app/configwindows/channels/frm_add_channel.h"

#include "app/config/config.h"
#include "app/configwindows/channels/channel_table.h"
#include "app/configwindows/channels/formula_check.h"
#include "app/configwindows/channels/test_channel_edits.h"
#include "app/configwindows/typed_numbers.h"
#include "shared/test_fields.h"

namespace app {

using namespace platform;
using namespace shared;

// Fifteen is K0 to K9 plus KJ to KN, so constant 10 is written KJ and constant 14 KN. Key 128 is
// 80 in the hexadecimal that formulas and the key box use.
constexpr int formulaConstants = 15, firstCalculatedKey = 128;
enum ConstantColumn { CONSTANT_NUMBER, CONSTANT_VALUE, CONSTANT_DESCRIPTION };

// Symbols and texts go into two labels side by side and line up only because both have the same
// number of lines. An empty symbol therefore still takes its blank line, and a text must not hold
// a line break.
static QGroupBox* FormulaHelp(const char* name, const char* caption,
                              std::initializer_list<std::pair<const char*, const char*>> lines) {
  QStringList symbols, texts;
  for (const auto& [symbol, text] : lines) {
    symbols << symbol;
    texts << text;
  }
  return Frame(name, caption, Column{Row{Label({}, symbols.join('\n'), Bold), Label({}, texts.join('\n'))}, Spring});
}

frmAddChannel::frmAddChannel() : ProgramWindow("frmAddChannel", "Add / Modify Channels", 393, Translated | EscCloses) {
  const GridColumns columns{{{"#", 600}, {"Value", 1500}, {"Desc", 3000, Qt::AlignLeft}}};
  Content(Column{
      stab = Tabs("stab", {{"Add / Modify Channels", 393, ChannelPage()},
                           {"Constants",
                            {},
                            Column{"Constants for calculated channels:",
                                   grdConstants = oGrd.Table(this, "grdConstants", "txtGrd", columns, Growing),
                                   Label("lblConstants",
                                         "In a formula they are K0 to K9, then KJ to KN. Apply stores them, with a "
                                         "calculated channel chosen.",
                                         Fore{colours::offline})}}}),
      ButtonRow{
          cmdApplyOnce = Button("cmdApplyOnce", "Apply &Once",
                                Tip{"Modifies a recorded channel permanently, for instance fixes an inverted load "
                                    "cell channel with the formula -C49. This cannot be undone."},
                                [this] { ApplyOnce(); }),
          cmdAceptar = Button("cmdAceptar", "&Apply", Confirms, Tip{"Store the channel and calculate the test again"},
                              [this] { Apply(); }),
          Button("cmdClose", "Close", Closes, [this] { close(); })},
  });
  // Turns 1,5 into 1.5 when the value is entered, so the cell already shows what ParseDecimal gets
  // when the constants are saved. Descriptions keep their commas.
  oGrd.ValidateCell = [](int col, QString& text, bool&) {
    if (col == CONSTANT_VALUE) text.replace(',', '.');
  };
  // The comma is changed as it is typed, and the test of the focus limits this to the formula: in
  // the other boxes it stays a comma.
  connect(this, &Form::CharacterComes, this, [this](int& character) {
    if (character == ',' && txtFormula->hasFocus()) character = '.';
  });
  // Has to follow Content, because txtTest gets its value when ChannelPage runs in there.
  LockControl(txtTest, true);
}

// Sets the pointers to the controls of the first tab while building it, so nothing may use them
// earlier. Filling the channel list also moves its choice, which is why the handler does nothing
// while cargando is set. If TestToEdit answers -1 there, it has either refilled the page itself or
// a recording is running.
Layout frmAddChannel::ChannelPage() {
  // clang-format off
  return Column{
      Fields{{Caption("Test", 31), ToEnd(txtTest = Text("txtTest", ReadOnly))},
             {"Test Channels", cmbChannel = Combo("cmbChannel", Chars{32}, [this] { if (!cargando && TestToEdit() >= 0) ShowChannelDefinition(); }),
              Button("cmdRemove", "-", Tag("~394"), [this] { RemoveChannel(); }),
              "Available Channels", cmbAvailableChannels = Combo("cmbAvailableChannels", Chars{32}),
              Button("picAddCH", "+", Tip{"Add this channel to the test"}, [this] { AddChannel(); })}},
      Frame("fraChannel", "Channel", 185, Column{
          Row{"Key", txtKey = Text("txtKey", Chars{4}, Validate{[this] { ChangeKey(); }}),
              "Name", txtName = Text("txtName", Chars{22}),
              Caption("Units", 105), txtUnit = Text("txtUnit", Chars{8}),
              Caption("Decimals", 204), txtDecs = NumberBox("txtDecs", NumberLimits{0, 9}, NumberDecimals{0}, Chars{3}),
              Caption("Max Value", 269), txtMaxV = NumberBox("txtMaxV"),
              chkCalculated = Check("chkCalculated", "Calculated Channel", 499, Disabled)},
          Row{"Formula", txtFormula = Text("txtFormula", Tip{"It is worked from left to right: use parentheses for any other order"}, [this] { lblFault->setText(" "); })},
          lblFault = Label("lblFault", " ", Fore{colours::warning})}),
      Row{FormulaHelp("fraVariables", "Predefined variables:", {
              {"I", "Inertia of test being calculated"}, {"t", "time lapse between samples (dt=20 ms)"}, {"T", "Time (total)"},
              {"D", "Roller diameter of test being calculated"}, {"R", "Ratio of test being calculated"}, {"W", "Weight"},
              {"w", "Wheel Diameter (for wheel torque)"}, {"F", "Temperature Correction Factor"}, {"A", "Air Density"},
              {"V", "Velocity (m/s, for km/h multiply by 3.6)"}, {"S", "Space (m)"}}),
          FormulaHelp("fraOperators", "Operators:", {
              {"+", "Addition"}, {"-", "Subtraction"}, {"*", "Multiplication"}, {"/", "Division"}, {"%", "Module (rest of division)"},
              {"a", "Absolute(x)"}, {"^", "Exponentiation (a power b)"}, {"d", "Change of x since the sample before; / t makes it a rate"},
              {"s", "Sinus (x)"}, {"l", "Log (x)"}, {"i", "Sum of x over all samples so far"}, {"( )", "Parenthesis to define the order of operations: "},
              {"? :", "Conditional operator, ex: (C0 > 1000) ? 50 : 30"}}),
          FormulaHelp("fraOperands", "Operands:", {
              {"Cxx", "Channel x from the test (x=channel's key HEX)"}, {"Kx", "Constant x (defined at Configuration Window)"},
              {"123", "Number"},
              {"", "Power enters in W and torque in N*m at the rollers,"},
              {"", "without weather correction, whatever units are shown."}})}};
  // clang-format on
}

void frmAddChannel::Load() {
  const Loading loading(this);
  // Starts at key 128 and stops at the first channel of another type, so it counts on the
  // calculated channels standing together in the table. If the key is not found, the index is
  // negative and the list stays empty.
  for (int channel = EngineControl->FindGch(firstCalculatedKey);
       channel >= 0 && channel < ChannelCount() && ChannelNumber(channel, ch_chtype) == CT_UCC; ++channel) {
    const int key = ChannelNumber(channel, ch_key);
    cmbAvailableChannels->addItem(ChannelEntry(key, ChannelText(channel, ch_name)), key);
  }
  cmbAvailableChannels->setCurrentIndex(0);
  // The value column is left blank here. TestToEdit below fills it and so needs these rows to
  // exist; with shown still None in a new window, its first call cannot take the short way out.
  for (int n = 0; n < formulaConstants; ++n) {
    grdConstants->AddRow(
        {QString::number(n), {}, GetSettingValue(settingsOwner, "constants", "desc" + QString::number(n), {})});
  }
  grdConstants->FixedCols(CONSTANT_VALUE);
  TestToEdit();
  cmbChannel->setFocus();
}

// --- Showing ---------------------------------------------------------------------------------------------------------

int frmAddChannel::TestToEdit() {
  if (!EngineControl) return -1;
  const int selected = EngineControl->TestSelCUR();
  const TestId id = Tests.Id(selected);
  // None is never taken for the test shown, so with no test selected a call refills the page and
  // answers -1. For the same test the typed text is left alone, also during a recording, when just
  // the answer changes.
  if (id != TestId::None && id == shown) return IsRecording() ? -1 : selected;
  // Set before the two fills, which both find their test through it. Constants typed but not yet
  // applied are overwritten here.
  shown = id;
  for (int n = 0; n < formulaConstants; ++n) grdConstants->Text(n + 1, CONSTANT_VALUE, ConstantText(n));
  FillTestChannelList(EngineControl->SelKey());
  return -1;
}

// Of the test shown, or for the next ones.
QString frmAddChannel::ConstantText(int number) const {
  const int test = Tests.IndexOf(shown);
  return PlainNumber(test < 0 ? EngineControl->Constant(number) : FormulaConstants(test)[size_t(number)]);
}

// Chooses the given key, or the first channel if the test has no such key: findData then gives -1,
// which becomes 0. Without a test the loop does not run, the list stays empty and the first tab is
// disabled, while the constants can still be read.
void frmAddChannel::FillTestChannelList(int key) {
  const Loading loading(this);
  const int test = Tests.IndexOf(shown);
  txtTest->setText(test < 0 ? "Select a test in the main window." : Tests.Text(test, column::Name));
  stab->widget(0)->setEnabled(test >= 0);
  cmbChannel->clear();
  for (int channel = 0; test >= 0 && channel < EngineControl->Test(test, TD_Channels).toInt(); ++channel) {
    const int itsKey = EngineControl->Info(test, channel, ch_key).toInt();
    cmbChannel->addItem(ChannelEntry(itsKey, EngineControl->Info(test, channel, ch_name).toString()), itsKey);
  }
  cmbChannel->setCurrentIndex(std::max(cmbChannel->findData(key), 0));
  // Called directly, because the list's own handler does nothing during loading.
  ShowChannelDefinition();
}

void frmAddChannel::ShowChannelDefinition() {
  const int test = Tests.IndexOf(shown);
  const bool isChosen = cmbChannel->currentIndex() >= 0;
  const ChannelDefinition definition = isChosen ? DefinitionOfChannel(test, ChosenKey()) : ChannelDefinition();
  txtKey->setText(isChosen ? HexText(ChosenKey()) : QString());
  txtName->setText(definition.name);
  txtUnit->setText(definition.unit);
  txtDecs->Show(definition.decimals);
  txtMaxV->Show(definition.maxValue);
  txtFormula->setText(definition.formula);
  chkCalculated->setChecked(definition.isCalculated);
  // The list was filled in the order of the test's channels, so its index is also the channel's
  // index in the test. A calculated channel gets Apply, a recorded one Apply Once, and with
  // nothing chosen both are off.
  const bool isCalculated = isChosen && EngineControl->Info(test, cmbChannel->currentIndex(), ch_IsCalculated).toInt();
  cmdAceptar->setEnabled(isCalculated);
  cmdApplyOnce->setEnabled(isChosen && !isCalculated);
  // Index 0 is left out, so the first channel of the test cannot be removed; RemoveChannel keeps
  // the same rule.
  Find("cmdRemove")->setEnabled(cmbChannel->currentIndex() > 0);
}

// On a fault this opens the first tab, writes the reason and selects the character. Positions
// count from 0 here but from 1 in the text: position 4 reads as character 5, and the fifth
// character is selected. An empty formula passes, so a caller that needs one must test for it.
bool frmAddChannel::IsFormulaSound(int test) {
  const auto fault =
      CheckFormula(txtFormula->text(), [test](int key) { return EngineControl->FindCh(test, key) >= 0; });
  if (!fault) return true;
  stab->setCurrentIndex(0);
  lblFault->setText(fault->Text());
  txtFormula->setFocus();
  txtFormula->setSelection(fault->position, 1);
  return false;
}

// Looks the test up once more by its id, as its index may have changed; if it is gone, nothing is
// redrawn.
void frmAddChannel::ShowChange(int key) {
  const int test = Tests.IndexOf(shown);
  if (!EngineControl || test < 0) return;
  FillTestChannelList(key);
  hooks::UpdateAll(HPC_NONE, test);
}

// --- Changing: after each question the test is looked for anew -------------------------------------------------------

void frmAddChannel::AddChannel() {
  // An empty list has no data, which reads as key 0 and ends the command.
  const int test = TestToEdit(), key = cmbAvailableChannels->currentData().toInt();
  if (test < 0 || key == 0) return;
  if (EngineControl->FindCh(test, key) >= 0) {
    return ShowMessage("The selected channel is already in the test", MessageIcon::Warning);
  }
  ApplyChannelDefinition(test, key, DefinitionOfChannel(test, key));
  ShowChange(key);
}

// The formula is checked before anything is stored, so a fault leaves constants and channel as
// they were. The constants go first, so that the definition is applied with the new values in
// place. The button is enabled for calculated channels only, hence the fixed true.
void frmAddChannel::Apply() {
  const int test = TestToEdit(), key = ChosenKey();
  if (test < 0 || !IsFormulaSound(test)) return;
  SaveChangedConstants();
  ApplyChannelDefinition(test, key,
                         {WithoutSeparators(txtName->text()), WithoutSeparators(txtUnit->text()), txtFormula->text(),
                          ToInteger(txtDecs->Value()), float(txtMaxV->Value()), true});
  ShowChange(key);
}

void frmAddChannel::ApplyOnce() {
  // Key and formula are copied before the question, so what gets written is what was asked about,
  // even if the boxes change meanwhile.
  const int key = ChosenKey();
  const QString formula = txtFormula->text();
  if (TestToEdit() < 0 || !IsFormulaSound(TestToEdit())) return;
  // CheckFormula finds no fault in an empty formula, so it has to be turned away here.
  if (formula.trimmed().isEmpty()) return lblFault->setText("Type the formula that gives the new values.");
  const int test =
      AskAboutTest("Attention. This operation will modify the channel:\r\n\r\n '" +
                   DefinitionOfChannel(TestToEdit(), key).name + "' permanently!. \r\n\r\nDo you want to continue?");
  if (test < 0) return;
  if (!RewriteTestChannel(test, key, formula)) {
    return lblFault->setText("The formula does not give a number at every sample. Nothing has been changed.");
  }
  ShowChange(key);
}

// An index below 1 covers two cases: a negative one, when the channel is not in the test, and 0,
// the first channel, which has to stay. Afterwards the page goes to the engine's selected key, as
// the removed one can no longer be chosen.
void frmAddChannel::RemoveChannel() {
  const int asked = TestToEdit(), key = ChosenKey();
  if (asked < 0 || EngineControl->FindCh(asked, key) < 1 ||
      !MayLoseChannelOrSaysSo(asked, key, LangText(texts::RemoveChannel)))
    return;
  const int test = AskAboutTest(QString(LangText(texts::AskToRemoveChannel))
                                    .replace("%s1", DefinitionOfChannel(asked, key).name)
                                    .replace("%s2", Tests.Text(asked, column::Name)));
  if (test < 0) return;
  RemoveTestChannel(test, key);
  ShowChange(EngineControl->SelKey());
}

void frmAddChannel::ChangeKey() {
  const int key = ChosenKey();
  // Text that is no hexadecimal number becomes 0 and anything above FF ends at 256, so both fall
  // outside 1 to 255 and are refused, while 1F gives 31. The cap comes before the conversion to
  // int, where a very large value could turn negative.
  const int newKey = int(std::min(TypedHex(txtKey->text()).value_or(0), 256u));
  if (TestToEdit() < 0 || (newKey == key && txtKey->hasFocus())) return;  // closing the window is no change
  // The old key goes back into the box first, so the ways out below leave the key the channel
  // really has. The new one appears through ShowChange once the change is made.
  txtKey->setText(HexText(key));
  if (newKey < 1 || newKey > 255) return lblFault->setText("A key is a hexadecimal number from 1 to FF.");
  const QString title = "Changing Key";
  if (!MayLoseChannelOrSaysSo(TestToEdit(), key, title)) return;
  const int test = AskAboutTest(LangText(texts::AskToChangeChannelKey), title);
  if (test < 0) return;
  if (!ChangeTestChannelKey(test, key, newKey))
    return ShowMessage(LangText(texts::ChannelKeyTaken), MessageIcon::Warning);
  ShowChange(newKey);
}

// While the question is open the window can go away or another test can be selected, so a Yes
// counts only for the test it was asked about. The order of the conditions matters: shown is a
// member and may be read only after self has proved that the window still exists.
int frmAddChannel::AskAboutTest(const QString& question, const QString& title) {
  const QPointer<frmAddChannel> self = this;
  const TestId asked = shown;
  return AskBeforeDestroying(question, title) && self && shown == asked ? TestToEdit() : -1;
}

// Needs a test to be shown, which Apply has made sure of. An untouched value is recognised by its
// text, as ConstantText gives the same text that was put in the cell, so it is not written back
// through its text form. Row n + 1 holds constant n, below the heading.
void frmAddChannel::SaveChangedConstants() {
  for (int n = 0; n < formulaConstants; ++n) {
    const QString key = QString::number(n), description = grdConstants->Text(n + 1, CONSTANT_DESCRIPTION);
    if (const QString typed = grdConstants->Text(n + 1, CONSTANT_VALUE); typed != ConstantText(n)) {
      const auto value = float(ParseDecimal(typed));
      FormulaConstants(Tests.IndexOf(shown))[size_t(n)] = value;
      EngineControl->Constant(n, value);
      SaveSettingValue(settingsOwner, "constants", key, SpacedNumber(value));
    }
    // Descriptions are kept in the settings alone and not with a test, so one text serves
    // whichever test is shown.
    if (description != GetSettingValue(settingsOwner, "constants", "desc" + key, {})) {
      SaveSettingValue(settingsOwner, "constants", "desc" + key, description);
    }
  }
}

}  // namespace app
