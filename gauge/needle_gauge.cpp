/*
 * Draws a round dial whose values are shown by needles or by arcs along the scale. DrawFace comes
 * first: it runs Layout, which sets the measures that all else relies on, paints the fixed parts,
 * and prepares an overlay of what must lie above the hands. TakeValues then turns the current
 * values into angles, keeps them as hands, and answers the area that changed. DrawValue paints
 * those kept hands, the overlay and the number, and reads no new values. Hands are painted only
 * inside the area that HandArea gives, so that area and the drawing have to agree.
 */
#include "gauge/needle_gauge.h"

#include <QFontMetricsF>
#include <cmath>

#include "gauge/colour.h"

namespace gauge {

static constexpr double kSweep = 5.6548667;        // 324 degrees
static constexpr double kLastAngle = 6.021386;     // 345 degrees: beyond it the end would run into the start
static constexpr double kPlainArcEnd = 5.7595865;  // 330 degrees

// Angle 0 points straight down and angles grow clockwise, as y runs downwards on the screen: a
// quarter turn points left, a half turn up.
QPointF NeedleGauge::At(double angle, double distance) const {
  return centre + QPointF(-std::sin(angle), std::cos(angle)) * distance;
}

void NeedleGauge::Layout() {
  RepairRange();
  isTwoSided = config.m_min < 0 && !isPlain;
  // Zero stands at the top of a two-sided scale, so both sides get the room of the longer one.
  const float range = isTwoSided ? 2 * std::max(config.m_max, -config.m_min) : config.m_max - config.m_min;
  scale = ChooseScaleStep(range, isPlain);
  // At least one division, because the sweep is divided by it. A range of 100 with a step of 10
  // gives 10 divisions of 32.4 degrees.
  divisions = std::max(CountSteps(range, scale.step), 1);
  anglePerStep = kSweep / divisions;

  const bool isShort = mask & GMASK_SHORT_NEEDLE;
  radius = std::min(width, height) * 0.5;
  centre = QPointF(width * 0.5, height * 0.5);
  markRadius = radius * 0.96;
  // At radius 100 a ring is 2 pixels wide. From 150 to 600 it stays at 3, and beyond that it grows
  // with half a percent of the radius.
  ringWidth = std::max(radius * 0.005, std::min(radius * 0.02, 3.0));  // the scale begins inside the rim
  needleUnit = std::max(radius * (antiAliasing ? 0.02 : 0.005), 1.0);
  labelHeight = int(radius) / (isShort ? 9 : 7);

  const int windowWidth = int(radius * 0.625), windowHeight = int(radius * 0.2631579);
  // The window is centred for a short needle; otherwise its lower edge lies half a radius below
  // the centre. With radius and centre at 100 it is 26 high and spans 124 to 150.
  const int top = isShort ? int(centre.y()) - windowHeight / 2 : int(centre.y() + radius / 2) - windowHeight;
  number.Place(*this, QRect(int(centre.x()) - windowWidth / 2, top, windowWidth, windowHeight));
}

double NeedleGauge::ScaleAngle(float raw, int slot) const {
  const float range = config.m_max - config.m_min;
  float value = Display(raw, slot);
  // A value that is no number goes to zero or to the minimum, since std::clamp would pass it on
  // and spoil the angle.
  if (!std::isfinite(value)) value = isTwoSided ? 0 : config.m_min;
  // A hand may overshoot the scale by 2 percent of the range, so that a value outside can be told
  // from one at the end.
  value = std::clamp(value, config.m_min - 0.02f * range, config.m_max + 0.02f * range);
  const double angle = Origin() + (isTwoSided ? value : value - config.m_min) / scale.step * anglePerStep;
  // The overshoot can still be too much for a two-sided scale: from -100 to 100 with a step of 20,
  // a value of 104 would stand at 348.5 degrees and is held at 345. The lower bound mirrors this
  // at 15 degrees.
  return std::clamp(angle, isTwoSided ? 2 * M_PI - kLastAngle : -kLastAngle, kLastAngle);
}

void NeedleGauge::DrawFace(QPainter& painter) {
  // Must come first: the range, size or mask may have changed, and every later step uses the
  // measures derived from them.
  Layout();
  painter.setRenderHint(QPainter::Antialiasing, antiAliasing);
  // The disc ends beneath the inner ring, which hides its edge: at radius 100 the disc reaches 97
  // and the ring covers 96 to 99.
  DrawDisc(painter, radius - 1.5 * ringWidth);
  DrawRim(painter, radius);

  const bool isShort = mask & GMASK_SHORT_NEEDLE;
  const bool isScaleAbove = mask & (GMASK_ARC | GMASK_SHORT_NEEDLE);
  if (!isScaleAbove) DrawScale(painter);
  if (isShort) DrawRim(painter, radius / 2);
  DrawTexts(painter);

  const double pixels = painter.device()->devicePixelRatioF();
  // Made in device pixels but drawn in the same coordinates as the face. It holds colours as they
  // are now, so a warning that changes them needs a new face.
  overlay = QImage(QSize(width, height) * pixels, QImage::Format_ARGB32_Premultiplied);
  overlay.setDevicePixelRatio(pixels);
  overlay.fill(Qt::transparent);
  QPainter over(&overlay);
  over.setRenderHint(QPainter::Antialiasing, antiAliasing);
  // Arcs and short needles run across the scale, which therefore goes into the overlay to stay
  // readable. A long needle passes under the hub instead.
  if (isScaleAbove) {
    DrawScale(over);
  } else {
    DrawHub(over);
  }
  if (!isShort) number.DrawBackground(over, *this);
}

// Two rings, the outer one lit from the upper left, the inner one reversed.
void NeedleGauge::DrawRim(QPainter& painter, double outer) const {
  const uint32_t bright = Colour(IDC_BRIGHT_COL), shadow = Colour(IDC_SHADOW);
  painter.setBrush(Qt::NoBrush);
  // The inner ring comes first, because the outer one has to cover the strip where they overlap.
  for (const bool isInner : {true, false}) {
    QConicalGradient light(centre, 0);
    for (int stop = 0; stop <= 25; ++stop) {
      const double degree = std::clamp(stop * 15 - 7.5, 0.0, 360.0);  // not where two quarters meet
      const double turn = degree * M_PI / 180, rise = std::abs(std::sin(turn)) / 2;
      const double diagonal = std::abs(std::sin(turn) * std::cos(turn)) / 2, side = isInner ? 0.4 - rise : rise;
      // Qt counts these angles counter-clockwise from the right. For the outer ring, 127.5 degrees
      // at the upper left gives 0.75 + 0.24 = 0.99, almost the bright colour; 307.5 at the lower
      // right gives 0.4 - 0.24 = 0.16, near the shadow.
      double t = degree < 90    ? side + 0.4
                 : degree < 180 ? diagonal + 0.75
                 : degree < 270 ? 0.75 - side
                                : 0.4 - diagonal;
      if (isInner && (degree > 270 || (degree > 90 && degree < 180))) t = 1.2 - t;
      light.setColorAt(degree / 360, ToQColor(BlendColour(shadow, bright, t)));
    }
    // The inner ring reaches under the outer one, so that no gap shines through.
    const double from = outer - ringWidth * (isInner ? 2 : 1), to = outer - ringWidth * (isInner ? 0.5 : 0);
    // A pen spreads evenly to both sides of its line, so the circle runs midway between the two
    // edges.
    painter.setPen(QPen(QBrush(light), to - from));
    painter.drawEllipse(centre, (from + to) / 2, (from + to) / 2);
  }
}

void NeedleGauge::DrawDisc(QPainter& painter, double disc) const {
  const uint32_t rim = Colour(IDC_BG_CONTROL), middle = Colour(IDC_BG_CONTROL2);
  painter.setPen(Qt::NoPen);
  if (mask & GMASK_SPHERE) {
    QRadialGradient sphere(centre, disc);
    // The square makes the colour change slowly in the middle and fast at the edge: halfway out,
    // three quarters of the middle colour are left. Steps of 0.125 are exact in binary, so the
    // loop does reach 1.
    for (double r = 0; r <= 1; r += 0.125) sphere.setColorAt(r, ToQColor(BlendColour(rim, middle, 1 - r * r)));
    painter.setBrush(sphere);
  } else {
    QLinearGradient fall(centre - QPointF(0, disc), centre + QPointF(0, disc));
    fall.setColorAt(0, ToQColor(middle));
    fall.setColorAt(1, ToQColor(rim));
    painter.setBrush(fall);
  }
  painter.drawEllipse(centre, disc, disc);
}

void NeedleGauge::DrawScale(QPainter& painter) const {
  const QColor colour = ToQColor(Colour(IDC_TEXT));
  painter.setFont(GaugeFont(*this, labelHeight));
  const QFontMetricsF metrics(painter.font(), painter.device());
  const double digitHeight = metrics.capHeight();

  // Draws the marks from `first` to `last`, clockwise for direction 1 and the other way for -1.
  // Small lines fill the gap after a mark, so the last mark gets none.
  const auto drawSide = [&](int first, int last, int direction) {
    for (int mark = first; mark <= last; ++mark) {
      const double angle = Origin() + direction * mark * anglePerStep;
      painter.setPen(QPen(colour, 2, Qt::SolidLine, Qt::FlatCap));
      painter.drawLine(At(angle, markRadius), At(angle, markRadius * 0.9));
      if ((mask & GMASK_LITTLE_LINES) && !isPlain && mark < last) {
        painter.setPen(QPen(colour, 1.2, Qt::SolidLine, Qt::FlatCap));
        for (const double part : {0.2, 0.4, 0.6, 0.8}) {
          const double minor = angle + direction * part * anglePerStep;
          painter.drawLine(At(minor, markRadius), At(minor, markRadius * 0.963));
        }
      }
      const double start = isTwoSided ? 0 : config.m_min;
      const QString label = ScaleLabel((start + direction * mark * double(scale.step)) / scale.divisor);
      const QPointF place = At(angle, markRadius * 0.75);
      painter.setPen(colour);
      // The point given to drawText is the left end of the baseline; half the width and half the
      // height of a capital centre the label on its place.
      painter.drawText(place + QPointF(-metrics.horizontalAdvance(label) / 2, digitHeight / 2), label);
    }
  };
  if (isTwoSided) {
    drawSide(0, std::min(divisions / 2, CountSteps(config.m_max, scale.step)), 1);
    // Starts at 1 because the other side has already drawn zero. From -20 to 100 with a step of
    // 20, the right side gets marks 0 to 5 and this one just -20.
    drawSide(1, std::min(divisions / 2, CountSteps(-config.m_min, scale.step)), -1);
  } else {
    drawSide(0, divisions, 1);
  }
}

void NeedleGauge::DrawTexts(QPainter& painter) const {
  const bool isShort = mask & GMASK_SHORT_NEEDLE;
  QString units = config.m_units;
  // The labels were divided by this factor, so the units have to name it: a divisor of 1000 adds "
  // x1000".
  if (scale.divisor > 1 && scale.divisor < 1000000) units += " x" + QString::number(int(scale.divisor));

  painter.setFont(GaugeFont(*this, labelHeight));
  painter.setPen(ToQColor(Colour(IDC_TEXT)));
  const double line = QFontMetricsF(painter.font(), painter.device()).height();
  const double room = radius * (isShort ? 0.64 : 1.1);
  DrawText(painter, centre + QPointF(0, isShort ? radius / 5 : -radius / 2), Qt::AlignHCenter, units, room);

  QString caption = config.m_caption, rest;
  const int space = int(caption.indexOf(' '));
  // The caption is split at its first space if at least three characters follow: "Oil temp" takes
  // two lines, "Oil A" stays on one.
  if (isShort && space > 0 && space <= caption.size() - 4) {
    rest = caption.mid(space + 1);
    caption.truncate(space);
  }
  const QPointF top = centre + QPointF(0, line - radius / 2);
  DrawText(painter, top, Qt::AlignHCenter, caption, room);
  DrawText(painter, top + QPointF(0, line), Qt::AlignHCenter, rest, room);
}

QRect NeedleGauge::TakeValues() {
  const auto hand = [this](float raw, uint32_t colour, int slot = 0) {
    return Hand{true, ScaleAngle(raw, slot), colour};
  };
  QRectF changed = number.TakeValue(*this, 0) ? QRectF(number.Area()) : QRectF();
  // Has to be asked before the hands move, to notice below that their order has changed.
  const bool wasSecondAbove = IsSecondAbove();
  changed |= Change(second, active && slots[1].key > 0 ? hand(slots[1].value, 0xFF00FF, 1) : Hand{});
  // Without a valid value a grey needle hangs straight down.
  const Hand atRest{true, mask & GMASK_ARC ? Origin() : 0, 0x606060};  // an arc is empty then
  changed |= Change(main, active ? hand(slots[0].value, Colour(IDC_NEEDLE)) : atRest);

  // When the arcs swap places, the stretch they share changes colour although neither end may have
  // moved there, so both are repainted whole.
  if (IsSecondAbove() != wasSecondAbove) changed |= HandArea(main) | HandArea(second);

  const bool hasPeak = active && config.m_maxPeak > 0 && !(mask & GMASK_ARC);
  // Takes the highlight colour directly, so a warning does not recolour the peak.
  const Hand newPeak = hasPeak ? hand(config.m_maxPeak, isPlain ? 0x00FF00 : GetColourSlot(IDC_HIGHLIGHT)) : Hand{};
  if (newPeak != peak) {
    changed |= PeakArea(peak) | PeakArea(newPeak);
    peak = newPeak;
  }
  return changed.toAlignedRect();
}

// Takes over the next place of a hand, unless the eye could not tell it from the last.
QRectF NeedleGauge::Change(Hand& drawn, const Hand& next) const {
  const bool looksSame = drawn.isShown == next.isShown && drawn.colour == next.colour;
  // Compares the movement at the rim in pixels: at radius 100, less than 0.0005 radians is
  // ignored. The old place is then kept, so tiny steps add up until they show instead of getting
  // lost.
  if (looksSame && std::abs(drawn.angle - next.angle) * radius < 0.05) return {};
  QRectF changed;
  if (looksSame && (mask & GMASK_ARC)) {
    // An arc that grows or shrinks differs only between its old and new end; a needle must be
    // wiped from its old place as well.
    changed = ArcArea(drawn.angle, next.angle).adjusted(-3, -3, 3, 3);
  } else {
    changed = HandArea(drawn) | HandArea(next);
  }
  drawn = next;
  return changed;
}

// Bounds all that DrawNeedle may paint for this hand, with a margin for smooth edges. A change to
// a needle's length or width there needs the same change here, or the hand is cut off and leaves
// traces when it moves. A hidden hand has an empty area and so is not drawn.
QRectF NeedleGauge::HandArea(const Hand& hand) const {
  if (!hand.isShown) return {};
  if (mask & GMASK_ARC) return ArcArea(Origin(), hand.angle).adjusted(-3, -3, 3, 3);
  const bool isShort = mask & GMASK_SHORT_NEEDLE;
  const QPointF side = At(hand.angle + M_PI_2, isShort ? needleUnit : radius * 0.06) - centre;
  const QPointF start = At(hand.angle, isShort ? radius * 0.5 : 0), tip = At(hand.angle, radius * 0.9);
  const QPolygonF outline{start + side, start - side, tip + (isShort ? side : QPointF()),
                          tip - (isShort ? side : QPointF())};
  return outline.boundingRect().adjusted(-1, -1, 1, 1);
}

QRectF NeedleGauge::PeakArea(const Hand& hand) const {
  if (!hand.isShown) return {};
  // Must hold the whole mark of DrawPeak: at radius 100 this reaches 9 pixels to each side, while
  // the mark extends about 5 inwards and 4.5 sideways.
  const double size = radius * 0.04 + 5;
  return QRectF(At(hand.angle, radius * 0.95) - QPointF(size, size), QSizeF(2 * size, 2 * size));
}

// Paints from the bottom up: peak, lower hand, upper hand, overlay, number. The overlay has to
// follow the hands, and the number has to follow the overlay, which can contain its background.
void NeedleGauge::DrawValue(QPainter& painter, const QRect& area) {
  painter.setRenderHint(QPainter::Antialiasing);
  if (PeakArea(peak).intersects(area)) DrawPeak(painter);
  DrawNeedle(painter, IsSecondAbove() ? main : second, area);
  DrawNeedle(painter, IsSecondAbove() ? second : main, area);
  painter.drawImage(QPointF(0, 0), overlay);
  if (number.Area().intersects(area)) number.Draw(painter);
}

// Of two arcs the shorter one lies on the longer.
bool NeedleGauge::IsSecondAbove() const {
  return (mask & GMASK_ARC) && second.isShown && std::abs(second.angle - Origin()) < std::abs(main.angle - Origin());
}

void NeedleGauge::DrawNeedle(QPainter& painter, const Hand& hand, const QRect& area) const {
  const QRect place = HandArea(hand).toAlignedRect() & area;
  if (mask & GMASK_ARC) {
    DrawArc(painter, hand, place);
  } else if (mask & GMASK_SHORT_NEEDLE) {
    // A short needle starts two units outside the inner rim and keeps its width; the long one
    // below starts at the centre and tapers to a point.
    DrawBar(painter, hand, place, radius * 0.5 + 2 * needleUnit, needleUnit, needleUnit);
  } else {
    DrawBar(painter, hand, place, 0, radius * 0.06, 0);
  }
}

// A straight needle that begins `from` pixels from the centre; half as wide as given there and at its tip.
void NeedleGauge::DrawBar(QPainter& painter, const Hand& hand, const QRect& place, double from, double widthThere,
                          double widthAtTip) const {
  const float x0 = float(centre.x()), y0 = float(centre.y());
  const float sine = float(std::sin(hand.angle)), cosine = float(std::cos(hand.angle));
  const float start = float(from), tip = float(radius * 0.9);
  const float width = float(widthThere), taper = float(widthThere - widthAtTip) / (tip - start);
  // Its two faces catch the light from the upper left.
  const float tilt = -0.2f * (sine + cosine);
  const auto reach = [=](float y) {
    // Where the needle's axis crosses the row, and how far its width extends along the row. A
    // level needle has a cosine near zero; if the division gives no finite number, the whole row
    // is tried. Too wide a range costs time but no correctness, as the shade decides for each
    // pixel.
    const float middle = x0 - (y - y0) * sine / cosine, half = (width + 1) / std::abs(cosine);
    return std::isfinite(middle + half) ? std::pair(middle - half, middle + half) : std::pair(0.0f, 2 * x0);
  };
  PaintPixels(painter, place, reach, [=, colour = hand.colour](float x, float y, float pixels) {
    // Turns the point into the needle's own directions: distance from the centre towards the tip,
    // and distance from the axis. For a needle pointing down these are y - y0 and x - x0.
    const float along = (y - y0) * cosine - (x - x0) * sine, across = (x - x0) * cosine + (y - y0) * sine;
    // The half width left at this height, less the distance from the axis; negative outside. At
    // radius 100 the long needle is 6 wide at the centre and 3 halfway to its tip.
    const float side = width - taper * (along - start) - std::abs(across);
    if (side * pixels <= -0.5f) return QRgb(0);
    const float inside =
        Coverage(side * pixels) * Coverage((along - start) * pixels) * Coverage((tip - along) * pixels);
    return Ink(colour, inside, 1.1f + tilt * (2 * Coverage(across * pixels) - 1));
  });
}

// A band along the scale, from its origin to the value.
void NeedleGauge::DrawArc(QPainter& painter, const Hand& hand, const QRect& place) const {
  const float x0 = float(centre.x()), y0 = float(centre.y());
  const float inner = float(markRadius * 0.9), outer = float(markRadius);
  const double end = isPlain ? std::clamp(hand.angle, 1 / markRadius, kPlainArcEnd) : hand.angle;  // a line at least
  // Sorted because on a two-sided scale a negative value lies before the origin.
  const float from = float(std::min(Origin(), end)), to = float(std::max(Origin(), end));
  PaintPixels(painter, place, [=, colour = hand.colour](float x, float y, float pixels) {
    const float distance = std::hypot(x - x0, y - y0);
    const float inside = Coverage((distance - inner) * pixels) * Coverage((outer - distance) * pixels);
    if (inside <= 0) return QRgb(0);
    // The reverse of At: 0 is straight down, clockwise positive. The half that atan2 reports as
    // negative is moved up to give angles from 0 to a full turn.
    float angle = std::atan2(x0 - x, y - y0);
    if (angle < 0) angle += float(2 * M_PI);
    return Ink(colour,
               inside * Coverage((angle - from) * distance * pixels) * Coverage((to - angle) * distance * pixels));
  });
}

void NeedleGauge::DrawHub(QPainter& painter) const {
  // Wide enough to cover the start of the long needle: at radius 100 it reaches 11 pixels, the
  // needle 6 to each side.
  const double hub = radius * 0.1 + 1;
  QLinearGradient dome(centre - QPointF(hub, hub), centre + QPointF(hub, hub));
  dome.setColorAt(0, ToQColor(ScaleColour(Colour(IDC_NEEDLE), 0.75)));
  dome.setColorAt(1, ToQColor(ScaleColour(Colour(IDC_NEEDLE), 0.3)));
  painter.setPen(Qt::NoPen);
  painter.setBrush(dome);
  painter.drawEllipse(centre, hub, hub);
}

// The area of the arc between two angles.
QRectF NeedleGauge::ArcArea(double from, double to) const {
  QRectF area;
  // At least one step, so the division below is sound. Points lie at most 0.2 radians apart; the
  // curve bulges beyond them by about half a pixel at radius 100, which the callers' margin of 3
  // takes in.
  const int steps = 1 + int(std::abs(to - from) / 0.2);
  for (int step = 0; step <= steps; ++step) {
    const double angle = from + (to - from) * step / steps;
    // The size of one pixel matters, because Qt leaves a rectangle without width and height out of
    // a union.
    area |= QRectF(At(angle, markRadius * 0.9), QSizeF(1, 1)) | QRectF(At(angle, markRadius), QSizeF(1, 1));
  }
  return area;
}

// A mark at the outer end of the scale that points outwards; on a plain dial, inwards.
void NeedleGauge::DrawPeak(QPainter& painter) const {
  // The half width is an angle: at radius 100 the mark is 6 long and 4.5 pixels wide to each side.
  const double tip = radius * 0.9576, length = std::max(radius * 0.04, 6.0), halfWidth = length / tip * 0.75;
  const double point = isPlain ? tip - length : tip, base = isPlain ? tip : tip - length;
  const QPointF mark[] = {At(peak.angle - halfWidth, base), At(peak.angle, point), At(peak.angle + halfWidth, base)};
  painter.setPen(QPen(QColor(0, 0, 0, 160), 1));
  painter.setBrush(ToQColor(peak.colour));
  painter.drawPolygon(mark, 3);
}

void NeedleGauge::DrawHighlight(QPainter& painter) const {
  painter.setPen(QPen(ToQColor(GetColourSlot(IDC_HIGHLIGHT)), 3));
  painter.setBrush(Qt::NoBrush);
  // The pen covers 3.5 to 0.5 pixels inside the radius, so the ring is not cut off at the edge of
  // the gauge.
  painter.drawEllipse(centre, radius - 2, radius - 2);
}

}  // namespace gauge
