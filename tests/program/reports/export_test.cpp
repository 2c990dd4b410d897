/*
 * Exports tests as raw data, power summary, chart picture and mail, and reads the results back.
 * The text exports are compared line by line. For mail, a shell script takes the place of the
 * sending program and writes down its arguments, which Sent waits for and returns. Dialogs are
 * answered by objects that live as long as their scope, and the fixture collects messages in
 * messages.shown.
 */
#include <QRegularExpression>

#include "app/reports/export/frm_export.h"
#include "app/reports/export/mail.h"
#include "tests/program/reports/reported_tests.h"

namespace app {
namespace {

using namespace shared;

class Export : public ReportedTests {
 protected:
  // Its arguments, one a line, and whether it found the attachment.
  void InstallSender() {
    const QString path = platform::DataFolder() + "Posvik.exe";
    // The twelfth argument is the attachment. The list is written to another name and renamed when
    // complete, so that Sent can't read half of it.
    platform::WriteFile(
        path, QString("#!/bin/sh\ncd '%1'\nprintf '%s\\n' \"$@\" >part\ntest -s \"${12}\" && echo attached >>part\n"
                      "mv part sent\n")
                  .arg(folder.path())
                  .toUtf8());
    QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
  }
  QStringList Sent() {
    // The sender runs beside the program, so its file may take a while to appear.
    EXPECT_TRUE(platform::WaitUntil([this] { return QFile::exists(folder.filePath("sent")); }, 60));
    return FileText(folder.filePath("sent")).split('\n');
  }
};

TEST_F(Export, RawDataHasEverySampleButTheLast) {
  AddCar("Run");
  Tests.Text(0, column::Path, folder.filePath("run.qvx"));
  SaveTest(0);
  EngineControl->DataMatrixF(0, 50, EngineControl->FindCh(0, CH_ROLLER_M), 12.5);
  const QString path = folder.filePath("run.csv");
  ExportTestText(0, {.canales = {timeColumnKey, CH_ROLLER_M}, .separator = '\t', .decimals = ',', .ch_scales = false},
                 path);
  const QStringList lines = FileText(path).split("\r\n");
  // The line end after the last row gives one empty string more. That makes up for the sample left
  // out: 3 + (size - 1) + 1.
  ASSERT_EQ(lines.size(), 3 + EngineControl->testsize(0));
  EXPECT_TRUE(lines[0].startsWith("\"Test Name: ") && lines[0].endsWith('"'));
  EXPECT_TRUE(lines[1].startsWith("Time\t") && lines[2].startsWith("s\t"));
  EXPECT_EQ(lines[3], "-1\t\t") << "no measurement";
  EXPECT_TRUE(lines[4].startsWith("-0,98\t4"));
  EXPECT_EQ(lines[53], "0\t12,5\t");
}

TEST_F(Export, NoTextOfAStrangersFileIsAFormulaOrAnOpenQuote) {
  AddCar("Run");
  // Formulas are put into the channel names and the test's texts. Some follow a separator, where
  // they would start a cell of their own.
  EngineControl->Info(0, EngineControl->FindCh(0, CH_ENGINE), ch_name, "=HYPERLINK(\"http://x\")");
  Tests.Text(0, column::Customer, "x;=1+1");
  Tests.Text(0, column::Brand, "\"Falcon");
  Tests.Text(0, column::Model, "y\t+A1,@SUM(A1);-5;-2+3");
  Config.column = {0, 0, 0, 0, CH_ENGINE, 0, 0, 0};
  EngineControl->GchKey(CH_ENGINE, ch_name, "-1+1");
  const QString path = folder.filePath("run.csv");
  const auto expectPlain = [&](const char* what) {
    // Splits at every separator, not only the chosen one, since the reader may be set to another.
    // A cell may begin with a sign only if it is a number, like -5.
    const QStringList cells = FileText(path).split(QRegularExpression("[,;\t\r\n]"));
    for (const QString& cell : cells) {
      bool isNumber = false;
      cell.toDouble(&isNumber);
      EXPECT_TRUE(isNumber || cell.isEmpty() || !QString("=+-@").contains(cell.trimmed()[0]))
          << what << qPrintable(cell);
    }
    // Makes sure that the text under test is in the file at all, with an apostrophe before the
    // formula.
    EXPECT_TRUE(cells.contains("'-1+1") || cells.contains("-5")) << what;
    EXPECT_EQ(FileText(path).count('"') % 2, 0) << what;
  };
  for (const char separator : {';', ',', '\t'}) {
    ExportTestText(0, {.canales = {CH_ENGINE}, .include_file_header = true, .separator = separator}, path);
    expectPlain("raw data");
  }
  ExportPowerSummary(0, path);
  expectPlain("power summary");
}

TEST_F(Export, OfAllTestsListsOnlyWhatWasWritten) {
  // The second Twin needs a name of its own. A folder called Blocked.csv stands in the way of the
  // third file.
  for (const char* name : {"Twin", "Twin", "Blocked"}) AddCar(name);
  DefaultFolder = folder.path() + '/';
  QDir(folder.path()).mkdir("Blocked.csv");
  SaveSettingValue(settingsOwner, "frmExport", "separator", 5);
  // Queued, because the press below doesn't return until the dialog is closed. The call runs while
  // the dialog is open.
  QMetaObject::invokeMethod(
      qApp,
      [] {
        auto* options = platform::LoadedForm("frmExport");
        EXPECT_TRUE(LooksRight(*options));
        options->Find<QRadioButton>("optTests", 0)->click();
        options->Find<QPushButton>("cmdAceptar")->click();
      },
      Qt::QueuedConnection);
  Press("mnExportRawData");
  // The failure is told first, then the list of the files that were written.
  ASSERT_EQ(messages.shown.size(), 2u);
  EXPECT_TRUE(messages.shown[0].text.contains("Blocked.csv"));
  EXPECT_EQ(
      messages.shown[1].text,
      QString("Tests: \r\n\r\n%1Twin.csv\r\n%1Twin (2).csv\r\n\r\nhave been exported succesfully").arg(DefaultFolder));
  EXPECT_TRUE(FileText(folder.filePath("Twin (2).csv")).contains("Time\t"));
  EXPECT_EQ(GetSettingValue(settingsOwner, "frmExport", "all_tests", {}), "-1");
}

TEST_F(Export, ThePowerSummaryHasALineForEveryStep) {
  AddCar("Run");
  const int size = EngineControl->testsize(0), roller = EngineControl->FindCh(0, CH_ROLLER_M);
  // Makes the engine speed, 2.5 times the roller's, climb from 2730 to 6020 by the last sample but
  // one. In steps of 250 from 2750 to 6000 that gives 14 lines.
  for (int i = 50; i < size; ++i)
    EngineControl->DataMatrix(0, i, roller, (2730 + 3290.f * (i - 50) / (size - 52)) / 2.5f);
  EngineControl->HPcalculate(0, HPC_ALL);
  EngineControl->Test(0, TD_Ratio, 2.5);
  Config.column = {0, 0, 0, 0, CH_ENGINE, 0, 1, CH_ENGINE};  // the time is there, and no column comes twice
  ExportPowerSummary(0, folder.filePath("hp.csv"));
  const QStringList lines = FileText(folder.filePath("hp.csv")).split("\r\n", Qt::SkipEmptyParts);
  ASSERT_EQ(lines.size(), 2 + 14);
  EXPECT_EQ(lines[1].count(';'), 6);
  EXPECT_EQ(lines[2].count(';'), 6);
  EXPECT_EQ(lines[2].section(';', 0, 0), " .18 ");  // as on the chart
  EXPECT_EQ(lines[2].section(';', 2, 2), " 2750 ");
  EXPECT_EQ(lines.last().section(';', 2, 2), " 6000 ");
  // Here the caller gets an exception and has to tell the operator itself.
  EXPECT_THROW(ExportPowerSummary(0, folder.filePath("missing/hp.csv")), Error);
}

TEST_F(Export, PowerThatEndsBeforeTheRunIsLeftEmpty) {
  Bench.GearRatio = 1;
  AddCar("Run");
  const int size = EngineControl->testsize(0), power = EngineControl->FindCh(0, CH_POWER);
  // The power is zero from the middle on, while the roller goes on gaining speed to the end.
  for (int i = size / 2; i < size; ++i) EngineControl->DataMatrixF(0, i, power, 0);
  EngineControl->Info(0, power, ch_pos, size / 2);
  for (int i = 50; i < size; ++i) EngineControl->DataMatrix(0, i, EngineControl->FindCh(0, CH_ROLLER_M), 1000.f + i);
  const QString path = folder.filePath("run.csv");
  const auto lastLine = [&] { return FileText(path).split("\r\n", Qt::SkipEmptyParts).last(); };
  ExportTestText(0, {.canales = {timeColumnKey, CH_POWER}, .separator = ';'}, path);
  // The cell is empty and not 0, which would look like a measurement.
  EXPECT_TRUE(lastLine().endsWith(";;"));
  ExportPowerSummary(0, path);
  // Field 3 is the power. The summary has to end at the last step that has some.
  EXPECT_GT(TextValue(lastLine().section(';', 3, 3)), 0) << "no step without power";
}

TEST_F(Export, TheChartPictureIsTheSameAfterAReport) {
  AddCar("Run");
  const auto saved = [this](const char* name) {
    const FileAnswers answer({folder.filePath(name)});
    Press("mnSavePic");
    return QImage(folder.filePath(name));
  };
  // Taken before any report. Making the pages must not leave the chart changed, so the second
  // picture has to match in every pixel.
  const QImage first = saved("first.png");
  EXPECT_EQ(first.size(), EngineControl->size());
  PageTexts();
  EXPECT_TRUE(saved("second.png") == first);
}

TEST_F(Export, TheReportGoesToTheCustomerOfTheSelectedTest) {
  AddCar("Say \"hi\"");
  // The newer test becomes test 0 and moves the first one to 1. That one is selected, so the mail
  // must take its name and address.
  AddCar("Newer");
  Tests.Text(1, column::Path, "/proc/older.qvx");  // nobody can write there
  EngineControl->TestSelCUR(1);
  InstallSender();
  const TextAnswers operatorsAddress("me@bench.example");
  frmPrinter& preview = Preview();
  const auto send = [&preview](const char* address) {
    preview.Find<QAction>("mnSendEmail")->trigger();
    preview.Find<QComboBox>("cmbEmail")->setEditText(address);
    SavePicture(preview, "frmPrinter-email");
    preview.Find<QPushButton>("cmdSendEmail")->click();
  };
  // An address that begins with a dash would be read as an option by the sender, so it is refused
  // with a message.
  send("-p/etc/passwd");
  EXPECT_EQ(messages.shown.size(), 1u);
  send("ann@car.example -p other");
  const QStringList sent = Sent();
  // Twelve arguments, the word attached and the empty string after the last line end.
  ASSERT_EQ(sent.size(), 14);
  // The spaces and the -p stay inside one argument and don't become an option.
  EXPECT_EQ(sent.mid(2, 4), QStringList({"-c", "me@bench.example", "-t", "ann@car.example -p other"}));
  EXPECT_TRUE(sent[7].startsWith("Vedirad: " + Tests.Text(1, column::Name) + "-HP: "));
  // Quotes can't be used in every file name and are replaced by underscores.
  EXPECT_TRUE(sent[11].endsWith("/Say _hi_.qvx.jpg"));
  EXPECT_EQ(sent[12], "attached");
  EXPECT_EQ(Tests.Text(1, column::Email), "ann@car.example -p other");
  // The folder of the picture is removed only after the sender has used it.
  EXPECT_TRUE(platform::WaitUntil([&] { return !QFile::exists(QFileInfo(sent[11]).path()); }, 60));
}

TEST_F(Export, ATestIsSavedBeforeItIsSentForDiagnosis) {
  TestFolder = Config.save_path = DefaultFolder = folder.path() + '/';
  AddCar("Run");
  Press("mnSendTestFile");
  // The sender is not installed yet, and the message names it.
  EXPECT_TRUE(messages.shown.at(0).text.contains("Posvik.exe"));
  InstallSender();
  const TextAnswers answers("a \"b\" c");
  Press("mnSendTestFile");
  const QStringList sent = Sent();
  EXPECT_EQ(sent.value(9), "TEST SENT FOR DIAGNOSIS: Run<br>Comment: a \"b\" c");
  EXPECT_EQ(sent.value(12), "attached");
}

TEST_F(Export, AMailThatIsNotSentIsTold) {
  AddCar("Run");
  InstallSender();
  const QImage page(10, 10, QImage::Format_RGB32);
  // A line break in the address would begin another mail header. The mail is refused and the
  // address is not stored.
  SendReport(Tests.Id(0), "ann@car.example\r\nBcc: all@car.example", page);
  ASSERT_EQ(messages.shown.size(), 1u);
  EXPECT_EQ(Tests.Text(0, column::Email), "");

  // This sender fails with an exit code, which is known only after SendReport has returned.
  platform::WriteFile(platform::DataFolder() + "Posvik.exe", "#!/bin/sh\nexit 3\n");
  QFile::setPermissions(platform::DataFolder() + "Posvik.exe", QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
  Tests.Text(0, column::Email, "ann@car.example");
  // Entering the address may mark the test as edited, so the mark is cleared before sending.
  ClearEditedMark(0);
  SendReport(Tests.Id(0), "ann@car.example", page);
  EXPECT_EQ(Tests.Text(0, column::Mark), "") << "it had this address";
  const auto* warning = platform::Get<frmWarning>();
  // The failure comes up later in the warning window, not as a message that stops the operator.
  EXPECT_TRUE(platform::WaitUntil([&] { return warning->isVisible(); }, 60));
  EXPECT_TRUE(warning->lblWarning->text().contains("ann@car.example"));
}

}  // namespace
}  // namespace app
