/*
 * Feeds byte streams to UnitParser and compares the messages it cuts from them, then checks what
 * UnitIdentity learns from a unit's text lines. Messages puts the bytes in one by one and writes
 * each message as a short string, so that whole streams can be compared as lists. The first tests
 * use small streams written by hand; DamagedFrames builds long frames, breaks them in many places
 * and looks at what is still heard afterwards. A parser keeps its state between calls, and several
 * tests rely on that by passing the same one again.
 */
#include "engine/link/unit_parser.h"

#include <gmock/gmock.h>

#include <QStringList>
#include <random>

#include "engine/link/unit_identity.h"
#include "virtualbench/bench/frames.h"

using namespace engine;
using namespace virtualbench;

namespace {

// Sets just these two members; the rest keep their defaults, among them echoesCarryCheck, on which
// the echo cases depend.
UnitIdentity Unit(int model, int firmware) {
  UnitIdentity unit;
  unit.model = static_cast<int16_t>(model);
  unit.firmware = static_cast<int16_t>(firmware);
  return unit;
}

// One word per message, such as "48=1000" for a channel, "echo194=512", "frame 49=7", "BAD frame", "text:%V-5".
QStringList Messages(UnitParser& parser, QByteArrayView bytes) {
  QStringList messages;
  for (const char byte : bytes) {
    parser.Put(static_cast<uint8_t>(byte));
    // A single byte may complete more than one message, so the parser is asked until it has none
    // left before the next byte goes in.
    for (;;) {
      const UnitMessage message = parser.Next();
      if (message.kind == UnitMessage::None) break;
      QString text = message.good ? "" : "BAD ";
      const auto record = [](const UnitRecord& r) { return QString("%1=%2").arg(r.key).arg(r.value); };
      switch (message.kind) {
        case UnitMessage::None:
          break;
        case UnitMessage::Channel:
          text += record(message.record);
          break;
        case UnitMessage::Echo:
          text += "echo" + record(message.record);
          break;
        case UnitMessage::Frame:
          text += "frame";
          break;
        case UnitMessage::Block:
          text += "block";
          break;
        case UnitMessage::Transfer:
          text += "transfer";
          break;
        case UnitMessage::Text:
          text += "text:" + message.text;
          break;
        case UnitMessage::Reply:
          text += "reply:" + message.text.toHex();
          break;
      }
      // The records of a message that failed its check are left out, so expected lists say just
      // "BAD frame" whatever the damage did to the values.
      if (message.good) {
        for (const UnitRecord& r : message.records) text += " " + record(r);
      }
      messages += text;
    }
  }
  return messages;
}

// Starts with a fresh parser, so nothing left over from one stream reaches the next.
QStringList Messages(const UnitIdentity& unit, QByteArrayView bytes) {
  UnitParser parser(unit);
  return Messages(parser, bytes);
}

// With the check appended, the XOR over all bytes is 0. For C2 00 02 the check is C0.
QByteArray Checked(QByteArray bytes) {
  return bytes + char(Xor(bytes));
}

QByteArray Block(QByteArray bytes) {
  // The CRC counts the frame's first byte FE even though the result does not contain it; callers
  // put it in front when the stream shall have it. The CRC goes out low byte first, followed by
  // the end byte FF.
  const uint16_t crc = Crc("\xFE" + bytes);
  return bytes + char(crc) + char(crc >> 8) + '\xFF';
}

TEST(UnitParser, CutsEveryKindOfMessage) {
  // The length is given because the text holds a zero byte, at which a plain C string would end.
  const QByteArray brake = Checked(QByteArray("\xC2\x00\x02", 3));
  // A record is a key and a value with the low byte first: 31 07 00 is 49=7, and 30 E8 03 is
  // 48=1000. In the first case \000 is one zero byte and the 0 after it is the character, which is
  // key 48. The block that starts at key 30 jumps from 31 to 48, and an accepted reply keeps its
  // check byte in the text.
  const struct {
    const char* what;
    int model, firmware;
    QByteArray bytes;
    QStringList messages;
  } cases[] = {
      {"plain records", 1, 3, QByteArray("1\x07\0000\xE8\x03", 6), {"49=7", "48=1000"}},
      {"bytes that begin nothing", 1, 3, QByteArray("\0\x05\x17\x31\x07\0", 6), {"49=7"}},
      {"an echo with its check", 4, 5, brake, {"echo194=512"}},
      {"an echo with a wrong check", 4, 5, brake.left(3) + "\x01" + brake, {"echo194=512"}},
      {"a checked frame", 4, 5, Checked(QByteArray("\xFE\x31\x07\0\xFF", 5)), {"frame 49=7"}},
      {"a frame without its first byte", 4, 5, Checked(QByteArray("\x31\x07\0\xFF", 4)), {"49=7", "frame"}},
      {"a wrong check", 4, 5, QByteArray("\xFE\x31\x07\0\xFF\x01", 6), {"BAD frame"}},
      {"the unit's parameters", 5, 5, Checked(QByteArray("\xFE\xC2\0\x02\xFF", 5)), {"transfer 194=512"}},
      {"a target speed among channels", 4, 5, Checked(QByteArray("\xFE\xD2\0\x02\xFF", 5)), {"frame 210=512"}},
      {"a block that skips what the PC computes",
       6,
       5,
       "\xFE" + Block(QByteArray("\x01\x1E\x01\0\x02\0\x03\0\x04\0\x05\0\x06\0\x07\0\x08\0", 18)),
       {"block 30=1 31=2 48=3 49=4 50=5 51=6 52=7 53=8"}},
      {"an empty block without the frame's first byte", 5, 5, Block(QByteArray("\0\x18", 2)), {"block"}},
      {"a block from an impossible key", 6, 5, QByteArray("\x01\0\x31\x31\x07\0", 6), {"49=7"}},
      {"a block from a unit that knows none", 2, 5, QByteArray("\x01\x31\x07\0", 4), {"49=7"}},
      {"text lines", 6, 5, "%V-5.12\r%QV-6\n\n", {"text:%V-5.12", "text:%QV-6"}},
      {"a channel list", 6, 5, "$01I\xFF%\xFF\r", {"text:$01I", "text:%\xFF"}},
      {"the start button", 6, 5, "##\r#?", {"text:##", "text:#"}},
      {"the start button of an older unit", 1, 3, "##\r", {"text:###"}},
      {"the start button among frames",
       4,
       5,
       Checked(QByteArray("\xFE\x31\x07\0\xFF", 5)) + "#\r##\n###?#?",
       {"frame 49=7", "text:###", "text:###", "text:###"}},
      {"a value of a unit that has not told its model", 0, 0, "\xFE\x01#\x02", {"BAD frame"}},
      {"a reply", 6, 5, Checked(QByteArray("(\x02\x7B\x79", 4)), {"reply:28027b7928"}},
      {"a reply with a wrong check", 6, 5, "(\x02\x7B\x79\x01%V\r", {"text:%V"}},
  };
  for (const auto& c : cases) EXPECT_EQ(Messages(Unit(c.model, c.firmware), c.bytes), c.messages) << c.what;
}

TEST(UnitParser, TakesThreeByteEchoesFromUnitsWithoutCheck) {
  UnitIdentity unit = Unit(4, 5);
  unit.echoesCarryCheck = false;
  // No check stands between the two echoes. A parser that waited for one would take the second C2
  // for it and lose 513, which is 01 02 with the low byte first.
  EXPECT_EQ(Messages(unit, QByteArray("\xC2\0\x02\xC2\x01\x02", 6)), QStringList({"echo194=512", "echo194=513"}));
}

TEST(UnitParser, CutsAnEndlessLine) {
  const QStringList messages = Messages(Unit(6, 5), "%" + QByteArray(500, 'x') + "%V-5\r");
  // A line is cut at 500 characters, the % included. That leaves one x, which begins nothing and
  // is dropped before the next % starts a line.
  EXPECT_EQ(messages, QStringList({"text:%" + QString(499, 'x'), "text:%V-5"}));
}

TEST(UnitParser, HearsTheModelBehindABrokenOffFrame) {
  const QByteArray frame = Checked(QByteArray("\xFE\x31\x07\0\x32\x01\0\xFF", 8));
  // The frame has nine bytes, so one to eight of them arrive before the text. In the last round
  // only the check is missing and the % stands in its place.
  for (qsizetype length = 1; length < frame.size(); ++length) {
    const QStringList messages = Messages(Unit(4, 5), frame + frame.left(length) + "%QV-4\r%V-5\r");
    EXPECT_TRUE(messages.endsWith("text:%V-5") && messages.contains("text:%QV-4"))
        << length << " " << qPrintable(messages.join('\n'));
  }
}

TEST(UnitParser, GoesOnAfterADamagedBlockWithoutStartByte) {
  const QByteArray block = Block(QByteArray("\0\x18", 2));
  QByteArray damaged = block;
  // Byte 2 is the low byte of the CRC, after 00 18. The damaged block has to be reported once and
  // must not swallow the good one behind it.
  damaged[2] = char(damaged[2] + 1);
  EXPECT_EQ(Messages(Unit(6, 5), block + damaged + block), QStringList({"block", "BAD block", "block"}));
}

std::vector<int> AllKeys() {
  std::vector<int> keys;
  // Gives 24 to 31 and 41 to 127, with 48 moved to the end.
  for (int key = 24; key < 128; ++key) {
    if ((key < 32 || key >= 41) && key != 48) keys.push_back(key);
  }
  keys.push_back(48);
  return keys;
}

class DamagedFrames : public testing::TestWithParam<int> {
 protected:
  // Wild values hold every byte, those that begin frames and lines too.
  QByteArray Frame(int number, bool wild = false) {
    RawChannels raw;
    for (size_t key = 0; key < raw.size(); ++key) {
      // The tame values repeat one byte from 0 to 29 in both halves, so they cannot look like FE,
      // FF, % or #. Key 24 in frame 2 gives (888 + 22) % 30 = 10 and 10 * 257 = 0x0A0A. The wild
      // ones wrap around at 16 bits.
      raw[key] = static_cast<uint16_t>(wild ? key * 2579 + number * 40503 : (key * 37 + number * 11) % 30 * 257);
    }
    // Channel 95 carries the frame's number, by which the tests tell which frame arrived.
    raw[95] = static_cast<uint16_t>(number);
    return GetParam() >= 5 ? BlockFrame(raw) : CheckedFrame(AllKeys(), raw);
  }

