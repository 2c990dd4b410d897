/*
 * Turns mouse positions inside a widget into moves and resizes of that widget on a 20 pixel grid.
 * A press fixes the mode, moving or resizing, for the whole drag; while no drag runs, a mouse move
 * only picks the mode and its cursor anew. Resizing adds up an unsnapped size beside the visible
 * one and ends each step in MoveBy, which brings place and size back to the grid.
 */
#include "gauge/box_mover.h"

#include <algorithm>
#include <cmath>

namespace gauge {

int SnapToGrid(int n) {
  return n < 0 ? 0 : n / 20 * 20;
}

void BoxMover::MoveBy(int dx, int dy) {
  if (box.isWindow()) return;
  // A plain box keeps its size. For others MoveBy(0, 0) also mends the size: 95 by 50 becomes 80
  // by 60.
  if (isPlain) return box.move(SnapToGrid(box.x() + dx), SnapToGrid(box.y() + dy));
  const QRect place(SnapToGrid(box.x() + dx), SnapToGrid(box.y() + dy), std::max(80, SnapToGrid(box.width())),
                    std::max(60, SnapToGrid(box.height())));
  if (place != box.geometry()) box.setGeometry(place);
}

void BoxMover::Press(const QPoint& at) {
  if (isDragging) return;
  ChooseMode(at);
  last = at;
  dragSize = box.size();
  isDragging = true;
}

void BoxMover::Move(const QPoint& at) {
  if (!isDragging) {
    ChooseMode(at);
  } else if (isResizing) {
    Resize(at);
  } else {
    // The place of the press stays in last: the box follows the mouse, so the difference is just
    // what the box still lags behind. From x = 100, 15 pixels change nothing, 21 give 120.
    MoveBy(at.x() - last.x(), at.y() - last.y());
  }
}

// Near the right and lower edges the mouse resizes, elsewhere it moves.
void BoxMover::ChooseMode(const QPoint& at) {
  bool right = at.x() > box.width() - 10, bottom = at.y() > box.height() - 10;
  if (IsRound()) {
    const double reach = std::min(box.width(), box.height()) * 0.5 - 10;
    const QPointF fromCentre = at - QPointF(box.width(), box.height()) / 2;
    // For a dial of 100 by 100 the reach is 40 from the centre. (95, 50) resizes the width, (85,
    // 85) lies on the ring between the two axes and resizes both.
    if (std::hypot(fromCentre.x(), fromCentre.y()) > reach && at.x() > reach && at.y() > reach) {
      right = fromCentre.x() > reach;
      bottom = !right && fromCentre.y() > reach;
      if (!right && !bottom) right = bottom = true;
    } else if (isPlain) {
      right = bottom = false;
    }
  }
  isResizing = right || bottom;
  const Qt::CursorShape shape = right && bottom ? Qt::SizeFDiagCursor
                                : right         ? Qt::SizeHorCursor
                                : bottom        ? Qt::SizeVerCursor
                                                : Qt::SizeAllCursor;
  if (box.cursor().shape() != shape) box.setCursor(shape);
}

void BoxMover::Resize(const QPoint& at) {
  // Kept unsnapped so that small steps add up: 100 + 15 + 10 gives 125 and shows 120. Adding to
  // the snapped size would stay at 100.
  dragSize += QSize(at.x() - last.x(), at.y() - last.y());
  last = at;
  const QSize most = box.parentWidget() ? box.parentWidget()->size() : QSize(5000, 5000);
  dragSize = dragSize.expandedTo(QSize(0, 0)).boundedTo(most).boundedTo(QSize(5000, 5000));
  QSize size(SnapToGrid(dragSize.width()), SnapToGrid(dragSize.height()));
  if (isPlain) size = size.expandedTo(QSize(20, 20));  // the mouse must still find it
  if (IsRound() && !isPlain) size = QSize(1, 1) * std::max(size.width(), size.height());
  box.resize(size);
  if (config.fixed_height > 0) box.resize(size.width(), config.fixed_height);  // it follows from the new width
  MoveBy(0, 0);
}

void BoxMover::Release() {
  if (IsRound() && !isPlain && (isDragging || isResizing) && !box.isWindow()) {
    // The dial becomes a square of the shorter side about the same centre: 120 by 100 at x = 40
    // turns into 100 by 100 at x = 50.
    const int side = std::min(box.width(), box.height());
    box.setGeometry(box.x() + (box.width() - side) / 2, box.y() + (box.height() - side) / 2, side, side);
  }
  isDragging = isResizing = false;
}

void BoxMover::Rest() {
  isDragging = isResizing = false;
  box.unsetCursor();
}

}  // namespace gauge
