/*
 * Checks the run database, a text file with semicolons between the fields: how records are
 * appended, corrected when a test is saved, filtered and opened from the browser. A typical test
 * adds a car, which becomes test 0, calls AppendTestToDatabase and SaveTest, and reads the file
 * back with ReadDatabase. SaveTest corrects the test's existing record and adds none, so the order
 * of the two calls matters. Units, folders and Config are shared state that the tests set
 * themselves.
 */
#include "app/analysis/analysis.h"
#include "app/configwindows/configwindows.h"
#include "app/reports/database/frm_database.h"
#include "shared/chart_options.h"
#include "tests/program/reports/reported_tests.h"

namespace app {
namespace {

using namespace shared;
using Database = ReportedTests;

TEST_F(Database, ASemicolonOrACutLineShiftsNoField) {
  SaveSettingValue(settingsOwner, "main", "DBfile_path", folder.filePath("runs.csv"));
  AddCar("Run");
  // The semicolon separates the fields, so it has to come back as a comma.
  Tests.Text(0, column::Customer, "Miller; Ann");
  // A displacement of -1 stands for none and is expected as an empty field.
  Tests.Text(0, column::Displacement, "-1");
  AppendTestToDatabase(0);
  // Leaves a last line without its line end, as an interrupted write would. The next record must
  // start on a line of its own, so the cut line counts as record 1 and the new one is record 2.
  platform::WriteFile(DatabasePath(), platform::ReadFile(DatabasePath()) + "7;Cut o");
  AppendTestToDatabase(0);
  const DatabaseRecords found = ReadDatabase({}, 10);
  EXPECT_EQ(found.fieldNames.at(databasePathField), "Path");
  ASSERT_EQ(found.records.size(), 3u);
  EXPECT_EQ(found.records[2].mid(1, 5), QStringList({"Run", "2026-03-14", "09:26:53", "Miller, Ann", "Falcon"}));
  EXPECT_EQ(found.records[2][found.fieldNames.indexOf("Displacement")], "");
  EXPECT_EQ(found.records[2][databasePathField], DefaultTestFilePath(0));

  // The folder doesn't exist, so the append fails and has to tell the operator.
  SaveSettingValue(settingsOwner, "main", "DBfile_path", folder.filePath("missing/runs.csv"));
  AppendTestToDatabase(0);
  EXPECT_EQ(messages.shown.at(0).title, "DB file");
}

TEST_F(Database, ARunWithoutCoastDownHasADashForThePowerAtTheEngine) {
  SaveSettingValue(settingsOwner, "main", "DBfile_path", folder.filePath("runs.csv"));
  AddCar("Run");
  // Takes away the power at the engine, which the record shows in brackets in field 14.
  EngineControl->RemoveCh(0, EngineControl->FindCh(0, CH_ENGINE_HP));
  AppendTestToDatabase(0);
  EXPECT_TRUE(ReadDatabase({}, 10).records.at(0)[14].contains(" (–) / "));
}

TEST_F(Database, ThePathLeadsToTheFileWhateverItsLetters) {
  SaveSettingValue(settingsOwner, "main", "DBfile_path", folder.filePath("runs.csv"));
  QDir(folder.path()).mkdir("Opened");
  // The names hold a letter beyond Latin-1, the separator itself and percent signs. If the path
  // were decoded like a URL, 100%20 would end in a space and the file would not be found.
  for (const char* name : {"Plain é", "Dvořák", "Smith; Sons", "100%20", "Dvořák 100%"}) {
    AddCar(folder.filePath(QString(name) + ".qvx"));
    TestFolder = folder.filePath("Opened/");  // where the last file came from
    AppendTestToDatabase(0);                  // before it is saved
    ASSERT_TRUE(SaveTest(0));
    AppendTestToDatabase(0);
    // Includes the records appended before their test was saved, which must also lead to a file
    // that exists.
    for (const QStringList& record : ReadDatabase({}, 100).records)
      EXPECT_TRUE(QFile::exists(record[databasePathField]));
    EXPECT_EQ(ReadDatabase({}, 100).records.back()[databasePathField], folder.filePath(QString(name) + ".qvx"));
  }
}

TEST_F(Database, ARecordTellsWhatItsFileDoes) {
  SaveSettingValue(settingsOwner, "main", "DBfile_path", folder.filePath("runs.csv"));
  // Number, name, date and time of each record, then its power and torque.
  const auto told = [] {
    QStringList runs;
    for (const QStringList& record : ReadDatabase({}, 10).records)
      runs << record.mid(0, 4).join(' ') + ": " + record.mid(14, 2).join(", ");
    return runs;
  };
  const auto peaks = [] {
    const PeakSummary now = GetPeakSummary(0, GM_MODE_RPM);
    return now.peakPower + ", " + now.peakTorque;
  };
  // The cut further down is saved by hand in the first round and by the program in the second.
  for (const bool savesByItself : {false, true}) {
    AddCar(folder.filePath("other.qvx"));
    // Another test's record, which has to stay as it is through all that follows.
    AppendTestToDatabase(0);
    AddCar(folder.filePath(savesByItself ? "first.qvx" : "second.qvx"));
    EngineControl->Test(0, shared::TD_Recorded, Tests.Text(0, column::DateTime));
    AppendTestToDatabase(0);
    ASSERT_TRUE(SaveTest(0));
    QStringList expected = told();
    ASSERT_TRUE(expected.last().endsWith(peaks()));
    // Takes the peaks off the expected line, so that the old ones and later the new ones can be
    // put behind it.
    expected.last().chop(peaks().size());

    // On another day, after its folder was moved. Copies of it lie around.
    const QString path = TestFilePath(0), moved = folder.filePath("Moved/" + QFileInfo(path).fileName());
    const QString backup = moved + "_bak", copy = folder.filePath("Moved/copy.qvx");
    // The test leaves the list before its file moves, so it is only found again by opening the
    // file.
    RemoveTestFromList(0);
    QDir(folder.path()).mkdir("Moved");
    QFile::rename(path, moved);
    for (const QString& same : {backup, copy}) QFile::copy(moved, same);
    // Opening a copy must not add a record. The moved file is opened last, and its path is the one
    // the record has to keep.
    for (const QString& opened : {backup, moved, copy, moved}) ASSERT_TRUE(LoadTestFile(opened));
    EXPECT_EQ(ReadDatabase({}, 10).records.back()[databasePathField], moved);
    EXPECT_EQ(told().join('\n').toStdString(), (expected.join('\n') + peaks()).toStdString());
    Config.autosave = savesByItself;
    ++Usage.tests;
    EngineControl->TestSelCUR(0);
    // A cursor at a third of the way to this position makes the cut change the peaks.
    EngineControl->curPos(EngineControl->Test(0, shared::TD_pos_negative).toInt() / 3);
    const MessageAnswers yes(Answer::Yes);
    CutTestAtCursor(0);
    // With autosave on, the cut alone has to bring the record up to date.
    EXPECT_TRUE(savesByItself || SaveTest(0));
    expected.last() += peaks();
    EXPECT_EQ(told().join('\n').toStdString(), expected.join('\n').toStdString());
  }
}

// A record is in the units of its day, and its speeds are those of the engine, whatever is shown when the test is
// saved.
TEST_F(Database, OnlyWhatHasChangedInATestChangesInItsRecord) {
  SaveSettingValue(settingsOwner, "main", "DBfile_path", folder.filePath("runs.csv"));
  // Keeps one backup for RestoreTestBackup at the end.
  Config.backup_files = 1;
  // Positions of the fields in a record.
  enum { Name = 1, Customer = 4, Factor = 13, Power = 14, Torque = 15, Comments = 19 };
  const auto record = [] { return ReadDatabase({}, 10).records.at(0); };
  // Changes the units of power and torque and the axis of the chart, which the record must not
  // follow.
  const auto choose = [this](int power, int torque, int axis) {
    Bench.unit_hp = power;
    Bench.unit_tq = torque;
    ChangeUnits();
    window.optX->setCurrentIndex(axis);
    window.UpdateAll(HPC_NONE, -1);
  };
  choose(0, 0, GM_MODE_TIME);
  AddCar(folder.filePath("run.qvx"));
  EngineControl->Test(0, TD_Recorded, Tests.Text(0, column::DateTime));
  Tests.Text(0, column::Pressure, " 1000");  // as a new test has it
  // Taken before the losses are added and over engine speed, the form in which the record keeps
  // its peaks.
  const PeakSummary peaks = GetPeakSummary(0, GM_MODE_RPM);
  EngineControl->AddLosses(AL_ADD_LOSSES);  // shows the power at the engine alone
  AppendTestToDatabase(0);
  QStringList expected = record();
  EXPECT_EQ(expected[Power], peaks.peakPower);
  EXPECT_EQ(expected[Torque], peaks.peakTorque);
  // Compares the whole record, so a change in a field that was not touched fails too.
  const auto expect = [&](const char* after) {
    ASSERT_TRUE(SaveTest(0)) << after;
    EXPECT_EQ(record().join('\n').toStdString(), expected.join('\n').toStdString()) << after;
  };
  expect("the first save");
  const QStringList first = expected;

  const QString path = TestFilePath(0);
  // Loads the test again under other units and a speed axis. Saving it unchanged must not rewrite
  // its power and torque.
  RemoveTestFromList(0);
  choose(1, 1, GM_MODE_SPEED);
  ASSERT_TRUE(LoadTestFile(path));
  SelectFirstTest();
  expect("a save in other units");
  StoreProperty(Tests.Id(0), column::Comments, "Hot day");
  expected[Comments] = "Hot day";
  choose(2, 2, GM_MODE_TIME);
  expect("a corrected note");
  StoreProperty(Tests.Id(0), column::Customer, "");
  expected[Customer] = "";
  expect("an emptied field");

  EngineControl->curPos(EngineControl->Test(0, TD_pos_negative).toInt() / 3);
  {
    const MessageAnswers yes(Answer::Yes);
    CutTestAtCursor(0);
  }
  ASSERT_TRUE(SaveTest(0));
  // Back to the units and the display of the first record, so that its peaks can be compared with
  // those of the cut test.
  EngineControl->AddLosses(AL_NOT_ADD);
  choose(0, 0, GM_MODE_RPM);
  // Takes the numbers out of a peak, for example 105.3 and 5500 from "105.3 / 5500". Brackets and
  // slashes are dropped.
  const auto parts = [](const QString& peak) {
    std::vector<double> numbers;
    for (const QString& number : QString(peak).remove('(').remove(')').remove('/').split(' ', Qt::SkipEmptyParts))
      numbers.push_back(number.toDouble());
    return numbers;
  };
  const PeakSummary cut = GetPeakSummary(0, GM_MODE_RPM);
  // Had the cut left the power as it was, the comparison below would prove nothing.
  ASSERT_NE(cut.peakPower, peaks.peakPower);
  for (const auto& [field, peak] : {std::pair{int(Power), cut.peakPower}, {int(Torque), cut.peakTorque}})
    EXPECT_THAT(parts(record()[field]), testing::Pointwise(testing::DoubleNear(0.15), parts(peak)));

  // Starts from the record as it is now, as the cut changed its peaks. Renaming may alter only the
  // name and the path.
  expected = record();
  StoreProperty(Tests.Id(0), column::Name, "renamed");
  expected[Name] = "renamed";
  expected[databasePathField] = folder.filePath("renamed.qvx");
  expect("another name");

  choose(1, 0, GM_MODE_TIME);
  ASSERT_TRUE(RestoreTestBackup(0));
  // The backup brings back the peaks, the note and the customer of the first save, while the new
  // name and path stay.
  expected = first;
  expected[Name] = "renamed";
  expected[databasePathField] = folder.filePath("renamed.qvx");
  EXPECT_EQ(record().join('\n').toStdString(), expected.join('\n').toStdString()) << "its backup";
  // The units are shared with the tests that follow.
  choose(0, 0, GM_MODE_TIME);
}

TEST_F(Database, FiltersCompareNumbersAndFindTexts) {
  // An older table without a Comments column. The first row has its path where the heading has the
  // inertia, and the other rows end early.
  platform::WriteFile(
      platform::DataFolder() + "Torvane_DB.CSV",
      "#;Brand;Power;;;;;;;;;;;;;;;E. Inertia;Path;\r\n"
      "1;FALCON GT;105.3 / 5500;;;;;;;;;;;;;;;old.qv1;\r\n2;Heron;100 / 6000;\r\n3;Falcon;80 / 9000;\r\n");
  // A number is compared with the first one in the field, so >100 finds 105.3 and not 100, and a
  // decimal comma is accepted. Texts match in part and in either case. Of two filters on one field
  // the first counts: heron finds record 2 although falcon follows.
  const std::pair<std::vector<FieldFilter>, QString> cases[] = {{{{"power", ">100"}}, "1"},
                                                                {{{"Power", "100"}}, "2"},
                                                                {{{"Power", "105,3"}}, "1"},
                                                                {{{"Brand", "falcon"}, {"Power", "<100"}}, "3"},
                                                                {{{"Brand", "heron"}, {"Brand", "falcon"}}, "2"},
                                                                {{{"Brand", ">1"}}, ""}};
  for (const auto& [filters, expected] : cases) {
    QString numbers;
    for (const QStringList& record : ReadDatabase(filters, 10).records) numbers += record[0];
    EXPECT_EQ(numbers, expected) << qPrintable(filters[0].text);
  }
  // The missing Comments heading is added, and the row gets a 0 for the inertia, which moves its
  // path to field 18.
  const DatabaseRecords old = ReadDatabase({}, 1);
  EXPECT_EQ(old.fieldNames.last(), "Comments");
  EXPECT_EQ(old.records.at(0).mid(17, 2), QStringList({"0", "old.qv1"}));
}

TEST_F(Database, TheBrowserFiltersRemembersAndOpens) {
  TestFolder = Config.save_path = DefaultFolder = folder.path() + '/';
  AddCar("Run");
  EngineControl->Test(0, TD_Recorded, Tests.Text(0, column::DateTime));
  ASSERT_TRUE(SaveTest(0));
  // Forty records of one test, with a single Heron among them for the filter to find.
  for (int i = 0; i < 40; ++i) {
    Tests.Text(0, column::Brand, i == 35 ? "Heron" : "Falcon");
    AppendTestToDatabase(0);
  }
  RemoveTestFromList(0);
  Press("mnDatabase");
  auto* browser = platform::Loaded<frmDatabase>();
  // Looks the form up at each call, because the browser is closed and opened again below.
  const auto records = [] { return platform::Get<frmDatabase>()->Find<platform::FlexGrid>("grdDB"); };
  // One heading row and the first 31 records. The button brings the remaining nine.
  EXPECT_EQ(records()->Rows(), 1 + 31);
  browser->Find<QPushButton>("cmdMore")->click();
  EXPECT_EQ(records()->Rows(), 1 + 40);

  browser->Find<QAction>("mnAddFilter")->trigger();
  auto* filters = browser->Find<platform::FlexGrid>("grdFilter");
  // Column 1 of the filter grid takes the field and column 2 the text. Moving to a cell brings up
  // its editor.
  filters->Current(1, 2);
  filters->Current(1, 1);
  browser->Find<QComboBox>("cmbFields")->setCurrentText("Brand");
  filters->Current(1, 2);
  browser->Find<QLineEdit>("txtGrd")->setText("heron");
  EXPECT_TRUE(LooksRight(*browser, {}, {"txtGrd", "cmbFields"}));
  browser->Find<QPushButton>("cmdCloseFilters")->click();
  EXPECT_EQ(records()->Rows(), 1 + 1);
  browser->close();

  Press("mnDatabase");
  // The filter was kept when the browser closed, so the Heron is again the only record.
  ASSERT_EQ(records()->Rows(), 1 + 1);
  // The path column has to be scrolled into view before its position is of use for a click. Grid
  // positions are divided by 15 to get pixels.
  records()->ShowCell(1, databasePathField);
  const QPoint path(int(records()->ColPos(databasePathField)) / 15 + 5, int(records()->RowPos(1)) / 15 + 5);
  QTest::mouseClick(records()->viewport(), Qt::LeftButton, {}, path);
  EXPECT_EQ(Tests.Text(0, column::Name), "Run");

  // Another recording has got its name.
  EngineControl->Test(0, TD_Recorded, "2026-03-15 10:00:00");
  ASSERT_TRUE(SaveTest(0));
  QTest::mouseClick(records()->viewport(), Qt::LeftButton, {}, path);
  EXPECT_EQ(Tests.Count(), 1);
  ASSERT_EQ(messages.shown.size(), 1u);
  EXPECT_TRUE(messages.shown[0].text.contains("Run.qvx"));
  platform::Get<frmDatabase>()->close();
}

}  // namespace
}  // namespace app
