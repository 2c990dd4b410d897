#pragma once

#include <QString>
#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "shared/slot.h"

namespace engine {

class DynoTest;
class Engine;
struct UnitIdentity;
struct UnitMessage;
struct UnitRecord;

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
  int16_t PortInput();     // reads and takes one byte out of turn, -1 when there is none or the link pauses
  void Receive(int byte);  // one byte from the unit, or -1 when nothing waits

  // Settings and states by number (REC_CTRL_TYPE). Every write of CTRL_waiting raises OnRecModeChanged.
  float RecCtrl(int item) const;
  void RecCtrl(int item, float value);
  void RecomputeThresholds();  // after a change of the roller diameter

  // Commands to the unit, and what came back.
  void SendCommand(int16_t key, float value);
  void SendBrakes(float percent);  // to all, on a bench with four hubs to four
  float ReadCommand(int16_t key);  // the last value sent
  float ReadCmdBuffer(int16_t id);
  bool IsUnderWay(int key) const;  // ordered just now: what the unit reports may be older
  double Unheard() const;          // seconds for which the unit has not confirmed an order that makes the bench safe
  double StatusTime() const { return statusTime; }  // when a good frame last told relays and mode
  QString GetCommsString();
  void FormulaOutput(const QString& formula);  // sent as fan output on every step; an empty one ends that

  // The unit's own settings (CONFIG_ID), answered by OnExtConfig, and the definitions of its CAN channels (CAN_FIELD).
  int16_t EnquiryConfigData(int item);
  int16_t SendEthernetConfig(int item, const QString& value);
  int16_t SetCanData(int16_t channel, int field, int32_t value);
  int32_t GetCANdata(int16_t channel, int field) const;

  // Live values by channel key. One that is not set again in time becomes 0.
  static constexpr int16_t frameTimeout = 70, slowTimeout = 180;  // in ticks
  void SetLiveValue(int key, float value);
  void SetKeyValue(int key, float value, uint16_t raw, float factor = 1);
  void SetKeyValue(int key, float value);  // with the whole part as raw value
  void ForgetValue(int key);               // it is missing from now on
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

  // An alarm has applied the brakes: no brake map and no braked coast-down changes them, until the host lets them go or
  // somebody has taken the unit out of its brake mode.
  void KeepEmergencyBrake(bool on) { keepsEmergencyBrake = on; }
  bool IsEmergencyBraked() const;

  bool IsConnected() const { return connected; }  // the unit sends; the port may be open without that

  // What the parts of the link share.
  const UnitIdentity& Unit() const;
  float& Item(int item) { return items[item]; }                         // a write without what it sets off
  int Choice(int item) const { return static_cast<int>(items[item]); }  // an item that holds an enumeration
  float LastSent(int key) const { return lastSent[key & 255]; }
  void LastSent(int key, float value) { lastSent[key & 255] = value; }
  void SendOnce(int key, float value);  // without a second try or a trace in the last values sent
  void EnterState(int state);           // within a frame; its event follows when the frame is stored
  DynoTest& ReceivingTest() const;      // what the next frame goes into
  int32_t LastSample() const;           // the live test's newest whole one
  float Load() const;                   // N·m, of the cells at the rollers in use together
  float BrakeOutput() const;            // average of the rollers in use
  float RollerDiameter() const;         // at least 10 mm
  float RollerTeeth() const;            // at least 1
  float CounterClock() const;           // never 0

 private:
  struct Parts;

  void Handle(UnitMessage& message);
  void HandleChannel(const UnitRecord& record);
  void HandleEcho(const UnitRecord& record);
  void HandleRecords(const std::vector<UnitRecord>& records);
  void HandleText(const QByteArray& line);
  void CompleteFrame(const UnitMessage& frame);
  void BridgeGap(const UnitMessage& frame);
  void RepeatFrame();
  void ProcessReceived();
  void ProcessBlock(const std::vector<UnitRecord>& records);
  void ProcessMainRoller(bool fine);
  void CheckRelays();
  void WatchSilence();
  void FireConnected();
  void CountDownTimeouts();
  void ScanSlots();
  void FormulaStep();
  void OutsideControlStep();
  void CheckRollerSettings();
  float SpeedPerRpm() const;
  float LeadingSpeed() const;  // the filtered speed of engine, vehicle or rollers, as the operator set the thresholds

  Engine& engine;
  std::unique_ptr<Parts> parts;
  std::array<float, 118> items;
  std::array<float, 256> live{}, previousFrame{}, lastSent{};
  std::array<uint16_t, 256> raw{};
  std::array<int16_t, 256> timeout{};
  std::array<bool, 128> received{};  // in the frame that is coming in
  std::array<shared::ValueSlot*, 256> slots{};
  bool connectionPending = false, connected = false, firingConnected = false, firingDisconnected = false;
  bool stateChanged = false, keepsEmergencyBrake = false;
  double statusTime = -1;
  double lastByte = -1;  // when the unit's last byte came; negative once the silence after it has been dealt with
};

}  // namespace engine
