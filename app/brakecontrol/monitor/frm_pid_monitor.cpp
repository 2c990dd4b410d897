/*
 * Builds the monitor window and runs its life: the constructor lays out boxes, tabs and graphs,
 * Load fills them from the settings and the engine, and Unload stops the brake test and stores the
 * layout. ShowUnit brings the window into line with the unit; its part FitToUnit, which settles
 * what can be set, also runs at each activation. Page keys and wheel both end in StepFocusedField,
 * so the rules for a step are in one place. Building the pages also fills the map behind Field,
 * which therefore works only after the content has been made.
 */
#include "app/brakecontrol/monitor/frm_pid_monitor.h"

#include "app/brakecontrol/brakecontrol.h"
#include "app/brakecontrol/live_boxes.h"
#include "app/configwindows/configwindows.h"
#include "app/devices/devices.h"
#include "app/gauges/gauges.h"
#include "platform/forms/final_size.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

// Settings are read as text. The fallback is text too and goes through the same conversion, so a
// missing entry counts as 0 unless the caller names another value.
static int MonitorSetting(const char* section, const char* key, const char* fallback = "0") {
  return ToInteger(TextValue(GetSettingValue(settingsOwner, section, key, fallback)));
}

static void SaveMonitorSwitch(const char* key, int value) {
  SaveSettingValue(settingsOwner, "frmPIDMonitor", key, value);
}

frmPIDMonitor::frmPIDMonitor()
    : ProgramWindow("frmPIDMonitor", "PID Monitor", 272, Translated | NumericKeys | EscCloses) {
  const Loading loading(this);
  BuildPopupMenu();
  const auto hookWheel = [this] {
    // Unhooking first keeps a repeated call from hooking the window twice. The choice is stored
    // only when cargando is not set, so that restoring the switch does not write it back.
    UnhookMouseWheel(this);
    if (chkMouseWheel->isChecked()) HookMouseWheel(this, std::bind_front(&frmPIDMonitor::mousewheel, this));
    if (!cargando) SaveSettingValue(settingsOwner, "PID", "mouse_wheel", int(chkMouseWheel->isChecked()));
  };
  const auto askVersion = [this] {
    // The old text goes first, so that the button does not show a former version while the answer
    // is awaited.
    UnitVersionText.clear();
    UnitTextsChanged();
    TellUnit('S');
    TellUnit('V');
    if (ConnectionState == LINK_RUNNING) TellUnit('R');  // or the graphs would stand still from here on
  };
  // clang-format off
  Content(Column{
      BoxRow("fraTopGauges", "gauge_top", "gauges", {CH_BRAKE1, CH_BRAKE2, CH_TORQUE, CH_POWER, CH_LAMBDA1, CH_LCELL1, CH_LCELL2}),
      Row{stab = Tabs("stab", {{"PID Test", {}, Column{ScrollPanel("pageTest", TestPage())}},
                               {"Advanced", {}, Column{ScrollPanel("pageAdvanced", AdvancedPage())}},
                               {"VRX", {}, Column{ScrollPanel("pageSupplies", SuppliesPage())}},
                               {"Road && TQ", {}, Column{ScrollPanel("pageRoad", RoadPage())}}}),
          Column{Graphs(),
                 Row{chkMouseWheel = Check("chkMouseWheel", "Mouse Wheel Control", 510, hookWheel),
                     Spring,
                     picMetrics = Label("picMetrics", "", Hidden),
                     lblPeriod = Label("lblPeriod", "", Hidden, RightAligned, Chars{8}, Tip{"Mean time between two refreshes"}),
                     lbTtime = Label("lbTtime", "", Hidden, RightAligned, Chars{7}, Tip{"Duration of the last refresh"}),
                     lblFW_ver = Named(new QToolButton, "lblFW_ver", Tip{"Firmware Version"}, askVersion),
                     IconButton("cmdPopup", "tools", Tip{"Options of the graphs"}, [this] { OpenPopupMenu(nullptr); })}}},
  });
  // clang-format on
  lblFW_ver->setAutoRaise(true);
  optSteps.chosen = [](int index) { StepListMode = int16_t(index); };
  // This must follow Content: the pages create the fields, and Field throws for a key that none of
  // them has made.
  Field(CMD_CONFIG_ID)->setReadOnly(true);
  // Lists and number fields pass their events through eventFilter, which decides who gets the
  // wheel.
  for (QWidget* list : findChildren<QComboBox*>()) list->installEventFilter(this);
  for (const auto& field : fields) field.second->installEventFilter(this);
  setContextMenuPolicy(Qt::CustomContextMenu);
  connect(this, &QWidget::customContextMenuRequested, this, [this] { OpenPopupMenu(nullptr); });
  resize(1350, 700);
}

