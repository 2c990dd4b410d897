/*
 * Checks when the supervisor keeps the unit running and when it ends a closing program. The first
 * test counts the 'R' commands that reach the bench over a stretch of time, with and without a
 * modal window. The second runs in child processes, so the exits and the changed ProgramClosing
 * don't touch the other tests.
 */
#include "app/mainwindow/supervisor.h"

#include "tests/app/config/window_of_kind.h"
#include "tests/app/mainwindow/whole_program.h"

using namespace app;

namespace {

TEST(Supervisor, LeavesTheUnitToAWindowThatWorksWithIt) {
  WholeProgram program;
  program.Start();
  ASSERT_TRUE(program.AwaitConnection());
  const auto isToldToRun = [&program] {
    program.Pass(0.6);
    const int before = program.bench.Count('R');
    program.Pass(2.1);
    return program.bench.Count('R') > before;
  };
  EXPECT_FALSE(isToldToRun());
  KeepUnitRunning = true;
  EXPECT_TRUE(isToldToRun());
  {
    const WindowOfKind<ModalWindow> ratio;
    EXPECT_FALSE(isToldToRun());
    TellUnit('S');  // but one that has stopped is not left to count as lost
    EXPECT_FALSE(program.Await([] { return !UnitConnected; }, 2));
    EXPECT_TRUE(program.bench.Streams());
  }
  KeepUnitRunning = false;
}

TEST(Supervisor, EndsAProgramThatHangsWhileItCloses) {
  const auto closing = [](int ticks) {
    ProgramClosing = true;
    Supervisor supervisor;
    for (int i = 0; i < ticks; ++i) supervisor.Tick();
    std::_Exit(0);
  };
  EXPECT_EXIT(closing(5), testing::ExitedWithCode(0), "");
  // Five ticks still reach _Exit(0); the sixth ends the program with code 1.
  EXPECT_EXIT(closing(6), testing::ExitedWithCode(1), "");
}

}  // namespace
