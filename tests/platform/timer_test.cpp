#include "platform/timer.h"

#include <gmock/gmock.h>

#include <QThread>

#include "platform/clock.h"
#include "platform/wait.h"
#include "tests/support/pump.h"

namespace {

using platform::HeldClock;
using platform::Timer;

TEST(HeldClock, TimersTickAtTheirMomentsAndRealTimeCountsForNothing) {
  const HeldClock clock;
  const double start = platform::Now();
  QStringList log;
  const auto note = [&](const char* name) {
    return [&, name] { log << name + QString::number(qRound((platform::Now() - start) * 1000)); };
  };
  Timer often(4, note("often")), restarted(6, note("restarted"));
  restarted.setSingleShot(true);
  often.start();
  restarted.start();
  Timer::singleShot(9, &often, note("once"));
  Timer::singleShot(1, std::make_unique<QObject>().get(), note("orphan"));
  QThread::msleep(10);
  platform::RunEvents();
  EXPECT_EQ(platform::Now(), start);

  HeldClock::Run(0.005);
  restarted.start();
  HeldClock::Run(0.013);
  EXPECT_EQ(log.join(' ').toStdString(), "often4 often8 once9 restarted11 often12 often16");
  EXPECT_FALSE(restarted.isActive());
}

TEST(HeldClock, ATimerTicksInsideItsOwnWaitOnlyWhenItWasStartedAnew) {
  const Pump pump;
  for (const bool anew : {false, true}) {
    int ticks = 0, inside = -1;
    Timer timer(100, [&] {
      if (++ticks > 1) return;
      if (anew) timer.start();
      platform::Wait(1.05);
      inside = ticks - 1;
    });
    timer.start();
    ASSERT_TRUE(platform::WaitUntil([&] { return inside >= 0; }, 5));
    EXPECT_EQ(inside, anew ? 10 : 0);
  }
}

TEST(HeldClock, AfterwardsTimeGoesOnFromWhereItStood) {
  bool ticked = false;
  Timer timer(5, [&] { ticked = true; });
  double held;
  {
    const HeldClock clock;
    platform::Pause(3600);
    timer.start();
    held = platform::Now();
  }
  EXPECT_GE(platform::Now(), held);
  EXPECT_TRUE(platform::WaitUntil([&] { return ticked; }, 60));
}

}  // namespace
