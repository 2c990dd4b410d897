/*
 * Edits the two ways in which a ramp test can vary its rate: by engine speed, as a list of points,
 * and by pressure, between two limits. A single run-time setting holds the chosen shape, so the
 * two exclude each other. The speed points are kept in percent of the ramp's time and RPM range;
 * the table and the draggable graph both change them through SetRampPoint and then call
 * PointsChanged, which saves and redraws. The pressure limits are edited directly in the engine's
 * settings.
 */
#include "app/brakecontrol/maps/frm_ramp_advanced.h"

#include <cmath>

#include "app/brakecontrol/live_boxes.h"
#include "app/brakecontrol/maps/ramp_points.h"
#include "shared/chart_options.h"
#include "shared/rec_ctrl.h"

namespace app {

using namespace platform;
using namespace shared;

// Only the two percent columns can be typed in; the others are computed from them, the ramp's time
// and the built map.
enum RampColumn { TimePctColumn, SecondsColumn, SpeedPctColumn, RpmColumn, SlopeColumn };

// A dot goes to where the button is let go, also when it was not dragged there.
class RampPlot : public Plot {
 public:
  explicit RampPlot(std::function<void(int index, QPointF value)> released) : released(std::move(released)) {}

 protected:
  void mouseReleaseEvent(QMouseEvent* event) override {
    // The dot is taken before the base class handles the release, so it is the one that was under
    // the mouse while the button was down.
    const Dot dot = Pointed();
    Plot::mouseReleaseEvent(event);
    if (dot && event->button() == Qt::LeftButton) released(dot.point, ValueAt(event->position()));
  }

