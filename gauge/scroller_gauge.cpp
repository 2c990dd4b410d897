/*
 * Draws a strip chart from a ring of recorded samples. Record only stores a sample; TakeValues
 * moves the count of new samples from recorded to taken and reports the strip as changed;
 * DrawValue shifts the strip image by that many samples, draws them at its right and copies it to
 * the screen. DrawFace works out the layout and scale on which all of this rests and rebuilds the
 * strip from the history, so it has to come first and again after a change of size or range.
 */
#include "gauge/scroller_gauge.h"

#include <QFontMetricsF>
#include <cmath>
#include <cstring>

#include "gauge/colour.h"

namespace gauge {

static constexpr int kRightMargin = 20;  // room for half a time label right of the newest sample
static constexpr int kPlainRightMargin = 8;
static constexpr int kSamplesPerLine = 25;

ScrollerGauge::ScrollerGauge(ConfigT& config) : GaugeFace(config) {
  slots[0].graphColour = Colour(IDC_NEEDLE);
  slots[1].graphColour = 0xFF0000;
  for (int slot = 2; slot < kSlots; ++slot) slots[slot].graphColour = 0x00FF00;
}

double ScrollerGauge::Y(double value) const {
  const double rise = (value - config.m_min) * pixelScale;
  // A trace stays at least one pixel above the baseline and no higher than 4 pixels from the top.
  // A value that is not finite runs along the bottom.
  return baseline - std::clamp(std::isfinite(rise) ? rise : 0, 1.0, std::max(baseline - 4.0, 1.0));
}

const ScrollerGauge::Sample& ScrollerGauge::At(int age) const {
  // The added 2 * kHistory keeps the sum from going negative: with next at 0, age 0 gives 2999 %
  // 1500, the last place. Ages from count upwards are not valid samples.
  return history[(next - 1 - age + 2 * kHistory) % kHistory];
}

void ScrollerGauge::DrawFace(QPainter& painter) {
  font = GaugeFont(*this, std::max(8, height / 30));
  painter.setFont(font);
  const QFontMetricsF metrics(font, painter.device());
  const int textHeight = int(std::ceil(metrics.height()));
  const float top = std::max(config.m_max, config.m_current_max);
  plotLeft = int(metrics.horizontalAdvance(QString::number(top, 'f', 1) + ' ')) + 8;
  plotBottom = height - (slots[0].showNumber ? textHeight + 22 : 0);
  baseline = plotBottom - textHeight - 4;

  float range = config.m_current_max - config.m_min;
  // Written as a negation so that NaN is caught too, along with empty and reversed ranges.
  if (!(range > 0) || !std::isfinite(range)) {
    range = 1;
    autoRange = true;
  }
  pixelScale = (plotBottom - 40) / double(range);
  step = ChooseScaleStep(range, isPlain).step;
  marks = CountSteps(range, step);
  DrawPlot(painter);

  const QColor ink = ToQColor(Colour(IDC_TEXT));
  painter.setPen(ink);
  for (int mark = 0; mark <= marks; ++mark) {
    const double value = config.m_min + mark * double(step);
    DrawText(painter, QPointF(plotLeft - 5, Y(value) - metrics.height() / 2), Qt::AlignRight, ScaleLabel(value));
  }
  painter.drawLine(QPointF(plotLeft - 0.5, 4), QPointF(plotLeft - 0.5, baseline));
  if (slots[0].showNumber) DrawPanel(painter);

  // The strip starts anew, with all samples that fit.
  const double pixels = painter.device()->devicePixelRatioF();
  // A sample has to be a whole number of device pixels wide, since ScrollStrip can only move whole
  // columns. At a ratio of 1.25, two pixels are 2.5 device pixels, which round to 3, or 2.4 of
  // ours.
  pixelsPerSample = std::round(2 * pixels) / pixels;
  strip = QImage(StripArea().size() * pixels, QImage::Format_RGB32);
  strip.setDevicePixelRatio(pixels);
  QPainter plot(&strip);
  plot.setRenderHint(QPainter::Antialiasing);
  // DrawPlot works in the gauge's coordinates, so the strip's corner is moved to the origin.
  plot.translate(-StripArea().topLeft());
  DrawPlot(plot);
  plot.end();
  // Taken before any sample is drawn. One column is enough, as the plot looks the same in all of
  // them, and ScrollStrip fills the freed columns from it.
  blank = strip.copy(0, 0, 1, strip.height());
  // DrawSamples below draws the whole history, so samples still waiting must not be scrolled in a
  // second time.
  recorded = taken = 0;
  if (isPlain) count = tick = 0;  // it starts empty, with a time line
  DrawSamples(count);
}

QRect ScrollerGauge::StripArea() const {
  return {plotLeft, 4, std::max(width - 5 - plotLeft, 1), std::max(plotBottom - 8, 1)};
}

// The background of the traces, the same in every column.
void ScrollerGauge::DrawPlot(QPainter& painter) const {
  DrawBevelBox(painter, *this, QRectF(2, 2, width - 5, plotBottom - 4), Colour(IDC_BG_CONTROL), Colour(IDC_BG_CONTROL2),
               true);
  QColor faint = ToQColor(Colour(IDC_TEXT));
  faint.setAlphaF(0.3f);
  painter.setPen(QPen(faint, 1));
  for (int mark = 0; mark <= marks; ++mark) {
    // The half pixel puts a line of width 1 onto one row instead of across two.
    const double y = std::round(Y(config.m_min + mark * double(step))) + 0.5;
    painter.drawLine(QPointF(plotLeft - 1, y), QPointF(width - 4, y));
  }
}

void ScrollerGauge::DrawPanel(QPainter& painter) {
  const uint32_t background = Colour(IDC_BG_CONTROL);
  DrawBevelBox(painter, *this, QRectF(1, plotBottom + 2, width - 2, height - 4 - plotBottom), background,
               Colour(IDC_BG_CONTROL2), false);
  int x = 5;
  for (int slot = 0; slot < kSlots; ++slot) {
    if (!slots[slot].showNumber) continue;
    numbers[slot].Place(*this, QRect(QPoint(x, plotBottom + 4), QPoint(x + 94, height - 7)));
    numbers[slot].DrawBackground(painter, *this);
    if (slots[slot].key > 0) {  // tells whose trace it is
      painter.fillRect(QRectF(x + 4, plotBottom + 8, 4, height - plotBottom - 18), ToQColor(slots[slot].graphColour));
    }
    x += 110;
  }
  painter.setFont(font);
  painter.setPen(ToQColor(Colour(IDC_TEXT)));
  DrawText(painter, QPointF(x - 9, plotBottom + 10), Qt::AlignLeft, CaptionWithUnits(*this), width - x);
}

void ScrollerGauge::Record() {
  Sample& sample = history[next];
  for (int slot = 0; slot < kSlots; ++slot) sample.values[slot] = slots[slot].value;
  // A plain chart numbers a sample before counting on, so its first one has tick 0 and gets a time
  // line at once. Otherwise the first has tick 1 and the line comes with the 25th. The wrap at
  // 2500 keeps time labels between 0 and 99.
  if (!isPlain) ++tick;
  sample.tick = tick %= 100 * kSamplesPerLine;
  if (isPlain) ++tick;
  next = (next + 1) % kHistory;
  count = std::min(count + 1, kHistory);
  recorded = std::min(recorded + 1, count);
}

QRect ScrollerGauge::TakeValues() {
  QRect changed;
  // Without the number of slot 0 there is no panel, and DrawPanel has not placed any window.
  for (int slot = 0; slots[0].showNumber && slot < kSlots; ++slot) {
    if (slots[slot].showNumber && numbers[slot].TakeValue(*this, slot)) changed |= numbers[slot].Area();
  }
  if (recorded > 0) changed |= StripArea();
  // Adds up, because values may be taken several times before the strip is drawn.
  taken += recorded;
  recorded = 0;
  return changed;
}

void ScrollerGauge::DrawValue(QPainter& painter, const QRect& area) {
  if (taken > 0) {
    const int samples = taken;
    taken = 0;
    ScrollStrip(samples);
    DrawSamples(samples);
  }
  if (active) painter.drawImage(StripArea().topLeft(), strip);
  if (!slots[0].showNumber) {
    // Above the traces, for it stands among them.
    const bool isLight = qGray(ToQColor(Colour(IDC_BG_CONTROL2)).rgb()) > 128;
    painter.setPen(ToQColor(isLight ? Colour(IDC_TEXT) : 0xFFFFFF));
    painter.setFont(GaugeFont(*this, std::max(12, height / 30)));
    DrawText(painter, QPointF(plotLeft + 4, 4), Qt::AlignLeft, config.m_caption, width - plotLeft - 20);
    return;
  }
  for (int slot = 0; slot < kSlots; ++slot) {
    if (slots[slot].showNumber && numbers[slot].Area().intersects(area)) numbers[slot].Draw(painter);
  }
}

void ScrollerGauge::ScrollStrip(int samples) {
  // Counted in device pixels and limited to the strip's width, so that kept cannot become negative
  // after a long pause. Three samples of 2 pixels at a ratio of 1 free 6 columns.
  const int columns = std::min(int(std::lround(samples * pixelsPerSample * strip.devicePixelRatio())), strip.width());
  const int kept = strip.width() - columns;
  for (int row = 0; row < strip.height(); ++row) {
    QRgb* line = reinterpret_cast<QRgb*>(strip.scanLine(row));
    // Source and target overlap, which memcpy does not allow.
    std::memmove(line, line + columns, size_t(kept) * sizeof(QRgb));
    std::fill_n(line + kept, columns, *reinterpret_cast<const QRgb*>(blank.constScanLine(row)));
  }
}

// Draws the newest samples at their places in the strip.
void ScrollerGauge::DrawSamples(int samples) {
  // The place of the newest sample, counted from the strip's left edge. Only y is translated
  // below, so heights remain those of the gauge while x belongs to the strip.
  const double right = width - (isPlain ? kPlainRightMargin : kRightMargin) - plotLeft;
  // Older samples would fall left of the strip; the two extra ones let the traces run out over its
  // edge.
  samples = std::min(samples, int(right / pixelsPerSample) + 2);
  if (samples <= 0) return;
  QPainter painter(&strip);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.translate(0, -StripArea().top());

  const QColor ink = ToQColor(Colour(IDC_TEXT));
  QColor faint = ink;
  faint.setAlphaF(0.6f);
  painter.setFont(font);
  // Without room at the right a label is drawn again and again, on a ground of its own, until all of it has come in.
  for (int age = (isPlain ? std::min(samples + kSamplesPerLine, count) : samples) - 1; age >= 0; --age) {
    if (At(age).tick % kSamplesPerLine != 0) continue;
    const double x = right - age * pixelsPerSample;
    painter.setPen(QPen(faint, 1, Qt::DotLine));
    // The line is half transparent, so drawing it again with a returning label would darken it.
    if (age < samples) painter.drawLine(QPointF(x + 0.5, 4), QPointF(x + 0.5, baseline));
    if (isPlain) {
      const QRectF ground(x - font.pixelSize(), baseline + 1, 2 * font.pixelSize(), plotBottom - baseline);
      painter.fillRect(ground.toAlignedRect(), ToQColor(ScaleColour(Colour(IDC_BG_CONTROL), 0.5)));
    }
    painter.setPen(ink);
    DrawText(painter, QPointF(x, baseline + 1), Qt::AlignHCenter, QString::number(At(age).tick / kSamplesPerLine));
  }

  painter.setClipRect(QRectF(0, 4, strip.width(), baseline - 4));
  QPolygonF trace;
  for (int slot = 0; slot < kSlots; ++slot) {
    if (slots[slot].key <= 0) continue;
    // The offset moves a trace to the left in pixels: 0.5 gives 25.
    const int delay = int(slots[slot].timeOffset * 50);
    trace.clear();
    // Starts one sample before the new ones, so that the new piece joins the trace already in the
    // strip. A single new sample gives ages 1 and 0, and thus one segment.
    for (int age = std::min(samples, count - 1); age >= 0; --age) {
      const double x = right - age * pixelsPerSample - delay;
      if (x > -pixelsPerSample) trace.append(QPointF(x, Y(Display(At(age).values[slot], slot))));
    }
    painter.setPen(QPen(ToQColor(slots[slot].graphColour), 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPolyline(trace);
  }
}

}  // namespace gauge
