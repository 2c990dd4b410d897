/*
 * Gives the tests of sequences a virtual bench with the sequencer enabled, and the means to write
 * a script, open it in the sequencer window, press the tools there and see whether it runs. The
 * caller's presets are put behind the ones set here. Tool works on the window that Sequencer has
 * shown, so Sequencer comes first. Runs asks the program for its own state while Cranks reads the
 * relays of the bench, so a test can check both sides.
 */
#pragma once

#include "app/sequencer/frm_sequencer.h"
#include "app/sequencer/frm_sequencer_status.h"
#include "app/sequencer/sequencer.h"
#include "platform/files.h"
#include "tests/program/setup/setup_bench.h"
#include "tests/support/picture.h"

// The vehicle stands in third gear, and the bench's actuator has the throttle.
struct SequencerBench : SetupBench {
  explicit SequencerBench(const Presets& presets = {}, const virtualbench::Options& options = {},
                          Opening opening = AtOnce)
      : SetupBench(WithSequencer(presets), options, opening) {
    bench.model.gear = 3;
  }
  static Presets WithSequencer(const Presets& presets) {
    Presets all = {{"enables", "Sequencer", "1"},
                   {"enables", "show_throttle", "1"},
                   {"sequencer", "seqStart", "2500"},
                   {"sequencer", "seqMax", "5000"},
                   {"sequencer", "seqTime0", "8"},
                   {"sequencer", "seqTime1", "5"},
                   {"step_test", "step_list_RPM", "2500|3500|4500|"},
                   {"step_test", "min_RPM", "2500"},
                   {"step_test", "step_list_THR", "60%|100%|"}};
    all.insert(all.end(), presets.begin(), presets.end());
    return all;
  }

  static QString Sample(const char* name) { return platform::ProgramFolder() + "sequences/" + name; }
  static QString Written(const char* name, const QByteArray& text) {
    const QString path = platform::HomeFolder() + name;
    EXPECT_TRUE(platform::WriteFile(path, text));
    return path;
  }
  // The sequencer window on a page, with a file opened there.
  Hands Sequencer(int page, const QString& file = {}) {
    app::ShowSequencer(page);
    Pass(0.1);
    const Hands hands{platform::Loaded<app::frmSequencer>()};
    // Has to exist before the click, which asks for a file name and gets this answer.
    const app::FileAnswers answer({file});
    if (!file.isEmpty()) hands.Click(page == app::SEQ_SCRIPT ? "cmdOpenSEQ" : "cmdOpenCSV");
    return hands;
  }
  static void Tool(const char* key) {
    auto* button = platform::Loaded<app::frmSequencer>()->Find<QAction>(key);
    ASSERT_TRUE(button && button->isEnabled()) << key;
    button->trigger();
  }
  static app::frmSequencerStatus* Status() { return platform::Loaded<app::frmSequencerStatus>(); }
  static bool Runs() { return app::SequencerState.SequencerRunning; }
  // The shift binds tighter than the mask: the starter's bit is moved down to place 0 and then
  // taken alone.
  bool Cranks() const { return bench.Relays() >> app::RELAY_START & 1; }
  // The argument is a position in the throttle box, not a percentage.
  bool StartsSteps(int throttle) {
    ChooseType(shared::TM_STEP_TEST);
    Control<QComboBox>("cmbTHR").setCurrentIndex(throttle);
    Click("cmdEmpezar");
    return AwaitState(shared::WM_RECORD, 40);
  }
};
