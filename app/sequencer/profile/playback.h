#pragma once

#include <QString>

// A drive profile in the engine's simulation test, which the engine plays back by itself.
namespace app {

bool LoadCsvProfile(const QString& path);  // a failure is shown, and leaves no profile to play
bool IsProfileLoaded(const QString& path);
int ProfileRowCount();  // 0 without a profile
void ForgetProfile();

void StartCsvPlayback();
void UpdateCsvPlayback();  // shows where it is
void StopCsvPlayback();
void StopReplayedMotors();  // bed and starter

void AddProfileGpsChannels(int test);  // a new test records the track that is played

}  // namespace app
