/*
 * Changes or adds channels in a recorded test: a filtered channel, engine speed, slip and lambda
 * correction. A tool checks the needed channels, asks the operator, works on the samples and ends
 * in ShowEdited, which recalculates, marks the test as edited and redraws. The list may change
 * while a question is open, so the tools hold a TestId and look up the index again afterwards; an
 * index from before the question must not be used.
 */
#include "app/mainwindow/test_tools.h"

#include "app/channels/channels.h"
#include "app/mainwindow/frm_main.h"
#include "app/testfiles/testfiles.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

// Returns the channel's number within this test, which is not its key. An existing channel is
// reused, so a repeated calculation overwrites its samples.
static int FindOrAddChannel(int test, int key) {
  if (EngineControl->FindCh(test, key) >= 0) return EngineControl->FindCh(test, key);
  EngineControl->AddCh(test, key, 0);
  return CopyChannelToTest(test, key);
}

static void ShowEdited(frmMain& window, int test) {
  EngineControl->HPcalculate(test, HPC_CHECK);  // the peaks of its new samples
  MarkTestEdited(test);
  window.tests.ActualizaGrid(false);
  EngineControl->Refresh();
}

// The visibility is set by key for the channel in general, and the scales are adjusted before
// ShowEdited draws it.
static void ShowNewChannel(frmMain& window, int test, int key) {
  EngineControl->GchKey(key, ch_visible, 1);
  EngineControl->ScaleAdjust();
  ShowEdited(window, test);
}

// Its former peak goes with its former samples.
static void WriteChannel(int test, int channel, const std::vector<float>& samples) {
  // Clears both extremes before the samples change; ShowEdited then has the peaks calculated
  // again.
  for (const int extreme : {ch_max, ch_min}) EngineControl->Info(test, channel, extreme, 0);
  for (size_t at = 0; at < samples.size(); ++at) EngineControl->DataMatrix(test, int(at), channel, samples[at]);
}

static std::vector<float> ReadChannel(int test, int channel) {
  std::vector<float> samples(size_t(EngineControl->testsize(test)));
  for (size_t at = 0; at < samples.size(); ++at) samples[at] = EngineControl->DataMatrix(test, int(at), channel);
  return samples;
}

void FilterAnalogChannel(frmMain& window, int test) {
  const TestId id = Tests.Id(test);
  const QString title = LangText(texts::FilterChannel);
  // The selection is turned into a key, because the channel's number has to be looked up in this
  // test.
  const int key = EngineControl->Gch(EngineControl->SelCh(), ch_key).toInt();
  if (id == TestId::None || !HasChannelOrSaysSo(test, key, title)) return;
  if (key == CH_ROLLER_M) {
    return ShowMessage("The roller speed cannot be filtered here.", MessageIcon::Warning, title);
  }
  const int channel = EngineControl->FindCh(test, key);
  const QString name = QChar(key) + ('-' + EngineControl->Info(test, channel, ch_name).toString());
  const int strength = ToLong(
      ParseDecimal(AskText(QString(LangText(texts::AskFilterStrength)).replace("%s", name), title, "15").value_or("")));
  test = Tests.IndexOf(id);
  // A negative index means that the test has left the list during the question. Strengths outside
  // 1 to 30 change nothing.
  if (test < 0 || strength < 1 || strength > 30) return;

  std::vector<float> samples = ReadChannel(test, channel);
  const auto weight = float(strength);
  // Each sample is averaged with the one before it, which is already filtered, so the order must
  // be upwards. With strength 15, a former value of 100 and a sample of 116 give (116 + 1500) / 16
  // = 101. The first three samples stay as they are.
  for (size_t at = 3; at < samples.size(); ++at) samples[at] = (samples[at] + weight * samples[at - 1]) / (weight + 1);
  WriteChannel(test, channel, samples);
  ShowEdited(window, test);
  ShowMessage(LangText(texts::ChannelFiltered), MessageIcon::Information, title);
}

void RecalculateRpm(frmMain& window) {
  int test = EngineControl->TestSelCUR();
  const TestId id = Tests.Id(test);
  if (id == TestId::None || !HasChannelOrSaysSo(test, CH_ROLLER_M, {})) return;
  const auto ratio = float(Tests.Number(test, column::Ratio));
  if (ratio <= 0) return ShowMessage("This test has no ratio. Enter it in the list first.", MessageIcon::Warning);
  if (!AskBeforeDestroying(LangText(texts::AskToRecalculateRpm))) return;
  test = Tests.IndexOf(id);
  if (test < 0) return;

  ApplyTestGridValues(test);
  std::vector<float> samples = ReadChannel(test, EngineControl->FindCh(test, CH_ROLLER_M));
  // A roller speed of 1500 and a ratio of 2.5 give 3750.
  for (float& sample : samples) sample *= ratio;  // both are in rpm, whatever the unit of speed
  WriteChannel(test, FindOrAddChannel(test, CH_ENGINE), samples);
  const QString keys = Tests.Text(test, column::Channels);
  // The column holds the keys as single characters, so the engine's key is added only if it is not
  // there yet.
  if (!keys.contains(QChar(CH_ENGINE))) Tests.Text(test, column::Channels, keys + QChar(CH_ENGINE));
  EngineControl->ScaleAdjust();
  ShowEdited(window, test);
}

