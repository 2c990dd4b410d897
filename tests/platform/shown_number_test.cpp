#include "platform/shown_number.h"

#include <gtest/gtest.h>

TEST(ShownNumber, HasASignOnlyBeforeADigitThatCounts) {
  const std::tuple<double, int, const char*> cases[] = {{-0.04, 1, "0.0"},  {-0.4, 0, "0"},      {-0.0, 2, "0.00"},
                                                        {-0.06, 1, "-0.1"}, {-0.01, 2, "-0.01"}, {-10, 0, "-10"}};
  for (const auto& [value, decimals, text] : cases) EXPECT_EQ(platform::ShownNumber(value, decimals), text);
}
