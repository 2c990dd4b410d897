#pragma once

#include <QString>
#include <array>
#include <cstdint>
#include <memory>

#include "shared/slot.h"

namespace engine {

class BenchControl;
class CanOutput;
class ChannelIntake;
class CommandSender;
class Engine;
class FormulaEngine;
class GearRatioEstimate;
class RampControl;
class RecordingControl;
class ResistanceMeter;
class UnitParser;
class UnitSettings;
struct UnitIdentity;
struct UnitMessage;

// The engine's side of the acquisition unit: takes what its bytes say into one live value per channel key, sends
// commands, and steps the recording. It knows no port and no widget. Its parts lie in engine/link/.
class DaqLink {
 public:
  explicit DaqLink(Engine& engine);
  ~DaqLink();
  DaqLink(const DaqLink&) = delete;
  DaqLink& operator=(const DaqLink&) = delete;

  // One 15 ms step: timeouts, re-sends, outside values, controls, then every waiting byte. Handlers of its events wait
  // for the unit and run the next step inside.
  void Tick();
  int16_t PortInput();      // reads and takes one byte out of turn, -1 when there is none or the link pauses
  void Receive(int byte);  // one byte from the unit, or -1 when nothing waits

  // Settings and states by number (REC_CTRL_TYPE). Every write of CTRL_waiting raises OnRecModeChanged.
  float RecCtrl(int item) const;
  void RecCtrl(int item, float value);
  void RecomputeThresholds();  // after a change of the roller diameter

  // Commands to the unit, and what came back.
  void SendCommand(int16_t key, float value);
  float ReadCommand(int16_t key);  // the last value sent
  float ReadCmdBuffer(int16_t id);
  QString GetCommsString();
  void FormulaOutput(const QString& formula);  // sent as fan output on every step; an empty one ends that

  // The unit's own settings (CONFIG_ID), answered by OnExtConfig, and the definitions of its CAN channels (CAN_FIELD).
  int16_t EnquiryConfigData(int item);
  int16_t SendEthernetConfig(int item, const QString& value);
  int16_t SetCanData(int16_t channel, int field, int32_t value);
  int32_t GetCANdata(int16_t channel, int field) const;

  // Live values by channel key.
  void SetLiveValue(int key, float value);
  void SetKeyValue(int key, float value, uint16_t raw, float factor = 1);
  float LiveValue(int key) const { return live[key & 255]; }
  uint16_t RawValue(int key) const { return raw[key & 255]; }
  void RawValue(int key, uint16_t value) { raw[key & 255] = value; }
  int16_t Timeout(int key) const { return timeout[key & 255]; }
  void Timeout(int key, int16_t ticks) { timeout[key & 255] = ticks; }
  const float* LiveAddress(int key) const { return &live[key & 255]; }
  const int16_t* TimeoutAddress(int key) const { return &timeout[key & 255]; }

  // Values that another library publishes: read on every tick until the address is taken back (null).
  void SetSlot(int key, shared::ValueSlot* slot) { slots[key & 255] = slot; }
  shared::ValueSlot* Slot(int key) const { return slots[key & 255]; }

  // Points 0 to 19 of a controller map (MAP_TYPE_ENUM); -1 where there is none.
  float Map(int type, int point) const;
  void Map(int type, int point, float value);

  // What the controllers do at each sample that a test has taken from a frame: road load, gains, brake maps.
  void SampleStep(int testMode, float rollerSpeed, float torque, int32_t position);

  bool IsConnected() const { return connected; }  // the unit sends; the port may be open without that

  // For the parts of the link.
  float& Item(int item) { return items[item]; }  // a write without what it sets off
  float LastSent(int key) const;
  void EnterState(int state);  // a run state of the link's own making, with its event
  float BrakeOutput() const;   // average of the enabled rollers
  const UnitIdentity& Unit() const { return *unit; }

 private:
  friend class ChannelIntake;
  void Handle(const UnitMessage& message);
  void HandleParameter(const UnitMessage& message);
  void HandleText(const QByteArray& line);
  void CompleteFrame(bool good);
  void CountDownTimeouts();
  bool PauseStep();
  void ScanSlots();
  void OutsideControlStep();
  void Silence();
  void FireConnected();

  Engine& engine;
  std::array<float, 118> items;
  std::array<float, 256> live{}, previousFrame{};
  std::array<uint16_t, 256> raw{};
  std::array<int16_t, 256> timeout{};
  std::array<shared::ValueSlot*, 256> slots{};
  std::unique_ptr<UnitIdentity> unit;
  bool connected = false;
};

}  // namespace engine
