#include "app/channels/channel_availability.h"

#include "app/channels/channel_settings.h"
#include "app/channels/hooks.h"
#include "app/channels/load_cells.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "engine/engine.h"
#include "shared/bench.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

static void Mark(std::initializer_list<int> keys, bool available = true) {
  for (const int key : keys) EngineControl->GchKey(key, ch_available, available ? AVAIL_HW : AVAIL_NONE);
}

// The next test records unit, drive mode and bench type. Answers the rollers in use.
static int UpdateLiveTest(int model, int driveMode) {
  const bool recordsAsPlus = model == DEVICE_QV3 && RecCtrlInt(CTRL_vFW) >= 5;
  EngineControl->Test(TEST_GRD, TD_QVx_device, recordsAsPlus ? DEVICE_QV1_PLUS : model);
  EngineControl->Test(TEST_GRD, TD_transmission, driveMode);
  EngineControl->Test(TEST_GRD, TD_dyno_type, Config.DynoType);
  ApplyLiveTestInertias();  // other inputs may measure the rollers now
  ApplyLiveTestDiameters();
  EngineControl->Test(TEST_GRD, TD_rollers_array, 0);  // the engine finds them itself
  return EngineControl->Test(TEST_GRD, TD_rollers_array).toInt();
}

static void MarkRollers(int model, int rollers) {
  const bool isLegacy = model == DEVICE_QV5 && Options2Bit0Clear();  // it has both brakes, whichever axle is driven
  const auto isUsed = [&](int roller) { return IsInUse(rollers, roller); };
  for (int roller = 0; roller < 4; ++roller) {
    Mark({CH_ACCEL1 + roller, CH_ROLLER1 + roller, CH_CALC_HP1 + 2 * roller, CH_CALC_TQ1 + 2 * roller}, isUsed(roller));
    if (model >= DEVICE_QV5) Mark({BrakeKey(roller), LoadCellKey(roller)}, isLegacy ? roller < 2 : isUsed(roller));
  }
  const bool recordsAll = RecCtrlInt(CTRL_Record_all_rollers) != 0;
  const int measured = model >= DEVICE_QV6 ? 4 : model == DEVICE_QV5 ? 2 : 0;  // also without being in use
  for (int roller = 0; roller < measured; ++roller) {
    const int key = CH_ROLLER1 + roller;
    if (Config.record_all_cells) Mark({LoadCellKey(roller)});
    if (recordsAll) Mark({key});
    if (recordsAll && !isUsed(roller)) {
      EngineControl->GchKey(key, ch_unit, "Hz");
    } else if (EngineControl->GchKey(key, ch_unit) == "Hz") {
      EngineControl->GchKey(key, ch_unit, EngineControl->GchKey(CH_ROLLER_M, ch_unit));
    }
  }
}

static void MarkByModel(int model, int driveMode) {
  const bool hasSensorPairs = Config.DynoType == DT_CAR_SINGLE_AXLE_2_SENSOR || Config.DynoType == DT_CAR_AWD_4_SENSORS;
  if (model == DEVICE_QV5) {
    Mark({CH_ACCEL1});
    if (hasSensorPairs) Mark({CH_LCELL2, CH_BRAKE2}, false);
  } else if (model == DEVICE_QV6) {
    if (!hasSensorPairs) return;
    if (driveMode == WD_FRONT || driveMode == WD_AWD_MODE) Mark({CH_LCELL3, CH_BRAKE3}, false);
    if (driveMode == WD_REAR || driveMode == WD_AWD_MODE) Mark({CH_LCELL4, CH_BRAKE4}, false);
  } else {
    Mark({CH_ROLLER1, CH_ACCEL1});
    const int brakes = RecCtrlInt(CTRL_has_brakes);
    if (brakes >= 1) Mark({CH_LCELL1});
    if (brakes >= 2) Mark({CH_BRAKE1});
  }
}

// The unit does not list the engine speed that is worked out from the rollers.
static void ListCalculatedRpm(QByteArray& keys) {
  if (keys.contains(char(CH_CALC_RPM))) return;
  for (qsizetype i = 1; i < keys.size(); ++i) {
    if (uint8_t(keys[i]) > CH_CALC_RPM) {
      keys.insert(i, char(CH_CALC_RPM));
      return;
    }
  }
}

void UpdateChannelAvailability() {
  if (!EngineControl) return;
  hooks::ApplyAwdLinkCorrection(TEST_GRD, Config.AwdLinkActive != 0);
  Mark({CH_ROLLER_M, CH_ACCEL1, CH_POWER, CH_TORQUE, CH_CALC_RPM, CH_ODOMETER_M, CH_AUX_EIHP});
  if (Config.show_only_whp) Mark({CH_AUX_TQ});
  if (Config.enable_gears) Mark({CH_CURRENT_GEAR});
  if (DistanceProfile) Mark({CH_RD_COEF_A});
  Mark({CH_VRX1_R, CH_VRX2_R, CH_VRX3_R, CH_VRX4_R}, RecCtrlInt(CTRL_ENABLE_R_MEAS) != 0);
  Mark({CH_KP_FB}, RecCtrlInt(CTRL_enable_mapped_PID) || RecCtrlInt(CTRL_CELL_FF_ENABLE));

  const int model = UnitModel();
  const int driveMode = ToInteger(UnitParameterOr(CMD_DRIVE_MODE, WD_FRONT));
  MarkRollers(model, UpdateLiveTest(model, driveMode));
  ListCalculatedRpm(Config.AvailableChannelKeys);
  MarkByModel(model, driveMode);

  for (int channel = 0; channel < ChannelCount(); ++channel) {
    if (EngineControl->Gch(channel, ch_add_calc).toInt()) EngineControl->Gch(channel, ch_available, AVAIL_HW);
  }
  if (EngineControl->Test(TEST_SIMULATION, TD_GPS_valid_data).toInt()) Mark({CH_GPS_LON, CH_GPS_LAT});
}

void TakeOfferedChannels(const QByteArray& keys) {
  UpdateChannelAvailability();
  for (int channel = 1; channel < ChannelCount(); ++channel) {
    const int key = EngineControl->Gch(channel, ch_key).toInt();
    // The "$" itself is also the key of a channel.
    EngineControl->Gch(channel, ch_available, keys.indexOf(char(key), 1) > 0 ? AVAIL_HW : AVAIL_NONE);
  }
  hooks::RegisterExternalChannels();
  RefreshAvailableChannels();
}

void OfferAvailableChannels() {
  RefreshAvailableChannels();
  TellWindows(&UnitWindow::ChannelListChanged);
}

void RefreshAvailableChannels() {
  UpdateChannelAvailability();
  Config.AvailableChannelKeys.clear();
  for (int channel = 0; channel < ChannelCount(); ++channel) {
    if (EngineControl->Gch(channel, ch_available).toInt() >= AVAIL_SW) {
      Config.AvailableChannelKeys += char(EngineControl->Gch(channel, ch_key).toInt());
    }
  }
  EngineControl->Core().RefreshAvailability();  // what only the loaded tests have stays in the list
}

}  // namespace app
