#include "app/channels/can_settings.h"

#include "app/services/services.h"
#include "shared/config_exchange.h"
#include "shared/rec_ctrl.h"

namespace app {

using namespace shared;
using platform::Settings;

int CanRatioChannel = 0;

static const QString section = "QVX_CAN";
constexpr int canChannels = 32;

static QString Stored(const QString& key, const QString& fallback) {
  return Settings().Get(settingsOwner, section, key, fallback);
}

static void Store(const QString& key, const QString& value) {
  Settings().Set(settingsOwner, section, key, value);
}

static QString ChannelKey(int channel) {
  return "CAN_ch" + QString::number(channel);
}

// Currents, voltages and temperatures of up to four supplies: identifier and definition word of each channel.
static void StorePowerSupplyChannels() {
  static const uint16_t words[] = {0x15, 0x15, 0x15, 0x15, 0x14, 0x14, 0x14, 0x14,
                                   0xF,  0xF,  0xE,  0xE,  0xD,  0xD,  0xC,  0xC};
  for (int channel = 0; channel < int(std::size(words)); ++channel) {
    const int supply = channel < 8 ? channel : channel % 4;
    Store(ChannelKey(channel), HexText(0x200 + 4 * supply) + '|' + HexText(words[channel]));
  }
}

void LoadCanSettings() {
  EngineControl->RecCtrl(CTRL_HP_CAN_ID, float(DecimalOrHex(Stored("HP_dataframe_ID", "0"))));
  const bool isFirst = TextValue(Stored("set_all_can_vrx", "1")) != 0;
  if (isFirst) StorePowerSupplyChannels();
  for (int channel = 0; channel < canChannels; ++channel) {
    QString definition = Stored(ChannelKey(channel), "0");
    EngineControl->SetCanData(channel, CAN_ID, HexToLong(PopToken(definition, '|')));
    EngineControl->SetCanData(channel, CAN_Word, HexToLong(definition));
  }
  if (isFirst) Store("set_all_can_vrx", "0");
  CanRatioChannel = ToInteger(DecimalOrHex(Stored("CAN_ratio_CH", "0x00")));
}

void SaveCanSettings() {
  for (int channel = 0; channel < canChannels; ++channel) {
    Store(ChannelKey(channel), HexText(uint32_t(EngineControl->GetCANdata(channel, CAN_ID))) + '|' +
                                   HexText(uint32_t(EngineControl->GetCANdata(channel, CAN_Word))));
  }
  Store("HP_dataframe_ID", "0x" + HexText(uint32_t(ToLong(EngineControl->RecCtrl(CTRL_HP_CAN_ID)))));
  Store("CAN_ratio_CH", "0x" + HexText(uint32_t(CanRatioChannel)));
}

}  // namespace app
