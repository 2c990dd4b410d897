#include "app/corrections/losses/losses_table.h"

#include <cmath>
#include <numbers>

#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace app {

double LossPowerHp(double loss, double rpm) {
  return rpm / 60 * 2 * 3.1416 * loss / 736;
}

StaticLossesTable LossesOfTest(int test) {
  StaticLossesTable table;
  for (int i = 0; i < lossPoints; ++i) {
    table[i] = {EngineControl->LossesRpmArray(test, i), EngineControl->LossesValueArray(test, i)};
  }
  return table;
}

void StoreLossesTable(int test, const StaticLossesTable& table) {
  for (int i = 0; i < lossPoints; ++i) {
    EngineControl->LossesRpmArray(test, i, table[i].rpm);
    EngineControl->LossesValueArray(test, i, table[i].loss);
  }
  test < 0 ? SaveLossesSettings() : MarkTestEdited(test);
}

static std::pair<double, double> LossCoefficients(QString text) {
  constexpr std::pair noLosses(-100.0, 0.0);
  if (!TellsLosses(text)) return noLosses;
  if (text.startsWith('K')) text.remove(0, 1);
  const double a = TextValue(PopToken(text, ';'));
  return {a, TextValue(text)};
}

static StaticLossesTable ExponentialLosses(double a, double b, int maxRpm) {
  constexpr int step = 250;
  StaticLossesTable table;
  for (int i = 0; i < lossPoints && i * step <= maxRpm; ++i) {
    const double loss = std::exp(a + b * i * step / 60 * 2 * std::numbers::pi);
    table[i] = {float(i * step), loss <= std::numeric_limits<float>::max() ? float(loss) : 0};
  }
  return table;
}

StaticLossesTable CoastingCurve(const QString& text, int maxRpm) {
  const auto [a, b] = LossCoefficients(text);
  return ExponentialLosses(std::min(a, 10.0), std::min(b, 0.1), maxRpm);
}

// What the test's own table has added to the torque in its samples.
static float AddedLoss(int test, float rpm) {
  if (test < 0 || TestValue(test, shared::TD_Static_Loss_Enabled) == 0) return 0;
  float loss = 0;
  for (const auto& calculator : EngineControl->Core().Test(test)->calculators) loss += calculator.StaticLoss(rpm);
  return loss;
}

StaticLossesTable LossesFromCoefficients(const QString& text, int maxRpm, int measuredIn) {
  const auto [a, b] = LossCoefficients(text);
  StaticLossesTable table = ExponentialLosses(a, b, maxRpm);
  for (LossPoint& point : table) {
    if (point.loss > 0) point.loss = std::round((point.loss + AddedLoss(measuredIn, point.rpm)) * 10) / 10;
  }
  return table;
}

std::vector<LossPoint> LossesOfCoastDown(int test) {
  constexpr int band = 500, unsettledSamples = 10;
  const int speed = EngineControl->FindCh(test, shared::CH_ROLLER_M);
  const int torque = EngineControl->FindCh(test, shared::CH_TORQUE);
  const engine::RunParts& run = EngineControl->Parts(test);
  std::vector<LossPoint> points;
  if (speed < 0 || torque < 0 || !run.Coasts()) return points;
  float threshold = 1;  // at a standstill nothing is measured
  for (int sample = run.coastEnd - unsettledSamples; sample > run.released; --sample) {
    const auto rpm = float(ToLong(EngineControl->DataMatrixF(test, sample, speed)));
    if (rpm < threshold) continue;
    points.push_back({rpm, std::abs(EngineControl->DataMatrixF(test, sample, torque) - AddedLoss(test, rpm))});
    threshold = std::max(std::ceil(rpm / band) * band, rpm + 1);
  }
  return points;
}

std::optional<std::vector<LossPoint>> PastedLosses() {
  platform::FlexGrid pasted;
  pasted.Cols(3);
  pasted.FixedCols(1);
  pasted.Rows(1);
  pasted.FixedRows(1);
  if (!PasteTableFromClipboard(pasted, lossPoints)) return std::nullopt;
  std::vector<LossPoint> points;
  for (int row = pasted.FixedRows(); row < pasted.Rows(); ++row) {
    const QString rpm = pasted.Text(row, 1).trimmed(), loss = pasted.Text(row, 2).trimmed();
    bool isRpm = false, isLoss = false;
    const LossPoint point{rpm.toFloat(&isRpm), loss.toFloat(&isLoss)};
    const bool isPoint = isRpm && isLoss && point.rpm >= 0 && std::isfinite(point.rpm) && std::isfinite(point.loss);
    if (!isPoint && !(rpm + loss).isEmpty()) return std::nullopt;
    points.push_back(point);
  }
  return points;
}

}  // namespace app
