#include "app/config/link/config_exchange.h"

#include "shared/unit_commands.h"
#include "tests/app/config/link/linked_bench.h"

using namespace app;
using namespace shared;

namespace {

// What the lines of a trace say, without values and repeats.
QStringList Steps(const QString& trace) {
  static const QRegularExpression end("[-0-9:(]+.*$");
  QStringList steps;
  for (const QString& line : trace.split("\r\n", Qt::SkipEmptyParts)) {
    const QString step = QString(line).remove(end).simplified();
    if (!step.isEmpty() && !steps.endsWith(step)) steps << step;
  }
  return steps;
}

TEST(ConfigExchange, GivesAUnitWithoutAValidSetThatOfThePc) {
  LinkedBench link;
  ASSERT_TRUE(link.Connect());
  link.control.SendCommand(CMD_CONFIG_ID, 0);
  link.Pass(0.2);
  SetUnitParameter(CMD_KP, 4);
  link.Log();
  ConfigAskCount = 0;
  RequestUnitConfig();
  link.Pass(2);
  EXPECT_EQ(QStringList({"Frame OK", "QVx", "New ID", "PC sends config", "QVx PC Diff", ">Resend", "Frame OK", "QVx",
                         "QVx and PC config ARE EQUAL", "Accept Frame."}),
            Steps(link.Log()).filter(QRegularExpression("^(?!Not Avail)")));
  EXPECT_EQ(4, link.bench.Parameter(CMD_KP));
  EXPECT_NE(0, link.bench.Parameter(CMD_CONFIG_ID));
  EXPECT_EQ(1, ConfigAskCount);
}

TEST(ConfigExchange, AfterTheConnectTriesOnceMore) {
  LinkedBench link;
  ASSERT_TRUE(link.Connect());
  link.bench.faults.stubbornKey = CMD_KP;
  SetUnitParameter(CMD_KP, 5);
  link.Log();
  const int asked = link.bench.Count('&');
  RequestUnitConfig();
  link.Pass(2);
  EXPECT_EQ(asked + 1, link.bench.Count('&'));
  EXPECT_TRUE(link.Log().contains("MAX TRIES exceeded!"));
}

TEST(ConfigExchange, AsksAgainForADamagedSet) {
  LinkedBench link;
  ASSERT_TRUE(link.Connect());
  link.Log();
  const int asked = link.bench.Count('&');
  OnUnitConfigFrameBad();
  link.Pass(0.5);
  EXPECT_EQ(asked + 1, link.bench.Count('&'));
  EXPECT_TRUE(link.Log().startsWith("\r\nFrame BAD! 0 0\r\n--------------------------\r\n"));
  EXPECT_TRUE(ConfigAccepted);
}

TEST(ConfigExchange, KeepsWhatASmallerUnitDoesNotHave) {
  LinkedBench link({.model = DEVICE_QV4});
  SetUnitParameter(CMD_TQ_KP, 2);  // of bigger units
  ASSERT_TRUE(link.Connect());
  EXPECT_TRUE(ConfigAccepted);
  EXPECT_EQ(2, GetUnitParameter(CMD_TQ_KP));
}

TEST(ConfigExchange, AgreesOnTheLowestRollerSpeed) {
  LinkedBench link({.model = DEVICE_QV6});
  SetUnitParameter(CMD_ABS_MIN_ROLLER, 300);
  ASSERT_TRUE(link.Connect());
  EXPECT_EQ(2, link.bench.Count('&'));
  EXPECT_EQ(300, link.bench.Parameter(CMD_ABS_MIN_ROLLER));
  EXPECT_EQ(300, GetUnitParameter(CMD_ABS_MIN_ROLLER));
}

TEST(ConfigExchange, AToothMoreIsADifference) {
  LinkedBench link;
  SetUnitParameter(CMD_TEETH, 61);
  SetUnitParameter(CMD_TEETH2, 59);
  ASSERT_TRUE(link.Connect());
  EXPECT_EQ(61, link.bench.Parameter(CMD_TEETH));
  EXPECT_EQ(59, link.bench.Parameter(CMD_TEETH2));
}

TEST(ConfigExchange, AgreesOnAValueBelowZero) {
  LinkedBench link;
  SetUnitParameter(CMD_VARIABLE_PID, -1.5F);
  ASSERT_TRUE(link.Connect());
  EXPECT_NEAR(-1.5, link.bench.Parameter(CMD_VARIABLE_PID), 0.001);
  const QString log = link.Log();
  EXPECT_FALSE(log.contains("MAX TRIES exceeded!")) << log.toStdString();
}

TEST(ConfigExchange, SendsTheRollersToOldUnitsByteByByte) {
  LinkedBench link({.model = DEVICE_QV1});
  ASSERT_TRUE(link.Connect());
  Bench.RollerTeeth[0] = 200;
  Bench.Prescaler = 4;
  SendRollerSettingsToUnit();
  link.Pass(0.1);
  EXPECT_EQ(200, link.bench.Parameter(CMD_TEETH));
  EXPECT_EQ(4, link.bench.Parameter(CMD_PRESCALER));
  EXPECT_EQ(200, link.Item(CTRL_roller_teeth));
}

}  // namespace
