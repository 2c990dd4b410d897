#include "engine/link/unit_param_table.h"

#include <iterator>

#include "shared/unit_commands.h"

namespace engine {

namespace {

constexpr float percent10 = 0.09775171f;  // 100 % in 10 bits
constexpr float percent8 = 0.3921569f;    // and in 8
constexpr float fixed8 = 0.00390625f;     // 8 binary places

// By key, from 160 on.
constexpr UnitParam unitParams[] = {
    {"Brake 3", percent10, 0, 100, 1, 6, false, 2},  // 160
    {"Brake 4", percent10, 0, 100, 1, 6, false, 2},
    {"LoadCell3 Zero", 1, 0, 65535, 0, 6, false, 2},
    {"LoadCell3 Scale", 2, -65535, 65535, 0, 6, true, 2},
    {"LoadCell4 Zero", 1, 0, 65535, 0, 6, false, 2},
    {"LoadCell4 Scale", 2, -65535, 65535, 0, 6, true, 2},
    {"HUB-4 KP (LR)", fixed8, 0, 127, 2, 6, false, 1},
    {"HUB-4 TI (LR)", fixed8, 0, 127, 2, 6, false, 1},
    {"", 1, 0, 0, 0, 0, false, 1},
    {"", 1, 0, 0, 0, 0, false, 1},
    {"", 1, 0, 0, 0, 0, false, 1},  // 170
    {"", 1, 0, 0, 0, 0, false, 1},
    {"", 1, 0, 0, 0, 0, false, 1},
    {"", 1, 0, 0, 0, 0, false, 1},
    {"", 1, 0, 0, 0, 0, false, 1},
    {"PGA", 1, 0, 0, 0, 0, false, 1},
    {"RPM Increment", 1, 0, 0, 0, 0, false, 1},
    {"TC1 Comp", 1, 0, 0, 0, 0, false, 1},
    {"TC2 Comp", 1, 0, 0, 0, 0, false, 1},
    {"", 1, 0, 0, 0, 0, false, 1},
    {"RPM Target 2", 0.5f, 0, 0, 0, 5, false, 1},  // 180
    {"", 1, 0, 0, 0, 0, false, 1},
    {"", 1, 0, 0, 0, 0, false, 1},
    {"Td Max", fixed8, 0, 127, 3, 5, false, 1},
    {"Overlapped Brake", 1, 0, 0, 0, 0, false, 1},
    {"Step. Motor Min Pos", 1, 0, 0, 0, 0, false, 1},
    {"Step. Motor Max Pos", 1, 0, 0, 0, 0, false, 1},
    {"Step. Motor Freq.", 1, 0, 0, 0, 0, false, 1},
    {"QVx Options 2", 1, 0, 65535, 0, 5, true, 1},
    {"", 1, 0, 0, 0, 0, false, 1},
    {"Ramp OFF Threshold", 1, 0, 0, 0, 5, false, 1},  // 190
    {"Variable PID", 0.0002f, -5, 5, 3, 5, true, 1},
    {"Config ID", 1, 0, 0, 0, 5, false, 1},
    {"Ramp Rate", 0.5f, -15000, 15000, 0, 0, true, 1},
    {"Brake 1", percent10, 0, 100, 1, 4, false, 2},
    {"THR1 Open Rate", 1, 1, 255, 0, 4, false, 1},
    {"TD", fixed8, 0, 127, 3, 4, false, 1},
    {"Prescaler", 1, 0, 16, 0, 4, false, 1},
    {"Ratio", fixed8, 0, 127, 3, 4, false, 1},
    {"Min RPM", 0.5f, 0, 32000, 0, 5, false, 1},
    {"Max RPM", 0.5f, 0, 32000, 0, 5, false, 1},  // 200
    {"TI", fixed8, 0, 127, 2, 4, false, 1},
    {"THR1 Close Rate", 1, 1, 255, 0, 4, false, 1},
    {"", 1, 0, 0, 0, 0, false, 1},
    {"", fixed8, 0, 127, 3, 0, false, 1},
    {"Mode", 1, 0, 0, 0, 0, false, 1},
    {"Teeth", 1, 1, 255, 0, 4, false, 1},
    {"Brake Offset", percent10, 0, 100, 1, 4, false, 1},
    {"KP", fixed8, 0.01f, 127, 2, 4, false, 1},
    {"KP(a)", fixed8, 0, 127, 2, 4, false, 1},
    {"Target RPM", 0.5f, 0, 32000, 0, 0, false, 1},  // 210
    {"Relays", 1, 0, 255, 0, 0, false, 1},
    {"THR1", percent8, 0, 100, 1, 0, false, 1},
    {"THR1 Min", percent8, 0, 100, 1, 1, false, 1},
    {"THR1 Max", percent8, 0, 100, 1, 1, false, 1},
    {"THR2", percent8, 0, 100, 1, 0, false, 1},
    {"THR2 Min", percent8, 0, 100, 1, 4, false, 1},
    {"THR2 Max", percent8, 0, 100, 1, 4, false, 1},
    {"LoadCell Zero", 1, 0, 65535, 0, 4, false, 2},
    {"LoadCell Scale", 2, -65535, 65535, 0, 4, true, 2},
    {"reserved_0xDC", 1, 0, 0, 0, 0, false, 1},  // 220
    {"reserved_0xDD", fixed8, 0, 127, 3, 0, false, 1},
    {"reserved_0xDE", fixed8, 0, 127, 1, 4, false, 1},
    {"Road TI", fixed8, 0, 127, 2, 4, false, 1},
    {"Approx", 1, 0, 0, 0, 4, false, 1},
    {"Air Speed Min", 0.5f, 0, 32000, 0, 4, false, 1},
    {"Air Speed Max", 0.5f, 0, 32000, 0, 4, false, 1},
    {"D.Time-Ac.Filter", 1, 0, 0, 0, 5, false, 1},
    {"TQ TD", fixed8, 0, 0, 3, 4, false, 1},
    {"Brake 2", percent10, 0, 100, 1, 4, false, 2},
    {"Ratio2", fixed8, 0, 127, 3, 0, false, 1},  // 230
    {"AWD TD", fixed8, 0, 127, 2, 5, false, 1},
    {"Ramp Threshold", 0.5f, 100, 1000, 0, 4, false, 1},
    {"AWD TI", fixed8, 0, 127, 2, 5, false, 1},
    {"Max Roller", 0.5f, 0, 32000, 0, 5, false, 1},
    {"Air Speed Test", 0.1f, 0, 100, 0, 0, false, 1},
    {"Min Roller", 0.5f, 0, 32000, 0, 5, false, 1},
    {"Drive Mode", 1, 0, 5, 0, 0, false, 1},
    {"Teeth2", 1, 0, 255, 0, 4, false, 1},
    {"Brake Panic", percent10, 0, 100, 1, 5, false, 1},
    {"AWD KP", fixed8, 0, 127, 2, 5, false, 1},  // 240
    {"AWD Rol Thresh.", 1, 0, 1000, 0, 5, false, 1},
    {"PID Freq", 1, 0, 1000, 0, 5, false, 1},
    {"AWD Filter", 1, 1, 50, 0, 5, false, 1},
    {"RPM Silent Time", 1, 6000, 18000, 0, 4, false, 1},
    {"Brake Nom.Tq", 1, 0, 0, 0, 5, false, 1},
    {"TQ KP", fixed8, 0, 127, 2, 5, false, 1},
    {"TQ Ti", fixed8, 0, 127, 2, 5, false, 1},
    {"TQ Demand", 0.5f, 0, 0, 1, 5, false, 1},
    {"Load Cell Filter", 1, 0, 15, 0, 0, false, 0},
    {"LoadCell2 Zero", 1, 0, 65535, 0, 5, false, 2},  // 250
    {"LoadCell2 Scale", 2, -65535, 65535, 0, 5, true, 2},
    {"QVx options", 1, 0, 65535, 0, 5, false, 1},
    {"Config CRC", 1, 0, 65535, 0, 0, false, 1},
};
static_assert(std::size(unitParams) == shared::CMD_MAX_KEY - shared::CMD_MIN_KEY + 1);

}  // namespace

const UnitParam* FindUnitParam(int key) {
  return key < shared::CMD_MIN_KEY || key > shared::CMD_MAX_KEY ? nullptr : &unitParams[key - shared::CMD_MIN_KEY];
}

}  // namespace engine
