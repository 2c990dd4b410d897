#include "app/config/link/port_list.h"

#include "app/config/config_values.h"
#include "app/services/services.h"
#include "platform/ports.h"
#include "platform/wait.h"

namespace app {

static constexpr int simulationPort = 1000, networkPort = 1001;

int PortNameToNumber(const QString& entry) {
  if (entry.startsWith("WIFI") || entry.startsWith("TCP")) return networkPort;
  if (entry == "FTDI") return platform::firstAdapterPort;
  if (entry == "(simulation)") return simulationPort;
  return ToInteger(TextValue(entry.mid(3)));
}

QString EnumSerialPorts(QStringList& entries, const QString& filter, bool excludeUnitPort) {
  QString added;
  for (const platform::SerialPort& port : platform::SerialPorts()) {
    if (!port.name.contains(filter)) continue;
    if (excludeUnitPort && port.number == Config.MainPort) continue;
    entries << QString("COM%1  (%2)").arg(port.number).arg(port.name);
    added += entries.last() + '|';
  }
  return added;
}

void FillPortCombo(QComboBox* combo, const QString& filter, int selectedPort, bool addSimulation, bool excludeUnitPort,
                   bool addFtdi) {
  QStringList entries;
  if (addFtdi) entries << "FTDI";
  EnumSerialPorts(entries, filter, excludeUnitPort);
  if (addSimulation) entries << "(simulation)";

  combo->addItem("(OFF)", 0);
  combo->setCurrentIndex(combo->count() - 1);
  for (const QString& entry : entries) {
    const int number = PortNameToNumber(entry);
    combo->addItem(entry, number);
    if (number == selectedPort) combo->setCurrentIndex(combo->count() - 1);
  }
}

bool IsKnownFtdiDevice(const QString& description) {
  if (description.isEmpty()) return false;
  return std::any_of(Config.FTDI_filter.begin() + 1, Config.FTDI_filter.end(),
                     [&](const QString& filter) { return description.contains(filter); });
}

void SetTcpRemoteHost(const QString& address) {
  static const QString usual = "192.168.1.99";
  if (!address.isEmpty()) {
    Config.TcpRemoteHost = address;
  } else if (Config.TcpRemoteHost.isEmpty()) {
    Config.TcpRemoteHost = GetSettingValue(settingsOwner, "COMMS", "TCP_RemoteHost", usual);
  }
  if (EngineControl) EngineControl->RemoteHost(Config.TcpRemoteHost.isEmpty() ? usual : Config.TcpRemoteHost);
}

void RequestCanBusInfo() {
  static constexpr int busSpeeds = 95;
  if (EngineControl) EngineControl->EnquiryConfigData(busSpeeds);
  platform::Wait(0.1);
}

}  // namespace app
