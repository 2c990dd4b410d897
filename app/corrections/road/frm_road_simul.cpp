// The window, and its pages of the road and of the brake's linearisation.
#include "app/corrections/road/frm_road_simul.h"

#include "app/corrections/road/brake_table.h"
#include "platform/files.h"
#include "platform/wait.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

// Index 0 is the factor of v squared, 1 that of v and 2 the constant force. SimulationPage,
// ShowRoad and TakeCoefficients share this index, so a new order here must be matched by the
// captions of the boxes.
constexpr int roadCoefficients[] = {CTRL_road_C, CTRL_road_B, CTRL_road_A};  // in the order of their boxes

// The tabs have to stand in the order of the enum RoadPage, LinearizationPage, CyclePage, because
// the current index is compared with those names.
frmRoadSimul::frmRoadSimul()
    : ProgramWindow("frmRoadSimul", "Road Simulation", 357, KeepsFontSizes | Placed | NumericKeys | BenchKeys) {
  stab = Tabs("stab", {{"Simulation", 357, SimulationPage()},
                       {"Linearization", {}, BrakeTablePage()},
                       {"WLTP Cycle", {}, DriveCyclePage()}});
  stab->setTabEnabled(LinearizationPage, false);
  Content(Column{stab});
}

void frmRoadSimul::Load() {
  const Loading loading(this);
  RestoreTab(this, stab);
  // The saved tab may be the disabled one, which the operator could not have opened; the road page
  // takes its place.
  if (stab->currentIndex() == LinearizationPage) stab->setCurrentIndex(RoadPage);
  ShowRoad();
  lblpath->setText(GetSettingValue(settingsOwner, "roadsimul", "brake_file", {}));
  for (int i = 0; i < brakeTablePoints; ++i) {
    // Row i shows the speed (i + 1) * 250, so the grid runs from 250 to 10000 RPM and has no row
    // for standstill.
    grd->AddRow({QString::number((i + 1) * brakeTableRpmStep), PlainNumber(BrakeTable[i])});
  }
  LoadCyclePage();
  ShowDriveModes();
  if (UnitConnected) SetConnectionState(LINK_DECIDE);
}

// Stopping comes before the question about the results, since a run marks its results as unsaved.
// Both steps may let the window be destroyed, hence the guarded pointer. On false neither the mass
// nor the tab is saved.
bool frmRoadSimul::QueryUnload() {
  const QPointer<Form> self = this;
  if (IsDriving()) StopRun();
  if (!self || !MayDiscardResults()) return false;
  SaveSettingValue(settingsOwner, "roadsimul", "simul_mass", txtSimulMass->text());
  SaveTab(this, stab);
  return true;
}

void frmRoadSimul::Unload() {
  // ReleaseRoad acts only while the road simulation is still the configured test type, so it has
  // to come before UseTestType puts the former one back.
  if (IsOnTheRoad()) ReleaseRoad();
  if (formerTestType && Config.TestTypeMode == TM_ROAD_SIMUL && !IsRecording()) UseTestType(*formerTestType);
  // Once this window no longer counts as one that needs live data.
  Timer::singleShot(0, EngineControl, [] {
    if (UnitConnected && !ProgramClosing) SetConnectionState(LINK_DECIDE);
  });
}

void frmRoadSimul::KeyDown(int& key, int shift) {
  if (shift || (key != keys::F5 && key != keys::Escape)) return;
  // From here the key counts as used, even when it is a repeat or finds nothing to do; keys with a
  // modifier have already been left to others. F5 during a drive starts the cycle again, and
  // Escape first stops a drive and closes the window when none is on.
  const int pressed = std::exchange(key, 0);
  if (keys::IsRepeat()) return;
  // A run that was not started here has the keys that it has everywhere.
  const bool isOtherRun = !IsDriving() && IsRecording();
  if (pressed == keys::F5) {
    if (chkEnableWLTPCycle->isChecked() && !isOtherRun) return StartRun();
    return RunHasBench() ? hooks::NextRunState(0) : void();
  }
  if (isOtherRun) return hooks::HandleEscape(false);
  if (IsDriving()) return StopRun();
  close();
}

