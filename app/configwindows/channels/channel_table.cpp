#include "app/configwindows/channels/channel_table.h"

#include "app/config/config.h"
#include "app/configwindows/hooks.h"
#include "app/configwindows/typed_numbers.h"
#include "app/devices/devices.h"
#include "platform/settings_store.h"
#include "shared/rec_ctrl.h"

namespace app {

using namespace shared;

struct ChannelColumnSpec {
  int heading;  // a language text
  double twips;
  int back;
  CH_ENUM item;
};

static constexpr int lockedChannelCell = 0xFFC0C0;
static constexpr ChannelColumnSpec channelColumns[COL_COUNT] = {
    {0, 450, 0, ch_key},
    {209, 550, 0, ch_chtype},
    {631, 550, lockedChannelCell, ch_hide},
    {185, 2200, 0xD0FFFF, ch_name},
    {497, 720, 0, ch_color},
    {186, 800, 0xD0FFD0, ch_unit},
    {269, 800, 0xD0D0FF, ch_maxv},
    {254, 800, 0xFFD0D0, ch_lowb},
    {187, 800, 0xFFD0D0, ch_uppb},
    {400, 800, 0xFFD0D0, ch_minzv},
    {204, 920, 0xA0D0FF, ch_decs},
    {188, 1050, 0xFFFFD0, ch_user_scale},
    {104, 620, 0xFFFFD0, ch_filter},
    {630, 780, 0xA0D0FF, ch_group},
    {230, 700, 0xA0D0FF, ch_timeoffset},
    {834, 550, 0xA0D0FF, ch_graph_side},
    {0, 620, 0xA0D0FF, ch_ref_line},
};

void EditChannel(int channel, CH_ENUM item, const QVariant& value) {
  EngineControl->Gch(channel, item, value);
  EngineControl->Gch(channel, ch_changed, 1);
}

QString WithoutSeparators(QString text) {
  for (const QChar separator : QString(channelTextSeparators)) text.remove(separator);
  return text;
}

void RenameChannel(int channel, QString name) {
  name = WithoutSeparators(name);
  if (name.trimmed().isEmpty()) name = ChannelNames(channel);
  const QString key = HexText(uint32_t(ChannelNumber(channel, ch_key))) + "_name";
  if (name == ChannelNames(channel)) {
    platform::Settings().Delete(settingsOwner, "channels", key);
  } else {
    platform::Settings().Set(settingsOwner, "channels", key, name);
  }
  EditChannel(channel, ch_name, name);
}

QString ChannelEntry(int key, const QString& name) {
  return HexText(key) + '-' + name;
}

QString ChannelColumnHeading(int col) {
  return col == COL_KEY ? "#" : col == COL_REF_LINE ? "Ref. Line" : LangText(channelColumns[col].heading);
}

double ChannelColumnWidth(int col) {
  return channelColumns[col].twips;
}

bool IsOfferedByUnit(int channel) {
  return !ChannelNumber(channel, ch_IsCalculated) &&
         Config.AvailableChannelKeys.contains(char(ChannelNumber(channel, ch_key)));
}

static QString ChannelSource(int channel) {
  static const QHash<int, QString> tags = {{CT_EXT, "EXT"}, {CT_WS, "WS"}, {CT_OBD, "ECU"}, {CT_CAN, "CAN"},
                                           {CT_VRX, "VRX"}, {CT_IR, "IR"}, {CT_EGA, "EGA"}};
  if (ChannelNumber(channel, ch_IsCalculated)) return "f(x)";
  return IsOfferedByUnit(channel) ? QString() : tags.value(ChannelNumber(channel, ch_chtype));
}

QString ChannelCellText(int channel, int col) {
  const QVariant value = EngineControl->Gch(channel, channelColumns[col].item);
  switch (col) {
    case COL_KEY:
      return HexText(value.toUInt());
    case COL_SOURCE:
      return ChannelSource(channel);
    case COL_HIDDEN:
    case COL_COLOUR:
      return {};
    case COL_NAME:
    case COL_UNIT:
      return value.toString();
    case COL_TIME_OFFSET:
      return NumberOrDash(value.toDouble() / FrameRate, 1);
    case COL_SIDE:
      return value.toInt() ? "R" : "L";
    default:
      const QString text = PlainNumber(value.toFloat());
      return col == COL_USER_SCALE && text.contains('E') ? FormatDecimals(value.toFloat(), 6) : text;
  }
}

bool IsChannelCellTyped(int channel, int col) {
  if (col == COL_SIDE) return !ChannelNumber(channel, ch_IsPower) && !ChannelNumber(channel, ch_IsTorque);
  return col >= COL_NAME && col != COL_COLOUR;
}

int ChannelCellColour(int channel, int col) {
  if (col == COL_SIDE && !IsChannelCellTyped(channel, col)) return lockedChannelCell;
  if (col == COL_USER_SCALE && ChannelNumber(channel, ch_key) > 128) return 0xF0F0F0;
  return channelColumns[col].back;
}

void StoreChannelCell(int channel, int col, const QString& text) {
  const CH_ENUM item = channelColumns[col].item;
  const double number = ParseDecimal(text);
  switch (col) {
    case COL_NAME:
      return RenameChannel(channel, text);
    case COL_UNIT:
      return EditChannel(channel, item, WithoutSeparators(text));
    case COL_DECIMALS:
      return EditChannel(channel, item, std::clamp(number, 0., 9.));
    case COL_TIME_OFFSET:  // whole frames; 0.58 s are 29 of them, not 28.99
      return EditChannel(channel, item, std::trunc(number * FrameRate * (1 + 1e-9)));
    case COL_SIDE:
      return EditChannel(channel, item, int(text.trimmed().toUpper() == "R"));
    default:
      EditChannel(channel, item, number);
      if (col == COL_USER_SCALE) SendExtChannelScale(channel);
  }
}

bool ChannelView::Shows(int channel) const {
  static const QHash<int, int> groups = {{CT_CAN, Can},    {CT_A5V, Analogue}, {CT_ATC, Analogue}, {CT_UCC, Calculated},
                                         {CT_OBD, Ecu},    {CT_VRX, Supplies}, {CT_EGA, Gas},      {CT_IR, Gas},
                                         {CT_WS, Weather}, {CT_EXT, External}};
  const int type = ChannelNumber(channel, ch_chtype);
  if (onlyActive && ChannelNumber(channel, ch_available) < AVAIL_SW) return false;
  if ((!internal && ChannelNumber(channel, ch_IsInternal)) || (!debug && type == CT_DCC)) return false;
  return group == All || group == groups.value(type, Device);
}

bool LimitChannelRates() {
  // A unit that has not told its version may be any.
  const int firmware = RecCtrlInt(CTRL_vFW);
  bool isLimited = false;
  for (int channel = 0; firmware > 0 && firmware <= 3 && channel < ChannelCount(); ++channel) {
    if (EngineControl->Gch(channel, ch_freq).toDouble() <= FrameRate) continue;
    EngineControl->Gch(channel, ch_freq, FrameRate);
    isLimited = true;
  }
  return isLimited;
}

void RequestChannelList() {
  if (!EngineControl->Connected()) return;
  AskChannelList();
}

}  // namespace app
