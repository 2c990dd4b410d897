/*
 * Turns the lines of text that the unit sends into settings of the engine and state of the
 * program. ParseUnitMessage holds a line against a row of prefixes, and a match writes globals or
 * RecCtrl values and may report a connection step. A line with "$" goes on to
 * ProcessAvailableChannels, which marks the engine's channels as present or not. The model line
 * has to come before those for clock and hubs, because it can reset what they set.
 */
#include "app/mainwindow/unit_messages.h"

#include <algorithm>

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/devices/devices.h"
#include "app/mainwindow/engine_events.h"
#include "app/mainwindow/frm_main.h"
#include "app/runcontrol/runcontrol.h"
#include "app/sequencer/sequencer.h"
#include "app/services/services.h"
#include "app/testsetup/testsetup.h"
#include "platform/text.h"
#include "shared/bench.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

using namespace shared;

namespace app {

static constexpr double clockStep = 921600, fastClock = 2500000;

static void SetClock(double frequency) {
  UnitClockFrequency = frequency;
  EngineControl->RecCtrl(CTRL_pic_clk, float(frequency));
  ShowConnectionStep(ConnectionStep::Clock);
}

// The engine takes model and firmware from their lines itself, but only after this: its values are still the old ones.
static void TakeModel(int model) {
  // The keys in Config were stored by an earlier channel list, so the choice between the two rests
  // on the last list that was accepted.
  if (model == 2) {
    // Two sister models report the same number: the bigger one has a load cell.
    model = Config.AvailableChannelKeys.contains(char(CH_LCELL1)) ? DEVICE_QV3 : DEVICE_QV1;
    // The number is raised here but not lowered: an engine value at or above the choice stays.
    if (RecCtrlInt(CTRL_qvx_device) < model) {
      EngineControl->RecCtrl(CTRL_qvx_device, float(model));
      hooks::UpdateQVxEnables();
    }
  }
  if (model < DEVICE_QV6) FourHubUnit = false;
  // The model number stands in while the engine holds no firmware number; a model of 0 counts as
  // 1.
  if (RecCtrlInt(CTRL_vFW) <= 0) EngineControl->RecCtrl(CTRL_vFW, float(std::max(model, 1)));
  if (RecCtrlInt(CTRL_has_commands) != 0) SetClock(clockStep);
}

static void TakeFirmware() {
  if (Config.AutoQvx) SetUnitModel(RecCtrlInt(CTRL_qvx_device));
  EngineControl->RecCtrl(CTRL_qv4_checksum, RecCtrlInt(CTRL_vFW) > 4);
  // Defaults, which a %TI, %TD or %TA line after this one overwrites.
  if (RecCtrlInt(CTRL_qvx_device) > DEVICE_QV3) {
    UnitPidTypeText = "KI";
    UnitOvType = 0;
  }
  ShowConnectionStep(ConnectionStep::Model);
  ShowConnectionStep(ConnectionStep::FirmwareType);
}

static void TakeRelayOwner(int mode) {
  // A repeated line must not load the settings again.
  if (ConsoleRelayMode == mode) return;
  ConsoleRelayMode = mode;
  LoadRelaySettings();
}

void ParseUnitMessage(QString line) {
  FrameSeen = true;
  // Holds the line by reference: once %K- has cut off its head, the tests below it see the message
  // inside. That is also why no else stands between the tests.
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
    // A factor of 2 gives 1843200, but 3 gives 2500000 and not 2764800. A factor of 0 leaves the
    // clock as it was.
    if (factor > 0) SetClock(factor == 3 ? fastClock : factor * clockStep);
  }
  // Of "%K-a|b|c|%TI" the part "%TI" is left.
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
  if (is("%PANIC")) HandleEmergencyStop();
  if (is("%SYNC")) platform::Get<frmWarning>()->ShowWarning(LangText(texts::RollersNotSynchronised));
  if (is("%RATIO")) {
    ShowRatioWindow(false);
  }
  if (is("%TI")) {
    UnitPidTypeText = "TI";
    TellWindows(&UnitWindow::UnitTextsChanged);
    ShowConnectionStep(ConnectionStep::ControllerType);
  }
  if (is("%TD")) UnitOvType = 1;
  if (is("%TA")) UnitOvType = 2;
  if (is("%ECHO")) EngineControl->RecCtrl(CTRL_echo_cmd_enabled, -1);
  if (is("%AWD")) UnitAwdText = "YES";
  if (is("%RT")) TakeRelayOwner(1);
  if (is("%RC")) TakeRelayOwner(0);
  if (is("%HUB4")) FourHubUnit = true;
  if (is("%AL")) SetAnalogResolution(true);
  if (is("%STP")) Config.StepperEnabled = 1;
}

void ProcessAvailableChannels(const QString& line) {
  ChannelListDeadline.Set(60);
  const QByteArray keys = platform::ToBytes(line);
  // One byte outside 24 to 127, such as a carriage return, rejects the whole list. The former keys
  // and availability then stay, though the deadline has been set anew.
  if (std::any_of(keys.begin(), keys.end(), [](char key) { return uint8_t(key) < 24 || uint8_t(key) > 127; })) return;

  ChannelListText = Config.AvailableChannelKeys = keys;
  UpdateChannelAvailability();
  for (int channel = 1; channel < ChannelCount(); ++channel) {
    const int key = EngineControl->Gch(channel, ch_key).toInt();
    if (key > 255) return;
    // The "$" itself is also the key of a channel.
    EngineControl->Gch(channel, ch_available, keys.indexOf(char(key), 1) > 0 ? AVAIL_HW : AVAIL_NONE);
  }
  RegisterExternalChannels();
  // The entries of the port menu do nothing while this flag is set; from here on they open links.
  MainWindowLoading() = false;
  RefreshAvailableChannels();
  ChannelListReceived = true;
  TellWindows(&UnitWindow::ChannelListChanged);
}

}  // namespace app
