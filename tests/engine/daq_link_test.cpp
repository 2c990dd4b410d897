/*
 * Plays the measuring unit to the link, byte by byte, and checks what reaches live channels,
 * stored tests and signal handlers. Raw values are set in an array, packed into a frame and fed to
 * Receive, which decodes them; Tick ages values, reads the slots and reports connection changes.
 * Handlers run inside Receive and Tick and may call the link again, so its own state has to be
 * right before it signals.
 */
#include "engine/link/daq_link.h"

#include <gmock/gmock.h>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/unit_param_store.h"
#include "platform/clock.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/config_exchange.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"
#include "virtualbench/bench/frames.h"

using namespace engine;
using namespace shared;
using testing::ElementsAre;

namespace {

class LinkTest : public testing::Test {
 protected:
  // These lines set model 6 and firmware 7, on which the reading of frames depends. Emptying the
  // queue keeps them out of the lines that a case reads itself.
  LinkTest() {
    Feed("%QV-6\r%V-7\r");
    while (!engine.link->GetCommsString().isEmpty()) {
    }
  }

  void Feed(QByteArrayView bytes) {
    for (const char byte : bytes) link.Receive(static_cast<uint8_t>(byte));
  }

  void FeedFrame() { Feed(virtualbench::BlockFrame(raw)); }

  void FeedEcho(int key, uint16_t value) {
    QByteArray echo;
    virtualbench::AppendRecord(echo, key, value);
    Feed(echo + static_cast<char>(virtualbench::Xor(echo)));
  }

  void AddTest(std::initializer_list<int> keys) {
    engine.AddTest(0);
    for (const int key : keys) engine.AddCh(0, key, 2000);
  }
  void Record() {
    engine.Process(0, -1);
    engine.Test(0)->posRecord = ChannelSeries::ringSize;
    link.RecCtrl(CTRL_datarec, 1);
    link.RecCtrl(CTRL_waiting, WM_RECORD);
  }

