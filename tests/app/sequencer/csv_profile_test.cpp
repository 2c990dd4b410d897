/*
 * Checks how ReadCsvProfile turns text from different recorders into rows of seven numbers. It has
 * to find out the separator and the decimal sign by itself, count times from the first one, and
 * work out the frequency. If a line can not be read, the profile has an error and no rows.
 */
#include "app/sequencer/profile/csv_profile.h"

#include <gmock/gmock.h>

using namespace app;

namespace {

TEST(CsvProfile, ReadsEveryDialect) {
  // The first column is a time counted from its start, so a single row has 0 there; the file by
  // distance keeps its 12. Text such as "x" reads as 0, and "b1010" is binary for 10.
  const std::tuple<const char*, int, std::array<float, 7>> files[] = {
      {"Time;RPM;THR\r\n1;2000,5;50\r\n", 5, {0, 2000.5, 50}},
      {"1,2000,x,45.5,7.25,b1010\n", 6, {0, 2000, 0, 45.5, 7.25, 10}},
      {"\"1\",\"2,5\",\"3\",\"\",\"\",\"XX_X\",\"4\"", 7, {0, 2.5, 3, 0, 0, 7, 4}},
      {"//type=space\n//other\n12;300;40\n", 5, {12, 300, 40}},
  };
  for (const auto& [text, columns, row] : files) {
    const CsvProfile profile = ReadCsvProfile(text);
    EXPECT_THAT(profile.rows, testing::ElementsAre(row)) << text;
    EXPECT_EQ(profile.columns, columns) << text;
    EXPECT_EQ(profile.hasGps, row[CsvProfile::Longitude] != 0) << text;
    EXPECT_EQ(profile.byDistance, row[CsvProfile::Place] != 0) << text;
  }
}

TEST(CsvProfile, CountsFromItsFirstTime) {
  const std::pair<const char*, std::vector<float>> files[] = {
      {"0;1\n60;1\n120;1\n", {0, 60, 120}},          // the first minute counts
      {"0;1\n0;1\n3600;1\n3601;1\n", {0, 0, 0, 1}},  // a recorder without a time until its third line
      {"3600;1\n3601;1\n", {0, 1}},
  };
  for (const auto& [text, times] : files) {
    std::vector<float> read;
    for (const auto& row : ReadCsvProfile(text).rows) read.push_back(row[CsvProfile::Place]);
    EXPECT_EQ(read, times) << text;
  }
  // Steps of 0.1 s make ten rows a second.
  EXPECT_FLOAT_EQ(ReadCsvProfile("0;1\n0.1;1\n0.2;1\n").frequency, 10);
}

TEST(CsvProfile, WithAnErrorHasNoRows) {
  const CsvProfile profile = ReadCsvProfile("//\n1;1\n2;1e60\n");
  EXPECT_TRUE(profile.error.startsWith("Line 3"));
  EXPECT_TRUE(profile.rows.empty());
  EXPECT_NE(ReadCsvProfile("only;words\n").error, "");
  for (const char* parted : {"Time\tRPM\n0\t1000\t20\n1\t2000\t30\n", "0,5\t1000\n", "0 1000 20\n"})
    EXPECT_TRUE(ReadCsvProfile(parted).error.contains("blanks")) << parted;
  // Blanks beside a real separator do no harm; only as the separator are they refused.
  EXPECT_EQ(ReadCsvProfile("0;\t1000; 20\n").error, "");
}

}  // namespace
