/*
 * Runs a script line by line without blocking: a call does a little and returns a Next, which
 * tells the caller to step, wait, pause or end, and after how many milliseconds to come back.
 * Execute tries a statement as an instant setting, then offers it to SendOrder, Jump and Wait,
 * which pass over keywords they don't know. A line that waits sets WaitPending and keeps
 * CurrentLine, so ScriptWaitTick can have it executed again until it is over. What the script does
 * to the machine and the windows goes through `bench`.
 */
#include "app/sequencer/script/interpreter.h"

#include <cmath>

#include "app/services/services.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

namespace {
// Thrown from below Execute and caught in ExecuteSequenceLine, which ends the script with this
// text.
struct ScriptFault {
  QString text;
};
}  // namespace

static bool IsOneOf(const QString& keyword, std::initializer_list<const char*> names) {
  return std::ranges::any_of(names, [&](const char* name) { return keyword == QLatin1String(name); });
}

// The two names stand for the bench's present limits, but only as the whole argument; other text
// is an expression. A result that isn't finite ends the script before it can reach the bench.
float ScriptInterpreter::ScriptArgumentValue(const QString& text) {
  const QString name = text.trimmed().toUpper();
  if (name == "MIN_RPM") return bench.Control(CTRL_auto_rpm_ini);
  if (name == "MAX_RPM") return bench.Control(CTRL_auto_rpm_end);
  const float value = EvaluateExpression(text, Variables);
  if (!std::isfinite(value)) throw ScriptFault{QStringLiteral("Line %1: the number is too large").arg(CurrentLine)};
  return value;
}

ScriptInterpreter::Next ScriptInterpreter::ExecuteSequenceLine() {
  // Up to 10 settings run in one call, so 25 of them take three, and a long row still gives
  // control back to the caller.
  constexpr int longestChain = 10, stepTime = 15;
  for (int ChainCount = 0; ChainCount < longestChain; ++ChainCount) {
    if (isStopped || CurrentLine > LineCount()) return {Next::End};
    const QString& code = program.Lines[size_t(CurrentLine - 1)].code;
    if (!WaitPending) bench.ShowLine(CurrentLine, code);
    bool isInstant = false;
    try {
      isInstant = Execute(SplitStatement(code));
    } catch (const ScriptFault& fault) {
      return {Next::End, 0, fault.text};
    }
    if (isStopped) return {Next::End};
    // A waiting line keeps its number. For others the step below comes after the jump, which is
    // why Jump aims one line too low.
    if (WaitPending) return {Next::Wait, pollInterval};
    ++CurrentLine;
    // CurrentLine is already on the next line, so going on after the pause doesn't repeat one.
    if (std::exchange(StepPauseRequested, false)) return {Next::Pause};
    if (!isInstant) break;
  }
  return {Next::Step, stepTime};
}

ScriptInterpreter::Next ScriptInterpreter::ScriptWaitTick() {
  if (BarcodeWait) {
    if (!bench.TakeBarcode()) return {Next::Wait, pollInterval};
    // The line is stepped over here, because executing it again would ask for another barcode.
    WaitPending = BarcodeWait = false;
    ++CurrentLine;
    return ExecuteSequenceLine();
  }
  const double remaining = WaitEnd - bench.Now();
  // WaitEnd belongs to TIME and DELAY; once it has passed, a tick executes the line of any other
  // wait. A recording just started gets one tick more. A rest under half a millisecond counts as
  // over instead of costing another 100 ms.
  if (const bool settles = std::exchange(RecordJustStarted, false); !settles && remaining < 0.0005) {
    bench.ShowCountdown({});
    return ExecuteSequenceLine();
  }
  const int seconds = ToLong(std::max(remaining, 0.0));
  bench.ShowCountdown(QString::asprintf("%d:%02d:%02d", seconds / 3600, seconds % 3600 / 60, seconds % 60));
  // 0.02 s gives 100 ms, 0.3 s gives 300 and 12 s gives 1000, so a long countdown moves about once
  // a second.
  return {Next::Wait, ToLong(std::clamp(remaining, 0.1, 1.0) * 1000)};
}

bool ScriptInterpreter::Execute(const ScriptStatement& line) {
  if (SetAtOnce(line.keyword, line.arguments)) return true;
  SendOrder(line.keyword, line.arguments);
  Jump(line.keyword, line.arguments);
  Wait(line.keyword, line.arguments);
  return false;
}

