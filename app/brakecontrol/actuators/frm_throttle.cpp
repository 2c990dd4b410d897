#include "app/brakecontrol/actuators/frm_throttle.h"

#include "app/brakecontrol/live_boxes.h"
#include "shared/channel_keys.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

static constexpr int beingSetColour = 0xC0FFC0;

frmThrottle::frmThrottle()
    : ProgramWindow("frmThrottle", "Throttle Setup", 334, Translated | Placed | BenchKeys | NumericKeys | EscCloses,
                    Border::Fixed) {
  const auto box = [](const char* name, int key) { return ParameterBox(name, key, NumberDecimals{1}); };
  const auto slide = [this] {
    if (!cargando) CommandThrottle(float(vThrottle->value()));
  };
  // clang-format off
  Content(Column{
      Row{Frame("fraThrottle", "Throttle Setup", 334, Fields{
              {optThrottle.Add(Normal, Option(At("optThrottle", Normal), "Normal operation", Checked)),
               Label({}, "THR 1", Centred), Label({}, "THR 2", Centred)},
              {optThrottle.Add(SetMinimum, Option(At("optThrottle", SetMinimum), "Set THR min")),
               txtTHR1min = box("txtTHR1min", CMD_THR1_MIN), box("txtTHR2min", CMD_THR2_MIN), "%"},
              {optThrottle.Add(SetMaximum, Option(At("optThrottle", SetMaximum), "Set THR max")),
               txtTHR1max = box("txtTHR1max", CMD_THR1_MAX), box("txtTHR2max", CMD_THR2_MAX), "%"},
              {Item(), ToEnd("(Use Arrows Up and Down)")}}),
          vThrottle = Slider("vThrottle", Vertical, Deliberate, Range{0, 100}, slide),
          lblTHR = Label("lblTHR", NumberOrDash(missingNumber, 0), LiveValue, Chars{5})},
      Frame("fraRates", "THR open / close rate", 336, Fields{
          {Caption("THR open rate", 338), box("txtThr1_opr", CMD_THR1_OPR), "0 .. 255"},
          {Caption("THR close rate", 339), box("txtThr1_clr", CMD_THR1_CLR), "0 .. 255"}}),
      SelfTuneFrame(),
      ButtonRow{Button("cmdAceptar", "OK", Confirms, [this] { close(); })},
  });
  // clang-format on
  optThrottle.chosen = [this](int mode) { ChooseMode(mode); };
}

Item frmThrottle::SelfTuneFrame() {
  const Entries inputs{{"J-Analog 1", "K-Analog 2", "L-Analog 3", "M-Analog 4", "N-Analog  5", "O-Analog  6"}};
  const auto startOrStop = [this] {
    if (tune.TuneState() == ThrottleSelfTune::Idle) return StartTune();
    limits.Keep();  // the operator has seen the throttle reach its stop
    StopTune();
  };
  // clang-format off
  return fraAuto = Frame("fraAuto", "Self Tune", Hidden, Column{
      Row{"Use Input Channel", cmbInputChannel = Combo("cmbInputChannel", inputs), Spring,
          picUP = Image("picUP", "arrow_up", 20, 20, Hidden), picDN = Image("picDN", "arrow_down", 20, 20, Hidden),
          lblVolt = Label("lblVolt", "-", LiveValue, Chars{4}), "V"},
      Row{CmdSelfTune = Button("CmdSelfTune", "Start Self Tune", Deliberate, Chars{16}, startOrStop),
          lblTuneResult = Label("lblTuneResult", "Opens the throttle fully.")}});
  // clang-format on
}

void frmThrottle::Load() {
  if (HasUnitParameter(CMD_THR1)) ShowThrottle(GetUnitParameter(CMD_THR1));
  RequestUnitConfig();
  cmbInputChannel->setCurrentIndex(CH_ANA6 - CH_ANA1);
}

void frmThrottle::Unload() {
  throttle.End();
  if (startedStream && ConnectionState == LINK_STOPPED) TellUnit('S');
}

void frmThrottle::UpdateSettings(int& key, float& value) {
  EchoParameter(this, key, value);
  if (key == CMD_THR1) ShowThrottle(value);
}

void frmThrottle::ShowThrottle(float value) {
  const Loading loading(this);
  const float percent = std::clamp(value, 0.f, 100.f);
  if (!vThrottle->isSliderDown()) vThrottle->setValue(ToInteger(percent));
  lblTHR->setText(SpacedNumber(int(percent)) + '%');
}

