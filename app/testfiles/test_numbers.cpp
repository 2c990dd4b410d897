/*
 * Ties columns of the test list to the engine items that hold the same value, with the form of the
 * cell and the limits for its number. TestList::Number looks here to learn whether the engine has
 * to be written too, and the test header to find the item behind a column. A column that is absent
 * holds only text as far as this table is concerned.
 */
#include "app/testfiles/test_numbers.h"

#include "app/testfiles/test_list.h"
#include "shared/bench.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;
using T = TestNumber;

// Each range gives the least value and then the most.
constexpr Plausible positive{0, 1e6}, onOrOff{0, 1}, slipLimits{0, 1.05};
constexpr Plausible inertiaOfRoller{0.001, rollerInertiaLimits.most};  // without one it would deliver no power
// Every column may stand here only once, because the search stops at the first match. An entry
// with inListAlone has a form and limits, but its number is never written to the engine. Diameters
// and inertias of rollers 2 to 4 have no column names of their own and are counted from the first:
// Diameter1 + 3 is column 51, just before ClutchFilter at 52.
constexpr TestNumber testNumbers[] = {
    {column::Displacement, inListAlone, T::AsNumber, {-1, 1e6}},  // -1 is none
    {column::EngineCorrected, TD_Enable_EngInertia, T::YesOrNo},
    {column::EngineInertia, TD_EngineInertia, T::AsNumber, engineInertiaLimits},
    {column::DrivetrainCorrected, inListAlone, T::YesOrNo},
    {column::DrivetrainInertia, inListAlone, T::AsNumber, engineInertiaLimits},
    {column::TransmissionCorrection, TD_TransCorr, T::AsTyped, {}, {0, 30}},
    {column::AwdLinkCorrection, TD_AWDLinkCorr, T::AsTyped, {0, 20}},
    {column::Ratio, TD_Ratio, T::AsTyped, {}, {0, 250}},
    {column::Temperature, inListAlone, T::AsTyped, roomTemperature},
    {column::Humidity, inListAlone, T::AsTyped, humidityLimits},
    {column::Pressure, inListAlone, T::AsTyped, pressureLimits},
    {column::CorrectionFactor, TD_WSCorrFactor, T::AsTyped, correctionOrNone},
    {column::AirDensity, TD_AirDensity, T::AsTyped, {0, 2}},
    {column::UpdateLosses, TD_UpdateLossesByComp, T::AsTyped, onOrOff},
    {column::TimeOffset, TD_TimeOffset, T::AsInEngine, {-1e6, 1e6}},
    {column::Weight, TD_Weight, T::OneDecimal, weightLimits},
    {column::TyreDiameter, TD_WheelDiameter, T::AsInEngine, tyreDiameterLimits},
    {column::Diameter1, TD_Diameter1, T::AsTyped, positive},
    {column::Diameter1 + 1, TD_Diameter2, T::AsTyped, positive},
    {column::Diameter1 + 2, TD_Diameter3, T::AsTyped, positive},
    {column::Diameter1 + 3, TD_Diameter4, T::AsTyped, positive},
    {column::ClutchFilter, TD_ClutchFilter, T::AsInEngine, {}, {0, 3}},
    {column::EnhancedFilter, TD_EnhancedFilter, T::AsInEngine, {}, onOrOff},
    // The engine's have that of the drivetrain added, see ApplyInertias.
    {column::Inertia1, TD_Inertia1, T::AsInEngine, inertiaOfRoller},
    {column::Inertia1 + 1, TD_Inertia2, T::AsInEngine, inertiaOfRoller},
    {column::Inertia1 + 2, TD_Inertia3, T::AsInEngine, inertiaOfRoller},
    {column::Inertia1 + 3, TD_Inertia4, T::AsInEngine, inertiaOfRoller},
    {column::Slip, inListAlone, T::AsNumber, slipLimits},  // of older programs; typed, it is the one below
    {column::SlipCompensation, TD_Slip_Comp, T::AsInEngine, slipLimits},
    {column::UnitModel, TD_QVx_device, T::AsTyped, {DEVICE_QV1, DEVICE_QV6}},
    {column::TestMode, TD_Test_Mode, T::AsTyped, {TM_INERTIAL, TM_END - 1}},
    {column::AwdMode, TD_AWD_mode, T::AsTyped, {AWD_NO, AWD_4_HUB}},
    {column::DriveMode, TD_transmission, T::AsTyped, {0, 127}},
    {column::PolynomCoasting, TD_UsePolynomCoast, T::AsTyped, onOrOff},
    {column::PolynomPower, TD_UsePolynomHP, T::AsTyped, onOrOff},
    {column::RollerFilter, TD_RollerFilter, T::AsTyped, {0, 200}},
    {column::HighFilter, TD_HFfilter, T::AsTyped, {0, 20}},
    {column::LowPassFilter, TD_LPfilter, T::AsTyped, {0, 200}},
    {column::CellCoasting, TD_disable_cell_coast, T::AsTyped, onOrOff},
    {column::BrakedCoasting, TD_braked_coasting_val, T::AsTyped, {0, 100}},
    {column::AddLosses, TD_add_losses_test, T::AsTyped, onOrOff},
};

const TestNumber* FindTestNumber(int column) {
  // A plain search from the start, with null for a column that is not in the table, such as
  // Customer. The pointer leads into the constant table and stays valid while the program runs.
  const auto* found = std::ranges::find(testNumbers, column, &TestNumber::column);
  return found == std::end(testNumbers) ? nullptr : found;
}

// Weight gives TD_Weight. Temperature, which is listed without an engine item, and Customer, which
// is not listed at all, both give inListAlone; a caller that must tell these two apart has to use
// FindTestNumber.
int ItemOf(int column) {
  const TestNumber* number = FindTestNumber(column);
  return number ? number->item : inListAlone;
}

}  // namespace app
