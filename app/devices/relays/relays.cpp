/*
 * Keeps the relay mask and switches relays in two ways: with ConsoleRelayMode above 0 a press goes
 * out as CMD_CONS_RELAY and the console reports what came of it; otherwise, or when forced, the
 * whole mask goes out as CMD_RELAYS. SetRelay takes presses, while RequestRelayState and
 * DriveRelay serve callers that want a given state. A new mask takes effect through
 * ApplyRelayOutputs, which tells the followers, the fans and the lift warning. Until
 * SyncRelaysFromUnit hears from the console, ExpectedRelayMask fills in what was asked for.
 */
#include "app/devices/relays/relays.h"

#include <array>

#include "app/config/config.h"
#include "app/devices/relays/press_watch.h"
#include "app/devices/relays/wheel_base.h"
#include "app/services/services.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "platform/clock.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

namespace {

constexpr int noRelay = -1;
constexpr int motorRelays = 1 << RELAY_BED_OUT | 1 << RELAY_BED_IN | 1 << RELAY_START;
constexpr double relayReportTime = 1.5;  // a unit that stands still reports twice a second
constexpr double consoleTime = 0.4;      // after a press: by then the console has acted, and has said so
constexpr int morePresses = 2;           // to switch something on: later it may surprise somebody

struct RelayOutput {
  QString storedCaption;  // empty without a name of the user's
  float onTime = 0;       // seconds
  platform::Deadline offTime;

  // What the console was asked for and has not reported yet.
  platform::Deadline reportDue;
  bool wanted = false;
  bool wasReversed = false;  // then a report that agrees may be older than both requests
  double askedAt = 0;
  int presses = 0;  // that may follow when this one gets lost: none after one by hand
  // After 1.5 s without an agreeing report the request no longer counts in ExpectedRelayMask, and
  // the mask alone holds again.
  bool IsPending() const { return reportDue.IsSet() && !reportDue.Passed(); }
};

// Lives as long as the engine whose unit has the relays.
struct RelayBoard : QObject {
  using QObject::QObject;

  std::array<RelayOutput, RELAY_COUNT> outputs;
  int mask = 0, momentary = 0;
  // Relays switched on through the mask. The console does not let go of these by itself, so
  // StopRelayMotors has to send them off.
  int forcedOn = 0;
  int last = 0, held = noRelay;
  bool shownOff = false;
  bool motorMayRun = false;  // the link was lost while one was on
  platform::Timer picRelayTimer{100, [] { SetRelay(RELAY_LAST, 1); }};
  PressWatch watch{ReleaseHeldRelay};
};

struct RelayFollower {
  QPointer<QObject> owner;
  std::function<void()> show;
};
std::vector<RelayFollower> relayFollowers;

}  // namespace

static RelayBoard& Board() {
  // The board is a child of the engine, so it dies with it and the QPointer turns null. A new
  // engine gets an empty board, without names, on-times or momentary relays until
  // LoadRelaySettings runs.
  static QPointer<RelayBoard> board;
  QObject* const owner = EngineControl ? static_cast<QObject*>(EngineControl) : qApp;
  if (board && board->parent() != owner) delete board;
  if (!board) board = new RelayBoard(owner);
  return *board;
}

static int RelayBit(int relay) {
  return 1 << relay;
}

static bool IsMomentary(int relay) {
  return Board().momentary & RelayBit(relay);
}

int RelayMask() {
  return Board().mask;
}

int MomentaryRelayMask() {
  return Board().momentary;
}

static void ShowRelays() {
  // First, because the function of a follower that is gone may still point into it.
  std::erase_if(relayFollowers, [](const RelayFollower& follower) { return !follower.owner; });
  for (const RelayFollower& follower : relayFollowers) follower.show();
}

// --- Switching -------------------------------------------------------------------------------------------------------

// As it will be when the console has done what it was asked for.
static int ExpectedRelayMask() {
  int mask = Board().mask;
  for (int relay = 0; relay < RELAY_COUNT; ++relay) {
    const RelayOutput& output = Board().outputs[size_t(relay)];
    // With a mask of 0100, relay 0 asked to go on and relay 2 asked to go off, this gives 0001.
    if (output.IsPending()) mask = output.wanted ? mask | RelayBit(relay) : mask & ~RelayBit(relay);
  }
  return mask;
}