bool ScriptInterpreter::SetAtOnce(const QString& keyword, const QString& arguments) {
  static const QHash<QString, int> numbers = {{"RAMP_TRANS_TIME", CTRL_ramp_transition_time},
                                              {"RAMP_CHANGE_RPM", CTRL_ramp_change_rpm},
                                              {"RAMP_CHANGE_SLOPE", CTRL_ramp_change_slope}};
  if (keyword.startsWith('$')) {
    // A variable keeps its first value for the whole run.
    if (!Variables.contains(keyword.mid(1))) Variables.insert(keyword.mid(1), ScriptArgumentValue(arguments));
  } else if (numbers.contains(keyword)) {
    bench.Control(numbers[keyword], ScriptArgumentValue(arguments));
  } else if (IsOneOf(keyword, {"AUTO_START", "AUTO_STOP"})) {
    bench.Control(keyword == "AUTO_START" ? CTRL_AutomaticStart : CTRL_AutomaticStop, arguments == "ON");
    // Once the script has said AUTO_STOP, a later MODE leaves that choice alone.
    saysWhetherToStop = saysWhetherToStop || keyword == "AUTO_STOP";
  } else if (keyword == "STOP_MODE") {
    // L, H and R are 0, 1 and 2; other text gives -1 and leaves the mode as it was.
    const qsizetype mode = QStringList{"L", "H", "R"}.indexOf(arguments);
    if (mode >= 0) bench.Control(CTRL_stopmode, float(mode));
  } else if (IsOneOf(keyword, {"SET_GEARS", "GEAR_LIST"})) {
    bench.Gears(arguments);
  } else {
    return false;
  }
  return true;
}

void ScriptInterpreter::SendOrder(const QString& keyword, const QString& arguments) {
  static const QHash<QString, int> parameters = {{"REF", CMD_PID_TARGET}, {"PID_REF", CMD_PID_TARGET},
                                                 {"RAMP", CMD_RAMP_RATE}, {"THR", CMD_THR1},
                                                 {"KP", CMD_KP},          {"TI", CMD_TI},
                                                 {"TD", CMD_TD}};
  const auto value = [&] { return ScriptArgumentValue(arguments); };
  // A speed of 0 passes whatever the range; another one outside it ends the script before the line
  // sends anything.
  const auto heldSpeed = [&](const Plausible& range) {
    const float rpm = value();
    if (rpm == 0 || range.Allow(rpm)) return rpm;
    throw ScriptFault{QStringLiteral("Line %1: nothing can be held at %2 rpm").arg(CurrentLine).arg(rpm)};
  };
  // Returns what the item holds after the writing, not what was asked. If it takes 6000 for
  // MAX_RPM and the threshold is 50, 6050 is sent.
  const auto setLimit = [&](int item, float rpm) {
    bench.Control(CTRL_ramp_rpm_mode, RAM_ENGINE);
    bench.Control(item, rpm);
    return bench.Control(item);
  };
  if (parameters.contains(keyword)) {
    const int key = parameters[keyword];
    bench.Send(key, key == CMD_PID_TARGET ? heldSpeed(HeldSpeeds()) : value());
  } else if (keyword == "BRAKE") {
    bench.Brakes(value());
  } else if (keyword == "MODE") {
    const qsizetype type = QStringList{"I", "S", "R", "T", "B"}.indexOf(arguments.left(1).toUpper());
    bench.Mode(type < 0 ? std::nullopt : std::optional(int(type)));
    if (!saysWhetherToStop) bench.StopAsItsMode();
  } else if (keyword == "RATIO") {
    bench.Ratio(value());
  } else if (IsOneOf(keyword, {"MIN_RPM", "RPM_MIN"})) {
    bench.Send(CMD_MIN_RPM, setLimit(CTRL_auto_rpm_ini, value()));
  } else if (IsOneOf(keyword, {"MAX_RPM", "RPM_MAX"})) {
    // A limit may be low, but a ramp would brake the engine down to a slip.
    bench.Send(CMD_MAX_RPM, setLimit(CTRL_auto_rpm_end, heldSpeed(machineSpeeds)) + bench.RpmThreshold());
  } else if (keyword == "DO_NOT_HOLD") {
    if (arguments.isEmpty() || arguments == "ON" || value() != 0) bench.Send(CMD_MAX_RPM, 0);
  } else if (keyword == "SHOW_FILE") {
    bench.ShowFile(arguments);
  } else if (IsRelayKeyword(keyword)) {
    const auto order = ReadRelayStatement(program.Lines[size_t(CurrentLine - 1)].code);
    if (order) bench.Relay(order->relay, order->state.toUpper() == "ON" || ScriptArgumentValue(order->state) == 1);
  }
}

