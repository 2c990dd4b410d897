
/*
 * Checks two text helpers against tables of input and expected output: how a port setting is put
 * into words, and how the name typed in a save dialog gets its ending.
 */
#include <gtest/gtest.h>

#include "app/services/services.h"

using namespace app;

namespace {

TEST(Utilities, PortsAsText) {
  // Only a number or a dotted address counts as a port; other text reads as OFF. From 4096 on the
  // remainder is shown in hex: 4106 - 4096 = 10, so 0xA.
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
  EXPECT_EQ(PortNumberToText(4097), "FTDI (0x1)");
}

TEST(Utilities, ASavedFileHasAnEndingOfItsKind) {
  // The .6 of "Golf 1.6" is no ending of the filter, so .qvx is added to it. A known ending is
  // kept as typed, capitals included, and a dot in the folder's name does not count.
  const std::pair<const char*, const char*> cases[] = {{"/tests/Golf 1.6", "/tests/Golf 1.6.qvx"},
                                                       {"/tests.old/Golf", "/tests.old/Golf.qvx"},
                                                       {"/tests/a.QVX", "/tests/a.QVX"},
                                                       {"/tests/a.qv1", "/tests/a.qv1"}};
  for (const auto& [typed, saved] : cases) {
    const FileAnswers answers({typed});
    EXPECT_EQ(AskSaveFile("Save", "Tests (*.qvx;*.qv1)|*.qvx;*.qv1|All Files|*.*", {}, "*.qvx"), saved);
  }
}

}  // namespace
