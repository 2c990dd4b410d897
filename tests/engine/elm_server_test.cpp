/*
 * The adapter is checked on two levels. The dialogue alone turns a request into a reply, with live
 * values from a lookup passed to it; the server is then asked over real sockets on the local
 * machine. Port 0 lets the system choose a free port, which Port() tells. Client and server share
 * one thread, so the cases have to wait with WaitUntil for either side to get on.
 */
#include "engine/link/elm_server.h"

#include <gtest/gtest.h>

#include <QTcpSocket>
#include <map>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "platform/wait.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"

using namespace engine;
using namespace shared;

namespace {

TEST(ElmDialogue, AnswersAsAnAdapterDoes) {
  // The values are picked for the limits of the replies: 1726 * 4 = 6904 is 1A F8, 50 % of 255 is
  // 127.5 and is cut to 7F, and 123.4 * 10 = 1234 is 04 D2. Keys without an entry read 0.
  const std::map<int, float> live = {{CH_OBD_ENGINE, 1726},  {CH_OBD_ENGINE_TEMP, -50}, {CH_OBD_CALC_LOAD, 50},
                                     {CH_OBD_SPEED_KMH, 50}, {CH_POWER, 123.4F},        {CH_ENGINE, 32768},
                                     {CH_TERMO1, NAN}};
  ElmDialogue dialogue([&live](int key) { return live.contains(key) ? live.at(key) : 0; });
  // The order of the rows matters, as the dialogue remembers its settings. After ATH1 a reply
  // begins with 7E8 and the number of its bytes, 03 for 41 0D 32. ATS0 then closes up the bytes,
  // and atz brings back the plain form. Commands may be in small letters, unlike the digits of a
  // request.
  const std::pair<const char*, const char*> talk[] = {
      {"010C\r", "41 0C 1A F8\n>"},
      {"0105\r", "41 05 00\n>"},     // never below 0
      {"0104\r", "41 04 7F\n>"},     // cut, not rounded
      {"0191\r", "41 91 00 00\n>"},  // 65536 wraps
      {"0192\r", "41 92 04 D2\n>"},
      {"0199\r", "41 99 00 00\n>"},
      {"0142\r", "41 42 00\r>"},
      {"011C\r", "411C06\r>"},
      {"0100\r", "41 00 18 3A 80 03\n\r>"},
      {"0120\r", "41 20 00 00 00 01\n\r>"},
      {"010c\r", "41 00 18 3A 80 03\n\r>"},   // small letters are no digits
      {"01 0C\r", "41 00 18 3A 80 03\n\r>"},  // nor is a blank
      {"0902\r", "NO DATA\r>"},
      {"", "OK\n>"},
      {"ATE0\r", "OK\n>"},
      {"ATH1\r", "OK\n>"},
      {"010D\r", "7E8 03 41 0D 32\n>"},
      {"010C\r", "7E8 04 41 0C 1A F8\n>"},
      {"0100\r", "7E8 06 41 00 18 3A 80 03\n\r>"},
      {"ATS0\r", "OK\n>"},
      {"010D\r", "7E8 03410D32\n>"},
      {"ATZ\r\n", "OK\n>"},  // no command with a line feed behind it
      {"010D\r", "7E8 03410D32\n>"},
      {"atz\r", "\r\nELM Simulator v1.0\n>"},
      {"010D\r", "41 0D 32\n>"},
      {"ATDP\r", "AUTO, ISO 15765-4 (CAN 11/500)\n>"},
  };
  for (const auto& [request, reply] : talk) EXPECT_EQ(dialogue.Reply(request), reply) << request;
}

TEST(ElmServer, DropsWhoAsksAndDoesNotRead) {
  Engine engine;
  ElmServer server(engine);
  server.Start(0);
  QTcpSocket client;
  // With room for one byte, Qt soon stops reading from the socket, and the replies pile up on the
  // side of the server.
  client.setReadBufferSize(1);
  client.connectToHost("127.0.0.1", static_cast<quint16>(server.Port()));
  ASSERT_TRUE(platform::WaitUntil([&] { return client.state() == QTcpSocket::ConnectedState; }, 5));
  const auto isDropped = [&client] {
    // Another 100,000 bytes follow whenever the last ones have left, so the pressure lasts until
    // the server hangs up.
    if (client.bytesToWrite() == 0) client.write(QByteArray("01").repeated(50000));
    return client.state() == QTcpSocket::UnconnectedState;
  };
  EXPECT_TRUE(platform::WaitUntil(isDropped, 60));
}

TEST(ElmServer, ServesTenAtATimeInTheUnitShown) {
  Engine engine;
  engine.link->SetLiveValue(CH_POWER, 1000);
  // Replies use the scaled value: 1000 * 0.5 = 500, sent in tenths as 5000, which is 13 88.
  engine.Live().ChannelOf(CH_POWER)->graphScale = 0.5F;
  ElmServer server(engine);
  server.Start(0);

  std::array<QTcpSocket, 11> clients;
  const auto answered = [&clients] {
    return std::count_if(clients.begin(), clients.end(), [](auto& client) { return client.bytesAvailable() > 0; });
  };
  for (QTcpSocket& client : clients) {
    // The eleventh client connects as well, since the system completes connections before the
    // server takes them.
    client.connectToHost("127.0.0.1", static_cast<quint16>(server.Port()));
    ASSERT_TRUE(platform::WaitUntil([&] { return client.state() == QTcpSocket::ConnectedState; }, 5));
    client.write("0192\r");
  }
  EXPECT_TRUE(platform::WaitUntil([&] { return answered() == 10; }, 5));
  // Gives a wrongly served eleventh client the time to show itself.
  platform::Wait(0.05);
  EXPECT_EQ(answered(), 10);
  EXPECT_EQ(clients[0].readAll(), "41 92 13 88\n>");  // 5000
  // A place becomes free, and the request that client 10 sent long ago is answered without being
  // sent again.
  clients[0].disconnectFromHost();
  EXPECT_TRUE(platform::WaitUntil([&] { return clients[10].bytesAvailable() > 0; }, 5));

  // That port is one for the whole machine: another program may have it for a moment.
  const auto isServedAtTheUsualPort = [&engine] {
    // Switched off first, so that each attempt tries to open the port anew.
    engine.link->RecCtrl(CTRL_StartELMserver, 0);
    engine.link->RecCtrl(CTRL_StartELMserver, 1);
    QTcpSocket client;
    client.connectToHost("127.0.0.1", 35000);
    // Qt holds the request back until the connection stands.
    client.write("ATI\r");
    return platform::WaitUntil([&] { return client.bytesAvailable() > 0; }, 1);
  };
  EXPECT_TRUE(platform::WaitUntil(isServedAtTheUsualPort, 30));
  engine.link->RecCtrl(CTRL_StartELMserver, 0);
  EXPECT_EQ(engine.elmServer->Port(), 0);

  // Stopping also hangs up on clients that are still connected.
  server.Stop();
  EXPECT_TRUE(platform::WaitUntil([&] { return clients[5].state() == QTcpSocket::UnconnectedState; }, 5));
}

}  // namespace
