#include "app/channels/channel_settings.h"

#include <QPointer>

#include "app/channels/can_settings.h"
#include "app/channels/channel_colours.h"
#include "app/channels/channel_groups.h"
#include "app/channels/chart_channels.h"
#include "app/channels/hooks.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "platform/files.h"
#include "platform/places.h"
#include "platform/text.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;
using platform::Settings;

QStringList UserScalePresets;

static const QString channelSection = "channels";

enum class Kind { Text, Number, Scale };
struct RecordField {
  CH_ENUM item;
  Kind kind = Kind::Number;
};
static constexpr RecordField recordFields[] = {
    {ch_name, Kind::Text},
    {ch_unit, Kind::Text},
    {ch_maxv},
    {ch_uppb},
    {ch_lowb},
    {ch_minzv},
    {ch_user_scale, Kind::Scale},
    {ch_decs},
    {ch_user_type},
    {ch_filter},
    {ch_formula, Kind::Text},
    {ch_group},
    {ch_user_offset},
    {ch_alarm_max},
    {ch_alarm_min},
    {ch_interpolate},
    {ch_hide},
    {ch_timeoffset},
    {ch_ref_line},
    {ch_signed},
    {ch_graph_side},
};
static constexpr int oldestRecord = 19;  // fields of the first versions; what they lack stays as it is

constexpr int tablePoints = 20;

int ChannelCount() {
  return EngineControl ? EngineControl->Test(TEST_GRD, TD_Channels).toInt() : 0;
}

static QString StoredChannelText(const QString& key, const QString& fallback = {}) {
  return Settings().Get(settingsOwner, channelSection, key, fallback);
}

static void StoreChannelText(const QString& key, const QString& value) {
  Settings().Set(settingsOwner, channelSection, key, value);
}

static QString HexKey(int channel) {
  return HexText(EngineControl->Gch(channel, ch_key).toInt());
}

static QString RecordOf(int channel) {
  QStringList record;
  for (const auto& [item, kind] : recordFields) {
    const QVariant value = EngineControl->Gch(channel, item);
    if (kind == Kind::Text) {
      record += value.toString().remove('|');
    } else {
      record += (kind == Kind::Scale ? "+" : "") + SpacedNumber(value.toFloat());
    }
  }
  return record.join('|');
}

static void TakeRecord(int channel, QString record) {
  int count = 0;
  for (const auto& [item, kind] : recordFields) {
    if (++count > oldestRecord && record.isEmpty()) return;
    const QString field = PopToken(record, '|');
    if (kind == Kind::Text) {
      EngineControl->Gch(channel, item, field);
    } else if (kind == Kind::Scale) {
      EngineControl->Gch(channel, item, field.startsWith('+') ? float(TextValue(field.mid(1))) : 1.f);
    } else {
      EngineControl->Gch(channel, item, float(TextValue(field)));
    }
  }
}

// Answers the number of points; the others stay as they are.
static int TakeTable(int channel, QString table) {
  int point = 0;
  for (; !table.isEmpty(); ++point) {
    EngineControl->VoltageArray(channel, point, float(TextValue(PopToken(table, '|'))));
    EngineControl->ValueArray(channel, point, float(TextValue(PopToken(table, '|'))));
  }
  return point;
}

// The engine gives its defaults only once, so they are kept from before the first settings were loaded.
struct DefaultChannel {
  QString record, rawScale;
  int addToNewTests = 0;
};

static QString RawScaleOf(int channel) {
  return SpacedNumber(EngineControl->Gch(channel, ch_raw_scale).toFloat()) + '|' +
         SpacedNumber(EngineControl->Gch(channel, ch_raw_offset).toFloat());
}

// Only a CAN channel has a raw scale that the operator chooses: with a definition file.
static void TakeRawScale(int channel, QString text) {
  if (text.isEmpty() || EngineControl->Gch(channel, ch_chtype).toInt() != CT_CAN) return;
  EngineControl->Gch(channel, ch_raw_scale, float(TextValue(PopToken(text, '|'))));
  EngineControl->Gch(channel, ch_raw_offset, float(TextValue(text)));
}

