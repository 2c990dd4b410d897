#pragma once

#include <QComboBox>
#include <QStringList>

// Ports as the operator chooses them, and the numbers that stand for them: 0 none, 1 to 999 serial ports, 1000 the
// simulation, 1001 the network, 1002 the first USB adapter whose description fits.
namespace app {

// Each entry holds its number as data. The filter is a part of the device's name; USB adapters have "VCP" in it.
void FillPortCombo(QComboBox* combo, const QString& filter, int selectedPort, bool addSimulation, bool excludeUnitPort,
                   bool addFtdi);

// Appends "COM3  (ttyS2)" and the like; answers the new ones in one text, each followed by "|".
QString EnumSerialPorts(QStringList& entries, const QString& filter = {}, bool excludeUnitPort = false);

int PortNameToNumber(const QString& entry);
bool IsKnownFtdiDevice(const QString& description);  // an adapter that may be the unit

void SetTcpRemoteHost(const QString& address);  // of the unit on the network; empty takes the one in the settings
void RequestCanBusInfo();                       // the unit answers with the speeds of its CAN buses

}  // namespace app
