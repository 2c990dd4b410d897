/*
 * Plays an operator who tests vehicle after vehicle on a simulated bench, and notes how long the
 * program's event loop was kept busy in one go. Do names the current activity and carries it out;
 * a timer meanwhile cuts the work into turns, and EndTurn books the longest under that name, per
 * vehicle. Record takes a run from start to standstill and remembers its file, which ReadBack
 * later opens and compares. Expect throws at the first thing that goes wrong, so the figures come
 * from a day that went as planned.
 */
#pragma once

#include <QDir>
#include <map>

#include "app/corrections/corrections.h"
#include "app/corrections/road/frm_road_simul.h"
#include "app/devices/devices.h"
#include "app/gauges/gauges.h"
#include "app/reports/preview/frm_printer.h"
#include "app/reports/preview/printer.h"
#include "app/reports/reports.h"
#include "benchmarks/app/offscreen_application.h"
#include "tests/program/sequencer/sequencer_bench.h"
#include "tests/support/instruments.h"

namespace app {

// An infrared sensor and a fan inverter.
struct DevicesOfTheDay {
  static constexpr float celsius = 61.5;
  DevicesOfTheDay() {
    sensor.Answer("C\r\n", peers::InfraredAnswer(celsius));
    // Counts the request and then echoes it as the answer; TestAVehicle checks the count.
    inverter.Answer([this](const QByteArray& request) { return ++inverterFrames, request; });
  }
  peers::SerialPeer sensor{7}, inverter{8};
  int inverterFrames = 0;
};

// The operator of a bench with dashboard, alarms and devices. Whatever does not go as he expects is thrown.
class WorkingDay : DevicesOfTheDay, public SequencerBench {
 public:
  // Matches TestAVehicle: seven types, two sequences and one road cycle.
  static constexpr int runsOfAVehicle = 10;

  // DevicesOfTheDay is the first base, so sensor and inverter exist before the program starts and
  // looks for them.
  WorkingDay() : SequencerBench(Settings(), {.ownDriver = true}, Later) {
    Config.keep_gauges_open = 1;  // only now, or the start of the program would have opened them, unmeasured
    Window().showNormal();
    Window().resize(1920, 1040);
    Pass(1);
    // A timer of 0 ms fires once the waiting events are done, so each timeout closes one turn and
    // opens the next. Starting it last keeps the start of the program out of the figures.
    turn.callOnTimeout([this] { EndTurn(); });
    turn.start(0);
    BeginTurn();
  }

  // Every kind of run, a report of them all, and an empty list for the next one.
  void TestAVehicle() {
    using namespace shared;
    OpenDashboard();
    for (const int type : {TM_INERTIAL, TM_INERTIAL, TM_STEADY, TM_RAMP, TM_BRAKE, TM_TORQUE, TM_STEP_TEST}) Run(type);
    RunSequence(SEQ_SCRIPT, "sample.seq");
    RunSequence(SEQ_DRIVE_PROFILE, "sample.csv");
    RunCycle();
    Report();
    Do("closing and clearing", [] { CloseGaugeFrame(); });
    ReadBack();
    // Set back to 0 as it is read, so that each vehicle has to bring frames of its own.
    Expect(std::exchange(inverterFrames, 0) > 0, "the fan inverter was told nothing");
    bench.ClearLog();
    // Objects given to deleteLater wait for the outer event loop, which this work does not return
    // to; without this they would pile up from vehicle to vehicle.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    ++vehicles;
  }

  // Its first seconds.
  void Replay(const QString& profile) {
    OpenDashboard();
    SetUp([this] { ChooseType(shared::TM_SEQUENCER); });
    Do("opening another window", [this] { Sequencer(SEQ_DRIVE_PROFILE); });
    Do("opening a profile", [&] { Sequencer(SEQ_DRIVE_PROFILE, profile); });
    Record([this] { Click("cmdEmpezar"); }, [] { Pass(10), StopSequencer(); });
  }

  // After work that is not the program's.
  void BeginTurn() {
    // Processor time of this thread alone, so a wait for the processor does not count. The clock
    // beside it reveals pauses.
    cpuAtTurn = CpuSeconds();
    clockAtTurn = platform::Now();
  }

  int runs = 0;
  // Of the events, in ms, by what he was doing: one for each vehicle that he did it for.
  std::map<std::string, std::vector<double>> longestTurns;

 private:
  static Presets Settings() {
    static const QByteArray cycle = platform::FindFile("sample_cycle.csv").toUtf8();
    const auto alarm = [](int key, const char* limits) {
      return QByteArray::number(key, 16) + ",Alarm," + limits + ",,0,";
    };
    static const QByteArray hot = alarm(shared::CH_IR_0, "90,100,3-Fan 1,Higher,120,2-Throttle"),
                            fast = alarm(shared::CH_CALC_RPM, "3000,4000,4-Fan 2,Higher,12000,9-Emergency Brake");
    // Static like the texts above, so that they are still there when the list is used after the
    // return.
    static const QByteArray keys[] = {AlarmSettingKey(0).toUtf8(), AlarmSettingKey(1).toUtf8()};
    return {{"alarms", "alarm_enabled", "1"},
            {"alarms", "audio_on", "0"},
            {"alarms", keys[0], hot},
            {"alarms", keys[1], fast},
            {"enables", "enable_external_sources", "1"},
            {"enables", "enableVFD", "1"},
            {"IR", "COM0", "7"},
            {"VFD", "COM", "8"},
            {"roadsimul", "enable_WLTP_cycle", "1"},
            {"roadsimul", "WLTP_file", cycle}};
  }

