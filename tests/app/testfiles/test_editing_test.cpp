/*
 * Checks the operations that change the samples of a test: cutting at the cursor, removing
 * glitches from the engine speed and inverting load cells. Each test puts a run at index 0, sets
 * the cursor or filter in the engine, calls the operation and reads the samples back. The mark,
 * length, duration and peak values are compared as well, since they have to follow the samples.
 */
#include "recorded_tests.h"

using namespace app;
using namespace shared;

namespace {

// Adds a run whose sample i holds i + 1000, so that any sample tells which index it had before a
// cut.
struct Editing : RecordedTests {
  // Samples that tell their place.
  void MakeCounting(int length) {
    AddTestToList("run");
    engine.testsize(0, length);
    engine.Test(0, TD_PreCount, 50);
    for (const int key : {CH_ROLLER_M, CH_ENGINE}) {
      const int channel = engine.AddCh(0, key, length);
      for (int i = 0; i < length; ++i) engine.DataMatrix(0, i, channel, float(i + 1000));
    }
  }
};

TEST_F(Editing, CutsStartOrEnd) {
  struct Case {
    int shift, cursor, length;
    float first;
  };
  // A shift of 1 removes the start but keeps the 50 samples of TD_PreCount before the cursor:
  // cursor 300 drops 250, so 750 remain and the first is 1250. A shift of 0 keeps what lies before
  // the cursor. Cursor 50 or 1001 leaves the test whole.
  for (const Case& c : {Case{1, 300, 750, 1250}, Case{0, 300, 300, 1000}, Case{0, 50, 1000, 1000},
                        Case{1, 51, 999, 1001}, Case{0, 1001, 1000, 1000}}) {
    SCOPED_TRACE(testing::Message() << c.shift << ' ' << c.cursor);
    MakeCounting(1000);
    // A new test may carry a mark already; without clearing it, the rounds that cut nothing could
    // not expect an empty one.
    ClearEditedMark(0);
    engine.curPos(c.cursor);
    CutTestAtCursor(c.shift);
    EXPECT_EQ(engine.testsize(0), c.length);
    EXPECT_EQ(engine.DataMatrix(0, 0, engine.FindCh(0, CH_ENGINE)), c.first);
    EXPECT_EQ(engine.DataMatrix(0, c.length - 1, engine.FindCh(0, CH_ENGINE)), c.first + float(c.length) - 1);
    if (c.length == 1000) {
      EXPECT_EQ(Mark(0), "");
      continue;
    }
    EXPECT_EQ(Mark(0), "*");
    EXPECT_EQ(Cell(0, column::Length), QString::number(c.length));
    EXPECT_EQ(Cell(0, column::Duration), FormatDecimals((c.length - 50) / 50.0, 2));
  }
  const MessageAnswers no(Answer::No);
  engine.curPos(100);
  CutTestAtCursor(0);
  EXPECT_EQ(engine.testsize(0), 1000);
  EXPECT_TRUE(no.shown.back().destroys);
}

TEST_F(Editing, ACutTestIsAsIfReopened) {
  Record("run1");
  const auto peak = [this] {
    const int power = engine.FindCh(0, CH_POWER);
    return std::pair(engine.Info(0, power, ch_max).toFloat(), engine.Info(0, power, ch_maxAT).toInt());
  };
  const auto whole = peak();
  const int coastStart = engine.Test(0, TD_pos_negative).toInt();
  engine.curPos(150);
  CutTestAtCursor(1);
  EXPECT_FLOAT_EQ(peak().first, whole.first);
  // The cut at 150 keeps 50 samples before the cursor, so 100 are gone and every position moves
  // down by 100.
  EXPECT_EQ(peak().second, whole.second - 100);
  EXPECT_EQ(engine.Test(0, TD_pos_negative), coastStart - 100);

  engine.curPos(peak().second - 20);  // without the peak
  CutTestAtCursor(0);
  const auto cut = peak();
  EXPECT_LT(cut.first, whole.first);
  ASSERT_TRUE(SaveTest(0));
  ASSERT_TRUE(LoadTestFile(TestFilePath(0)));
  EXPECT_FLOAT_EQ(peak().first, cut.first);
  EXPECT_EQ(peak().second, cut.second);
}

TEST_F(Editing, AsksToSaveACutTestOnlyWhenNothingElseDoes) {
  // The three numbers are autosave, managed folders and the questions expected. With either
  // setting on, the cut test is saved at once and ends without a mark.
  for (const auto& [autosave, folders, questions] : {std::tuple(0, 0, 1), {0, 1, 2}, {1, 0, 1}}) {
    Config.autosave = int16_t(autosave);
    Config.ManageFolders = int16_t(folders);
    Record(Path(QString("run%1%2").arg(autosave).arg(folders)));
    ASSERT_TRUE(SaveTest(0));
    messages.shown.clear();
    engine.curPos(500);
    CutTestAtCursor(0);
    EXPECT_EQ(Shown().size(), questions);
    EXPECT_EQ(Mark(0), autosave || folders ? "" : "*");
  }
}

TEST_F(Editing, CleansTheEngineSpeed) {
  const auto trace = [this](int filter) {
    AddTestToList("run");
    engine.testsize(0, 400);
    const int channel = engine.AddCh(0, CH_ENGINE, 400);
    // The jump to 3900 is 30 percent above its neighbours and must go, while 3150 is only 5
    // percent above and must stay. The channel's maximum has to drop to 3150 too.
    for (int i = 0; i < 400; ++i) engine.DataMatrix(0, i, channel, i == 200 ? 3900 : i == 300 ? 3150 : 3000);
    engine.RollerFilter(filter);
    FilterRpmGlitches();
    return Samples(0, CH_ENGINE);
  };
  const std::vector<float> cleaned = trace(0);
  EXPECT_EQ(cleaned[200], 3000);
  EXPECT_EQ(cleaned[300], 3150);
  EXPECT_EQ(engine.Info(0, 0, ch_max), 3150);
  const std::vector<float> smoothed = trace(3);
  // Sample 297 was 3000 before, so a value above 3010 shows that the filter has spread the 3150 at
  // index 300 over its neighbours.
  EXPECT_LT(smoothed[297], 3100);
  EXPECT_GT(smoothed[297], 3010);
}

TEST_F(Editing, InvertsOnlyLoadCells) {
  Record("run1", {CH_LCELL1, CH_LCELL3});
  const std::vector<float> first = Samples(0, CH_LCELL1), speed = Samples(0, CH_ROLLER_M);
  InvertLoadCellData(0);
  EXPECT_EQ(Samples(0, CH_LCELL1)[100], -first[100]);
  EXPECT_EQ(Samples(0, CH_ROLLER_M)[100], speed[100]);
  EXPECT_EQ(engine.FindCh(0, CH_LCELL2), -1);
  EXPECT_EQ(Mark(0), "n");  // it was never saved
  // The list holds one test, so index 3 does not exist, and the call must simply return.
  MarkTestEdited(3);
}

}  // namespace
