#pragma once

#include <gtest/gtest.h>

#include <QStringList>

#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "engine/link/unit_transport.h"
#include "platform/clock.h"
#include "platform/wait.h"
#include "shared/rec_ctrl.h"
#include "tests/support/pump.h"
#include "virtualbench/bench/virtual_bench.h"

// The engine, connected to a virtual bench over the network; time passes as fast as both can work.
struct OnTheBench {
  explicit OnTheBench(const virtualbench::Options& options = {}) : bench(options) {
    QObject::connect(&engine, &engine::Engine::OnString, [this] {
      for (QString line; !(line = engine.link->GetCommsString()).isEmpty();) lines += line;
    });
    QObject::connect(&engine, &engine::Engine::OnConnected, [this] { ++connections; });
    QObject::connect(&engine, &engine::Engine::OnDisconnected, [this] { ++disconnections; });
    QObject::connect(&engine, &engine::Engine::OnDataFrame, [this] { ++frames; });
    engine.options.RemoteHost = "127.0.0.1";
    engine.options.TCPport = static_cast<int16_t>(bench.ListenTcp());
    tick.start();
  }

  bool Connect() {
    engine.transport->PortOpen(0);
    Send("S");
    const bool known = platform::WaitUntil(
        [this] { return engine.link->RecCtrl(shared::CTRL_qvx_device) > 0 && connections > 0; }, 10);
    // As the program does after the unit's version.
    engine.link->RecCtrl(shared::CTRL_qv4_checksum, engine.link->RecCtrl(shared::CTRL_vFW) > 4);
    Pass(0.1);
    return known;
  }

  void Send(const char* letter) { engine.transport->Write(letter, 1); }

  static void Pass(double seconds) { platform::Wait(seconds - Pump::step / 2); }

  float Live(int key) const { return engine.link->LiveValue(key); }

  virtualbench::VirtualBench bench;
  engine::Engine engine;
  QStringList lines;
  int connections = 0, disconnections = 0, frames = 0;

 private:
  Pump pump{[this](double seconds) { bench.Advance(seconds); }};
  platform::Timer tick{20, [this] { engine.Tick(); }};
};
