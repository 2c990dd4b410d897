#include "engine/power/coast_down.h"

#include <algorithm>

#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"

namespace engine {

void MatchCoastDown(DynoTest& test) {
  TestDataT& header = test.header;
  header.start_valid = test.parts.first;
  header.valid_losses_pos = test.parts.end;
  const RollerPowerCalc& main = test.calculators[0];
  const ChannelSeries &speed = *main.speedChannel, &power = *main.powerChannel;
  const int32_t first = test.parts.released;
  const int32_t last = std::max(first, test.parts.coastEnd - header.delay_comp - 2);  // the filters reach beyond it
  int32_t passed = last;  // where the coast-down passed the speed of the sample
  for (int32_t i = 0; i < test.parts.end; ++i) {
    const float v = speed.Filtered(i);
    while (passed > first && speed.Filtered(passed) < v) --passed;
    while (passed < last && speed.Filtered(passed + 1) >= v) ++passed;
    // Faster than it ever was, the torque is the same; slower, the power falls with the square of the speed.
    const float faster = v / std::max(speed.Filtered(passed), 1.0f), share = faster < 1 ? faster * faster : faster;
    main.lossesChannel->Write(i, std::max(-power.Filtered(passed) * share, 0.0f));
  }
}

}  // namespace engine
