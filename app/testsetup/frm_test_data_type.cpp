// The fourth page: the kind of test, with the frames that belong to each.
#include "app/brakecontrol/brakecontrol.h"
#include "app/corrections/corrections.h"
#include "app/testsetup/frm_test_data.h"
#include "app/testsetup/testsetup.h"
#include "shared/bench.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

// --- The picture -----------------------------------------------------------------------------------------------------

static NumberBinding SentAs(int key) {
  // The reading half is left empty, so such a box has no source of its own to show.
  // LoadTestTypeFields fills these boxes with Echo; typing only sends.
  return {{}, [key](double value) { SendByHand(key, float(value)); }};
}

// Creates the frames of all kinds of test at once; ShowTestTypeFrames decides later which of them
// are seen. TestTypePanel runs first because the row below uses the picTestTypes pointer that it
// sets, and the torque and sequencer frames are likewise made before the layout that holds them.
Layout frmTestData::TestTypePage() {
  TestTypePanel();
  // The action is looked up at the click, not when the page is built, so the one button follows
  // the chosen type. An empty function means that the type has no advanced settings.
  const auto openAdvanced = [this] {
    if (const auto open = AdvancedSettings()) open();
  };
  fraBrakeTorque =
      Frame("fraBrakeTorque", "Target Torque",
            Row{txtTorqueDemand = NumberBox("txtTorqueDemand", SentAs(CMD_TQ_DEMAND), Plausible{0, highestRpm}),
                Label("lblTorqueUnits", "N*m")});
  fraSequencer = Frame("fraSequencer", "Sequencer", 273,
                       Column{Row{"File:", lblSequencerFile = Label("lblSequencerFile", "", FontSize{12}, Chars{32}),
                                  Button("cmdSequencer", "...", Tip{"Sequencer"}, [] { hooks::ShowSequencer(-1); })},
                              Row{lblSequencerStatus = Label("lblSequencerStatus", "", Width{16}, Height{16}, Back{0}),
                                  lblSequencer = Label("lblSequencer", "Standby", FontSize{12})}});
  return Column{
      Row{picTestTypes, Gap(4),
          Column{Row{RangeFrame(), fraBrakeTorque}, RampFrame(), StartStopFrame(), SteadyFrame(), StepFrame(),
                 fraSequencer},
          Column{StopFrame(), RampAdvancedFrame()}, Spring},
      Spring,
      Row{AfterRunPanel(), Spring, cmdAdvanced = Button("cmdAdvanced", "...", openAdvanced),
          cmdSetMode = Button("cmdSetMode", "Set Mode Now", Deliberate, [] { SetModeNow(); })},
  };
}

// Fills the list of types from TestKinds and gives it its handler. A mark set by the program is
// ignored while cargando is set. While a run has the bench, the operator's choice is not applied:
// the mark goes back to the stored type.
QWidget* frmTestData::TestTypePanel() {
  optTestType.chosen = [this](int type) {
    if (cargando) return;
    RunHasBench() ? MarkStoredTestType() : optTestType_Click(type);
  };
  std::vector<std::vector<Item>> lines;
  for (const TestKind& kind : TestKinds()) {
    // A kind with a shortcut key gets a second cell that names the key; the others stretch over
    // both columns. The key text may be empty but must not be null, as its first character is
    // read.
    const Item option = optTestType.Add(kind.type, Option(At("optTestType", kind.type), kind.caption));
    const bool hasKey = *kind.key != 0;
    lines.push_back(hasKey ? std::vector{option, Item(Label({}, kind.key, Fore{colours::offline}))}
                           : std::vector{ToEnd(option)});
  }
  return picTestTypes = Panel("picTestTypes", Fields(lines));
}

// Makes one of the two boxes of a limit, in engine RPM or in speed, and files it under the limit's
// index. RefreshRampUnitFields relies on both arrays being filled for each limit, because it walks
// through them in pairs.
NumberField* frmTestData::LimitBox(const char* name, Limit limit, bool isSpeed) {
  // The shown figure is cut down to a whole number: 2999.8 appears as 2999. Only the display is
  // cut, the stored limit is not changed by it.
  const NumberBinding binding = {
      [limit, isSpeed] { return std::floor(LimitIn(isSpeed ? SpeedMasterUnit() : RAM_ENGINE, limit)); },
      [this, limit, isSpeed](double value) { StoreLimit(limit, isSpeed, float(value)); }};
  NumberField* box = NumberBox(name, binding, Chars{5});
  if (isSpeed) box->setToolTip("Speed");
  // Start and end may be emptied: they fall back on a usual value.
  if (limit != Limit::Steady) Give(box, NumberCheck{[](double&) { return true; }});
  return (isSpeed ? speedBoxes : rpmBoxes)[size_t(limit)] = box;
}

