/*
 * Checks that a formula is refused at the place where the engine would read it differently from
 * what is written. Each case gives a formula and the position of its fault, or -1 when it is
 * sound.
 */
#include "app/configwindows/channels/formula_check.h"

#include <gtest/gtest.h>

TEST(FormulaCheck, SaysWhereTheEngineWouldNotComputeWhatIsWritten) {
  constexpr int sound = -1;
  // Positions count from 0. In "C31 * -2" the minus stands at 6. In the last case 32 pairs fill 0
  // to 63, and the 33rd number, at 64, is one too many.
  const std::pair<QString, int> cases[] = {
      {"", sound},
      {"-C49", sound},
      {"(C4A / K1 - 1) * 100", sound},
      {"(C0 > 1000) ? 50 : 30", sound},
      {"2 * (a(V - .5)) m KN", sound},
      {"sin(T)^2", sound},
      {"C31 * -2", 6},  // would subtract
      {"C31 2", 4},
      {"C31 +", 5},
      {"* 2", 0},
      {"(1 + (2)", 0},
      {"1 + 2)", 5},
      {"()", 1},
      {"aC31", 0},  // one name: the channel would be lost
      {"1 + CFF", 4},
      {"C311", 0},
      {"K10", 0},   // would be the first number
      {"-C4d", 1},  // the engine would end there
      {"1.2.3", 0},
      {"2 # 3", 2},
      {QString("1+").repeated(32) + '1', 64},
  };
  for (const auto& [formula, position] : cases) {
    // The function tells which channels exist; here all but FF do, so "1 + CFF" fails at 4.
    const auto fault = app::CheckFormula(formula, [](int key) { return key != 0xFF; });
    EXPECT_EQ(fault ? fault->position : sound, position) << formula.toStdString();
  }
  for (const char* name : {"Boost*1000", "[Boost]", "4C"}) {
    const auto fault = app::CheckFormula(name, [](int) { return true; });
    EXPECT_TRUE(fault && fault->reason.endsWith("such as C4C.")) << name;
  }
}
