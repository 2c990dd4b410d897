#include "app/services/vehicle/correction_factor.h"

#include <gtest/gtest.h>

using namespace app;

namespace {

struct Case {
  Weather weather;
  const char* standard;
  int engineType;
  double factor, density;
  bool limited;
};

TEST(CorrectionFactor, RefersPowerToTheStandard) {
  const Weather warm{25, 1000, 50};
  const Case cases[] = {
      {warm, "ISO 1585", 0, 1.0071, 1.1690, false},
      {warm, "EC95 -1", 0, 1.0071, 1.1690, false},
      {warm, "SAE J1349 (298 K)", 0, 1.0070, 1.1690, false},
      {warm, "SA3 J1349 (302.4 K)", 0, 0.9983, 1.1690, false},
      {warm, "DIN 70020", 0, 1.0219, 1.1690, false},
      {warm, "JIS D1001", 0, 1.0324, 1.1690, false},
      {warm, "EWG 80 / 1269", 3, 1.0219, 1.1690, false},
      {warm, "EWG 80 / 1269", 4, 1.0085, 1.1845, false},  // turbo-diesel
      {warm, "FOS-2 Stroke", 0, 1.0327, 1.1690, false},
      {warm, "", 0, 1, 1.1690, false},
      {warm, "iso 1585", 0, 1, 1.1690, false},
      {{20, 1013.25, 0}, "DIN 70020", 0, 1, 1.2047, false},
      {{40, 1000, 50}, "ISO 1585", 0, 1.0543, 1.1310, true},
      {{5, 1000, 50}, "ISO 1585", 0, 0.9731, 1.2096, true},
      {{5, 1000, 50}, "EC95 -1", 0, 0.9527, 1.2531, false},
      {{25, 750, 50}, "ISO 1585", 0, 1.3227, 0.9352, true},
      {{25, 1100, 50}, "DIN 70020", 0, 0.9290, 1.2859, false},
      {{150, 1500, 120}, "SAE J1349 (298 K)", 0, 23.879, 1.1575, true},
      {{20, 0, 50}, "FOS-2 Stroke", 0, 1, 0, true},
      {{0, 0, 0}, "ISO 1585", 0, 1, 0, true},
  };
  for (Case c : cases) {
    const std::string name = std::string(c.standard) + " " + std::to_string(c.weather.temperature);
    const AirCorrection air = CorrectionFactor(c.weather, c.engineType, c.standard);
    EXPECT_NEAR(air.factor, c.factor, c.factor * 6e-5) << name;
    EXPECT_NEAR(air.density, c.density, 1e-4) << name;
    EXPECT_EQ(air.limited, c.limited) << name;
  }
}

TEST(CorrectionFactor, KnowsItsStandardsByOneName) {
  for (const char* text : {"ISO1585", "ISO 1585"}) EXPECT_EQ(StandardName(text), "ISO 1585");
  for (const char* text : {"", "MINE"}) EXPECT_EQ(StandardName(text), text);
}

TEST(CorrectionFactor, MendsWhatCanNotBeWeather) {
  for (auto [weather, mended] : {std::pair(Weather{150, 1500, 120}, Weather{120, 1200, 100}),
                                 {{-80, 250, -1}, {-60, 300, 0}},
                                 {{10, 0, 40}, {10, 0, 40}}}) {
    CorrectionFactor(weather, 0, "ISO 1585");
    EXPECT_EQ(weather.temperature, mended.temperature);
    EXPECT_EQ(weather.pressure, mended.pressure);
    EXPECT_EQ(weather.humidity, mended.humidity);
  }
}

}  // namespace
