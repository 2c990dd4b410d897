// From empty settings to a true run, through windows only.
#include <fcntl.h>
#include <unistd.h>

#include "shared/chart_options.h"
#include "tests/program/commissioning/technician.h"
#include "tests/support/discovery_port.h"

using namespace app;
using namespace shared;
using namespace technician;
using testing::HasSubstr;

namespace {

// A profile that kept the model's own inertia would not fit these rollers, so a true power depends
// on the inertia that a test types in or loads from a file.
const virtualbench::Options otherRollers = [] {
  virtualbench::Options options;
  options.rollers.inertia *= 1.3;
  return options;
}();

// Nothing but the language, and a unit that the program cannot know of.
struct NewPc {
  // Runs after both members are built, and before Start, which each test calls itself. With the
  // COMMS section gone the program starts without a stored port.
  NewPc() {
    platform::ApplyLooks(*qApp);
    platform::Settings().DeleteSection(settingsOwner, "COMMS");
  }
  // Expects the window to close by itself within 4 seconds of a find. A failed ASSERT leaves only
  // the inner function; Within still closes the window and the test goes on.
  void Search(const char* box, const std::function<void(Form&)>& found) {
    Within(
        "frmAutoComms", [this] { program.Choose("mnAuto"); },
        [&](Form& window) {
          EXPECT_EQ(Shown(window, "lblstatus"), "No unit found");
          Click(window, box);
          // The click must already have put up the searching text, or this wait would end at once
          // on the old status.
          ASSERT_TRUE(program.Await([&] { return Shown(window, "lblstatus") != "Searching for the unit..."; }));
          found(window);
          EXPECT_TRUE(program.Await([&] { return !window.isVisible(); }, 4));
        });
  }
  void Configure(const std::function<void(Form&)>& work) {
    Within(
        "frmConfiguration", [this] { program.Choose("mnConfiguracion"); }, work);
  }
  // The stored peak times powerFactor gives watts. For a true peak of 100000 W the result may lie
  // between 97000 and 103000 W.
  void ExpectTruePower() {
    ASSERT_TRUE(program.AwaitConnection());
    const double truth = RecordPull(program);
    ASSERT_EQ(Tests.Count(), 1);
    EXPECT_NEAR(Tests.Number(0, column::PeakPower) * MeasurementUnits.powerFactor, truth, truth * 0.03);
  }

