#include "app/gauges/frm_gauge.h"

#include "app/devices/devices.h"
#include "app/gauges/frm_box_properties.h"
#include "app/gauges/gauges.h"
#include "app/gauges/mdi_gauge.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

frmGauge::frmGauge() : Form("frmGauge") {
  const auto store = [this](const char* name, int16_t& setting, const QCheckBox* box) {
    setting = box->isChecked();
    if (!cargando) StoreSetting(name);
  };
  chkKeepVisible = Check("chkKeepVisible", "Keep Gauges visible", 504,
                         [this, store] { store("main/keep_gauges_open", Config.keep_gauges_open, chkKeepVisible); });
  chkAlwaysOnTop = Check("chkAlwaysOnTop", "Always On Top", 261, [this, store] {
    store("main/gauges_always_on_top", Config.gauges_always_on_top, chkAlwaysOnTop);
    if (Frame()) Frame()->Topmost(Config.gauges_always_on_top);
  });
  cmbOptions = Combo("cmbOptions");
  cmbOptions->setFocusPolicy(Qt::NoFocus);  // the page keys are the bench's
  connect(cmbOptions, &QComboBox::activated, this, &frmGauge::ChooseBoxOption);
  for (QWidget* control : std::initializer_list<QWidget*>{chkKeepVisible, chkAlwaysOnTop, cmbOptions}) {
    control->setParent(this);
  }
  for (QWidget* box : {chkKeepVisible, chkAlwaysOnTop}) box->setBackgroundRole(QPalette::Window);
  cmbOptions->hide();
  lblStatus = new DriveModeLabel(this);
  picRelays = new RelayPanel(this);
  MakeMenu();
  setFocusPolicy(Qt::ClickFocus);
  setMouseTracking(true);
  for (Timer* once : {&Timer2, &Timer3}) once->setSingleShot(true);
}

MDIgauge* frmGauge::Frame() const {
  return OpenWindow<MDIgauge>();
}

void frmGauge::Load() {
  mode = GaugeFrameMode.isEmpty() ? "gauges" : GaugeFrameMode;
  const Loading loading(this);
  chkKeepVisible->setChecked(Config.keep_gauges_open);
  chkAlwaysOnTop->setChecked(Config.gauges_always_on_top);
  TranslateForm(this);
  setWindowTitle(LangText(IsSetupMode() ? texts::Gauges : texts::Recording));
  for (QCheckBox* box : {chkKeepVisible, chkAlwaysOnTop}) box->setVisible(IsSetupMode());
  lblStatus->setFont(QFont("Arial", 30));
  mnBlockGauges->setChecked(TextValue(Settings().Get(settingsOwner, "frmGauge", "do_not_move")) > 0);

  LoadUserColours();
  MakePredefinedBoxes();
  wasPlaced = RestoreWindowPlacement(this, mode + '_');
  if (!wasPlaced && !HasStoredLayout(mode)) {
    LayOutFirstDashboard();
    SaveGaugeLayout();
  }
  LoadGaugeLayout(StoredLayout(mode));
  offersDefaults = ShownBoxes().empty();
  if (IsSetupMode()) {
    ApplyLiveTestInertias();
    EngineControl->Process(-1, -1);
  }
  ShowDriveMode(GetUnitParameter(CMD_DRIVE_MODE));
  Timer1.start();
  tmrKeep.start();
}

void frmGauge::Activate() {
  if (!EngineControl || ProgramClosing) return;
  if (std::exchange(offersDefaults, false)) {
    // Not in the middle of whatever has opened the window.
    Timer::singleShot(0, this, [self = QPointer(this)] {
      if (!self->IsLoaded() || !AskYesNo(LangText(texts::AskToShowDefaultGauges), MessageIcon::Question, "Controls"))
        return;
      if (self && self->IsLoaded()) self->ApplyDefaultBoxes();
    });
  }
  UpdateGaugeValues();
  ShowRelays(mnShowRelays->isChecked());
  ShowDriveMode(GetUnitParameter(CMD_DRIVE_MODE));
  if (ConnectionState <= LINK_CONNECTING) return;
  SetConnectionState(LINK_DECIDE);
  if (Config.StepperEnabled && !std::exchange(StepperHomed, true)) RecCtrl(CTRL_STP_do_homing, 1);
}

void frmGauge::Resize() {
  const QSize size = chkKeepVisible->sizeHint().expandedTo(chkAlwaysOnTop->sizeHint()) + QSize(4, 4);
  chkKeepVisible->setGeometry(QRect({width() - size.width(), 0}, size));
  chkAlwaysOnTop->setGeometry(chkKeepVisible->geometry().translated(0, size.height()));
  Timer2.start();
}

