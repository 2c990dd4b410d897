// Outside sources, from their windows to the saved test; and the drives that follow the bench.
#include <QTemporaryDir>

#include "app/configwindows/setup/config_file.h"
#include "app/devices/devices.h"
#include "app/gauges/frm_gauge.h"
#include "app/sequencer/sequencer.h"
#include "devicelib/linkbox40/linkbox40.h"
#include "platform/files.h"
#include "tests/program/setup/setup_bench.h"
#include "tests/support/instruments.h"
#include "tests/support/obd_adapter.h"

using namespace app;
using namespace shared;
using peers::AwaitWorker;
using peers::Hex;
using testing::HasSubstr;

namespace {

// The base starts the program with its settings, so the switch for outside sources has to be among
// them beforehand. The comma expression adds it to the constructor's own copy of the presets and
// then hands that on.
struct SourcesBench : SetupBench {
  explicit SourcesBench(Presets presets = {})
      : SetupBench((presets.push_back({"enables", "enable_external_sources", "1"}), presets), {.ownDriver = true}) {}

  // The entry is chosen first, because LoadedForm finds a form only once it is loaded. The hands
  // returned work on that window, while those of the bench stay with the test form.
  Hands Opened(const char* entry, const char* name) {
    Choose(entry);
    return {platform::LoadedForm(name)};
  }
  Hands DataSources() { return Opened("mnDataSources", "frmExternalDataSources"); }

  // Chooses by the data of the entry and not by its text or place. findData gives -1 for a missing
  // entry, which would empty the box, hence the check. A failed ASSERT leaves Pick only, and the
  // test goes on.
  static void Pick(const Hands& hands, const QString& name, int data) {
    auto& combo = static_cast<QComboBox&>(hands.Reach(name));
    ASSERT_GE(combo.findData(data), 0) << name.toStdString();
    combo.setCurrentIndex(combo.findData(data));
  }
  // Enters cells as an operator does: go to the cell, type into the edit box named after the grid
  // with Text behind it, and press Return to take the text over. The map yields the columns in
  // rising order.
  static void Fill(const Hands& hands, const QString& name, int row, const std::map<int, QString>& cells) {
    auto& table = static_cast<platform::FlexGrid&>(hands.Reach(name));
    for (const auto& [col, text] : cells) {
      table.Current(row, col);
      hands.Type(name + "Text", text, false);
      QTest::keyClick(&hands.Control(name + "Text"), Qt::Key_Return);
    }
  }

  static bool Reads(int key, float value) { return std::abs(EngineControl->ChValue(key) - value) < 0.01; }
  // The list holds one byte for each channel, so the key is narrowed in the same way before it is
  // looked for.
  static bool IsAvailable(int key) { return Config.AvailableChannelKeys.contains(char(key)); }
  static float Recorded(int key, int sample) {
    return EngineControl->DataMatrixF(0, sample, EngineControl->FindCh(0, key));
  }

