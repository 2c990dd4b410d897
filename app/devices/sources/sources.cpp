/*
 * Runs the outside sources for the rest of the program: starts and stops them, applies changed
 * settings and ties their values to channels. The status functions, called at the supervisory
 * tick, move their sources on through TendSource and bind the channels anew when one has opened or
 * closed. A change by the operator is stored first and then goes through ApplySourceSettings,
 * which does nothing before InitObdii has started the OBDII source. ConnectSources comes first,
 * since it sets the hooks and the timer that follows the bench.
 */
#include "app/devices/sources/sources.h"

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/devices/devices.h"
#include "app/devices/sources/actuators.h"
#include "app/devices/sources/source_channels.h"
#include "app/devices/sources/source_links.h"
#include "app/testfiles/testfiles.h"
#include "diaglib/diagport38/diagport38.h"
#include "diaglib/kln_dll/kln_dll.h"
#include "gauge/dialix41.h"
#include "platform/text.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace app {

using namespace devicelib;

// In the order in which they are opened.
static constexpr int externalDevices[] = {DEV_GAS_ANALYSER,     DEV_INFRARED1,    DEV_INFRARED2,   DEV_INFRARED3,
                                          DEV_POWER_SUPPLY,     DEV_MODBUS,       DEV_MODBUS_TCP1, DEV_MODBUS_TCP2,
                                          DEV_MODBUS_TCP3,      DEV_MODBUS_TCP4,  DEV_CAN,         DEV_FAN_INVERTER,
                                          DEV_MOTOR_CONTROLLER, DEV_THROTTLE_BOX, DEV_PID_UNIT};

// The queries last sent to the library. Comparing with them keeps a change elsewhere, such as
// another port, from sending the list again.
static std::vector<ObdiiQuery> askedQueries;

static void BindAndTell() {
  if (!BindSourceChannels()) return;
  OfferAvailableChannels();
  // A gauge must not show one source's value under the name that another has given.
  for (gauge::Dialix41* dial : MainWindow.gauge) {
    // A missing dial gives -1 just as a key without a channel does, so one test skips both.
    const int channel = dial ? EngineControl->FindGch(dial->Key()) : -1;
    if (channel < 0 || dial->Key() < shared::CH_OBD_BASE) continue;
    dial->Caption(EngineControl->Gch(channel, shared::ch_name).toString());
    BindGaugeChannel(dial, 0, dial->Key());  // for its scale
  }
}

// The worst state of its sources; the tip has it in words.
static void UpdateSourcePanel(const char* panel, const char* icon, std::span<const int> sources) {
  bool isChanged = false;
  SourceStatus::Level worst = SourceStatus::Off;
  QStringList lines;
  for (const int source : sources) {
    // `|=` does not stop early as `||` would, so each source gets its step even after another has
    // reported a change.
    isChanged |= TendSource(source);
    const SourceStatus status = StatusOfSource(source);
    // Relies on the levels being declared from best to worst: one Failed among several Ready makes
    // the panel Failed.
    worst = std::max(worst, status.level);
    // Sources that are off are left out to keep the tip short, but CAN and a panel's single source
    // keep their line, so the tip is not empty.
    if (status.level != SourceStatus::Off || source == DEV_CAN || sources.size() == 1) {
      lines += SourceName(source) + ": " + status.text;
    }
  }
  if (isChanged) BindAndTell();

  platform::StatusBar* bar = MainWindow.estado;
  const QString tip = lines.join('\n');
  // The tip stored on the bar is the memory of what was last drawn, which spares a redraw at each
  // tick. Without a bar the sources have still been tended above.
  if (!bar || bar->property(panel) == tip) return;
  bar->setProperty(panel, tip);
  bar->Add(panel, 350);
  bar->Tip(panel, tip);
  const QIcon picture = platform::Icon(worst == SourceStatus::Failed    ? "warning"
                                       : worst == SourceStatus::Waiting ? "connecting"
                                                                        : icon);
  // A panel whose sources are all off keeps its icon, but greyed.
  bar->Picture(panel, worst == SourceStatus::Off ? QIcon(picture.pixmap(48, QIcon::Disabled)) : picture);
}

void UpdateObdiiStatus() {
  UpdateSourcePanel("OBDII", "obdii", {&obdiiSource, 1});
}

void UpdateKlnStatus() {
  UpdateSourcePanel("KLN", "kln", {&klnSource, 1});
}

// The CAN panel stands for all the external devices, including the PID unit, which OpenPidUnit
// starts separately.
void UpdateCanStatusIcon() {
  UpdateSourcePanel("CAN", "can", externalDevices);
}

static void ApplySourceSettings() {
  // The OBDII source stands for the start of them all; until then settings are merely kept.
  if (!IsSourceStarted(obdiiSource)) return;
  // std::exchange notes the new list and returns the old one, so the comparison is between what
  // was sent and what is wanted now.
  if (std::exchange(askedQueries, Sources.queries) != Sources.queries) SendObdiiQueries();
  SendDefinitions();
  SendThrottleBoxScales();
  // Acts at once instead of at the next tick. The answers are not needed, because the channels are
  // bound below in any case: a renamed rule changes them without a source opening.
  for (int source = 0; source < sourceCount; ++source) TendSource(source);
  BindAndTell();
}

