// Beside the pages: what acts on the bench at once, and Start with the options of a run.
#include "app/devices/devices.h"
#include "app/testsetup/frm_test_data.h"
#include "app/testsetup/hand_controls.h"
#include "app/testsetup/testsetup.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

// --- The picture -----------------------------------------------------------------------------------------------------

// A right click gives a button another value.
Item frmTestData::PresetButtons(const Presets& presets, int first, int count, std::function<void(float)> use) {
  return Many(count, [&](int i) {
    // The index runs on across the columns and picks name, setting and standard value alike. With
    // first = 5 and i = 0 the throttle button reads throttle_5 and falls back on standard[5],
    // which is 50.
    const int index = first + i;
    const QString key = presets.key + QString::number(index);
    auto* button = Named(new QToolButton, At(presets.name, index), Chars{presets.range().most > 100 ? 6 : 3},
                         Deliberate, Tip{"A right click changes the value"});
    // Reads the setting anew at each call, so a click uses what was stored last. It holds presets
    // by reference, which is why the table passed in must live as long as the buttons.
    const auto value = [&presets, key, index] {
      const QString kept = GetSettingValue(settingsOwner, "frmTestData", key, {});
      return TypedNumber(kept, presets.range()).value_or(presets.standard[size_t(index)]);
    };
    button->setText(PlainNumber(value()));
    platform::Give(button, [use, value] { use(value()); });
    button->setContextMenuPolicy(Qt::CustomContextMenu);
    // The guarded pointer covers the time the question is open: the window, and the button with
    // it, may be gone when the answer comes.
    connect(button, &QWidget::customContextMenuRequested, this, [&presets, key, value, button = QPointer(button)] {
      const QString answer = AskText(presets.prompt, presets.title).value_or("");
      // A cancelled question, an empty answer and one that gives no number all become 0, and 0 is
      // not stored. The old value then stays, and a preset cannot be set to 0.
      const float typed = TypedNumber(answer, presets.range()).value_or(0);
      if (typed > 0) SaveSettingValue(settingsOwner, "frmTestData", key, SpacedNumber(typed));
      if (button) button->setText(PlainNumber(value()));
    });
    return button;
  });
}

static QSlider* PercentSlider(const char* name, const char* tip, const std::function<void()>& moved) {
  return Slider(name, Vertical, Deliberate, Range{0, 100}, ScrollSteps{1, 20}, Growing, Tip{tip}, moved);
}

static QLabel* PercentLabel(const char* name) {
  return Label(name, "0%", Bold, Centred, Chars{3});
}

QWidget* frmTestData::ThrottleFrame() {
  // Static because the buttons' handlers go on referring to it long after this function has
  // returned.
  static constexpr Presets openings = {"cmdThrottle",
                                       "throttle_",
                                       "Enter new Throttle Value",
                                       "Throttle %",
                                       [] {
                                         return Plausible{0, 100};
                                       },
                                       {5, 10, 20, 30, 40, 50, 60, 70, 80, 100}};
  // OnEdit keeps the handler quiet when ShowThrottleValue moves the handle, so an echo from the
  // unit is not sent back as an order by hand. The brake and fan sliders are wrapped for the same
  // reason.
  vThrottle = PercentSlider("vThrottle", "Throttle", OnEdit([this] { OpenThrottleByHand(float(vThrottle->value())); }));
  fraThrottle = Frame("fraThrottle", "Throttle", 292,
                      Row{Column{PresetButtons(openings, 0, 5, OpenThrottleByHand)},
                          Column{PresetButtons(openings, 5, 5, OpenThrottleByHand)},
                          Column{vThrottle, lblTHR = PercentLabel("lblTHR")}});
  fraThrottle->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
  return fraThrottle;
}

QWidget* frmTestData::SliderPanel() {
  vBrake = PercentSlider("vBrake", "Brake", OnEdit([this] { MoveBrake(); }));
  vAir = PercentSlider("vAir", "Air speed of the fan", OnEdit([this] { RunFanByHand(float(vAir->value())); }));
  picSliders = Frame("picSliders", "Bench",
                     Row{Column{Label("lblBRK_label", "BRK", Centred), vBrake, lblBRK = PercentLabel("lblBRK")},
                         Column{Label("lblAIR_label", "AIR", Centred), vAir, lblAIR = PercentLabel("lblAIR")}});
  picSliders->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
  return picSliders;
}