void frmThrottle::KeyDown(int& key, int shift) {
  if (key == keys::F1 && shift == keys::WithCtrl) {
    fraAuto->show();
    adjustSize();
  }
  NumberField* limit = txtTHR1min->hasFocus() ? txtTHR1min : txtTHR1max->hasFocus() ? txtTHR1max : nullptr;
  if (!limit || (key != keys::Up && key != keys::Down)) return;
  limit->Enter(std::max(limit->Value() + (key == keys::Up ? 0.4 : -0.4), 0.0));
  key = 0;
}

void frmThrottle::CommandThrottle(float percent) {
  throttle.Hold();
  SendByHand(CMD_THR1, percent);
}

void frmThrottle::ChooseMode(int mode) {
  vThrottle->setEnabled(mode == Normal);
  BackColour(txtTHR1min, mode == SetMinimum ? beingSetColour : colours::white);
  BackColour(txtTHR1max, mode == SetMaximum ? beingSetColour : colours::white);
  if (mode == Normal) return vThrottle->setFocus();
  (mode == SetMinimum ? txtTHR1min : txtTHR1max)->setFocus();
  CommandThrottle(mode == SetMinimum ? 0 : 100);
}

// --- The self-tune ---------------------------------------------------------------------------------------------------

double frmThrottle::InputVoltage() const {
  return FreshValue(CH_ANA1 + cmbInputChannel->currentIndex());
}

void frmThrottle::StartTune() {
  if (!IsBenchFreeFor("a self-tune")) return;
  if (!hooks::MayOpenThrottle()) {
    ForeColour(lblTuneResult, colours::warning);
    return lblTuneResult->setText("An alarm keeps the throttle closed.");
  }
  if (ConnectionState == LINK_STOPPED) {
    TellUnit('R');
    startedStream = true;
  }
  tmrTune.start();
  SetTuneState(ThrottleSelfTune::Minimum);
}

void frmThrottle::StopTune() {
  if (tune.TuneState() != ThrottleSelfTune::Idle) throttle.End();
}

void frmThrottle::SetTuneState(ThrottleSelfTune::Phase phase) {
  const bool wasTuning = tune.TuneState() != ThrottleSelfTune::Idle, tunes = phase != ThrottleSelfTune::Idle;
  tune.Begin(phase, InputVoltage());
  optThrottle.Index(-1);  // so that the mode is commanded also when it was chosen before
  optThrottle.Index(!tunes ? Normal : phase == ThrottleSelfTune::Minimum ? SetMinimum : SetMaximum);
  if (!tunes && !wasTuning) return;
  if (!tunes) limits.GiveBack();

  for (const int mode : {Normal, SetMinimum, SetMaximum}) optThrottle[mode]->setEnabled(!tunes);
  cmbInputChannel->setEnabled(!tunes);
  BackColour(CmdSelfTune, tunes ? beingSetColour : windowColour);
  CmdSelfTune->setText(tunes ? "Stop" : "Start Self-Tune");
  ForeColour(lblTuneResult, colours::text);
  lblTuneResult->setText(tunes ? "Looking for the stops..." : "Stopped.");
  ShowDirection(0);
  if (tunes) return SendTunedLimit();
  lblVolt->setText("-");
}

void frmThrottle::SendTunedLimit() {
  limits.Parameter(tune.TuneState() == ThrottleSelfTune::Minimum ? CMD_THR1_MIN : CMD_THR1_MAX, tune.Limit());
}

void frmThrottle::ShowDirection(int direction) {
  picUP->setVisible(direction > 0);
  picDN->setVisible(direction < 0);
}

void frmThrottle::TuneTick() {
  const ThrottleSelfTune::Result result = tune.Tick(InputVoltage());
  lblVolt->setText(NumberOrDash(tune.TuneVoltage(), 2));
  if (tune.TuneState() == ThrottleSelfTune::Idle) return;
  SendTunedLimit();
  ShowDirection(tune.Direction());
  if (result == ThrottleSelfTune::GoesOn) return;
  if (result == ThrottleSelfTune::Found && tune.TuneState() == ThrottleSelfTune::Minimum) {
    return SetTuneState(ThrottleSelfTune::Maximum);
  }
  const bool isFound = result == ThrottleSelfTune::Found;
  if (isFound) limits.Keep();
  throttle.End();
  ForeColour(lblTuneResult, isFound ? colours::ready : colours::warning);
  lblTuneResult->setText(isFound ? "Both stops are found."
                                 : "No movement seen on this input.\nThe former limits are restored.");
}

}  // namespace app
