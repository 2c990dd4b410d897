/*
 * Gives report tests a main window together with helpers that fill in a run, compose report pages
 * as text, open the preview and read files back. AddCar comes first: it puts a run at index 0 of
 * the list, writes its vehicle and weather cells and selects it, and PageTexts and Preview then
 * compose from that state. The destructor closes the preview and removes files from the data
 * folder.
 */
#pragma once

#include <gmock/gmock.h>

#include <QTest>

#include "app/config/config.h"
#include "app/reports/preview/frm_printer.h"
#include "app/reports/preview/printer.h"
#include "app/reports/reports.h"
#include "platform/files.h"
#include "platform/places.h"
#include "platform/text.h"
#include "tests/app/mainwindow/opened_window.h"
#include "tests/support/looks.h"

namespace app {

// The main window with tests that have a customer, a car and weather.
class ReportedTests : public OpenedWindow {
 protected:
  ~ReportedTests() override {
    if (auto* preview = platform::Loaded<frmPrinter>()) preview->close();
    PrinterAnswer.clear();
    for (const char* name : {"logo.gif", "logo.bak.gif", "Posvik.exe", "Torvane_DB.CSV", "emails.txt"}) {
      QFile::remove(platform::DataFolder() + name);
    }
  }

  void AddCar(const QString& name, double strength = 1) {
    AddRun(name, strength);
    // The ratio is held both in the list and in the engine; copying the cell of the new run keeps
    // the two equal.
    EngineControl->Test(0, shared::TD_Ratio, Tests.Number(0, column::Ratio));
    const std::pair<int, const char*> cells[] = {{column::Customer, "Ann Miller"},
                                                 {column::Brand, "Falcon"},
                                                 {column::Model, "GT 2.0"},
                                                 {column::Plate, "B-4711"},
                                                 {column::Humidity, "45"},
                                                 {column::ShownTemperature, "21.5"},
                                                 {column::ShownPressure, "1009.0"},
                                                 {column::Comments, "Map []2|98 octane"},
                                                 {column::DateTime, "2026-03-14 09:26:53"}};
    for (const auto& [cell, text] : cells) Tests.Text(0, cell, text);
    SelectFirstTest();
  }

  static QStringList PageTexts(int page = 1) {
    // The range starts and ends at the wanted page, so that page is sheet 0 whatever its number.
    return ComposeReportPages(PreviewPaper(Config.landscape), page, page).sheets.at(0).Texts();
  }

  // Without the modal loop of the menu entry.
  static frmPrinter& Preview() {
    auto* preview = platform::Get<frmPrinter>();
    preview->Compose();
    ShowForm(preview, false);
    platform::RunEvents();
    return *preview;
  }

  static QString FileText(const QString& path) { return platform::FromBytes(platform::ReadFile(path)); }

  QTemporaryDir folder;
  MessageAnswers messages;
};

}  // namespace app
