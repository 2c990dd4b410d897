/*
 * Draws one gauge into a window that belongs to someone else. Bind installs an event filter that
 * answers the window's paint events from a ready picture and hands its mouse events to a mover.
 * The picture has two layers: the face, redrawn when isFaceOld is set, and composed, the face with
 * values and highlight on top. Properties and texts mark the face as old; SetValue stores a value
 * and lets Compose update the picture. Without a window a value is dropped, while properties are
 * kept until Bind lays the gauge out.
 */
#include "gauge/dialix50/bound_gauge.h"

#include <QMouseEvent>
#include <QPainter>

#include "gauge/dialix50/dialix50.h"
#include "gauge/dialix50/xy_plot_gauge.h"
#include "gauge/needle_gauge.h"
#include "gauge/panel_gauges.h"
#include "gauge/scroller_gauge.h"
#include "platform/forms/layout.h"
#include "shared/channel_keys.h"

namespace gauge {

static std::unique_ptr<GaugeFace> NewFace(ConfigT& config) {
  switch (config.m_type) {
    case E_NUMBER:
      return std::make_unique<NumberGauge>(config);
    case E_TERMO:
      return std::make_unique<ThermoGauge>(config);
    case E_SCROLLER:
      return std::make_unique<ScrollerGauge>(config);
    case DD_XY_PLOT:
      return std::make_unique<XyPlotGauge>(config);
    default:
      return std::make_unique<NeedleGauge>(config);
  }
}

BoundGauge::BoundGauge(int type) {
  config.m_type = type;
  config.m_caption = "Roller";
  config.m_units = "RPM";
  config.m_warningTime = 0;
  face = NewFace(config);
  plot = dynamic_cast<XyPlotGauge*>(face.get());
  if (plot) config.m_units = "N*m";  // of its peak, unless the host names another
  face->isPlain = true;
  face->antiAliasing = false;
  // The needle's colour comes from the style, so the style is applied before the trace colour is
  // read from it.
  ApplyStyle(GS_BLUE_SHORT);
  face->slots[0].graphColour = face->Colour(IDC_NEEDLE);
  if (type == E_SCROLLER) face->slots[0].key = shared::CH_ROLLER_M;  // drawn without being asked for
}

// Binding the same window again keeps the filter but builds a new mover and lays the gauge out
// anew. A former window loses mask and cursor and is asked to repaint, from now on by its own
// code.
void BoundGauge::Bind(QWidget* to) {
  if (window && window != to) {
    window->removeEventFilter(this);
    window->clearMask();
    window->unsetCursor();
    window->update();
  }
  window = to;
  window->installEventFilter(this);
  window->setMouseTracking(true);
  mover = std::make_unique<BoxMover>(*window, config, true);
  LayOut();
}

// A warning that is on meanwhile leaves its colours in the style.
void BoundGauge::ApplyStyle(int style) {
  config.m_style = style;
  face->ApplyStyle(style);
  for (int id = 0; id <= IDC_NEEDLE; ++id) face->SetColourSlot(id, face->WarningColour(id));
}

// Fits the gauge to the window's present size. Width and height must be set before the SetValue
// below: it compares them with the window and would otherwise call LayOut again without end.
void BoundGauge::LayOut() {
  if (!window) return;
  face->width = window->width();
  face->height = window->height();
  config.m_current_max = config.m_max;
  if (plot) plot->SetXRange(xMin, xMax);
  face->OnResize();
  // Held in device pixels: a window of 200 by 100 at a ratio of 1.5 gets an image of 300 by 150.
  faceImage = QImage(window->size() * window->devicePixelRatioF(), QImage::Format_RGB32);
  faceImage.setDevicePixelRatio(window->devicePixelRatioF());
  composed = {};
  if (config.m_type == E_GAUGE) {
    const int radius = std::min(face->width, face->height) / 2, side = 2 * radius + 2;
    window->setMask(QRegion(face->width / 2 - radius, face->height / 2 - radius, side, side, QRegion::Ellipse));
  } else {
    window->clearMask();
  }
  if (!lock && platform::IsPlacedByPosition(window)) mover->MoveBy(0, 0);
  isFaceOld = true;
  SetValue(0, 0);
  isFaceOld = true;  // that value was none of the caller's: no trace starts from it
}

void BoundGauge::SetValue(float value, int index) {
  if (!window) return;
  // DD_RESTART is negative, so after the layout no slot takes the value and Compose leaves a bare
  // face.
  if (index == DD_RESTART || window->size() != QSize(face->width, face->height)) LayOut();
  if (index >= 0 && index < GaugeFace::kSlots) face->slots[size_t(index)].value = value;
  if (index == 0 && std::isfinite(value)) config.m_maxPeak = std::max(config.m_maxPeak, value);
  for (GaugeValueSlot& slot : face->slots) slot.shownValue = slot.value;
  if (face->UpdateWarning(value)) isFaceOld = true;
  if (highlightEnd.Passed()) {
    highlightEnd.Clear();
    isHighlighted = false;
  }
  if (!faceImage.isNull()) Compose(index == 0);
}

void BoundGauge::Compose(bool withValues) {
  const bool isNewFace = std::exchange(isFaceOld, false);
  if (isNewFace) {
    faceImage.fill(Qt::black);
    QPainter painter(&faceImage);
    face->DrawFace(painter);
  }
  // Until value 0 comes the needle of the last one stays: it would flicker otherwise.
  if (!withValues && !isNewFace) return;

  QRect area(0, 0, face->width, face->height);
  if (withValues) {
    // Record comes first, since a plot adds there to what TakeValues hands over. Repainting just
    // that area is enough while the rest of the picture still holds: a new face, a bare picture or
    // a switched highlight needs the whole of it.
    face->Record();
    const QRect changed = face->TakeValues();
    if (!isNewFace && !isBare && showsHighlight == isHighlighted) area &= changed;
  }
  isBare = !withValues;
  showsHighlight = isHighlighted;
  if (area.isEmpty()) return;
  if (composed.isNull()) composed = faceImage;
  QPainter painter(&composed);
  painter.setClipRect(area);
  // Within the clip the clean face wipes out the old needle before the new one is drawn.
  painter.drawImage(0, 0, faceImage);
  if (withValues) face->DrawValue(painter, area);
  if (isHighlighted) config.m_type == E_GAUGE ? face->DrawHighlight(painter) : face->GaugeFace::DrawHighlight(painter);
  window->update(area);
}

void BoundGauge::SetProperty(int property, float value) {
  isFaceOld = true;
  const auto whole = int16_t(WholePart(value));
  if (property >= DD_KEY && property < DD_COLOUR) face->slots[size_t(property - DD_KEY)].key = whole;
  if (property >= DD_COLOUR && property < DD_DECIMALS) {
    // A colour needs more than the 16 bits of whole: 0xFF0000 is 16711680, which a float still
    // holds exactly.
    face->slots[size_t(property - DD_COLOUR)].graphColour = uint32_t(WholePart(value));
  }
  // Kept apart from the slot's key, which the constructor sets for a scroller: until the host
  // names a key, it reads back 0.
  if (property == DD_KEY) mainKey = whole;
  if (property == DD_DECIMALS) config.m_decs = whole;
  if (property == DD_TYPE) config.m_type = whole;
  if (property == DD_STYLE) ApplyStyle(whole);
  if (property == DD_MASK) face->mask = whole;
  if (property == DD_OPTION) face->option = whole;
  if (property == DD_HIGHLIGHT) isHighlighted = whole != 0;
  if (property == DD_WARNING_MIN) config.m_warningMin = value;
  if (property == DD_WARNING_MAX) config.m_warningMax = value;
  if (property == DD_LOCK) lock = whole;
  if (property == DD_LOCK && lock && window) mover->Rest();
  if (property >= DD_X_MIN && property <= DD_MAX) {
    // Same order as the enumeration: DD_MIN is 20, less 18 for DD_X_MIN makes entry 2, m_min.
    float* const limits[] = {&xMin, &xMax, &config.m_min, &config.m_max};
    *limits[property - DD_X_MIN] = value;
    LayOut();
  }
}

float BoundGauge::Property(int property) const {
  switch (property) {
    case DD_KEY:
      return mainKey;
    case DD_DECIMALS:
      return float(config.m_decs);
    case DD_TYPE:
      return float(config.m_type);
    case DD_OPTION:
      return float(face->option);
    case DD_MIN:
      return config.m_min;
    case DD_MAX:
      return config.m_max;
    case DD_WARNING_MIN:
      return config.m_warningMin;
    case DD_WARNING_MAX:
      return config.m_warningMax;
    case DD_PEAK_X:
      return plot ? float(plot->Peak().x()) : 0;
    case DD_PEAK_Y:
      return plot ? float(plot->Peak().y()) : 0;
    case DD_LOCK:
      return lock;
    default:
      return 0;
  }
}

void BoundGauge::SetTexts(const QString& caption, const QString& units) {
  config.m_caption = caption;
  config.m_units = units;
  isFaceOld = true;
}

// True for a paint event keeps the window's own painting from running over the picture. The other
// events go on to the window too.
bool BoundGauge::eventFilter(QObject*, QEvent* event) {
  switch (event->type()) {
    case QEvent::Paint: {
      QPainter painter(window);
      if (window->size() != QSize(face->width, face->height)) painter.fillRect(window->rect(), Qt::black);
      painter.drawImage(0, 0, composed);
      return true;
    }
    case QEvent::Timer:
      isHighlighted = false;
      return false;
    case QEvent::MouseButtonPress:
    case QEvent::MouseMove:
    case QEvent::MouseButtonRelease:
      if (!lock) FollowMouse(*static_cast<QMouseEvent*>(event));
      return false;
    default:
      return false;
  }
}

// Each mouse event puts off the end of the highlight; SetValue clears it at the first value after
// the deadline. Moves without a pressed button arrive as well, since Bind turns mouse tracking on.
void BoundGauge::FollowMouse(const QMouseEvent& event) {
  highlightEnd.Set(1);
  if (event.type() == QEvent::MouseMove) return mover->Move(event.position().toPoint());
  if (event.button() != Qt::LeftButton) return;
  if (event.type() == QEvent::MouseButtonRelease) return mover->Release();
  isHighlighted = true;
  mover->Press(event.position().toPoint());
}

}  // namespace gauge
