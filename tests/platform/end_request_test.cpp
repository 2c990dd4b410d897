/*
 * Checks that SIGTERM is not answered inside the signal but once the event loop runs, and again
 * for each further request.
 */
#include "platform/end_request.h"

#include <gtest/gtest.h>

#include <csignal>

#include "platform/wait.h"

TEST(EndRequest, IsAnsweredByTheEventLoop) {
  int requests = 0;
  platform::OnEndRequest([&requests] { ++requests; });
  for (int request = 0; request < 3; ++request) {  // the operator stays
    std::raise(SIGTERM);
    EXPECT_EQ(requests, request);
    EXPECT_TRUE(platform::WaitUntil([&] { return requests == request + 1; }, 1));
  }
}
