/*
 * Checks a vehicle's speedometer against the roller. StartRun turns the typed list into
 * PendingSpeeds, NextTarget takes them one at a time, and RecordReading pairs each target with the
 * speed Measure last found, until the list is empty or Stop is pressed. The one report is shared
 * by the grid, the file and the printout, and ReportUnsaved decides whether the user is asked to
 * save it before it is replaced.
 */
#include "app/testsetup/frm_speed_cal.h"

#include <QDate>
#include <QRandomGenerator>

#include "app/analysis/analysis.h"
#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/devices/devices.h"
#include "app/reports/reports.h"
#include "app/testsetup/hooks.h"
#include "platform/files.h"
#include "platform/text.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;
using gauge::Dialix41;

constexpr char speedReportFilter[] = "Reports (*.txt)|*.txt|All Files|*.*";

frmSpeedCal::frmSpeedCal()
    : ProgramWindow("frmSpeedCal", "Speed Calibration", 797, KeepsFontSizes | Placed | EscCloses) {
  constexpr FontSize large{12};
  PictureBox* fraTest = Picture("fraTest", Growing, Back{0});
  fraTest->setMinimumSize(450, 300);
  const auto dial = [fraTest](const char* name) {
    Dialix41* one = Named(new Dialix41(fraTest), name);
    one->DoNotMove(1);
    return one;
  };
  gauge = dial("gauge");
  gTarget = dial("gTarget");
  gDiff = dial("gDiff");
  connect(fraTest, &PictureBox::Resized, this, [this, fraTest] {
    // The main dial is a square with a column half as wide to its right. At 450 by 300, side is
    // 300 and half is 150, so both margins are 0, the target sits at 304, 37 and the difference
    // dial at 300, 150.
    const int side = std::min(fraTest->width() * 2 / 3, fraTest->height()), half = side / 2;
    const int left = (fraTest->width() - side - half) / 2, top = (fraTest->height() - side) / 2;
    PaintGradient(*fraTest, 0, fraTest->width(), 2 * fraTest->height(), 0, 0x002000);
    gauge->setGeometry(left, top, side, side);
    gTarget->setGeometry(left + side + 4, top + half / 4, half - 8, half / 2);
    gDiff->setGeometry(left + side, top + half, half, half);
  });
  const auto keepSpeeds = [this] {
    // The setting holds the speeds on one line, parted by bars; ShowSpeeds turns the bars back
    // into line breaks.
    SaveSettingValue(settingsOwner, "frmSpeedCal", "speeds", txtSpeeds->toPlainText().replace('\n', '|'));
  };
  Content(Column{
      Row{Column{fraTest, lblInstruction = Label("lblInstruction", "", large),
                 Row{cmdStart = Button("cmdStart", "Start", 34, Deliberate, large, Height{40}, Growing,
                                       [this] { StartRun(); }),
                     cmdNext = Button("cmdNext", "Next", large, Height{40}, Growing, [this] { RecordReading(); }),
                     cmdStop = Button("cmdStop", "Stop", 279, large, Height{40}, [this] { FinishRun(); })}},
          Gap(8),
          Column{lblSpeedCalibrationReport = Label("lblSpeedCalibrationReport", "Speed Calibration Report", Bold),
                 Row{Fields{{Label("lblBrandModel", "Brand / Model"),
                             txtBrandModel = Text("txtBrandModel", large, Chars{28})},
                            {Label("lblPlate", "Plate", 587), txtPlate = Text("txtPlate", large, Chars{28})},
                            {Label("lblTires", "Tires"), txtTires = Text("txtTires", large, Chars{28})},
                            {Caption("Date", 4), txtDate = Text("txtDate", large, Chars{28})}},
                     Spring, Caption("Speed", 260),
                     txtSpeeds = Memo("txtSpeeds", large, Chars{7}, Height{124}, Validate{keepSpeeds})},
                 grdReport = Grid("grdReport", Growing), lblResult = Label("lblResult", "", large, Bold, Centred)}},
      ButtonRow{Button("cmdLoad", "Open", 24, [this] { LoadReport(); }),
                Button("cmdSave", "Save", 235, [this] { SaveReport(); }),
                Button("cmdPreview", "Preview", 28, Tip{"F11"}, [this] { PrintSpeedReport(true); }),
                Button("cmdPrint", "Print", 29, Tip{"F12"}, [this] { PrintSpeedReport(false); })},
  });
  std::vector<GridColumn> columns;
  // The columns come from SpeedReport, so the grid can show its readings as they are and find the
  // verdict by the same index.
  for (const QString& heading : SpeedReport::Headings()) columns.push_back({heading, 1400});
  platform::Give(grdReport, GridColumns{columns});
  grdReport->setMinimumWidth(SpeedReport::ColumnCount * 1400 / twipsPerPixel + 8);
  resize(1180, 540);
}

