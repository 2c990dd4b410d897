#pragma once

#include <QPainter>
#include <QPixmap>
#include <QWidget>

namespace platform {

// A drawing that stays: what was drawn is there until Clear. Positions are in the unit set, colours 0x00BBGGRR.
class Surface {
 public:
  enum class Unit { Twips, Pixels };

  explicit Surface(QWidget* owner) : owner(owner) {}

  Unit unit = Unit::Twips;
  double currentX = 0, currentY = 0;  // where the next text goes
  int lineWidth = 1;                  // pixels
  int foreColour = 0;

  bool IsEmpty() const { return pixmap.isNull(); }
  void Clear();  // the owner's background colour shows again
  void Line(double x1, double y1, double x2, double y2, int colour);
  void Box(double x1, double y1, double x2, double y2, int colour);
  void FilledBox(double x1, double y1, double x2, double y2, int colour);
  void Print(const QString& text);  // at the current place, in the owner's font and foreColour; then one line down
  void Print(double x, double y, const QString& text);
  void Picture(const QPixmap& picture, double x = 0, double y = 0, double width = 0, double height = 0);
  double TextWidth(const QString& text) const;
  double TextHeight() const;
  double ScaleWidth() const;
  double ScaleHeight() const;

  // For whatever the above lacks: a painter in pixels. It must be gone before the next drawing.
  QPainter Painter();

  QPixmap Image() const;  // what is shown, background included
  void Paint(QPainter& painter) const;

 private:
  double Scale() const { return unit == Unit::Twips ? 1.0 / 15 : 1; }
  void Grow();
  QWidget* owner;
  QPixmap pixmap;
};

// A control to draw on.
class PictureBox : public QWidget, public Surface {
  Q_OBJECT
 public:
  explicit PictureBox(QWidget* parent = nullptr);
  bool border = false;

 Q_SIGNALS:
  void Clicked();
  // Button: 1 left, 2 right, 4 middle. Shift as in Form::KeyDown. x and y in the unit of the surface.
  void MouseDown(int button, int shift, double x, double y);
  void MouseMove(int buttons, int shift, double x, double y);
  void MouseUp(int button, int shift, double x, double y);
  void Resized();

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
};

}  // namespace platform
