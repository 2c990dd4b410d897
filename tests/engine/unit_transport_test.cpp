/*
 * Runs an engine's link to the unit over real sockets on this machine and over the serial port of
 * a virtual bench. The UnitTransport tests open a port, move bytes both ways and then break the
 * connection from the other side. The UnitCommands tests go one layer up: they give commands to
 * DaqLink and compare the bytes that reach UnitPeer, while platform::SkipAhead stands in for
 * waiting. The last tests look for units on the network and list the adapters.
 */
#include "engine/link/unit_transport.h"

#include <gtest/gtest.h>

#include "engine/link/daq_link.h"
#include "engine/link/unit_discovery.h"
#include "platform/clock.h"
#include "shared/channel_keys.h"
#include "shared/config_exchange.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"
#include "tests/engine/unit_peer.h"
#include "tests/support/discovery_port.h"
#include "virtualbench/bench/virtual_bench.h"

using namespace engine;
using namespace shared;

namespace {

// Reads until so many bytes have come.
QByteArray Read(UnitTransport& transport, int count) {
  QByteArray bytes;
  platform::WaitUntil(
      [&] {
        // ReadByte answers -1 when nothing is there, so each try takes all that has arrived. The
        // result may be longer than asked for, or shorter once five seconds are over.
        for (int byte; (byte = transport.ReadByte()) >= 0;) bytes.append(static_cast<char>(byte));
        return bytes.size() >= count;
      },
      5);
  return bytes;
}

TEST(UnitTransport, MovesBytesOverTcp) {
  Engine engine;
  UnitTransport& transport = *engine.transport;
  EXPECT_EQ(transport.Write("R", 1), -1);
  EXPECT_EQ(transport.ReadByte(), -1);

  UnitPeer peer;
  peer.Point(engine);
  EXPECT_EQ(transport.PortOpen(0), 1);
  EXPECT_EQ(transport.Connected(), 1);
  // The connection does not stand yet: only the stop command waits for it.
  EXPECT_EQ(transport.Write("R", 1), -1);
  EXPECT_EQ(transport.Write("S", 1), 1);
  ASSERT_TRUE(peer.Accept());
  EXPECT_EQ(peer.Received(), "S");

  // The count is a limit: 2 sends two of three characters, 0 sends the whole text, and 9 sends the
  // two that exist.
  EXPECT_EQ(transport.Write("abc", 2), 2);
  EXPECT_EQ(transport.Write("d", 0), 1);
  EXPECT_EQ(transport.Write("ef", 9), 2);
  EXPECT_EQ(peer.Received(5), "abdef");

  QByteArray all(70000, 0);
  // Steps of 7 run through all 256 byte values, so zero bytes and FF are among them; FF must
  // arrive as 255 and not be taken for the -1 of an empty line.
  for (int i = 0; i < all.size(); ++i) all[i] = static_cast<char>(i * 7);
  peer.socket->write(all);
  EXPECT_EQ(Read(transport, static_cast<int>(all.size())), all);

  peer.socket->disconnectFromHost();
  EXPECT_TRUE(platform::WaitUntil([&] { return transport.Connected() == 0; }, 5));
  EXPECT_EQ(transport.Write("R", 1), -1);
}

// Nothing runs events while the program is busy, yet what came meanwhile is there at the next read.
TEST(UnitTransport, HasWhatCameWhileTheProgramWasBusy) {
  Engine engine;
  UnitPeer peer;
  ASSERT_TRUE(peer.Connect(engine));
  peer.socket->write("1");
  // Hands the byte to the system at once, because no events run here that would send it later.
  peer.socket->flush();
  platform::Pause(0.05);
  EXPECT_EQ(engine.transport->ReadByte(), '1');
}

TEST(UnitTransport, StaysOpenWhenTheUnitRefuses) {
  Engine engine;
  UnitPeer peer;
  peer.Point(engine);
  // The order matters: Point needs the port number while the server still listens, and it sets the
  // host that is replaced below.
  peer.server.close();
  engine.options.RemoteHost = "0.0.0.0";
  EXPECT_EQ(engine.transport->PortOpen(0), 1);
  EXPECT_EQ(engine.options.RemoteHost, "localhost");
  platform::Wait(0.1);
  // A refused connection still counts as open; only reading and writing show that nobody is there.
  EXPECT_EQ(engine.transport->Connected(), 1);
  EXPECT_EQ(engine.transport->ReadByte(), -1);
  EXPECT_EQ(engine.transport->Write("S", 1), -1);
}

// As behind a pulled cable. What was written meanwhile may surprise somebody when it comes at last.
TEST(UnitTransport, BreaksWithAPeerThatTakesNothingAndCallsItAgain) {
  Engine engine;
  UnitPeer peer;
  ASSERT_TRUE(peer.Connect(engine));
  // The peer's socket stops reading after one byte, so the 500 writes of 30000 bytes, 15 million
  // in all, pile up on the engine's side.
  peer.socket->setReadBufferSize(1);
  const QByteArray orders(30000, 'x');
  for (int i = 0; i < 500; ++i) engine.transport->Write(orders, 30000);
  ASSERT_TRUE(platform::WaitUntil([&] { return peer.server.hasPendingConnections(); }, 30));
  ASSERT_TRUE(peer.Accept());
  EXPECT_EQ(engine.transport->Write("S", 1), 1);
  // The new connection begins with the stop command; none of the old x may come before it.
  EXPECT_EQ(peer.Received(), "S");
}

TEST(UnitTransport, MovesBytesOverASerialPort) {
  virtualbench::VirtualBench bench;
  const QString device = bench.OpenSerial();
  ASSERT_FALSE(device.isEmpty());
  // Gives one device two port numbers, plain 7 and USB adapter 4097. It must be set before the
  // ports are opened.
  qputenv("TORVANE_PORTS", ("7=" + device + ";4097=" + device + " FT232R USB UART").toUtf8());
  bench.Run();
  Engine engine;
  UnitTransport& transport = *engine.transport;
  // A serial port answers 1 for a write that went well, a USB adapter 0.
  for (const auto& [port, written] : {std::pair{7, 1}, {4097, 0}, {1002, 0}}) {
    ASSERT_EQ(transport.PortOpen(static_cast<int16_t>(port)), 1) << port;
    EXPECT_EQ(transport.Write("S", 1), written) << port;
    EXPECT_TRUE(Read(transport, 16).contains("%QV-6\r%V-")) << port;
    // All three numbers lead to the same bench, so the port is closed before the next one is
    // opened.
    transport.PortClose();
    EXPECT_EQ(transport.Connected(), 0);
  }
  EXPECT_EQ(UnitTransport::FtdiDevices(), "FT232R USB UART:0x1:|");

  // Unplugged: reads give nothing, and the next write tells.
  ASSERT_EQ(transport.PortOpen(7), 1);
  bench.Unplug();
  EXPECT_TRUE(platform::WaitUntil(
      [&] {
        transport.ReadByte();
        // Port 7 answered 1 while all was well, so any other answer means that the loss was
        // noticed.
        return transport.Write("D", 1) != 1;
      },
      5));
  EXPECT_EQ(transport.Connected(), 0);
  EXPECT_EQ(transport.ReadByte(), -1);

  for (const int port : {8, 1003, -1}) EXPECT_EQ(transport.PortOpen(static_cast<int16_t>(port)), 0) << port;
  qunsetenv("TORVANE_PORTS");
}

TEST(UnitCommands, AreSentAgainUntilTheUnitEchoesThem) {
  Engine engine;
  DaqLink& link = *engine.link;
  link.RecCtrl(CTRL_qvx_device, 6);
  link.RecCtrl(CTRL_vFW, 5);
  link.RecCtrl(CTRL_echo_cmd_enabled, 1);
  UnitPeer peer;
  ASSERT_TRUE(peer.Connect(engine));
  const QByteArray brake("\xC2\x00\x02\xC0", 4), target("\xD2\xD0\x07\x05", 4);
  link.SendCommand(CMD_BRAKE1, 50);
  link.SendCommand(CMD_PID_TARGET, 1000);
  EXPECT_EQ(peer.Received(8), brake + target);
  // Only the target is echoed, so the brake command alone is still waiting for its answer.
  peer.socket->write(target);
  peer.socket->flush();
  platform::Wait(0.05);
  link.Tick();
  // Five ticks, each 0.31 seconds on, are more than the repeats that are allowed.
  for (int i = 0; i < 5; ++i) {
    platform::SkipAhead(0.31);
    link.Tick();
  }
  // Asks for 12 bytes though 8 are due, so that a third repeat would be seen.
  EXPECT_EQ(peer.Received(12), brake + brake);  // three times in all
}

TEST(UnitCommands, GoOnlyToUnitsThatKnowThem) {
  Engine engine;
  DaqLink& link = *engine.link;
  UnitPeer peer;
  ASSERT_TRUE(peer.Connect(engine));
  link.SendCommand(CMD_BRAKE1, 50);
  link.SendCommand(CMD_TC1, 1);
  // The brake command was given first, yet these are the first bytes to arrive, so it was held
  // back.
  EXPECT_EQ(peer.Received(4), QByteArray("\xB1\x01\x00\xB0", 4));
  EXPECT_EQ(link.ReadCommand(CMD_BRAKE1), 50);  // what the program asked for counts
  link.RecCtrl(CTRL_qvx_device, 4);
  link.RecCtrl(CTRL_vFW, 5);
  link.RecCtrl(CTRL_brake_not_stall, 1);
  link.SendCommand(CMD_BRAKE1, 50);
  // The same 512 as before with the top bit set as well: 0x0200 + 0x8000 = 0x8200.
  EXPECT_EQ(peer.Received(4), QByteArray("\xC2\x00\x82\x40", 4));
}

TEST(UnitDiscovery, FindsAUnit) {
  const DiscoveryPort alone;
  virtualbench::VirtualBench bench;
  ASSERT_TRUE(bench.AnswerDiscovery());
  Engine engine;
  UnitPeer peer;
  ASSERT_TRUE(peer.Connect(engine));
  EXPECT_EQ(Broadcast(engine, "127.0.0.1"), "127.0.0.1");
  // The search ends the connection that was open before it.
  EXPECT_EQ(engine.transport->Connected(), 0);
  EXPECT_EQ(Broadcast(engine, "192.0.2.1"), "") << "an address that nobody has";
}

TEST(UnitDiscovery, ListsTheAdapters) {
  const QString addresses = EnumIPs(IP_INF_IP_ACTUAL), cards = EnumIPs(IP_INF_MAC_DESC);
  EXPECT_FALSE(addresses.contains("127.0.0.1"));
  // Every address is followed by a bar, while the list of cards must not end in one. A computer
  // without a network gives an empty list, which is allowed.
  EXPECT_TRUE(addresses.isEmpty() || addresses.endsWith('|')) << qPrintable(addresses);
  EXPECT_FALSE(cards.endsWith('|')) << qPrintable(cards);
  EXPECT_EQ(EnumIPs(IP_INF_BROADCAST).count('|'), addresses.count('|'));
}

}  // namespace
