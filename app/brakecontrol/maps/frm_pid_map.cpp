/*
 * Edits the four curves of the engine's brake control, one tab at a time, together with the panels
 * for Td and load cell feedforward. The points stay in EngineControl: the table and the graph read
 * them there, and an edited cell is written straight back. Bases and switches go to the engine's
 * run-time settings and to the profile of the selected dyno as they change, while the points are
 * saved when the window unloads. Handlers that see cargando set return at once, so filling the
 * fields does not count as an edit.
 */
#include "app/brakecontrol/maps/frm_pid_map.h"

#include "app/brakecontrol/monitor/frm_pid_monitor.h"
#include "shared/chart_options.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

// What sets one tab apart from the others. The rows of controllerMaps must stay in the order of
// MapTab, because the tab's index picks the row, the check box and the map.
struct ControllerMap {
  const char *caption, *setting;
  int xMap, yMap;
  const char* unit;
  const char *box, *boxCaption, *enableSetting;
  int enableItem;
  const char* note;
};
// clang-format off
static constexpr ControllerMap controllerMaps[] = {
    {"PID Map", "PID_map", MAP_PID_RPM, MAP_PID_KP, "Kp",
     "chkEnablePIDMap", "Enable PID Map", "PID_map_enable", CTRL_enable_mapped_PID,
     "NOTE: Variable PID (Kp) is mainly envisaged for water brakes, which increase its sensivity at higher speeds "
     "(then lower Kp)"},
    {"Brake Map", "Brake_map", MAP_BRK_RPM, MAP_BRK_VAL, "%",
     "chkEnableBrakeMap", "Enable Brake Map", "Brake_map_enable", CTRL_enable_brake_map,
     "NOTE: Brake Map (%) vs RPM mode is mainly envisaged for open loop operation, specially on fast systems like "
     "electric motors, which can make very difficult to use the PID modes. Anyway it is a relatively advanced mode and "
     "its adjust can be very critical"},
    {"Brake Time", "Brake_time", MAP_BRK_TIME, MAP_BRK_TVAL, "%",
     "chkEnableBrakeTime", "Enable Brake Time", "Brake_time_enable", CTRL_enable_brake_time,
     "NOTE: Brake Map (%) vs Time mode is mainly envisaged for reversed tests on electric motors (starting at top "
     "speed and 0% brake, and ending at 0 rpm and 100% brake, if necessary)"},
    {"AirSpeed Map", "Airspeed_map", MAP_AIRSPEED_RPM, MAP_AIRSPEED_PCT, "%",
     "chkEnableAirspeedMap", "Enable Airspeed Map", "Brake_airspeed_enable", CTRL_enable_airspeed_map, ""},
};
// clang-format on
static constexpr int controllerMapPoints = 20;
// Indexed by tab, for GainMap and BrakeMap only; the other two maps have no base, so callers must
// test for that first.
static constexpr const char* baseSettings[] = {"PID_map_base_kp", "BRK_map_base"};
// EffectiveColumn exists only on the tabs with a base.
enum MapColumn { PointColumn, XColumn, YColumn, EffectiveColumn };

static QString ProfileSection() {
  return "dyno" + QString::number(Config.SelectedDyno);
}

// The map is off: the unit gets the operator's value again, in place of the engine's.
static void SendPlainValue(int key) {
  // Sends nothing when there is no value of the operator's for this key.
  if (HasUnitParameter(key)) SendByHand(key, GetUnitParameter(key));
}

// Called after a switch has changed, so that the buttons in the monitor and in the test setup
// windows show the new state.
static void RefreshMapButtons() {
  if (auto* monitor = Loaded<frmPIDMonitor>()) monitor->UpdatePidMapButton();
  TellWindows(&TestSetupWindow::UpdateBrakeMapButton);
}

