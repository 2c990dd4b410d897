#include <QRegularExpression>

#include "tests/app/runcontrol/run_bench.h"

using namespace app;
using namespace shared;

namespace {

double Named(const QString& what) {
  return QRegularExpression(what + "=([0-9.]+)").match(RunBench::Cell(column::Comments)).captured(1).toDouble();
}

TEST(SyntheticTest, HasThePowerAndTorqueThatItNames) {
  RunBench on;
  on.control.LPfilter(34);  // the usual one lets a part of the ripple through
  const auto peak = [&on](int key) { return on.control.Info(0, on.control.FindCh(0, key), ch_max).toDouble(); };
  for (const int type : {1, 2, 4, 7}) {
    SCOPED_TRACE(type);
    CreateSyntheticTest(type);
    // The calculation counts the slip of the tyres twice, and its filters cut the tip of a sudden end.
    const double slip = 1.01 * 1.01, tolerance = type == 2 || type == 7 ? 0.06 : 0.01;
    EXPECT_NEAR(Named("TQ"), peak(CH_TORQUE) / slip, Named("TQ") * tolerance);
    const double power = type <= 2 ? peak(CH_POWER) / 745 / slip : 0;
    EXPECT_NEAR(Named("HP"), power, power * tolerance);
  }
}

TEST(SyntheticTest, ExistsForSomeNumbersOnly) {
  RunBench on;
  const struct {
    int type, length, lastRoller;
  } cases[] = {{0, 1000, CH_ROLLER2}, {3, 1500, CH_ROLLER_M}, {6, 1000, CH_ROLLER4}, {8, 360000, CH_ROLLER_M}};
  for (const auto& [type, length, lastRoller] : cases) {
    CreateSyntheticTest(type);
    EXPECT_EQ(length, on.control.testsize(0));
    EXPECT_EQ(QString::number(length), on.Cell(column::Length));
    EXPECT_GE(on.control.FindCh(0, lastRoller), 0);
  }
  const int count = Tests.Count();
  for (const int type : {-1, 5, 9}) CreateSyntheticTest(type);
  EXPECT_EQ(count, Tests.Count());
}

}  // namespace
