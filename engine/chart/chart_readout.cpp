#include <QPainter>
#include <algorithm>
#include <cmath>

#include "engine/channel_series.h"
#include "engine/chart/chart_view.h"
#include "engine/chart/colours.h"
#include "engine/chart/label_places.h"
#include "engine/dyno_test.h"
#include "engine/engine.h"

namespace engine {

using namespace shared;

namespace {

constexpr int mostRows = 5;
constexpr double rowHeight = 14, tableWidth = 220, comparisonWidth = 190;

QString Number(float value, int decimals) {
  return QString::number(value, 'f', std::clamp(decimals, 0, 9));
}

// How far a value lies from the channel's reference line; empty without one.
QString FromReference(float value, const ChannelSeries* shown) {
  if (!shown || shown->referenceLine <= 0) return {};
  return " (" + Number((value / shown->referenceLine - 1) * 100, 1) + "%)";
}

// The table's measures are those of a small font; a larger one enlarges all of it.
double TableScale(const QFont& font) {
  return std::max(1.0, QFontMetricsF(font).height() / (rowHeight - 1));
}

}  // namespace

bool ChartView::ShowsReadout() const {
  const EngineOptions& host = engine.options;
  const int count = static_cast<int>(engine.stored.size());
  if (host.running || host.LabelType < 1 || bound->channels.empty() || !cursorValid) return false;
  if (host.TestSelCUR < 0 || host.TestSelCUR >= count) return false;
  const DynoTest& test = *engine.stored[host.TestSelCUR];
  return test.header.visible && !test.channels.empty();
}

ChartView::Readout ChartView::ReadoutTable() const {
  Readout table;
  const EngineOptions& host = engine.options;
  const DynoTest& test = *engine.stored[host.TestSelCUR];
  const DynoTest* other = IsComparing() && host.TestSelCUR2 < static_cast<int>(engine.stored.size())
                              ? engine.stored[host.TestSelCUR2].get()
                              : nullptr;
  const auto header = [](int number, const DynoTest& of) {
    return QString("(%1) %2").arg(number + 1).arg(of.header.test_name).right(9);
  };
  table.headers << header(host.TestSelCUR, test);
  if (other) table.headers << header(host.TestSelCUR2, *other);

  const auto addRow = [&](const ChannelSeries& shown) {
    const ChannelSeries* channel = test.ChannelOf(shown.key);
    if (!channel || shown.hide || static_cast<int>(table.rows.size()) >= mostRows) return;
    const auto text = [&](float value) { return Number(value, channel->decimals) + " " + channel->unit; };
    QStringList row{channel->name, "N/A"};
    const bool known = cursor.position > 0 && cursor.position < test.TestSize();
    const float value = known ? channel->GraphValue(channel->Filtered(cursor.position)) : 0;
    if (known) row[1] = text(value) + FromReference(value, &shown);
    if (other) {
      const ChannelSeries* second = other->ChannelOf(shown.key);
      if (second && cursor.position2 >= 0 && cursor.position2 < other->TestSize()) {
        const float value2 = second->GraphValue(second->Filtered(cursor.position2));
        const float percent = value != 0 ? (value2 / value - 1) * 100 : 0;
        row << text(value2) + FromReference(value2, &shown) << text(value2 - value) + " (" + Number(percent, 1) + " %)";
      } else {
        row << "N/A"
            << "N/A";
      }
    }
    table.rows.push_back(row);
  };
  const int selected = SelectedKey();
  if (const ChannelSeries* channel = bound->ChannelOf(selected)) addRow(*channel);
  for (const auto& channel : bound->channels) {
    if (channel->visible && channel->key != selected) addRow(*channel);
  }
  table.rows.push_back(
      {"X", Number(cursor.x, options.graphMode < GM_MODE_SPEED ? 3 : 1) + " " + options.xCaption.left(10)});
  return table;
}

QString ChartView::ReadoutLine() const {
  const int key = SelectedKey();
  const ChannelSeries* channel = engine.stored[engine.options.TestSelCUR]->ChannelOf(key);
  if (!channel) return {};
  const float value = channel->GraphValue(channel->Filtered(cursor.position));
  return Number(value, channel->decimals) + " " + channel->unit + FromReference(value, bound->ChannelOf(key)) + " / " +
         Number(cursor.x, options.graphMode < GM_MODE_SPEED ? 3 : 1) + " " + options.xCaption;
}

// Below the cursor, as far as the chart reaches.
QRect ChartView::TableRect(const QFont& font, int rows) const {
  const double scale = TableScale(font);
  const QSize size =
      (QSizeF(tableWidth + (IsComparing() ? comparisonWidth : 0), rowHeight * (rows + 1) + 4) * scale).toSize();
  const int y = std::max(cursorPoint.y(), IsComparing() ? cursorPoint2.y() : 0) + 10;
  const int lowest = static_cast<int>(height - 102 * scale), rightmost = width - size.width() - 10;
  return {{std::max(std::min(cursorPoint.x() - 125, rightmost), 0), top + std::max(std::min(y, lowest), 0)}, size};
}

QRect ChartView::LineRect() const {
  QFont font("Arial");
  font.setPixelSize(options.labelFontSize);
  font.setBold(true);
  const QSize size = QFontMetrics(font).size(0, ReadoutLine()) + QSize(8, 4);
  QRect rect(cursorPoint + QPoint(10, 5 + top), size);
  if (rect.right() >= width) rect.moveRight(cursorPoint.x() - 10);
  rect.moveTop(std::clamp(rect.top(), top, std::max(top, top + height - rect.height())));
  return rect;
}

QRegion ChartView::CursorRegion(const QFont& font) const {
  if (!ShowsReadout()) return {};
  QRegion region(cursorPoint.x() - 1, top, 3, height);
  const int reach = 12 + QFontMetrics(font).horizontalAdvance(QString(9, 'W'));
  for (const QPoint& point : {cursorPoint, cursorPoint2})
    region += QRect(point.x() - reach, top + point.y() - 30, reach + 12, 60);
  return region + (engine.options.LabelType == 1 ? TableRect(font, mostRows + 1).adjusted(-1, -1, 1, 1) : LineRect());
}

void ChartView::DrawCursor(QPainter& painter, const QFont& font) const {
  if (!ShowsReadout()) return;
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing, false);
  const bool bright = Brightness(options.background) >= 113;
  const uint32_t ink = bright ? 0 : 0xFFFFFF;
  const bool asTable = engine.options.LabelType == 1;
  const auto cross = [&](QPoint point, int up, int down) {
    painter.fillRect(point.x() - 10, top + point.y(), 20, 1, ToColor(ink));
    painter.fillRect(point.x(), top + up, 1, down - up, ToColor(ink));
  };
  if (!asTable) {
    cross(cursorPoint, cursorPoint.y() - 10, cursorPoint.y() + 10);
    if (const QString line = ReadoutLine(); !line.isEmpty()) {
      QFont label("Arial");
      label.setPixelSize(options.labelFontSize);
      label.setBold(true);
      painter.setFont(label);
      painter.fillRect(LineRect(), ToColor(options.labelColour));
      painter.setPen(ToColor(ReadableColour(0, options.labelColour)));
      painter.drawText(LineRect(), Qt::AlignCenter, line);
    }
    painter.restore();
    return;
  }

