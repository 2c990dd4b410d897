/*
 * Plays runs and sequences on the virtual bench and turns what the unit and the program then hold
 * into a map of named numbers. Run starts a type from the set-up, reads the map once it records
 * and brings the bench back to rest; Difference tells in which entries two such maps disagree.
 * Script and Profile start sequences that change many of the same settings, and Finish waits for
 * their end. A sequence played between two calls of Run therefore shows in Difference if it has
 * left one of these values changed.
 */
#pragma once

#include "app/brakecontrol/brakecontrol.h"
#include "app/sequencer/alarms/alarms.h"
#include "tests/program/sequencer/sequencer_bench.h"

namespace plain_runs {

using namespace app;
using namespace shared;

// A ramp and a pull as the set-up shows them: what the unit and the engine then work with can be compared.
struct PlainRuns : SequencerBench {
  using State = std::map<std::string, double>;

  // These presets go in behind those of SequencerBench, which name some of the same keys: seqTime0
  // is 8 there and 0.5 here, and the list of step speeds shrinks from three to one, which keeps
  // the runs short.
  explicit PlainRuns(bool keepsGauges)
      : SequencerBench({{"main", "keep_gauges_open", keepsGauges ? "1" : "0"},
                        {"modes", "auto_rpm_ini", "2200"},
                        {"modes", "auto_rpm_end", "5200"},
                        {"dyno1", "road_A", "123"},
                        {"enables", "enable_inverted_tests", "1"},
                        {"modes", "keep_last_coasting_data", "1"},
                        {"modes", "last_coasting_data", "K 0.5;0.002"},
                        {"TestData", "pressure", "900"},
                        {"main", "number_dynos", "2"},
                        {"dyno2", "diameter0", "700"},
                        {"dyno2", "inertia0", "40"},
                        {"dyno2", "teeth0", "30"},
                        {"dyno2", "ratio", "9"},
                        {"dyno2", "PID_KP", "7"},
                        {"step_test", "step_list_RPM", "3000|"},
                        {"step_test", "rec_time", "1"},
                        {"sequencer", "seqTime0", "0.5"},
                        {"sequencer", "seqTime1", "0.5"},
                        {"sequencer", "seqTime2", "0.5"},
                        {"sequencer", "seqTime3", "0.5"},
                        {"sequencer", "seqTime4", "0.5"}}) {}

  // Clutch and foot brake bring the rollers to a stand, and the hold after the test has to be over
  // too. Third gear is back in before Open, because Run goes straight on to choosing a type and
  // pressing start.
  void Rest() {
    HandleEscape(true);
    bench.driver.Drive({{.seconds = 30, .clutchPressed = true, .footBrake = 1}});
    EXPECT_TRUE(Await([&] { return bench.model.Stands() && !Runs() && !EndOfTestHold(); }, 40));
    bench.driver.Drive({{.gear = 3}});
    Open();
  }

  // What the unit has been told, and by what the engine starts and stops, once the run records.
  State Run(int type) {
    ChooseType(type);
    Click("cmdEmpezar");
    EXPECT_TRUE(AwaitState(WM_RECORD, 40)) << type;
    Pass(1);  // the rate is reached gradually
    State state;
    for (int key = CMD_MIN_KEY; key <= CMD_MAX_KEY; ++key)
      state["parameter " + std::to_string(key)] = bench.Parameter(key);
    for (const int item : {CTRL_ramp_rpm_mode, CTRL_auto_rpm_ini, CTRL_auto_rpm_end, CTRL_AutomaticStart,
                           CTRL_AutomaticStop, CTRL_stopmode, CTRL_test_mode, CTRL_ramp_transition_time,
                           CTRL_ramp_change_rpm, CTRL_ramp_change_slope, CTRL_road_A, CTRL_fixed_ratio}) {
      state["item " + std::to_string(item)] = RecCtrl(item);
    }
    // And by what its figures are worked out.
    using namespace column;
    for (const column::Column cell :
         {column::Ratio, Temperature, Humidity, Pressure, Diameter1, Teeth1, Inertia1, DrivetrainInertia,
          column::EngineInertia, TransmissionCorrection, column::TyreDiameter, RollerFilter}) {
      state["cell " + std::to_string(cell)] = Tests.Number(0, cell);
    }
    for (const int item : {TD_Losses_A, TD_Losses_B, TD_RecalculateCoast, TD_rollers_array}) {
      state["of the test " + std::to_string(item)] = TestValue(0, item);
    }
    state["channels"] = TestValue(0, TD_Channels);
    state["weather"] = TestValue(TEST_GRD, TD_WSCorrFactor);
    state["live power"] = LiveUnitOf(CH_POWER).scale;
    state["gears"] = double(Config.CurrentTestHeader.gears_list.size());
    // Free rollers follow no target.
    for (const int key : {CMD_RAMP_RATE, CMD_MIN_RPM, CMD_MAX_RPM, CMD_PID_TARGET}) {
      if (type == TM_INERTIAL) state.erase("parameter " + std::to_string(key));
    }
    // The bench comes to rest only after the whole map has been read, since ending the run changes
    // much of what it holds.
    Rest();
    return state;
  }

  // "parameter 200: 5300 for 0", and so on.
  static std::string Difference(const State& now, const State& before) {
    // Values are compared exactly, and at() throws when before lacks a name. Compare runs of the
    // same type: a ramp set against an earlier inertial run would throw over the four target
    // entries that Run erases from the latter.
    std::ostringstream text;
    for (const auto& [name, value] : now) {
      if (value != before.at(name)) text << name << ": " << value << " for " << before.at(name) << ", ";
    }
    return text.str();
  }

  // The text in end follows the common lines directly. They finish with a line break, so it starts
  // on a line of its own and may also be empty.
  void Script(const char* end) {
    SequencerSettings.FileName_seq = Written(
        "all.seq", QByteArray("MIN_RPM = 3000\nMAX_RPM = 3500\nSTOP_MODE = H\nRAMP_TRANS_TIME = 3\n"
                              "SET_GEARS = 9-8-7\nRAMP_CHANGE_RPM = 3200\nRAMP_CHANGE_SLOPE = 50\nAUTO_START = ON\n"
                              "AUTO_STOP = ON\nRATIO = 2\nKP = 7\nTI = 9\nTD = 3\nMODE = S\nREF = 3000\nTHR = 30\n") +
                       end);
    StartSequencer(SEQ_SCRIPT);
  }
  void Profile(const char* name, const char* rows) {
    SequencerSettings.FileName_csv = Written(name, QByteArray("//TYPE=SPACE\n") + rows);
    StartSequencer(SEQ_DRIVE_PROFILE);
  }
  void Finish() {
    EXPECT_TRUE(Await([] { return !Runs() && !IsRecording(); }, 60));
  }
};

}  // namespace plain_runs