void frmSpeedCal::Load() {
  constexpr int vehicleSpeedPid = 13;
  SetupGauges();
  ShowSpeeds();
  txtDate->setText(QLocale::system().toString(QDate::currentDate(), QLocale::ShortFormat));
  ShowRunButtons(false);
  AddObdiiQuery(vehicleSpeedPid);
  SendUnitParameter(CMD_MODE, TM_INERTIAL);
  DecideOnLiveData();
  Timer1.start();
}

bool frmSpeedCal::QueryUnload() {
  // Finished first, as in FinishRun, because the window may be closed in the middle of a run.
  // Cancelling the save dialog does not keep the window open.
  report.Finish();
  if (ReportUnsaved && !ProgramClosing) SaveReport();
  return true;
}

void frmSpeedCal::Unload() {
  DecideOnLiveData();
}

void frmSpeedCal::KeyDown(int& key, int) {
  // Setting key to 0 uses the keystroke up, while the old value still tells preview (F11) from
  // print (F12).
  if (key == keys::F11 || key == keys::F12) PrintSpeedReport(std::exchange(key, 0) == keys::F11);
}

void frmSpeedCal::ShowSpeeds() {
  txtSpeeds->setPlainText(
      GetSettingValue(settingsOwner, "frmSpeedCal", "speeds", "40|60|80|100|120").replace('|', '\n'));
}

// Works on the stored list first, so the speeds follow a change of units even when the window is
// not open.
void frmSpeedCal::ConvertSpeeds(const UnitChange& units) {
  QStringList stored = GetSettingValue(settingsOwner, "frmSpeedCal", "speeds", {}).split('|');
  for (QString& speed : stored) {
    if (!speed.trimmed().isEmpty()) speed = PlainNumber(units.Speed(float(ParseDecimal(speed))));
  }
  // Splitting an empty setting gives one empty entry. Nothing is stored then, and ShowSpeeds goes
  // on using its standard list.
  if (stored != QStringList{""}) SaveSettingValue(settingsOwner, "frmSpeedCal", "speeds", stored.join('|'));
  auto* window = Loaded<frmSpeedCal>();
  if (!window) return;
  // A run in progress carries on in the new unit, with its current target and those still to come
  // converted.
  window->TargetSpeed = units.Speed(window->TargetSpeed);
  for (float& speed : window->PendingSpeeds) speed = units.Speed(speed);
  window->SetupGauges();
  window->ShowSpeeds();
}

// --- Live values -----------------------------------------------------------------------------------------------------

void frmSpeedCal::SetupGauges() {
  gauge->Key(CH_ROLLER_M);
  gauge->Option(1);
  ConfigureRollerGauge(gauge);
  gauge->Keys(1, CH_OBD_SPEED_KMH);
  gauge->Max(140);
  gauge->Caption(LangText(texts::RealSpeed));
  gTarget->Type(gauge::E_NUMBER);
  gTarget->Caption("Target");
  gTarget->Max(999);
  gDiff->Caption(LangText(texts::SpeedDifference));
  gDiff->Min(-6);
  gDiff->Max(5);
  // The two smaller gauges copy their units from the main one, so this has to follow
  // ConfigureRollerGauge.
  for (Dialix41* one : {gTarget, gDiff}) {
    one->Key(CH_ROLLER_M);
    one->Units(gauge->Units());
  }
  for (Dialix41* one : {gauge, gDiff}) one->Style(gauge::GS_BLUE);
  gTarget->decs(0);
  gauge->decs(1);
  gDiff->decs(1);
}

