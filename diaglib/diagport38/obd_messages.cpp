#include "diaglib/diagport38/obd_messages.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <map>

namespace diaglib {

static constexpr double bytePercent = 100.0 / 255;
static constexpr char celsius[] =
    "\xBA"
    "C";
static constexpr PidScaling pidScalings[] = {
    {0x04, 1, bytePercent, 0, "Engine Load", "%"},
    {0x05, 1, 1, -40, "Coolant Temp", celsius},
    {0x06, 1, 100.0 / 128, -100, "Short Trim 1", "%"},
    {0x07, 1, 100.0 / 128, -100, "Long Trim 1", "%"},
    {0x08, 1, 100.0 / 128, -100, "Short Trim 2", "%"},
    {0x09, 1, 100.0 / 128, -100, "Long Trim 2", "%"},
    {0x0A, 1, 3, 0, "Fuel Pressure", "kPa"},
    {0x0B, 1, 1, 0, "Intake Pressure", "kPa"},
    {0x0C, 2, 0.25, 0, "Engine RPM", "RPM"},
    {0x0D, 1, 1, 0, "Speed", "km/h"},
    {0x0E, 1, 0.5, -64, "Timing Advance", "\xBA"},
    {0x0F, 1, 1, -40, "Intake Air Temp", celsius},
    {0x10, 2, 0.01, 0, "Air Flow", "g/s"},
    {0x11, 1, bytePercent, 0, "Throttle", "%"},
    {0x14, 1, 0.005, 0, "O2 Sensor 1", "V"},
    {0x15, 1, 0.005, 0, "O2 Sensor 2", "V"},
    {0x1F, 2, 1, 0, "Run Time", "s"},
    {0x22, 2, 0.079, 0, "Rail Press. Rel.", "kPa"},
    {0x23, 2, 10, 0, "Rail Pressure", "kPa"},
    {0x24, 2, 2.0 / 65536, 0, "Lambda 1 (V)", ""},
    {0x2C, 1, bytePercent, 0, "EGR Command", "%"},
    {0x2F, 1, bytePercent, 0, "Fuel Level", "%"},
    {0x33, 1, 10, 0, "Baro. Pressure", "mbar"},
    {0x34, 2, 2.0 / 65536, 0, "Lambda 1 (mA)", ""},
    {0x3C, 2, 0.1, -40, "Catalyst Temp 1", celsius},
    {0x3D, 2, 0.1, -40, "Catalyst Temp 2", celsius},
    {0x42, 2, 0.001, 0, "Battery", "V"},
    {0x43, 2, bytePercent, 0, "Absolute Load", "%"},
    {0x44, 2, 2.0 / 65536, 0, "Lambda Target", ""},
    {0x45, 1, bytePercent, 0, "Rel. Throttle", "%"},
    {0x46, 1, 1, -40, "Ambient Temp", celsius},
    {0x47, 1, bytePercent, 0, "Throttle B", "%"},
    {0x49, 1, bytePercent, 0, "Pedal", "%"},
    {0x4C, 1, bytePercent, 0, "Throttle Target", "%"},
    {0x52, 1, bytePercent, 0, "Ethanol", "%"},
    {0x5C, 1, 1, -40, "Oil Temp", celsius},
    {0x5D, 2, 1.0 / 128, -210, "Inj. Timing", "\xBA"},
    {0x5E, 2, 0.05, 0, "Fuel Rate", "l/h"},
    {0x61, 1, 1, -125, "Torque Demand", "%"},
    {0x62, 1, 1, -125, "Actual Torque", "%"},
    {0x63, 2, 1, 0, "Ref. Torque", "Nm"},
};

const PidScaling* ScalingOf(int pid) {
  const auto found = std::ranges::find(pidScalings, pid, &PidScaling::pid);
  return found == std::end(pidScalings) ? nullptr : found;
}

std::optional<double> PidValue(int pid, const QByteArray& data) {
  constexpr int intakePressure = 0x0B, longestNumber = 4;
  const PidScaling* scaling = ScalingOf(pid);
  qsizetype bytes = scaling ? scaling->bytes : std::clamp<qsizetype>(data.size(), 1, longestNumber);
  if (pid == intakePressure && data.size() == 2) bytes = 2;  // as a bench that plays the adapter sends it
  if (data.size() < bytes) return std::nullopt;
  double number = 0;
  for (const char byte : data.first(bytes)) number = number * 256 + static_cast<uint8_t>(byte);
  return scaling ? number * scaling->scale + scaling->offset : number;
}

QByteArrayList ReplyLines(const QByteArray& reply, const QByteArray& request) {
  QByteArrayList lines;
  for (const QByteArray& raw : QByteArray(reply).replace('\0', "").replace('\n', '\r').split('\r')) {
    const QByteArray line = raw.trimmed();
    if (!line.isEmpty() && line != request) lines += line;
  }
  return lines;
}

QByteArrayList EcuAnswers(const QByteArray& reply, const QByteArray& request) {
  QByteArray expected = QByteArray::fromHex(request);
  if (expected.isEmpty()) return {};
  expected[0] = static_cast<char>(expected[0] | 0x40);

  std::map<int, QByteArray> byAddress;
  for (QByteArray line : ReplyLines(reply, request)) {
    line = line.mid(line.lastIndexOf('.') + 1).replace(' ', "");  // some go on in the line of "SEARCHING..."
    if (!std::ranges::all_of(line, [](unsigned char digit) { return std::isxdigit(digit) != 0; })) continue;
    const bool isShortCan = line.size() % 2 == 1;
    const QByteArray bytes = QByteArray::fromHex(isShortCan ? '0' + line : line);
    const auto at = [&bytes](int index) { return index < bytes.size() ? static_cast<uint8_t>(bytes[index]) : 0; };

    int address = 0;
    QByteArray message = bytes;  // from an adapter that shows no headers
    if (isShortCan || bytes.startsWith("\x18\xDA")) {
      constexpr int longestSingleFrame = 7;
      const int header = isShortCan ? 2 : 4;
      address = at(header - 1);
      message = at(header) <= longestSingleFrame ? bytes.mid(header + 1, at(header)) : QByteArray();
    } else if (!bytes.startsWith(expected)) {  // K-line and J1850: three bytes before it, a checksum after it
      address = at(2);
      message = bytes.size() > 4 ? bytes.mid(3, bytes.size() - 4) : QByteArray();
    }
    if (message.size() > expected.size() && message.startsWith(expected)) {
      byAddress.emplace(address, message.mid(expected.size()));
    }
  }
  QByteArrayList answers;
  for (const auto& entry : byAddress) answers += entry.second;
  return answers;
}

QByteArray PidRequest(int pid) {
  return "01" + QByteArray(1, static_cast<char>(pid)).toHex().toUpper();
}

QByteArray SimulatedReply(const QByteArray& request, double seconds) {
  if (request == "ATDP") return "Simulation\r>";
  if (request.startsWith("AT")) return "OK\r>";
  const int pid = request.size() == 4 && request.startsWith("01") ? request.mid(2).toInt(nullptr, 16) : -1;
  if (pid >= 0 && pid % 0x20 == 0) return "41" + request.mid(2) + "FFFFFFFF\r>";

  const double load = 0.5 - 0.5 * std::cos(seconds / 2);
  const std::map<int, double> values = {{0x04, 20 + 75 * load},
                                        {0x05, 88},
                                        {0x0B, 30 + 70 * load},
                                        {0x0C, 900 + 5100 * load},
                                        {0x0D, 140 * load},
                                        {0x0E, 10 + 20 * load},
                                        {0x0F, 28},
                                        {0x11, 100 * load},
                                        {0x42, 13.8}};
  if (!values.contains(pid)) return "NO DATA\r>";
  const PidScaling& scaling = *ScalingOf(pid);
  const int number = qRound((values.at(pid) - scaling.offset) / scaling.scale);
  return "41" + request.mid(2) + QByteArray::number(number, 16).rightJustified(2 * scaling.bytes, '0') + "\r>";
}

}  // namespace diaglib
