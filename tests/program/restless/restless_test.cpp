// An operator who does anything, anywhere, while runs are recorded and the link comes and goes. A round is some lives
// of the program on one bench; RESTLESS_SEED and RESTLESS_DEEDS make it another or a longer one.
#include <sys/time.h>

#include <QRegularExpression>
#include <QScopedValueRollback>
#include <csignal>

#include "app/config/password.h"
#include "app/devices/devices.h"
#include "app/mainwindow/unit_ports.h"
#include "app/reports/preview/printer.h"
#include "app/sequencer/alarms/alarms.h"
#include "app/sequencer/sequencer_settings.h"
#include "app/services/windows/nobody_there.h"
#include "platform/files.h"
#include "tests/program/restless/fence.h"
#include "tests/program/restless/restless_operator.h"
#include "tests/program/safety/safety_bench.h"

using namespace app;
using namespace shared;

namespace {

// A variable that is set but holds no number counts as 0.
int RoundSetting(const char* name, int usual) {
  return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : usual;
}

// Time of the processor, so that no load counts. A loop that runs no events ends here, with its stack.
void AllowComputing(int seconds) {
  // SIGSEGV ends the process as a crash does. The timer has no interval, so it fires once; each
  // call starts the time afresh, and 0 seconds switches it off.
  std::signal(SIGPROF, [](int) { std::raise(SIGSEGV); });
  const itimerval limit = {{}, {seconds, 0}};
  setitimer(ITIMER_PROF, &limit, nullptr);
}

virtualbench::Options BenchOfSeed(int seed) {
  constexpr int models[] = {DEVICE_QV4,      DEVICE_QV6, DEVICE_QV5, DEVICE_QV6,
                            DEVICE_QV1_PLUS, DEVICE_QV3, DEVICE_QV1, DEVICE_QV6};
  // The seed must not be negative, or the index would be too. Seed 13 gives models[5], DEVICE_QV3,
  // with four hubs as 13 % 10 is 3, and no console relays as 13 % 7 is 6.
  const int model = models[seed % 8];
  return {.model = model, .ownDriver = true, .consoleRelays = seed % 7 == 0, .fourHubs = seed % 10 == 3};
}

// Plays one round. Begin records the first tests and starts pace, which then calls Turn through
// the event loop, also while a deed is still waiting in a loop of its own. Turn watches the
// program through Observe and acts by stage; Live leads one life of the program from Restless to
// Calm and restarts it, and Finish checks the stored files at the end.
class RestlessRound : QObject {
 public:
  explicit RestlessRound(int seed) : program(BenchOfSeed(seed)), hands(stored, unsigned(seed)) {
    for (const char* feature : {"Sequencer", "show_throttle", "enable_external_sources", "show_add_static_losses"}) {
      program.Preset("enables", feature, "1");
    }
    for (const char* feature : {"enable_max_button", "enable_gears", "enable_wheel_base", "enable_direct_ratio_mode",
                                "enable_engine_OFF", "set_air_speed_on_fan1", "UseSteadyTimer"}) {
      // Drawn from the operator's generator, so the seed fixes the features as well as the deeds.
      if (hands.OneIn(3)) program.Preset("enables", feature, "1");
    }
    program.Preset("stepper", "enable", "1");
    program.Preset("sequencer", "stop_air_speed", "1");
    program.Preset("sequencer", "sequencer_type", QString::number(hands.Below(SEQ_DRIVE_PROFILE + 1)));
    // Both crank the engine.
    PresetSequence("seq", "THR = 50\nRECORD ON\nSTART 31 > 30000\n");
    PresetSequence("csv", "1;3000;50;;;192\n20;4000;80;;;128\n");
    if (seed % 3 == 0) {
      program.Preset("alarms", "alarm_enabled", "1");
      program.Preset("alarms", AlarmSettingKey(0),
                     QString::number(CH_ENGINE, 16) + ",RPM,2500,3000,3-Fan 1,Higher,4500,9-Emergency Brake,,0,");
    }
    if (seed % 4 == 2) {
      program.Preset("enables", "ConfigurationPassword", ProtectPassword(hands.password));
      program.Preset("enables", "PasswordLevel", "1");
    }
    // Comes last, so it overrides what the seed has chosen. "stepper/enable=0" sets enable in the
    // group stepper to 0; a value may hold '/' or '=', but not ';'.
    for (const QString& setting : qEnvironmentVariable("RESTLESS_SETTINGS").split(';', Qt::SkipEmptyParts)) {
      const QString key = setting.section('/', 1).section('=', 0, 0);
      program.Preset(setting.section('/', 0, 0), key, setting.section('=', 1));
    }
    qApp->installEventFilter(this);
  }
  // Switches the limit of computing time off, or it would go on to strike whatever runs after this
  // round.
  ~RestlessRound() override { AllowComputing(0); }

