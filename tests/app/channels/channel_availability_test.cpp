#include "shared/bench.h"
#include "shared/unit_commands.h"
#include "tests/app/channels/live_table.h"

using namespace app;
using namespace shared;

namespace {

struct Availability : LiveTable {
  void Update(int model, int driveMode, int dynoType) {
    for (int i = 0; i < ChannelCount(); ++i) control->Gch(i, ch_available, AVAIL_NONE);
    control->RecCtrl(CTRL_qvx_device, float(model));
    SetUnitParameter(CMD_DRIVE_MODE, float(driveMode));
    Config.DynoType = dynoType;
    UpdateChannelAvailability();
  }

  // Of the channels that belong to rollers, brakes and load cells.
  QList<int> Bench() const {
    QList<int> keys;
    for (const int key :
         {CH_ACCEL1, CH_ACCEL2, CH_ACCEL3, CH_ACCEL4, CH_ROLLER1, CH_ROLLER2, CH_ROLLER3, CH_ROLLER4, CH_CALC_HP2,
          CH_CALC_TQ4, CH_BRAKE1, CH_BRAKE2, CH_BRAKE3, CH_BRAKE4, CH_LCELL1, CH_LCELL2, CH_LCELL3, CH_LCELL4}) {
      if (Get(key, ch_available) == AVAIL_HW) keys += key;
    }
    return keys;
  }
};

TEST_F(Availability, FollowsUnitBenchAndDriveMode) {
  Update(DEVICE_QV1, WD_FRONT, DT_MOTORCYCLE);
  EXPECT_EQ(Bench(), QList<int>({CH_ACCEL1, CH_ROLLER1}));
  Update(DEVICE_QV1_PLUS, WD_FRONT, DT_MOTORCYCLE);
  EXPECT_TRUE(Bench().contains(CH_LCELL1)) << "it has a brake";
  for (const int key : {CH_ROLLER_M, CH_POWER, CH_TORQUE, CH_CALC_RPM}) EXPECT_EQ(Get(key, ch_available), AVAIL_HW);

  Update(DEVICE_QV6, WD_AWD_MODE, DT_CAR_AWD_4_SENSORS);
  EXPECT_EQ(Bench(), QList<int>({CH_ACCEL1, CH_ACCEL2, CH_ACCEL3, CH_ACCEL4, CH_ROLLER1, CH_ROLLER2, CH_ROLLER3,
                                 CH_ROLLER4, CH_CALC_HP2, CH_CALC_TQ4, CH_BRAKE1, CH_BRAKE2, CH_LCELL1, CH_LCELL2}));

  Update(DEVICE_QV6, WD_FRONT, DT_CAR_AWD);
  EXPECT_EQ(Bench(), QList<int>({CH_ACCEL1, CH_ROLLER1, CH_BRAKE1, CH_LCELL1}));
}

TEST_F(Availability, TakesInWhatTheOptionsAsk) {
  SetUnitParameter(CMD_QVX_OPTIONS2, 1);
  Config.record_all_cells = 1;
  control->RecCtrl(CTRL_Record_all_rollers, 1);
  Set(CH_ROLLER1, ch_unit, "RPM");
  Set(CH_ROLLER_M, ch_unit, "RPM");
  Set(CH_ANA3, ch_add_calc, 1);
  Update(DEVICE_QV5, WD_FRONT, DT_CAR_AWD);
  EXPECT_EQ(Bench(), QList<int>({CH_ACCEL1, CH_ROLLER1, CH_ROLLER2, CH_BRAKE1, CH_LCELL1, CH_LCELL2}));
  EXPECT_EQ(Get(CH_ANA3, ch_available), AVAIL_HW);
  EXPECT_EQ(Get(CH_ROLLER1, ch_unit), "RPM");
  EXPECT_EQ(Get(CH_ROLLER2, ch_unit), "Hz") << "its pick-up turns no roller of the test";
  Update(DEVICE_QV5, WD_AWD_MODE, DT_CAR_AWD);
  EXPECT_EQ(Get(CH_ROLLER2, ch_unit), "RPM");
}

TEST_F(Availability, LiveTestRecordsAnUpgradedUnitAsWhatItIs) {
  control->RecCtrl(CTRL_vFW, 5);
  Update(DEVICE_QV3, WD_FRONT, DT_KART);
  EXPECT_EQ(control->Test(TEST_GRD, TD_QVx_device), DEVICE_QV1_PLUS);
  EXPECT_EQ(control->Test(TEST_GRD, TD_dyno_type), DT_KART);
}

TEST_F(Availability, ListsTheCalculatedEngineSpeedInOrder) {
  for (const auto& [before, after] : {std::pair("0<", "05<"), std::pair("0123", "0123"), std::pair("05", "05"),
                                      std::pair("<", "<"), std::pair("0\xC0", "05\xC0")}) {
    Config.AvailableChannelKeys = before;
    UpdateChannelAvailability();
    EXPECT_EQ(Config.AvailableChannelKeys, after);
  }
  Update(DEVICE_QV1, WD_FRONT, DT_KART);
  RefreshAvailableChannels();
  EXPECT_TRUE(Config.AvailableChannelKeys.contains(char(CH_AUX_EIHP)));
  EXPECT_FALSE(Config.AvailableChannelKeys.contains(char(CH_ANA1)));
}

}  // namespace
