#include "app/mainwindow/engine_events.h"

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/devices/devices.h"
#include "app/mainwindow/frm_main.h"
#include "app/mainwindow/main_status.h"
#include "app/mainwindow/unit_messages.h"
#include "app/runcontrol/runcontrol.h"
#include "app/sequencer/sequencer.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "shared/channel_keys.h"
#include "shared/config_exchange.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

using namespace shared;

namespace app {

bool FrameSeen = false;

EngineEvents::EngineEvents(engine::QVView41* control) : QObject(control), engine(*control) {
  using Control = engine::QVView41;
  connect(control, &Control::OnDataFrame, this, &EngineEvents::TakeFrame);
  connect(control, &Control::OnCommand, this, &EngineEvents::TakeCommands);
  connect(control, &Control::OnString, this, &EngineEvents::TakeLines);
  connect(control, &Control::OnRecModeChanged, this, OnRunStateChanged);
  connect(control, &Control::OnConnected, this, &EngineEvents::Connect);
  connect(control, &Control::OnDisconnected, this, OnUnitDisconnected);
  connect(control, &Control::OnExtConfig, this, &EngineEvents::TakeItem);
  connect(control, &Control::OnConfigOK, this, OnUnitConfigFrame);
  connect(control, &Control::OnConfigNOK, this, OnUnitConfigFrameBad);
}

void EngineEvents::Connect() {
  RunConnectSequence();
  if (!EngineControl || ConnectionState < LINK_STOPPED) return;
  if (EngineControl->RecCtrl(CTRL_vFW) >= 5) RequestCanBusInfo();
  // Older units cannot be asked, and the one tooth that stands in makes every speed and power a fantasy.
  if (!HasUnitParameter(CMD_TEETH) && Bench.RollerTeeth[0] <= 1)
    platform::Get<frmWarning>()->ShowWarning("Speed and power are wrong until the roller's teeth are configured");
}

void EngineEvents::TakeFrame(int position) {
  if (ProgramClosing) return;
  FrameSeen = true;
  OnUnitData();
  streamEnds.start();
  if (!UnitConnected && ConnectionState >= LINK_STOPPED) UpdateConnectionStatus(true);
  for (int cell = 0; cell < 4; ++cell) {
    if (engine.ChTimeout(LoadCellKey(cell)) <= 0) continue;
    float value = engine.ChValue(LoadCellKey(cell));
    AverageLoadCell(cell, value);
  }
  TrackGearRatio();
  UpdateVrxStatus();
  TellWindows(&UnitWindow::FrameReceived);
  CheckStartRpmReached();
  if (nextChannelRefresh.Passed()) {
    nextChannelRefresh.Set(0.1);
    TellWindows(&UnitWindow::RefreshLiveValues);
  }
  StepTestFrame(position);
  SyncRelaysFromUnit();  // first: an alarm in the first frame of a connection must know which relays are on
  if (nextAlarmCheck.Passed()) {
    nextAlarmCheck.Set(0.4);  // with every frame of a stopped unit, which comes every half second
    CheckAlarms();
  }
  CountRunningHours();
}

// A recording begins with the last second before it: that must not be the end of an earlier stream.
void EngineEvents::ForgetStream() {
  if (ProgramClosing || IsRecording() || RunState() > WM_GAUGES) return;
  streamEnds.stop();
  engine.Process(-1, -1);
}

void EngineEvents::CountRunningHours() {
  if (engine.ChValue(CH_ROLLER_M) <= 0 || ++turningFrames < qRound(FrameRate)) return;
  turningFrames = 0;
  AddRunTime();
}

// What the unit reports while it keeps its own configuration.
static bool IsLiveParameter(int key) {
  return key == CMD_MODE || key == CMD_PID_TARGET || key == CMD_RELAYS || key == CMD_THR1;
}

void EngineEvents::TakeCommands() {
  for (;;) {
    float value = engine.ReadCmdBuffer(0);  // stays in the buffer until its key is read
    const int key = qRound(engine.ReadCmdBuffer(1));
    if (key == -1) return;
    if (key == CMD_CONS_BUTTONS) RemoteButtonPressed(qRound(value));
    if (Config.DisableQV5reconfig && !IsLiveParameter(key)) continue;
    // A window may correct the value: the corrected one is kept.
    OnUnitParameterReceived(key, value);
    ApplyUnitParameter(key, value, true);
    OnUnitParameterReceived(key, value);
  }
}

void EngineEvents::TakeLines() {
  FrameSeen = true;
  for (QString line; !(line = engine.GetCommsString()).isEmpty();) {
    if (line.startsWith("###")) {
      // Not before the unit's framing is known: the frames of one that still streams may read as this.
      if (ConnectionState >= LINK_STOPPED) RemoteButtonStart();
    } else {
      ParseUnitMessage(line);
    }
  }
}

void EngineEvents::TakeItem(int item, const QString& data) {
  if (item == CFG_MAC) UnitMacText = data;
  if (item == CFG_BRAKE_TABLE_CMD) BrakeTableReply = data;
  TellWindows(&UnitWindow::UnitItemReceived, item, data);
}

}  // namespace app
