#include "app/testfiles/test_results.h"

#include <QRegularExpression>
#include <cmath>
#include <map>

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testfiles/run_samples.h"
#include "app/testfiles/test_editing.h"
#include "app/testfiles/test_header.h"
#include "app/testfiles/test_list.h"
#include "app/testfiles/test_processing.h"
#include "engine/data/run_parts.h"
#include "shared/bench.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

static QString AverageRange() {
  if (EngineControl->EnableAverageHP() == 1) {
    return PlainNumber(EngineControl->avRPMini()) + ".." + PlainNumber(EngineControl->avRPMend()) + ' ' +
           LangText(texts::Rpm);
  }
  return PlainNumber(EngineControl->avTimeIni()) + ".." + PlainNumber(EngineControl->avTimeEnd()) + " s";
}

bool IsOfVehicle(int test) {
  return int(TestValue(test, TD_dyno_type)) != DT_ENGINE;
}

float TestDiameter(int test) {
  std::array<float, 4> ofRollers;
  for (int i = 0; i < 4; ++i) ofRollers[size_t(i)] = float(Tests.Number(test, column::Diameter1 + i));
  return CommonDiameter(int(TestValue(test, TD_rollers_array)), ofRollers);
}

PeakSummary GetPeakSummary(int test, int mode) {
  const auto item = [test](int item) { return EngineControl->Test(test, item).toFloat(); };
  const auto info = [test](int channel, int item) { return EngineControl->Info(test, channel, item).toFloat(); };
  const auto find = [test](int key) { return EngineControl->FindCh(test, key); };
  const int roller = find(CH_ROLLER_M), engine = find(CH_ENGINE), calculated = find(CH_CALC_RPM);
  const int power = find(CH_POWER), enginePower = find(CH_ENGINE_HP), torque = find(CH_TORQUE);
  const int auxTorque = find(CH_AUX_TQ);
  const float factor =
      mode == EngineControl->Mode() ? EngineControl->Xratio(test) : item(TD_Ratio) * item(TD_Slip_Comp);

  float x = 0;  // where the last peak stands
  const auto peak = [&](int channel, int measured) {
    const int at = EngineControl->Info(test, measured, ch_maxAT).toInt();
    x = mode == GM_MODE_TIME ? std::max(float(at) - item(TD_PreCount), 0.f) * factor
                             : EngineControl->DataMatrix(test, at, roller) * factor;
    return FormatChannelValueText(test, mode, channel, x);
  };
  const auto average = [&](int value, int channel, int key, const QString& unit, int time) -> QString {
    // It is worked out only while the chart shows it.
    const bool isKnown = item(value) != 0 && (value != TD_AverageEHP || IsEnginePowerKnown(test));
    const double mean = isKnown ? item(value) * info(channel, ch_graph_scale) : missingNumber;
    return NumberOrDash(mean, EngineControl->GchKey(key, ch_decs).toInt()) + ' ' + unit + " / " + AverageRange() +
           " / " + FormatDecimals(item(time), 2) + " s";
  };

  PeakSummary texts;
  const Units& units = MeasurementUnits;
  if (power > 0) {
    texts.peakPower = peak(power, EngineControl->AddLosses() ? find(EnginePowerKey(test)) : power);
    static const QRegularExpression atEngine("\\(.*\\)");
    if (!IsEnginePowerKnown(test)) texts.peakPower.replace(atEngine, '(' + NumberOrDash(missingNumber, 0) + ')');
    texts.averageWheelPower = average(TD_AverageWHP, power, CH_POWER, units.PowerUnitText, TD_AvTimeHP);
    texts.averageEnginePower = average(TD_AverageEHP, enginePower, CH_POWER, units.PowerUnitText, TD_AvTimeHP);
  }
  if (torque > 0) {
    texts.peakTorque = peak(torque, torque);
    texts.averageTorque = average(TD_AverageTQ, torque, CH_TORQUE, units.TorqueUnitText, TD_AvTimeTQ);
  }
  if (auxTorque > 0) texts.peakAuxTorque = FormatChannelValueText(test, mode, auxTorque, x);

  // The maximum of a loaded channel leaves out its last samples, where a run that ends under power is fastest.
  const auto top = [&](int channel) {
    const int size = EngineControl->testsize(test);
    const bool isCutOff = size > 0 && info(channel, ch_maxAT) >= float(size);  // a run's very last frame is not kept
    float highest = isCutOff ? 0 : info(channel, ch_max);
    const int first = isCutOff ? 0 : size - int(item(TD_PostCount));
    for (int at = std::max(first, int(item(TD_PreCount)) + 1); at < size; ++at)
      highest = std::max(highest, EngineControl->DataMatrix(test, at, channel));
    return highest;
  };
  const auto whole = [&](int channel) { return QString::number(ToLong(std::trunc(top(channel)))); };
  const float speedPerRpm = IsOfVehicle(test) ? RollerSpeedFactor(TestDiameter(test)) : 1;
  texts.maxSpeed = FormatDecimals(speedPerRpm * top(roller), 1);
  texts.maxRollerRpm = whole(roller);
  texts.maxEngineRpm = whole(engine) + (calculated >= 0 ? " / " + whole(calculated) : QString());
  return texts;
}