QWidget* frmTestData::RangeFrame() {
  return fraRPMrange =
             Frame("fraRPMrange", "RPM Range", 306,
                   Fields{{Caption("Min RPM", 241), LimitBox("txtRampRPM_ini", Limit::Start, false),
                           LimitBox("txtRampSpeed_ini", Limit::Start, true), lblKmh[1] = Label(At("lblKmh", 1), "Kmh")},
                          {Caption("Max RPM", 242), LimitBox("txtRampRPM_end", Limit::End, false),
                           LimitBox("txtRampSpeed_end", Limit::End, true), lblKmh[2] = Label(At("lblKmh", 2), "Kmh")}});
}

QWidget* frmTestData::RampFrame() {
  // Option 0 means that the time is given, option 1 the acceleration. The partner is recalculated
  // before the refresh that shows both and colours the derived one.
  optTimeRate.chosen = [this](int given) {
    if (cargando) return;
    Config.ramp_setting = given;
    RecalcRampTimeRate();
    RefreshRampUnitFields();
  };
  // The upper limit is updated before the ramp is sent, so the unit gets the ramp that goes with
  // the new choice.
  const auto holdAtEnd = [] {
    UpdateRampHighLimit();
    SendRampToUnit();
  };
  const auto store = [this] { StoreRamp(); };
  return fraRamp = Frame(
             "fraRamp", "Ramp",
             Fields{
                 {optTimeRate.Add(0, Option(At("optTimeRate", 0), "Time", 183)),
                  txtRampTime = NumberBox("txtRampTime", BoundTo(Config.RampTime), Chars{5}, store), "s",
                  HelpButton(90)},
                 {optTimeRate.Add(1, Option(At("optTimeRate", 1), "Acceleration")),
                  txtRampRate = NumberBox("txtRampRate", BoundTo(Config.RampRate), Plausible{-highestRpm, highestRpm},
                                          Chars{5}, Tip{"Acceleration Rate (RPM increment each second)"}, store),
                  "RPM/s",
                  FlagBox("chkDoNotHold", "Do Not Hold at Max RPM", Config.DoNotHoldAtMaxRpm, OnEdit(holdAtEnd))},
                 {ToEnd(lblRampCourse = Label("lblRampCourse", ""))}});
}

QWidget* frmTestData::RampAdvancedFrame() {
  // The box has no binding of its own: this handler writes its item, and LoadTestTypeFields has to
  // read it back.
  const auto limitDecay = [this] {
    RecCtrl(CTRL_ramp_brake_decay, chkBrakeDecayControl->isChecked());
    SaveRampSettings();
  };
  // Closing only drops the flag. ShowTestTypeFrames then hides this frame and brings back the Stop
  // frame, which gives way while the advanced one is open.
  const auto hide = [this] {
    showsRampAdvanced = false;
    ShowTestTypeFrames();
  };
  return fraRampAdvanced = Frame(
             "fraRampAdvanced", "Ramp Advanced", 859,
             Fields{
                 {"Transition Time",
                  NumberBox("txtTransitionTime", BoundToItem(CTRL_ramp_transition_time), Plausible{0, 100},
                            NumberDecimals{1}, Chars{5}, [] { SaveRampSettings(); }),
                  "s"},
                 {"Change RPM",
                  NumberBox("txtRampChangeRPM", BoundToItem(CTRL_ramp_change_rpm), HeldSpeedOrNone, Chars{5})},
                 {"Change Slope",
                  NumberBox("txtRampChangeSlope", BoundToItem(CTRL_ramp_change_slope),
                            Plausible{-highestRpm / 2, highestRpm / 2}, Chars{5}),
                  "RPM/s"},
                 {ToEnd(chkBrakeDecayControl = Check("chkBrakeDecayControl", "Limit Brake Decay", OnEdit(limitDecay)))},
                 {ToEnd(Row{Button("cmdRampMap", "...", Tip{"Ramp editor"}, ShowRampAdvanced), Spring,
                            IconButton("cmdCloseRampAdvanced", "close", Tip{"Close"}, hide)})}});
}

