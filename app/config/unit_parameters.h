#pragma once

#include <QString>
#include <span>

// The parameters of the unit: one way out, and one order in which the windows learn of them (unit_window.h).
namespace app {

// Limits, tells, keeps and sends a parameter, and gives it as text. The value is corrected in place. While the
// configuration is being loaded nothing happens, and the text is empty.
QString SendUnitParameter(int key, float& value, bool doNotCache = false);
inline QString SendUnitParameter(int key, const float& value, bool doNotCache = false) {
  float sent = value;
  return SendUnitParameter(key, sent, doNotCache);
}

// For all that runs by itself: a run, its lights, a step test, a sequence. Here alone the program opens the throttle,
// and only while hooks::MayOpenThrottle says so; the operator's own hand sends it directly.
void SendByProgram(int key, float value);

std::span<const int> BrakesInUse();  // their keys: two axles, or the four hubs of the unit
void SendBrakes(float percent);      // to all of them, or one would keep what it had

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
