#pragma once

#include <QComboBox>
#include <QString>

// The set-up of each bench, in the sections "dyno1", "dyno2", ... of the settings. One is selected and lives in Config,
// in Bench, in the engine and among the cached unit parameters; every change is saved at once.
//
// A profile number at or below 0 means the selected one, and -1 on loading the single profile of a settings file.
namespace app {

void FillDynoProfileCombo(QComboBox* combo);  // combo may be null: reads the number of the selected profile only

int LoadDynoProfile(int profile = 0);  // selects it; answers its number
void SaveDynoProfile(int profile = 0);
void SendDynoProfileToUnit();
bool ChooseDynoProfile(int profile);  // for program and unit; false while somebody has the bench
// At a connection, once the parameters are agreed: the unit gets the profile's calibration, gear ratio, drive mode and
// prescaler where its own differ. A calibration that the profile lacks is the unit's. Runs events.
// False when something has to wait, since the brake holds a driver.
bool MatchUnitWithProfile();

int AddDynoProfile(int copyOf = 0);  // with the maps of that one; answers its number; the caller saves it
void DeleteDynoProfile(int profile);

// Controller maps: "PID_map", "Brake_map", "Brake_time", "Airspeed_map" with their two engine maps, MAP_TYPE_ENUM.
void LoadMap(int profile, const QString& key, int xMap, int yMap);
void SaveMap(const QString& key, int xMap, int yMap);

// Static losses and the losses formula; `test` receives the table.
void LoadLossesSettings(int test, int profile = 0);
void SaveLossesSettings(int profile = 0);  // those of the live test

// A single axle with two sensors on unit model 5: the drive mode that measures both.
void ApplyTwoSensorAxleMode(QWidget* window);

}  // namespace app
