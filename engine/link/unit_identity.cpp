#include "engine/link/unit_identity.h"

#include <cstdlib>

#include "shared/bench.h"
#include "shared/unit_commands.h"

using namespace shared;

namespace engine {

namespace {

int16_t NumberAfter(const QByteArray& line, int start) {
  return static_cast<int16_t>(std::strtol(line.constData() + start, nullptr, 10));
}

}  // namespace

void UnitIdentity::ReadLine(const QByteArray& line) {
  if (line.startsWith('$')) {
    listsThermocouples = line.contains('I') || line.contains('T');
  } else if (line.startsWith("%QV-")) {
    reportedModel = NumberAfter(line, 4);
    if (reportedModel == 1 && firmware == 0) model = firmware = 1;
  } else if (line.startsWith("%V-")) {
    firmware = NumberAfter(line, 3);
    switch (reportedModel) {
      case 0:
        break;
      case 2:
        model = firmware >= 5 ? DEVICE_QV1_PLUS : listsThermocouples ? DEVICE_QV3 : DEVICE_QV1;
        break;
      case 3:
        model = DEVICE_QV1_PLUS;
        break;
      default:
        model = reportedModel;
    }
    if (model > 0) lastModel = model;
    reportedModel = 0;
  }
}

int UnitIdentity::BrakeOutputs() const {
  switch (model) {
    case DEVICE_QV1:
    case DEVICE_QV3:
      return 0;
    case DEVICE_QV5:
      return 2;
    case DEVICE_QV6:
      return 4;
    default:
      return 1;
  }
}

bool UnitIdentity::Takes(int key) const {
  const bool basic = key == CMD_TC1 || key == CMD_TC2 || key == CMD_LC_ZERO || key == CMD_LC_SCALE;
  const bool throttle = key >= CMD_THR1 && key <= CMD_THR2_MAX;
  if (SendsBareRecords()) return basic || (firmware == 4 && throttle);
  if (model == DEVICE_QV1) return basic || throttle || key == CMD_PRESCALER || key == CMD_TEETH || key == CMD_RELAYS;
  return true;
}

}  // namespace engine
