#include "app/configwindows/channels/test_channel_edits.h"

#include "app/channels/channels.h"
#include "app/testfiles/testfiles.h"
#include "platform/text.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

static void ListTestChannels(int test) {
  Tests.Text(test, column::Channels, platform::FromBytes(GetTestChannelString(test)));
}

ChannelDefinition DefinitionOfChannel(int test, int key) {
  const int channel = EngineControl->FindCh(test, key);
  const auto of = [=](int item) {
    return channel < 0 ? EngineControl->GchKey(key, item) : EngineControl->Info(test, channel, item);
  };
  return {of(ch_name).toString(), of(ch_unit).toString(), of(ch_formula).toString(),
          of(ch_decs).toInt(),    of(ch_maxv).toFloat(),  of(ch_chtype).toInt() == CT_UCC};
}

void ApplyChannelDefinition(int test, int key, const ChannelDefinition& definition) {
  const int samples = EngineControl->testsize(test);
  if (EngineControl->FindCh(test, key) < 0) {
    EngineControl->AddCh(test, key, samples);
    CopyChannelToTest(test, key);
    ListTestChannels(test);
  }
  const int channel = EngineControl->FindCh(test, key);
  const std::pair<int, QVariant> items[] = {
      {ch_name, definition.name},      {ch_unit, definition.unit}, {ch_decs, definition.decimals},
      {ch_maxv, definition.maxValue},  {ch_pos, samples},          {ch_user_scale, 1},
      {ch_formula, definition.formula}};
  for (const auto& [item, value] : items) EngineControl->Info(test, channel, item, value);
  EngineControl->GchKey(key, ch_visible, 1);
  EngineControl->HPcalculate(test, HPC_ALL);  // before it is saved
  MarkTestEdited(test);
}

void RemoveTestChannel(int test, int key) {
  EngineControl->RemoveCh(test, EngineControl->FindCh(test, key));
  const int last = EngineControl->Test(test, TD_Channels).toInt() - 1;
  EngineControl->SelKey(EngineControl->Info(test, last, ch_key).toInt());
  ListTestChannels(test);
  MarkTestEdited(test);
}

bool ChangeTestChannelKey(int test, int key, int newKey) {
  if (EngineControl->FindCh(test, newKey) >= 0) return false;
  EngineControl->Info(test, EngineControl->FindCh(test, key), ch_key, newKey);
  ListTestChannels(test);
  MarkTestEdited(test);
  return true;
}

bool RewriteTestChannel(int test, int key, const QString& formula) {
  const int channel = EngineControl->FindCh(test, key);
  const QVariant former = EngineControl->Info(test, channel, ch_formula);
  EngineControl->Info(test, channel, ch_formula, formula);
  std::vector<float> samples;
  for (int at = 0; at < EngineControl->testsize(test); ++at) {
    samples.push_back(EngineControl->Evaluate(test, channel, at, EngineControl->DataMatrix(test, at, channel)));
  }
  const bool isSound = std::ranges::all_of(samples, [](float sample) { return std::isfinite(sample); });
  EngineControl->Info(test, channel, ch_formula, isSound ? QVariant(QString()) : former);
  for (int at = 0; isSound && at < int(samples.size()); ++at) {
    EngineControl->DataMatrix(test, at, channel, samples[size_t(at)]);
  }
  EngineControl->HPcalculate(test, HPC_ALL);
  if (isSound) MarkTestEdited(test);
  return isSound;
}

}  // namespace app
