// The engine on the virtual bench: what it measures is held against what really happened there.
#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <numbers>
#include <set>

#include "engine/data/channel_series.h"
#include "engine/link/unit_discovery.h"
#include "engine/link/unit_param_store.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/config_exchange.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"
#include "tests/engine/on_the_bench.h"
#include "tests/support/discovery_port.h"

using namespace shared;

namespace {

// The pair is the model number and the firmware number of the simulated unit. Tests written with
// TEST_P run once for each of the nine pairs below, so an expectation in them has to hold for old
// and new units alike or branch on GetParam().
class EveryModel : public testing::TestWithParam<std::pair<int, int>> {
 protected:
  static virtualbench::Options Options() { return {.model = GetParam().first, .firmware = GetParam().second}; }
};
INSTANTIATE_TEST_SUITE_P(Units, EveryModel,
                         testing::Values(std::pair(1, 4), std::pair(1, 2), std::pair(1, 5), std::pair(2, 5),
                                         std::pair(3, 4), std::pair(4, 4), std::pair(4, 5), std::pair(5, 6),
                                         std::pair(6, 6)));

TEST_P(EveryModel, ConnectsAndShowsLiveValues) {
  OnTheBench on(Options());
  ASSERT_TRUE(on.Connect());
  engine::DaqLink& link = *on.engine.link;
  EXPECT_EQ(link.RecCtrl(CTRL_qvx_device), GetParam().first);
  EXPECT_EQ(link.RecCtrl(CTRL_vFW), GetParam().second);

  link.RecCtrl(CTRL_roller_teeth, 60);
  on.Send("R");
  on.bench.driver.Drive({{.seconds = 100, .throttle = 0.5, .gear = 2}});
  on.Pass(15);
  // Frames come at 50 a second, so 15 seconds make 750. The three frames either way leave room for
  // the start of the stream.
  EXPECT_NEAR(on.frames, 750, 3);
  const virtualbench::Truth truth = on.bench.Now();
  // The tolerances below are shares of the true value. At a standstill they would shrink to zero,
  // so the test stops here unless the roller is really turning.
  ASSERT_GT(truth.rollerRpm, 300);
  EXPECT_NEAR(on.Live(CH_ROLLER_M), truth.rollerRpm, truth.rollerRpm * 0.01);
  EXPECT_NEAR(on.Live(CH_ENGINE), truth.engineRpm, truth.engineRpm * 0.02);
  EXPECT_GT(on.Live(CH_TERMO1), 100);
  EXPECT_EQ(on.engine.Live().header.chk_errors, 0);
  EXPECT_EQ(on.disconnections, 0);

  on.Send("S");
  on.Pass(0.1);
  // The tenth of a second before this lets frames that are still under way arrive, so that the
  // count stands still. After "D" exactly one more frame may come, although half a second of
  // streaming would have brought about 25.
  const int frames = on.frames;
  on.Send("D");
  on.Pass(0.5);
  EXPECT_EQ(on.frames, frames + 1);
}

TEST_P(EveryModel, ExchangesParameters) {
  OnTheBench on(Options());
  ASSERT_TRUE(on.Connect());
  engine::DaqLink& link = *on.engine.link;
  engine::UnitParamStore& parameters = *on.engine.parameters;
  int good = 0, bad = 0;
  QObject::connect(&on.engine, &engine::Engine::OnConfigOK, [&good] { ++good; });
  QObject::connect(&on.engine, &engine::Engine::OnConfigNOK, [&bad] { ++bad; });
  on.Send("C");
  on.Pass(0.1);
  // The reply to "C" is a line that starts with a dollar sign and names channels by their keys,
  // written as single characters.
  EXPECT_TRUE(on.lines.last().startsWith('$') && on.lines.last().contains(QChar(CH_ROLLER_M)));

  link.RecCtrl(CTRL_echo_cmd_enabled, 1);
  link.SendCommand(CMD_THR1, 40);
  link.SendCommand(CMD_KP, 2.5F);
  on.Pass(1);
  const int model = GetParam().first;
  // Models 1 and 3 take the throttle command from firmware 4 on, the other models with any
  // firmware listed here. Of the nine pairs only model 1 with firmware 2 fails this. A command
  // that did not reach the unit is expected to read back as -1 from the bench.
  const bool takesThrottle = (model != 1 && model != 3) || GetParam().second >= 4;
  EXPECT_NEAR(on.bench.LastValue(CMD_THR1), takesThrottle ? 40 : -1, 0.2);
  EXPECT_EQ(on.bench.LastValue(CMD_KP), model == 1 || model == 3 ? -1 : 2.5);
  // Reading index 0 looks at the value of the oldest entry, and reading index 1 takes the entry
  // out, which is what lets the loop end. Model 2 with firmware 5 must give two echoes, model 1
  // with firmware 4 one, and model 1 with firmware 2 none.
  int echoes = 0;
  while (link.ReadCmdBuffer(0) != -1) link.ReadCmdBuffer(1), ++echoes;
  EXPECT_EQ(echoes, (takesThrottle ? 1 : 0) + (model == 1 || model == 3 ? 0 : 1));  // and nothing was sent again

  // The rest applies to units that report commands. For the others the test ends here and passes
  // on the checks made so far.
  if (link.RecCtrl(CTRL_has_commands) == 0) return;
  on.Send("&");
  on.Pass(0.2);
  EXPECT_EQ(good, 1);
  EXPECT_EQ(bad, 0);
  EXPECT_EQ(parameters.ReadConfig(CFG_TEMP_VALUE, CMD_CONFIG_ID), 1);
  EXPECT_NEAR(parameters.ReadConfig(CFG_TEMP_VALUE, CMD_THR1), 40, 0.2);
  // What the unit sent has been checked among the temporary values. Ending the frame by hand must
  // carry it over, so the same 40 is then expected among the current values.
  parameters.SetConfig(CFG_END_OF_FRAME_OK, 0, 0);
  EXPECT_NEAR(parameters.ReadConfig(CFG_CURR_VALUE, CMD_THR1), 40, 0.2);
}

TEST_P(EveryModel, RecordsAPullByItself) {
  OnTheBench on(Options());
  ASSERT_TRUE(on.Connect());
  engine::DaqLink& link = *on.engine.link;
  // The limits are roller speeds that belong to 2500 and 5500 rpm of the engine in third gear.
  // With a ratio of 2 they would be 1250 and 2750.
  const double ratio = on.bench.model.Ratio(3);
  const auto start = static_cast<float>(2500 / ratio), end = static_cast<float>(5500 / ratio);
  link.RecCtrl(CTRL_roller_teeth, 60);
  link.RecCtrl(CTRL_ramp_rpm_mode, RAM_ROLLER);
  link.RecCtrl(CTRL_auto_rol_ini, start);
  link.RecCtrl(CTRL_auto_rol_end, end);
  link.RecCtrl(CTRL_AutomaticStart, 1);
  link.RecCtrl(CTRL_AutomaticStop, 1);
  link.RecCtrl(CTRL_stopmode, SM_STOP_LOWER);
  std::vector<int> states;
  // The handler plays the part of the program around the engine. It notes each state first and
  // acts on WM_START_PAUSE alone: there it creates the test and its channel and switches recording
  // on. Because the state is noted before CTRL_waiting is changed, the order in the list stays
  // right even if that change is reported at once.
  QObject::connect(&on.engine, &engine::Engine::OnRecModeChanged, [&] {
    states.push_back(static_cast<int>(link.RecCtrl(CTRL_waiting)));
    if (states.back() != WM_START_PAUSE) return;
    on.engine.AddTest(0);
    on.engine.AddCh(0, CH_ROLLER_M, 0);
    on.engine.Process(0, -1);
    // Recording begins at index 50 and leaves the samples before it free. That is why the first
    // recorded speed is looked up with Raw(50) further down.
    on.engine.Test(0)->posRecord = 50;
    link.RecCtrl(CTRL_datarec, 1);
    link.RecCtrl(CTRL_waiting, WM_RECORD);
  });
  on.Send("R");
  on.bench.driver.Pull();
  // Waits until the roller is a fifth faster than the start limit, for at most 40 steps of half a
  // second. Armed above the limit, the engine must go to WM_RED and wait for the speed to drop
  // first. Armed below it, the test would miss that state.
  for (int i = 0; i < 40 && on.Live(CH_ROLLER_M) < start * 1.2; ++i) on.Pass(0.5);
  link.RecCtrl(CTRL_waiting, WM_START);
  on.Pass(0.1);
  EXPECT_EQ(link.RecCtrl(CTRL_waiting), WM_RED);
  on.bench.driver.Pull();  // slows down first
  on.Pass(40);
  // The whole cycle in order: armed too fast, slowed below the limit, started on the way up,
  // recorded, coasted, ended. Comparing the complete list also catches a state that is reported
  // twice or left out.
  EXPECT_EQ(states, std::vector<int>({WM_START, WM_RED, WM_GREEN, WM_START_PAUSE, WM_RECORD, WM_COASTING, WM_END_NOW}));
  EXPECT_EQ(link.RecCtrl(CTRL_datarec), 0);
  ASSERT_EQ(on.engine.stored.size(), 1U);
  const engine::DynoTest& test = *on.engine.stored[0];
  const engine::ChannelSeries& speed = *test.ChannelOf(CH_ROLLER_M);
  EXPECT_NEAR(speed.Raw(50), start, start * 0.02);
  EXPECT_GT(speed.maximum, end);
  // With SM_STOP_LOWER recording runs on into the coast-down and ends halfway between the two
  // limits. In engine speed that is (2500 + 5500) / 2 = 4000 rpm in third gear.
  EXPECT_NEAR(speed.Raw(test.posRecord - 1), (start + end) / 2, start * 0.02);
}

// A whole run as the program drives it: recorded from the start of the pull into the coast-down.
void MeasuresTheTruePower(const virtualbench::Options& options, bool bothAxles) {
  OnTheBench on(options);
  ASSERT_TRUE(on.Connect());
  engine::Engine& engine = on.engine;
  engine::DaqLink& link = *engine.link;
  const virtualbench::Rollers& rollers = on.bench.model.rollers;
  link.RecCtrl(CTRL_roller_teeth, 60);
  link.RecCtrl(CTRL_aux_torque_mode, AT_ENGINE_SPEED);
  // Both inertia items get the value of the simulated rollers, since measured power can only agree
  // with the true one if the calculation assumes the same mass.
  for (const int item : {TD_Inertia1, TD_Inertia2}) engine.Live().Item(item, rollers.inertia);
  engine.Live().Item(TD_Diameter1, rollers.diameter * 1000);
  engine.Live().Item(TD_QVx_device, options.model);
  engine.Live().Item(TD_AWD_mode, bothAxles ? AWD_2_AWD : AWD_NO);
  engine.Live().Item(TD_transmission, bothAxles ? WD_AWD_MODE : WD_FRONT);
  if (bothAxles) link.SendCommand(CMD_DRIVE_MODE, WD_AWD_MODE);
  engine.Live().Item(TD_rollers_array, 0);
  on.Send("R");
  on.Pass(2);

  engine.AddTest(0);
  engine::DynoTest& test = *engine.stored[0];
  // The power is calculated on the stored test, so the settings made on the live one are copied to
  // it before anything is recorded.
  for (const int item : {TD_Inertia1, TD_Inertia2, TD_QVx_device, TD_AWD_mode, TD_transmission, TD_rollers_array}) {
    test.Item(item, engine.Live().Item(item));
  }
  // Matches posRecord below: the first 50 samples lie before the recording.
  test.Item(TD_PreCount, 50);
  for (const int key : {CH_ACCEL1, CH_ACCEL2, CH_ROLLER1, CH_ROLLER2, CH_ROLLER_M, CH_ENGINE, CH_POWER, CH_TORQUE,
                        CH_CALC_RPM, CH_TERMO1}) {
    engine.AddCh(0, key, test.header.testsize);
  }
  engine.Process(0, -1);
  test.posRecord = 50;
  link.RecCtrl(CTRL_waiting, WM_RECORD);
  link.RecCtrl(CTRL_datarec, 1);

  // Keeps the true state at the same index as the sample. It starts with 50 empty entries for the
  // samples before the recording and is then stretched to posRecord at every frame. A frame that
  // adds no sample adds no entry either, so the two cannot drift apart.
  std::vector<virtualbench::Truth> truth(50);
  QObject::connect(&engine, &engine::Engine::OnDataFrame, [&] { truth.resize(test.posRecord, on.bench.Now()); });
  on.bench.driver.Pull();
  on.Pass(17);
  link.RecCtrl(CTRL_datarec, 0);
  // 50 samples before the start and 17 seconds at 50 frames a second make 900.
  EXPECT_NEAR(test.posRecord, 900, 2);
  test.TestSize(test.posRecord);
  test.CalculatePower(HPC_ALL);

  // The calculation counts the slip of the tyres twice, in speed and in acceleration. Its filters smooth over half a
  // second, and so does this.
  const double known = test.header.slip * test.header.slip / on.bench.model.vehicle.slip;
  double highest = 0;
  std::vector<std::pair<double, double>> pull;  // true and measured power
  // The mean runs over 25 samples, 12 to each side, which is half a second. Starting at 62 = 50 +
  // 12 keeps the empty entries out of the first mean.
  for (size_t i = 62; i + 12 < truth.size(); ++i) {
    double sum = 0;
    for (size_t n = i - 12; n <= i + 12; ++n) sum += truth[n].wheelPower / 25;
    highest = std::max(highest, sum);
    const bool steadily = truth[i - 25].engineRpm > 2000 && truth[i + 25].engineRpm > truth[i].engineRpm + 100;
    if (steadily) pull.emplace_back(sum, test.ChannelOf(CH_POWER)->Raw(static_cast<int32_t>(i)) / known);
  }
  // Makes sure that a real pull took place, as the relative checks below would mean little at low
  // power.
  EXPECT_GT(highest, 15000);
  EXPECT_NEAR(test.ChannelOf(CH_POWER)->maximum / known, highest, highest * 0.02);
  EXPECT_GT(pull.size(), 200);
  // The band is two percent of the highest power, not of each value. With a peak of 50000 every
  // sample may be off by 1000, also where the power is still low.
  for (const auto& [real, measured] : pull) ASSERT_NEAR(measured, real, highest * 0.02);

  // The setting has decided, and no unit that counts intervals under the key of the second torque.
  const auto atPeak = [&](int key) {
    // Torque, speed and power are read at one and the same sample, the one with the highest power,
    // because their product only fits if they belong together.
    return test.ChannelOf(key)->Filtered(test.ChannelOf(CH_POWER)->positionOfMaximum);
  };
  EXPECT_TRUE(test.header.hasAuxTorqueOfEngine);
  // Power is torque times speed in radians per second, hence the factor of pi / 30. For example,
  // 100 N*m at 3000 rpm are about 31416 W.
  EXPECT_NEAR(atPeak(CH_AUX_TQ) * atPeak(CH_ENGINE) * std::numbers::pi / 30, atPeak(CH_POWER), highest * 0.001);
}

TEST_P(EveryModel, MeasuresTheTruePower) {
  MeasuresTheTruePower(Options(), false);
}

// The firmware is left at the default of the options. The same run as with one axle must come out
// at the power of both together.
TEST(BothAxles, GiveTheSumOfTheirPowers) {
  for (const int model : {DEVICE_QV5, DEVICE_QV6}) MeasuresTheTruePower({.model = model}, true);
}

TEST(Unit, HoldsASpeedWhileTheCellFeelsTheBrake) {
  OnTheBench on;
  ASSERT_TRUE(on.Connect());
  engine::DaqLink& link = *on.engine.link;
  engine::ChannelSeries& cell = *on.engine.Live().ChannelOf(CH_LCELL1);
  cell.rawOffset = 32767;
  // The 65536 steps of a 16-bit value span 5000, so one step is about 0.076.
  cell.rawScale = 5000.F / 65536;
  on.Send("R");
  link.SendCommand(CMD_PID_TARGET, 1200);
  link.SendCommand(CMD_MODE, 1);
  link.SendCommand(CMD_RELAYS, 5);
  on.bench.driver.Hold();
  on.Pass(20);
  EXPECT_NEAR(on.Live(CH_ROLLER_M), 1200, 5);
  EXPECT_EQ(on.Live(CH_PID_REF), 1200);
  EXPECT_GT(on.Live(CH_BRAKE1), 10);
  // The 5 that was sent for the relays comes back in the upper byte of the status word.
  EXPECT_EQ(link.RawValue(CH_STATUS_RELAYS), 0x0501);
  const virtualbench::DynoModel& model = on.bench.model;
  // The force of the brake becomes power through the speed: 1200 rpm are about 125.7 radians per
  // second. The slip then leads from the power at the roller to that at the wheel, which is what
  // the bench tells.
  const double power = on.Live(CH_LCELL1) * 1200 * std::numbers::pi / 30 * model.vehicle.slip;
  EXPECT_NEAR(power, on.bench.Now().wheelPower, on.bench.Now().wheelPower * 0.03);
}

TEST(Unit, TellsItsSettingsAndItsButtons) {
  OnTheBench on;
  ASSERT_TRUE(on.Connect());
  engine::DaqLink& link = *on.engine.link;
  QStringList replies;
  QObject::connect(&on.engine, &engine::Engine::OnExtConfig,
                   [&replies](int item, const QString& data) { replies += QString("%1 %2").arg(item).arg(data); });
  link.SendEthernetConfig(CFG_PORT, "31100");
  link.SetCanData(2, CAN_ID, 0x208);
  // Replies are checked by position, so they must come in the order of these enquiries. The
  // character '_' has the code 95, which is the number in front of the fourth reply.
  for (const int item : {int(CFG_MAC), int(CFG_PORT), int(CFG_SERIAL), int('_'), 98}) link.EnquiryConfigData(item);
  on.Pass(0.1);
  // Asserted, because the lines below index into the list and a missing reply would lead beyond
  // its end.
  ASSERT_EQ(replies.size(), 5);
  EXPECT_EQ(replies[0], "6 02-00-00-56-42-31");
  EXPECT_EQ(replies[1], "2 31100");
  EXPECT_TRUE(replies[2].startsWith("32 56-49-52"));
  EXPECT_EQ(replies[3], "95 250|250");
  EXPECT_EQ(replies[4], "98 C02 : 00000208|0001");

  on.bench.PressConsole(21776);
  on.bench.PressStart();
  on.Pass(0.1);
  // Index 0 has to be read first: it leaves the entry in place, while index 1 gives its command
  // and removes it.
  EXPECT_EQ(link.ReadCmdBuffer(0), 21776);
  EXPECT_EQ(link.ReadCmdBuffer(1), CMD_CONS_BUTTONS);
  EXPECT_EQ(on.lines.last(), "###");

  const DiscoveryPort alone;
  ASSERT_TRUE(on.bench.AnswerDiscovery());
  EXPECT_EQ(engine::Broadcast(on.engine, "127.0.0.1"), "127.0.0.1");
}

TEST_P(EveryModel, RecoversFromEveryKindOfNoise) {
  OnTheBench on(Options());
  ASSERT_TRUE(on.Connect());
  on.engine.link->RecCtrl(CTRL_roller_teeth, 60);
  // The drive outlasts the troubles, which take about 100 seconds together, so the vehicle is
  // still moving at the last comparison.
  on.bench.driver.Drive({{.seconds = 1000, .throttle = 0.5, .gear = 2}});
  on.Send("R");
  on.Pass(10);
  const struct {
    const char* name;
    virtualbench::Faults faults;
    double seconds;
  } troubles[] = {
      {"random bytes", {.babbles = true}, 60},
      {"changed bytes", {.damaged = 0.5}, 10},
      {"cut frames", {.cut = 0.5}, 10},
      {"wrong check bytes", {.wrongCheck = true}, 10},
  };
  // Each kind of noise acts alone and is then switched off. The 0.2 seconds after it are about ten
  // clean frames, within which the live values must be right again. The model is compared too,
  // since noise must not pass for another unit's identification.
  for (const auto& trouble : troubles) {
    SCOPED_TRACE(trouble.name);
    on.bench.faults = trouble.faults;
    on.Pass(trouble.seconds);
    on.bench.faults = {};
    on.Pass(0.2);
    const virtualbench::Truth truth = on.bench.Now();
    EXPECT_NEAR(on.Live(CH_ROLLER_M), truth.rollerRpm, truth.rollerRpm * 0.01);
    EXPECT_NEAR(on.Live(CH_ENGINE), truth.engineRpm, truth.engineRpm * 0.02);
    EXPECT_EQ(on.engine.link->RecCtrl(CTRL_qvx_device), GetParam().first);
  }
}

TEST(Trouble, RecordsEveryFrameOnce) {
  OnTheBench on;
  ASSERT_TRUE(on.Connect());
  on.Send("R");
  on.Pass(2);
  on.engine.AddTest(0);
  engine::DynoTest& test = *on.engine.stored[0];
  for (const int key : {CH_ROLLER_M, CH_SAMPLE_COUNT}) on.engine.AddCh(0, key, test.header.testsize);
  test.posRecord = 50;
  on.engine.link->RecCtrl(CTRL_waiting, WM_RECORD);
  on.engine.link->RecCtrl(CTRL_datarec, 1);
  // About one frame in ten is damaged and one in ten cut, over 60 seconds with 3000 frames in all.
  on.bench.faults = {.damaged = 0.1, .cut = 0.1};
  on.Pass(60);

  // A frame that stands in for a damaged one repeats its sample count, so the set holds fewer
  // numbers than there are samples. With 2950 samples and 2400 different counts there are 550
  // repeats, and the error counter must lie between 546 and 554.
  const int recorded = test.posRecord - 50;
  std::set<float> counts;
  for (int i = 50; i < test.posRecord; ++i) counts.insert(test.ChannelOf(CH_SAMPLE_COUNT)->Raw(i));
  EXPECT_GT(counts.size(), 2000U);
  // Of two damaged frames in a row the second may go by unnoticed.
  EXPECT_LE(recorded, 3000);
  EXPECT_GT(recorded, 2900);
  // Each damaged frame is replaced by the one before it, and counted. One in 256 has the right check byte by chance.
  EXPECT_NEAR(recorded - static_cast<int>(counts.size()), test.header.chk_errors, 4);
}

TEST(Trouble, SilenceIsReportedOnceAndEnds) {
  OnTheBench on;
  ASSERT_TRUE(on.Connect());
  on.Send("R");
  on.Pass(1);
  EXPECT_GT(on.Live(CH_ENGINE), 800);
  on.bench.faults.silent = true;
  on.Pass(5);
  EXPECT_EQ(on.disconnections, 1);
  EXPECT_EQ(on.Live(CH_TERMO1), 0);
  // Nobody connects again here. The unit merely resumes sending, and the engine must count a
  // second connection by itself.
  on.bench.faults.silent = false;
  on.Pass(0.1);
  EXPECT_EQ(on.connections, 2);
  EXPECT_GT(on.Live(CH_ENGINE), 800);
}

TEST(Trouble, APeerThatHangsUpInMidFrameCanBeReachedAgain) {
  OnTheBench on;
  ASSERT_TRUE(on.Connect());
  on.Send("R");
  on.Pass(1);
  on.bench.CloseInMidFrame();
  on.Pass(0.5);
  // The transport notices the hang-up at once and refuses to write. The engine's report of the
  // lost connection is looked at two seconds later and must have come exactly once.
  EXPECT_EQ(on.engine.transport->Connected(), 0);
  EXPECT_EQ(on.engine.transport->Write("R", 1), -1);
  on.Pass(2);
  EXPECT_EQ(on.disconnections, 1);

  ASSERT_TRUE(on.Connect());
  on.Send("R");
  on.Pass(0.2);
  EXPECT_EQ(on.connections, 2);
  EXPECT_GT(on.Live(CH_ENGINE), 800);
}

TEST(Trouble, AnAdapterMayBePulledOut) {
  OnTheBench on;
  const QTemporaryDir folder;
  // The variable ties port number 3 to the path of the simulated adapter, so PortOpen(3) reaches
  // it. It is still set after the adapter is plugged in again, and the same number then works once
  // more.
  qputenv("TORVANE_PORTS", "3=" + on.bench.OpenSerial(folder.filePath("unit")).toLocal8Bit());
  ASSERT_EQ(on.engine.transport->PortOpen(3), 1);
  on.Send("S");
  on.Pass(0.2);
  on.Send("R");
  on.Pass(1);
  EXPECT_EQ(on.engine.link->RecCtrl(CTRL_qvx_device), DEVICE_QV6);
  EXPECT_GT(on.Live(CH_ENGINE), 800);

  on.bench.Unplug();
  on.Pass(3);
  EXPECT_EQ(on.disconnections, 1);
  // Writing to the adapter that is gone must leave the transport closed, and opening the port must
  // fail until it is plugged in.
  on.Send("R");
  EXPECT_EQ(on.engine.transport->Connected(), 0);
  EXPECT_EQ(on.engine.transport->PortOpen(3), 0);

  on.bench.Plug();
  EXPECT_EQ(on.engine.transport->PortOpen(3), 1);
  on.Pass(0.2);
  EXPECT_EQ(on.connections, 2);
  // The environment belongs to the whole process, so later tests would otherwise still find this
  // port.
  qunsetenv("TORVANE_PORTS");
}

}  // namespace
