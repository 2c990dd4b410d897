#pragma once

#include <QByteArray>
#include <array>

// The unit's linearisation of its brake: a percentage for each of 40 roller speeds.
namespace app {

constexpr int brakeTablePoints = 40, brakeTableRpmStep = 250;  // the first point is one step
extern std::array<float, brakeTablePoints> BrakeTable;

QByteArray BrakeTablePacket();
QByteArray BrakeLinearizationFile();

QByteArray SendBrakeTable();                      // answers the packet
bool VerifyBrakeTable(const QByteArray& packet);  // asks the unit for its table; runs events

}  // namespace app