// Percent by which the engine turns faster than the rollers say, smoothed.
static std::vector<float> SlipSamples(const std::vector<float>& roller, const std::vector<float>& engine, float ratio,
                                      bool fromSmallest) {
  std::vector<float> slip(roller.size());
  float smallest = 0;
  // Starts at 1, since each value builds on the one before.
  for (size_t at = 1; at < slip.size(); ++at) {
    if (roller[at] > 1 && at > samplesBeforeStart) {
      // One sixth new value, five sixths former one. With ratio 2, roller 1000 and engine 2120 the
      // raw slip is 6 percent: after 0 this gives 1, then 11 / 6, about 1.83.
      slip[at] = float((5. * slip[at - 1] + (double(engine[at]) / roller[at] / ratio - 1) * 100) / 6);
      if (smallest == 0 || slip[at] < smallest) smallest = slip[at];
    } else {
      // The current value is still 0 from the start, so smoothing begins again from 0 when the
      // roller turns.
      slip[at - 1] = 0;
    }
  }
  // A smallest slip of 1.5 turns 4 into 2.5. A negative one is not subtracted.
  for (float& sample : slip) sample -= fromSmallest ? std::max(smallest, 0.f) : 0;
  return slip;
}

void CalculateSlip(frmMain& window) {
  int test = EngineControl->TestSelCUR();
  const TestId id = Tests.Id(test);
  const QString title = LangText(texts::CalculateSlip);
  if (id == TestId::None || !HasChannelOrSaysSo(test, CH_ROLLER_M, title) ||
      !HasChannelOrSaysSo(test, CH_ENGINE, title))
    return;
  const auto offset = float(ParseDecimal(AskText(LangText(texts::AskSlipOffset), title, "0").value_or("")));
  test = Tests.IndexOf(id);
  if (test < 0) return;

  // The offset counts in hundredths of the ratio: 2.5 with offset 10 becomes 2.4. With offset 0
  // the curve is lowered by its smallest slip instead.
  const float ratio = float(Tests.Number(test, column::Ratio)) - offset / 100;
  const int channel = FindOrAddChannel(test, CH_CALC_SLIP);
  EngineControl->Info(test, channel, ch_formula, QString());  // the next calculation would replace the result
  // Looks up the numbers by key after the slip channel has been added.
  const auto samples = [test](int key) { return ReadChannel(test, EngineControl->FindCh(test, key)); };
  WriteChannel(test, channel,
               SlipSamples(samples(CH_ROLLER_M), samples(CH_ENGINE), ratio == 0 ? 1 : ratio, offset == 0));
  ShowNewChannel(window, test, CH_CALC_SLIP);
}

void CalculateLambdaCorrection(frmMain& window) {
  const TestId id = Tests.Id(EngineControl->TestSelCUR());
  if (id == TestId::None) return;
  const QString title = LangText(texts::CalculateLambdaCorrection);
  const auto stored = [](const char* key, const char* fallback) {
    return GetSettingValue(settingsOwner, "lambda", key, fallback);
  };
  const auto ask = [&title](int text, const QString& proposal) {
    return AskText(LangText(text), title, proposal).value_or("");
  };

  const double target = ParseDecimal(ask(texts::AskLambdaTarget, SpacedNumber(TextValue(stored("target", "12.4")))));
  if (target == 0) return;
  // Answers are stored as soon as they are accepted, so they are proposed next time even if a
  // later question ends the calculation.
  SaveSettingValue(settingsOwner, "lambda", "target", SpacedNumber(target));
  const QString former = stored("channel", "4A"),
                input = ask(texts::AskLambdaChannel, former == "J" ? "4A" : former).trimmed();
  // The channel is entered as a hexadecimal key: "4A" is 74.
  const int key = HexToLong(input);
  if (input.isEmpty() || Tests.IndexOf(id) < 0 || !HasChannelOrSaysSo(Tests.IndexOf(id), key, title)) return;
  SaveSettingValue(settingsOwner, "lambda", "channel", input);
  const int filter = ToInteger(ParseDecimal(ask(texts::AskLambdaFilter, stored("filter", "2")))),
            test = Tests.IndexOf(id);
  if (filter < 0 || test < 0) return;
  SaveSettingValue(settingsOwner, "lambda", "filter", filter);

  // Name and formula start from the general definition of the channel; the copy in the test then
  // gets its own target and source.
  const auto live = [](int item) { return EngineControl->GchKey(CH_CALC_LAMBDA_CORR, item).toString(); };
  const int channel = FindOrAddChannel(test, CH_CALC_LAMBDA_CORR), torque = EngineControl->FindCh(test, CH_TORQUE);
  EngineControl->Info(test, channel, ch_name, live(ch_name) + " (Target=" + PlainNumber(target) + ')');
  // Two digits, as in the "C4A" that it replaces: key 5 becomes "C05".
  const QString source = 'C' + HexText(key).rightJustified(2, '0');
  EngineControl->Info(test, channel, ch_formula,
                      live(ch_formula).replace("C4A", source).replace("K1", SpacedNumber(target)));
  // Kept over the full calculation and put back, so that the torque curve keeps its scale on the
  // chart.
  const QVariant torqueScale = EngineControl->Info(test, torque, ch_graph_scale);
  EngineControl->HPcalculate(test, HPC_ALL);
  EngineControl->Info(test, torque, ch_graph_scale, torqueScale);
  EngineControl->SelKey(CH_CALC_LAMBDA_CORR);
  ShowNewChannel(window, test, CH_CALC_LAMBDA_CORR);
}

}  // namespace app
