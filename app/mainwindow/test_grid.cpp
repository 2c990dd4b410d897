/*
 * Keeps a FlexGrid in step with the test list Tests and with the engine's selection, and turns
 * mouse and key input into actions on tests. Signals of Tests insert, remove and repaint rows. A
 * row change goes through RowChosen to the engine, whose TestSelected signal leads back to
 * SelectRow. Row 0 is the heading, so a test's index is one less than its row, and a new test
 * enters at index 0. Whether a test is drawn is kept in the engine as TD_Visible; the OnChart
 * pictures are a copy that ShowMarks renews. Grid sizes are in twips, font measures in pixels.
 */
#include "app/mainwindow/test_grid.h"

#include <QVBoxLayout>

#include "app/config/config.h"
#include "app/mainwindow/column_chooser.h"
#include "app/mainwindow/frm_main.h"
#include "app/runcontrol/runcontrol.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "shared/bench.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;
using platform::Loading;

constexpr double rowHeight = 22 * 15;
constexpr int lockedShade = 0xFCF4F4;  // tells them apart without shouting

TestGrid::TestGrid(frmMain& window) : window(window) {
  platform::FlexGrid* grd = window.grd;
  grd->Cols(column::Count);
  grd->Rows(1);
  grd->FixedCols(0);
  grd->wholeRows = true;
  grd->nameCol = column::Name;
  for (const int column : {column::PeakPower, column::PeakTorque, column::PeakAuxTorque}) {
    grd->ColAlignment(column, Qt::AlignHCenter);
  }
  for (const int column : {column::Displacement, column::MaxSpeed, column::MaxEngineRpm, column::Ratio}) {
    grd->ColAlignment(column, Qt::AlignRight);
  }
  QLabel* advice = platform::Label("lblNoTests", "No tests yet. F5 starts a run, Ctrl+O opens a stored one.",
                                   platform::Centred, platform::Fore{platform::colours::offline});
  // The label lies over the grid's viewport, so without this it would catch the clicks meant for
  // the grid.
  advice->setAttribute(Qt::WA_TransparentForMouseEvents);
  auto* belowHeadings = new QVBoxLayout(grd->viewport());
  belowHeadings->setContentsMargins(0, 36, 0, 0);
  belowHeadings->addWidget(advice);
  connect(&Tests, &TestList::Inserted, advice, &QWidget::hide);
  // A removal brings the advice back only when it leaves the list empty.
  connect(&Tests, &TestList::Removed, advice, [advice] { advice->setVisible(Tests.Count() == 0); });

  // What the list holds.
  connect(&Tests, &TestList::Inserted, this, &TestGrid::InsertRow);
  // The heading takes row 0, so the removal of test 2 takes out row 3.
  connect(&Tests, &TestList::Removed, this, [this, grd](int test) {
    const Loading loading(&this->window);
    grd->RemoveRow(test + 1);
  });
  connect(&Tests, &TestList::Changed, this, &TestGrid::ShowCell);
  connect(&Tests, &TestList::CaptionChanged, this, &TestGrid::ShowCaption);
  // Captions that were set before the connection above raised no signal here, so they are fetched
  // once.
  for (int column = 0; column < column::Count; ++column) ShowCaption(column);
  grd->CellPicture(0, column::OnChart, platform::Icon("shown"));

  // The marked row is the selected test, whoever selects it.
  connect(window.oGraphs, &engine::QVView41::TestSelected, this, &TestGrid::SelectRow);

  // What the operator does.
  connect(grd, &platform::FlexGrid::EnterCell, this, &TestGrid::RowChosen);
  connect(grd, &platform::FlexGrid::Clicked, this, &TestGrid::Click);
  connect(grd, &platform::FlexGrid::DoubleClicked, this, [this, grd] {
    if (grd->MouseRow() > 0) Choose("mnProperties");
  });
  connect(grd, &platform::FlexGrid::MouseDown, this, &TestGrid::Press);
  connect(grd, &platform::FlexGrid::MouseMoved, this, &TestGrid::ShowTip);
  connect(grd, &platform::FlexGrid::KeyDown, this, &TestGrid::PressKey);
}

// The new test takes row 1 and pushes the older ones down, which matches its index 0 in Tests. The
// row starts without texts; ShowCell fills it as Tests reports changed cells.
void TestGrid::InsertRow() {
  const Loading loading(&window);
  window.grd->AddRow({}, 1);
  window.grd->RowHeight(1, rowHeight);
  window.grd->TopRow(1);  // the new test is seen, however far the list was scrolled
  ShowMarks();
}

