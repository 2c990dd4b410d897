#include "app/reports/page/report_page.h"

#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "shared/channel_fields.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

ReportPage::ReportPage(const QPageLayout& paper)
    : sheet(paper),
      PageWidth(sheet.ScaleWidth()),
      PageHeight(sheet.ScaleHeight()),
      DrawWidth(ToLong(PageWidth - SurfaceTwipsPerPixel * platform::twipsPerPixel)),
      DrawHeight(ToLong(PageHeight - SurfaceTwipsPerPixel * platform::twipsPerPixel)),
      LeftMargin(ToLong(DrawWidth * 0.019)) {
  if (!LanguageSettings.font.isEmpty()) sheet.fontName = LanguageSettings.font;
  sheet.fontSize = LanguageSettings.fontSize;
}

void ReportPage::WriteAt(double x, const QString& text) {
  sheet.currentX = x;
  sheet.Write(text);
}

void ReportPage::PrintAt(double x, const QString& text) {
  WriteAt(x, text);
  sheet.Print();
}

void ReportPage::WriteEndingAt(double right, const QString& text) {
  WriteAt(right - sheet.TextWidth(text), text);
}

void ReportPage::Rule(double left, double right) {
  sheet.Line(left, sheet.currentY, right, sheet.currentY);
}

// Four characters are taken even where they do not fit. A line ends at a blank if it can, so that no number is cut.
QString ReportPage::TakeLine(QString& text, double room) const {
  const qsizetype end = text.contains('\r') ? text.indexOf('\r') : text.size();
  qsizetype length = std::min<qsizetype>(end, 4);
  for (qsizetype tooLong = std::min<qsizetype>(end, 1000) + 1; length + 1 < tooLong;) {
    const qsizetype middle = (length + tooLong) / 2;
    (sheet.TextWidth(text.left(middle)) < room ? length : tooLong) = middle;
  }
  const qsizetype blank = length < end ? text.lastIndexOf(' ', length) : -1;
  if (blank > 0) length = blank;
  const auto inNumber = [&](qsizetype at) { return text[at].isDigit() || text[at] == '.'; };
  while (length < end && inNumber(length - 1) && inNumber(length)) ++length;  // it rather sticks out
  const QString line = text.left(length);
  text.remove(0, length + (blank > 0 || length == end ? 1 : 0));
  return line;
}

void ReportPage::PrintTextCell(double left, double right, QString text, bool right_aligned) {
  const double top = sheet.currentY;
  while (!text.isEmpty()) {
    const QString line = TakeLine(text, right - left);
    PrintAt(right_aligned ? right - sheet.TextWidth(line) : left, line);
  }
  CellBottomY = std::max(CellBottomY, sheet.currentY);
  sheet.currentY = top;
}

void ReportPage::PrintWrapped(double left, double right, const QString& text) {
  CellBottomY = sheet.currentY + sheet.TextHeight();
  PrintTextCell(left, right, text);
  sheet.currentY = CellBottomY;
}

void ReportPage::PrintComments(int test, double left, double right) {
  QString comments = Tests.Text(test, column::Comments);
  if (comments.isEmpty()) return;
  const double bottom = std::max(DrawHeight * 0.4, sheet.currentY + 4 * sheet.TextHeight());
  for (QString paragraph : comments.replace("[]", "#").split('|')) {
    do {
      if (sheet.currentY > bottom) return PrintAt(left, moreMark);
      PrintAt(left, TakeLine(paragraph, right - left));
    } while (!paragraph.isEmpty());
  }
}

std::vector<int> PrintableTests() {
  std::vector<int> tests;
  for (int test = 0; test < EngineControl->TestCount(); ++test) {
    if (EngineControl->Test(test, TD_Visible).toBool()) tests.push_back(test);
  }
  return tests;
}

std::vector<int> TestsOfBlocks(int test) {
  if (test != allPrintableTests) return {test};
  std::vector<int> tests = PrintableTests();
  if (tests.size() > 2) tests.resize(2);
  return tests;
}

int PrintColour(int colour) {
  return Config.dark_print ? DarkenColour(colour) : colour;
}

QString WheelPowerLabel(int test) {
  return LangText(IsOfVehicle(test) ? texts::WheelPower : texts::Power);
}

QString PowerUnitName() {
  if (Bench.unit_hp == 0 || Bench.unit_hp == -1) return LangText(texts::Horsepower) + " (mechanic)";
  return Bench.unit_hp == 1 ? LangText(texts::Kilowatt) : Bench.unit_hp == 2 ? "PS / HP metric" : "";
}

int KeyDecimals(int key) {
  return EngineControl->GchKey(key, ch_decs).toInt();
}

int PeakPosition(int test, int channel) {
  return EngineControl->Info(test, channel, ch_maxAT).toInt();
}

int SamplesWithValue(int test, int channel) {
  int count = EngineControl->testsize(test);
  const auto info = [&](int item) { return EngineControl->Info(test, channel, item).toInt(); };
  if (!info(ch_IsPower) && !info(ch_IsAnyTorque)) return count;
  while (count > info(ch_pos) && EngineControl->DataMatrixF(test, count - 1, channel) == 0) --count;
  return count;
}

int RpmStep() {
  return Config.rpm_step == 1 ? 250 : Config.rpm_step == 2 ? 500 : Config.rpm_step == 3 ? 1000 : 100;
}

}  // namespace app
