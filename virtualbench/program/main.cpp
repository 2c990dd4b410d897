/*
 * Turns the command line into a simulated bench and then steers it by text orders from standard
 * input. main fills and checks the options, opens the links and enters Qt's event loop. Lines
 * typed meanwhile go to Obey, which calls the bench or its driver, or sets one of the bench's
 * faults. Faults can change while the bench runs; the options are copied when it is built and stay
 * fixed. Orders and the bench's timer share one event loop, so an order does not land inside a
 * simulation step.
 */
#include <QCommandLineParser>
#include <QCoreApplication>
#include <QFile>
#include <QHash>
#include <QSocketNotifier>
#include <cstdio>

#include "shared/unit_commands.h"
#include "virtualbench/bench/virtual_bench.h"

using namespace virtualbench;

// Shown both by --help and by Obey for a word it does not know. A new order needs a line here and
// a branch there.
static const char orders[] =
    "Orders, one a line:\n"
    "  pull [gear]          full throttle through the gear, then coast down\n"
    "  hold [gear]          full throttle against the bench's brake\n"
    "  cruise RPM [gear]    keep an engine speed, as for measuring the ratio\n"
    "  weight KG [cell]     hang a weight on the 1 m bar of load cell 1 to 4; 0 takes it off\n"
    "  cycle [FILE]         follow this drive cycle whenever the road simulation starts\n"
    "  stop                 bring the rollers to a halt\n"
    "  drive throttle gear  hold a throttle (0 to 100) in a gear\n"
    "  start | button CODE  press the console's start button, or another one\n"
    "  plus, minus, menu, escape   press that button of the console\n"
    "  relay NUMBER         press the console's button of a relay, 0 to 7\n"
    "  panic                hit the emergency stop\n"
    "  line TEXT            let the unit send a line, such as %SYNC\n"
    "  silent on|off, babble on|off, damage PERCENT, lose PERCENT, late SECONDS, stubborn KEY\n"
    "  restart              the unit's supply fails for a moment\n"
    "  break                close the connection inside a data frame\n"
    "  unplug, plug         take every link away, and back\n"
    "  show                 what the bench does now\n"
    "  quit\n";

// Obey takes these words as orders of their own. The button order reads its code as decimal, so
// "button 21776" does the same as "plus" (0x5510).
static const QHash<QString, int> consoleButtons = {
    {"plus", 0x5510}, {"minus", 0x5530}, {"menu", 0x5520}, {"escape", 0x5503}};

// Flushed each time, since a piped stdout is buffered in blocks and its reader would otherwise
// wait for the text.
static void Print(const QString& text) {
  std::printf("%s\n", qPrintable(text));
  std::fflush(stdout);
}

// Lines "start;end;seconds;gear"; without an end speed a line ends where the next one starts.
static std::vector<CyclePart> ReadCycle(const QString& path) {
  std::vector<CyclePart> cycle;
  QFile file(path);
  // No path and an unreadable file both give an empty cycle, which the bench takes as none. Obey
  // tells the two apart by its argument.
  if (path.isEmpty() || !file.open(QIODevice::ReadOnly)) return cycle;
  for (const QByteArray& line : file.readAll().split('\n')) {
    const QByteArrayList fields = line.trimmed().split(';');
    // Also drops headings and blank lines: text that is no number reads as 0 seconds, and the
    // piece after the last line break has only one field.
    if (fields.size() < 4 || fields[2].toDouble() <= 0) continue;
    const double from = fields[0].toDouble();
    if (fields[1].isEmpty() && !cycle.empty()) cycle.back().to = from;
    cycle.push_back({from, fields[1].isEmpty() ? from : fields[1].toDouble(), fields[2].toDouble(), fields[3].toInt()});
  }
  return cycle;
}

