#include "app/mainwindow/commands.h"

#include "app/channels/channels.h"
#include "app/configwindows/configwindows.h"
#include "app/corrections/corrections.h"
#include "app/mainwindow/frm_main.h"
#include "app/mainwindow/frm_scales.h"
#include "app/runcontrol/runcontrol.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "platform/places.h"
#include "shared/bench.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

constexpr int kilowatt = 1;  // in Bench.unit_hp

// --- When a command is there, and when it can be used ----------------------------------------------------------------

static bool IsTechnician() {
  return Config.UserLevel > 1;
}
static bool HasController() {
  return RecCtrl(CTRL_last_qvx_device) > float(DEVICE_QV1);
}

struct Rule {
  const char* commands;  // menu entries and buttons by name
  enum { Shown, Usable } what;
  bool (*holds)();
};

// Without a rule a command is there, and can be used unless a test records.
static const Rule rules[] = {
    {"mnHistograma mnCalcLambda mnSlip mnFiltrar mnFiltrarAnalog mnAddCalcChannel mnImportTestSetup mnBorrar "
     "mnCompareChTests mnRemoveTest mnRemoveCh mnRemoveAll mnInvertLoadCells mnRecalculateRPM mnRemoveHiddenTests "
     "mnSavePic mnExportRawData mnExportHPsummary mnSendTestFile mnProperties mnShowHideAll mnRestoreBackup",
     Rule::Usable, HasTests},
    {"mnImportTestSetup", Rule::Usable, [] { return !RunHasBench(); }},
    {"mnRestoreBackup", Rule::Usable, [] { return HasBackup(EngineControl->TestSelCUR()); }},
    {"mnRelays mnPIDmonitor mnSequencer mnLoadCell mnOpenRemote", Rule::Usable, HasController},
    {"mnRoadSimul", Rule::Usable, [] { return !UnitConnected || RecCtrl(CTRL_has_brakes) != 0; }},
    {"mnLosses hp_engine", Rule::Usable, [] { return !Config.show_only_whp; }},
    {"mnDir folders", Rule::Usable, [] { return !Config.ManageFolders; }},
    {"mnShowGauges", Rule::Usable, [] { return Config.arrange != 0; }},

    {"mnPIDmonitor mnLoadCell cell", Rule::Shown, IsTechnician},
    {"mnThrottleConfig", Rule::Shown, [] { return Config.show_throttle != 0; }},
    {"mnStepper", Rule::Shown, [] { return Config.StepperEnabled != 0; }},
    {"mnSequencer", Rule::Shown, [] { return Config.Sequencer != 0; }},
    {"mnAverage", Rule::Shown, [] { return Config.Average != 0; }},
    {"mnAddCalcChannel mnRemoveCh", Rule::Shown, [] { return Config.Calculated != 0; }},
    {"mnDataSources", Rule::Shown, [] { return Config.enable_external_sources != 0; }},
    {"mnLossesConfig", Rule::Shown, [] { return Config.show_add_static_losses != 0; }},
    {"max", Rule::Shown, [] { return Config.enable_max_button != 0; }},
};

static bool Holds(const QString& command, int what) {
  static const auto byCommand = [] {
    QMultiHash<QString, const Rule*> found;
    for (const Rule& rule : rules) {
      for (const QString& name : QString(rule.commands).split(' ')) found.insert(name, &rule);
    }
    return found;
  }();
  const auto [first, end] = byCommand.equal_range(command);
  return std::all_of(first, end, [what](const Rule* rule) { return rule->what != what || rule->holds(); });
}

bool CanUseCommand(const QString& name) {
  // These serve the run itself, or only its view.
  static const QStringList always = {"run",          "mnRun",   "hp_engine", "mnLosses",
                                     "mnOpenRemote", "zoom_in", "zoom_out",  "max"};
  const bool isRecording = EngineRecords();
  return (!isRecording || always.contains(name)) && Holds(name, Rule::Usable);
}

