/*
 * Edits a table in place with one text box that moves from cell to cell. A move follows a fixed
 * order: Validate writes the typed text into the current cell, OcultarCajas hides the boxes, the
 * current cell changes, and DoEnterCell opens the new one. Moves made by this code run under
 * Loading, so that the table's own signals, which check cargando, don't validate or open a cell a
 * second time. The window steers it through callbacks; column widths are saved when the form
 * unloads.
 */
#include "app/services/windows/grid_editor.h"

#include "app/services/settings/settings.h"
#include "app/services/text/numbers.h"

namespace app {

using namespace platform;

void grid::inicializar(Form* frm, FlexGrid* grd_, QLineEdit* txtGrd_) {
  form = frm;
  grd = grd_;
  txtGrd = txtGrd_;
  allow_edit = true;
  // As a child of the viewport the box uses the table's cell coordinates and is clipped at its
  // edges.
  txtGrd->setParent(grd->viewport());
  txtGrd->setFrame(false);
  txtGrd->hide();
  txtGrd->installEventFilter(this);
  OnValidate(txtGrd, [this] { return Validate(); });
  connect(txtGrd, &QLineEdit::textChanged, this, [this] {
    // Text set while a cell is being opened is no change by the user.
    if (!form->cargando) changed = true;
  });
  connect(grd, &FlexGrid::Clicked, this, &grid::Click);
  connect(grd, &FlexGrid::MouseDown, this, [this](int button, int, double, double y) {
    const int last = grd->Rows() - 1;
    if (button == Qt::LeftButton && allow_add && y >= grd->RowPos(last) + grd->RowHeight(last)) AddRow();
  });
  connect(grd, &FlexGrid::LeaveCell, this, [this] {
    if (!form->cargando) Validate();
  });
  connect(grd, &FlexGrid::EnterCell, this, [this] {
    if (form->cargando) return;
    OcultarCajas();
    DoEnterCell();
  });
  connect(grd, &FlexGrid::Scrolled, this, [this] {
    if (form->cargando) return;
    // Takes the text first; the box is then hidden, since its cell has moved away from under it.
    Validate();
    OcultarCajas();
  });
  connect(form, &Form::KeyComes, this, [this](int& key, int) { WindowKey(key); });
  connect(form, &Form::CharacterComes, this, [this](int& character) {
    const bool inBox = editing && txtGrd->hasFocus();
    if (character != platform::keys::Enter || !(inBox || grd->hasFocus())) return;
    character = 0;  // one Enter too many in a table must not confirm its window
    inBox ? NextCell() : DoEnterCell();
  });
  connect(form, &Form::Unloaded, this, &grid::SaveColWidths);
}

void grid::OcultarCajas() {
  // Comes first: hiding a box moves the focus, and a validation set off by that must find nothing
  // to write.
  changed = false;
  for (QWidget* box : {static_cast<QWidget*>(txtGrd), static_cast<QWidget*>(combo)}) {
    if (!box) continue;
    if (box->hasFocus()) grd->setFocus();  // else the next control of the window would get it
    box->hide();
  }
  combo = nullptr;
  if (CancelEdit) CancelEdit();
  form->keyPreview = true;
  editing = false;
}

QRect grid::CellRect() const {
  const auto pixels = [](double twips) { return qRound(twips / twipsPerPixel); };
  // With 15 twips to a pixel a column of 900 twips gives 60, less 1 for the grid line.
  return {pixels(grd->ColPos(grd->Col())), pixels(grd->RowPos(grd->Row())), pixels(grd->ColWidth(grd->Col())) - 1,
          pixels(grd->RowHeight(grd->Row())) - 1};
}

void grid::DoEnterCell() {
  const int row = grd->Row(), col = grd->Col();
  if (grd->RowHeight(row) == 0) return;
  bool Cancel = false;
  // The window may open its list here with EditCombo and set Cancel, so that the text box stays
  // away.
  if (EnterCell) EnterCell(row, col, grd->Text(), Cancel);
  if (Cancel) return;
  editing = true;
  changed = false;
  if (row == 0 || row >= grd->Rows()) return;

  const Loading loading(form);
  grd->ShowCell(row, col);
  txtGrd->setGeometry(CellRect().adjusted(2, 2, -1, -1));  // within the mark of the current cell
  txtGrd->setText(grd->Text());
  const int back = grd->CellBack(row, col);
  // A cell colour of 0 means none, hence white.
  BackColour(txtGrd, back ? back : 0xFFFFFF);
  txtGrd->show();
  txtGrd->raise();
  if (form->isVisible()) txtGrd->setFocus();
  txtGrd->selectAll();
}

void grid::EditCombo(QComboBox* cmb, int width) {
  // The cell is edited by the list, so Validate must not write old text from the box into it.
  changed = false;
  const Loading loading(form);
  grd->ShowCell(grd->Row(), grd->Col());
  combo = cmb;
  cmb->setParent(grd->viewport());
  QRect place = CellRect();
  if (width) place.setWidth(width / twipsPerPixel);
  place.setHeight(std::max(place.height(), cmb->sizeHint().height()));
  cmb->setGeometry(place);
  // A text that is not in the list gives -1: nothing is selected.
  cmb->setCurrentIndex(cmb->findText(grd->Text(), Qt::MatchExactly | Qt::MatchCaseSensitive));
  cmb->show();
  if (form->isVisible() && cmb->isEnabled()) cmb->setFocus();
  cmb->raise();
}

bool grid::Validate() {
  if (!changed) return true;
  bool Cancel = false;
  QString valor = txtGrd->text();
  const int row = grd->Row(), col = grd->Col();
  if (ValidateCell) ValidateCell(col, valor, Cancel);
  // changed stays true after a refusal, so the text is checked again next time unless OcultarCajas
  // drops it.
  if (Cancel) return false;
  changed = false;
  grd->Text(row, col, valor);
  return true;
}

void grid::NextCell() {
  Validate();
  OcultarCajas();
  {
    const Loading loading(form);
    grd->Redraw(false);
    int row = grd->Row(), col = grd->Col();
    const int last = grd->Cols() - 1;
    if (col < last) {
      // Skips columns of no width and cells with a text colour: from column 1, with column 2
      // hidden, it goes to 3. The last column ends the search even if it is such a cell.
      do {
        ++col;
      } while (col < last && (grd->ColWidth(col) == 0 || grd->CellFore(row, col) != 0));
    } else if (const int next = grd->NextRow(row, 1); next != row) {
      col = grd->FixedCols();
      row = next;
    }
    grd->Current(row, col);
    grd->Redraw(true);
  }
  DoEnterCell();
  // A shaded cell at the end of a row is calculated: what is typed now would be lost there.
  const int row = grd->Row(), col = grd->Col();
  const bool isCalculated = !editing && !combo && grd->CellBack(row, col) != 0;
  // Ends at the last row at the latest, as a further call needs a next row.
  if (isCalculated && col == grd->Cols() - 1 && grd->NextRow(row, 1) != row) NextCell();
}

void grid::Step(int rows, int cols) {
  Validate();
  OcultarCajas();
  const int row = rows ? grd->NextRow(grd->Row(), rows) : grd->Row();
  // No row further down: Down in the last row adds one, if allowed.
  if (rows > 0 && row == grd->Row() && allow_add) {
    AddRow();
    return;
  }
  {
    const Loading loading(form);
    grd->Current(row, cols ? grd->NextCol(grd->Col(), cols) : grd->Col());
  }
  DoEnterCell();
}

void grid::AddRow() {
  Validate();
  OcultarCajas();
  {
    const Loading loading(form);
    grd->AddRow();
    grd->Current(grd->Rows() - 1, grd->Col());
  }
  // Called before the cell opens, so that values the window fills in are in the text box.
  if (RowAdded) RowAdded();
  DoEnterCell();
}

void grid::Click() {
  if (grd->RowSel() == 0 || grd->Rows() < 2 || grd->MouseRow() < grd->FixedRows()) return;
  if (grd->MouseCol() >= grd->FixedCols()) DoEnterCell();
}

void grid::WindowKey(int& key) {
  // Noted before Escape hides the boxes.
  const bool open = txtGrd->isVisible() || combo;
  if (key == platform::keys::Escape && open) {
    key = 0;  // the window itself closes at the next one
    OcultarCajas();
  }
  // More than two rows must exist, so a header and one data row remain; fixed rows can't be
  // removed.
  if (key == platform::keys::Delete && !open && allow_delete && grd->hasFocus() && grd->Rows() > 2 &&
      grd->Row() >= grd->FixedRows()) {
    key = 0;
    const Loading loading(form);
    grd->RemoveRow(grd->Row());
  }
}

bool grid::eventFilter(QObject* box, QEvent* event) {
  if (event->type() != QEvent::KeyPress) return QObject::eventFilter(box, event);
  const bool marked = txtGrd->hasSelectedText();
  switch (static_cast<QKeyEvent*>(event)->key()) {
    case Qt::Key_Tab:
      // Tab is caught here, or Qt would move the focus to the next control.
      NextCell();
      return true;
    case Qt::Key_Up:
      Step(-1, 0);
      return true;
    case Qt::Key_Down:
      Step(1, 0);
      return true;
    case Qt::Key_Right:
      // Right leaves the cell just from the end of the text with nothing marked; otherwise the
      // text box moves its cursor. Left works likewise from the start.
      if (marked || txtGrd->cursorPosition() < txtGrd->text().size()) return false;
      NextCell();
      return true;
    case Qt::Key_Left:
      if (marked || txtGrd->cursorPosition() > 0) return false;
      Step(0, -1);
      return true;
    default:
      return false;
  }
}

void grid::SaveColWidths() {
  for (int col = 0; col < grd->Cols(); ++col) {
    Settings().Set(settingsOwner, form->objectName(), WidthKey(col), QString::number(ToLong(grd->ColWidth(col))));
  }
}

void grid::CargarColWidths() {
  for (int col = 0; col < grd->Cols(); ++col) {
    // The present width is the default, so a column without a saved one keeps its width.
    const QString now = QString::number(grd->ColWidth(col));
    grd->ColWidth(col, ToLong(TextValue(Settings().Get(settingsOwner, form->objectName(), WidthKey(col), now))));
  }
}

}  // namespace app
