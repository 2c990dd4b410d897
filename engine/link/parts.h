#pragma once

#include <QByteArray>
#include <deque>

#include "engine/data/formula_engine.h"
#include "engine/engine.h"
#include "engine/link/bench_control.h"
#include "engine/link/channel_intake.h"
#include "engine/link/command_sender.h"
#include "engine/link/daq_link.h"
#include "engine/link/frame_gaps.h"
#include "engine/link/gear_ratio.h"
#include "engine/link/ramp_control.h"
#include "engine/link/recording_control.h"
#include "engine/link/resistance_meter.h"
#include "engine/link/unit_identity.h"
#include "engine/link/unit_parser.h"
#include "engine/link/unit_settings.h"

namespace engine {

// What the link is made of.
struct DaqLink::Parts {
  Parts(Engine& engine, DaqLink& link)
      : commands(*engine.transport, unit),
        settings(*engine.transport),
        channels(engine, link),
        ramp(link),
        recording(engine, link, ramp),
        ratio(link),
        bench(engine, link),
        resistance(link) {}

  UnitIdentity unit;
  UnitParser parser{unit};
  CommandSender commands;
  UnitSettings settings;
  ChannelIntake channels;
  RampControl ramp;
  RecordingControl recording;
  GearRatioEstimate ratio;
  BenchControl bench;
  ResistanceMeter resistance;
  FrameGaps gaps;

  struct Echo {
    int key;
    float value;
  };
  std::deque<Echo> echoes;  // until the program reads them
  std::deque<QByteArray> lines;
  std::deque<QByteArray> identityLines;  // still to be looked at for model and firmware
  int relayDifferences = 0;              // frames in a row whose relay state differs from what is shown
  FormulaEngine fanFormula;
  bool hasFanFormula = false;
};

}  // namespace engine
