/*
 * Checks how unit parameters are converted to 16-bit raw values, held within their limits and
 * carried from one Engine to the next through a backup file. The conversions are static and need
 * no engine, while the other tests reach the store through engine.parameters. There SetConfig and
 * ReadConfig take a first argument that picks the current value, the received one, a limit or a
 * mark of the transfer. The engines use one backup file on disk, so the fixture has to clear it
 * around its tests.
 */
#include "engine/link/unit_param_store.h"

#include <gtest/gtest.h>

#include <QFile>

#include "engine/engine.h"
#include "platform/files.h"
#include "platform/places.h"
#include "shared/config_exchange.h"
#include "shared/unit_commands.h"

using namespace engine;
using namespace shared;

namespace {

QString BackupPath() {
  return platform::DataFolder() + "pid_config40.ini";
}

class ParameterTest : public testing::Test {
 protected:
  // An Engine takes up what the backup holds, so a leftover file would change its start values.
  // The engines are locals of the test bodies and end before the destructor below runs.
  ParameterTest() { QFile::remove(BackupPath()); }
  ~ParameterTest() override { QFile::remove(BackupPath()); }
};

TEST(UnitParameters, TravelInRawSteps) {
  const struct {
    int key;
    float value;
    uint16_t raw;
  } cases[] = {
      {CMD_BRAKE1, 50, 512},           {CMD_THR1, 50, 127}, {CMD_RAMP_RATE, -100, 65337},  // rounds towards zero
      {CMD_MIN_RPM, -100, 199},                                                            // knows no sign
      {CMD_LC_SCALE, 1e6f, 32767},                                                         // signed limits
      {CMD_MIN_RPM, 1e6f, 65535},                                                          // and unsigned ones
      {CMD_CONS_BUTTONS, 65537.9f, 1},  // no parameter: the number itself
      {CMD_CONFIG_CRC, 40000, 40000},
  };
  for (const auto& c : cases) EXPECT_EQ(UnitParamStore::ToRaw(c.key, c.value), c.raw) << c.key << " " << c.value;
  // The same kind of bits reads differently by key: 65336 is -200 as a signed number and half of
  // that is -100, while without a sign half of it is 32668.
  EXPECT_FLOAT_EQ(UnitParamStore::FromRaw(CMD_RAMP_RATE, 65336), -100);
  EXPECT_FLOAT_EQ(UnitParamStore::FromRaw(CMD_MIN_RPM, 65336), 32668);
  // The two directions are not exact inverses here: 50 went out as 512, which comes back as 512 /
  // 1023 * 100, about 50.05.
  EXPECT_NEAR(UnitParamStore::FromRaw(CMD_BRAKE1, 512), 50.05, 0.01);
}

TEST_F(ParameterTest, KeepsValuesWithinTheirLimits) {
  Engine engine;
  UnitParamStore& parameters = *engine.parameters;
  const struct {
    int16_t key;
    float value, kept;
  } cases[] = {
      {CMD_KP, 0, 0.01f}, {CMD_KP, 200, 127}, {CMD_RAMP_RATE, -200, -200}, {CMD_MIN_RPM, -5, 0}, {CMD_APPROX, 3, 0},
  };
  for (const auto& c : cases) {
    EXPECT_FLOAT_EQ(parameters.SetConfig(CFG_CURR_VALUE, c.key, c.value), c.kept) << c.key;
    EXPECT_FLOAT_EQ(parameters.ReadConfig(CFG_CURR_VALUE, c.key), c.kept) << c.key;
  }
  // The low seven bits of a key find the same parameter; 127 is what the second case above left
  // there.
  EXPECT_FLOAT_EQ(parameters.ReadConfig(CFG_CURR_VALUE, CMD_KP & 127), 127);
  EXPECT_FLOAT_EQ(parameters.ReadConfig(CFG_GET_MAX, CMD_PID_TARGET2), 16383.5f);
  EXPECT_FLOAT_EQ(parameters.ReadConfig(CFG_GET_MAX, CMD_TD), 127);
  EXPECT_FLOAT_EQ(parameters.ReadConfig(CFG_GET_ACCURACY, CMD_LC_SCALE), 4);
  EXPECT_EQ(parameters.ReadConfig(CFG_GET_MAX, 30), 0);
  EXPECT_EQ(UnitParamStore::GetConfigName(CMD_CONFIG_CRC), "Config CRC");
  EXPECT_EQ(UnitParamStore::GetConfigName(159), "");
}

// A transfer that was accepted makes the values worth keeping.
void Accept(Engine& engine, std::initializer_list<std::pair<int16_t, float>> values) {
  engine.parameters->SetConfig(CFG_START_OF_FRAME, 0, 0);
  for (const auto& [key, value] : values) engine.parameters->SetConfig(CFG_TEMP_VALUE, key, value);
  engine.parameters->SetConfig(CFG_END_OF_FRAME_OK, 0, 0);
}

TEST_F(ParameterTest, OutliveTheProgramAsReceivedValues) {
  {
    Engine engine;
    Accept(engine, {{CMD_KP, 2.5f}, {CMD_RELAYS, 7}, {CMD_RAMP_RATE, -100}});
  }
  EXPECT_EQ(platform::ReadFile(BackupPath()).size(), 564);
  Engine engine;
  EXPECT_FLOAT_EQ(engine.parameters->ReadConfig(CFG_TEMP_VALUE, CMD_KP), 2.5f);
  EXPECT_FLOAT_EQ(engine.parameters->ReadConfig(CFG_TEMP_VALUE, CMD_RAMP_RATE), -100);
  EXPECT_EQ(engine.parameters->ReadConfig(CFG_TEMP_VALUE, CMD_RELAYS), 0);  // relays start off
  // The backup returns as received values only, so the current ones still start at 0.
  EXPECT_EQ(engine.parameters->ReadConfig(CFG_CURR_VALUE, CMD_KP), 0);
}

TEST_F(ParameterTest, IgnoreADamagedBackupAndLeaveItAlone) {
  { Accept(*std::make_unique<Engine>(), {{CMD_KP, 2.5f}}); }
  const QByteArray whole = platform::ReadFile(BackupPath());
  QByteArray changed = whole;
  changed[100] = static_cast<char>(changed[100] + 1);
  // Six bytes short, cut near the middle, full length with one byte changed, and empty.
  for (const QByteArray& damaged : {whole.left(558), whole.left(301), changed, QByteArray()}) {
    ASSERT_TRUE(platform::WriteFile(BackupPath(), damaged));
    {
      Engine engine;
      EXPECT_EQ(engine.parameters->ReadConfig(CFG_TEMP_VALUE, CMD_KP), 0) << damaged.size();
    }
    EXPECT_EQ(platform::ReadFile(BackupPath()), damaged);
  }
}

}  // namespace
