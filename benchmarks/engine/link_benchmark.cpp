/*
 * Measures what the link to the measuring unit costs the engine. Prepared frames go straight into
 * the link byte by byte, without a socket, either into the live test or into a recording. A second
 * benchmark times a tick of the engine while a local TCP connection is open and silent.
 */
#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QTcpServer>

#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "engine/link/unit_transport.h"
#include "platform/wait.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "virtualbench/bench/frames.h"

using namespace engine;
using namespace shared;

namespace {

// One second of the fullest frames: every channel that the largest unit has, 50 times.
QByteArray Second() {
  virtualbench::RawChannels raw;
  QByteArray bytes;
  for (int frame = 0; frame < 50; ++frame) {
    // Gives each channel its own value, which grows by one a frame. It wraps at 16 bits: key 255
    // starts at 65535 and is 0 in the next frame.
    for (size_t key = 0; key < raw.size(); ++key) raw[key] = static_cast<uint16_t>(key * 257 + frame);
    bytes += virtualbench::BlockFrame(raw);
  }
  return bytes;
}

void Introduce(DaqLink& link) {
  for (const char byte : QByteArray("%QV-6\r%V-7\r")) link.Receive(static_cast<uint8_t>(byte));
}

// Into the live test, or into a recording with all of its channels.
void SecondOfFrames(benchmark::State& state) {
  Engine engine;
  DaqLink& link = *engine.link;
  Introduce(link);
  const QByteArray bytes = Second();
  const bool records = state.range(0) != 0;
  for (auto _ : state) {
    if (records) {
      // Each round records into a newly added test, and the timer stands still while it is
      // prepared. Test and channels are there before recording is switched on.
      state.PauseTiming();
      engine.RemoveTest(-1);
      engine.AddTest(200);
      for (int key = CH_CALC_HP1; key < CH_CAN_BASE + 16; ++key) engine.AddCh(0, key, 200);
      engine.Process(0, -1);
      link.RecCtrl(CTRL_datarec, 1);
      link.RecCtrl(CTRL_waiting, WM_RECORD);
      state.ResumeTiming();
    }
    for (const char byte : bytes) link.Receive(static_cast<uint8_t>(byte));
  }
}
BENCHMARK(SecondOfFrames)->ArgName("recording")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// Nothing waits on an open connection.
void IdleTick(benchmark::State& state) {
  int argc = 0;
  QCoreApplication application(argc, nullptr);
  QTcpServer unit;
  // Without a port number the system picks a free one, so the options can be filled only after
  // this and must be set before PortOpen.
  unit.listen(QHostAddress::LocalHost);
  Engine engine;
  engine.options.RemoteHost = "127.0.0.1";
  engine.options.TCPport = static_cast<int16_t>(unit.serverPort());
  engine.transport->PortOpen(0);
  if (!platform::WaitUntil([&] { return unit.hasPendingConnections(); }, 5)) state.SkipWithError("no connection");
  platform::RunEvents();
  for (auto _ : state) engine.Tick();
}
BENCHMARK(IdleTick)->Unit(benchmark::kMicrosecond);

}  // namespace
