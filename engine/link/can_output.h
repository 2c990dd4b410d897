#pragma once

namespace engine {

class DaqLink;
class Engine;
class UnitSettings;

// Live values and the throttle on the unit's CAN bus, at every frame.
void SendCanOutput(const Engine& engine, const DaqLink& link, UnitSettings& unit);

}  // namespace engine
