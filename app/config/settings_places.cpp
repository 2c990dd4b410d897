/*
 * Turns values, wherever they live, into text and back, and moves them to and from the settings. A
 * Place is a pair of closures: one takes a number or a text, the other gives the text. LoadSetting
 * picks a text by the traits of the setting and hands it to the Place; SaveSetting asks the Place
 * for its text and chooses where to write it. Places of variables hold references, so the
 * variables must outlive them. Places of the engine look up EngineControl at each call, so it must
 * exist by then.
 */
#include <QDir>
#include <cmath>

#include "app/config/link/unit_parameters.h"
#include "app/config/number_text.h"
#include "app/config/settings_catalogue.h"
#include "app/services/services.h"
#include "platform/text.h"
#include "shared/channel_fields.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

Place::Place(int16_t& value)
    : setNumber([&value](double number) { value = ToInteger(number); }),
      text([&value] { return QString::number(value); }) {}

Place::Place(int32_t& value)
    : setNumber([&value](double number) { value = ToLong(number); }),
      text([&value] { return QString::number(value); }) {}

Place::Place(float& value)
    : setNumber([&value](double number) { value = float(number); }), text([&value] { return PlainNumber(value); }) {}

Place::Place(QString& value)
    : setText([&value](const QString& text) { value = text; }), text([&value] { return value; }) {}

Place::Place(QByteArray& channelKeys)
    : setText([&channelKeys](const QString& text) { channelKeys = platform::ToBytes(text); }),
      text([&channelKeys] { return platform::FromBytes(channelKeys); }) {}

Place Hex(int32_t& value) {
  return {[&value](const QString& text) { value = HexToLong(text); }, [&value] { return HexText(uint32_t(value)); }};
}

Place Colour(int32_t& value) {
  // The "&" keeps four digits from being read as a negative number.
  return {[&value](const QString& text) { value = ParseHexLiteral(text + '&') & 0xFFFFFF; },
          [&value] { return "0x" + HexText(value & 0xFFFFFF); }};
}

Place YesNo(int16_t& value) {
  // Only a capital "Y" counts as yes; "y", "Yes" and an empty text all give 0.
  return {[&value](const QString& text) { value = text == "Y"; }, [&value] { return QString(value ? "Y" : "N"); }};
}

Place Folder(QString& value) {
  return {[&value](const QString& text) {
            // Backslashes are turned first, so that the check for the last slash sees them:
            // "C:\Tests\" becomes "C:/Tests/" without a second one. Where a drive letter does not
            // make a path absolute, the same text ends up empty.
            QString folder = QString(text).replace('\\', '/');
            if (!QDir::isAbsolutePath(folder)) folder.clear();
            if (!folder.isEmpty() && !folder.endsWith('/')) folder += '/';
            // A settings file may come from a computer with other folders.
            if (!SettingsRedirected || QFileInfo(folder).isWritable()) value = folder;
          },
          [&value] { return value; }};
}

// The wrapped place must be one that takes numbers, as its setNumber is copied here. Loading 5
// stores 1, and a variable that holds 5 is still saved as "1".
Place Flag(Place place) {
  return {[set = place.setNumber](double number) { set(number != 0); },
          [text = place.text] { return QString(text() == "0" ? "0" : "1"); }};
}

Place Spaced(Place place) {
  // The old closure is copied into the new one before it is replaced. Loading stays as it was.
  place.text = [text = place.text] { return SpacedNumber(float(TextValue(text()))); };
  return place;
}

Place Item(int item) {
  return {[item](double number) { RecCtrl(item, float(number)); }, [item] { return PlainNumber(RecCtrl(item)); }};
}

Place WholeItem(int item) {
  Place place = Item(item);
  place.setNumber = [set = place.setNumber](double number) { set(ToInteger(number)); };
  return place;
}

Place HexItem(int item) {
  // The engine holds the key as a float: "4A" is kept as 74 and written as "4A" again.
  return {[item](const QString& text) { RecCtrl(item, float(HexToLong(text))); },
          [item] { return HexText(uint32_t(ToLong(RecCtrl(item)))); }};
}

