#pragma once

#include "app/brakecontrol/brakecontrol.h"
#include "app/brakecontrol/monitor/frm_pid_monitor.h"
#include "app/sequencer/sequencer.h"
#include "app/sequencer/steps/step_test.h"
#include "app/testsetup/frm_test_data.h"
#include "platform/files.h"
#include "tests/app/mainwindow/hands.h"
#include "tests/program/numbers/numbers_bench.h"

// The runs of the table that are more than a pull, from Start to the finished test.

// Its brake holds the engine at any speed.
inline virtualbench::Options Holding(virtualbench::Options options) {
  options.rollers.brakeTorque = 2000;
  for (virtualbench::Rollers& set : options.otherSets) set.brakeTorque = 2000;
  return options;
}

// The rear axle only turns.
inline virtualbench::Options HoldingInFront(virtualbench::Options options) {
  options = Holding(options);
  for (virtualbench::Rollers& set : options.otherSets) set.brakeTorque = 0;
  return options;
}

inline virtualbench::Options Heavy(virtualbench::Options options) {
  options.rollers.inertia *= 2;
  for (virtualbench::Rollers& set : options.otherSets) set.inertia *= 2;
  return options;
}

// Each side turns for itself, and each axle has one brake.
inline virtualbench::Options LeftAndRight(virtualbench::Options options) {
  options.rollers.fourSets = true;
  options.otherSets[1].brakeTorque = options.otherSets[2].brakeTorque = 0;
  return options;
}

inline const Run::Presets steps = {
    {"enables", "Sequencer", "1"}, {"step_test", "step_list_RPM", "3000|4000|5000|"}, {"step_test", "min_RPM", "3000"}};
inline const Run::Presets reversed = {{"enables", "enable_inverted_tests", "1"}};

inline void PullInOneGear(NumbersBench& program) {
  program.PullInOneGear();
}

inline void ChooseKind(NumbersBench& program, int type) {
  program.Pass(0.6);
  if (!app::OpenTestSetup()) app::NextRunState(0);
  program.Pass(0.6);
  hands::Reach<QAbstractButton>(*platform::Loaded<app::frmTestData>(), platform::At("optTestType", type))->click();
}

// The clutch is pressed, and the recording goes on.
inline void CoastDown(NumbersBench& program) {
  program.bench.driver.Coast();
  program.Watch([&] { return program.bench.driver.Stops() || !app::IsRecording(); });
}

// He brakes until the rollers stand, and the recording goes on.
inline void BrakeDown(NumbersBench& program) {
  program.bench.driver.Stop();
  program.Watch([&] { return program.bench.model.Stands(); });
}

// Up to a higher speed and down again. The brake works hard on the way down.
inline void HoldSpeedsAnd(NumbersBench& program, void (*slowsDown)(NumbersBench&)) {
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
    app::SendByHand(shared::CMD_PID_TARGET, target);
    const NumbersBench::Figures held = program.truth;
    watch(4);
    program.truth = {held.wheelPower, held.enginePower, program.truth.speed, program.truth.rollerRpm,
                     held.torque,     held.delivered,   held.taken};
    watch(4);
  }
  if (slowsDown) slowsDown(program);
  app::NextRunState(0);
}
inline void HoldSpeeds(NumbersBench& program) {
  HoldSpeedsAnd(program, nullptr);
}
inline void HoldSpeedsAndStop(NumbersBench& program) {
  HoldSpeeds(program);
  program.bench.driver.Stop();
  EXPECT_TRUE(program.Await([&] { return program.bench.model.Stands(); }));
}

// The technician sets the unit so, and it stays so.
inline void ChooseLegacyMode(NumbersBench& program) {
  app::ShowPIDMonitor();
  auto* isOff = hands::Reach<QAbstractButton>(*platform::Loaded<app::frmPIDMonitor>(), "chkOptions2(0)");
  if (isOff->isChecked()) isOff->click();
  program.Pass(1);
  app::CloseBrakeWindows();
  EXPECT_EQ(program.bench.Parameter(shared::CMD_QVX_OPTIONS2), 0);
}
inline void PullInLegacyMode(NumbersBench& program) {
  ChooseLegacyMode(program);
  program.Pull();
}

// The bench's brake joins an inertial run.
inline void BrakeInAPull(NumbersBench& program) {
  program.Record();
  program.bench.driver.Pull();
  program.Await([&] { return program.bench.Now().engineRpm > 2500 && program.bench.model.gear == 3; }, 30);
  app::SendBrakes(10, app::SendByHand);
  app::SendByHand(shared::CMD_MODE, shared::TM_BRAKE);
  program.Watch([&] { return program.bench.driver.Stops(); });
  program.truth.torque = 0;
  app::NextRunState(0);
}

