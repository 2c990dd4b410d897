// The data of one test: its name and comments, then power and torque in steps of the X axis.
#include <cmath>

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/reports/page/report_page.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "engine/data/run_parts.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

namespace {

// Engine power is shown when losses are added and the settings do not restrict the table to wheel
// power. Otherwise it is CH_POWER.
int TablePowerKey(int test) {
  return EngineControl->AddLosses() && !Config.show_only_whp ? EnginePowerKey(test) : CH_POWER;
}

// Lays out the table for one test on a page it does not own. The rows are worked out once, in
// construction, and Print then goes through them block by block. Position is shared through the
// page: HeaderX places the columns and the sheet's currentY the next line, so the caller must set
// HeaderX before measuring or printing.
class DataTable {
 public:
  DataTable(ReportPage& page, int test) : page(page), sheet(page.sheet), test(test) {}

  // The lowest place where it may begin and still show every row.
  double LowestTop() const {
    // The heading is printed on a copy starting at 0, so the copy's currentY ends up as the
    // heading's height and the real page's position is untouched.
    ReportPage trial = page;
    trial.sheet.currentY = 0;
    DataTable(trial, test).PrintTableHeader();
    // With a second block the rows are halved and rounded up: 61 rows need 31 lines. Thirty line
    // heights are then taken off, since the last line may cross the bottom.
    const double rowsOfBlock = std::ceil(double(rows.size()) / (HasNextBlock() ? 2 : 1));
    return Bottom() - trial.sheet.currentY - (rowsOfBlock - 1) * sheet.TextHeight();  // the last may reach beyond
  }

  void Print() {
    // Later blocks begin at this height again, beside the first.
    top = sheet.currentY;
    PrintTableHeader();
    for (const Row& row : rows) {
      PrintTableRow(row);
      // The check comes after printing, so the row that crosses the bottom is still shown. After
      // the last row no new block is begun, which would be a heading without rows.
      if (sheet.currentY > Bottom() && &row != &rows.back() && !StartNextBlock()) break;
    }
    PrintSummary();
  }

 private:
  enum RowKind { Step, PowerPeak, TorquePeak };
  struct Row : StepRow {
    RowKind kind = Step;
  };

  double Bottom() const { return 0.85 * page.PageHeight; }  // the summary follows
  int Channel(int key) const { return EngineControl->FindCh(test, key); }
  // The first column is 0.06 of the drawing width and the others 0.081, so edge 5 lies 0.06 + 4 *
  // 0.081 = 0.384 from HeaderX. Moving HeaderX moves the whole table.
  double Edge(int number) const { return page.HeaderX + page.DrawWidth * (number ? 0.06 + 0.081 * (number - 1) : 0); }
  double Shown(int channel, int position) const {
    return UnitOf(test, channel).Shown(EngineControl->DataMatrixF(test, position, channel));
  }
  // Takes the maximum the engine holds for the channel, not the sample at the peak's position.
  double Peak(int channel) const {
    return UnitOf(test, channel).Shown(EngineControl->Info(test, channel, ch_max).toFloat());
  }
  double X(int position) const {
    if (mode == GM_MODE_TIME) return SecondsAt(test, position);
    return EngineControl->Xratio(test) * EngineControl->DataMatrixF(test, position, roller);
  }

