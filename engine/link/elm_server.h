#pragma once

#include <QTcpServer>

#include "engine/link/elm_dialogue.h"

namespace engine {

class Engine;

// Lets OBD-II programs on the network read the bench as if it were a vehicle.
class ElmServer {
 public:
  static constexpr int defaultPort = 35000, maximumClients = 10;

  explicit ElmServer(Engine& engine);

  void Start(int port = defaultPort);  // nothing when it runs already
  void Stop();                         // the clients' connections too
  int Port() const { return server.serverPort(); }

 private:
  void Accept();

  ElmDialogue dialogue;
  QTcpServer server;
  int clients = 0;
};

}  // namespace engine
