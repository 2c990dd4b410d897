/*
 * Formulas are computed over a test whose samples are known: 1000 throughout in C30, the square of
 * the position in C31 and -2.5 in C2D. A formula is bound to its test, compiled and then computed
 * position by position. Sums and differences carry a state from one position to the next, which
 * belongs to the single FormulaEngine and is reset by Compute(-1).
 */
#include "engine/data/formula_engine.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/data/dyno_test.h"
#include "engine/engine.h"

using namespace engine;

namespace {

class FormulaTest : public testing::Test {
 protected:
  FormulaTest() {
    engine.options.constants[5] = 42;
    engine.options.constants[10] = 7;
    engine.AddTest(100);
    test = engine.Test(0);
    // Time counts from here: at position 60 and 50 samples a second, T is 10 / 50 = 0.2.
    test->header.precount = 50;
    // Makes the circumference 1 m. At 1000 RPM that is 1000 / 60 / 50 = 0.3333 m per sample, the
    // step that S is expected to take.
    test->header.diameter[0] = 318.31f;
    for (const int key : {0x30, 0x31, 0x2D}) test->AddCh(key, 100);
    for (int i = 0; i < 100; ++i) {
      test->ChannelOf(0x30)->Write(i, 1000);
      test->ChannelOf(0x31)->Write(i, static_cast<float>(i * i));
      test->ChannelOf(0x2D)->Write(i, -2.5f);
    }
  }

  float Compute(const QString& text, int position = 60) {
    FormulaEngine formula;
    formula.Bind(*test);
    formula.Compile(text);
    return formula.Compute(position);
  }

  Engine engine;
  DynoTest* test;
};

// There is no precedence: 1 + 2 * 3 is 9. A division by 0 gives 1, and so does %, which works on
// whole numbers: 0.5 counts as 0, and 7.9 % 2 is 7 % 2. A bracket too many ends the formula, one
// left open is closed at the end.
TEST_F(FormulaTest, ComputesFromLeftToRight) {
  const struct {
    const char* text;
    float value;
  } cases[] = {
      {"", 0},
      {"1 + 2 * 3", 9},
      {" 1+(2*3)", 7},
      {"C31 / C30 / 10", 0.36f},
      {"-5", -5},
      {"C30 * -1", 999},  // the second operator replaces the first
      {"10 / 0", 1},
      {"10 % 0", 1},
      {"10 % 0.5", 1},
      {"-7 % 3", -1},
      {"7.9 % 2", 1},
      {"2 ^ 10", 1024},
      {"abs C2D", 2.5f},
      {"3 m 8 m 5", 8},
      {"C30 > 100 ? 1 : 0", 1},
      {"C30 < 100 ? 1 : 0", 0},
      {"1.2.3 + .", 1.2f},
      {"5 + 3 ) + 100", 8},
      {"(5 + (3 * 2", 11},
      {"5 $ 3", 0},  // no such operator
      {"K5 + KJ", 49},
      {"8 + K10", 16},  // the first number
      {"T", 0.2f},
      {"t * 100", 2},
      {"C3 + 1", 1},       // key 51, which the test lacks
      {"7 + C2d + 1", 7},  // lower case is no key: the formula ends there
  };
  for (const auto& c : cases) EXPECT_FLOAT_EQ(Compute(c.text), c.value) << c.text;
  EXPECT_NEAR(Compute("C30 + (s C31)"), 1000 + std::sin(3600.0), 1e-3);
}

TEST_F(FormulaTest, HoldsAHundredTokensAndThirtyTwoNumbers) {
  // Each +C30 takes two tokens, so a hundred tokens hold 50 of the 60 terms. In the line below it
  // is the numbers that run out, after 32.
  EXPECT_EQ(Compute(QString("+C30").repeated(60)), 50000);
  EXPECT_EQ(Compute(QString("+1").repeated(60)), 32);
}

TEST_F(FormulaTest, KeepsSumsAndDifferencesToItself) {
  FormulaEngine change, otherChange, sum, distance;
  const struct {
    FormulaEngine& formula;
    const char* text;
  } all[] = {{change, "d C31"}, {otherChange, "d C2D"}, {sum, "i C31"}, {distance, "S"}};
  for (const auto& one : all) {
    one.formula.Bind(*test);
    one.formula.Compile(one.text);
  }
  // The four take turns at each position, so a state they shared would spoil the results. The
  // second pass has to start afresh: the sum is 9, 25 and 50 again.
  for (int pass = 0; pass < 2; ++pass) {
    for (int i = 3; i < 6; ++i) {
      // The first position computed has none before it and gives the sample itself, 9. After that
      // it is the difference of two squares, 16 - 9 = 7 at position 4.
      EXPECT_EQ(change.Compute(i), i == 3 ? 9 : 2 * i - 1);
      EXPECT_EQ(otherChange.Compute(i), i == 3 ? -2.5f : 0);
      EXPECT_EQ(sum.Compute(i), i == 3 ? 9 : i == 4 ? 25 : 50);
      EXPECT_NEAR(distance.Compute(i), 0.33333f * static_cast<float>(i - 2), 1e-4);
    }
    for (const auto& one : all) one.formula.Compute(-1);
  }
}

TEST_F(FormulaTest, TakesTheSpeedOfTheRollersInUse) {
  test->header.diameter[2] = 3 * test->header.diameter[0];
  const float front = Compute("V");
  // With both axles the factor is 2 / (1 / 1 + 1 / 3) = 1.5, not the plain mean of 2.
  const std::pair<int, float> cases[] = {{0x10, 1}, {0x100, 3}, {0x111, 1.5f}};  // front, rear, both
  for (const auto& [rollers, factor] : cases) {
    test->header.rollers_array = rollers;
    EXPECT_FLOAT_EQ(Compute("V"), front * factor) << rollers;
  }
}

TEST_F(FormulaTest, TellsThatItNeedsTheFinishedTest) {
  test->AddCh(50, 100);
  // C31 now has to be filtered and C32 is the channel with key 50 added above. A formula with
  // either of them asks to be computed again, while C30 alone does not.
  test->ChannelOf(0x31)->filter = 3;
  const struct {
    const char* text;
    bool recalculate;
  } cases[] = {{"C30 * 2", false}, {"C32 * 2", true}, {"C30 / C31", true}};
  for (const auto& c : cases) {
    FormulaEngine formula;
    formula.Bind(*test);
    formula.Compile(c.text);
    EXPECT_EQ(formula.recalculate, c.recalculate) << c.text;
  }
}

TEST_F(FormulaTest, ReadsTheLiveTestAsARing) {
  DynoTest& live = engine.Live();
  live.ChannelOf(48)->Write(7, 500);
  FormulaEngine formula;
  formula.Bind(live);
  formula.Compile("C30");
  // Position 57 lies beyond the ring of 50 and reads place 7.
  EXPECT_EQ(formula.Compute(57), 500);
}

}  // namespace
