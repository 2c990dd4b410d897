/*
 * Runs PortNumberToText over a table of port settings, given as text, and once with a plain
 * number, comparing the wording of each.
 */
#include "app/services/utilities.h"

#include <gtest/gtest.h>

using namespace app;

namespace {

TEST(Utilities, PortsAsText) {
  // 1000 and 1002 are single special numbers; 1001 between them is still an ordinary COM port. An
  // empty setting is treated like 0.
  const std::pair<const char*, const char*> cases[] = {{"3", "COM 3"},
                                                       {"192.168.1.10", "192.168.1.10"},
                                                       {"0", "OFF"},
                                                       {"localhost", "OFF"},
                                                       {"", "OFF"},
                                                       {"1000", "(simulation)"},
                                                       {"1001", "COM 1001"},
                                                       {"1002", "FTDI"},
                                                       {"4096", "FTDI (0x0)"},
                                                       {"4106", "FTDI (0xA)"}};
  for (const auto& [port, text] : cases) EXPECT_EQ(PortNumberToText(QString(port)), text);
  // The overload for numbers follows the same rule: 4097 - 4096 = 1.
  EXPECT_EQ(PortNumberToText(4097), "FTDI (0x1)");
}

}  // namespace
