/*
 * Runs the COMM functions for weather stations, infrared sensors, a gas analyser and a power
 * supply against simulated serial ports. A test opens a device on a port that a SerialPeer holds,
 * lets the peer send or answer bytes, moves time on with Pass and then reads values, freshness and
 * status. The tests share two concerns: how long a reading outlives the last good message, and
 * whether a good message still counts after nonsense.
 */
#include "tests/devicelib/devices.h"

namespace devicelib {
namespace {

struct Weather : Devices {
  // Members are built before this body runs, so the peer already holds port 3 when the device is
  // opened on it.
  Weather() { COMM_Open_Connection(DEV_WEATHER1, 3, 0); }
  void Says(const QByteArray& bytes) {
    station.Send(bytes);
    Pass(1);
  }

  SerialPeer station{3};
  // The expected values pick fields by position: the third is the temperature 25.4, the first the
  // humidity 22.12, the fifth the pressure in hundredths (083476 for 834.76) and the last the
  // fourth channel.
  const QByteArray sample = "#22.12,082.28,025.4,078.60,083476,000001,0$\r\n";
};

TEST_F(Weather, AsksOnceASecondAndAddsTheOffsets) {
  // Only the offset may count: 25.4 + 0.5 gives 25.9, and the scale of 7 must leave no trace.
  Set(DEV_WEATHER1, WEATHER_TEMPERATURE, {{ATTR_OFFSET, 0.5}, {ATTR_SCALE, 7}});
  Set(DEV_WEATHER1, WEATHER_HUMIDITY, {{ATTR_OFFSET, -1}});
  Set(DEV_WEATHER1, WEATHER_PRESSURE, {{ATTR_OFFSET, 2}});
  Says(sample);
  int16_t fresh = -1;
  for (const int expected : {1, 0}) {
    COMM_Get_CH_Value(DEV_WEATHER1, WEATHER_TEMPERATURE, &fresh);
    EXPECT_EQ(fresh, expected);
  }
  ExpectValues(DEV_WEATHER1, {25.9, 21.12, 836.76, 0, -6});
  Pass(1);
  // A pressure of 000000 is no reading: the channel keeps 836.76 instead of falling to the offset
  // of 2. The space before the last field and the missing carriage return must do no harm.
  Says("#21.81,081.28,026.5,079.70,000000,000001, 1$\n");
  ExpectValues(DEV_WEATHER1, {27, 20.81, 836.76, 1, -5});
  EXPECT_EQ(station.Received(), "DDD");

  COMM_Send_Command(DEV_WEATHER1, 'V', 0);
  EXPECT_EQ(station.Received(), "V");
  station.Send("\xF0");
  EXPECT_EQ(Value(DEV_WEATHER1, WEATHER_NEXT_BYTE), 0xF0);
  EXPECT_EQ(Value(DEV_WEATHER1, WEATHER_NEXT_BYTE), -1);
}

TEST_F(Weather, FreezingIsAValue) {
  Says(peers::WeatherLine(0, 80, 1000));
  Value(DEV_WEATHER1, WEATHER_TEMPERATURE);
  // A measured 0 is handed out as the smallest normal float, because a plain 0 stands for a
  // channel without a reading.
  EXPECT_EQ(Value(DEV_WEATHER1, WEATHER_TEMPERATURE), std::numeric_limits<float>::min());
}

TEST_F(Weather, TakesTheLineAfterNonsense) {
  int temperature = 0;
  for (const QByteArray& nonsense : Nonsense(sample)) {
    // The temperature rises with each round, so a value left over from the round before cannot
    // pass.
    Says(nonsense + "\n" + peers::WeatherLine(++temperature, 40, 990));
    ExpectValues(DEV_WEATHER1, {1.0 * temperature, 40, 990});
  }
}

TEST_F(Weather, ReopensASilentOrClosedStationUntilItHasNoPort) {
  Says(sample);
  Pass(5);
  ExpectValues(DEV_WEATHER1, {25.4, 22.12, 834.76, 0, -1});
  Pass(1);
  EXPECT_EQ(COMM_Get_Status(DEV_WEATHER1), DEV_CLOSED);
  Pass(1);
  EXPECT_EQ(COMM_Get_Status(DEV_WEATHER1), DEV_DATA);
  EXPECT_EQ(Value(DEV_WEATHER1, WEATHER_PRESSURE), 0);

  station.Unplug();
  Pass(2);
  SerialPeer pluggedInAgain(3);
  pluggedInAgain.Answer("D", sample);
  Pass(2);
  EXPECT_FLOAT_EQ(Value(DEV_WEATHER1, WEATHER_TEMPERATURE), 25.4f);

  COMM_Close_Connection(DEV_WEATHER1);
  Pass(1);
  // Closing does not last while the device still has a port: a second later it is open again. Only
  // opening it with DEV_PORT_NONE ends this.
  EXPECT_EQ(COMM_Get_Status(DEV_WEATHER1), DEV_DATA);
  COMM_Open_Connection(DEV_WEATHER1, DEV_PORT_NONE, 0);
  Pass(3);
  EXPECT_EQ(COMM_Get_Status(DEV_WEATHER1), DEV_CLOSED);
}

TEST_F(Weather, FindsTheSecondStationByItsCable) {
  // The wrong cable has the lower port number, so taking the first USB port instead of comparing
  // names would fail.
  SerialPeer other(4097, "Other"), second(4098, "Mirelco Weather Station");
  second.Answer("D", peers::WeatherLine(-5.5, 30, 1020));
  station.Answer("D", sample);
  ASSERT_EQ(COMM_Open_Connection(DEV_WEATHER2, DEV_PORT_USB, 0), 1);
  Pass(1);
  ExpectValues(DEV_WEATHER1, {25.4, 22.12, 834.76});
  ExpectValues(DEV_WEATHER2, {-5.5, 30, 1020});
}

using Infrared = Devices;

TEST_F(Infrared, ReadsFallsSilentAndCloses) {
  SerialPeer cable(4097, "OMEGA USB"), other(5);
  ASSERT_EQ(COMM_Open_Connection(DEV_INFRARED1, DEV_PORT_USB, 0), 1);
  ASSERT_EQ(COMM_Open_Connection(DEV_INFRARED2, 5, 0), 1);
  cable.Answer("C\r\n", peers::InfraredAnswer(25.6));
  other.Answer("C\r\n", peers::InfraredAnswer(-410.5));
  Pass(0.3);
  cable.Answer("C\r\n", "C\r\n>");  // from the second request on
  Pass(0.2);
  EXPECT_FLOAT_EQ(Value(DEV_INFRARED1, 9), 25.6f);
  EXPECT_TRUE(IsFresh(DEV_INFRARED1, 0));
  EXPECT_EQ(Value(DEV_INFRARED3), -1);

  // The last temperature came with the first answer; it still counts after 1.3 s in all and is
  // gone after 1.5 s.
  Pass(0.8);
  EXPECT_EQ(COMM_Get_Status(DEV_INFRARED1), DEV_DATA);
  Pass(0.2);
  EXPECT_EQ(COMM_Get_Status(DEV_INFRARED1), DEV_NO_DATA);
  EXPECT_EQ(Value(DEV_INFRARED1), 0);

  COMM_Close_Connection(DEV_INFRARED1);
  Pass(2);
  EXPECT_EQ(Value(DEV_INFRARED1), -1);
  EXPECT_FLOAT_EQ(Value(DEV_INFRARED2), -410.5f);
  other.Unplug();
  Pass(1);
  EXPECT_EQ(Value(DEV_INFRARED2), 0) << "a recording must not take -1 for a temperature";
}

TEST_F(Infrared, TakesTheAnswerAfterNonsense) {
  SerialPeer sensor(5);
  COMM_Open_Connection(DEV_INFRARED1, 5, 0);
  int temperature = 0;
  // These additions are texts that a number parser may accept or overflow on: 1e99 fits a double
  // but not a float, 1e999 neither. None has a line end, so the good answer follows directly
  // behind them.
  for (const QByteArray& nonsense : Nonsense(">25.6\r\n") + QByteArrayList{"nan", "inf", "1e99", "1e999", "+"}) {
    sensor.Send(nonsense);
    Pass(0.2);
    EXPECT_TRUE(std::isfinite(Value(DEV_INFRARED1)));
    sensor.Send("> +" + QByteArray::number(++temperature) + "\r\n");
    Pass(0.2);
    EXPECT_FLOAT_EQ(Value(DEV_INFRARED1), temperature);
  }
}

// The table below fills this by position, so the order of the members matters.
struct GasDialogue {
  GasProtocol protocol;
  double period;
  const char *request, *commands;
  QByteArray reply;
  std::vector<double> values;
  const char *text, *simulatedText;
};

struct Gas : Devices {
  void Says(const QByteArray& bytes, double period = 0.2) {
    analyser.Send(bytes);
    Pass(period);
  }

