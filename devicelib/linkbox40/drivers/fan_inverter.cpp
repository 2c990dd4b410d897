#include "devicelib/linkbox40/drivers/fan_inverter.h"

#include <QThread>

#include "devicelib/linkbox40/codecs/inverter_codec.h"
#include "devicelib/linkbox40/trace.h"
#include "platform/wait.h"

namespace devicelib {

// The bus has one pair of wires: for this long after a request it is the inverter's.
static constexpr int inverterAnswerMs = 30;

int FanInverter::Open(int port, int) {
  const int opened = link.Open(port, 19200);
  qCDebug(trace) << "HY_OPEN" << opened;
  return opened;
}

void FanInverter::Close() {
  AwaitBus();
  link.Close();
}

void FanInverter::AwaitBus() {
  if (busIsFree.Left() > 0) platform::Pause(busIsFree.Left());
}

bool FanInverter::Send(int function, int value) {
  AwaitBus();
  link.Discard();  // acknowledgements that nobody read
  return link.Write(InverterRequest(function, value, parameterData)) > 0 && !link.Simulated();
}

int FanInverter::Command(int function, int value) {
  if (function == INVERTER_PARAMETER_DATA) {
    parameterData = value;
  } else if (Send(function, value)) {
    busIsFree.Set(inverterAnswerMs * 0.001);
  }
  return 1;
}

float FanInverter::Value(int channel, int16_t*) {
  const int function = channel < 0 ? INVERTER_READ_PARAMETER : INVERTER_READ_STATUS, index = channel & 0x7FFF;
  if (!Send(function, index)) return -1;
  QThread::msleep(inverterAnswerMs);  // the answer takes real time, also while the clock is held
  return static_cast<float>(InverterReply(link.Read(), function, index).value_or(-1));
}

}  // namespace devicelib
