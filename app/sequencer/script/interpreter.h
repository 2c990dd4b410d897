#pragma once

#include <array>

#include "app/sequencer/script/script_program.h"

namespace app {

// What a script can do to the bench and read from it. Record and ShowFile run events, which may stop the script.
class ScriptBench {
 public:
  virtual ~ScriptBench() = default;
  virtual double Now() = 0;
  virtual void Send(int key, float value) = 0;  // CMD_CONF
  virtual void Brakes(float percent) = 0;
  virtual float Control(int item) = 0;  // REC_CTRL_TYPE
  virtual void Control(int item, float value) = 0;
  virtual float Channel(int key) = 0;                  // missingNumber while nobody reports it
  virtual void Mode(std::optional<int> testType) = 0;  // without a type, the present one is sent again
  virtual void StopAsItsMode() {}                      // a recording, by itself or not
  virtual void LetRun() {}                             // the script waits for what its orders bring about
  virtual void Ratio(float ratio) = 0;
  virtual void Gears(const QString& list) = 0;
  virtual float RpmThreshold() = 0;  // the unit's speed limit lies so far above the end of the test
  virtual void Relay(int relay, bool on) = 0;
  virtual void Starter(bool on) = 0;
  virtual bool Record(const QString& argument) = 0;  // true when a recording has just started
  virtual void ShowFile(const QString& name) = 0;
  virtual void AskBarcode() = 0;
  virtual bool TakeBarcode() = 0;  // false while none was read

  virtual void ShowLine(int /*number*/, const QString& /*code*/) {}
  virtual void ShowCountdown(const QString& /*text*/) {}                        // empty when it is over
  virtual void ShowChannelWait(int /*key*/, std::optional<float> /*value*/) {}  // no value when it is over
  virtual void ShowLoop(int /*depth*/, int /*count*/, bool /*visible*/) {}
};

// One run of a script. It never waits itself: each call says when it wants the next.
class ScriptInterpreter {
 public:
  ScriptInterpreter(ScriptProgram program, ScriptBench& bench) : program(std::move(program)), bench(bench) {}

  struct Next {
    enum { Step, Wait, Pause, End } what = End;  // after Step call ExecuteSequenceLine, after Wait ScriptWaitTick
    int milliseconds = 0;
    QString error = {};
  };
  Next ExecuteSequenceLine();
  Next ScriptWaitTick();
  const ScriptProgram& Program() const { return program; }
  void Stop() { isStopped = true; }

  bool StepPauseRequested = false;  // the script pauses after the next line
  static constexpr int mostLoops = 5;

 private:
  bool Execute(const ScriptStatement& line);  // true when the next line may follow at once
  bool SetAtOnce(const QString& keyword, const QString& arguments);
  void SendOrder(const QString& keyword, const QString& arguments);
  void Jump(const QString& keyword, const QString& arguments);
  void Wait(const QString& keyword, const QString& arguments);
  void WaitForChannel(const ChannelCondition& condition, bool cranks);
  void Poll(bool goesOn, int milliseconds);
  float ScriptArgumentValue(const QString& text);
  int LineCount() const { return int(program.Lines.size()); }

  const ScriptProgram program;
  ScriptBench& bench;
  ScriptVariables Variables;
  int CurrentLine = 1;
  bool WaitPending = false, BarcodeWait = false, RecordJustStarted = false, isStopped = false;
  bool saysWhetherToStop = false;  // with AUTO_STOP, for all that follows
  double WaitEnd = 0;
  int pollInterval = 0;
  int LoopDepth = 0;
  std::array<int, mostLoops + 1> LoopStart{}, LoopCount{};
};

}  // namespace app