// The cell itself keeps every digit: power and torque are calculated with it.
static QString ListedText(int test, int col) {
  using namespace column;
  // Works on a copy of the text, so what is dropped or rounded here stays complete in Tests. A
  // displacement of "-1" is listed as an empty cell.
  const QString text = Tests.Text(test, col).trimmed();
  if (text.isEmpty() || (col == Displacement && text == "-1")) return {};
  if (col == Ratio || col == FirstRatio) return NumberOrDash(TextValue(text), 3);
  const bool isPeak = (col >= PeakPower && col <= PeakAuxTorque) || (col >= MaxSpeed && col <= MaxEngineRpm);
  // While a run is recorded, a peak of test 0 that is still zero is listed as a missing number,
  // not as a measured 0. A zero in an older test stays as it is. The two ranges above depend on
  // the order of the column numbers.
  return isPeak && test == 0 && IsRecording() && TextValue(text) == 0 ? NumberOrDash(missingNumber, 0) : text;
}

// Copies one cell of Tests to the row below its index. lockedCell is a marker and not a colour to
// paint, so it is swapped for lockedShade. The width is checked last, for the new text.
void TestGrid::ShowCell(int test, int column) {
  window.grd->Text(test + 1, column, ListedText(test, column));
  const int colour = Tests.BackColour(test, column);
  window.grd->CellBack(test + 1, column, colour == lockedCell ? lockedShade : colour);
  window.grd->CellFore(test + 1, column, Tests.TextColour(test, column));
  FitResult(test, column);
  if (column == column::Name) window.chart.ShowTestNames();
}

// The OnChart heading holds a picture instead of a text, so its caption stays out of the grid.
void TestGrid::ShowCaption(int column) {
  if (column != column::OnChart) window.grd->Text(0, column, Tests.Caption(column));
}

// --- Columns ---------------------------------------------------------------------------------------------------------

void TestGrid::InitGridHeaders() {
  // A text other than 0 is the number of a language text; with 0 the fixed words are used in any
  // language.
  struct Heading {
    int column, text;
    const char* words = "";
  };
  using namespace column;
  static constexpr Heading headings[] = {
      {OnChart, 134},
      {Name, 14},
      {AverageWheelPower, 0, "Average WHP"},
      {AverageEnginePower, 0, "Average EHP"},
      {AverageTorque, 69},
      {Customer, 584},
      {Brand, 585},
      {Model, 586},
      {Plate, 587},
      {Year, 588},
      {Displacement, 136},
      {EngineCorrected, 0, "Engine Inertia Corr"},
      {column::EngineInertia, 0, "Engine Inertia"},
      {DrivetrainCorrected, 159},
      {DrivetrainInertia, 63},
      {TransmissionCorrection, 0, "Transmission Comp."},
      {CompensationTable, 0, "Variable Corr Table"},
      {column::AwdLinkCorrection, 0, "AWD Link Compensation"},
      {MaxRollerRpm, 151},
      {MaxEngineRpm, 138},
      {FirstRatio, 227},
      {Ratio, 139},
      {Humidity, 141},
      {CorrectionStandard, 236},
      {column::CorrectionFactor, 43},
      {column::AirDensity, 458},
      {UpdateLosses, 0, "Update Losses after Compensation"},
      {TimeOffset, 230},
      {Comments, 143},
      {DateTime, 4},
      {Weight, 199},
      {WheelBase, 759},
      {TyreSize, 0, "Tire Size"},
      {column::TyreDiameter, 0, "Tire Diameter"},
      {Channels, 128},
      {ClutchFilter, 696},
      {EnhancedFilter, 778},
      {Prescaler, 99},
      {Length, 81},
      {Duration, 183},
      {Path, 228},
      {column::ProgramDate, 725},
      {column::ProgramVersion, 726},
      {Firmware, 727},
      {LegacyMode, 0, "QV5 Legacy Mode"},
      {UnitConfiguration, 96},
      {column::UnitModel, 728},
      {column::TestMode, 381},
      {InertiaDetails, 729},
      {RampDetails, 730},
      {RoadDetails, 0, "Road Simulation Details"},
      {AwdMode, 633},
      {DriveMode, 565},
      {column::DynoName, 127},
      {VehicleLink, 0, "OBDII"},
      {Email, 0, "email"},
      {PolynomCoasting, 0, "Use Polynom Coasting"},
      {PolynomPower, 0, "Use Polynom HP"},
      {Losses, 0, "Losses Data"},
      {RollerFilter, 429},
      {HighFilter, 104},
      {LowPassFilter, 430},
      {CellCoasting, 742},
      {BrakedCoasting, 0, "Brake % during Coasting"},
      {AddLosses, 0, "Add Losses"},
      {Mark, 229},
  };
  // Captions go into Tests, whose CaptionChanged signal brings them to the grid through
  // ShowCaption. A change of language or units therefore needs this method to run again.
  for (const Heading& heading : headings) {
    Tests.Caption(heading.column, heading.text ? LangText(heading.text) : heading.words);
  }
  const Units& units = MeasurementUnits;
  Tests.Caption(MaxSpeed, units.SpeedUnitText);
  Tests.Caption(column::ShownTemperature, LangText(texts::Temperature) + " (" + units.TemperatureUnitText + ')');
  Tests.Caption(ShownPressure, LangText(texts::Pressure) + " (" + units.PressureUnitText + ')');
  NameRollerColumns();
  // Comes after the captions, because the default widths are measured from them.
  LoadDefaultColWidths();
  // Room for two lines of heading and 4 pixels: a font 16 pixels high gives 36 pixels, then
  // converted to twips.
  window.grd->RowHeight(0, (2 * window.grd->fontMetrics().height() + 4) * platform::twipsPerPixel);
}

