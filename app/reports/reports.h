#pragma once

#include <QString>
#include <functional>

#include "app/testfiles/testfiles.h"

namespace platform {
class Sheet;
}

// What leaves the program: reports on paper, as a picture or by mail, exported tests, and the database of all runs.
namespace app {

// The report of the tests that are shown on the chart: into the preview, or to the printer.
void PrintDynoReport(bool preview);
// The same for one upright page with the logo, on which `draw` goes on.
void PrintPage(std::function<void(platform::Sheet&)> draw, bool preview);
void ShowPrinterConfig();  // the preview with the report options

// Of the selected test.
void SaveChartPicture();
void SendTestFile();  // to the supplier, for a diagnosis

void ExportRawData();                                    // asks what to write, and where
void ExportPowerSummary(int test, const QString& path);  // throws Error

void AppendTestToDatabase(int test);  // at the end of every recording
// Once a test is as its file: what has changed since it was `before` changes in its record. One whose own file is gone
// leads to this file from now on.
void UpdateTestInDatabase(int test, TestId before);
void ShowDatabase();

}  // namespace app
