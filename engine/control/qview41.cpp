/*
 * Joins the engine to a widget with a main chart and, when a second group filter is set, a bottom
 * chart below a splitter. Changes mark the charts dirty and ask for a paint; paintEvent renders
 * them into images when needed, then lays peaks and cursor over these. Mouse and wheel change
 * scroll, zoom and splitter in the shared state, from which the next rendering takes its axes.
 * Both charts use the same channel scales, so work on a chart goes through Scaled or follows
 * AimMainChart.
 */
#include "engine/control/qview41.h"

#include <QMessageBox>
#include <QMouseEvent>
#include <QPaintEvent>
#include <QPainter>
#include <QScopedValueRollback>
#include <algorithm>

#include "engine/chart/colours.h"
#include "engine/control/qview41_state.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/trace.h"
#include "platform/clock.h"
#include "platform/forms/form.h"
#include "platform/text.h"

namespace engine {

using namespace shared;

namespace {

constexpr int tickTime = 15;  // ms
constexpr int splitterHeight = 5;
constexpr int clickReach = 4;  // a hand that moves less clicks
constexpr uint32_t splitterColour = 0x806060;

}  // namespace

// A number other than the three named gives the main chart.
ChartView& QVView41::State::View(int view) {
  return view == VI_REPORT ? report : view == VI_BOTTOM ? bottom : view == VI_SIMUL ? simulation : main;
}

QVView41::QVView41(QWidget* parent)
    : QWidget(parent), core(std::make_unique<Engine>()), state(std::make_unique<State>(*core)) {
  state->font = QFont("Arial");
  state->font.setPixelSize(11);
  state->main.options.verticalPosition = 1;
  // Qt no longer clears the background before a paint, so the charts and the splitter have to
  // cover the widget.
  setAttribute(Qt::WA_OpaquePaintEvent);
  // Moves arrive without a pressed button too, which the cursor readout needs.
  setMouseTracking(true);
  setFocusPolicy(Qt::StrongFocus);

  connect(core.get(), &Engine::OnDataFrame, this, &QVView41::OnDataFrame);
  connect(core.get(), &Engine::OnCommand, this, &QVView41::OnCommand);
  connect(core.get(), &Engine::OnString, this, &QVView41::OnString);
  connect(core.get(), &Engine::OnRecModeChanged, this, &QVView41::OnRecModeChanged);
  connect(core.get(), &Engine::OnConnected, this, &QVView41::OnConnected);
  connect(core.get(), &Engine::OnDisconnected, this, &QVView41::OnDisconnected);
  connect(core.get(), &Engine::OnExtConfig, this, &QVView41::OnExtConfig);
  connect(core.get(), &Engine::OnConfigOK, this, &QVView41::OnConfigOK);
  connect(core.get(), &Engine::OnConfigNOK, this, &QVView41::OnConfigNOK);
  connect(core.get(), &Engine::RedrawNeeded, this, &QVView41::RedrawSoon);
  // Shown when the events that led to it are over.
  connect(
      core.get(), &Engine::Warning, this,
      [this](const QString& text) { QMessageBox::warning(window(), "QVVIEW41.OCX", text); }, Qt::QueuedConnection);

  // One timer gathers many requests into one redraw; RedrawSoon leaves it alone while it runs.
  state->redraw.setSingleShot(true);
  connect(&state->redraw, &platform::Timer::timeout, this, qOverload<>(&QWidget::update));
  state->tick.setTimerType(Qt::PreciseTimer);
  state->tick.setInterval(tickTime);
  connect(&state->tick, &platform::Timer::timeout, this, [this] {
    state->tick.start();  // so that the tick also runs inside handlers that wait for the unit
    core->Tick();
  });
  ScaleAdjust();
}

// The timer and the engine are silenced first, so that no signal reaches a widget that is being
// taken apart.
QVView41::~QVView41() {
  state->tick.stop();
  core->disconnect(this);
}

void QVView41::Redraw() {
  // The mark has the charts rendered anew even if the paint covers just a part of the widget.
  state->dirty = true;
  update();
  TellSelection();
}

// A recording asks 50 times a second: drawing takes a quarter of the time at most, the link needs the rest.
void QVView41::RedrawSoon() {
  state->dirty = true;
  // If the last rendering began 30 ms ago and took 20 ms, the wait is 80 - 30 = 50 ms. A time
  // already past gives 0, and a slow rendering delays the next by 500 ms at most.
  const double wait = state->renderedAt + 4 * state->renderTime - platform::Now();
  if (!state->redraw.isActive()) state->redraw.start(std::clamp(static_cast<int>(wait * 1000), 0, 500));
  TellSelection();
}

// Every change of the selected test has the chart drawn anew.
void QVView41::TellSelection() {
  // The new selection is stored before the signal goes out, so a handler that asks for a redraw
  // does not set it off again.
  if (std::exchange(state->toldSelection, TestSelCUR()) != TestSelCUR()) Q_EMIT TestSelected();
}

bool QVView41::HasBottomChart() const {
  return !core->options.ChGroupFilter2.isEmpty();
}

ChartView& QVView41::ChartAt(int y) const {
  // The splitter belongs to the main chart here, as the bottom one begins below it.
  return HasBottomChart() && y >= state->bottom.top ? state->bottom : state->main;
}

// The charts keep their scales in the same channels: the one that needs them takes them back first.
ChartView& QVView41::Scaled(ChartView& view) const {
  if (state->scaled != &view) view.AdjustScales();
  state->scaled = &view;
  return view;
}

// What the main chart shows of its axes now.
void QVView41::AimMainChart() {
  ChartOptions& main = state->main.options;
  main.filter = platform::ToBytes(core->options.ChGroupFilter1);
  // Done even if the main chart had the scales last, because its filter has just been set again.
  state->main.AdjustScales();
  state->scaled = &state->main;
  const ChartRange& range = core->Live().chartRange;
  if (main.graphMode <= GM_MODE_RPM) {
    // The origin is set afresh so that the scroll below is not added to that of the last drawing.
    // With a lowest speed of 20, a span of 100 and a scroll of 0.25 the axis begins at 45.
    main.xOrigin = main.graphMode == GM_MODE_TIME ? 0 : main.graphMode == GM_MODE_SPEED ? range.minSpeed : range.minRpm;
  }
  main.xOrigin += state->scrollX * state->main.XSpan();
  main.verticalPosition = 1 - state->scrollY;
}

// Sizes both charts, gives the bottom one the axis of the main one, and repaints their images. A
// splitter of 0 means that it has no place yet: it starts in the middle, and does so again after
// the bottom chart was gone.
void QVView41::RenderCharts() {
  State& s = *state;
  const EngineOptions& host = core->options;
  const bool two = HasBottomChart();
  if (!two) s.splitter = 0;
  if (two && s.splitter == 0) s.splitter = height() / 2;
  // The inner max keeps the bounds of the clamp in order when the window is lower than 30 pixels.
  const int mainHeight = two ? std::clamp(s.splitter, 10, std::max(height() - 20, 10)) : height();

  ChartOptions& main = s.main.options;
  ChartOptions& bottom = s.bottom.options;
  main.background = static_cast<uint32_t>(platform::ColourNumber(ToColor(s.backColour)));  // may be a system colour
  const QSize screen = window()->size();  // the chart keeps its text size when its own height changes
  // Whole steps through integer division: a window of 3840 x 2160 gives 2 and 2, thus 2; one of
  // 1920 x 1080 gives 1.
  s.main.enlargement = s.bottom.enlargement = std::clamp(std::min(screen.width() / 1600, screen.height() / 900), 1, 4);
  s.main.Resize(width(), mainHeight);
  // Has to come before the bottom chart copies the origin.
  AimMainChart();

  if (two) {
    bottom.background = main.background;
    bottom.filter = platform::ToBytes(host.ChGroupFilter2);
    bottom.graphMode = main.graphMode;
    bottom.xCaption = main.xCaption;
    bottom.xOrigin = main.xOrigin;
    bottom.zoomX = main.zoomX;
    bottom.verticalFill = main.verticalFill;
    bottom.autoScale = main.autoScale;
    bottom.xRange = main.xRange;
    bottom.fitToData = main.fitToData;
    bottom.hideNegative = main.hideNegative;
    // Vertical scroll and filter are the bottom chart's own; the horizontal axis is shared.
    bottom.verticalPosition = 1 - s.bottomScrollY;
    s.bottom.top = mainHeight + splitterHeight;
    s.bottom.Resize(width(), std::max(height() - s.bottom.top, 1));
    // Both plots begin and end at the same pixels.
    const auto [mainLeft, mainRight] = s.main.ScaleRoom();
    const auto [bottomLeft, bottomRight] = s.bottom.ScaleRoom();
    // If the main chart needs 42 pixels on the left and the bottom one 84, both get 84.
    s.main.leftRoom = s.bottom.leftRoom = std::max(mainLeft, bottomLeft);
    s.main.rightRoom = s.bottom.rightRoom = std::max(mainRight, bottomRight);
  } else {
    s.main.leftRoom = s.main.rightRoom = 0;
    // The cursor must not stay in a chart that is no longer shown.
    s.tracked = &s.main;
  }
  s.main.Repaint(host.TestSelCUR, devicePixelRatioF());
  // The main chart got the scales in AimMainChart; the bottom one has to take them over first.
  if (two) Scaled(s.bottom).Repaint(host.TestSelCUR, devicePixelRatioF());
  s.dirty = false;
  // Handlers run while the paint is still going on; paintEvent turns away a paint that they set
  // off.
  Q_EMIT Drawn();
}

void QVView41::paintEvent(QPaintEvent* event) {
  State& s = *state;
  if (s.painting) {
    qCDebug(trace, "semaforo");
    return;
  }
  // Taken back however the function is left.
  const QScopedValueRollback guard(s.painting, true);
  if (!s.tick.isActive()) s.tick.start();
  // In device pixels, so a move to a screen with another scaling renders anew as well.
  const QSize size = (QSizeF(this->size()) * devicePixelRatioF()).toSize();
  // A paint for the cursor covers a part of the widget and can do with the images already there.
  if (s.dirty || s.renderedSize != size || event->region() == QRegion(rect())) {
    s.renderedAt = platform::Now();
    RenderCharts();
    s.renderTime = platform::Now() - s.renderedAt;
    s.renderedSize = size;
    // The curves under the cursor may have changed. Without a pointer this asks for no further
    // update from inside the paint.
    TrackCursor(nullptr);
  }

  QPainter painter(this);
  const auto show = [&](ChartView& view) {
    painter.drawImage(QPoint(0, view.top), view.surface);
    painter.save();
    // Keeps the peaks of one chart out of the other and off the splitter.
    painter.setClipRect(0, view.top, width(), view.Height());
    painter.translate(0, view.top);
    Scaled(view).DrawPeaks(painter);
    painter.restore();
  };
  show(s.main);
  if (HasBottomChart()) {
    show(s.bottom);
    painter.fillRect(0, s.main.Height(), width(), splitterHeight, ToColor(splitterColour));
  }
  // Drawn last, to lie above both images.
  Scaled(*s.tracked).DrawCursor(painter, ReadoutFont());
}

QFont QVView41::ReadoutFont() const {
  QFont font = state->font;
  // QFontInfo gives pixels even for a font set in points, where the font itself would answer -1.
  font.setPixelSize(QFontInfo(font).pixelSize() * state->main.PixelFactor());
  return font;
}

// Moves the cursor to the pointer, or with null works it out again in the chart it was in.
void QVView41::TrackCursor(const QPoint* pointer) {
  State& s = *state;
  if (pointer) s.tracked = &ChartAt(pointer->y());
  Scaled(*s.tracked).TrackCursor(pointer);
  const QRegion region = s.tracked->CursorRegion(ReadoutFont());
  // The old region is painted too, else the former cursor would stay on the screen.
  if (pointer) update(region + s.cursorRegion);
  s.cursorRegion = region;
}

// Keeps the selected and the compared test apart, and both among the visible ones.
void QVView41::ReconcileComparison() {
  EngineOptions& host = core->options;
  const int count = static_cast<int>(core->stored.size());
  if (!host.TestComparison) return;
  // An index outside the stored tests, such as -1 for none, does not count as hidden.
  const auto isHidden = [&](int test) { return test >= 0 && test < count && !core->stored[test]->header.visible; };
  if (host.TestSelCUR < 0 && host.TestSelCUR2 >= 0) host.TestSelCUR = host.TestSelCUR2;
  if (host.TestSelCUR == host.TestSelCUR2 || isHidden(host.TestSelCUR2)) host.TestSelCUR2 = -1;
  if (host.TestSelCUR2 >= 0) return;
  // With three tests, the first selected and the second hidden, the search ends at index 2. If it
  // finds none, the comparison stays at -1.
  int other = 0;
  while (other < count && (isHidden(other) || other == host.TestSelCUR)) ++other;
  host.TestSelCUR2 = static_cast<int16_t>(other < count ? other : -1);
}

void QVView41::mouseMoveEvent(QMouseEvent* event) {
  State& s = *state;
  EngineOptions& host = core->options;
  if (host.running || host.BlockTracking) return;
  ReconcileComparison();
  const QPoint point = event->position().toPoint(), way = point - s.lastPoint;
  const bool left = event->buttons() & Qt::LeftButton;

  if (s.splitting) {
    s.splitter = std::clamp(s.splitter + way.y(), 10, std::max(height() - 20, 10));
    s.lastPoint = point;
    Redraw();
    return;
  }
  // The pointer can grab 9 rows, more than the 5 painted; mousePressEvent uses the same bounds.
  const bool onSplitter = s.splitter > 0 && point.y() > s.splitter && point.y() < s.splitter + 10;
  if (onSplitter) {
    setCursor(Qt::SplitVCursor);
  } else if (cursor().shape() == Qt::SplitVCursor) {
    unsetCursor();
  }
  // The first move after a press just sets the starting point, so that the chart does not jump.
  if (left && !s.dragging) {
    s.dragging = true;
    s.lastPoint = point;
    return;
  }

  TrackCursor(&point);
  // With Shift or Ctrl held the chart scrolls without a button.
  const bool scrolls = event->buttons() || event->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier);
  if (scrolls && !host.BlockScroll) {
    ChartView& view = *s.tracked;
    // The scroll is a share of the axis, so over time it may go back one unit before the start.
    const float lowest = host.Mode == GM_MODE_TIME && view.XSpan() > 0 ? -1 / view.XSpan() : 0;
    // Dragging 80 pixels to the right on a plot 800 wide at zoom 2 lowers the scroll by 0.05, so
    // the curve follows the hand.
    s.scrollX = std::clamp(s.scrollX - way.x() / (std::max(view.PlotWidth(), 1) * view.options.zoomX), lowest, 1.0f);
    // Each chart scrolls vertically for itself, while scrollX moves both.
    float& vertical = &view == &s.bottom ? s.bottomScrollY : s.scrollY;
    vertical -= way.y() / (std::max(view.Height(), 1) * std::max(view.options.verticalFill, 0.1f));
    s.scrollY = std::clamp(s.scrollY, -1.0f, 1.0f);
    s.bottomScrollY = std::clamp(s.bottomScrollY, -1.0f, 1.0f);
    Redraw();
  }
  s.lastPoint = point;
  Q_EMIT MouseMove(platform::ButtonBits(event->buttons()), platform::ShiftBits(event->modifiers()), point.x(),
                   point.y());
}

