#pragma once

// Where the technician sets up the bench: configuration, password, the unit and its parameters, the channels.
#include "app/config/config.h"
#include "app/configwindows/hooks.h"

namespace app {

// The access level for one opening, 0 to 3; -1 when the operator gave up. It asks only where a password guards.
int AskConfigurationPassword();
void ShowConfiguration(int level);  // frmConfiguration, modal; the caller saves the settings afterwards
void CloseConfiguration();
void ChangeUnits();  // the operator has chosen others, in Bench: all that is stored in shown units goes with them

void ShowPIDConfiguration();         // frmPIDConfiguration: all parameters of the unit
bool AskForFullAccess();             // by the password, unless the access level needs none
void AskForPIDConfiguration();       // the same for a caller that has not checked the access level
UnitWindow* OpenPIDConfiguration();  // null while it is closed

void SearchUnit();          // frmAutoComms, modal
void ShowEthernetConfig();  // frmEthernetConfig

void ShowChannelConfiguration();  // frmChannelConf, modal
void ShowAddChannel();            // frmAddChannel, for the selected test; nothing without one

QString ChannelEntry(int key, const QString& name);  // "31-Engine", for lists

}  // namespace app
