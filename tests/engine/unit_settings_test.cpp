// The unit's network settings and its CAN buses.
#include <gtest/gtest.h>

#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "platform/clock.h"
#include "shared/channel_keys.h"
#include "shared/config_exchange.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"
#include "tests/engine/unit_peer.h"
#include "virtualbench/bench/frames.h"

using namespace engine;
using namespace shared;

namespace {

class SettingsTest : public testing::Test {
 protected:
  SettingsTest() {
    // The link must know model and firmware before anything is sent, since it holds back commands
    // that the unit would not take.
    link.RecCtrl(CTRL_qvx_device, 6);
    link.RecCtrl(CTRL_vFW, 5);
    connected = peer.Connect(engine);
  }

  // The next message to the unit without its check byte, in hexadecimal digits; "bad" when the check is wrong.
  std::string Sent(int length) {
    // The length counts the check byte, and the XOR over a whole message is 0. Received gives up
    // after half a second, so a message that is missing or too short comes out as "bad" too.
    const QByteArray message = peer.Received(length);
    return message.size() == length && virtualbench::Xor(message) == 0 ? message.chopped(1).toHex().toStdString()
                                                                       : "bad " + message.toHex().toStdString();
  }

  Engine engine;
  DaqLink& link = *engine.link;
  // Declared after the engine, so the peer and its socket go first at the end.
  UnitPeer peer;
  bool connected;
};

TEST_F(SettingsTest, GoToTheUnitAsBytes) {
  ASSERT_TRUE(connected);
  const struct {
    int item;
    const char* value;
    std::string message;
  } cases[] = {
      {CFG_DHCP, "1", "280101"},
      {CFG_PORT, "31099", "28027b79"},
      {CFG_IP, "192.168.1", "2804c0a80100"},
      {CFG_MAC, "00-1a-2B-x1-4-FF-99", "2806001a2b0000ff"},
      {CFG_AUTHEN + 1, "01-02", "281101020000000000000000"},
  };
  // Input that is incomplete or wrong still gives a message of full length. The missing fourth
  // part of the IP address becomes 0; in the MAC address x1 and the single 4 become 0 and the
  // seventh part is ignored; the two authentication bytes are filled up to ten.
  for (const auto& c : cases) {
    link.SendEthernetConfig(c.item, c.value);
    EXPECT_EQ(Sent(static_cast<int>(c.message.size() / 2 + 1)), c.message) << c.value;
  }
  // Nothing may go out for this item: a stray byte would show up in front of the enquiry read
  // below.
  EXPECT_EQ(link.SendEthernetConfig(CFG_SERIAL, "1"), 0);
  EXPECT_EQ(link.EnquiryConfigData(CFG_MAC), 3);
  EXPECT_EQ(Sent(3), "2906");
}

TEST_F(SettingsTest, ComeBackAsText) {
  const struct {
    const char* reply;
    int item;
    const char* text;
  } cases[] = {
      {"280101", CFG_DHCP, "1"},
      {"28027b79", CFG_PORT, "31099"},
      {"2804c0a80105", CFG_IP, "192.168.1.5"},
      {"2806001a2b0000ff", CFG_MAC, "00-1A-2B-00-00-FF"},
      {"285ffa00f4010000", 95, "250|500"},
      {"286523010000b104", 101, "C05 : 00000123|04B1"},
      {"289000000000000000000000", -112, ""},
  };
  for (const auto& c : cases) {
    int item = 0;
    // Starting values that no case expects, so that a reply without a signal fails even where the
    // expected text is empty.
    QString text = "none";
    const auto connection = QObject::connect(&engine, &Engine::OnExtConfig, [&](int key, const QString& data) {
      item = key;
      text = data;
    });
    QByteArray reply = QByteArray::fromHex(c.reply);
    reply.append(static_cast<char>(virtualbench::Xor(reply)));
    for (const char byte : reply) link.Receive(static_cast<uint8_t>(byte));
    EXPECT_EQ(item, c.item) << c.reply;
    EXPECT_EQ(text, c.text) << c.reply;
    // The lambda holds references to this round's item and text, so it must not outlive them.
    QObject::disconnect(connection);
  }
}

TEST_F(SettingsTest, DefineCanChannels) {
  EXPECT_EQ(link.GetCANdata(-1, 0), 250);
  // Channel -1 stands for the buses. Its number goes out as 0x60 - 1 = 5F, as channel 5 goes out
  // as 65, and the speeds follow low byte first: 250 is FA 00, 500 is F4 01.
  link.SetCanData(-1, 3, 500);
  EXPECT_EQ(Sent(9), "285ffa00f4010000");
  link.SetCanData(5, CAN_ID, 0x123);
  EXPECT_EQ(Sent(9), "2865230100000000");
  // Only three bits of the position are kept: 15 becomes 7, which sits one bit up in the word as
  // 0x0E.
  link.SetCanData(5, CAN_Data_Position, 15);
  EXPECT_EQ(Sent(9), "2865230100000e00");
  // Of 0x14 the low four bits stay, and 4 in the upper byte makes the word 0x40E.
  link.SetCanData(5, CAN_Scale, 0x14);
  EXPECT_EQ(Sent(9), "2865230100000e04");
  EXPECT_EQ(link.GetCANdata(5, CAN_Word), 0x40E);
  EXPECT_EQ(link.GetCANdata(5, CAN_Data_Position), 7);
  EXPECT_EQ(link.GetCANdata(5, CAN_Ch_Enabled), 0);

  // A unit that takes no commands gets nothing, the definition is kept all the same.
  link.RecCtrl(CTRL_qvx_device, 1);
  link.RecCtrl(CTRL_vFW, 3);
  EXPECT_EQ(link.SetCanData(2, CAN_Ch_Enabled, 0), 0);
  EXPECT_EQ(link.GetCANdata(2, CAN_Ch_Enabled), 1);  // the first ones stay on
  link.SetCanData(3, CAN_DataSize, 7);
  EXPECT_EQ(link.GetCANdata(3, CAN_DataSize), 3);
  EXPECT_EQ(link.GetCANdata(32, CAN_ID), 0);
}

TEST_F(SettingsTest, PutLiveValuesOnTheCanBus) {
  link.RecCtrl(CTRL_HP_CAN_ID, 0x100);
  link.RecCtrl(CTRL_CAN_THR_ID, 5);
  link.RecCtrl(CTRL_CAN_THR_index, 0x2001);
  link.RecCtrl(CTRL_CAN_THR_scale, 10);
  link.SendCommand(CMD_THR1, 50);
  // 50 percent is 127, or 7F. This has to be read before the CAN messages queue up behind it.
  EXPECT_EQ(Sent(4), "d47f00");
  link.RecCtrl(CTRL_target_gear, 3);
  virtualbench::RawChannels raw{};
  raw[CH_ENGINE] = 3000;
  raw[CH_ROLLER_M] = 2000;
  raw[CH_SAMPLE_COUNT] = 258;
  constexpr int frames = 26;  // for half a second: before that the gear ratio is not sure
  link.RecCtrl(CTRL_ratio_only_on_accel, 0);
  for (int i = 0; i < frames; ++i) {
    platform::SkipAhead(0.02);
    for (const char byte : virtualbench::BlockFrame(raw)) link.Receive(static_cast<uint8_t>(byte));
  }
  // Each frame causes four messages of 15 bytes. Those of the first 25 frames, 1500 bytes, are
  // skipped, so what follows belongs to the last.
  Sent((frames - 1) * 4 * 15);
  const std::string first = Sent(15), second = Sent(15), third = Sent(15);
  EXPECT_EQ(first.substr(0, 12), "289800010080");
  // The sample count 258 is 0x0102, low byte first.
  EXPECT_EQ(first.substr(24), "0201");
  // After the identifier, one above the first, B80B is the engine speed 3000, 983A is 15000, the
  // ratio 3000 / 2000 times 10000, and the last number is gear 3.
  EXPECT_EQ(second,
            "2898010100808813"
            "b80b"
            "983a"
            "0300");
  EXPECT_EQ(third.substr(0, 12), "289802010080");
  // The identifier is 0x600 + 5, the index 0x2001 goes low byte first, and the throttle of 50
  // times the scale 10 is 500, or F4 01.
  EXPECT_EQ(Sent(15),
            "289805060000"
            "2b0120ff"
            "f4010000");
}

}  // namespace
