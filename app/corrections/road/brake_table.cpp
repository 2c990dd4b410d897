#include "app/corrections/road/brake_table.h"

#include <numeric>

#include "app/config/config.h"
#include "app/corrections/road/road_cycle.h"
#include "app/services/services.h"
#include "platform/text.h"
#include "platform/wait.h"
#include "shared/config_exchange.h"

namespace app {

std::array<float, brakeTablePoints> BrakeTable{};

static QByteArray BrakeTableMessage(char order, const QByteArray& data = {}) {
  const QByteArray bytes = QByteArray(1, order) + char(shared::CFG_BRAKE_TABLE_CMD) + data;
  return bytes + std::accumulate(bytes.begin(), bytes.end(), char(0), std::bit_xor<char>());
}

static void SendByteByByte(const QByteArray& bytes) {
  for (const QChar byte : platform::FromBytes(bytes)) EngineControl->PortOutput(byte, 1);
}

QByteArray BrakeTablePacket() {
  constexpr char write = 40;
  QByteArray points;
  for (const double percent : BrakeTable) points += char(ToInteger(std::clamp(percent, 0.0, 100.0) * 255 / 100));
  return BrakeTableMessage(write, points);
}

QByteArray BrakeLinearizationFile() {
  QString text;
  for (int i = 0; i < brakeTablePoints; ++i) {
    text += QString::number((i + 1) * brakeTableRpmStep) + ';' + LocalNumber(BrakeTable[i]) + "\r\n";
  }
  return platform::ToBytes(text);
}

QByteArray SendBrakeTable() {
  const QByteArray packet = BrakeTablePacket();
  SendByteByByte(packet);
  return packet;
}

bool VerifyBrakeTable(const QByteArray& packet) {
  constexpr char read = 41;
  BrakeTableReply.clear();
  SendByteByByte(BrakeTableMessage(read));
  platform::WaitUntil([] { return !BrakeTableReply.isEmpty(); }, 0.5);
  const QStringList pieces = BrakeTableReply.split('-');
  for (int i = 0; i < brakeTablePoints; ++i) {
    bool isNumber = false;
    if (pieces.value(i).toInt(&isNumber, 16) != uint8_t(packet[i + 2]) || !isNumber) return false;
  }
  return true;
}

}  // namespace app