void Commands::Update() {
  if (ProgramClosing || !EngineControl) return;
  const bool isRecording = EngineRecords();
  for (QAction* command : window.findChildren<QAction*>()) {
    const QString name = command->objectName();
    if (name.isEmpty() || command->isSeparator()) continue;
    // Lists of ports and files keep their own entries.
    if (!name.endsWith(')')) command->setVisible(Holds(name, Rule::Shown));
    command->setEnabled(CanUseCommand(name));
  }
  for (QMenu* menu : window.findChildren<QMenu*>()) {
    if (menu->parent() == window.pmLista) continue;  // of the channels, which are a matter of the view
    const QList<QAction*> entries = menu->actions();
    const bool hasEntry = std::any_of(entries.begin(), entries.end(),
                                      [](const QAction* entry) { return entry->isVisible() && !entry->isSeparator(); });
    menu->menuAction()->setVisible(hasEntry);
    menu->menuAction()->setEnabled(!isRecording);
  }
  window.cmbProfiles->setEnabled(!RunHasBench());
  window.fraRelay->setEnabled(HasController());
  TidySeparators();
  ShowStates();
}

// Between groups of buttons that are there.
void Commands::TidySeparators() {
  QAction* pending = nullptr;
  bool hasButton = false;
  for (QAction* button : window.tbr->actions()) {
    if (button->isSeparator()) {
      button->setVisible(false);
      if (hasButton) pending = button;
    } else if (button->isVisible()) {
      if (pending) pending->setVisible(true);
      pending = nullptr;
      hasButton = true;
    }
  }
}

void Commands::ShowStates() {
  const auto show = [this](const char* name, bool on) {
    if (auto* command = window.Find<QAction>(name)) command->setChecked(on);
  };
  const engine::QVView41& engine = *window.oGraphs;
  show("label", engine.LabelType());
  show("group_colors", engine.GroupChannelColors());
  show("hp", Bench.unit_hp == kilowatt);
  show("max", window.results.IsShown());
  show("dots", Config.show_peak_dots);
  show("mnHideNegative", engine.HideNegative());
  show("mnShowGauges", Config.gauge_box_visible);
  show("mnRelays", Config.PID_control_visible);
  show("mnInternal", Config.show_internal_channels);
  show("mnReconnect", Config.reconnect);
}

// --- Losses ----------------------------------------------------------------------------------------------------------

void Commands::UpdateLossesSetting() {
  // Settings may hold a method that the menu does not offer: it counts as off.
  if (window.oGraphs->AddLosses() != AL_ADD_LOSSES) window.oGraphs->AddLosses(AL_NOT_ADD);
  const bool isOn = window.oGraphs->AddLosses() == AL_ADD_LOSSES;
  window.Find<QAction>("mnLosses")->setChecked(isOn);
  if (auto* button = window.Find<QAction>("hp_engine")) {
    button->setChecked(isOn);
    button->setIcon(platform::Icon(isOn ? "hp_engine" : "hp_engine_unpress"));
  }
}

void Commands::ToggleLosses() {
  const bool isOn = window.oGraphs->AddLosses() != AL_ADD_LOSSES;
  window.oGraphs->AddLosses(isOn ? AL_ADD_LOSSES : AL_NOT_ADD);
  window.oGraphs->HideNegative(isOn);
  UpdateLossesSetting();
  ShowStates();
  window.tests.ActualizaGrid(false);
  ResetChartZoom();
}

void Commands::ToggleLossesFromToolbar() {
  ToggleLosses();
  window.oGraphs->GchKey(CH_ENGINE_HP, ch_visible, window.oGraphs->AddLosses());
  window.channels.LoadChannelListCtrl();
  window.oGraphs->Refresh();
}

// --- Toolbar ---------------------------------------------------------------------------------------------------------

QAction* Commands::AddButton(const char* key, int text, std::function<void()> action) {
  QAction* button = AddToolbarButton(window.tbr, key, {});
  platform::Give(button, action);
  tips.push_back({button, text, {}});
  return button;
}

// Does what an entry of the menus does.
QAction* Commands::AddButton(const char* key, int text, const char* entry) {
  auto* command = window.Find<QAction>(entry);
  QAction* button = AddButton(key, text, [command] { command->trigger(); });
  tips.back().keys = command->shortcut().toString();
  return button;
}

