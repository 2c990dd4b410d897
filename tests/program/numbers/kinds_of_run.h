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

// Up to a higher speed and down again. The brake works hard on the way down.
inline void HoldSpeeds(NumbersBench& program) {
  ChooseKind(program, shared::TM_STEADY);
  app::OpenTestSetup()->TakeSteadyTarget(3500);
  app::NextRunState(0);
  program.bench.driver.Hold();
  ASSERT_TRUE(program.AwaitState(shared::WM_RECORD, 40));
  const auto watch = [&](double seconds) {
    const double end = platform::Now() + seconds;
    program.Watch([end] { return platform::Now() >= end; }, seconds + 1);
  };
  for (const float target : {3500.F, 5000.F, 3500.F}) {
    app::SendUnitParameter(shared::CMD_PID_TARGET, target);
    const NumbersBench::Figures held = program.truth;
    watch(3);
    program.truth = {held.wheelPower, held.enginePower, held.torque, program.truth.speed, program.truth.rollerRpm};
    watch(4);
  }
  app::NextRunState(0);
}

// The bench's brake joins an inertial run.
inline void BrakeInAPull(NumbersBench& program) {
  program.Record();
  program.bench.driver.Pull();
  program.Await([&] { return program.bench.Now().engineRpm > 2500 && program.bench.model.gear == 3; }, 30);
  app::SendBrakes(10);
  app::SendUnitParameter(shared::CMD_MODE, shared::TM_BRAKE);
  program.Watch([&] { return program.bench.driver.Stops(); });
  app::NextRunState(0);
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
