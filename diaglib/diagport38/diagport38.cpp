#include "diaglib/diagport38/diagport38.h"

#include <QCoreApplication>
#include <QRegularExpression>

#include "diaglib/diagport38/obd_messages.h"
#include "diaglib/diagport38/obd_worker.h"
#include "diaglib/readings.h"
#include "platform/ports.h"

using namespace diaglib;

namespace {

ObdBoard obdBoard;
std::unique_ptr<ObdWorker> obdWorker;
QByteArray adapterAddress;
uint16_t adapterTcpPort = obdTcpPort;

const char* StatusWords(ObdStatus status) {
  switch (status) {
    case OBD_LOST:
      return "The adapter has gone";
    case OBD_OPEN_FAILED:
      return "The adapter cannot be reached";
    case OBD_CLOSED:
      break;
    case OBD_DATA:
      return "Connected";
    case OBD_CONNECTING:
      return "Connecting...";
    case OBD_ADAPTER_SILENT:
      return "The adapter does not answer";
    case OBD_SEARCHING:
      return "Searching for the vehicle...";
    case OBD_VEHICLE_SILENT:
      return "The vehicle does not answer: is the ignition on?";
  }
  return "Closed";
}

}  // namespace

void OBDII_Reset() {
  OBDII_Close();
  OBDII_Clear_Queries();
}

void OBDII_Set_IP(const char* address, uint16_t port) {
  adapterAddress = address;
  adapterTcpPort = port;
}

int16_t OBDII_Open(int16_t port) {
  [[maybe_unused]] static const bool closesAtEnd = (qAddPostRoutine(OBDII_Close), true);
  OBDII_Close();
  if (port <= 0) return 0;
  ObdWorker::Place place;
  if (port == OBD_PORT_NETWORK) {
    place.address = QHostAddress(QString::fromLatin1(adapterAddress));
    place.tcpPort = adapterTcpPort;
  } else if (port != OBD_PORT_SIMULATOR) {
    place.device = platform::PortDevice(port, {"OBDII", "ELM327", "FT232R USB UART"});
  }
  if (port != OBD_PORT_SIMULATOR && place.device.isEmpty() && place.address.isNull()) {
    obdBoard.status = OBD_OPEN_FAILED;
    return 0;
  }
  obdBoard.status = OBD_CONNECTING;
  obdWorker = std::make_unique<ObdWorker>(obdBoard, place);
  obdWorker->start();
  return 1;
}

void OBDII_Close() {
  obdWorker.reset();
  obdBoard.ClearValues();
  obdBoard.protocol.clear();
  for (ObdQuery& query : obdBoard.queries) query.answeredAt = 0;
  obdBoard.status = OBD_CLOSED;
}

int16_t OBDII_Get_Status() {
  return obdBoard.status;
}

int16_t OBDII_Get_Status_txt(char* text, int32_t size) {
  return CopyText(StatusWords(obdBoard.status), text, size);
}

int16_t OBDII_Get_Protocol(char* text, int32_t size) {
  const std::lock_guard locked(obdBoard.lock);
  return CopyText(obdBoard.protocol, text, size, "\n");
}

int16_t OBDII_Add_Query(int16_t pid, const char* request) {
  // Other services clear the ECU's memory or work its actuators.
  static const QRegularExpression reading(QRegularExpression::anchoredPattern("(01|21|22)([0-9A-F]{2}){1,3}"));
  const QByteArray text = QByteArray(request).replace(' ', "").toUpper();
  if (pid < 0 || pid > 255 || (!text.isEmpty() && !reading.match(QString::fromLatin1(text)).hasMatch())) return -1;

  const std::lock_guard locked(obdBoard.lock);
  std::vector<ObdQuery>& queries = obdBoard.queries;
  const auto isSame = [&](const ObdQuery& query) { return query.pid == pid && query.request == text; };
  const auto slot = std::ranges::find_if(queries, isSame) - queries.begin();
  if (slot == obdSlots) return -1;
  if (slot == std::ssize(queries)) queries.push_back({pid, text});
  return static_cast<int16_t>(slot);
}

void OBDII_Clear_Queries() {
  const std::lock_guard locked(obdBoard.lock);
  obdBoard.queries.clear();
  obdBoard.ClearValues();
}

float* OBDII_Get_PID_Address(int16_t slot) {
  return slot >= 0 && slot < obdSlots ? reinterpret_cast<float*>(&obdBoard.values[size_t(slot)]) : nullptr;
}

float OBDII_Get_PID_Value(int16_t slot) {
  return slot >= 0 && slot < obdSlots ? obdBoard.values[size_t(slot)].Load() : 0;
}

int16_t OBDII_Get_PID_Name(int16_t pid, char* name, char* unit, int32_t size) {
  const PidScaling* scaling = ScalingOf(pid);
  CopyText(scaling ? scaling->unit : "", unit, size);
  return CopyText(scaling ? scaling->name : "", name, size);
}
