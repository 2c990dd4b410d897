#pragma once

#include <optional>

namespace engine {

// Tells data frames that never arrived from those that came late or damaged.
class FrameGaps {
 public:
  struct Gap {
    bool mayFollow = false;  // the frame may follow a gap: its speeds may have changed over more than one frame's time
    int missing = 0;         // frames before this one
    int missedEarlier = 0;   // of a unit that does not count its frames: known only when no late ones have come
  };

  // With the unit's own frame number, if it has one. Else the clock tells, but only while frames are due all the time.
  Gap GoodFrame(std::optional<int> number, bool streams, double now);
  void DamagedFrame();

 private:
  Gap ByNumber(int number);
  Gap ByClock(double now);

  std::optional<int> lastNumber;
  bool countsByOne = false;
  int damaged = 0;     // since the last good frame
  int unnumbered = 0;  // frames since the last number, the damaged ones too
  int surplus = 0;     // frames counted too many: one damaged frame may look like two

  std::optional<double> lastArrival, pauseBegan;
  double pauseEnded = 0;
  int sincePause = 0;  // frames
};

}  // namespace engine
