// The items of a test by number.
#include <map>
#include <variant>

#include "engine/data/dyno_test.h"
#include "engine/data/variant_number.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace engine {

using namespace shared;

namespace {

// A number that travels as a real although it is kept whole, one of which only the low eight bits are taken, and one
// that the host can only read.
struct AsReal {
  int16_t TestDataT::*member;
};
struct LowByte {
  int16_t TestDataT::*member;
};
struct ReadOnly {
  std::variant<int16_t TestDataT::*, int32_t TestDataT::*, float TestDataT::*, int8_t TestDataT::*> member;
};

using Field = std::variant<int8_t TestDataT::*, int16_t TestDataT::*, int32_t TestDataT::*, float TestDataT::*,
                           QString TestDataT::*, AsReal, LowByte, ReadOnly>;

using T = TestDataT;
const std::map<int, Field> itemFields = {
    {TD_Test_Name, &T::test_name},
    {TD_Full_Path, &T::full_path},
    {TD_Track, &T::track},
    {TD_MAC, &T::mac},
    {TD_Recorded, &T::recorded},
    {TD_Ratio, &T::ratio_},
    {TD_Weight, &T::weight},
    {TD_WSCorrFactor, &T::ws_corr_fact},
    {TD_AirDensity, &T::air_density},
    {TD_Version, &T::version},
    {TD_TransCorr, &T::trans_corr},
    {TD_AWDLinkCorr, &T::awd_link_corr},
    {TD_UpdateLossesByComp, AsReal{&T::update_losses_by_comp}},
    {TD_TimeOffset, &T::timeOffset},
    {TD_AverageRPM, ReadOnly{&T::AverageRPM}},
    {TD_AverageWHP, ReadOnly{&T::AverageWHP}},
    {TD_AverageEHP, ReadOnly{&T::AverageEHP}},
    {TD_AverageTQ, ReadOnly{&T::AverageTQ}},
    {TD_AvTimeHP, ReadOnly{&T::AvTimeHP}},
    {TD_AvTimeTQ, ReadOnly{&T::AvTimeTQ}},
    {TD_Teeth, &T::teeth},
    {TD_PreCount, &T::precount},
    {TD_PostCount, &T::postcount},
    {TD_RollerFilter, &T::RollerFilter},
    {TD_HFfilter, &T::HFfilter},
    {TD_LPfilter, &T::LPfilter},
    {TD_EnhancedFilter, &T::EnhancedFilter},
    {TD_ClutchFilter, &T::clutch_filter},
    {TD_Visible, &T::visible},
    {TD_Freq0, &T::freq0},
    {TD_QVx_device, &T::qvx_device},
    {TD_Test_Mode, &T::test_mode},
    {TD_backup_done, &T::backup_done},
    {TD_AWD_mode, &T::_awd_mode},
    {TD_transmission, &T::transmission},
    {TD_record_accel, &T::record_accel},
    {TD_dyno_type, LowByte{&T::dyno_type}},
    {TD_rollers, &T::rollers},
    {TD_rollers_array, &T::rollers_array},
    {TD_Recalculable, &T::recalculable},
    {TD_Edited, &T::edited},
    {TD_chk_errors, &T::chk_errors},
    {TD_HP_recorded, &T::hp_recorded},
    {TD_histo_ch, &T::histo_ch},
    {TD_pos_negative, &T::pos_negative},
    {TD_pos_coasting, &T::pos_coasting},
    {TD_Enable_EngInertia, AsReal{&T::enable_eng_inertia}},
    {TD_EngineInertia, &T::engine_inertia},
    {TD_has_corr_channels, ReadOnly{&T::has_corr_channels}},
    {TD_GPS_valid_data, &T::GPS_valid_data},
    {TD_RecalculateCoast, &T::RecalculateCoast},
    {TD_UsePolynomCoast, &T::UsePolynomCoast},
    {TD_UsePolynomHP, LowByte{&T::UsePolynomHP}},
    {TD_Static_Loss_Enabled, LowByte{&T::static_loss_enabled}},
    {TD_disable_cell_coast, LowByte{&T::disable_cell_coast}},
    {TD_braked_coasting_val, LowByte{&T::braked_coasting_val}},
    {TD_Slip_Comp, &T::slip_comp},
    {TD_pos_view, &T::pos_view},
    {TD_delay_comp, ReadOnly{&T::delay_comp}},
    {TD_power_pos, ReadOnly{&T::power_pos}},
    {TD_Slip_min_power, &T::slip_min_power},
    {TD_Slip_max_power, &T::slip_max_power},
    {TD_Slip_min_value, &T::slip_min_value},
    {TD_Slip_max_value, &T::slip_max_value},
    {TD_WheelDiameter, &T::wheel_diameter},
    {TD_add_losses_test, LowByte{&T::add_losses_test}},
    {TD_End_Reached, LowByte{&T::EndReached}},
    {TD_debug_info, &T::debug_info},
    {TD_Adds_Cell, &T::adds_cell},
    {TD_Steady_Only_Cell, &T::steady_only_cell},
    {TD_Compensation_Unit, &T::compensation_unit},
    {TD_Algorithm, &T::algorithm},
    {TD_Glitch_Filter, &T::glitch_filter},
};

struct Reader {
  const TestDataT& header;
  QVariant operator()(AsReal field) const { return float(header.*field.member); }
  QVariant operator()(LowByte field) const { return int(header.*field.member); }
  QVariant operator()(ReadOnly field) const { return std::visit(*this, field.member); }
  QVariant operator()(float TestDataT::*member) const { return header.*member; }
  QVariant operator()(QString TestDataT::*member) const { return header.*member; }
  QVariant operator()(auto member) const { return int(header.*member); }
};

struct Writer {
  TestDataT& header;
  const QVariant& value;
  void operator()(AsReal field) const { (*this)(field.member); }
  void operator()(LowByte field) const { header.*field.member = static_cast<int8_t>(WholeOf(value)); }
  void operator()(ReadOnly) const {}
  void operator()(float TestDataT::*member) const { header.*member = RealOf(value); }
  void operator()(QString TestDataT::*member) const { header.*member = value.toString(); }
  template <typename Whole>
  void operator()(Whole TestDataT::*member) const {
    header.*member = static_cast<Whole>(WholeOf(value));
  }
};

}  // namespace