 private:
  std::function<void(int, QPointF)> released;
};

frmRampAdvanced::frmRampAdvanced()
    : ProgramWindow("frmRampAdvanced", "Ramp Advanced", 859, Translated | Placed | NumericKeys | EscCloses) {
  const auto accept = [this] {
    SaveRampSettings();
    close();
  };
  Content(Column{Tabs("stab", {{"Ramp Rate vs RPM", {}, RpmPage()}, {"Ramp Rate vs Pressure", {}, PressurePage()}}),
                 ButtonRow{Button("cmdAceptar", "&OK", Confirms, accept)}});
  oGrd.EnterCell = [this](int row, int col, const QString&, bool& Cancel) {
    Cancel = col != TimePctColumn && col != SpeedPctColumn;
    // Entering the last row adds another below it, so there is room for the next point. Filling
    // the table by program must not do this.
    if (!cargando && row == grdRamp->Rows() - 1) AddEmptyRow();
  };
  oGrd.ValidateCell = [this](int col, QString& valor, bool&) { StoreCell(col, valor); };
  resize(760, 620);
}

Layout frmRampAdvanced::RpmPage() {
  const auto atPointedDot = [this](void (*change)(int)) {
    return [this, change] {
      // The dot is asked for again when the entry is chosen, as there may be none by then.
      if (!picRamp->Pointed()) return;
      change(picRamp->Pointed().point);
      PointsChanged();
    };
  };
  QMenu* mnhidden = PopupMenu(this, "mnhidden",
                              {Entry("mnAddPoint", "Add point", atPointedDot(AddRampPoint)),
                               Entry("mnRemovePoint", "Remove Point", atPointedDot(RemoveRampPoint))});
  connect(mnhidden, &QMenu::aboutToShow, this, [this, mnhidden] {
    for (QAction* entry : mnhidden->actions()) entry->setEnabled(bool(picRamp->Pointed()));
  });
  // Time and range belong to the ramp test itself; they are shown here read-only, as the scale for
  // the percentages.
  const auto given = [](const char* name, float& value) {
    return NumberBox(name, BoundTo(value), ReadOnly, Back{colours::paleOffline});
  };
  // clang-format off
  return Column{
      Row{chkRateRPMRamp = Check("chkRateRPMRamp", "Enable Rate vs RPM Ramp", [this] { ChooseShape(RateByRpm, chkRateRPMRamp->isChecked()); }),
          Spring, Label("Label1", "Use the mouse to drag the ramp dots")},
      picRamp = Named(new RampPlot(std::bind_front(&frmRampAdvanced::DropPoint, this)), "picRamp", Growing, RightClick{mnhidden}),
      Row{Frame("fraRPM", "RPM Range", Fields{{Caption("Min RPM", 241), given("txtRampRPM_ini", RpmIni)},
                                              {Caption("Max RPM", 242), given("txtRampRPM_end", RpmEnd)},
                                              {Caption("Time", 183), given("txtRampTime", Config.RampTime), "s"}}),
          grdRamp = oGrd.Table(this, "grdRamp", "txtGrd", GridColumns{{{"% t"}, {"t"}, {"% RPM"}, {"RPM"}, {"Slope"}}})},
  };
  // clang-format on
}

Layout frmRampAdvanced::PressurePage() {
  const auto limit = [this](const char* name, int item) {
    return NumberBox(name, BoundToItem(item), NumberLimits{-1e6, 1e6}, [this] { DrawPressureRamp(); });
  };
  const auto chooseChannel = [this] {
    // The text starts with the channel's key in two hex digits: "4A-AN1" gives 0x4A, which is 74.
    // The same holds for a key typed by hand.
    if (!cargando) RecCtrl(CTRL_RP_turbo_ch, float(HexToLong(cmbTurboChannel->currentText(), 2)));
  };
  const auto chooseIncreaseOnly = [this] { RecCtrl(CTRL_RP_increase_rate_only, chkIncreaseRateOnly->isChecked()); };
  // clang-format off
  return Column{
      chkRatePressRamp = Check("chkRatePressRamp", "Enable Rate vs Pressure Ramp", [this] { ChooseShape(RateByPressure, chkRatePressRamp->isChecked()); }),
      picRampPressure = Named(new Plot, "picRampPressure", Growing),
      Fields{{"Min Rate (RPM/s)", limit("txtMinRate", CTRL_RP_min_rate), "Min Pressure (bar)", limit("txtMinPressure", CTRL_RP_min_pressure)},
             {"Max Rate (RPM/s)", limit("txtMaxRate", CTRL_RP_max_rate), "Max Pressure (bar)", limit("txtMaxPressure", CTRL_RP_max_pressure)},
             {"Turbo Channel", cmbTurboChannel = Combo("cmbTurboChannel", Editable, Entries{{"4A-AN1", "4B-AN2", "4C-AN3", "4D-AN4", "94-OBDII"}},
                                                       chooseChannel, Validate{chooseChannel}),
              ToEnd(chkIncreaseRateOnly = Check("chkIncreaseRateOnly", "Increase Rate Only", chooseIncreaseOnly))}},
  };
  // clang-format on
}

void frmRampAdvanced::Load() {
  const Loading loading(this);
  RpmIni = RecCtrl(CTRL_auto_rpm_ini);
  RpmEnd = RecCtrl(CTRL_auto_rpm_end);
  chkRateRPMRamp->setChecked(RecCtrlInt(CTRL_ramp_map_enabled) == RateByRpm);
  chkRatePressRamp->setChecked(RecCtrlInt(CTRL_ramp_map_enabled) == RateByPressure);
  chkIncreaseRateOnly->setChecked(RecCtrlInt(CTRL_RP_increase_rate_only) != 0);
  const QString channel = HexKey(RecCtrlInt(CTRL_RP_turbo_ch));
  // The dash is part of the search, so the whole key has to match. A key that is not in the list
  // is shown as bare text instead.
  cmbTurboChannel->setCurrentIndex(cmbTurboChannel->findText(channel + '-', Qt::MatchStartsWith));
  if (cmbTurboChannel->currentIndex() < 0) cmbTurboChannel->setEditText(channel);
  FillRampTable();
  DrawRpmRamp();
  DrawPressureRamp();
}

void frmRampAdvanced::ChooseShape(Shape shape, bool on) {
  if (cargando) return;
  const Loading loading(this);
  // Unticks the other box under Loading, since its own handler would otherwise set the plain ramp.
  if (on) (shape == RateByRpm ? chkRatePressRamp : chkRateRPMRamp)->setChecked(false);
  RecCtrl(CTRL_ramp_map_enabled, on ? shape : PlainRamp);
  PointsChanged();
}

// --- Rate by engine speed --------------------------------------------------------------------------------------------

void frmRampAdvanced::PointsChanged() {
  SaveRampSettings();
  FillRampTable();
  DrawRpmRamp();
}

void frmRampAdvanced::AddEmptyRow() {
  // The heading counts as a row, so the table is full at mostRampPoints + 1 rows.
  if (grdRamp->Rows() > mostRampPoints) return;
  const Loading loading(this);
  grdRamp->AddRow();
  for (const int computed : {SecondsColumn, RpmColumn, SlopeColumn}) {
    grdRamp->CellBack(grdRamp->Rows() - 1, computed, 0xFFC0C0);
    grdRamp->CellFore(grdRamp->Rows() - 1, computed, colours::text);  // Enter passes over a cell of its own colour
  }
}

// Row by row, without clearing the table: a cell may be open for editing.
void frmRampAdvanced::FillRampTable() {
  const Loading loading(this);
  RefreshNumberFields(Find("fraRPM"));
  // The map has to be built from the present points before the RPM and slope columns read it.
  BuildRampMap();
  const auto built = [](int map, int i) {
    // Rounds down to whole numbers, so 1234.7 shows as 1234; with no shape enabled there is a
    // dash.
    return NumberOrDash(RecCtrlInt(CTRL_ramp_map_enabled) ? std::floor(EngineControl->Map(map, i)) : missingNumber, 0);
  };
  // Heading, points and one empty row: 3 points give 5 rows. At the greatest number of points the
  // empty row is left out.
  const int count = RampPointCount(), rows = 1 + std::min(count + 1, mostRampPoints);
  while (grdRamp->Rows() < rows) AddEmptyRow();
  grdRamp->Rows(rows);
  // The last row may still hold a point that has been removed. If all the points are in use, the
  // loop below fills it again.
  grdRamp->RowTexts(rows - 1, QStringList(grdRamp->Cols()));
  for (int i = 0; i < count; ++i) {
    const RampPoint point = GetRampPoint(i);
    grdRamp->RowTexts(i + 1, {FormatDecimals(point.time, 1), FormatDecimals(point.time / 100 * Config.RampTime, 1),
                              FormatDecimals(point.speed, 1), built(MAP_RAMP_RPM, i), built(MAP_RAMP_SLOPE, i)});
  }
}

void frmRampAdvanced::StoreCell(int col, QString& text) {
  const int row = grdRamp->Row();
  // In the empty last row this index is one past the last point, which is how a new point is typed
  // in.
  RampPoint point = GetRampPoint(row - 1);
  (col == TimePctColumn ? point.time : point.speed) = float(std::clamp(ParseDecimal(text), -1e6, 1e6));
  SetRampPoint(row - 1, point);
  PointsChanged();
  // Filling the table has rewritten this cell, so the editor takes its text from there and shows
  // what was kept, in the table's format.
  text = grdRamp->Text(row, col);
}

void frmRampAdvanced::DrawRpmRamp() {
  const bool isOn = RecCtrlInt(CTRL_ramp_map_enabled) == RateByRpm;
  picRamp->setEnabled(isOn);
  picRamp->emptyText = isOn ? "Give the ramp test a time and a range of RPM first" : "Enable this ramp to draw it";
  picRamp->xAxis = {.title = "t (s)", .to = Config.RampTime};
  picRamp->yAxis = {.title = "RPM", .to = RpmEnd};
  QList<QPointF> points;
  // With the ramp off or without a range the list stays empty, and the plot has only its emptyText
  // to show.
  for (int i = 0; isOn && HasRange() && i < RampPointCount(); ++i) {
    const RampPoint point = GetRampPoint(i);
    // A point at 50 % of 2000 to 6000 RPM is drawn at 4000.
    points.append({point.time / 100 * Config.RampTime, RpmIni + point.speed / 100 * (RpmEnd - RpmIni)});
  }
  QList<QPointF> area = points;
  // The area starts at time 0 with the speed of the first point, even when that point comes later.
  if (!area.isEmpty()) area.prepend({0, area.first().y()});
  picRamp->Show({{.points = area, .style = Plot::Area}, {.points = points, .style = Plot::Dots, .draggable = true}});
}

void frmRampAdvanced::DropPoint(int index, QPointF value) {
  // Without a range the divisions below would have no usable divisor.
  if (!HasRange()) return;
  // Reverses the scaling of DrawRpmRamp: with a ramp of 20 s, a dot dropped at 5 s gets 25 %.
  // Outside the range it stops at 0 or 100.
  const auto percent = [](double share) { return float(std::clamp(share * 100, 0.0, 100.0)); };
  SetRampPoint(index, {percent(value.x() / Config.RampTime), percent((value.y() - RpmIni) / (RpmEnd - RpmIni))});
  PointsChanged();
}

// --- Rate by pressure ------------------------------------------------------------------------------------------------

void frmRampAdvanced::DrawPressureRamp() {
  // Drawing also puts the limits in order in the engine's settings: a minimum of 300 with a
  // maximum of 100 becomes 100 and 300. Rates and pressures are sorted separately.
  const auto inOrder = [](int leastItem, int mostItem) {
    const std::pair<float, float> limits = std::minmax({RecCtrl(leastItem), RecCtrl(mostItem)});
    RecCtrl(leastItem, limits.first);
    RecCtrl(mostItem, limits.second);
    return limits;
  };
  const auto [leastRate, mostRate] = inOrder(CTRL_RP_min_rate, CTRL_RP_max_rate);
  const auto [leastPressure, mostPressure] = inOrder(CTRL_RP_min_pressure, CTRL_RP_max_pressure);
  // Shows the limits in their fields again, as they may just have changed places.
  RefreshNumberFields(this);
  // The axis runs 0.2 bar past the upper limit, but at least to 4: a limit of 2.5 gives 4, one of
  // 5 gives 5.2.
  const double end = std::max(mostPressure + 0.2, 4.0);
  picRampPressure->xAxis = {.title = "bar", .to = end};
  picRampPressure->yAxis = {.title = "Rate", .to = std::max(mostRate * 1.1, 300.0)};
  // The rate is flat up to the lower pressure, rises in a straight line to the upper one and stays
  // flat after it.
  picRampPressure->Show(
      {{.points = {{0, leastRate}, {leastPressure, leastRate}, {mostPressure, mostRate}, {end, mostRate}}}});
}

}  // namespace app
