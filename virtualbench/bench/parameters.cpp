#include "virtualbench/bench/parameters.h"

#include <cmath>

#include "shared/unit_commands.h"

namespace virtualbench {

using namespace shared;

const std::map<int, Parameter>& Parameters() {
  constexpr double percent10 = 100.0 / 1023, percent8 = 100.0 / 255, fine = 1.0 / 256;
  static const std::map<int, Parameter> parameters = {
      {CMD_BRAKE3, {percent10, 6, 0}},
      {CMD_BRAKE4, {percent10, 6, 0}},
      {CMD_LC3_ZERO, {1, 6, 32767}},
      {CMD_LC3_SCALE, {2, 6, 5000, true}},
      {CMD_LC4_ZERO, {1, 6, 32767}},
      {CMD_LC4_SCALE, {2, 6, 5000, true}},
      {CMD_AWD_KP_LR, {fine, 6, 1}},
      {CMD_AWD_TI_LR, {fine, 6, 0}},
      {CMD_PGA, {1, 0, 65280}},
      {CMD_RPM_INCREMENT, {1, 0, 100}},
      {CMD_TC1, {1, 0, 0}},
      {CMD_TC2, {1, 0, 0}},
      {CMD_PID_TARGET2, {0.5, 5, 0}},
      {183, {fine, 5, 1}},
      {CMD_OVERLAPPED_BRK, {1, 0, 0}},
      {CMD_STP1_MAX_POS, {1, 0, 0}},
      {CMD_STP2_MAX_POS, {1, 0, 0}},
      {CMD_STP_FREQ, {1, 0, 0}},
      {CMD_QVX_OPTIONS2, {1, 5, 1, true}},
      {CMD_RAMP_OFF_THRES, {1, 5, 0}},
      {CMD_VARIABLE_PID, {0.0002, 5, 0, true}},
      {CMD_CONFIG_ID, {1, 5, 1}},
      {CMD_RAMP_RATE, {0.5, 0, 100, true}},
      {CMD_BRAKE1, {percent10, 4, 0}},
      {CMD_THR1_OPR, {1, 4, 255}},
      {CMD_TD, {fine, 4, 0}},
      {CMD_PRESCALER, {1, 4, 1}},
      {CMD_RATIO, {fine, 4, 1}},
      {CMD_MIN_RPM, {0.5, 5, 0}},
      {CMD_MAX_RPM, {0.5, 5, 0}},
      {CMD_TI, {fine, 4, 1}},
      {CMD_THR1_CLR, {1, 4, 255}},
      {CMD_MODE, {1, 0, 0}},
      {CMD_TEETH, {1, 4, 60}},
      {CMD_BRAKE_OFFSET, {percent10, 4, 0}},
      {CMD_KP, {fine, 4, 1}},
      {CMD_RDS_KP, {fine, 4, 1}},
      {CMD_PID_TARGET, {0.5, 0, 0}},
      {CMD_RELAYS, {1, 0, 0}},
      {CMD_THR1, {percent8, 0, 0}},
      {CMD_THR1_MIN, {percent8, 1, 0}},
      {CMD_THR1_MAX, {percent8, 1, 100}},
      {CMD_THR2, {percent8, 0, 0}},
      {CMD_THR2_MIN, {percent8, 4, 0}},
      {CMD_THR2_MAX, {percent8, 4, 0}},
      {CMD_LC_ZERO, {1, 4, 32767}},
      {CMD_LC_SCALE, {2, 4, 5000, true}},
      {CMD_RDS_TI, {fine, 4, 1}},
      {CMD_APPROX, {1, 4, 0}},
      {CMD_AIR_SPEED_MIN, {0.5, 4, 0}},
      {CMD_AIR_SPEED_MAX, {0.5, 4, 0}},
      {CMD_DERIVATE_TIME, {1, 5, 5}},
      {CMD_RDS_TD, {fine, 4, 0}},
      {CMD_BRAKE2, {percent10, 4, 0}},
      {CMD_RATIO_ROL1_ROL2, {fine, 0, 1}},
      {CMD_AWD_TD, {fine, 5, 0}},
      {CMD_RAMP_THRESHOLD, {0.5, 4, 500}},
      {CMD_AWD_TI, {fine, 5, 0}},
      {CMD_ABS_MAX_ROLLER, {0.5, 5, 0}},
      {CMD_AIR_SPEED_TEST, {0.1, 0, 0}},
      {CMD_ABS_MIN_ROLLER, {0.5, 5, 200}},
      {CMD_DRIVE_MODE, {1, 0, 0}},
      {CMD_TEETH2, {1, 4, 60}},
      {CMD_BRAKE_PANIC, {percent10, 5, 60}},
      {CMD_AWD_KP, {fine, 5, 1}},
      {CMD_AWD_ROL_THRES, {1, 5, 200}},
      {CMD_PID_RATE, {1, 5, 100}},
      {CMD_AWD_FILT, {1, 5, 10}},
      {CMD_RPM_FILTER, {1, 4, 18000}},
      {CMD_BRAKE_TORQUE, {1, 5, 600}},
      {CMD_TQ_KP, {fine, 5, 1}},
      {CMD_TQ_TI, {fine, 5, 1}},
      {CMD_TQ_DEMAND, {0.5, 5, 0}},
      {CMD_LC_FILTER, {1, 0, 4}},
      {CMD_LC2_ZERO, {1, 5, 32767}},
      {CMD_LC2_SCALE, {2, 5, 5000, true}},
      {CMD_QVX_OPTIONS, {1, 5, 1024}},
  };
  return parameters;
}

uint16_t ToRaw(int key, double value) {
  const auto found = Parameters().find(key);
  return uint16_t(std::lround(found == Parameters().end() ? value : value / found->second.scale));
}

double FromRaw(int key, uint16_t raw) {
  const auto found = Parameters().find(key);
  if (found == Parameters().end()) return raw;
  return found->second.scale * (found->second.isSigned ? int16_t(raw) : int(raw));
}

}  // namespace virtualbench
