/*
 * Builds small windows with one fault each and checks that LooksRight names it, then one that has
 * to pass.
 */
#include "tests/support/looks.h"

#include <gmock/gmock.h>

#include "platform/forms/controls.h"

using namespace platform;

namespace {

TEST(Looks, FindsWhatSpoilsAWindow) {
  // Makes a new label at each call, because a widget can lie in only one window.
  const auto narrow = [] { return Label("lblLong", "A caption that is too long", Width{40}); };
  // In the overlap case a reaches from 0 to 1500 while b begins at 1200; in the next, 2400 + 1500
  // = 3900 goes beyond the width of 3000.
  const std::vector<std::pair<Layout, const char*>> cases = {
      {Column{narrow()}, "lblLong is cut off"},
      {Column{Label("lblNote", "Many words that need three lines", Wrapped, Width{70}, Height{16})},
       "lblNote is cut off"},
      {Column{Button("cmdLong", "Calibrate the load cell", Width{60})}, "cmdLong is cut off"},
      {Column{Named(new QLineEdit("12345.678"), "txtShort", Chars{3})}, "txtShort is cut off"},
      {Column{Tabs("tabs", {{"One", {}, Column{"Fine"}}, {"Two", {}, Column{narrow()}}})}, "lblLong is cut off"},
      {Absolute(3000, 900, {{Text("a"), 0, 0, 1500, 360}, {Text("b"), 1200, 0, 1500, 360}}), "b overlaps a"},
      {Absolute(3000, 900, {{Text("a"), 2400, 0, 1500, 360}}), "a reaches out"},
      {Column{Memo("tall", Height{740})}, "more than 1366 x 768"},
  };
  for (const auto& [content, fault] : cases) {
    QWidget window;
    Give(&window, content);
    EXPECT_THAT(LooksRight(window, "spoilt").message(), testing::HasSubstr(fault));
  }
  QWidget scrolling;
  // The same memo that was too tall above is accepted inside a panel that scrolls.
  Give(&scrolling, Column{ScrollPanel("panel", Column{Memo("tall", Height{740})})});
  EXPECT_TRUE(LooksRight(scrolling, "scrolling"));
}

}  // namespace