QVariant DynoTest::Item(int item) const {
  if (item == TD_dyno_type) engine.link->RecomputeThresholds();
  if (const auto field = itemFields.find(item); field != itemFields.end())
    return std::visit(Reader{header}, field->second);
  if (item >= TD_Diameter1 && item <= TD_Diameter4) return header.diameter[item - TD_Diameter1 + 1];
  if (item >= TD_Inertia1 && item <= TD_Inertia4) return header.inertia[item - TD_Inertia1 + 1];
  switch (item) {
    case TD_Channels:
      return int(header.channels);
    case TD_PosRecord:
      return posRecord;
    case TD_Losses_A:
      return lossesFit.Losses_A;
    case TD_Losses_B:
      return lossesFit.Losses_B;
    default:
      return {};
  }
}

void DynoTest::Item(int item, const QVariant& value) {
  if (const auto field = itemFields.find(item); field != itemFields.end())
    std::visit(Writer{header, value}, field->second);
  if (item >= TD_Diameter1 && item <= TD_Diameter4) header.diameter[item - TD_Diameter1 + 1] = RealOf(value);
  if (item >= TD_Inertia1 && item <= TD_Inertia4) header.inertia[item - TD_Inertia1 + 1] = RealOf(value);

  // What writing an item also changes, and the limits of some.
  switch (item) {
    case TD_Diameter1:
      header.diameter[0] = header.diameter[1];
      break;
    case TD_Inertia1:
      header.inertia[0] = header.inertia[1];
      break;
    case TD_Channels:
      if (const int32_t count = WholeOf(value); count >= 0 && count <= int32_t(channels.size()))
        header.channels = count;
      break;
    case TD_PosRecord:
      posRecord = std::max(WholeOf(value), 0);
      break;
    case TD_RollerFilter:
      RecomputeDelays();
      break;
    case TD_Visible:
      Q_EMIT engine.RedrawNeeded();
      break;
    case TD_AWD_mode:
    case TD_transmission:
      RecomputeRollers();
      break;
    case TD_rollers_array:
      if (static_cast<int16_t>(header.rollers_array) < 1) header.rollers_array = DefaultRollersArray();
      break;
    case TD_Edited:
      header.edited = 1;
      break;
    case TD_Losses_A:
      lossesFit.Losses_A = RealOf(value);
      break;
    case TD_Losses_B:
      lossesFit.Losses_B = RealOf(value);
      break;
    case TD_Slip_Comp:
      header.slip_comp = std::max(header.slip_comp, 1.0f);
      break;
    case TD_Copy_Pretime: {
      const ChannelSeries* roller = ChannelOf(CH_ROLLER_M);
      // A test that is being recorded has more samples than the calculation has reached.
      const int32_t end = roller ? std::max(roller->position, posRecord) : 0;
      engine.Live().CopySamples(*this, std::max(end - ChannelSeries::ringSize, 0));
      engine.Live().posRecord = 0;  // the next frame replaces the oldest sample, which lies there now
      break;
    }
  }
}

}  // namespace engine
