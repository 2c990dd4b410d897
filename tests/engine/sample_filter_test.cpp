#include "engine/power/sample_filter.h"

#include <gmock/gmock.h>

#include <bit>

#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "shared/channel_keys.h"

using namespace engine;
using namespace shared;

TEST(SampleFilterTest, SmoothsByModeAndWindow) {
  struct Case {
    SampleFilter::Mode mode;
    int window;
    std::vector<float> in, out;
  };
  for (const auto& [mode, window, in, out] :
       std::initializer_list<Case>{{SampleFilter::Cascade, 0, {8, 6}, {8, 6}},
                                   {SampleFilter::Cascade, 1, {8, 6}, {8, 6}},
                                   {SampleFilter::Cascade, 3, {8, 8}, {2, 4}},
                                   {SampleFilter::MovingAverage, 4, {4, 8, 0, 0, 0}, {4, 6, 4, 3, 2}},
                                   {SampleFilter::SineWeighted, 2, {4, 8, 6, 2}, {4, 4, 8, 6}}}) {
    SampleFilter filter;
    filter.SetUp(mode, window, 0);
    for (size_t i = 0; i < in.size(); ++i) EXPECT_FLOAT_EQ(filter.Step(in[i]), out[i]) << mode << window << i;
  }
}

TEST(SampleFilterTest, WindowBeyondTheHistoryActsAsTheLargest) {
  for (const auto mode : {SampleFilter::Cascade, SampleFilter::MovingAverage, SampleFilter::SineWeighted}) {
    SampleFilter largest, larger;
    largest.SetUp(mode, 199, 0);
    larger.SetUp(mode, 250, 0);
    for (int i = 0; i < 500; ++i) {
      const auto x = static_cast<float>(i % 17);
      ASSERT_EQ(largest.Step(x), larger.Step(x));
    }
  }
}

TEST(SampleFilterTest, ARecordingContinuesWithoutAJump) {
  SampleFilter live, stored;
  live.SetUp(SampleFilter::MovingAverage, 20, 0);
  stored.SetUp(SampleFilter::MovingAverage, 20, 0);
  for (int i = 0; i < 33; ++i) live.Step(static_cast<float>(i));
  stored.ContinueFrom(live);
  EXPECT_EQ(stored.Step(33), live.Step(33));
}

// A source that sends a new value of a steady rise every ten samples.
TEST(ObdInterpolationTest, StepsBecomeACurve) {
  for (const bool whileRecording : {false, true}) {
    Engine engine;
    engine.AddTest(1000);
    engine.AddCh(0, CH_ROLLER_M, 0);
    engine.AddCh(0, CH_OBD_ENGINE, 0);
    engine.AddCh(0, CH_ANA3, 0);
    DynoTest& test = *engine.Test(0);
    if (whileRecording) test.InterpolateObd(0);
    for (int i = 0; i < 1000; ++i) {
      const auto value = std::bit_cast<float>(std::bit_cast<uint32_t>(static_cast<float>(1000 + i / 10 * 10)) & ~1U);
      test.DataMatrix(i, 1, i % 10 ? value : std::bit_cast<float>(std::bit_cast<uint32_t>(value) | 1));
      test.DataMatrix(i, 2, value);
      if (whileRecording) test.InterpolateObd(i + 1);
    }
    test.InterpolateObd(1000);
    for (int i = 20; i < 980; ++i) {
      ASSERT_NEAR(test.DataMatrixF(i, 1), 1000 + i, 1) << i << whileRecording;
      ASSERT_EQ(test.DataMatrix(i, 2), 1000 + i / 10 * 10) << i;
    }
  }
}

TEST(ObdInterpolationTest, ALostSourceEndsTheCurve) {
  Engine engine;
  engine.AddTest(1000);
  engine.AddCh(0, CH_ROLLER_M, 0);
  engine.AddCh(0, CH_OBD_ENGINE, 0);
  DynoTest& test = *engine.Test(0);
  // 90 degrees, a new value every ten samples; nothing from 300 to 600.
  const auto recorded = [](int i) {
    if (i >= 300 && i < 600) return 0.f;
    return std::bit_cast<float>((std::bit_cast<uint32_t>(90.f) & ~1U) | (i % 10 == 0 ? 1U : 0U));
  };
  for (int i = 0; i < 1000; ++i) test.DataMatrix(i, 1, recorded(i));
  test.InterpolateObd(1000);
  for (int i = 0; i < 1000; ++i) ASSERT_NEAR(test.DataMatrixF(i, 1), recorded(i), 0.01) << i;
}