  // A frame in every way in which one byte or the rest of it can go wrong, and two that follow.
  template <typename Check>
  void DamageEverywhere(bool wild, Check check) {
    const int length = static_cast<int>(Frame(0).size());
    for (int at = 2; at < length; at += 4) {
      const QByteArray frame = Frame(at, wild);
      QByteArray changed = frame;
      changed[at] = static_cast<char>(changed[at] ^ 0x55);
      // Three kinds of damage: the frame ends early, the byte before this place is missing, or the
      // byte here has four bits flipped. Since the places start at 2, the first byte of the frame
      // stays whole.
      for (const QByteArray& damaged : {frame.left(at), frame.left(at - 1) + frame.mid(at), changed}) {
        const QStringList messages = Messages(parser, damaged + Frame(at + 1, wild) + Frame(at + 2, wild));
        SCOPED_TRACE(testing::Message() << at << " " << qPrintable(messages.join('\n').left(500)));
        // The index size() - 2 below needs two messages; on failure this leaves the helper and
        // skips the remaining places.
        ASSERT_GE(messages.size(), 2);
        // The second frame after the damage must always arrive, while the first is left to the
        // caller's check. The blanks around the number keep 95=1 from matching 95=12.
        EXPECT_TRUE(messages.last().contains(QString(" 95=%1 ").arg(at + 2)));
        check(messages, messages[messages.size() - 2].contains(QString(" 95=%1 ").arg(at + 1)));
      }
    }
  }

