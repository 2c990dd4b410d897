#pragma once

#include <QObject>
#include <functional>

namespace app {

// Tells of everything that ends a press, or after which its release may never arrive. Anywhere in the program, for
// keys press relays in every window.
class PressWatch : public QObject {
 public:
  explicit PressWatch(std::function<void()> ended) : ended(std::move(ended)) {}
  void Watch(bool on);

 private:
  bool eventFilter(QObject* receiver, QEvent* event) override;
  std::function<void()> ended;
};

}  // namespace app