Place LiveTest(int item) {
  return {[item](double number) { EngineControl->Test(TEST_GRD, item, number); },
          [item] { return PlainNumber(EngineControl->Test(TEST_GRD, item).toFloat()); }};
}

Place Scale(int item) {
  // The sign tells the two kinds of item apart, once, when the place is made.
  if (item >= 0) {
    return {[item](double number) { EngineControl->GchKey(item, ch_max, float(number)); },
            [item] { return PlainNumber(EngineControl->GchKey(item, ch_max).toFloat()); }};
  }
  return {[item](double number) { EngineControl->ScaleInfo(item, float(number)); },
          [item] { return PlainNumber(EngineControl->ScaleInfo(item)); }};
}

Place Ratio(float none) {
  return {[none](double number) {
            auto ratio = float(number);
            // Cleared first, so that a text without a usable ratio leaves it unknown. An unknown
            // ratio is saved as `none`, and reading `none` back must not make it known: with
            // `none` at 4, the text "4" leaves 0 here.
            Bench.GearRatio = 0;
            if (ratio > unknownRatio && ratio != none) TakeRatio(ratio);
          },
          [none] { return PlainNumber(Bench.GearRatio > unknownRatio ? Bench.GearRatio : none); }};
}

Place Cached(int key) {
  return {[key](double number) {
            // GetUnitParameter gives this marker for a parameter without a value, so it can stand
            // in the settings; loading it leaves the parameter alone.
            if (float(number) != unsetParameter) SetUnitParameter(key, float(number));
          },
          [key] { return PlainNumber(GetUnitParameter(key)); }};
}

Place Property(int (QVView41::*get)() const, void (QVView41::*set)(int)) {
  return {[set](double number) { (EngineControl->*set)(ToLong(number)); },
          [get] { return QString::number((EngineControl->*get)()); }};
}

Place Property(float (QVView41::*get)() const, void (QVView41::*set)(float)) {
  return {[set](double number) { (EngineControl->*set)(float(number)); },
          [get] { return PlainNumber((EngineControl->*get)()); }};
}

void LoadSetting(const QString& section, const Setting& setting) {
  if (setting.traits & NotLoaded) return;
  QString text = setting.traits & KeptWhenMissing ? setting.place.text() : setting.fallback;
  // OnlyHere contains this bit too, so those settings are also read here. The test comes before
  // AlwaysDefault, which therefore has no effect on them.
  if (setting.traits & NotImported) {
    text = platform::Settings().Get(settingsOwner, section, setting.key, text);
  } else if (!(setting.traits & AlwaysDefault)) {
    text = GetSettingValue(settingsOwner, section, setting.key, text);
  }
  if (setting.place.setNumber) {
    // The limits hold for the default as well as for a stored text: with a range of 0 to 100,
    // "250" is loaded as 100. Places that take text have no limits.
    setting.place.setNumber(std::clamp(TextValue(text), setting.least, setting.most));
  } else {
    setting.place.setText(text);
  }
}

void SaveSetting(const QString& section, const Setting& setting) {
  if (setting.traits & NotSaved) return;
  const QString text = setting.place.text();
  // OnlyHere is two bits, and both must be set. A setting that is merely NotImported has one of
  // them and takes the other branch.
  if ((setting.traits & OnlyHere) == OnlyHere) {
    platform::Settings().Set(settingsOwner, section, setting.key, text);
  } else {
    SaveSettingValue(settingsOwner, section, setting.key, text);
  }
}

void LoadBlock(const SettingsBlock& block) {
  for (const Setting& setting : block.settings) LoadSetting(block.section, setting);
  // Runs after the last setting of the block, so it can rely on all their values.
  if (block.loadMore) block.loadMore();
}

void SaveBlock(const SettingsBlock& block) {
  for (const Setting& setting : block.settings) SaveSetting(block.section, setting);
  if (block.saveMore) block.saveMore();
}

}  // namespace app
