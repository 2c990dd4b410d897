/*
 * Keeps a drawing in a transparent pixmap, so that it outlasts the repaints of its widget. The
 * drawing methods take their painter from Painter, which first lets Grow fit the pixmap to the
 * owner and asks for a repaint; Paint then lays the pixmap over the background. Scale turns the
 * unit set into pixels, 15 twips each, while line widths and fonts are not scaled by it.
 * PictureBox is widget and surface in one, and reports the mouse in the surface's unit.
 */
#include "platform/forms/surface.h"

#include <QMouseEvent>

#include "platform/forms/colours.h"
#include "platform/forms/form.h"

namespace platform {

// The picture grows with its owner and never shrinks, so that nothing drawn is lost.
void Surface::Grow() {
  const double ratio = owner->devicePixelRatioF();
  const QSizeF have = pixmap.isNull() ? QSizeF() : pixmap.deviceIndependentSize();
  if (!pixmap.isNull() && pixmap.devicePixelRatio() == ratio && have.width() >= owner->width() &&
      have.height() >= owner->height()) {
    return;
  }
  // Each side grows by itself: 300 x 200 with an owner of 250 x 400 becomes 300 x 400. The 1 x 1
  // gives an owner without size a pixmap that can still be painted on.
  const QSizeF size = have.expandedTo(owner->size()).expandedTo({1, 1});
  QPixmap larger((size * ratio).toSize());
  larger.setDevicePixelRatio(ratio);
  larger.fill(Qt::transparent);
  // The target is in logical pixels and the source in device pixels, so the drawing keeps its size
  // when the ratio changes. The nameless painter ends with this statement, before `larger` is
  // passed on.
  if (!pixmap.isNull()) QPainter(&larger).drawPixmap(QRectF({}, have), pixmap, pixmap.rect());
  pixmap = larger;
}

void Surface::Clear() {
  // IsEmpty holds again, and the next drawing starts at the owner's size, even if that is smaller
  // than before.
  pixmap = {};
  currentX = currentY = 0;
  owner->update();
}

QPainter Surface::Painter() {
  // Grow may replace the pixmap, so it must run before a painter is opened on it. The update is
  // only queued, so it shows what is drawn afterwards.
  Grow();
  owner->update();
  return QPainter(&pixmap);
}

void Surface::Line(double x1, double y1, double x2, double y2, int colour) {
  QPainter painter = Painter();
  painter.setPen(QPen(Colour(colour), lineWidth));
  // Level and upright lines fill whole pixels.
  painter.setRenderHint(QPainter::Antialiasing, x1 != x2 && y1 != y2);
  painter.drawLine(QPointF(x1, y1) * Scale(), QPointF(x2, y2) * Scale());
}

static QRectF Rect(double x1, double y1, double x2, double y2, double scale) {
  // The corners may come in any order. From (300, 150) to (0, 0) in twips is a box of 20 x 10
  // pixels.
  return QRectF(QPointF(x1, y1) * scale, QPointF(x2, y2) * scale).normalized();
}

void Surface::Box(double x1, double y1, double x2, double y2, int colour) {
  QPainter painter = Painter();
  painter.setPen(QPen(Colour(colour), lineWidth));
  painter.drawRect(Rect(x1, y1, x2, y2, Scale()));
}

void Surface::FilledBox(double x1, double y1, double x2, double y2, int colour) {
  Painter().fillRect(Rect(x1, y1, x2, y2, Scale()), Colour(colour));
}

void Surface::Print(const QString& text) {
  for (const QString& line : QString(text).remove('\r').split('\n')) {
    // currentX is not reset, so all lines start below each other. An empty text is one empty line
    // and still moves down.
    Print(currentX, currentY, line);
    currentY += TextHeight();
  }
}

void Surface::Print(double x, double y, const QString& text) {
  QPainter painter = Painter();
  painter.setFont(owner->font());
  painter.setPen(Colour(foreColour));
  // The ascent is in pixels already, so it is added after scaling; y is the top of the text.
  painter.drawText(QPointF(x, y) * Scale() + QPointF(0, QFontMetricsF(owner->font()).ascent()), text);
}

void Surface::Picture(const QPixmap& picture, double x, double y, double width, double height) {
  QSizeF size = QSizeF(width, height) * Scale();
  // Without both a width and a height the picture keeps its own size, in pixels whatever the unit.
  if (size.isEmpty()) size = picture.deviceIndependentSize();
  QPainter painter = Painter();
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  painter.drawPixmap(QRectF(QPointF(x, y) * Scale(), size), picture, picture.rect());
}

double Surface::TextWidth(const QString& text) const {
  return QFontMetricsF(owner->font()).horizontalAdvance(text) / Scale();
}

double Surface::TextHeight() const {
  return QFontMetricsF(owner->font()).height() / Scale();
}

double Surface::ScaleWidth() const {
  return owner->width() / Scale();
}

double Surface::ScaleHeight() const {
  return owner->height() / Scale();
}

QPixmap Surface::Image() const {
  // Has the owner's present size, so parts of the drawing beyond it are cut off.
  QPixmap image(owner->size() * owner->devicePixelRatioF());
  image.setDevicePixelRatio(owner->devicePixelRatioF());
  image.fill(Colour(BackColour(owner)));
  QPainter painter(&image);
  Paint(painter);
  return image;
}

void Surface::Paint(QPainter& painter) const {
  if (!pixmap.isNull()) painter.drawPixmap(QPointF(), pixmap);
}

PictureBox::PictureBox(QWidget* parent) : QWidget(parent), Surface(this) {
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
  // Qt fills the background before paintEvent, and the transparent pixmap goes on top.
  setAutoFillBackground(true);
}

void PictureBox::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  Paint(painter);
  if (!border) return;
  painter.setPen(palette().mid().color());
  // An outline reaches one pixel past its rectangle at the right and bottom. It is not in the
  // pixmap, so Image lacks it.
  painter.drawRect(rect().adjusted(0, 0, -1, -1));
}

void PictureBox::resizeEvent(QResizeEvent*) {
  Q_EMIT Resized();
}

void PictureBox::mousePressEvent(QMouseEvent* event) {
  // The reverse of Scale: 20 pixels are 300 twips.
  const QPointF at = event->position() * (unit == Unit::Twips ? 15 : 1);
  Q_EMIT MouseDown(ButtonBits(event->button()), ShiftBits(event->modifiers()), at.x(), at.y());
}

void PictureBox::mouseMoveEvent(QMouseEvent* event) {
  const QPointF at = event->position() * (unit == Unit::Twips ? 15 : 1);
  Q_EMIT MouseMove(ButtonBits(event->buttons()), ShiftBits(event->modifiers()), at.x(), at.y());
}

void PictureBox::mouseReleaseEvent(QMouseEvent* event) {
  const QPointF at = event->position() * (unit == Unit::Twips ? 15 : 1);
  // A receiver of MouseUp may delete this box; the pointer is then null, and the members are not
  // touched again.
  const QPointer<PictureBox> self = this;
  Q_EMIT MouseUp(ButtonBits(event->button()), ShiftBits(event->modifiers()), at.x(), at.y());
  if (self && event->button() == Qt::LeftButton && rect().contains(event->position().toPoint())) Q_EMIT Clicked();
}

}  // namespace platform
