/*
 * Checks that a slot gives out a new value once, also while another thread keeps storing.
 */
#include "shared/slot.h"

#include <gtest/gtest.h>

#include <thread>

using shared::ValueSlot;

TEST(ValueSlot, ANewValueIsTakenOnceAndItsMarkTravelsAlong) {
  for (const float stored : {0.0F, 25.5F, -3.0F}) {
    ValueSlot slot;
    slot.Store(stored);
    float taken = 0;
    EXPECT_TRUE(slot.TakeFresh(taken));
    EXPECT_NEAR(taken, stored, 1e-5);
    EXPECT_NE(taken, 0.0F) << "exactly 0 means that there is no value";

    ValueSlot next;
    next.Copy(taken);
    float again = 0;
    EXPECT_TRUE(next.TakeFresh(again));
    EXPECT_EQ(again, taken);

    // A refused take still writes its argument, now without the mark: after 0 was stored, `again`
    // goes from nearly 0 to exactly 0.
    EXPECT_FALSE(slot.TakeFresh(again));
    EXPECT_EQ(again, stored);
  }
}

TEST(ValueSlot, NoNewValueIsLostBetweenTwoThreads) {
  constexpr int kLast = 200000;
  ValueSlot slot;
  std::thread writer([&] {
    for (int i = 1; i <= kLast; ++i) slot.Store(static_cast<float>(2 * i));
  });
  float newest = 0;
  float value = 0;
  for (bool done = false; !done;) {
    if (slot.TakeFresh(value)) newest = value;
    done = slot.Load() >= 2.0F * kLast;
  }
  writer.join();
  // The last value may arrive after the loop's final take, so one more follows the join.
  if (slot.TakeFresh(value)) newest = value;
  EXPECT_NEAR(newest, 2.0F * kLast, 0.1);
}
