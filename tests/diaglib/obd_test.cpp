/*
 * Tests the reading of vehicle data over an OBD adapter on three levels. First come the pure
 * functions that cut the data out of a reply and scale it, then the dialogue that chooses requests
 * and fills a board on a clock kept by the test, and last the OBDII functions, whose worker runs
 * by itself and has to be awaited. The simulated car answers in the last two.
 */
#include <gmock/gmock.h>

#include "diaglib/diagport38/obd_dialogue.h"
#include "diaglib/diagport38/obd_messages.h"
#include "engine/link/elm_dialogue.h"
#include "shared/channel_keys.h"
#include "tests/support/obd_adapter.h"

using namespace diaglib;
using peers::AwaitWorker;
using peers::Hex;

namespace {

TEST(ObdReply, GivesTheEnginesBytesOnEveryBus) {
  // The engine must win even when another controller answers first, as 7E9 does before 7E8. The
  // length 04 cuts off the padding AAAA, and the trailing 22 is a checksum. In the fifth case the
  // header itself begins with 41, so looking for the first 41 would go wrong. Refusals, other
  // PIDs, errors and fragments give nothing.
  const std::pair<const char*, const char*> cases[] = {
      {"010C\r41 0C 1A F8 \r\r", "1af8"},
      {"SEARCHING...\r7E904410C0001\r7E804410C1AF8AAAA\r", "1af8"},
      {"18 DA F1 18 04 41 0C 00 01\r\n18 DA F1 10 04 41 0C 1A F8\r\n", "1af8"},
      {"BUS INIT: ...OK\r48 6B 10 41 0C 1A F8 22\r", "1af8"},
      {"41 6B 10 41 0C 1A F8 22\r", "1af8"},
      {"NO DATA\r", ""},
      {"7E8 03 7F 01 12\r", ""},
      {"7E8 03 41 0D 32\r", ""},
      {"41 0C 1A F8 <DATA ERROR\r", ""},
      {"7E8\r18DA\r4\r", ""},
  };
  for (const auto& [reply, data] : cases) EXPECT_EQ(EcuAnswers(reply, "010C").value(0), Hex(data)) << reply;
}

TEST(ObdReply, IsScaledAsTheStandardSays) {
  // For example, 1AF8 is 6904, a quarter of which is 1726; 7B is 123, less 40 makes 83. PID 0x0B
  // may have one byte or two, and of 80001234 only the first half counts: 8000 / 8000 = 1.
  const std::tuple<int, const char*, double> cases[] = {
      {0x0C, "1AF8", 1726}, {0x05, "7B", 83},    {0x11, "FF", 100},     {0x0E, "70", -8},  {0x42, "35E8", 13.8},
      {0x0B, "65", 101},    {0x0B, "012C", 300}, {0x24, "80001234", 1}, {0x06, "60", -25}, {0xA6, "00010000", 65536}};
  for (const auto& [pid, data, value] : cases) EXPECT_NEAR(PidValue(pid, Hex(data)).value_or(-999), value, 1e-6) << pid;
  EXPECT_FALSE(PidValue(0x0C, Hex("1A")));
}

struct ObdTalk : testing::Test {
  void Talk(int requests, const std::function<QByteArray(const QByteArray&)>& adapter) {
    // Each pass is one request with its reply, 0.1 s after the one before, so 30 requests make 3
    // s.
    for (int i = 0; i < requests; ++i)
      dialogue.TakeReply(adapter(dialogue.Next().text + '\r').replace('>', ""), now += 0.1);
  }
  ObdBoard board;
  ObdDialogue dialogue{board};
  double now = 0;
};

TEST_F(ObdTalk, KeepsNoValueThatTheVehicleNoLongerGives) {
  peers::ObdAdapter car;
  car.engine = {{0x0C, Hex("1AF8")}, {0x0D, Hex("00")}, {0x42, Hex("35E8")}};
  car.gearbox = {{0x0D, Hex("07")}};
  board.queries = {{0x0C, {}}, {0x0D, {}}, {0x42, {}}, {0x10, {}}};
  // A std::function copies what it is given; without std::ref the list of requests in car.asked
  // would stay empty here.
  Talk(30, std::ref(car));
  EXPECT_NEAR(board.values[0].Load(), 1726, 0.01);
  EXPECT_NEAR(board.values[2].Load(), 13.8, 0.01);
  float speed = 0;
  EXPECT_TRUE(board.values[1].TakeFresh(speed));
  // The engine's 0 wins over the gearbox's 7, and is stored as the smallest normal float to differ
  // from a value that is gone.
  EXPECT_EQ(board.values[1].Load(), std::numeric_limits<float>::min());
  EXPECT_FALSE(car.asked.contains("0110"));

  car.engine.erase(0x42);
  Talk(20, std::ref(car));
  EXPECT_EQ(board.values[2].Load(), 0);
  EXPECT_NE(board.values[0].Load(), 0);

  car.ignition = false;
  Talk(20, std::ref(car));
  EXPECT_EQ(board.values[0].Load(), 0);
  EXPECT_EQ(board.status, OBD_VEHICLE_SILENT);
  car.ignition = true;
  Talk(10, std::ref(car));
  EXPECT_NEAR(board.values[0].Load(), 1726, 0.01);
}

TEST_F(ObdTalk, UnderstandsABenchThatPlaysTheAdapter) {
  engine::ElmDialogue bench([](int key) { return key == shared::CH_OBD_BATTERY ? 13.5f : 300.f; });
  // The 300 for PID 0x0B exceeds a single byte, so both sides must agree on the two-byte form.
  board.queries = {{0x0C, {}}, {0x0B, {}}, {0x42, {}}, {0x90, {}}};
  Talk(30, [&](const QByteArray& request) { return bench.Reply(request); });
  for (const size_t slot : {0, 1, 3}) EXPECT_NEAR(board.values[slot].Load(), 300, 0.01) << slot;
  EXPECT_NEAR(board.values[2].Load(), 13.5, 0.01);
}

struct ObdLibrary : testing::Test {
  ObdLibrary() { car.engine = {{0x0C, Hex("1AF8")}}; }
  // The queries belong to the library and not to the fixture; without the reset the next test
  // would not begin at slot 0.
  ~ObdLibrary() override { OBDII_Reset(); }

