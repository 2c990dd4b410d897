#include <gtest/gtest.h>

#include "app/services/services.h"
#include "platform/controls.h"
#include "platform/files.h"
#include "platform/places.h"

namespace {

TEST(Failures, ThatAreNotShownAreLoggedOnce) {
  for (int tick = 0; tick < 2; ++tick) app::Quietly([] { throw app::Error(5, "The disk is full"); });
  app::Quietly([] { throw platform::ControlError{380, "Invalid property value"}; });
  const QByteArray log = platform::ReadFile(platform::DataFolder() + "errors.log");
  EXPECT_EQ(log.count("The disk is full"), 1);
  EXPECT_EQ(log.count("Invalid property value"), 1);
}

}  // namespace
