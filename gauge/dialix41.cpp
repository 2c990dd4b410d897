/*
 * Holds the settings of one gauge and keeps its face, its window and its mouse handling in step
 * with them. Setters store into the config, a slot or the face, and those that change the picture
 * ask for a new one through Change or Redraw. A new type builds a new face, which FitToSize then
 * gives its size. Events of place and size queue a snap to the grid, and mouse events drive the
 * mover before the matching signal goes out.
 */
#include "gauge/dialix41.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

#include "gauge/box_mover.h"
#include "gauge/needle_gauge.h"
#include "gauge/panel_gauges.h"
#include "gauge/scroller_gauge.h"
#include "platform/forms/form.h"

namespace gauge {

Dialix41::Dialix41(QWidget* parent) : QWidget(parent), mover(std::make_unique<BoxMover>(*this, config)) {
  // Without tracking, moves arrive only while a button is held, and the cursor could not show
  // beforehand whether a press will move or resize.
  setMouseTracking(true);
  setFocusPolicy(Qt::ClickFocus);
  // The widget is still hidden, so Qt holds back the resize event until it is shown. FitToSize
  // therefore does not run here, where there is no face yet.
  resize(100, 100);
  CreateDrawingObject();
}

// Defined here, where BoxMover and GaugeFace are complete types; the header only declares them,
// and unique_ptr needs the full type to delete.
Dialix41::~Dialix41() = default;

// The pointer belongs to the present face and dangles once a new type has replaced it, so it is
// fetched anew for each use.
GaugeValueSlot* Dialix41::Slot(int id) const {
  return id < 0 || id >= GaugeFace::kSlots ? nullptr : &face->slots[id];
}

void Dialix41::CreateDrawingObject() {
  // Cleared before the new face is made, or a dial would inherit the height of the number gauge
  // before it.
  config.fixed_height = 0;
  switch (config.m_type) {
    case E_GAUGE:
      face = std::make_unique<NeedleGauge>(config);
      break;
    case E_NUMBER:
      face = std::make_unique<NumberGauge>(config);
      break;
    case E_TERMO:
      face = std::make_unique<ThermoGauge>(config);
      break;
    case E_SCROLLER:
      face = std::make_unique<ScrollerGauge>(config);
      break;
    // E_STATUS, E_VOLTMETER and unknown numbers all end here, so there is a face whatever the
    // type.
    default:
      face = std::make_unique<StatusGauge>(config);
  }
  // A new face does not know whether the gauge is enabled, so it is told before it is first
  // fitted.
  face->active = isEnabled_;
  picture = {};
  FitToSize();
}

// --- Kind and looks --------------------------------------------------------------------------------------------------

int Dialix41::Type() const {
  return config.m_type;
}

void Dialix41::Type(int value) {
  // A copy, since CreateDrawingObject destroys the face that owns these slots. Besides the
  // addresses, the slots' own scales and the key of slot 0 are carried over; the keys of slots 1
  // to 5 are not. Subtype, Option and AntiAliasing sit in the face as well and have to be set
  // again after the type.
  const auto before = face->slots;
  config.m_type = value;
  CreateDrawingObject();
  for (int id = 0; id < GaugeFace::kSlots; ++id) {
    face->slots[id].valueAddress = before[id].valueAddress;
    face->slots[id].validAddress = before[id].validAddress;
    face->slots[id].ownScale = before[id].ownScale;
  }
  face->slots[0].key = before[0].key;
}

int Dialix41::Style() const {
  return config.m_style;
}

void Dialix41::Style(int value) {
  config.m_style = value;
  // Not compared with the old value: setting the same style again applies it again.
  face->ApplyStyle(value);
  Redraw();
}

int Dialix41::Subtype() const {
  return face->mask;
}
void Dialix41::Subtype(int value) {
  Change(face->mask, value);
}
uint32_t Dialix41::color(int id) const {
  return face->GetColourSlot(id);
}

void Dialix41::color(int id, uint32_t value) {
  face->SetColourSlot(id, value);
  Redraw();
}

QString Dialix41::Caption() const {
  return config.m_caption;
}
void Dialix41::Caption(const QString& value) {
  Change(config.m_caption, value);
}
QString Dialix41::Units() const {
  return config.m_units;
}
void Dialix41::Units(const QString& value) {
  Change(config.m_units, value);
}
QString Dialix41::FontName() const {
  return config.m_fontname;
}
void Dialix41::FontName(const QString& value) {
  Change(config.m_fontname, value);
}
int Dialix41::CharSet() const {
  return config.m_charset;
}
void Dialix41::CharSet(int value) {
  config.m_charset = value;
}
QString Dialix41::Background() const {
  return background;
}

// The text is "&H", the digits and perhaps another "&".
void Dialix41::Background(const QString& value) {
  background = value;
  config.m_bitmap = value.isEmpty();
  if (value.isEmpty()) config.m_backcolor = 0;
  // "&HFF8000&" loses its first two characters, is cut at the next "&" and read as hex: 0xFF8000.
  // Digits that cannot be read give 0. A text that does not start with "&" is kept, but leaves the
  // colour as it was.
  if (value.startsWith('&')) config.m_backcolor = value.mid(2).section('&', 0, 0).toUInt(nullptr, 16);
  Redraw();
}

int Dialix41::AntiAliasing() const {
  return face->antiAliasing;
}
void Dialix41::AntiAliasing(int value) {
  Change(face->antiAliasing, value != 0);
}
int Dialix41::Option() const {
  return face->option;
}
void Dialix41::Option(int value) {
  face->option = value;
}
int Dialix41::Speed() const {
  return speed;
}
void Dialix41::Speed(int value) {
  speed = value;
}
uint32_t Dialix41::ForeColor() const {
  return foreColor;
}
void Dialix41::ForeColor(uint32_t value) {
  foreColor = value;
}
QFont Dialix41::Font() const {
  return font_;
}
void Dialix41::Font(const QFont& value) {
  font_ = value;
}

// --- Scale -----------------------------------------------------------------------------------------------------------

float Dialix41::Max() const {
  return config.m_max;
}

void Dialix41::Max(float value) {
  // Also sets back an axis that has grown. Change would not do here, as it returns early when the
  // maximum itself stays the same.
  config.m_max = config.m_current_max = value;
  Redraw();
}

float Dialix41::Min() const {
  return config.m_min;
}
void Dialix41::Min(float value) {
  Change(config.m_min, value);
}
int Dialix41::decs() const {
  return config.m_decs;
}
void Dialix41::decs(int value) {
  Change(config.m_decs, value);
}
float Dialix41::ControlScale() const {
  return config.m_controlScale;
}
void Dialix41::ControlScale(float value) {
  Change(config.m_controlScale, value);
}
float Dialix41::ControlOffset() const {
  return config.m_controlOffset;
}
void Dialix41::ControlOffset(float value) {
  Change(config.m_controlOffset, value);
}

void Dialix41::SlotScale(int id, float scale, float offset) {
  // Slot 0 is left out, for it goes by ControlScale and ControlOffset.
  if (Slot(id) && id > 0) Change(Slot(id)->ownScale, {std::pair(scale, offset)});
}

// --- Slots -----------------------------------------------------------------------------------------------------------

int Dialix41::Key() const {
  return Keys(0);
}
void Dialix41::Key(int value) {
  Keys(0, value);
}
int Dialix41::Keys(int id) const {
  return Slot(id) ? Slot(id)->key : 0;
}

void Dialix41::Keys(int id, int value) {
  if (Slot(id)) Change(Slot(id)->key, value);
}

int Dialix41::ShowNumber(int id) const {
  return Slot(id) && Slot(id)->showNumber;
}

void Dialix41::ShowNumber(int id, int value) {
  if (Slot(id)) Change(Slot(id)->showNumber, value != 0);
}

uint32_t Dialix41::GraphColour(int id) const {
  return Slot(id) ? Slot(id)->graphColour : 0;
}

void Dialix41::GraphColour(int id, uint32_t value) {
  if (Slot(id)) Change(Slot(id)->graphColour, value);
}

float Dialix41::TimeOffset(int id) const {
  return Slot(id) ? Slot(id)->timeOffset : 0;
}

void Dialix41::TimeOffset(int id, float value) {
  if (Slot(id)) Change(Slot(id)->timeOffset, value);
}

const void* Dialix41::PeekAddr(int id, int bank) const {
  if (!Slot(id)) return nullptr;
  switch (bank) {
    case 0:
      return Slot(id)->valueAddress;
    case 1:
      return Slot(id)->validAddress;
    case 2:
      return face->holdFlag;
    default:
      return nullptr;
  }
}

// Bank 2 belongs to the whole face, yet the id must still be in range. Other banks are ignored.
void Dialix41::PeekAddr(int id, int bank, const void* address) {
  if (!Slot(id)) return;
  if (bank == 0) Slot(id)->valueAddress = address;
  if (bank == 1) Slot(id)->validAddress = static_cast<const int16_t*>(address);
  if (bank == 2) face->holdFlag = static_cast<const int16_t*>(address);
}

int Dialix41::SlowDivider() const {
  return config.m_slowDivider;
}
void Dialix41::SlowDivider(int value) {
  config.m_slowDivider = value;
}

// --- Limits and peak -------------------------------------------------------------------------------------------------

float Dialix41::WarningMax() const {
  return config.m_warningMax;
}
void Dialix41::WarningMax(float value) {
  config.m_warningMax = value;
}
float Dialix41::WarningMin() const {
  return config.m_warningMin;
}
void Dialix41::WarningMin(float value) {
  config.m_warningMin = value;
}
float Dialix41::WarningTime() const {
  return config.m_warningTime;
}
void Dialix41::WarningTime(float value) {
  config.m_warningTime = value;
}
int Dialix41::ShowPeak() const {
  return face->slots[0].showPeak;
}

void Dialix41::ShowPeak(int value) {
  face->slots[0].showPeak = value != 0;
  ShowValues();
}

float Dialix41::MaxPeakWaitTime() const {
  return config.m_maxPeakWaitTime;
}

void Dialix41::MaxPeakWaitTime(float value) {
  config.m_maxPeakWaitTime = value;
  // Done even if the time stays the same, so setting it once more is enough to forget the peak.
  face->ResetPeak();
  ShowValues();
}

float Dialix41::MaxPeakDecayPct() const {
  return config.m_maxPeakDecayPct;
}
void Dialix41::MaxPeakDecayPct(float value) {
  config.m_maxPeakDecayPct = value;
}
float Dialix41::MaxPeak() const {
  return maxPeak;
}
void Dialix41::MaxPeak(float value) {
  maxPeak = value;
}

// --- Window ----------------------------------------------------------------------------------------------------------

int Dialix41::DoNotMove() const {
  return doNotMove;
}

void Dialix41::DoNotMove(int value) {
  doNotMove = value;
  // Ends a drag that is under way and takes back the cursor, since from now on mouse moves and
  // releases no longer reach the mover.
  if (value) mover->Rest();
  SnapSoon();
}

int Dialix41::redraw() const {
  return redraw_;
}

void Dialix41::redraw(int value) {
  redraw_ = value;
  // Asks for a paint to catch up with what changed while the picture stood still.
  if (value) update();
}

quintptr Dialix41::hWnd() const {
  // The object's address, good for telling gauges apart; it is no window handle of the platform.
  return reinterpret_cast<quintptr>(this);
}
Dialix41* Dialix41::GetPtr() {
  return this;
}

void Dialix41::FitToSize() {
  // The face needs its size before OnResize, which has no parameters to bring it.
  face->width = width();
  face->height = height();
  face->OnResize();
  face->fifo.Reset();
  if (config.m_type == E_GAUGE) {
    // What lies in the corners around a dial can be clicked. The mask is a little larger, for the dial's edge is
    // smooth.
    const int radius = std::min(width(), height()) / 2 + 2;
    // At 100 by 100 the radius is 52, so the ellipse begins at -2 and ends 2 pixels beyond the
    // other side.
    setMask(QRegion(width() / 2 - radius, height() / 2 - radius, 2 * radius, 2 * radius, QRegion::Ellipse));
  } else {
    // Needed when a dial has become another kind, or its round mask would still cut off the
    // corners.
    clearMask();
  }
  Redraw();
}

// The host has often more to say about place and size before the next picture.
void Dialix41::SnapSoon() {
  const auto snap = [this] {
    // Checked again, because either may have changed while the call waited in the queue. A hidden
    // gauge is skipped; showEvent queues another snap.
    if (!doNotMove && isVisible()) mover->MoveBy(0, 0);
  };
  // With this as context, Qt drops the call if the gauge is destroyed first. Several calls may be
  // queued; once the gauge is on the grid, the later ones change nothing.
  if (!doNotMove) QMetaObject::invokeMethod(this, snap, Qt::QueuedConnection);
}

void Dialix41::resizeEvent(QResizeEvent*) {
  FitToSize();
  SnapSoon();
}

void Dialix41::moveEvent(QMoveEvent*) {
  // Moves made by the mover come back here too. That ends after one more round, as MoveBy leaves a
  // place alone that already fits.
  SnapSoon();
}

void Dialix41::showEvent(QShowEvent*) {
  SnapSoon();
}

void Dialix41::SetHighlight(bool on) {
  if (isHighlighted == on) return;
  isHighlighted = on;
  update();
}

// --- Mouse and keys --------------------------------------------------------------------------------------------------

void Dialix41::mousePressEvent(QMouseEvent* event) {
  const QPoint at = event->position().toPoint();
  if (event->button() == Qt::LeftButton && !doNotMove) {
    // A timer still running from the last release would call Rest in the middle of this drag.
    restTimer.stop();
    SetHighlight(true);
    mover->Press(at);
  }
  Q_EMIT MouseDown(int(event->button()), platform::ShiftBits(event->modifiers()), at.x(), at.y());
}

void Dialix41::mouseMoveEvent(QMouseEvent* event) {
  const QPoint at = event->position().toPoint();
  if (!doNotMove) mover->Move(at);
  // A move has no button of its own, so the signal carries all that are held: left and right
  // together give 3.
  Q_EMIT MouseMove(int(event->buttons()), platform::ShiftBits(event->modifiers()), at.x(), at.y());
}

void Dialix41::mouseReleaseEvent(QMouseEvent* event) {
  const QPoint at = event->position().toPoint();
  if (event->button() == Qt::LeftButton) {
    // Started even if DoNotMove is set, so that a highlight from before it was set still goes out.
    if (!restTimer.isActive()) restTimer.start();
    if (!doNotMove) mover->Release();
  }
  Q_EMIT MouseUp(int(event->button()), platform::ShiftBits(event->modifiers()), at.x(), at.y());
}

// Qt sends the second press of a double click here instead of to mousePressEvent, so it starts no
// drag. Its release arrives as usual.
void Dialix41::mouseDoubleClickEvent(QMouseEvent*) {
  Q_EMIT DblClick();
}

void Dialix41::Rest() {
  // The next release starts the timer only if it is not active, so it has to be stopped here.
  restTimer.stop();
  mover->Rest();
  SetHighlight(false);
}

void Dialix41::keyPressEvent(QKeyEvent* event) {
  switch (event->key()) {
    case Qt::Key_Left:
      // The step is one grid line. A shorter one could be lost: 10 to the right of 40 gives 50,
      // which snaps back to 40.
      return mover->MoveBy(-20, 0);
    case Qt::Key_Up:
      return mover->MoveBy(0, -20);
    case Qt::Key_Right:
      return mover->MoveBy(20, 0);
    case Qt::Key_Down:
      return mover->MoveBy(0, 20);
    default:
      // The base class ignores keys that it does not use, and so they go on to the parent.
      QWidget::keyPressEvent(event);
  }
}

}  // namespace gauge
