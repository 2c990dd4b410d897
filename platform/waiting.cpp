#include "platform/waiting.h"

#include <QThread>

namespace platform {

static thread_local int waitsUnderWay = 0;

Waiting::Waiting() {
  ++waitsUnderWay;
}

Waiting::~Waiting() {
  --waitsUnderWay;
}

// The outermost one is the program's own loop, or the wait of a test.
bool AnyHandlerWaits() {
  return waitsUnderWay + QThread::currentThread()->loopLevel() > 1;
}

}  // namespace platform
