#include "engine/link/unit_parser.h"

#include <algorithm>
#include <utility>

#include "engine/link/crc16.h"
#include "engine/link/unit_identity.h"
#include "shared/channel_keys.h"
#include "shared/unit_commands.h"

namespace engine {

namespace {

constexpr uint8_t frameStart = 0xFE, frameEnd = 0xFF;
constexpr uint8_t firstParameter = 128;
constexpr uint8_t firstChannel = 24;  // lower bytes begin a block or nothing
constexpr uint8_t lastBlockChannel = 126;
constexpr size_t longestText = 500;
constexpr size_t mostRecords = 256;  // more than there are keys: this is no frame
const std::string emergencyStop = "%PANIC", modelLine = "%QV-";

size_t ReplyLength(uint8_t item) {
  switch (item) {
    case 1:
      return 4;
    case 2:
      return 5;
    case 4:
      return 7;
    case 6:
      return 9;
    case 32:
      return 19;
    case 33:
      return 43;
    default:
      return item >= 95 && item < 128 ? 9 : 13;
  }
}

uint16_t Word(const uint8_t* bytes) {
  return static_cast<uint16_t>(bytes[0] | bytes[1] << 8);
}

// A data frame carries the target speed among its channels; any other parameter means that the unit sends its set.
bool IsOfTransfer(const UnitRecord& record) {
  return record.key >= firstParameter && record.key != shared::CMD_PID_TARGET;
}

}  // namespace

void UnitParser::Put(uint8_t byte) {
  const size_t done = std::min(start, read);
  if (done == input.size() || done > 4096) {
    input.erase(input.begin(), input.begin() + static_cast<ptrdiff_t>(done));
    read -= done;
    block -= done;
    failedUpTo -= std::min(failedUpTo, done);
    if (start != none) start -= done;
  }
  input.push_back(byte);
}

UnitMessage UnitParser::Next() {
  while (read < input.size()) {
    const uint8_t byte = input[read++];
    if (BeginsVitalLine(byte)) continue;
    if (lost && byte != frameStart) continue;
    lost = false;
    UnitMessage message = Take(byte);
    if (message.kind != UnitMessage::None) return message;
  }
  return {};
}

// The emergency stop is heard wherever it comes. So is the line with the unit's model in three cases: the model is not
// known yet, and frames cannot be read without it; the last frame is damaged, for a unit may break one off to send this
// line; or the unit sends its channels without frames.
bool UnitParser::BeginsVitalLine(uint8_t byte) {
  lastBytes = lastBytes << 8 | byte;
  const bool isStop = (lastBytes & 0xFFFF'FFFF'FFFF) == 0x2550'414E'4943;
  const bool isModel = static_cast<uint32_t>(lastBytes) == 0x2551'562D;
  const bool mayTellModel = unit.model == 0 || lost || state == State::Damaged || unit.SendsBareRecords();
  if (!isStop && !(isModel && mayTellModel)) return false;
  lost = false;
  BecomeIdle();
  state = State::Text;
  item = isStop ? emergencyStop : modelLine;
  return true;
}

UnitMessage UnitParser::Take(uint8_t byte) {
  check ^= byte;
  switch (state) {
    case State::FrameCheck:
      return EndFrame();
    case State::Block:
      return TakeBlock(byte);
    case State::Reply:
      return TakeReply(byte);
    case State::Text:
    case State::Hashes:
      return TakeText(byte);
    case State::Damaged:
      TakeDamaged();
      return {};
    case State::SkipOne:
      BecomeIdle();
      return byte == frameStart ? TakeFirst(byte) : UnitMessage();
    case State::Idle:
    case State::Frame:
      break;
  }
  return item.empty() ? TakeFirst(byte) : TakeRecord(byte);
}

UnitMessage UnitParser::TakeFirst(uint8_t byte) {
  const bool beginsText = byte == '#' || byte == '$' || byte == '%', beginsReply = byte == '(';
  if (byte == frameStart) {
    if (!records.empty()) return Fail(UnitMessage::Frame);
    state = State::Frame;
    start = read - 1;
    check = frameStart;
  } else if (byte == frameEnd) {
    state = State::FrameCheck;
  } else if (byte >= firstChannel && !beginsText && !beginsReply) {
    item = static_cast<char>(byte);
  } else if (byte < 10 && unit.SendsBlocks() && records.empty()) {
    state = State::Block;
    block = read - 1;
    if (start == none) start = block;
  } else if (state == State::Frame) {
    return Fail(UnitMessage::Frame);  // nothing else stands among its records: some were cut
  } else if (byte == '#' && isInFrame) {
    return {};  // a value whose key was lost, not the start button
  } else if (beginsText || beginsReply) {
    state = byte == '#' ? State::Hashes : beginsText ? State::Text : State::Reply;
    item = static_cast<char>(byte);
    if (beginsReply) check = byte;
  }
  return {};
}

UnitMessage UnitParser::TakeRecord(uint8_t byte) {
  item += static_cast<char>(byte);
  const auto* bytes = reinterpret_cast<const uint8_t*>(item.data());
  const bool isParameter = bytes[0] >= firstParameter;
  const bool hasCheck = isParameter && state != State::Frame && unit.echoesCarryCheck;
  if (item.size() < (hasCheck ? 4 : 3)) return {};

  const UnitRecord record{bytes[0], Word(bytes + 1)};
  const uint8_t error = hasCheck ? bytes[0] ^ bytes[1] ^ bytes[2] ^ bytes[3] : 0;
  item.clear();
  readsBlocks = false;
  if (record.key == shared::CH_ROLLER_M && unit.SendsBareRecords()) BecomeIdle();  // what looked like a frame was none
  if (state == State::Frame) {
    records.push_back(record);
    if (records.size() > mostRecords) return Fail(UnitMessage::Frame);
    return {};
  }
  check ^= error;
  if (error != 0) return {};
  if (isParameter && !hasCheck && isInFrame) return {};  // a value whose key was lost
  if (!isParameter) {
    streams = true;
    isInFrame = record.key != shared::CH_ROLLER_M || !unit.SendsBareRecords();
  }
  return {.kind = isParameter ? UnitMessage::Echo : UnitMessage::Channel, .record = record};
}

UnitMessage UnitParser::EndFrame() {
  if (check != 0) return Fail(UnitMessage::Frame);
  UnitMessage message{.kind = UnitMessage::Frame, .records = std::exchange(records, {})};
  if (std::any_of(message.records.begin(), message.records.end(), IsOfTransfer)) message.kind = UnitMessage::Transfer;
  if (message.kind == UnitMessage::Frame) RememberEnd(read - 2);
  BecomeIdle();
  return message;
}

// Count of eights, first key, raw values of consecutive keys, CRC, end byte.
UnitMessage UnitParser::TakeBlock(uint8_t byte) {
  readsBlocks = true;
  const size_t length = read - block;
  const uint8_t* bytes = &input[block];
  const size_t dataEnd = 2 + 16 * bytes[0];
  if (length == 2 && (byte == 0 || byte > lastBlockChannel)) {
    if (start != block || byte == frameStart) return Fail(UnitMessage::Block);
    BecomeIdle();
    state = State::SkipOne;
    return {};
  }
  if (length < dataEnd + 3) return {};

  Crc16 crc(Crc16::Direct);
  const uint8_t first = frameStart;  // the check covers it, whether it was sent or not
  crc.Update({&first, 1});
  crc.Update({bytes, static_cast<qsizetype>(dataEnd)});
  if (crc.Value() != Word(bytes + dataEnd) || byte != frameEnd) return Fail(UnitMessage::Block);
  marksStart = input[start] == frameStart;
  UnitMessage message{.kind = UnitMessage::Block};
  uint8_t key = bytes[1];
  for (size_t i = 2; i < dataEnd; i += 2) {
    message.records.push_back({key, Word(bytes + i)});
    if (++key == shared::CH_CALC_HP1) key = shared::CH_ROLLER_M;  // between them lies what the engine computes
  }
  RememberEnd(read - 1);
  BecomeIdle();
  return message;
}

UnitMessage UnitParser::TakeText(uint8_t byte) {
  if (state == State::Hashes) {
    if (byte != '#') return EndText();
  } else if (byte == frameStart) {  // no line has this byte: it was none, or was cut
    if (item.starts_with(emergencyStop)) {
      --read;
      return EndText();
    }
    BecomeIdle();
    return TakeFirst(byte);
  } else if (byte == '#') {
    state = State::Hashes;
  } else if (item.size() >= longestText || byte == '\r' || byte == '\n' || (item[0] == '$' && byte == frameEnd)) {
    return EndText();
  }
  if (item.size() < longestText) item += static_cast<char>(byte);
  return {};
}

UnitMessage UnitParser::EndText() {
  UnitMessage message{.kind = UnitMessage::Text, .text = QByteArray::fromStdString(item)};
  // A press of the remote start button is "###"; older units do not always send three.
  if (state == State::Hashes && unit.model != 2 && unit.model <= 4) message.text = "###";
  // Frames that come before the unit has told its model are cut in the wrong places, and any byte of them may be a '#'.
  // Later a '#' may be a value whose key was lost: that makes no more than two of them, and no end of a line.
  if (state == State::Hashes) {
    const uint8_t end = input[read - 1];
    const bool isLine = !streams || item.ends_with("###") || end == '\r' || end == '\n';
    if (unit.model == 0 || unit.firmware == 0 || !isLine) message = {};
  }
  BecomeIdle();
  return message;
}

UnitMessage UnitParser::TakeReply(uint8_t byte) {
  item += static_cast<char>(byte);
  if (item.size() < ReplyLength(static_cast<uint8_t>(item[1]))) return {};
  UnitMessage message;
  if (check == 0) message = {.kind = UnitMessage::Reply, .text = QByteArray::fromStdString(item)};
  BecomeIdle();
  return message;
}

void UnitParser::RememberEnd(size_t endMark) {
  streams = true;
  if (start == none) return;
  usualLength = read - start;
  usualEndMark = endMark - start;
}

// When the end byte of a damaged frame stands in its usual place, no byte was lost, and what follows is a message. Else
// nothing is believed before the next frame start, which may be among the bytes that were taken for this frame.
void UnitParser::TakeDamaged() {
  const size_t end = start + usualLength;
  const auto begin = input.begin() + static_cast<ptrdiff_t>(start), now = input.begin() + static_cast<ptrdiff_t>(read);
  const bool isBrokenOff = std::search(begin, now, modelLine.begin(), modelLine.end()) != now;
  if (read <= end && !isBrokenOff) return;
  const auto isInPlace = [this, end] {
    const uint8_t next = input[end];
    const bool beginsMessage = next >= firstParameter || next == '%' || next == '#' || next == '$' || next == '(';
    return usualLength > 0 && input[start + usualEndMark] == frameEnd && beginsMessage;
  };
  lost = isBrokenOff || !isInPlace();
  read = lost ? start + 1 : end;
  BecomeIdle();
}

// A damaged frame counts once, whatever looks like a frame within it.
UnitMessage UnitParser::Fail(UnitMessage::Kind kind) {
  // In a damaged frame any record may look like a parameter, so only the first one tells.
  if (kind == UnitMessage::Frame && !records.empty() && IsOfTransfer(records[0])) kind = UnitMessage::Transfer;
  const bool counted = start != none && start < failedUpTo;
  failedUpTo = std::max(failedUpTo, read);
  if (start != none && marksStart && !unit.SendsBareRecords()) {
    state = State::Damaged;
    item.clear();
    records.clear();
    TakeDamaged();
  } else {
    BecomeIdle();
  }
  return counted ? UnitMessage() : UnitMessage{.kind = kind, .good = false};
}

void UnitParser::BecomeIdle() {
  state = State::Idle;
  start = none;
  check = 0;
  item.clear();
  records.clear();
  isInFrame = false;
}

void UnitParser::DropPartial() {
  lost = isInFrame = streams = false;
  if (state == State::Idle || state == State::Frame) {
    item.clear();
  } else if (state == State::Reply || state == State::Block || state == State::Damaged) {
    BecomeIdle();
  }
}

UnitMessage UnitParser::Restart() {
  if (state == State::Hashes) return EndText();
  BecomeIdle();
  return {};
}

}  // namespace engine
