// The controller's parameters and modes in the monitor.
#include <cmath>

#include "app/brakecontrol/brakecontrol.h"
#include "app/brakecontrol/maps/frm_pid_map.h"
#include "app/brakecontrol/monitor/frm_pid_monitor.h"
#include "app/corrections/corrections.h"
#include "app/devices/devices.h"
#include "shared/bench.h"
#include "shared/config_exchange.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;
using namespace monitor_colours;

// The decimals come from the engine's own table for the key, not from the row in ControllerFields.
static int DecimalsOfKey(int key) {
  return int(EngineControl->ReadConfig(CFG_GET_DECS, key));
}

static bool IsSteadyTarget(int key) {
  return key == CMD_PID_TARGET || key == CMD_PID_TARGET2;
}

// --- The pages -------------------------------------------------------------------------------------------------------

NumberField* frmPIDMonitor::NewField(int key, int characters) {
  // The row is used without a check, so the key must be in the table. The reference can be kept by
  // the handler below because the table lives as long as the program.
  const ControllerField& field = *ControllerFieldOf(key);
  NumberField* box = NumberBox(field.name, NumberLimits{field.least, field.most}, Chars{characters}, Tip{field.tip});
  if (IsSteadyTarget(key)) Give(box, HeldSpeedOrNone);
  if (key == CMD_PRESCALER) {
    // The prescaler has its own path: it is rounded to a permitted value, kept in Bench and sent
    // with the roller settings. It has no stored handler, so FinishEdit does not run for it.
    box->binding.set = [this](double value) { EditPrescaler(value); };
  } else {
    // An edit has two stages: set sends the value, stored does what follows from it, such as
    // saving the profile.
    box->binding.set = [this, key](double value) { SendField(key, float(value)); };
    box->stored = [this, &field] { FinishEdit(field); };
  }
  return fields[key] = box;
}

// The option beside the button only shows the mode.
Item frmPIDMonitor::ModeButton(int mode, const QString& tip) {
  const QString key = KindOfTest(mode).key;
  QPushButton* button = Button(At("cmdMode", mode), key.isEmpty() ? "Set" : key, Deliberate, Chars{5}, Tip{tip},
                               [this, mode] { ChooseMode(mode); });
  const BrakeModeKind& kind = KindOfBrakeMode(mode);
  QRadioButton* option = Option(At("optModo_", mode), kind.name, kind.text);
  // The options are marked by SelectMode alone. Without exclusive grouping all of them can be off,
  // and they take neither focus nor mouse, so the operator cannot move a mark without switching
  // the mode.
  option->setAutoExclusive(false);
  option->setFocusPolicy(Qt::NoFocus);
  option->setAttribute(Qt::WA_TransparentForMouseEvents);
  modes[mode] = {button, option};
  // Both controls go into the same form row, the button first.
  return std::vector<Item>{button, option};
}

