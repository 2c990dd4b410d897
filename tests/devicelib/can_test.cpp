/*
 * Checks CAN traffic on two levels: the Canvia functions on their own, then the CAN device behind
 * the COMM_ calls with its analogue and ECU channels. Rules set as channel attributes decide which
 * identifier and which bytes feed an ECU channel. A frame from the peer is taken up when held time
 * passes, and its value is then read back. In the other direction the tests compare the frames
 * that reach the bus.
 */
#include "tests/devicelib/devices.h"

namespace devicelib {
namespace {

TEST(CanviaLibrary, SendsAndReceivesBothFormats) {
  uint8_t data[8] = {1, 2, 3};
  uint32_t id = 0;
  CanPeer bus;
  EXPECT_EQ(Canvia_Open(0, 300), 0);
  EXPECT_EQ(Canvia_Send(1, data, 0, 1), 0);
  ASSERT_EQ(Canvia_Open(7, 250), 1);
  // The identifier picks the format, not the third argument: 7FF goes out short although it says
  // 1, and 800 extended although it says 0.
  EXPECT_EQ(Canvia_Send(0x7FF, data, 1, 3), 1);
  EXPECT_EQ(Canvia_Send(0x800, data, 0, 0), 1);
  EXPECT_EQ(Canvia_Send(0x800, data, 0, 9), 0);
  EXPECT_EQ(Canvia_Send(0x20000000, data, 0, 1), 0);
  EXPECT_EQ(bus.Frames(), QStringList({"7FF#010203", "00000800#"}));

  bus.SendFrame(4, "error", CAN_ERR_FLAG);
  bus.SendFrame(5, "ask", CAN_RTR_FLAG);
  bus.SendFrame(0x80, "");
  bus.SendFrame(6, "far too long");
  bus.Send("cut");
  bus.Send(QByteArray(72, 1));
  bus.SendFrame(0x18FFDCC1, Hex("AB CD"));
  // One call skips the six messages before and returns the first usable frame. It writes two
  // bytes, so the old 3 stays in third place.
  EXPECT_EQ(Canvia_Receive(&id, data, nullptr), 2);
  EXPECT_EQ(id, 0x18FFDCC1u);
  EXPECT_THAT(data, testing::ElementsAre(0xAB, 0xCD, 3, 0, 0, 0, 0, 0));
  EXPECT_EQ(Canvia_Receive(&id, data, nullptr), 0);
  EXPECT_EQ(Canvia_IsOpen(), 1);
  Canvia_Close();
  EXPECT_EQ(Canvia_IsOpen(), 0);
}

using CanOpening = Devices;

TEST_F(CanOpening, OnlyASuccessOpens) {
  const struct {
    int channel, kind, result;
    const char* text;
  } cases[] = {{0, 0, 1, "Closed"},         {0, 5, 0, "DLL Not Found"},   {0, 5, 0, "DLL Not Found"},
               {0, 2, 0, "CAN Open Error"}, {77, 2, 0, "CAN Open Error"}, {256, 3, 2, "Open. No Data"}};
  for (const auto& open : cases) {
    EXPECT_EQ(COMM_Open_Connection(DEV_CAN, open.channel, open.kind), open.result);
    EXPECT_EQ(StatusText(DEV_CAN), open.text);
  }
  for (const int kind : {CAN_QM_USB, CAN_PCAN, CAN_CANVIA}) {
    CanPeer bus;
    // 65786 would turn into the valid rate 250 if it were cut to 16 bits.
    COMM_Set_Baud_n_Refresh(DEV_CAN, 65536 + 250, 20);
    EXPECT_EQ(COMM_Open_Connection(DEV_CAN, 0, kind), 0);
    EXPECT_EQ(COMM_Get_Status(DEV_CAN), DEV_OPEN_FAILED);
    COMM_Set_Baud_n_Refresh(DEV_CAN, 500, 20);
    EXPECT_EQ(COMM_Open_Connection(DEV_CAN, 0, kind), 2);
  }
}

TEST_F(CanOpening, SimulatesAndResetsRulesOnlyForAnotherKind) {
  COMM_Open_Connection(DEV_CAN, 300, CAN_CANVIA);
  Set(DEV_CAN_ANALOG, 26, {{ATTR_SCALE, 2}, {ATTR_OFFSET, 100}});
  for (const int rule : {12, 13}) Set(DEV_CAN_ECU, rule, {{ATTR_ID, 0x100}});
  // Opening the same kind again must keep the rules. The later change to CAN_PCAN resets analogue
  // rule 26 and ECU rule 13, while ECU rule 12 keeps its identifier.
  COMM_Open_Connection(DEV_CAN, 300, CAN_CANVIA);
  Pass(0.06);
  EXPECT_EQ(COMM_Get_Status(DEV_CAN), DEV_DATA);
  EXPECT_TRUE(IsFresh(DEV_CAN_ANALOG, 26));
  EXPECT_NEAR(Value(DEV_CAN_ANALOG, 26), 164.1, 0.13);
  EXPECT_EQ(Value(DEV_CAN_ECU, 1), 3040);
  EXPECT_EQ(COMM_Get_CH_Attr(DEV_CAN_ECU, 13, ATTR_ID, nullptr), 0x100);

  COMM_Open_Connection(DEV_CAN, 300, CAN_PCAN);
  EXPECT_EQ(Value(DEV_CAN_ECU, 1), 0);
  EXPECT_EQ(COMM_Get_CH_Attr(DEV_CAN_ANALOG, 26, ATTR_SCALE, nullptr), 0.001f);
  EXPECT_EQ(COMM_Get_CH_Attr(DEV_CAN_ECU, 12, ATTR_ID, nullptr), 0x100);
  EXPECT_EQ(COMM_Get_CH_Attr(DEV_CAN_ECU, 13, ATTR_ID, nullptr), 0);
}

TEST_F(CanOpening, SpeaksToASerialAdapter) {
  SerialPeer adapter(4097, "CANUSB");
  COMM_Set_Baud_n_Refresh(DEV_CAN, 300, 20);
  EXPECT_EQ(COMM_Open_Connection(DEV_CAN, 0, CAN_SERIAL), 0);
  COMM_Set_Baud_n_Refresh(DEV_CAN, 500, 20);
  ASSERT_EQ(COMM_Open_Connection(DEV_CAN, 0, CAN_SERIAL), 2);
  uint8_t data[8] = {0xAB, 2, 3}, extended = 9;
  COMM_Send_Raw(DEV_CAN, 0x7E, data, 3);
  COMM_Send_Raw(DEV_CAN, 0x18FF00, data, 1);
  // The adapter is closed, set to S6 for 500 kbit/s and opened. 7E fits a short frame with three
  // identifier digits, 18FF00 needs a long one with eight.
  EXPECT_EQ(adapter.Received().toStdString(), "C\rS6\rO\rt07E3AB0203\rT0018FF001AB\r");

  uint32_t id = 0;
  // Passed over are lines without a frame, a remote frame, one without data, the identifier 800, a
  // length of 9 and a frame short of its second byte. The last one counts: its digits may be small
  // letters, and the 1F40 after the two data bytes is ignored.
  adapter.Send("\a\r\rz\rr1232\rt0800\rt8001FF\rt1239000000000000000000\rt123201\rT000001232c0de1F40\r");
  EXPECT_EQ(COMM_Read_Raw(DEV_CAN, &id, data, &extended), 2);
  EXPECT_EQ(std::tuple(id, data[0], data[1], extended), std::tuple(0x123u, 0xC0, 0xDE, 1));
  EXPECT_EQ(COMM_Read_Raw(DEV_CAN, &id, data, &extended), 0);

  Set(DEV_CAN_ECU, 0, {{ATTR_ID, 0x123}, {ATTR_SIZE, 1}, {ATTR_SCALE, 1}});
  int number = 16;
  for (const QByteArray& nonsense : Nonsense("T0000012320102\r")) {
    // The good frame is itself cut between two polls, so its start must be kept.
    adapter.Send(nonsense + "t12");
    Pass(0.02);
    adapter.Send("31" + QByteArray::number(++number, 16) + "\r");
    Pass(0.02);
    EXPECT_EQ(COMM_Get_CH_Raw(DEV_CAN_ECU, 0), number);
  }
  COMM_Close_Connection(DEV_CAN);
  EXPECT_EQ(adapter.Received(), "C\r");
}

struct CanBus : Devices {
  CanBus() { COMM_Open_Connection(DEV_CAN, 0, CAN_CANVIA); }
  void Carries(uint32_t id, const char* data) {
    bus.SendFrame(id, Hex(data));
    Pass(0.02);
  }