void NameResultColumns() {
  const Units& units = MeasurementUnits;
  const int mode = EngineControl->Mode();
  const QString axis = '/' + (mode == GM_MODE_TIME    ? "T"
                              : mode == GM_MODE_SPEED ? units.SpeedUnitText
                                                      : LangText(texts::Rpm));
  Tests.Caption(column::PeakPower, units.PowerUnitText + axis);
  Tests.Caption(column::PeakTorque, units.TorqueUnitText + axis);
  Tests.Caption(column::PeakAuxTorque, LangText(texts::AuxTorque) + ' ' + units.AuxTorqueUnitText + axis);
}

void RefreshTestResults(bool originals) {
  for (int test = 0; test < Tests.Count(); ++test) {
    const auto cell = [test](int column, const QString& text) { Tests.Text(test, column, text); };
    const auto original = [&](int column, const QString& text, int shown) {
      if (originals && Tests.Text(test, column).isEmpty()) cell(column, text + ' ' + Tests.Caption(shown));
    };
    const PeakSummary texts = GetPeakSummary(test, EngineControl->Mode());
    cell(column::PeakPower, texts.peakPower);
    cell(column::PeakTorque, texts.peakTorque);
    cell(column::PeakAuxTorque, texts.peakAuxTorque);
    cell(column::AverageWheelPower, texts.averageWheelPower);
    cell(column::AverageEnginePower, texts.averageEnginePower);
    cell(column::AverageTorque, texts.averageTorque);
    original(column::OriginalPower, texts.peakPower, column::PeakPower);
    original(column::OriginalTorque, texts.peakTorque, column::PeakTorque);
    cell(column::MaxSpeed, texts.maxSpeed);
    cell(column::MaxRollerRpm, texts.maxRollerRpm);
    cell(column::MaxEngineRpm, texts.maxEngineRpm);
    const auto weather = [&](int shown, int column, QString (*format)(float)) {
      if (!Tests.Text(test, column).isEmpty()) cell(shown, format(float(Tests.Number(test, column))));
    };
    weather(column::ShownTemperature, column::Temperature, FormatTemperature);
    weather(column::ShownPressure, column::Pressure, FormatPressure);
    cell(column::Losses, FormatLossesData(test));
  }
}

// --- Comparing -------------------------------------------------------------------------------------------------------