Layout frmPIDMonitor::TestPage() {
  const auto help = [](int index, int text) {
    return IconButton(At("imgHelp", index), "help", Tip{"Help"}, [text] { ShowHelp(text); });
  };
  const auto speed = [](const char* name) { return NumberBox(name, Chars{3}, ReadOnly, Back{lightBlue}); };
  const Tip sendTeeth{
      "This button sends the number of teeth and prescaler to QV1 and QV3 units. It also sends the load cell config "
      "to QV3-QV5 units"};
  // clang-format off
  return Column{
      Frame("fraMode", "PID Mode", 347, Fields{
          {ModeButton(TM_INERTIAL, "Key for Inertial Mode"),
           ToEnd(txtSteadyTimer = Text("txtSteadyTimer", Hidden, ReadOnly, Centred, Chars{3}))},
          {ModeButton(TM_STEADY, "Key for Steady Mode"),
           Row{NewField(CMD_PID_TARGET), NewField(CMD_PID_TARGET2), "RPM"}},
          {ModeButton(TM_RAMP, "Key for Ramp Mode"), Row{NewField(CMD_RAMP_RATE), "RPM/sec"}},
          {ModeButton(TM_BRAKE, "Key for Fixed Brake Mode"),
           Row{NewField(CMD_BRAKE1), NewField(CMD_BRAKE2), "%"}}}),
      Frame("fraPID", "PID Settings", Column{
          Row{"KP", NewField(CMD_KP), lblTI = Label("lblTI", "TI"), NewField(CMD_TI), "TD", NewField(CMD_TD, 6), Spring,
              cmdPIDmap = Button("cmdPIDmap", "...", Chars{2}, Tip{"PID map"}, [] { ShowPidMap(0); })},
          Row{Caption("Accel. Filter", 645), NewField(CMD_DERIVATE_TIME, 3), "(1..9)", Spring, help(1, 1)}}),
      Row{Frame("fraRamp", "Ramp", 388, Fields{
              {"Min RPM", NewField(CMD_MIN_RPM), speed("txtRampMinSpeed"), Label("lblMinSpeedUnit", "Km/h")},
              {"Max RPM", NewField(CMD_MAX_RPM), speed("txtRampMaxSpeed"), Label("lblMaxSpeedUnit", "Km/h")}}),
          Frame("fraSteps", "Steps", Fields{
              {optSteps.Add(0, Option(At("optSteps", 0), "Fixed Value", 644)), NewField(CMD_RPM_INCREMENT, 4), "RPM"},
              {ToEnd(optSteps.Add(1, Option(At("optSteps", 1), "Use Step List", 643)))}})},
      Frame("fraAWD", "AWD", Fields{
          {"AWD Kp", NewField(CMD_AWD_KP), "Ti", NewField(CMD_AWD_TI),
           cmdAWDmode = Combo("cmdAWDmode", Entries{{"Only Front", "Only Rear", "AWD"}}, Chars{15}, [this] { ChooseDriveMode(); })},
          {Label("lblAWD_KP_LR", "L-R KP"), NewField(CMD_AWD_KP_LR), Label("lblAWD_TI_LR", "Ti"), NewField(CMD_AWD_TI_LR)}}),
      Frame("fraRatio", "Ratio", 139, Fields{
          {Caption("Teeth", 100), Row{NewField(CMD_TEETH, 3), NewField(CMD_TEETH2, 3), Caption("Prescaler", 99), NewField(CMD_PRESCALER, 2),
                                      IconButton("cmdSendTeeth_", "unit", sendTeeth, [] { SendRollerSettingsToUnit(); }), Spring}},
          {Caption("Ratio", 139), Row{NewField(CMD_RATIO, 7),
                                      cmbRatioMode = Combo("cmbRatioMode", Entries{{"Clamp", "OBDII/KLN", "FIXED"}}, [this] { ChooseRatioMode(); }),
                                      cmdUpdateRatio = Button("cmdUpdateRatio", "Update", Tip{"Update Ratio from OBDII/Clamp"}, [] { ToggleRatioUpdate(); }),
                                      help(43, 20)}}}),
  };
  // clang-format on
}

Layout frmPIDMonitor::RoadPage() {
  // clang-format off
  return Column{
      Frame("fraRoadMode", "PID Mode", 347, Fields{
          {ModeButton(TM_ROAD_SIMUL, "Road Simulation"),
           Button("cmdRoad", "...", Chars{2}, Tip{"Road Simulation"}, ShowRoadSimulation)},
          {ModeButton(TM_TORQUE, "Torque Mode"), NewField(CMD_TQ_DEMAND, 7), "N"}}),
      Frame("fraTorquePID", "Torque PID", Fields{{"KP", NewField(CMD_TQ_KP, 7), "(0.01 - 127)"},
                                                 {"TI", NewField(CMD_TQ_TI, 7), "(0.3 - 1.0)"},
                                                 {Caption("Brake Torque", 894), NewField(CMD_BRAKE_TORQUE, 7)}}),
  };
  // clang-format on
}

// --- From the operator to the unit -----------------------------------------------------------------------------------

// The field then shows what was sent, which the unit's table or the greatest ramp rate may have limited.
void frmPIDMonitor::SendField(int key, float value) {
  // The step is an integer in the configuration; the assignment also makes the value that is sent
  // the same whole number.
  if (key == CMD_RPM_INCREMENT) value = Config.PidRpmStep = ToInteger(value);
  // Told before the value goes out, so that a rear count that differs from the front one is
  // already allowed for.
  if (key == CMD_TEETH2) AllowDifferentTeeth(ToLong(value));
  if (key == CMD_BRAKE1 || key == CMD_BRAKE2) {
    // Brake outputs go through SendBrakes, which is told the axle, and not directly through
    // SendByHand.
    SendBrakes(value, SendByHand, key == CMD_BRAKE1 ? Axle::Front : Axle::Rear);
  } else {
    SendByHand(key, value);
  }
  Field(key)->decimals = DecimalsOfKey(key);
  // This reads the stored parameter back in place of the typed number. If there is none, the field
  // shows the mark for a missing value and not a number that was not taken.
  Field(key)->Show(HasUnitParameter(key) ? GetUnitParameter(key) : missingNumber);
}

