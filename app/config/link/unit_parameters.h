#pragma once

#include <QString>
#include <span>

// The parameters of the unit: three ways out, and one order in which the windows learn of them (unit_window.h).
namespace app {

// Limits, tells, keeps and sends a parameter, and gives it as text. The value is corrected in place. While somebody has
// the bench, nothing that the brake goes by leaves here: value, text and windows show what holds. Nor does it while the
// unit is awaited. While the configuration is being loaded nothing happens, and the text is empty.
QString SendUnitParameter(int key, float& value, bool doNotCache = false);
inline QString SendUnitParameter(int key, const float& value, bool doNotCache = false) {
  float sent = value;
  return SendUnitParameter(key, sent, doNotCache);
}

bool MovesBrake(int key);  // an order to the brake, or a parameter that it goes by

// For whoever has the bench: a run, a sequence, a drive cycle, the brake after them, an alarm. Here alone the program
// opens the throttle, and only while hooks::MayOpenThrottle says so.
void SendByProgram(int key, float value);

// For the operator, on a control that names what it moves. While somebody has the bench, speeds are reckoned as before,
// and a run or a ramp keeps its limits.
void SendByHand(int key, float value);

// Functions that send several parameters do it in the way of their caller.
using UnitSender = void (*)(int key, float value);
void SendUnlessTaken(int key, float value);  // SendUnitParameter

std::span<const int> UnitOutputs();  // what the bench does now: mode, brakes, torque, throttles, relays and fan
std::span<const int> BrakesInUse();  // their keys: two axles, or the four hubs of the unit
enum class Axle { Both, Front, Rear };
// To all of them, or one would keep what it had. Also a single axle may have several: left and right hub, for one.
void SendBrakes(float percent, UnitSender send = SendUnlessTaken, Axle axle = Axle::Both);
float OrderedBrake();  // the strongest of them
int BrakeMode();       // of the unit, a TestMode

// The PC's value of a parameter, at most 100000, and unsetParameter while it has none. Setting it sends nothing; the
// value is corrected in place.
bool HasUnitParameter(int key);
float GetUnitParameter(int key);
float UnitParameterOr(int key, float otherwise);  // for all that reckons with it
void SetUnitParameter(int key, float& value);
inline void SetUnitParameter(int key, const float& value) {
  float kept = value;
  SetUnitParameter(key, kept);
}

// The ratio of engine to rollers stands in three places: the program works out torque by it, the engine the limits of a
// run, and the unit the speeds that its brake holds. SendUnitParameter puts a new one into all three, and no unknown
// one into any. Without the unit, while the settings are loaded:
void TakeRatio(float& ratio);

void AllowDifferentTeeth(int second);              // which the operator has given
float PlausibleTeeth2(float second, float first);  // some units report a count that nobody set

// What a parameter changes in the program, then in the open windows: the main window first.
void ApplyUnitParameter(int key, float& value, bool isReported = false);  // by the unit
void ApplyAllUnitParameters(bool skipRatio = false);

// A parameter, mode or output as the unit reports it: corrects and keeps the value.
void OnUnitParameterReceived(int key, float& value);

// Kept in the settings between two runs of the program.
void LoadUnitParameterCache();
void SaveUnitParameterCache();

// Degrees that the unit adds to its thermocouples.
int Tc1Trim();
int Tc2Trim();

}  // namespace app
