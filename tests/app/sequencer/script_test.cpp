/*
 * Runs short scripts on a bench that exists only on paper and compares what they told it to do.
 * PaperBench has its own clock: Run adds the time that the interpreter asks for, and the channels
 * follow from that clock, so an hour of script takes no real hour. The later tests check which
 * lines are refused on reading, and that a program comes back from the editor's table as it was.
 */
#include <gmock/gmock.h>

#include <map>

#include "app/sequencer/script/interpreter.h"
#include "app/services/services.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

using namespace app;
using namespace shared;

namespace {

// Writes down what a script does. The engine gains 1000 rpm in every second, and the vehicle 10 m.
struct PaperBench : ScriptBench {
  double now = 0;
  QStringList done;
  // Kept apart from the list of deeds, so a line that only sets a control leaves nothing in that
  // list. An item not set before reads as 0.
  std::map<int, float> controls;
  QString error;
  int calls = 0;

  double Now() override { return now; }
  void Send(int key, float value) override { done << QString("%1=%2").arg(key).arg(double(value)); }
  void Brakes(float percent) override { done << QString("brakes%1").arg(double(percent)); }
  float Control(int item) override { return controls[item]; }
  void Control(int item, float value) override { controls[item] = value; }
  float Channel(int key) override {
    // No value in the first second. A comparison with a missing value does not hold, so SKIP_IF 3D
    // < 100 skips nothing then, and START 3D < 100 keeps the starter released until the 50
    // arrives.
    if (key == CH_BRAKE1) return now > 1 ? 50 : float(missingNumber);
    return float(now) * (key == CH_ENGINE ? 1000.F : key == CH_ODOMETER_M ? 10.F : 0.F);
  }
  void Mode(std::optional<int> type) override { done << QString("mode%1").arg(type.value_or(-1)); }
  void Ratio(float ratio) override { done << QString("ratio%1").arg(double(ratio)); }
  void Gears(const QString& list) override { done << list; }
  // MAX_RPM sends its value plus this threshold, so 5000 goes out as 5100. In later lines the name
  // MAX_RPM still stands for 5000.
  float RpmThreshold() override { return 100; }
  void Relay(int relay, bool on) override { done << QString("rel%1%2").arg(relay).arg(on ? '+' : '-'); }
  void Starter(bool on) override { done << (on ? "crank" : "release"); }
  // The comma notes the argument first and then returns whether it is anything but OFF.
  bool Record(const QString& argument) override { return done << argument, argument != "OFF"; }
  void ShowFile(const QString& name) override { done << name; }
  void AskBarcode() override { done << "scan"; }
  // The code arrives after a second, so a script has to wait for it.
  bool TakeBarcode() override { return now > 1; }