void frmSpeedCal::Measure() {
  const float roller = EngineControl->ChValue(CH_ROLLER_M), perRpm = RollerSpeedFactor(MainRollerDiameter());
  // A factor of 0 counts as no data as well, which also keeps the division by perRpm below from
  // dividing by zero.
  const bool isLive = EngineControl->ChTimeout(CH_ROLLER_M) > 0 && perRpm > 0;
  // Empty without live data, so that RecordReading cannot record an old value.
  MeasuredSpeed = isLive ? std::optional(roller * perRpm) : std::nullopt;
  gauge->enabled(isLive);
  gDiff->enabled(isLive && gTarget->enabled());
  gTarget->Value(0, TargetSpeed);
  if (!isLive) return;
  // This dial is fed roller values, so the target is converted back, while gDiff gets speeds. With
  // a perRpm of 0.1, a target of 60 goes in as 600; a roller value of 650 is a speed of 65 and a
  // difference of 5.
  gauge->Value(1, gTarget->enabled() ? TargetSpeed / perRpm : 0);
  gauge->Value(0, roller);
  gDiff->Value(0, *MeasuredSpeed - TargetSpeed);
}

// --- A run through the list ------------------------------------------------------------------------------------------

void frmSpeedCal::StartRun() {
  if (!AskSaveReport()) return;
  PendingSpeeds = ReadStepList(txtSpeeds->toPlainText());
  SendUnitParameter(CMD_MODE, TM_INERTIAL);
  report = {};
  // Kept with the report, so that its readings carry the unit in use when the run began.
  report.unit = MeasurementUnits.SpeedUnitText;
  ReportUnsaved = false;
  ShowRunButtons(true);
  // Comes after ShowRunButtons, which would overwrite the instruction with its general text. With
  // an empty list the run ends here at once, and nothing is offered for saving.
  NextTarget();
}

void frmSpeedCal::RecordReading() {
  // The target stays the same, so the operator can press Next again once values arrive.
  if (!MeasuredSpeed) return lblInstruction->setText(LangText(texts::NoData));
  report.Record(TargetSpeed, *MeasuredSpeed, float(QRandomGenerator::global()->generateDouble()));
  // Set before NextTarget, which after the last speed calls FinishRun, and that saves only an
  // unsaved report.
  ReportUnsaved = true;
  ShowReport();
  NextTarget();
}

void frmSpeedCal::NextTarget() {
  if (PendingSpeeds.empty()) return FinishRun();
  TargetSpeed = PendingSpeeds.front();
  PendingSpeeds.erase(PendingSpeeds.begin());
  lblInstruction->setText(QString("Drive until the speedometer shows %1, then press Next.").arg(TargetSpeed));
}

void frmSpeedCal::FinishRun() {
  // Stop can come before the list is through; the speeds left over are dropped.
  PendingSpeeds.clear();
  // Must precede ShowRunButtons, which redraws the result through ShowReport.
  report.Finish();
  ShowRunButtons(false);
  if (ReportUnsaved) SaveReport();
}

void frmSpeedCal::ShowRunButtons(bool running) {
  cmdStop->setVisible(running);
  cmdNext->setVisible(running);
  cmdStart->setVisible(!running);
  (running ? cmdNext : cmdStart)->setFocus();
  // The run works from PendingSpeeds, so edits to the list would have no effect until the next
  // start.
  LockControl(txtSpeeds, running);
  gTarget->enabled(running);
  lblInstruction->setText("Enter the vehicle and the speeds to check, then press Start.");
  for (const char* name : {"cmdLoad", "cmdSave", "cmdPreview", "cmdPrint"}) {
    // Outside a run Open is always available, while the other three need at least one reading.
    Find(name)->setEnabled(!running && (!report.readings.isEmpty() || name == QLatin1String("cmdLoad")));
  }
  ShowReport();
}

