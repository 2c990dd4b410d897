#pragma once

#include <QAbstractButton>

namespace app {

// The button picRelay(n) of a relay, for any window. It shows its name and state by itself, switches it, and lets the
// operator rename it with the right mouse button.
class RelayButton : public QAbstractButton {
 public:
  explicit RelayButton(int relay, QWidget* parent = nullptr);
  QSize sizeHint() const override;
  void Rename();

 protected:
  void paintEvent(QPaintEvent* event) override;
  void hideEvent(QHideEvent* event) override;
  void mouseMoveEvent(QMouseEvent*) override {}  // slipping off and on again is no second press

 private:
  const int relay;
};

}  // namespace app