QWidget* frmTestData::RecordFrame() {
  // EgaRunning follows the button and not an answer from the analyser. The flag is turned first,
  // so the command and the new caption both tell the state just asked for.
  const auto measure = [this] {
    EgaRunning = !EgaRunning;
    SendEgaCommand(EgaRunning);
    cmdStartStopEGA->setText(EgaRunning ? "Stop EGA" : "Start EGA");
  };
  picThrottleOptions =
      Panel("picThrottleOptions",
            Column{Row{FlagBox("chkOpenThrottle", "Open Throttle at Start", Config.OpenThrottle), Spring,
                       NumberBox("txtThrottle", BoundTo(Config.fixed_thr_on_Value), Plausible{0, 100}, Chars{3}),
                       Label("lblthrottlepct", "%")},
                   FlagBox("chkCloseThrottle", "Close Throttle at the end of the Test", Config.CloseThrottle)});
  picEGA = Panel("picEGA", Row{cmdStartStopEGA = Button("cmdStartStopEGA", "Start EGA", Deliberate, measure),
                               Button("cmdZeroEGA", "Zero EGA", Deliberate, [] { SendEgaCommand(2); }),
                               lblEGAStatus = Label("lblEGAStatus", "-", Wrapped)});
  // The flag boxes and number fields here write straight into Config and SequencerState, so the
  // options hold from the moment they are edited, without a separate store step at Start.
  picRunOptions =
      Panel("picRunOptions",
            Column{picThrottleOptions,
                   chkEngineOff = FlagBox("chkEngineOff", "Stop Engine (Relay OFF)", SequencerState.stop_engine),
                   Row{FlagBox("chkStopAirSpeed", "Stop Air Speed After (s)", SequencerState.stop_air_speed), Spring,
                       NumberBox("txtTimeToStopAirSpeed", BoundTo(SequencerState.time_to_stop_airspeed),
                                 NumberLimits{-32767, 100}, Chars{3})},
                   Row{Caption("Ratio", 139),
                       lblCalcRatio = Label(At("lblCalcRatio", 0), NumberOrDash(missingNumber, 0), FontSize{12},
                                            Centred, Chars{5}, Tip{"Calculated Ratio"}),
                       Spring, "Max. Tests",
                       NumberBox("txtMaxTests", BoundTo(Config.max_tests), NumberLimits{-32767, 40}, Chars{3},
                                 Tip{"Tests that stay loaded; 0 keeps all"})},
                   picEGA});
  cmdEmpezar =
      Button("cmdEmpezar", "Start", Deliberate, FontSize{24}, Bold, Growing, Tip{"F5"}, [this] { cmdEmpezar_Click(); });
  cmdEmpezar->setFocusPolicy(Qt::TabFocus);  // whoever types on after a click does not start again
  lblNoRatio = Label("lblNoRatio", "", Centred, Hidden, Back{colours::paleWaiting});
  QGroupBox* frame = Frame("fraRecord", "Record", 281, Column{picRunOptions, lblNoRatio, cmdEmpezar});
  frame->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
  return frame;
}

// Follows the options and the bench, so it has to run again when either changes; UpdateQVxEnables
// and LayOutAgain both call it. Hidden controls keep their values.
void frmTestData::ArrangeSliders() {
  fraThrottle->setVisible(Config.show_throttle);
  picThrottleOptions->setVisible(Config.show_throttle);
  picSliders->setVisible(HasBrakes());
  chkEngineOff->setVisible(Config.enable_engine_OFF);
  RefreshNumberFields(picRunOptions);
}

// --- Start -----------------------------------------------------------------------------------------------------------

void frmTestData::cmdEmpezar_Click() {
  // A field that cannot be committed stops the start here, before the run state is touched.
  if (CommitField()) hooks::NextRunState(0);
}

