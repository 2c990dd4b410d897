/*
 * Checks the whole-number scale chosen for common screen sizes, upright ones included.
 */
#include "platform/application.h"

#include <gtest/gtest.h>

TEST(ScreenScale, GrowsOnlyWhereAFullHdDeskRemains) {
  // 5120 x 1440 stays at 1, as half of it has only 720 lines; 7680 x 4320 divided by 4 is exactly
  // 1920 x 1080.
  const std::pair<QSize, int> screens[] = {{{1366, 768}, 1},  {{1920, 1080}, 1}, {{2560, 1440}, 1}, {{5120, 1440}, 1},
                                           {{3840, 2160}, 2}, {{2160, 3840}, 2}, {{5120, 2880}, 2}, {{7680, 4320}, 4}};
  for (const auto& [size, scale] : screens) {
    EXPECT_EQ(platform::ScaleForScreen(size), scale) << size.width() << " x " << size.height();
  }
}
