#pragma once

#include <QByteArray>
#include <array>
#include <bitset>
#include <mutex>
#include <vector>

#include "diaglib/diagport38/diagport38.h"
#include "shared/slot.h"

namespace diaglib {

struct ObdQuery {
  int pid = 0;
  QByteArray request;     // empty for the PID of mode 01
  double answeredAt = 0;  // seconds
};

// What host and worker share.
struct ObdBoard {
  void ClearValues();

  std::array<shared::ValueSlot, obdSlots> values;
  std::atomic<ObdStatus> status = OBD_CLOSED;
  std::mutex lock;  // of those below
  std::vector<ObdQuery> queries;
  QByteArray protocol;
};

// What to ask the adapter next and what its replies mean. It knows neither link nor clock.
class ObdDialogue {
 public:
  struct Request {
    QByteArray text;
    int pauseMs;     // before it is sent
    int patienceMs;  // until the prompt after its reply
  };

  explicit ObdDialogue(ObdBoard& board) : board(board) {}

  Request Next();
  void TakeReply(const QByteArray& reply, double now);
  void TakeSilence();

 private:
  enum class Stage { SettingUp, Searching, NamingProtocol, Polling };

  Request NextQuery();
  QByteArray RequestFor(const ObdQuery& query) const;
  bool IsWorthAsking(const ObdQuery& query) const;
  void TakeSupport(const QByteArray& reply);
  void TakeValue(const QByteArray& reply, double now);
  void Enter(Stage next);

  ObdBoard& board;
  Stage stage = Stage::SettingUp;
  int step = 0;  // of the set-up, or the block of 32 PIDs that is being asked for
  QByteArray asked;
  size_t turn = 0;
  bool askedRpm = false;
  bool isBench = false;  // the adapter is played by a bench program
  std::bitset<256> unsupported;
  double heardAt = 0;
};

}  // namespace diaglib
