#pragma once

#include <deque>

#include "app/brakecontrol/held_output.h"

namespace app {

// Puts the brake of one hub fully on. It stays on until BrakesOff, or a way out.
class HubBrakeTest {
 public:
  void TestBrake(int hub);  // 0 and 1 front, 2 and 3 rear; ignored while the orders for another are going out
  void BrakesOff();
  void Stop() { brakes.End(); }

 private:
  struct Order {
    int key;
    float value;
    bool pauseAfter = false;  // the unit needs a moment for it
  };
  bool IsAllThatBrakes() const;  // the last test is on, and the next one may take its place
  void SendOrders();
  void Interrupt();
  void LeaveTest();

  float left = 0;  // per cent of the pair's left brake; the right one gets the rest of 100
  std::deque<Order> orders;
  Borrowed borrowed;
  platform::Timer pause{100, [this] { SendOrders(); }};
  HeldOutput brakes{HeldOutput::Brakes, [this] { Interrupt(); }};
};

}  // namespace app
