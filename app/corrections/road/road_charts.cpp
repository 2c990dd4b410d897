/*
 * Computes the torque and power that the road demands at each roller speed and charts them, and
 * draws the loaded drive cycle in two ways: whole, with a curve for each gear, and as a band that
 * scrolls past the present moment. Both cycle views read the shared LoadedCycle. The preview keeps
 * points of its own and must be drawn anew after the cycle or its unit changes, while the live
 * trace looks the cycle up at each repaint. There, Show stores time, speed and the lowest speed in
 * view, and painting derives its pixels from these.
 */
#include "app/corrections/road/road_charts.h"

#include <QPainter>
#include <cmath>
#include <map>

#include "app/config/config.h"
#include "app/services/services.h"
#include "shared/rec_ctrl.h"

namespace app {

using namespace platform;
using namespace shared;

// --- Road load -------------------------------------------------------------------------------------------------------

static double RoadRollerRadius() {
  // The diameter is in millimetres and the radius in metres: 318 gives 0.159. The minimum of 1
  // keeps the radius above zero, as the force axis divides by it.
  return std::max(MainRollerDiameter(), 1.f) / 2000.0;
}

double RollerSurfaceSpeed(double rpm) {
  return rpm / 60 * 2 * RoadRollerRadius() * 3.1416;
}

// The polynomial gives a force in newtons at the roller's surface, and the radius makes it a
// torque. With C = 0.4, B = 0 and A = 100 at 20 m/s, the force is 260 N, which is 41.3 N*m at a
// radius of 0.159 m.
double RoadLoadTorque(double rpm) {
  const double v = RollerSurfaceSpeed(rpm);
  return (RecCtrl(CTRL_road_C) * v * v + RecCtrl(CTRL_road_B) * v + RecCtrl(CTRL_road_A)) * RoadRollerRadius();
}

void DrawRoadLoadChart(Plot* chart) {
  // The limits give at least two points for a curve and at most 401.
  const int maxRpm = std::clamp(Config.max_roller, 250, 100'000);
  Plot::Curve torque{.colour = colours::selected, .style = Plot::Dots, .name = LangText(texts::Torque)};
  Plot::Curve power{.colour = colours::warning, .style = Plot::Dots, .name = LangText(texts::Power), .onRight = true};
  for (int rpm = 0; rpm <= maxRpm; rpm += 250) {
    torque.points << QPointF(rpm, RoadLoadTorque(rpm));
    power.points << QPointF(rpm, rpm / 60.0 * 2 * 3.1415 * RoadLoadTorque(rpm) / 1000);
  }
  // With a radius of 0.159 m, 1000 RPM is labelled 1000 and below it 16.7 / 59; the km/h are
  // rounded down.
  chart->xAxis = {.title = LangText(texts::Rpm) + " / m/s / km/h", .to = double(maxRpm), .label = [](double rpm) {
                    const double v = RollerSurfaceSpeed(rpm);
                    return PlainNumber(rpm) + '\n' + NumberOrDash(v, 1) + " / " + PlainNumber(std::floor(3.6 * v));
                  }};
  // The curve is plotted as torque, and dividing by the radius gives the force back: 50 N*m at
  // 0.159 m reads 314 / 50.
  chart->yAxis = {.title = "N / N*m", .to = 1, .colour = torque.colour, .label = [](double newtonMetres) {
                    return PlainNumber(std::floor(newtonMetres / RoadRollerRadius())) + " / " +
                           PlainNumber(newtonMetres);
                  }};
  chart->rightAxis = {.title = LangText(texts::Kilowatt), .to = 1, .colour = power.colour};
  chart->Show({torque, power});
}

// --- Preview ---------------------------------------------------------------------------------------------------------

void CyclePreview::DrawCyclePreview() {
  constexpr int gearColours[] = {0, 0xFF0000, 0xA08000, 0xA0C000, 0x80FF00, 0xC0F0, 0x80FF};
  constexpr float mostSpeed = 500;
  std::map<int, Curve> gears;
  gearChanges.clear();
  QPointF from;
  for (const RoadCycleRow& row : LoadedCycle.RoadCycleTable) {
    if (row.Duration == 0) break;
    // Each row starts where the one before ended, the first at the origin; the row's own start
    // speed is not used here.
    const QPointF to(from.x() + row.Duration, std::min(row.EndSpeed, mostSpeed));
    QList<QPointF>& points = gears[row.Gear].points;
    // A gear that comes back continues its earlier curve. The missing point breaks the line, so
    // that in the order 1, 2, 1 the two stretches of gear 1 are not joined across gear 2.
    if (gearChanges.empty() || gearChanges.back().second != row.Gear) {
      gearChanges.emplace_back((from + to) / 2, row.Gear);
      if (!points.isEmpty()) points << QPointF(missingNumber, missingNumber);
      points << from;
    }
    points << to;
    from = to;
  }
  std::vector<Curve> all;
  for (auto& [gear, curve] : gears) {
    // Gears outside the table, negative ones included, are still drawn, but in colour 0 and
    // without a name.
    const bool hasColour = gear >= 0 && gear < int(std::size(gearColours));
    curve.colour = hasColour ? gearColours[gear] : 0;
    if (hasColour) curve.name = "Gear " + QString::number(gear);
    all.push_back(curve);
  }
  xAxis = {.title = "Sec", .to = LoadedCycle.CycleTotalTime};
  yAxis = {.title = MeasurementUnits.SpeedUnitText, .to = std::clamp(LoadedCycle.CycleMaxSpeed, 5.f, mostSpeed)};
  emptyText = "Open a cycle file";
  Show(std::move(all));
}

void CyclePreview::paintEvent(QPaintEvent* event) {
  Plot::paintEvent(event);
  if (gearChanges.empty()) return;
  QPainter painter(this);
  // The axes are linear, so the origin and the pixels of one unit are enough to place each number.
  const QPointF origin = PixelOf({0, 0}), unit = PixelOf({1, 1}) - origin;
  double freeFrom = 0;  // a long cycle has more changes than room for their numbers
  for (const auto& [at, gear] : gearChanges) {
    const QPointF pixel = origin + QPointF(at.x() * unit.x() - 12, at.y() * unit.y() - 6);
    if (pixel.x() < freeFrom) continue;
    painter.drawText(pixel, QString::number(gear));
    freeFrom = pixel.x() + fontMetrics().height();
  }
}

// --- Live trace ------------------------------------------------------------------------------------------------------

constexpr double NowX = 100, tracePixelsPerSecond = 200, traceSpeedsInView = 20;
constexpr int traceRightMargin = 44, traceBottomMargin = 24;

// The label's colour also serves for the dot, so UpdateSpeedLabel colours both. The widget may
// declare itself opaque because paintEvent fills its whole area first.
CycleTrace::CycleTrace() : lblSpeed(Label("lblSpeed", {}, "*", LiveValue, Fore{0x00FF00})) {
  lblSpeed->setParent(this);
  setAttribute(Qt::WA_OpaquePaintEvent);
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
  setMinimumSize(260, 150);
}

double CycleTrace::TraceWidth() const {
  return width() - traceRightMargin;
}

// The minimum of 20 keeps the limits in MarkY in order, 10 from either edge, and the divisor in
// Show above zero even in a tiny window.
double CycleTrace::TraceHeight() const {
  return std::max(height() - traceBottomMargin, 20);
}

// The present is fixed at pixel 100 and a second is 200 pixels wide, so half a second of the past
// stays visible and a point 2 s ahead lies at 500.
double CycleTrace::X(double time) const {
  return NowX + (time - now) * tracePixelsPerSecond;
}

double CycleTrace::Y(double speed) const {
  return TraceHeight() * (1 - (speed - SpeedWindowBase) / traceSpeedsInView);
}

// A speed outside the view keeps its mark 10 pixels inside the nearer edge; without a speed the
// mark rests in the middle.
double CycleTrace::MarkY() const {
  return std::isfinite(actualSpeed) ? std::clamp(Y(actualSpeed), 10.0, TraceHeight() - 10) : TraceHeight() / 2;
}

void CycleTrace::Restart() {
  now = SpeedWindowBase = 0;
}

void CycleTrace::Show(double time, double speed) {
  constexpr double fastestScroll = 2000;  // pixels per second
  // The most that the view may shift since the last call, in units of speed: after 20 ms at a
  // height of 400 pixels it is 2. It needs the old time, so now is updated further down.
  const double most = std::max(time - now, 0.0) * fastestScroll / TraceHeight() * traceSpeedsInView;
  const double target = LoadedCycle.At(time).target;
  // A band that is wider than the view is shown by its middle.
  const double reach = std::min<double>(LoadedCycle.CycleTolerance, 0.4 * traceSpeedsInView);
  // Moves the view no further than needed to keep the band between 1 and 18 above its base. For a
  // target of 50 and a tolerance of 2 the base may lie from 34 to 47: 30 moves to 34, while 40
  // stays. With a reach of at most 8 the lower limit cannot pass the upper one.
  const double wanted =
      std::clamp(SpeedWindowBase, target + reach - 0.9 * traceSpeedsInView, target - reach - 0.05 * traceSpeedsInView);
  SpeedWindowBase += std::clamp(std::max(wanted, 0.0) - SpeedWindowBase, -most, most);
  now = time;
  actualSpeed = speed;
  const int top = int(MarkY()) - lblSpeed->height() / 2;
  lblSpeed->setGeometry(0, std::max(top, 0), int(NowX) - 14, lblSpeed->sizeHint().height());
  update();
}

void CycleTrace::UpdateSpeedLabel(int colour) {
  lblSpeed->setText(NumberOrDash(actualSpeed, 1));
  if (ForeColour(lblSpeed) != colour) ForeColour(lblSpeed, colour);
}

void CycleTrace::DrawGrid(QPainter& painter) const {
  const QColor line = Colour(0x505050), ink = Colour(0xFFC0C0);
  const int right = int(TraceWidth()), bottom = int(TraceHeight()), ascent = fontMetrics().ascent();
  painter.setPen(ink);
  // Begins at the first multiple of 5 not below the base, 35 for a base of 31.2, and ends at the
  // upper edge.
  for (int speed = int(std::ceil(SpeedWindowBase / 5)) * 5; Y(speed) >= 0; speed += 5) {
    painter.fillRect(0, int(Y(speed)), right, 1, line);
    painter.drawText(right + 6, std::max(int(Y(speed)) + ascent / 2, ascent), QString::number(speed));
  }
  for (int second = int(now / 2) * 2; X(second) < right; second += 2) {
    painter.fillRect(int(X(second)), 0, 1, bottom, line);
    painter.drawText(int(X(second)), bottom + ascent + 3, QString::number(second));
  }
  painter.fillRect(int(NowX), 0, 1, bottom, ink);
}

void CycleTrace::DrawBand(QPainter& painter) const {
  const QColor pink = Colour(0xFF60FF);
  // Pixels grow downwards, so this difference is the positive height of the tolerance.
  const double half = Y(0) - Y(LoadedCycle.CycleTolerance);
  const double first = std::max(now - NowX / tracePixelsPerSecond, 0.0);
  const double last = now + (TraceWidth() - NowX) / tracePixelsPerSecond;
  const RoadCycle::Moment left = LoadedCycle.At(first);
  double start = left.CycleRowStart;
  for (int index = left.CycleRow; start < last && LoadedCycle.Row(index).Duration > 0; ++index) {
    const RoadCycleRow row = LoadedCycle.Row(index);
    const auto at = [&](double time) {
      return QPointF(X(time), Y(row.StartSpeed + (row.EndSpeed - row.StartSpeed) * (time - start) / row.Duration));
    };
    // The row is cut to the visible time while its slope still refers to the whole row: from 40 to
    // 60 in 10 s, the point after 5 s is at 50 even if the start has left the view.
    const QLineF target(at(std::max(start, first)), at(std::min(start + row.Duration, last)));
    painter.setPen(QPen(pink, 2));
    painter.drawLine(target.translated(0, -half));
    painter.drawLine(target.translated(0, half));
    painter.setPen(QPen(pink, 0, Qt::DashDotLine));
    painter.drawLine(target);
    // The number appears where the gear differs from that of the row before, and goes once that
    // change has left the view.
    if (index > 0 && start > first && row.Gear != LoadedCycle.Row(index - 1).Gear) {
      const QFont usual = painter.font();
      painter.setFont(QFont(usual.family(), 30));
      painter.drawText(QPointF(target.x1(), std::max(target.y1() - half - 8, 40.0)), QString::number(row.Gear));
      painter.setFont(usual);
    }
    start += row.Duration;
  }
}

void CycleTrace::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.fillRect(rect(), Qt::black);
  DrawGrid(painter);
  painter.setRenderHint(QPainter::Antialiasing);
  // Set after the grid, whose numbers lie in the margins, and before the band, which would
  // otherwise run into them.
  painter.setClipRect(QRectF(0, 0, TraceWidth(), TraceHeight()).toRect());
  DrawBand(painter);
  if (!std::isfinite(actualSpeed)) return;
  painter.setPen(Qt::NoPen);
  painter.setBrush(Colour(ForeColour(lblSpeed)));
  painter.drawEllipse(QPointF(NowX, MarkY()), 8, 8);
}

}  // namespace app