  // Declared before the program, so it is built first and destroyed last, and messages find an
  // answer for as long as the program lives.
  MessageAnswers messages;
  WholeProgram program{otherRollers, WholeProgram::Fresh};
};

TEST(Commissioning, FindsTheUnitOnASerialPortAndCarriesTheSetUpToAnotherPc) {
  const QTemporaryDir folder;
  const FileAnswers files({folder.filePath("bench.cfg")});
  {
    // The block ends the first PC before the second one is built. Only the folder with bench.cfg
    // outlives it.
    NewPc pc;
    // Entries are number=device, parted by semicolons. Port 3 leads nowhere, so the search has to
    // get past it to the bench at 5.
    qputenv("TORVANE_PORTS", ("3=/nowhere;5=" + pc.program.bench.OpenSerial()).toUtf8());
    pc.program.Start();
    pc.Search("chkNotCOM", [](Form& window) {
      EXPECT_EQ(Shown(window, "lblstatus"), "Found at COM 5");
      SavePicture(window, "frmAutoComms-found");
    });
    EXPECT_EQ(Stored("COMMS", "Main_COMM"), "5");
    ASSERT_TRUE(pc.program.AwaitConnection());
    pc.Configure([&](Form& window) {
      const virtualbench::Rollers& rollers = pc.program.bench.model.rollers;
      Type(window, "txtDynoName", "Hall 2");
      // The window takes a thousand times the model's figure: 0.325 is typed as 325.
      Type(window, "txtDiameter(0)", QString::number(rollers.diameter * 1000));
      Type(window, "txtTeeth(0)", "60");
      Type(window, "txtInertia(0)", QString::number(rollers.inertia));
      // Set before mnSaveAll so that the file carries the mode; the second PC checks it after
      // mnOpen.
      pc.program.Window().optX->setCurrentIndex(GM_MODE_SPEED);
      Choose(window, "mnSaveAll");
      Click(window, "cmdAceptar");
    });
    pc.ExpectTruePower();
    // The environment belongs to the process and would outlast the block.
    qunsetenv("TORVANE_PORTS");
  }

  const DiscoveryPort discovery;
  NewPc pc;
  ASSERT_TRUE(pc.program.bench.AnswerDiscovery());
  const quint16 port = pc.program.bench.ListenTcp();
  pc.program.Start();
  // The bench listens on whatever port ListenTcp returned, so the port is typed in before the
  // network search.
  pc.Configure([&](Form& window) {
    Type(window, "TCP_port", QString::number(port));
    Click(window, "cmdAceptar");
  });
  pc.Search("chkNoNetwork", [](Form& window) { EXPECT_THAT(Shown(window, "lblstatus"), HasSubstr("Found at")); });
  EXPECT_EQ(Config.MainPort, 0);
  ASSERT_TRUE(pc.program.AwaitConnection());
  pc.Configure([&](Form& window) {
    Choose(window, "mnOpen");
    EXPECT_EQ(Shown(window, "txtDynoName"), "Hall 2");
    EXPECT_EQ(pc.program.Window().optX->currentIndex(), GM_MODE_SPEED);
    EXPECT_EQ(EngineControl->Mode(), GM_MODE_SPEED);
  });
  // The file was saved while the unit was at COM 5. Opening it must not replace the network link,
  // which has MainPort 0.
  EXPECT_EQ(Config.MainPort, 0) << "the link that works stays";
  pc.ExpectTruePower();
}

TEST(Commissioning, DescribingTheBenchBeforeTheFirstConnectionLeavesTheUnitItsCalibration) {
  NewPc pc;
  pc.program.Start();
  // The unit was calibrated from another PC.
  EngineControl->RemoteHost("127.0.0.1");
  EngineControl->TCPport(pc.program.bench.ListenTcp());
  pc.program.Window().Find<QAction>("mnCom(0)")->trigger();
  ASSERT_TRUE(pc.program.AwaitConnection());
  SendUnitParameter(CMD_LC_SCALE, 1234);
  pc.program.Pass(0.2);
  // Read now, because the settings are deleted below and the port has to be typed in again.
  const int port = EngineControl->TCPport();
  // Nothing on this PC remembers 1234 after this, so the value checked at the end can only come
  // from the unit.
  pc.program.Restart([] {
    platform::Settings().DeleteApplication(settingsOwner);
    WholeProgram::Preset("menu", "language", "English");
    QFile::remove(platform::DataFolder() + "pid_config40.ini");
  });

  // The profile is edited while no unit is connected. The connection that follows must read the
  // unit's calibration and not send a default over it.
  pc.Configure([&](Form& window) {
    Type(window, "txtInertia(0)", "6");
    Type(window, "TCP_RemoteHost", "127.0.0.1");
    Type(window, "TCP_port", QString::number(port));
    Click(window, "cmdAceptar");
  });
  pc.program.Choose("mnCom(0)");
  ASSERT_TRUE(pc.program.AwaitConnection());
  EXPECT_EQ(pc.program.bench.Parameter(CMD_LC_SCALE), 1234);
  EXPECT_EQ(Config.LoadCellScale[0], 1234);
}

using UnitWindows = Connected;

// The search gives up the link that the fixture had made, hence UnitConnected is false right after
// it. The failed choice is not stored, and the program must reconnect on its own.
TEST_F(UnitWindows, ASearchThatFindsNothingLeavesTheProgramToFindItsUnitAgain) {
  qputenv("TORVANE_PORTS", "3=/nowhere");
  Within(
      "frmAutoComms", [this] { program.Choose("mnAuto"); },
      [&](Form& window) {
        Click(window, "chkNotCOM");
        ASSERT_TRUE(program.Await([&] { return Shown(window, "lblstatus") == "No unit found"; }));
        EXPECT_TRUE(LooksRight(window));
      });
  qunsetenv("TORVANE_PORTS");
  EXPECT_EQ(Stored("auto", "not_com"), "0");
  EXPECT_FALSE(UnitConnected);
  EXPECT_TRUE(program.AwaitConnection());
}

TEST_F(UnitWindows, ASearchThatIsGivenUpDoesNotKeepThePortThatItWasTrying) {
  const std::string port = Stored("COMMS", "Main_COMM");
  // A pseudo-terminal whose other end never answers. It has to be unlocked before the program can
  // open it by name, and it stays open until the reconnection is checked.
  const auto silent = ::posix_openpt(O_RDWR | O_NOCTTY);
  ASSERT_EQ(::unlockpt(silent), 0);
  qputenv("TORVANE_PORTS", QByteArray("7=") + ::ptsname(silent));
  Within(
      "frmAutoComms", [this] { program.Choose("mnAuto"); },
      [&](Form& window) {
        Click(window, "chkNotCOM");
        // MainPort 7 shows that the search has reached the silent port, so Escape interrupts it in
        // the middle of a try.
        ASSERT_TRUE(program.Await([] { return Config.MainPort == 7; }));
        QTest::keyClick(&window, Qt::Key_Escape);
      });
  qunsetenv("TORVANE_PORTS");
  EXPECT_EQ(Stored("COMMS", "Main_COMM"), port);
  EXPECT_TRUE(program.AwaitConnection());
  ::close(silent);
}

TEST_F(UnitWindows, OnlyValidNetworkSettingsGoToTheUnit) {
  const auto sent = [this] {
    program.Pass(0.2);
    QByteArrayList settings;
    for (const virtualbench::Command& command : program.bench.Log()) {
      if (command.bytes.startsWith('(') && command.bytes[1] <= CFG_MAC)
        settings << command.bytes.chopped(1).mid(1).toHex();
    }
    return settings;
  };
  program.Choose("mnEthernetConfig");
  Form& window = *platform::LoadedForm("frmEthernetConfig");
  ASSERT_TRUE(program.Await([&] { return !Shown(window, "txtSerialNumber").empty(); }, 2));
  EXPECT_FALSE(Shown(window, "txtIP").empty());
  EXPECT_TRUE(LooksRight(window));
  // Hands the windows an item as if the unit had sent it, without the bench taking part.
  TellWindows(&UnitWindow::UnitItemReceived, CFG_DHCP, QString("1"));
  EXPECT_TRUE(window.Find<QCheckBox>("chkDHCP")->isChecked());
  // 0 and 65536 lie just outside the valid port numbers, as 256 does for a part of an address.
  for (const char* text : {"", "0", "65536", "80x"}) Type(window, "txtPort", text);
  for (const char* text : {"", "0.0.0.0", "10.0.0", "10.0.0.256"}) Type(window, "txtIP", text);
  Type(window, "txtMAC", "00-11");
  EXPECT_THAT(sent(), testing::IsEmpty());
  Type(window, "txtIP", "10.0.0.7");
  Type(window, "txtMAC", "00:1a:2b:3c:4d:5e");
  EXPECT_THAT(sent(), testing::ElementsAre("040a000007", "06001a2b3c4d5e"));
  window.close();
}

TEST_F(UnitWindows, TheParameterTableSendsValidValuesAndSwitchesItsOutputsOffAgain) {
  ShowPIDConfiguration();
  Form& window = *platform::LoadedForm("frmPIDConfiguration");
  // Finds the row by its key, types into column 2 and answers what the cell shows afterwards. The
  // key must be in the table, for the loop has no other end.
  const auto type = [&](int key, const char* text) {
    auto* table = window.Find<platform::FlexGrid>("grd");
    int row = 1;
    while (table->RowData(row) != key) ++row;
    TypeCell(window, "grd", row, 2, text);
    program.Pass(0.2);
    return table->Text(row, 2).toStdString();
  };
  EXPECT_TRUE(LooksRight(window, {}, {"txtGrd"}));
  // A comma counts as the decimal point. A refused entry brings the last valid value back into the
  // cell.
  EXPECT_EQ(type(CMD_KP, "2,5"), "2.50");
  for (const char* bad : {"", "x", "500"}) EXPECT_EQ(type(CMD_KP, bad), "2.50");
  EXPECT_EQ(program.bench.Parameter(CMD_KP), 2.5);
  EXPECT_EQ(Stored("dyno1", "PID_KP"), "2.5");

  type(CMD_RAMP_RATE, "200");
  EXPECT_FALSE(window.Find<QLineEdit>("txtGrd")->isVisible()) << "what is typed now would go to the brake below";

  // Box 4 stands for bit 4, which is 16. The exclusive or below holds whichever way the bit stood:
  // 3 becomes 19 and 19 becomes 3.
  const int options = int(program.bench.Parameter(CMD_QVX_OPTIONS));
  Click(window, "chkOptions(4)");
  type(CMD_BRAKE1, "40");
  EXPECT_EQ(program.bench.Parameter(CMD_QVX_OPTIONS), options ^ 16);
  EXPECT_NEAR(program.bench.LastValue(CMD_BRAKE1), 40, 0.2);
  window.close();
  // Closing the window must send the brake back to 0; the pause lets that command reach the bench.
  program.Pass(0.2);
  EXPECT_EQ(program.bench.LastValue(CMD_BRAKE1), 0);
}

}  // namespace
