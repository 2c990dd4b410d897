// What a test is when it is saved, it is when it is opened again.
#include <QBuffer>
#include <QScopedValueRollback>

#include "recorded_tests.h"

using namespace app;
using namespace shared;

namespace {

using RoundTrip = RecordedTests;

// Worked out anew, or found where the file lies.
const QList<int> transientCells = {column::OnChart,
                                   column::Name,
                                   column::PeakPower,
                                   column::PeakTorque,
                                   column::PeakAuxTorque,
                                   column::AverageWheelPower,
                                   column::AverageEnginePower,
                                   column::AverageTorque,
                                   column::EngineType,
                                   column::ShownTemperature,
                                   column::ShownPressure,
                                   column::Channels,
                                   column::Length,
                                   column::Duration,
                                   column::Kind,
                                   column::Path,
                                   column::Losses,
                                   column::Mark};

// As the file writes them back.
const QMap<int, QString> numbers = {{column::Displacement, "1250"},
                                    {column::EngineCorrected, "Y"},
                                    {column::EngineInertia, " .25"},
                                    {column::DrivetrainInertia, " 1.5"},
                                    {column::TransmissionCorrection, " 3.5"},
                                    {column::AwdLinkCorrection, " 4.5"},
                                    {column::FirstRatio, " 2.4"},
                                    {column::Ratio, " 2.25"},
                                    {column::Pressure, "987.5"},
                                    {column::CorrectionFactor, "1.034"},
                                    {column::AirDensity, "1.171"},
                                    {column::Weight, "1250.5"},
                                    {column::UpdateLosses, "1"},
                                    {column::TimeOffset, "0.5"},
                                    {column::TyreDiameter, "612.5"},
                                    {column::Diameter1, " 318.5"},
                                    {column::Diameter1 + 1, " 319.5"},
                                    {column::Diameter1 + 2, " 320.5"},
                                    {column::Diameter1 + 3, " 321.5"},
                                    {column::ClutchFilter, "1.5"},
                                    {column::EnhancedFilter, "1"},
                                    {column::Teeth1, " 60"},
                                    {column::Teeth1 + 1, " 61"},
                                    {column::Teeth1 + 2, " 62"},
                                    {column::Teeth1 + 3, " 63"},
                                    {column::Prescaler, " 4"},
                                    {column::Inertia1, " 11.123456789"},
                                    {column::Inertia1 + 1, " 12.5"},
                                    {column::Inertia1 + 2, " 13.5"},
                                    {column::Inertia1 + 3, " 14.5"},
                                    {column::Slip, " 1.03"},
                                    {column::SlipCompensation, " 1.04"},
                                    {column::SlipTable, "10;1.01|90;1.04"},
                                    {column::ProgramDate, "1-jan-2024"},
                                    {column::ProgramVersion, "4.0.12"},
                                    {column::UnitModel, "5"},
                                    {column::TestMode, "2"},
                                    {column::AwdMode, "1"},
                                    {column::DriveMode, "2"},
                                    {column::PolynomCoasting, "1"},
                                    {column::PolynomPower, "1"},
                                    {column::RollerFilter, "4"},
                                    {column::HighFilter, "9"},
                                    {column::LowPassFilter, "33"},
                                    {column::CellCoasting, "1"},
                                    {column::BrakedCoasting, "12"},
                                    {column::AddLosses, "1"}};

// Many of these values are also kept as a cell, and the two must agree when one is changed. The
// slip table "10;1.01|90;1.04", for example, is TD_Slip_min_power 10 with TD_Slip_min_value 1.01,
// and TD_Slip_max_power 90 with TD_Slip_max_value 1.04.
const QMap<int, double> items = {{TD_Ratio, 2.25},          {TD_Diameter1, 318.5},      {TD_Diameter2, 319.5},
                                 {TD_Diameter3, 320.5},     {TD_Diameter4, 321.5},      {TD_AirDensity, 1.171},
                                 {TD_TransCorr, 3.5},       {TD_AWDLinkCorr, 4.5},      {TD_UpdateLossesByComp, 1},
                                 {TD_TimeOffset, 0.5},      {TD_PreCount, 50},          {TD_PostCount, 12},
                                 {TD_RollerFilter, 4},      {TD_HFfilter, 9},           {TD_LPfilter, 33},
                                 {TD_EnhancedFilter, 1},    {TD_ClutchFilter, 1.5},     {TD_QVx_device, 5},
                                 {TD_Test_Mode, 2},         {TD_backup_done, 1},        {TD_AWD_mode, 1},
                                 {TD_transmission, 2},      {TD_dyno_type, 5},          {TD_rollers_array, 0x111},
                                 {TD_HP_recorded, 1},       {TD_GPS_valid_data, 1},     {TD_RecalculateCoast, 0},
                                 {TD_UsePolynomCoast, 1},   {TD_UsePolynomHP, 1},       {TD_Losses_A, 12.5},
                                 {TD_Losses_B, 0.75},       {TD_disable_cell_coast, 1}, {TD_braked_coasting_val, 12},
                                 {TD_Slip_Comp, 1.04},      {TD_Slip_min_power, 10},    {TD_Slip_max_power, 90},
                                 {TD_Slip_min_value, 1.01}, {TD_Slip_max_value, 1.04},  {TD_WheelDiameter, 612.5},
                                 {TD_add_losses_test, 1},   {TD_Weight, 1250.5},        {TD_WSCorrFactor, 1.034}};

// Fills cells, engine items, losses and channels with values that can be told apart, saves and
// removes the test, changes the bench, and compares everything with what was noted before the
// removal.
TEST_F(RoundTrip, KeepsEveryValue) {
  Record("run1",
         {CH_CALC_TQ2, CH_LCELL1, CH_CURRENT_GEAR});  // the first is the character "#", the last that in its place
  QStringList cells;
  for (int i = 0; i < column::Count; ++i) {
    // Every column without a fixed number gets a text with its own index, so that two exchanged
    // columns are noticed. The text holds characters that could upset a header: "=" parts key and
    // value, "#" ends the header, and the euro sign is not ASCII.
    cells += transientCells.contains(i) ? QString() : numbers.value(i, QString("Bay #%1 = \u20AC5 | []").arg(i));
    if (!cells[i].isEmpty()) Tests.Text(0, i, cells[i]);
  }
  for (auto item = items.begin(); item != items.end(); ++item) engine.Test(0, item.key(), item.value());
  engine.HPcalculate(0, HPC_CHECK);  // adds the channels of the second axle
  engine.Test(0, TD_MAC, "00:04:A3:12");
  engine.Info(0, 0, ch_linethickness, 3);
  CountsShortHolds(0) = IsOfSequence(0) = true;
  for (int i = 0; i < 20; ++i) {
    engine.LossesRpmArray(0, i, float(100 * i));
    engine.LossesValueArray(0, i, float(i) / 4);
  }
  // Samples returns copies, so these vectors outlive the removal of the test. The path and the
  // channel string are noted before it for the same reason.
  const std::vector<float> speed = Samples(0, CH_ROLLER_M), cell = Samples(0, CH_LCELL1),
                           gear = Samples(0, CH_CURRENT_GEAR);
  const QByteArray channels = GetTestChannelString(0);
  ASSERT_TRUE(SaveTest(0));
  const QString path = TestFilePath(0);
  RemoveAllTests();

  // Another bench, set up differently.
  Config.RollerInertia.fill(99);
  // A loader that took the bench's present values instead of those in the file would now show 99
  // or 9, where 318.5 and 2.25 are expected.
  Bench.RollerDiameter.fill(99);
  Bench.GearRatio = 9;
  Config.correction = "DIN 70020";
  // FrameRate gets its former value back at the end of the test, also when an ASSERT leaves it
  // early.
  const QScopedValueRollback slowUnit(FrameRate, 10.0);
  ASSERT_TRUE(LoadTestFile(path));
  EXPECT_EQ(Shown(), QStringList());
  // The 50 samples of TD_PreCount do not count, and the rest is still divided by 50 although
  // FrameRate is now 10. A test of 1050 samples would last 20.00 seconds.
  EXPECT_EQ(Cell(0, column::Duration), FormatDecimals((engine.testsize(0) - 50) / 50.0, 2));
  EXPECT_EQ(Mark(0), "");
  EXPECT_EQ(Cell(0, column::Name), "run1");
  for (int i = 0; i < column::Count; ++i) {
    if (transientCells.contains(i)) continue;
    EXPECT_EQ(Cell(0, i), cells[i]) << "column " << i;
  }
  for (auto item = items.begin(); item != items.end(); ++item) {
    // The items are compared as floats, because a value such as 1.034 has no exact binary form and
    // may differ in its last bits after the way through text.
    EXPECT_FLOAT_EQ(engine.Test(0, item.key()).toFloat(), float(item.value())) << "item " << item.key();
  }
  EXPECT_EQ(engine.Test(0, TD_MAC), "00:04:A3:12");
  EXPECT_EQ(engine.Info(0, 0, ch_linethickness), 3);
  EXPECT_TRUE(CountsShortHolds(0) && IsOfSequence(0));
  // Entry 19 is the last of the twenty that were filled: 100 * 19 = 1900, and 19 / 4 = 4.75.
  EXPECT_EQ(engine.LossesRpmArray(0, 19), 1900);
  EXPECT_EQ(engine.LossesValueArray(0, 19), 4.75f);
  EXPECT_EQ(GetTestChannelString(0), channels);
  for (const auto& [key, before] : {std::pair(CH_ROLLER_M, speed), {CH_LCELL1, cell}, {CH_CURRENT_GEAR, gear}}) {
    const std::vector<float> now = Samples(0, key);
    ASSERT_EQ(now.size(), before.size());
    EXPECT_TRUE(std::equal(now.begin() + 1, now.end(), before.begin() + 1)) << key;  // sample 0 holds the key
  }

  // And from then on it is the same file, byte by byte.
  ASSERT_TRUE(SaveTest(0));
  // These bytes come from a test that has been loaded once already. The very first save is not
  // part of the comparison, so loading may still bring a value into its final form once, but not a
  // second time.
  const QByteArray file = platform::ReadFile(path);
  ASSERT_TRUE(LoadTestFile(path));
  ASSERT_TRUE(SaveTest(0));
  EXPECT_TRUE(platform::ReadFile(path) == file);
}

// A file as an older program wrote it: numbers of two bytes, or of four.
QByteArray OldFile(const QByteArray& version, const QByteArray& channels, const std::vector<std::vector<float>>& blocks,
                   const QByteArray& more = {}) {
  // The text after \xFF is a literal of its own, since "\xFF3" would be read as one longer
  // hexadecimal escape. The length line is taken from the first block, so all blocks need the same
  // length and there must be at least one.
  QByteArray file = "TORVANE-V2.1 date 3-May-2009 (2.1.7)\r\nversion= " + version +
                    "\r\ndiametro= 318.5\r\nrelacion= 5\r\nHF_filter=7\r\ntemperatura=21\r\nCUSTOMER=Bay \xFF"
                    "3\r\n" +
                    "inercia=\r\ncanales=" + channels +
                    "\r\nlongitud=" + QByteArray::number(qsizetype(blocks[0].size())) + "\r\n" + more + '#';
  for (const std::vector<float>& block : blocks) {
    // Sample 0 takes four bytes in either format, as it is the place of the channel's key. Only
    // the samples after it change their size with the version.
    file.append(reinterpret_cast<const char*>(&block[0]), 4);
    for (size_t i = 1; i < block.size(); ++i) {
      // The cast drops decimals and needs values within the range of int16_t. The highest one used
      // here is 2500 + 10 * 299 = 5490.
      const auto whole = int16_t(block[i]);
      if (version.startsWith('2')) {
        file.append(reinterpret_cast<const char*>(&whole), 2);
      } else {
        file.append(reinterpret_cast<const char*>(&block[i]), 4);
      }
    }
  }
  return file;
}

// Sample 0 is left at zero and the line starts behind it: Ramp(300, 1000, 4) holds 1000 + 4 * 200
// = 1800 at index 200.
std::vector<float> Ramp(int length, float first, float step) {
  std::vector<float> samples{0};
  for (int i = 1; i < length; ++i) samples.push_back(first + step * float(i));
  return samples;
}

TEST_F(RoundTrip, OpensFilesOfOlderPrograms) {
  struct Case {
    const char *version, *name;
    float scale;  // of the first channel
  };
  constexpr int length = 300;
  // Version 2 stands for samples of two bytes, the other two for samples of four. The tests of
  // earlier rounds stay in the list, and the one just loaded is at index 0.
  for (const Case& old : {Case{"2", "old.qv1", 0.5}, Case{"3.5", "old.qv1", 1}, Case{"3.9", "old.qvx", 1}}) {
    SCOPED_TRACE(old.version);
    const auto speed = Ramp(length, 1000, 4), engineSpeed = Ramp(length, 2500, 10);
    // Power and torque were not stored: they are calculated.
    platform::WriteFile(Path(old.name), OldFile(old.version, "0123", {speed, engineSpeed}));
    ASSERT_TRUE(LoadTestFile(Path(old.name)));
    SelectFirstTest();
    EXPECT_EQ(Shown(), QStringList());
    EXPECT_EQ(engine.testsize(0), length);
    // The roller speed written at index 200 is 1800 in each round, and version 2 must give 900.
    // The engine speed is not scaled: 2500 + 10 * 200 = 4500.
    EXPECT_FLOAT_EQ(engine.DataMatrix(0, 200, engine.FindCh(0, CH_ROLLER_M)), 1800 * old.scale);
    EXPECT_FLOAT_EQ(engine.DataMatrix(0, 200, engine.FindCh(0, CH_ENGINE)), 4500);
    EXPECT_GT(engine.Info(0, engine.FindCh(0, CH_POWER), ch_max).toFloat(), 0);
    for (const int key : {CH_POWER, CH_TORQUE}) {
      EXPECT_NE(engine.Info(0, engine.FindCh(0, key), ch_visible).toInt(), 0) << key;
    }

    EXPECT_FLOAT_EQ(engine.Test(0, TD_Version).toFloat(), 4.1f);
    // The 7 is the HF_filter line of the old header. 2 pi / 2.646 is 2.375, 50 / 2.375 is 21.05,
    // and 1.2 times that is 25.3, which is kept as 25.
    EXPECT_EQ(engine.Test(0, TD_LPfilter).toInt(), 25);  // 50 / (2 pi / sqrt(7)) * 1.2
    EXPECT_FLOAT_EQ(engine.Test(0, TD_Slip_Comp).toFloat(), 1.02f);
    // Byte 0xFF in a value of the old header is read back as "#", the character that would
    // otherwise end the header.
    EXPECT_EQ(Cell(0, column::Customer), "Bay #3");
    EXPECT_EQ(Cell(0, column::Temperature), "21");
    EXPECT_EQ(Cell(0, column::ProgramDate), "3-may-2009");
    // A roller of 318.5 mm has a circumference of about 1.0006 m. At 1 km/h, or 16.667 m a minute,
    // it turns 16.66 times a minute, and 5 / 16.66 = 0.300.
    EXPECT_EQ(Cell(0, column::Ratio), "0.300");  // 5 turns for each km/h
    EXPECT_EQ(TestFilePath(0), Path(old.name));
    ASSERT_TRUE(SaveTest(0));
    // Opening leaves the test with the path of the old file, while saving moves it to the ending
    // .qvx.
    EXPECT_EQ(TestFilePath(0), Path("old.qvx"));
    // Without this the next round would find a file of that name already in the folder when it
    // saves.
    QFile::remove(Path("old.qvx"));
  }
}

// Some programs wrote today's layout under the old ending.
TEST_F(RoundTrip, TellsTheLayoutByTheKeysOfTheBlocks) {
  Record("run1", {CH_LCELL1});
  const std::vector<float> speed = Samples(0, CH_ROLLER_M), cell = Samples(0, CH_LCELL1);
  ASSERT_TRUE(SaveTest(0));
  // Only the file on the disk gets the old ending. Its header and blocks stay as they were just
  // saved, so the ending and the contents contradict each other.
  ASSERT_TRUE(QFile::rename(Path("run1.qvx"), Path("run1.qv1")));
  ASSERT_TRUE(LoadTestFile(Path("run1.qv1")));
  EXPECT_EQ(Shown(), QStringList());
  for (const auto& [key, before] : {std::pair(CH_ROLLER_M, speed), {CH_LCELL1, cell}}) {
    const std::vector<float> now = Samples(0, key);
    ASSERT_EQ(now.size(), before.size());
    EXPECT_TRUE(std::equal(now.begin() + 1, now.end(), before.begin() + 1)) << key;
  }
}

TEST_F(RoundTrip, AValueNeverBecomesTwoLines) {
  Record("run1");
  // Written as it is, this value would put "plate=X" on a line of its own, and loading would fill
  // the plate with it. CR and LF each become a space, hence the two spaces expected below.
  Tests.Text(0, column::VehicleLink, "ECM\r\nplate=X");
  ASSERT_TRUE(SaveTest(0));
  ASSERT_TRUE(LoadTestFile(TestFilePath(0)));
  EXPECT_EQ(Cell(0, column::VehicleLink), "ECM  plate=X");
  EXPECT_EQ(Cell(0, column::Plate), "");
}

TEST_F(RoundTrip, WritesSomeLinesOnlyWhenTheySaySomething) {
  Record("run1");
  // The header is built anew at each call, so changes made between the checks are seen. The
  // leading line break makes sure that the text is found at the start of a line and not within a
  // value.
  const auto has = [](const QString& line) { return BuildTestHeader(0).contains("\r\n" + line); };
  EXPECT_FALSE(has("LineThickness=") || has("temp_farenheit=") || has("pressure_inhg="));
  engine.Info(0, 0, ch_linethickness, 2);
  Bench.unit_pressure = 1;
  // The first text reaches into the following line, so it also checks that "edited=" comes right
  // after the thickness.
  EXPECT_TRUE(has("LineThickness=2\r\nedited=") && has("pressure_inhg="));
  EXPECT_FALSE(has("temp_farenheit="));
  EXPECT_TRUE(BuildTestHeader(0).startsWith("TORVANE-V4.1 date 9-NOV-2026 (4.1.85)\r\nFW_ver="));
  EXPECT_TRUE(BuildTestHeader(0).endsWith(QString("\r\nlength=%1\r\n").arg(engine.testsize(0))));
}

TEST_F(RoundTrip, LimitsTheSlipAndTakesOldKeys) {
  // These are the values to fall back on: a slip of 0.5 gives way to the configured 1.03, and an
  // empty "inercia=" to the first inertia, 7.
  Config.slip = 1.03f;
  Config.RollerInertia = {7, 8, 9, 10};
  struct Case {
    QByteArray lines;
    int column;
    const char* text;
  };
  // Too high a slip is cut to 1.05, and a compensation below 1 is raised to 1. A correction factor
  // of 1.05 counts as 1 when the file says it is not recalculable. In the comments a lone LF
  // belongs to the value, as only CR and LF together end a line; "b=c" therefore does not become a
  // key.
  for (const auto& [lines, column, text] :
       {Case{"dis=0.5", column::Slip, " 1.03"}, Case{"dis=1.2", column::Slip, " 1.05"},
        Case{"slip_comp=.9", column::SlipCompensation, " 1"},
        Case{"engine_corr_enable=1", column::EngineCorrected, "Y"},
        Case{"grd_engine_corr_enable=yes", column::EngineCorrected, "N"}, Case{"inercia=", column::Inertia1, " 7"},
        Case{"original_hp=85 PS", column::OriginalPower, "85 PS"}, Case{"wd_mode= 1", column::DriveMode, "2"},
        Case{"corr_fact=1.05\r\nrecalculable=0", column::CorrectionFactor, "1"},
        Case{"comments=a\nb=c\r\n", column::Comments, "a\nb=c"}}) {
    // The lines under test follow the usual old ones, so a key such as "inercia" may appear twice.
    // Version 4.1 gives samples of four bytes.
    platform::WriteFile(Path("x.qvx"), OldFile("4.1", "0", {Ramp(60, 1, 1)}, lines + "\r\n"));
    ASSERT_TRUE(LoadTestFile(Path("x.qvx")));
    EXPECT_EQ(Cell(0, column), text) << lines.toStdString();
  }
}

}  // namespace
