#pragma once

#include <QString>
#include <optional>

// Outside sources: external devices and the vehicle's own electronics, whose values become channels.
namespace app {

void ConnectSources();
void LoadSourceSettings();     // also after a reset or an import: sources that are started follow
void SourceSettingsChanged();  // by the operator: stores and applies them

// Each starts its sources. One that is not there, or goes away, is opened again every few seconds, but not during a
// run.
void InitObdii();
void OpenExternalDevices();
void InitKln();
void OpenPidUnit();

// At every supervisory tick: each looks after its sources and shows their state in the status bar.
void UpdateObdiiStatus();
void UpdateKlnStatus();
void UpdateCanStatusIcon();

void UnbindObdiiChannels();
void CloseObdii();
void CloseExternalDevices();  // all others; fan and motor are stopped first

void BindObdiiChannels();                  // and those of the other sources; nothing before they are started
void RegisterExternalChannels();           // after the unit's list of channels has taken their availability
void AddExternalChannelsToTest(int test);  // below 0: to the live channels
void SendExtChannelScale(int channel);     // the source of this live channel takes its user scale and offset

int AddObdiiQuery(int pid, const QString& request = {});  // its slot; -1 when the list is full or it is refused
bool ObdiiLinkOn();
int EcuRpmKey();  // of the engine speed that the vehicle reports; 0 when there is none
bool EcuListenerState();

struct VehicleElectronics;
VehicleElectronics IdentifyVehicle();

std::optional<QString> EgaStatusText();  // of the gas analyser; nothing without a port for it
void SendEgaCommand(int command);        // 0 stop, 1 measure, 2 zero

QString SetTestAirSpeed(float percent);  // the unit's output and the fan inverter; answers the value as text
void SetMotorControllerThrottle(float percent);
void SendPidUnitParameter(int key, float value);

void ShowObdii();                // frmOBDII
void ShowKln();                  // frmKLN
void ShowExternalDataSources();  // frmExternalDataSources

}  // namespace app
