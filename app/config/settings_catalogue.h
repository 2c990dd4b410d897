#pragma once

#include <QByteArray>
#include <QString>
#include <functional>
#include <limits>
#include <vector>

#include "engine/control/qview41.h"

// What the program keeps in its settings, each setting declared once.
namespace app {

// Where the value of a setting lives, and how it is written as text.
struct Place {
  Place(int16_t& value);
  Place(int32_t& value);
  Place(float& value);
  Place(QString& value);
  Place(QByteArray& channelKeys);
  explicit Place(std::function<QString()> text) : text(std::move(text)) {}
  Place(std::function<void(double)> setNumber, std::function<QString()> text)
      : setNumber(std::move(setNumber)), text(std::move(text)) {}
  Place(std::function<void(const QString&)> setText, std::function<QString()> text)
      : setText(std::move(setText)), text(std::move(text)) {}

  std::function<void(double)> setNumber;        // the number at the start of the text; else
  std::function<void(const QString&)> setText;  // the text itself
  std::function<QString()> text;
};

Place Hex(int32_t& value);     // "4B"
Place Colour(int32_t& value);  // "0xFFFFE0"
Place YesNo(int16_t& value);   // "Y", "N"
Place Folder(QString& value);  // ends with "/"; one that can not be on this computer is none
Place Flag(Place place);       // 0 or 1
Place Spaced(Place place);     // numbers as " .5"
Place Item(int item);          // of the engine, REC_CTRL_TYPE
Place WholeItem(int item);     // the same without a fraction
Place HexItem(int item);       // the key of a channel: "4A"
Place LiveTest(int item);      // TD_ENUM of the live test
Place Scale(int item);         // SI_ENUM or the key of a channel: the end of its chart scale
Place Ratio(float none);       // of the vehicle; `none` while nobody knows it
Place Cached(int key);         // a unit parameter on this side of the link; nothing is sent
using engine::QVView41;
Place Property(int (QVView41::*get)() const, void (QVView41::*set)(int));
Place Property(float (QVView41::*get)() const, void (QVView41::*set)(float));

// How a setting differs from one that is loaded and saved, and travels in settings files.
enum SettingTrait : int {
  NotImported = 1,             // read from the settings of this computer even while a file is imported
  OnlyHere = 2 | NotImported,  // no file ever holds it
  NotSaved = 4,                // others write it
  NotLoaded = 8,               // written for those who read the settings
  AlwaysDefault = 16,          // every load sets its default
  KeptWhenMissing = 32,        // its default is the value that it has
};

struct Setting {
  QString key, fallback;
  Place place;
  int traits = 0;
  double least = -std::numeric_limits<float>::max(), most = std::numeric_limits<float>::max();
};

void LoadSetting(const QString& section, const Setting& setting);
void SaveSetting(const QString& section, const Setting& setting);

// Settings that follow each other, and what is loaded or saved after them.
struct SettingsBlock {
  QString section;
  std::vector<Setting> settings;
  std::function<void()> loadMore = {}, saveMore = {};
};
void LoadBlock(const SettingsBlock& block);
void SaveBlock(const SettingsBlock& block);

const std::vector<SettingsBlock>& SettingsCatalogue();  // in the order of loading and saving
SettingsBlock AveragePowerSettings();

}  // namespace app
