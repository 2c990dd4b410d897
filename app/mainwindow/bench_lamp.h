#pragma once

#include <QWidget>

#include "platform/forms/form.h"

namespace app {

// The state of the bench and of the run in one colour and a few large letters, to be read from across the room.
class BenchLamp : public QWidget {
 public:
  explicit BenchLamp(QWidget* parent = nullptr);

  struct State {
    QString text;
    int colour = 0;
    bool operator==(const State&) const = default;
  };
  static State CurrentState();
  void ShowState();

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  State state;
  platform::Timer timer{200, [this] { ShowState(); }};
};

}  // namespace app
