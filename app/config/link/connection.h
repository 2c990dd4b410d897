#pragma once

#include <QByteArray>
#include <QString>

#include "platform/clock.h"

// The program's view of the link to the unit, from the first byte to the loss of the unit.
namespace app {

enum : int { LINK_DOWN, LINK_CONNECTING, LINK_DECIDE, LINK_STOPPED, LINK_RUNNING };  // the last two are connected
extern int ConnectionState;

// Asks for a state and answers the one entered. With LINK_DECIDE the unit runs or stops as the open windows need it.
int SetConnectionState(int state);
void UpdateConnectionStatus(bool connected);  // sets UnitConnected, and begins to connect while the link is down
bool LiveDataNeeded();
bool IsSpeedCurrent();    // else the unit's data are missing, and a speed of 0 is no standstill
void KeepUnitGoing();     // twice a second while it is connected: one that hears nothing falls silent
void DecideOnLiveData();  // a window that needs live values has come or gone; nothing happens without a unit

// What HearUnit hands over from the engine.
void RunConnectSequence();  // OnConnected
bool AwaitsUnit();          // since the program has started or the link was lost: nobody knows what its brake does
void OnUnitDisconnected();  // OnDisconnected
void OnUnitIdentified();    // it begins to say what it is
void OnUnitData();          // a data frame
void SetUnitModel(int model);

int EffectivePrescaler(int& teeth);
int DriveModeToAwdMode(int driveMode);  // WD_MODES, AWD_MODE
void SendRollerSettingsToUnit();

void AskChannelList();      // its answer is taken whenever it comes
void TellUnit(char order);  // of one letter: S stop, R run, C channels, V version, & parameters

extern platform::Deadline StopResendTime;       // from then on a connecting unit is told to stop once more
extern platform::Deadline ConnectDebounceTime;  // until then the link may come and go; Set(0) ends that

extern bool UnitConnected;    // as the main window shows it; UpdateConnectionStatus sets it
extern bool KeepUnitRunning;  // it is told to run on every tick
extern bool FrameSeen;        // it has sent something since the last tick

// What the unit said of itself in its lines of text. Without a unit the texts are "---".
extern QString UnitVersionText, UnitPidTypeText, UnitAwdText, UnitMacText;
extern QString BrakeTableReply;     // its brake table: hexadecimal bytes with "-" between them
extern QString FirstCanDefinition;  // that of its first CAN channel; empty when it has not told
extern int UnitOvType;              // as the configuration shows it: 0 "1 setting", 1 "2 settings", 2 "New Accel"
extern bool FourHubUnit;
extern int ConsoleRelayMode;  // 1 its console owns the relays, 0 the PC, -1 not known
extern bool StepperHomed;     // a homing run was asked for since it is connected

// The unit's list of channels. Whoever asks for it with "C" clears the deadline first.
extern bool ChannelListReceived;
extern QByteArray ChannelListText;
extern platform::Deadline ChannelListDeadline;  // once it has passed a list is ignored

}  // namespace app
