/*
 * Connects scripts with the running application: it loads the chosen file, warns when a change of
 * units affects its conditions, and carries out a script's orders on the real bench. The
 * interpreter knows only ScriptBench, whose calls are passed on here to the unit, the relays, the
 * recording and the windows. What a script changes through LentToSequence is given back when the
 * sequence ends, so these calls need the sequence object to exist.
 */
#include "app/sequencer/script/script_run.h"

#include "app/runcontrol/runcontrol.h"
#include "app/sequencer/frm_sequencer.h"
#include "app/sequencer/frm_sequencer_status.h"
#include "app/sequencer/sequence_run.h"
#include "platform/files.h"
#include "platform/places.h"
#include "shared/channel_fields.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

std::optional<ScriptProgram> LoadSequenceScript(const QString& path) {
  if (path.isEmpty()) return {};
  SequencerSettings.FileName_seq = path;
  ShowSequenceFileName();
  QString error;
  const ScriptProgram program = ReadScriptProgram(ReadFile(FindPath(path), &error));
  // The program is shown before its errors are looked at, so that a faulty script can be mended in
  // the window.
  if (auto* window = Loaded<frmSequencer>()) window->ShowProgram(program);
  // A failure to read the file is reported ahead of a fault in the script.
  if (error.isEmpty()) error = program.error;
  if (error.isEmpty()) return program;
  ShowMessage(error + '\n' + path, MessageIcon::Warning, "OpenFile");
  return {};
}

void TellOfScriptUnits(const UnitChange& units) {
  const QString& path = SequencerSettings.FileName_seq;
  if (path.isEmpty() || SequencerState.sequencer_type != SEQ_SCRIPT) return;
  QStringList lines;
  int number = 0;
  for (const ScriptLine& line : ReadScriptProgram(ReadFile(FindPath(path))).Lines) {
    ++number;
    const auto condition = ConditionOfLine(line.code);
    constexpr float any = 100;
    // A trial value shows whether the channel's unit has changed: it then comes out as something
    // other than 100. With 0 a mere change of scale, such as km/h to mph, would go unnoticed.
    if (condition && units.Value(condition->key, any) != any) lines << QString::number(number);
  }
  const QString text = "The sequence compares channels in the units that are shown.\nPlease adapt its lines %1.\n%2";
  if (!lines.isEmpty()) ShowMessage(text.arg(lines.join(", "), path), MessageIcon::Warning);
}

namespace {

// It has no state of its own, so one object serves all runs. Windows are looked up at each call,
// for the operator may have closed them.
class BenchOfScripts : public ScriptBench {
  double Now() override { return platform::Now(); }
  void Send(int key, float value) override { SendOfSequence(key, value); }
  void Brakes(float percent) override { SendBrakes(percent, SendOfSequence); }
  float Control(int item) override { return RecCtrl(item); }
  void Control(int item, float value) override { LentToSequence().Item(item, value); }
  float RpmThreshold() override { return float(Config.AutoRpmThreshold); }
  void Relay(int relay, bool on) override { RequestRelayState(relay, on); }
  void Starter(bool on) override { DriveRelay(RELAY_START, on); }
  bool Record(const QString& argument) override { return ScriptRecord(argument); }
  void ShowFile(const QString& name) override { Get<frmWarning>()->ShowImage(name); }

  float Channel(int key) override {
    if (ConnectionState < LINK_RUNNING) TellUnit('D');
    // A value whose timeout has run out is not passed on, so a wait cannot end on an old reading.
    return EngineControl->ChTimeout(key) > 0 ? EngineControl->ChValue(key) : float(missingNumber);
  }
  void Mode(std::optional<int> testType) override {
    // The type is kept even if no mode is sent for it below, and a running recording may be marked
    // with it. EndSequence restores the type from before the sequence.
    if (testType) MarkRecording(Config.ActiveTestType = int16_t(*testType));
    // These two kinds of test are no modes of the unit.
    if (Config.ActiveTestType != TM_SEQUENCER && Config.ActiveTestType != TM_STEP_TEST)
      Send(CMD_MODE, Config.ActiveTestType);
  }
  void StopAsItsMode() override { StopAsTestType(); }
  void LetRun() override { NoticeFreePull(); }
  void Ratio(float ratio) override {
    LentToSequence().Item(CTRL_enable_ratio, 0);  // none is measured while it holds
    LentToSequence().Ratio(std::min(ratio, highestRatio));
  }
  void Gears(const QString& list) override {
    LentToSequence().Setting(Config.CurrentTestHeader.gears_list, list);
    // The list must be parsed after it is set. EndSequence parses once more when the operator's
    // own list is back.
    ParseGearList();
  }

  void AskBarcode() override {
    DismissSequencerStatus();  // the status window would take the scanner's keys
    auto* window = Get<frmWarning>();
    // Cleared before the window is shown, or TakeBarcode would accept the code of an earlier
    // request.
    window->barcode_read = false;
    window->ShowBarCode();
    ShowForm(window, false);
  }
  bool TakeBarcode() override {
    auto* window = Loaded<frmWarning>();
    if (!window) StopSequencer();  // the operator has closed it: no code will come
    // Without a code the window stays open and the answer is false. With one it is closed, and the
    // answer is true only if it did close.
    return window && window->barcode_read && window->close();
  }

  void ShowLine(int number, const QString& code) override {
    if (auto* window = Loaded<frmSequencer>()) window->actualizar(number);
    SetSequencerStatus(QStringLiteral("(%1) ").arg(number) + code);
  }
  void ShowCountdown(const QString& text) override {
    if (auto* status = Loaded<frmSequencerStatus>()) status->ShowTime(text);
  }
  void ShowChannelWait(int key, std::optional<float> value) override {
    // The channel's own number of decimals is used. Without a value the text is empty, which
    // clears both windows.
    const QString text = value ? NumberOrDash(*value, EngineControl->GchKey(key, ch_decs).toInt()) : QString();
    if (auto* window = Loaded<frmSequencer>()) window->ShowChannelWait(key, text);
    ShowCountdown(text);
  }
  void ShowLoop(int depth, int count, bool visible) override {
    if (auto* window = Loaded<frmSequencer>()) window->UpdateLblLoop(depth, count, visible);
    if (auto* status = Loaded<frmSequencerStatus>()) status->UpdateLblLoop(count, visible);
  }
};

}  // namespace

ScriptBench& LiveScriptBench() {
  // Made at the first call and kept until the program ends, so the reference that each interpreter
  // holds stays valid.
  static BenchOfScripts bench;
  return bench;
}

}  // namespace app