// Names four columns in each of three groups, which must have consecutive column numbers. On a
// bench with two rollers the third and fourth captions are emptied, so that none remain from a
// bench with four. With four, index 2 gives the text, then "3", then " (F2)".
void TestGrid::NameRollerColumns() {
  static constexpr const char* rollers[] = {" (F1)", " (R1)", " (F2)", " (R2)"};
  const int count = FourHubUnit || Config.DynoType >= DT_CAR_AWD_4_SENSORS ? 4 : 2;
  for (const auto& [first, text] : {std::pair{column::Diameter1, texts::Diameter},
                                    {column::Teeth1, texts::Teeth},
                                    {column::Inertia1, texts::Inertia}}) {
    for (int i = 0; i < 4; ++i) {
      Tests.Caption(first + i, i < count ? LangText(text) + QString::number(i + 1) + rollers[i] : QString());
      ShowCaption(first + i);  // the settings write into the grid itself
    }
  }
}

void TestGrid::LoadDefaultColWidths() {
  // A stored width of column 0 stands for the whole set: if it is there, no default is applied.
  if (!GetSettingValue(settingsOwner, "frmMain", "grd_colwidth0", {}).isEmpty()) return;
  platform::FlexGrid* grd = window.grd;
  // Keeps a result column that FitResult has already widened, with 2000 twips as the least. Both
  // widths must be read before the loop below sets every column to 0.
  const auto result = [grd](int column) { return std::max(grd->ColWidth(column), 2000.); };
  const double power = result(column::PeakPower), torque = Config.show_only_whp ? 0 : result(column::PeakTorque);
  for (int column = 0; column < grd->Cols(); ++column) grd->ColWidth(column, 0);
  // Sets columns 0 to 3. The others stay hidden at width 0 unless a call of fit below opens them.
  grd->ColWidths({330, 2500, power, torque});
  // Wide enough for a heading of two lines, and for what they hold.
  const auto fit = [grd](int column, double least, const QString& content) {
    const QFontMetrics font = grd->fontMetrics();
    constexpr int edges = 10;
    // The least width comes in twips and is turned into pixels, to be compared with the measured
    // sample text and its edges.
    int width = std::max(int(least / platform::twipsPerPixel), font.horizontalAdvance(content) + edges);
    const auto fits = [&] {
      // Word wrap does not break inside a word, so one long word makes the rectangle too wide even
      // when the heading has few lines. The loop then adds single pixels until height and width
      // both fit.
      const QRect heading = font.boundingRect(0, 0, width - edges, 0, Qt::TextWordWrap, Tests.Caption(column));
      return heading.height() <= 2 * font.height() && heading.width() <= width - edges;
    };
    while (!fits()) ++width;
    grd->ColWidth(column, width * platform::twipsPerPixel);
  };
  using namespace column;
  fit(Displacement, 500, "9999");
  fit(MaxSpeed, 500, "399.9");
  fit(MaxEngineRpm, 1000, "9999 / 9999");
  fit(Ratio, 600, "10.048");
  fit(Comments, 2500, {});
  fit(DateTime, 1600, "2026-12-28 20:08:48");
  for (const int column : {column::UnitModel, AwdMode, DriveMode}) fit(column, 950, {});
}