  bool Record() {
    Click("cmdEmpezar");
    return AwaitState(WM_RECORD, 40);
  }
  // Needs a run that ends by itself. The path is read and the answer to the file dialog is ready
  // before the list is emptied, so the one test found at the end can only have come from the file.
  void FinishAndReopen() {
    ASSERT_TRUE(Await([] { return !IsRecording(); }, 90));
    ASSERT_EQ(Tests.Count(), 1);
    const FileAnswers file({Tests.Text(0, column::Path)});
    Choose("mnRemoveAll");
    Choose("mnAbrir");
    ASSERT_EQ(Tests.Count(), 1);
  }
  // The clicks toggle, so a test that wants a run without an end clicks chkAutomaticStop once more
  // after this call.
  void RunByItself() {
    Click("chkAutomaticStart");
    Click("chkAutomaticStop");
    Type("txtRampRPM_ini", "2500");
    Type("txtRampRPM_end", "5500");
  }
};

TEST(OutsideSources, BecomeChannelsAreRecordedAndComeBack) {
  peers::SerialPeer sensor(7), adapter(8);
  peers::TcpPeer module;
  // Slave 1 has 234 in register 100 and 500 in register 101. The grid below asks for two registers
  // with the factor 0,1, so they arrive as 23.4 and 50 in two neighbouring channels.
  peers::ModbusSlaves slaves{{{1, {{100, 234}, {101, 500}}}}};
  peers::ObdAdapter car;
  // OBD sends these temperatures with 40 added: 7B is 123 and means 83 degrees, 8C is 140 and
  // means 100.
  car.engine = {{0x05, Hex("7B")}, {0x5C, Hex("8C")}};
  SourcesBench program;
  sensor.Answer("C\r\n", peers::InfraredAnswer(61.5));
  module.Answer(std::ref(slaves));
  adapter.Answer(std::ref(car));

  constexpr int boost = CH_EXT_ANA_BASE + 8, oil = CH_OBD_LAST - 1;
  gauge::Dialix41* box = platform::Loaded<frmGauge>()->ShownBoxes().at(0);
  // The box is put on a channel that nothing feeds yet. Its caption has to follow once the Modbus
  // row gives the channel a name and a unit.
  box->Key(boost);

  const Hands sources = program.DataSources();
  program.Pick(sources, "cmbPort(0)", 7);
  sources.Type("txtTcpPort(16)", QString::number(module.Port()));
  sources.Type("txtAddress(16)", module.address);
  // Row 9 fills the channel CH_EXT_ANA_BASE + 8, as the rows of the grid count from 1. The factor
  // is typed with a decimal comma and has to be understood.
  program.Fill(sources, "grdModbus", 9,
               {{1, "Boost"}, {2, "kPa"}, {3, "1"}, {4, "1"}, {5, "6"}, {6, "100"}, {7, "2"}, {9, "0,1"}});
  const Hands obdii = program.Opened("mnOBDII", "frmOBDII");
  program.Pick(obdii, "cmbPort", 8);
  obdii.Control<QComboBox>("cmbPid").setCurrentText("5C");
  obdii.Click("cmdAdd");

  const std::map<int, float> expected = {
      {CH_IR_0, 61.5f}, {boost, 23.4f}, {boost + 1, 50.f}, {CH_OBD_ENGINE_TEMP, 83.f}, {oil, 100.f}};
  const auto allLive = [&] {
    return std::ranges::all_of(expected, [](const auto& of) {
      return SourcesBench::Reads(of.first, of.second) && SourcesBench::IsAvailable(of.first);
    });
  };
  ASSERT_TRUE(AwaitWorker(allLive));
  program.Pass(0.3);
  EXPECT_EQ(box->Caption() + ' ' + box->Units(), "Boost kPa");
  EXPECT_TRUE(LooksRight(*obdii.window));
  EXPECT_TRUE(LooksRight(*sources.window, {}, {"grdModbusText", "grdRulesText"}));
  // Asked once more after the pictures, so that the run starts with all five channels live.
  ASSERT_TRUE(AwaitWorker(allLive));

  program.RunByItself();
  ASSERT_TRUE(program.Record());
  program.FinishAndReopen();
  for (const auto& [key, value] : expected) EXPECT_NEAR(program.Recorded(key, 50), value, 0.05) << key;
  EXPECT_EQ(EngineControl->Info(0, EngineControl->FindCh(0, boost), ch_name), "Boost");
  EXPECT_EQ(Tests.Text(0, column::VehicleLink), "AUTO, ISO 15765-4 (CAN 11/500)");

  // No window is opened after the restart: ports, rows and names have to come from the saved
  // settings alone.
  program.Restart();
  ASSERT_TRUE(program.AwaitConnection());
  program.Pass(2);
  EXPECT_TRUE(AwaitWorker(allLive));
  EXPECT_EQ(EngineControl->GchKey(oil, ch_name), "OBD Oil Temp");
}

TEST(OutsideSources, OneThatIsUnpluggedIsMissedAndGuardsAgainWithinTheRun) {
  // Held by a pointer so that it can be unplugged by reset in the middle of the run, and plugged
  // in again on the same port as a new one.
  auto sensor = std::make_unique<peers::SerialPeer>(7);
  // Both alarms watch the same channel. The second one acts below 10, so a missing value that was
  // taken for 0 would switch the fan on.
  SourcesBench program({{"IR", "COM0", "7"},
                        {"alarms", "alarm_enabled", "1"},
                        {"alarms", "alarm1", "D0,IR,0,0,0,Higher,120,2-Throttle 0%,0,,"},
                        {"alarms", "alarm2", "D0,IR,0,0,0,Lower,10,3-Fan 1,0,,"}});
  const auto news = [&] { return program.Window().estado->Text("alarm"); };
  sensor->Answer("C\r\n", peers::InfraredAnswer(61.5));
  const Hands sources = program.DataSources();
  constexpr int fahrenheit = 128;
  // A channel calculated from the instrument, 61.5 giving 142.7. It has to lose its value together
  // with its source.
  EngineControl->GchKey(fahrenheit, ch_formula, "CD0 * 1.8 + 32");
  EngineControl->GchKey(fahrenheit, ch_available, AVAIL_HW);
  program.RunByItself();
  // This second click switches the automatic stop off again, so the run lasts until the Escape
  // below.
  program.Click("chkAutomaticStop");
  ASSERT_TRUE(program.Record());
  program.Pass(1);
  EXPECT_FALSE(sources.Control("cmbPort(0)").isEnabled());
  EXPECT_TRUE(program.Reads(CH_IR_0, 61.5));
  EXPECT_EQ(news(), "");
  sensor.reset();
  program.Pass(1.5);
  // A timeout of 0 means that the last value has lapsed. The message names the channel of the
  // first alarm and counts the other one as 1 more.
  EXPECT_EQ(EngineControl->ChTimeout(CH_IR_0), 0);
  EXPECT_EQ(sources.Text("lblStatus(0)"), "Not connected");
  EXPECT_EQ(news(), "Alarm without a value: OMEGA IR 1 and 1 more");
  // A sample from the time without the instrument, five before the newest one. If recording stands
  // at 400, sample 395 has to be empty, while 295, a hundred earlier, was still measured.
  const int gap = EngineControl->Test(0, TD_PosRecord).toInt() - 5;

  sensor = std::make_unique<peers::SerialPeer>(7);
  sensor->Answer("C\r\n", peers::InfraredAnswer(150));
  EXPECT_TRUE(program.Await([&] { return program.Reads(CH_IR_0, 150); }, 5));
  program.Pass(1);
  EXPECT_TRUE(IsRecording());
  EXPECT_EQ(program.bench.Parameter(CMD_THR1), 0);
  EXPECT_TRUE(news().endsWith(": throttle closed")) << qPrintable(news());
  EXPECT_EQ(program.bench.Relays(), 0) << "nothing measured is not too little";

  HandleEscape(true);
  ASSERT_TRUE(program.Await([] { return !IsRecording(); }, 10));
  // Used twice, on the run in memory and on the same run loaded from its file, so the gap has to
  // survive saving as a gap and not as a number.
  const auto expectGap = [gap] {
    for (const int key : {int(CH_IR_0), fahrenheit}) {
      const int channel = EngineControl->FindCh(0, key);
      EXPECT_FALSE(EngineControl->HasValue(0, gap, channel)) << key;
      EXPECT_TRUE(EngineControl->HasValue(0, gap - 100, channel)) << key;
    }
  };
  expectGap();
  const QString path = Tests.Text(0, column::Path);
  RemoveAllTests();
  ASSERT_TRUE(LoadTestFile(path));
  expectGap();
}

// The heat may have melted its cable.
TEST(OutsideSources, OneThatIsLostAfterItsAlarmLeavesTheThrottleClosedUntilTheNextRun) {
  auto sensor = std::make_unique<peers::SerialPeer>(7);
  SourcesBench program({{"IR", "COM0", "7"},
                        {"enables", "Sequencer", "1"},
                        {"alarms", "alarm_enabled", "1"},
                        {"alarms", "alarm1", "D0,IR,0,0,0,Higher,120,2-Throttle 0%,0,,"}});
  sensor->Answer("C\r\n", peers::InfraredAnswer(61.5));
  SequencerSettings.FileName_seq = platform::HomeFolder() + "thr.seq";
  ASSERT_TRUE(platform::WriteFile(SequencerSettings.FileName_seq, "LOOP = 99\nTHR = 60\nTIME = 1\nEND_LOOP\n"));
  // The comma makes the condition false each time, so Await uses up all its seconds while it
  // gathers the highest throttle. One brief opening is enough to show in the result.
  const auto widest = [&](double seconds) {
    double throttle = 0;
    program.Await([&] { return throttle = std::max(throttle, program.bench.Parameter(CMD_THR1)), false; }, seconds);
    return throttle;
  };
  program.Pass(1);
  StartSequencer(SEQ_SCRIPT);
  EXPECT_EQ(widest(3), 60);
  sensor->Answer("C\r\n", peers::InfraredAnswer(150));
  // The alarm needs to see the 150 before the instrument goes, or there would be nothing to hold
  // the throttle closed afterwards.
  program.Pass(1);
  sensor.reset();
  // The script asks for 60 again and again in these five seconds, and no value confirms the alarm
  // any longer. The throttle has to stay at 0 all the same.
  EXPECT_EQ(widest(5), 0);
  StopSequencer();
  program.Pass(2);
  StartSequencer(SEQ_SCRIPT);
  // The new run opens the throttle again although the instrument is still away, for the alarm has
  // no value to act on.
  EXPECT_EQ(widest(3), 60);
  StopSequencer();
}

TEST(OutsideSources, AModuleOfTheNetworkIsOpenedAgainWithinTheRun) {
  peers::TcpPeer module;
  peers::ModbusSlaves slaves{{{1, {{100, 234}}}}};
  module.Answer(std::ref(slaves));
  SourcesBench program({{"MODBUS", "channel0", "Oil|C|1|1|3|100|1|2|1|0"}});
  const Hands sources = program.DataSources();
  sources.Type("txtTcpPort(16)", QString::number(module.Port()));
  sources.Type("txtAddress(16)", module.address);
  const auto reads = [&](float value) {
    return AwaitWorker([=] { return SourcesBench::Reads(CH_EXT_ANA_BASE, value); });
  };
  ASSERT_TRUE(reads(234));
  program.RunByItself();
  program.Click("chkAutomaticStop");
  ASSERT_TRUE(program.Record());
  module.Unplug();
  // Changed while the connection is down, so that reading 150 proves a new connection. The old 234
  // might just have been left over.
  slaves.registers[1][100] = 150;
  EXPECT_TRUE(reads(150));
  EXPECT_TRUE(IsRecording());
}

TEST(OutsideSources, OneThatFallsSilentSaysSo) {
  peers::SerialPeer analyser(7);
  peers::TcpPeer module;
  peers::ModbusSlaves slaves{{{1, {{100, 0}}}}};
  // Both peers look at this flag on each request. An empty answer keeps them plugged in but
  // silent, which has to read as No data and not as a lost connection.
  bool answers = true;
  const QByteArray ready = Hex("01 10 02 00 00 00 05AA 01F4 00000064 0032 04D2 00 06");
  analyser.Answer([&](const QByteArray&) { return answers ? ready : QByteArray(); });
  module.Answer([&](const QByteArray& request) { return answers ? slaves(request) : QByteArray(); });
  SourcesBench program({{"EGA", "COM", "7"}, {"MODBUS", "channel0", "||1|1|3|100|1|2|1|0"}});
  const Hands sources = program.DataSources();
  sources.Type("txtTcpPort(16)", QString::number(module.Port()));
  sources.Type("txtAddress(16)", module.address);
  const auto say = [&](const char* gas, const char* modbus) {
    return AwaitWorker([&] { return EgaStatusText() == gas && sources.Text("lblStatus(16)") == modbus; });
  };
  EXPECT_TRUE(say("OK", "Connected"));
  answers = false;
  EXPECT_TRUE(say("No data", "No data"));
}

TEST(OutsideSources, TheEngineSpeedOfTheEcuGivesTheGearRatio) {
  peers::SerialPeer adapter(8);
  peers::ObdAdapter car;
  SourcesBench program({{"OBDII", "COM", "8"}, {"OBDII", "queries", "c"}});
  constexpr double ratio = 2.5;  // not that of the clamp
  adapter.Answer([&](const QByteArray& request) {
    // Engine speed goes over OBD in quarters of a revolution: rollers at 1000 rpm make 2500 at the
    // engine, sent as 10000. It follows the rollers of the model, so the quotient is 2.5 at any
    // speed.
    car.engine[0x0C] = peers::HighFirst<uint16_t>(qRound(program.bench.model.RollerRpm() * ratio * 4));
    return car(request);
  });
  program.Click(platform::At("optRatioMode", RM_OBDII_KLN));
  ASSERT_TRUE(AwaitWorker([] { return EngineControl->ChValue(CH_OBD_ENGINE) != 0; }));
  EXPECT_EQ(EcuRpmKey(), CH_OBD_ENGINE);
  program.bench.driver.Pull();
  EXPECT_TRUE(AwaitWorker([&] { return std::abs(program.bench.Parameter(CMD_RATIO) - ratio) < 0.05; }));
}

TEST(OutsideSources, CanRulesBecomeChannelsAndGiveThemBack) {
  peers::CanPeer bus;
  SourcesBench program;
  // Read before a rule takes the channel over, to compare with the name it has to get back at the
  // end.
  const QVariant usualName = EngineControl->GchKey(CH_OBD_ENGINE, ch_name);
  const Hands sources = program.DataSources();
  program.Pick(sources, "cmbCanAdapter", 4);
  program.Pick(sources, "cmbAnalogueModules", 1);
  program.Fill(sources, "grdRules", 2, {{1, "Motor"}, {3, "18FEF101"}, {4, "2"}, {11, "0.25"}});
  EXPECT_EQ(EcuRpmKey(), 0);
  sources.Click("chkEcuListener");
  platform::Timer frames(20, [&] {
    // The rule starts at byte 2 and takes the high byte first: hexadecimal 1234 is 4660, and a
    // quarter of it is 1165. The other frame has its low byte first, 09C4 or 2500, and arrives as
    // 2.5.
    bus.SendFrame(0x18FEF101, Hex("00 00 12 34 00 00 00 00"));
    bus.SendFrame(0x18FFDCC1, Hex("C4 09 00 00 00 00 00 00"));
  });
  frames.start();
  EXPECT_TRUE(
      program.Await([&] { return program.Reads(CH_OBD_ENGINE, 1165) && program.Reads(CH_EXT_ANA_BASE, 2.5); }, 2));
  EXPECT_EQ(EngineControl->GchKey(EcuRpmKey(), ch_name), "Motor");

  for (const int key : {CH_OBD_ENGINE, CH_EXT_ANA_BASE}) {
    // For the rule the user's scale takes the place of its own: 4660 times 2 is 9320, where a
    // product with 0.25 would give 2330. For the analogue module it is applied to the finished
    // value, so 2.5 becomes 5.
    EngineControl->GchKey(key, ch_user_scale, 2.f);
    SendExtChannelScale(EngineControl->FindCh(TEST_GRD, key));
  }
  EXPECT_TRUE(
      program.Await([&] { return program.Reads(CH_OBD_ENGINE, 9320) && program.Reads(CH_EXT_ANA_BASE, 5); }, 2));

  // Switches the listener off while the frames keep coming. The channel must be given back with
  // its old name, and the frames must not fill it any more.
  sources.Click("chkEcuListener");
  program.Pass(0.1);
  EXPECT_FALSE(program.IsAvailable(CH_OBD_ENGINE));
  EXPECT_EQ(EngineControl->ChValue(CH_OBD_ENGINE), 0);
  EXPECT_EQ(EngineControl->GchKey(CH_OBD_ENGINE, ch_name), usualName);
}

// A temperature that comes once a second, and a pedal that comes all the time; 0 is unplugged.
struct CanInstruments {
  int temperature = 95, pedal = 0;
  std::optional<peers::CanPeer> bus{std::in_place};
  platform::Timer slow{1000, [this] { Send(0x100, temperature); }};
  platform::Timer fast{20, [this] { Send(0x101, pedal); }};