  double StepSize() const {
    if (mode == GM_MODE_TIME) {
      const double seconds = SecondsAt(test, EngineControl->testsize(test));
      // Longer tests get coarser steps to limit the rows: 20 seconds in steps of 1 make about 20.
      return seconds > 26 ? 2 : seconds > 13 ? 1 : seconds > 10 ? 0.5 : seconds > 2.6 ? 0.2 : 0.1;
    }
    if (mode != GM_MODE_SPEED) return RpmStep();
    // The speed at the start is rounded to the nearest ten: 43 gives 40 and 47 gives 50.
    const double first = std::floor((X(ToLong(TestValue(test, TD_PreCount))) + 5) / 10) * 10;
    const double span = Tests.Number(test, column::MaxSpeed) - first;
    const int rows = (Config.landscape ? 28 : 60) * (Config.print_data_page == DataOnOwnPage ? 3 : 1);
    // Takes the finest step whose number of rows stays below the limit. For a span of 140 and 60
    // rows, 1 is too fine, but 140 / 2.5 = 56 fits, so the step is 2.5. Beyond the limit for 5 it
    // is 10 in any case.
    return span < rows ? 1 : span / 2.5 < rows ? 2.5 : span / 5 < rows ? 5 : 10;
  }

  std::vector<Row> Rows() const {
    std::vector<Row> rows;
    for (const StepRow& row : StepRows(
             test, StepSize(), [this](int at) { return X(at); }, mode == GM_MODE_TIME))
      rows.push_back({row});
    // Must be found before the peaks are appended, while the last row is still the last step.
    const bool falls = !rows.empty() && rows.back().x < rows.front().x;
    const auto addPeak = [&](int channel, RowKind kind) {
      // A peak gets a row of its own between the steps. It is left out if its channel's index is
      // not above 0 or if it lies before the start of the run.
      const int position = PeakPosition(test, channel);
      if (channel > 0 && position >= samplesBeforeStart)
        rows.push_back({{position, XAxisValueAt(test, position)}, kind});
    };
    addPeak(power, PowerPeak);
    addPeak(torque, TorquePeak);
    // A falling run is sorted by the negated value, so 4000 stays ahead of 3000. The sort is
    // stable: a peak at the same X as a step comes after it, and power before torque.
    std::ranges::stable_sort(rows, {}, [falls](const Row& row) { return falls ? -row.x : row.x; });
    return rows;
  }

  void PrintTableHeader() {
    const auto unit = [this](int channel) {
      return "\r(" + EngineControl->Info(test, channel, ch_unit).toString() + ')';
    };
    QStringList headings = {mode == GM_MODE_TIME    ? QString("T\r(s)")
                            : mode == GM_MODE_SPEED ? MeasurementUnits.SpeedUnitText
                                                    : LangText(texts::Rpm),
                            (powerKey == CH_ENGINE_HP || !IsOfVehicle(test) ? "EHP" : "WHP") + unit(power),
                            LangText(texts::TorqueHeading) + unit(torque)};
    // A column without a channel or time still gets an empty heading, so the number of cells does
    // not change.
    for (int extra = 0; extra < extras; ++extra) {
      const int key = additional[size_t(extra)];
      headings << (key > 0 && Channel(key) >= 0 ? ChannelLabelText(test, key) : ShowsTime(extra) ? "T" : "");
    }
    // Headings may take more than one line. The cells leave their lower edge in CellBottomY, and
    // the rows go on from there.
    page.CellBottomY = 0;
    sheet.fontBold = true;
    for (int i = 0; i < headings.size(); ++i) page.PrintTextCell(Edge(i), Edge(i + 1), headings[i], true);
    sheet.fontBold = false;
    sheet.currentY = page.CellBottomY;
    // The rule ends at 0.42 of the drawing width at most, short of the next block, which begins
    // 0.434 further right.
    page.Rule(page.HeaderX, std::min({Edge(5) + 900, page.HeaderX + 0.42 * page.DrawWidth, page.DrawWidth}));
    sheet.currentY += platform::twipsPerPixel;
  }

  // The first additional column falls back on the time when the test lacks its channel.
  bool ShowsTime(int extra) const {
    const int key = additional[size_t(extra)];
    // The second column shows the time only if that is what was chosen for it. In time mode
    // neither does, because the X column already holds it.
    return mode != GM_MODE_TIME && key > 0 && Channel(key) < 0 && (extra == 0 || key == timeKey);
  }

