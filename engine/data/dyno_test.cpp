#include "engine/data/dyno_test.h"

#include "engine/engine.h"
#include "engine/link/unit_param_store.h"
#include "shared/bench.h"

namespace engine {

using namespace shared;

DynoTest::DynoTest(Engine& engine, Kind kind) : engine(engine) {
  header.this_is_grid = kind != Stored;
  header.this_is_simul = kind == Simulation;
  header.RollerFilter = engine.options.RollerFilter;
  header.HFfilter = engine.options.HFfilter;
  header.LPfilter = std::min<int16_t>(engine.options.LPfilter, 50);
  indexOfKey.fill(-1);
}

DynoTest::~DynoTest() = default;

int32_t DynoTest::TestSize() const {
  return channels.empty() ? 0 : header.testsize;
}

void DynoTest::TestSize(int32_t size) {
  if (size < 0 || size > ChannelSeries::maxSize) return;
  header.testsize = size;
  for (const auto& channel : channels) channel->Resize(size);
  RecomputeDelays();  // and up to where peaks count
}

float DynoTest::EffectiveRatio() const {
  return header.ratio_ * header.slip_comp;
}

void DynoTest::RecomputeRollers() {
  const bool perWheel = header.qvx_device == DEVICE_QV6;
  switch (header._awd_mode) {
    case AWD_NO:
      header.rollers = perWheel ? 3 : 1;
      break;
    case AWD_2_AWD:
      header.rollers = perWheel ? 5 : 3;
      break;
    case AWD_4_HUB:
      header.rollers = 5;
      break;
  }
}

int32_t DynoTest::DefaultRollersArray() const {
  const bool twoSensors = header.dyno_type == DT_CAR_SINGLE_AXLE_2_SENSOR || header.dyno_type == DT_CAR_AWD_4_SENSORS;
  int drive = header.transmission;
  if (header.awd_link_corr > 0 && drive < 2) drive = 2;

  if (header.qvx_device == DEVICE_QV6) {
    switch (drive) {
      case 0:
        return twoSensors ? 0x1011 : 0x11;
      case 1:
        return twoSensors ? 0x10101 : 0x101;
      case 2:
        return twoSensors ? 0x11111 : 0x111;
      case 3:
        return 0x1011;
      case 4:
        return 0x10101;
      case 5:
        return 0x11111;
    }
  } else if (header.qvx_device == DEVICE_QV1_PLUS || header.qvx_device == DEVICE_QV5) {
    if (engine.parameters->IsLegacy()) return header._awd_mode ? 0x111 : 0x1;
    switch (drive) {
      case 0:
        return twoSensors ? 0x111 : 0x11;
      case 1:
        return 0x101;
      case 2:
        return 0x111;
    }
  }
  return 0x1;
}

}  // namespace engine