// Carries out one order. Missing words read as empty strings and those as 0, so a bare "damage",
// "lose", "late" or "stubborn" puts that fault back to its default.
static void Obey(VirtualBench& bench, const QString& order) {
  const QStringList words = order.split(' ', Qt::SkipEmptyParts);
  if (words.isEmpty()) return;
  const QString name = words[0], argument = words.value(1);
  // Anything but "off" switches on, a bare "silent" too.
  const bool on = argument != "off";
  const int gears = int(bench.model.vehicle.gears.size());
  // No gear given means the third, and text that is no number ends up as 1. With five gears, 9
  // becomes 5. The vehicle must have at least one gear, as std::clamp needs a lower bound that is
  // not above the upper one.
  auto gear = [gears](const QString& text) { return std::clamp(text.isEmpty() ? 3 : text.toInt(), 1, gears); };

  // Unless --no-driver is set, WatchRun looks at the driver before each step and may overrule a
  // driving order. With no cycle loaded and no waiting driver, it tells a busy one to stop while
  // the unit is not streaming.
  if (name == "pull") {
    bench.driver.Pull(gear(argument));
  } else if (name == "hold") {
    bench.driver.Hold(gear(argument));
  } else if (name == "cruise") {
    bench.driver.Cruise(argument.toDouble(), gear(words.value(2)));
  } else if (name == "weight") {
    // Cells count from 1 here and from 0 in the bench; the clamp keeps the index inside its array,
    // and no cell means the first. "weight 10 2" puts 10 * 9.81 * 1 = 98.1 N*m on index 1.
    bench.HangWeight(std::clamp(words.value(2).toInt(), 1, 4) - 1, argument.toDouble());
    bench.driver.Stop();
  } else if (name == "cycle") {
    // Only stored here. The driver sets off when the PC's command for the road simulation mode
    // arrives and the cycle is not empty.
    bench.cycle = ReadCycle(argument);
    bench.driver.Stop();
    if (bench.cycle.empty() && !argument.isEmpty()) Print("There is no drive cycle in " + argument);
  } else if (name == "stop") {
    bench.driver.Stop();
  } else if (name == "drive") {
    bench.driver.Drive({{.seconds = 3600, .throttle = argument.toDouble() / 100, .gear = gear(words.value(2))}});
  } else if (name == "start") {
    bench.PressStart();
  } else if (name == "button") {
    bench.PressConsole(argument.toInt());
  } else if (consoleButtons.contains(name)) {
    bench.PressConsole(consoleButtons[name]);
  } else if (name == "relay") {
    bench.PressRelay(argument.toInt());
  } else if (name == "panic") {
    bench.PressEmergencyStop();
  } else if (name == "line") {
    // Cut from the whole order, not from its words, so that repeated spaces inside the text
    // survive. The 5 skips "line" and one space; SendLine adds the carriage return.
    bench.SendLine(order.trimmed().mid(5).toLatin1());
  } else if (name == "silent") {
    bench.faults.silent = on;
  } else if (name == "babble") {
    bench.faults.babbles = on;
  } else if (name == "damage") {
    bench.faults.damaged = argument.toDouble() / 100;
  } else if (name == "lose") {
    bench.faults.lost = argument.toDouble() / 100;
  } else if (name == "restart") {
    bench.Restart();
  } else if (name == "late") {
    // Answers wait in a queue. After a change back to 0, new ones still line up behind those
    // waiting, so their order holds.
    bench.faults.answersAfter = argument.toDouble();
  } else if (name == "stubborn") {
    bench.faults.stubbornKey = argument.toInt();
  } else if (name == "break") {
    // Only sets a flag: the connection breaks when the next data frame is sent, so nothing happens
    // while none goes out.
    bench.CloseInMidFrame();
  } else if (name == "unplug") {
    bench.Unplug();
  } else if (name == "plug") {
    bench.Plug();
  } else if (name == "show") {
    const Truth truth = bench.Now();
    // Relays are printed as eight binary digits with relay 0 on the right: relays 0 and 2 give
    // 00000101.
    Print(QString("rollers %1 rpm, engine %2 rpm, %3 kW at the wheels, relays %4, wheel base %5 mm, %6")
              .arg(truth.rollerRpm, 0, 'f', 0)
              .arg(truth.engineRpm, 0, 'f', 0)
              .arg(truth.wheelPower / 1000, 0, 'f', 1)
              .arg(bench.Relays(), 8, 2, QChar('0'))
              .arg(bench.WheelBase(), 0, 'f', 0)
              .arg(bench.Streams() ? "sending" : "stopped"));
    Print(QString("%1 kW at the engine, throttle %2 %, brake mode %3, brakes %4 and %5 %, fan %6")
              .arg(truth.enginePower / 1000, 0, 'f', 1)
              .arg(bench.Parameter(shared::CMD_THR1), 0, 'f', 0)
              .arg(bench.Parameter(shared::CMD_MODE))
              .arg(bench.model.brake[0] * 100, 0, 'f', 0)
              .arg(bench.model.brake[1] * 100, 0, 'f', 0)
              .arg(bench.Parameter(shared::CMD_AIR_SPEED_TEST), 0, 'f', 0));
  } else if (name == "quit") {
    QCoreApplication::quit();
  } else {
    Print(orders);
  }
}