static const std::vector<DefaultChannel>& DefaultChannels() {
  static QPointer<engine::QVView41> owner;
  static std::vector<DefaultChannel> channels;
  if (std::exchange(owner, EngineControl) == EngineControl) return channels;
  channels.clear();
  for (int channel = 0; channel < ChannelCount(); ++channel) {
    channels.push_back({RecordOf(channel), RawScaleOf(channel), EngineControl->Gch(channel, ch_add_calc).toInt()});
  }
  return channels;
}

void ResetChannelSettings() {
  DeleteSettingsSection(channelSection);
  DeleteChannelColours();
  int channel = 0;
  for (const DefaultChannel& original : DefaultChannels()) {
    TakeRecord(channel, original.record);
    TakeRawScale(channel, original.rawScale);
    TakeTable(channel, QString("0|0|").repeated(tablePoints));
    EngineControl->Gch(channel, ch_add_calc, original.addToNewTests);
    EngineControl->Gch(channel++, ch_changed, 0);
  }
  LoadChannelSettings();
}

static void LoadChannel(int channel, bool mayReplaceRollers) {
  const int key = EngineControl->Gch(channel, ch_key).toInt();
  const QString hex = HexKey(channel);
  if (const QString record = StoredChannelText(hex + "_cfg"); !record.isEmpty()) {
    TakeRecord(channel, record);
    if (const QString formula = StoredChannelText(hex + "_formula"); !formula.isEmpty()) {
      EngineControl->Gch(channel, ch_formula, formula);
    }
    if ((key == CH_ROLLER_M || key == CH_ENGINE) && !mayReplaceRollers &&
        !EngineControl->Gch(channel, ch_formula).toString().isEmpty()) {
      EngineControl->Gch(channel, ch_formula, QString());
      StoreChannelText(hex + "_formula", {});
    }
    TakeTable(channel, StoredChannelText(hex + "_table"));
    TakeRawScale(channel, StoredChannelText(hex + "_raw"));
    EngineControl->Gch(channel, ch_changed, 1);
  } else if (key == CH_LAMBDA1 || key == CH_LAMBDA2) {
    ApplyUserScalePreset(channel, "21");
  }
  if (EngineControl->Gch(channel, ch_chtype).toInt() == CT_UCC) {
    const QString stored = StoredChannelText(hex + "_add_calc");
    if (!stored.isEmpty()) EngineControl->Gch(channel, ch_add_calc, ToInteger(TextValue(stored)));
  }
}

void LoadChannelSettings() {
  if (!EngineControl) return;
  DefaultChannels();
  LoadUserScalePresets();
  BuildChannelGroups();
  LoadChannelGroupTabs(MainWindow.optGroups);

  // Character n stands for channel n: "1" is visible.
  QString view = StoredChannelText("view");
  if (view.isEmpty()) view = QString(CH_ENGINE - 1, '0') + "111";
  hooks::BindObdiiChannels();
  LoadCanSettings();
  LoadChannelColours();

  const bool mayReplaceRollers =
      TextValue(Settings().Get(settingsOwner, "enables", "enable_calculated_roller_channel", "0")) != 0;
  for (int channel = 0; channel < ChannelCount(); ++channel) {
    const int key = EngineControl->Gch(channel, ch_key).toInt();
    EngineControl->Gch(channel, ch_visible, int(TextValue(view.mid(key - 1, 1)) > 0));
    LoadChannel(channel, mayReplaceRollers);
  }
  ApplyPowerTorqueScaleGroups();
}

void SaveChannelRecord(int channel) {
  if (channel < 0 || channel >= ChannelCount()) return;
  const QString hex = HexKey(channel);
  StoreChannelText(hex + "_cfg", RecordOf(channel));

  QString table;
  if (EngineControl->Gch(channel, ch_interpolate).toInt()) {
    for (int point = 0; point < tablePoints; ++point) {
      table += SpacedNumber(EngineControl->VoltageArray(channel, point)) + '|' +
               SpacedNumber(EngineControl->ValueArray(channel, point)) + '|';
    }
  }
  StoreChannelText(hex + "_table", table);
  if (EngineControl->Gch(channel, ch_chtype).toInt() == CT_CAN) StoreChannelText(hex + "_raw", RawScaleOf(channel));
  if (EngineControl->Gch(channel, ch_chtype).toInt() == CT_UCC) {
    StoreChannelText(hex + "_add_calc", QString::number(EngineControl->Gch(channel, ch_add_calc).toInt()));
    StoreChannelText(hex + "_formula", EngineControl->Gch(channel, ch_formula).toString());
  }
  if (EngineControl->Gch(channel, ch_key).toInt() == CH_IGN_ANGLE) {
    StoreChannelText(hex + "_offset", SpacedNumber(EngineControl->Gch(channel, ch_user_offset).toFloat()));
  }
}

