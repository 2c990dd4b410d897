#include "app/testsetup/frm_load_cell.h"

#include "app/analysis/analysis.h"
#include "app/channels/channels.h"
#include "app/config/config.h"
#include "shared/bench.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

constexpr const char* cellNames[] = {"Front 1", "Rear 1", "Front 2", "Rear 2"};
constexpr int calibrateColour = 0xFFC0C0, confirmColour = 0x80FF80, remoteColour = 0x00FFFF;

// --- The picture -----------------------------------------------------------------------------------------------------

// The bench from above, with the name of each cell on its hub.
static QWidget* HubPicture(const char* name, const char* picture, const std::vector<std::pair<int, QPoint>>& markers) {
  QLabel* image = Image(name, picture, 240, 150, Hidden, Width{240}, Height{150});
  for (const auto& [index, place] : markers) {
    constexpr const char* texts[] = {"F1", "R1", "F1", "R1", "F2", "R2", "F2", "R2"};
    QLabel* marker = Label(At("lblLoadCell_N", index), texts[index], FontSize{12}, Centred);
    marker->setParent(image);
    marker->setGeometry(QRect(place, QSize(34, 24)));
  }
  return image;
}

frmLoadCell::frmLoadCell()
    : ProgramWindow("frmLoadCell", "Load Cell Wizard", 270, KeepsFontSizes | Placed | NumericKeys | EscCloses) {
  const auto sendFilter = [](double value) { SendUnitParameter(CMD_LC_FILTER, float(value)); };
  const auto sendGain = [this] {
    SendUnitParameter(CMD_PGA, float(GainCommand(Find<QComboBox>("cmbPGA")->currentIndex())));
  };
  const auto invert = [this] {
    InvertLoadCellFactors();
    ArrangeCells();
  };
  Content(Column{
      Row{stab = Tabs("stab", {{"Step 1", 314, ZeroPage()}, {"Step 2", 315, WeightPage()}}, [this] { ArrangeCells(); }),
          Gap(8), Readings()},
      lblHint = Label("lblHint", "", Fore{colours::warning}, Bold),
      Label("lblRemote",
            "Remote console: Next selects the next Calibrate button, or the OK button at the end. Back presses the "
            "selected, yellow, button."),
      Row{Button("cmbInvert", "Invert Cells", Deliberate, invert), Label("lblPGA", "PGA", Hidden),
          Combo("cmbPGA", Entries{{"x1", "x2", "x4", "x8", "x16", "x32", "x64"}}, Hidden, sendGain),
          Label("lblLoadCellFilter", "Load Cell Filter", Hidden),
          txtLoadCellFilter =
              NumberBox("txtLoadCellFilter", NumberBinding{{}, sendFilter}, Plausible{0, 65535}, Chars{4}, Hidden),
          Spring, Button("cmdBack", "<<< Back", [this] { stab->setCurrentIndex(0); }),
          Button("cmdSiguiente", "&Next >>>", Confirms, [this] { stab->setCurrentIndex(1); }),
          cmdOK = Button("cmdOK", "OK", 79, Confirms, [this] { Confirm(); })},
  });
}

Layout frmLoadCell::ZeroPage() {
  const auto store = [this] {
    StoreCalibration(false);
    ArrangeCells();
  };
  const auto line = [&](int cell) {
    const auto i = size_t(cell);
    const auto zero = [this, cell] { Report(ZeroLoadCell(cell), "The load cell gives no reading."); };
    return std::vector<Item>{cellNames[cell], cmdZero[i] = Button(At("cmdZero", cell), "Set to zero", Deliberate, zero),
                             lblZero[i] = NumberBox(At("lblZero", cell), BoundTo(Config.LoadCellZero[i]),
                                                    Plausible{-32768, 65535}, NumberDecimals{1}, Chars{8}, store)};
  };
  return Column{
      Label("lblStep1", "Please set your load cell without load. And press button set to zero.", Bold),
      Gap(4),
      Row{Fields{line(0), line(1), line(2), line(3)}, Spring,
          HubPicture("imgHUB2", "pictures/hub2", {{0, {50, 10}}, {1, {50, 116}}}),
          HubPicture("imgHUB4", "pictures/hub4", {{2, {50, 10}}, {3, {156, 10}}, {4, {50, 116}}, {5, {156, 116}}})},
      Gap(4),
      chkEnableZero =
          Check("chkEnableZero",
                "Enable Load Cell Zero button.\nQV5 and QV6 DO NOT NEED to make the zero (default value=32767)",
                [this] { ArrangeCells(); }),
      Row{Button("cmdReset", "Command Zero (VI1+, QV5, QV6)", Deliberate, [this] { CommandZero(); }), Spring},
  };
}

