/*
 * Puts bench values on the CAN bus in two independent ways, each switched on by an identifier
 * other than 0. Live values go out as three frames with consecutive identifiers, each holding four
 * scaled 16-bit words. The throttle goes to a CANopen node as a single write request, built from
 * the last throttle command rather than from a measured value.
 */
#include "engine/link/can_output.h"

#include <QByteArray>
#include <array>
#include <numbers>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "engine/link/numbers.h"
#include "engine/link/unit_settings.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

using namespace shared;

namespace engine {

namespace {

constexpr uint32_t longIdentifier = 0x80000000;
constexpr uint32_t nodeRequest = 0x600;  // CANopen: a client's request to a node
constexpr char writeTwoBytes = 0x2B;

// Low byte first, so 0x1234 travels as 34 12; four words fill the eight bytes of a classic CAN
// frame.
QByteArray Words(const std::array<float, 4>& values) {
  QByteArray bytes;
  for (const float value : values) {
    const auto word = static_cast<uint16_t>(Whole(value));
    bytes.append(static_cast<char>(word)).append(static_cast<char>(word >> 8));
  }
  return bytes;
}

float UnitFactor(const Engine& engine, int key, float missing) {
  const ChannelSeries* channel = engine.Live().ChannelOf(key);
  return channel ? channel->graphScale : missing;
}

void SendLiveValues(const Engine& engine, const DaqLink& link, UnitSettings& unit, uint32_t base) {
  // The factor 10 carries one decimal place: with a torque factor of 1, 123.4 is sent as 1234.
  const float power = UnitFactor(engine, CH_POWER, 735) * 10, torque = UnitFactor(engine, CH_TORQUE, 1) * 10;
  // The diameter is in millimetres: a 500 mm roller at 600 rpm runs at 15.7 m/s and is sent as
  // about 314.
  const auto speed = [&](int roller) {  // receivers expect steps of 0.05 m/s
    return engine.Live().header.diameter[roller] * std::numbers::pi_v<float> / 30000 * 10;
  };
  const auto value = [&](int key) { return link.LiveValue(key); };
  const std::array<std::array<float, 4>, 3> frames{{
      {power * value(CH_POWER), torque * value(CH_TORQUE), value(CH_CALC_RPM) * 5, value(CH_SAMPLE_COUNT)},
      {value(CH_ROLLER_M) * 5, link.RecCtrl(CTRL_get_calc_ratio) * 1000, value(CH_ENGINE) * 5,
       link.RecCtrl(CTRL_target_gear)},
      {value(CH_ROLLER1) * speed(1), power * value(CH_CALC_HP1), value(CH_ROLLER2) * speed(2),
       power * value(CH_CALC_HP2)},
  }};
  for (uint32_t i = 0; i < frames.size(); ++i) unit.SendCanFrame((base + i) | longIdentifier, Words(frames[i]));
}

void SendThrottle(const DaqLink& link, UnitSettings& unit, uint32_t node) {
  const auto index = static_cast<uint32_t>(link.Choice(CTRL_CAN_THR_index));
  const auto subindex = static_cast<uint32_t>(link.Choice(CTRL_CAN_THR_subindex));
  const auto value = static_cast<uint16_t>(Whole(link.LastSent(CMD_THR1) * link.RecCtrl(CTRL_CAN_THR_scale)));
  // The request has a fixed length of eight bytes; the last two stay zero because the value takes
  // two of the four data bytes.
  QByteArray data(8, 0);
  data[0] = writeTwoBytes;
  // CANopen wants the low byte first, in the index here and in the value from byte 4 on.
  data[1] = static_cast<char>(index);
  data[2] = static_cast<char>(index >> 8);
  data[3] = static_cast<char>(subindex);
  data[4] = static_cast<char>(value);
  data[5] = static_cast<char>(value >> 8);
  // Goes out with a short identifier, without the flag of the live frames: node 5 is addressed as
  // 0x605.
  unit.SendCanFrame(nodeRequest + node, data);
}

}  // namespace

void SendCanOutput(const Engine& engine, const DaqLink& link, UnitSettings& unit) {
  const auto base = static_cast<uint32_t>(link.Choice(CTRL_HP_CAN_ID));
  const auto node = static_cast<uint32_t>(link.Choice(CTRL_CAN_THR_ID));
  if (base != 0) SendLiveValues(engine, link, unit, base);
  if (node != 0) SendThrottle(link, unit, node);
}

}  // namespace engine
