#pragma once

#include <QByteArrayList>
#include <optional>

namespace diaglib {

// Value = number of the first `bytes` data bytes * scale + offset.
struct PidScaling {
  int pid, bytes;
  double scale, offset;
  const char *name, *unit;
};
const PidScaling* ScalingOf(int pid);  // null when it is not known
std::optional<double> PidValue(int pid, const QByteArray& data);

QByteArrayList ReplyLines(const QByteArray& reply, const QByteArray& request);  // without the echo

// The data bytes of each ECU that has answered the request, the lowest address (the engine's) first.
QByteArrayList EcuAnswers(const QByteArray& reply, const QByteArray& request);

QByteArray PidRequest(int pid);
QByteArray SimulatedReply(const QByteArray& request, double seconds);  // an adapter on an engine that revs up and down

}  // namespace diaglib
