/*
 * Checks the two ways numbers are written as text for the settings, and that the spaced form reads
 * back as the same number. One table gives each value with its plain and its spaced form.
 */
#include <gtest/gtest.h>

#include "app/config/config.h"
#include "app/services/services.h"

using namespace app;

namespace {

TEST(NumberText, WritesNumbersAsSettingsKeepThem) {
  // The spaced form has a blank where a minus would stand and no zero before the point: 0.5 is "
  // .5" and -0.25 is "-.25". Negative zero loses its sign.
  const std::tuple<float, const char*, const char*> cases[] = {{0.f, "0", " 0"},
                                                               {-0.f, "0", " 0"},
                                                               {1.f, "1", " 1"},
                                                               {-100.f, "-100", "-100"},
                                                               {0.5f, "0.5", " .5"},
                                                               {-0.25f, "-0.25", "-.25"},
                                                               {0.3333f, "0.3333", " .3333"},
                                                               {0.00001f, "0.00001", " .00001"},
                                                               {1e-7f, "1E-07", " 1E-07"},
                                                               {5 / 32767.f, "1.525925E-04", " 1.525925E-04"},
                                                               {1234.567f, "1234.567", " 1234.567"},
                                                               {1234567.f, "1234567", " 1234567"},
                                                               {-16777216.f, "-1.677722E+07", "-1.677722E+07"}};
  for (const auto& [value, plain, spaced] : cases) {
    EXPECT_EQ(PlainNumber(value), plain);
    EXPECT_EQ(SpacedNumber(value), spaced);
    // The tolerance is relative, as only seven digits are written: -16777216 reads back as
    // -16777220. For 0 it must be exact.
    EXPECT_NEAR(TextValue(spaced), value, std::abs(value) * 1e-6);
  }
  EXPECT_EQ(SpacedNumber(9001.123456789, 15), " 9001.123456789");
}

}  // namespace
