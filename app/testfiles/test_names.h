#pragma once

#include <QString>

namespace app {

QString GetTestExtension(const QString& name);    // ".qvx", ".qv1_bak", ...; in lower case
QString StripTestExtension(const QString& name);  // in upper case when the operator wants that; never the folder

// In capitals, if the operator wants that. A letter that has none, such as the German sharp s, stays: written as two it
// would be the name of another file.
QString InChosenCase(QString name);

void NameTest(int test, const QString& name);  // in the list and on the chart

// Replaces what no file name can hold and says so. The argument is changed too.
QString SanitizeFileName(QString& text);

// Makes the folder of a path the current one and answers the rest, which may be several names separated by NUL.
QString SetTestFolder(const QString& path);

QString DefaultTestFilePath(int test);  // proposed by Save As

// The name of the next test, built from vehicle and customer when the settings say so. It may hold a folder.
QString BuildTestName();
void NameNextTest(QString name);
QString GetNumberedTestName();
void IncrementTestNumber();
QString UnusedTestName(const QString& name);  // numbered when a test or a file has it already

QString NextSavePath(int test);  // where SaveTest will write it, by its name and folder

// Where a test is to be written; empty when the operator does not want that. Asks before another file is replaced,
// unless it is the one that he agreed to.
QString GetSavePath(int test, bool& overwritten, const QString& agreed = {});
QString TestFilePath(int test);  // the file that it has, or would have if it was never saved; may be empty
// Makes a file the test's own. Others that were read from it or saved there count as never saved from now on; below 0,
// all of them.
void TakeFile(int test, const QString& path);

}  // namespace app
