#pragma once

#include <QFont>
#include <QImage>
#include <QString>
#include <QVariantMap>
#include <QWidget>
#include <cstdint>
#include <memory>

#include "gauge/config.h"
#include "gauge/stopwatch.h"
#include "platform/timer.h"

namespace gauge {

class BoxMover;
class GaugeFace;
struct GaugeValueSlot;

// One live gauge: dial, number, thermometer, strip chart or status text. A property is read as Max() and written as
// Max(value); one with parameters as Value(id) and Value(id, value).
//
// A gauge has six value slots, 0 to 5. Either the host puts the values, slots 1 to 5 first and slot 0 last, since that
// one draws; or it hands over their addresses with PeekAddr and the gauge reads them itself every 10 ms. Values are
// ignored while `enabled` is false. Ids out of range read 0 and change nothing. Colours are 0x00BBGGRR.
//
// Unless DoNotMove is set, the gauge stands on a grid of 20 pixels and the mouse moves and resizes it.
class Dialix41 : public QWidget {
  Q_OBJECT
 public:
  explicit Dialix41(QWidget* parent = nullptr);
  ~Dialix41() override;

  // --- Kind and looks ----------------------------------------------------------------------------------------------
  int Type() const;      // ControlEnum
  void Type(int value);  // keeps only the addresses of values and valid flags; keys, colours and the rest start anew
  int Style() const;     // GAUGE_STYLE_ENUM
  void Style(int value);
  int Subtype() const;  // GMASK_ENUM bits
  void Subtype(int value);
  uint32_t color(int id) const;  // ID_COLOR_ENUM; the chosen colour, also while a warning shows another
  void color(int id, uint32_t value);
  QString Caption() const;
  void Caption(const QString& value);
  QString Units() const;
  void Units(const QString& value);
  QString FontName() const;
  void FontName(const QString& value);
  int CharSet() const;
  void CharSet(int value);
  QString Background() const;  // "&H" and a colour, or empty
  void Background(const QString& value);
  int AntiAliasing() const;
  void AntiAliasing(int value);
  int Option() const;  // the host's own; changes no drawing
  void Option(int value);
  int Speed() const;  // only kept
  void Speed(int value);
  uint32_t ForeColor() const;  // only kept
  void ForeColor(uint32_t value);
  QFont Font() const;  // only kept
  void Font(const QFont& value);

  // --- Scale, in display units -------------------------------------------------------------------------------------
  float Max() const;
  void Max(float value);
  float Min() const;
  void Min(float value);
  int decs() const;  // decimals of the numbers
  void decs(int value);
  float ControlScale() const;  // display value = raw value * ControlScale + ControlOffset
  void ControlScale(float value);
  float ControlOffset() const;
  void ControlOffset(float value);
  void SlotScale(int id, float scale, float offset);  // of a slot that shows another channel; else that of slot 0

  // --- Values ------------------------------------------------------------------------------------------------------
  bool enabled() const;  // false: shows no value
  void enabled(bool value);
  float Value(int id) const;        // raw
  void Value(int id, float value);  // id -1 takes one row out of the queue of values
  int Key() const;                  // channel of slot 0
  void Key(int value);
  int Keys(int id) const;  // 0: no channel; the slot is then not drawn
  void Keys(int id, int value);
  int ShowNumber(int id) const;  // number box below the strip chart
  void ShowNumber(int id, int value);
  uint32_t GraphColour(int id) const;  // of the slot's trace in the strip chart
  void GraphColour(int id, uint32_t value);
  float TimeOffset(int id) const;  // moves the slot's trace to the left, 1 = 50 pixels
  void TimeOffset(int id, float value);
  // Bank 0: the slot's live value, a float or a shared::ValueSlot. Bank 1: an int16_t that is 0 while there is no valid
  // value. Bank 2: an int16_t that stops the drawing while it is not 0, one for all slots. Null removes the address,
  // which must be done before the memory goes away.
  const void* PeekAddr(int id, int bank) const;
  void PeekAddr(int id, int bank, const void* address);
  int SlowDivider() const;  // 0 to 50: numbers change with every n / 2 values
  void SlowDivider(int value);
  int EnableFifo() const;  // strip chart: values are queued and shown at an even pace
  void EnableFifo(int value);
  float GetM(int id) const;  // ms between two values, ms between two rows of the queue, 1 when the last row was there

