/*
 * Keeps the gear ratios of the next test, finds by them the gear that a measured ratio belongs to,
 * and works out ratios from texts such as "46:16". ParseGearList must run after the list changes,
 * since UpdateCurrentGear goes by the parsed table and not by the list. A second store holds the
 * ratio of an imported test with its vehicle, against which DoubtOfRpmFactor compares the measured
 * one.
 */
#include "app/testsetup/gear_ratios.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testsetup/frm_test_data.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

static std::array<float, 10> GearRatioTable{};

void ParseGearList() {
  QString list = Config.CurrentTestHeader.gears_list;
  for (float& ratio : GearRatioTable) ratio = float(ParseDecimal(PopToken(list, '-')));
  if (auto* window = platform::Loaded<frmTestData>()) window->UpdateGearsList();
}

// Each gear reaches half way to the next one.
static int GearOfRatio(float ratio) {
  for (size_t gear = 0; gear + 1 < GearRatioTable.size(); ++gear) {
    // Ratios must fall from gear to gear: 3.5 before 2.1 gives 0.7, so 2.9 is gear 1. An equal or
    // higher neighbour leaves no positive width, and that gear matches nothing.
    const float half = (GearRatioTable[gear] - GearRatioTable[gear + 1]) / 2;
    if (std::abs(ratio - GearRatioTable[gear]) < half) return int(gear) + 1;
  }
  return 0;
}

void UpdateCurrentGear(float ratio) {
  const auto gear = float(EngineControl->ChValue(CH_ROLLER_M) == 0 ? 0 : GearOfRatio(ratio));
  EngineControl->ChValue(CH_CURRENT_GEAR, gear);
  EngineControl->ChRaw(CH_CURRENT_GEAR, gear);
}

static QString NextVehicle() {
  const NextTest& next = Config.CurrentTestHeader;
  return QStringList{next.customer, next.brand, next.model, next.plate}.join('|');
}

static struct {
  float ratio = 0;
  QString vehicle;
} imported;

void NoteImportedRatio(float ratio) {
  imported = {ratio, NextVehicle()};
}

const char* DoubtOfRpmFactor() {
  constexpr float slip = 0.05F;  // of tyres, from one day to the next
  if (RecCtrlInt(CTRL_RatioMode) != RM_USE_CLAMP || imported.vehicle != NextVehicle()) return "";
  // The tolerance is 5% of the measured ratio: 8.2 after an imported 4 is 0.2 away from 8, within
  // 0.41.
  if (std::abs(Bench.GearRatio - imported.ratio * 2) < Bench.GearRatio * slip)
    return "RPM factor may be wrong: the ratio is\ntwice that of the imported test.";
  if (std::abs(Bench.GearRatio - imported.ratio / 2) < Bench.GearRatio * slip)
    return "RPM factor may be wrong: the ratio is\nhalf that of the imported test.";
  return "";
}

void TakeFixedRatio(float ratio) {
  SetFixedRatio(ratio);
  SaveDynoProfile();
}

double ParseGearRatio(QString text) {
  if (text.startsWith('#')) PopToken(text, ' ');
  text.replace(':', '/');
  const double driven = ParseDecimal(PopToken(text, '/')), driving = ParseDecimal(text);
  // Without a divisor the first number counts alone: "3.5" is 3.5, while "#3 28:17" is 28 / 17.
  const double ratio = driving != 0 ? driven / driving : driven;
  return ratio > 0 ? std::min<double>(ratio, highestRatio) : 1;
}

static double ShownGearRatio(const QString& text) {
  return TextValue(FormatDecimals(ParseGearRatio(text), 3));
}

// Members are initialised in the order of their declaration, on which these expressions rely; the
// floor of 30 mm keeps the division for tyreToRoller from meeting a zero.
Drivetrain::Drivetrain(const QString& primaryDrive, const QString& gear, const QString& finalDrive,
                       const QString& tyreSize, double rollerDiameter)
    : primary(ShownGearRatio(primaryDrive)),
      gearbox(ShownGearRatio(gear)),
      final(ShownGearRatio(finalDrive)),
      tyreDiameter(std::max<int>(TyreDiameter(tyreSize), 30)),
      tyreToRoller(rollerDiameter / tyreDiameter),
      total(primary * gearbox * final * tyreToRoller) {}

}  // namespace app