void SaveChangedChannels(QWidget* window) {
  if (!EngineControl) return;
  const QPointer<QWidget> waiting = window;
  if (waiting) waiting->setCursor(Qt::WaitCursor);
  for (int channel = 0; channel < ChannelCount(); ++channel) {
    if (EngineControl->Gch(channel, ch_changed).toInt()) SaveChannelRecord(channel);
  }
  SaveCanSettings();
  SaveChannelGroups();
  if (waiting) waiting->unsetCursor();
}

void ConvertChannelLimits(const UnitChange& units) {
  for (int channel = 0; channel < ChannelCount(); ++channel) {
    const int key = EngineControl->Gch(channel, ch_key).toInt();
    const auto convert = [&](int item, float (UnitChange::*convert)(int, float) const) {
      const float shown = EngineControl->Gch(channel, item).toFloat(), converted = (units.*convert)(key, shown);
      if (converted == shown) return;
      EngineControl->Gch(channel, item, converted);
      EngineControl->Gch(channel, ch_changed, 1);
    };
    const bool isBounded = EngineControl->Gch(channel, ch_uppb).toFloat() != 0;
    if (isBounded) convert(ch_lowb, &UnitChange::Value);  // else there is no lower one either
    for (const int item : {ch_uppb, ch_alarm_max, ch_alarm_min, ch_ref_line}) convert(item, &UnitChange::Limit);
  }
}

static QString IdOf(QString preset) {
  return PopToken(preset, '|');
}

static QString PresetOf(const QString& id) {
  for (const QString& preset : UserScalePresets) {
    if (IdOf(preset) == id) return preset;
  }
  return {};
}

void LoadUserScalePresets() {
  static const QString name = "user_scales.ini";
  UserScalePresets.clear();
  const QString path = platform::FindFile(name);
  const QByteArray bytes = path.isEmpty() ? QByteArray() : platform::ReadFile(path);
  if (bytes.isNull()) {
    QString text = LangText(texts::FileNotFound);
    if (text.isEmpty()) text = "File '%s' not found!";
    ShowMessage(text.replace("%s", name), MessageIcon::Warning);
    return;
  }
  for (const QString& item : CommaItems(platform::FromBytes(bytes))) {
    const QString preset = item.trimmed();
    const bool isPreset = !preset.isEmpty() && !preset.startsWith('#');
    if (isPreset && PresetOf(IdOf(preset)).isEmpty()) UserScalePresets += preset;
  }
}

void ApplyUserScalePreset(int channel, const QString& id) {
  QString preset = PresetOf(id);
  if (preset.isEmpty()) return;
  const ShownUnit shown = UnitOf(TEST_GRD, channel);
  const auto number = [&] { return float(TextValue(PopToken(preset, '|'))); };
  PopToken(preset, '|');  // id and name
  PopToken(preset, '|');
  EngineControl->Gch(channel, ch_user_type, ToInteger(TextValue(id)));
  EngineControl->Gch(channel, ch_user_scale, number());
  EngineControl->Gch(channel, ch_user_offset, number());
  const float maximum = number();
  EngineControl->Gch(channel, ch_maxv, maximum);
  EngineControl->Gch(channel, ch_uppb, shown.Shown(maximum));
  EngineControl->Gch(channel, ch_lowb, shown.Shown(number()));
  const QString unit = PopToken(preset, '|');
  EngineControl->Gch(channel, ch_unit, shown.IsAsStored() ? unit : shown.text);  // the operator may have chosen ºF
  EngineControl->Gch(channel, ch_decs, number());
  EngineControl->Gch(channel, ch_changed, 1);

  const bool hasTable = !preset.trimmed().isEmpty();
  EngineControl->Gch(channel, ch_interpolate, int(hasTable));
  if (!hasTable) return;
  for (int point = TakeTable(channel, preset); point < tablePoints; ++point) {
    EngineControl->VoltageArray(channel, point, 0);
    EngineControl->ValueArray(channel, point, 0);
  }
}

}  // namespace app