frmPIDmap::frmPIDmap() : ProgramWindow("frmPIDmap", "PID Map", {}, Translated | Placed | NumericKeys) {
  ttab = Named(new QTabBar, "ttab");
  ttab->setExpanding(false);
  // The tabs are added before currentChanged is connected: the first one becomes current at once,
  // and ShowMap would then use fields that Content has not built yet.
  for (const ControllerMap& map : controllerMaps) ttab->addTab(map.caption);
  const auto enableBox = [this](int tab) {
    return chkEnable[tab] =
               Check(controllerMaps[tab].box, controllerMaps[tab].boxCaption, [this, tab] { EnableMap(tab); });
  };
  // clang-format off
  Menus({Menu("mnother", "Other maps", {}, {
      Entry("mnAdvancedTd", "Advanced Td", [this] { fraAdvancedTd->show(); }),
      Entry("mnLoadcellFF", "Load Cell Feedforward", [this] { fraCellFeedforward->show(); })})});
  Content(Column{
      ttab,
      Row{Many(MapCount, enableBox), Spring, lblBase = Label("lblBase", "Base KP"),
          txtBase = NumberBox("txtBase", NumberDecimals{2}, [this] { EditBase(float(txtBase->Value())); })},
      Row{grd = ogrd.Table(this, "grd", "txtGrd", Width{285}), picGraph = Named(new Plot, "picGraph", Growing)},
      lblExplanation = Label("lblExplanation", "", Wrapped),
      Row{AdvancedTdPanel(), FeedforwardPanel()},
  });
  // clang-format on
  connect(ttab, &QTabBar::currentChanged, this, &frmPIDmap::ShowMap);
  // The graph marks the point of the current row, so moving through the table has to redraw it.
  connect(grd, &FlexGrid::EnterCell, this, &frmPIDmap::DrawGraph);
  ogrd.EnterCell = [this](int, int col, const QString&, bool& Cancel) {
    // The effective value is computed from the point and the base, so it cannot be typed over.
    Cancel = col == EffectiveColumn;
    DrawGraph();
  };
  ogrd.ValidateCell = [this](int col, QString& valor, bool&) { StoreCell(col, valor); };
  resize(900, 640);
}

Item frmPIDmap::AdvancedTdPanel() {
  const auto line = [](const char* caption, const char* name, int item, const char* meaning) -> std::vector<Item> {
    return {caption, NumberBox(name, BoundToItem(item)), meaning};
  };
  const auto enable = [this] {
    // ShowMap sets this box from the engine's settings; without the test that would send commands
    // to the unit.
    if (cargando) return;
    RecCtrl(CTRL_TD_ENABLE_ADV_TD, chkEnableAdvTd->isChecked());
    if (auto* monitor = Loaded<frmPIDMonitor>()) monitor->UpdateTDstatus();
    if (!chkEnableAdvTd->isChecked()) SendPlainValue(CMD_TD);
  };
  // clang-format off
  return fraAdvancedTd = Frame("fraAdvancedTd", "Advanced Td", Hidden, Column{
      Row{chkEnableAdvTd = Check("chkEnableAdvTd", "Enable Advanced Td", enable), Spring,
          Button("cmdPIDConfigClose", "X", Chars{2}, [this] { ClosePanel(fraAdvancedTd); })},
      Fields{line("Min Td", "txtMinTD", CTRL_TD_MIN_TD, "Min Td Value when the engine is already steady, for instance 0.05"),
             line("Max Td", "txtMaxTD", CTRL_TD_MAX_TD, "Td Value when the engine starts the acceleration.\nIt should be enough to damper the acceleration."),
             line("Attenuation", "txtTDAttenuation", CTRL_TD_ATTENUATION, "When the engine is steady, TD will change\nfrom Max Td to Td using this value as step"),
             line("Threshold", "txtTDthreshold", CTRL_TD_THRESHOLD, "When roller/ brake RPM are below this threshold\n(compared with the target) the TD will start to decrease")}});
  // clang-format on
}

// Works like the panel for Td, but switching it off gives the unit the operator's Kp again,
// because the feedforward is a matter of Kp limits.
Item frmPIDmap::FeedforwardPanel() {
  const auto enable = [this] {
    if (cargando) return;
    RecCtrl(CTRL_CELL_FF_ENABLE, chkCellFFEnable->isChecked());
    RefreshMapButtons();
    OfferAvailableChannels();
    if (!chkCellFFEnable->isChecked()) SendPlainValue(CMD_KP);
  };
  // clang-format off
  return fraCellFeedforward = Frame("fraCellFeedforward", "Load Cell Feedforward", Hidden, Column{
      Row{chkCellFFEnable = Check("chkCellFFEnable", "Enable Load Cell Feedforward", enable), Spring,
          Button("cmdCloseCell", "X", Chars{2}, [this] { ClosePanel(fraCellFeedforward); })},
      Fields{{"Min KP", NumberBox("txtMinKP", BoundToItem(CTRL_CELL_MIN_KP))},
             {"Max KP", NumberBox("txtMaxKP", BoundToItem(CTRL_CELL_MAX_KP))},
             {"Min Cell Tq (Nm)", NumberBox("txtMinTq", BoundToItem(CTRL_CELL_MIN_TQ))},
             {"Max Cell Tq (Nm)", NumberBox("txtMaxTq", BoundToItem(CTRL_CELL_MAX_TQ))}}});
  // clang-format on
}