static void AwaitReport(int relay, bool on, int presses = 0) {
  if (ConsoleRelayMode <= 0) return;
  RelayOutput& output = Board().outputs[size_t(relay)];
  output.askedAt = platform::Now();
  output.presses = presses;
  // Reads the former request, so it must come before wanted and reportDue are set. On and then off
  // within 1.5 s marks a reversal, and the mark stays while requests follow each other that
  // closely.
  output.wasReversed = output.IsPending() && (output.wasReversed || output.wanted != on);
  output.wanted = on;
  output.reportDue.Set(relayReportTime);
}

static void PressConsoleRelay(int relay) {
  // A press toggles, so it asks for the opposite of the expected state: two quick presses want on
  // and then off, even before the first report.
  if (!IsMomentary(relay)) AwaitReport(relay, !(ExpectedRelayMask() & RelayBit(relay)));
  SendUnitParameter(CMD_CONS_RELAY, RelayBit(relay));
}

// It would undo a press that the unit gets before it.
static bool IsMaskUnderWay() {
  return EngineControl->Core().link->IsUnderWay(CMD_RELAYS);
}

// A press is lost when the console still reports the former state long after it.
static void TakeRelayReport(int relay, bool isOn) {
  RelayOutput& output = Board().outputs[size_t(relay)];
  // For a press at 10.0 s, a status from 10.3 s may still show the former state; one from 10.5 s
  // counts.
  const bool isNew = EngineControl->Core().link->StatusTime() > output.askedAt + consoleTime;
  if (output.wanted == isOn) {
    if (output.wasReversed && !isNew) return;
    output.reportDue.Clear();
    output.presses = 0;
  } else if (isNew && output.presses > 0 && !IsMaskUnderWay()) {
    // Only switching on uses up the presses: with morePresses = 2 the console is pressed three
    // times at most. Switching off is repeated for as long as new reports say on.
    AwaitReport(relay, output.wanted, output.wanted ? output.presses - 1 : output.presses);
    SendUnitParameter(CMD_CONS_RELAY, RelayBit(relay));
  }
}

static void SendRelayState(int relay, bool on) {
  RelayBoard& board = Board();
  const int bit = RelayBit(relay);
  // The mask is sent to a unit that connects later: a motor would start with nobody expecting it.
  if (on && (bit & motorRelays) && !UnitConnected) return;
  board.forcedOn = on ? board.forcedOn | bit : board.forcedOn & ~bit;
  int mask = on ? ExpectedRelayMask() | bit : ExpectedRelayMask() & ~bit;
  // A starter that is reported on because somebody holds it would stay on.
  if (ConsoleRelayMode > 0) mask &= ~board.momentary | board.forcedOn;
  AwaitReport(relay, on);
  RelayOutput& output = board.outputs[size_t(relay)];
  // Each sending of on starts the time afresh; going off by any cause clears it, so that no late
  // switch-off follows.
  if (on && output.onTime > 0) {
    output.offTime.Set(output.onTime);
  } else {
    output.offTime.Clear();
  }
  // Shown at once, without waiting for the console; its next report replaces this mask.
  ApplyRelayOutputs(mask);
  SendUnitParameter(CMD_RELAYS, mask);
}

// A console press toggles, and its release needs no message. Forced and momentary relays take the
// state as given. The others toggle at every state but 0, so SetRelay(relay, 1) switches one off
// that is on.
static void SwitchRelay(int relay, int state, bool force) {
  if (!force && ConsoleRelayMode > 0) {
    if (state != 0) PressConsoleRelay(relay);
  } else if (force || IsMomentary(relay)) {
    if (state == 0 || state == 1) SendRelayState(relay, state == 1);
  } else if (state != 0) {
    SendRelayState(relay, !(RelayMask() & RelayBit(relay)));
  }
}

