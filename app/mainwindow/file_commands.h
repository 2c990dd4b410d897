#pragma once

#include <QMimeData>
#include <QString>

// The commands of the menu "File", and of the menu "Test" those that read or write files.
namespace app {

class frmMain;

void OpenTests();
// One path, also in quotes, or a folder and the names of several files, separated by NUL.
void OpenTestFiles(QString paths);
void SaveCurrentTest(int test);
void SaveCurrentTestAs(int test);
void ChangeFolder();
void ImportSetupOfTest();
void DeleteTestFile(frmMain& window);
void ExportHP(int test);
void PrintReport(bool preview);

// Test files dragged onto the window. The first one decides whether they may be dropped.
bool AreTestFiles(const QMimeData& dragged);
void OpenDropped(const QMimeData& dropped);

}  // namespace app
