#include "app/brakecontrol/actuators/frm_stepper.h"

#include <cmath>

#include "app/brakecontrol/live_boxes.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

static constexpr int leastStepperRange = 100;

frmStepper::frmStepper()
    : ProgramWindow("frmStepper", "Stepper Motor Valve", {}, Translated | Placed | NumericKeys | EscCloses) {
  const Entries inputs{{"4A-Analog 1", "4B-Analog 2", "4C-Analog 3", "4D-Analog 4", "4E-Analog  5", "4F-Analog  6"}};
  const auto chooseInput = [this] {
    RecCtrl(CTRL_STP_homing_channel, float(HexToLong(cmbInputChannel->currentText(), 2)));
  };
  const auto chooseFeedback = [](int type) { RecCtrl(CTRL_STP_homing_type, float(type)); };
  const auto sendMaximum = [] { EngineControl->SendCommand(CMD_STP1_MAX_POS, Config.StepperMaxPos * 10); };
  const auto option = [this](int index, const char* caption) {
    return optThrottle.Add(index, Option(At("optThrottle", index), caption));
  };
  // clang-format off
  Content(Column{
      Row{Frame("fraStepper", "Stepper Motor", Fields{
              {"Range", NumberBox("txtRange", BoundTo(Config.StepperRange), NumberLimits{leastStepperRange, 32767}, [this] { ApplyRange(); }), "steps"},
              {option(0, "Current position")},
              {option(1, "Set Pos min"), NumberBox("txtSTPmin", BoundToItem(CTRL_STP_min_pos), NumberDecimals{1})},
              {option(2, "Set Pos max"), NumberBox("txtSTPmax", BoundTo(Config.StepperMaxPos), NumberDecimals{1}, sendMaximum)}}),
          Frame("fraPosition", "Position", Row{
              vscr = Slider("vscr", Vertical, Deliberate, [this] { MoveValve(); }),
              Fields{{"Commanded", lblCommanded = Label("lblCommanded", "", LiveValue, Chars{5})},
                     {"Current", lblCurrent = Label("lblCurrent", "", LiveValue, Chars{5})},
                     {ToEnd("(Use Arrows Up and Down)")}}})},
      Frame("fraFeedback", "Position Feedback", Column{
          Row{optFeedbackType.Options("optFeedbackType", {{"OFF"}, {"Homing Switch"}, {"Potentiometer"}}, chooseFeedback)},
          Fields{{"Use Input Channel", cmbInputChannel = Combo("cmbInputChannel", inputs, chooseInput),
                  lblVolt = Label("lblVolt", "", LiveValue, Chars{6})},
                 {"Target", NumberBox("txtTarget", BoundToItem(CTRL_STP_pot_target), NumberDecimals{2}),
                  Button("cmdHome", "Home", Deliberate, [this] { Home(); })}}}),
      Spring,
      ButtonRow{Button("cmdAceptar", "OK", 79, Confirms, [this] { close(); })},
  });
  // clang-format on
}

void frmStepper::Load() {
  optThrottle.Index(0);
  optFeedbackType.Index(std::clamp<int>(RecCtrlInt(CTRL_STP_homing_type), HT_NONE, HT_POTENTIOMETER));
  SelectComboByCode(cmbInputChannel, HexKey(RecCtrlInt(CTRL_STP_homing_channel)));
  ApplyRange();
  ReadBack();
  Timer1.start();
}

// Shows the valve's position in the new range, and does not move it.
void frmStepper::ApplyRange() {
  const Loading loading(this);
  const double opened = double(vscr->value()) / vscr->maximum();
  vscr->setMaximum(std::max<int>(Config.StepperRange, leastStepperRange));
  vscr->setPageStep(vscr->maximum() / 20);
  vscr->setValue(int(std::round(opened * vscr->maximum())));
}

// The output counts in per cent of the travel.
void frmStepper::MoveValve() {
  if (cargando) return;
  if (BrakeMode() != TM_BRAKE) SendUnitParameter(CMD_MODE, float(TM_BRAKE));
  if (BrakeMode() != TM_BRAKE) return ShowValveClosed();  // somebody else has the brake
  valve.Hold();
  SendByHand(CMD_BRAKE1, float(vscr->value()) * 100 / float(vscr->maximum()));
}

void frmStepper::ShowValveClosed() {
  const Loading loading(this);
  vscr->setValue(0);
}

void frmStepper::Home() {
  vscr->setValue(0);
  RecCtrl(CTRL_STP_do_homing, 1);
  StepperHomed = true;
}

void frmStepper::ReadBack() {
  if (ConnectionState <= LINK_STOPPED) TellUnit('D');
  const int input = CH_ANA1 + cmbInputChannel->currentIndex();
  const double reading = FreshValue(input);
  smoothedFeedback = std::isnan(smoothedFeedback) ? reading : (smoothedFeedback * 5 + reading) / 6;
  lblVolt->setText(NumberOrDash(smoothedFeedback, EngineControl->GchKey(input, ch_decs).toInt()));
  const auto steps = [](int key) {
    return NumberOrDash(std::isnan(FreshValue(key)) ? missingNumber : EngineControl->ChRaw(key), 0);
  };
  lblCommanded->setText(steps(CH_BRAKE1));
  lblCurrent->setText(steps(CH_STEPPER_FB));
}

}  // namespace app