// An automatic start and a steady phase before the run exclude each other.
QWidget* frmTestData::StartStopFrame() {
  // Automatic start removes its partner by unticking the box.
  const auto start = [this] {
    if (Config.inertial_auto_start) chkSteadyInertia->setChecked(false);
    ApplyAutomaticStartStop();
  };
  // Here the partner's flag is cleared directly, so ShowFlags has to follow to bring the boxes in
  // line with the flags before the settings are applied.
  const auto steadyFirst = [this] {
    if (Config.steady_inertia_on) Config.inertial_auto_start = 0;
    ShowFlags();
    ApplyAutomaticStartStop();
    ApplySteadyInertia();
  };
  const auto stop = [this] {
    ApplyAutomaticStartStop();
    ShowEnables();
  };
  return fraInertia =
             Frame("fraInertia", "Automatic Start and Stop",
                   Fields{{FlagBox("chkAutomaticStart", "Automatic Start", Config.inertial_auto_start, OnEdit(start)),
                           chkSteadyInertia = FlagBox("chkSteadyInertia", "Steady-then-Inertial",
                                                      Config.steady_inertia_on, OnEdit(steadyFirst)),
                           HelpButton(91)},
                          {FlagBox("chkAutomaticStop", "Automatic Stop", Config.inertial_auto_stop, OnEdit(stop))}});
}

QWidget* frmTestData::StopFrame() {
  // The mode is stored first, then StoreRamp applies the direction of the ramp anew and refreshes
  // the boxes that depend on it.
  optStopMode.chosen = [this](int mode) {
    if (cargando) return;
    RecCtrl(CTRL_stopmode, float(mode));
    StoreRamp();
  };
  // Makes an option with a picture that selects it when clicked. The mode is captured by value,
  // since the click comes long after this call has ended; it is also the index into imgStop, which
  // LoadStartStop uses to hide the picture of the reversed test.
  const auto line = [this](int mode, const char* icon, const char* caption) {
    QToolButton* picture = imgStop[size_t(mode)] =
        IconButton(At("imgStop", mode), icon, Tip{caption}, [this, mode] { optStopMode.Index(mode); });
    // The picture repeats the option beside it, so it takes no focus and the keyboard stops only
    // at the option.
    picture->setFocusPolicy(Qt::NoFocus);
    return std::vector<Item>{optStopMode.Add(mode, Option(At("optStopMode", mode), caption)), picture};
  };
  return fraStop = Frame("fraStop", "Stop", 279,
                         Fields{line(SM_STOP_LOWER, "stop_lower", "Stop When Lower"),
                                line(SM_STOP_HIGHER, "stop_higher", "Stop When Higher"),
                                line(SM_STOP_REVERSED, "stop_reversed", "Reversed Test"),
                                {ToEnd(FlagBox("chkKeepCoasting", "Use last Coasting data", Config.KeepLastCoastingData,
                                               OnEdit([this] { LoadStartStop(); })))},
                                {ToEnd(txtCoastingData = Text("txtCoastingData", ReadOnly, Back{derivedColour}))}});
}

QWidget* frmTestData::SteadyFrame() {
  // Ten targets laid out in two rows of five: 1500 to 3500 RPM in the first, 4000 to 6000 in the
  // second. Each button calls HoldTarget with its figure.
  static constexpr Presets targets = {
      "cmdTarget",  "target_",  "Enter new RPM Target",
      "RPM Target", HeldSpeeds, {1500, 2000, 2500, 3000, 3500, 4000, 4500, 5000, 5500, 6000}};
  const auto hold = [this](float rpm) { HoldTarget(rpm); };
  return fraSteady =
             Frame("fraSteady", "Steady",
                   Column{Fields{{"Target RPM", LimitBox("txtSteadyRPM", Limit::Steady, false), "RPM",
                                  txtSteadyRPM2 = NumberBox("txtSteadyRPM2", SentAs(CMD_PID_TARGET2), HeldSpeedOrNone,
                                                            Chars{5}, Tip{"Second RPM target"})},
                                 {"Target Speed", LimitBox("txtSteadySpeed", Limit::Steady, true),
                                  lblKmh[0] = Label(At("lblKmh", 0), "Kmh"),
                                  cmdGo = Button("cmdGo", "Go", Deliberate, [] { SetModeNow(); })}},
                          Row{PresetButtons(targets, 0, 5, hold)}, Row{PresetButtons(targets, 5, 5, hold)}});
}

