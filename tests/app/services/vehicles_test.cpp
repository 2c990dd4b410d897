/*
 * Writes small data files into the program's data folder, loads them, and checks the lists and
 * lookups built from them. A load replaces what an earlier one left, so each test writes its file
 * first. The tyre test needs no file and only calculates.
 */
#include "app/services/vehicle/vehicles.h"

#include <gtest/gtest.h>

#include "app/services/windows/messages.h"
#include "platform/files.h"
#include "platform/places.h"

using namespace app;

namespace {

// A failed ASSERT here leaves only this function; the calling test goes on and fails at its own
// checks.
void Write(const QString& name, const QByteArray& content) {
  ASSERT_TRUE(platform::WriteFile(platform::DataFolder() + name, content));
}

TEST(Vehicles, ListsEachMakeOnce) {
  Write("vehicles.csv", "Audi;A3\r\n\r\n Audi;A4\r\nBMW;320,BMW;330\r\nAUDI;TT\r\n\"Land, Rover\";\"Defender\"\r\n");
  LoadVehicles();
  // Both line ends and commas part the entries, blank lines are skipped, and the comma inside
  // quotes belongs to the name: 2 Audi, 2 BMW, 1 AUDI and 1 Land, Rover. Makes are compared
  // without case or outer blanks, and the first spelling stays.
  EXPECT_EQ(VehicleList.size(), 6);
  EXPECT_EQ(VehicleList[4], "AUDI;TT");
  EXPECT_EQ(VehicleMakes, QStringList({"Audi", "BMW", "Land, Rover"}));
}

TEST(Vehicles, FindsTheInertiaOfAnEngine) {
  MessageAnswers messages;
  Write("inertia.ini", "1000|0.05\n1600|0.08\n2000|0.11\n");
  LoadInertiaTable();
  // The first row that reaches the asked value is used, without interpolation: 1400 takes the row
  // of 1600, not 0.07. Below the table the first row counts, and above it the result is 0.
  EXPECT_FLOAT_EQ(InertiaLookup(1400), 0.08f);
  EXPECT_FLOAT_EQ(InertiaLookup(2000), 0.11f);
  EXPECT_EQ(InertiaLookup(2500), 0);
  EXPECT_FLOAT_EQ(InertiaLookup(-1), 0.05f);
  EXPECT_TRUE(messages.shown.empty());

  Write("inertia.ini", "big|1\n" + QByteArray("500|2\n").repeated(60));
  LoadInertiaTable();
  // The table stops at 41 rows. The surplus is dropped silently, so the only message is the one
  // for the unreadable line.
  EXPECT_EQ(InertiaTable.size(), 41u);
  ASSERT_EQ(messages.shown.size(), 1u);
  EXPECT_TRUE(messages.shown[0].text.contains("big|1"));
}

TEST(Vehicles, TyreSizes) {
  // The diameter is two sidewalls plus the rim at 25.4 mm an inch, with the sidewall rounded
  // first: for 245/55/17 that is 135 * 2 + 431.8 = 701.8, so 702. Text after the rim is ignored,
  // sizes without all three numbers give 0, and the result is capped at 32767.
  const std::pair<const char*, int> cases[] = {{"180/55R17", 630},
                                               {"205/55 r16", 632},
                                               {"205/55ZR16", 632},
                                               {"20555R16", 0},
                                               {"", 0},
                                               {"-1/2/3", 0},
                                               {"245/55/17", 702},
                                               {"185/55 R14 82V", 560},
                                               {"185/55R14C 102/100Q", 560},
                                               {"130/70-17 M/C 62H", 614},
                                               {"185/55", 0},
                                               {"3.50-10", 0},
                                               {"31x10.50 R15", 0},
                                               {"99999/99/99", 32767}};
  for (const auto& [size, diameter] : cases) EXPECT_EQ(TyreDiameter(size), diameter) << size;
}

}  // namespace
