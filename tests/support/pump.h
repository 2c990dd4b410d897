#pragma once

#include <QPointer>
#include <QTimer>
#include <functional>

#include "platform/timer.h"

// Holds the clock, and moves it one step with every turn of the events, also inside waits and modal windows. So time
// passes as fast as the machine can work, and its load changes no result. Whatever goes by platform::Now and
// platform::Timer follows; what is sent over loopback TCP within the process arrives in the same step.
class Pump : private QObject {
 public:
  static constexpr double step = 0.02;  // seconds

  // `advance` moves what is simulated, the virtual bench above all, by so many seconds.
  explicit Pump(std::function<void(double)> advance = [](double) {});
  ~Pump() override;

  // Painting costs more than all else, so windows are painted once in a simulated second, and here.
  void Paint();

 private:
  void Step();
  bool eventFilter(QObject* object, QEvent* event) override;

  const platform::HeldClock clock;
  const std::function<void(double)> advance;
  QTimer turn;
  double advancedTo;
  QList<QPointer<QObject>> unpainted;
  bool isPainting = false;
  platform::Timer painter{1000, [this] { Paint(); }};
};
