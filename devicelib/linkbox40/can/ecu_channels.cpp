/*
 * Turns CAN frames into channel values by rules that the host sets one attribute at a time, and
 * builds the frames for the other direction: CANopen requests and the throttle. A decoded number
 * is stored raw and scaled, and Hear renews the channel's patience; Age clears the channels whose
 * patience ends. The caller sends what DueRequest gives and confirms it with RequestSent,
 * otherwise the same request is offered again.
 */
#include "devicelib/linkbox40/can/ecu_channels.h"

#include <QtEndian>

namespace devicelib {

using platform::CanFrame;

namespace {

// Does not look at the frame's length; the callers have to.
template <class Number>
Number NumberInFrame(const CanFrame& frame, int at, bool highFirst) {
  return highFirst ? qFromBigEndian<Number>(&frame.data[at]) : qFromLittleEndian<Number>(&frame.data[at]);
}

// A pointer to the member lets SetAttribute and Attribute share one mapping. Null means that the
// attribute is not one of the rule's single bytes.
uint8_t EcuDecodeRule::*ByteOfRule(int attribute) {
  switch (attribute) {
    case ATTR_START_BYTE:
      return &EcuDecodeRule::startByte;
    case ATTR_SIZE:
      return &EcuDecodeRule::size;
    case ATTR_SIGNED:
      return &EcuDecodeRule::isSigned;
    case ATTR_MULTIPLEXER:
      return &EcuDecodeRule::multiplexer;
    case ATTR_START_BIT:
      return &EcuDecodeRule::startBit;
    case ATTR_BIT_LENGTH:
      return &EcuDecodeRule::bitLength;
    case ATTR_BYTE_ORDER:
      return &EcuDecodeRule::byteOrder;
    default:
      return nullptr;
  }
}

}  // namespace

std::optional<int32_t> EcuDecodeRule::Extract(const CanFrame& frame, bool highFirst) const {
  if (size == 0) {
    // The eight bytes are one number; with the high byte first, bit 0 lies in the last of them.
    if (startBit >= 64) return 0;
    // A field that would run past bit 63 is cut there: start bit 60 with length 8 leaves 4 bits.
    const int bits = std::min<int>(bitLength, 64 - startBit);
    // For start bit 12 and length 8, low byte first needs (12 + 8 + 7) / 8 = 3 bytes. High byte
    // first, bit 12 lies in byte 6, so 8 - 12 / 8 = 7 bytes are needed.
    if (frame.length < (highFirst ? 8 - startBit / 8 : (startBit + bits + 7) / 8)) return std::nullopt;
    const uint64_t field = NumberInFrame<quint64>(frame, 0, highFirst) >> startBit;
    // Shifting by 64 is undefined, so a field of full width skips the mask. The low 32 bits are
    // kept, and isSigned plays no part in bit fields.
    return static_cast<int32_t>(bits < 64 ? field & ((uint64_t{1} << bits) - 1) : field);
  }
  // Sizes other than 0, 2 and 4 are read as a single byte.
  if (startByte + (size == 2 || size == 4 ? size : 1) > frame.length) return std::nullopt;
  if (size == 4) return NumberInFrame<int32_t>(frame, startByte, highFirst);
  if (size != 2) return isSigned ? static_cast<int8_t>(frame.data[startByte]) : frame.data[startByte];
  const auto word = NumberInFrame<uint16_t>(frame, startByte, highFirst);
  return isSigned ? static_cast<int16_t>(word) : word;
}

int EcuChannels::Command(int setting, int value) {
  switch (setting) {
    case ECU_RECEPTION:
      receiving = value;
      break;
    case ECU_BYTE_ORDER:
      byteOrder = value;
      break;
    case ECU_MULTIPLEXED:
      multiplexed = value;
      break;
    case ECU_CANOPEN:
      canOpen = value;
      break;
    case ECU_CANOPEN_NODE:
      node = value;
      break;
    case ECU_CANOPEN_ASKING:
      asking = value;
      break;
    case ECU_SEND_THROTTLE:
      sendsThrottle = value;
      break;
    case ECU_MULTIPLEXER_BYTE:
      // A position outside the eight bytes of a frame falls back to 1, which is also the initial
      // value.
      multiplexerByte = value >= 0 && value <= 7 ? value : 1;
      break;
  }
  return 1;
}

void EcuChannels::SetAttribute(int channel, int attribute, float value, void* text) {
  const auto whole = static_cast<uint32_t>(Truncated(value));
  // The limits of the identifier filter arrive as ATTR_ID on two special channel numbers.
  if (attribute == ATTR_ID && channel == ECU_LOWEST_ID) lowestId = whole;
  if (attribute == ATTR_ID && channel == ECU_HIGHEST_ID) highestId = whole;
  EcuDecodeRule* rule = Entry(rules, channel);
  if (!rule) return;
  if (attribute == ATTR_ID) rule->id = static_cast<int32_t>(whole);
  // A float holds whole numbers exactly only up to 24 bits, too few for a 29-bit identifier. It
  // can therefore come in halves, in either order: 0x18FF high and 0xF004 low give 0x18FFF004.
  if (attribute == ATTR_ID_HIGH) rule->id = static_cast<int32_t>(whole << 16 | (rule->id & 0xFFFF));
  if (attribute == ATTR_ID_LOW) rule->id = static_cast<int32_t>((rule->id & 0xFFFF0000) | (whole & 0xFFFF));
  if (const auto field = ByteOfRule(attribute)) rule->*field = static_cast<uint8_t>(whole);
  rule->scaling.Set(attribute, value, text);
}

float EcuChannels::Attribute(int channel, int attribute, char* text) const {
  if (attribute == ATTR_ID && channel == ECU_LOWEST_ID) return static_cast<float>(lowestId);
  if (attribute == ATTR_ID && channel == ECU_HIGHEST_ID) return static_cast<float>(highestId);
  const EcuDecodeRule* rule = Entry(rules, channel);
  if (!rule) return 0;
  if (const auto field = ByteOfRule(attribute)) return rule->*field;
  // The caller's buffer must have room for the whole text and its closing zero.
  if (text && attribute == ATTR_NAME) qstrcpy(text, rule->scaling.name.constData());
  if (text && attribute == ATTR_UNIT) qstrcpy(text, rule->scaling.unit.constData());
  switch (attribute) {
    case ATTR_ID:
      return static_cast<float>(rule->id);
    case ATTR_ID_HIGH:
      return static_cast<uint16_t>(rule->id >> 16);
    case ATTR_ID_LOW:
      return static_cast<uint16_t>(rule->id);
    case ATTR_SPARE:
      return rule->scaling.spare;
    case ATTR_SCALE:
      return rule->scaling.scale;
    case ATTR_OFFSET:
      return rule->scaling.offset;
    default:
      return 0;
  }
}

void EcuChannels::ClearLaterRules() {
  // An id of 0 switches a rule off but lets the search go on to later channels; a negative id
  // would end it.
  for (int channel = 13; channel < ecuChannels; ++channel) rules[channel].id = 0;
}

bool EcuChannels::HighFirstIn(const EcuDecodeRule& rule) const {
  // A rule's own byte order wins; the common setting counts only for rules left at the default.
  return (rule.byteOrder == ECU_DEFAULT_ORDER ? byteOrder : rule.byteOrder) == ECU_HIGH_FIRST;
}

void EcuChannels::Decode(const CanFrame& frame) {
  if (canOpen) return DecodeCanOpen(frame);
  // The filter works only when both limits are set; 0 in either one lets every identifier through.
  if (lowestId != 0 && highestId != 0 && (frame.id < lowestId || frame.id > highestId)) return;
  if (multiplexed && multiplexerByte >= frame.length) return;
  // The first negative id ends the table. There is no break after a match, since one frame may
  // feed several channels.
  for (int channel = 0; channel < ecuChannels && rules[channel].id >= 0; ++channel) {
    const EcuDecodeRule& rule = rules[channel];
    if (rule.id == 0 || static_cast<uint32_t>(rule.id) != frame.id) continue;
    if (multiplexed && rule.multiplexer != frame.data[multiplexerByte]) continue;
    if (channel == ECU_THROTTLE && sendsThrottle) continue;  // no other node may set what we send as throttle
    const auto number = rule.Extract(frame, HighFirstIn(rule));
    if (!number) continue;
    raw[channel] = *number;
    values[channel].Publish(rule.scaling.Of(*number));
    Hear(channel);
  }
}

void EcuChannels::DecodeCanOpen(const CanFrame& frame) {
  constexpr uint8_t aborted = 0x80;
  // A CANopen node answers on 0x580 plus its number. The index is in bytes 1 and 2, the sub-index
  // in byte 3, and the value starts at byte 4, so a 16-bit value needs six bytes.
  if (frame.id != 0x580u + node || frame.length < 6 || frame.data[0] == aborted) return;
  const int index = NumberInFrame<uint16_t>(frame, 1, false);
  for (int channel = 0; channel < ecuChannels && rules[channel].id >= 0; ++channel) {
    const EcuDecodeRule& rule = rules[channel];
    // In CANopen mode a rule's id is the object index and its startByte the sub-index.
    if (rule.id == 0 || rule.id != index || rule.startByte != frame.data[3]) continue;
    if (channel == ECU_THROTTLE && sendsThrottle) continue;
    const auto word = NumberInFrame<uint16_t>(frame, 4, false);
    raw[channel] = rule.isSigned ? static_cast<int16_t>(word) : word;
    values[channel].PublishUnmarked(static_cast<double>(raw[channel]) * rule.scaling.scale);
    // An answer serves one channel, the first whose rule names that object.
    return Hear(channel);
  }
}

std::optional<CanFrame> EcuChannels::DueRequest() {
  // Starts at nextAsked, so a pass broken off by a failed send resumes with the request that was
  // refused.
  for (; canOpen && asking && nextAsked < ecuChannels && rules[nextAsked].id >= 0; ++nextAsked) {
    const EcuDecodeRule& rule = rules[nextAsked];
    if ((rule.id & 0xFFFF) == 0) continue;
    // Size 2 gives the command byte (0x02 | 0x10) * 4 = 0x48, size 0 gives 0x40. The index follows
    // low byte first, then the sub-index; the other four bytes stay 0.
    const uint8_t data[8] = {static_cast<uint8_t>((rule.size | 0x10) * 4), static_cast<uint8_t>(rule.id),
                             static_cast<uint8_t>(rule.id >> 8), rule.startByte};
    // Node 5 is asked on 0x605, node 200 on 0xFF00 + 200 = 0xFFC8.
    return CanFrame::Of((node < 128 ? 0x600 : 0xFF00) + node, data, 8);
  }
  nextAsked = 0;
  return std::nullopt;
}

std::optional<CanFrame> EcuChannels::ThrottleFrame() {
  EcuDecodeRule& rule = rules[ECU_THROTTLE];
  if (!sendsThrottle || rule.id == 0) return std::nullopt;
  // Avoids a division by zero below. This and the limit on startByte change the rule itself, so
  // the host reads the corrected numbers back.
  if (rule.scaling.scale == 0) rule.scaling.scale = 1;
  rule.startByte = std::min<uint8_t>(rule.startByte, 7);
  // Turns the host's value back into raw units: 50 at a scale of 0.5 is sent as 100.
  const auto value = static_cast<uint16_t>(Truncated(values[ECU_THROTTLE].Load() / rule.scaling.scale));
  uint8_t data[9] = {};  // what a rule puts past the eighth byte is not sent
  if (rule.size == 1) data[rule.startByte] = static_cast<uint8_t>(value);
  // Swapping before the little-endian store puts the high byte first: 0x1234 goes out as 12 34. A
  // word at byte 7 fills the spare ninth byte.
  if (rule.size == 2) qToLittleEndian(HighFirstIn(rule) ? qbswap(value) : value, data + rule.startByte);
  return CanFrame::Of(static_cast<uint32_t>(rule.id), data, 8);
}

void EcuChannels::Simulate() {
  if (!receiving) return;
  const auto show = [this](int channel, double value) {
    values[channel].PublishUnmarked(value);
    Hear(channel);
  };
  // Climbs by 20 with each call and starts again at 3000 after passing 8000.
  const float rpm = values[1].Load() + 20;
  show(1, rpm < 3000 || rpm > 8000 ? 3000 : rpm);
  show(2, (150 + 0.00066667 * Noise() + 320) * 17.999998);
  static constexpr struct {
    int channel;
    double least, noise;
  } steady[] = {{3, 1, 0.0005},  {4, 110, 0.00016667},   {5, 40, 0.000066667}, {6, 13, 0.000016667}, {7, 5, 0},
                {8, 50, 0.0001}, {17, 105, 0.000066667}, {18, 13.5, 0.00001},  {27, 505, 0.0013333}};
  for (const auto& value : steady) show(value.channel, value.least + value.noise * Noise());
}

void EcuChannels::Hear(int channel) {
  patience[channel].TakeValue();
  status = DEV_DATA;
}

void EcuChannels::Age(int periodMs) {
  for (int channel = 0; channel < ecuChannels; ++channel) {
    // RunsOut must be called for each channel, the throttle too, because it does the counting. It
    // is true only in the poll where the time ends, so a channel is cleared once per silence.
    if (!patience[channel].RunsOut(periodMs)) continue;
    if (channel == ECU_THROTTLE && sendsThrottle) continue;  // the host's value must not be shut for one poll
    values[channel].Clear();
    raw[channel] = 0;
  }
  // One channel that is still heard keeps the status at DEV_DATA.
  if (status == DEV_DATA && std::ranges::all_of(patience, &ChannelPatience::IsOver)) status = DEV_NO_DATA;
}

void EcuChannels::Forget() {
  // This clears the host's throttle value too, so that the frame the gateway sends on closing is a
  // closed throttle. Rules and settings stay.
  ClearAll(values);
  raw = {};
  patience = {};
  status = DEV_NO_DATA;
}

}  // namespace devicelib