  const Readout table = ReadoutTable();
  const bool comparing = table.headers.size() > 1;
  painter.setFont(font);
  cross(cursorPoint, 0, height);
  if (comparing) {
    // Each curve gets the name of its test.
    const QFontMetrics metrics(font);
    std::vector<QRectF> wanted;
    const auto label = [&](QPoint point, const QString& name) {
      const int textWidth = metrics.horizontalAdvance(name) + 4;
      wanted.emplace_back(point.x() - 12 - textWidth, top + point.y() - metrics.height() / 2, textWidth,
                          metrics.height());
    };
    label(cursorPoint, table.headers[0]);
    if (cursorValid2) {
      cross(cursorPoint2, cursorPoint2.y(), cursorPoint2.y());
      label(cursorPoint2, table.headers[1]);
    }
    const std::vector<QRectF> places = PlaceLabels(wanted, QRectF(0, top, width, height));
    painter.setPen(ToColor(ink));
    for (size_t i = 0; i < places.size(); ++i) {
      painter.fillRect(places[i], ToColor(options.background));
      painter.drawText(places[i], Qt::AlignCenter, table.headers[static_cast<int>(i)]);
    }
  }

  const double scale = TableScale(font);
  const QRect rect = TableRect(font, static_cast<int>(table.rows.size()));
  const uint32_t light = options.labelColour, dark = ScaledColour(light, 0.65f);
  painter.translate(rect.topLeft());
  const auto fill = [&](double x, double y, double w, double h, uint32_t colour) {
    painter.fillRect(QRectF(x * scale, y * scale, w * scale, h * scale).toAlignedRect(), ToColor(colour));
  };
  const double fullWidth = rect.width() / scale;
  // A text that is too long is written narrower before it is cut.
  const auto text = [&](double x, double y, double room, const QString& value, uint32_t ground) {
    QFont fitted = font;
    const double needed = QFontMetricsF(font).horizontalAdvance(value);
    if (needed > room * scale) fitted.setStretch(std::max(static_cast<int>(100 * room * scale / needed), 60));
    painter.setFont(fitted);
    painter.setPen(ToColor(ReadableColour(0, ground)));
    painter.drawText(QRectF(x * scale, y * scale, room * scale, rowHeight * scale), Qt::AlignVCenter | Qt::AlignLeft,
                     QFontMetricsF(fitted).elidedText(value, Qt::ElideRight, room * scale + 1));
  };
  fill(0, 0, fullWidth, rect.height() / scale, dark);
  fill(0, rowHeight, fullWidth, rowHeight + 2, light);
  text(130, 0, 85, table.headers[0], dark);
  if (comparing) {
    text(220, 0, 85, table.headers[1], dark);
    text(310, 0, 95, "DIF", dark);
  }
  double y = rowHeight + 1;
  for (size_t i = 0; i < table.rows.size(); ++i, y += rowHeight) {
    const uint32_t ground = i == 0 ? light : dark;
    const QStringList& row = table.rows[i];
    text(10, y, 112, row[0], ground);
    text(130, y, row.size() > 2 || !comparing ? 85 : 265, row[1], ground);
    if (row.size() > 2) {
      text(220, y, 85, row[2], ground);
      text(310, y, 95, row[3], ground);
    }
    if (i == 0) y += 2;
  }
  const uint32_t line = ScaledColour(light, 0.5f);
  for (const double x : comparing ? std::vector<double>{125, 215, 305} : std::vector<double>{125}) {
    fill(x, 0, 1 / scale, rect.height() / scale, line);
  }
  painter.setPen(ToColor(line));
  painter.drawRect(0, 0, rect.width() - 1, rect.height() - 1);
  painter.restore();
}

}  // namespace engine
