#include "app/services/text/numbers.h"

#include <gtest/gtest.h>

#include <QLocale>
#include <cmath>

using namespace app;

namespace {

TEST(Numbers, ReadsTheNumberAtTheStartOfAText) {
  const std::pair<const char*, double> cases[] = {{"", 0},
                                                  {"abc", 0},
                                                  {" 12 ab", 12},
                                                  {"1 000", 1000},
                                                  {"1\t0\n0", 100},
                                                  {"3,5", 3},
                                                  {"-.5x", -0.5},
                                                  {"+7.", 7},
                                                  {"1.2.3", 1.2},
                                                  {"2e3", 2000},
                                                  {"2E-1", 0.2},
                                                  {"2e+1", 20},
                                                  {"5e", 5},
                                                  {"-", 0},
                                                  {".", 0},
                                                  {"1e999", HUGE_VAL},
                                                  {"1e-999", 0},
                                                  {"1E-999", 0},
                                                  {"&HFFFF", -1},
                                                  {"&h8000", -32768},
                                                  {"&H10000", 65536},
                                                  {"&HFFFF&", 65535},
                                                  {"&HFFFFFFFF&", -1},
                                                  {"&O17", 15},
                                                  {"&H1G", 1},
                                                  {"&HFFFFFFFFF", -1},
                                                  {"nan", 0},
                                                  {"inf", 0}};
  for (const auto& [text, value] : cases) {
    if (std::isinf(value)) {
      EXPECT_GT(TextValue(QString(text)), 1e300) << text;
    } else {
      EXPECT_EQ(TextValue(QString(text)), value) << text;
    }
  }
  EXPECT_EQ(ParseDecimal("3,5"), 3.5);
}

TEST(Numbers, ShowsDecimalsWithAPointWhateverTheLocale) {
  QLocale::setDefault(QLocale::German);
  const std::tuple<double, int, const char*> cases[] = {{3.14159, 2, "3.14"},
                                                        {2.5, 0, "3"},
                                                        {-2.5, 0, "-3"},
                                                        {7, 1, "7.0"},
                                                        {1.005, 2, "1.01"},
                                                        {0.05, 1, "0.1"},
                                                        {0.049, 1, "0.0"},
                                                        {1234567, 0, "1234567"},
                                                        {1e20, 1, "100000000000000000000.0"},
                                                        {9.996, 2, "10.00"},
                                                        {3, -1, "3"}};
  for (const auto& [value, decimals, text] : cases) EXPECT_EQ(FormatDecimals(value, decimals), text);
  EXPECT_EQ(FormatDecimals(1.5, 2, true), "1,50");
  QLocale::setDefault(QLocale::c());
}

TEST(Numbers, TakesRecordsApart) {
  QString record = "|a||b";
  QStringList fields;
  for (int i = 0; i < 5; ++i) fields += PopToken(record, '|');
  EXPECT_EQ(fields, QStringList({"", "a", "", "b", ""}));
  QString longText = QString(40000, 'x') + "|y";
  EXPECT_EQ(PopToken(longText, '|').size(), 40000);
  EXPECT_EQ(longText, "y");
}

TEST(Numbers, ReadsBitPatternsAndHexadecimals) {
  EXPECT_EQ(ParseIntegerLiteral("b0101"), 5);
  EXPECT_EQ(ParseIntegerLiteral("relays B1_0_1 "), 5);
  EXPECT_EQ(ParseIntegerLiteral("XxxX"), 9);
  EXPECT_EQ(ParseIntegerLiteral("0x12"), 2);
  EXPECT_EQ(ParseIntegerLiteral("x"), 0);
  EXPECT_EQ(ParseIntegerLiteral("12,6"), 13);

  EXPECT_EQ(HexToLong("FFFF"), 65535);
  EXPECT_EQ(HexToLong("FFFFFFFF"), -1);
  EXPECT_EQ(HexToLong("31-RPM", 2), 0x31);
  EXPECT_EQ(HexToLong("1G"), 1);
  EXPECT_EQ(HexToLong(""), 0);
  EXPECT_EQ(ParseHexLiteral("0x1F"), 31);
  EXPECT_EQ(ParseHexLiteral("0xFFFF"), -1);
  EXPECT_EQ(ParseHexLiteral("0x1FFFF"), 131071);
  EXPECT_EQ(ParseHexLiteral("12"), 12);
  EXPECT_EQ(ParseHexLiteral("0X1F"), 0);
}

TEST(Numbers, RoundsAndHoldsInRange) {
  EXPECT_EQ(ValToInteger("2.5"), 2);
  EXPECT_EQ(ValToInteger("99999"), 32767);
  EXPECT_EQ(ValToInteger("-99999"), -32767);
  EXPECT_EQ(ToLong(3.5), 4);
  EXPECT_EQ(ToLong(1e12), INT32_MAX);
  EXPECT_EQ(ToInteger(std::nan("")), 0);

  float step = 0.5f;
  EXPECT_EQ(RoundToStep(7, step), 7);
  EXPECT_EQ(step, 1);
  EXPECT_EQ(RoundToStep(7.5f, 5), 10);
  EXPECT_EQ(RoundToStep(-2.5f), -2);
}

TEST(Numbers, PartsAPathIntoFolderAndFiles) {
  const std::tuple<QString, QString, QString> cases[] = {
      {"C:\\a\\b.qvx", "C:\\a\\", "b.qvx"},
      {"/a/b.qvx", "/a/", "b.qvx"},
      {"b.qvx", "", "b.qvx"},
      {QString("/a") + QChar(0) + "1" + QChar(0) + "2", "/a", QString("1") + QChar(0) + "2"}};
  for (auto [path, expectedFolder, expectedFile] : cases) {
    QString folder;
    SplitFolderAndFile(path, folder);
    EXPECT_EQ(folder, expectedFolder);
    EXPECT_EQ(path, expectedFile);
  }
}

}  // namespace