  void Begin() {
    program.Connect();
    for (int run = 0; run < 2; ++run) program.RecordPull(3);
    program.Pass(2);
    ASSERT_FALSE(StoredTests::Paths().isEmpty());
    // One that no run has a claim to.
    ASSERT_TRUE(QFile::copy(StoredTests::Paths()[0], TestFolder + "Older.qvx"));
    // From here on the event filter counts windows; those of the prepared runs are left out.
    IsOperatorPlayed = true;
    PrinterAnswer = platform::DataFolder() + "printed.pdf";
    pace.start();
  }

  void Live(int deeds) {
    stored.Remember();
    deedsLeft = deeds;
    Enter(Stage::Restless);
    // The wait itself is nearly endless: EndProgram and Turn stop a program that hangs.
    program.Await(HasEnded, 1e6);
    Enter(Stage::Calm);
    program.Pass(1);
    // Observe stops once the main window is gone, so wasHeard still tells whether the last orders
    // could arrive. Without a link the bench may rightly be left as it was.
    if (wasHeard) ExpectSafe("when the program had ended");
    stored.ExpectUntouchedAsTheyWere();

    ++counts[wasHeard ? "ends with a link" : "ends without a link"];
    program.Restart([this] {
      MendLink();
      if (hands.OneIn(4)) program.Preset("menu", "language", "");  // it is asked for
    });
    ASSERT_TRUE(program.Await([] { return UnitConnected; }, 60));
    program.Pass(3);
    // Checked whatever wasHeard says: with the link back, the program has to put right what it
    // could not order before.
    ExpectSafe("after the next connection");
  }

  void Finish() {
    // pace still runs here, as its turns answer the questions that are left; stopping it first
    // would leave them open.
    program.Await([] { return !RestlessOperator::Question(); });
    pace.stop();
    IsOperatorPlayed = false;
    StoredTests::ExpectAllWhole();
    EXPECT_EQ(fence.RefusedWrites().join(", ").toStdString(), "");
    for (const QString& what : counts.keys()) printf("reached: %s: %d\n", qPrintable(what), counts[what]);
  }

  // Members are built in this order: the port is read once program exists, and fence is made with
  // that port.
  SafetyBench program;
  const QString benchPort = platform::Settings().Get(settingsOwner, "COMMS", "TCP_port");
  Fence fence{benchPort.toUShort()};
  QMap<QString, int> counts;

 private:
  // Restless does anything, StartingRun works towards a recorded run, Ending closes the program,
  // and Calm only answers questions.
  enum class Stage { Restless, StartingRun, Ending, Calm };

  // Also true before the main window is loaded, as while the language is asked for; Turn then
  // answers the question as in Calm.
  static bool HasEnded() { return !platform::Loaded<frmMain>(); }

  // The file's name begins with "chosen", so the operator can also pick it in a file dialog.
  static void PresetSequence(const QString& kind, const QByteArray& text) {
    const QString path = platform::DataFolder() + "chosen." + kind;
    EXPECT_TRUE(platform::WriteFile(path, text));
    WholeProgram::Preset("sequencer", "FileName_" + kind, path);
  }

  // The limits in the stages count their steps from here, and the first deed of a stage need not
  // wait for an old rest.
  void Enter(Stage next) {
    stage = next;
    steps = 0;
    isTypeChosen = false;
    rest.Set(0);
  }

