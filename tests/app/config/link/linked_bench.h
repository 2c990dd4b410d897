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

// The program's link to a virtual bench. Whenever events run, time passes as fast as both can work.
struct LinkedBench {
  explicit LinkedBench(const virtualbench::Options& options = {}) : bench(options) {
    app::EngineControl = &control;
    app::Config = {};
    app::Config.AutoQvx = app::Config.AutoPrescaler = app::Config.new_scales = 1;
    app::Bench.RollerTeeth = {60, 60, 60, 60};
    app::ConnectDebounceTime.Set(0);
    app::StopResendTime.Set(0);
    app::OpenConfigTrace();

    app::DisconnectHooks();
    app::HearUnit();
    control.RemoteHost("127.0.0.1");
    control.TCPport(bench.ListenTcp());
    alive.start();
  }

  ~LinkedBench() {
    control.PortClose();
    for (platform::Form* form : platform::Forms()) form->close();
    app::ConnectionState = app::LINK_DOWN;
    app::UnitConnected = app::KeepUnitRunning = false;
  }

  bool Connect() {
    Open();
    platform::WaitUntil([] { return app::ConnectionState >= app::LINK_STOPPED; }, 20);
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
    const QString all = QString::fromLatin1(platform::ReadFile(platform::DataFolder() + "config.log"));
    const QString added = all.mid(logged);
    logged = all.size();
    return added;
  }

  engine::QVView41 control;
  virtualbench::VirtualBench bench;

 private:
  Pump pump{[this](double seconds) { bench.Advance(seconds); }};
  platform::Timer alive{500, [] {
                          if (app::UnitConnected) app::KeepUnitGoing();
                        }};
  qsizetype logged = platform::ReadFile(platform::DataFolder() + "config.log").size();
};
