#pragma once

#include "app/testfiles/testfiles.h"

namespace app {

// Edits a value of a test in its cell: in the main window's list, or in the properties window. The edit goes to the
// test for which the box was opened, whatever has become of its row.
class grdProp : public QObject {
 public:
  void inicializar(platform::Form* host);  // which has a grid "grd"; the boxes are made here, once

  void Open(TestId id, int column);  // over the current cell, unless that is read-only
  void Commit();                     // the boxes stay
  void Finish();                     // hides them, and stores what was typed when the program is at rest
  void OcultarCajasGrid();           // hides them, and drops what was typed
  void CheckHideBoxes();             // on the host's tick

  bool cambio = false;          // the text was changed and is not stored yet
  platform::Deadline hideTime;  // then the next CheckHideBoxes does it

 private:
  bool eventFilter(QObject* box, QEvent* event) override;
  bool PressKey(const QKeyEvent& key);
  void PlaceBoxes();
  void RequestHiding();
  void ShowStoredText();
  void EditComments();

  platform::Form* host = nullptr;
  platform::FlexGrid* grd = nullptr;
  QLineEdit* txtGrd = nullptr;
  QComboBox* cmbWSCorrection = nullptr;
  QToolButton *cmdComments = nullptr, *picCalcular = nullptr;

  TestId edited = TestId::None;
  int property = 0;  // its column in the list of tests
  int cellRow = 0, cellCol = 0;
  bool showsComments = false, boxWasClicked = false;
};

}  // namespace app
