#include "virtualbench/bench/virtual_bench.h"

#include <algorithm>

#include "shared/test_fields.h"
#include "shared/unit_commands.h"
#include "virtualbench/bench/links.h"
#include "virtualbench/bench/unit.h"

namespace virtualbench {

VirtualBench::VirtualBench(const Options& options, QObject* parent)
    : QObject(parent),
      model(options.rollers, options.otherSets, options.vehicle),
      driver(model),
      options(options),
      unit(std::make_unique<Unit>(this->options, model)) {
  unit->answer = [this](const QByteArray& bytes) { Answer(bytes); };
  unit->sendFrame = [this] { SendFrame(); };
  unit->heard = [this](const Command& command) { return Heard(command); };
  connect(&timer, &QTimer::timeout, this, [this] {
    // Not by what restart() answers: the part of a millisecond that it drops each time makes seconds in a minute.
    const qint64 before = clock.msecsSinceReference();
    clock.start();
    // After a halt of the whole machine the bench does not run to catch up.
    Advance(std::min((clock.msecsSinceReference() - before) / 1000.0, 2.0));
  });
}

VirtualBench::~VirtualBench() = default;

// Links.

bool VirtualBench::Open(std::unique_ptr<Link> link) {
  link->received = [this](QByteArrayView bytes) { Receive(bytes); };
  link->connected = [this] { Answer(unit->Identity()); };
  const bool open = link->Plug();
  if (open) links.push_back(std::move(link));
  return open;
}

quint16 VirtualBench::ListenTcp(quint16 port) {
  auto link = std::make_unique<TcpLink>(port);
  const TcpLink* const opened = link.get();
  return Open(std::move(link)) ? opened->Port() : 0;
}

QString VirtualBench::OpenSerial(const QString& name) {
  auto link = std::make_unique<SerialLink>(name);
  const SerialLink* const opened = link.get();
  return Open(std::move(link)) ? opened->Device() : QString();
}

bool VirtualBench::AnswerDiscovery(quint16 port) {
  discovery = std::make_unique<Discovery>(port);
  return discovery->Start();
}

void VirtualBench::CloseInMidFrame() {
  breakNextFrame = true;
}

void VirtualBench::Restart() {
  constexpr double startTime = 0.3;
  unit->StartUp();
  answers.clear();
  startsAt = time + startTime;
}

void VirtualBench::Unplug() {
  for (const auto& link : links) link->Unplug();
}

void VirtualBench::Plug() {
  for (const auto& link : links) link->Plug();
}

// Time.

void VirtualBench::Run() {
  clock.start();
  timer.start(5);
}

QByteArray VirtualBench::Advance(double seconds) {
  constexpr double step = 0.001;
  for (const double end = time + seconds - step / 2; time < end;) Step(step);
  return std::exchange(sent, {});
}

void VirtualBench::Step(double seconds) {
  if (options.ownDriver) WatchRun();
  driver.Step(seconds);
  // The opened throttle is his signal: he takes it from there, or the car would leap off in whatever gear it is in.
  if (options.driverWaits && driver.Busy() && Parameter(shared::CMD_THR1) > 99) model.actuator = 0;
  model.Step(seconds);
  unit->Step(time, seconds);
  time += seconds;
  if (startsAt > 0 && time >= startsAt) {
    startsAt = 0;
    Answer(unit->Identity());
  }
  while (!answers.empty() && answers.front().due <= time) {
    Send(answers.front().bytes);
    answers.pop_front();
  }
  if (time < nextFrame) return;
  nextFrame += 0.02;
  if (unit->streams) SendFrame();
}

void VirtualBench::Send(const QByteArray& bytes) {
  if (faults.silent || startsAt > 0) return;
  sent += bytes;
  for (const auto& link : links) link->Write(bytes);
}

void VirtualBench::Answer(const QByteArray& bytes) {
  if (faults.answersAfter > 0 || !answers.empty()) {
    answers.push_back({time + faults.answersAfter, bytes});
  } else {
    Send(bytes);
  }
}

bool VirtualBench::Chance(double share) {
  return std::uniform_real_distribution<>()(random) < share;
}

void VirtualBench::SendFrame() {
  auto below = [this](qsizetype size) { return qsizetype(random() % size); };
  unit->missedSparks = faults.missedSparks;
  unit->clampScatter = faults.clampScatter;
  unit->falseReadings = faults.falseReadings;
  QByteArray frame = unit->DataFrame();
  if (faults.babbles) {
    for (char& byte : frame) byte = char(random());
  }
  if (faults.wrongCheck) frame[frame.size() - 2] = char(~frame[frame.size() - 2]);
  if (Chance(faults.damaged)) frame[below(frame.size())] ^= char(1 + below(255));
  if (Chance(faults.cut) || breakNextFrame) frame.truncate(1 + below(frame.size() - 1));
  if (!breakNextFrame) return Answer(frame);
  breakNextFrame = false;
  Send(frame);
  for (const auto& link : links) link->Break();
}

void VirtualBench::Receive(QByteArrayView bytes) {
  if (startsAt > 0) return;
  unit->stubbornKey = faults.stubbornKey;
  unit->mute = faults.mute;
  for (const char byte : bytes) unit->Receive(uint8_t(byte), time);
}

bool VirtualBench::Heard(const Command& command) {
  if (faults.lost > 0 && Chance(faults.lost)) return false;
  if (command.key == shared::CMD_MODE && int(command.value) == shared::TM_ROAD_SIMUL && !cycle.empty())
    driver.Follow(cycle);
  log.push_back(command);
  if (log.size() > 100000) log.pop_front();
  if (command.letter == 'R') {
    // While it records, the PC repeats this order twice a second. Any other distance is the start of a recording.
    const double distance = time - std::exchange(lastRun, time);
    if (!options.driverWaits) recordingStarts = unit->streams && (distance < 0.3 || distance > 0.8);
  }
  if (options.ownDriver && command.good) Listen(command);
  Q_EMIT Received(command);
  return true;
}

// The unit's own doing.

void VirtualBench::SendLine(const QByteArray& line) {
  Answer(line + '\r');
}
void VirtualBench::PressStart() {
  SendLine("###");
}
void VirtualBench::PressRelay(int relay) {
  unit->relays.Press(uint8_t(1 << (relay & 7)));
}
void VirtualBench::PressEmergencyStop() {
  SendLine("%PANIC");
}
void VirtualBench::PressConsole(int code) {
  Answer(unit->Echo(shared::CMD_CONS_BUTTONS, uint16_t(code)));
}

void VirtualBench::HangWeight(int cell, double kilograms, double metres) {
  model.hung.at(size_t(cell)) = kilograms * 9.81 * metres;
}

// A driver sees the start lights. This one has only the commands that go with them.
void VirtualBench::Listen(const Command& command) {
  using namespace shared;
  const int mode = int(Parameter(CMD_MODE));
  switch (command.key) {
    case CMD_PID_TARGET:
      lastTarget = time;
      break;
    case CMD_MODE:
      // After a run the brake may work in one mode after the other, until it frees him. A ramp that follows its target
      // at once slows the bench down.
      if (int(command.value) == TM_INERTIAL) isRunOver = false;
      if (int(command.value) == TM_RAMP && time - lastTarget < 0.1) isRunOver = true;
      // Whom it holds from now on is recorded no more, though the PC may go on asking for live values.
      if (int(command.value) == TM_STEADY && isRunOver && options.driverWaits && driver.Coasts()) driver.GetReady();
      break;
    case CMD_RAMP_OFF_THRES:  // the end speed is passed
      if (mode != TM_RAMP || !driver.Holds()) break;
      isRunOver = true;
      driver.Coast();
      break;
    case CMD_THR1:  // opened with the lights, closed after the run
      if (command.value > 99 && (Parameter(CMD_THR1) == 0 || options.driverWaits)) recordingStarts = true;
      if (command.value > 0) isRunOver = false;
      if (command.value > 0 || (Parameter(CMD_THR1) == 0 && !driver.Holds())) break;
      isRunOver = true;
      EndDrive();
      break;
  }
}

// The waiting driver lets the rollers coast until he is wanted again: a PC that still records would take his brake for
// losses.
void VirtualBench::EndDrive() {
  if (options.driverWaits && (driver.Accelerates() || driver.Holds() || driver.Coasts())) return driver.Coast();
  if (driver.Busy() && !driver.Stops()) driver.Stop();
}

void VirtualBench::WatchRun() {
  const int mode = int(Parameter(shared::CMD_MODE));
  const bool streamed = std::exchange(wasStreaming, unit->streams);
  // He waits for the start of his cycle, and begins no pull meanwhile unless the lights ask for it.
  if (!cycle.empty() && (!options.driverWaits || mode == shared::TM_ROAD_SIMUL)) return;
  // Against a fixed brake or torque he pulls as he does against the rollers alone.
  const bool held = mode >= shared::TM_STEADY && mode <= shared::TM_ROAD_SIMUL && !isRunOver;
  if (driver.Busy()) lastPull = time;
  if (!unit->streams) {
    if (streamed || !options.driverWaits) EndDrive();  // what the waiting one is told after that, he does
  } else if (held) {
    if (!driver.Holds()) driver.Hold();
  } else if (driver.Holds()) {
    driver.Stop();
  } else if (options.driverWaits && !recordingStarts) {
    const bool isRecorded = time - lastRun < 2;
    if (streamed ? driver.Coasts() && !isRecorded : !driver.Busy() || driver.Coasts() || driver.Stops()) {
      cycle.empty() ? driver.GetReady() : driver.Stop();  // a cycle begins at rest
    }
  } else if (recordingStarts ? !driver.Accelerates() : !driver.Busy() && time - lastPull > 15) {
    // The second case is a PC that waits for the rollers to start before it records.
    driver.Pull();
  }
  recordingStarts = false;
}

// What can be asked.

Truth VirtualBench::Now() const {
  return {time, model.RollerRpm(), model.EngineRpm(), model.WheelPower(), model.EnginePower()};
}

int VirtualBench::Relays() const {
  return unit->relays.Mask();
}
double VirtualBench::WheelBase() const {
  return unit->relays.WheelBase();
}
bool VirtualBench::Streams() const {
  return unit->streams;
}
double VirtualBench::Parameter(int key) const {
  return unit->Value(key);
}

double VirtualBench::LastValue(int key) const {
  const auto found = std::find_if(log.rbegin(), log.rend(), [key](const Command& heard) { return heard.key == key; });
  return found == log.rend() ? -1 : found->value;
}

int VirtualBench::Count(char letter) const {
  return int(std::count_if(log.begin(), log.end(), [letter](const Command& heard) { return heard.letter == letter; }));
}

}  // namespace virtualbench
