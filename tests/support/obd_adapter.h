// An OBD-II adapter in a car with a CAN bus, for the peers of peers.h: peer.Answer(std::ref(adapter)).
#pragma once

#include <QDeadlineTimer>
#include <QThread>
#include <map>

#include "platform/wait.h"
#include "tests/support/peers.h"

namespace peers {

struct ObdAdapter {
  std::map<int, QByteArray> engine, gearbox;  // data bytes by PID; the gearbox answers first
  bool ignition = true;
  QByteArrayList asked;

  QByteArray operator()(const QByteArray& line) {
    const QByteArray request = line.trimmed();
    asked += request;
    // Settled before the reply: ATE0 is itself still echoed, and the echo that ATZ turns on begins
    // with the next line.
    const QByteArray echo = echoes ? line : QByteArray();
    return echo + Reply(request) + "\r\r>";
  }

 private:
  QByteArray Reply(const QByteArray& request) {
    if (request == "ATZ") {
      echoes = searches = true;
      headers = false;
      return "\r\rELM327 v1.5";
    }
    if (request == "ATE0") echoes = false;
    if (request == "ATH1") headers = true;
    if (request == "ATDP") return "AUTO, ISO 15765-4 (CAN 11/500)";
    if (request.startsWith("AT")) return "OK";
    // With the ignition off the search stays open, so the long answer returns until a request with
    // the ignition on has ended it.
    if (!ignition) return searches ? "SEARCHING...\rUNABLE TO CONNECT" : "NO DATA";
    // The two digits of the mode are skipped unread: 010C gives 12.
    const int pid = request.mid(2).toInt(nullptr, 16);
    const QByteArray lines = Line("7E9", gearbox, pid) + Line("7E8", engine, pid);
    return (std::exchange(searches, false) ? "SEARCHING...\r" : "") + (lines.isEmpty() ? "NO DATA" : lines);
  }

  QByteArray Line(const QByteArray& address, const std::map<int, QByteArray>& values, int pid) const {
    QByteArray data = values.contains(pid) ? values.at(pid) : QByteArray();
    // A PID that is a multiple of 32 asks which of the next 32 exist, the first in the highest
    // bit. Whatever lies further on sets the lowest bit, which announces the next such list: PIDs
    // 0C and 2F give 00100001 for PID 0.
    if (pid % 0x20 == 0 && !values.empty()) {
      uint32_t supported = 0;
      for (const auto& entry : values) {
        if (entry.first > pid) supported |= 1u << (32 - std::min(entry.first - pid, 32));
      }
      data = QByteArray::fromHex(QByteArray::number(supported, 16).rightJustified(8, '0'));
    }
    if (data.isEmpty()) return {};
    // The length counts the 41 and the PID too: two data bytes give 04.
    const QByteArray header = headers ? address + " 0" + QByteArray::number(data.size() + 2) + ' ' : QByteArray();
    return header + (Hex("41") + char(pid) + data).toHex(' ').toUpper() + " \r";
  }

  bool echoes = true, headers = false, searches = true;
};

// The library's worker goes by real time, whatever the clock of the test does.
inline bool AwaitWorker(const std::function<bool()>& seen) {
  // A condition that holds already returns true without a wait.
  for (const QDeadlineTimer limit(40000); !seen(); QThread::msleep(2)) {
    if (limit.hasExpired()) return false;
    platform::Wait(0.01);
  }
  return true;
}

}  // namespace peers