Layout frmLoadCell::WeightPage() {
  const auto store = [this] {
    StoreCalibration(false);
    ArrangeCells();
  };
  const auto line = [&](int cell) {
    const auto i = size_t(cell);
    const auto calibrate = [this, cell] {
      Report(CalibrateLoadCell(cell, float(TextValue(lblTorque->text()))),
             "Nothing was calibrated: enter load and length, and hang the load on the bar.");
    };
    // With a factor of 0 the cell would read nothing.
    const NumberCheck isFactor{[](double& factor) { return factor != 0 && std::abs(factor) < 1e9; }};
    return std::vector<Item>{cellNames[cell],
                             cmdCalc[i] = Button(At("cmdCalc", cell), "Calibrate", Deliberate, calibrate),
                             lblFactor[i] = NumberBox(At("lblFactor", cell), BoundTo(Config.LoadCellScale[i]), isFactor,
                                                      FontSize{12}, Chars{8}, store)};
  };
  const Column page{
      Label("lblStep2", "Please put a reference load at the end of calibration bar.", Bold),
      Gap(4),
      Fields{{"Reference load:",
              txtWeight = NumberBox("txtWeight", BoundTo(Config.LoadCellWeight), Plausible{0, 100000}), "Kg"},
             {"Calibration Bar Lenght",
              txtLever = NumberBox("txtLever", BoundTo(Config.LoadCellLever), Plausible{0, 100000}), "mm"},
             {"Torque will read:", lblTorque = Label("lblTorque", "", Bold, RightAligned, Chars{7}), "N*m"},
             {Label(At("lblratio", 0), "Brake ratio:"),
              txtRatio = NumberBox("txtRatio", BoundToSetting("cell", "ratio", 1), Plausible{0.001, 1000}),
              Label(At("lblratio", 1), "Number of turns of the brake for each turn of main shaft")}},
      chkRatio = Check("chkRatio", "Brake and flywheel are in the same axle", [this] { ArrangeCells(); }),
      Gap(4),
      Fields{line(0), line(1), line(2), line(3)},
      lblWarning = Label("lblWarning", "Warning! factor outside range", Fore{colours::warning}, Bold),
  };
  for (NumberField* box : {txtWeight, txtLever})
    connect(box, &QLineEdit::textChanged, this, [this] { UpdateTorque(); });
  return page;
}

// Large, so that they can be read from where the weight hangs.
Layout frmLoadCell::Readings() {
  const auto line = [this](int cell) {
    const auto i = size_t(cell);
    return std::vector<Item>{lblCellName[i] = Label(At("lblCellName", cell), cellNames[cell], FontSize{14}),
                             lblLoadCell[i] = Label(At("lblLoadCell", cell), "0", FontSize{48}, RightAligned, Chars{6}),
                             lblNM[i] = Label(At("lblNM", cell), "N*m", FontSize{14})};
  };
  return Fields{{ToEnd(lblStatus = Label("lblStatus", "-", FontSize{24}, Tip{"Drive mode"}))},
                line(0),
                line(1),
                line(2),
                line(3)};
}

// --- Life ------------------------------------------------------------------------------------------------------------

void frmLoadCell::Load() {
  DecideOnLiveData();
  KeepUnitRunning = true;
  RecCtrl(CTRL_datarec, 0);
  chkEnableZero->setChecked(UnitModel() <= DEVICE_QV4 && RecCtrl(CTRL_vFW) <= 4);
  chkRatio->setChecked(txtRatio->Value() == 1);
  if (HasUnitParameter(CMD_LC_FILTER)) txtLoadCellFilter->Show(std::floor(GetUnitParameter(CMD_LC_FILTER)));
  UpdateTorque();
  LoadCellsChanged();
  Timer1.start();
}

void frmLoadCell::Unload() {
  if (!EngineControl) return;
  borrowed.GiveBack();
  KeepUnitRunning = false;
  DecideOnLiveData();
}

void frmLoadCell::KeyDown(int& key, int shift) {
  if (key != keys::F2 || shift != keys::WithCtrl) return;
  CommandLoadCellZero();
  for (const char* name : {"cmbPGA", "lblPGA", "lblLoadCellFilter", "txtLoadCellFilter"}) Find(name)->show();
}

// Older units measure their second cell only with both axles driven.
void frmLoadCell::CheckAWDmode() {
  const int mode = std::max<int>(ToInteger(GetUnitParameter(CMD_DRIVE_MODE)), WD_FRONT);
  if (RecCtrl(CTRL_has_LPC) != 0 || mode != WD_FRONT || UnitModel() == DEVICE_QV6) return;
  borrowed.Parameter(CMD_DRIVE_MODE, WD_AWD_MODE);
}

// --- What it shows ---------------------------------------------------------------------------------------------------

