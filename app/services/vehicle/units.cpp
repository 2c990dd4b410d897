/*
 * Holds the units that the operator chose and puts them on the channels as a scale, an offset and
 * a unit text, so that readings are converted by how they are shown. ApplyUnits fills
 * MeasurementUnits from Bench, after which ApplyUnitScaleFactors combines the factors with the
 * weather correction and the gear ratio and writes them to the live channels. TakeChosenUnits does
 * the same between two snapshots, from which UnitChange carries typed values over to the new
 * units. The functions at the end derive road speed from roller diameters.
 */
#include "app/services/vehicle/units.h"

#include <cmath>

#include "app/services/program.h"
#include "app/services/text/language.h"
#include "app/services/text/numbers.h"
#include "platform/shown_number.h"
#include "shared/bench.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

BenchValues Bench;
Units MeasurementUnits;

Plausible HeldSpeeds() {
  const bool holdsVehicleEngine = RecCtrl(CTRL_vehicle) != 0 && Bench.GearRatio != 1;
  return holdsVehicleEngine ? engineSpeeds : machineSpeeds;
}

Plausible HeldSpeedOrNone() {
  Plausible speeds = HeldSpeeds();
  speeds.orNone = true;
  return speeds;
}

float StepHeldSpeed(float from, float to) {
  const Plausible speeds = HeldSpeeds();
  // With a least speed of 450, a step from 500 down to 400 stays at 500, while one from 0 up to
  // 100 goes to 450.
  return to < from && to < speeds.least ? from : speeds.Clamp(to);
}

constexpr float newtonsPerPound = 4.44528f;

static bool IsVehicleBench() {
  return RecCtrl(CTRL_vehicle) != 0;
}
int AuxTorqueMode() {
  const auto chosen = RecCtrlInt(CTRL_aux_torque_mode);
  return chosen == AT_NONE ? int(AT_UNCORRECTED) : chosen;
}

static void ChooseSpeed() {
  Units& units = MeasurementUnits;
  units.RpmAxisText = LangText(texts::Rpm);
  units.SpeedUnitText = !IsVehicleBench() ? units.RpmAxisText : Bench.unit_speed ? "MPH" : LangText(texts::Kmh);
  // RollerSpeedFactor divides by this: 100 km/h are shown as 62.15 MPH.
  RecCtrl(CTRL_coef_KMH, Bench.unit_speed ? 1.609f : 1.f);
}

static const QString fahrenheit = QStringLiteral("\u00BAF");

// An outside source may have put something else on a key of the engine's electronics, or what it measures in Fahrenheit
// itself: UnitOfSource gives that another text.
static bool HoldsTemperature(int key, const QString& unit) {
  // Outside of the range of the engine's electronics a key is taken to hold what it is named for,
  // whatever its unit text says.
  if (key < CH_OBD_BASE || key > CH_OBD_LAST) return true;
  return unit == fahrenheit || (unit.size() <= 2 && unit.endsWith('C'));
}

// The readings of the unit and those of the stored tests are converted alike.
static void Convert(int key, float scale, float offset, const QString& unit) {
  const auto show = [&](int test, int channel) {
    const auto info = [&](int item, const QVariant& value) { EngineControl->Info(test, channel, item, value); };
    // The old unit text decides, so it is read before it is overwritten. The texts written here
    // pass the same test again, which lets the operator switch back and forth.
    if (!HoldsTemperature(key, EngineControl->Info(test, channel, ch_unit).toString())) return;
    info(ch_graph_scale, scale);
    info(ch_graph_offset, offset);
    info(ch_unit, unit);
  };
  // Live readings are found by FindGch; the stored tests below have channel numbers of their own,
  // looked up test by test.
  show(TEST_GRD, EngineControl->FindGch(key));
  for (int test = 0; test < EngineControl->TestCount(); ++test) show(test, EngineControl->FindCh(test, key));
}

static void ChooseWeatherUnits() {
  Units& units = MeasurementUnits;
  units.PressureUnitText = Bench.unit_pressure ? "inHg" : "mbar";
  // 1013.25 mbar are shown as 29.92 inHg.
  units.pressureFactor = Bench.unit_pressure ? 1 / 33.8638 : 1;
  Convert(CH_WS_PRESS, float(units.pressureFactor), 0, units.PressureUnitText);

  units.TemperatureUnitText = Bench.unit_temp ? fahrenheit : QStringLiteral("\u00BAC");
  units.temperatureFactor = Bench.unit_temp ? 1.8f : 1.f;
  units.temperatureOffset = Bench.unit_temp ? 32.f : 0.f;
  for (const int key :
       {65, 66, 67, 68, 69, 70, 71, 72, int(CH_WS_TEMP), int(CH_OBD_ENGINE_TEMP), int(CH_OBD_INTAKE_AIR_TEMP)}) {
    Convert(key, units.temperatureFactor, units.temperatureOffset, units.TemperatureUnitText);
  }
}

