/*
 * Opens and lists the unit's ports through the opened main window, then checks the message, the
 * setting and the menu marks that result. TORVANE_PORTS makes up ports by pairing a number with a
 * device of the virtual bench. A test that sets it removes it at its end, because the environment
 * belongs to the whole process.
 */
#include "app/mainwindow/unit_ports.h"

#include <QActionGroup>
#include <QSerialPort>

#include "tests/app/mainwindow/opened_window.h"
#include "virtualbench/bench/virtual_bench.h"

using namespace app;

namespace {

using UnitPorts = OpenedWindow;

TEST_F(UnitPorts, APortThatDoesNotOpenIsNotKept) {
  constexpr int missing = 250;
  Config.MainPort = 0;
  MessageAnswers read;
  // With true as second argument the failure stays quiet. The count of 1 after the next call,
  // which lacks it, also shows that this one added no message.
  EXPECT_FALSE(OpenMainCom(missing, true));
  EXPECT_TRUE(read.shown.empty());
  EXPECT_FALSE(OpenMainCom(missing));
  ASSERT_EQ(read.shown.size(), 1u);
  EXPECT_EQ(read.shown[0].text, "The port cannot be opened.\nIt is not connected.");
  EXPECT_EQ(Config.MainPort, 0);
}

TEST_F(UnitPorts, TheMessageSaysWhoHasThePort) {
  virtualbench::VirtualBench bench;
  const QString device = bench.OpenSerial();
  qputenv("TORVANE_PORTS", ("3=" + device).toUtf8());
  // This second handle keeps the device taken. After it is closed the same call must succeed, so
  // the refusal came from the holder and not from the entry.
  QSerialPort other(device);
  ASSERT_TRUE(other.open(QIODevice::ReadWrite));
  MessageAnswers read;
  EXPECT_FALSE(OpenMainCom(3));
  ASSERT_EQ(read.shown.size(), 1u);
  EXPECT_EQ(read.shown[0].text, "The port cannot be opened.\nAnother program uses it.");
  other.close();
  EXPECT_TRUE(OpenMainCom(3));
  EngineControl->PortClose();
  qunsetenv("TORVANE_PORTS");
}

TEST_F(UnitPorts, TheNetworkIsAlwaysListedAndTheOpenLinkChecked) {
  EngineControl->RemoteHost("127.0.0.1");
  Config.MainPort = 0;
  MainEnumComs(true);
  auto* network = window.Find<QAction>("mnCom(0)");
  ASSERT_TRUE(network);
  EXPECT_EQ(network->text(), "TCP: 127.0.0.1");
  EXPECT_TRUE(network->isVisible() && network->isChecked());
  const MessageAnswers read;
  // A failed attempt, even a quiet one, takes the mark off the network entry; triggering the entry
  // brings it back.
  OpenMainCom(250, true);
  EXPECT_FALSE(network->isChecked());
  network->trigger();
  EXPECT_TRUE(network->isChecked());
}

TEST_F(UnitPorts, OfUsbAdaptersThoseOfTheUnitAreListed) {
  virtualbench::VirtualBench bench;
  const QString device = bench.OpenSerial();
  // Three numbers share one device and differ in their description. 4129 is hexadecimal 1021,
  // whose last two digits appear in the expected text; 4130 is described as a mouse and must get
  // no entry.
  qputenv("TORVANE_PORTS", ("3=" + device + ";4129=" + device + " FT232R USB UART;4130=" + device + " Mouse").toUtf8());
  MainEnumComs(true);
  const auto entry = [this](int port) { return window.Find<QAction>("mnCom", port); };
  ASSERT_TRUE(entry(3) && entry(4129));
  EXPECT_TRUE(entry(3)->text().startsWith("COM3  ("));
  EXPECT_EQ(entry(4129)->text(), "FTDI (0x21)");
  EXPECT_FALSE(entry(4130));
  entry(3)->trigger();
  EXPECT_EQ(Config.MainPort, 3);
  entry(3)->trigger();  // opens it again, and keeps its mark
  EXPECT_EQ(entry(4129)->actionGroup()->checkedAction(), entry(3));
  qunsetenv("TORVANE_PORTS");
}

}  // namespace