  QString XText(double x) const {
    if (mode != GM_MODE_SPEED) return NumberOrDash(x, mode == GM_MODE_TIME ? 2 : 0);
    return RecCtrl(CTRL_vehicle) != 0 ? NumberOrDash(x, 1) : PlainNumber(x);
  }

  void PrintTableRow(const Row& row) {
    // Colour and weight are set for each cell, so a peak's marking does not carry over to the next
    // one. The text ends at the given edge, which makes cell 1 fill the first column.
    const auto cell = [this](int number, const QString& text, bool isPeak) {
      sheet.foreColour = isPeak ? 0x0000FF : 0;
      sheet.fontBold = isPeak;
      page.WriteEndingAt(Edge(number), text);
    };
    const auto value = [&](int key, bool isPeak) {
      const int channel = Channel(key);
      if (channel < 0) return missingValue;
      const auto shown = [&](int position) {
        return EngineControl->HasValue(test, position, channel) ? Shown(channel, position) : missingNumber;
      };
      // The peak's own cell shows the channel's maximum, the same figure as in the summary. The
      // other cells of that row are read from the samples.
      return NumberOrDash(isPeak ? Peak(channel) : row.Read(shown), KeyDecimals(key));
    };
    // X is marked for either kind of peak, power and torque only for their own.
    cell(1, XText(row.x), row.kind != Step);
    cell(2, value(powerKey, row.kind == PowerPeak), row.kind == PowerPeak);
    cell(3, value(CH_TORQUE, row.kind == TorquePeak), row.kind == TorquePeak);
    for (int extra = 0; extra < extras; ++extra) {
      const int key = additional[size_t(extra)];
      const QString time = ShowsTime(extra) ? NumberOrDash(SecondsAt(test, row.position), 2) : QString();
      cell(4 + extra, key > 0 && Channel(key) >= 0 ? value(key, false) : time, false);
    }
    sheet.Print();
  }

  bool HasNextBlock() const {
    // With HeaderX at 0.1 of the drawing width, the next block would end at 0.1 + 0.384 + 0.434 =
    // 0.918 and fits. From there a third would end at 1.352 and does not.
    return Config.print_data_page >= DataOnOwnPage && Edge(5) + blockShift <= page.DrawWidth;
  }

  bool StartNextBlock() {
    if (!HasNextBlock()) {
      // The mark tells the reader that rows are left out, as Print stops at this point.
      page.WriteEndingAt(page.HeaderX + 0.0766 * page.DrawWidth, moreMark);
      return false;
    }
    // This moves the page's own HeaderX, so the summary later stands under the last block begun,
    // not under the first.
    page.HeaderX += blockShift;
    sheet.currentY = top;
    PrintTableHeader();
    return true;
  }

  void PrintSummary() {
    // As printed, so that the three powers add up.
    const auto peak = [this](int key, int decimals) -> std::optional<double> {
      if (Channel(key) < 0) return {};
      // Rounding comes before the subtraction. With no decimals, 120.6 and 100.4 print as 121 and
      // 100, so the loss must be 21; from the unrounded values it would be 20.
      return TextValue(FormatDecimals(Peak(Channel(key)), decimals));
    };
    const auto line = [this](int label, std::optional<double> value, int decimals, const QString& unit) {
      sheet.fontBold = true;
      page.WriteAt(page.HeaderX, LangText(label));
      sheet.fontBold = false;
      page.PrintAt(page.HeaderX + 0.128 * page.DrawWidth,
                   value ? NumberOrDash(*value, decimals) + ' ' + unit : missingValue);
    };
    const int decimals = KeyDecimals(powerKey);
    const std::optional<double> wheel = peak(CH_POWER, decimals);
    const std::optional<double> engine =
        EnginePowerKey(test) == CH_ENGINE_HP ? peak(CH_ENGINE_HP, decimals) : std::nullopt;
    const QString& unit = MeasurementUnits.PowerUnitText;
    sheet.Print();
    sheet.Print();
    line(IsOfVehicle(test) ? 550 : int(texts::Power), wheel, decimals, unit);
    // A loss is given only if both powers are known and the engine's is the greater. Otherwise the
    // line shows the mark for a missing value.
    line(170, wheel && engine && *engine > *wheel ? std::optional(*engine - *wheel) : std::nullopt, decimals, unit);
    line(171, engine, decimals, unit);
    line(20, peak(CH_TORQUE, KeyDecimals(CH_TORQUE)), KeyDecimals(CH_TORQUE), MeasurementUnits.TorqueUnitText);
  }