int main(int argc, char** argv) {
  QCoreApplication application(argc, argv);
  QCommandLineParser parser;
  parser.setApplicationDescription(
      QString(
          "An acquisition unit with a bench and a car on it, all simulated.\n"
          "When the PC records, its driver pulls through a gear and coasts down; when the PC holds a speed with the "
          "brake, he gives full throttle.\n\n") +
      orders);
  parser.addHelpOption();
  auto add = [&parser](const char* name, const char* text, const char* value, const char* standard) {
    parser.addOption({name, text, value, standard});
  };
  add("port", "TCP port of the unit; -1 for none.", "number", "31099");
  add("serial", "Offer a serial port under this file name; \"auto\" leaves the name to the system.", "file", "");
  add("model", "Unit model, 1 to 6.", "number", "6");
  add("firmware", "Firmware version, 0 for the usual one of the model.", "number", "0");
  add("inertia", "Inertia of a roller set in kg*m^2.", "value", "4.7");
  add("diameter", "Roller diameter in mm.", "value", "325");
  add("strength", "The engine's torque, as a multiple of the small car's (41 HP).", "value", "1");
  add("brake", "Torque of a brake at full output in N*m.", "value", "600");
  parser.addOption({"four-sets", "Left and right rollers are measured apart."});
  parser.addOption({"four-hubs", "Four hubs, each with a brake of its own."});
  parser.addOption({"engine",
                    "An engine on its own bench. Relay 7 is its ignition and relay 6 its starter; analogue input 7 has "
                    "its oil pressure, 1 V a bar."});
  parser.addOption({"stepper", "A valve with a stepper motor on the first brake output."});
  parser.addOption({"throttle-stops", "The throttle lever has its stops at 12 and 88 % of its actuator."});
  parser.addOption({"console-relays", "The unit's console owns the relays."});
  parser.addOption({"no-driver", "Nobody drives unless an order says so."});
  parser.addOption(
      {"waiting-driver", "He settles in his gear and pulls when the PC opens the throttle, or when told to."});
  parser.addOption({"no-discovery", "Do not answer the network search for units."});
  parser.addOption({"log", "Print every command of the PC."});
  parser.process(application);

  bool good = true;
  // Reports a bad number but carries on, so that one start names all of them. The shared flag ends
  // the program later.
  auto number = [&parser, &good](const char* name) {
    bool read = false;
    const double value = parser.value(name).toDouble(&read);
    if (!read) std::fprintf(stderr, "--%s needs a number\n", name);
    good &= read;
    return value;
  };
  Options options;
  options.model = int(number("model"));
  options.firmware = int(number("firmware"));
  options.rollers.inertia = number("inertia");
  options.rollers.diameter = number("diameter") / 1000;
  options.rollers.brakeTorque = number("brake");
  const double strength = number("strength");
  // Replaces the whole vehicle, so it must come before the torque is scaled, and after the roller
  // values that it is given.
  if (parser.isSet("engine")) options.vehicle = EngineOnShaft(options.rollers);
  for (auto& point : options.vehicle.torque) point.second *= strength;
  options.rollers.fourSets = parser.isSet("four-sets");
  options.fourHubs = parser.isSet("four-hubs");
  options.stepperValve = parser.isSet("stepper");
  if (parser.isSet("throttle-stops")) options.throttle = {12, 88};
  options.consoleRelays = parser.isSet("console-relays");
  options.ownDriver = !parser.isSet("no-driver");
  options.driverWaits = parser.isSet("waiting-driver");
  const int port = int(number("port"));
  // Tested only if all numbers could be read, so one mistake is not reported twice. A negative
  // port passes and means no TCP; 65536 must not, as the cast to quint16 would turn it into 0,
  // which asks for any free port.
  if (good && (options.model < 1 || options.model > 6 || options.rollers.inertia <= 0 ||
               options.rollers.diameter <= 0 || strength <= 0 || port > 65535)) {
    std::fprintf(stderr, "There is no such bench: see --help.\n");
    good = false;
  }
  if (!good) return 1;

  VirtualBench bench(options);
  if (port >= 0) {
    // The port really opened, which differs from the wanted one when that is 0. A result of 0
    // means failure.
    const int opened = bench.ListenTcp(quint16(port));
    if (!opened) {
      std::fprintf(stderr, "Port %d is taken.\n", port);
      return 1;
    }
    Print(QString("Unit model %1 on TCP port %2").arg(options.model).arg(opened));
  }
  if (const QString name = parser.value("serial"); !name.isEmpty()) {
    const QString device = bench.OpenSerial(name == "auto" ? QString() : name);
    if (device.isEmpty()) {
      std::fprintf(stderr, "The serial port could not be made.\n");
      return 1;
    }
    Print("Unit on serial port " + device);
  }
  // Not fatal, unlike a failed TCP or serial link: the unit can still be reached directly.
  if (!parser.isSet("no-discovery") && !bench.AnswerDiscovery()) Print("Another unit answers the network search.");
  if (parser.isSet("log")) {
    // Commands swallowed by the "lose" fault do not show up, because the bench drops them before
    // it emits this signal.
    QObject::connect(&bench, &VirtualBench::Received, [](const Command& command) {
      QString text = command.key ? QString("%1 = %2").arg(command.key).arg(command.value) : QString(command.letter);
      // Neither a parameter nor a letter: the raw bytes are shown in hex.
      if (!command.key && !command.letter) text = command.bytes.toHex(' ');
      Print(QString("%1  %2%3").arg(command.time, 9, 'f', 3).arg(text, command.good ? "" : "  (wrong check byte)"));
    });
  }

  std::setvbuf(stdin, nullptr, _IONBF, 0);  // a line left in a buffer would wake nobody
  QSocketNotifier input(fileno(stdin), QSocketNotifier::Read);
  // Reads one line per wake-up. Further lines keep the descriptor readable, so the notifier fires
  // again for them.
  QObject::connect(&input, &QSocketNotifier::activated, [&bench, &input] {
    char line[1000];
    if (std::fgets(line, sizeof line, stdin)) {
      Obey(bench, QString::fromLocal8Bit(line).trimmed());
    } else {
      // At its end the input stays readable and would wake the loop without pause. The bench runs
      // on, but takes no more orders.
      input.setEnabled(false);
    }
  });
  // From here a 5 ms timer moves the bench by the real time elapsed, in steps of 1 ms.
  bench.Run();
  return application.exec();
}