QWidget* frmTestData::StepFrame() {
  // Being static, the reference can be used in the handlers without a capture and does not end
  // with this call, which they outlive.
  static StepTestValues& steps = StepTestSettings;
  // The lowest speed of the list is also the first one to hold, so it becomes the steady target
  // before the step test is prepared.
  const auto prepare = [] {
    Config.SteadyTarget = steps.min_RPM;
    hooks::PrepareStepTest();
  };
  // The generated list takes the same way as a typed one: it is turned into lines, then
  // StoreStepList reads, saves and shows it. Text and stored list thus follow the same rules.
  const auto generate = [this] {
    Config.SteadyTarget = steps.min_RPM;
    StoreStepList(StepListLines(GenerateStepList(steps.min_RPM, steps.max_RPM, steps.RPM_step)));
  };
  QPushButton* fillList = Button("cmdGenerateStepList", "-->", Tip{"Generate Step Test List"}, generate);
  fillList->setAutoDefault(true);  // Enter after the last speed comes to it
  // Value and position are both stored. LoadStepTestData finds the entry again by its value.
  const auto chooseThrottle = [this] {
    steps.StepThrottle = float(ParseDecimal(cmbTHR->currentText()));
    steps.StepThrottleIndex = int16_t(cmbTHR->currentIndex());
  };
  const auto box = [](const char* name, int16_t& value, const auto&... rest) {
    return NumberBox(name, BoundTo(value), NumberDecimals{1}, rest...);
  };
  fraStep =
      Frame("fraStep", "Step",
            Row{Fields{{Caption("Min RPM", 241), box("txtStepMinRPM", steps.min_RPM, HeldSpeeds, prepare)},
                       {Caption("Max RPM", 242), box("txtStepMaxRPM", steps.max_RPM, HeldSpeeds, Tip{"Max RPM"})},
                       {Caption("RPM Step", 206),
                        box("txtStepRPM", steps.RPM_step, NumberLimits{smallestRpmStep, largestRpmStep}), fillList},
                       {Caption("Throttle", 292),
                        cmbTHR = Combo("cmbTHR", Tip{"Throttle for current Step Test sequence"}, chooseThrottle)}},
                Column{Caption("Step List", 643),
                       txtStepList = SmallMemo("txtStepList", Tip{"Step Test List"}, Chars{10},
                                               Validate{[this] { StoreStepList(txtStepList->toPlainText()); }})}});
  return fraStep;
}

// The bench slows down by a fixed brake or, without one, along a ramp.
QWidget* frmTestData::AfterRunPanel() {
  // A brake of 0 selects the slow-down ramp, which then starts from the acceleration of the run: a
  // rate of 500 RPM/s gives -500. With any other brake the stored ramp stays as it is.
  const auto storeBrake = [this] {
    if (Config.decel_brake == 0) Config.decel_ramp = ToInteger(-std::abs(Config.RampRate));
    RefreshRampUnitFields();
  };
  // The slow-down rate is kept negative whatever sign is typed: 300 and -300 both end as -300. The
  // refresh then shows the stored sign.
  return picAfterRun = Panel(
             "picAfterRun",
             Row{HelpButton(92), chkBrake = FlagBox("chkBrake", "Slow down after Run", Config.Brake_end_of_test),
                 txtDecelBrake =
                     NumberBox("txtDecelBrake", BoundTo(Config.decel_brake), Plausible{0, 100}, Chars{3},
                               Tip{"Brake while slowing down; 0 slows down at the rate beside it"}, storeBrake),
                 "%",
                 txtDecelRamp = NumberBox(
                     "txtDecelRamp", BoundTo(Config.decel_ramp), Chars{5}, Plausible{-highestRpm / 2, highestRpm / 2},
                     Tip{"Slow Down Rate (RPM / second)"},
                     [this] { Config.decel_ramp = ToInteger(-std::abs(Config.decel_ramp)), RefreshRampUnitFields(); }),
                 "RPM/s", Gap(8),
                 FlagBox("chkAddPostfix", "Add Test Mode postfix to the test name",
                         Config.CurrentTestHeader.add_postfix_testmode)});
}

