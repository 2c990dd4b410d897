/*
 * Shows the selected test as a grid of captions and values, in which a row's number is also the
 * property's column number in the list of tests. actualizar follows the selection and fills the
 * rows, while the Changed signal of Tests refreshes a single cell. The test is remembered by its
 * TestId, because its index can shift when the list changes. Editing is left to grdProp, which is
 * opened for that id over the current cell.
 */
#include "app/analysis/analysis.h"
#include "app/config/config.h"

namespace app {

using namespace platform;

// Every value of the selected test, one in each row.
class frmTestProperties : public ProgramWindow, public FollowingWindow {
 public:
  frmTestProperties() : ProgramWindow("frmTestProperties", "Properties", {}, Translated | Placed | EscCloses) {
    Content(Column{grd = Grid("grd")});
    resize(600, 640);
    grd->resizableCols = false;
    // Column 0 has no property here, so row 0 is free for the heading.
    grd->Rows(column::Count);
    editor.inicializar(this);
    connect(grd, &FlexGrid::Clicked, this, [this] { Click(); });
    connect(grd, &FlexGrid::KeyDown, this, [this](int key) {
      if (key == keys::Enter) editor.Open(shown, grd->Row());
    });
    connect(&Tests, &TestList::Changed, this, [this](int test, int column) {
      if (Tests.Id(test) == shown) ShowValue(test, column);
    });
  }

  void Load() override {
    Topmost(true);
    SettingsChanged();
    grd->Current(column::Name, 1);
  }

  void SettingsChanged() override {
    grd->RowTexts(0, {LangText(texts::Properties), LangText(texts::Value)});
    for (int row = 1; row < column::Count; ++row) {
      grd->Text(row, 0, Tests.Caption(row));
      // A property without a caption is folded to height 0 and not left out, which keeps row and
      // column numbers equal.
      grd->RowHeight(row, Tests.Caption(row).isEmpty() ? 0 : grd->RowHeight(0) + 60);
    }
    Resize();
    actualizar();
  }

  void TestsChanged() override { actualizar(); }

  void Resize() override {
    int widest = 0;
    for (int row = 1; row < column::Count; ++row) {
      widest = std::max(widest, grd->fontMetrics().horizontalAdvance(grd->Text(row, 0)));
    }
    // The caption column fits its longest text plus 12 pixels but is at least 1500 twips; the
    // value column takes what remains, and at least 1000.
    const double labels = std::max(1500, (widest + 12) * twipsPerPixel);
    // Room for the vertical scroll bar is set aside whether or not it is showing.
    const int room = grd->width() - grd->verticalScrollBar()->sizeHint().width() - 2 * grd->frameWidth() - 1;
    grd->ColWidths({labels, std::max(1000., room * twipsPerPixel - labels)});
  }

 private:
  // Load has sized the columns before this; the grid may have another width once the window is
  // laid out.
  void showEvent(QShowEvent*) override { Resize(); }

  void actualizar() {
    const TestId selected = Tests.Id(EngineControl->TestSelCUR());
    // exchange stores the new id and returns the old one, so an open edit is finished only when
    // the selection really moved to another test.
    if (std::exchange(shown, selected) != selected) editor.Finish();
    const int test = Tests.IndexOf(shown);
    for (int column = 1; column < column::Count; ++column) ShowValue(test, column);
  }

  void ShowValue(int test, int column) {
    // The row of this property never gets a value.
    if (column == column::OnChart) return;
    const int colour = Tests.BackColour(test, column);
    const QString text = Tests.Text(test, column).trimmed();
    if (column == column::Name) setWindowTitle(text);
    // A displacement of -1 means that none was chosen, so the cell stays empty.
    grd->Text(column, 1, column == column::Displacement && text == "-1" ? QString() : text);
    grd->CellBack(column, 1, colour == lockedCell ? colours::paleOffline : colour);
    grd->CellFore(column, 1, Tests.TextColour(test, column));
  }

  // The heading does nothing and a value opens its editor. A caption ends the edit, shows the
  // test's results and adjusts the scale.
  void Click() {
    if (grd->MouseRow() == 0) return;
    if (grd->MouseCol() != 0) return editor.Open(shown, grd->Row());
    editor.Finish();
    hooks::ShowTestResults();
    EngineControl->ScaleAdjust();
  }

  FlexGrid* grd;
  grdProp editor;
  TestId shown = TestId::None;
};

void CloseTestProperties() {
  CloseQuietly<frmTestProperties>();
}

void ShowTestProperties() {
  ShowFormSafe<frmTestProperties>();
}

}  // namespace app
