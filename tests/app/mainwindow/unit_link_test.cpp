// What the main window makes of the unit's lines, echoes and silence.
#include "app/channels/channels.h"
#include "app/mainwindow/engine_events.h"
#include "app/mainwindow/main_status.h"
#include "app/mainwindow/unit_messages.h"
#include "app/mainwindow/unit_ports.h"
#include "shared/bench.h"
#include "tests/app/mainwindow/whole_program.h"

using namespace app;
using namespace shared;

namespace {

// The bench is silenced before Start, so the lines that a test passes in itself are not mixed with
// answers from a unit.
struct WithoutUnit : WholeProgram {
  WithoutUnit() {
    bench.faults.silent = true;
    Start();
  }
  static int Item(int item) { return int(EngineControl->RecCtrl(item)); }
};

TEST(UnitMessages, TellWhatTheUnitIs) {
  const WithoutUnit program;
  // Cleared so that the model number can stand in for the firmware: "%QV-6" fills in 6.
  EngineControl->RecCtrl(CTRL_vFW, 0);
  EngineControl->RecCtrl(CTRL_qvx_device, 1);
  FourHubUnit = true;
  ParseUnitMessage("%QV-6");
  EXPECT_TRUE(FourHubUnit);
  EXPECT_EQ(program.Item(CTRL_vFW), 6);  // until the line with the firmware
  ParseUnitMessage("%QV-5");
  EXPECT_FALSE(FourHubUnit);

  // Sisters that report the same number are told apart by the load cell.
  Config.AvailableChannelKeys = "$0";
  ParseUnitMessage("%QV-2");
  EXPECT_EQ(program.Item(CTRL_qvx_device), DEVICE_QV1);
  // The same line now gives the other model, since the key of the load cell is among the channels.
  Config.AvailableChannelKeys = QByteArray("$0") + char(CH_LCELL1);
  ParseUnitMessage("%QV-2");
  EXPECT_EQ(program.Item(CTRL_qvx_device), DEVICE_QV3);

  ParseUnitMessage("%ver:QV6 v12");
  ParseUnitMessage("%TI");
  ParseUnitMessage("%AWD");
  EXPECT_EQ(UnitVersionText + '|' + UnitPidTypeText + '|' + UnitAwdText, "QV6 v12|TI|YES");
}

TEST(UnitMessages, SetClockAndFrameRateButNeverToNothing) {
  const WithoutUnit program;
  // The values carry over from line to line. "%F-100" gives 10, as only two digits count, and
  // "%F-x" and "%F-0" fall back to 50. "%X-" has no number and keeps the clock that "%X-2" set.
  const std::tuple<const char*, double, double> lines[] = {
      {"%F-100", 10, 921600}, {"%F-5", 5, 921600},      {"%F-x", 50, 921600},   {"%F-0", 50, 921600},
      {"%X-3", 50, 2500000},  {"%X-2", 50, 2 * 921600}, {"%X-", 50, 2 * 921600}};
  for (const auto& [line, rate, clock] : lines) {
    ParseUnitMessage(line);
    EXPECT_EQ(FrameRate, rate) << line;
    EXPECT_EQ(UnitClockFrequency, clock) << line;
  }
}

TEST(UnitMessages, CarryAnAlarmBehindThreeFields) {
  const WithoutUnit program;
  int stops = 0;
  Offer("HandleEmergencyStop", [&stops] { ++stops; });
  // The first two lines raise the alarm. The third has only two fields before it and the last is
  // in small letters, so the count ends at 2.
  for (const char* line : {"%PANIC", "%K-1|2|3|%PANIC", "%K-1|2|%PANIC", "%panic"}) ParseUnitMessage(line);
  // Replaces the handler, which holds a reference to the local counter.
  Offer("HandleEmergencyStop", [] {});
  EXPECT_EQ(stops, 2);
}

TEST(ChannelList, MarksWhatTheUnitOffersForAMinute) {
  const WithoutUnit program;
  const auto available = [](int key) { return EngineControl->GchKey(key, ch_available).toInt(); };
  // Builds a line as the unit sends it: a dollar sign, then one character for each channel key.
  const auto list = [](std::initializer_list<int> keys) {
    QString line = "$";
    for (const int key : keys) line += QChar(key);
    return line;
  };
  ChannelListDeadline.Clear();
  ParseUnitMessage(list({CH_ROLLER_M, CH_ENGINE, CH_TERMO1}));
  EXPECT_TRUE(ChannelListReceived);
  EXPECT_EQ(available(CH_TERMO1), AVAIL_HW);
  EXPECT_EQ(available(CH_TERMO1 + 1), AVAIL_NONE);
  EXPECT_EQ(available('$'), AVAIL_NONE);  // the first character is no key

  // The key 200 spoils the whole line, so the valid key beside it isn't taken over either.
  ParseUnitMessage(list({CH_ROLLER_M, CH_TERMO1 + 1, 200}));  // damaged
  EXPECT_EQ(available(CH_TERMO1 + 1), AVAIL_NONE);
  // After 61 seconds a correct list is ignored as well, until the deadline is cleared again.
  platform::SkipAhead(61);
  ParseUnitMessage(list({CH_ROLLER_M, CH_TERMO1 + 1}));
  EXPECT_EQ(available(CH_TERMO1 + 1), AVAIL_NONE);
  ChannelListDeadline.Clear();
  ParseUnitMessage(list({CH_ROLLER_M, CH_TERMO1 + 1}));
  EXPECT_EQ(available(CH_TERMO1 + 1), AVAIL_HW);
}

TEST(UnitEcho, IsCorrectedForAllWindows) {
  const WithoutUnit program;
  // Relays outside 0 to 255 become 0, while a brake value is held between 0 and 100. A negative
  // target and the unknown mode 12 become 0, but a ramp rate may be negative.
  const std::tuple<int, float, float> echoes[] = {
      {CMD_RELAYS, 300, 0},     {CMD_RELAYS, 255, 255}, {CMD_BRAKE1, 150, 100},   {CMD_BRAKE1, -5, 0},
      {CMD_PID_TARGET, -10, 0}, {CMD_MODE, 12, 0},      {CMD_RAMP_RATE, -50, -50}};
  for (const auto& [key, sent, seen] : echoes) {
    float value = sent;
    // Corrects the value in place, so the caller goes on with the limited one.
    ApplyUnitParameter(key, value);
    EXPECT_EQ(value, seen) << key;
  }
}

TEST(UnitEcho, ShowsANewModeAtOnceAndATargetOnceASecond) {
  const WithoutUnit program;
  const auto echo = [&program](int key, float value) {
    ApplyUnitParameter(key, value);
    return program.Window().estado->Text("PID_stat");
  };
  platform::SkipAhead(2);
  // Sets mode 0 first, so that the next echo is a real change of mode.
  echo(CMD_MODE, 0);
  const QString first = echo(CMD_MODE, 1);
  EXPECT_TRUE(first.startsWith(LangText(341))) << first.toStdString();
  // Less than a second after the last display the new target leaves the text as it was; once 1.1
  // seconds have passed, 3000 appears.
  EXPECT_EQ(echo(CMD_PID_TARGET, 2500), first);
  platform::SkipAhead(1.1);
  EXPECT_EQ(echo(CMD_PID_TARGET, 3000), LangText(341) + ": 3000");
}

TEST(ConnectPanel, NamesTheUnit) {
  const WithoutUnit program;
  ConnectionState = 3;
  // Model, firmware and the expected ending. An unknown model gets a question mark, and model 5 is
  // named without its firmware.
  const std::tuple<int, int, const char*> units[] = {
      {0, 4, " (QV?)"}, {2, 4, " (VI1+ v4)"}, {3, 7, " (QV3 v7)"}, {5, 7, " (QV5)"}};
  for (const auto& [model, firmware, name] : units) {
    EngineControl->RecCtrl(CTRL_qvx_device, float(model));
    EngineControl->RecCtrl(CTRL_vFW, float(firmware));
    UpdateConnectionStatus(true);
    EXPECT_EQ(program.Window().estado->Text("connect"), LangText(172) + name);
  }
  OnUnitDisconnected();
  EXPECT_EQ(program.Window().estado->Text("connect"), LangText(173));
}

// A window of the program that only has its name.
struct NamedWindow : platform::Form {
  explicit NamedWindow(const QString& name) : Form(name) { EnsureLoaded(); }
};

TEST(Tick, KeepsTheUnitAliveAsTheProgramNeedsIt) {
  WholeProgram program;
  program.Start();
  ASSERT_TRUE(program.AwaitConnection());
  // Tells whether 'R' and whether 'D' arrived within 2.1 seconds. The wait before that lets
  // commands already on their way arrive, so they aren't counted.
  const auto told = [&program] {
    program.Pass(0.6);
    const int run = program.bench.Count('R'), alive = program.bench.Count('D');
    program.Pass(2.1);
    return std::pair(program.bench.Count('R') > run, program.bench.Count('D') > alive);
  };
  EXPECT_EQ(told(), std::pair(false, true));
  KeepUnitRunning = true;
  EXPECT_EQ(told(), std::pair(true, false));
  {
    // While a window of this name exists, the unit gets neither command, although KeepUnitRunning
    // is still set.
    const NamedWindow ratio("frmRatio");
    EXPECT_EQ(told(), std::pair(false, false));
  }
  KeepUnitRunning = false;
}

TEST(Tick, EndsAProgramThatHangsWhileItCloses) {
  // EXPECT_EXIT runs this in a child process, so ProgramClosing stays unchanged for the other
  // tests. The sixth tick is the one that exits with code 1.
  const auto closing = [](int ticks) {
    ProgramClosing = true;
    Supervisor supervisor;
    for (int i = 0; i < ticks; ++i) supervisor.Tick();
    std::_Exit(0);
  };
  EXPECT_EXIT(closing(5), testing::ExitedWithCode(0), "");
  EXPECT_EXIT(closing(6), testing::ExitedWithCode(1), "");
}

TEST(ConnectionMenu, ListsTheLinksAndMarksTheOpenOne) {
  virtualbench::VirtualBench other;
  const QString device = other.OpenSerial();
  // Each entry is a port number, a device and, optionally, a description, with semicolons between
  // entries. It has to be set before the program starts and is removed at the end, because the
  // environment belongs to the whole process.
  qputenv("TORVANE_PORTS", ("3=" + device + ";4129=" + device + " FT232R USB UART;4130=" + device + " Mouse").toUtf8());
  {
    const WithoutUnit program;
    MainEnumComs(true);
    const auto entry = [&program](int port) { return program.Window().Find<QAction>("mnCom", port); };
    ASSERT_TRUE(entry(0) && entry(3) && entry(4129));
    EXPECT_EQ(entry(0)->text(), "TCP: 127.0.0.1");
    EXPECT_TRUE(entry(0)->isChecked());
    EXPECT_TRUE(entry(3)->text().startsWith("COM3  ("));
    // 4129 is 0x1021, and the menu shows its low byte, 0x21.
    EXPECT_EQ(entry(4129)->text(), "FTDI (0x21)");
    EXPECT_FALSE(entry(4130));  // no unit

    EXPECT_TRUE(OpenMainCom(3));
    EXPECT_TRUE(entry(3)->isChecked());
    EXPECT_FALSE(entry(0)->isChecked());

    const MessageAnswers messages;
    EXPECT_FALSE(OpenMainCom(77));
    EXPECT_EQ(messages.shown.size(), 1u);
    // With true as second argument the failure is silent, so the number of messages stays at 1.
    EXPECT_FALSE(OpenMainCom(77, true));
    EXPECT_EQ(messages.shown.size(), 1u);
    EXPECT_EQ(Config.MainPort, 3);  // to be tried again
  }
  qunsetenv("TORVANE_PORTS");
}

}  // namespace
