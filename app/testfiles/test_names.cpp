/*
 * Builds the names of tests and decides in which file each is saved. A name for the next run comes
 * from the vehicle and customer fields, gets characters that no file name can hold replaced, and
 * may be numbered. Folders come from the settings or from a path that was chosen. GetSavePath
 * brings these together: it takes the path from NextSavePath, asks before a loss, makes backups
 * and moves the file of a renamed test. TakeFile then keeps the rule that one file belongs to one
 * loaded test at most.
 */
#include "app/testfiles/test_names.h"

#include <QDir>
#include <QFileInfo>

#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testfiles/test_backups.h"
#include "app/testfiles/test_list.h"
#include "platform/places.h"
#include "platform/text.h"
#include "shared/test_fields.h"

namespace app {

// --- Names -----------------------------------------------------------------------------------------------------------

QString GetTestExtension(const QString& name) {
  // ".qvx_bak" has 8 characters and ".qvx" has 4. A name that is nothing but an ending has no
  // extension, and neither has "run.json", whose last four letters lack the dot.
  const int length = name.endsWith("_bak") ? 8 : 4;
  const QString extension = name.size() > length ? name.right(length).toLower() : QString();
  return extension.startsWith('.') ? extension : QString();
}

static bool IsTestFile(const QString& extension) {
  // Backups do not count, so StripTestExtension leaves "run.qvx_bak" whole.
  return extension == ".qvx" || extension == ".qv1";
}

QString InChosenCase(QString name) {
  if (!Config.CurrentTestHeader.use_upper_case) return name;
  for (QChar& letter : name) {
    const QChar capital = letter.toUpper();
    // A capital that ToBytes turns into "?" is not used; the letter stays as it was.
    if (platform::ToBytes(QStringView(&capital, 1)) != "?") letter = capital;
  }
  return name;
}

QString StripTestExtension(const QString& name) {
  QString rest = name, folder;
  SplitFolderAndFile(rest, folder);
  // Both accepted endings have four characters. Any other dot is part of the name, as in "run
  // 2.5".
  if (IsTestFile(GetTestExtension(rest))) rest.chop(4);
  return folder + InChosenCase(rest);
}

// Replaces one character by one, so "a:b" becomes "a_b", and tells whether it changed anything.
// Slashes are replaced as well: the text must be a bare name without its folder.
static bool CleanFileName(QString& text) {
  static const QString forbidden = "<>:\"/\\|?*";
  bool changed = text.startsWith('.');  // it would be hidden
  if (changed) text[0] = '_';
  for (QChar& c : text) {
    if (!forbidden.contains(c) && c.unicode() >= ' ') continue;
    c = '_';
    changed = true;
  }
  return changed;
}

QString SanitizeFileName(QString& text) {
  if (CleanFileName(text)) ShowMessage(LangText(texts::NameCharactersReplaced), MessageIcon::Warning);
  return text;
}

// A field that becomes part of a name: whatever a test file brought with it, it stays one part.
static void TrimNameField(QString& field, const QString& missing) {
  // Cleaned before it is trimmed: ".." becomes "_." here and "_" in the loop below, so a field can
  // never lead to the parent folder.
  CleanFileName(field);
  field = field.trimmed();
  while (field.endsWith('.') || field.endsWith(' '))
    field.chop(1);  // a system that drops them would read ".. " as ".."
  if (field.isEmpty()) field = missing;
}

QString BuildTestName() {
  NextTest& next = Config.CurrentTestHeader;
  if (!next.generate_testname) return next.test_name;
  // These calls change the settings themselves, so the fields keep the cleaned text or the
  // placeholder afterwards.
  TrimNameField(next.brand, "BRAND");
  TrimNameField(next.model, "MODEL");
  TrimNameField(next.customer, "CUSTOMER");

  QString folder, name;
  for (const QString& part : {next.brand, next.model, next.customer}) {
    folder += part + '/';
    name += part + '_';
  }
  if (!next.plate.isEmpty()) name += next.plate + '_';
  name += next.year;
  // Plate and year were not cleaned on their own. This has to come before the folder is prepended,
  // whose slashes would be replaced too. Empty fields with plate "AB1" and year "2010" give
  // "BRAND_MODEL_CUSTOMER_AB1_2010".
  CleanFileName(name);
  name = InChosenCase(name);
  if (Config.ManageFolders) name.prepend(platform::FindPath(DefaultFolder + folder) + '/');
  return next.test_name = name;
}

void NameTest(int test, const QString& name) {
  Tests.Text(test, column::Name, name);
  EngineControl->Test(test, shared::TD_Test_Name, name);
}

void NameNextTest(QString name) {
  CleanFileName(name);
  Config.CurrentTestHeader.test_name = name;
}

static QString Numbered(const QString& name, int number) {
  // 7 becomes "_007"; a number with more than three digits is written in full.
  return name + '_' + QString::number(number).rightJustified(3, '0');
}

QString GetNumberedTestName() {
  return Numbered(Config.CurrentTestHeader.test_name, Config.CurrentTestHeader.test_num);
}

void IncrementTestNumber() {
  int32_t& number = Config.CurrentTestHeader.test_num;
  // After lastTestNumber the count begins again at 1.
  number = number < lastTestNumber ? number + 1 : 1;
}

// --- Folders ---------------------------------------------------------------------------------------------------------

static QString WithSlash(const QString& folder) {
  return folder.endsWith('/') ? folder : folder + '/';
}

QString SetTestFolder(const QString& path) {
  QString rest = path, folder;
  SplitFolderAndFile(rest, folder);
  // What was split off as the folder may be a test file itself: "/tests/run.qvx" is cut to
  // "/tests". Without a slash of either kind nothing remains, and the current folder is kept.
  if (IsTestFile(GetTestExtension(folder)))
    folder.truncate(std::max(folder.lastIndexOf('/'), folder.lastIndexOf('\\')));
  if (!folder.isEmpty()) TestFolder = WithSlash(platform::FindPath(folder));
  CreateDefaultFolders();
  if (!QFileInfo(TestFolder).isDir()) {
    ShowMessage(QString(LangText(texts::FileNotFound)).replace("%s", TestFolder));
    TestFolder = DefaultFolder;
    // The save path falls back only when it is missing itself, not because the chosen folder is.
    if (!QFileInfo(Config.save_path).isDir()) Config.save_path = DefaultFolder;
  }
  if (MainWindow.window) {
    MainWindow.window->setWindowTitle(platform::ProgramName() + ". Ver " + VersionString() + "  " + Config.save_path);
  }
  return rest;
}

// Automatic folders begin at the default one.
static QString PathOfName(const QString& name) {
  return platform::FindPath((Config.ManageFolders ? DefaultFolder : Config.save_path) + name);
}

QString TestFilePath(int test) {
  const QString& path = Tests.Text(test, column::Path);
  // A path without any slash is a bare file name and is looked for in the folder for names.
  const bool isName = !path.isEmpty() && !path.contains('/') && !path.contains('\\');
  return isName ? PathOfName(path) : platform::FindPath(path);
}

QString UnusedTestName(const QString& name) {
  const auto isUsed = [](const QString& tried) {
    for (int test = 0; test < Tests.Count(); ++test)
      if (Tests.Text(test, column::Name).compare(tried, Qt::CaseInsensitive) == 0) return true;
    // Only ".qvx" files are looked for on the disk; the names of loaded tests count whatever their
    // ending.
    return QFile::exists(PathOfName(tried + ".qvx"));
  };
  QString unused = name;
  // The number is always added to the first name, not to the last one tried: "run", "run_002",
  // "run_003".
  for (int number = 2; isUsed(unused); ++number) unused = Numbered(name, number);
  return unused;
}

void TakeFile(int test, const QString& path) {
  for (int other = 0; other < Tests.Count(); ++other) {
    // Tests without a file are passed over, because their path is only where they would be saved.
    if (other == test || !Tests.Is(other, TestList::HasFile)) continue;
    if (!platform::IsSameFile(path, TestFilePath(other))) continue;
    Tests.Set(other, TestList::HasFile, false);
    Tests.Text(other, column::Mark, "n");
  }
  Tests.Set(test, TestList::HasFile, true);
  Tests.Text(test, column::Path, path);
  // Below 0 the two calls above do nothing by themselves, but the engine must not be asked for
  // such a test.
  if (test >= 0) EngineControl->Test(test, shared::TD_Full_Path, StripTestExtension(path));
}

static QString ExtensionFor(int test) {
  return EngineControl->Test(test, shared::TD_Version).toFloat() >= 4 ? ".qvx" : ".qv1";
}

QString DefaultTestFilePath(int test) {
  TestFolder = WithSlash(TestFolder);
  return TestFolder + Tests.Text(test, column::Name) + ExtensionFor(test);
}

// --- Where a test is saved -------------------------------------------------------------------------------------------

// Asks before a read-only file is changed, and makes that possible.
static bool MakeWritable(const QString& path) {
  const QFile::Permissions permissions = QFile::permissions(path);
  // A file that its owner may write needs no question.
  if (permissions & QFile::WriteOwner) return true;
  if (!AskBeforeDestroying(LangText(texts::AskToOverwriteReadOnly))) return false;
  if (QFile::setPermissions(path, permissions | QFile::WriteOwner)) return true;
  ShowMessage(LangText(texts::FileIsReadOnly), MessageIcon::Warning);
  return false;
}

QString NextSavePath(int test) {
  const QString stored = TestFilePath(test);
  QString name = Tests.Text(test, column::Name);
  // A test that still has the name of its file keeps it unchanged, even with characters that would
  // be replaced otherwise. It would be saved beside its own file if they were.
  const bool isStoredSo = Tests.Is(test, TestList::HasFile) && name == StripTestExtension(QFileInfo(stored).fileName());
  if (!isStoredSo) CleanFileName(name);
  if (name.isEmpty()) name = QFileInfo(stored).completeBaseName();  // an ending alone would never be opened again
  const QString folder = stored.isEmpty() ? WithSlash(TestFolder) : stored.left(stored.lastIndexOf('/') + 1);
  return folder + name + ExtensionFor(test);
}

// Returns an empty path when the operator declines or a file cannot be made writable or moved. A
// renamed test's file is already moved when this returns, so the questions all come before that
// step.
QString GetSavePath(int test, bool& overwritten, const QString& agreed) {
  overwritten = false;
  const QString stored = TestFilePath(test);
  const bool hasFile = Tests.Is(test, TestList::HasFile), isDamaged = Tests.Is(test, TestList::Damaged);
  QString file = NextSavePath(test);
  const auto is = [&](const QString& other) { return file.compare(other, Qt::CaseInsensitive) == 0; };
  // If only the case differs, the stored spelling wins, so a change of case alone neither moves
  // the file nor makes a second one.
  file = is(stored) ? stored : platform::FindPath(file);
  if (!QDir().mkpath(QFileInfo(file).path())) {  // a drive that was taken away, say: no run is lost for that
    SetTestFolder(file);
    file = TestFolder + QFileInfo(file).fileName();
  }
  // The comparison reads the current value of file, so a folder replaced just above is taken into
  // account.
  const bool isOwn = hasFile && is(stored);

  if (QFile::exists(file)) {
    // Its own file is replaced unasked, unless samples would be lost with it.
    const bool isAgreed = is(agreed) || (isOwn && !isDamaged);
    const Message overwrite{
        file + "\r\n" + LangText(texts::AskToOverwriteTest), MessageIcon::Information, {}, Buttons::YesNo, true};
    if (!isAgreed && Ask(overwrite) != Answer::Yes) return {};
    if (!MakeWritable(file)) return {};
    // Tells the caller that a file other than the test's own is being replaced.
    overwritten = !isOwn;
  }
  // A renamed test takes its file along, unless more may be in it than was read.
  const bool isMoved =
      Tests.Text(test, column::Mark) == "r" && hasFile && !isDamaged && !isOwn && QFile::exists(stored);
  // The old file has to be writable as well, since moving takes it away from its place.
  if (isMoved && !MakeWritable(stored)) return {};
  // Comes before the move, while a file that is about to be replaced still stands at the new path.
  if (Config.backup_files) BackupTestFile(test, file);
  if (!isMoved) return file;
  if (!CopyOrMoveFile(stored, file, false)) return {};
  // Only after the move has succeeded; until then the test keeps its old path.
  TakeFile(test, file);
  if (QFile::exists(stored + "_bak")) CopyOrMoveFile(stored + "_bak", file + "_bak", false);
  // If nothing was overwritten, the new path was empty at the first call. Now the moved file
  // stands there.
  if (Config.backup_files && !overwritten) BackupTestFile(test, file);
  return file;
}

}  // namespace app
