#include "app/testfiles/test_files.h"

#include <QFile>
#include <QFileInfo>
#include <QScopedValueRollback>
#include <cmath>
#include <map>

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testfiles/file_check.h"
#include "app/testfiles/header_reader.h"
#include "app/testfiles/hooks.h"
#include "app/testfiles/test_editing.h"
#include "app/testfiles/test_header.h"
#include "app/testfiles/test_list.h"
#include "app/testfiles/test_names.h"
#include "app/testfiles/test_processing.h"
#include "app/testfiles/test_records.h"
#include "platform/places.h"
#include "platform/text.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

constexpr double fileVersion = 4.1;

// --- Saving ----------------------------------------------------------------------------------------------------------

// Where the operator did not want a test to be written.
static std::map<TestId, QString> declined;

// A renamed test that is not to be written under its new name, which another may have, has that of its file again.
static bool TakeFormerName(int test) {
  const QString former = StripTestExtension(QFileInfo(TestFilePath(test)).fileName());
  if (Tests.Text(test, column::Mark) != "r" || former.isEmpty() || former == Tests.Text(test, column::Name))
    return false;
  NameTest(test, former);
  Tests.Text(test, column::Mark, Tests.Is(test, TestList::HasFile) ? "*" : "n");
  return true;
}

static bool Save(int test, const QString& agreed) {
  test = std::max(test, 0);
  if (test >= Tests.Count()) return false;
  Tests.Set(test, TestList::AwaitsSave, false);
  bool overwritten;
  const QString path = GetSavePath(test, overwritten, agreed);
  if (path.isEmpty()) {
    if (!TakeFormerName(test)) declined[Tests.Id(test)] = NextSavePath(test);
    return false;
  }
  EngineControl->Test(test, TD_Version, fileVersion);

  QString error;
  if (!EngineControl->Save(test, path, BuildTestHeader(test), {}, &error)) {
    ShowMessage(path + "\r\n" + error, MessageIcon::Warning, "Writing file");
    return false;
  }
  TakeFile(test, path);
  declined.erase(Tests.Id(test));
  Tests.Set(test, TestList::Damaged, false);
  ClearEditedMark(test);
  AddRecentFile(path);
  UpdateRecentFilesMenu();
  SetTestFolder(path);
  if (MainWindow.estado)
    MainWindow.estado->Text("comment", LangText(overwritten ? texts::TestOverwritten : texts::TestSaved));
  hooks::TestStored(test, Tests.Id(test));
  return true;
}

bool SaveTest(int test) {
  return Save(test, {});
}

void SaveTestByItself(int test) {
  const TestId id = Tests.Id(test);
  const QString path = NextSavePath(test);
  if (declined[id] == path || SaveTest(test)) return;
  // It may have its former name again: what else has changed goes to its own file.
  test = Tests.IndexOf(id);
  if (Tests.Is(test, TestList::HasFile) && NextSavePath(test) != path) SaveTest(test);
}

bool SaveTestAs(int test, const QString& path) {
  const QString name = Tests.Text(test, column::Name), stored = Tests.Text(test, column::Path);
  QString file = SetTestFolder(path);
  const QString extension = GetTestExtension(file);
  if (extension == ".qvx" || extension == ".qv1") file.chop(4);
  NameTest(test, file);
  Tests.Text(test, column::Path, {});
  if (Save(test, platform::FindPath(path))) return true;
  NameTest(test, name);
  Tests.Text(test, column::Path, stored);
  return false;
}

// --- Loading ---------------------------------------------------------------------------------------------------------

// All before the line that begins with "#". No header is longer than a megabyte.
static QByteArray ReadHeader(QFile& file) {
  QByteArray header;
  constexpr int part = 1 << 14, longest = 1 << 20;
  for (qsizetype searched = 0; header.size() < longest; searched = std::max<qsizetype>(header.size() - 2, 0)) {
    const QByteArray next = file.read(part);
    if (next.isEmpty()) break;
    header += next;
    for (qsizetype end = header.indexOf('#', searched); end >= 0; end = header.indexOf('#', end + 1)) {
      const char before = end > 0 ? header[end - 1] : '\r';
      if (before == '\r' || (before == '\n' && end > 1 && header[end - 2] == '\r')) return header.left(end);
    }
  }
  return header;
}

QString RecordingTime(const QString& path) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return {};
  const QByteArray header = ReadHeader(file);
  for (const QByteArray key : {"\nrecorded=", "\ndatetime="}) {
    const qsizetype at = header.indexOf(key), start = at + key.size();
    if (at >= 0) return platform::FromBytes(header.mid(start, header.indexOf('\r', start) - start));
  }
  return {};
}

// Tests before version 4 have filters that worked otherwise, and knew no slip.
static void ConvertOldTest(const HeaderReading& reading) {
  const float highFilter = TestValue(0, TD_HFfilter);
  const float frequency = highFilter > 0 ? float(2 * 3.1415 / std::sqrt(highFilter)) : 0;
  EngineControl->Test(0, TD_LPfilter, frequency > 1 ? FrameRate / frequency * 1.2 : FrameRate);
  EngineControl->Test(0, TD_EnhancedFilter, 0);
  Tests.Number(0, column::ClutchFilter, 0);
  const float slip = reading.slipCompensation == 0 ? 1.02f : reading.slipCompensation;
  Tests.Number(0, column::SlipCompensation, slip, SpacedNumber(slip));
}

// The channels that the file lists without describing them.
static void AddListedChannels(const HeaderReading& reading) {
  for (const char byte : platform::ToBytes(reading.channels)) {
    const int key = uint8_t(byte);
    if (EngineControl->FindCh(0, key) >= 0) continue;
    // The list writes channel 255 and channel "#" alike.
    if (key == '#' && EngineControl->FindCh(0, CH_CURRENT_GEAR) >= 0) continue;
    EngineControl->AddCh(0, key, 0);
    // The chart shows it all the same when it shows the live channel of that key.
    EngineControl->Info(0, CopyChannelToTest(0, key), ch_visible, 0);
  }
}

