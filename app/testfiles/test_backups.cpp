/*
 * Keeps a copy of a test's file beside it, with "_bak" added to the name, and puts it back on
 * request. The recording time in the headers decides whether file and backup belong together. That
 * governs both whether a new backup is made and whether a restored test takes the place of the
 * listed one.
 */
#include "app/testfiles/test_backups.h"

#include <QFile>

#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testfiles/file_check.h"
#include "app/testfiles/hooks.h"
#include "app/testfiles/test_files.h"
#include "app/testfiles/test_list.h"
#include "app/testfiles/test_names.h"
#include "app/testfiles/test_records.h"
#include "platform/files.h"
#include "platform/places.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

bool CopyOrMoveFile(const QString& source, const QString& destination, bool copy) {
  QString error;
  if (copy ? platform::CopyFile(source, destination, &error) : platform::MoveFile(source, destination, &error)) {
    constexpr int nobody = -1;
    TakeFile(nobody, destination);
    if (!copy) TakeFile(nobody, source);
    return true;
  }
  ShowMessage(error, MessageIcon::Warning, copy ? "Copy" : "Rename");
  return false;
}

// Two files that both tell no time count as the same recording.
static bool IsOfSameRecording(const QString& path, const QString& backup) {
  return RecordingTime(path) == RecordingTime(backup);
}

void BackupTestFile(int test, const QString& path) {
  const QString backup = path + "_bak";
  // A backup of the same recording is left alone, so it keeps the state before the first edit. One
  // of another recording is overwritten.
  const bool exists = QFile::exists(path), hasOwn = QFile::exists(backup) && IsOfSameRecording(path, backup);
  EngineControl->Test(test, TD_backup_done, exists && (hasOwn || CopyOrMoveFile(path, backup, true)) ? 1 : 0);
  hooks::UpdateButtons();
}

// A test of an older program is saved to a new file.
QString BackedUpFile(int test) {
  // "run.qvx" stays, "run.qv1" becomes "run.qvx", and a name with another ending gets ".qvx"
  // added.
  QString path = TestFilePath(test);
  if (GetTestExtension(path) == ".qvx") return path;
  if (GetTestExtension(path) == ".qv1") path.chop(4);
  return platform::FindPath(path + ".qvx");
}

bool HasBackup(int test) {
  return EngineControl->Test(test, TD_backup_done).toInt() == 1;
}

bool RestoreTestBackup(int test) {
  if (!Tests.Is(test, TestList::HasFile)) return false;
  const QString path = TestFilePath(test), backup = path + "_bak";
  if (GetTestExtension(path) != ".qvx") return false;  // an old file or a backup has no backup of its own
  // This loads the backup as test 0 on trial and removes it again, so the index in test holds
  // afterwards. A file that cannot be opened does not count as damaged, which is why its existence
  // is still checked below.
  if (IsDamagedTestFile(backup)) {
    ShowMessage(backup + "\r\nThe backup is damaged. The test stays as it is.", MessageIcon::Warning);
    return false;
  }
  if (!QFile::exists(backup)) return false;
  // Loading puts a new test at 0 and moves the others, so the old one is found again by its id.
  const TestId replaced = Tests.Id(test);
  const bool isItself = IsOfSameRecording(path, backup);
  if (!isItself && !AskBeforeDestroying(QString("The backup holds another recording, of %1.\r\nDo you want it back in "
                                                "the place of this test's file?\r\n%2")
                                            .arg(RecordingTime(backup), path)))
    return false;
  // With backup_files on, the backup remains for another restore; otherwise it is used up.
  if (!CopyOrMoveFile(backup, path, Config.backup_files)) return false;
  // The test stays until its older self is there, and beside another one: it has no file then.
  if (!LoadTestFile(path)) return false;  // may ask
  if (isItself) {
    hooks::TestStored(0, replaced);
    if (const int now = Tests.IndexOf(replaced); now >= 0) RemoveTestFromList(now);
  }
  SelectFirstTest();
  ShowMessage(QString("File '%s' has been restored").replace("%s", TestFilePath(0)));
  return true;
}

}  // namespace app