void frmPIDMonitor::FinishEdit(const ControllerField& field) {
  if (field.key == CMD_MIN_RPM || field.key == CMD_MAX_RPM) UpdateRampSpeedFields();
  if (field.key == CMD_TEETH) {
    // The number of teeth bears on the prescaler, so its lock and its value are shown anew.
    int teeth = ToInteger(Field(CMD_TEETH)->Value());
    UpdatePrescalerLock();
    Field(CMD_PRESCALER)->Show(EffectivePrescaler(teeth));
  }
  if (auto* map = Loaded<frmPIDmap>(); map && field.key == CMD_KP) {
    // An open PID map takes over the new KP as the base of its gain map.
    map->UpdateBase(frmPIDmap::GainMap, float(Field(CMD_KP)->Value()));
  }
  if (field.Has(ControllerField::SavesProfile)) SaveDynoProfile();
  if (field.key == CMD_TEETH && RecCtrlInt(CTRL_has_commands) != 0) SendRollerSettingsToUnit();  // last: it may wait
}

// Three values are possible: 1 and 4 are kept, anything else becomes 16. A typed 8 is therefore
// shown and stored as 16. With the automatic prescaler the edit is ignored.
void frmPIDMonitor::EditPrescaler(double value) {
  if (Config.AutoPrescaler) return;
  const int16_t typed = ToInteger(value);
  Bench.Prescaler = typed == 1 || typed == 4 ? typed : 16;
  Field(CMD_PRESCALER)->Show(Bench.Prescaler);
  // Without commands the roller settings go out here; with them they go out when the teeth are
  // edited or the send button is pressed.
  if (RecCtrlInt(CTRL_has_commands) == 0) SendRollerSettingsToUnit();
}

// Switches the unit to a mode. A running pulse test is stopped first, since it drives the same
// brakes, and the target goes out before the mode, so that the unit does not start on an old one.
void frmPIDMonitor::ChooseMode(int mode) {
  if (cargando) return;
  // 0 when the mode has no target parameter; then there is nothing to send ahead and no field to
  // focus.
  const int key = KindOfBrakeMode(mode).target;

  pulseTest.Stop();
  EngineControl->Test(TEST_GRD, TD_Test_Mode, mode);
  // Without a steady target the unit keeps its present mode.
  if (mode == TM_STEADY && !GiveSteadyTarget()) return;
  // In fixed brake mode the brake output is not sent along with the change of mode.
  if (key && mode != TM_BRAKE) SendByHand(key, UnitParameterOr(key, 0));
  // The second target takes part only when the setting show_rpm2 has made its field visible.
  if (mode == TM_STEADY && !Field(CMD_PID_TARGET2)->isHidden()) {
    SendByHand(CMD_PID_TARGET2, UnitParameterOr(CMD_PID_TARGET2, 0));
  }
  SendByHand(CMD_MODE, float(mode));
  // The target is sent once more after the mode; SendField also shows the value that was accepted.
  if (mode == TM_STEADY) SendField(key, UnitParameterOr(key, 0));
  if (mode != TM_STEADY) HideSteadyTimer();
  if (key) Field(key)->setFocus();
}

void frmPIDMonitor::ChooseDriveMode() {
  // The list has no current entry while it is being filled or when no code fits.
  if (cargando || cmdAWDmode->currentIndex() < 0) return;
  // The window may be gone when SetDriveMode returns, so it is checked before the rear fields are
  // touched.
  const QPointer<frmPIDMonitor> self = this;
  // The code is the first character of the entry's text, so entries must begin with a one-digit
  // code.
  int mode = int(TextValue(cmdAWDmode->currentText().left(1)));
  SetDriveMode(this, mode);
  if (self && IsLoaded()) RearAxleEnable();
}

const ControllerField* frmPIDMonitor::FieldAt(const QWidget* control) const {
  for (const auto& [key, box] : fields) {
    if (box == control) return ControllerFieldOf(key);
  }
  return nullptr;
}