  // "|" ends a line.
  std::string Run(QByteArray text, int mostCalls = 100'000) {
    using Next = ScriptInterpreter::Next;
    ScriptInterpreter script(ReadScriptProgram(text.replace('|', "\r\n")), *this);
    Next next = script.ExecuteSequenceLine();
    // The limit on calls ends a script that would go on for ever. The first call above is not
    // counted.
    for (; next.what != Next::End && ++calls < mostCalls;) {
      // The clock must move before the next call, since the channels that it reads depend on it.
      now += next.milliseconds / 1000.0;
      next = next.what == Next::Step ? script.ExecuteSequenceLine() : script.ScriptWaitTick();
    }
    error = next.error;
    return done.join(' ').toStdString();
  }
};

TEST(Script, DoesWhatItsLinesSay) {
  // Sums are worked out from the right: 10 - 2 - 3 is 10 - (2 - 3) = 11, and 2 * 3 + 4 is 2 * (3 +
  // 4) = 14. Scripts in use rely on the result, so the order must stay. Names are the same in
  // small and capital letters.
  const std::pair<const char*, const char*> scripts[] = {
      {"THR = 10 - 2 - 3|THR = 2 * 3 + 4|THR = -5|THR = 3 * -2|THR = 1 / 0", "212=11 212=14 212=-5 212=-6 212=1000"},
      {"$X = 5|$x = 7|thr = $X*2 ; twice|BRAKE $none // none", "212=10 brakes0"},
      {"MAX_RPM = 5000|REF = MAX_RPM|THR = MAX_RPM + 10|DO_NOT_HOLD|DO_NOT_HOLD = OFF",
       "200=5100 210=5000 212=10 200=0"},
      {"RELAY (7) = ON|REL2 OFF|RELAY3 = 1|THR  = 40%|MODE = steady|MODE = x", "rel7+ rel2- rel3+ 212=40 mode1 mode-1"},
      {"$A = 1|RELAY (7) ON|RELAY 6 $A|REL5 = 1 - $A|RELAY (04) = off", "rel7+ rel6+ rel5- rel4-"},
      {"RELAY7(FAN) = ON|RELAY7(FAN) ON|RELAY [6] = ON|RELAY [6] ON|RELAY 5 FAN2 = ON",
       "rel7+ rel7+ rel6+ rel6+ rel5+"},
      {"REL7 =|REL6 = YES|RELAY (5)|RELAY (4) = ONN|RELAY 1", "rel7- rel6- rel5- rel4- rel1-"},
      {"MIN_RPM = 5|MAX_RPM = 300|MODE = S|REF = 300", "199=5 200=400 mode1 210=300"},
      {"GEAR_LIST = 3.2-2.1|SET_GEARS 4-3|RATIO = 1.25", "3.2-2.1 4-3 ratio1.25"},
      {"start:|release:|start2: THR = 50| RECORD ON|\tTHR = 5|START_PARAMS", "212=5"},
      {"GOTO 3|THR = 1|THR = 2|GOTO end|THR = 3|End:|THR = 4", "212=2 212=4"},
      {"GOTO 2|THR = 1|2:|THR = 2", "212=2"},
      {"LOOP 2|KP 1|REPEAT 2 =|TI 2|END_LOOP|ENDLOOP|LOOP 0|TD 3|ENDLOOP", "208=1 201=2 201=2 208=1 201=2 201=2 196=3"},
      {"SKIP_IF 31 < 5000|THR = 1|SKIP_IF = 31 = 7|THR = 2", "212=2"},
      {"START 0x31 > 250|THR = 1", "crank crank crank release 212=1"},
      {"TIME 1|START 31> 250", "release"},
      {"SKIP_IF 3D < 100|THR = 1|TIME 0.85|START 3D < 100|THR = 2", "212=1 release release release 212=2"},
      {"record = on|SCAN_BARCODE|SHOW_FILE a.png|RECORD OFF", "ON scan a.png OFF"},
  };
  for (const auto& [text, expected] : scripts) EXPECT_EQ(PaperBench().Run(text), expected) << text;
}

// The editor's table has a column for the command and one for its value.
TEST(Script, DoesTheSameWithAndWithoutAnEqualsSign) {
  const std::pair<const char*, const char*> lines[] = {
      {"RELAY (7)", "ON"}, {"RELAY 6", "ON"},  {"RELAY(5)", "1"},       {"REL4", "OFF"},        {"RELAY ( 03 )", "on"},
      {"THR", "40%"},      {"REF", "3000"},    {"RAMP", "-500"},        {"BRAKE", "20"},        {"MODE", "S"},
      {"KP", "0.5"},       {"RATIO", "3.05"},  {"MIN_RPM", "2000"},     {"MAX_RPM", "5000"},    {"TIME", "1.5"},
      {"$X", "5"},         {"LOOP", "2"},      {"GEAR_LIST", "3-2"},    {"DO_NOT_HOLD", "OFF"}, {"RECORD", "ON"},
      {"AUTO_STOP", "ON"}, {"STOP_MODE", "H"}, {"RAMP_TRANS_TIME", "3"}};
  for (const auto& [command, value] : lines) {
    PaperBench with, without;
    // The added line makes the value of $X visible, which a plain assignment would not show.
    with.Run(QByteArray(command) + " = " + value + "|THR = $X");
    without.Run(WriteScriptProgram({{command, value, {}, {}}}, false) + "THR = $X");
    EXPECT_EQ(with.done, without.done) << command;
    EXPECT_EQ(with.controls, without.controls) << command;
    EXPECT_EQ(with.now, without.now) << command;
    // Guards against two scripts that agree because neither did anything. The added THR line
    // accounts for one deed, so the command must add another, set a control or take time.
    EXPECT_TRUE(with.done.size() > 1 || !with.controls.empty() || with.now > 0.02 || *command == '$') << command;
  }
}

TEST(Script, WaitsAsLongAsItSays) {
  // The engine gains 1000 rpm in a second, so 3000 is passed after about 3.1 s. At 10 m a second,
  // "@ > 50" takes about 5.1 s. A time of 0 or less is no wait.
  const std::pair<const char*, double> scripts[] = {
      {"LOOP 6|TIME = 600|ENDLOOP", 3600},
      {"DELAY = 0|TIME = -1", 0},
      {"WAIT_CH 31 > 3000", 3.1},
      {"WAIT_CH @ > 50", 5.1},
      {"WAIT_CH 31 < 3000", 0.1},
      {"WAIT_END_OF_TEST", 0},
      {"TIME = 1,5", 1.5},
  };
  for (const auto& [text, seconds] : scripts) {
    PaperBench bench;
    bench.Run(text);
    // The long loop gets more room, as the small times of its lines add up.
    EXPECT_NEAR(bench.now, seconds, seconds > 100 ? 0.5 : 0.11) << text;
  }
}

TEST(Script, EndlessOneGivesWayAndFaultyOneStops) {
  PaperBench endless, chained, nested, huge;
  endless.Run("again:|$A = 1|GOTO again", 50);
  // The interpreter comes back to its caller again and again, so an endless script can not block
  // the program.
  EXPECT_EQ(endless.calls, 50);
  chained.Run(QByteArray("$A = 1|").repeated(25));
  // Simple lines are done several to a call: 25 of them take the first call and two more.
  EXPECT_EQ(chained.calls, 2);
  // The sixth loop is one too many, and the script stops before it sends THR.
  EXPECT_EQ(nested.Run(QByteArray("LOOP 2|").repeated(6) + "THR = 1"), "");
  EXPECT_EQ(nested.error, "Max number of nested loops has been exceeded!");
  EXPECT_EQ(huge.Run("|THR = 1E30 * 1E30"), "");
  EXPECT_TRUE(huge.error.startsWith("Line 2"));
  // Here 2.500 is two and a half, not 2500. The script stops with an error instead of sending such
  // a target.
  for (const char* slip : {"REF = 2.500", "MAX_RPM = 5.5", "REF = MAX_RPM + 5"}) {
    PaperBench stalled;
    EXPECT_EQ(stalled.Run(QByteArray("MODE = S|") + slip), "mode1") << slip;
    EXPECT_TRUE(stalled.error.startsWith("Line 2")) << slip;
  }
}

TEST(Script, OnlyLabelsInCodeCanClash) {
  EXPECT_EQ(ReadScriptProgram("; note: a\n; note: b\n").error, "");
  // Labels are compared without regard to case, and the error names the line of the second one.
  EXPECT_TRUE(ReadScriptProgram("top:\nTHR = 1\nTOP:\n").error.startsWith("Line 3"));
}

TEST(Script, AConditionOrRelayThatCanNotBeReadIsAnError) {
  // These are refused on reading, before a line is carried out. A condition needs blanks around
  // its sign and a number for its channel, and a relay needs a number that exists, which 8 and 12
  // are not.
  for (const char* line : {"START 31>800", "START", "start of the test", "WAIT_CH 31 3000", "WAIT_CH 31 = 800",
                           "SKIP_IF 31 >800", "WAIT_CH = 31 == 5", "START rpm > 800", "RELAY = ON", "RELAY ON",
                           "RELAY = 1", "RELAY (8) = ON", "RELAY (12) = ON", "release the clutch"}) {
    EXPECT_TRUE(ReadScriptProgram(QByteArray("THR = 1\n") + line).error.startsWith("Line 2")) << line;
  }
  for (const char* line :
       {"START_PARAMS", "start:", " WAIT_CH", "WAIT_CH @ > 50", "WAIT_CH = 0x31 = 2000", "release:"}) {
    EXPECT_EQ(ReadScriptProgram(line).error, "") << line;
  }
}

TEST(Script, ComesBackFromTheEditorPlainOrBinary) {
  // The odd blanks, the tab, the empty line and the single byte for the accented letter are there
  // on purpose: rows that were not edited must give back the same bytes.
  const QByteArray file = "; head\r\n\r\nWAIT_CH\t= 31 > 3000 // presi\xF3n\r\n MODE B\r\nTHR=4\r\nGOTO 5 ; end\r\n";
  std::vector<ProgramRow> rows;
  for (const ScriptLine& line : ReadScriptProgram(file).Lines) rows.push_back(RowOfLine(line));
  rows.push_back({});  // where the next line may be typed
  EXPECT_EQ(WriteScriptProgram(rows, false), file);
  EXPECT_EQ(rows[2].comment, QString::fromUtf8("presión"));

  rows[3].comment = "not yet";  // it still does nothing
  rows[4].value = "50";
  QByteArray edited = file;
  // Only the edited lines change, each in its own spacing; the rest of the file stays as it was.
  edited.replace(" MODE B", " MODE B  ; not yet").replace("THR=4", "THR= 50");
  EXPECT_EQ(WriteScriptProgram(rows, false), edited);
  const QByteArray binary = WriteScriptProgram(rows, true);
  EXPECT_FALSE(binary.contains("WAIT"));
  // The binary form loses the comment but keeps the line's place, so the line numbers that GOTO
  // uses still fit.
  EXPECT_EQ(ReadScriptProgram(binary).Lines.at(2).code, "WAIT_CH = 31 > 3000 ");
}

}  // namespace