const std::vector<PowerUnit>& PowerUnits() {
  // The position in this list is the number in Bench.unit_hp, so the order has to stay. The last
  // value is the watts in one unit.
  static const std::vector<PowerUnit> units = {{"HP", texts::Horsepower, "hp", " (mechanic)", 745},
                                               {"kW", texts::Kilowatt, "kw", "", 1000},
                                               {"PS", 0, "ps", " / HP metric", 736}};
  return units;
}

const PowerUnit& ChosenPowerUnit() {
  const auto chosen = size_t(std::max(Bench.unit_hp, 0));  // -1 is horsepower, too
  return PowerUnits()[chosen < PowerUnits().size() ? chosen : 0];
}

QString PowerUnit::Name() const {
  return text != 0 ? LangText(text) : name;
}

static void ChoosePowerAndTorque() {
  Units& units = MeasurementUnits;
  units.PowerUnitText = ChosenPowerUnit().Name();
  units.powerFactor = ChosenPowerUnit().watts;
  switch (Bench.unit_tq) {
    case -1:
    case 0:
      units.forceUnit = "N";
      units.torqueFactor = torqueUnits[0];
      break;
    case 1:
      units.forceUnit = "LB";
      units.torqueFactor = torqueUnits[1];
      break;
    case 2:
      units.forceUnit = "Kg";
      units.torqueFactor = torqueUnits[2];
      break;
  }
  // A wheel force is shown without its lever arm, as N instead of N*m.
  const bool isForce = AuxTorqueMode() == AT_WHEEL_FORCE;
  units.TorqueUnitText = Bench.unit_tq == 1 ? "FT*LB" : units.forceUnit + "*m";
  units.AuxTorqueUnitText = isForce ? units.forceUnit : units.TorqueUnitText;
  // Newtons and kilograms keep their factor when the metre falls away. A foot-pound does not turn
  // into a pound like that, which therefore has a factor of its own.
  units.auxTorqueFactor = isForce && Bench.unit_tq == 1 ? newtonsPerPound : units.torqueFactor;
}

static void NameAxes() {
  const Units& units = MeasurementUnits;
  const bool isVehicle = IsVehicleBench();
  QTabBar* optX = MainWindow.optX;
  if (!optX) return;
  optX->setTabText(
      1,
      (LangText(texts::AxisPrefix) + ' ' + (isVehicle ? units.SpeedUnitText : LangText(texts::RollerRpm))).trimmed());
  const QString names[] = {"T  ", isVehicle ? units.SpeedUnitText : units.RpmAxisText, units.RpmAxisText};
  // A tab bar without a current tab reports -1, and there are names for three tabs; both ends are
  // checked before the array is read.
  if (optX->currentIndex() >= 0 && optX->currentIndex() < 3) EngineControl->Xname(names[optX->currentIndex()]);
}

static void MendPickUps() {
  if (UnitClockFrequency == 0) UnitClockFrequency = 921600;
  const float teeth = Bench.GetUnitParameter(CMD_TEETH);
  // The unit's own count replaces the stored one where commands are supported and the unit has
  // reported a value; unsetParameter means that it has not.
  if (RecCtrl(CTRL_has_commands) != 0 && teeth > unsetParameter) {
    Bench.RollerTeeth[0] = ToLong(std::min(teeth, 255.f));
    Bench.Prescaler = Bench.EffectivePrescaler(Bench.RollerTeeth[0]);
  }
  // These bounds hold for stored values as well as for those of the unit: at least one tooth, and
  // a prescaler from 1 to 16.
  Bench.RollerTeeth[0] = std::max(Bench.RollerTeeth[0], 1);
  Bench.Prescaler = std::clamp<int16_t>(Bench.Prescaler, 1, 16);
}

// The order matters: ApplyUnitScaleFactors divides by the power and torque factors chosen just
// before it, and NameAxes shows the speed text from ChooseSpeed.
void ApplyUnits() {
  ChooseSpeed();
  ChooseWeatherUnits();
  ChoosePowerAndTorque();
  ApplyUnitScaleFactors();
  NameAxes();
  MendPickUps();
}

