/*
 * Checks how ports are listed from an environment variable, how devices keep their numbers and how
 * places on the bus become numbers.
 */
#include "platform/ports.h"

#include <gtest/gtest.h>

#include "platform/port_numbers.h"

using namespace platform;

namespace {

TEST(Ports, TakesGivenDevices) {
  // Entries are number=device, with an optional description after a blank; those without a number
  // or a device are passed over.
  qputenv("TORVANE_PORTS", "3=/dev/pts/4; 4097=/dev/pts/5 FT232R USB UART;4098=/dev/pts/6 Weather;bad;=x;7=");
  const auto serial = SerialPorts();
  const auto third = std::find_if(serial.begin(), serial.end(), [](const auto& port) { return port.number == 3; });
  ASSERT_NE(third, serial.end());
  EXPECT_EQ(third->name, "VCP pts/4");
  EXPECT_EQ(PortDevice(3), "/dev/pts/4");
  EXPECT_EQ(PortDevice(4097), "/dev/pts/5");
  EXPECT_EQ(PortDevice(7), "");
  EXPECT_EQ(PortDevice(0), "");

  const auto adapters = UsbAdapters();
  ASSERT_GE(adapters.size(), 2u);
  EXPECT_EQ(adapters[0].location, 1);
  EXPECT_EQ(adapters[0].description, "FT232R USB UART");

  // The order of the wanted names decides, not that of the devices: Weather is taken although the
  // FT232R comes first in the list.
  EXPECT_EQ(PortDevice(firstAdapterPort, {"Other", "Weather", "FT232R USB UART"}), "/dev/pts/6");
  EXPECT_EQ(PortDevice(firstAdapterPort, {"Other"}), "");
  qputenv("TORVANE_PORTS", "1002=/dev/pts/9");
  EXPECT_EQ(PortDevice(firstAdapterPort, {"Other"}), "/dev/pts/9");
  qunsetenv("TORVANE_PORTS");
}

TEST(Ports, ADeviceKeepsItsNumber) {
  // The calls build on each other: A1 wants 1, which is taken, and gets 2. Asked again in small
  // letters it keeps 2, even with 4 as its wish. With all four given away the answer is 0.
  EXPECT_EQ(KeptNumber("test", "ttyS0", 1, 4), 1);
  EXPECT_EQ(KeptNumber("test", "0403:6001:A1", 1, 4), 2);
  EXPECT_EQ(KeptNumber("test", "ttyS3", 4, 4), 4);
  EXPECT_EQ(KeptNumber("test", "0403:6001:A2", 4, 4), 3);
  EXPECT_EQ(KeptNumber("test", "one too many", 1, 4), 0);
  EXPECT_EQ(KeptNumber("test", "0403:6001:a1", 4, 4), 2);
}

TEST(Ports, TellsPlacesOnTheBusApart) {
  EXPECT_EQ(BusLocation("1-2"), 0x12);
  EXPECT_EQ(BusLocation("1-4.2"), 0x142);
  EXPECT_EQ(BusLocation("3-1.4.4"), 0x3144);
}

}  // namespace
