#include "app/mainwindow/file_commands.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QUrl>

#include "app/channels/channels.h"
#include "app/mainwindow/busy.h"
#include "app/mainwindow/frm_main.h"
#include "app/mainwindow/test_removal.h"
#include "app/reports/reports.h"
#include "app/runcontrol/runcontrol.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "app/testsetup/testsetup.h"
#include "platform/clock.h"
#include "platform/waiting.h"

namespace app {

static int Selected() {
  return EngineControl->TestSelCUR();
}

// --- Open ------------------------------------------------------------------------------------------------------------

void OpenTests() {
  CloseResultsPopup();
  SetTestFolder(TestFolder);
  const QStringList files = AskFiles({LangText(texts::OpenTests),
                                      "QVx Files (*.qv?)|*.qv?|QVx + Backup Files (*.qvx_bak)|*.qv*|All Files|*.*",
                                      TestFolder,
                                      {},
                                      FileQuestion::OpenSeveral});
  if (files.isEmpty()) return;
  QString paths = files[0];
  if (files.size() > 1) {
    paths = QFileInfo(files[0]).path();
    for (const QString& file : files) paths += QChar(0) + QFileInfo(file).fileName();
  }
  OpenTestFiles(paths);
}

// Many files take their time: the unit is heard meanwhile, but no key and no click. A run comes first: the test that it
// records must stay the newest.
static void LoadFiles(const QString& folder, QString names) {
  const Busy busy;
  platform::Deadline pause(0.015);
  while (!names.isEmpty() && !IsRecording()) {
    LoadTestFile(folder + PopToken(names, QChar(0)));
    if (!pause.Passed()) continue;
    const platform::Waiting waiting;
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    pause.Set(0.015);
  }
  SelectFirstTest();
}

void OpenTestFiles(QString paths) {
  if (paths.startsWith('"')) paths.remove(0, 1);
  if (paths.endsWith('"')) paths.chop(1);
  QString folder;
  SplitFolderAndFile(paths, folder);
  if (!folder.isEmpty()) folder += '/';
  LoadFiles(folder, paths);
  UpdateRecentFilesMenu();
}

static QStringList Files(const QMimeData& data) {
  QStringList files;
  for (const QUrl& url : data.urls()) {
    if (url.isLocalFile()) files << url.toLocalFile();
  }
  return files;
}

bool AreTestFiles(const QMimeData& dragged) {
  return Files(dragged).value(0).endsWith(".qvx");
}

void OpenDropped(const QMimeData& dropped) {
  for (const QString& file : Files(dropped)) {
    if (!QFileInfo(file).isDir()) OpenTestFiles(file);
  }
}

// --- Save ------------------------------------------------------------------------------------------------------------

void SaveCurrentTest(int test) {
  if (!HasTests()) return;
  if (Tests.Text(test, column::Mark).isEmpty()) return SaveCurrentTestAs(test);
  if (!SaveTest(test)) return;
  AddRecentFile(Tests.Text(test, column::Path));
  UpdateRecentFilesMenu();
}

void SaveCurrentTestAs(int test) {
  if (!HasTests()) return;
  const QString path =
      AskSaveFile(LangText(texts::SaveAs), LangText(texts::TestFileTypes), DefaultTestFilePath(test), "*.qvx");
  if (path.isEmpty() || !SaveTestAs(test, path)) return;
  hooks::UpdateAll(HPC_NONE, -1);  // it has a new name
  AddRecentFile(Tests.Text(test, column::Path));
  UpdateRecentFilesMenu();
}

void ChangeFolder() {
  QString folder = BrowseForFolder(LangText(texts::ChooseTestFolder));
  if (folder.isEmpty()) return;
  if (!folder.endsWith('/')) folder += '/';
  Config.save_path = folder;
  SetTestFolder(folder);
}

void DeleteTestFile(frmMain& window) {
  if (!HasTests()) return;
  const TestId id = Tests.Id(Selected());
  if (!AskBeforeDestroying(LangText(texts::AskToDeleteTest) + " (" + Tests.Text(Selected(), column::Name) + ')'))
    return;
  const int test = Selected();
  if (Tests.Id(test) != id) return;
  const QString path = TestFilePath(test);
  const bool hasFile = Tests.Is(test, TestList::HasFile) && QFileInfo::exists(path);
  if (hasFile && !EngineControl->RecycleBin(path)) {
    return ShowMessage("The file could not be moved to the recycle bin: " + path, MessageIcon::Warning);
  }
  if (hasFile) {
    const QString backup = path + "_bak";
    EngineControl->RecycleBin(backup);  // if there is one
    for (const QString& gone : {path, backup}) TakeFile(-1, gone);
  }
  ClearEditedMark(test);
  RemoveSelectedTest(window);
}

// --- The rest --------------------------------------------------------------------------------------------------------

void ImportSetupOfTest() {
  if (!CanUseCommand("mnImportTestSetup") || Selected() < 0) return;
  const TestId test = Tests.Id(Selected());
  if (AskYesNo(QString(LangText(texts::AskToUseSetup)).replace("%1", Tests.Text(Selected(), column::Name))))
    ImportTestSetup(Tests.IndexOf(test));
}

void ExportHP(int test) {
  const QString path = AskSaveFile(LangText(texts::ExportPower), LangText(texts::CsvFileTypes), {}, "*.csv");
  if (path.isEmpty()) return;
  try {
    ExportPowerSummary(test, path);
  } catch (const Error& error) {
    ShowMessage(error.text, MessageIcon::Warning, LangText(texts::ExportPower));
  }
}

void PrintReport(bool preview) {
  CloseResultsPopup();
  ResetChartZoom();
  EngineControl->Refresh();
  PrintDynoReport(preview);
}

}  // namespace app
