// The sequencer window's page for scripts.
#include "app/sequencer/frm_sequencer.h"
#include "app/sequencer/script/script_run.h"
#include "app/sequencer/sequence_run.h"
#include "platform/files.h"
#include "platform/places.h"

namespace app {

using namespace platform;

// Columns of the grid. The first is the fixed one with the row number, and row 0 is the heading,
// so script line n stands in row n as long as no row has been inserted or removed.
constexpr int colLine = 0, colCommand = 1, colValue = 2, colRemark = 3;
constexpr int programMark = 0xFFC0C0;

// Each form is padded to 26 characters, so "THR  = n%" with its 9 gets 17 spaces before the
// description. The columns therefore line up only in a fixed-width font, which ProgramPage sets. A
// longer form is not cut.
static QString CommandsHelp() {
  const auto entry = [](const QString& form, const char* description) { return form.leftJustified(26) + description; };
  const auto group = [](const QString& title) { return '\n' + title + '\n' + QString(title.size(), '-'); };
  return QStringList{
      "Command\t" + QString(18, ' ') + "Description",
      entry("-------", "-----------"),
      entry("RELAY (n) = ON | OFF", "Turns relay(n) ON or OFF."),
      entry("", "7 = IGNITION, 6 = STARTER, 2 = GEAR-DOWN, 1 = GEAR UP, 0 = CLUTCH"),
      entry("MODE = I | S | R | B", "I = IDLE, S = STEADY, R = RAMP, B = BRAKE, T = INERTIA MULT."),
      entry("THR  = n%", "Throttle 0 .. 100%"),
      entry("REF  = rpm", "Sets TARGET to rpm"),
      entry("RAMP = rpm/s", "Sets RAMP RATE to rpm/s"),
      entry("BRAKE = n", "Sets BRAKE TO n (%)"),
      entry("", "All brakes that are in use"),
      group("Variables:"),
      entry("START_PARAMS", "Defines Start of Parameters section"),
      entry("END_PARAMS", "Defines End of Parameters section"),
      entry("$Variable = nnnnn", "Assigns a numeric constant to a variable. Normally at PARAM section"),
      entry("key_word = $Variable", "Assigns a variable to some key_word (for instance MIN_RPM = $Var1)"),
      group("Test mode Control"),
      entry("AUTO_START = ON | OFF", "Sets auto Start mode ON or OFF"),
      entry("AUTO_STOP = ON | OFF", "Sets auto Stop mode ON or OFF"),
      entry("", "Without this line: as chosen for inertial tests, and OFF in MODE = S"),
      entry("STOP_MODE = L | H | R", "Sets Stop mode to L = 'Stop when lower', H = 'Stop when higher', R = 'Reversed'"),
      entry("MIN_RPM = n", "Sets starting value for ramp mode"),
      entry("MAX_RPM = n", "Sets ending value for ramp mode"),
      entry("DO_NOT_HOLD", "After a MAX_RPM command, disables the upper ramp limit so the engine still is "),
      entry("", "able to accelerate after reaching the max_rpm value."),
      entry("RATIO = n.nnn", "Sets Ratio for current test"),
      entry("GEAR_LIST = r1-r2-r3-r4", "List of Gear Ratios for a specific vehicle"),
      entry("RAMP_CHANGE_RPM =", "RPM value at which ramp slope will change"),
      entry("RAMP_CHANGE_SLOPE =", "New Slope value when ramp changes"),
      entry("RAMP_TRANS_TIME =", "Time to make the transition from steady to ramp smoother"),
      group("Delays and Loops "),
      entry("TIME = n.n | DELAY = n.n", "WAIT n.n seconds"),
      entry("WAIT_END_OF_TEST", "Returns when the recording finishes, for instance 'auto stop'"),
      "",
      entry("LOOP n", "Repeat N times, loops can be nested up to 5 levels"),
      "",
      "ENDLOOP",
      "",
      entry("label:", "label for GOTO"),
      entry("GOTO n | label", "Go to line N, or go to LABEL"),
      "",
      entry("WAIT_CH n > val", "Wait Channel N to be HIGHER than val, CH = @ is ESPACE (meters)"),
      entry("WAIT_CH n < val", "Wait Channel N to be LOWER than cal,  CH = @ is ESPACE (meters)"),
      entry("", "val is in the unit that the program shows for Channel N: change both together"),
      entry("START 0x31 > val", "It activates the Starter Relay until the Engine ( 0x31) is higher than the value"),
      entry("RECORD = (ON | OFF)", "Start/Stop recording data"),
  }
      .join('\n');
}

Layout frmSequencer::ProgramPage() {
  // The grid's editor removes a row on Delete without an event: the number of rows tells.
  connect(this, &Form::KeyComes, this, [this] { rowsBeforeKey = grd->Rows(); });
  // Built between the two KeyComes connections on purpose: Qt calls slots in the order of
  // connection, so the row count is taken before the grid's own handling of the key and compared
  // after it. Moving either connection would make a deletion go unnoticed.
  grd = ogrd.Table(this, "grd", "txtGrd",
                   GridColumns{{{"", 600},
                                {LangText(texts::Action), 2700, Qt::AlignLeft},
                                {LangText(texts::Value), 2100, Qt::AlignLeft},
                                {LangText(texts::Comments), 8000, Qt::AlignLeft}}});
  grd->FixedCols(1);
  connect(this, &Form::KeyComes, this, [this] {
    if (grd->Rows() < rowsBeforeKey) MarkProgramChanged();
  });
  ogrd.EnterCell = [this](int, int, const QString&, bool& Cancel) { Cancel = !ogrd.allow_edit; };
  // Any validated entry counts as a change, even when the text is the same as before.
  ogrd.ValidateCell = [this](int, QString&, bool&) { MarkProgramChanged(); };
  // Rows() includes the heading, so the new last row has the index and the number Rows() - 1.
  ogrd.RowAdded = [this] { grd->Text(grd->Rows() - 1, colLine, QString::number(grd->Rows() - 1)); };
  QMenu* rowMenu = PopupMenu(this, "mnRowOptions",
                             {Entry("mnAddRow", "Add Row", [this] { InsertProgramRow(); }),
                              Entry("mnRemoveRow", "Remove Row", [this] { RemoveProgramRow(); })});
  rowMenu->setTitle("Row Options");
  // The menu opens only over the number column of a script row, and only while rows may be added.
  // The clicked row is made current first, because InsertProgramRow and RemoveProgramRow work on
  // the current row.
  connect(grd, &FlexGrid::MouseDown, this, [this, rowMenu](int button) {
    if (button != Qt::RightButton || !ogrd.allow_add || grd->MouseRow() < 1 || grd->MouseCol() != colLine) return;
    grd->Row(grd->MouseRow());
    ogrd.OcultarCajas();
    ShowPopupMenu(rowMenu);
  });

  QPlainTextEdit* txtHelp = Memo("txtHelp", ReadOnly);
  txtHelp->setLineWrapMode(QPlainTextEdit::NoWrap);
  txtHelp->setPlainText(CommandsHelp());
  // The style hint lets Qt pick another monospaced font where Courier New is missing. isHidden()
  // asks for the frame's own state, whether or not its parents are on screen.
  const auto toggleHelp = [this, txtHelp] {
    QFont typewriter("Courier New", 9);
    typewriter.setStyleHint(QFont::Monospace);
    txtHelp->setFont(typewriter);
    fraHelp->setVisible(fraHelp->isHidden());
  };
  return Column{
      Row{Caption("File:", 22), txtFileSEQ = FileField("txtFileSEQ", SequencerSettings.FileName_seq),
          Locked(Panel(
              "picProgramButtons",
              Row{Button("cmdOpenSEQ", "Open", 24, [this] { OpenProgramFile(); }),
                  cmdSaveSEQ = Button("cmdSaveSEQ", "Save", 235, Disabled, [this] { SaveProgramFile(false); }),
                  cmdSaveBinary = Button("cmdSaveBinary", "Save Bin", 755, Disabled, [this] { SaveProgramFile(true); }),
                  Button("cmdHelp", "Help", toggleHelp)}))},
      grd,
      fraHelp = Frame("fraHelp", "Commands Help", Hidden,
                      Row{txtHelp, Column{Button("cmdCloseHelp", "X", Width{32}, toggleHelp), Spring}}),
      Row{lbletloop = Label("lbletloop", "Loop:"),
          Many(int(lblLoop.size()),
               [this](int i) { return lblLoop[size_t(i)] = Label(At("lblLoop", i), "0", LiveValue, Chars{4}); }),
          Spring, lblch = Label("lblch", "CH:"), lblChannel = Label("lblChannel", "0", LiveValue, Chars{8})},
  };
}

// --- What a run shows ------------------------------------------------------------------------------------------------

void frmSequencer::actualizar(int curr_order) {
  // Undo the previous mark. The value cell goes back to 0, as ShowProgram never colours that
  // column, but the command cell may belong to the parameters and gets its remembered colour.
  if (markedRow > 0) grd->CellBack(markedRow, colValue, 0);
  if (markedRow > 0) grd->CellBack(markedRow, colCommand, markedRowBack);
  // 0 means that no row is marked. Once the script has been edited, the rows may no longer match
  // the lines that are running, so nothing is marked until it is shown afresh.
  markedRow = curr_order < grd->Rows() && !programChanged ? curr_order : 0;
  if (markedRow == 0) return;
  // Read before the cell is painted, otherwise the next call would restore the mark itself.
  markedRowBack = grd->CellBack(markedRow, colCommand);
  for (const int col : {colCommand, colValue}) grd->CellBack(markedRow, col, programMark);
  // Lines after the parameters have height 0: they keep the mark but are not scrolled to.
  if (grd->RowHeight(markedRow) == 0) return;
  const Loading loading(this);
  grd->Current(markedRow, colCommand);
  grd->TopRow(markedRow);
}

void frmSequencer::UpdateLblLoop(int Index, int loop_val, bool visible_) {
  lblLoop[size_t(Index)]->setNum(loop_val);
  lblLoop[size_t(Index)]->setVisible(visible_);
  // The caption goes only when the outermost loop, index 0, ends. When a nested one such as index
  // 2 is hidden, the loops around it still need it.
  lbletloop->setVisible(Index > 0 || visible_);
}

void frmSequencer::ShowChannelWait(int key, const QString& value) {
  lblch->setText("CH " + HexText(key));
  lblChannel->setText(value);
  for (QLabel* label : {lblch, lblChannel}) label->setVisible(!value.isEmpty());
}

// --- Editing ---------------------------------------------------------------------------------------------------------

bool frmSequencer::IsBinaryProgram() const {
  // Judged by the last letter of the name in the text box, not by the file's contents, so the box
  // must be filled before this is asked.
  return txtFileSEQ->text().endsWith('b', Qt::CaseInsensitive);
}

// The operator sees the script up to the end of its parameters.
void frmSequencer::ShowProgram(const ScriptProgram& program) {
  // To replace an edited script, clear the flag first, as OpenProgramFile and SaveProgramFile do
  // before they load.
  if (programChanged) return;
  const Loading loading(this);
  ogrd.OcultarCajas();
  txtFileSEQ->setText(SequencerSettings.FileName_seq);
  ogrd.allow_add = ogrd.allow_edit && !IsBinaryProgram();
  // The old mark is forgotten before the rows go, or actualizar would later put an old colour on a
  // row of the new script.
  markedRow = 0;
  grd->Redraw(false);
  grd->Rows(1);
  shownLines = program.Lines;
  // With no lines there is no shown file, so saving over an existing file of that name asks first.
  shownFile = program.Lines.empty() ? QString() : SequencerSettings.FileName_seq;
  bool isMarked = false, isHidden = false;
  for (const ScriptLine& line : program.Lines) {
    const ProgramRow texts = RowOfLine(line);
    const int row = grd->Rows();
    grd->AddRow({QString::number(row), texts.command, texts.value, texts.comment});
    // Ties the row to its line in shownLines, counted from 1. Saving finds the source through this
    // number and not through the row's position, which shifts when rows are inserted above.
    grd->RowData(row, row);
    const QString command = texts.command.trimmed().toUpper();
    // Both flags stay set once raised: the colour runs from START_PARAMS to the last row.
    isMarked = isMarked || command == "START_PARAMS";
    // END_PARAMS hides its own row too, since the flag is raised before the height is set. A
    // script with an error is shown whole.
    isHidden = isHidden || (command == "END_PARAMS" && program.error.isEmpty());
    for (const int col : {colCommand, colRemark}) grd->CellBack(row, col, isMarked ? programMark : 0);
    // Hidden by height and not left out, because SaveProgramFile writes what it finds in the
    // grid's rows.
    if (isHidden) grd->RowHeight(row, 0);
  }
  // A blank row for typing at the end. Rows() is read before the row is added: after 5 lines it is
  // 6, the number of the new row.
  if (!IsBinaryProgram()) grd->AddRow({QString::number(grd->Rows())});
  grd->Redraw(true);
}

void frmSequencer::MarkProgramChanged(bool changed) {
  programChanged = changed;
  cmdSaveBinary->setEnabled(changed);
  // A binary script can be saved only as binary.
  cmdSaveSEQ->setEnabled(changed && !IsBinaryProgram());
}

void frmSequencer::InsertProgramRow() {
  const Loading loading(this);
  const int row = grd->Row();
  // The new row goes in at the current row's place and has no number. The numbers are right again
  // once the file has been saved and read back.
  grd->AddRow({}, row);
  grd->Current(row, colCommand);
  MarkProgramChanged();
}

void frmSequencer::RemoveProgramRow() {
  // Heading plus one row: the last script row stays.
  if (grd->Rows() <= 2) return;
  const Loading loading(this);
  grd->RemoveRow(grd->Row());
  MarkProgramChanged();
}

void frmSequencer::OpenProgramFile() {
  const QPointer<frmSequencer> self = this;
  const QString last = txtFileSEQ->text();
  if (!AskSaveProgram()) return;
  const QString path = AskOpenFile(LangText(texts::Open), LangText(texts::SequenceFileTypes),
                                   last.isEmpty() ? ProgramFolder() + "sequences/" : last);
  if (path.isEmpty() || !self) return;
  // Cleared only now that a file is chosen: an operator who answers No and then cancels the file
  // dialog still has his changes marked as unsaved.
  MarkProgramChanged(false);
  LoadSequenceScript(path);
}

bool frmSequencer::SaveProgramFile(bool binary) {
  ogrd.OcultarCajas();
  QString path = txtFileSEQ->text();
  if (path.isEmpty()) return ShowMessage("Type the name of the file first."), false;
  // The name is compared before the 'b' is added. For the shown "a.seq", the copy "a.seqb" thus
  // counts as shown and is written without a question.
  const bool isShown = path == shownFile, isCopy = binary && path.endsWith(".seq");
  if (isCopy) path += 'b';
  // The typed name may belong to another script.
  if (!isShown && QFile::exists(FindPath(path)) &&
      (!AskBeforeDestroying(path + "\r\n" + LangText(texts::AskToOverwriteTest)) || !IsLoaded())) {
    return false;
  }
  std::vector<ProgramRow> rows;
  for (int row = 1; row < grd->Rows(); ++row) {
    const int line = grd->RowData(row);
    // RowData 3 stands for shownLines[2]. A row without a line number passes an empty source.
    rows.push_back({grd->Text(row, colCommand), grd->Text(row, colValue), grd->Text(row, colRemark),
                    line > 0 ? shownLines[size_t(line - 1)].source : QByteArray()});
  }
  QString error;
  // When writing fails the change flag stays set, so the operator can try again under another
  // name.
  if (!WriteFile(FindPath(path), WriteScriptProgram(rows, binary), &error)) {
    ShowMessage(error + '\n' + path, MessageIcon::Warning);
    return false;
  }
  // The operator goes on with his own script, which is not saved yet: a copy takes no new lines, and has lost the
  // letters of other languages.
  if (isCopy) return cmdSaveBinary->setEnabled(false), true;
  MarkProgramChanged(false);
  LoadSequenceScript(path);  // read back, so that the rows show what will run, under the numbers that GOTO goes by
  return true;
}

bool frmSequencer::AskSaveProgram() {
  if (!programChanged) return true;
  // The window may be destroyed while the question is open. The pointer is tested first, so that
  // SaveProgramFile is not called on a window that is gone.
  const QPointer<frmSequencer> self = this;
  const Answer answer = AskYesNoCancel(LangText(texts::AskToSaveSequence));
  return self && (answer == Answer::No || (answer == Answer::Yes && SaveProgramFile(false)));
}

}  // namespace app
