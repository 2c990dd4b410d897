/*
 * Lets the operator move the drive mode label and the relay panel with the mouse, and resize the
 * panel at its corner. GridDrag moves both: Press notes where the part was grabbed, Move follows
 * the pointer, and Release puts the part on the grid. The panel hands a press to GridDrag unless
 * it hit the corner.
 */
#include "app/gauges/movable_parts.h"

#include "app/config/config.h"
#include "app/devices/devices.h"

namespace app {

void GridDrag::Press(const QMouseEvent& event) {
  if (event.button() == Qt::LeftButton) grab = event.position().toPoint();
  hasMoved = false;
}

void GridDrag::Move(const QMouseEvent& event) {
  if (!grab) return;
  // The event's position counts from the part, which moves along, so the difference to grab is the
  // way still to go. A part at 100, grabbed at 10 with the pointer now at 25, goes to 115.
  const QPoint to = dragged.pos() + event.position().toPoint() - *grab;
  const QSize room = (dragged.parentWidget()->size() - QSize(40, 40)).expandedTo({0, 0});  // it stays within reach
  dragged.move(std::clamp(to.x(), 0, room.width()), std::clamp(to.y(), 0, room.height()));
  hasMoved = true;
}

void GridDrag::Release() {
  // A mere click must not shift a part that lies off the grid.
  if (grab && hasMoved) dragged.move(20 * ToLong(dragged.x() / 20.0), 20 * ToLong(dragged.y() / 20.0));
  grab.reset();
}

DriveModeLabel::DriveModeLabel(QWidget* parent) : QLabel("AWD", parent) {
  setObjectName("lblStatus");
  setCursor(Qt::SizeAllCursor);
}

void DriveModeLabel::mousePressEvent(QMouseEvent* event) {
  drag.Press(*event);
  if (event->button() == Qt::RightButton && !Config.gauges_apply_to_drive_label) {
    platform::Timer::singleShot(0, this, [this] { PickControlColour(this); });  // a run may close the window meanwhile
  }
}

RelayPanel::RelayPanel(QWidget* parent) : QWidget(parent) {
  setObjectName("picRelays");
  setMouseTracking(true);
  for (int i = 0; i < int(picRelay.size()); ++i) {
    picRelay[size_t(i)] = new RelayButton(i, this);
    // Otherwise the buttons would take over the panel's own cursor.
    picRelay[size_t(i)]->setCursor(Qt::ArrowCursor);
  }
}

void RelayPanel::LayoutRelayPanel(QSize wanted) {
  const QSize most(ToLong(0.4 * parentWidget()->width()), ToLong(0.8 * parentWidget()->height()));
  // The upper bound comes last, so in a small window it wins over leastSize.
  resize(wanted.expandedTo(leastSize).boundedTo(most));
  const int buttonWidth = ToLong(0.46 * width()), right = ToLong(width() - 1.05 * buttonWidth - 2);
  const double buttonHeight = 0.23 * height();
  QFont caption = parentWidget()->font();
  caption.setPixelSize(std::max(1, int(std::min(0.3 * buttonHeight, 0.2 * buttonWidth))));
  for (int i = 0; i < int(picRelay.size()); ++i) {
    // Rows count from the bottom, the first four buttons on the right and the rest on the left. At
    // a height of 400 a button is 92 high and a row 96.6, so the top row starts at about 400 - 8 -
    // 386.4 = 5.6.
    const int top = ToLong(height() - 8 - (i % 4 + 1) * 1.05 * buttonHeight);
    picRelay[size_t(i)]->setGeometry(i < 4 ? right : 4, top, buttonWidth, ToLong(buttonHeight));
    picRelay[size_t(i)]->setFont(caption);
  }
}

void RelayPanel::Grow(int pixels) {
  if (pixels > 0 || width() > 171) LayoutRelayPanel(size() + QSize(pixels, pixels));
}

bool RelayPanel::IsGrip(const QPoint& at) const {
  return at.x() > width() - 15 && at.y() > height() - 15;
}

void RelayPanel::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::gray);
  // A relay that is off is as black as most dashboards.
  for (const QWidget* button : picRelay) {
    painter.drawRoundedRect(QRectF(button->geometry()).adjusted(-0.5, -0.5, 0.5, 0.5), 4, 4);
  }
  for (const int size : {4, 8}) painter.drawLine(width() - size, height() - 1, width() - 1, height() - size);
}

void RelayPanel::mousePressEvent(QMouseEvent* event) {
  const QPoint at = event->position().toPoint();
  if (event->button() != Qt::LeftButton || !IsGrip(at)) return drag.Press(*event);
  LayoutRelayPanel(size() + QSize(10, 0));
  // Measured after the panel has grown, or the first move would take the growth back. Pressed at
  // (195, 195) in a panel that went from 200 by 200 to 210 by 200, the offset is (15, 5).
  cornerOffset = QPoint(width(), height()) - at;
}

void RelayPanel::mouseMoveEvent(QMouseEvent* event) {
  const QPoint at = event->position().toPoint();
  if (cornerOffset) return LayoutRelayPanel({at.x() + cornerOffset->x(), at.y() + cornerOffset->y()});
  setCursor(IsGrip(at) ? Qt::SizeFDiagCursor : Qt::SizeAllCursor);
  drag.Move(*event);
}

void RelayPanel::mouseReleaseEvent(QMouseEvent*) {
  cornerOffset.reset();
  drag.Release();
}

}  // namespace app