  Engine engine;
  // Bound to the engine's own link, so the engine has to be declared first.
  DaqLink& link = *engine.link;
  virtualbench::RawChannels raw{};
};

TEST_F(LinkTest, TurnsRawValuesIntoLiveOnes) {
  engine.Live().ChannelOf(CH_ANA3)->userScale = 2;
  engine.Live().ChannelOf(CH_ANA3)->maxv = 0;
  raw[CH_ENGINE] = 3000;
  raw[CH_ROLLER_M] = 2000;  // in half turns per minute
  raw[CH_TERMO1] = 8500;    // in tenths
  // Signed values travel in 16 bits: -55 goes out as 65481 and has to come back as -5.5.
  raw[CH_TERMO1 + 1] = static_cast<uint16_t>(-55);
  raw[CH_ANA3] = 32767;
  raw[CH_COUNT1] = 40000;  // above what the channel allows
  FeedFrame();
  EXPECT_FLOAT_EQ(link.LiveValue(CH_ENGINE), 3000);
  EXPECT_FLOAT_EQ(link.LiveValue(CH_ROLLER_M), 1000);
  EXPECT_FLOAT_EQ(link.LiveValue(CH_TERMO1), 850);
  EXPECT_FLOAT_EQ(link.LiveValue(CH_TERMO1 + 1), -5.5f);
  EXPECT_FLOAT_EQ(link.LiveValue(CH_ANA3), 10);
  EXPECT_FLOAT_EQ(link.LiveValue(CH_COUNT1), 1023);
  EXPECT_EQ(link.RawValue(CH_ENGINE), 3000);
}

// Twenty pulses of a wheel with 60 teeth in 20 ms are 1000 turns per minute.
TEST_F(LinkTest, ComputesRollerSpeedsFromTheIntervalCounters) {
  // The counter runs at 921600 per second, so 20 ms are 18432. The high word carries the pulses in
  // its upper byte and the period's bits above 16 in its lower one.
  const auto count = [&](int roller, int pulses, double seconds) {
    const int period = static_cast<int>(seconds * 921600);
    raw[CH_INT1_LO + 2 * roller] = static_cast<uint16_t>(period);
    raw[CH_INT1_HI + 2 * roller] = static_cast<uint16_t>(pulses << 8 | period >> 16);
    raw[CH_INTERP0_DT] = raw[CH_INT1_LO];  // those of roller 1 come twice
    raw[CH_INTERP0_PUL] = raw[CH_INT1_HI];
  };
  link.RecCtrl(CTRL_roller_teeth, 60);
  link.RecCtrl(CTRL_interpolation, 1);
  engine.Live().header.rollers_array = 0x1011;  // sum, rollers 1 and 3
  engine.Live().header.diameter[0] = 318.31f;   // a metre around
  raw[CH_ROLLER_M] = 1;                         // the unit's own value, not used here
  count(0, 20, 0.02);
  count(1, 20, 0.02);
  count(2, 40, 0.02);
  FeedFrame();
  // Roller 2 is not selected and stays at 0 despite its pulses, and the main speed is the mean of
  // 1000 and 2000. At a metre per turn, 20 ms at 1500 make half a metre.
  EXPECT_NEAR(link.LiveValue(CH_ROLLER1), 1000, 0.1);
  EXPECT_EQ(link.LiveValue(CH_ROLLER1 + 1), 0);
  EXPECT_NEAR(link.LiveValue(CH_ROLLER1 + 2), 2000, 0.1);
  EXPECT_NEAR(link.LiveValue(CH_ROLLER_M), 1500, 0.1);
  EXPECT_NEAR(link.RecCtrl(CTRL_Odometer), 1500 / 60. * 0.02, 0.001);
  EXPECT_EQ(link.LiveValue(CH_ACCEL1), 0);

  count(0, 21, 0.02);
  FeedFrame();
  EXPECT_GT(link.LiveValue(CH_ACCEL1), 0);

  // The way of a frame without a tooth comes with the next one.
  const float way = link.RecCtrl(CTRL_Odometer);
  count(0, 0, 0);
  count(2, 0, 0);
  FeedFrame();
  // These 40 ms cover both frames, so the way grows by 1 m in all, counted once.
  count(0, 40, 0.04);
  count(2, 80, 0.04);
  FeedFrame();
  EXPECT_NEAR(link.RecCtrl(CTRL_Odometer) - way, 1500 / 60. * 0.04, 0.001);

  // Without pulses the speeds live on for a second.
  count(0, 0, 0);
  count(2, 0, 0);
  for (int i = 0; i < 70; ++i) link.Tick();
  FeedFrame();
  EXPECT_EQ(link.LiveValue(CH_ROLLER_M), 0);
}

// It sends no check bytes. Its next reading tells whether the speed was true.
TEST_F(LinkTest, TakesNoDamagedByteOfAnOlderUnitForASpeed) {
  Feed("%QV-3\r%V-4\r");
  link.RecCtrl(CTRL_roller_teeth, 60);
  const auto speedAfter = [&](int pulses) {  // in 20 ms
    // The period is 20 ms, in which each pulse stands for 50 rpm: 20 pulses are 1000.
    const int period = 18432;
    raw[CH_OLD_INT_DT] = static_cast<uint16_t>(period);
    raw[CH_OLD_INT_PUL] = static_cast<uint16_t>(pulses << 8);
    Feed(virtualbench::PlainFrame({CH_OLD_INT_DT, CH_OLD_INT_PUL}, raw));
    return std::lround(link.LiveValue(CH_ROLLER_M));
  };
  // A jump is held back until the next reading confirms it. After 1050, 149 pulses would be 7450,
  // but 22 follow, so it is dropped. After 1150, 40 pulses come twice, and the second time 2000 is
  // taken.
  const struct {
    int pulses, speed;
  } readings[] = {{20, 1000}, {21, 1050}, {149, 1050}, {22, 1100}, {4, 1100},
                  {23, 1150}, {40, 1150}, {40, 2000},  {41, 2050}};
  for (const auto& [pulses, speed] : readings) EXPECT_EQ(speedAfter(pulses), speed) << pulses;
  // No tooth came by, and it tells the last reading again.
  speedAfter(200);
  // A frame without counters must not pass for the reading that confirms 200 pulses, or 10000
  // would be taken.
  Feed(virtualbench::PlainFrame({}, raw));
  EXPECT_NEAR(link.LiveValue(CH_ROLLER_M), 2050, 1);
  EXPECT_EQ(speedAfter(42), 2100);
}

// Such a unit sends the time that two pulses take, perhaps without any interval counters.
TEST_F(LinkTest, ReadsTheRollerSpeedOfTheOldestUnits) {
  link.RecCtrl(CTRL_qvx_device, 1);
  link.RecCtrl(CTRL_vFW, 1);
  link.RecCtrl(CTRL_roller_teeth, 60);
  // The model decides what this channel means: read as half turns per minute, the same number
  // would give 1843. Two of 60 teeth in 2 ms make 1000.
  raw[CH_ROLLER_M] = 3686;  // 2 ms, in half counts
  Feed(virtualbench::PlainFrame({CH_ENGINE, CH_ROLLER_M}, raw));
  EXPECT_NEAR(link.LiveValue(CH_ROLLER_M), 1000, 1);
}

TEST_F(LinkTest, StoresEachFrameOnceAndRepeatsTheLastForADamagedOne) {
  std::vector<int> positions;
  QObject::connect(&engine, &Engine::OnDataFrame, [&](int position) { positions.push_back(position); });
  const int first = engine.Live().posRecord;
  raw[CH_ENGINE] = 1000;
  FeedFrame();
  QByteArray damaged = virtualbench::BlockFrame(raw);
  // The changed byte no longer fits the check. The frame still takes its place in the series,
  // filled with the last good values, so that later samples keep their positions in time.
  damaged[20] = static_cast<char>(damaged[20] + 1);
  Feed(damaged);
  raw[CH_ENGINE] = 2000;
  FeedFrame();
  EXPECT_THAT(positions, ElementsAre(first, first + 1, first + 2));
  const ChannelSeries& series = *engine.Live().ChannelOf(CH_ENGINE);
  EXPECT_FLOAT_EQ(series.Raw(first + 1), 1000);
  EXPECT_FLOAT_EQ(series.Raw(first + 2), 2000);
  EXPECT_EQ(engine.Live().header.chk_errors, 1);
}

TEST_F(LinkTest, LetsValuesDieThatNobodySendsAgain) {
  raw[CH_TERMO1] = 250;
  raw[CH_ENGINE] = 900;
  FeedFrame();
  // A temperature lasts 69 ticks and ends at the 70th; the engine speed outlasts that, but not
  // 180.
  for (int i = 0; i < 69; ++i) link.Tick();
  EXPECT_FLOAT_EQ(link.LiveValue(CH_TERMO1), 25);
  link.Tick();
  EXPECT_EQ(link.LiveValue(CH_TERMO1), 0);
  EXPECT_EQ(link.RawValue(CH_TERMO1), 0);
  EXPECT_FLOAT_EQ(link.LiveValue(CH_ENGINE), 900);  // some sources are slow
  for (int i = 0; i < 110; ++i) link.Tick();
  EXPECT_EQ(link.LiveValue(CH_ENGINE), 0);
}

TEST_F(LinkTest, TellsOfConnectionAndSilenceOnce) {
  int connections = 0, losses = 0;
  // The handler ticks the link from inside the signal. The link has to count itself as connected
  // before it signals, or the inner Tick would report the connection again.
  QObject::connect(&engine, &Engine::OnConnected, [&] {
    ++connections;
    Feed("%X");  // the program asks the unit, and steps the link until it has answered
    link.Tick();
  });
  QObject::connect(&engine, &Engine::OnDisconnected, [&] {
    ++losses;
    link.Tick();
  });
  link.Tick();
  link.Tick();
  EXPECT_EQ(connections, 1);
  for (int i = 0; i < 5; ++i) {
    platform::SkipAhead(0.5);
    link.Tick();
  }
  EXPECT_EQ(losses, 1);
  EXPECT_FALSE(link.IsConnected());
  // Zero bytes alone do not announce a unit, while the \"1\" below does.
  Feed(QByteArray(3, 0));  // a line at rest
  link.Tick();
  EXPECT_EQ(connections, 1);
  Feed("1");
  link.Tick();
  EXPECT_EQ(connections, 2);
}

// The program waits for the unit's next line while it handles one.
TEST_F(LinkTest, LearnsTheModelThoughHandlersRunAhead) {
  QStringList lines;
  QByteArray rest = "%V-5\r";
  QObject::connect(&engine, &Engine::OnString, [&] {
    // The exchange empties rest before the line is fed, so the nested call feeds nothing and the
    // recursion ends. The inner handler then finds both lines queued, in the order of arrival.
    Feed(std::exchange(rest, {}));
    for (QString line; !(line = link.GetCommsString()).isEmpty();) lines += line;
  });
  Feed("%QV-4\r");
  EXPECT_EQ(lines, QStringList({"%QV-4", "%V-5"}));
  EXPECT_EQ(link.RecCtrl(CTRL_qvx_device), 4);
  EXPECT_EQ(link.RecCtrl(CTRL_vFW), 5);
}

TEST_F(LinkTest, KeepsEchoesInOrderUntilTheRingIsFull) {
  int events = 0;
  QObject::connect(&engine, &Engine::OnCommand, [&] { ++events; });
  EXPECT_EQ(link.ReadCmdBuffer(0), -1);
  for (uint16_t i = 0; i < 130; ++i) FeedEcho(CMD_PID_TARGET, i);
  // The last three of the 130 find no room and are dropped without an event; the first echo is
  // still there to be read.
  EXPECT_EQ(events, 127);
  EXPECT_FLOAT_EQ(link.ReadCmdBuffer(0), 0);
  EXPECT_FLOAT_EQ(link.ReadCmdBuffer(1), CMD_PID_TARGET);
  // Values travel in halves, so the second echo, 1, reads as 0.5.
  EXPECT_FLOAT_EQ(link.ReadCmdBuffer(0), 0.5f);
}

TEST_F(LinkTest, TakesTheUnitsParameters) {
  int good = 0, bad = 0;
  QObject::connect(&engine, &Engine::OnConfigOK, [&] { ++good; });
  QObject::connect(&engine, &Engine::OnConfigNOK, [&] { ++bad; });
  QByteArray frame("\xFE");
  virtualbench::AppendRecord(frame, CMD_CONFIG_ID, 77);
  virtualbench::AppendRecord(frame, CMD_KP, 512);
  frame.append('\xFF');
  Feed(frame + static_cast<char>(virtualbench::Xor(frame) ^ 1));
  EXPECT_EQ(bad, 1);
  Feed(frame + static_cast<char>(virtualbench::Xor(frame)));
  EXPECT_EQ(good, 1);
  UnitParamStore& parameters = *engine.parameters;
  EXPECT_EQ(parameters.ReadConfig(CFG_TEMP_VALUE, CMD_CONFIG_ID), 77);
  // This one travels in 256ths: 512 / 256 = 2.
  EXPECT_EQ(parameters.ReadConfig(CFG_TEMP_VALUE, CMD_KP), 2);
  EXPECT_EQ(parameters.ReadConfig(CFG_GET_IS_AVAIL, CMD_KP), 1);
  // Received parameters wait apart from the current ones until CFG_END_OF_FRAME_OK takes them
  // over.
  EXPECT_EQ(parameters.ReadConfig(CFG_CURR_VALUE, CMD_KP), 0);
  parameters.SetConfig(CFG_END_OF_FRAME_OK, 0, 0);
  EXPECT_EQ(parameters.ReadConfig(CFG_CURR_VALUE, CMD_KP), 2);
}

TEST_F(LinkTest, ReadsValuesThatOtherLibrariesPublish) {
  ValueSlot ecu, analogue;
  link.SetSlot(CH_OBD_SPEED_KMH, &ecu);
  link.SetSlot(CH_EXT_ANA_LAST + 1, &analogue);
  // Copy sets a value without marking it as new, Store marks it. The vehicle channel takes either;
  // the analogue one takes a new value only, and the link uses up the mark by reading it.
  ecu.Copy(80);
  analogue.Copy(2);
  link.Tick();
  EXPECT_FLOAT_EQ(link.LiveValue(CH_OBD_SPEED_KMH), 80);
  EXPECT_EQ(link.LiveValue(CH_EXT_ANA_LAST + 1), 0);  // counts only when it is new
  analogue.Store(2);
  link.Tick();
  EXPECT_FLOAT_EQ(link.LiveValue(CH_EXT_ANA_LAST + 1), 2);
  float value;
  EXPECT_FALSE(analogue.TakeFresh(value));
  // A copied 0 means that there is no value and ends the channel at once, while a stored 0 is a
  // measurement and keeps it alive.
  ecu.Copy(0);
  link.Tick();
  EXPECT_EQ(link.LiveValue(CH_OBD_SPEED_KMH), 0);
  EXPECT_EQ(link.Timeout(CH_OBD_SPEED_KMH), 0);
  ecu.Store(0);  // a vehicle that stands
  for (int i = 0; i < 10; ++i) link.Tick();
  EXPECT_GT(link.Timeout(CH_OBD_SPEED_KMH), 0);
}

TEST_F(LinkTest, ConvertsExternalInputsByTheirTableOfPoints) {
  ValueSlot sensor;
  link.SetSlot(CH_EXT_ANA_BASE, &sensor);
  ChannelSeries& channel = *engine.Live().ChannelOf(CH_EXT_ANA_BASE);
  channel.calibrationIn = {0.5f, 1, 3};
  channel.calibrationOut = {90, 63, 0};
  channel.calibrationIn.resize(ChannelSeries::calibrationSize);
  channel.calibrationOut.resize(ChannelSeries::calibrationSize);
  const auto expect = [&](float volts, float value) {
    sensor.Store(volts);
    // The second tick brings no new reading. Sending the result through the table again would turn
    // 63 into 0.
    for (int tick = 0; tick < 2; ++tick) {
      link.Tick();
      EXPECT_NEAR(link.LiveValue(CH_EXT_ANA_BASE), value, 1e-3) << volts;
      // An exact 0 stands for a missing value, so the 0 measured at 4 V has to arrive as a tiny
      // other number within the tolerance.
      EXPECT_NE(link.LiveValue(CH_EXT_ANA_BASE), 0) << "in a test, that would be missing";
    }
  };
  expect(1, 1);
  channel.interpolate = 1;
  expect(1, 63);
  expect(4, 0);
}

TEST_F(LinkTest, SmoothsFromTheFirstReadingOn) {
  for (const int item : {CTRL_Thermo_Filter, CTRL_Analog_Filter}) link.RecCtrl(item, 49);
  const auto read = [&](float celsius, float volts) {
    raw[CH_TERMO1] = static_cast<uint16_t>(celsius * 10);
    raw[CH_ANA1] = static_cast<uint16_t>(volts / 5 * 32767);
    FeedFrame();
    return std::pair(std::round(link.LiveValue(CH_TERMO1)), std::round(link.LiveValue(CH_ANA1) * 100) / 100);
  };
  engine.Live().ChannelOf(CH_ANA1)->userScale = 1;
  // The first reading has nothing to be averaged with and passes whole. After it, a filter of 49
  // lets through a fiftieth of the change: 85 + 100 / 50 = 87 and 2 + 2 / 50 = 2.04.
  EXPECT_EQ(read(85, 2), std::pair(85.f, 2.f));
  EXPECT_EQ(read(185, 4), std::pair(87.f, 2.04f));
  for (int i = 0; i < 70; ++i) link.Tick();
  EXPECT_EQ(read(20, 1), std::pair(20.f, 1.f)) << "it was missing meanwhile";
}

TEST_F(LinkTest, AFormulaHasAValueWhileItsInstrumentsHave) {
  ValueSlot coolant;
  link.SetSlot(CH_OBD_ENGINE_TEMP, &coolant);
  const struct {
    int key;
    const char* formula;
    float value;
    bool isOfCoolant;
  } rows[] = {{128, "C83 + 1", 271, true},  // over a formula that is calculated after it
              {129, "C92 * 2", 180, true},
              {130, "C81 + 1", 181, true},
              {131, "C92 * 3", 270, true},
              {132, "C2C - C2D + 4", 4, false},  // rollers that stand
              {133, "C85 * 0 + 5", 5, false},    // over itself
              {134, "7", 7, false}};
  for (const auto& row : rows) engine.Live().ChannelOf(row.key)->Info(ch_formula, row.formula);
  const auto expect = [&](bool isThere) {
    for (const auto& row : rows) {
      const bool isLive = link.Timeout(row.key) > 0;
      EXPECT_EQ(isLive, isThere || !row.isOfCoolant) << row.formula;
      EXPECT_FLOAT_EQ(link.LiveValue(row.key), isLive ? row.value : 0) << row.formula;
    }
  };
  // A value is right or missing, at any time.
  const auto run = [&](float celsius) {
    celsius == 0 ? coolant.Copy(0) : coolant.Store(celsius);
    for (int frame = 0; frame < 120; ++frame) {
      link.Tick();
      FeedFrame();
      // Looked at after each frame, because a formula calculated ahead of its operands would be
      // wrong only briefly: C83 + 1 would show 1 while C83 is still 0.
      for (const auto& row : rows) {
        if (link.Timeout(row.key) > 0) {
          ASSERT_FLOAT_EQ(link.LiveValue(row.key), row.value) << row.formula;
        }
      }
    }
    expect(celsius != 0);
  };
  // The live values have to come out alike without a recording, with one that holds the formula
  // channels, and with one that lacks them.
  enum { Live, Recorded, RecordedWithoutThem };
  for (const int way : {Live, Recorded, RecordedWithoutThem}) {
    SCOPED_TRACE(way);
    if (way != Live) {
      AddTest({CH_ROLLER_M, CH_ENGINE, CH_OBD_ENGINE_TEMP});
      engine.Test(0)->header.LPfilter = 20;
      for (const auto& row : rows) {
        if (way == Recorded) engine.Test(0)->channels[engine.AddCh(0, row.key, 2000)]->Info(ch_formula, row.formula);
      }
      Record();
    }
    for (const float celsius : {0, 90, 0, 90}) run(celsius);
  }
  // Each way feeds 4 * 120 = 480 frames, so this shows that the recording really ran.
  EXPECT_GT(engine.Test(0)->posRecord, 400);
}

TEST_F(LinkTest, AnEngineSpeedByFormulaFollowsTheRollersInARecordingToo) {
  engine.Live().ChannelOf(CH_ENGINE)->Info(ch_formula, "C30 * 3");
  const auto speedAt = [&](int rollers) {
    raw[CH_ROLLER_M] = static_cast<uint16_t>(2 * rollers);
    for (int frame = 0; frame < 5; ++frame) FeedFrame();
    return link.LiveValue(CH_ENGINE);
  };
  EXPECT_FLOAT_EQ(speedAt(1000), 3000);
  AddTest({CH_ROLLER_M, CH_ENGINE});
  Record();
  // The stored CH_ENGINE is given no formula here; the live channel's formula still has to supply
  // its value.
  EXPECT_FLOAT_EQ(speedAt(1200), 3600);
}

TEST_F(LinkTest, StandsStillWhileDataArePaused) {
  raw[CH_TERMO1] = 250;
  FeedFrame();
  link.RecCtrl(CTRL_Pause_Data, 1);
  // Without the pause, 70 ticks would have ended the temperature.
  for (int i = 0; i < 100; ++i) link.Tick();
  EXPECT_FLOAT_EQ(link.LiveValue(CH_TERMO1), 25);
}

}  // namespace
