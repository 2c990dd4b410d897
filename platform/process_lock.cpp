/*
 * Holds an exclusive flock on a file, polled every 5 ms until the wait is over; closing the
 * descriptor gives the lock up.
 */
#include "platform/process_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <QDeadlineTimer>
#include <QFile>
#include <QThread>
#include <cerrno>

namespace platform {

ProcessLock::ProcessLock(const QString& path)
    : file(open(QFile::encodeName(path).constData(), O_RDONLY | O_CREAT | O_CLOEXEC, 0644)) {}

ProcessLock::~ProcessLock() {
  if (file >= 0) close(file);
}

bool ProcessLock::Take(int waitMilliseconds) {
  // A wait of 0 makes a single attempt, as this deadline has already expired.
  const QDeadlineTimer end(waitMilliseconds);
  while (file >= 0 && flock(file, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
    if (end.hasExpired()) return false;
    QThread::msleep(5);
  }
  return true;
}

}  // namespace platform