static int StopRepeating() {
  RelayBoard& board = Board();
  board.picRelayTimer.stop();
  board.watch.Watch(false);
  return std::exchange(board.held, noRelay);
}

void ReleaseHeldRelay() {
  const int relay = StopRepeating();
  if (relay != noRelay && ConsoleRelayMode <= 0) SendRelayState(relay, false);  // the console lets go by itself
}

void SetRelay(int relay, int state, bool force) {
  RelayBoard& board = Board();
  if (relay == RELAY_LAST) relay = board.last;
  if (relay < 0 || relay >= RELAY_COUNT) return;
  ConsoleRelayMode = std::max(ConsoleRelayMode, 0);
  // Only one relay is held at a time: pressing another lets go of it first.
  if (relay != board.held) ReleaseHeldRelay();
  board.last = relay;
  SwitchRelay(relay, state, force);
  if (!IsMomentary(relay) || state == 0) {
    StopRepeating();
  } else if (board.held != relay) {
    // A momentary relay has now been pressed once; from here the timer repeats the press every 100
    // ms through RELAY_LAST, which is this relay for as long as it is held. After a forced press,
    // the repeats go the normal way.
    board.held = relay;
    board.picRelayTimer.start();
    board.watch.Watch(!force);  // no finger holds what an alarm has switched
    SwitchRelay(relay, 1, false);
  }
}

// Compared with the expected state, not the reported one: otherwise a second call before the
// report would press again and toggle the relay back. A momentary relay is switched here only
// without a console.
void RequestRelayState(int relay, bool on) {
  if (relay < 0 || relay >= RELAY_COUNT) return;
  if (IsMomentary(relay)) {
    if (ConsoleRelayMode == 0) SetRelay(relay, on);
  } else if (on != bool(ExpectedRelayMask() & RelayBit(relay))) {
    // A press would be undone by a mask that is still under way, so the state then goes out as a
    // mask too.
    ConsoleRelayMode > 0 && !IsMaskUnderWay() ? SetRelay(relay, 1) : SetRelay(relay, on, true);
  }
  RelayOutput& output = Board().outputs[size_t(relay)];
  // SetRelay has left presses at 0, as for a press by hand. This also lets a request that was
  // already pending be repeated.
  if (output.IsPending()) output.presses = morePresses;
}

void DriveRelay(int relay, bool on) {
  if (relay < 0 || relay >= RELAY_COUNT) return;
  if (!IsMomentary(relay)) return RequestRelayState(relay, on);
  // Only a change is passed on, so this may be called over and over with the same state; the timer
  // does the repeating.
  if (on != (Board().held == relay)) SetRelay(relay, on);
}

void SwitchAllRelaysOff() {
  StopWheelBaseDrive();
  // Before the mask goes out, or the next repeat would switch a relay on again.
  StopRepeating();
  Board().forcedOn = 0;
  for (int relay = 0; relay < RELAY_COUNT; ++relay) {
    AwaitReport(relay, false);
    Board().outputs[size_t(relay)].offTime.Clear();
  }
  ApplyRelayOutputs(0);
  SendUnitParameter(CMD_RELAYS, 0);
}

// --- What follows the mask -------------------------------------------------------------------------------------------

static void FollowFanRelays(int before, int now) {
  const int fans = (Config.set_air_speed_on_fan1 > 0 ? RelayBit(RELAY_FAN1) : 0) |
                   (Config.set_air_speed_on_fan2 > 0 ? RelayBit(RELAY_FAN2) : 0);
  // Bits that have just been set, and in the next line those just cleared; a fan relay that stays
  // as it was sends nothing.
  if (now & ~before & fans) SendUnitParameter(CMD_AIR_SPEED_TEST, float(Config.last_air_speed));
  if (before & ~now & fans) SendUnitParameter(CMD_AIR_SPEED_TEST, 0);
}

