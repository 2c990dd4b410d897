/*
 * Polls registers over a serial line and a TCP connection and checks which replies reach which
 * channels. Define describes a channel's registers, Start opens both links and then starts
 * polling, and the peers answer by hand, through peers::ModbusSlaves or through libmodbus as an
 * independent server. As time is held, Pass decides when requests go out and when a missing answer
 * makes a value fall to 0.
 */
#include <modbus/modbus.h>

#include "tests/devicelib/devices.h"

namespace devicelib {
namespace {

using peers::WithCrc;

struct ModbusLinks : Devices {
  static void Define(int channel, float link, float slave, float first, float count, float size = 2, float scale = 1) {
    Set(DEV_MODBUS, channel,
        {{ATTR_LINK, link},
         {ATTR_SLAVE, slave},
         {ATTR_FUNCTION, 3},
         {ATTR_REGISTER, first},
         {ATTR_REGISTER_COUNT, count},
         {ATTR_SIZE, size},
         {ATTR_SCALE, scale}});
  }
  void Start() {
    ASSERT_EQ(COMM_Set_IP(DEV_MODBUS_TCP1, TcpPeer::address, module.Port()), 1);
    ASSERT_EQ(COMM_Open_Connection(DEV_MODBUS_TCP1, DEV_PORT_NETWORK, 0), 1);
    ASSERT_EQ(COMM_Open_Connection(DEV_MODBUS, 3, 0), 1);
    // The command has no effect while no link is open, so it comes last.
    COMM_Send_Command(DEV_MODBUS, MODBUS_POLL, 1);
  }
  static void Says(peers::Peer& peer, const QByteArray& bytes) {
    peer.Send(bytes);
    Pass(0.1);
  }