void frmPIDMonitor::BuildPopupMenu() {
  const auto recall = [this] {
    RefreshOutputDisplays();
    RequestUnitConfig();
    Field(CMD_RPM_INCREMENT)->Show(Config.PidRpmStep);
  };
  // A menu entry with a mark, which the operator's click stores. An echo may move the mark too, and stores nothing.
  const auto toggle = [this](const char* name, const char* caption, const char* key, void (frmPIDMonitor::*apply)()) {
    QAction* entry = Entry(name, caption, Checkable);
    // A click or a call of trigger() emits this signal, setChecked does not. LoadSwitches and an
    // echo can therefore set the mark without storing it or running apply.
    connect(entry, &QAction::triggered, this, [this, key, apply](bool on) {
      SaveMonitorSwitch(key, on);
      (this->*apply)();
    });
    return entry;
  };
  // The three entries behave as one choice: ChooseScrollSpeed marks the chosen one and clears the
  // others.
  const auto speed = [this](int index, const char* caption) {
    return mnSpeed[index] = Entry(At("mnSpeed", index), caption, Checkable, [this, index] {
             ChooseScrollSpeed(index);
             SaveMonitorSwitch("scroller_speed", index);
           });
  };
  // clang-format off
  mnPopup = PopupMenu(this, "mnPopup", {
      Entry("mnRecall", "Recall Config from QVx", recall),
      Entry("mnClearGraphs", "Clear Graphs", [this] { ClearGraphs(); }),
      Separator,
      mnDisableAWDgraphs = toggle("mnDisableAWDgraphs", "Disable AWD graphs", "disable_awd_graphs", &frmPIDMonitor::ConfigureGraphs),
      mnSplit = toggle("mnSplit", "Split Graphs", "split_pid_monitor", &frmPIDMonitor::ApplySplit),
      Menu("mnUpdateSpeed", "Scroll Update Speed", {}, {speed(0, "Fast"), speed(1, "Medium"), speed(2, "Slow")}),
      mnEnableFifo = toggle("mnEnableFifo", "Enable Buffers", "enable_fifo", &frmPIDMonitor::ApplyFifoSetting),
      Separator,
      mnShowAdvanced = Entry("mnShowAdvanced", "Show Advanced Options", Checkable, [this] { ShowAdvancedOptions(); }),
      mnProperties = Entry("mnProperties", "Properties", 82, [this] { if (PopupGauge) ShowGaugeProperties(PopupGauge); }),
  });
  // clang-format on
}

// Null means that the menu was not opened on a graph; Properties is then disabled. The pointer is
// guarded, so it turns null if the graph is destroyed while the menu is open.
void frmPIDMonitor::OpenPopupMenu(Gauge* graph) {
  PopupGauge = graph;
  mnProperties->setEnabled(graph);
  ShowPopupMenu(mnPopup);
}

void frmPIDMonitor::ChooseScrollSpeed(int speed) {
  ScrollSpeed = speed;
  for (int i = 0; i < int(mnSpeed.size()); ++i) mnSpeed[i]->setChecked(i == speed);
}

void frmPIDMonitor::LoadSwitches() {
  optSteps.Index(StepListMode);
  Field(CMD_PID_TARGET2)->setVisible(MonitorSetting("PID", "show_rpm2") != 0);
  chkMouseWheel->setChecked(MonitorSetting("PID", "mouse_wheel") != 0);
  mnSplit->setChecked(MonitorSetting("frmPIDMonitor", "split_pid_monitor") != 0);
  mnDisableAWDgraphs->setChecked(MonitorSetting("frmPIDMonitor", "disable_awd_graphs") != 0);
  mnEnableFifo->setChecked(MonitorSetting("frmPIDMonitor", "enable_fifo") == 1);
  // Without a stored speed the middle one, 1, is taken.
  ChooseScrollSpeed(MonitorSetting("frmPIDMonitor", "scroller_speed", "1"));
  chkEnableRmeas->setChecked(RecCtrl(CTRL_ENABLE_R_MEAS) != 0);
  // The list ends with the fixed ratio. A stored mode beyond it has no entry, so the list is left
  // as it is.
  if (RecCtrlInt(CTRL_RatioMode) <= RM_FIXED_RATIO) cmbRatioMode->setCurrentIndex(RecCtrlInt(CTRL_RatioMode));
}