  // Has to stand before the parser, which is built from it.
  UnitIdentity unit = Unit(GetParam(), 5);
  UnitParser parser{unit};
};

TEST_P(DamagedFrames, CountOnceAndDoNotCostTheNext) {
  DamageEverywhere(false, [](const QStringList& messages, bool nextArrived) {
    EXPECT_TRUE(nextArrived);
    // One bad message for the damaged frame and the two good frames, with no stray records or text
    // between them.
    EXPECT_EQ(messages.size(), 3);
    EXPECT_TRUE(messages[0].startsWith("BAD "));
  });
}

TEST_P(DamagedFrames, DoNotCostTheNextWhateverTheyHold) {
  int lost = 0, total = 0;
  DamageEverywhere(true, [&](const QStringList&, bool nextArrived) {
    lost += !nextArrived;
    ++total;
  });
  // The division drops the fraction: up to 255 cases allow one loss, 300 cases allow two.
  EXPECT_LE(lost, 1 + total / 256);  // a check of one byte lets so many damaged frames pass
}

// The emergency stop, the start button, and the console's Esc, which is an echo.
TEST_P(DamagedFrames, DoNotCostTheMessageThatFollows) {
  const QByteArray escape = Checked(QByteArray("\x80\x03\x55", 3));
  const std::pair<QByteArray, QString> cases[] = {
      {"%PANIC\r", "text:%PANIC"}, {"###\r", "text:###"}, {escape, "echo128=21763"}};
  const int length = static_cast<int>(Frame(0).size());
  for (const auto& [bytes, message] : cases) {
    int heard = 0, total = 0;
    for (int at = 1; at < length; ++at) {
      const QByteArray frame = Frame(at);
      QByteArray changed = frame;
      changed[at] = static_cast<char>(changed[at] ^ 0x55);
      const QStringList messages = Messages(parser, frame + changed + bytes + frame);
      heard += messages.contains(message);
      total += 1;
      // The emergency stop is held to more than the other two: it must be heard at every place,
      // and also after a frame that breaks off, without its line end and with a frame right behind
      // it.
      if (message == cases[0].second) {
        EXPECT_TRUE(messages.contains(message)) << at;
        EXPECT_TRUE(Messages(parser, frame + frame.left(at) + "%PANIC" + frame).contains(message)) << at;
      }
    }
    EXPECT_GE(heard, total - 2) << qPrintable(message);  // the frame's own end may be what is damaged
  }
}

TEST_P(DamagedFrames, AreFoundAgainAfterNoise) {
  // A fixed seed gives the same noise in every run, so a failing round can be repeated.
  std::mt19937 random(GetParam());
  for (int round = 0; round < 30; ++round) {
    QByteArray noise(random() % 10000, 0);
    for (char& byte : noise) byte = static_cast<char>(random());
    Messages(parser, noise);
    const QStringList messages = Messages(parser, Frame(round) + Frame(round + 1) + Frame(round + 2));
    // The noise may leave the parser inside something that looks like a frame. The first two
    // frames may be lost to that, the third may not.
    EXPECT_TRUE(messages.last().contains(QString(" 95=%1 ").arg(round + 2))) << round;
  }
}

TEST(UnitParser, FindsBareRecordsAgainAfterNoise) {
  std::mt19937 random(1);
  UnitIdentity unit = Unit(1, 3);
  UnitParser parser(unit);
  RawChannels raw{};
  raw[49] = 3000;
  raw[65] = 20;
  for (int round = 0; round < 30; ++round) {
    QByteArray noise(random() % 1000, 0);
    for (char& byte : noise) byte = static_cast<char>(random());
    raw[48] = static_cast<uint16_t>(round);
    const QByteArray frame = PlainFrame({49, 65, 48}, raw);
    // These records have no start byte and no check, so one frame cannot show where the records
    // begin. The 60 repeats give the parser time to find the place.
    EXPECT_THAT(Messages(parser, noise + frame.repeated(60)), testing::Contains(QString("48=%1").arg(round)));
  }
}

TEST(UnitParser, TakesNoValueForTheStartButton) {
  RawChannels raw{};
  // Both bytes of 0x2323 are #, and those of 0x2525 are %. Once a byte is missing, they can fall
  // where a key is expected.
  for (const int key : {49, 65, 66}) raw[key] = 0x2323;
  for (const int first : {0x2323, 0x2525}) {  // the latter looks like the beginning of a line
    raw[49] = static_cast<uint16_t>(first);
    for (const auto& unit : {Unit(1, 3), Unit(3, 4), Unit(4, 5)}) {
      UnitParser parser(unit);
      const std::vector<int> keys = {49, 65, 66, 48};
      const QByteArray frame = unit.model == 4 ? CheckedFrame(keys, raw) : PlainFrame(keys, raw);
      for (qsizetype at = 0; at < frame.size(); ++at) {
        const QByteArray damaged = QByteArray(frame).remove(at, 1);
        const QStringList messages = Messages(parser, frame + damaged + frame + frame + "###\r");
        // Joining all text messages also catches a second one: only the real button at the end may
        // be heard, and only once.
        EXPECT_EQ(messages.filter("text:").join(" "), "text:###") << first << " " << unit.model << " " << at;
      }
    }
  }
}

TEST(UnitParser, HearsTheModelOfAUnitThatIsSending) {
  RawChannels raw;
  for (int i = 0; i < 50; ++i) {
    raw.fill(static_cast<uint16_t>(i * 2579));
    const QByteArray frame = BlockFrame(raw);
    // The stream is joined at byte i of a frame by a parser whose unit has model 0, so it is not
    // told which framing to expect.
    const QStringList messages = Messages(Unit(0, 3), frame.mid(i) + frame + "%QV-6\r%V-7\r");
    EXPECT_THAT(messages, testing::Contains("text:%QV-6")) << i;
    EXPECT_EQ(messages.last(), "text:%V-7") << i;
  }
}

// Model 4 makes Frame build checked frames, model 6 blocks with a CRC.
INSTANTIATE_TEST_SUITE_P(Framings, DamagedFrames, testing::Values(4, 6));

TEST(UnitIdentity, ComesFromTextLines) {
  const struct {
    std::vector<const char*> lines;
    int model, firmware;
  } cases[] = {
      {{"%QV-6", "%V-7.1"}, 6, 7},       {{"%V-5"}, 0, 5},  // nothing said which model
      {{"$01I", "%QV-2", "%V-3"}, 3, 3}, {{"$01", "%QV-2", "%V-3"}, 1, 3},
      {{"$01I", "%QV-2", "%V-5"}, 2, 5}, {{"%QV-3", "%V-5"}, 2, 5},
      {{"%QV-1", "%V-4"}, 1, 4},
  };
  // The model follows from the lines together: after $01I and %QV-2, firmware 3 makes it 3 but
  // firmware 5 makes it 2. Of a version such as 7.1 only the 7 is kept.
  for (const auto& c : cases) {
    UnitIdentity unit;
    for (const char* line : c.lines) unit.ReadLine(line);
    EXPECT_EQ(unit.model, c.model) << c.lines[0];
    EXPECT_EQ(unit.firmware, c.firmware) << c.lines[0];
    EXPECT_EQ(unit.lastModel, c.model) << c.lines[0];
  }
}

TEST(UnitIdentity, SaysWhichCommandsAUnitTakes) {
  const struct {
    int model, firmware;
    std::vector<int> takes, drops;
  } cases[] = {
      {0, 3, {177, 178, 218, 219}, {194, 197, 205, 212}},
      {1, 4, {177, 212, 217, 219}, {194, 211}},
      {1, 5, {177, 197, 206, 211, 219}, {194, 205, 220}},
      {6, 5, {128, 177, 194, 205, 253}, {}},
  };
  // The commands depend on both numbers: model 1 drops 211 with firmware 4 and takes it with
  // firmware 5. Even a unit of model 0 takes some.
  for (const auto& c : cases) {
    for (const int key : c.takes) EXPECT_TRUE(Unit(c.model, c.firmware).Takes(key)) << c.model << " " << key;
    for (const int key : c.drops) EXPECT_FALSE(Unit(c.model, c.firmware).Takes(key)) << c.model << " " << key;
  }
}

}  // namespace
