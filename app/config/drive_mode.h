#pragma once

#include <QComboBox>
#include <QString>

// The rollers or hubs in use (WD_MODES), and what follows from them.
namespace app {

// Sends the mode to the unit, keeps it in the bench profile and asks for the channels that come with it. The mode may
// be corrected in place. The window shows the hourglass meanwhile.
void SetDriveMode(QWidget* window, int& mode);

bool OffersDriveMode(int mode);

// The modes that bench and unit offer, each as its code, "-" and a label. The label beside the list may be null.
void FillDriveModeCombo(QComboBox* combo, QWidget* label = nullptr);
void SelectComboByCode(QComboBox* combo, const QString& code);  // the first entry when none has it
QString DriveModeText(int mode);                                // "FWD", "RWD", ...

bool IsCarDyno();

// The live test takes the inertias and diameters of the rollers in use: live power and torque are calculated with them.
void ApplyLiveTestInertias();
void ApplyLiveTestDiameters();
float MassOfRollers();  // in use, as the vehicle feels it, in kg

bool IsHubBench();
float TyreOnHubs();  // mm, of a vehicle on hubs; 0 on rollers

bool Options2Bit0Clear();  // the unit's inputs have the low resolution
void UpdateAnalogScaling();

}  // namespace app