void frmPIDmap::Load() {
  const Loading loading(this);
  const auto stored = [](int tab, float fallback) {
    // A profile without a stored base gets the fallback: for the gain map the unit's present Kp,
    // or 1 if there is none, and for the brake map 100, which leaves its values unscaled.
    return float(TextValue(GetSettingValue(settingsOwner, ProfileSection(), baseSettings[tab], PlainNumber(fallback))));
  };
  bases = {stored(GainMap, UnitParameterOr(CMD_KP, 1)), stored(BrakeMap, 100)};
  for (int tab = 0; tab < MapCount; ++tab) chkEnable[tab]->setChecked(RecCtrlInt(controllerMaps[tab].enableItem) != 0);
  ShowMap();
}

void frmPIDmap::Unload() {
  // The points are read from EngineControl, so without it there is nothing to save.
  if (!EngineControl) return;
  for (const ControllerMap& map : controllerMaps) SaveMap(map.setting, map.xMap, map.yMap);
  SaveDynoProfile();
}

// Escape closes one thing at a time: the Td panel, then the feedforward panel, then the window.
// The key is set to 0 so that it counts as handled.
void frmPIDmap::KeyDown(int& key, int) {
  if (key != keys::Escape) return;
  key = 0;
  if (fraAdvancedTd->isVisible()) return ClosePanel(fraAdvancedTd);
  if (fraCellFeedforward->isVisible()) return ClosePanel(fraCellFeedforward);
  close();
}

void frmPIDmap::ClosePanel(QWidget* panel) {
  // The field being edited is committed before the panel disappears and the profile is saved, so
  // that its value is included.
  CommitField();
  panel->hide();
  SaveDynoProfile();
}

void frmPIDmap::ShowMap() {
  const Loading loading(this);
  map_type = ttab->currentIndex();
  // Relies on GainMap and BrakeMap being the first two values of MapTab, as do the other
  // comparisons with BrakeMap.
  const bool hasBase = map_type <= BrakeMap;
  lblBase->setText(map_type == GainMap ? "Base KP" : "Base Brk");
  lblBase->setVisible(hasBase);
  txtBase->setVisible(hasBase);
  if (hasBase) txtBase->Show(bases[map_type]);
  for (int tab = 0; tab < MapCount; ++tab) chkEnable[tab]->setVisible(tab == map_type);
  lblExplanation->setText(controllerMaps[map_type].note);
  chkEnableAdvTd->setChecked(RecCtrlInt(CTRL_TD_ENABLE_ADV_TD) != 0);
  chkCellFFEnable->setChecked(RecCtrlInt(CTRL_CELL_FF_ENABLE) != 0);
  RefreshNumberFields(this);
  FillTable();
  DrawGraph();
}

// A gain point multiplies the base Kp: 0.5 with a base of 4 gives 2. A brake point is scaled by a
// base in percent: 50 with a base of 80 gives 40. The other maps are used as they are.
float frmPIDmap::Factor() const {
  return map_type == GainMap ? bases[GainMap] : map_type == BrakeMap ? bases[BrakeMap] / 100 : 1;
}

void frmPIDmap::FillTable() {
  const Loading loading(this);
  const ControllerMap& map = controllerMaps[map_type];
  const bool hasBase = map_type <= BrakeMap;
  ogrd.OcultarCajas();
  GridColumns headings{
      {{"", 500}, {LangText(map_type == BrakeTimeMap ? texts::Time : texts::RollerRpm), 1400}, {map.unit, 1000}}};
  // The new heading goes in front of the last one, so the typed column reads "x Kp" and the
  // computed one after it reads "Kp".
  if (hasBase) headings.columns.insert(headings.columns.begin() + YColumn, {QString("x ") + map.unit, 1000});
  Give(grd, headings);
  for (int i = 0; i < controllerMapPoints; ++i) {
    const float y = EngineControl->Map(map.yMap, i);
    grd->AddRow({QString::number(i), PlainNumber(EngineControl->Map(map.xMap, i)), PlainNumber(y)});
    if (!hasBase) continue;
    // Row 0 holds the headings, so point i stands in row i + 1.
    grd->Text(i + 1, EffectiveColumn, PlainNumber(y * Factor()));
    grd->CellBack(i + 1, EffectiveColumn, monitor_colours::lightBlue);
  }
  grd->FixedCols(1);
  grd->Current(1, YColumn);
}