// --- The kind of test ------------------------------------------------------------------------------------------------

void frmTestData::MarkTestType(int type) {
  const Loading loading(this);  // the operator has chosen none: whom the brake holds keeps his speed
  optTestType.Index(type);
  // The handler of the options leaves at once while loading, so the type has to be applied by this
  // direct call.
  optTestType_Click(type);
}

// Moves only the mark and applies nothing. This is what a refused choice and a load during a run
// need, as the type in use must not change then.
void frmTestData::MarkStoredTestType() {
  const Loading loading(this);
  optTestType.Index(StoredTestType());
}

void frmTestData::ChooseInertialTest() {
  if (optTestType.Index() != TM_INERTIAL) MarkTestType(TM_INERTIAL);
}

void frmTestData::ChooseTestType(int type) {
  // The number is checked before its offer is looked up, so an unknown type gets no further.
  const bool isOffered = IsKindOfTest(type) && OfferOfTestType(type).enabled;
  // Unlike MarkTestType this uses no Loading scope, so the choice goes through the same handler as
  // one made by the operator.
  if (isOffered && optTestType.Index() != type) optTestType.Index(type);
}

// Applies the type before anything that shows it. The advanced flag is dropped before
// LoadStartStop because that ends in ShowTestTypeFrames, which would otherwise keep the advanced
// frame open for a ramp that has just been chosen again.
void frmTestData::optTestType_Click(int type) {
  ApplyTestType(type);
  ShowBrake();
  showsRampAdvanced = false;
  LoadStartStop();
  ShowTestName();
}

// An arrow key chooses the next type. One that brakes at once it only passes, or it would slow down whoever drives
// while somebody looks through the list: that takes a space. In direct mode each type does.
bool frmTestData::StepTestType(int key) {
  // Only types that can be chosen now count as steps, in the order of TestKinds. Hidden and
  // disabled ones are jumped over.
  std::vector<int> offered;
  for (const TestKind& kind : TestKinds()) {
    if (optTestType[kind.type]->isVisible() && optTestType[kind.type]->isEnabled()) offered.push_back(kind.type);
  }
  // The step starts from the option with the focus, not from the marked one: after passing a type
  // that brakes at once the two differ.
  const auto now = std::ranges::find_if(offered, [this](int type) { return optTestType[type]->hasFocus(); });
  // False tells the caller that the key was not used here, because none of the options has the
  // focus or the key is no arrow.
  if (now == offered.end() || key < keys::Left || key > keys::Down) return false;
  const bool isBack = key == keys::Up || key == keys::Left;
  // The list does not wrap round. With three types on offer, Down on the third changes nothing,
  // yet the key counts as used.
  if (now == (isBack ? offered.begin() : offered.end() - 1)) return true;
  const int next = *(isBack ? now - 1 : now + 1);
  optTestType[next]->setFocus(Qt::TabFocusReason);
  if (!KindOfTest(next).brakesAtOnce && !BrakesBetweenRuns()) optTestType.Index(next);
  return true;
}

void frmTestData::LoadTestTypeFields() {
  // These corrections come before the type is marked at the end. A bench without brakes cannot
  // hold a steady phase, and a disabled inertial test gives way to the ramp.
  if (!HasBrakes()) Config.steady_inertia_on = 0;
  if (Config.TestTypeMode == TM_INERTIAL && Config.DisableInertialMode) Config.TestTypeMode = TM_RAMP;
  // A steady target outside the speeds that can be held is replaced by the start limit.
  if (!HeldSpeeds().Allow(LimitIn(RAM_ENGINE, Limit::Steady)))
    SetLimitRpm(Limit::Steady, LimitIn(RAM_ENGINE, Limit::Start));
  // A parameter that the unit does not have is shown as missing rather than as a number.
  const auto show = [](NumberField* box, int key) {
    box->Echo(HasUnitParameter(key) ? GetUnitParameter(key) : missingNumber);
  };
  show(txtSteadyRPM2, CMD_PID_TARGET2);
  show(txtTorqueDemand, CMD_TQ_DEMAND);
  txtSteadyRPM2->setVisible(TextValue(GetSettingValue(settingsOwner, "pid", "show_rpm2", "0")) != 0);
  {
    const Loading loading(this);
    chkBrakeDecayControl->setChecked(RecCtrl(CTRL_ramp_brake_decay) != 0);
    RefreshNumberFields(fraRampAdvanced);
  }
  ShowSequenceFileName();
  LoadStepTestData();
  // While a run has the bench the type is only marked. Otherwise it is marked and applied, but
  // only once the link is past connecting; before that neither happens.
  if (RunHasBench()) {
    MarkStoredTestType();
  } else if (ConnectionState > LINK_CONNECTING) {
    MarkTestType(StoredTestType());
  }
}

