/*
 * Turns a port number into the words shown for it; a text with a point passes through as a network
 * address, and one without a number reads as 0, which is "OFF".
 */
#include "app/services/text/port_text.h"

#include "app/services/text/numbers.h"
#include "platform/ports.h"

namespace app {

QString PortNumberToText(const QString& port) {
  if (port.contains('.')) return port;
  const int number = ToLong(TextValue(port));
  if (number == 0) return "OFF";
  if (number == 1000) return "(simulation)";
  if (number == platform::firstAdapterPort) return "FTDI";
  if (number < platform::adapterPorts) return "COM " + port;
  return "FTDI (0x" + HexText(number - platform::adapterPorts) + ')';
}

QString PortNumberToText(int port) {
  return PortNumberToText(QString::number(port));
}

}  // namespace app
