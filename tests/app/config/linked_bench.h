/*
 * Joins the program's link code to a simulated bench through a local TCP port. The constructor
 * sets the global link state, wires the engine's signals to the program's handlers and passes on
 * the port the bench listens on. A test then calls Connect, or Open with waits of its own, while
 * the pump advances the bench; incoming text goes through TakeLine and echoed commands through
 * TakeEchoes.
 */
#pragma once

#include <gtest/gtest.h>

#include <functional>

#include "app/config/config.h"
#include "app/services/services.h"
#include "engine/engine.h"
#include "platform/files.h"
#include "platform/places.h"
#include "platform/wait.h"
#include "shared/rec_ctrl.h"
#include "tests/support/pump.h"
#include "virtualbench/bench/virtual_bench.h"

// The program's link to a virtual bench, with the main window's part in it. Whenever events run, time passes as fast as
// both can work.
struct LinkedBench {
  explicit LinkedBench(const virtualbench::Options& options = {}) : bench(options) {
    app::EngineControl = &control;
    app::Config = {};
    app::Config.AutoQvx = app::Config.AutoPrescaler = app::Config.new_scales = 1;
    app::Bench.RollerTeeth = {60, 60, 60, 60};
    app::ConnectDebounceTime.Set(0);
    app::StopResendTime.Set(0);
    app::OpenConfigTrace();

    using Control = engine::QVView41;
    QObject::connect(&control, &Control::OnConnected, app::RunConnectSequence);
    QObject::connect(&control, &Control::OnDisconnected, app::OnUnitDisconnected);
    QObject::connect(&control, &Control::OnConfigOK, app::OnUnitConfigFrame);
    QObject::connect(&control, &Control::OnConfigNOK, app::OnUnitConfigFrameBad);
    QObject::connect(&control, &Control::OnString, [this] {
      // One signal may stand for several waiting lines, so they are read until an empty one comes.
      for (QString line; !(line = control.GetCommsString()).isEmpty();) TakeLine(line);
    });
    QObject::connect(&control, &Control::OnCommand, [this] { TakeEchoes(); });
    app::DisconnectHooks();
    control.RemoteHost("127.0.0.1");
    control.TCPport(bench.ListenTcp());
    alive.start();
  }

  ~LinkedBench() {
    // The port is closed and the windows are shut before the global state is reset, while control
    // and bench still exist.
    control.PortClose();
    for (platform::Form* form : platform::Forms()) form->close();
    app::ConnectionState = app::LINK_DOWN;
    app::UnitConnected = false;
  }

  bool Connect() {
    Open();
    platform::WaitUntil([] { return app::ConnectionState >= app::LINK_STOPPED; }, 20);
    // The state is looked at again after a short while, so a link that drops right after
    // connecting counts as a failure.
    Pass(0.1);
    return app::ConnectionState >= app::LINK_STOPPED;
  }

  void Open() {
    app::ConnectDebounceTime.Set(0);
    control.PortOpen(0);
    app::TellUnit('S');
  }

  static void Pass(double seconds) { platform::Wait(seconds); }

  float Item(int item) const { return control.RecCtrl(item); }

  // What "config.log" has gained since the last call.
  QString Log() {
    // Latin-1 gives one character for each byte, so the text length can be compared with the file
    // size in "logged".
    const QString all = QString::fromLatin1(platform::ReadFile(platform::DataFolder() + "config.log"));
    const QString added = all.mid(logged);
    logged = all.size();
    return added;
  }

  engine::QVView41 control;
  virtualbench::VirtualBench bench;

 private:
  static void SayAlive() {
    if (app::UnitConnected && app::ConnectionState == app::LINK_STOPPED) app::TellUnit('D');
  }

  void TakeLine(const QString& line) {
    if (line.startsWith("%V-")) {
      app::SetUnitModel(int(Item(shared::CTRL_qvx_device)));
      // A "%V-5" gives 5 and switches the checksum on; "%V-4", or a rest that is no plain number,
      // switches it off.
      control.RecCtrl(shared::CTRL_qv4_checksum, line.mid(3).toInt() > 4);
    }
    if (line.startsWith("%ECHO")) control.RecCtrl(shared::CTRL_echo_cmd_enabled, -1);
    if (line.startsWith('$') && !app::ChannelListDeadline.Passed()) app::ChannelListReceived = true;
  }

  void TakeEchoes() {
    for (;;) {
      float value = control.ReadCmdBuffer(0);
      const int key = int(control.ReadCmdBuffer(1));
      if (key == -1) return;
      // The value is handed on by reference. ApplyUnitParameter may correct it, as it turns drive
      // mode 9 into 0, so it is reported a second time to keep the corrected value.
      app::OnUnitParameterReceived(key, value);
      app::ApplyUnitParameter(key, value);
      app::OnUnitParameterReceived(key, value);
    }
  }

  // Members are destroyed in reverse order, so the timer and the pump are gone before the bench
  // and the control they use.
  Pump pump{[this](double seconds) { bench.Advance(seconds); }};
  platform::Timer alive{500, SayAlive};
  // This is set before the constructor's body runs, so lines left by earlier tests are skipped,
  // but whatever opening the trace writes counts as new.
  qsizetype logged = platform::ReadFile(platform::DataFolder() + "config.log").size();
};