ShownUnit UnitOf(int test, int channel) {
  const auto info = [&](int item) { return EngineControl->Info(test, channel, item); };
  // A channel that does not exist has no key and gets a default ShownUnit.
  if (!info(ch_key).isValid()) return {};
  return {info(ch_graph_scale).toFloat(), info(ch_graph_offset).toFloat(), info(ch_unit).toString()};
}

ShownUnit LiveUnitOf(int key) {
  return UnitOf(TEST_GRD, EngineControl->FindGch(key));
}

ShownUnit UnitOfSource(int key, const QString& measured) {
  if (key != CH_OBD_ENGINE_TEMP && key != CH_OBD_INTAKE_AIR_TEMP) return {1, 0, measured};
  // Without its degree sign the text fails the test in HoldsTemperature, so that Convert later
  // leaves these readings alone instead of converting them a second time.
  if (measured == fahrenheit) return {1, 0, "F"};
  const Units& units = MeasurementUnits;
  return HoldsTemperature(key, measured)
             ? ShownUnit{units.temperatureFactor, units.temperatureOffset, units.TemperatureUnitText}
             : ShownUnit{1, 0, measured};
}

// The short number within reach, as operators type them; with more digits too many others would pass for one.
static float AsTyped(double value, double reach) {
  // Undoes the traces of a conversion: 100 km/h become 62.1504 MPH, and on the way back the
  // product lies so close to 100 that one digit is enough to give 100 again.
  reach *= 2e-6;  // a stored number has 7 digits
  for (int digits = 1; digits <= 4; ++digits) {
    const double shorter = QString::number(value, 'g', digits).toDouble();
    if (std::abs(shorter - value) <= reach) return float(shorter);
  }
  return std::abs(value) <= reach ? 0 : float(value);
}

float UnitChange::Value(int key, float shown) const {
  const ShownUnit &from = before[uint8_t(key)], &to = after[uint8_t(key)];
  // A scale of 0 can not be undone, so the value stays. Equal units return it untouched, without a
  // rounding.
  if (from.scale == 0 || (from.scale == to.scale && from.offset == to.offset)) return shown;
  // Back to the unscaled reading and out again in the new unit: 212 Fahrenheit less 32, divided by
  // 1.8, is 100 Celsius.
  const double value = (double(shown) - from.offset) / from.scale * to.scale;
  // The reach follows the larger part of the sum, not the sum itself: near zero the parts cancel,
  // but their rounding errors remain.
  return AsTyped(value + to.offset, std::max(std::abs(value), std::abs(double(to.offset))));
}

float UnitChange::Limit(int key, float shown) const {
  constexpr float nearestToNone = 1e-5f;
  // 0 stands for no limit and is not converted, or it would turn from Celsius into a limit of 32
  // Fahrenheit.
  const float value = shown == 0 ? 0 : Value(key, shown);
  // A real limit can land on 0, as 32 Fahrenheit does in Celsius. It is moved just beside it, so
  // that it still counts as a limit.
  return shown != 0 && value == 0 ? nearestToNone : value;
}

float UnitChange::Speed(float shown) const {
  if (speedFactor == 1 || shown == 0) return shown;
  return AsTyped(double(shown) * speedFactor, std::abs(double(shown) * speedFactor));
}

static std::vector<ShownUnit> LiveUnits() {
  std::vector<ShownUnit> units;
  // One entry for every value of a byte, so that UnitChange can use a key directly as the index.
  for (int key = 0; key < 256; ++key) units.push_back(LiveUnitOf(key));
  return units;
}

UnitChange TakeChosenUnits() {
  UnitChange change;
  ApplyUnitScaleFactors();  // another ratio or weather is no other unit
  change.before = LiveUnits();
  // Read before ApplyUnits overwrites it. Old divided by new is the factor for a typed speed: from
  // km/h to MPH it is 1 / 1.609.
  change.speedFactor = RecCtrl(CTRL_coef_KMH);
  ApplyUnits();
  change.after = LiveUnits();
  change.speedFactor /= RecCtrl(CTRL_coef_KMH);
  return change;
}

double ShownTemperature(double celsius) {
  return celsius * MeasurementUnits.temperatureFactor + MeasurementUnits.temperatureOffset;
}

QString FormatTemperature(float celsius) {
  // A value such as -0.04 comes out of FormatDecimals as "-0.0", which loses its sign here.
  return platform::WithoutMinusZero(FormatDecimals(ShownTemperature(celsius), 1));
}

QString FormatPressure(float mbar) {
  return FormatDecimals(mbar * MeasurementUnits.pressureFactor, 1);
}