// Brings the page in line with the marked type and showsRampAdvanced. Whoever changes either of
// them has to call this afterwards; it reads both afresh and applies no type itself.
void frmTestData::ShowTestTypeFrames() {
  const int type = optTestType.Index();
  for (const TestKind& each : TestKinds()) {
    const TestTypeOffer offer = OfferOfTestType(each.type);
    // The marked type stays visible even if it is no longer offered, or the list would show no
    // choice at all.
    optTestType[each.type]->setVisible(offer.shown || each.type == type);
    optTestType[each.type]->setEnabled(offer.enabled);
  }
  const TestKind& kind = KindOfTest(type);
  const bool isAdvanced = type == TM_RAMP && showsRampAdvanced;
  const bool setsMode = UnitModel() > DEVICE_QV1 && !BrakesBetweenRuns();
  // Each control stands beside the condition under which it is seen, so a new frame needs one line
  // here. The Stop frame yields to the advanced ramp frame, and the two mode buttons go when the
  // bench brakes between runs.
  const std::pair<QWidget*, bool> shown[] = {
      {fraRPMrange, kind.hasSpeedRange},
      {fraInertia, kind.ends == TestKind::AsChosen},
      {fraStop, kind.ends != TestKind::ByHand && !isAdvanced},
      {fraRamp, type == TM_RAMP},
      {fraRampAdvanced, isAdvanced},
      {fraSteady, type == TM_STEADY},
      {fraSequencer, type == TM_SEQUENCER},
      {fraStep, type == TM_STEP_TEST},
      {fraBrakeTorque, type == TM_TORQUE},
      {cmdSetMode, setsMode},
      {cmdGo, setsMode},
      {cmdAdvanced, bool(AdvancedSettings())},
  };
  // First the frames that disappear, or the window would grow to hold both.
  for (const bool visible : {false, true}) {
    // Controls that are to be hidden are dealt with in the first pass, those to be shown in the
    // second.
    for (const auto& [control, isShown] : shown) {
      if (isShown == visible) control->setVisible(visible);
    }
  }
  cmdAdvanced->setToolTip(type == TM_STEP_TEST ? "Open Step Test configuration window" : LangText(texts::Advanced));
  UpdateBrakeMapButton();
  ShowEnables();
}

// Layouts that are not on the screen yet keep the size that they had with every control in them.
static void MeasureAnew(QWidget* container) {
  // The children come first, because the size a layout asks for is worked out from theirs. Only
  // direct children are listed, as the recursion reaches the deeper ones.
  for (QWidget* child : container->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) MeasureAnew(child);
  if (QLayout* layout = container->layout()) {
    layout->invalidate();
    layout->activate();
  }
  container->updateGeometry();
}

// The frame gives the window the room that it asks for when it opens: that must hold every kind of test.
void frmTestData::ReserveRoom() {
  // The types below are marked only to be measured. Inside the Loading scope their handler leaves
  // at once, so none of them is applied to the bench.
  const Loading loading(this);
  const int chosen = optTestType.Index();
  QWidget* page = stab->widget(TestTypeTab);
  QSize room;
  const auto reserve = [&](int type, bool isAdvanced) {
    if (!OfferOfTestType(type).shown) return;
    showsRampAdvanced = isAdvanced;
    optTestType.Index(type);
    ShowTestTypeFrames();
    MeasureAnew(page);
    // Width and height grow separately: pages of 600 x 400 and 500 x 450 reserve 600 x 450.
    room = room.expandedTo(page->layout()->totalSizeHint());
  };
  for (const TestKind& kind : TestKinds()) reserve(kind.type, false);
  // The ramp is measured a second time with its advanced frame, which takes the place of the Stop
  // frame and may need more room.
  reserve(TM_RAMP, true);
  page->setMinimumSize(room);
  showsRampAdvanced = false;
  // The type that was marked before comes back, and the frames are shown anew for it; otherwise
  // the page would stay on the last type measured.
  optTestType.Index(chosen);
  ShowTestTypeFrames();
  MeasureAnew(this);
}