bool frmGauge::QueryUnload() {
  Timer1.stop();
  // What is still being typed there belongs to the layout.
  if (auto* properties = Loaded<frmBoxProperties>()) properties->close();
  if (isVisible()) SaveGaugeLayout();
  if (!IsSetupMode() && IsRecording() && !ProgramClosing) hooks::NextRunState(0);
  return true;
}

void frmGauge::Unload() {
  hooks::WarnOfHiddenGauges(false);
  if (!EngineControl || ProgramClosing) return;
  // Left armed, the next Start would record at once. But in this state the window makes way for the recording.
  if (RunState() != WM_START_PAUSE) hooks::CallOffRun(WM_MONITOR);
  DecideOnLiveData();
  if (MainWindow.window && !KeepUnitRunning) MainWindow.window->activateWindow();
}

void frmGauge::KeyDown(int& key, int shift) {
  const QPointer<frmGauge> self = this;
  if (key == keys::Escape && SequencerState.SequencerRunning) return hooks::HandleEscape(true);
  if (key == keys::Escape && !Config.keep_gauges_open) return Frame() ? CloseGaugeFrame() : void(close());
  if (key == keys::Escape && (EngineRecords() || RunState() > WM_RATIO)) return hooks::HandleEscape(true);
  if (key == keys::F5 && shift == 0 && !keys::IsRepeat()) hooks::NextRunState(0);
  if (!self || !IsLoaded()) return;
  const int pressed = key;
  HandleRemoteKey(key, shift);
  if (!self || !IsLoaded()) return;
  if (shift & keys::WithCtrl) {
    if (pressed == 'V') return RepeatLastBox();
    if (pressed != keys::Ctrl && Frame()) Frame()->FocusSetup();
  }
  if (shift & keys::WithShift && (pressed == keys::Add || pressed == keys::Subtract)) {
    picRelays->Grow(pressed == keys::Add ? 10 : -10);
  }
}

void frmGauge::KeyUp(int& key, int shift) {
  HandleRelayKey(key, shift);
}

// --- Live values -----------------------------------------------------------------------------------------------------

void frmGauge::Poll() {
  if (Config.gauges_self_update || !EngineControl) return;
  if (Timer1.interval() != Config.gauges_updating_freq) Timer1.start(std::max<int>(Config.gauges_updating_freq, 20));
  UpdateGaugeValues();
}

void frmGauge::UpdateGaugeValues() {
  if (Config.gauges_self_update) return BindGaugePeekAddresses(this, false);
  for (Box* box : ShownBoxes()) FeedBox(box);
}

void frmGauge::UpdateGaugesSettings() {
  for (Box* box : gauge) ApplyBoxChannelSettings(box);
}

void frmGauge::ConvertRanges(const UnitChange& units) {
  for (Box* box : ShownBoxes()) {
    if (HasRangeOfChannel(box)) continue;
    float max = box->Max(), min = box->Min();
    ConvertRange(units, box->Key(), box->Option(), max, min);
    box->Max(max);
    box->Min(min);
  }
  UpdateGaugesSettings();
  SaveGaugeLayout();
}

// An outside source gives its channels their names and units.
void frmGauge::ChannelListChanged() {
  for (Box* box : gauge) {
    const auto differs = [box](const QString& shown, int item) {
      return EngineControl->GchKey(box->Key(), item) != shown;
    };
    if (box->Key() >= CH_OBD_BASE && (differs(box->Caption(), ch_name) || differs(box->Units(), ch_unit))) {
      ApplyBoxChannelSettings(box);
    }
  }
}

void frmGauge::UpdateColors() {
  for (Box* box : gauge) TakeTraceColours(box);
}

// The engine has one warning, whichever channel tells its speed.
static void PassWarningOn(int from, int to) {
  for (const int limit : {ch_alarm_max, ch_alarm_min})
    EngineControl->GchKey(to, limit, EngineControl->GchKey(from, limit));
  EngineControl->GchKey(to, ch_changed, 1);
}

void frmGauge::Interchange_RPM_Controls() {
  if (!Config.RemapRPMChannels) return;
  const bool isCalculated = RecCtrlInt(CTRL_simulateRPM) != 0;
  const int from = isCalculated ? CH_ENGINE : CH_CALC_RPM, to = isCalculated ? CH_CALC_RPM : CH_ENGINE;
  for (Box* box : gauge) {
    if (box->Key() != from) continue;
    PassWarningOn(from, to);
    BindGaugeChannel(box, 0, to);
    TakeChannelWarnings(box);
    box->Caption(EngineControl->GchKey(to, ch_name).toString());
  }
}

void frmGauge::UpdateSettings(int& key, float& value) {
  if (key == CMD_DRIVE_MODE) ShowDriveMode(value);
}

void frmGauge::ShowDriveMode(float driveMode) {
  lblStatus->setText(DriveModeText(int(driveMode)));
  lblStatus->adjustSize();
}

}  // namespace app