void QVView41::mousePressEvent(QMouseEvent* event) {
  State& s = *state;
  const QPoint point = event->position().toPoint();
  if (event->button() == Qt::LeftButton) {
    s.dragging = false;
    // The press point stays for telling a click from a drag; the last point moves along with the
    // mouse.
    s.pressPoint = s.lastPoint = point;
    s.splitting = s.splitter > 0 && point.y() > s.splitter && point.y() < s.splitter + 10;
  }
  Q_EMIT MouseDown(platform::ButtonBits(event->button()), platform::ShiftBits(event->modifiers()), point.x(),
                   point.y());
}

void QVView41::mouseReleaseEvent(QMouseEvent* event) {
  State& s = *state;
  const QPoint point = event->position().toPoint();
  if (event->button() == Qt::LeftButton) {
    const bool click = (point - s.pressPoint).manhattanLength() <= clickReach && !s.splitting;
    if (click && !core->options.running && !core->options.BlockTracking) Scaled(ChartAt(point.y())).SelectAt(point);
    // A button released without a move in between also gets its redraw, even if the pointer is no
    // click away from the press.
    if (click || !s.dragging) Redraw();
    s.dragging = s.splitting = false;
  }
  Q_EMIT MouseUp(platform::ButtonBits(event->button()), platform::ShiftBits(event->modifiers()), point.x(), point.y());
}

