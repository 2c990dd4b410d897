#pragma once

#include <QLabel>
#include <array>
#include <optional>

// What stands on a dashboard beside the boxes. The mouse drags both; they are dropped on the grid.
namespace app {

class GridDrag {
 public:
  explicit GridDrag(QWidget& dragged) : dragged(dragged) {}
  void Press(const QMouseEvent& event);
  void Move(const QMouseEvent& event);
  void Release();

 private:
  QWidget& dragged;
  std::optional<QPoint> grab;
  bool hasMoved = false;
};

class DriveModeLabel : public QLabel {
 public:
  explicit DriveModeLabel(QWidget* parent);

 private:
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override { drag.Move(*event); }
  void mouseReleaseEvent(QMouseEvent*) override { drag.Release(); }

  GridDrag drag{*this};
};

// The buttons of the eight relays. Its lower right corner resizes it.
class RelayPanel : public QWidget {
 public:
  static constexpr QSize leastSize{141, 171};

  explicit RelayPanel(QWidget* parent);
  void LayoutRelayPanel(QSize wanted);  // within the limits that its window sets
  void Grow(int pixels);

 private:
  bool IsGrip(const QPoint& at) const;
  void paintEvent(QPaintEvent*) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent*) override;

  std::array<QWidget*, 8> picRelay{};
  GridDrag drag{*this};
  std::optional<QPoint> cornerOffset;  // from the mouse, while it resizes
};

}  // namespace app
