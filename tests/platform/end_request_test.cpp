#include "platform/end_request.h"

#include <gtest/gtest.h>

#include <csignal>

#include "platform/wait.h"

TEST(EndRequest, IsAnsweredByTheEventLoop) {
  int requests = 0;
  platform::OnEndRequest([&requests] { ++requests; });
  std::raise(SIGTERM);
  EXPECT_EQ(requests, 0);
  EXPECT_TRUE(platform::WaitUntil([&requests] { return requests == 1; }, 1));
}