  SerialPeer analyser{3};
  // The replies hold scaled integers. In the GAS_WORD_SUM reply the low byte comes first: 3200 is
  // 50, read as 0.5, and all words add up to FFFF. In the GAS_BYTE_SUM reply the high byte comes
  // first, FFFC is the signed -4, and the bytes add up to 0 modulo 256. The framed reply is built
  // from five readings; the sixth value, 1.0052627, has to be calculated.
  const std::vector<GasDialogue> dialogues = {
      {GAS_FRAMED,
       0.2,
       "02 03 01 01 00 F9",
       "02 02 07 01 F4  02 02 07 00 F5  02 02 02 00 FA",
       peers::GasFrame(0.5, 14.5, 0.5, 100, 12.34),
       {0.5, 14.5, 0.5, 100, 1.0052627, 12.34},
       " OK ",
       " Zero in progress"},
      {GAS_WORD_SUM,
       0.5,
       "11",
       "22 22 55",
       Hex("0000 E803 2C01 3200 9100 F401 0000 0000 4B00 0000 05FC E4FB"),
       {0.5, 14.5, 0.75, 300, 1, 500},
       "Stat: 10000000101",
       "Stat: 00100000000"},
      {GAS_BYTE_SUM,
       0.3,
       "02 01 40 BD",
       "02 01 A5 58  02 01 A5 58",
       Hex("06 40 18 0310 05AA 0032 012C 004B 0000 03E8 0000 0000 FFFC 00000000 50"),
       {0.5, 14.5, 0.75, 300, 1, -4},
       "Stat: 1000000000011",
       "Stat: 0000000000000"}};
};

TEST_F(Gas, SpeaksEachProtocolAndComesBackAfterSilence) {
  for (const GasDialogue& dialogue : dialogues) {
    SCOPED_TRACE(dialogue.protocol);
    ASSERT_EQ(COMM_Open_Connection(DEV_GAS_ANALYSER, 3, dialogue.protocol), 1);
    analyser.Received();
    for (int command = -1; command < 4; ++command) COMM_Send_Command(DEV_GAS_ANALYSER, command, 0);
    EXPECT_EQ(analyser.Received(), Hex(dialogue.commands));
    Pass(dialogue.period);
    EXPECT_EQ(analyser.Received(), Hex(dialogue.request));
    EXPECT_EQ(StatusText(DEV_GAS_ANALYSER), "");

    for (int round = 0; round < 2; ++round) {
      Says(dialogue.reply, dialogue.period);
      EXPECT_EQ(COMM_Get_Status(DEV_GAS_ANALYSER), DEV_DATA);
      ExpectValues(DEV_GAS_ANALYSER, dialogue.values);
      EXPECT_TRUE(IsFresh(DEV_GAS_ANALYSER, GAS_HC));
      EXPECT_EQ(StatusText(DEV_GAS_ANALYSER), dialogue.text);
      // Replies of the right length whose last byte is wrong must count as silence, although bytes
      // keep arriving.
      for (int tick = 0; tick < 5; ++tick) Says(dialogue.reply.chopped(1) + "x", dialogue.period);
      EXPECT_EQ(COMM_Get_Status(DEV_GAS_ANALYSER), DEV_NO_DATA);
      ExpectValues(DEV_GAS_ANALYSER, {0, 0, 0, 0, 0, 0});
    }
  }
  EXPECT_EQ(COMM_Open_Connection(DEV_GAS_ANALYSER, 3, 3), 0);
}

TEST_F(Gas, TakesTheReplyAfterNonsense) {
  for (const GasDialogue& dialogue : dialogues) {
    COMM_Open_Connection(DEV_GAS_ANALYSER, 3, dialogue.protocol);
    for (const QByteArray& nonsense : Nonsense(dialogue.reply)) {
      Says(nonsense, dialogue.period);
      // Every round expects the same values, so one is wiped first to prove that this reply was
      // decoded.
      ChannelSlot(DEV_GAS_ANALYSER, GAS_CO)->Copy(0);
      Says(dialogue.reply, dialogue.period);
      ExpectValues(DEV_GAS_ANALYSER, dialogue.values);
    }
  }
}

TEST_F(Gas, SimulatesEachProtocol) {
  for (const GasDialogue& dialogue : dialogues) {
    COMM_Open_Connection(DEV_GAS_ANALYSER, DEV_PORT_SIMULATOR, dialogue.protocol);
    Pass(2);
    EXPECT_EQ(StatusText(DEV_GAS_ANALYSER), dialogue.simulatedText);
    if (dialogue.protocol == GAS_WORD_SUM) ExpectValues(DEV_GAS_ANALYSER, {0, 0, 21, 0, 9.999, 0});
  }
}

TEST_F(Gas, FramesTellTheStateAndKeepPlausibleReadings) {
  COMM_Open_Connection(DEV_GAS_ANALYSER, 3, GAS_FRAMED);
  const std::pair<uint8_t, const char*> states[] = {{0x20, "-- Zero Requested! --"}, {0x30, " Zero in progress"},
                                                    {0x50, " Startup Mode "},        {0xC1, " Standby Moode "},
                                                    {0xC0, " System Fault "},        {0x01, " System Fault "}};
  for (const auto& [status, text] : states) {
    const QByteArray frame = peers::GasFrame(0.3, 14, 0.7, 90, 1, status);
    Says(frame.first(7));
    Says(frame.sliced(7));
    EXPECT_EQ(StatusText(DEV_GAS_ANALYSER), text);
    for (int channel = 0; channel < gasChannels; ++channel) EXPECT_FALSE(IsFresh(DEV_GAS_ANALYSER, channel));
  }
  // 23, 22.5 and -5 are refused, and their channels keep 0.3, 0.7 and 90 from the last frame of
  // the loop. Frames with a fault or standby state are therefore stored too, though never marked
  // fresh. The 0 in the second place is plausible and replaces 14.
  Says(peers::GasFrame(23, 0, 22.5, -5, 2));
  ExpectValues(DEV_GAS_ANALYSER, {0.3, 0, 0.7, 90, 0, 2});
}

using Supply = Devices;

TEST_F(Supply, DecodesItsStreamAndSendsCommands) {
  SerialPeer supply(3);
  COMM_Open_Connection(DEV_POWER_SUPPLY, 3, 0);
  // The result is the number of bytes sent: 41 is the command 65, E8 03 is 1000 with the low byte
  // first, and AA closes it.
  EXPECT_EQ(COMM_Send_Command(DEV_POWER_SUPPLY, 65, 1000), 4);
  EXPECT_EQ(COMM_Send_Command(DEV_POWER_SUPPLY, 38, 0), 1);
  EXPECT_EQ(supply.Received(), Hex("41 E8 03 AA 26"));

  // A record is a head and two bytes, low byte first: 31 2C01 is 300, read as 30. The 30 32 behind
  // 90 must not be taken for heads, or 32 would swallow the next bytes and give 65330 instead of
  // 65535. Single bytes make the decoder keep its place between reads.
  for (const char byte : Hex("78 31 2C01  90 3032  32 FFFF  33 0700 80 E1 1027  C3 0500  F6 0600")) {
    supply.Send(QByteArray(1, byte));
    Pass(0.02);
  }
  ExpectValues(DEV_POWER_SUPPLY, {0, 30, 65535, 0.7, 0, 0, 0, 6, 10000, 5});
  ExpectValues(DEV_POWER_SUPPLY, {-1, -1, -1}, SUPPLY_MAX_VOLTAGE);
  EXPECT_FALSE(IsFresh(DEV_POWER_SUPPLY, SUPPLY_PWM));
  Pass(1.08);
  EXPECT_EQ(COMM_Get_Status(DEV_POWER_SUPPLY), DEV_DATA);
  Pass(0.02);
  EXPECT_EQ(COMM_Get_Status(DEV_POWER_SUPPLY), DEV_NO_DATA);
  EXPECT_EQ(Value(DEV_POWER_SUPPLY, SUPPLY_CURRENT), 0);

  // Its records have no mark of their own: nonsense may cost the one that follows.
  uint8_t volts = 0;
  for (const QByteArray& nonsense : Nonsense(Hex("35 1000"))) {
    supply.Send(nonsense + ("5" + BytesOf({++volts, 0})).repeated(2));
    Pass(0.02);
    EXPECT_EQ(Value(DEV_POWER_SUPPLY, SUPPLY_OUTPUT_VOLTAGE), volts);
  }
}

}  // namespace
}  // namespace devicelib