// Whatever Start was pressed on: the run takes what is being typed, and a ramp never runs the wrong way.
void frmTestData::PrepareStart() {
  // Committing a field runs its handlers, which may end in this window being destroyed; the
  // guarded pointer tells before any member is used again.
  const QPointer<frmTestData> self = this;
  CommitField();
  if (!self) return;
  // Past WM_GAUGES a run is already under way, so neither the ratio nor the ramp is changed under
  // it.
  if (RunState() > WM_GAUGES) return;
  if (!StartsDirectly()) tmrRatio_Timer();  // the brake goes by the newest ratio
  if (IsRampTurnedRound()) StoreRamp();
}

// Also hides lblNoRatio, so each change of the button's caption clears that notice. SetEnable and
// OfferUnblock both come through here.
void frmTestData::ShowStart(const QString& caption, int colour) {
  cmdEmpezar->setText(caption);
  BackColour(cmdEmpezar, colour);
  lblNoRatio->hide();
}

// --- Throttle, brake and fan -----------------------------------------------------------------------------------------

// The slider makes it a brake test, and at 0 an inertial one again. It takes over from a brake that holds a speed as
// soon as it gives as much.
void frmTestData::MoveBrake() {
  if (AwaitsUnit()) {  // an order that cannot leave is none: the handle goes back, also out of his hand
    vBrake->setSliderDown(false);
    return ShowBrake();
  }
  // While another mode brakes, a smaller force is ignored and not even stored. If HoldingForce
  // gives 30, a slider at 20 changes nothing, and at 30 it takes over.
  if (BrakeMode() != TM_BRAKE && float(vBrake->value()) < hooks::HoldingForce()) return;
  // Stored before anything is sent, and also for 0, so that the setting agrees with the slider in
  // both branches below.
  Config.manual_brake_Value = float(vBrake->value());
  if (vBrake->value() >= 1) {
    // The mode is sent only when the brake is not in it yet, so dragging the slider does not
    // repeat it, and it goes out before the force.
    if (BrakeMode() != TM_BRAKE) SendByHand(CMD_MODE, TM_BRAKE);
    SendManualBrake(SendByHand);
    return ChooseTestType(TM_BRAKE);
  }
  // Without the inertial mode the chosen test type stays marked, but the unit is still ordered to
  // TM_INERTIAL on the next line, which ends the manual brake.
  if (!Config.DisableInertialMode) ChooseTestType(TM_INERTIAL);
  SendByHand(CMD_MODE, TM_INERTIAL);
  ShowBrake();
}

void frmTestData::ShowSlider(QSlider* slider, QLabel* label, float percent) {
  // Needed because setValue would otherwise run the slider's handler as if the operator had moved
  // it.
  const Loading loading(this);
  // Keeps the value within 0 to 100: 130 becomes 100 and -5 becomes 0. A NaN fails the comparison
  // and so becomes 0 as well.
  percent = percent > 0 ? std::min(percent, 100.F) : 0;
  if (!slider->isSliderDown()) slider->setValue(ToInteger(percent));  // a late echo must not take it from the hand
  // The label follows even while the handle is held, so it can differ from the slider for a
  // moment. It cuts the fraction off: 42.7 shows as 42%.
  label->setText(QString::number(int(percent)) + '%');
}

void frmTestData::ShowThrottleValue(float percent) {
  ShowSlider(vThrottle, lblTHR, percent);
}

void frmTestData::ShowAirSpeedValue(float percent) {
  ShowSlider(vAir, lblAIR, percent);
}

void frmTestData::ShowBrakeValue(float percent) {
  ShowSlider(vBrake, lblBRK, percent);
}

// Whatever the set-up has ordered, the unit may go on braking a driver: a step of the slider starts from there.
void frmTestData::ShowBrake() {
  // Outside TM_BRAKE the slider shows 0, even if another mode is braking; a force that holds a
  // speed is not shown as one set by hand.
  ShowBrakeValue(BrakeMode() == TM_BRAKE ? OrderedBrake() : 0);
}

}  // namespace app