// Gives the action of the "..." button for the marked type. An empty result also has a meaning:
// ShowTestTypeFrames hides the button then, so a type added here gets its button without further
// work.
std::function<void()> frmTestData::AdvancedSettings() {
  constexpr int brakeMap = 1, stepTestPage = 3;
  switch (optTestType.Index()) {
    case TM_RAMP:
      // Each click opens or closes the advanced frame; the flag has to turn before the frames are
      // shown.
      return [this] { showsRampAdvanced = !showsRampAdvanced, ShowTestTypeFrames(); };
    case TM_ROAD_SIMUL:
      return ShowRoadSimulation;
    case TM_BRAKE:
      return [] { ShowPidMap(brakeMap); };
    case TM_STEP_TEST:
      return [] { hooks::ShowSequencer(stepTestPage); };
    default:
      return {};
  }
}

void frmTestData::UpdateBrakeMapButton() {
  const bool hasMap = RecCtrl(CTRL_enable_brake_map) != 0 || RecCtrl(CTRL_enable_brake_time) != 0;
  // Either of the two brake items is enough to colour the button, but only while the brake test is
  // marked, as the button leads elsewhere for other types.
  BackColour(cmdAdvanced, optTestType.Index() == TM_BRAKE && hasMap ? 0x00FF00 : windowColour);
}

// --- Limits, ramp and targets ----------------------------------------------------------------------------------------

void frmTestData::LoadRampBoxes() {
  LoadAutoStartSettings();
  ApplyRampUnitMode();
  RecalcRampTimeRate();
  RefreshRampUnitFields();
}

void frmTestData::LoadStartStop() {
  const Loading loading(this);
  ShowFlags();
  ApplyAutomaticStartStop();
  const int mode = RecCtrlInt(CTRL_stopmode);
  optStopMode.Index(mode);
  // A reversed test that is already stored stays visible even where such tests are not enabled, so
  // that the mark does not sit on a hidden option.
  const bool reverses = Config.enable_inverted_tests || mode == SM_STOP_REVERSED;
  optStopMode[SM_STOP_REVERSED]->setVisible(reverses);
  imgStop[SM_STOP_REVERSED]->setVisible(reverses);
  txtCoastingData->setVisible(Config.KeepLastCoastingData);
  txtCoastingData->setText(Config.LastCoastingData);
  // Any setting other than 0 counts as a given acceleration.
  optTimeRate.Index(Config.ramp_setting != 0);
  RefreshRampUnitFields();
  ShowTestTypeFrames();
}

// Of two fields that follow from each other, the one that is given is white.
void frmTestData::RefreshRampUnitFields() {
  const auto showPair = [](NumberField* first, NumberField* second, bool isFirstGiven) {
    first->Refresh();
    second->Refresh();
    BackColour(first, isFirstGiven ? colours::white : derivedColour);
    BackColour(second, isFirstGiven ? derivedColour : colours::white);
  };
  for (size_t i = 0; i < rpmBoxes.size(); ++i) {
    // The arrays are in the order of Limit, so the same index gives both boxes of one limit. In
    // engine mode the RPM box is white and the speed box has the derived colour.
    showPair(rpmBoxes[i], speedBoxes[i], RecCtrlInt(CTRL_ramp_rpm_mode) == RAM_ENGINE);
  }
  for (QLabel* unit : lblKmh) unit->setText(MeasurementUnits.SpeedUnitText);
  lblRampCourse->setText(RampCourse());
  // A given whole time needs no decimal: 12 appears as "12", 12.5 as "12.5". A time derived from
  // the rate has one decimal even when it is whole. This is set before showPair, which refreshes
  // the box.
  txtRampTime->decimals = Config.RampTime == std::floor(Config.RampTime) && Config.ramp_setting == 0 ? 0 : 1;
  txtRampRate->decimals = 0;
  showPair(txtRampTime, txtRampRate, Config.ramp_setting == 0);
  // From 1 % upwards the brake is the given value; below that the slow-down rate is.
  showPair(txtDecelBrake, txtDecelRamp, Config.decel_brake >= 1);
}