// --- Road ------------------------------------------------------------------------------------------------------------

Layout frmRoadSimul::SimulationPage() {
  const auto save = [] { SaveDynoProfile(); };
  // ShowRoad fills these boxes as well. The test of cargando keeps text that the program sets
  // while loading from being taken as the operator's entry.
  const auto coefficient = [&](int i) {
    return txtCoef[i] = Text(At("txtCoef", i), Chars{7}, RightAligned, Validate{save}, [this] {
             if (!cargando) TakeCoefficients();
           });
  };
  // Binds a box straight to the numbered value of the engine, so the window keeps no copy that
  // could differ from it.
  const auto item = [](int number) {
    return NumberBinding{[number] { return RecCtrl(number); },
                         [number](double value) { RecCtrl(number, float(value)); }};
  };
  const auto help = [](int index, int text, int picture) {
    return IconButton(At("imgHelp", index), "help", Tip{"Help"}, [text, picture] { ShowHelp(text, picture); });
  };
  const NumberLimits notNegative{0, 100'000};
  txtMinMass = NumberBox("txtMinMass", NumberDecimals{1}, ReadOnly, Back{colours::paleOffline});
  // A mass below that of the rollers is raised rather than refused: with a minimum of 350, an
  // entry of 200 becomes 350. StartRun compares the two again, as the value may have come from
  // elsewhere than this box.
  txtSimulMass = NumberBox("txtSimulMass", item(CTRL_road_Inertia), save, NumberCheck{[this](double& mass) {
                             mass = std::max(mass, txtMinMass->Value());
                             return true;
                           }});
  txtMaxAccel = NumberBox("txtMaxAccel", item(CTRL_road_max_accel), save);
  txtMaxAccelKmh = Text("txtMaxAccelKmh", Chars{7}, RightAligned, ReadOnly, Back{colours::paleOffline});
  // A change of RPM per second converts with the same factor as a speed in RPM. The direct call
  // below fills the box for the first time, because the connection reacts to later changes only.
  const auto showAcceleration = [this] {
    txtMaxAccelKmh->setText(FormatDecimals(SpeedFromRpm(float(txtMaxAccel->Value()), 1), 1));
  };
  connect(txtMaxAccel, &QLineEdit::textChanged, this, showAcceleration);
  showAcceleration();
  picRoad = Named(new Plot, "picRoad");

  return Column{
      Frame("Frame3", "Drag Force (keep to zero for only inertia simulation)", 773,
            Row{"C:", coefficient(0), "B:", coefficient(1), "A:", coefficient(2), Gap(12),
                "F (N) = c*v^2 + b*v + a   (v: m/s)", help(0, 87, 7)}),
      Row{Frame("fraRoad", "Vehicle",
                Fields{{"Simulated Mass", txtSimulMass, "kg", help(1, 88, 8)},
                       {"Min Mass", txtMinMass, "kg"},
                       {"Max Acceleration (Roller)", txtMaxAccel, "RPM/s", txtMaxAccelKmh,
                        Caption(MeasurementUnits.SpeedUnitText + "/s", "*"), help(2, 88, 8)}}),
          Frame("fraClosedLoop", "Road Simulation PID",
                Fields{{"KP", ParameterBox("txtRDS_Kp", CMD_RDS_KP, save)},
                       {"TI", ParameterBox("txtRDS_Ti", CMD_RDS_TI, notNegative, save)},
                       {"TD", ParameterBox("txtRDS_TD", CMD_RDS_TD, notNegative, save)}})},
      picRoad,
  };
}

// Shows the engine's values without sending them back. TakeCoefficients is kept out while loading,
// so the chart has to be drawn here explicitly.
void frmRoadSimul::ShowRoad() {
  const Loading loading(this);
  for (int i = 0; i < 3; ++i) txtCoef[i]->setText(PlainNumber(RecCtrl(roadCoefficients[i])));
  txtMinMass->Show(MassOfRollers());
  txtMaxAccelKmh->setToolTip(MeasurementUnits.SpeedUnitText);
  RefreshNumberFields(this);
  DrawRoadLoadChart(picRoad);
}

// Reads all three boxes whichever one changed, and limits each to a million either way: 2e7
// reaches the engine as 1e6, while the box keeps its text.
void frmRoadSimul::TakeCoefficients() {
  for (int i = 0; i < 3; ++i) {
    RecCtrl(roadCoefficients[i], float(std::clamp(ParseDecimal(txtCoef[i]->text()), -1e6, 1e6)));
  }
  DrawRoadLoadChart(picRoad);
}

// Brings list and unit into agreement. The unit's mode is selected if the list has it; otherwise
// the entry that the list shows is sent to the unit. The code is the first character of an entry,
// so the -1 for an unknown mode can match none and leads to sending.
void frmRoadSimul::ShowDriveModes() {
  FillDriveModeCombo(cmbAWDmode, lblAWDmode);
  if (cmbAWDmode->count() == 0) return;
  const int ofUnit = ToInteger(UnitParameterOr(CMD_DRIVE_MODE, -1));
  SelectComboByCode(cmbAWDmode, QString::number(ofUnit));
  int listed = ValToInteger(cmbAWDmode->currentText().left(1));
  if (listed != ofUnit) SetDriveMode(this, listed);
}

// The mode comes from an echo here, so it is selected under the loading guard; cmbAWDmode_Click
// would otherwise send it out again.
void frmRoadSimul::UpdateSettings(int& key, float& value) {
  EchoParameter(this, key, value);
  const Loading loading(this);
  if (key == CMD_DRIVE_MODE) SelectComboByCode(cmbAWDmode, PlainNumber(value));
}

void frmRoadSimul::cmbAWDmode_Click() {
  if (cargando || cmbAWDmode->currentIndex() < 0) return;
  int mode = ValToInteger(cmbAWDmode->currentText().left(1));
  SetDriveMode(this, mode);
}

// --- Linearisation ---------------------------------------------------------------------------------------------------

Layout frmRoadSimul::BrakeTablePage() {
  grd = Grid("grd", GridColumns{{{"RPM", 900}, {"%", 900}}});
  grd->FixedCols(1);
  return Column{"Torque Linearization", grd, lblpath = Label("lblpath", {}, "*"),
                ButtonRow{Button("cmdWrite", "Write", Deliberate, [this] { WriteBrakeFile(); }),
                          Button("cmdSendBrake", "Send", Deliberate, [this] { CheckBrakeTable(); })}};
}

// The packet that was sent is kept as the reference for what the unit reports afterwards. The
// program may begin to close during the pause, and then neither the question to the unit nor a
// message follows.
void frmRoadSimul::CheckBrakeTable() {
  const QByteArray packet = SendBrakeTable();
  Wait(0.1);
  if (ProgramClosing) return;
  if (VerifyBrakeTable(packet)) return ShowMessage("Brake Table succesfully loaded");
  ShowMessage("Error when loading the Brake Table", MessageIcon::Warning);
}

// The window may be gone when the dialog returns. The file is still written, as WriteOrWarn is
// static, but the label is touched only if it exists, and it takes the new path only after a
// successful write.
void frmRoadSimul::WriteBrakeFile() {
  const QPointer<QLabel> label = lblpath;
  const QString path =
      AskSaveFile("Hydraulic Linearization Table", "Text Files (*.txt)|*.txt|All Files|*.*", lblpath->text(), "*.txt");
  if (!path.isEmpty() && WriteOrWarn(path, BrakeLinearizationFile()) && label) label->setText(path);
}

// Reports a failure to the operator itself; callers use the result just to decide whether to
// update their own state.
bool frmRoadSimul::WriteOrWarn(const QString& path, const QByteArray& bytes) {
  QString error;
  const bool isWritten = WriteFile(path, bytes, &error);
  if (!isWritten) ShowMessage(error, MessageIcon::Warning, "Error Writing File");
  return isWritten;
}

}  // namespace app
