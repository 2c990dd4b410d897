// The sequencer window's page for the settings of the step test.
#include "app/runcontrol/runcontrol.h"
#include "app/sequencer/frm_sequencer.h"
#include "app/sequencer/steps/step_settings.h"
#include "app/sequencer/steps/step_test.h"

namespace app {

using namespace platform;

static QCheckBox* StepOption(const char* name, const char* caption, const Tag& tag, int16_t& option) {
  QCheckBox* box = Check(name, caption, tag);
  box->setChecked(option != 0);
  QObject::connect(box, &QCheckBox::toggled, [&option](bool on) { option = on; });
  return box;
}

// Shows a list and keeps it, in the variable and in the settings.
static std::function<void(const StepList&)> KeepStepList(QPlainTextEdit* box, QString& stored, const char* key,
                                                         const char* unit, const Plausible& range) {
  box->setPlainText(StepListLines(ReadStepList(stored, range), unit));
  const auto keep = [box, &stored, key, unit](const StepList& list) {
    box->setPlainText(StepListLines(list, unit));
    stored = WriteStepList(list, unit);
    SaveSettingValue(settingsOwner, "step_test", key, stored);
    LoadStepTestData();
  };
  // Only an edited list is kept: one that was merely looked at may be older than that of the set-up window.
  Give(box, Validate{[box, keep, range] {
         if (box->document()->isModified()) keep(ReadStepList(box->toPlainText(), range));
       }});
  return keep;
}

// The file is read when it is chosen, and fills both lists.
static QWidget* TimerMapPanel(const std::function<void()>& showLists) {
  static StepTestValues& steps = StepTestSettings;
  const auto read = [showLists] {
    if (!steps.enable_rec_time_map) return;
    LoadStepTimerMap();
    showLists();
  };
  QCheckBox* isUsed = StepOption("chkRecTimeMap", "Recording times from a file", 899, steps.enable_rec_time_map);
  QObject::connect(isUsed, &QCheckBox::toggled, read);
  QLineEdit* file = Text("txtTimerMap");
  file->setText(steps.timer_map_filename);
  file->setPlaceholderText("Open a file, or type its name");
  Give(file, Validate{[file, read] {
         if (file->text() == steps.timer_map_filename) return;
         steps.timer_map_filename = file->text();
         read();
       }});
  const auto open = [file = QPointer(file), read] {
    const QString chosen = AskOpenFile(LangText(texts::Open), "Text files (*.txt)|*.txt|All files|*.*", file->text());
    if (chosen.isEmpty() || !file) return;
    file->setText(steps.timer_map_filename = chosen);
    read();
  };
  QWidget* panel = Panel("picTimerMap", Column{isUsed, Row{file, Button("cmdTimerMap", "Open", 24, open)}});
  const auto lock = [panel] { panel->setEnabled(!IsRecording()); };
  QObject::connect(EngineControl, &engine::QVView41::OnRecModeChanged, panel, lock, Qt::QueuedConnection);
  lock();
  return panel;
}

QWidget* NewStepTestPage() {
  static StepTestValues& steps = StepTestSettings;
  constexpr double most = 32000;
  const auto box = [](const char* name, auto& value, double least, double highest, const auto&... rest) {
    return NumberBox(name, BoundTo(value), NumberLimits{least, highest}, Chars{7}, rest...);
  };
  QPlainTextEdit *txtStepList = Memo("txtStepList"), *txtTHRList = Memo("txtTHRList");
  txtStepList->setPlaceholderText("One speed a line: type them, or let the arrow above fill the list.");
  txtTHRList->setPlaceholderText("One throttle a line: type them, or let the arrow above fill the list.");
  const auto keepSpeeds = KeepStepList(txtStepList, steps.step_list_RPM, "step_list_RPM", "", HeldSpeeds());
  const auto keepThrottles = KeepStepList(txtTHRList, steps.step_list_THR, "step_list_THR", "%", {0, 100});
  const auto generateSpeeds = [keepSpeeds] {
    keepSpeeds(GenerateStepList(steps.min_RPM, steps.max_RPM, steps.RPM_step));
  };
  const auto generateThrottles = [keepThrottles] {
    const StepList list = GenerateThrottleList(steps.min_THR, steps.max_THR, steps.THR_step);
    if (list.empty()) return ShowMessage("THR Step must be 1 or more.", MessageIcon::Warning);
    keepThrottles(list);
  };
  const auto showLists = [keepSpeeds, keepThrottles] {
    keepSpeeds(SpeedsOfSteps());
    keepThrottles(ReadStepList(steps.step_list_THR));
  };
  const auto prepare = [] {
    if (OpenTestSetup() && !IsRecording()) PrepareStepTest();
  };
  const NumberDecimals one{1};
  return Panel(
      "picStepTest",
      Row{Frame(
              "fraStepTest", "Step Test", 391,
              Column{Fields{{Caption("Recording Time", 396), box("txtStepTestRecTime", steps.rec_time, 0, most), "s"},
                            {Caption("Step Transition", 649), box("txtStepTestRamp", steps.ramp, 0, most),
                             Caption("RPM/s", 650)},
                            {Caption("Cell Threshold", 517),
                             box("txtStepTestCellThreshold", steps.cell_threshold, 0, most), "N*m"},
                            {Caption("RPM Threshold", 518),
                             box("txtStepTestRpmThreshold", steps.rpm_threshold, 0, most), Caption("RPM", 49)},
                            {Caption("Threshold Filter", 519), box("txtStepTestFilter", steps.filter, 5, most)}},
                     StepOption("chkInterpolateStepTest", "Interpolate measurements", 639, steps.interpolate_steptest),
                     StepOption("chkRatioUpdate", "Ratio Update after each Step", {}, steps.ratio_update),
                     StepOption("chkStoreStepComments", "Store Step Test Results in the Comments Field", 756,
                                steps.step_store_results_comments),
                     StepOption("chkAutopause", "Pause the recording until a step is stable", 898, steps.autopause),
                     TimerMapPanel(showLists)}),
          Frame("fraStep", "RPM Step", 206,
                Column{Fields{{Caption("Min RPM", 241),
                               box("txtStepMinRPM", steps.min_RPM, 0, most, HeldSpeeds, one, prepare)},
                              {Caption("Max RPM", 242), box("txtStepMaxRPM", steps.max_RPM, 0, most, HeldSpeeds, one)},
                              {Caption("RPM Step", 206),
                               box("txtStepRPM", steps.RPM_step, smallestRpmStep, largestRpmStep, one),
                               Button("cmdGenerateStepList", "-->", Tip{"Generate Step Test List"}, generateSpeeds)}},
                       Caption("Step List", 643), txtStepList}),
          Frame("fraTHR", "THR Step", 640,
                Column{Fields{{Caption("Min THR", 540), box("txtMinTHR", steps.min_THR, 0, 100)},
                              {Caption("Max THR", 541), box("txtMaxTHR", steps.max_THR, 0, 100)},
                              {Caption("THR Step", 640), box("txtStepTHR", steps.THR_step, 0, 100),
                               Button("cmdGenerateTHRList", "-->", Tip{"Generate THR List"}, generateThrottles)}},
                       Caption("THR List", 145), txtTHRList})});
}

}  // namespace app
