/*
 * Edits a test's property through one set of boxes that is moved over whichever cell is opened.
 * Open notes the test and property, fills the box and places it; from then on edited and property
 * say where the text goes, and cambio says whether there is anything to store. Commit stores at
 * once and leaves the boxes open, Finish queues the store and hides them, and OcultarCajasGrid
 * hides them without storing. Losing the focus commits and sets hideTime, which CheckHideBoxes
 * acts on later.
 */
#include "app/analysis/grd_prop.h"

#include "app/analysis/frm_comment.h"
#include "app/analysis/test_properties.h"
#include "app/analysis/tool_windows.h"
#include "app/config/config.h"

namespace app {

using namespace platform;

// The window must already contain its grid. A second call does nothing, so the signals are
// connected only once.
void grdProp::inicializar(Form* window) {
  if (host) return;
  host = window;
  grd = host->Find<FlexGrid>("grd");
  txtGrd = Text(
      "txtGrd", [this] { cambio = true; }, Validate{[this] { Commit(); }});
  cmbWSCorrection = Combo("cmbWSCorrection");
  cmdComments = Named(new QToolButton, "cmdComments", [this] { EditComments(); });
  cmdComments->setText("...");
  picCalcular = IconButton("picCalcular", "calculator", Tip{"Recalculate Ratio from Test Histogram"}, [this] {
    // Copied first, because hiding the boxes resets edited.
    const TestId id = edited;
    OcultarCajasGrid();
    TakeRatioFromHistogram(id);
  });
  for (QWidget* box : std::initializer_list<QWidget*>{txtGrd, cmbWSCorrection, cmdComments, picCalcular}) {
    // As children of the viewport they share the coordinates of the cells and are clipped with
    // them.
    box->setParent(grd->viewport());
    box->hide();
  }
  for (QToolButton* button : {cmdComments, picCalcular}) {
    // A click on a button then leaves the focus in the text box, so the click itself does not end
    // the edit.
    button->setFocusPolicy(Qt::NoFocus);
    button->setAutoFillBackground(true);
  }
  txtGrd->setMaxLength(std::numeric_limits<int>::max());  // a step test writes long comments
  txtGrd->setValidator(nullptr);                          // comments are pasted with their lines
  txtGrd->installEventFilter(this);
  cmbWSCorrection->installEventFilter(this);
  FillCorrectionStandards(cmbWSCorrection);
  // activated comes only from the user's choice, so selecting the stored standard in
  // ShowStoredText does not write it back.
  connect(cmbWSCorrection, &QComboBox::activated, this, [this] {
    RequestHiding();
    StoreProperty(edited, column::CorrectionStandard, cmbWSCorrection->currentText());
  });

  connect(grd, &FlexGrid::LeaveCell, this, [this] {
    if (!host->cargando) Finish();
  });
  connect(grd, &FlexGrid::Scrolled, this, &grdProp::PlaceBoxes);
  connect(grd, &FlexGrid::ColResized, this, &grdProp::PlaceBoxes);
  connect(&Tests, &TestList::Inserted, this, &grdProp::Finish);
  // If the edited test itself is gone, the typed text has nowhere to go and is dropped; the
  // removal of another test lets it be stored.
  connect(&Tests, &TestList::Removed, this, [this] { Tests.IndexOf(edited) < 0 ? OcultarCajasGrid() : Finish(); });
  connect(&Tests, &TestList::Changed, this, [this](int test, int column) {
    if (column != property || Tests.Id(test) != edited) return;
    // Text that was typed but not stored is not overwritten by a change from elsewhere.
    if (!cambio) ShowStoredText();
    if (showsComments) UpdateComments(Tests.Text(test, column));
  });
}

// --- Opening and closing ---------------------------------------------------------------------------------------------

void grdProp::Open(TestId id, int col) {
  if (host->cargando) return;
  Finish();
  if (!CanEdit(id, col) || IsRecording()) return;  // the keys belong to the run then
  edited = id;
  property = col;
  // The cell and the property are separate: in the properties window the value is in grid column 1
  // while property equals the row.
  cellRow = grd->Row();
  cellCol = grd->Col();
  boxWasClicked = false;
  grd->ShowCell(cellRow, cellCol);
  ShowStoredText();
  PlaceBoxes();
  QWidget* box = col == column::CorrectionStandard ? static_cast<QWidget*>(cmbWSCorrection) : txtGrd;
  box->show();
  box->setFocus();
  txtGrd->selectAll();
  cmdComments->setVisible(col == column::Comments);
  picCalcular->setVisible(col == column::Ratio);
}

void grdProp::ShowStoredText() {
  QString stored = Tests.Text(Tests.IndexOf(edited), property);
  if (property == column::Displacement && stored.trimmed() == "-1") stored.clear();  // none was chosen
  txtGrd->setText(property == column::Comments ? stored : stored.trimmed());
  if (property == column::CorrectionStandard) SelectComboPrefix(cmbWSCorrection, stored, 3);
  // Cleared last, so that filling the box does not count as typing.
  cambio = false;
}

void grdProp::PlaceBoxes() {
  if (edited == TestId::None) return;
  // A cell scrolled off the top or the left ends the edit, since the box has no place to be.
  if (cellRow < grd->TopRow() || cellCol < grd->LeftCol()) return Finish();
  const auto pixels = [](double twips) { return qRound(twips / twipsPerPixel); };
  QRect cell(pixels(grd->ColPos(cellCol)), pixels(grd->RowPos(cellRow)), pixels(grd->ColWidth(cellCol)),
             pixels(grd->RowHeight(cellRow)));
  cmbWSCorrection->setGeometry(cell.x(), cell.y(), std::max(cell.width(), cmbWSCorrection->sizeHint().width()),
                               cell.height());
  // Beside the box; the last column gives up some of its room.
  const int side = cell.height();
  if (property == column::Comments || property == column::Ratio) {
    // Leaves a square for the button: with a viewport 300 wide and a side of 20 the box ends at
    // pixel 279 and the button covers 280 to 299.
    cell.setRight(std::min(cell.right(), grd->viewport()->width() - side - 1));
  }
  txtGrd->setGeometry(cell);
  for (QToolButton* button : {cmdComments, picCalcular}) button->setGeometry(cell.right() + 1, cell.y(), side, side);
}

void grdProp::OcultarCajasGrid() {
  // Reset before the focus moves: the FocusOut that follows finds no edited test and returns,
  // where it would otherwise queue a Commit.
  cambio = false;
  edited = TestId::None;
  property = 0;
  if (txtGrd->hasFocus() || cmbWSCorrection->hasFocus()) grd->setFocus();
  for (QWidget* box : std::initializer_list<QWidget*>{txtGrd, cmbWSCorrection, cmdComments, picCalcular}) box->hide();
  host->keyPreview = true;
  hideTime.Clear();
}

// The list may be in the middle of a change.
void grdProp::Finish() {
  if (cambio && EngineControl) {
    // Id, column and text are copied, because the members are reset below before the call runs. It
    // is queued on EngineControl, so it does not depend on this editor still existing.
    const auto store = [id = edited, col = property, text = txtGrd->text()] { StoreProperty(id, col, text); };
    QMetaObject::invokeMethod(EngineControl, store, Qt::QueuedConnection);
  }
  OcultarCajasGrid();
}

// Not at once: a click may be on its way to one of the buttons beside the box.
void grdProp::RequestHiding() {
  // If a box gets the focus again before then, eventFilter clears the time and the boxes stay.
  hideTime.Set(0.4);
}

void grdProp::CheckHideBoxes() {
  // While the comment window is open the boxes stay, however long that takes.
  if (hideTime.Passed() && !showsComments) Finish();
}

// --- Editing ---------------------------------------------------------------------------------------------------------

void grdProp::Commit() {
  // The flag is cleared before storing, so a second Commit, such as the one queued by FocusOut
  // after Enter, finds nothing to do.
  if (!std::exchange(cambio, false)) return;
  const QPointer<grdProp> self = this;
  RequestHiding();
  StoreProperty(edited, property, txtGrd->text());
  // Storing may have closed the editor or brought new typing; only an edit that is still open and
  // unchanged is filled again from the test.
  if (self && !cambio && edited != TestId::None) ShowStoredText();  // it may have been limited
}

void grdProp::EditComments() {
  const QPointer<grdProp> self = this;
  // Stores typed text first, so that the comment window starts from it.
  Commit();
  if (!self || edited == TestId::None) return;
  const TestId id = edited;
  QLineEdit comments;  // the boxes may go meanwhile
  comments.setMaxLength(txtGrd->maxLength());
  comments.setText(txtGrd->text());
  bool accepted = false;
  // Connected after setText, so only a change made from here on counts as accepted.
  connect(&comments, &QLineEdit::textChanged, [&accepted] { accepted = true; });
  showsComments = true;
  ShowComment(&comments);
  if (self) {
    showsComments = false;
    RequestHiding();
  }
  const QString text = EncodeCommentText(comments.text());
  // Uses the copied id, as the edit may have ended meanwhile, and skips a text equal to the stored
  // one.
  if (accepted && text != Tests.Text(Tests.IndexOf(id), column::Comments)) StoreProperty(id, column::Comments, text);
}

// Returns true for a key that is used up here and false for one that the box should handle itself.
bool grdProp::PressKey(const QKeyEvent& key) {
  const int code = KeyCode(key);
  if (code == keys::Escape) return OcultarCajasGrid(), true;
  if (code == keys::Enter) return Commit(), true;
  // In the list of tests it would delete a file.
  if (code == keys::Delete) return !txtGrd->isVisible() || key.modifiers() & Qt::AltModifier;
  // In a numeric property a comma is entered as a point, so typing 1,5 gives 1.5.
  if (key.text() != "," || !HoldsNumbers(property) || !txtGrd->isVisible()) return false;
  txtGrd->insert(".");
  return true;
}

bool grdProp::eventFilter(QObject*, QEvent* event) {
  switch (event->type()) {
    case QEvent::KeyPress:
      return PressKey(*static_cast<QKeyEvent*>(event));
    case QEvent::FocusIn:
      host->keyPreview = false;
      hideTime.Clear();
      return false;
    case QEvent::FocusOut:
      host->keyPreview = true;
      // Opening the drop-down list also takes the focus but does not leave the editor, and an edit
      // that has ended has nothing to commit.
      if (edited == TestId::None || static_cast<QFocusEvent*>(event)->reason() == Qt::PopupFocusReason) return false;
      RequestHiding();
      // Queued, so that the store and whatever it sets off run after the focus change is complete.
      QMetaObject::invokeMethod(this, &grdProp::Commit, Qt::QueuedConnection);  // also for another window
      return false;
    case QEvent::MouseButtonPress:
      boxWasClicked = true;
      return false;
    case QEvent::MouseButtonDblClick:
      // Its first half has opened the box.
      if (boxWasClicked || grd->Cols() <= 2) return false;
      // Reached when the box was opened by the first click and not pressed since, in a grid of
      // more than two columns. The edit is ended and the double click is passed on to the grid.
      Finish();
      Q_EMIT grd->DoubleClicked();
      return true;
    default:
      return false;
  }
}

}  // namespace app
