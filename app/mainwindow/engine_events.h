#pragma once

#include "engine/control/qview41.h"
#include "platform/clock.h"
#include "platform/timer.h"

namespace app {

// Hands every event of the engine to those who work with it. Lives as long as the engine.
class EngineEvents : public QObject {
 public:
  explicit EngineEvents(engine::QVView41* engine);

 private:
  void Connect();
  void TakeFrame(int position);
  void TakeCommands();
  void TakeLines();
  void TakeItem(int item, const QString& data);
  void CountRunningHours();
  void ForgetStream();

  engine::QVView41& engine;
  platform::Deadline nextChannelRefresh{0}, nextAlarmCheck{0};
  int turningFrames = 0;
  platform::Timer streamEnds{300, [this] { ForgetStream(); }};  // started anew by every frame
};

extern bool FrameSeen;  // the unit has sent something since the last tick

}  // namespace app
