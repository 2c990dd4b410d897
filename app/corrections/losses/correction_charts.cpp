#include "app/corrections/losses/correction_charts.h"

#include "app/config/config.h"
#include "app/services/services.h"

namespace app {

using platform::Plot;
namespace colours = platform::colours;

void DrawLossesChart(Plot* chart, const StaticLossesTable& table, bool enabled) {
  constexpr double mostLoss = 2e6;
  Plot::Curve torque{.colour = colours::selected, .style = Plot::Dots, .name = LangText(texts::Torque)};
  Plot::Curve power{.colour = colours::warning, .style = Plot::Dots, .name = LangText(texts::Power), .onRight = true};
  for (int i = 0; enabled && i < lossPoints; ++i) {
    if (i > 0 && (table[i].loss < table[i - 1].loss || table[i].rpm <= 0)) break;
    const double loss = std::min<double>(table[i].loss, mostLoss);
    torque.points << QPointF(table[i].rpm, loss);
    power.points << QPointF(table[i].rpm, LossPowerHp(loss, table[i].rpm));
  }
  chart->xAxis = {
      .title = LangText(texts::Rpm) + " / " + MeasurementUnits.SpeedUnitText, .to = 1000, .label = [](double rpm) {
        return PlainNumber(rpm) + '\n' + QString::number(SpeedFromRpm(float(rpm), 1));
      }};
  chart->yAxis = {.title = LangText(texts::NewtonMetre), .to = 1, .colour = torque.colour};
  chart->rightAxis = {.title = "HP", .to = 100, .colour = power.colour};
  chart->setEnabled(enabled);
  chart->Show({torque, power});
}

void DrawCompensationChart(Plot* chart, const platform::FlexGrid& table, bool enabled) {
  const auto number = [&table](int row, int col) { return std::min(ParseDecimal(table.Text(row, col)), 1e6); };
  double mostPower = 100;
  for (int row = 1; row < table.Rows(); ++row) mostPower = std::max(mostPower, number(row, 0));
  const double rightEdge = mostPower / 0.85;

  QList<QPointF> outline, dots;
  for (int row = 1; enabled && row < table.Rows(); ++row) {
    const double percent = number(row, 1), before = outline.isEmpty() ? 0 : outline.last().y();
    const QPointF point = percent > 0 ? QPointF(number(row, 0), percent) : QPointF(rightEdge, before);
    if (outline.isEmpty()) outline << QPointF(0, point.y());
    outline << point;
    if (percent > 0) dots << point;
    if (percent == 0) break;
  }
  chart->xAxis = {.title = MeasurementUnits.PowerUnitText, .to = rightEdge, .fixed = true};
  chart->yAxis = {.title = "%", .to = 5};
  chart->emptyText = "The table is not in use";
  chart->setEnabled(enabled);
  chart->Show({{.points = outline, .style = Plot::Area}, {.points = dots, .style = Plot::OnlyDots}});
}

}  // namespace app
