#pragma once

namespace shared {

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