int MeasuredRoller(int input) {
  // A parameter without a value is -999999, which is odd: its lowest bit is set, so the inputs are
  // not swapped until the unit has reported its options.
  const bool isLegacy = UnitModel() == DEVICE_QV5 && (int(Bench.GetUnitParameter(CMD_QVX_OPTIONS2)) & 1) == 0;
  // With rear drive such a unit has its first two inputs exchanged: input 0 belongs to roller 1
  // and input 1 to roller 0.
  return isLegacy && input < 2 && int(Bench.GetUnitParameter(CMD_DRIVE_MODE)) == WD_REAR ? 1 - input : input;
}

float RollerDiameterAt(int input) {
  const float tyre = Bench.TyreOnHubs();
  // On hubs the tyre's diameter counts for whichever input is asked for; otherwise it is that of
  // the roller which the input measures.
  return tyre > 0 ? tyre : Bench.RollerDiameter[size_t(MeasuredRoller(input))];
}

float MainRollerDiameter() {
  std::array<float, 4> ofInputs;
  for (int input = 0; input < 4; ++input) ofInputs[size_t(input)] = RollerDiameterAt(input);
  return CommonDiameter(EngineControl->Test(TEST_GRD, TD_rollers_array).toInt(), ofInputs);
}

void ApplyUnitScaleFactors() {
  // Without a correction factor from the weather the readings are shown as measured.
  const float weather = EngineControl->Test(TEST_GRD, TD_WSCorrFactor).toFloat(),
              correction = weather > 0 ? weather : 1;
  Units& units = MeasurementUnits;
  // The factors and the ratio are divisors below, so they are raised to their least values first,
  // in the shared state itself.
  units.powerFactor = std::max(units.powerFactor, 1.f);
  units.torqueFactor = std::max(units.torqueFactor, 1.f);
  Bench.GearRatio = std::max(Bench.GearRatio, unknownRatio);
  const float powerScale = correction / units.powerFactor;
  float torqueScale = correction / units.torqueFactor;
  // The gear ratio brings torque from the roller to the engine. Power has no such step, as a ratio
  // leaves it unchanged.
  if (Bench.GearRatio > unknownRatio) torqueScale /= Bench.GearRatio;
  EngineControl->Test(TEST_GRD, TD_Ratio, Bench.GearRatio);  // for formulas

  // The same scales as in stored tests: at the roller, as the force on its surface, else at the engine.
  float auxScale = torqueScale;
  if (AuxTorqueMode() == AT_ROLLER) {
    auxScale = correction / units.torqueFactor;
  } else if (AuxTorqueMode() == AT_WHEEL_FORCE) {
    if (Bench.RollerDiameter[0] == 0) Bench.RollerDiameter[0] = 1;
    // Force is torque divided by the radius, and mm of diameter over 2000 are metres of radius:
    // 400 mm give 0.2 m.
    auxScale = correction / units.auxTorqueFactor / (MainRollerDiameter() / 2000);
  }

  const auto show = [](int key, float scale, const QString& unit) {
    EngineControl->GchKey(key, ch_graph_scale, scale);
    EngineControl->GchKey(key, ch_unit, unit);
  };
  for (int key = 0; key < 256; ++key) {
    if (IsPowerKey(key) || key == CH_WHP_DIF || key == CH_EHP_DIF) show(key, powerScale, units.PowerUnitText);
    if (IsTorqueKey(key) || key == CH_TQ_DIF) show(key, torqueScale, units.TorqueUnitText);
  }
  // Written after the loop, so that this scale stands even if the loop has treated the key as a
  // torque.
  show(CH_AUX_TQ, auxScale, units.AuxTorqueUnitText);
}

float KmhPerRollerRpm(float diameter) {
  // A roller of 318.31 mm has a circumference of one metre, so 1 rpm is one metre per minute or
  // 0.06 km/h.
  return float(diameter / 1000.0 * 3.1415926535 / 60 * 3.6);
}

float RollerSpeedFactor(float diameter) {
  return KmhPerRollerRpm(diameter) / (Bench.unit_speed ? RecCtrl(CTRL_coef_KMH) : 1);
}

float VehicleSpeedFactor(float diameter) {
  // On a bench without a vehicle the factor is 1, which leaves the value in rpm.
  return IsVehicleBench() ? RollerSpeedFactor(diameter) : 1;
}

int32_t SpeedFromRpm(float rpm, float ratio) {
  const float speed = RollerSpeedFactor(MainRollerDiameter()) * rpm;
  // With a known ratio the rpm are those of the engine: 2000 rpm on that 318.31 mm roller make 120
  // km/h, and a ratio of 4 leaves 30. Below unknownRatio they are taken as the roller's own.
  return ToLong(ratio >= unknownRatio ? speed / ratio : speed);
}

}  // namespace app
