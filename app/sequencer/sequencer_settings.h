#pragma once

#include <QString>
#include <array>
#include <cstdint>

namespace app {

// The settings of section "sequencer". SequencerState has those that the run control needs as well.
struct SequencerValues {
  // The fixed profile: hold the start speed, ramp up, hold, ramp down, hold the end speed.
  float seqStart = 3000, seqMax = 12000, seqEnd = 2000;
  std::array<float, 5> seqTime = {2, 10, 0, 2, 2};
  float seqThrottle_full = 100, seqOPR_time = 2, seqCLR_time = 2;

  QString FileName_seq, FileName_csv;
  float OriginalFreq = 200;
  int16_t close_throttle = 1;
};
extern SequencerValues SequencerSettings;

void LoadSequencerSettings();
void SaveSequencerSettings();

struct ProfileRampRates {
  float rising, falling;  // rpm/s
};
ProfileRampRates ComputeProfileRampRates();

}  // namespace app