// One step up or down by page key or wheel. The direction is 1 or -1, and byKey adds the rules
// that hold for keys alone: rounding of a steady target, a floor of 0 when stepping down, and the
// start of the countdown.
void frmPIDMonitor::StepFocusedField(const ControllerField& field, int direction, bool byKey) {
  const NumberField* box = Field(field.key);
  const bool isTarget = IsSteadyTarget(field.key);
  const bool byList = isTarget && StepListMode == 1;
  // A field without a step of its own can still be stepped when the step list gives the next
  // speed.
  if (box->isReadOnly() || (!byList && field.Step() == 0)) return;
  if (field.key == CMD_RAMP_RATE && BrakeMode() == TM_RAMP && hooks::IsSlowedDown()) return;  // it would climb

  // A key first cuts a steady target to a multiple of 50: with a step of 100, 3120 goes up to 3200
  // and down to 3000. The wheel goes from 3120 to 3220.
  const double from = isTarget && byKey ? std::floor(box->Value() / 50) * 50 : box->Value();
  double value = byList ? hooks::MoveStepIndex(direction) : from + direction * field.Step();
  // A key pressed downwards ends at 0, whereas the wheel can take a ramp rate below it.
  if (byKey && direction < 0) value = std::max(value, 0.0);
  if (isTarget && !byList) value = StepHeldSpeed(float(box->Value()), float(value));
  if (byKey && isTarget) hooks::StartSteadyTimer();
  // Formatting and reading back removes the remains of binary fractions, so that repeated steps of
  // 0.1 do not pile up stray digits.
  SendFieldValue(field, TextValue(FormatDecimals(value, field.stepDecimals)));
}

// A step by keys or wheel: only the value goes out, without what follows a typed one.
void frmPIDMonitor::SendFieldValue(const ControllerField& field, double value) {
  NumberField* box = Field(field.key);
  // Steps do not pass through the box's own input limits, so the range of the row is applied here.
  value = std::clamp(value, field.least, field.most);
  if (field.key == CMD_RPM_INCREMENT) {
    // The step of the speed keys does not fall below 100 this way: one step down from 100 would
    // give 0 and is raised to 100 again.
    Config.PidRpmStep = ToInteger(std::max(value, 100.0));
    box->Show(Config.PidRpmStep);
  } else if (field.Has(ControllerField::StepIsSent)) {
    SendField(field.key, float(value));
  } else {
    // The new value stands in the box as if typed and is not sent yet.
    box->setText(FormatDecimals(value, field.stepDecimals));
  }
  SaveDynoProfile();
}

// --- From the unit to the operator -----------------------------------------------------------------------------------

void frmPIDMonitor::UpdateSettings(int& key, float& value) {
  // Values that arrive while the connecting window is open are not shown one by one.
  if (Loaded<frmConnecting>()) return;
  // Marks the changes below as display, so that handlers which look at cargando, such as
  // ChooseDriveMode, do not send them back.
  const Loading loading(this);
  if (const ControllerField* field = ControllerFieldOf(key)) {
    ShowField(*field, value);
  } else if (key == CMD_MODE) {
    SelectMode(ToInteger(value));
    Quietly([value] {
      EngineControl->Test(TEST_GRD, TD_Test_Mode, value);
      EngineControl->Test(TEST_GRD, TD_QVx_device, UnitModel());
    });
  } else if (key == CMD_DRIVE_MODE && value >= 0) {
    SelectComboByCode(cmdAWDmode, PlainNumber(value));
    // Codes below WD_AWD_MODE drive a single axle, for which the AWD graphs are switched off. The
    // graphs are rebuilt only if this changes the mark.
    const bool oneAxle = int(value) < WD_AWD_MODE;
    if (oneAxle != mnDisableAWDgraphs->isChecked()) {
      mnDisableAWDgraphs->setChecked(oneAxle);
      ConfigureGraphs();
    }
  } else if (key == CMD_QVX_OPTIONS) {
    OptionWord = ToLong(value);
    ShowOptionWord();
  } else if (key == CMD_QVX_OPTIONS2) {
    OptionWord2 = ToLong(value);
    ShowOptionWord2();
  }
}

void frmPIDMonitor::ShowField(const ControllerField& field, double value) {
  NumberField* box = Field(field.key);
  // Whole is -1 in the table and becomes 0 decimals here.
  box->decimals = field.decimals == ControllerField::OfKey ? DecimalsOfKey(field.key) : std::max(field.decimals, 0);
  box->Echo(field.Echoed(value));
  ColourField(field.key);
  // The road speeds in the ramp frame are worked out from both limits and the gear ratio, so each
  // of the three refreshes them.
  if (field.key == CMD_MIN_RPM || field.key == CMD_MAX_RPM || field.key == CMD_RATIO) UpdateRampSpeedFields();
}