static void WarnOfLift(int before, int now) {
  if (!IsCarDyno() || ConnectionState <= LINK_CONNECTING) return;
  // A window that comes or goes would end the press that holds the bed or the starter.
  if (((before ^ now) & ~Board().momentary) == 0) return;
  if (TellsOfEmergencyStop()) return;
  // Finds the window only if it is open already, so a lift that goes off opens none just to clear
  // it.
  frmWarning* warning = platform::Loaded<frmWarning>();
  if (ConsoleRelayMode != 0 && (now & RelayBit(RELAY_LIFT))) {
    if (DoNotShowRollersBlocked) return;
    warning = platform::Get<frmWarning>();
    warning->show_warning_code = texts::RollersBlocked;
    warning->show_close_option = true;
  } else if (warning) {
    warning->show_warning_code = 0;
  }
  if (warning) warning->timer0.start();
}

void ApplyRelayOutputs(int mask) {
  RelayBoard& board = Board();
  const int before = std::exchange(board.mask, mask);
  // The new mask is stored and shownOff cleared before the followers look, for they read both.
  // After ShowRelaysOff they are told even if the mask is the same; fans and warning follow only a
  // real change.
  if (std::exchange(board.shownOff, false) || mask != before) ShowRelays();
  if (mask == before) return;
  FollowFanRelays(before, mask);
  WarnOfLift(before, mask);
}

void SyncRelaysFromUnit() {
  if (!EngineControl || EngineControl->ChTimeout(CH_STATUS_RELAYS) <= 0) return;
  // The high byte holds the relays, the low byte the brake mode: 0x0503 means relays 0 and 2 on,
  // and mode 3.
  const auto status = uint16_t(int(EngineControl->ChRaw(CH_STATUS_RELAYS)));
  if (RecCtrlInt(CTRL_has_commands) != 0 && ConsoleRelayMode > 0) {
    const int reported = status >> 8;
    for (int relay = 0; relay < RELAY_COUNT; ++relay) TakeRelayReport(relay, reported & RelayBit(relay));
    ApplyRelayOutputs(reported);
  }
  float mode = float(status & 255);
  if (RecCtrlInt(CTRL_has_LPC) != 0 || GetUnitParameter(CMD_MODE) == mode) return;
  // The status may be older than a mode that is just being sent, and would put the former one
  // back.
  if (EngineControl->Core().link->IsUnderWay(CMD_MODE)) return;
  SetUnitParameter(CMD_MODE, mode);
  ApplyUnitParameter(CMD_MODE, mode);
}

void RelayTimersTick() {
  for (int relay = 0; relay < RELAY_COUNT; ++relay) {
    // Forced, because a plain 0 does nothing to a relay that toggles. Switching off clears
    // offTime, so this happens once.
    if (Board().outputs[size_t(relay)].offTime.Passed()) SetRelay(relay, 0, true);
  }
}

void StopRelayMotors() {
  RelayBoard& board = Board();
  // Read before the held relay is released, which may already take it out of the mask.
  const bool mayRun = std::exchange(board.motorMayRun, false) || (board.mask & motorRelays);
  const int forced = std::exchange(board.forcedOn, board.forcedOn & ~motorRelays) & motorRelays;
  StopWheelBaseDrive();
  ReleaseHeldRelay();
  if (ConsoleRelayMode > 0 ? forced == 0 : !mayRun) return;  // the console lets go of what it was not forced to hold
  ApplyRelayOutputs(ExpectedRelayMask() & ~motorRelays);
  SendUnitParameter(CMD_RELAYS, board.mask);
}

void EndRelayMotors(WayOut way) {
  if (IsOfRun(way)) return;
  const bool mayRun = Board().motorMayRun || (Board().mask & motorRelays);
  StopRelayMotors();
  // The off that was sent may not have arrived over a lost link. The mark makes the next stop send
  // it again without a console, though the mask no longer shows a motor.
  Board().motorMayRun = mayRun && way == WayOut::LinkLost;
}

void ForgetRelays() {
  Board().forcedOn = 0;
  for (RelayOutput& output : Board().outputs) {
    output.reportDue.Clear();
    // A request to switch on is given up; one to switch off keeps its presses, so a console that
    // still reports on is pressed again.
    if (output.wanted) output.presses = 0;
  }
  ApplyRelayOutputs(0);
}