void frmSpeedCal::ShowReport() {
  // Keeps just the heading row; the readings are then added again from the report.
  grdReport->Rows(1);
  for (const QStringList& reading : report.readings) {
    grdReport->AddRow(reading);
    grdReport->CellFore(grdReport->Rows() - 1, SpeedReport::Verdict,
                        reading[SpeedReport::Verdict] == "OK" ? colours::ready : colours::warning);
  }
  grdReport->ShowCell(grdReport->Rows() - 1, 0);
  lblResult->setText(report.ResultText());
  BackColour(lblResult, report.result.isEmpty() ? windowColour : report.result == "OK" ? 0x00FF00 : 0x0000FF);
}

// --- Its report ------------------------------------------------------------------------------------------------------

const SpeedReport& frmSpeedCal::Identified() {
  // Copied from the fields at the moment of use, so corrections typed after the run still reach
  // the file and the printout.
  report.brandModel = txtBrandModel->text();
  report.plate = txtPlate->text();
  report.tires = txtTires->text();
  report.date = txtDate->text();
  return report;
}

// True means the caller may replace the report: there was nothing to save, the answer was No, or
// saving succeeded. Cancel, a failed save or a window closed meanwhile gives false.
bool frmSpeedCal::AskSaveReport() {
  if (!ReportUnsaved) return true;
  const QPointer<frmSpeedCal> self = this;
  const Answer answer = AskYesNoCancel("Do you want to save the previous report?");
  return self && (answer == Answer::No || (answer == Answer::Yes && SaveReport() && self));
}

bool frmSpeedCal::SaveReport() {
  const QPointer<frmSpeedCal> self = this;
  // Built before the dialog opens, so the file can still be written if the window is closed while
  // the dialog is up.
  const QByteArray bytes = ToBytes(Identified().FileText(lblSpeedCalibrationReport->text()));
  const QString path =
      AskSaveFile("Save Speed Report", speedReportFilter, DefaultFolder + report.ProposedFileName(), "txt");
  if (path.isEmpty()) return false;
  QString error;
  const bool isSaved = WriteFile(path, bytes, &error);
  if (isSaved && self) ReportUnsaved = false;
  isSaved ? ShowMessage("Report Saved") : ShowMessage(error, MessageIcon::Warning);
  return isSaved;
}

void frmSpeedCal::LoadReport() {
  constexpr qint64 largestReport = 1 << 20;
  const QPointer<frmSpeedCal> self = this;
  if (!AskSaveReport()) return;
  const QString path = AskOpenFile("Load Speed Calibration Report", speedReportFilter, DefaultFolder);
  if (path.isEmpty() || !self) return;
  QString error;
  // A file above 1,048,576 bytes is not read at all. Its error text stays empty, so it is reported
  // as no speed report, while a failed read shows its own error.
  const QByteArray bytes = QFileInfo(path).size() > largestReport ? QByteArray() : ReadFile(path, &error);
  const std::optional<SpeedReport> loaded = SpeedReport::FromFileText(FromBytes(bytes));
  if (!loaded) return ShowMessage(error.isEmpty() ? "This file is no speed report." : error, MessageIcon::Warning);
  // The current report is replaced only once the file has been parsed, so a bad file leaves it as
  // it was.
  report = *loaded;
  ReportUnsaved = false;
  txtBrandModel->setText(report.brandModel);
  txtPlate->setText(report.plate);
  txtTires->setText(report.tires);
  txtDate->setText(report.date);
  // Called last, as it fills the grid and enables the save and print buttons from the report just
  // loaded.
  ShowRunButtons(false);
}

void frmSpeedCal::PrintSpeedReport(bool preview) {
  if (report.result.isEmpty()) return;
  // Holds copies of the report and the title, so drawing does not depend on the window or on later
  // edits.
  const auto draw = [printed = Identified(), title = lblSpeedCalibrationReport->text()](Sheet& sheet) {
    printed.Draw(sheet, title);
  };
  PrintPage(draw, preview);
}

}  // namespace app