void QVView41::mouseDoubleClickEvent(QMouseEvent*) {
  Q_EMIT DblClick();
}

void QVView41::wheelEvent(QWheelEvent* event) {
  const int turn = event->angleDelta().y();  // 0 when it turns sideways
  // Turning up makes the chart smaller by a factor of 0.8, turning down larger by 1.2.
  if (turn != 0 && !core->options.BlockScroll) Zoom(turn > 0 ? 0.8f : 1.2f, event->position());
  event->ignore();
}

// What lies under the pointer stays there, as long as the chart stays filled when it gets smaller.
void QVView41::Zoom(float factor, QPointF point) {
  State& s = *state;
  const ChartOptions& chart = s.main.options;
  // A copy, because the call below changes the options that chart refers to.
  const ChartOptions before = chart;
  zoomX(before.zoomX * factor);
  if (chart.zoomX <= 1) return;
  const bool smaller = factor < 1;

  const double place = std::clamp((point.x() - s.main.PlotLeft()) / std::max(s.main.PlotWidth() - 15, 1), 0.0, 1.0);
  // The plot shows 1 / zoomX of the axis. Going from 2 to 2.4 with the pointer in the middle moves
  // the left edge by 0.5 * (0.5 - 0.417), about 0.042.
  const double left = s.scrollX + place * (1 / before.zoomX - 1 / chart.zoomX);
  // When it gets smaller, the left edge stops where the end of the axis meets the right side: at
  // zoom 2 that is 0.5.
  s.scrollX = std::clamp(static_cast<float>(left), std::min(s.scrollX, 0.0f), smaller ? 1 - 1 / chart.zoomX : 1.0f);

  const double unscrolled = s.main.ZeroLine(), zero = unscrolled * (1 - s.scrollY);
  // The vertical scroll is the main chart's, so a pointer over the bottom chart leaves it alone. A
  // zero line at 0 could not be divided by.
  if (unscrolled <= 0 || &ChartAt(static_cast<int>(point.y())) != &s.main) return;
  // With the pointer at 100, the zero line at 400 and a growth of 1.2, the line moves to 460;
  // unscrolled at 400, that is a scroll of -0.15.
  const double newZero = point.y() + (zero - point.y()) * chart.zoomY / before.zoomY;
  const auto scroll = static_cast<float>(1 - newZero / unscrolled);
  s.scrollY = smaller ? std::clamp(scroll, 1 - chart.zoomY, 0.0f) : std::clamp(scroll, -1.0f, 1.0f);
}

void QVView41::keyPressEvent(QKeyEvent* event) {
  int key = platform::KeyCode(*event);
  Q_EMIT KeyDown(key, platform::ShiftBits(event->modifiers()));
  // A key that is 0 after the signal is not passed on to the base class.
  if (key != 0) QWidget::keyPressEvent(event);
}

}  // namespace engine
