// The value boxes and the graphs of the monitor.
#include "app/brakecontrol/live_boxes.h"
#include "app/brakecontrol/monitor/frm_pid_monitor.h"
#include "app/gauges/gauges.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"

namespace app {

using namespace platform;
using namespace shared;
using gauge::Dialix41;

static constexpr int graphSlots = 6;
static constexpr const char* gaugeSection = "frmPIDmonitor";

// Shows as many of its boxes as it has room for.
class ValueBoxRow : public QWidget {
 public:
  ValueBoxRow() {
    setFixedHeight(80);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  }

 protected:
  void resizeEvent(QResizeEvent*) override {
    int left = 0;
    for (Dialix41* box : findChildren<Dialix41*>()) {
      box->move(left, 0);
      left += box->width();
      box->setVisible(left <= width());
    }
  }
};

QWidget* frmPIDMonitor::BoxRow(const char* rowName, const char* boxName, const char* setting, std::vector<int> keys) {
  QWidget* row = Named(new ValueBoxRow, rowName);
  for (int i = 0; i <= 15; ++i) {
    if (i == int(keys.size())) continue;  // stored layouts have no box of this number
    Gauge* box = NewValueBox(At(boxName, i), "Spare", i < int(keys.size()) ? keys[i] : 0);
    box->setParent(row);
    box->setContextMenuPolicy(Qt::PreventContextMenu);
    connect(box, &Gauge::DblClick, this, [box] { ShowGaugeProperties(box); });
    connect(box, &Gauge::MouseDown, this, [box](int button) {
      if (button == Qt::RightButton) ShowGaugeProperties(box);
    });
    boxes.push_back({box, setting + QString::number(i)});
  }
  return row;
}

Dialix41* frmPIDMonitor::NewGraph(const char* name) {
  Gauge* graph = Named(new Gauge, name);
  graph->DoNotMove(1);
  graph->Type(gauge::E_SCROLLER);
  graph->Style(gauge::GS_BLACK);
  graph->setMinimumSize(160, 100);
  graph->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
  graph->setFocusPolicy(Qt::NoFocus);
  graph->setContextMenuPolicy(Qt::PreventContextMenu);
  connect(graph, &Gauge::DblClick, this, [graph] { ShowGaugeProperties(graph); });
  // Later, when the gauge has done with the press: the window may close while a question is open.
  connect(
      graph, &Gauge::MouseDown, this, [this, graph](int button, int, int x) { GraphPressed(graph, button, x); },
      Qt::QueuedConnection);
  return graph;
}

static Layout Shared(const Layout& box, std::initializer_list<int> shares) {
  for (int i = 0; const int share : shares) static_cast<QBoxLayout*>(box.layout)->setStretch(i++, share);
  box.layout->setAlignment({});
  return box;
}

Layout frmPIDMonitor::Graphs() {
  const std::vector<int> keys = {CH_CALC_RPM, CH_PID_REF, CH_ENGINE, CH_ROLLER1, CH_ROLLER2, CH_ROLLER2, CH_ROLLER2};
  return Shared(Column{Shared(Row{picControl = NewGraph("picControl"), picCell = NewGraph("picCell")}, {66, 34}),
                       BoxRow("fraGauges", "gauge_mid", "gauge_mid", keys),
                       Shared(Row{picRPM = NewGraph("picRPM"), picAWD = NewGraph("picAWD")}, {66, 34})},
                {2, 0, 3});
}

// --- Channels and scales ---------------------------------------------------------------------------------------------

// FFFF is -1, which is no channel.
static int StoredGaugeKey(const QString& text) {
  return std::clamp<int>(int16_t(HexToLong(text)), 0, 255);
}

void frmPIDMonitor::LoadGaugeSettings() {
  for (const ValueBox& box : boxes) {
    box.gauge->Key(StoredGaugeKey(GetSettingValue(settingsOwner, gaugeSection, box.setting, HexKey(box.gauge->Key()))));
  }
  for (Gauge* graph : AllGraphs()) {
    QString keys = Settings().Get(settingsOwner, gaugeSection, graph->objectName(), "0");
    for (int slot = 0; slot < graphSlots; ++slot) graph->Keys(slot, StoredGaugeKey(PopToken(keys, ';')));
  }
}

void frmPIDMonitor::SaveGaugeSettings() const {
  for (const ValueBox& box : boxes)
    SaveSettingValue(settingsOwner, gaugeSection, box.setting, HexKey(box.gauge->Key()));
  for (const Gauge* graph : AllGraphs()) {
    QString keys;
    for (int slot = 0; slot < graphSlots; ++slot) keys += HexKey(graph->Keys(slot)) + ';';
    Settings().Set(settingsOwner, gaugeSection, graph->objectName(), keys);
  }
}

static void TakeChannelColour(Dialix41* gauge, int slot) {
  const int key = gauge->Keys(slot);
  if (key <= 0 || EngineControl->FindGch(key) < 0) return;
  gauge->GraphColour(slot, EngineControl->GchKey(key, ch_color).toUInt());
}

void frmPIDMonitor::UpdateColors() {
  for (Gauge* graph : AllGraphs()) {
    for (int slot = 0; slot < graphSlots; ++slot) TakeChannelColour(graph, slot);
  }
  for (const ValueBox& box : boxes) TakeChannelColour(box.gauge, 0);
}

void frmPIDMonitor::ConfigureGraphs() {
  Config.max_engine_rpm = Config.max_engine_rpm < 1000 ? 12000 : std::min(Config.max_engine_rpm, 30000);
  // The slots after those named keep the channels that the operator gave them.
  const auto configure = [](Gauge* graph, const std::vector<int>& keys, float least, float most) {
    for (int slot = 0; slot < graphSlots; ++slot) {
      BindGaugeChannel(graph, slot, slot < int(keys.size()) ? keys[slot] : graph->Keys(slot));
    }
    graph->Caption(EngineControl->GchKey(keys[0], ch_name).toString());
    graph->Units(EngineControl->GchKey(keys[0], ch_unit).toString());
    graph->Min(least);
    graph->Max(most);
    graph->ShowNumber(0, 0);
    graph->enabled(true);
  };
  const bool oneAxle = mnDisableAWDgraphs->isChecked();
  const auto ofTwoAxles = [oneAxle](int key, int otherwise = 0) { return oneAxle ? otherwise : key; };
  configure(picControl, {CH_BRAKE1, ofTwoAxles(CH_BRAKE2, -1), ofTwoAxles(CH_HID_THR, -1), CH_BRAKE3, CH_BRAKE4}, 0,
            Config.max_brake_pct);
  configure(picRPM, {CH_PID_REF, CH_CALC_RPM, CH_ENGINE, ofTwoAxles(CH_ROLLER1), ofTwoAxles(CH_ROLLER2)}, 0,
            float(Config.max_engine_rpm));
  configure(picCell, {CH_LCELL1, ofTwoAxles(CH_LCELL2)}, -Config.max_load_cell, Config.max_load_cell);
  configure(picAWD, {CH_ROLLER_DIF}, -Config.max_awd_sync, Config.max_awd_sync);
  picRPM->Caption("PID");
  UpdateColors();
}

// A gauge clears its traces only when its kind changes, and then forgets its channels too.
void frmPIDMonitor::ClearGraphs() {
  for (Gauge* graph : AllGraphs()) {
    std::array<int, graphSlots> keys;
    for (int slot = 0; slot < graphSlots; ++slot) keys[slot] = graph->Keys(slot);
    graph->Type(gauge::E_NUMBER);
    graph->Type(gauge::E_SCROLLER);
    graph->Style(gauge::GS_BLACK);
    for (int slot = 0; slot < graphSlots; ++slot) graph->Keys(slot, keys[slot]);
  }
  ConfigureGraphs();
  ApplyFifoSetting();
}

void frmPIDMonitor::ApplyFifoSetting() {
  for (Gauge* graph : AllGraphs()) graph->EnableFifo(mnEnableFifo->isChecked());
}

void frmPIDMonitor::ApplySplit() {
  picCell->setVisible(mnSplit->isChecked());
  picAWD->setVisible(mnSplit->isChecked());
}

void frmPIDMonitor::GraphPressed(Gauge* graph, int button, int x) {
  constexpr int scaleStrip = 50;  // pixels
  const bool goesOn = graph == picCell;
  if (x < scaleStrip && !(AskFullScale(graph) && goesOn)) return;
  if (button == Qt::RightButton) OpenPopupMenu(graph);
}

// False when nothing was changed, or the window is gone.
bool frmPIDMonitor::AskFullScale(Gauge* graph) {
  const QPointer<frmPIDMonitor> self = this;
  double answer = 0;
  const auto ask = [&answer](const QString& prompt, const QString& title, double now) {
    answer = std::clamp(ParseDecimal(AskText(prompt, title, PlainNumber(now)).value_or("")), -1e6, 1e6);
    return answer != 0;
  };
  if (graph == picRPM) {
    if (ask(LangText(texts::AskMaximum), "Max Engine RPM", Config.max_engine_rpm))
      Config.max_engine_rpm = ToLong(answer);
  } else if (graph == picControl) {
    if (ask("Enter new Max Brake %", "Max Brake %", Config.max_brake_pct))
      Config.max_brake_pct = float(std::max(answer, 10.0));
  } else if (graph == picCell) {
    if (ask("Enter new Max Load Cell", "Max Load Cell", Config.max_load_cell)) Config.max_load_cell = float(answer);
  } else {
    if (ask(LangText(texts::AskMaximum), "Max AWD sync", Config.max_awd_sync))
      Config.max_awd_sync = ToInteger(std::max(answer, 30.0));
  }
  if (answer == 0 || !self || !IsLoaded()) return false;
  ConfigureGraphs();
  return true;
}

// --- Every data frame ------------------------------------------------------------------------------------------------

void frmPIDMonitor::SupplyDerivedChannels() {
  engine::QVView41& engine = *EngineControl;
  if (!Config.AvailableChannelKeys.contains(char(CH_CALC_RPM))) {
    engine.ChValue(CH_CALC_RPM, engine.ChValue(CH_ROLLER_M) * RecCtrl(CTRL_fixed_ratio));
    if (const int channel = engine.FindGch(CH_CALC_RPM); channel >= 0) engine.Gch(channel, ch_available, AVAIL_HW);
  }
  const float meanBrake = (engine.ChValue(CH_BRAKE1) + engine.ChValue(CH_BRAKE2)) / 2;
  engine.ChValue(CH_HID_THR, mnDisableAWDgraphs->isChecked() ? meanBrake : 0);
}

// Slot 0 comes last: it makes the graph move.
static void FeedGraph(Dialix41* graph) {
  if (Config.gauges_self_update || graph->isHidden()) return;
  for (int slot = graphSlots - 1; slot >= 0; --slot) {
    graph->Value(slot, graph->Keys(slot) > 0 ? EngineControl->ChValue(graph->Keys(slot)) : 0);
  }
}

void frmPIDMonitor::UpdateChannels(bool force) {
  if (!force && FramesUntilRefresh-- >= 1) return;
  FramesUntilRefresh = ScrollSpeed;
  const auto milliseconds = [this] { return double(sinceRefresh.nsecsElapsed()) / 1e6; };
  if (sinceRefresh.isValid()) MeanRefreshPeriod = (MeanRefreshPeriod * 50 + milliseconds()) / 51;
  sinceRefresh.start();

  SupplyDerivedChannels();
  for (Gauge* graph : AllGraphs()) FeedGraph(graph);
  for (const ValueBox& box : boxes) UpdateValueBox(box.gauge);
  if (mnShowAdvanced->isChecked()) {
    lblPeriod->setText(FormatDecimals(MeanRefreshPeriod, 1) + " ms");
    lbTtime->setText(FormatDecimals(milliseconds(), 1) + " ms");
  }
  RefreshVrxTable();
}

}  // namespace app
