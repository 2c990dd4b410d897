#include "app/services/text/channel_texts.h"

#include <cmath>

#include "app/services/program.h"
#include "app/services/text/numbers.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

static int ChannelCount() {
  return EngineControl->Test(-1, TD_Channels).toInt();
}

static double RoundedTo(double value, int decimals) {
  const double power = std::pow(10, decimals);
  return std::nearbyint(value * power) / power;
}

double FrequencyOfTest(int test) {
  return KnownFrequency(EngineControl->Test(test, TD_Freq0).toInt());
}

double SecondsAt(int test, int position) {
  return (position - TestValue(test, TD_PreCount)) / FrequencyOfTest(test);
}

float XAxisValueAt(int test, int position) {
  const int mode = EngineControl->Mode();
  if (mode == GM_MODE_TIME) return float(SecondsAt(test, position));
  if (mode != GM_MODE_SPEED && mode != GM_MODE_RPM) return 0;
  const int channel = EngineControl->FindCh(test, CH_ROLLER_M);
  const double value = double(EngineControl->DataMatrix(test, position, channel)) * EngineControl->Xratio(test);
  return float(RoundedTo(value, mode == GM_MODE_SPEED ? 1 : EngineControl->Info(test, channel, ch_decs).toInt()));
}

QVariant ChannelItem(int test, int key, int item) {
  const int channel = EngineControl->FindCh(test, key);
  return channel >= 0 ? EngineControl->Info(test, channel, item) : EngineControl->GchKey(key, item);
}

QString ChannelLabelText(int test, int key) {
  const bool hasTests = EngineControl->TestCount() != 0;
  const auto item = [&](int channel, int item) {
    return hasTests ? EngineControl->Info(test, channel, item) : EngineControl->Gch(channel, item);
  };
  const int count = hasTests ? EngineControl->Test(test, TD_Channels).toInt() : ChannelCount();
  for (int channel = 0; channel < count; ++channel) {
    if (item(channel, ch_key).toInt() == key) {
      return item(channel, ch_name).toString() + "\r(" + item(channel, ch_unit).toString() + ')';
    }
  }
  return {};
}

uint32_t ChannelColour(int colourIndex, int key) {
  return ChannelColourByIndex(colourIndex, EngineControl->FindGch(key));
}

uint32_t ChannelColourByIndex(int colourIndex, int channel) {
  if (channel >= ChannelCount()) return 0;
  const uint32_t colour = EngineControl->GroupChannelColors() == GC_GROUP_BY_TEST
                              ? uint32_t(ToLong(EngineControl->Constant(-std::max(colourIndex, 0) - 1)))
                              : EngineControl->Gch(channel, ch_color).toUInt() & 0xFFFFFF;
  return colour ? colour : 1;  // 0 stands for none
}

QString FilterReportText(int filter) {
  if (filter <= 0) return "N/A";
  const double frequency = 6.283 / std::sqrt(filter);
  return "Min Test Time: " + FormatDecimals(5 / frequency, 2) +
         " sec (99%) \r\nCut Freq: " + FormatDecimals(frequency, 2) + " Hz";
}

}  // namespace app