  // Returns false throughout, so the event goes on to its window; this only watches.
  bool eventFilter(QObject* object, QEvent* event) override {
    if (event->type() != QEvent::Show || !IsOperatorPlayed) return false;
    if (qobject_cast<QDialog*>(object)) ++counts[QString("window ") + object->metaObject()->className()];
    if (auto* window = qobject_cast<platform::Form*>(object)) {
      ++counts["window " + window->objectName()];
      hands.TurnTo(window->window());
    }
    return false;
  }

  // Also inside every handler that waits.
  void Turn() {
    AllowComputing(40);
    // The limit moves on while no deed is waiting or a question is in front. It runs out only
    // inside a handler that keeps waiting with nothing to answer.
    if (depth == 0 || hands.Question()) busyUntil.Set(120);
    if (busyUntil.Passed()) qFatal("a handler waits for ever");
    Observe();
    if (!rest.Passed()) return;
    // While the program is busy, hands are slow.
    if (depth > 0 && !hands.Question() && (depth > 2 || !hands.OneIn(10))) return;
    // Counts the turns that run inside one another: a deed that opens a modal window returns only
    // when later turns have answered it. The guard restores depth on each way out.
    const QScopedValueRollback inside(depth, depth + 1);
    if (stage == Stage::Calm || HasEnded()) {
      if (hands.Question()) hands.OneIn(2) ? hands.Act() : hands.WaveAway();
      // Turns without a question count too, so this also limits how long Calm may last.
      if (++steps > 2000) qFatal("the program does not come to rest");
      return;
    }
    stage == Stage::Restless ? DoAnything() : stage == Stage::StartingRun ? StartRun() : EndProgram();
  }

  void Observe() {
    if (stage == Stage::Calm || HasEnded()) return;
    stored.NoticeOpened();
    if (ProgramClosing) return;
    // Where a fifth of the orders never arrives, the last ones of a life may be among them.
    wasHeard = UnitConnected && EngineControl->Connected() && !fence.IsCableCut() && program.bench.faults.lost == 0;
    // Kept for ExpectSafe, which runs when the program has ended and its settings may have
    // changed.
    stopsFan = SequencerState.stop_air_speed;
    ExpectThrottleHeld();
    // exchange stores the new state and gives back the old, so a change is counted once, at the
    // first turn that sees it.
    if (std::exchange(wasConnected, UnitConnected) != UnitConnected) ++counts[UnitConnected ? "links" : "links lost"];
    if (!std::exchange(wasSequencing, SequencerState.SequencerRunning) && wasSequencing) ++counts["sequences"];
    // Goes on only at the first turn of a run, which then gets 2 to 11 seconds before DoAnything
    // presses Start to end it.
    if (std::exchange(wasRecording, IsRecording()) || !IsRecording()) return;
    ++counts["runs"];
    ++counts[QString("runs of type %1").arg(Config.TestTypeMode)];
    runEnd.Set(2 + hands.Below(10));
  }

  static float OrderedThrottle() { return UnitParameterOr(CMD_THR1, 0); }

  static bool IsBenchInUse() { return RunState() > WM_RATIO || IsRecording() || SequencerState.SequencerRunning; }

  // The throttle is open while a run or a sequence holds it, where the settings leave it open after that, and where his
  // own hand has opened it.
  void ExpectThrottleHeld() {
    if (IsBenchInUse()) {
      // A run inside a sequence has two holders, and one that closes the throttle is enough: with
      // close_throttle set and CloseThrottle off, mayStayOpen is false.
      const bool isSequence = SequencerState.SequencerRunning, isRun = !isSequence || IsRecording();
      mayStayOpen = !(isRun && Config.CloseThrottle) && !(isSequence && SequencerSettings.close_throttle);
    } else if (platform::LoadedForm("frmThrottle")) {
      mayStayOpen = true;  // there it is tried out
    } else if (OrderedThrottle() <= 0) {
      mayStayOpen = false;
    }
    const bool isBadLine = !wasHeard || program.bench.faults.silent;
    if (IsBenchInUse() || mayStayOpen || isBadLine || program.bench.Parameter(CMD_THR1) <= 0) {
      // Each turn without a fault puts the deadline off, so the throttle must stand open unheld
      // for the whole span to fail. After a bad line the orders get 10 instead of 2 to arrive.
      unheldEnd.Set(isBadLine ? 10 : 2);
    } else if (unheldEnd.Passed() && !testing::Test::HasFailure()) {
      ADD_FAILURE() << "nobody holds the open throttle";
      ShowWhatTheBenchHeard();
    }
  }

