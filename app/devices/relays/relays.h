#pragma once

#include <QObject>
#include <functional>

#include "app/config/config.h"

// The eight relays of the unit. Either the PC owns them and sends their mask, or the unit's console does: then the PC
// only presses its buttons, and the unit reports what became of that (ConsoleRelayMode).
namespace app {

enum Relay : int {
  RELAY_LAST = -1,  // the one that SetRelay was given last
  RELAY_BED_OUT,
  RELAY_BED_IN,
  RELAY_LIFT,
  RELAY_FUNC,
  RELAY_FAN2,
  RELAY_FAN1,
  RELAY_START,
  RELAY_IGNITION,
  RELAY_COUNT
};

int RelayMask();           // bit n is relay n
int MomentaryRelayMask();  // those that are on only while they are held: the console's bed and starter

// --- Switching -------------------------------------------------------------------------------------------------------

// A button: state 1 is its press, which toggles, and 0 its release. A momentary relay is held from the one to the
// other; the release of any key or mouse button, another window or a lost link end the press too. With `force` the
// relay takes the state, whoever owns it.
void SetRelay(int relay, int state, bool force = false);
// For whoever means on or off, however often he says so. The console's momentary relays stay as they are.
void RequestRelayState(int relay, bool on);
// The same for a motor, momentary or not. Say "on" again with every poll: a hold may have been ended meanwhile.
void DriveRelay(int relay, bool on);
void ReleaseHeldRelay();
void StopRelayMotors();  // bed and starter, also one that latches
void SwitchAllRelaysOff();

// --- What the main window hands over ---------------------------------------------------------------------------------

void ApplyRelayOutputs(int mask);  // a mask was sent or reported: fans, buttons and the warning of the lift follow
void SyncRelaysFromUnit();         // with every data frame
void RelayTimersTick();            // switches off those whose on-time is over
void EndRelayMotors(WayOut way);   // they do not outlast the link or the program
void ForgetRelays();               // the unit is gone

// --- Names, on-times and looks ---------------------------------------------------------------------------------------

void LoadRelaySettings();
void SaveRelaySettings();
void ClearRelayTimers();  // on-times hold for one session

QString RelayDefaultName(int relay);
QString RelayUserName(int relay);                    // empty when he gave none
void RelayUserName(int relay, const QString& name);  // is stored at once
QString RelayCaption(int relay);                     // the default name, and after a carriage return the user's

int RelayColor(int relay, bool on);  // 0x00BBGGRR
bool IsRelayShownOn(int relay);
void ShowRelaysOff();                                              // until a mask is sent or reported
void FollowRelays(QObject* follower, std::function<void()> show);  // after each change of these, while it lives

}  // namespace app