  ReportPage& page;
  platform::Sheet& sheet;
  const int test;
  // From here to `rows` the order counts, as members are initialised in the order of their
  // declaration. The channels need powerKey, and Rows() reads mode, roller, power and torque.
  const int mode = EngineControl->Mode(), powerKey = TablePowerKey(test);
  const int roller = Channel(CH_ROLLER_M), power = Channel(powerKey), torque = Channel(CH_TORQUE);
  const std::vector<int> additional = AdditionalColumns();
  static constexpr int extras = 2;  // of them; the page has no room for more
  const double blockShift = ToLong(0.434 * page.DrawWidth);
  const std::vector<Row> rows = Rows();
  double top = 0;
};

}  // namespace

bool IsTestInverted(int test) {
  // A ramp fell or it did not, whatever this bench is set up for.
  if (!Config.enable_inverted_tests && int(TestValue(test, TD_Test_Mode)) != TM_RAMP) return false;
  return EngineControl->Parts(test).course == engine::RunParts::Falls;
}

void PrintTestData(ReportPage& page, int test) {
  platform::Sheet& sheet = page.sheet;
  if (!page.DataOnPage || !HasTests()) return;
  // The caller's height is put back at the end, so what it prints next is placed as if this had
  // taken no room.
  const double entry = sheet.currentY;
  if (Config.print_data_page >= DataOnOwnPage) {
    page.HeaderX = ToLong(0.1 * page.PageWidth);
    sheet.currentY = 0.17 * page.DrawWidth;
  }
  if (test == allPrintableTests) {  // the selected one, unless it is not on the page
    const std::vector<int> shown = PrintableTests();
    test = std::ranges::count(shown, EngineControl->TestSelCUR()) ? EngineControl->TestSelCUR() : shown.front();
  }
  const bool hasNote = IsTestInverted(test) && Config.print_dyno_details;
  // Made after HeaderX has been settled, since LowestTop counts the blocks that fit from there.
  DataTable table(page, test);
  const double indent = page.HeaderX + ToLong(0.017 * page.DrawWidth);

  sheet.fontBold = true;
  page.WriteAt(page.HeaderX, LangText(texts::Test));
  sheet.fontBold = false;
  page.PrintWrapped(sheet.currentX, page.DrawWidth, Tests.Text(test, column::Name));
  sheet.Print();
  if (!Tests.Text(test, column::Comments).isEmpty()) {
    sheet.fontBold = true;
    page.PrintAt(page.HeaderX, LangText(texts::CommentsOfTest));
    sheet.fontBold = false;
    const int linesBetween = hasNote ? 5 : 3;  // the last two of the comments, the note, and an empty one after each
    // Above a small table they go on down to it, and some are printed above the largest.
    const double bottom = std::max({table.LowestTop() - linesBetween * sheet.TextHeight(), page.DrawHeight * 0.4,
                                    sheet.currentY + 4 * sheet.TextHeight()});
    page.PrintLines(page.CommentLines(test, page.DrawWidth - indent), indent, bottom);
    sheet.Print();
  }
  if (hasNote) {
    page.PrintAt(indent, "NOTE: this test is inverted");
    sheet.Print();
  }
  table.Print();
  sheet.currentY = entry;
}

}  // namespace app
