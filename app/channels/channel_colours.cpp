#include "app/channels/channel_colours.h"

#include <QColor>

#include "app/channels/channel_settings.h"
#include "app/channels/chart_channels.h"
#include "app/channels/hooks.h"
#include "app/services/services.h"
#include "platform/forms/form.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"

namespace app {

using namespace shared;
using platform::Settings;

uint32_t GridColour = 0x606060;
uint32_t HighlightColour = 0x00FF00;
std::array<uint32_t, 8> UserColours{};

static const QString colourSection = "color32";

static const std::pair<int, uint32_t> channelColours[] = {
    {CH_ROLLER1, 0x0000FF}, {CH_ROLLER2, 0x5000F0},   {CH_ROLLER_M, 0x006000}, {CH_ENGINE, 0x40FFA0},
    {CH_POWER, 0x0000FF},   {CH_TORQUE, 0xFF0000},    {CH_CALC_RPM, 0x008000}, {CH_LOSSES_HP, 0x006000},
    {CH_PID_REF, 0xA000A0}, {CH_BRAKE1, 0x00A0FF},    {CH_BRAKE2, 0x50C000},   {CH_TERMO1, 0x40F0FF},
    {CH_ANA1, 0xFF00FF},    {CH_ENGINE_HP, 0x0068B0},
};
static const uint32_t testColours[] = {0x0000FF, 0xFF8C00, 0x00508C, 0x00FFFF, 0x008C8C, 0x00FF00, 0x008C00, 0x00008C};
static const uint32_t userColours[] = {0xFFFFFF, 0x000000, 0xFFFFA0, 0xFFFFFF, 0xD0F0D0, 0x000000, 0x0000FF, 0xFF8000};

static QString ChannelKeyName(int key) {
  return "color_" + HexText(key);
}

static uint32_t StoredColour(const QString& name, uint32_t fallback) {
  return uint32_t(HexToLong(Settings().Get(settingsOwner, colourSection, name, HexText(fallback))));
}

static void StoreColour(const QString& name, uint32_t colour) {
  QString text = HexText(colour);
  PadToSixDigits(text);
  Settings().Set(settingsOwner, colourSection, name, text);
}

void PadToSixDigits(QString& text) {
  text = text.rightJustified(6, '0');
}

// A colour that is the same at every start, unlike that of neighbouring keys, and to be seen on white and on black.
static uint32_t ColourOfKey(int key) {
  constexpr int goldenAngle = 137;
  return QColor::fromHsv(key * goldenAngle % 360, 220, 185).rgb() & 0xFFFFFF;
}

void LoadChannelColours() {
  std::map<int, uint32_t> defaults(std::begin(channelColours), std::end(channelColours));
  for (int channel = 0; channel < ChannelCount(); ++channel) {
    const int key = EngineControl->Gch(channel, ch_key).toInt();
    const auto fixed = defaults.find(key);
    const uint32_t colour = fixed == defaults.end() ? ColourOfKey(key) : fixed->second;
    EngineControl->Gch(channel, ch_color, StoredColour(ChannelKeyName(key), colour));
  }
  EngineControl->BackColor(uint32_t(HexToLong(GetSettingValue(settingsOwner, colourSection, "background", "FFFFFF"))));
  EngineControl->ForeColor(uint32_t(HexToLong(GetSettingValue(settingsOwner, colourSection, "text", "000000"))));
  for (int test = 0; test < int(std::size(testColours)); ++test) {
    EngineControl->Constant(-test - 1, float(StoredColour("test_" + QString::number(test), testColours[test])));
  }
  GridColour = StoredColour("grid_color", 0x606060);
  LoadUserColours();
  HighlightColour = StoredColour("highlight_color", 0x00FF00);
  ApplyChartViewOptions();
}

void LoadUserColours() {
  for (int slot = 0; slot < int(UserColours.size()); ++slot) {
    const QString text =
        Settings().Get(settingsOwner, colourSection, "user_color" + QString::number(slot), HexText(userColours[slot]));
    if (text.size() <= 6) UserColours[slot] = uint32_t(HexToLong(text));
  }
}

void SaveChannelColours() {
  for (int channel = 0; channel < ChannelCount(); ++channel) {
    SetChannelColour(EngineControl->Gch(channel, ch_key).toInt(), EngineControl->Gch(channel, ch_color).toUInt());
  }
  TellWindows(&ShowsChannelColours::UpdateColors);
}

void SetChannelColour(int key, uint32_t colour) {
  EngineControl->GchKey(key, ch_color, colour);
  StoreColour(ChannelKeyName(key), colour);
}

void SetTestColour(int test, uint32_t colour) {
  EngineControl->Constant(-test - 1, float(colour));
  StoreColour("test_" + QString::number(test), colour);
}

void DeleteChannelColours() {
  for (int channel = 0; channel < ChannelCount(); ++channel) {
    Settings().Delete(settingsOwner, colourSection, ChannelKeyName(EngineControl->Gch(channel, ch_key).toInt()));
  }
}

}  // namespace app
