// The attributes of a channel by number.
#include <map>
#include <variant>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/data/variant_number.h"
#include "shared/channel_fields.h"

namespace engine {

using namespace shared;

using Field =
    std::variant<int16_t ChannelSeries::*, int32_t ChannelSeries::*, float ChannelSeries::*, QString ChannelSeries::*>;

// What is stored as it is given. Whole numbers travel as 16 bits.
static const std::map<int, Field> fields = {
    {ch_visible, &ChannelSeries::visible},
    {ch_changed, &ChannelSeries::changed},
    {ch_available, &ChannelSeries::available},
    {ch_hide, &ChannelSeries::hide},
    {ch_record, &ChannelSeries::record},
    {ch_name, &ChannelSeries::name},
    {ch_unit, &ChannelSeries::unit},
    {ch_max, &ChannelSeries::maximum},
    {ch_alarm_min, &ChannelSeries::alarmMinimum},
    {ch_alarm_max, &ChannelSeries::alarmMaximum},
    {ch_raw_scale, &ChannelSeries::rawScale},
    {ch_raw_offset, &ChannelSeries::rawOffset},
    {ch_user_scale, &ChannelSeries::userScale},
    {ch_user_offset, &ChannelSeries::userOffset},
    {ch_user_type, &ChannelSeries::userType},
    {ch_maxv, &ChannelSeries::maxv},
    {ch_uppb, &ChannelSeries::uppb},
    {ch_lowb, &ChannelSeries::lowb},
    {ch_minzv, &ChannelSeries::minzv},
    {ch_graph_scale, &ChannelSeries::graphScale},
    {ch_graph_offset, &ChannelSeries::graphOffset},
    {ch_x1, &ChannelSeries::x1},
    {ch_x2, &ChannelSeries::x2},
    {ch_y1, &ChannelSeries::y1},
    {ch_y2, &ChannelSeries::y2},
    {ch_filter, &ChannelSeries::filter},
    {ch_decs, &ChannelSeries::decimals},
    {ch_add_calc, &ChannelSeries::addCalc},
    {ch_graph_side, &ChannelSeries::graphSide},
    {ch_formula, &ChannelSeries::formula},
    {ch_reserved, &ChannelSeries::reserved},
    {ch_interpolate, &ChannelSeries::interpolate},
    {ch_recalculate_after_test, &ChannelSeries::recalculateAfterTest},
    {ch_freq, &ChannelSeries::frequency},
    {ch_linethickness, &ChannelSeries::lineThickness},
    {ch_chtype, &ChannelSeries::channelType},
    {ch_group, &ChannelSeries::group},
    {ch_timeoffset, &ChannelSeries::timeOffset},
    {ch_signed, &ChannelSeries::isSigned},
    {ch_ref_line, &ChannelSeries::referenceLine},
    {ch_draw_dot, &ChannelSeries::drawDot},
};

QVariant ChannelSeries::Info(int item) const {
  if (const auto field = fields.find(item); field != fields.end()) {
    return std::visit(
        [this](auto member) -> QVariant {
          if constexpr (std::is_same_v<decltype(member), int32_t ChannelSeries::*>) {
            return int(static_cast<int16_t>(this->*member));
          } else if constexpr (std::is_same_v<decltype(member), int16_t ChannelSeries::*>) {
            return int(this->*member);
          } else {
            return this->*member;
          }
        },
        field->second);
  }
  switch (item) {
    case ch_key:
      return int(key);
    case ch_debug:
      return int(debug);
    case ch_min:
      return minimum - staticLossOffset;
    case ch_maxAT:
      return positionOfMaximum;
    case ch_size:
      return size;
    case ch_pos:
      return position;
    case ch_color:
      return test.IsLiveOrSimulation() ? int(colour) : 0;
    case ch_IsInternal:
      return int(IsInternal());
    case ch_IsCalculated:
      return int(IsCalculated());
    case ch_IsPower:
      return int(IsPower());
    case ch_IsTorque:
      return int(IsTorque());
    case ch_IsAnyTorque:
      return int(IsAnyTorque());
    case ch_IsRoller:
      return int(IsRoller());
    case ch_IsEngine:
      return int(IsEngine());
    default:
      return {};
  }
}

void ChannelSeries::Info(int item, const QVariant& value) {
  if (const auto field = fields.find(item); field != fields.end()) {
    std::visit(
        [&](auto member) {
          if constexpr (std::is_same_v<decltype(member), QString ChannelSeries::*>) {
            this->*member = value.toString();
          } else if constexpr (std::is_same_v<decltype(member), float ChannelSeries::*>) {
            this->*member = RealOf(value);
          } else {
            this->*member = static_cast<int16_t>(WholeOf(value));
          }
        },
        field->second);
    if (item == ch_formula) test.IsLive() ? CompileFormula() : formulaEngine.Compile(formula);
    return;
  }
  switch (item) {
    case ch_key:
      key = static_cast<int16_t>(WholeOf(value));
      debug = key < 44;
      break;
    case ch_min:
      minimum = RealOf(value);
      break;
    case ch_maxAT:
      positionOfMaximum = WholeOf(std::trunc(RealOf(value)));
      break;
    case ch_size:
      Resize(WholeOf(value));
      break;
    case ch_pos:
      position = WholeOf(value);
      break;
    case ch_color:
      colour = test.IsLiveOrSimulation() ? WholeOf(value) & 0xFFFFFF : 0;
      break;
  }
}

}  // namespace engine