void frmTestData::StoreLimit(Limit limit, bool isSpeed, float value) {
  // Only the box of the leading unit changes the limit: with engine RPM leading, a figure from the
  // speed box is not stored, and the refresh at the end shows the derived speed again.
  if (isSpeed == (RecCtrlInt(CTRL_ramp_rpm_mode) != RAM_ENGINE)) SetLimit(limit, value);
  RecalcRampTimeRate();
  SaveAutoStartSettings();
  // A bench that brakes between runs is already holding, so the new target is sent at once, in
  // engine RPM even if it was given as a speed.
  if (limit == Limit::Steady && BrakesBetweenRuns()) {
    SendByHand(CMD_PID_TARGET, LimitIn(RAM_ENGINE, limit));
  }
  // The start limit matters to such a bench too, unless the run starts directly: the test mode is
  // sent again.
  if (limit == Limit::Start && BrakesBetweenRuns() && !StartsDirectly()) SendTestModeToUnit();
  RefreshRampUnitFields();
}

void frmTestData::StoreRamp() {
  ApplyRampDirection();
  RefreshRampUnitFields();
}

void frmTestData::TakeSteadyTarget(float rpm) {
  SetLimitRpm(Limit::Steady, rpm);
  UpdateSteadyTarget();
  RefreshRampUnitFields();
}

void frmTestData::HoldTarget(float rpm) {
  // The presets are engine speeds, so engine RPM has to lead before the target is stored as one.
  SetRampMasterUnit(RAM_ENGINE);
  TakeSteadyTarget(rpm);
  SendByHand(CMD_PID_TARGET, rpm);  // before the mode: a brake that is free now would first hold the last target
  // A brake that is already holding steady needs no new mode; the target sent above is enough.
  BrakeMode() == TM_STEADY ? hooks::KeepBrakeInHand() : SendByHand(CMD_MODE, TM_STEADY);
}

// --- Step test and sequencer -----------------------------------------------------------------------------------------

void frmTestData::LoadStepTestData() {
  const StepTestValues& steps = StepTestSettings;
  const StepList throttles = ReadStepList(steps.step_list_THR);
  cmbTHR->clear();
  int chosen = -1;
  for (const float throttle : throttles) {
    // The stored throttle is found by exact value. If it is not in the list, chosen stays -1 and
    // the box shows no entry; of two equal entries the later one is marked.
    if (throttle == steps.StepThrottle) chosen = cmbTHR->count();
    cmbTHR->addItem(PlainNumber(throttle) + '%');
  }
  cmbTHR->setCurrentIndex(chosen);
  // The text comes from the stored steps, not from what was typed.
  txtStepList->setPlainText(StepListLines(SpeedsOfSteps()));
  RefreshNumberFields(fraStep);
}

void frmTestData::StoreStepList(const QString& lines) {
  // The speeds are read within the limits that can be held. Loading afterwards replaces the typed
  // text, so the operator sees the list that was really kept.
  SaveStepList(ReadStepList(lines, HeldSpeeds()));
  LoadStepTestData();
}

void frmTestData::ShowSequenceFileName() {
  const QString path = hooks::SequenceFileName();
  // The label has room for the bare file name only; the full path is in its tip.
  lblSequencerFile->setText(QFileInfo(path).fileName());
  lblSequencerFile->setToolTip(path);
}

void frmTestData::ShowSequencerStatus(const QString& text, float throttle) {
  lblSequencer->setText(text);
  // The lamp is green while the sequencer runs and black otherwise.
  BackColour(lblSequencerStatus, SequencerState.SequencerRunning ? 0x00AA00 : 0);
  // Without throttle feedback the text and the lamp are still updated, but throttle and brake
  // values are left alone.
  if (Config.DisableFeedbackTHR) return;
  ShowThrottleValue(std::round(throttle));
  ShowBrakeValue(std::round(EngineControl->ChValue(CH_BRAKE1)));
}

}  // namespace app
