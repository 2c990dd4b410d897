/*
 * Prepares the application on the virtual bench so that a test can start a run, move it on and
 * watch its states. The constructor clears the stored settings, connects the modules to the
 * engine's events, loads the settings and then overrides what the tests depend on. A test with a
 * live link calls Connect first, then Press and Reach; others set the state directly. Much of this
 * is global state, so the destructor closes the gauges, empties the test list and goes back to
 * WM_IDLE.
 */
#pragma once

#include <QTemporaryDir>

#include "app/channels/channels.h"
#include "app/gauges/gauges.h"
#include "app/runcontrol/run_memory.h"
#include "app/runcontrol/runcontrol.h"
#include "app/testfiles/testfiles.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"
#include "tests/app/config/link/linked_bench.h"
#include "tests/app/config/setup_window.h"
#include "tests/app/config/window_of_kind.h"

template <class Kind>
struct ConsoleForm : WindowOfKind<Kind> {
  // Notes the button's number and does nothing else, so a test can compare the order of presses.
  void Press(app::ConsoleButton button) override { pressed += int(button); }
  QList<int> pressed;
};

// A new installation on the virtual bench, with the main window's part in a run.
struct RunBench : LinkedBench {
  explicit RunBench(const virtualbench::Options& options = {}) : LinkedBench(options) {
    using namespace app;
    platform::Settings().DeleteApplication(settingsOwner);
    // Numbered texts let a test name a message by its index, as in "text 146", whatever the
    // language.
    for (int i = 0; i <= 900; ++i) LangText(i, QString("text %1").arg(i));
    SequencerState = {};
    Run = {};
    ConnectChannels();
    ConnectTestFiles();
    QObject::connect(&control, &engine::QVView41::OnRecModeChanged, [this] {
      // An event that repeats the last state is left out, so the list holds changes only.
      if (states.isEmpty() || states.last() != RunState()) states += RunState();
    });
    ConnectRunControl();
    hooks::HideGauges = [] {
      if (!Config.keep_gauges_open) CloseGaugeFrame();
    };
    // Loading the settings may replace the port, so the one in use before is put back, together
    // with the local address.
    const int port = control.TCPport();
    LoadAllSettings();
    control.RemoteHost("127.0.0.1");
    control.TCPport(port);
    LoadRampSettings();
    LoadDynoProfile();
    LoadChannelSettings();
    ApplyUnits();
    TestFolder = Config.save_path = folder.path() + '/';
    Config.autosave = 1;
    Config.CurrentTestHeader.use_upper_case = 0;
    Config.disable_connection_window = 1;
    Config.RollerInertia.fill(float(bench.model.rollers.inertia));
    // The model's diameter is scaled by 1000: 0.4 there becomes 400 here.
    Bench.RollerDiameter.fill(float(bench.model.rollers.diameter * 1000));
    Bench.GearRatio = float(bench.model.Ratio(3));
    SetFixedRatio(Bench.GearRatio);
    control.RecCtrl(shared::CTRL_auto_rpm_ini, 2000);
    control.RecCtrl(shared::CTRL_auto_rpm_end, 5000);

    QObject::connect(&control, &engine::QVView41::OnDataFrame, CheckStartRpmReached);
  }
  ~RunBench() {
    app::CloseGaugeFrame();
    app::RemoveAllTests();
    app::RunState(shared::WM_IDLE);
  }

  bool Connect() {
    if (!LinkedBench::Connect()) return false;
    app::RefreshAvailableChannels();
    // Drops the states noted while connecting, so the list begins with the run itself.
    states.clear();
    return true;
  }

  // Presses Start and lets the run go on for a while.
  void Press(double seconds = 0.6) {
    // The default pause of 0.6 s outlasts the half second in which NextRunState ignores another
    // press.
    app::NextRunState(0);
    Pass(seconds);
  }
  bool Reach(int state, double seconds = 60) {
    platform::WaitUntil([state] { return app::RunState() == state; }, seconds);
    // The wait may also end by its time limit, so the state is looked at once more.
    return app::RunState() == state;
  }
  static QString Cell(int column) { return app::Tests.Text(0, column); }
  QStringList Files() const { return QDir(folder.path()).entryList(QDir::Files); }

  QTemporaryDir folder;
  app::MessageAnswers messages;
  QList<int> states;  // that the run went through
};
