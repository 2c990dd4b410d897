#include "diaglib/kln_dll/kln_dll.h"

#include <QCoreApplication>
#include <array>
#include <cmath>

#include "diaglib/readings.h"
#include "platform/clock.h"
#include "platform/timer.h"

using namespace diaglib;

namespace {

struct KlnSensor {
  int16_t channel;
  const char *name, *unit;
  double idling, atFullLoad;  // in the simulator
};
constexpr KlnSensor klnSensors[] = {
    {1, "Engine RPM", "RPM", 1200, 11000},
    {2, "Coolant Temp", "\272C", 84, 92},
    {3, "Throttle", "%", 0, 100},
    {4, "Intake Pressure", "kPa", 35, 100},
    {5, "Intake Air Temp", "\272C", 31, 27},
    {6, "Battery", "V", 13.2, 14.2},
    {7, "Gear", "", 4, 4},
    {8, "Speed", "km/h", 20, 183},
    {12, "Timing Advance", "\272", 8, 38},
};

std::array<shared::ValueSlot, klnChannels> klnValues;
KlnStatus klnStatus = KLN_CLOSED;
int16_t klnMake = KLN_SUZUKI;
std::unique_ptr<platform::Timer> klnSimulator;

const KlnSensor* SensorAt(int16_t channel) {
  const auto found = std::ranges::find(klnSensors, channel, &KlnSensor::channel);
  return found == std::end(klnSensors) ? nullptr : found;
}

void SimulateEcu() {
  const double load = 0.5 - 0.5 * std::cos(platform::Now() / 2);
  for (const KlnSensor& sensor : klnSensors) {
    PublishReading(klnValues[size_t(sensor.channel)], std::lerp(sensor.idling, sensor.atFullLoad, load));
  }
}

}  // namespace

void KLN_Reset() {
  KLN_Close();
  klnMake = KLN_SUZUKI;
}

void KLN_Set_Make(int16_t make) {
  if (make >= KLN_SUZUKI && make <= KLN_BMW) klnMake = make;
}

int16_t KLN_Open(int16_t port) {
  [[maybe_unused]] static const bool closesAtEnd = (qAddPostRoutine(KLN_Close), true);
  KLN_Close();
  if (port != klnSimulatorPort) {
    if (port > 0) klnStatus = KLN_REFUSED;
    return 0;
  }
  klnSimulator = std::make_unique<platform::Timer>(100, SimulateEcu);
  klnSimulator->start();
  klnStatus = KLN_CONNECTED;
  return 1;
}

void KLN_Close() {
  klnSimulator.reset();
  for (shared::ValueSlot& value : klnValues) value.Copy(0);
  klnStatus = KLN_CLOSED;
}

int16_t KLN_Get_Status() {
  return klnStatus;
}

int16_t KLN_Get_Status_txt(char* text, int32_t size) {
  if (klnStatus == KLN_REFUSED)
    return CopyText("This version cannot talk to a real ECU: only the simulation works", text, size);
  return CopyText(klnStatus == KLN_CONNECTED ? "Connected to the simulation" : "Closed", text, size);
}

int16_t KLN_Read_Response(char* text, int32_t what, int32_t size) {
  const bool isKnown = what == klnEcuType && klnStatus == KLN_CONNECTED;
  return CopyText(isKnown ? QByteArray("Simulated ") + klnMakeNames[klnMake] : QByteArray(""), text, size);
}

float* KLN_Get_Ch_Address(int16_t channel) {
  return SensorAt(channel) ? reinterpret_cast<float*>(&klnValues[size_t(channel)]) : nullptr;
}

float KLN_Get_Ch_Value(int16_t channel) {
  return SensorAt(channel) ? klnValues[size_t(channel)].Load() : 0;
}

int16_t KLN_Get_Ch_Name(int16_t channel, char* name, char* unit, int32_t size) {
  const KlnSensor* sensor = SensorAt(channel);
  CopyText(sensor ? sensor->unit : "", unit, size);
  return CopyText(sensor ? sensor->name : "", name, size);
}