void frmPIDMonitor::Load() {
  {
    // The block ends the loading state before the window is placed and sized.
    const Loading loading(this);
    stab->setTabVisible(AdvancedTab, false);
    LoadSwitches();
    LoadGaugeSettings();
    // No button belongs to -1, so no mode is marked until the unit reports one.
    SelectMode(-1);
    Field(CMD_RPM_INCREMENT)->Show(Config.PidRpmStep);
    ShowField(*ControllerFieldOf(CMD_RATIO), RecCtrl(CTRL_fixed_ratio));
    DecideOnLiveData();
    UnitChanged();
    SetRatioEnabled(RatioUpdate::ShownAgain);
  }
  Resizer.Init(this);
  if (allow_resize_controls) Resizer.LoadControls();
  RestoreWindowPlacement(this);
  // The tabs take their width from the controls, so this comes after LoadControls, which may have
  // changed their sizes.
  LayoutBesideTabs();
  ApplySplit();
  ApplyFifoSetting();
  UpdatePidMapButton();
}

void frmPIDMonitor::Activate() {
  FitToUnit();
}

void frmPIDMonitor::Unload() {
  // The test ends before anything else is taken down, so that the brakes do not stay on behind a
  // closed window.
  pulseTest.Stop();
  SaveGaugeSettings();
  SaveWindowPlacement(this);
  if (allow_resize_controls) Resizer.SaveControls();
  // The hook holds a plain pointer to this window and must not outlive it.
  UnhookMouseWheel(this);
  DecideOnLiveData();
}

// Gauges are bound to the live values only while a unit is there, and the model decides what can be set.
void frmPIDMonitor::UnitChanged() {
  ShowUnit();
  ApplyAllUnitParameters(true);
}

void frmPIDMonitor::ShowUnit() {
  const Loading loading(this);
  FillDriveModeCombo(cmdAWDmode);
  // This comes before the colouring, because ColourField reads whether a field is enabled and
  // whether it is read-only.
  FitToUnit();
  for (const auto& field : fields) ColourField(field.first);
  ShowOptionWord();
  ShowOptionWord2();
  for (const ValueBox& box : boxes) BindValueBox(box.gauge);
  ConfigureGraphs();
  UpdateChannels(true);
}

void frmPIDMonitor::FitToUnit() {
  // The comparison relies on the order of the device codes: every model from DEVICE_QV5 upwards
  // counts as having two axles.
  const bool hasTwoAxles = UnitModel() >= DEVICE_QV5;
  stab->setTabVisible(RoadTab, RecCtrlInt(CTRL_has_LPC) != 0);
  cmdAWDmode->setEnabled(hasTwoAxles);
  Field(CMD_AWD_KP)->setEnabled(hasTwoAxles);
  Field(CMD_APPROX)->setEnabled(UnitModel() > DEVICE_QV5);  // the others get 0 at each connection
  for (const char* name : {"lblAWD_KP_LR", "txtAWD_KP_LR", "lblAWD_TI_LR", "txtAWD_TI_LR"}) {
    Find(name)->setVisible(FourHubUnit);
  }
  RearAxleEnable();
  UpdatePrescalerLock();
  UpdateTDstatus();
  UnitTextsChanged();
}

void frmPIDMonitor::UnitTextsChanged() {
  // Qt takes a single ampersand in a button's text for a shortcut mark; doubled, it is shown as a
  // character.
  lblFW_ver->setText(QString(UnitVersionText).replace('&', "&&"));
  // An empty text or dashes mean that the type is not known; the caption then stays as it was.
  if (!UnitPidTypeText.isEmpty() && UnitPidTypeText != "---") lblTI->setText(UnitPidTypeText);
}

// --- Size ------------------------------------------------------------------------------------------------------------

void frmPIDMonitor::Resize() {
  // The scaling is left to the timer, so that it does not run with every size event while the
  // window is being dragged.
  if (allow_resize_controls) tmrResize.start();
}

void frmPIDMonitor::ScaleControls() {
  // Stopping the timer makes it act once, and drops a pending run when the scaling was asked for
  // by key.
  tmrResize.stop();
  Resizer.resize(false);
  LayoutBesideTabs();
}

// The tabs are as wide as their widest page; all the rest belongs to the graphs.
void frmPIDMonitor::LayoutBesideTabs() {
  int widest = 0;
  for (const QScrollArea* page : stab->findChildren<QScrollArea*>()) {
    page->parentWidget()->layout()->setContentsMargins({});
    TakeFinalSize(page->widget());  // its controls may just have grown
    widest = std::max(widest, page->widget()->sizeHint().width());
  }
  // Room for a scroll bar is kept even when none is shown: a widest page of 400 and a bar of 16
  // give 422.
  stab->setFixedWidth(widest + style()->pixelMetric(QStyle::PM_ScrollBarExtent) + 6);
}

// --- For the technician ----------------------------------------------------------------------------------------------

