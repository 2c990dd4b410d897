#pragma once

#include <gmock/gmock.h>

#include "tests/app/mainwindow/whole_program.h"

// The whole program, and the steps of a run as its operator takes them.
struct SafetyBench : WholeProgram {
  using WholeProgram::WholeProgram;

  void Connect() {
    Start();
    EXPECT_TRUE(AwaitConnection());
    Pass(1.5);
  }
  void PressStartTwice() {
    for (int press = app::OpenTestSetup() ? 1 : 0; press < 2; ++press) {  // the first one opens the set-up
      Pass(0.6);
      app::NextRunState(0);
    }
  }
  void Record() {
    PressStartTwice();
    EXPECT_TRUE(AwaitState(shared::WM_RECORD, 2));
  }
  void RecordPull(double seconds) {
    Record();
    bench.driver.Pull();
    Pass(seconds);
    app::NextRunState(0);
  }
  // Up to the green light of an automatic start.
  void ShowLights() {
    app::SendUnitParameter(shared::CMD_RATIO, float(bench.model.Ratio(3)));  // it is not the vehicle's first run
    app::RecCtrl(shared::CTRL_AutomaticStart, app::Config.inertial_auto_start = 1);
    app::RecCtrl(shared::CTRL_ramp_rpm_mode, shared::RAM_ROLLER);
    app::RecCtrl(shared::CTRL_auto_rol_ini, 800);
    PressStartTwice();
    EXPECT_TRUE(AwaitState(shared::WM_GREEN, 2));
    Pass(0.2);
  }
  double Throttle() const { return bench.LastValue(shared::CMD_THR1); }
};
