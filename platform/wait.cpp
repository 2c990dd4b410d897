/*
 * Lets a caller wait, either with events running and counted as a Waiting, or standing still in
 * Pause.
 */
#include "platform/wait.h"

#include <QCoreApplication>
#include <QThread>
#include <QTimer>

#include "platform/clock.h"
#include "platform/waiting.h"

namespace platform {

bool WaitUntil(const std::function<bool()>& done, double seconds) {
  const Waiting waiting;
  const Deadline end(seconds);
  QTimer wake;  // an idle event loop looks at the condition again at least this often
  wake.start(5);
  // The condition comes before the deadline, so it is asked once even with a time of 0.
  while (!done()) {
    if (end.Passed()) return false;
    QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
  }
  return true;
}

void Wait(double seconds) {
  WaitUntil([] { return false; }, seconds);
}

void RunEvents() {
  const Waiting waiting;
  QCoreApplication::processEvents();
}

void Pause(double seconds) {
  // A held clock is moved ahead instead of sleeping.
  if (IsClockHeld()) return SkipAhead(seconds);
  QThread::usleep(static_cast<unsigned long>(seconds * 1e6));
}

}  // namespace platform