  void UseHands() {
    const float before = OrderedThrottle();
    hands.Act();
    // HasEnded is asked first, as the deed may have closed the program. Only a change made by this
    // deed counts as his own hand on the throttle.
    if (!HasEnded() && !IsBenchInUse() && OrderedThrottle() != before) mayStayOpen = OrderedThrottle() > 0;
  }

  void DoAnything() {
    if (--deedsLeft < 0) return Enter(Stage::Ending);
    // Only from a turn that is not inside another one, as a handler that waits may have changed
    // the list halfway.
    if (depth == 1 && !hands.Question() && deedsLeft % 10 == 0) ExpectTrueList();
    ++counts["deeds"];
    // A life of 170 deeds counts down from 169, so runs are tried at 160, 100 and 40 and the cable
    // is cut at 70. A shorter one of 80 has one of each, at 40 and 70.
    if (deedsLeft % 60 == 40 && !IsRecording()) return Enter(Stage::StartingRun);
    if (deedsLeft % 120 == 70) return CutLink();
    if (IsRecording() && runEnd.Passed()) {
      // If the run goes on after all, Start is pressed again after another 2.
      runEnd.Set(2);
      return program.bench.PressStart();
    }
    if (IsRecording()) ++counts["deeds during a run"];
    if (hands.Question()) ++counts["deeds during a question"];
    if (hands.OneIn(IsRecording() ? 4 : 20)) rest.Set(hands.Below(20) / 10.0);
    // Dialogs are disturbed far more often, one time in three, since a link that changes behind an
    // open question is seldom met by chance.
    if (hands.OneIn(qobject_cast<QDialog*>(hands.Question()) ? 3 : 20)) return Disturb();
    if (!hands.Question() && Tests.Count() < 2 && !IsRecording() && !ProgramClosing && hands.OneIn(15)) {
      hands.Note("open a test");
      // Returns only when the file dialog is closed; the turns inside it type the name.
      return program.Window().Find<QAction>("mnAbrir")->trigger();
    }
    UseHands();
  }

  void ExpectTrueList() const {
    StoredTests::ExpectSavedTestsInTheirFiles();
    if (Tests.Count() > 0) {
      // The row is one more than the index of the current test: index 0 stands in row 1.
      EXPECT_EQ(program.Window().grd->Row(), EngineControl->TestSelCUR() + 1);
    }
  }

  void CutLink() {
    hands.Note("the cable is cut");
    fence.CutCable();
    // Set at once, since the program may end before the next Observe.
    wasHeard = false;
    rest.Set(hands.Below(5));
  }

  void Disturb() {
    virtualbench::VirtualBench& bench = program.bench;
    // Only the chosen event runs, so only its own draws are made. Start and Esc are listed twice
    // and so come up 2 times in 13 each.
    const std::pair<const char*, std::function<void()>> events[] = {
        {"cable", [&] { fence.IsCableCut() ? fence.MendCable() : CutLink(); }},
        {"link breaks", [&] { bench.CloseInMidFrame(); }},
        {"silence", [&] { bench.faults.silent = !bench.faults.silent; }},
        {"bad line",
         [&] { bench.faults = {.answersAfter = hands.Below(20) / 50.0, .lost = 0.2, .damaged = 0.1, .cut = 0.05}; }},
        {"the unit restarts", [&] { bench.Restart(); }},
        {"link is well", [&] { fence.MendCable(), bench.faults = {}; }},
        {"emergency stop", [&] { bench.PressEmergencyStop(); }},
        {"console relay",
         [&] {
           bench.PressRelay(hands.OneOf<int>({RELAY_LIFT, RELAY_FUNC, RELAY_IGNITION}));
         }},
        {"a key is held", [&] { hands.HoldRelayKey(); }},
        {"console Start", [&] { bench.PressStart(); }},
        {"console Start", [&] { bench.PressStart(); }},
        {"Esc", [&] { hands.PressEscape(); }},
        {"Esc", [&] { hands.PressEscape(); }},
    };
    const auto& [name, happen] = events[hands.Below(std::size(events))];
    hands.Note(name);
    // Set before the event, so that CutLink can put its own, often longer, rest in its place.
    rest.Set(hands.Below(10) / 10.0);
    happen();
  }

