#pragma once

#include <QByteArray>
#include <functional>

namespace engine {

// The dialogue of an OBD-II adapter: answers requests for vehicle data with live values of the bench.
class ElmDialogue {
 public:
  using LiveValue = std::function<float(int key)>;
  explicit ElmDialogue(LiveValue liveValue) : liveValue(std::move(liveValue)) {}

  QByteArray Reply(const QByteArray& request);

 private:
  QByteArray ReplyToCommand(const QByteArray& request);
  QByteArray ReplyToPid(int pid) const;

  LiveValue liveValue;
  bool spaces = true, headers = false;  // of all clients
};

}  // namespace engine
