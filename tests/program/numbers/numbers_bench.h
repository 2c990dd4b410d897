#pragma once

#include "app/mainwindow/file_commands.h"
#include "app/testfiles/testfiles.h"
#include "tests/program/safety/safety_bench.h"

// One kind of run on one kind of bench, and what it must be right in. A row of the table in numbers_test.cpp.
struct Run {
  using Presets = std::vector<std::array<const char*, 3>>;  // section, key, value

  const char* name;
  virtualbench::Options bench = {};
  int type = shared::DT_CAR_SINGLE_AXLE, drive = shared::WD_FRONT;
  Presets settings = {};
  void (*drives)(struct NumbersBench&) =
      nullptr;  // from Start to the finished test; null is a pull with its coast-down
  bool hasFixedRatio = false;
  bool isCorrected = false;  // with all that the vehicle itself takes: the power at the engine is the one to judge
};

// A car of some 110 HP on rollers or hubs that have nothing in common.
inline virtualbench::Options Unlike(int model, double diameter = 0) {
  virtualbench::Options options{.model = model};
  options.rollers = {.inertia = 9, .diameter = 0.5, .teeth = 60};
  options.otherSets = {{.inertia = 14, .diameter = 0.4, .cellFactor = 4000, .teeth = 90, .lead = 1.01},
                       {.inertia = 8, .diameter = 0.5, .cellFactor = 6000, .teeth = 60, .lead = 1.02},
                       {.inertia = 16, .diameter = 0.4, .cellFactor = 5500, .teeth = 90, .lead = 0.99}};
  for (auto& point : options.vehicle.torque) point.second *= 3;
  options.vehicle.roughness = 0;  // the highest of its burns is no power of a vehicle
  if (diameter > 0) {             // hubs, which all have the wheel's speed
    options.fourHubs = true;
    options.vehicle.wheelDiameter = options.rollers.diameter = diameter;
    for (virtualbench::Rollers& hub : options.otherSets) hub.diameter = diameter;
  }
  return options;
}

// Records on the bench of a row, and knows what its vehicle delivered meanwhile.
struct NumbersBench : SafetyBench {
  // In the units of the model: W, N·m, rpm, km/h.
  struct Figures {
    double wheelPower = 0, enginePower = 0, speed = 0, rollerRpm = 0;
    double torque = 0;  // at the engine, as far as the run is corrected; 0 where nothing is known to judge it by
    struct Sample {
      int at;
      double rpm, power;  // of the engine in third gear; what the wheels deliver, or take while they coast
    };
    std::vector<Sample> delivered = {}, taken = {};  // at full throttle, and with the clutch pressed

    // W for each rpm, as far as the run has a coast-down: the middle, as the wheels still push when the clutch opens.
    double Drag() const {
      std::vector<double> drags;
      for (const Sample& sample : taken) drags.push_back(-sample.power / sample.rpm);
      std::ranges::sort(drags);
      return drags.size() > 50 ? drags[drags.size() / 2] : 0;
    }
    double MostAtEngine() const {
      double most = 0;
      const double drag = Drag();
      for (const Sample& sample : delivered) most = std::max(most, sample.power + drag * sample.rpm);
      return most;
    }
  };

  explicit NumbersBench(const Run& run) : SafetyBench(run.bench), run(run) {
    Preset("dyno1", "dyno_type", QString::number(run.type));
    Preset("dyno1", "AWD_MODE", QString::number(run.drive));
    Preset("enables", "enable_different_teeth", "1");
    for (int cell = 0; cell < 4; ++cell) {
      const double factor = std::abs(bench.model.sets[size_t(cell)].cellFactor);
      Preset("dyno1", "load_cell_scale" + QString::number(cell), QString::number(factor));
    }
    Preset("TestData", "pressure", "900");  // a factor far from 1
    Preset("TestData", "temperature", "35");
    if (run.hasFixedRatio) {
      bench.model.driven = {run.drive != shared::WD_REAR, run.drive != shared::WD_FRONT};  // the ratio depends on it
      Preset("menu", "ratio_mode", "2");
      Preset("dyno1", "ratio", QString::number(bench.model.Ratio(3)));
    }
    for (const auto& [section, key, value] : run.settings) Preset(section, key, value);
  }

  // Waits like Await, and notes the most of everything while it counts.
  void Watch(
      const std::function<bool()>& seen, double seconds = 90,
      const std::function<bool()>& counts = [] { return true; }) {
    platform::Timer sampler(20, [&] {
      if (counts()) NoteSample();
    });
    sampler.start();
    Await(
        [&] {
          if (!counts()) return seen();
          const virtualbench::Truth now = bench.Now();
          const auto raise = [](double& most, double value) { most = std::max(most, value); };
          raise(truth.wheelPower, now.wheelPower);
          raise(truth.enginePower, now.enginePower);
          const double power = run.isCorrected ? now.enginePower : now.wheelPower;
          if (now.engineRpm > 0) raise(truth.torque, power / (now.engineRpm * M_PI / 30));
          raise(truth.rollerRpm, now.rollerRpm);
          raise(truth.speed, now.rollerRpm * bench.model.Diameter() * M_PI * 0.06);
          return seen();
        },
        seconds);
  }

  void Pull(bool coasts = true) {
    PullOn(coasts);
    truth.torque = 0;  // a test has one ratio, and lower gears give the rollers more torque
  }
  void PullInOneGear() {
    bench.driver.GetReady();
    Pass(5);
    PullOn();
  }
  void PullOn(bool coasts = true) {
    Record();
    bench.driver.Pull();
    Watch([&] { return coasts ? bench.driver.Stops() : !bench.driver.Accelerates(); });
    app::NextRunState(0);
    app::CloseResultsPopup();
    bench.driver.Stop();
    Await([&] { return bench.model.Stands(); });
  }

  void Drive() {
    truth = {};
    run.drives ? run.drives(*this) : Pull();
  }

  // What the list shows of the newest test, back in the model's units and without the correction for the weather.
  static Figures Listed() {
    app::RefreshTestResults(false);
    const auto cell = [](int column) { return app::Tests.Number(0, column); };
    const double factor = cell(app::column::CorrectionFactor);
    const QString power = app::Tests.Text(0, app::column::PeakPower);  // "wheel (engine) / where"
    const app::Units& units = app::MeasurementUnits;
    return {.wheelPower = cell(app::column::PeakPower) * units.powerFactor / factor,
            .enginePower = app::TextValue(power.section('(', 1)) * units.powerFactor / factor,
            .speed = cell(app::column::MaxSpeed),
            .rollerRpm = cell(app::column::MaxRollerRpm),
            .torque = cell(app::column::PeakTorque) * units.torqueFactor / factor};
  }

  void NoteSample() {
    if (app::RecCtrl(shared::CTRL_rec_pause) != 0) return;
    const virtualbench::DynoModel& model = bench.model;
    const double rpm = model.RollerRpm() * model.Ratio(3);
    const Figures::Sample sample{int(app::TestValue(0, shared::TD_PosRecord)), rpm, model.WheelPower()};
    if (std::max(model.throttle, model.actuator) == 1 && !model.clutchPressed) truth.delivered.push_back(sample);
    if (model.clutchPressed && model.footBrake == 0 && rpm > 1000) truth.taken.push_back(sample);
  }

  const Run& run;
  Figures truth;
};
