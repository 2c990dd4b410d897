#include <gmock/gmock.h>
#include <sys/resource.h>

#include <QFile>
#include <QTemporaryDir>
#include <csignal>
#include <random>

#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "platform/files.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"
#include "tests/engine/synthetic_run.h"

using namespace engine;
using namespace shared;
using testing::ElementsAre;

namespace {

QByteArray Bytes(std::initializer_list<float> floats) {
  return {reinterpret_cast<const char*>(floats.begin()), qsizetype(floats.size() * sizeof(float))};
}

class TestFileTest : public testing::Test {
 protected:
  DynoTest& NewTest(int length, std::initializer_list<int> keys) {
    engine.AddTest(length);
    for (const int key : keys) engine.AddCh(0, key, 0);
    return *engine.Test(0);
  }
  static std::vector<float> Samples(const DynoTest& test, int key) {
    const ChannelSeries& channel = *test.ChannelOf(key);
    return {channel.RawData(), channel.RawData() + channel.size};
  }

  QTemporaryDir folder;
  QString path = folder.filePath("run.qvx");
  Engine engine;
};

}  // namespace

TEST_F(TestFileTest, WritesABlockForEachChannel) {
  DynoTest& test = NewTest(3, {CH_ROLLER_M, CH_POWER});
  for (int i = 0; i < 3; ++i) {
    test.DataMatrix(i, 0, static_cast<float>(i + 1));
    test.DataMatrix(i, 1, static_cast<float>(i + 10));
  }
  ASSERT_TRUE(test.Save(path, "name=x\r\n"));
  EXPECT_EQ(platform::ReadFile(path), "name=x\r\n#" + Bytes({48, 2, 3, 50, 11, 12}));
  EXPECT_EQ(test.DataMatrix(0, 0), 48);
}

TEST_F(TestFileTest, LoadsEachBlockIntoTheChannelOfItsKey) {
  platform::WriteFile(path, "name=x#" + Bytes({50, 1, 2, 60, 7, 7, 48, 3, 4}));
  DynoTest& test = NewTest(3, {CH_ROLLER_M, CH_POWER});
  const DynoTest::LoadResult result = test.Load(path);
  EXPECT_TRUE(result.read);
  EXPECT_FALSE(result.complete);  // the block of key 60 was passed over
  EXPECT_THAT(Samples(test, CH_ROLLER_M), ElementsAre(0, 3, 4));
  EXPECT_THAT(Samples(test, CH_POWER), ElementsAre(0, 1, 2));
  EXPECT_EQ(test.Item(TD_Full_Path), QVariant(path));
  EXPECT_EQ(test.ChannelOf(CH_ROLLER_M)->position, 3);
}

TEST_F(TestFileTest, BeginsWithinItsSamplesWhateverItsHeaderSays) {
  platform::WriteFile(path, "#" + Bytes({48, 3, 4}));
  DynoTest& test = NewTest(3, {CH_ROLLER_M});
  for (const auto& [told, taken] : {std::pair(2147483647, 3), {-5, 0}, {2, 2}}) {
    test.Item(TD_PreCount, told);
    EXPECT_TRUE(test.Load(path).read);
    EXPECT_EQ(test.Item(TD_PreCount), taken);
  }
}

TEST_F(TestFileTest, ALoadedRunHasThePeaksThatItWasSavedWith) {
  for (const int samples : {1500, 450}) {  // with its coast-down, and one that ends under power
    DynoTest& recorded = SyntheticRun(15, samples).AddTo(engine);
    recorded.header._awd_mode = 1;
    recorded.header.rollers_array = 0x111;
    for (const int key : {CH_ROLLER1, CH_ROLLER2}) {
      engine.AddCh(0, key, 0);
      for (int i = 0; i < samples; ++i) recorded.ChannelOf(key)->Write(i, recorded.ChannelOf(CH_ROLLER_M)->Raw(i));
    }
    recorded.CalculatePower(HPC_ALL);
    ASSERT_TRUE(recorded.Save(path, {}));
    DynoTest& loaded = NewTest(samples, {});
    for (const auto& channel : recorded.channels) engine.AddCh(0, channel->key, 0);
    loaded.header.precount = recorded.header.precount;
    loaded.header.pos_negative = recorded.header.pos_negative;
    ASSERT_TRUE(loaded.Load(path).complete);
    loaded.CalculatePower(HPC_CHECK);
    for (const int key : {CH_ROLLER_M, CH_POWER, CH_TORQUE, CH_ENGINE_HP, CH_LOSSES_HP, CH_AUX_TQ, CH_CALC_HP1,
                          CH_CALC_TQ1, CH_CALC_HP2, CH_CALC_TQ2}) {
      EXPECT_TRUE(recorded.ChannelOf(key)->maximum > 0 || (key == CH_LOSSES_HP && samples != 1500)) << key;
      EXPECT_EQ(loaded.ChannelOf(key)->maximum, recorded.ChannelOf(key)->maximum) << key;
      EXPECT_EQ(loaded.ChannelOf(key)->positionOfMaximum, recorded.ChannelOf(key)->positionOfMaximum) << key;
    }
  }
}

