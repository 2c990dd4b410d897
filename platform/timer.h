#pragma once

#include <QTimer>
#include <functional>

namespace platform {

// A timer that goes by Now(), and so follows a clock that a test holds. It ticks from start() to stop(), and no longer
// than the window that owns it is open:
//   Timer tmrRatio{this, 500, [this] { ShowRatio(); }};
// While its handler waits it does not tick again, unless the handler has started it anew. For the interface thread.
class Timer : public QObject {
  Q_OBJECT
 public:
  explicit Timer(QObject* owner = nullptr);
  Timer(int milliseconds, std::function<void()> tick) : Timer(nullptr, milliseconds, std::move(tick)) {}
  Timer(QObject* owner, int milliseconds, std::function<void()> tick);
  ~Timer() override;

  // Once, unless `context` is gone by then.
  static void singleShot(int milliseconds, QObject* context, std::function<void()> action);

  void start();  // also anew
  void start(int milliseconds);
  void stop();
  bool isActive() const { return active; }
  int interval() const { return real.interval(); }
  void setInterval(int milliseconds);
  void setSingleShot(bool once) { real.setSingleShot(once); }
  void setTimerType(Qt::TimerType type) { real.setTimerType(type); }

 Q_SIGNALS:
  void timeout();

 private:
  friend class HeldClock;
  void Tick();

  QTimer real;
  bool active = false;
  bool isHandled = false;  // by the held clock, right now
  double due = 0;
};

// For tests. While one exists Now() stands still and no Timer ticks, except as far as Run() says.
class HeldClock {
 public:
  HeldClock();
  ~HeldClock();
  HeldClock(const HeldClock&) = delete;
  HeldClock& operator=(const HeldClock&) = delete;

  // Moves the clock; each timer ticks at its moment. Its handler may wait, and so call this again.
  static void Run(double seconds);

 private:
  static void RestartTimers();
  static Timer* FirstDue(double until);
};

}  // namespace platform
