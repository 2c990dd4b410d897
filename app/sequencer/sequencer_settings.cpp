#include "app/sequencer/sequencer_settings.h"

#include <cmath>

#include "app/config/config.h"
#include "app/sequencer/script/script_run.h"

namespace app {

SequencerValues SequencerSettings;

static std::vector<std::pair<QString, NumberBinding>> SequencerNumbers() {
  SequencerValues& values = SequencerSettings;
  std::vector<std::pair<QString, NumberBinding>> numbers = {
      {"seqStart", BoundTo(values.seqStart)},
      {"seqMax", BoundTo(values.seqMax)},
      {"seqEnd", BoundTo(values.seqEnd)},
      {"seqThrottle_full", BoundTo(values.seqThrottle_full)},
      {"seqOPR_time", BoundTo(values.seqOPR_time)},
      {"seqCLR_time", BoundTo(values.seqCLR_time)},
      {"OriginalFreq", BoundTo(values.OriginalFreq)},
      {"close_throttle", BoundTo(values.close_throttle)},
      {"stop_engine", BoundTo(SequencerState.stop_engine)},
      {"stop_air_speed", BoundTo(SequencerState.stop_air_speed)},
      {"time_to_stop_airspeed", BoundTo(SequencerState.time_to_stop_airspeed)},
      {"sequencer_type", BoundTo(SequencerState.sequencer_type)},
  };
  for (size_t i = 0; i < values.seqTime.size(); ++i) {
    numbers.emplace_back("seqTime" + QString::number(i), BoundTo(values.seqTime[i]));
  }
  return numbers;
}

// No exported configuration holds these settings: they name files of this computer.
void LoadSequencerSettings() {
  const auto stored = [](const QString& key, const QString& fallback = {}) {
    return platform::Settings().Get(settingsOwner, "sequencer", key, fallback);
  };
  SequencerSettings = {};
  SequencerState = {};
  LoadSequenceScript(platform::Settings().Get(settingsOwner, "frmSequencer", "txtFile", {}));
  for (const auto& [key, number] : SequencerNumbers())
    number.set(TextValue(stored(key, PlainNumber(float(number.get())))));
  SequencerState.time_to_stop_airspeed = std::min<int16_t>(SequencerState.time_to_stop_airspeed, 100);
  SequencerSettings.FileName_seq = stored("FileName_seq");
  SequencerSettings.FileName_csv = stored("FileName_csv");
}

void SaveSequencerSettings() {
  const auto store = [](const QString& key, const QString& text) {
    platform::Settings().Set(settingsOwner, "sequencer", key, text);
  };
  for (const auto& [key, number] : SequencerNumbers()) store(key, PlainNumber(float(number.get())));
  store("FileName_seq", SequencerSettings.FileName_seq);
  store("FileName_csv", SequencerSettings.FileName_csv);
}

ProfileRampRates ComputeProfileRampRates() {
  const SequencerValues& values = SequencerSettings;
  const auto rate = [](float rpm, float seconds) { return seconds == 0 ? 0 : std::floor(rpm / seconds); };
  return {rate(values.seqMax - values.seqStart, values.seqTime[1]),
          rate(values.seqEnd - values.seqMax, values.seqTime[3])};
}

}  // namespace app
