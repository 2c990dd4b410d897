#include "devicelib/linkbox40/drivers/infrared_sensors.h"

#include "devicelib/linkbox40/codecs/bytes.h"

namespace devicelib {

// An answer without the echo of the request, the prompt and the line ends.
static QByteArray InfraredText(QByteArray answer) {
  answer.removeIf([](char byte) { return byte == 0 || byte == 'C' || byte == '\r' || byte == '\n' || byte == '>'; });
  return answer.left(100);
}

int InfraredSensor::Open(int port, int) {
  constexpr int baud = 19200;
  Close();
  timer.start();
  const bool opened =
      port == DEV_PORT_USB ? link.OpenDescribed({"Mirelco IR Sensor", "OMEGA USB"}, baud) : link.Open(port, baud);
  if (!opened) return 0;
  temperature.Clear();
  patience.SetOneSecond(timer.interval());
  return 1;
}

void InfraredSensor::Close() {
  link.Close();
  patience.Set(0);
  temperature.Copy(-1);
}

void InfraredSensor::Tick() {
  if (patience.RunsOut()) temperature.Clear();
  if (link.Simulated()) {
    patience.SetOneSecond(timer.interval());
    temperature.PublishUnmarked(10 * (index + 1) + Noise() * 0.000033333);
    return;
  }
  if (const QByteArray text = InfraredText(link.Read()); !text.isEmpty()) {
    patience.SetOneSecond(timer.interval());
    const auto degrees = LeadingNumber(text);
    degrees ? temperature.Publish(*degrees) : temperature.Store(0);
  }
  link.Write("C\r\n");
}

}  // namespace devicelib
