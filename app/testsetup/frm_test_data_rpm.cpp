// The second page: where the engine speed comes from, the gear ratio and the gears.
#include "app/gauges/gauges.h"
#include "app/testsetup/frm_ratio_tool.h"
#include "app/testsetup/frm_test_data.h"
#include "app/testsetup/gear_ratios.h"
#include "app/testsetup/testsetup.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

// Builds the page that sets where the engine speed and the gear ratio come from, and carries its
// edits on to RecCtrl items, the unit and the header of the next test. EngineRpmPage creates the
// controls, so it has to run before the methods that fill or read them. Mode and ratio depend on
// each other: a ratio that is not above unknownRatio sends the mode back to the clamp, both on
// loading and on typing. Choices made by the operator pass through ChooseRatioMode, while
// LoadRatioFields shows the stored state inside a Loading scope. tmrRatio_Timer keeps the live
// labels current.
static double KnownRatio() {
  return Bench.GearRatio > unknownRatio ? Bench.GearRatio : missingNumber;
}

Layout frmTestData::EngineRpmPage() {
  const auto simulate = [this] {
    // The new state is stored before the two refreshes, so whatever they read of it is already up
    // to date.
    RecCtrl(CTRL_simulateRPM, chkSimulate->isChecked());
    ShowEnables();
    Interchange_RPM_Controls();
  };
  const Column sources{
      optRatioMode.Options("optRatioMode",
                           {{"Use the RPM clamp"},
                            {"Use OBDII or KLN data"},
                            {"Fixed ratio"},
                            {"Test the ratio before each test (not recommended)"}},
                           [this](int mode) { ChooseRatioMode(mode); }),
      Gap(4),
      chkSimulate = Check("chkSimulate", "Simulate RPM", OnEdit(simulate)),
      FlagBox("chkUpdateAutoON", "Automatically Set Update ON before the Run",
              Config.CurrentTestHeader.auto_update_ratio_on),
      FlagBox("chkRemap", "Automatically set Engine RPM Gauges", Config.RemapRPMChannels,
              OnEdit(Interchange_RPM_Controls), Tip{"Automatically assign Engine RPM and Calculated RPM Gauges"}),
  };
  const Fields ratio{
      {Caption("Ratio", 139),
       txtRatio = NumberBox("txtRatio", NumberBinding{KnownRatio, [this](double typed) { StoreRatio(float(typed)); }},
                            NumberLimits{0, highestRatio}, Plausible{.least = 0}, NumberDecimals{3}, FontSize{24},
                            Chars{6}, Tip{"Engine RPM / roller RPM"}),
       HelpButton(71)},
      {Item(), cmdUpdateRatio = Button("cmdUpdateRatio", "Update", Tip{"Update Ratio from OBDII/Clamp"},
                                       [] { ToggleRatioUpdate(); })},
      {Item(), Button("cmdTestNow", "Test Ratio Now", [this] { TestRatioNow(); }),
       IconButton("cmdRatioTool", "calculator", Tip{"Work the ratio out from gears and tire"},
                  [] { ShowFormSafe<frmRatioTool>(); })},
      {"RPM factor", cmbRpmDivide = Combo("cmbRpmDivide", Tip{"RPM factor"}, OnEdit([this] {
                                            // The divider is taken from the text of the entry, not
                                            // from its position in the list.
                                            SetRpmDivider(cmbRpmDivide->currentText());
                                            ClearGaugeSelection();
                                          }))},
  };
  fraGearsList =
      Frame("fraGearsList", "Gears List",
            Column{txtGearsList = SmallMemo("txtGearsList", Tip{"One ratio on each line, the first gear first"},
                                            Validate{[this] { StoreGearsList(); }}),
                   Row{Label("lblGearTxt", "Current Gear"),
                       lblGearVal = Label("lblGearVal", NumberOrDash(missingNumber, 0), LiveValue, Chars{1})}});
  // The operator's hands may have gone back to the vehicle.
  connect(txtRatio, &QLineEdit::textEdited, this, [this] { tmrTypedRatio.start(); });
  return Row{Frame("fraEngineRPM", "Engine RPM", 3, Row{sources, Gap(16), ratio}), fraGearsList, Spring};
}

void frmTestData::LoadRatioFields() {
  // A fixed ratio needs a known number. Without one the mode falls back to the clamp before the
  // options are marked, so the page shows the corrected mode.
  if (RecCtrlInt(CTRL_RatioMode) == RM_FIXED_RATIO && Bench.GearRatio <= unknownRatio) {
    RecCtrl(CTRL_RatioMode, RM_USE_CLAMP);
  }
  {
    const Loading loading(this);
    optRatioMode.Index(RecCtrlInt(CTRL_RatioMode));
    chkSimulate->setChecked(RecCtrl(CTRL_simulateRPM) != 0);
    FillRpmDividerCombo(cmbRpmDivide);
  }
  ShowRatio();
}