  void Send(uint32_t id, int value) {
    if (value != 0 && bus) bus->SendFrame(id, QByteArray(1, char(value)));
  }
  // Adds the CAN settings to the alarms of the test. The rules have their identifiers in decimal,
  // 256 for 0x100 and 257 for 0x101. The second rule fills the channel CH_OBD_BASE + 2, which
  // alarms and formulas call 92.
  static SourcesBench::Presets Rules(SourcesBench::Presets alarms) {
    alarms.insert(alarms.end(), {{"CAN", "adapter", "4"},
                                 {"CAN", "ECU_Listener", "1"},
                                 {"CAN", "rule1", "Pedal|%|257|0|1|0|0|0|0|0|1|0"},
                                 {"CAN", "rule2", "Oil|C|256|0|1|0|0|0|0|0|1|0"},
                                 {"alarms", "alarm_enabled", "1"},
                                 {"alarms", "audio_on", "0"}});
    return alarms;
  }
};

TEST(OutsideSources, AnAlarmOnASlowInstrumentActsOnceAndTellsWhenItIsUnplugged) {
  CanInstruments car;
  SourcesBench program(CanInstruments::Rules({{"alarms", "alarm1", "92,Oil,0,0,0,Higher,120,2-Throttle 0%,,0,"},
                                              {"alarms", "alarm2", "92,Oil,0,0,0,Lower,10,3-Fan 1,,0,"}}));
  const auto news = [&] { return program.Window().estado->Text("alarm").toStdString(); };
  // Counts how often the unit was told a throttle position, which shows an alarm that acts again
  // with each new message.
  const auto throttles = [&] {
    return std::ranges::count(program.bench.Log(), int(CMD_THR1), &virtualbench::Command::key);
  };
  car.slow.start();
  car.fast.start();
  KeepUnitRunning = true;
  ASSERT_TRUE(program.Await([&] { return program.Reads(CH_OBD_BASE + 2, 95); }, 5));
  int missed = 0;
  // Watches for the full 15 s, as the condition is never true, and counts each look that finds the
  // value lapsed. A message once a second must not be missed between two of its own.
  program.Await([&] { return missed += EngineControl->ChTimeout(CH_OBD_BASE + 2) == 0, false; }, 15);
  EXPECT_EQ(missed, 0);
  const auto before = throttles();
  car.temperature = 130;
  program.Pass(30);
  // About thirty messages above the limit arrive in these 30 s, and the throttle may be told only
  // once.
  EXPECT_EQ(throttles() - before, 1);
  EXPECT_THAT(news(), testing::EndsWith(": throttle closed"));

  car.temperature = 95;
  car.pedal = 50;
  program.Pass(3);
  // The temperature falls silent while the pedal goes on, so the bus is alive and just one channel
  // has to lapse.
  car.temperature = 0;
  program.Pass(5);
  EXPECT_TRUE(program.Reads(CH_OBD_BASE + 1, 50));
  EXPECT_EQ(EngineControl->ChTimeout(CH_OBD_BASE + 2), 0);
  EXPECT_THAT(news(), HasSubstr("Alarm without a value: Oil"));

  // The adapter of the bus is lost, and comes back.
  car.temperature = 95;
  ASSERT_TRUE(program.Await([&] { return program.Reads(CH_OBD_BASE + 2, 95); }, 5));
  car.bus.reset();
  // Much shorter than the second between two temperatures: with the adapter gone the value lapses
  // at once and not after the usual wait.
  program.Pass(0.1);
  EXPECT_EQ(EngineControl->ChTimeout(CH_OBD_BASE + 2), 0);
  car.bus.emplace();
  EXPECT_TRUE(program.Await([&] { return program.Reads(CH_OBD_BASE + 2, 95); }, 10));
  EXPECT_EQ(program.bench.Relays(), 0) << "nothing measured is not too little";
}

// Before a run, in it, and again when the instrument is back.
TEST(OutsideSources, WhatIsCalculatedFromAnInstrumentIsMissedWithIt) {
  CanInstruments car;
  SourcesBench program(CanInstruments::Rules({{"alarms", "alarm1", "81,Oil psi,0,0,0,Lower,20,3-Fan 1,,0,"},
                                              {"alarms", "alarm2", "81,Oil psi,0,0,0,Higher,250,4-Fan 2,,0,"}}));
  // The second formula uses the first: 95 becomes 190 and then 191. Had the missing temperature
  // been taken for 0, the result would be 1, and the alarm below 20 would switch on fan 1.
  for (const auto& [key, formula] : {std::pair{0x80, "C92 * 2"}, {0x81, "C80 + 1"}}) {
    EngineControl->GchKey(key, ch_formula, formula);
    EngineControl->GchKey(key, ch_available, AVAIL_HW);
  }
  const auto isLive = [] { return EngineControl->ChTimeout(0x81) > 0; };
  const auto news = [&] { return program.Window().estado->Text("alarm").toStdString(); };
  car.slow.start();
  car.fast.start();
  car.pedal = 50;
  KeepUnitRunning = true;
  float lowest = 1000;  // of what is ever taken for its value
  const QObject context;
  // Looks at the value with each frame of data, so even one frame with a wrong result shows in
  // lowest. Only live values count, since a lapsed one is not used.
  QObject::connect(&EngineControl->Core(), &engine::Engine::OnDataFrame, &context, [&] {
    if (isLive()) lowest = std::min(lowest, EngineControl->ChValue(0x81));
  });
  program.RunByItself();
  program.Click("chkAutomaticStop");
  // The first round goes through the loss and return of the instrument at the gauges, the second
  // one within the recording.
  for (const bool records : {false, true}) {
    SCOPED_TRACE(records);
    if (records) {
      ASSERT_TRUE(program.Record());
    }
    ASSERT_TRUE(program.Await([&] { return isLive() && program.Reads(0x81, 191); }, 5));
    car.temperature = 0;
    program.Pass(14);
    EXPECT_FALSE(isLive());
    EXPECT_THAT(news(), HasSubstr("Alarm without a value: "));
    car.temperature = 95;
  }
  EXPECT_TRUE(program.Await([&] { return isLive() && program.Reads(0x81, 191); }, 5));
  EXPECT_TRUE(IsRecording());
  EXPECT_NEAR(lowest, 191, 0.1);
  EXPECT_EQ(program.bench.Relays(), 0);
  car.temperature = 130;
  program.Pass(3);
  // 130 becomes 261, which is above 250. The comparison is with the whole set of relays, so fan 1
  // has to be off as well.
  EXPECT_EQ(program.bench.Relays(), 1 << RELAY_FAN2);
}

TEST(OutsideSources, TheMotorcycleLinkSimulatesAndRefusesARealPort) {
  peers::SerialPeer cable(7);
  SourcesBench program;
  const Hands kln = program.Opened("mnKLN", "frmKLN");
  program.Pick(kln, "cmbPort", 7);
  EXPECT_THAT(kln.Text("lblStatus"), HasSubstr("only the simulation works"));
  EXPECT_FALSE(program.IsAvailable(CH_OBD_ENGINE));
  EXPECT_TRUE(LooksRight(*kln.window, "frmKLN-refused"));
  // The entry with 1000 stands for the simulation. The peer on port 7 stays plugged in throughout,
  // and its empty record at the end shows that nothing was sent to the real port, even while it
  // was chosen.
  program.Pick(kln, "cmbPort", 1000);
  program.Pick(kln, "cmbMake", 1);
  program.Pass(0.5);
  EXPECT_GT(EngineControl->ChValue(EcuRpmKey()), 1000);
  EXPECT_EQ(IdentifyVehicle().text, "Simulated Honda");
  EXPECT_TRUE(LooksRight(*kln.window));
  EXPECT_TRUE(cable.Received().isEmpty());
}

TEST(OutsideSources, FollowAResetAndBearDamagedSettings) {
  SourcesBench program({{"IR", "COM1", "1000"},
                        {"MODBUS", "COM", "1000"},
                        {"MODBUS", "channel0", "x||1|0|3|0|1|0|1|0"},
                        {"MODBUS", "period", "-5"}});
  EXPECT_TRUE(program.IsAvailable(CH_IR_1));
  EXPECT_FALSE(program.IsAvailable(CH_EXT_ANA_BASE));
  // Loading has to take the 0 over into the program, and saving must then write it back. A port
  // kept in memory would return as 1000.
  platform::Settings().Set(settingsOwner, "IR", "COM1", "0");
  LoadAllSettings();
  SaveAllSettings();
  EXPECT_FALSE(program.IsAvailable(CH_IR_1));
  EXPECT_EQ(GetSettingValue(settingsOwner, "IR", "COM1", {}), "0");
}

TEST(OutsideSources, FollowAnImport) {
  SourcesBench program({{"IR", "COM1", "1000"}});
  const QTemporaryDir folder;
  const QString path = folder.filePath("sources.cfg");
  platform::WriteFile(path,
                      "qv1_41|menu|language|English\r\n"
                      "qv1_41|IR|COM1|0\r\nqv1_41|VESC|COM|1000\r\nqv1_41|enables|enableVESC|1\r\n");
  // Has to be there before the import, so that a message it shows is answered with No and does not
  // hold up the test.
  const MessageAnswers no(Answer::No);
  ASSERT_TRUE(ImportConfigFile(path));
  EXPECT_FALSE(program.IsAvailable(CH_IR_1));
  EXPECT_TRUE(program.IsAvailable(CH_OBD_ENGINE));
  EXPECT_EQ(MainWindow.gauge[7]->Caption(), "Motor Temp");
}

TEST(OutsideSources, KeepTheirNamesAndUnitsThroughTheConfigurationWindow) {
  SourcesBench program({{"VESC", "COM", "1000"}, {"enables", "enableVESC", "1"}, {"menu", "unit_temp", "1"}});
  // The motor controller uses channels that otherwise belong to OBD values, one of them a
  // temperature. With Fahrenheit chosen, duty must stay in percent with the offset 0, while the
  // real temperature gets its unit and 32.
  constexpr int duty = CH_OBD_INTAKE_AIR_TEMP, current = CH_OBD_THROTTLE;
  EngineControl->GchKey(current, ch_changed, 1);  // the operator has set something else of it
  const auto shown = [](int key) {
    const auto text = [key](int item) { return EngineControl->GchKey(key, item).toString().toStdString(); };
    return text(ch_name) + ' ' + text(ch_unit) + ' ' + text(ch_graph_offset);
  };
  EXPECT_EQ(shown(duty), "Duty % 0");
  // Closes the configuration window from a timer, because Choose does not come back while that
  // window is open.
  platform::Timer closer(100, [] { UnloadSafe(platform::LoadedForm("frmConfiguration")); });
  closer.start();
  program.Choose("mnConfiguracion");
  EXPECT_EQ(shown(duty), "Duty % 0");
  EXPECT_EQ(shown(current), "Motor Current A 0");
  EXPECT_EQ(shown(CH_OBD_ENGINE_TEMP), "Motor Temp \u00BAF 32");
  RegisterExternalChannels();  // as with each list of channels from the unit
  EXPECT_EQ(shown(CH_OBD_ENGINE_TEMP), "Motor Temp \u00BAF 32") << "alarms go by it";
}

// What the two drives were told last.
struct Drives {
  void Listen() {
    // Takes the last command in all that was received, so older ones do not count: three bytes of
    // header, then the frequency with its high byte first. It is -1 as long as none has come.
    const auto frequencyOf = [](const QByteArray& bytes) {
      const qsizetype at = bytes.lastIndexOf(Hex("01 05 02"));
      return at < 0 ? -1 : qFromBigEndian<uint16_t>(bytes.data() + at + 3);
    };
    fanBytes += fan.Received();
    motorBytes += motor.Received();
    frequency = frequencyOf(fanBytes);
    const qsizetype at = motorBytes.lastIndexOf(Hex("02 05 05"));
    duty = at < 0 ? -1 : qFromBigEndian<int32_t>(motorBytes.data() + at + 3);
  }
  // Listens anew each time it is asked. The duty of the motor is only tested for its sign, and the
  // -1 from before the first command counts neither as running nor as stopped.
  bool Await(int wantedFrequency, bool motorRuns) {
    return WholeProgram::Await(
        [&] { return Listen(), frequency == wantedFrequency && (motorRuns ? duty > 0 : duty == 0); }, 20);
  }
  peers::SerialPeer fan{7}, motor{8};
  QByteArray fanBytes, motorBytes;
  int frequency = -1, duty = -1;
};

TEST(OutsideDrives, FollowTheBenchAndStopOnTheWayOut) {
  Drives drives;
  SourcesBench program(
      {{"enables", "enableVFD", "1"}, {"enables", "enableVESC", "1"}, {"VFD", "COM", "7"}, {"VESC", "COM", "8"}});
  // The fan follows the air speed with 50 for each unit, so 60 gives 3000 and 80 gives 4000. Each
  // call uses another speed or comes after a stop, so an old command cannot pass for the new one.
  const auto drive = [&](float air, int frequency) {
    SendUnitParameter(CMD_AIR_SPEED_TEST, air);
    SendUnitParameter(CMD_THR1, 30);
    EXPECT_TRUE(drives.Await(frequency, true)) << drives.frequency << ' ' << drives.duty;
  };
  drive(60, 3000);
  // The end of a run and the emergency stop halt the motor but leave the fan blowing. A lost link
  // stops both.
  TellWayOut(WayOut::RunEnded);
  EXPECT_TRUE(drives.Await(3000, false));
  drive(70, 3500);
  program.bench.PressEmergencyStop();
  EXPECT_TRUE(drives.Await(3500, false));
  drive(80, 4000);
  TellWayOut(WayOut::LinkLost);
  program.Pass(1);
  EXPECT_TRUE(drives.Await(0, false));
  TellWayOut(WayOut::LinkBack);
  // When the link is back the air speed is 0, so the fan does not start until it is told again.
  EXPECT_EQ(GetUnitParameter(CMD_AIR_SPEED_TEST), 0);
  drive(80, 4000);
  for (const float throttle : {0, 30}) {
    EngineControl->SendCommand(CMD_THR1, throttle);  // as a drive profile does
    EXPECT_TRUE(drives.Await(4000, throttle > 0));
  }
  // The check runs on the way through the restart, when the old session has ended: both drives
  // have to be told to stop before the program is gone.
  program.Restart([&] { EXPECT_TRUE(drives.Await(0, false)); });
}

TEST(OutsideDrives, TheCanThrottleClosesWithoutTheUnit) {
  peers::SerialPeer adapter(7);
  SourcesBench program({{"CAN", "adapter", "2"},
                        {"CAN", "COM", "7"},
                        {"CAN", "send_throttle", "1"},
                        {"CAN", "rule47", "||512|0|1|0|0|0|0|0|1|0"}});
  const auto sends = [&](const char* frame) {
    return program.Await([&] { return adapter.Received().endsWith(frame); }, 2);
  };
  Config.CloseThrottle = 0;
  SendUnitParameter(CMD_THR1, 100);
  // The adapter takes text: t, the identifier 200, which is the 512 of the rule in hexadecimal,
  // the length 8 and then the data. The first byte, 64, is 100 in decimal, and it has to be 00
  // once the link is lost.
  EXPECT_TRUE(sends("t20086400000000000000\r"));
  TellWayOut(WayOut::LinkLost);
  EXPECT_TRUE(sends("t20080000000000000000\r"));
}

TEST(OutsideDrives, ThePidUnitGetsTheTargetAndLetsGo) {
  SourcesBench program({{"QVID", "COM", "1000"}});
  const auto output = [] { return COMM_Get_CH_Attr(devicelib::DEV_PID_UNIT, devicelib::PID_OUTPUT, 0, nullptr); };
  SendUnitParameter(CMD_KP, 1);
  // The target is set from the present speed, so the distance is 3000 whatever the engine does.
  SendUnitParameter(CMD_PID_TARGET, EngineControl->ChValue(CH_CALC_RPM) + 3000);
  SendUnitParameter(CMD_MODE, TM_STEADY);
  program.Pass(0.1);
  EXPECT_EQ(output(), 1);                         // far below the target
  EngineControl->SendCommand(CMD_PID_TARGET, 0);  // as a drive profile does
  program.Pass(0.1);
  // With the target at 0 the engine is too fast and the output has to rise to the upper half. When
  // the link is lost it goes to 0, below the 1 it had far under the target.
  EXPECT_GE(output(), 128);
  TellWayOut(WayOut::LinkLost);
  EXPECT_TRUE(program.Await([&] { return output() == 0; }, 2));
}

TEST(OutsideDrives, TheThrottleBoxTakesOverAtRestAndLetsGoWhenUnplugged) {
  peers::HidPeer box;
  SourcesBench program({{"HID", "enabled", "1"}});
  // The box sends its position upside down, so 204 goes out as 51. The raw value is awaited first,
  // as it arrives on its own time, and half a second is then left for the program to act on it.
  const auto lever = [&](uint8_t position) {
    box.Send(char(255 - position) + Hex("FF FF 00 00"));
    EXPECT_TRUE(AwaitWorker([=] { return COMM_Get_CH_Raw(devicelib::DEV_THROTTLE_BOX, 0) == 255 - position; }));
    program.Pass(0.5);
    return qRound(EngineControl->ReadCommand(CMD_THR1));
  };
  // The lever is already open at the start, so it must not take over. Only after it has been at
  // rest does 204 of 255 count as 80 %.
  EXPECT_EQ(lever(204), 0);
  EXPECT_EQ(lever(0), 0);
  EXPECT_EQ(lever(204), 80);
  TellWayOut(WayOut::RunEnded);
  // The end of a run takes the throttle away from the lever, and a lever still open does not get
  // it back before it has been at rest.
  EXPECT_EQ(lever(200), 0);
  lever(0);
  SendUnitParameter(CMD_PID_TARGET, 3000);
  SendUnitParameter(CMD_MODE, TM_STEADY);
  EXPECT_EQ(lever(204), 80);
  // The lever has moved the throttle alone: the target speed stays at 3000, as does the brake at
  // 50 further down, where 102 of 255 gives 40 %.
  EXPECT_EQ(EngineControl->ReadCommand(CMD_PID_TARGET), 3000);
  SendUnitParameter(CMD_THR1, 0);
  SendUnitParameter(CMD_BRAKE1, 50);
  SendUnitParameter(CMD_MODE, TM_BRAKE);
  EXPECT_EQ(lever(200), 0);
  lever(0);
  EXPECT_EQ(lever(102), 40);
  EXPECT_EQ(EngineControl->ReadCommand(CMD_BRAKE1), 50);
  box.Unplug();
  // Without the box nobody holds the lever, so a warning comes up and the 40 % from before must
  // not remain.
  EXPECT_TRUE(AwaitWorker(WarningWindowOpen));
  EXPECT_EQ(EngineControl->ReadCommand(CMD_THR1), 0);
}

}  // namespace
