#include "platform/end_request.h"

#include <QCoreApplication>
#include <QSocketNotifier>
#include <cstdlib>
#include <exception>
#include <utility>

#ifdef Q_OS_UNIX
#include <fcntl.h>
#include <unistd.h>

#include <csignal>
#endif

namespace platform {

static std::function<void()> suddenEnd;

void OnSuddenEnd(std::function<void()> lastSteps) {
  suddenEnd = std::move(lastSteps);
  // Qt answers a lost display with exit(), which destroys the objects of its thread before any static one.
  static thread_local const struct Watch {
    ~Watch() {
      if (!suddenEnd) return;
      std::exchange(suddenEnd, {})();
      std::_Exit(1);
    }
  } watch;
  static const std::terminate_handler usual = std::set_terminate([] {
    if (suddenEnd) std::exchange(suddenEnd, {})();
    usual();
  });
}

#ifdef Q_OS_UNIX

static int pipeEnds[2];

// Nearly nothing is allowed inside a signal handler: the event loop does the rest.
static void Tell(int) {
  const char any = 0;
  [[maybe_unused]] const auto written = write(pipeEnds[1], &any, 1);
}

static void Listen() {
  struct sigaction action {};
  action.sa_handler = Tell;
  action.sa_flags = SA_RESETHAND | SA_RESTART;
  for (const int signal : {SIGTERM, SIGINT, SIGHUP}) sigaction(signal, &action, nullptr);
}

void OnEndRequest(std::function<void()> end) {
  if (pipe2(pipeEnds, O_CLOEXEC | O_NONBLOCK) != 0) return;
  auto* notifier = new QSocketNotifier(pipeEnds[0], QSocketNotifier::Read, qApp);
  QObject::connect(notifier, &QSocketNotifier::activated, [end = std::move(end)] {
    char any;
    if (read(pipeEnds[0], &any, 1) != 1) return;
    end();
    Listen();  // the operator may have called it off
  });
  Listen();
}

#else

void OnEndRequest(std::function<void()>) {}  // the system closes the windows itself

#endif

}  // namespace platform
