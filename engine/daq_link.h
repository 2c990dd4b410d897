#pragma once

#include <QString>
#include <array>
#include <cstdint>
#include <memory>

#include "shared/slot.h"

namespace engine {

class Engine;

// The engine's side of the acquisition unit: parses its bytes, keeps a live value per channel key, sends commands, and
// steps the recording. It knows no port and no widget.
class DaqLink {
 public:
  explicit DaqLink(Engine& engine);
  ~DaqLink();

  void Receive(int byte);  // one byte from the unit, or -1 when nothing waits

  // Settings and states by number (REC_CTRL_TYPE).
  float RecCtrl(int item) const;
  void RecCtrl(int item, float value);

  // Commands to the unit, and what came back.
  void SendCommand(int16_t key, float value);
  float ReadCommand(int16_t key);  // the last value sent
  float ReadCmdBuffer(int16_t id);
  QString GetCommsString();

  // Live values by channel key.
  void SetLiveValue(int key, float value);
  void SetKeyValue(int key, float value, uint16_t raw, float factor);
  float LiveValue(int key) const { return live[key & 255]; }
  uint16_t RawValue(int key) const { return raw[key & 255]; }
  void RawValue(int key, uint16_t value) { raw[key & 255] = value; }
  int16_t Timeout(int key) const { return timeout[key & 255]; }
  void Timeout(int key, int16_t ticks) { timeout[key & 255] = ticks; }
  const float* LiveAddress(int key) const { return &live[key & 255]; }
  const int16_t* TimeoutAddress(int key) const { return &timeout[key & 255]; }

  // Values that another library publishes: read on every tick until the address is taken back (null).
  void SetSlot(int key, shared::ValueSlot* slot);
  shared::ValueSlot* Slot(int key) const { return slots[key & 255]; }

  // Points of a controller map (MAP_TYPE_ENUM).
  float Map(int type, int point) const;
  void Map(int type, int point, float value);

  // The steps of a tick, in the order in which the engine calls them.
  void CountDownTimeouts();
  void ResendCommands();
  bool PauseStep();  // true while the start of a recording holds everything back
  void ScanSlots();
  void FormulaOutputStep();
  void OutsideControlStep();
  void RampRateStep();

  bool connectionPending = false, connected = false;

 private:
  Engine& engine;
  std::array<float, 256> live{}, previousFrame{};
  std::array<uint16_t, 256> raw{};
  std::array<int16_t, 256> timeout{};
  std::array<shared::ValueSlot*, 256> slots{};
};

}  // namespace engine