  void ReadsUntilUnplugged(peers::Peer& peer, int16_t port) {
    peer.Answer(std::ref(car));
    const int16_t slot = OBDII_Add_Query(0x0C, "");
    ASSERT_EQ(OBDII_Open(port), 1);
    ASSERT_TRUE(AwaitWorker([=] { return OBDII_Get_PID_Value(slot) != 0; }));
    EXPECT_NEAR(OBDII_Get_PID_Value(slot), 1726, 0.01);
    // Five characters and the terminator fill the given size of 6 exactly; the dot behind them
    // shows that nothing was written further.
    char text[12] = "...........";
    EXPECT_EQ(OBDII_Get_Protocol(text, 6), 5);
    EXPECT_STREQ(text, "AUTO\n");
    EXPECT_EQ(text[6], '.');
    peer.Unplug();
    ASSERT_TRUE(AwaitWorker([] { return OBDII_Get_Status() == OBD_LOST; }));
    EXPECT_EQ(OBDII_Get_PID_Value(slot), 0);
  }
  peers::ObdAdapter car;
};

TEST_F(ObdLibrary, ReadsASerialAdapterUntilItGoes) {
  peers::SerialPeer peer(7);
  ReadsUntilUnplugged(peer, 7);
  EXPECT_EQ(OBDII_Open(7), 0);
}

TEST_F(ObdLibrary, ReadsAWirelessAdapterUntilItGoes) {
  peers::TcpPeer peer;
  OBDII_Set_IP(peer.address, peer.Port());
  ReadsUntilUnplugged(peer, OBD_PORT_NETWORK);
}

TEST_F(ObdLibrary, FindsTheSpeedOfTheAdapter) {
  peers::SerialPeer peer(7);
  // The noise at a wrong speed contains 3E, the prompt character, so a prompt alone must not
  // settle the speed.
  peer.Answer([&](const QByteArray& request) { return peer.Speed() == B115200 ? car(request) : Hex("FE 3E 00"); });
  OBDII_Open(7);
  EXPECT_TRUE(AwaitWorker([] { return OBDII_Get_Status() == OBD_DATA; }));
}

TEST_F(ObdLibrary, SimulatesARunningEngine) {
  OBDII_Add_Query(0x05, nullptr);
  OBDII_Open(OBD_PORT_SIMULATOR);
  EXPECT_TRUE(AwaitWorker([] { return qRound(OBDII_Get_PID_Value(0)) == 88; }));
}

TEST_F(ObdLibrary, TakesOnlyReadingRequestsAndNoMoreThanItHasSlots) {
  for (const char* request : {"04", "0400", "ATZ", "010C\r04", "010C\n", "2E1234"})
    EXPECT_EQ(OBDII_Add_Query(0, request), -1) << request;
  EXPECT_EQ(OBDII_Add_Query(0, "22 f4 0c"), 0);
  for (int16_t pid = 1; pid < obdSlots; ++pid) EXPECT_EQ(OBDII_Add_Query(pid, ""), pid);
  EXPECT_EQ(OBDII_Add_Query(obdSlots, ""), -1);
  // With all slots taken, a query that is already there still gets its old slot back.
  EXPECT_EQ(OBDII_Add_Query(13, ""), 13);
}

}  // namespace
