#include "app/config/link/unit_messages.h"

#include <algorithm>

#include "app/config/config_values.h"
#include "app/config/hooks.h"
#include "app/config/link/config_exchange.h"
#include "app/config/link/connection.h"
#include "app/config/link/frm_connecting.h"
#include "app/config/link/unit_parameters.h"
#include "app/config/link/unit_window.h"
#include "app/services/services.h"
#include "engine/control/qview41.h"
#include "platform/text.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/config_exchange.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

using namespace shared;

namespace app {

static constexpr double clockStep = 921600, fastClock = 2500000;

static void SetClock(double frequency) {
  UnitClockFrequency = frequency;
  RecCtrl(CTRL_pic_clk, float(frequency));
  ShowConnectionStep(ConnectionStep::Clock);
}

// The engine takes model and firmware from their lines itself, but only after this: its values are still the old ones.
static void TakeModel(int model) {
  if (model == 2) {
    // Two sister models report the same number: the bigger one has a load cell.
    model = Config.AvailableChannelKeys.contains(char(CH_LCELL1)) ? DEVICE_QV3 : DEVICE_QV1;
    if (UnitModel() < model) {
      RecCtrl(CTRL_qvx_device, float(model));
      hooks::UpdateQVxEnables();
    }
  }
  if (model < DEVICE_QV6) FourHubUnit = false;
  if (RecCtrlInt(CTRL_vFW) <= 0) RecCtrl(CTRL_vFW, float(std::max(model, 1)));
  if (RecCtrlInt(CTRL_has_commands) != 0) SetClock(clockStep);
}

static void TakeFirmware() {
  if (Config.AutoQvx) SetUnitModel(UnitModel());
  RecCtrl(CTRL_qv4_checksum, RecCtrlInt(CTRL_vFW) > 4);
  if (UnitModel() > DEVICE_QV3) {
    UnitPidTypeText = "KI";
    UnitOvType = 0;
  }
  ShowConnectionStep(ConnectionStep::Model);
  ShowConnectionStep(ConnectionStep::FirmwareType);
}

static void TakeRelayOwner(int mode) {
  if (ConsoleRelayMode == mode) return;
  ConsoleRelayMode = mode;
  hooks::LoadRelaySettings();
}

void ParseUnitMessage(QString line) {
  FrameSeen = true;
  const auto is = [&line](const char* begin) { return line.startsWith(QLatin1String(begin)); };

  if (is("%QV-")) {
    OnUnitIdentified();
    TakeModel(int(TextValue(line.mid(4, 1))));
  }
  if (is("%V-")) TakeFirmware();
  if (is("%F-")) {
    const double rate = TextValue(line.mid(3, 2));
    FrameRate = qRound(rate) > 0 ? rate : samplesPerSecond;
    ShowConnectionStep(ConnectionStep::FirstFrequency);
  }
  if (is("%X-")) {
    const double factor = TextValue(line.mid(3));
    if (factor > 0) SetClock(factor == 3 ? fastClock : factor * clockStep);
  }
  if (is("%K-")) {  // what follows three fields is a message of its own
    line.remove(0, 3);
    for (int field = 0; field < 3; ++field) PopToken(line, '|');
  }
  if (is("$")) {
    if (ChannelListDeadline.Passed()) return;
    ProcessAvailableChannels(line);
    ShowConnectionStep(ConnectionStep::Channels);
  }
  if (is("%ver:")) {
    UnitVersionText = line.mid(5);
    TellWindows(&UnitWindow::UnitTextsChanged);
    ShowConnectionStep(ConnectionStep::Version);
  }
  if (is("%PANIC")) hooks::HandleEmergencyStop();
  if (is("%SYNC")) platform::Get<frmWarning>()->ShowWarning(LangText(texts::RollersNotSynchronised));
  if (is("%RATIO")) hooks::ShowRatioWindow();
  if (is("%TI")) {
    UnitPidTypeText = "TI";
    TellWindows(&UnitWindow::UnitTextsChanged);
    ShowConnectionStep(ConnectionStep::ControllerType);
  }
  if (is("%TD")) UnitOvType = 1;
  if (is("%TA")) UnitOvType = 2;
  if (is("%ECHO")) RecCtrl(CTRL_echo_cmd_enabled, -1);
  if (is("%AWD")) UnitAwdText = "YES";
  if (is("%RT")) TakeRelayOwner(1);
  if (is("%RC")) TakeRelayOwner(0);
  if (is("%HUB4")) FourHubUnit = true;
  if (is("%AL")) hooks::SetAnalogResolution(true);
  if (is("%STP")) Config.StepperEnabled = 1;
}

void ProcessAvailableChannels(const QString& line) {
  ChannelListDeadline.Set(60);
  const QByteArray keys = platform::ToBytes(line);
  if (std::any_of(keys.begin(), keys.end(), [](char key) { return uint8_t(key) < 24 || uint8_t(key) > 127; })) return;

  ChannelListText = Config.AvailableChannelKeys = keys;
  hooks::TakeOfferedChannels(keys);
  ChannelListReceived = true;
  TellWindows(&UnitWindow::ChannelListChanged);
}

static void TakeLines() {
  FrameSeen = true;
  for (QString line; !(line = EngineControl->GetCommsString()).isEmpty();) {
    if (line.startsWith("###")) {
      // Not before the unit's framing is known: the frames of one that still streams may read as this.
      if (ConnectionState >= LINK_STOPPED) hooks::RemoteButtonStart();
    } else {
      ParseUnitMessage(line);
    }
  }
}

// What the unit reports while it keeps its own configuration.
static bool IsLiveParameter(int key) {
  return key == CMD_MODE || key == CMD_PID_TARGET || key == CMD_RELAYS || key == CMD_THR1;
}

static void TakeCommands() {
  for (;;) {
    float value = EngineControl->ReadCmdBuffer(0);  // stays in the buffer until its key is read
    const int key = qRound(EngineControl->ReadCmdBuffer(1));
    if (key == -1) return;
    if (key == CMD_CONS_BUTTONS) hooks::RemoteButtonPressed(qRound(value));
    if (Config.DisableQV5reconfig && !IsLiveParameter(key)) continue;
    // A window may correct the value: the corrected one is kept.
    OnUnitParameterReceived(key, value);
    ApplyUnitParameter(key, value, true);
    OnUnitParameterReceived(key, value);
  }
}

static void TakeItem(int item, const QString& data) {
  if (item == CFG_MAC) UnitMacText = data;
  if (item == CFG_BRAKE_TABLE_CMD) BrakeTableReply = data;
  if (item == CH_CAN_BASE) FirstCanDefinition = data;
  TellWindows(&UnitWindow::UnitItemReceived, item, data);
}

void HearUnit() {
  using Control = engine::QVView41;
  Control* control = EngineControl;
  const auto hear = [control](auto event, auto handler) { QObject::connect(control, event, control, handler); };
  hear(&Control::OnConnected, RunConnectSequence);
  hear(&Control::OnDisconnected, OnUnitDisconnected);
  hear(&Control::OnDataFrame, OnUnitData);
  hear(&Control::OnString, TakeLines);
  hear(&Control::OnCommand, TakeCommands);
  hear(&Control::OnExtConfig, TakeItem);
  hear(&Control::OnConfigOK, OnUnitConfigFrame);
  hear(&Control::OnConfigNOK, OnUnitConfigFrameBad);
}

}  // namespace app