void frmLoadCell::LoadCellsChanged() {
  if (ConnectionState >= LINK_STOPPED) CheckAWDmode();
  ArrangeCells();
  UpdateChannels();
}

void frmLoadCell::UpdateSettings(int& key, float& value) {
  if (key == CMD_LC_FILTER) txtLoadCellFilter->Echo(std::floor(value));
  if (key == CMD_DRIVE_MODE) lblStatus->setText(DriveModeText(ToInteger(value)));
}

void frmLoadCell::UpdateChannels() {
  for (int cell = 0; cell < loadCellCount; ++cell) {
    const auto i = size_t(cell);
    lblLoadCell[i]->setText(HasLoadCell(cell) && IsCellRead(cell) ? NumberOrDash(LoadCellMean[i], 1) : "-");
  }
  const QString mode = DriveModeText(ToInteger(GetUnitParameter(CMD_DRIVE_MODE)));
  lblStatus->setText(ConnectionState == LINK_DOWN || mode.isEmpty() ? "-" : mode);
}

void frmLoadCell::UpdateTorque() {
  lblTorque->setText(NumberOrDash(ReferenceTorque(float(txtLever->Value()), float(txtWeight->Value())), 1));
}

void frmLoadCell::ArrangeCells() {
  bool warns = false;
  for (int cell = 0; cell < loadCellCount; ++cell) {
    const auto i = size_t(cell);
    const bool exists = HasLoadCell(cell), isInRange = IsFactorInRange(Config.LoadCellScale[i]);
    for (QWidget* control :
         std::initializer_list<QWidget*>{lblLoadCell[i], lblCellName[i], lblNM[i], cmdCalc[i], lblFactor[i]}) {
      control->setEnabled(exists);
    }
    cmdZero[i]->setEnabled(exists && (cell >= 2 || chkEnableZero->isChecked()));
    lblZero[i]->setEnabled(cmdZero[i]->isEnabled());
    lblZero[i]->Refresh();
    lblFactor[i]->Refresh();
    ForeColour(lblFactor[i], isInRange ? 0xFF0000 : 0x0000FF);
    BackColour(cmdCalc[i], cell == RemoteSelection ? remoteColour : calibrateColour);
    warns = warns || (cell < 2 && exists && !isInRange);
  }
  BackColour(cmdOK, RemoteSelection == loadCellCount ? remoteColour : confirmColour);
  lblWarning->setVisible(warns);
  for (QWidget* control : std::initializer_list<QWidget*>{txtRatio, Find("lblratio", 0), Find("lblratio", 1)}) {
    control->setEnabled(!chkRatio->isChecked());
  }
  for (int marker = 0; marker < 6; ++marker) Find("lblLoadCell_N", marker)->setEnabled(HasLoadCell(marker < 4 ? 1 : 2));
  Find("imgHUB2")->setVisible(Config.DynoType == DT_CAR_HUB2);
  Find("imgHUB4")->setVisible(Config.DynoType == DT_CAR_HUB4);
  Find("cmdReset")->setEnabled(RecCtrl(CTRL_has_LPC) != 0);
  Find("cmdBack")->setEnabled(stab->currentIndex() == 1);
  Find("cmdSiguiente")->setEnabled(stab->currentIndex() == 0);
  BackColour(Find("cmbInvert"), 0x00FF00);
}

// --- What it does ----------------------------------------------------------------------------------------------------

void frmLoadCell::Report(bool isDone, const char* failure) {
  lblHint->setText(isDone ? QString() : ConnectionState < LINK_STOPPED ? LangText(texts::NotConnected) : failure);
  ArrangeCells();
}

void frmLoadCell::CommandZero() {
  const bool isConnected = ConnectionState >= LINK_STOPPED;
  if (isConnected) {
    CommandLoadCellZero();
    std::fill_n(Config.LoadCellZero.begin(), loadCellCount, middleCount);
    StoreCalibration(false);
  }
  Report(isConnected, "");
}

void frmLoadCell::Confirm() {
  StoreCalibration(true);
  close();
}

void frmLoadCell::Press(ConsoleButton button) {
  if (button == ConsoleButton::Start) RemoteButton_Next();
  if (button == ConsoleButton::Menu || button == ConsoleButton::Minus) RemoteButton_Back();
}

void frmLoadCell::RemoteButton_Next() {
  stab->setCurrentIndex(1);
  RemoteSelection = (RemoteSelection + 1) % (loadCellCount + 1);
  ArrangeCells();
}

void frmLoadCell::RemoteButton_Back() {
  if (stab->currentIndex() == 0) return stab->setCurrentIndex(1);
  if (RemoteSelection >= 0) (RemoteSelection == loadCellCount ? cmdOK : cmdCalc[size_t(RemoteSelection)])->click();
}

}  // namespace app
