#pragma once

#include "app/sequencer/sequencer.h"
#include "app/sequencer/steps/step_test.h"
#include "app/testsetup/frm_test_data.h"
#include "tests/app/mainwindow/hands.h"
#include "tests/program/numbers/numbers_bench.h"

// The runs of the table that are more than a pull, from Start to the finished test.

// Its brake holds the engine at any speed.
inline virtualbench::Options Holding(virtualbench::Options options) {
  options.rollers.brakeTorque = 2000;
  for (virtualbench::Rollers& set : options.otherSets) set.brakeTorque = 2000;
  return options;
}

inline void ChooseKind(NumbersBench& program, int type) {
  program.Pass(0.6);
  if (!app::OpenTestSetup()) app::NextRunState(0);
  program.Pass(0.6);
  hands::Reach<QAbstractButton>(*platform::Loaded<app::frmTestData>(), platform::At("optTestType", type))->click();
}

// What counts is the power at the speeds that the brake holds, not that on the way there.
inline void StepThroughSpeeds(NumbersBench& program) {
  ChooseKind(program, shared::TM_STEP_TEST);
  program.bench.driver.Hold();
  app::NextRunState(0);
  ASSERT_TRUE(program.AwaitState(shared::WM_RECORD, 40));
  const auto isHeld = [&] { return std::abs(program.bench.Now().engineRpm - app::StepTarget()) < 20; };
  program.Watch([] { return app::RunState() == shared::WM_COASTING; }, 90, isHeld);
  program.bench.driver.Coast();
  ASSERT_TRUE(program.Await([] { return !app::IsRecording(); }));
}