void ConnectSources() {
  ForgetSourceChannels();
  ConnectActuators();
  hooks::SaveObdiiSettings = SaveObdiiSettings;
  hooks::SaveExternalDeviceSettings = SaveExternalDeviceSettings;
  hooks::SaveKlnSettings = SaveKlnSettings;
  hooks::BindObdiiChannels = BindObdiiChannels;
  hooks::RegisterExternalChannels = RegisterExternalChannels;
  hooks::IdentifyVehicle = IdentifyVehicle;

  constexpr int followMs = 20;
  const auto follow = [] {
    // The timer can still fire while the program closes, when there may be no engine to work on.
    if (!EngineControl || ProgramClosing) return;
    FollowBench();
    KeepSlowChannelsFresh();
  };
  (new platform::Timer(EngineControl, followMs, follow))->start();
}

void LoadSourceSettings() {
  ReadSourceSettings();
  ApplySourceSettings();
}

// All three groups are saved whatever was changed, so a caller need not know to which one its
// value belongs.
void SourceSettingsChanged() {
  SaveObdiiSettings();
  SaveExternalDeviceSettings();
  SaveKlnSettings();
  ApplySourceSettings();
}

void InitObdii() {
  ReadSourceSettings();
  OBDII_Reset();
  EngineControl->OBDinterpolation(1);
  // Noted as sent, or the first change of any setting would send the same list a second time.
  askedQueries = Sources.queries;
  SendObdiiQueries();
  // From here on ApplySourceSettings takes effect, so the queries have to be with the library
  // before this.
  StartSource(obdiiSource);
  UpdateObdiiStatus();
}

void OpenExternalDevices() {
  for (const int device : externalDevices) {
    // The PID unit waits for OpenPidUnit.
    if (device != DEV_PID_UNIT) StartSource(device);
  }
  UpdateCanStatusIcon();
}

void InitKln() {
  KLN_Reset();
  StartSource(klnSource);
  UpdateKlnStatus();
}

void OpenPidUnit() {
  StartSource(DEV_PID_UNIT);
}

void CloseObdii() {
  StopSource(obdiiSource);
}

// Their channels keep their names: the changed ones are saved after this.
void CloseExternalDevices() {
  // The channels are detached before their sources stop, so that the engine does not go on reading
  // the slots.
  for (const auto& entry : SourceChannels()) EngineControl->SetChPeekAddr(entry.first, nullptr);
  for (const int device : externalDevices) StopSource(device);
  StopSource(klnSource);
}

void BindObdiiChannels() {
  if (IsSourceStarted(obdiiSource)) BindAndTell();
}

void RegisterExternalChannels() {
  AddExternalChannelsToTest(shared::TEST_GRD);
}

void AddExternalChannelsToTest(int test) {
  RegisterWeatherChannels(test);
  if (test < 0) return BindObdiiChannels();
  for (const auto& entry : SourceChannels()) {
    EngineControl->AddCh(test, entry.first, 0);
    // The copy gives the new entry in the test what the live channel holds, so AddCh has to come
    // first.
    CopyChannelToTest(test, entry.first);
  }
}

int AddObdiiQuery(int pid, const QString& request) {
  // "01 0c" and "010C" become the same request, so one query typed in two ways is stored once.
  const ObdiiQuery query{pid, request.toUpper().remove(' ')};
  // A PID has to fit one byte; others are refused without asking the library.
  const int slot = pid < 0 || pid > 255 ? -1 : OBDII_Add_Query(int16_t(pid), query.request.toLatin1());
  if (slot >= 0 && std::ranges::count(Sources.queries, query) == 0) {
    Sources.queries.push_back(query);
    // The list now differs from askedQueries, so once OBDII is started this sends the whole list
    // again.
    SourceSettingsChanged();
  }
  return slot;
}

bool ObdiiLinkOn() {
  return IsSourceOpen(obdiiSource);
}

bool EcuListenerState() {
  return Sources.EcuListenerState > 0;
}

// OBDII comes first when both links are open, and has no make, hence -1. For KLN the make is the
// one the operator chose, not one read from the vehicle. The buffer starts empty, so a call that
// writes nothing gives an empty text.
VehicleElectronics IdentifyVehicle() {
  char text[100] = "";
  if (ObdiiLinkOn()) {
    OBDII_Get_Protocol(text, sizeof text);
    return {VehicleElectronics::Obdii, -1, platform::FromBytes(QByteArray(text).trimmed())};
  }
  if (!IsSourceOpen(klnSource)) return {};
  KLN_Read_Response(text, diaglib::klnEcuType, sizeof text);
  return {VehicleElectronics::Ecu, Sources.links[klnSource].option, platform::FromBytes(QByteArray(text))};
}

std::optional<QString> EgaStatusText() {
  if (!IsSourceChosen(DEV_GAS_ANALYSER)) return std::nullopt;
  return StatusOfSource(DEV_GAS_ANALYSER).text;
}

void SendEgaCommand(int command) {
  COMM_Send_Command(DEV_GAS_ANALYSER, int16_t(command), 0);
}

}  // namespace app