// --- Names, on-times and looks ---------------------------------------------------------------------------------------

static QString RelayKey(const char* name, int relay) {
  return name + QString::number(relay);
}

void LoadRelaySettings() {
  RelayBoard& board = Board();
  const int momentary = ConsoleRelayMode != 0 ? motorRelays : 0;
  if (momentary != board.momentary) ReleaseHeldRelay();  // its repeated press would toggle it from now on
  board.momentary = momentary;
  for (int relay = 0; relay < RELAY_COUNT; ++relay) {
    const auto stored = [relay](const char* name) {
      return platform::Settings().Get(settingsOwner, "relays", RelayKey(name, relay));
    };
    RelayOutput& output = board.outputs[size_t(relay)];
    // Without a stored name the present one stays.
    if (const QString caption = stored("func_name_"); !caption.isEmpty()) output.storedCaption = caption;
    output.onTime = float(ParseDecimal(stored("timer_")));
  }
  ShowRelays();
}

void SaveRelaySettings() {
  for (int relay = 0; relay < RELAY_COUNT; ++relay) {
    const RelayOutput& output = Board().outputs[size_t(relay)];
    if (output.storedCaption.isEmpty()) {
      platform::Settings().Delete(settingsOwner, "relays", RelayKey("func_name_", relay));
    } else {
      platform::Settings().Set(settingsOwner, "relays", RelayKey("func_name_", relay), output.storedCaption);
    }
    platform::Settings().Set(settingsOwner, "relays", RelayKey("timer_", relay), PlainNumber(output.onTime));
  }
}

void ClearRelayTimers() {
  for (RelayOutput& output : Board().outputs) output.onTime = 0;
}

QString RelayDefaultName(int relay) {
  static constexpr std::array<std::pair<int, const char*>, RELAY_COUNT> names = {{{78, "Bed Out"},
                                                                                  {77, "Bed In"},
                                                                                  {76, "Lift"},
                                                                                  {75, "Func"},
                                                                                  {74, "Fan 2"},
                                                                                  {73, "Fan 1"},
                                                                                  {72, "Start"},
                                                                                  {38, "Ignition"}}};
  // The table is in the order of the relay numbers, from 0; at() throws for a number outside it.
  const auto& [text, name] = names.at(size_t(relay));
  return LangText(text).isEmpty() ? name : LangText(text);
}

QString RelayUserName(int relay) {
  const QString& caption = Board().outputs.at(size_t(relay)).storedCaption;
  // "Fan 1\rBlower" gives "Blower". Without a '\r' indexOf is -1, so mid(0) gives the whole
  // caption.
  return caption.mid(caption.indexOf('\r') + 1);
}

void RelayUserName(int relay, const QString& name) {
  Board().outputs.at(size_t(relay)).storedCaption = name.isEmpty() ? QString() : RelayDefaultName(relay) + '\r' + name;
  SaveRelaySettings();
  ShowRelays();
}

QString RelayCaption(int relay) {
  const QString name = RelayUserName(relay);
  // The default name is looked up anew instead of taken from storedCaption, so it follows the
  // language.
  return name.isEmpty() ? RelayDefaultName(relay) : RelayDefaultName(relay) + '\r' + name;
}

int RelayColor(int relay, bool on) {
  // Red is in the lowest byte, blue in the highest.
  constexpr int red = 0x0000FF, darkRed = 0x000040, green = 0x00C000, black = 0;
  if (IsMomentary(relay)) return on ? red : darkRed;
  return on ? green : black;
}

bool IsRelayShownOn(int relay) {
  return !Board().shownOff && (RelayMask() & RelayBit(relay));
}

void ShowRelaysOff() {
  // Changes only the look: RelayMask still tells the state, and the next ApplyRelayOutputs ends
  // this.
  Board().shownOff = true;
  ShowRelays();
}

void FollowRelays(QObject* follower, std::function<void()> show) {
  // show is not called here, only at the next change; the entry goes once the follower is
  // destroyed.
  relayFollowers.push_back({follower, std::move(show)});
}

}  // namespace app
