/*
 * Shows the records of the test database in a grid, narrows them with filters and opens the test
 * behind a record. FieldFilters holds the filters in use: it is filled from the settings at the
 * start, shown in grdFilter for editing, and read back from there when the filter frame closes.
 * LoadDatabaseGrid passes it to ReadDatabase and keeps the answer in found, whose order matches
 * the grid rows, so OpenRecord can go from a row to its record.
 */
#include "app/reports/database/frm_database.h"

#include "app/config/config.h"
#include "app/reports/reports.h"
#include "app/testfiles/testfiles.h"
#include "platform/places.h"

namespace app {

using namespace platform;

static constexpr int savedFilters = 20;
// The order of the columns in grdFilter, which its GridColumns and AddFilterRow follow.
enum FilterColumn { DeleteColumn, FieldColumn, FilterTextColumn };

static QString FilterKey(int number) {
  return "filter_" + QString::number(number);
}

void ShowDatabase() {
  ShowFormSafe<frmDatabase>();
}

frmDatabase::frmDatabase() : ProgramWindow("frmDatabase", "DataBase Tool", {}, Translated | Placed | EscCloses) {
  const auto addFilter = [this] {
    fraFilter->show();
    grdFilter->setFocus();
    oGrd.OcultarCajas();
  };
  const auto removeFilters = [this] {
    FieldFilters.clear();
    ShowFilters();
    LoadDatabaseGrid();
  };
  Menus({Menu("mnFilters", "Filters", {},
              {Entry("mnAddFilter", "Add Filter", Shortcut{"Ctrl+F"}, addFilter),
               Entry("mnRemoveFilters", "Remove Filters", removeFilters)})});
  grdFilter = oGrd.Table(this, "grdFilter", "txtGrd", Height{150},
                         GridColumns{{{"", 300}, {"Field", 2400, Qt::AlignLeft}, {"Filter", 3600, Qt::AlignLeft}}});
  Content(Column{
      fraFilter = Frame("fraFilter", "Database Filter", Hidden,
                        Column{grdFilter, Row{"Texts match in part. Numbers: 100, >100 or <100.", Spring,
                                              Button("cmdCloseFilters", "X", Tip{"Close and apply the filters (Esc)"},
                                                     [this] { CloseFilters(); })}}),
      grdDB = Grid("grdDB"), cmdMore = Button("cmdMore", {}, [this] {
                               // The limit goes from 30 to 90 to 150, and the file is read again
                               // from its start each time.
                               RecordLimit += 60;
                               LoadDatabaseGrid();
                             })});
  // LoadDatabaseGrid refills this box, which changes its choice as well. Without the test that
  // could write a field name into the current filter row.
  cmbFields = Combo("cmbFields", Hidden, [this] {
    if (!cargando && !cmbFields->isHidden()) grdFilter->Text(grdFilter->Row(), FieldColumn, cmbFields->currentText());
  });
  cmbFields->setParent(grdFilter->viewport());
  cmbFields->hide();
  fraFilter->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
  grdFilter->FixedCols(1);
  grdDB->FixedCols(0);
  grdDB->Cols(databaseFields);
  grdDB->wholeRows = true;
  // Qt reports mouse moves without a pressed button only when tracking is on; the hand over the
  // path column depends on it.
  grdDB->viewport()->setMouseTracking(true);
  resize(1280, 640);

  oGrd.EnterCell = [this](int, int col, const QString&, bool& cancel) { EnterFilterCell(col, cancel); };
  connect(grdFilter, &FlexGrid::Clicked, this, [this] {
    if (grdFilter->MouseCol() == DeleteColumn) DeleteFilter(grdFilter->MouseRow());
  });
  connect(grdDB, &FlexGrid::Clicked, this, [this] {
    if (grdDB->MouseCol() == databasePathField) OpenRecord(grdDB->MouseRow());
  });
  connect(grdDB, &FlexGrid::MouseMoved, this, [this] {
    grdDB->viewport()->setCursor(grdDB->MouseCol() == databasePathField ? Qt::PointingHandCursor : Qt::ArrowCursor);
  });
}

void frmDatabase::Load() {
  // Has to come first, since the grid is read with these filters.
  LoadSavedFilters();
  LoadDatabaseGrid();
}

void frmDatabase::KeyDown(int& key, int) {
  if (key == keys::Escape && fraFilter->isVisible()) {
    // Clearing the key marks it as used. Escape would otherwise go on to close the window, which
    // has EscCloses.
    key = 0;
    CloseFilters();
  } else if (key == keys::Enter && grdDB->hasFocus()) {
    key = 0;
    OpenRecord(grdDB->Row());
  }
}

void frmDatabase::LoadSavedFilters() {
  for (int number = 1; number <= savedFilters; ++number) {
    // A setting such as "Year|>2000" gives the field "Year" and the text ">2000". The split is at
    // the first "|", so the text may hold more of them. A number without a setting gives an empty
    // field and is passed over.
    QString text = GetSettingValue(settingsOwner, "database", FilterKey(number), {});
    const QString field = PopToken(text, '|');
    if (!field.isEmpty()) FieldFilters.push_back({field, text});
  }
  ShowFilters();
}

void frmDatabase::SaveFilters() {
  // The rows of the grid are what counts here. The old settings go first, or a deleted filter
  // would come back at the next start.
  FieldFilters.clear();
  for (int number = 1; number <= savedFilters; ++number)
    Settings().Delete(settingsOwner, "database", FilterKey(number));
  for (int row = 1; row < grdFilter->Rows(); ++row) {
    const FieldFilter filter{grdFilter->Text(row, FieldColumn), grdFilter->Text(row, FilterTextColumn)};
    if (filter.field.isEmpty()) continue;
    FieldFilters.push_back(filter);
    // The key is the row number, so a row without a field leaves a gap in the numbering, which
    // LoadSavedFilters tolerates.
    SaveSettingValue(settingsOwner, "database", FilterKey(row), QString(filter.field + '|' + filter.text));
  }
}

void frmDatabase::ShowFilters() {
  const Loading loading(this);
  oGrd.OcultarCajas();
  grdFilter->Rows(1);
  for (const FieldFilter& filter : FieldFilters) AddFilterRow(filter);
  // A blank row at the end is the place for the next filter.
  AddFilterRow();
  grdFilter->Current(grdFilter->Rows() - 1, FieldColumn);
}

void frmDatabase::AddFilterRow(const FieldFilter& filter) {
  const Loading loading(this);
  grdFilter->AddRow({{}, filter.field, filter.text});
  grdFilter->CellPicture(grdFilter->Rows() - 1, DeleteColumn, Icon("delete"));
  if (!filter.field.isEmpty()) grdFilter->CellBack(grdFilter->Rows() - 1, DeleteColumn, lockedCell);
}

void frmDatabase::EnterFilterCell(int col, bool& cancel) {
  // As soon as the last row holds something, another blank one follows it, so there is room for a
  // further filter.
  const int last = grdFilter->Rows() - 1;
  if (!grdFilter->Text(last, FieldColumn).isEmpty() || !grdFilter->Text(last, FilterTextColumn).isEmpty())
    AddFilterRow();
  // Typing is allowed in the text column alone. A field is picked from the box, so that its name
  // is one that the database has.
  cancel = col != FilterTextColumn;
  if (col == FieldColumn) oGrd.EditCombo(cmbFields);
}

void frmDatabase::DeleteFilter(int row) {
  // The window may be closed and deleted while the question is open. The pointer is then null, and
  // no member may be touched any more.
  const QPointer<frmDatabase> self = this;
  oGrd.OcultarCajas();
  if (row < 1 || grdFilter->Text(row, FieldColumn).isEmpty()) return;
  if (!AskBeforeDestroying("Do you want to delete this filter?") || !self) return;
  const Loading loading(this);
  grdFilter->RemoveRow(row);
  if (grdFilter->Rows() < 2) AddFilterRow();
}

void frmDatabase::CloseFilters() {
  // An edit still under way must reach its cell before SaveFilters reads the grid.
  CommitField();
  oGrd.OcultarCajas();
  fraFilter->hide();
  grdDB->setFocus();
  SaveFilters();
  LoadDatabaseGrid();
}

void frmDatabase::LoadDatabaseGrid() {
  const Loading loading(this);
  found = ReadDatabase(FieldFilters, RecordLimit + 1);
  // The names come from the header of the file, the same ones against which ReadDatabase matches
  // the filters.
  cmbFields->clear();
  cmbFields->addItems(found.fieldNames);

  // Kept and set again below, so that asking for more records does not throw the list back to its
  // top.
  const int top = grdDB->TopRow();
  grdDB->Redraw(false);
  grdDB->Rows(1);
  grdDB->RowTexts(0, found.fieldNames);
  for (const QStringList& record : found.records) {
    grdDB->AddRow(record);
    // The colour of the path tells whether a click can open the test: the file must exist and must
    // not hold a recording of another moment.
    const bool isThere = QFileInfo(FindPath(record[databasePathField])).isFile() && !LeadsToAnotherTest(record);
    grdDB->CellFore(grdDB->Rows() - 1, databasePathField, isThere ? 0xFF0000 : 0x0000FF);
  }
  grdDB->FixedRows(1);
  const QFontMetrics metrics(grdDB->font());
  for (int col = 0; col < databaseFields; ++col) {
    int widest = 0;
    for (int row = 0; row < grdDB->Rows(); ++row)
      widest = std::max(widest, metrics.horizontalAdvance(grdDB->Text(row, col)));
    // In pixels up to the factor: a text of 260 gives 200 + 14 = 214 in a column before the path,
    // and 274 in the path or behind it.
    grdDB->ColWidth(col, (std::min(widest, col < databasePathField ? 200 : 500) + 14) * twipsPerPixel);
    grdDB->ColAlignment(col, Qt::AlignLeft);
  }
  grdDB->TopRow(top);
  grdDB->Redraw(true);

  const bool isWhole = std::ssize(found.records) < RecordLimit;
  // There are no field names when the database cannot be opened or has no line with text yet.
  cmdMore->setText(found.fieldNames.isEmpty() ? "(Every test that you record will be listed here)"
                   : isWhole                  ? "(No more records according to current filters)"
                                              : "(Max records number has been achieved, it may exist more records)");
  BackColour(cmdMore, isWhole ? 0xC0FFC0 : 0xA0FFFF);
}

// The test that is being recorded must stay the newest.
void frmDatabase::OpenRecord(int row) {
  // Row 0 is the header, so row 1 belongs to records[0].
  if (row < 1 || row > std::ssize(found.records) || IsRecording()) return;
  const QStringList record = found.records[row - 1];
  const QString path = FindPath(record[databasePathField]);
  // The path may by now hold a different recording. A file whose time cannot be read is not caught
  // here and goes on to LoadTestFile.
  if (LeadsToAnotherTest(record))
    return ShowMessage(QString(LangText(texts::FileNotFound)).replace("%s", path), MessageIcon::Warning);
  if (LoadTestFile(path)) SelectFirstTest();
}

}  // namespace app