void frmPIDMonitor::ShowAdvancedOptions() {
  const bool on = mnShowAdvanced->isChecked();
  stab->setTabVisible(AdvancedTab, on);
  if (on) stab->setCurrentIndex(AdvancedTab);
  lblPeriod->setVisible(on);
  lbTtime->setVisible(on);
  ShowPIDConfiguration();
  ShowHubMonitor();
}

void frmPIDMonitor::ShowMetrics() {
  const auto reading = [this](int id) { return NumberOrDash(picRPM->GetM(id), 1); };
  picMetrics->setText(QString("IN: %1\nOUT: %2\nFIFO: %3").arg(reading(0), reading(1), reading(2)));
}

// --- Keys and wheel --------------------------------------------------------------------------------------------------

void frmPIDMonitor::KeyDown(int& key, int shift) {
  // HandleRemoteKey gets the key by reference and may change it. Ctrl+F1 is recognised by the key
  // as pressed, the other keys by what is left of it.
  const int pressed = key;
  const QPointer<frmPIDMonitor> self = this;
  HandleRemoteKey(key, shift, true, false);
  // The remote key may have closed the window; its members must not be touched then.
  if (!self || !IsLoaded()) return;

  if (pressed == keys::F1 && shift == keys::WithCtrl) {
    key = 0;
    picMetrics->setVisible(picMetrics->isHidden());
    Give(picMetrics, FontSize{24});
    // The timer runs only while the readings are shown. isHidden tells what was asked for,
    // whatever the state of the parent window.
    picMetrics->isHidden() ? timer20.stop() : timer20.start();
    mnShowAdvanced->trigger();
  } else if (key == 'R' && shift == keys::WithCtrl && allow_resize_controls) {
    ScaleControls();
  } else if (key == keys::PageUp || key == keys::PageDown) {
    // Page Down raises the value, unless InvertPgUp is set; then Page Up does.
    const bool raises = (key == keys::PageDown) != (Config.InvertPgUp != 0);
    if (const ControllerField* field = FieldAt(focusWidget())) StepFocusedField(*field, raises ? 1 : -1, true);
    key = 0;  // a list would jump to another drive mode
  }
}

void frmPIDMonitor::KeyUp(int& key, int shift) {
  HandleRelayKey(key, shift);
}

// The position is in screen coordinates. The control under the pointer takes the focus first; a
// list gets no more than that, since FieldAt finds no field for it. Turning upwards raises the
// value, whatever InvertPgUp says.
void frmPIDMonitor::mousewheel(int, int rotation, int x, int y) {
  QWidget* control = childAt(mapFromGlobal(QPoint(x, y)));
  const bool takesFocus = qobject_cast<QLineEdit*>(control) || qobject_cast<QComboBox*>(control);
  if (!takesFocus || !control->isEnabled()) return;
  control->setFocus();
  const ControllerField* field = FieldAt(control);
  if (field && rotation != 0) StepFocusedField(*field, rotation > 0 ? 1 : -1, false);
}

// The mouse wheel steps fields: it changes no list, and does not scroll the page under a field.
bool frmPIDMonitor::eventFilter(QObject* control, QEvent* event) {
  if (event->type() != QEvent::Wheel) return ProgramWindow::eventFilter(control, event);
  // True swallows the event. Over a number field with the wheel control switched off it goes on,
  // and the page can scroll.
  return qobject_cast<QComboBox*>(control) || chkMouseWheel->isChecked();
}

// --- The countdown of a steady test ----------------------------------------------------------------------------------

// An outside source gives its channels their names and units.
void frmPIDMonitor::ChannelListChanged() {
  for (const ValueBox& box : boxes) {
    // Channels below CH_OBD_BASE do not depend on the outside source and keep their binding.
    if (box.gauge->Key() >= CH_OBD_BASE) BindValueBox(box.gauge);
  }
}

void frmPIDMonitor::ShowSteadyTimer(int seconds) {
  BackColour(txtSteadyTimer, 0);
  ForeColour(txtSteadyTimer, monitor_colours::green);
  Give(txtSteadyTimer, FontSize{18});
  txtSteadyTimer->setText(QString::number(seconds));
  txtSteadyTimer->show();
}

// Takes one off per call and returns false once the display already stood at 0. From 2 the calls
// show 1 and 0 with true, and the third turns the box green and returns false.
bool frmPIDMonitor::CountDownSteadyTimer() {
  const int left = ValToInteger(txtSteadyTimer->text());
  if (left >= 1) return txtSteadyTimer->setText(QString::number(left - 1)), true;
  BackColour(txtSteadyTimer, monitor_colours::green);
  ForeColour(txtSteadyTimer, 0);
  return false;
}

}  // namespace app