// It holds back from the beginning, as the slider says.
inline void PullAgainstTheBrake(NumbersBench& program) {
  ChooseKind(program, shared::TM_BRAKE);
  hands::Reach<QAbstractSlider>(*platform::Loaded<app::frmTestData>(), "vBrake")->setValue(8);
  program.Record();
  program.bench.driver.Pull();
  double most = 0;
  program.Watch([&] {
    most = std::max(most, program.bench.model.BrakeTorque(0));
    return program.bench.driver.Stops();
  });
  EXPECT_GT(most, 40);
  program.truth.torque = 0;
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
  CoastDown(program);
  ASSERT_TRUE(program.Await([] { return !app::IsRecording(); }));
  program.truth.torque = 0;  // the listed one has the losses of the coast-down, that of the wheels has not
}

// The brake lets the engine climb, or pulls it down, at a fixed rate.
inline void Ramp(NumbersBench& program, int stopMode, float start, float end, bool coasts = false) {
  ChooseKind(program, shared::TM_RAMP);
  auto& setup = *platform::Loaded<app::frmTestData>();
  hands::Reach<QAbstractButton>(setup, "optTimeRate(1)")->click();
  hands::Reach<QAbstractButton>(setup, platform::At("optStopMode", stopMode))->click();
  app::RecCtrl(shared::CTRL_auto_rpm_ini, start);
  app::RecCtrl(shared::CTRL_auto_rpm_end, end);
  program.bench.driver.Hold();
  app::NextRunState(0);
  ASSERT_TRUE(program.AwaitState(shared::WM_RECORD, 60));
  program.Watch([] { return app::RunState() != shared::WM_RECORD; });
  if (coasts) CoastDown(program);
  program.bench.driver.Stop();
  if (app::IsRecording()) app::NextRunState(0);
  EXPECT_TRUE(program.Await([&] { return program.bench.model.Stands(); }));
}
inline void RampUp(NumbersBench& program) {
  Ramp(program, shared::SM_STOP_LOWER, 2500, 5200);
}
inline void RampDown(NumbersBench& program) {
  Ramp(program, shared::SM_STOP_REVERSED, 5200, 2500);
}

// One pull over two tests, the first of them with so many samples: the second one has the peak.
template <int length = 130>
void PullThroughTests(NumbersBench& program) {
  if (!app::OpenTestSetup()) app::NextRunState(0);
  program.Pass(0.6);
  app::Config.continuous_tests = app::Config.keep_gauges_open = 1;
  app::RecCtrl(shared::CTRL_Max_Test_Length, length);
  program.Record();
  program.bench.driver.Pull();
  int tests = 1;
  program.Watch([&] {
    if (std::exchange(tests, app::Tests.Count()) != tests) program.truth = {};
    return !program.bench.driver.Accelerates();
  });
  app::NextRunState(0);
  EXPECT_GT(app::Tests.Count(), 1);
  const auto gained = [](int at) {  // in one frame; where the tests join none is missing
    const int speed = app::EngineControl->FindCh(0, shared::CH_ROLLER_M);
    return app::EngineControl->DataMatrix(0, at, speed) - app::EngineControl->DataMatrix(0, at - 1, speed);
  };
  for (int at = 3; at < 60; ++at) EXPECT_NEAR(gained(at), gained(at - 1), 3) << at;
  while (app::Tests.Count() > 1) app::RemoveTestFromList(1);
  program.bench.driver.Stop();
  EXPECT_TRUE(program.Await([&] { return program.bench.model.Stands(); }));
}

// From a steady speed up against the drag of a road.
inline void PullOnTheRoad(NumbersBench& program) {
  app::RecCtrl(shared::CTRL_auto_rpm_ini, 2500);
  ChooseKind(program, shared::TM_ROAD_SIMUL);
  program.bench.driver.Hold();
  app::NextRunState(0);
  ASSERT_TRUE(program.AwaitState(shared::WM_RECORD, 60));
  program.Watch([&] { return program.bench.Now().engineRpm > 5500; });
  app::NextRunState(0);
  program.bench.driver.Stop();
  EXPECT_TRUE(program.Await([&] { return program.bench.model.Stands(); }));
}

// The sample that comes with the program, with the ratio of this bench.
inline void PlayScript(NumbersBench& program) {
  const QString script = platform::HomeFolder() + "sample.seq";
  const QByteArray ratio = "RATIO = " + QByteArray::number(program.bench.model.Ratio(3));
  const QByteArray sample = platform::ReadFile(platform::ProgramFolder() + "sequences/sample.seq");
  platform::WriteFile(script, QByteArray(sample).replace("RATIO = 3.047", ratio));
  program.bench.driver.Drive({{.gear = 3}});
  app::SequencerSettings.FileName_seq = script;
  app::StartSequencer(app::SEQ_SCRIPT);
  ASSERT_TRUE(program.AwaitState(shared::WM_RECORD, 30));
  program.Watch([] { return !app::IsRecording(); });
  program.bench.driver.Stop();
  EXPECT_TRUE(program.Await([&] { return program.bench.model.Stands(); }));
}
