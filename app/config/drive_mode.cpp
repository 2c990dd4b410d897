/*
 * Switches the unit between its drive modes and derives from bench type and unit model which modes
 * there are. SetDriveMode runs the whole change: it sends the mode, saves it in the profile and
 * waits for the new channel list. The other functions give the live test the inertias and
 * diameters of the rollers that the mode measures, and answer questions about the bench.
 */
#include "app/config/drive_mode.h"

#include <optional>

#include "app/config/config_values.h"
#include "app/config/dyno_profiles.h"
#include "app/config/hooks.h"
#include "app/config/link/bench_in_use.h"
#include "app/config/link/connection.h"
#include "app/config/link/unit_parameters.h"
#include "app/config/run_windows.h"
#include "app/services/services.h"
#include "platform/forms/controls.h"
#include "platform/wait.h"
#include "shared/bench.h"
#include "shared/config_exchange.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

using namespace shared;

namespace app {

// The flag and the text are cleared before asking: else an old list would end the wait at once.
// After 1.3 s it gives up, and ChannelListReceived stays false for SetDriveMode to see.
static void AskChannelListAndWait() {
  ChannelListReceived = false;
  ChannelListText.clear();
  AskChannelList();
  platform::WaitUntil([] { return ChannelListReceived; }, 1.3);
}

static void ChangeDriveMode(int mode) {
  TellUnit('S');
  platform::Wait(0.3);
  SendUnitParameter(CMD_DRIVE_MODE, float(mode));
  Config.DriveMode = int16_t(mode);
  SaveDynoProfile();
  platform::Wait(0.1);
  AskChannelListAndWait();
}

// A call that comes while another is at work only leaves its mode in next and returns, before that
// mode is sent. When 2 and then 0 are chosen while 1 is on its way, the loop goes on with 0 and 2
// is dropped.
void SetDriveMode(QWidget* window, int& mode) {
  if (!UnitConnected || RecCtrlInt(CTRL_has_LPC) == 0) return;
  if (!IsBenchFreeFor("another drive mode")) return SendUnlessTaken(CMD_DRIVE_MODE, float(mode));
  if (UnitModel() == DEVICE_QV1_PLUS) mode = WD_FRONT;

  // The operator may choose again while the unit is being asked; the last choice counts.
  static std::optional<int> next;
  static bool busy = false;
  next = mode;
  if (busy) return;
  busy = true;
  // The window may be closed during the waits, so it is held by a QPointer.
  const QPointer<QWidget> shown = window;
  if (shown) shown->setCursor(Qt::WaitCursor);
  hooks::EnableGaugesOnForms(false);
  while (next && EngineControl) ChangeDriveMode(*std::exchange(next, std::nullopt));
  busy = false;
  if (shown) shown->unsetCursor();
  if (!EngineControl) return;  // the program was closed meanwhile
  hooks::EnableGaugesOnForms(true);
  if (!ChannelListReceived) ShowMessage(LangText(texts::NoChannelList), MessageIcon::Critical);
  // Each change began with 'S'; a link that was running gets its 'R' again.
  if (ConnectionState >= LINK_RUNNING) TellUnit('R');
  ChannelListDeadline.Set(0);
}

static QStringList OfferedDriveModes() {
  const int model = UnitModel(), bench = Config.DynoType;
  if (bench == DT_CAR_SINGLE_AXLE_2_SENSOR) {
    if (model >= DEVICE_QV6) return {"0-Front (F1-F2)", "1-Rear  (R1-R2)"};
    const bool addsBoth = EngineControl->ReadConfig(CFG_GET_IS_AVAIL, CMD_QVX_OPTIONS2) != 0;
    return {addsBoth ? "0-Front (F+R)" : "2-2WD (F-R)"};
  }
  if (bench == DT_CAR_HUB2) return {"2-HUB"};
  if (model >= DEVICE_QV6 && bench == DT_CAR_AWD_4_SENSORS) {
    return {"0-Front (F1-F2)", "1-Rear (R1-R2)", "2-AWD (4S)"};
  }
  if (model >= DEVICE_QV6 && bench > DT_CAR_HUB2 && FourHubUnit) {
    return {"3-Front (F1-F2)", "4-Rear (R1-R2)", "5-AWD (4S)"};
  }
  return LangText(texts::DriveModes).split('|');
}

bool OffersDriveMode(int mode) {
  // The "-" belongs to the search: without it, code 1 would also match an entry that begins with
  // 10.
  const QString code = QString::number(mode) + '-';
  return UnitModel() > DEVICE_QV4 &&
         std::ranges::any_of(OfferedDriveModes(), [&](const QString& offered) { return offered.startsWith(code); });
}

void FillDriveModeCombo(QComboBox* combo, QWidget* label) {
  const bool hasModes = UnitModel() > DEVICE_QV4;
  combo->setVisible(hasModes);
  if (label) label->setVisible(hasModes);
  if (!hasModes) return combo->setCurrentIndex(0);

  const QStringList modes = OfferedDriveModes();
  QStringList shown;
  for (int i = 0; i < combo->count(); ++i) shown << combo->itemText(i);
  // An unchanged list keeps its selection. A new one is left without any, so the caller has to
  // select, for instance with SelectComboByCode.
  if (shown == modes) return;
  combo->clear();
  combo->addItems(modes);
  combo->setCurrentIndex(-1);
}

void SelectComboByCode(QComboBox* combo, const QString& code) {
  for (int i = 0; i < combo->count(); ++i) {
    if (combo->itemText(i).section('-', 0, 0) == code) return combo->setCurrentIndex(i);
  }
  if (combo->count() > 0) combo->setCurrentIndex(0);
}

QString DriveModeText(int mode) {
  static const char* const texts[] = {"FWD", "RWD", "AWD", "F1F2", "R1R2", "AWD4"};
  return mode >= 0 && mode < int(std::size(texts)) ? texts[mode] : QString();
}

// Relies on the order of DYNO_TYPES: what stands after DT_KART counts as a car bench.
bool IsCarDyno() {
  return Config.DynoType > DT_KART;
}

void ApplyLiveTestInertias() {
  if (!EngineControl) return;
  const NextTest& vehicle = Config.CurrentTestHeader;
  for (int roller = 0; roller < 4; ++roller) {
    EngineControl->Test(
        -1, TD_Inertia1 + roller,
        ComputeTestInertia(-1, Config.RollerInertia[MeasuredRoller(roller)], Config.drivetrain_corr_enable,
                           vehicle.drivetrain_inertia, Config.engine_corr_enable, vehicle.vehicle_engine_inertia));
  }
  TellWindows(&TestSetupWindow::ShowEngineInertia);
}

void ApplyLiveTestDiameters() {
  for (int input = 0; input < 4; ++input) {
    EngineControl->Test(TEST_GRD, TD_Diameter1 + input, RollerDiameterAt(input));
  }
}

// Each roller counts as inertia / radius². A diameter of 325 mm gives a radius of 0.1625 m, and
// 4.7 kg m² then weighs about 178 kg. The minimum of 1 mm prevents a division by zero. Input 0
// counts even when the test names no rollers.
float MassOfRollers() {
  const int rollers = EngineControl->Test(TEST_GRD, TD_rollers_array).toInt();
  float mass = 0;
  for (int input = 0; input < 4; ++input) {
    const auto roller = size_t(MeasuredRoller(input));
    const float radius = std::max(RollerDiameterAt(input), 1.f) / 2000;
    if (IsInUse(rollers, input) || (input == 0 && rollers <= 1))
      mass += Config.RollerInertia[roller] / (radius * radius);
  }
  return mass;
}

bool IsHubBench() {
  return Config.DynoType == DT_CAR_HUB2 || Config.DynoType == DT_CAR_HUB4;
}

float TyreOnHubs() {
  return IsHubBench() ? Config.CurrentTestHeader.tyre_diameter : 0;
}

// An option that is not known yet reads as 0, so the answer is then true for these two models.
bool Options2Bit0Clear() {
  if (UnitModel() != DEVICE_QV1_PLUS && UnitModel() != DEVICE_QV5) return false;
  return !(int(UnitParameterOr(CMD_QVX_OPTIONS2, 0)) & 1);
}

void UpdateAnalogScaling() {
  // Asked here too: for other models Options2Bit0Clear answers false, which would switch them to
  // the high resolution.
  if (UnitModel() != DEVICE_QV1_PLUS && UnitModel() != DEVICE_QV5) return;
  hooks::SetAnalogResolution(!Options2Bit0Clear());
}

}  // namespace app
