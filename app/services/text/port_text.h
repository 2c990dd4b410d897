#pragma once

#include <QString>

namespace app {

// A port as windows show it: "OFF", "(simulation)", "FTDI", "FTDI (0xA)", "COM 3"; a network address stays as it is.
QString PortNumberToText(const QString& port);
QString PortNumberToText(int port);

}  // namespace app