void frmTestData::ShowRatio() {
  // The rate is worked out anew before the ramp boxes are refreshed; the other way round they
  // would show the figures of the old ratio.
  txtRatio->Refresh();
  RecalcRampTimeRate();
  RefreshRampUnitFields();
}

void frmTestData::ChooseFixedRatio() {
  optRatioMode.Index(RM_FIXED_RATIO);
}

void frmTestData::ChooseRatioMode(int mode) {
  if (cargando) return;
  // Nothing has been written yet at this point, so loading the fields again puts the mark back on
  // the stored mode.
  if (!IsBenchFreeFor("another source of the ratio")) return LoadRatioFields();
  RecCtrl(CTRL_RatioMode, float(mode));
  ShowEnables();
  SetRatioEnabled(RatioUpdate::ShownAgain);
  // This is asked after the new mode is stored. A measured speed ends here: no fixed ratio is sent
  // and the profile is not saved.
  if (IsRpmMeasured()) {
    if (Config.TestTypeMode == TM_INERTIAL) SetRatioEnabled(RatioUpdate::On);
    return;
  }
  if (mode == RM_FIXED_RATIO) {
    if (Bench.GearRatio > unknownRatio) SendUnitParameter(CMD_RATIO, RecCtrl(CTRL_fixed_ratio));
    txtRatio->setFocus();
  }
  SaveDynoProfile();  // it may have been measured
  // Only the mode that tests the ratio before each test goes on to open the ratio window, and only
  // in direct mode.
  if (mode != RM_TEST_RATIO || !IsDirectMode()) return;
  CloseGaugeFrame();
  ShowRatioWindow(false);
}

void frmTestData::StoreRatio(float ratio) {
  // A ratio at or below unknownRatio is not sent. It means that there is none, so the page leaves
  // the fixed mode for the clamp.
  if (ratio <= unknownRatio) return optRatioMode.Index(RM_USE_CLAMP);
  SendUnitParameter(CMD_RATIO, ratio);
  ApplyUnits();
  UpdateCorrectionFactor();
  // In the other modes a typed ratio reaches the unit but does not cause the profile to be saved.
  if (optRatioMode.Index() == RM_FIXED_RATIO) SaveDynoProfile();
}

void frmTestData::TestRatioNow() {
  ChooseFixedRatio();
  ShowRatioWindow(false);
}

void frmTestData::RatioUpdateSwitched(bool on) {
  // The button shows ON only while the speed is measured, whatever the caller passes.
  on = on && IsRpmMeasured();
  cmdUpdateRatio->setText(on ? "Update: ON" : "Update");
  BackColour(cmdUpdateRatio, on ? red : windowColour);
  ForeColour(cmdUpdateRatio, on ? 0 : colours::text);
}

void frmTestData::UpdateGearsList() {
  // The header keeps the ratios in one line, joined by '-': "3.5-2.1-1.4" appears here as three
  // lines. The replacement works on a copy, so the stored text keeps its dashes.
  txtGearsList->setPlainText(QString(Config.CurrentTestHeader.gears_list).replace('-', '\n'));
}

void frmTestData::StoreGearsList() {
  // The reverse of UpdateGearsList, with decimal commas turned into points: "3,5" and "2,1" on two
  // lines become "3.5-2.1".
  const QString list = txtGearsList->toPlainText().replace(',', '.').replace('\n', '-');
  // An unchanged list is not parsed again, and with gears switched off the typed text is not
  // stored.
  if (!Config.enable_gears || list == Config.CurrentTestHeader.gears_list) return;
  Config.CurrentTestHeader.gears_list = list;
  ParseGearList();
}

void frmTestData::tmrRatio_Timer() {
  const bool updates = IsRpmMeasured() && RecCtrl(CTRL_enable_ratio) != 0;
  lblCalcRatio->setText(NumberOrDash(IsRpmMeasured() ? KnownRatio() : missingNumber, 3));
  const bool isHeld = IsRpmMeasured() && !updates;
  // Three looks: red while the ratio is being updated, green on black while a measured ratio is
  // held, and the plain window colour when the speed is not measured.
  BackColour(lblCalcRatio, updates ? red : isHeld ? 0 : windowColour);
  ForeColour(lblCalcRatio, isHeld ? 0x00FF00 : 0);
  lblGearVal->setText(NumberOrDash(updates ? double(EngineControl->ChValue(CH_CURRENT_GEAR)) : missingNumber, 0));
  // Only one notice fits, so the order is the priority: a missing ratio comes before a kept one,
  // and the RPM factor comes last.
  lblNoRatio->setText(AwaitsRatio() ? NoRatioYet() : KeepsLastRatio() ? LastRatioKept() : DoubtOfRpmFactor());
  lblNoRatio->setVisible(!lblNoRatio->text().isEmpty());
  ShowWheelBaseDrive();
}

}  // namespace app
