/*
 * Gives each test a freshly opened main window with known settings and a way to fill it with
 * finished runs. The test list and the engine are shared by the whole process, so the destructor
 * empties the list before the window closes. AddRun puts its run at index 0 and moves the earlier
 * ones up by one, which the tests rely on when they count rows.
 */
#pragma once

#include <gtest/gtest.h>

#include "app/mainwindow/frm_main.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "platform/wait.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"
#include "tests/engine/synthetic_run.h"
#include "tests/support/picture.h"

namespace app {

// The real main window, as the operator has it after the start without a unit.
class OpenedWindow : public testing::Test {
 protected:
  OpenedWindow() {
    platform::ApplyLooks(*qApp);
    platform::Settings().DeleteApplication(settingsOwner);
    platform::Settings().Set(settingsOwner, "menu", "language", "English");
    platform::Settings().Set(settingsOwner, "COMMS", "reconnect", "0");
    ProgramClosing = false;
    window.show();
    platform::WindowState(&window, 0);
    window.resize(1366, 740);
    Config.autosave = 0;
    Config.CurrentTestHeader.use_upper_case = 0;
    platform::RunEvents();
  }
  ~OpenedWindow() override {
    // Answers No to questions that come up while the tests are removed and the window closes.
    const MessageAnswers answers(Answer::No);
    while (Tests.Count() > 0) RemoveTestFromList(0);
    window.close();
  }

  // A finished run of a vehicle; `strength` makes it stronger than the others.
  void AddRun(const QString& name, double strength = 1) {
    using namespace shared;
    static const SyntheticRun run;
    const int length = int(run.rpm.size());
    AddTestToList(name);
    EngineControl->testsize(0, length);
    for (int roller = 0; roller < 2; ++roller) {
      Tests.Text(0, column::Inertia1 + roller, QString::number(roller ? 0 : run.inertia * strength));
    }
    Tests.Text(0, column::Ratio, "2.5");
    Tests.Text(0, column::CorrectionFactor, "1");
    const int speed = EngineControl->AddCh(0, CH_ROLLER_M, length), engine = EngineControl->AddCh(0, CH_ENGINE, length);
    for (int i = 0; i < length; ++i) {
      EngineControl->DataMatrix(0, i, speed, float(run.rpm[size_t(i)]));
      // The engine turns 2.5 times as fast as the roller, in keeping with the Ratio set above.
      EngineControl->DataMatrix(0, i, engine, float(run.rpm[size_t(i)] * 2.5));
    }
    EngineControl->Test(0, TD_PreCount, 50);
    window.UpdateAll(HPC_ALL, 0);
    // Comes last, so that the run counts as unchanged whatever the steps above have marked.
    ClearEditedMark(0);
  }

  void Press(const char* command) {
    auto* action = window.Find<QAction>(command);
    // A failed assertion leaves only Press; the calling test goes on.
    ASSERT_TRUE(action) << command;
    action->trigger();
  }

  frmMain window;
};

}  // namespace app