// The line after CurrentLine comes next.
void ScriptInterpreter::Jump(const QString& keyword, const QString& arguments) {
  if (keyword == "GOTO") {
    // GOTO 5 sets 4, which the step in ExecuteSequenceLine makes 5. A number past the end is cut
    // to one line after the last, where the script ends.
    CurrentLine = program.Labels.value(arguments.toUpper(), std::clamp(arguments.toInt(), 1, LineCount() + 1) - 1);
  } else if (keyword == "SKIP_IF") {
    const ChannelCondition condition = ReadChannelCondition(arguments);
    if (condition.Holds(bench.Channel(condition.key), ScriptArgumentValue(condition.value))) ++CurrentLine;
  } else if (IsOneOf(keyword, {"LOOP", "REPEAT"})) {
    if (LoopDepth == mostLoops) throw ScriptFault{"Max number of nested loops has been exceeded!"};
    LoopStart[size_t(LoopDepth)] = CurrentLine + 1;
    LoopCount[size_t(LoopDepth)] = std::max(ToLong(ScriptArgumentValue(arguments)), 0);
    bench.ShowLoop(LoopDepth, LoopCount[size_t(LoopDepth)], true);
    ++LoopDepth;
  } else if (IsOneOf(keyword, {"ENDLOOP", "ENDREPEAT", "END_LOOP"})) {
    // Loops are tested at their end, so a body that gets here has run at least once. LOOP 3 counts
    // 2, 1, 0 and goes back twice; going back takes up the level again that is given up here.
    LoopDepth = std::max(LoopDepth - 1, 0);
    int& count = LoopCount[size_t(LoopDepth)];
    count = std::max(count - 1, 0);
    bench.ShowLoop(LoopDepth, count, count > 0);
    if (count > 0) CurrentLine = LoopStart[size_t(LoopDepth++)] - 1;
  }
}

void ScriptInterpreter::Poll(bool goesOn, int milliseconds) {
  WaitPending = goesOn;
  pollInterval = milliseconds;
}

// A line that waits is executed again with every poll.
void ScriptInterpreter::Wait(const QString& keyword, const QString& arguments) {
  if (IsOneOf(keyword, {"TIME", "DELAY"})) {
    // WaitPending also tells the passes apart: the first sets the end of the wait, the second
    // finds it over.
    if (std::exchange(WaitPending, false)) return;
    const double seconds = ScriptArgumentValue(arguments);
    bench.LetRun();
    WaitEnd = bench.Now() + seconds;
    Poll(true, ToLong(std::clamp(seconds, 0.001, 1.0) * 1000));
  } else if (keyword == "WAIT_CH") {
    WaitForChannel(ReadChannelCondition(arguments), false);
  } else if (IsStarterKeyword(keyword)) {
    WaitForChannel(ReadChannelCondition(arguments), true);
  } else if (keyword == "WAIT_AI1") {
    WaitForChannel({CH_ANA1, "<", "4.5"}, false);
  } else if (keyword == "WAIT_END_OF_TEST") {
    Poll(bench.Control(CTRL_datarec) != 0, 100);
  } else if (keyword == "RECORD") {
    if (std::exchange(WaitPending, false)) return;
    RecordJustStarted = bench.Record(arguments.toUpper());
    // A RECORD on the last line doesn't wait, so the script ends there.
    Poll(CurrentLine < LineCount(), 200);
  } else if (keyword == "SCAN_BARCODE") {
    BarcodeWait = true;
    bench.AskBarcode();
    Poll(true, 200);
  }
}

void ScriptInterpreter::WaitForChannel(const ChannelCondition& condition, bool cranks) {
  bench.LetRun();
  const float value = bench.Channel(condition.key);
  // A plain wait is not met on its first pass, even if the condition holds, and so lasts at least
  // one poll. A starter line can be, so that a running engine isn't cranked.
  const bool isMet = (WaitPending || cranks) && condition.Holds(value, ScriptArgumentValue(condition.value));
  // A wait that is over releases the starter, which a script may have switched on as a relay; so does a channel that
  // is missing: nobody would see that the engine runs.
  const bool isMissing = std::isnan(value);
  if (cranks || isMet || isMissing) bench.Starter(!isMet && !isMissing);
  bench.ShowChannelWait(condition.key, isMet ? std::nullopt : std::optional(value));
  Poll(!isMet, 100);
}

}  // namespace app