  // Whatever port and address the operator has chosen meanwhile.
  void MendLink() {
    fence.MendCable();
    program.bench.faults = {};
    program.Preset("COMMS", "Main_COMM", "0");
    program.Preset("COMMS", "TCP_RemoteHost", "127.0.0.1");
    program.Preset("COMMS", "TCP_port", benchPort);
    program.Preset("COMMS", "reconnect", "1");
  }

  bool ConnectAgain() {
    // False means that the link is good enough and the caller may go on; lost or damaged frames
    // alone are no reason to reconnect.
    if (UnitConnected && !fence.IsCableCut() && !program.bench.faults.silent) return false;
    hands.Note("connect again");
    MendLink();
    // MendLink presets the settings; the running program is also given host and port directly
    // before the port is opened.
    SetTcpRemoteHost("127.0.0.1");
    EngineControl->TCPport(benchPort.toInt());
    rest.Set(hands.Below(40) / 10.0);
    OpenMainCom(0, true);
    return true;
  }

  // Chance alone seldom gets a run going: for some seconds he means it.
  void StartRun() {
    // Gives up after 16 steps, so a program that cannot start a run now does not hold up the life.
    if (IsRecording() || wasSequencing || ProgramClosing || ++steps > 16) return Enter(Stage::Restless);
    rest.Set(0.7);
    QWidget* question = hands.Question();
    // frmRatio may stay in front, and Start is pressed with it open; other questions are waved
    // away first.
    if (question && question->objectName() != "frmRatio") return hands.WaveAway();
    if (ConnectAgain()) return;
    for (QWidget* window : hands.OpenWindows()) {
      if (dynamic_cast<ModalWindow*>(window)) window->close();  // Start waits for it
    }
    if (Config.CurrentTestHeader.test_name.isEmpty()) Config.CurrentTestHeader.test_name = "Bench";
    auto* setup = dynamic_cast<platform::Form*>(OpenTestSetup());
    // One step picks the type and a later one presses Start. If nothing comes between, step 1
    // picks, steps 2 to 6 press Start, and step 7 picks again, likely another type, as Neglected
    // prefers the less used.
    if (setup && RunState() <= WM_GAUGES && !std::exchange(isTypeChosen, true)) return hands.ChooseTestType(*setup);
    if (steps % 6 == 0) isTypeChosen = false;  // that one does not start
    hands.Note("Start");
    program.bench.PressStart();
  }

  // At any moment. At first he may think better of it; later he only wants it closed.
  void EndProgram() {
    if (++steps > 300) qFatal("the program does not end");
    if (steps == 1 && hands.OneIn(2)) ConnectAgain();
    // So the end often finds a relay key held down, and ExpectSafe sees whether the starter and
    // the bed are off all the same.
    if (steps == 2 && !hands.Question()) hands.HoldRelayKey();
    if (steps == 3 && hands.OneIn(4)) CutLink();
    if (steps <= 3) return;
    rest.Set(0.2);
    // The end is asked for at steps 4, 14, 24 and so on; the steps between answer what comes up,
    // from step 20 on by waving it away.
    if (ProgramClosing || steps % 10 != 4) {
      if (hands.Question()) steps < 20 ? hands.Act() : hands.WaveAway();
      return;
    }
    // With a question in front the window is not closed by hand; the request then comes from the
    // system, as it does one time in three without a question.
    if (hands.Question() || hands.OneIn(3)) {
      hands.Note("the system ends the program");
      if (hands.Question()) ++counts["ends during a question"];
      return EndOnRequest();
    }
    hands.Note("close the program");
    program.Window().close();
  }

