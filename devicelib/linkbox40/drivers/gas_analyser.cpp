#include "devicelib/linkbox40/drivers/gas_analyser.h"

namespace devicelib {

int GasAnalyser::Open(int port, int protocol) {
  Close();
  ClearAll(values);
  statusText.clear();
  if (protocol < GAS_FRAMED || protocol > GAS_BYTE_SUM) return 0;
  codec = GasCodec(static_cast<GasProtocol>(protocol));
  if (!link.Open(port, codec.Baud())) return 0;
  patience.SetOneSecond(codec.PeriodMs());
  timer.start(codec.PeriodMs());
  return 1;
}

void GasAnalyser::Close() {
  timer.stop();
  link.Close();
}

int GasAnalyser::Command(int command, int) {
  link.Write(codec.Command(command));
  return 0;
}

void GasAnalyser::Tick() {
  if (patience.RunsOut()) {
    ClearAll(values);
    codec.Forget();
  }
  if (link.Simulated()) return Take(codec.Simulate());
  for (const GasReading& reading : codec.Feed(link.Read())) Take(reading);
  link.Write(codec.Request());
}

void GasAnalyser::Take(const GasReading& reading) {
  patience.SetOneSecond(codec.PeriodMs());
  if (!reading.statusText.isEmpty()) statusText = reading.statusText;
  for (int channel = 0; channel < gasChannels; ++channel) {
    const std::optional<double> value = reading.values[channel];
    if (!value) {
      values[channel].Clear();
    } else if (reading.settled) {
      values[channel].Publish(*value);
    } else {
      values[channel].PublishUnmarked(*value);
    }
  }
}

}  // namespace devicelib