// A result is never cut off, also not in a column that was hidden.
void TestGrid::FitResult(int test, int column) {
  // These columns may be opened from width 0. Which torque column belongs to them depends on
  // show_only_whp, as in LoadDefaultColWidths.
  const bool isAlwaysShown = column == column::PeakPower || (column == column::PeakTorque && !Config.show_only_whp) ||
                             (column == column::PeakAuxTorque && Config.show_only_whp);
  // Other results are widened only while they are visible, so a column that the operator has
  // hidden stays hidden. The ranges depend on the order of the column numbers.
  const bool isResult = (column >= column::PeakPower && column <= column::AverageTorque) ||
                        (column >= column::MaxSpeed && column <= column::MaxEngineRpm);
  if (!isAlwaysShown && !(isResult && window.grd->ColWidth(column) > 0)) return;
  constexpr int room = 200;
  const int width = window.grd->fontMetrics().horizontalAdvance(Tests.Text(test, column)) * platform::twipsPerPixel;
  // A column only grows here. With a width of 2000 and a text of 1900, 1900 is more than 2000 -
  // 200, so the column becomes 2100.
  if (width > window.grd->ColWidth(column) - room) window.grd->ColWidth(column, width + room);
}

// --- Rows ------------------------------------------------------------------------------------------------------------

void TestGrid::ActualizaGrid(bool originals) {
  if (EngineControl->TestCount() == 0) return;
  {
    // The block ends the loading state and turns drawing on again before the other windows are
    // updated.
    const Loading loading(&window);
    window.grd->Redraw(false);
    RefreshTestResults(originals);
    for (int test = 0; test < Tests.Count(); ++test) {
      // Runs over all columns between the two; FitResult itself passes over those that hold no
      // result.
      for (int column = column::PeakPower; column <= column::MaxEngineRpm; ++column) FitResult(test, column);
    }
    ShowMarks();
    SelectRow();
    window.grd->Redraw(true);
  }
  window.ActualizaVentanas();
  window.channels.LoadChannelListCtrl();
}

void TestGrid::UpdateGridTestColors() {
  {
    const Loading loading(&window);
    window.grd->Redraw(false);
    UpdateTestColours();
    window.grd->Redraw(true);
  }
  if (EngineControl->TestCount() == 0) return;
  // Test 0 is the newest, as InsertRow puts new tests on top.
  EngineControl->TestSelCUR(0);
}

void TestGrid::SelectRow() {
  // With the heading alone there is no row to select. The row set here equals the engine's
  // selection, so RowChosen returns at once and the two do not call each other in a circle.
  if (window.grd->Rows() > 1) window.grd->Row(EngineControl->TestSelCUR() + 1);
}

void TestGrid::SelectTest(int test) {
  window.grd->Row(test + 1);
  // Sets the selected channel to itself, so that the engine's setter runs again after the change
  // of test.
  EngineControl->SelCh(EngineControl->SelCh());
  EngineControl->Refresh();
}

bool IsOnChart(int test) {
  return EngineControl->Test(test, TD_Visible).toInt() != 0;
}

// Rows of hidden tests get an empty icon, which clears a mark left from before. Call it after a
// change of TD_Visible, since nothing here watches that value.
void TestGrid::ShowMarks() {
  static const QIcon shown = platform::Icon("ok");
  for (int test = 0; test < Tests.Count(); ++test) {
    window.grd->CellPicture(test + 1, column::OnChart, IsOnChart(test) ? shown : QIcon());
  }
}

void TestGrid::ShowHideAll() {
  const Loading loading(&window);
  window.grd->Redraw(false);
  // The flag says what the next call does: false writes 0 and hides, true writes -1 and shows. It
  // starts as false and turns over with each call. ToggleOnChart and ShowOnly leave it alone, so
  // it follows the calls and not the marks.
  for (int test = 0; test < Tests.Count(); ++test) EngineControl->Test(test, TD_Visible, AllTestsShown ? -1 : 0);
  ShowMarks();
  AllTestsShown = !AllTestsShown;
  window.grd->Redraw(true);
  EngineControl->Refresh();
}

// Sets the visibility and the marks but does not redraw the chart, unlike ShowHideAll.
void TestGrid::ShowOnly(int shown) {
  const Loading loading(&window);
  for (int test = 0; test < Tests.Count(); ++test) EngineControl->Test(test, TD_Visible, test == shown ? -1 : 0);
  ShowMarks();
}

// --- What the operator does ------------------------------------------------------------------------------------------

void TestGrid::RowChosen() {
  const int row = window.grd->Row();
  // Ignores row changes while the window is loading, the heading, and the row that is already
  // selected. The last case ends the way back from SelectRow.
  if (window.cargando || row == 0 || row == EngineControl->TestSelCUR() + 1) return;
  window.chart.ChangeSelCur(row - 1);
  EngineControl->Refresh();
  window.ActualizaVentanas();
}