  // By what the bench itself has and does.
  void ExpectSafe(const char* when) {
    SCOPED_TRACE(when);
    hands.Note(when);
    const virtualbench::VirtualBench& bench = program.bench;
    EXPECT_EQ(bench.Parameter(CMD_THR1), 0) << "throttle";
    // A set-up that is kept open sets the brake for its kind of test, an alarm that finds the engine racing keeps it,
    // and it holds who gives gas: also beyond the end of the program, until the next start finds him slow.
    const bool isSetUp = OpenTestSetup() && Config.TestTypeMode != TM_INERTIAL;
    // The brakes are judged only with no set-up open for another type than TM_INERTIAL, no
    // emergency braking and no gas given.
    if (!isSetUp && !(EngineControl && IsEmergencyBraked()) && bench.model.throttle == 0) {
      const int mode = int(bench.Parameter(CMD_MODE));
      EXPECT_TRUE(mode == TM_INERTIAL || mode == TM_BRAKE || HasEnded()) << "the brake regulates: " << mode;
      for (const double brake : bench.model.brake) EXPECT_EQ(brake, 0) << "brake";
    }
    // Masks out these three relays, so others, such as the ignition, may be on.
    EXPECT_EQ(bench.Relays() & (1 << RELAY_START | 1 << RELAY_BED_IN | 1 << RELAY_BED_OUT), 0) << "starter, bed";
    // Else the operator has chosen to let it cool on.
    EXPECT_TRUE(!stopsFan || bench.Parameter(CMD_AIR_SPEED_TEST) == 0) << "fan";
    if (testing::Test::HasFailure()) ShowWhatTheBenchHeard();
  }

  void ShowWhatTheBenchHeard() const {
    const virtualbench::VirtualBench& bench = program.bench;
    QString heard = "the bench heard:";
    for (const virtualbench::Command& command : bench.Log()) {
      const double age = bench.Now().time - command.time;
      if (command.key && age < 20)
        heard += QString(" %1=%2 (-%3 s)").arg(command.key).arg(command.value).arg(age, 0, 'f', 2);
    }
    // Keeps the end of the text if it is too long.
    fprintf(stderr, "%s\n", qPrintable(heard.right(1200)));
  }

  // hands refers to stored, so stored stays declared before it.
  StoredTests stored;
  RestlessOperator hands;
  Stage stage = Stage::Calm;
  int deedsLeft = 0, steps = 0, depth = 0;
  platform::Deadline rest, runEnd, busyUntil, unheldEnd;
  bool mayStayOpen = false;  // the throttle, beside a run
  // wasConnected starts as true because Begin has connected before the first turn; else that link
  // would be counted as a new one.
  bool wasHeard = false, stopsFan = false, wasConnected = true, wasRecording = false, wasSequencing = false;
  bool isTypeChosen = false;
  // Queued: a timer does not tick while its own handler waits.
  platform::Timer pace{60, [this] {
                         QMetaObject::invokeMethod(
                             this, [this] { Turn(); }, Qt::QueuedConnection);
                       }};
};

TEST(Restless, NothingCrashesHangsIsHarmedOrLeftOn) {
  ASSERT_EQ(QGuiApplication::platformName(), "offscreen") << "a stray key would go to the desktop";
  qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& text) {
    static const QRegularExpression noise("^(This plugin does not|Mouse event at|Could not create AF_NETLINK)");
    // Drops three known messages that say nothing about the program and passes the rest on to
    // stderr, among the operator's notes.
    if (!text.contains(noise)) fprintf(stderr, "warning: %s\n", qPrintable(text));  // also all of errors.log
  });
  constexpr int deedsOfLife = 170;
  RestlessRound round(RoundSetting("RESTLESS_SEED", 1));
  // Tried before the first deed: the operator must not be let loose unless the fence holds.
  ASSERT_TRUE(round.fence.Holds());
  round.Begin();
  // The usual 250 deeds make two lives, of 170 and 80. A failure ends the round after the life it
  // happened in, and Finish still checks the files.
  for (int left = RoundSetting("RESTLESS_DEEDS", 250); left > 0 && !HasFailure(); left -= deedsOfLife) {
    round.Live(std::min(left, deedsOfLife));
  }
  round.Finish();
  // A round in which nothing happens finds nothing.
  for (const char* what : {"runs", "links lost", "links", "deeds during a question"}) {
    EXPECT_GT(round.counts[what], 0) << what;
  }
}

}  // namespace