  CanPeer bus;
};

TEST_F(CanBus, TellsWhetherDataArrives) {
  Set(DEV_CAN_ECU, 0, {{ATTR_ID, 0x100}, {ATTR_SIZE, 1}, {ATTR_SCALE, 1}});
  Carries(0x701, "00");
  EXPECT_EQ(COMM_Get_Status(DEV_CAN), DEV_NO_DATA);
  Carries(0x100, "05");
  // The frame is 0.2 s old here, still within the limit of DEV_CAN; 0.04 s later it is not, while
  // the ECU channels wait longer.
  Pass(0.18);
  EXPECT_EQ(COMM_Get_Status(DEV_CAN), DEV_DATA);
  Pass(0.04);
  EXPECT_EQ(COMM_Get_Status(DEV_CAN), DEV_NO_DATA);
  EXPECT_EQ(COMM_Get_Status(DEV_CAN_ECU), DEV_DATA) << "the next one may be under way";
  Pass(12);
  EXPECT_EQ(COMM_Get_Status(DEV_CAN_ECU), DEV_NO_DATA);
  EXPECT_EQ(Value(DEV_CAN_ECU), 0);

  COMM_Send_Command(DEV_CAN_ECU, ECU_RECEPTION, 0);
  Carries(0x100, "06");
  EXPECT_EQ(Value(DEV_CAN_ECU), 0);
  COMM_Send_Command(DEV_CAN_ECU, ECU_RECEPTION, 1);
  Pass(0.02);
  EXPECT_FLOAT_EQ(Value(DEV_CAN_ECU), 6) << "the frame has waited";

  bus.Unplug();
  Pass(0.04);
  EXPECT_EQ(COMM_Get_Status(DEV_CAN), DEV_CLOSED);
  EXPECT_EQ(Value(DEV_CAN_ECU), 0);
}

TEST_F(CanBus, AChannelIsMissedByItsOwnRhythm) {
  Set(DEV_CAN_ECU, 0, {{ATTR_ID, 0x100}, {ATTR_START_BYTE, 1}, {ATTR_SIZE, 1}, {ATTR_SCALE, 1}});
  Set(DEV_CAN_ECU, 1, {{ATTR_ID, 0x100}, {ATTR_START_BYTE, 1}, {ATTR_SIZE, 1}, {ATTR_SCALE, 1}, {ATTR_MULTIPLEXER, 1}});
  COMM_Send_Command(DEV_CAN_ECU, ECU_MULTIPLEXED, 1);
  COMM_Send_Command(DEV_CAN_ECU, ECU_MULTIPLEXER_BYTE, 0);
  const struct {
    const char* name;
    std::vector<int> pauses;  // from frame to frame, in polls
    double missedAfter;       // at the latest, in seconds
  } rhythms[] = {{"pedal", {1}, 1.1},
                 {"temperature", {50}, 3.1},
                 {"tyres", {500}, 12.1},
                 {"on change", {1, 1, 1, 1, 50}, 3.1},
                 {"irregular", {5, 70, 12, 120, 3, 30}, 7.3}};
  // The limits fit three times the longest pause, kept between 1 and 12 s, plus 0.1 s: 120 polls
  // are 2.4 s, which gives 7.3, and 500 polls are 10 s, which gives 12.1.
  for (const auto& [name, pauses, missedAfter] : rhythms) {
    SCOPED_TRACE(name);
    int missed = 0;
    // Another channel of the same identifier goes on all the time.
    const auto poll = [&] { Carries(0x100, "01 07"); };
    for (size_t frame = 0; frame < 30; ++frame) {
      Carries(0x100, "00 5F");
      for (int left = pauses[frame % pauses.size()]; left > 1; --left) {
        poll();
        missed += Value(DEV_CAN_ECU, 0) == 0;
      }
    }
    EXPECT_EQ(missed, 0);
    for (double silence = 0; silence < missedAfter; silence += 0.02) poll();
    ExpectValues(DEV_CAN_ECU, {0, 7});
    EXPECT_EQ(COMM_Get_CH_Raw(DEV_CAN_ECU, 0), 0);
    // The long silence makes the channel forget its rhythm; otherwise the 10 s of the tyres would
    // stretch the limit of the next case.
    for (double pause = 0; pause < 60; pause += 0.02) poll();
  }
}

TEST_F(CanBus, DecodesAnalogueModules) {
  Set(DEV_CAN_ANALOG, 24, {{ATTR_SIGNED, 0}, {ATTR_SCALE, 2}, {ATTR_OFFSET, 1}});
  for (const uint32_t foreign : {0x18FFDCC5, 0x18FFDCC0, 0x18FFDCB1, 0x18FFE0C1}) Carries(foreign, "0100010001000100");
  for (int channel = 0; channel < canAnalogChannels; ++channel) EXPECT_EQ(Value(DEV_CAN_ANALOG, channel), 0);
  // Values come low byte first and signed: 16, -1, then 8000, which yields 0, and 1. With a scale
  // of 0.001 and a further division by 1000, 16 becomes 0.000016.
  Carries(0x18FFDDC1, "10 00 FF FF 00 80 01 00");
  int16_t fresh = -1;
  for (const int expected : {1, 0}) {
    COMM_Get_CH_Value(DEV_CAN_ANALOG, 4, &fresh);
    EXPECT_EQ(fresh, expected);
  }
  ExpectValues(DEV_CAN_ANALOG, {0.000016, -0.000001, 0, 0.000001}, 4);
  EXPECT_EQ(COMM_Get_CH_Timeout(DEV_CAN_ANALOG, 0), 50);
  Pass(0.5);
  // A frame for channel 24 does not renew channels 0 and 4, whose 50 polls of 20 ms run out below.
  // FFFF unsigned is 65535, times 2, divided by 1000, plus 1: 132.07. The lone 05 is half a value
  // and is left out.
  Carries(0x18FFDCC4, "FF FF 05");
  Pass(0.5);
  EXPECT_EQ(COMM_Get_CH_Timeout(DEV_CAN_ANALOG, 0), 0);
  EXPECT_EQ(Value(DEV_CAN_ANALOG, 4), 0);
  ExpectValues(DEV_CAN_ANALOG, {132.07, 0}, 24);
}

TEST_F(CanBus, DecodesByRules) {
  constexpr int untouched = 0;
  // Order 1 takes the low byte first, 0 and 2 the high one. Bit fields, with a size of 0, count
  // from the low end of the frame read as one number in that order: bits 4 to 11 give DA from AB
  // CD with order 1 and AF from 9A F1 with order 2. A field running past bit 63 is cut, and one of
  // 64 bits keeps its low 32.
  const struct {
    float start, size, isSigned, order, startBit, bits;
    int32_t raw;
  } rules[] = {{2, 2, 0, 0, 0, 0, 0x1234},     {2, 2, 0, 1, 0, 0, 0x3412},      {0, 2, 1, 2, 0, 0, -0x5433},
               {0, 1, 1, 0, 0, 0, -0x55},      {7, 3, 0, 0, 0, 0, 0xF1},        {2, 4, 0, 2, 0, 0, 0x12345678},
               {2, 4, 0, 1, 0, 0, 0x78563412}, {0, 0, 0, 1, 4, 8, 0xDA},        {0, 0, 0, 2, 4, 8, 0xAF},
               {0, 0, 0, 1, 60, 200, 0xF},     {0, 0, 0, 2, 0, 64, 0x56789AF1}, {0, 0, 0, 1, 64, 8, 0},
               {6, 4, 0, 0, 0, 0, untouched},  {255, 1, 0, 0, 0, 0, untouched}};
  int channel = 0;
  for (const auto& rule : rules) {
    // A float holds 24 bits exactly, too few for 18FEF101, so the identifier is set in two halves.
    Set(DEV_CAN_ECU, channel++,
        {{ATTR_ID_HIGH, 0x18FE},
         {ATTR_ID_LOW, 0xF101},
         {ATTR_START_BYTE, rule.start},
         {ATTR_SIZE, rule.size},
         {ATTR_SIGNED, rule.isSigned},
         {ATTR_BYTE_ORDER, rule.order},
         {ATTR_START_BIT, rule.startBit},
         {ATTR_BIT_LENGTH, rule.bits},
         {ATTR_SCALE, 0.25},
         {ATTR_OFFSET, -5}});
  }
  Carries(0x18FEF101, "AB CD 12 34 56 78 9A F1");
  for (channel = 0; channel < std::ssize(rules); ++channel) {
    EXPECT_EQ(COMM_Get_CH_Raw(DEV_CAN_ECU, channel), rules[channel].raw) << channel;
  }
  // 4660 * 0.25 - 5 = 1160. Channel 12 reaches beyond the frame and stays 0, not -5, as nothing
  // was stored.
  EXPECT_FLOAT_EQ(Value(DEV_CAN_ECU, 0), 1160);
  EXPECT_TRUE(IsFresh(DEV_CAN_ECU, 0));
  EXPECT_EQ(Value(DEV_CAN_ECU, 12), 0);
  Carries(0x18FEF101, "01 02 03");
  EXPECT_EQ(COMM_Get_CH_Raw(DEV_CAN_ECU, 0), 0x1234) << "half of it is missing";
  EXPECT_EQ(COMM_Get_CH_Raw(DEV_CAN_ECU, 3), 1);

  char text[channelNameSize] = "Coolant temp";
  COMM_Set_CH_Attr(DEV_CAN_ECU, 0, ATTR_NAME, 0, text);
  COMM_Get_CH_Attr(DEV_CAN_ECU, 0, ATTR_NAME, text);
  EXPECT_STREQ(text, "Coolant t");
  EXPECT_EQ(COMM_Get_CH_Attr(DEV_CAN_ECU, 0, ATTR_ID_LOW, nullptr), 0xF101);
}

TEST_F(CanBus, ChoosesRulesByWindowMultiplexerAndEndOfList) {
  // The -1 ends the list, so rule 4 stays idle though its identifier matches; rule 2 lies above
  // the window's end of 1FF.
  const float ids[] = {0x100, 0x100, 0x200, -1, 0x100};
  for (int rule = 0; rule < 5; ++rule) {
    Set(DEV_CAN_ECU, rule, {{ATTR_ID, ids[rule]}, {ATTR_SIZE, 1}, {ATTR_SCALE, 1}, {ATTR_MULTIPLEXER, rule == 1}});
  }
  Set(DEV_CAN_ECU, ECU_LOWEST_ID, {{ATTR_ID, 0x100}});
  Set(DEV_CAN_ECU, ECU_HIGHEST_ID, {{ATTR_ID, 0x1FF}});
  COMM_Send_Command(DEV_CAN_ECU, ECU_MULTIPLEXED, 1);
  COMM_Send_Command(DEV_CAN_ECU, ECU_MULTIPLEXER_BYTE, 8);
  Carries(0x100, "07 00");
  Carries(0x100, "08 01");
  Carries(0x100, "09");
  Carries(0x200, "0A 00");
  ExpectValues(DEV_CAN_ECU, {7, 8, 0, 0, 0});
}

TEST_F(CanBus, AsksACanOpenNode) {
  // The identifier now names the object and the start byte its subindex: 606C and 2 are sent as 6C
  // 60 02.
  Set(DEV_CAN_ECU, 0, {{ATTR_ID, 0x6041}, {ATTR_SCALE, 1}});
  Set(DEV_CAN_ECU, 5, {{ATTR_ID, 0x606C}, {ATTR_START_BYTE, 2}, {ATTR_SIGNED, 1}, {ATTR_SCALE, 2}, {ATTR_OFFSET, 9}});
  COMM_Send_Command(DEV_CAN_ECU, ECU_CANOPEN, 1);
  Pass(0.04);
  const QStringList pass = {"601#4041600000000000", "601#406C600200000000"};
  EXPECT_EQ(bus.Frames(), pass + pass);
  // FFFE is -2, times 2 is -4: the offset of 9 is not applied in this mode. The next three must
  // change nothing: an abort, another node and another subindex.
  Carries(0x581, "4B 6C 60 02 FE FF 00 00");
  Carries(0x581, "80 41 60 00 00 00 02 06");
  Carries(0x582, "4B 41 60 00 01 00 00 00");
  Carries(0x581, "4B 41 60 01 01 00 00 00");
  EXPECT_EQ(Value(DEV_CAN_ECU, 5), -4);
  EXPECT_EQ(Value(DEV_CAN_ECU, 0), 0);
  bus.Frames();
  COMM_Send_Command(DEV_CAN_ECU, ECU_CANOPEN_NODE, 130);
  Pass(0.02);
  EXPECT_EQ(bus.Frames().value(0), "0000FF82#4041600000000000");
}

TEST_F(CanBus, SendsTheThrottleUntilItCloses) {
  Set(DEV_CAN_ECU, ECU_THROTTLE, {{ATTR_ID, 0x321}});
  ChannelSlot(DEV_CAN_ECU, ECU_THROTTLE)->Copy(75);
  Pass(0.02);
  EXPECT_EQ(bus.Frames(), QStringList());
  COMM_Send_Command(DEV_CAN_ECU, ECU_SEND_THROTTLE, 1);
  const struct {
    float start, size, order, scale;
    const char* frame;
  } cases[] = {{20, 1, 0, 0, "321#000000000000004B"},
               {1, 4, 0, 1, "321#0000000000000000"},
               {7, 2, 2, 0.125, "321#0000000000000002"},
               {1, 2, 1, 0.125, "321#0058020000000000"},
               {1, 2, 0, 0.125, "321#0002580000000000"}};
  // The slot's 75 is divided by the scale: 75 / 0.125 = 600, which is 0258, while a scale of 0
  // sends 75 as it is. A start of 20 is moved to the last byte, a size of 4 sends zeros, and from
  // byte 7 the high byte 02 alone fits.
  for (const auto& rule : cases) {
    Set(DEV_CAN_ECU, ECU_THROTTLE,
        {{ATTR_START_BYTE, rule.start},
         {ATTR_SIZE, rule.size},
         {ATTR_BYTE_ORDER, rule.order},
         {ATTR_SCALE, rule.scale}});
    Pass(0.02);
    EXPECT_EQ(bus.Frames(), QStringList(rule.frame));
  }

  // Neither another node's frame nor the end of the vehicle's frames moves it.
  Set(DEV_CAN_ECU, 0, {{ATTR_ID, 0x321}, {ATTR_SIZE, 1}});
  Carries(0x321, "FF FF FF");
  Pass(0.3);
  EXPECT_EQ(bus.Frames(), QStringList(16, "321#0002580000000000"));
  // Closing sends one last frame with the throttle at 0.
  COMM_Close_Connection(DEV_CAN);
  EXPECT_EQ(bus.Frames(), QStringList("321#0000000000000000"));
}

}  // namespace
}  // namespace devicelib
