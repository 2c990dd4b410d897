#include "platform/timer.h"

#include <QPointer>

#include "platform/clock.h"

namespace platform {

// Of this thread. Never destroyed: some timers live until the process ends.
static QList<Timer*>& AllTimers() {
  thread_local auto* const timers = new QList<Timer*>;
  return *timers;
}

Timer::Timer(QObject* owner) : QObject(owner) {
  connect(&real, &QTimer::timeout, this, &Timer::Tick);
  AllTimers() += this;
}

Timer::Timer(QObject* owner, int milliseconds, std::function<void()> tick) : Timer(owner) {
  setInterval(milliseconds);
  connect(this, &Timer::timeout, this, std::move(tick));
}

Timer::~Timer() {
  AllTimers().removeOne(this);
}

void Timer::singleShot(int milliseconds, QObject* context, std::function<void()> action) {
  auto* timer = new Timer(context);
  timer->setSingleShot(true);
  connect(timer, &Timer::timeout, timer, [timer, action = std::move(action)] {
    delete timer;  // Qt keeps this function until it has returned
    action();
  });
  timer->start(milliseconds);
}

void Timer::start() {
  active = true;
  isHandled = false;
  due = Now() + interval() / 1000.0;
  // One without an interval asks for the next turn of the events, not for a time.
  if (IsClockHeld() && interval() > 0) return real.stop();
  real.start();
}

void Timer::start(int milliseconds) {
  real.setInterval(milliseconds);
  start();
}

void Timer::stop() {
  active = false;
  real.stop();
}

void Timer::setInterval(int milliseconds) {
  real.setInterval(milliseconds);
  if (active) start();
}

void Timer::Tick() {
  if (real.isSingleShot()) active = false;
  Q_EMIT timeout();
}

HeldClock::HeldClock() {
  HoldClock(true);
  RestartTimers();
}

HeldClock::~HeldClock() {
  HoldClock(false);
  RestartTimers();
}

void HeldClock::RestartTimers() {
  for (Timer* timer : AllTimers()) {
    if (timer->active) timer->start();
  }
}

Timer* HeldClock::FirstDue(double until) {
  Timer* first = nullptr;
  for (Timer* timer : AllTimers()) {
    if (!timer->active || timer->isHandled || timer->interval() <= 0 || timer->due > until) continue;
    if (!first || timer->due < first->due) first = timer;
  }
  return first;
}

void HeldClock::Run(double seconds) {
  constexpr double rounding = 1e-9;
  const auto moveTo = [](double moment) { SkipAhead(std::max(moment - Now(), 0.0)); };
  const double end = Now() + seconds;
  while (const QPointer<Timer> timer = FirstDue(end + rounding)) {
    moveTo(timer->due);
    timer->due = Now() + timer->interval() / 1000.0;  // ticks that were missed are not made up for
    timer->isHandled = true;
    timer->Tick();
    if (timer) timer->isHandled = false;
  }
  moveTo(end);
}

}  // namespace platform
