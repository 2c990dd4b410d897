#pragma once

#include "platform/forms/controls.h"

namespace app {

// Makes a table editable: lays the window's text box over the current cell, moves it with the keys and the mouse, and
// asks the window what may be edited and what is accepted. Created and attached in the window's load step:
//   oGrd.ValidateCell = [this](int col, QString& valor, bool& Cancel) { ... };
//   oGrd.inicializar(this, grd, txtGrd);
class grid : public QObject {
 public:
  bool changed = false;       // the user changed the text since the cell was opened
  bool allow_add = false;     // rows, by a press below the last one or the Down key in it
  bool allow_edit = false;    // for the window's own use
  bool allow_delete = false;  // the current row, by the Delete key

  QLineEdit* txtGrd = nullptr;
  platform::FlexGrid* grd = nullptr;

  // Cancel drops the text: the cell keeps its own. The text may be rewritten before it goes into the cell.
  std::function<void(int col, QString& valor, bool& Cancel)> ValidateCell;
  // Cancel keeps the text box closed: the cell is read-only, or the window calls EditCombo.
  std::function<void(int row, int col, const QString& valor, bool& Cancel)> EnterCell;
  std::function<void()> CancelEdit;  // the boxes were hidden
  std::function<void()> RowAdded;

  // The table and its text box in one call, for the window's layout; the rest is what Grid takes:
  //   grd = oGrd.Table(this, "grd", "txtGrd", GridColumns{{{"RPM", 900}, {"Factor", 900}}})
  template <class... R>
  platform::FlexGrid* Table(platform::Form* frm, const QString& name, const QString& boxName, const R&... rest) {
    inicializar(frm, platform::Grid(name, rest...), platform::Text(boxName));
    return grd;
  }
  void inicializar(platform::Form* frm, platform::FlexGrid* grd, QLineEdit* txtGrd);
  void OcultarCajas();  // hides the boxes; what was typed and not yet taken is dropped
  void DoEnterCell();
  // Edits the current cell with a list of the window; width in twips, 0 for that of the column. What is chosen the
  // window writes into the cell itself.
  void EditCombo(QComboBox* cmb, int width = 0);
  void CargarColWidths();  // as they were when the window was last closed

 protected:
  bool eventFilter(QObject* box, QEvent* event) override;

 private:
  QString WidthKey(int col) const { return grd->objectName() + "_colwidth" + QString::number(col); }
  QRect CellRect() const;
  bool Validate();  // false when the window refused the text
  void NextCell();
  void Step(int rows, int cols);
  void AddRow();
  void Click();
  void WindowKey(int& key);
  void SaveColWidths();

  QPointer<platform::Form> form;
  QPointer<QComboBox> combo;
  bool editing = false;
};

}  // namespace app