void frmPIDmap::StoreCell(int col, QString& text) {
  const int row = grd->Row();
  if (row < 1) return;
  const ControllerMap& map = controllerMaps[map_type];
  const auto points = col == XColumn ? map.xMap : map.yMap;
  // Text that gives no number leaves the point as it was, and the cell gets that old value back.
  const float value = TypedNumber(text, {-1e6, 1e6}).value_or(EngineControl->Map(points, row - 1));
  EngineControl->Map(points, row - 1, 0, value);
  text = PlainNumber(value);
  // Only this row needs a new effective value; a changed base goes through ShowMap, which refills
  // the whole table.
  if (col == YColumn && map_type <= BrakeMap) grd->Text(row, EffectiveColumn, PlainNumber(value * Factor()));
  DrawGraph();
}

void frmPIDmap::DrawGraph() {
  const ControllerMap& map = controllerMaps[map_type];
  QList<QPointF> points;
  for (int i = 0; i < controllerMapPoints; ++i) {
    const float x = EngineControl->Map(map.xMap, i);
    points.append({x, EngineControl->Map(map.yMap, i) * Factor()});
    // The map ends where the next x is lower: with 0, 1000, 3000, 0 the third point is the last.
    // The point is added before this test, so the list is never empty when its last one is taken.
    if (x > EngineControl->Map(map.xMap, i + 1)) break;
  }
  // After its last point a map keeps its value.
  const QPointF last = points.last();
  // Leaves a tenth of room to the right for the flat end: a last point at 3000 gives 3300, while
  // one at 0 still gives an axis up to 1000 on the first two tabs.
  const double end = std::max(last.x() * 1.1, map_type <= BrakeMap ? 1000.0 : 5.0);
  picGraph->xAxis = {.title = map_type == BrakeTimeMap ? "t" : LangText(texts::Rpm), .to = end};
  picGraph->yAxis = {.title = map.unit, .to = 1};
  picGraph->Show(
      {{.points = {last, {end, last.y()}}}, {.points = points, .style = Plot::Dots, .marked = grd->Row() - 1}});
}

// --- Bases and switches ----------------------------------------------------------------------------------------------

void frmPIDmap::StoreBase(int tab) const {
  // The engine works with the first copy at once; the second is what Load reads back for this
  // dyno.
  RecCtrl(tab == GainMap ? CTRL_base_Kp : CTRL_base_Brk, bases[tab]);
  SaveSettingValue(settingsOwner, ProfileSection(), baseSettings[tab], PlainNumber(bases[tab]));
}

void frmPIDmap::UpdateBase(MapTab tab, float value) {
  // The range check of at() throws for a map without a base before anything is stored.
  bases.at(tab) = value;
  StoreBase(tab);
  ShowMap();
}

void frmPIDmap::EditBase(float value) {
  if (map_type > BrakeMap) return;
  UpdateBase(MapTab(map_type), value);
  // The base Kp is also the unit's own Kp, so it is sent there and shown in the monitor. The brake
  // base stays within the engine's settings.
  if (map_type != GainMap) return;
  int key = CMD_KP;
  SetUnitParameter(key, value);
  if (auto* monitor = Loaded<frmPIDMonitor>()) monitor->UpdateSettings(key, value);
}

void frmPIDmap::EnableMap(int tab) {
  if (cargando) return;
  if (tab == BrakeMap || tab == BrakeTimeMap) {  // both drive the brake
    const Loading loading(this);
    // Only one of the two can be on: ticking Brake Time unticks Brake Map. Loading keeps this
    // change from calling EnableMap again.
    chkEnable[tab == BrakeMap ? BrakeTimeMap : BrakeMap]->setChecked(false);
  }
  // All the maps are written, not just the one clicked, because the other brake map may have been
  // switched off above.
  for (int map = 0; map < MapCount; ++map) {
    const int on = chkEnable[map]->isChecked();
    RecCtrl(controllerMaps[map].enableItem, float(on));
    SaveSettingValue(settingsOwner, ProfileSection(), controllerMaps[map].enableSetting, on);
  }
  SaveSettingValue(settingsOwner, ProfileSection(), "Cell_FF_enable", int(chkCellFFEnable->isChecked()));
  if (tab <= BrakeMap && chkEnable[tab]->isChecked()) StoreBase(tab);  // what is shown is what works
  RefreshMapButtons();
  OfferAvailableChannels();
  // Comes after the enable flag has been cleared, so the engine's map is already off when the
  // operator's Kp goes out.
  if (tab == GainMap && !chkEnable[tab]->isChecked()) SendPlainValue(CMD_KP);
}

}  // namespace app