  // --- Limits and peak ---------------------------------------------------------------------------------------------
  float WarningMax() const;  // raw; 0: off
  void WarningMax(float value);
  float WarningMin() const;
  void WarningMin(float value);
  float WarningTime() const;  // seconds above WarningMax before it warns
  void WarningTime(float value);
  int ShowPeak() const;  // the number shows the held peak
  void ShowPeak(int value);
  float MaxPeakWaitTime() const;      // seconds that a peak is held
  void MaxPeakWaitTime(float value);  // also forgets the peak
  float MaxPeakDecayPct() const;
  void MaxPeakDecayPct(float value);
  float MaxPeak() const;  // only kept; the held peak is internal
  void MaxPeak(float value);

  // --- Window ------------------------------------------------------------------------------------------------------
  int DoNotMove() const;
  void DoNotMove(int value);
  int redraw() const;  // 0: the picture stands still
  void redraw(int value);
  quintptr hWnd() const;  // tells the gauge's window from others
  Dialix41* GetPtr();

  // What a form keeps of a gauge, by name: "key", "type", "donotmove", "style", ...
  QVariantMap Properties() const;
  void Properties(const QVariantMap& values);

 Q_SIGNALS:
  // Raised at once, after the gauge's own handling. Button: 1 left, 2 right, 4 middle. Shift: 1 Shift, 2 Ctrl, 4 Alt.
  void MouseDown(int Button, int Shift, int x, int y);
  void MouseMove(int Button, int Shift, int x, int y);
  void MouseUp(int Button, int Shift, int x, int y);
  void DblClick();
  // Part of the interface, never raised.
  void Moving(int x, int y);
  void Resizing(int cx, int cy);
  void CursorKey(int Key);

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void moveEvent(QMoveEvent* event) override;
  void showEvent(QShowEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  GaugeValueSlot* Slot(int id) const;  // null when there is none
  void CreateDrawingObject();
  void FitToSize();
  void SnapSoon();
  void SetHighlight(bool on);

  template <class T>
  void Change(T& property, const T& value) {
    if (property == value) return;
    property = value;
    Redraw();
  }
  void Redraw();  // face and values, at the next paint
  bool MayDraw() const;
  void DrawFace();
  void DrawPicture(QPainter& painter, const QRect& area);
  void ShowValues();

  void OnNewValue();
  void ShowNumbers();
  bool TakeFifoRow();
  void Rest();
  void PollLiveValues();
  void ReadAddresses();
  void PaceFifo();

  ConfigT config;
  std::unique_ptr<GaugeFace> face;
  std::unique_ptr<BoxMover> mover;
  QImage picture;  // the face
  bool isFaceOld = true;
  bool areValuesOld = true;
  bool isHighlighted = false;

  std::shared_ptr<platform::Timer> tick;
  platform::Timer restTimer{1000, [this] { Rest(); }};
  platform::Deadline refresh;
  platform::Deadline numbersSettle;
  platform::Deadline stripRest;
  int slowCounter = 0;
  Stopwatch valueWatch, fifoWatch, rowWatch;
  double fifoWait = 0;  // ms that are due to be shown
  bool hadFifoRow = false;

  bool isEnabled_ = false;
  int doNotMove = 0;
  int redraw_ = 1;
  int speed = 0;
  float maxPeak = 0;
  QString background;
  uint32_t foreColor = 0;
  QFont font_;
};

}  // namespace gauge