void TestGrid::Click() {
  const int test = window.grd->MouseRow() - 1;
  // Press runs before the click and has noted whether the button went down below the last row;
  // such a click must not open or toggle a test.
  if (test < 0 || test >= Tests.Count() || pressedBelow) return;
  if (window.grd->MouseCol() != column::OnChart) return window.editor.Open(Tests.Id(test), window.grd->Col());
  ToggleOnChart(test);
}

void TestGrid::ToggleOnChart(int test) {
  EngineControl->Test(test, TD_Visible, IsOnChart(test) ? 0 : -1);
  ShowMarks();
  window.ActualizaVentanas();
  // The scales are adjusted to the tests now visible before the chart is drawn with them.
  EngineControl->ScaleAdjust();
  EngineControl->Refresh();
}

void TestGrid::Press(int button, int, double, double y) {
  const int row = window.grd->MouseRow(), last = window.grd->Rows() - 1;
  // The position of the row after the last one is the lower edge of the list.
  pressedBelow = y >= window.grd->RowPos(last + 1);
  if (button == Qt::LeftButton && row == 0 && window.grd->MouseCol() == column::OnChart && Tests.Count() > 0)
    ShowHideAll();
  // The second test of a comparison must differ from the selected one, and the heading is no test.
  const bool isOther = row > 0 && row - 1 != EngineControl->TestSelCUR();
  if (button == Qt::MiddleButton && EngineControl->TestComparison() && isOther) {
    EngineControl->TestSelCUR2(row - 1);
    window.chart.FollowSelection();
  }
  if (button != Qt::RightButton) return;
  if (row == 0) {
    QMenu* columns = BuildColumnMenus(window.grd);
    window.commands.Update();
    return platform::ShowPopupMenu(columns);
  }
  // The menu works on the selected test, so the row under the mouse is made current before it
  // opens.
  window.grd->Row(row);
  ShowTestMenu();
}

// Without what starts a run.
void TestGrid::ShowTestMenu() {
  // Remembers only entries that were visible. One that was already hidden for another reason is
  // then not shown by the last loop.
  std::vector<QAction*> hidden;
  for (const char* name : {"mnRun", "mnRatio"}) {
    auto* entry = window.Find<QAction>(name);
    if (entry->isVisible()) hidden.push_back(entry);
  }
  for (QAction* entry : hidden) entry->setVisible(false);
  // exec returns when the menu has closed, so the entries stay hidden for as long as it is open.
  window.Find<QMenu>("mnTest")->exec(QCursor::pos());
  for (QAction* entry : hidden) entry->setVisible(true);
}

// Picks the known keys out of a text whose parts end with '|', in the order of the table. Version
// "4.1" with "KP:12|TI:3|" gives "Ver=4.1  KP=12  TI=3  "; keys that do not occur are left out.
QString UnitConfigurationTip(const QString& version, const QString& configuration) {
  static constexpr const char* keys[] = {
      "KP:",     "KI:",    "TI:", "KD:", "TD:", "RATIO:", "Ratio:", "Ramp Rate:", "LoadCell Zero:", "LoadCell Scale:",
      "AWD KP:", "AWD TI:"};
  QString tip = "Ver=" + version + "  ";
  for (const char* key : keys) {
    const qsizetype at = configuration.indexOf(key);
    if (at >= 0) tip += configuration.mid(at, configuration.indexOf('|', at) - at) + "  ";
  }
  return tip.replace(':', '=');
}

// Runs on mouse moves, because the tip depends on the cell under the mouse. Elsewhere the tip is
// cleared, or the last one would remain for the whole grid.
void TestGrid::ShowTip() {
  const int test = window.grd->MouseRow() - 1;
  const bool tells = test >= 0 && window.grd->MouseCol() == column::UnitConfiguration;
  window.grd->viewport()->setToolTip(tells ? UnitConfigurationTip(Tests.Text(test, column::ProgramVersion),
                                                                  Tests.Text(test, column::UnitConfiguration))
                                           : QString());
}

void TestGrid::Choose(const char* entry) {
  ChooseMenuEntry(window.Find<QAction>(entry));
}

void TestGrid::PressKey(int key, int shift) {
  constexpr int deleteKey = 46, alt = 4;
  // shift is a set of bits, so Alt is recognised together with other modifier keys too. Delete is
  // handled before the check for an open popup, and the space key after it.
  if (key == deleteKey) Choose(shift & alt ? "mnRemoveTest" : "mnBorrar");
  if (PopupWindowOpen()) return;  // whoever types on after a run hides no curve
  if (key == platform::keys::Space && window.grd->Row() > 0) ToggleOnChart(window.grd->Row() - 1);
}

}  // namespace app
