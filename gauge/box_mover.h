#pragma once

#include <QPoint>
#include <QSize>
#include <QWidget>

#include "gauge/config.h"

namespace gauge {

// Down to the next line of the 20 pixel grid; 0 for what is negative.
int SnapToGrid(int n);

// Lets the mouse move and resize a box in its window, on the grid. Positions are those of the mouse in the box.
class BoxMover {
 public:
  // A plain box takes any size and shape.
  BoxMover(QWidget& box, const ConfigT& config, bool isPlain = false) : box(box), config(config), isPlain(isPlain) {}

  void Press(const QPoint& at);
  void Move(const QPoint& at);
  void Release();
  void Rest();  // the mouse has left the box alone

  void MoveBy(int dx, int dy);

 private:
  bool IsRound() const { return config.m_type == E_GAUGE; }
  void ChooseMode(const QPoint& at);
  void Resize(const QPoint& at);

  QWidget& box;
  const ConfigT& config;
  const bool isPlain;
  bool isDragging = false;
  bool isResizing = false;
  QPoint last;
  QSize dragSize;
};

}  // namespace gauge
