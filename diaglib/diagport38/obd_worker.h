#pragma once

#include <QHostAddress>
#include <QThread>

#include "diaglib/diagport38/obd_dialogue.h"

namespace diaglib {

// The thread of one connection. It only waits for events, so that it ends at once when it is destroyed.
class ObdWorker : public QThread {
 public:
  struct Place {  // with neither device nor address, the simulator
    QString device;
    QHostAddress address;
    uint16_t tcpPort = 0;
  };

  ObdWorker(ObdBoard& board, Place place) : board(board), place(std::move(place)) {}
  ~ObdWorker() override;

 private:
  void run() override;

  ObdBoard& board;
  const Place place;
};

}  // namespace diaglib
