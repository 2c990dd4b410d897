#pragma once

#include <functional>
#include <vector>

#include "app/config/config.h"

namespace app {

// Tries one link after the other until a unit answers with its list of channels. It never waits: all goes by its timer.
class UnitSearch {
 public:
  enum State { Waiting, Opening, Probing, NotOpened, NoAnswer, Found };
  struct Candidate {
    QString name;
    int port = 0;          // 0 is the network,
    QString address = {};  // where units are called for; when one has answered, its own
    State state = Waiting;
  };

  explicit UnitSearch(std::function<void()> changed) : changed(std::move(changed)) {}

  void Start(bool network, bool serialPorts);  // anew, also while it runs
  void Stop();  // the link that was tried last stays open, but only one that answered becomes the unit's

  const std::vector<Candidate>& Candidates() const { return candidates; }
  bool IsRunning() const { return timer.isActive(); }
  const Candidate* Result() const;  // null while no unit is found

 private:
  void Tick();
  void Open(Candidate& candidate);
  void Probe(Candidate& candidate);
  void Next();
  void EndNotFound();

  const std::function<void()> changed;
  const int16_t portBefore = Config.MainPort;
  const QString hostBefore = Config.TcpRemoteHost;
  std::vector<Candidate> candidates;
  size_t current = 0;
  int countdown = 0;
  bool isAsked = false;  // for its channels
  platform::Timer timer{100, [this] { Tick(); }};
};

}  // namespace app
