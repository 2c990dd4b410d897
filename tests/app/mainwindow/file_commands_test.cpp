// Opening, saving and deleting tests from the menus.
#include "app/mainwindow/file_commands.h"

#include <QDir>
#include <QMimeData>
#include <QProcess>
#include <QUrl>

#include "tests/app/mainwindow/opened_window.h"

using namespace app;
using namespace shared;

namespace {

class FileCommands : public OpenedWindow {
 protected:
  // Keeps the folder of the start, because TestFolder changes when a test is saved elsewhere.
  FileCommands() { folder = TestFolder; }
  QString Path(const char* name) const { return folder + name + ".qvx"; }
  // Adds a run under the full path, saves it as test 0 and returns the path that the list then
  // holds. The answers are there for questions that saving may ask, such as when the file exists.
  QString Save(const char* name) {
    AddRun(Path(name));
    const MessageAnswers yes;
    EXPECT_TRUE(SaveTest(0)) << name;
    return Tests.Text(0, column::Path);
  }
  QString folder;
};

TEST_F(FileCommands, OpensAllThatWasChosenAndShowsTheNewest) {
  const QStringList paths = {Save("open a"), Save("open b")};
  Press("mnRemoveAll");
  ASSERT_EQ(Tests.Count(), 0);
  const FileAnswers answers(paths);
  Press("mnAbrir");
  ASSERT_EQ(Tests.Count(), 2);
  // The file opened last is on top of the list, is selected and leads the recent files.
  EXPECT_EQ(Tests.Text(0, column::Name), "open b");
  EXPECT_EQ(EngineControl->TestSelCUR(), 0);
  EXPECT_EQ(window.Find<QMenu>("mnRecent")->actions()[0]->data().toString(), paths[1]);

  Press("mnRemoveAll");
  // The quotes keep a path with a space together, as on a command line.
  OpenTestFiles('"' + paths[0] + '"');
  EXPECT_EQ(Tests.Text(0, column::Name), "open a");
}

TEST_F(FileCommands, OpensNoOtherCustomersTestWhenAFolderIsGone) {
  Save("run");  // in the default folder
  Press("mnRemoveAll");
  const QString folders = TestFolder + Config.save_path;
  // First a folder that does not exist, with a file name that does exist in the default folder,
  // then a missing file in a folder that exists. Neither may open the other "run" or change the
  // folders; one message names what is missing.
  for (const char* gone : {"Smith/run.qvx", "no run.qvx"}) {
    const MessageAnswers told;
    OpenTestFiles(folder + gone);
    EXPECT_EQ(Tests.Count(), 0) << gone;
    EXPECT_EQ(TestFolder + Config.save_path, folders) << gone;
    ASSERT_EQ(told.shown.size(), 1u) << gone;
    EXPECT_TRUE(told.shown[0].text.contains(gone));
  }
}

// The test runs itself a second time in a new process, with the file as an argument. The checks in
// the first branch are made there, and their failure reaches this process as an exit code other
// than 0.
TEST_F(FileCommands, OpensTheFileThatTheProgramIsStartedWith) {
  if (qApp->arguments().size() > 1) {  // in the process that this test starts
    ASSERT_EQ(Tests.Count(), 1);
    EXPECT_EQ(Tests.Text(0, column::Name), "STARTED WITH");
    return;
  }
  QProcess program;
  // The child gets the file name without a folder, so it has to start where the file is. The name
  // has a space, which must survive as well.
  program.setWorkingDirectory(QFileInfo(Save("STARTED WITH")).path());
  program.setProcessChannelMode(QProcess::ForwardedChannels);
  program.start(qApp->applicationFilePath(),
                {"--gtest_filter=FileCommands.OpensTheFileThatTheProgramIsStartedWith", "STARTED WITH.qvx"});
  EXPECT_TRUE(program.waitForFinished());
  EXPECT_EQ(program.exitCode(), 0);
}

TEST_F(FileCommands, SavesUnderAnotherNameAndInAnotherFolder) {
  const QString path = Save("first");
  QDir().mkpath(folder + "elsewhere");
  {
    // An empty list stands for a cancelled dialog, which must leave the path as it was.
    const FileAnswers cancelled({});
    Press("mnGuardar");  // nothing has changed: it asks for a name
    EXPECT_EQ(cancelled.asked.size(), 1u);
  }
  EXPECT_EQ(Tests.Text(0, column::Path), path);
  // The extension is in capitals, and still has to be cut off for the name and for the path that
  // the exports use.
  const FileAnswers answers({folder + "elsewhere/second.QVX"});
  Press("mnGuardarComo");
  EXPECT_EQ(Tests.Text(0, column::Name), "second");
  EXPECT_EQ(MainWindow.estado->Text("name"), "second");
  EXPECT_EQ(EngineControl->Test(0, TD_Test_Name), "second");                     // for the chart
  EXPECT_EQ(EngineControl->Test(0, TD_Full_Path), folder + "elsewhere/second");  // for the exports
  // The folder follows the test that was saved, while the first file stays where it is.
  EXPECT_EQ(TestFolder, folder + "elsewhere/");
  EXPECT_TRUE(QFile::exists(Tests.Text(0, column::Path)));
  EXPECT_TRUE(QFile::exists(path));
}

TEST_F(FileCommands, DeletesOnlyTheFileOfTheTest) {
  const QString path = Save("kept");
  {
    const MessageAnswers no(Answer::No);
    Press("mnBorrar");
  }
  EXPECT_EQ(Tests.Count(), 1);

  // A new test of the same name has no file yet, also once it is renamed or edited.
  const MessageAnswers yes;
  // Each new run has the path of the kept test but no file of its own. Deleting it takes it off
  // the list, back to one test, and must leave the file of the other alone.
  for (const char* mark : {"n", "r", "*"}) {
    AddRun(path);
    Tests.Text(0, column::Mark, mark);
    Press("mnBorrar");
    EXPECT_EQ(Tests.Count(), 1) << mark;
    EXPECT_TRUE(QFile::exists(path)) << mark;
  }

  // Deleting the test that owns the file removes its backup too.
  ASSERT_TRUE(QFile::copy(path, path + "_bak"));
  Press("mnBorrar");
  EXPECT_EQ(Tests.Count(), 0);
  EXPECT_FALSE(QFile::exists(path) || QFile::exists(path + "_bak"));
}

// The newest is test 0 and the oldest test 2. The first command deletes the oldest with its file;
// the second takes "hidden", by then the last, off the list and leaves its file.
TEST_F(FileCommands, DeletesAndRemovesTheTestThatTheListMarksAlsoWhenTheChartHidesIt) {
  const QString paths[] = {Save("oldest"), Save("hidden"), Save("newest")};
  for (const char* command : {"mnBorrar", "mnRemoveTest"}) {
    const int last = Tests.Count() - 1;
    // Goes to the first row before the last one is hidden, so that choosing the hidden test is a
    // real change of row.
    window.grd->Row(1);
    EngineControl->Test(last, TD_Visible, 0);
    window.grd->Row(last + 1);
    const MessageAnswers yes;
    Press(command);
    ASSERT_EQ(Tests.Count(), last) << command;
    EXPECT_EQ(Tests.Text(0, column::Name), "newest") << command;
  }
  EXPECT_FALSE(QFile::exists(paths[0]));
  EXPECT_TRUE(QFile::exists(paths[1]));
  EXPECT_TRUE(QFile::exists(paths[2]));
}

TEST_F(FileCommands, KeepsATestWhoseFileCanNotBeDeleted) {
  AddRun("stuck");
  Tests.Text(0, column::Mark, "*");
  Tests.Text(0, column::Path, folder);  // no file that could be moved away
  // Makes the test count as one with a file, so that the command tries to delete the path and
  // fails.
  Tests.Set(0, TestList::HasFile, true);
  const MessageAnswers yes;
  Press("mnBorrar");
  // The question and then the report of the failure. The test has to stay in the list, still
  // marked as edited.
  EXPECT_EQ(yes.shown.size(), 2u);
  EXPECT_EQ(Tests.Count(), 1);
  EXPECT_EQ(Tests.Text(0, column::Mark), "*");
  ClearEditedMark(0);
}

// What records is the newest test, wherever another one comes from.
TEST_F(FileCommands, OpensNothingWhileATestRecords) {
  const QString path = Save("later");
  Press("mnRemoveAll");
  SetRecording(true);
  OpenTestFiles(path);
  EXPECT_EQ(Tests.Count(), 0);
  // The same call opens the file once the recording is over, so it was the recording that stopped
  // it.
  SetRecording(false);
  OpenTestFiles(path);
  EXPECT_EQ(Tests.Count(), 1);
}

TEST_F(FileCommands, TakesTestFilesThatAreDropped) {
  const QString path = Save("dropped");
  Press("mnRemoveAll");
  QMimeData data;
  // The first file decides, and its extension has to be in small letters: a ".qvx" in second place
  // does not help. The files need not exist for this.
  for (const auto& [first, taken] : {std::pair{"/a.qvx", true}, {"/a.qv1", false}, {"/a.QVX", false}}) {
    data.setUrls({QUrl::fromLocalFile(first), QUrl::fromLocalFile("/b.qvx")});
    EXPECT_EQ(AreTestFiles(data), taken) << first;
  }
  // The folder that is dropped along with the test must be passed over and must not become the
  // test folder.
  data.setUrls({QUrl::fromLocalFile(path), QUrl::fromLocalFile(QDir::rootPath())});
  const QString folder = TestFolder;
  constexpr Qt::DropActions offered = Qt::MoveAction | Qt::CopyAction;
  QDragEnterEvent enter({}, offered, &data, Qt::LeftButton, Qt::ShiftModifier);  // who drags it proposes to move it
  QDropEvent drop({}, offered, &data, Qt::LeftButton, Qt::ShiftModifier);
  // The window sees the drag enter before the drop, as it would from a real mouse. Both have to
  // answer with a copy, since after a move the source might delete the file.
  for (QDropEvent* event : {static_cast<QDropEvent*>(&enter), &drop}) {
    QCoreApplication::sendEvent(MainWindow.window, event);
  }
  EXPECT_EQ(Tests.Count(), 1);
  EXPECT_EQ(TestFolder, folder);
  for (const QDropEvent* event : {static_cast<QDropEvent*>(&enter), &drop}) {
    EXPECT_TRUE(event->isAccepted());
    EXPECT_EQ(event->dropAction(), Qt::CopyAction);
  }
  QDragEnterEvent onlyMoves({}, Qt::MoveAction, &data, Qt::LeftButton, {});
  // Starts from a refusal, so that only the window could have accepted it. Where just a move is
  // offered, it must not.
  onlyMoves.ignore();
  QCoreApplication::sendEvent(MainWindow.window, &onlyMoves);
  EXPECT_FALSE(onlyMoves.isAccepted());
  // A text box that takes drops would get the file before the window does.
  EXPECT_FALSE(MainWindow.txtComments->viewport()->acceptDrops());
}

}  // namespace