  SerialPeer bus{3};
  TcpPeer module;
};

TEST_F(ModbusLinks, PollsEachLinkInTurnOnceToldTo) {
  Define(3, 0, 1, 100, 2);
  Define(8, 1, 9, 0x1234, 1);
  Define(31, 1, 9, 7, 4);
  COMM_Send_Command(DEV_MODBUS, MODBUS_POLL, 1);
  COMM_Set_Baud_n_Refresh(DEV_MODBUS, 38400, 5);
  COMM_Open_Connection(DEV_MODBUS, 3, 0);
  EXPECT_EQ(bus.Speed(), static_cast<speed_t>(B38400));
  Pass(0.1);
  EXPECT_EQ(bus.Received(), "") << "the command came while no link was open";

  const peers::ModbusSlaves slaves{{{9, {{0x1234, 0}}}}};
  QByteArray asked;
  module.Answer([&](const QByteArray& request) {
    asked += request;
    return slaves(request);
  });
  Start();
  Pass(0.065);
  // 100 is hexadecimal 64; the request is repeated as nobody answers. On the network the two
  // definitions alternate, with the transaction number counting 1, 2, 3.
  EXPECT_EQ(bus.Received(), Hex("01 03 00 64 00 02 85 D4").repeated(3));
  EXPECT_EQ(asked, Hex("0001 0000 0006 09 03 1234 0001  0002 0000 0006 09 03 0007 0004"
                       "0003 0000 0006 09 03 1234 0001"));
}

TEST_F(ModbusLinks, ReadsAnIndependentServer) {
  Define(3, 0, 1, 100, 2, 2, 0.1f);
  Define(16, 1, 17, 102, 2, 4);
  Set(DEV_MODBUS, 16, {{ATTR_OFFSET, 0.5}});
  Define(17, 1, 17, 5, 1);
  Set(DEV_MODBUS, 17, {{ATTR_FUNCTION, 4}});
  Define(18, 1, 17, 9000, 1);  // there is no such register
  Start();

  const std::unique_ptr<modbus_mapping_t, void (*)(modbus_mapping_t*)> registers(modbus_mapping_new(0, 0, 200, 10),
                                                                                 modbus_mapping_free);
  // The last two form FFFE7960, which is -100000 as a signed number with the high register first;
  // the offset makes it -99999.5.
  std::ranges::copy(std::array<uint16_t, 4>{200, 500, 0xFFFE, 0x7960}, registers->tab_registers + 100);
  registers->tab_input_registers[5] = 65000;
  using Server = std::unique_ptr<modbus_t, void (*)(modbus_t*)>;
  const Server servers[] = {{modbus_new_rtu("unused", 9600, 'N', 8, 1), modbus_free},
                            {modbus_new_tcp(TcpPeer::address, module.Port()), modbus_free}};
  modbus_set_slave(servers[0].get(), 1);
  // The server talks through the peer's handle, so the port name above is not used.
  modbus_set_socket(servers[0].get(), bus.Handle());
  modbus_set_socket(servers[1].get(), module.Handle());
  for (int tick = 0; tick < 30; ++tick) {
    Pass(0.1);
    for (const Server& server : servers) {
      uint8_t request[MODBUS_TCP_MAX_ADU_LENGTH];
      // These 10 s are real time; the held clock stands while the server waits for the request.
      modbus_set_indication_timeout(server.get(), 10, 0);
      const int size = modbus_receive(server.get(), request);
      ASSERT_GT(size, 0);
      ASSERT_GT(modbus_reply(server.get(), request, size, registers.get()), 0);
    }
  }
  ExpectValues(DEV_MODBUS, {20, 50, 0}, 3);
  ExpectValues(DEV_MODBUS, {-99999.5, 65000, 0}, 16);
  EXPECT_EQ(COMM_Get_CH_Raw(DEV_MODBUS, 16), -100000);
  EXPECT_TRUE(IsFresh(DEV_MODBUS, 4));
  EXPECT_EQ(StatusText(DEV_MODBUS), "Open. Data ON");
  EXPECT_GT(COMM_Get_CH_Timeout(DEV_MODBUS, 3), 0);
  EXPECT_EQ(COMM_Get_CH_Timeout(DEV_MODBUS, 8), 0);
}

TEST_F(ModbusLinks, StoresOnlyWhatWasAskedAndHasArrived) {
  Define(30, 0, 1, 100, 2);
  Start();
  Pass(0.1);
  // In turn: an error reply, another slave, another function, a wrong CRC and a length beyond the
  // bytes received.
  for (const QByteArray& reply : {Hex("01 83 02 C0 F1"), WithCrc(Hex("02 03 02 0007")), WithCrc(Hex("01 04 02 0007")),
                                  Hex("01 03 02 0007 0000"), WithCrc(Hex("01 03 FF 07"))}) {
    Says(bus, reply);
    EXPECT_EQ(Value(DEV_MODBUS, 30), 0);
  }
  // The length says 240 bytes, but one register has arrived: 7 is stored and the second channel
  // stays 0.
  Says(bus, WithCrc(Hex("01 03 F0 0007")));
  ExpectValues(DEV_MODBUS, {7, 0}, 30);
  // Four registers come where two were asked for, so the last two are dropped.
  Says(bus, WithCrc(Hex("01 03 08 0001 0002 0003 0004")));
  ExpectValues(DEV_MODBUS, {1, 2}, 30);
  Set(DEV_MODBUS, 30, {{ATTR_SIZE, 0}});
  Pass(0.1);
  Says(bus, WithCrc(Hex("01 03 02 0009")));
  ExpectValues(DEV_MODBUS, {1, 2}, 30);
}

TEST_F(ModbusLinks, AModuleMayAnswerWithinTwoPeriodsAlsoBesideASilentOne) {
  const peers::ModbusSlaves slaves{{{1, {{10, 11}, {20, 22}}}}};
  Define(0, 1, 1, 10, 1);
  Define(1, 1, 1, 20, 1);
  Define(2, 1, 1, 30, 1);  // there is no such register
  std::array<QByteArray, 3> underway;
  const auto run = [&] {
    for (size_t step = 0; step < 100; ++step) {
      // Three places make a delay line: a request stored in one step is answered three steps
      // later.
      QByteArray& request = underway[step % 3];  // of 0.15 s ago
      if (!request.isEmpty()) module.Send(slaves(request));
      Pass(0.05);
      request = module.Received();
      if (step > 20) ExpectValues(DEV_MODBUS, {11, 22, 0});
    }
  };
  Start();
  run();
  // Nine channels of a slave that is not there join in and must not make the good ones fall.
  for (int channel = 3; channel < 12; ++channel) Define(channel, 1, 2, 10, 1);
  run();
  Pass(3.5);
  ExpectValues(DEV_MODBUS, {0, 0});
}

TEST_F(ModbusLinks, ALaterReplyLandsInNoChannel) {
  Define(0, 1, 1, 10, 1);
  Define(1, 1, 1, 20, 1);
  Start();
  Pass(0.3);
  // By now request 1 is too old, so its value 10 is dropped; 0014 in the reply to request 2 still
  // counts as 20.
  Says(module, Hex("0001 0000 0005 01 03 02 000A"));
  ExpectValues(DEV_MODBUS, {0, 0});
  Says(module, Hex("0002 0000 0005 01 03 02 0014  0003 0000 0005 01 03 02 000B"));
  ExpectValues(DEV_MODBUS, {0, 20});
}

TEST_F(ModbusLinks, TakesTheReplyAfterNonsense) {
  Define(0, 0, 1, 0, 1);
  Define(1, 1, 1, 0, 1);
  Start();
  peers::ModbusSlaves slaves;
  Pass(0.1);
  for (const QByteArray& nonsense : Nonsense(Hex("0001 0000 0005 01 03 02 0007"))) {
    // A new value in each round shows that the reply was taken and not an older one kept.
    const double expected = ++slaves.registers[1][0];
    module.Send(nonsense);
    Says(bus, nonsense);
    module.Send(nonsense + slaves(module.Received().last(12)));
    Says(bus, slaves(bus.Received().last(8)));
    ExpectValues(DEV_MODBUS, {expected, expected});
  }
}

TEST_F(ModbusLinks, NoChannelFreezes) {
  peers::ModbusSlaves slaves{{{1, {{0, 11}}}, {2, {{0, 22}}}}};
  // std::ref keeps both peers on the same object, so the erase below takes effect for them.
  bus.Answer(std::ref(slaves));
  module.Answer(std::ref(slaves));
  Define(0, 1, 1, 0, 1);
  Define(20, 0, 1, 0, 1);
  Define(21, 0, 2, 0, 1);
  Start();
  Pass(3);
  ExpectValues(DEV_MODBUS, {11, 22}, 20);

  slaves.registers.erase(2);
  Pass(1.2);
  ExpectValues(DEV_MODBUS, {11, 0}, 20);

  bus.Answer(nullptr);
  Pass(1.2);
  EXPECT_EQ(StatusText(DEV_MODBUS), "Open. No Data");
  ExpectValues(DEV_MODBUS, {0, 0}, 20);
  EXPECT_FLOAT_EQ(Value(DEV_MODBUS, 0), 11) << "it belongs to another link";

  // Now 20 channels share the network link, which makes the round longer; silence must still show
  // after 1.4 s.
  for (int channel = 1; channel < 20; ++channel) Define(channel, 1, 1, 0, 1);
  Pass(3);
  module.Answer(nullptr);
  Pass(1.4);
  ExpectValues(DEV_MODBUS, {0, 0, 0});
  module.Answer(std::ref(slaves));
  Pass(3);

  COMM_Close_Connection(DEV_MODBUS);
  module.Unplug();
  Pass(1.2);
  EXPECT_EQ(StatusText(DEV_MODBUS_TCP1), "Closed");
  EXPECT_EQ(Value(DEV_MODBUS, 0), 0);
}

TEST_F(ModbusLinks, AnAddressWhereNobodyListensDoesNotOpen) {
  // The temporary peer is gone after this line, so its port is free and nobody listens there.
  const uint16_t deserted = TcpPeer().Port();
  for (const char* address : {TcpPeer::address, "no address, and far too long for one"}) {
    COMM_Set_IP(DEV_MODBUS_TCP4, address, deserted);
    EXPECT_EQ(COMM_Open_Connection(DEV_MODBUS_TCP4, DEV_PORT_NETWORK, 0), 0);
    EXPECT_EQ(COMM_Get_Status(DEV_MODBUS_TCP4), DEV_CLOSED);
  }
}

}  // namespace
}  // namespace devicelib
