#pragma once

#include <array>
#include <cmath>
#include <numbers>
#include <random>
#include <vector>

#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"

constexpr double slip = 1.01;  // the rollers' speed counts for 1 % more

// A run as physics has it, without any code of the engine: a vehicle holds the rollers at 400 rpm, pulls them up to
// 2400 rpm and lets them coast down.
struct SyntheticRun {
  static constexpr double period = 0.02, rpmPerRadian = 30 / std::numbers::pi;
  static constexpr int pullStart = 75, finalRpm = 2400;

  double inertia;
  std::vector<double> rpm, wheelPower, enginePower,
      lossPower;  // per sample; wheel power is what accelerates the rollers
  int coastStart = 0;

  static double LossTorque(double w) { return 6 + 0.08 * w; }
  static double DriveTorque(double w) { return 420 + 1.6 * w - 0.0085 * w * w; }

  explicit SyntheticRun(double inertia = 15, int samples = 1500) : inertia(inertia) {
    constexpr int steps = 20;  // per sample
    double w = 400 / rpmPerRadian;
    for (int i = 0; i < samples; ++i) {
      const double drive = coastStart > 0 ? 0 : i < pullStart ? LossTorque(w) : DriveTorque(w);
      rpm.push_back(w * rpmPerRadian);
      wheelPower.push_back((drive - LossTorque(w)) * w);
      enginePower.push_back(drive * w);
      lossPower.push_back(LossTorque(w) * w);
      for (int k = 0; k < steps; ++k) {
        const double torque = coastStart > 0 ? 0 : i < pullStart ? LossTorque(w) : DriveTorque(w);
        w += (torque - LossTorque(w)) / inertia * period / steps;
      }
      if (coastStart == 0 && w * rpmPerRadian >= finalRpm) coastStart = i + 1;
    }
  }

  // The run as the newest stored test, the speed measured with an error of up to `noise` rpm.
  engine::DynoTest& AddTo(engine::Engine& engine, double noise = 0) const {
    using namespace shared;
    engine.AddTest(static_cast<int32_t>(rpm.size()));
    engine::DynoTest& test = *engine.Test(0);
    test.header.precount = 50;
    test.header.dyno_type = DT_CAR_SINGLE_AXLE;
    test.header.inertia.fill(static_cast<float>(inertia));
    engine.AddCh(0, CH_ROLLER_M, 0);
    engine.AddCh(0, CH_ENGINE, 0);
    std::minstd_rand random(1);
    std::uniform_real_distribution<double> error(-noise, noise);
    for (int i = 0; i < static_cast<int>(rpm.size()); ++i) {
      test.DataMatrix(i, test.FindCh(CH_ROLLER_M), static_cast<float>(rpm[i] + error(random)));
      test.DataMatrix(i, test.FindCh(CH_ENGINE), static_cast<float>(rpm[i] * 2.5));
    }
    return test;
  }
};
