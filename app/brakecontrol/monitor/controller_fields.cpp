/*
 * Holds the table that describes the monitor's parameter fields, and the rules that depend on it:
 * which row belongs to a key, how far a step goes and how an echoed value is shown. The window
 * makes its boxes from these rows, limits typed and stepped values by them, and looks up by key
 * what comes back from the unit. The traits decide what follows an edit or a step. A parameter
 * needs its row here before the window can make a field for it, because NewField uses the row
 * without a check.
 */
#include "app/brakecontrol/monitor/controller_fields.h"

#include <cmath>

#include "app/config/config.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

// The table is built at the first call and handed out as const, so the pointers and references to
// its rows that the window keeps stay valid.
const std::vector<ControllerField>& ControllerFields() {
  // The negative values are markers and not counts: Whole makes Echoed cut off the fraction, OfKey
  // lets the engine give the decimals of the key.
  constexpr int whole = ControllerField::Whole, ofKey = ControllerField::OfKey, word = 32767;
  constexpr int saved = ControllerField::SavesProfile, sent = ControllerField::StepIsSent;
  // Fields that step by PidRpmStep also send each step at once. Their own step stays 0 in the
  // table, since Step does not read it.
  constexpr int byRpm = ControllerField::StepsByRpm | sent, ownColour = ControllerField::KeepsColour;
  constexpr const char* target = "RPM target for Steady Mode";
  constexpr const char* gain =
      "This value Proportional Gain Control, (the bigger Kp, the faster the control, but it will oscillate on "
      "excessive values)";
  constexpr const char* threshold =
      "This value determines the range in which the speed control decides that engine is not following the Ramp "
      "Target, and then goes back";
  // clang-format off
  static const std::vector<ControllerField> fields = {
      // name                   key                 range         decimals  traits        step
      {"txtSteadyRPM",          CMD_PID_TARGET,     0, 32000,     whole,    byRpm,        0, 0, target},
      {"txtSteadyRPM2",         CMD_PID_TARGET2,    0, word,      whole,    byRpm,        0, 0, target},
      {"txtRAMP",               CMD_RAMP_RATE,      -15000, 15000, whole,   sent,         100, 0, "RPM slope (RPM / second) for Ramp Mode"},
      {"txtBrake(0)",           CMD_BRAKE1,         0, 100,       whole,    saved | sent, 5, 1, "(FRONT AXLE) Brake Output for fixed mode"},
      {"txtBrake(1)",           CMD_BRAKE2,         0, 100,       whole,    saved | sent, 5, 1, "(REAR AXLE) Brake Output for fixed mode"},
      {"txtP",                  CMD_KP,             0.01, 127,    ofKey,    saved | sent, 0.1, 2, gain},
      {"txtI",                  CMD_TI,             0, 127,       ofKey,    saved | sent, 0.1, 2},
      {"txtD",                  CMD_TD,             0, 127,       ofKey,    saved | sent, 0.01, 2},
      {"txtAccelFilter",        CMD_DERIVATE_TIME,  0, word,      whole,    saved | sent, 1},
      {"TxtTQ_Kp",              CMD_TQ_KP,          0, 127,       2,        saved,        0.1, 2, gain},
      {"TxtTQ_Ti",              CMD_TQ_TI,          0, 127,       2,        saved,        0.1, 2},
      {"txtBrakeTorque",        CMD_BRAKE_TORQUE,   0, word,      1,        saved},
      {"txtTorqueDemand",       CMD_TQ_DEMAND,      0, word,      whole,    sent,         10, 0, "TQ Target"},
      {"txtBrakeOffset",        CMD_BRAKE_OFFSET,   0, 100,       ofKey,    saved},
      {"txtApproximation",      CMD_APPROX,         0, word,      whole},
      {"txtRampThreshold",      CMD_RAMP_THRESHOLD, 100, 1000,    whole,    0,            0, 0, threshold},
      {"txtVariablePID",        CMD_VARIABLE_PID,   -5, 5,        3,        ownColour,    0, 0, threshold},
      {"txtRPMStep",            CMD_RPM_INCREMENT,  0, word,      whole,    0,            100, 0, "RPM Step for PG UP / DN Keys"},
      {"txtAWD_Kp",             CMD_AWD_KP,         0, 127,       2,        saved | sent, 0.1, 2},
      {"txtAWD_Ti",             CMD_AWD_TI,         0, 127,       2,        saved | sent, 0.1, 2},
      {"txtAWD_KP_LR",          CMD_AWD_KP_LR,      0, 127,       2,        saved,        0, 0, "HUB-4. KP: Left to Right synchronization"},
      {"txtAWD_TI_LR",          CMD_AWD_TI_LR,      0, 127,       2,        saved,        0, 0, "HUB-4. TI: Left to Right synchronization"},
      {"txtAWDRollerThreshold", CMD_AWD_ROL_THRES,  0, 1000,      whole,    saved},
      {"txtAWDFilter",          CMD_AWD_FILT,       1, 50,        whole},
      {"txtTeeth",              CMD_TEETH,          1, 255,       whole,    saved,        0, 0, "(FRONT Axle) This is the number of teeth at gear used on roller or flywheel for the Hall Sensor. Teeth can go from 1 to 150."},
      {"txtTeeth2",             CMD_TEETH2,         0, 255,       whole,    saved,        0, 0, "(REAR Axle) This is the number of teeth at gear used on roller or flywheel for the Hall Sensor. Teeth can go from 1 to 150."},
      {"txtPrescaler",          CMD_PRESCALER,      0, word,      whole,    ownColour},
      {"txtRatio",              CMD_RATIO,          0, 127,       3,        saved | sent, 0.01, 3},
      {"txtMinRPM",             CMD_MIN_RPM,        0, 32000,     whole,    byRpm},
      {"txtMAXRPM",             CMD_MAX_RPM,        0, 32000,     whole,    byRpm},
      {"txtConfigId",           CMD_CONFIG_ID,      0, word,      whole},
  };
  // clang-format on
  return fields;
}

// Null is an ordinary answer: UpdateSettings relies on it to tell the parameters with a field from
// the mode, the drive mode and the option words.
const ControllerField* ControllerFieldOf(int key) {
  const auto found = std::ranges::find(ControllerFields(), key, &ControllerField::key);
  return found == ControllerFields().end() ? nullptr : &*found;
}

// A result of 0 makes StepFocusedField leave the field alone, unless the value comes from the step
// list.
double ControllerField::Step() const {
  return Has(StepsByRpm) ? Config.PidRpmStep : step;
}

// This changes what is displayed, not what the unit holds.
double ControllerField::Echoed(double value) const {
  // A prescaler of 0 is shown as 1.
  if (key == CMD_PRESCALER) value = std::max(value, 1.0);
  // A brake of 50 % comes back as 49.95: cut off, it would lose one per cent with every step.
  constexpr double brakeResolution = 0.1;
  // 49.95 becomes 50.05 and is cut to 50; an exact 50 becomes 50.1 and is still shown as 50.
  if (key == CMD_BRAKE1 || key == CMD_BRAKE2) value += brakeResolution;
  // Floor goes downwards for negative values too: a ramp rate of -100.5 would be shown as -101.
  // Values with decimals pass through as they are.
  return decimals == Whole ? std::floor(value) : value;
}

}  // namespace app