static void PrepareSamples(const HeaderReading& reading, qint64 fileSize) {
  if (TestValue(0, TD_Version) < 4) ConvertOldTest(reading);
  // All channels get one size: their own while they agree. A longer test than the file can hold is believed up to an
  // ordinary length only.
  const int length = reading.channelSizes.size() == 1 ? *reading.channelSizes.begin() : reading.length;
  const int least = reading.channelSizes.isEmpty() ? 0 : 1;
  EngineControl->testsize(0, int(std::clamp<qint64>(length, least, std::max<qint64>(fileSize, 6000))));
  AddListedChannels(reading);
  if (reading.lineThickness > 1) EngineControl->Info(0, 0, ch_linethickness, reading.lineThickness);
  ApplyPowerTorqueSides();
  ApplyTestGridValues(0);
  EngineControl->Info(0, 0, ch_raw_scale, TestValue(0, TD_Version) < 3 ? 0.5 : 1);
}

// Makes the file the newest test, as far as it can be read.
static void ReadTest(QFile& file) {
  const QString path = file.fileName();
  AddTestToList(path);
  Tests.Set(0, TestList::HasFile, true);
  Tests.Set(0, TestList::Damaged, true);  // until it has proved whole
  Tests.Text(0, column::Path, path);
  Tests.Text(0, column::DateTime, DateTimeText(QFileInfo(path).lastModified()));
  EngineControl->Test(0, TD_Recorded, QString());  // an old file may not tell it
  HeaderReading reading;
  {
    const QScopedValueRollback loading(MainWindowLoading(), true);
    reading = ReadTestHeader(ReadHeader(file), path);
  }
  PrepareSamples(reading, file.size());
  file.close();

  bool isComplete = false;
  EngineControl->Load(path, {}, &isComplete);
  EngineControl->TestSelCUR(0);
  EngineControl->Test(0, TD_Full_Path, StripTestExtension(path));
  if (EngineControl->SelKey() != CH_POWER) EngineControl->SelKey(CH_POWER);
  ResetChartZoom();
  if (TestValue(0, TD_Version) < 4) EngineControl->HPcalculate(0, HPC_ALL);
  EngineControl->HPcalculate(0, HPC_CHECK);
  EngineControl->Test(0, TD_Version, fileVersion);
  Tests.Text(0, column::Channels, platform::FromBytes(GetTestChannelString(0)));
  const bool sizesAgree = (reading.channelSizes - QSet{reading.length}).isEmpty();
  Tests.Set(0, TestList::Damaged, !isComplete || !sizesAgree || EngineControl->testsize(0) != reading.length);
}

bool IsDamagedTestFile(const QString& path) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return false;
  const int selected = EngineControl->TestSelCUR();
  ReadTest(file);
  const bool isDamaged = Tests.Is(0, TestList::Damaged);
  RemoveTestFromList(0);
  EngineControl->TestSelCUR(selected);
  hooks::UpdateAll(HPC_NONE, -1);  // windows and menus have followed the trial
  return isDamaged;
}

bool LoadTestFile(const QString& name) {
  const QString extension = GetTestExtension(name);
  if (!QStringList{".qvx", ".qv1", ".qvx_bak", ".qv1_bak"}.contains(extension)) return false;
  const bool hasFolder = name.contains('/') || name.contains('\\');
  const QString path = platform::FindPath(hasFolder ? name : TestFolder + name);
  QFile file(path);
  if (!file.exists()) {
    ShowMessage(QString(LangText(texts::FileNotFound)).replace("%s", path), MessageIcon::Warning);
    return false;
  }
  if (!file.open(QIODevice::ReadOnly)) {
    ShowMessage(path + "\r\n" + file.errorString(), MessageIcon::Warning);
    return false;
  }
  if (Config.latest_folder) Config.save_path = path.left(path.lastIndexOf('/') + 1);
  SetTestFolder(path);
  AddRecentFile(path);

  ReadTest(file);
  hooks::TestStored(0, TestId::None);
  if (Tests.Is(0, TestList::Damaged)) {
    ShowMessage(path + "\r\nThe file is damaged: samples are missing.", MessageIcon::Warning);
    return true;
  }
  const TestId loaded = Tests.Id(0);
  if (Config.check_load_cells) CheckLoadCellPolarity(0);  // may ask
  if (const int test = Tests.IndexOf(loaded); test >= 0) CheckAuxTorqueData(test);
  return true;
}

void CheckAuxTorqueData(int test) {
  if (!Config.AddAuxTorque || RecCtrlInt(CTRL_aux_torque_mode) == AT_NONE) return;
  if (TestValue(test, TD_Recalculable) == 0) return;  // an average is not calculated again: it gets none
  const int channel = EngineControl->FindCh(test, CH_AUX_TQ), length = EngineControl->testsize(test);
  for (int i = 0; channel >= 0 && i < length - 1; ++i) {
    if (EngineControl->DataMatrix(test, i, channel) != 0) return;
  }
  const HoldAutomaticSaves noSave;
  const TestId id = Tests.Id(test);
  MarkTestEdited(test);
  hooks::UpdateAll(HPC_ALL, test);
  // Opening writes nothing: not all damage can be seen, and this torque is worked out again the next time.
  test = Tests.IndexOf(id);
  if (test < 0 || !Tests.Is(test, TestList::AwaitsSave)) return;
  Tests.Set(test, TestList::AwaitsSave, false);
  ClearEditedMark(test);
}

}  // namespace app
