#pragma once

#include <QString>

// Where the next run starts, ends or is held, and how fast its ramp climbs. The engine keeps each limit as engine,
// vehicle and roller speed; the operator gives one of the three, the master unit, and the engine derives the others.
namespace app {

enum class Limit { Start, End, Steady };

int SpeedMasterUnit();             // AUTO_RPM_MODE: vehicle speed, on an engine bench roller speed
void SetRampMasterUnit(int unit);  // AUTO_RPM_MODE
void ApplyRampUnitMode();          // a master unit that this bench lacks becomes the one that it has
float LimitIn(int unit, Limit limit);

// In the master unit. An engine speed of 0 starts at 6000 and ends half as high again; what can not be changes nothing.
void SetLimit(Limit limit, float value);
void SetLimitRpm(Limit limit, float rpm);  // whatever the master unit is

// After a change of the limits: works out the ramp's time or rate, the unit's speed range and the steady target.
void RecalcRampTimeRate();
void UpdateRampHighLimit();
void UpdateSteadyTarget();

// A ramp test runs upwards, a reversed one downwards; the unit gets its start and its rate.
bool IsRampTurnedRound();
QString RampCourse();  // as the next run takes it, whichever way round its limits were typed
void ApplyRampDirection();
void EndReversedRamp();  // another type of test is chosen: it would start at the top, and never end

}  // namespace app