void Commands::BuildToolbar() {
  QToolBar* bar = window.tbr;
  bar->setIconSize({32, 32});
  const auto line = [bar] { bar->addSeparator(); };
  const auto pressed = [](QAction* button) { button->setCheckable(true); };

  AddButton("new", 23, "mnRemoveAll");
  AddButton("open", 24, "mnAbrir");
  AddButton("folders", 25, "mnDir");
  AddButton("save", 235, "mnGuardarComo");
  line();
  AddButton("run", 34, "mnRun");
  AddButton("gauge", 35, "mnRatio");
  line();
  AddButton("zoom_in", 222, [this] { window.chart.ZoomIn(); });
  AddButton("zoom_out", 223, [this] { window.chart.ZoomOut(); });
  line();
  AddButton("recalculate", 182, [this] { window.UpdateAll(HPC_ALL, -1); });
  pressed(MainWindow.cut = AddButton("cut", 0, [this] { window.chart.ToggleCutTool(); }));
  line();
  AddButton("preview", 130, "mnPreview");
  AddButton("print", 129, "mnImprimir");
  line();
  AddButton("tools", 47, "mnConfiguracion");
  AddButton("channels", 52, "mnConfigurarCanales");
  AddButton("cell", 270, "mnLoadCell");
  AddButton("alarms", 359, "mnAlarms");
  pressed(AddButton("label", 275, [this] {
    window.oGraphs->LabelType(window.oGraphs->LabelType() + 1);
    ShowStates();
  }));
  AddButton("arrange", 0, [this] {
    Config.arrange = !Config.arrange;
    StoreSetting("main/arrange");
    window.LayoutMainWindow();
    Update();
  });
  pressed(AddButton("group_colors", 549, [this] { window.chart.ToggleGroupColours(); }));
  line();
  MainWindow.manual = AddButton("manual", 122, ShowScales);
  MainWindow.hp_average = AddButton("hp_average", 216, ShowAverageRanges);
  pressed(AddButton("hp_engine", 45, [this] { ToggleLossesFromToolbar(); }));
  tips.back().keys = window.Find<QAction>("mnLosses")->shortcut().toString();
  pressed(AddButton("max", 0, [this] { window.results.showResults(); }));
  pressed(MainWindow.hp = AddButton("hp", 0, [this] {
            Bench.unit_hp = Bench.unit_hp == kilowatt ? 0 : kilowatt;
            ChangeUnits();
            UpdatePowerUnitButton();
            window.UpdateAll(HPC_NONE, -1);
            ShowStates();
          }));
  pressed(AddButton("dots", 0, [this] { window.chart.CyclePeakValues(); }));
  line();
  QAction* about = AddButton("logo", 55, "mnAcerca");
  if (platform::ProgramName().compare("Torvane", Qt::CaseInsensitive) != 0) about->setIcon(platform::Icon("gestion"));
}

void Commands::SetToolbarTexts() {
  static const QHash<QString, QString> words = {{"cut", "Cut off the End of the Test; with Shift, its Start"},
                                                {"arrange", "Arrange the Panels"},
                                                {"max", "Show Results"},
                                                {"hp", "Power in HP or kW"},
                                                {"dots", "Show Peak Values"}};
  // Those that stand in no menu; hot_keys.cpp answers them.
  static const QHash<QString, QString> hotKeys = {{"zoom_in", "Num +"},       {"zoom_out", "Num -"},
                                                  {"recalculate", "Ctrl+F5"}, {"print", "F12"},
                                                  {"cell", "Ctrl+Shift+Z"},   {"max", "Ctrl+F6"}};
  for (const ToolTip& tip : tips) {
    const QString name = tip.button->objectName(), keys = hotKeys.value(name, tip.keys);
    const QString text = tip.text ? LangText(tip.text) : words.value(name);
    tip.button->setToolTip(keys.isEmpty() ? text : text + " (" + keys + ')');
  }
  QTabBar* optX = window.optX;
  const QString names[] = {(LangText(texts::AxisPrefix) + ' ' + LangText(texts::Time)).trimmed(), LangText(texts::Kmh),
                           LangText(texts::EngineRpm)};
  for (int i = 0; i < 3; ++i) {
    if (i == optX->count()) optX->addTab({});
    optX->setTabText(i, names[i]);
  }
  QString comments = GetSettingValue(settingsOwner, "enables", "enable_4th_tab", {});
  if (comments.isEmpty()) SaveSettingValue(settingsOwner, "enables", "enable_4th_tab", comments = "0");
  if (TextValue(comments) != 0 && optX->count() == 3) optX->addTab(LangText(texts::Comments));
}

}  // namespace app