TEST_F(TestFileTest, LoadsOlderLayouts) {
  const int16_t whole[] = {0, 0, 100, -200, 0, 0, 300, 400};  // a lead value of two, then the samples
  platform::WriteFile(path, "#" + QByteArray(reinterpret_cast<const char*>(whole), sizeof whole));
  DynoTest& old = NewTest(3, {CH_ROLLER_M, CH_POWER, CH_ENGINE});  // power is calculated: it has no block
  old.Item(TD_Version, 2.5);
  old.ChannelOf(CH_ROLLER_M)->rawScale = 0.5f;
  old.ChannelOf(CH_ENGINE)->rawScale = 1;
  EXPECT_TRUE(old.Load(path).complete);
  EXPECT_THAT(Samples(old, CH_ROLLER_M), ElementsAre(0, 50, -100));
  EXPECT_THAT(Samples(old, CH_ENGINE), ElementsAre(0, 300, 400));

  platform::WriteFile(path, "#" + Bytes({0, 1, 2, 0, 3, 4}));
  DynoTest& newer = NewTest(3, {CH_ROLLER_M, CH_POWER});
  newer.Item(TD_Version, 3.5);
  newer.Item(TD_Recalculable, 0);
  EXPECT_TRUE(newer.Load(path).complete);
  EXPECT_THAT(Samples(newer, CH_POWER), ElementsAre(0, 3, 4));
}

TEST_F(TestFileTest, TellsWhatIsMissing) {
  struct Case {
    QByteArray file;
    bool read;
    std::vector<float> roller;
  };
  for (const auto& [file, read, roller] :
       std::initializer_list<Case>{{"name=x", false, {9, 9, 9}},
                                   {"name=x#", false, {9, 9, 9}},
                                   {"#" + Bytes({48, 1, 2}), false, {9, 1, 2}},
                                   {"#" + Bytes({48, 1, 2, 50, 5}), true, {9, 1, 2}},
                                   {"#" + Bytes({48, 1, 2, 50, 5}) + "ab", true, {9, 1, 2}}}) {
    platform::WriteFile(path, file);
    DynoTest& test = NewTest(3, {CH_ROLLER_M, CH_POWER});
    for (int i = 0; i < 3; ++i) test.DataMatrix(i, 0, 9);
    const DynoTest::LoadResult result = test.Load(path);
    EXPECT_EQ(result.read, read) << file.toStdString();
    EXPECT_FALSE(result.complete) << file.toStdString();
    EXPECT_EQ(Samples(test, CH_ROLLER_M), roller) << file.toStdString();
  }
  EXPECT_FALSE(NewTest(3, {CH_ROLLER_M}).Load(folder.filePath("none.qvx")).read);
}

TEST_F(TestFileTest, AFailedSaveLeavesTheOldFile) {
  DynoTest& test = NewTest(5000, {CH_ROLLER_M, CH_ENGINE});
  ASSERT_TRUE(test.Save(path, "old"));
  const QByteArray old = platform::ReadFile(path);

  // No room for the whole file.
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  rlimit limit{};
  getrlimit(RLIMIT_FSIZE, &limit);
  const rlimit small{30000, limit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  const bool saved = test.Save(path, "new");
  setrlimit(RLIMIT_FSIZE, &limit);
  std::signal(SIGXFSZ, handler);

  EXPECT_FALSE(saved);
  EXPECT_TRUE(platform::ReadFile(path) == old);
  EXPECT_FALSE(test.Save(folder.filePath("none/run.qvx"), "new"));
}

TEST_F(TestFileTest, SurvivesDamagedFilesAndHeaders) {
  const std::initializer_list<int> keys = {CH_ROLLER_M, CH_ENGINE, CH_POWER, CH_TORQUE, CH_CALC_RPM, CH_ANA3};
  DynoTest& test = NewTest(80, keys);
  for (int channel = 0; channel < 6; ++channel) {
    for (int i = 0; i < 80; ++i) test.DataMatrix(i, channel, static_cast<float>(i * channel));
  }
  ASSERT_TRUE(test.Save(path, "name=x\r\nlength=80\r\n"));
  const QByteArray good = platform::ReadFile(path);

  std::mt19937 random(1);
  const auto pick = [&](int64_t low, int64_t high) {
    return std::uniform_int_distribution<int64_t>(low, high)(random);
  };
  for (int round = 0; round < 4000; ++round) {
    QByteArray bad = good;
    if (round % 2) bad.truncate(pick(0, bad.size()));
    for (int64_t i = pick(0, 8); i > 0 && !bad.isEmpty(); --i) {
      const int64_t at = pick(0, bad.size() - 1);
      switch (pick(0, 3)) {
        case 0:
          bad.data()[at] = static_cast<char>(pick(0, 255));
          break;
        case 1:
          bad.remove(at, pick(1, 50));
          break;
        case 2:
          bad.insert(at, pick(1, 50), static_cast<char>(pick(0, 255)));
          break;
        case 3:
          bad.replace(at, 4, Bytes({std::numeric_limits<float>::quiet_NaN()}));
          break;
      }
    }
    QFile::remove(path);  // replacing its content would wait for the disk
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bad) == bad.size());
    file.close();

    // The header gave length and version: they may be as wrong as the rest.
    test.TestSize(round % 3 ? 80 : static_cast<int32_t>(pick(1, 100'000)));
    test.Item(TD_Version, round % 5 ? 4.1 : std::array{-1., 2.5, 3.5, 1e30}[pick(0, 3)]);
    test.Load(path);
    for (const auto& channel : test.channels) {
      ASSERT_LE(channel->size, std::max<qsizetype>(6000, bad.size())) << round;
      const std::span samples(channel->RawData(), std::min(channel->size, 1000));
      ASSERT_TRUE(std::all_of(samples.begin(), samples.end(), [](float x) { return std::isfinite(x); })) << round;
    }
  }
}
