#pragma once

#include <QByteArray>
#include <cstdint>
#include <string>
#include <vector>

namespace engine {

struct UnitIdentity;

// A channel's raw value, or a parameter's from key 128 up.
struct UnitRecord {
  uint8_t key = 0;
  uint16_t value = 0;
};

// What the unit's bytes say, one message at a time.
struct UnitMessage {
  enum Kind {
    None,
    Channel,   // one record outside a frame
    Echo,      // one parameter or console code outside a frame
    Frame,     // the records of a data frame; none when they came one by one before
    Block,     // the same, sent as consecutive keys
    Transfer,  // the unit's parameters
    Text,
    Reply,  // to a question about the unit's own settings: '(', item, payload, check
  };
  Kind kind = None;
  bool good = true;  // its check was right
  UnitRecord record = {};
  std::vector<UnitRecord> records = {};
  QByteArray text = {};
};

// Cuts the unit's byte stream into messages. Its state is complete before a message is given out, so that whoever
// handles one may go on feeding bytes.
class UnitParser {
 public:
  explicit UnitParser(const UnitIdentity& unit) : unit(unit) {}

  void Put(uint8_t byte);
  UnitMessage Next();     // Kind None when the bytes so far end no message
  void DropPartial();     // what has begun will not be finished
  UnitMessage Restart();  // after a silence: only a run of '#' is still a message

  bool ReadsBlocks() const { return readsBlocks; }  // rather than single records

 private:
  enum class State { Idle, Frame, FrameCheck, Block, SkipOne, Text, Hashes, Reply, Damaged };

  bool BeginsVitalLine(uint8_t byte);
  UnitMessage Take(uint8_t byte);
  UnitMessage TakeFirst(uint8_t byte);
  UnitMessage TakeRecord(uint8_t byte);
  UnitMessage TakeBlock(uint8_t byte);
  UnitMessage TakeText(uint8_t byte);
  UnitMessage TakeReply(uint8_t byte);
  void TakeDamaged();
  void RememberEnd(size_t endMark);
  UnitMessage EndFrame();
  UnitMessage EndText();
  UnitMessage Fail(UnitMessage::Kind kind);
  void BecomeIdle();

  const UnitIdentity& unit;
  State state = State::Idle;
  uint8_t check = 0;                // all bytes of the frame, exclusive-or
  std::string item;                 // the record, line or reply that is coming in
  std::vector<UnitRecord> records;  // of the frame that is coming in
  uint64_t lastBytes = 0;
  bool streams = false;    // data have come lately
  bool isInFrame = false;  // the records of a data frame come one by one, and the last one has not come yet
  bool readsBlocks = false;

  // The bytes are kept from the start of a frame on: one that turns out damaged may have swallowed the start of the
  // next one, which is then read again from there.
  static constexpr size_t none = SIZE_MAX;
  std::vector<uint8_t> input;
  size_t read = 0;
  size_t start = none;                       // of the frame
  size_t block = 0;                          // of the block in it
  size_t failedUpTo = 0;                     // what starts before this was counted as one damaged frame
  size_t usualLength = 0, usualEndMark = 0;  // of the unit's data frames, and where their end byte stands
  bool lost = false;                         // looking for the next frame start
  bool marksStart = true;                    // the unit's blocks have one
};

}  // namespace engine
