#include "app/sequencer/alarms/frm_alarm_warning.h"

#include <QScreen>

#include "app/runcontrol/runcontrol.h"
#include "app/sequencer/alarms/alarms.h"
#include "platform/places.h"
#include "platform/sound.h"
#include "shared/channel_fields.h"

namespace app {

using namespace platform;

// C, E and G as sine tones that die away within 0.8 s.
static QString OurChord() {
  return ProgramFolder() + "chord.wav";
}

frmAlarmWarning::frmAlarmWarning()
    : ProgramWindow("frmAlarmWarning", "Alarm Warning", {}, Translated | BenchKeys | EscCloses) {
  setAttribute(Qt::WA_ShowWithoutActivating);  // the driver's keys still go to the run
  const auto storeAudio = [this] {
    if (!cargando) Settings().Set(settingsOwner, "alarms", "audio_on", chkAudio->isChecked() ? "1" : "0");
  };
  Content(Column{
      Row{Image("picWarning", "warning", 32, 32),
          Label("lblHeading", "The following Channels have values out of their allowed range:", Bold)},
      grd = Grid("grd"),
      Row{chkAudio = Check("chkAudio", "Audio ON", storeAudio), Button("cmdAudio", "Change", [this] { ChooseSound(); }),
          Spring, Button("cmdClear", "Clear", [this] { Clear(); }),
          Button("cmdAceptar", "Ok", Confirms, [this] { close(); })},
  });
}

void frmAlarmWarning::Load() {
  Topmost(true);
  const Loading loading(this);
  audiofile = Settings().Get(settingsOwner, "alarms", "audiofile", OurChord());
  chkAudio->setChecked(TextValue(Settings().Get(settingsOwner, "alarms", "audio_on", "1")) != 0);
  grd->Cols(3);
  grd->FixedCols(0);
  Give(grd, FontSize{font().pointSizeF() * liveValueScale});  // it is read from the driver's seat
  grd->ColWidths({1600, 3900, 1900});
  grd->setMinimumWidth(int(grd->ColPos(2) + grd->ColWidth(2)) / twipsPerPixel + 20);
  grd->ColAlignment(2, Qt::AlignRight | Qt::AlignVCenter);
  OnWayOut(this, [this](WayOut way) {  // without a link no check runs that would clear the last values
    for (int row = 1; way == WayOut::LinkLost && row < grd->Rows(); ++row) grd->Text(row, 2, "-");
  });
  TakePlace();
}

// Over what nobody needs while a value is wrong: the list of tests, or, under the dashboard, the pages of the set-up.
// Live values, relays, sliders and Start stay in sight.
void frmAlarmWarning::TakePlace() {
  const Form* setup = OpenForm<TestSetupWindow>();
  openedAt = {};
  placement = setup ? "_gauges" : "";
  if (RestoreWindowPlacement(this, placement)) return;
  resize(sizeHint().width(), 240);
  const auto* pages = setup ? setup->findChild<QTabWidget*>() : nullptr;
  const QPoint frame(0, 30);  // its title bar
  move(pages ? pages->mapToGlobal(pages->rect().bottomRight()) - rect().bottomRight() - frame
             : screen()->availableGeometry().topRight() + QPoint(-width() - 10, 100));
}

// Only a place that somebody has chosen: the others depend on where the dashboard is.
void frmAlarmWarning::KeepPlace() {
  if (openedAt.isValid() && QRect(pos(), size()) != openedAt) SaveWindowPlacement(this, placement);
}

void frmAlarmWarning::Unload() {
  if (auto* lights = Loaded<frmSemaphore>()) lights->GiveWay({});
  KeepPlace();
}

void frmAlarmWarning::KeyDown(int& key, int shift) {
  if (key == platform::keys::F5 && shift == 0) NextRunState(0);
}

bool frmAlarmWarning::FillList() {
  constexpr int red = 0x0000FF, orange = 0x60B0FF;
  bool hasAlarm = false;
  grd->Redraw(false);
  grd->Rows(1);
  grd->RowTexts(0, {LangText(texts::Channel), LangText(texts::Name), LangText(texts::Value)});
  for (const AlarmSlot& slot : Alarms.slot) {
    if (slot.isFree || !EngineControl) break;
    if (!slot.state.warningOn && !slot.state.alarmOn) continue;
    const int key = slot.record.key, decimals = EngineControl->GchKey(key, shared::ch_decs).toInt();
    grd->AddRow({HexText(key), EngineControl->GchKey(key, shared::ch_name).toString(),
                 EngineControl->ChTimeout(key) > 0 ? NumberOrDash(EngineControl->ChValue(key), decimals) : "-"});
    const int row = grd->Rows() - 1;
    grd->CellBack(row, 2, slot.state.alarmOn ? red : orange);
    if (slot.state.alarmOn) grd->CellFore(row, 2, colours::white);
    grd->CellBold(row, 2, true);
    grd->CellPicture(row, 0, Icon(slot.state.alarmOn ? "error" : "warning"));
    hasAlarm = hasAlarm || slot.state.alarmOn;
  }
  grd->Redraw(true);
  return hasAlarm;
}

void frmAlarmWarning::actualizar() {
  isAlarmTold = FillList();
  if (isVisible() && !openedAt.isValid()) openedAt = {pos(), size()};  // by now the desktop has put it where it stays
  if (placement.isEmpty() == bool(OpenForm<TestSetupWindow>())) {
    KeepPlace();
    TakePlace();
  }
  if (!isVisible() || (isAlarmTold && !tmrSound.isActive())) {
    SoundAnew();
    tmrSound.start();
  }
  show();
  // The start lights, which come up later, do not hide it; a warning in large letters may.
  if (FrontWindow() == Loaded<frmSemaphore>() && !WarningWindowOpen()) raise();
  if (auto* lights = Loaded<frmSemaphore>()) lights->GiveWay(frameGeometry());
}

void frmAlarmWarning::RepeatSound() {
  if (!std::exchange(isAlarmTold, false)) return tmrSound.stop();
  SoundAnew();
}

// The operator's own sound may be longer than the time from one to the next.
void frmAlarmWarning::SoundAnew() const {
  if (audiofile == OurChord() || !IsSoundPlaying()) Sound();
}

void frmAlarmWarning::Sound() const {
  if (chkAudio->isChecked()) PlaySound(FindPath(audiofile));
}

void frmAlarmWarning::ChooseSound() {
  const QString file = AskOpenFile("Please Choose a Wav File", "Wav Files (*.wav)|*.wav|All Files|*.*", audiofile);
  if (file.isEmpty()) return;
  Settings().Set(settingsOwner, "alarms", "audiofile", file);
  // The alarm, and this window with it, may have gone while the sound was chosen.
  auto* window = Loaded<frmAlarmWarning>();
  if (!window) return;
  window->audiofile = file;
  window->Sound();
}

void frmAlarmWarning::Clear() {
  for (AlarmSlot& slot : Alarms.slot) slot.state.warningOn = false;
  HideAlarmWarning();
}

}  // namespace app