  // The message counts from 1 and names the run under way, as runs grows only at the end of
  // Record.
  void Expect(bool holds, const QString& otherwise) const {
    if (!holds) throw std::runtime_error(QString("run %1, %2: %3").arg(runs + 1).arg(doing, otherwise).toStdString());
  }
  // The name is set before the deed, because turns that end during it are booked under it. It
  // stays until the next Do, so later waiting counts there too. A message that nobody expected, or
  // a control that failed, ends the day.
  void Do(const char* what, const std::function<void()>& deed) {
    doing = what;
    deed();
    Pass(0.6);
    if (!messages.shown.empty()) Expect(false, messages.shown[0].text);
    Expect(!testing::UnitTest::GetInstance()->Failed(), "a control could not be used");
  }
  void OpenDashboard() {
    Expect(!IsGaugeFrameOpen(), "the dashboard is open already");
    Do(vehicles == 0 ? "first opening of dashboard and set-up" : "opening dashboard and set-up", [this] { Open(); });
  }
  void SetUp(const std::function<void()>& deed) { Do("setting up", deed); }
  void Enter(const char* field, const char* text) {
    SetUp([&] { Type(field, text); });
  }
  void Tick(const char* box) {
    // A click toggles, so a box that is ticked already is left alone, as in the second inertial
    // run.
    if (!Control<QAbstractButton>(box).isChecked()) SetUp([&] { Click(box); });
  }

  void Run(int type) {
    using namespace shared;
    SetUp([&] { ChooseType(type); });
    if (type == TM_STEADY) Enter("txtSteadyRPM", "3500");
    if (type == TM_BRAKE) SetUp([this] { Control<QSlider>("vBrake").setValue(10); });
    if (type == TM_TORQUE) Enter("txtTorqueDemand", "70");
    if (type == TM_STEP_TEST) SetUp([this] { Control<QComboBox>("cmbTHR").setCurrentIndex(1); });
    if (type == TM_INERTIAL) Tick("chkAutomaticStop");
    Record([this] { Click("cmdEmpezar"); },
           [&] {
             if (type == TM_STEP_TEST) Expect(AwaitState(WM_COASTING), "the steps do not end");
             // The second alarm in Settings names Fan 2, so the bit of that relay shows that
             // alarms are worked out during the run.
             if (type == TM_INERTIAL) Expect(Await([this] { return bench.Relays() >> RELAY_FAN2 & 1; }), "no alarm");
             if (type != TM_STEADY && type != TM_STEP_TEST) return;
             // A steady run gets 10 s, a step test 1 s after it has begun to coast; the key then
             // ends what still records. The other types end without help, which Record waits for.
             Pass(type == TM_STEADY ? 10 : 1);
             if (IsRecording()) Press(Qt::Key_F5);
           });
  }

  void RunSequence(int mode, const char* file) {
    SetUp([this] { ChooseType(shared::TM_SEQUENCER); });
    Hands sequencer;
    Do("opening another window", [&] { sequencer = Sequencer(mode, Sample(file)); });
    Record([this] { Click("cmdEmpezar"); });
    Do("closing and clearing", [&] { sequencer.window->close(); });
  }

  void RunCycle() {
    SetUp([this] { ChooseType(shared::TM_INERTIAL); });
    Do("opening another window", [this] { Choose("mnRoadSimul"); });
    const Hands road{platform::Loaded<frmRoadSimul>()};
    for (const char* box : {"chkRecTest", "chkWLTPTrial"})
      SetUp([&] { road.Control<QCheckBox>(box).setChecked(true); });
    // The bench gets the rows that the program has loaded, so both go by the same cycle. They are
    // cleared after the run, before another type is driven.
    for (const RoadCycleRow& row : LoadedCycle.RoadCycleTable) {
      bench.cycle.push_back({row.StartSpeed, row.EndSpeed, row.Duration, row.Gear});
    }
    const MessageAnswers discardsSamples(Answer::Yes);
    Record([&] { road.Key(Qt::Key_F5); },
           [&] {
             // Record has by now spent 0.6 + 0.1 + 0.6 = 1.3 s, besides waiting for the recording;
             // the 2 s less allow for that.
             Pass(LoadedCycle.CycleTotalTime - 2);
             road.Key(Qt::Key_Escape);
           });
    bench.cycle.clear();
    Do("closing and clearing", [] { CloseRoadSimulation(); });
  }

