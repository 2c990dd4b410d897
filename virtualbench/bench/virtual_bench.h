#pragma once

#include <QByteArray>
#include <QElapsedTimer>
#include <QObject>
#include <QTimer>
#include <deque>
#include <memory>
#include <random>
#include <vector>

#include "shared/bench.h"
#include "virtualbench/bench/actuators.h"
#include "virtualbench/bench/driver.h"
#include "virtualbench/bench/dyno_model.h"

namespace virtualbench {

class Discovery;
class Link;
class Unit;

// The driven ones turn their rollers, whatever drive mode the unit is told. By default the vehicle follows that.
enum class Axles { AsTheUnitIsTold, Front, Rear, Both };

struct Options {
  int model = shared::DEVICE_QV6;
  int firmware = 0;  // 0 is the usual one of the model; up to 4 echoes carry no check byte
  Rollers rollers = {};
  std::vector<Rollers> otherSets = {};  // rear, second front, second rear, as far as they differ from the first
  Vehicle vehicle = {};
  Axles driven = Axles::AsTheUnitIsTold;
  bool ownDriver = false;      // the driver does by himself what the PC's kind of test asks of him
  bool driverWaits = false;    // in his gear until the PC opens the throttle, as it does with its start lights
  bool consoleRelays = false;  // the relays belong to the unit's console, not to the PC
  bool fourHubs = false;
  double sparks = 1;               // that the clamp counts in a turn of the engine
  ThrottleActuator throttle = {};  // its position is on analogue input 5
  bool stepperValve = false;       // in place of the first brake; its potentiometer is on analogue input 4
};

// What the unit does wrong. Everything may be changed at any time.
struct Faults {
  bool silent = false;       // listens, but sends nothing
  bool babbles = false;      // random bytes in place of data frames
  double answersAfter = 0;   // seconds; the data frames too
  double lost = 0;           // share of the PC's commands that never arrive
  double damaged = 0;        // share of the data frames that arrive with a changed byte
  double cut = 0;            // share of the data frames that end too early
  bool wrongCheck = false;   // every data frame
  bool mute = false;         // echoes no command
  int stubbornKey = 0;       // a parameter that keeps its value whatever is sent
  double missedSparks = 0;   // share of those that the clamp should count
  double clampScatter = 0;   // standard deviation of its readings, as a part of them
  double falseReadings = 0;  // share of its readings that are twice as high
};

// A command as it arrived.
struct Command {
  double time = 0;  // seconds since the start of the bench
  QByteArray bytes;
  char letter = 0;   // of a one-letter command
  int key = 0;       // of a parameter or console command, from 128 on
  double value = 0;  // of a parameter, in its own unit
  bool good = true;  // its check byte was right
};

// How it really is on the rollers.
struct Truth {
  double time = 0;
  double rollerRpm = 0, engineRpm = 0;
  double wheelPower = 0, enginePower = 0;  // W
};

// An acquisition unit with a bench and a vehicle behind it. It talks over every link that is opened, and moves in real
// time after Run() or at once, as far as Advance() says.
class VirtualBench : public QObject {
  Q_OBJECT
 public:
  explicit VirtualBench(const Options& options = {}, QObject* parent = nullptr);
  ~VirtualBench() override;

  // Links.
  quint16 ListenTcp(quint16 port = 0);           // the port, any free one for 0; 0 when it can not be had
  QString OpenSerial(const QString& name = {});  // a serial device to open, also reachable under the name if given
  bool AnswerDiscovery(quint16 port = 18180);    // the network search for units
  void CloseInMidFrame();                        // breaks the connection inside the next data frame
  void Restart();                                // its supply fails for a moment; the links stay open
  void Unplug();                                 // every link vanishes
  void Plug();                                   // and is back, under the same port and name

  // Time.
  void Run();
  QByteArray Advance(double seconds);  // everything that the unit sends meanwhile; it goes out over the links too

  // Without any link: what the PC sends. Answers come out of the next Advance().
  void Receive(QByteArrayView bytes);

  // The unit's own doing.
  void PressStart();            // the start button of the console
  void PressConsole(int code);  // any other of its buttons
  void PressRelay(int relay);   // its button of a relay, 0 to 7
  void PressEmergencyStop();
  void SendLine(const QByteArray& line);

  // On the calibration bar of load cell 0 to 3; 0 kg takes it off.
  void HangWeight(int cell, double kilograms, double metres = 1);

  Truth Now() const;
  int Relays() const;               // bit n: relay n is on
  double WheelBase() const;         // mm; analogue input 6 reads 0 to 5 V for 2000 to 3000
  bool Streams() const;             // data frames, since "R"
  double Parameter(int key) const;  // as the unit has it, in the parameter's own unit
  double LastValue(int key) const;  // of the commands received, -1 when there was none
  int Count(char letter) const;     // of the one-letter commands received
  const std::deque<Command>& Log() const { return log; }
  void ClearLog() { log.clear(); }

  Faults faults;
  DynoModel model;
  Driver driver;
  std::vector<CyclePart> cycle;  // the driver follows it whenever the PC starts the road simulation

 Q_SIGNALS:
  void Received(const virtualbench::Command& command);

 private:
  bool Open(std::unique_ptr<Link> link);
  void Step(double seconds);
  void Send(const QByteArray& bytes);
  void Answer(const QByteArray& bytes);
  void SendFrame();
  bool Chance(double share);
  bool Heard(const Command& command);  // false when it got lost on the way
  void Listen(const Command& command);
  void WatchRun();
  void EndDrive();

  const Options options;
  std::unique_ptr<Unit> unit;
  std::vector<std::unique_ptr<Link>> links;
  std::unique_ptr<Discovery> discovery;
  std::deque<Command> log;
  struct Late {
    double due;
    QByteArray bytes;
  };
  std::deque<Late> answers;
  QByteArray sent;  // since the last Advance()
  double time = 0, nextFrame = 0;
  double startsAt = 0;  // after a restart; before that it neither hears nor sends
  bool breakNextFrame = false, recordingStarts = false;
  bool wasStreaming = false;           // at the step before
  double lastRun = -10, lastPull = 0;  // when the last "R" came, and when the driver last had something to do
  bool isRunOver = false;              // the brake may still hold, but the driver has done his part
  double lastTarget = -10;             // when the last target speed came
  QTimer timer;
  QElapsedTimer clock;
  std::mt19937 random{2};
};

}  // namespace virtualbench
