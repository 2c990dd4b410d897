#pragma once

namespace shared {

// The rollers in use are a mask: four bits for each, the first of them set, after those for their mean.
constexpr bool IsInUse(int rollers, int roller) {
  return (rollers >> (4 * (roller + 1)) & 1) != 0;
}

// That of the rollers in use together: it makes the speed of the vehicle out of their mean speed. The first one's where
// the mask names none.
template <class Diameters>
float CommonDiameter(int rollers, const Diameters& ofRollers) {
  float turns = 0, count = 0;
  for (int roller = 0; roller < 4; ++roller) {
    if (!IsInUse(rollers, roller) || !(ofRollers[roller] > 1)) continue;  // 1 mm stands for none
    turns += 1 / ofRollers[roller];
    ++count;
  }
  return count > 0 ? count / turns : ofRollers[0];
}

inline constexpr float unknownRatio = 0.05f;  // engine to roller; or less: no gear ratio yet

// Models of the acquisition unit; 0 is unknown.
enum DeviceModes : int {
  DEVICE_QV1 = 1,
  DEVICE_QV1_2 = 2,
  DEVICE_QV1_PLUS = 2,
  DEVICE_QV3 = 3,
  DEVICE_QV4 = 4,
  DEVICE_QV5 = 5,
  DEVICE_QV6 = 6,
};

enum DYNO_TYPES : int {
  DT_ENGINE = 0,
  DT_MOTORCYCLE = 1,
  DT_KART = 2,
  DT_CAR_SINGLE_AXLE = 3,
  DT_CAR_SINGLE_AXLE_2_SENSOR = 4,
  DT_CAR_AWD = 5,
  DT_CAR_HUB2 = 6,
  DT_CAR_AWD_4_SENSORS = 7,
  DT_CAR_HUB4 = 8,
  MAX_DYNO_ENUM = 9,
};

// Drive mode: the rollers or hubs in use.
enum WD_MODES : int {
  WD_FRONT = 0,
  WD_REAR = 1,
  WD_AWD_MODE = 2,
  WD_HUB2_FRONT = 3,
  WD_HUB2_REAR = 4,
  WD_HUB4_AWD = 5,
  WD_MAX = 6,
};

// What a test keeps of the drive mode.
enum AWD_MODE : int {
  AWD_NO = 0,
  AWD_2_AWD = 1,
  AWD_4_HUB = 2,
};

}  // namespace shared
