#include "engine/link/simulation_replay.h"

#include <limits>

#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/daq_link.h"
#include "engine/link/numbers.h"
#include "engine/link/unit_param_store.h"
#include "platform/clock.h"
#include "platform/timer.h"
#include "shared/channel_keys.h"
#include "shared/config_exchange.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

namespace engine {

using namespace shared;

namespace {

// The channels of the simulation test, whatever their keys.
enum Column { Place, Target, Throttle, Latitude, Longitude, Relays, Gear };

constexpr double notPaused = -1;
constexpr int32_t justStarted = 1;  // microseconds: a time of 0 tells the host that the replay is over

}  // namespace

struct SimulationReplay::State {
  platform::Timer timer;
  double start = 0, pausedAt = notPaused;  // seconds
  int lastRelays = -1;
};

SimulationReplay::SimulationReplay(Engine& engine) : engine(engine), state(std::make_unique<State>()) {
  state->timer.setInterval(15);
  QObject::connect(&state->timer, &platform::Timer::timeout, [this] { Step(); });
}

SimulationReplay::~SimulationReplay() = default;

void SimulationReplay::Command(int32_t command) {
  if (command == 0) {
    state->timer.stop();
    time = 0;
  } else if (command == -2) {
    if (state->pausedAt == notPaused) {
      state->pausedAt = platform::Now();
    } else {
      state->start += platform::Now() - state->pausedAt;
      state->pausedAt = notPaused;
    }
  } else if (command == 1 && !state->timer.isActive()) {
    state->start = platform::Now();
    state->pausedAt = notPaused;
    state->lastRelays = -1;
    position = 0;
    time = justStarted;
    engine.link->RecCtrl(CTRL_target_gear, 0);
    engine.link->RecCtrl(CTRL_Odometer, 0);
    state->timer.start();
  }
}

void SimulationReplay::Send(int key, float value) {
  engine.link->SendCommand(static_cast<int16_t>(key), value);
  engine.parameters->SetConfig(CFG_CURR_VALUE, static_cast<int16_t>(key), value);
}

void SimulationReplay::Step() {
  if (state->pausedAt != notPaused) return;
  const double elapsed = platform::Now() - state->start;
  time = static_cast<int32_t>(std::clamp<double>(elapsed * 1e6, justStarted, std::numeric_limits<int32_t>::max()));

  const DynoTest& course = engine.Simulation();
  const auto columns = static_cast<int>(course.channels.size());
  if (columns <= Throttle) return state->timer.stop();
  const int32_t size = course.channels[Place]->size;
  const auto at = [&course](int32_t sample, int column) { return course.DataMatrix(sample, column); };

  DaqLink& link = *engine.link;
  const bool byDistance = link.RecCtrl(CTRL_Simulation_Type) == 1;
  const double reached = byDistance ? link.RecCtrl(CTRL_Odometer) : elapsed;
  if (byDistance) link.RecCtrl(CTRL_road_A, 0);
  position = std::max(position, 0);
  while (position < size && reached > at(position, Place)) ++position;
  if (position >= size) {
    position = time = 0;
    link.RecCtrl(CTRL_Odometer, 0);
    return state->timer.stop();
  }

  float throttle = at(position, Throttle);
  if (byDistance) {
    const int32_t before = std::max(position - 1, 0);
    const float span = std::max(at(position, Place) - at(before, Place), 1.0F);
    const float part = (link.RecCtrl(CTRL_Odometer) - at(before, Place)) / span;
    const auto between = [&](int column) {
      return at(before, column) + (at(position, column) - at(before, column)) * part;
    };
    const float load = between(Target);
    link.RecCtrl(CTRL_road_A, load);
    link.SetKeyValue(CH_RD_COEF_A, load, static_cast<uint16_t>(Whole(load)));
    throttle = between(Throttle);
  } else {
    Send(CMD_PID_TARGET, at(position, Target));
  }
  Send(CMD_THR1, throttle);

  if (columns > Relays) {
    const auto relays = static_cast<int>(Whole(at(position, Relays)) & 255);
    if (relays != state->lastRelays) link.SendCommand(CMD_RELAYS, static_cast<float>(relays));
    state->lastRelays = relays;
  }
  if (columns > Gear) link.RecCtrl(CTRL_target_gear, at(position, Gear));
  const auto show = [&](int column, int key) {
    const float degrees = at(position, column);
    if (columns > column) link.SetKeyValue(key, degrees, static_cast<uint16_t>(Whole(degrees * 100)));
  };
  show(Longitude, CH_GPS_LON);
  show(Latitude, CH_GPS_LAT);
}

}  // namespace engine