// Light blue: what is typed there reaches no unit, or is overruled by a map.
void frmPIDMonitor::ColourField(int key) {
  NumberField* box = Field(key);
  // Only KP can be overruled in this way, by the mapped PID.
  const bool isMapped = key == CMD_KP && RecCtrlInt(CTRL_enable_mapped_PID) != 0;
  const bool isOffline = !UnitConnected && !ControllerFieldOf(key)->Has(ControllerField::KeepsColour);
  // The order decides: a disabled field is grey even if it is also read-only or offline.
  const int colour = !box->isEnabled() ? lightGrey : box->isReadOnly() || isMapped || isOffline ? lightBlue : white;
  // An unchanged colour is not set again, as this runs for every value that comes back.
  if (BackColour(box) != colour) BackColour(box, colour);
}

void frmPIDMonitor::SelectMode(int mode) {
  for (const auto& [index, controls] : modes) {
    // A mode that has no button here leaves all buttons unmarked.
    BackColour(controls.button, index == mode ? green : lightBlue);
    controls.caption->setChecked(index == mode);
  }
}

void frmPIDMonitor::ResetControllerFields() {
  SelectMode(TM_INERTIAL);
  for (const int key : {CMD_PID_TARGET, CMD_RAMP_RATE, CMD_BRAKE1, CMD_BRAKE2}) Field(key)->Show(missingNumber);
}

void frmPIDMonitor::UpdateRampSpeedFields() {
  const auto show = [this](const char* name, const char* unit, int key) {
    const QString rpm = Field(key)->text();
    // An empty field gives an empty speed, not 0.
    Find<QLineEdit>(name)->setText(rpm.isEmpty() ? ""
                                                 : QString::number(SpeedFromRpm(ValToInteger(rpm), Bench.GearRatio)));
    if (Bench.unit_speed != 0) Find<QLabel>(unit)->setText(MeasurementUnits.SpeedUnitText);
  };
  show("txtRampMinSpeed", "lblMinSpeedUnit", CMD_MIN_RPM);
  show("txtRampMaxSpeed", "lblMaxSpeedUnit", CMD_MAX_RPM);
}

void frmPIDMonitor::UpdatePidMapButton() {
  ColourField(CMD_KP);
  // The button turns green for the mapped PID and also for CTRL_CELL_FF_ENABLE, while the KP field
  // is coloured for the first alone.
  const bool isMapped = RecCtrlInt(CTRL_enable_mapped_PID) != 0 || RecCtrlInt(CTRL_CELL_FF_ENABLE) != 0;
  BackColour(cmdPIDmap, isMapped ? green : windowColour);
}

void frmPIDMonitor::UpdateTDstatus() {
  // TD cannot be typed while the advanced TD is on. The colour follows the lock, so ColourField
  // has to come after it.
  Field(CMD_TD)->setReadOnly(RecCtrlInt(CTRL_TD_ENABLE_ADV_TD) != 0);
  ColourField(CMD_TD);
}

void frmPIDMonitor::UpdatePrescalerLock() {
  Field(CMD_PRESCALER)->setReadOnly(Config.AutoPrescaler);
  ColourField(CMD_PRESCALER);
}

void frmPIDMonitor::RearAxleEnable() {
  // A second axle needs both a controller that can drive it and a dyno type beyond the single-axle
  // ones; otherwise the rear brake and teeth are disabled and grey.
  const bool on = UnitModel() >= DEVICE_QV5 && Config.DynoType > DT_CAR_SINGLE_AXLE_2_SENSOR;
  for (const int key : {CMD_BRAKE2, CMD_TEETH2}) {
    Field(key)->setEnabled(on);
    ColourField(key);
  }
}

// --- The gear ratio --------------------------------------------------------------------------------------------------

void frmPIDMonitor::ChooseRatioMode() {
  const int mode = cmbRatioMode->currentIndex(), former = RecCtrlInt(CTRL_RatioMode);
  if (mode < 0) return;
  // A refused change puts the list back. Should that call this method again, mode equals former
  // and nothing is asked.
  if (mode != former && !IsBenchFreeFor("another source of the ratio")) return cmbRatioMode->setCurrentIndex(former);
  RecCtrl(CTRL_RatioMode, float(mode));
  // A fixed ratio has no source to update from, so the button is disabled. The mode is read back
  // from the engine for this.
  cmdUpdateRatio->setEnabled(RecCtrlInt(CTRL_RatioMode) != RM_FIXED_RATIO);
}

void frmPIDMonitor::RatioUpdateSwitched(bool on) {
  BackColour(cmdUpdateRatio, on ? red : windowColour);
  ForeColour(cmdUpdateRatio, on ? 0 : colours::text);  // only black can be read on this red
}

}  // namespace app
