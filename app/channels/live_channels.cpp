/*
 * Sets how raw readings of the unit become channel values, and asks the unit for channel rates.
 * Scales are written straight into the engine's live channels; only the engine speed multiplier is
 * also saved as the operator's change.
 */
#include "app/channels/live_channels.h"

#include "app/channels/can_settings.h"
#include "app/channels/channel_settings.h"
#include "app/channels/hooks.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "platform/clock.h"
#include "platform/text.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"

namespace app {

using namespace shared;

void SetAnalogResolution(bool high) {
  static int lastResolution = -1;  // none yet
  // The same resolution again returns without touching the engine.
  if (lastResolution == int(high)) return;
  lastResolution = high;
  for (int i = 0; i <= CH_ANA8 - CH_ANA1; ++i) {
    // Full count stands for 5 volts: at high resolution a raw 16384 gives about 2.5, at low
    // resolution 1023 gives 5.
    EngineControl->GchKey(CH_ANA1 + i, ch_raw_scale, high ? 5 / 32767.f : 5 / 1023.f);  // volts
    EngineControl->GchKey(CH_TERMO1 + i, ch_raw_scale, high ? 0.1f : 1.f);
  }
}

bool SendChannelFrequency(int key, int second, int value) {
  QByteArray command = "F";
  char check = 'F';
  for (const int number : {key, second, value}) {
    if (number < 0 || number > 255) return false;
    command += char(number);
    // The last byte is the XOR of all before it, 'F' included: for 0x31, 1 and 10 it goes 0x46,
    // 0x77, 0x76, 0x7C.
    check = char(check ^ number);
  }
  command += check;
  EngineControl->PortOutput(platform::FromBytes(command), int(command.size()));
  return true;
}

struct RpmDivider {
  const char* text;
  float scale;
};
static constexpr RpmDivider dividers[] = {{"/4", 0.25f}, {"/3", 0.3333f}, {"/2", 0.5f}, {"x1", 1}, {"x2", 2}};

void FillRpmDividerCombo(QComboBox* combo) {
  const float scale = EngineControl->GchKey(CH_ENGINE, ch_user_scale).toFloat();
  int selected = 3;  // x1
  combo->clear();
  for (const auto& divider : dividers) {
    // Comparing floats exactly works because SetRpmDivider stores these same constants. Any other
    // scale shows as x1.
    if (divider.scale == scale) selected = combo->count();
    combo->addItem(divider.text);
  }
  combo->setCurrentIndex(selected);
}

void SetRpmDivider(const QString& text) {
  for (const auto& divider : dividers) {
    if (text == divider.text) EngineControl->GchKey(CH_ENGINE, ch_user_scale, divider.scale);
  }
  EngineControl->GchKey(CH_ENGINE, ch_changed, 1);
  SaveChannelRecord(EngineControl->FindGch(CH_ENGINE));
}

}  // namespace app