namespace {

struct Difference {
  int key, of;
  const char* name;
};
constexpr Difference differences[] = {{CH_WHP_DIF, CH_POWER, "WHP Difference"},
                                      {CH_EHP_DIF, CH_ENGINE_HP, "EHP Difference"},
                                      {CH_TQ_DIF, CH_TORQUE, "TQ Difference"}};

// What one of them lacks has no difference. The torque of a test without losses is that at the wheels.
bool CanCompare(int first, int second, int key) {
  const bool knowsFirst = IsEnginePowerKnown(first), knowsSecond = IsEnginePowerKnown(second);
  if (EngineControl->FindCh(first, key) < 0 || EngineControl->FindCh(second, key) < 0) return false;
  return key == CH_POWER || (key == CH_TORQUE ? knowsFirst == knowsSecond : knowsFirst && knowsSecond);
}

std::map<TestId, TestId> comparedWith;  // of each test that was compared with another: that one

void CalculateDifferences(int first, int second, const std::vector<Difference>& wanted) {
  for (const auto& [key, of, name] : wanted) {
    if (const int former = EngineControl->FindCh(second, key); former >= 0) EngineControl->RemoveCh(second, former);
    if (!CanCompare(first, second, of)) continue;
    EngineControl->GchKey(key, ch_group, EngineControl->GchKey(of, ch_group));
    EngineControl->GchKey(key, ch_name, name);
    EngineControl->AddCh(second, key, 0);
    CopyChannelToTest(second, key);
  }
  // They are kept, and shown, as the second test's own power and torque are.
  ApplyTestGridValues(first);
  ApplyTestGridValues(second);
  const auto inSecond = [&](int key) {
    const auto scale = [key](int test) {
      return EngineControl->Info(test, EngineControl->FindCh(test, key), ch_graph_scale).toFloat();
    };
    return scale(second) > 0 ? scale(first) / scale(second) : 1;
  };

  const SpeedCurve firstCurve(first), secondCurve(second);
  const int roller = EngineControl->FindCh(second, CH_ROLLER_M), power = EngineControl->FindCh(second, CH_POWER);
  const std::vector<int> samples = EngineControl->Parts(second).Counted(SamplesWithValue(second, power));
  for (const Difference& d : wanted) {
    const int from = EngineControl->FindCh(first, d.of), own = EngineControl->FindCh(second, d.of);
    const int target = EngineControl->FindCh(second, d.key);
    const float factor = inSecond(d.of);
    for (const int at : samples) {
      const float speed = EngineControl->DataMatrix(second, at, roller);
      const std::optional<float> of = firstCurve.At(speed, from), with = secondCurve.At(speed, own);
      if (of && with) EngineControl->DataMatrix(second, at, target, std::max(*with, 0.f) - std::max(*of * factor, 0.f));
    }
  }
}

}  // namespace

void CreateDifferenceTest(int first, int second) {
  comparedWith[Tests.Id(second)] = Tests.Id(first);
  for (const auto& [key, of, name] : differences)
    if (CanCompare(first, second, of)) EngineControl->GchKey(key, ch_visible, 1);
  CalculateDifferences(first, second, {std::begin(differences), std::end(differences)});
}

void FollowComparedTests(int firstChanged, int end, bool isEdit) {
  std::erase_if(comparedWith,
                [](const auto& pair) { return Tests.IndexOf(pair.first) < 0 || Tests.IndexOf(pair.second) < 0; });
  const std::map<TestId, TestId> pairs = comparedWith;  // an automatic save may ask
  for (const auto& [id, other] : pairs) {
    const int first = Tests.IndexOf(other), second = Tests.IndexOf(id);
    const auto hasChanged = [&](int test) { return test >= firstChanged && test < end; };
    if (first < 0 || second < 0 || !(hasChanged(first) || hasChanged(second))) continue;
    std::vector<Difference> kept;
    std::ranges::copy_if(differences, std::back_inserter(kept),
                         [&](const Difference& d) { return EngineControl->FindCh(second, d.key) >= 0; });
    if (kept.empty()) continue;
    CalculateDifferences(first, second, kept);
    if (isEdit) MarkTestEdited(second);
  }
}

}  // namespace app