  // Start and drive are the caller's; the checks around them are the same for each kind of run.
  // The rollers must stand before it returns, or the next run would begin with them turning.
  void Record(
      const std::function<void()>& start, const std::function<void()>& drive = [] {}) {
    const int before = Tests.Count();
    Do("start of a run", start);
    Expect(Await(IsRecording), "nothing is recorded");
    Pass(0.1);
    Do("recording", [] { SetTestAirSpeed(80); });
    Expect(IsGaugeFrameOpen(), "the dashboard is closed");
    drive();
    Expect(Await([] { return !IsRecording(); }, 120), "it does not end");
    Pass(2);
    Do("between runs", [] { SetTestAirSpeed(20); });
    bench.driver.Stop();
    Expect(Await([this] { return bench.model.Stands(); }), "the rollers do not stop");
    Expect(Tests.Count() == before + 1, "it is not in the list");
    // The newest test is at 0. Its length is kept to show in ReadBack that the file is whole.
    saved.push_back({Tests.Text(0, column::Path), EngineControl->testsize(0)});
    ++runs;
  }

  void Report() {
    Expect(ConnectionState == LINK_RUNNING, "no frames arrive");
    PrinterAnswer = platform::HomeFolder() + "report.pdf";
    // A report left by the vehicle before would otherwise pass the size check below.
    QFile::remove(PrinterAnswer);
    // The size is checked as soon as Do returns, so the printing must come from a timer set before
    // the preview opens. It changes the name itself, to be booked apart from the preview.
    platform::Timer::singleShot(2000, &turn, [this] {
      doing = "report as PDF";
      if (auto* preview = platform::Loaded<frmPrinter>()) preview->Find<QAction>("mnImprimir")->trigger();
    });
    Do("report preview", [this] { Choose("mnPreview"); });
    Expect(QFileInfo(PrinterAnswer).size() > 10'000, "there is no report");
    for (int test = 0; test < Tests.Count(); ++test) {
      const QString peak = Tests.Text(test, column::PeakTorque);
      Expect(TextValue(peak) < 500, "no such car has a torque of " + peak);
    }
  }

  // Each run from its file: whole, with the rollers turning and the sensor heard.
  void ReadBack() {
    Do("closing and clearing", [this] { Choose("mnRemoveAll"); });
    // Takes the list and leaves it empty for the next vehicle.
    for (const auto& [path, samples] : std::exchange(saved, {})) {
      const FileAnswers file({path});
      Do("opening a test", [this] { Choose("mnAbrir"); });
      Expect(Tests.Count() == 1 && samples > 200 && EngineControl->testsize(0) == samples, path + " is not whole");
      // The middle sample, away from the slow start and end of a run. The temperature there must
      // be within 0.1 of the sensor's constant 61.5.
      const auto midway = [at = samples / 2](int key) {
        return EngineControl->DataMatrixF(0, at, EngineControl->FindCh(0, key));
      };
      Expect(midway(shared::CH_ROLLER_M) > 100, path + " has no speed");
      Expect(std::abs(midway(shared::CH_IR_0) - celsius) < 0.1, path + " has no temperature");
      Do("closing and clearing", [this] { Choose("mnRemoveAll"); });
    }
  }

  // A turn takes its processor time and its pauses. The machine's load is left out, and so is waiting for the disk.
  void EndTurn() {
    turn.start(0);
    // The exchange yields the former state, and the right side then sees the new one: true just in
    // the turn in which recording stopped. That turn is booked as the end of the run, whatever was
    // being done.
    if (std::exchange(wasRecording, IsRecording()) && !wasRecording) doing = "end of a run";
    // The pump puts painting off, but what a deed has changed is painted before the next frame is read.
    if (CpuSeconds() - cpuAtTurn > 0.003) pump.Paint();
    // A pause moves the held clock by more than its step. How much of that was the step is not known: all counts.
    const double moved = platform::Now() - clockAtTurn, paused = moved > Pump::step * 1.01 ? moved : 0;
    std::vector<double>& longest = longestTurns[doing];
    // Opens a new entry at the first turn of an activity for this vehicle. With vehicles at 0, the
    // first turn finds 0 <= 0 and adds one, the second finds 1 <= 0 and does not; for the next
    // vehicle 1 <= 1 adds another. So back() below has an entry to work on.
    if (std::exchange(lastVehicle[doing], vehicles + 1) <= vehicles) longest.push_back(0);
    longest.back() = std::max(longest.back(), (CpuSeconds() - cpuAtTurn + paused) * 1000);
    BeginTurn();
  }

  std::vector<std::pair<QString, int>> saved;  // file and samples
  // Keeps the pointer, not a copy, so it must be given literals.
  const char* doing = "between runs";
  size_t vehicles = 0;                        // that are done
  std::map<std::string, size_t> lastVehicle;  // for which he did it, from 1
  QTimer turn;
  double cpuAtTurn = 0, clockAtTurn = 0;
  bool wasRecording = false;
};

}  // namespace app
