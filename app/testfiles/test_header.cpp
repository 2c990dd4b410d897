/*
 * Writes the text that opens a test file and turns the compound values inside it into text and
 * back. BuildTestHeader walks the table of header lines and takes each value from the test list,
 * from the engine or from a function that writes whole lines. The Format functions join several
 * engine values or settings with ';' and '|', and their Parse partners cut them apart in the same
 * order, so both must change together. The IsSlipTable and IsLossesData checks store nothing and
 * belong before a Parse call.
 */
#include "app/testfiles/test_header.h"

#include <QRegularExpression>

#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testfiles/header_lines.h"
#include "app/testfiles/test_list.h"
#include "app/testfiles/test_numbers.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

// What a vehicle tells of itself may hold any character: a line break would end the value.
static QString ValueOf(const HeaderLine& line, int test) {
  // A line with a column finds its engine item through the table of test numbers; one with a
  // column below 0 names the item itself.
  const int item = line.column >= 0 ? ItemOf(line.column) : line.item;
  // Numbers come from the engine and not from the list, whose text may have fewer digits.
  if (line.written != Form::Text) return FormattedAs(line.written, TestValue(test, item));
  QString text = Tests.Text(test, line.column);
  for (QChar& c : text)
    if (c.unicode() < ' ') c = ' ';
  return text;
}

QString BuildTestHeader(int test) {
  const QString version = Tests.Text(test, column::ProgramVersion);
  QString header = "TORVANE-V" + SpacedNumber(float(TextValue(version))).trimmed() + " date " +
                   Tests.Text(test, column::ProgramDate) + " (" + version + ")\r\n";
  // Raised before the loop, so that lines formatted from the engine already see 4.1. The change
  // stays in the engine's test, and ExtensionFor answers ".qvx" for it from then on.
  if (TestValue(test, TD_Version) < 3) EngineControl->Test(test, TD_Version, 4.1);
  for (const HeaderLine& line : HeaderLines()) {
    // The comparison ignores spaces around the value, but a value that is written keeps them.
    if (line.usual && ValueOf(line, test).trimmed() == line.usual) continue;
    header += line.lines ? line.lines(test) : QString(line.key) + '=' + ValueOf(line, test) + "\r\n";
  }
  // Done last, on the joined text, so that a '#' from any value or line function is covered.
  return header.replace('#', QChar(0xFF));
}

// --- Texts within the header -----------------------------------------------------------------------------------------

QString FormatInertiaDetails() {
  // A speed limit is written as 0 while its automatic is off: with CTRL_AutomaticStart at 0 and
  // CTRL_auto_rpm_ini at 2000 the text says auto_start=0.
  const auto limit = [](int automatic, int limit) { return PlainNumber(RecCtrl(automatic) != 0 ? RecCtrl(limit) : 0); };
  return QString("steady_inertia_on=%1|steady_inertia=%2|auto_start=%3|auto_stop=%4|stop_mode=%5")
      .arg(Config.steady_inertia_on)
      .arg(Config.steady_inertia_rpm)
      .arg(limit(CTRL_AutomaticStart, CTRL_auto_rpm_ini), limit(CTRL_AutomaticStop, CTRL_auto_rpm_end),
           PlainNumber(RecCtrl(CTRL_stopmode)));
}

QString FormatRampDetails() {
  const auto value = [](int item) { return RecCtrl(item); };
  // These are the items behind auto_start and auto_stop above, but here they are written whether
  // or not the automatic is on.
  return "ramp_ini=" + PlainNumber(value(CTRL_auto_rpm_ini)) + "|ramp_end=" + PlainNumber(value(CTRL_auto_rpm_end)) +
         "|ramp_time=" + SpacedNumber(Config.RampTime) + "|ramp_rate=" + SpacedNumber(Config.RampRate) +
         "|do_not_hold_at_max_rpm=" + QString::number(Config.DoNotHoldAtMaxRpm) +
         "|ramp_transition_time=" + FormatDecimals(value(CTRL_ramp_transition_time), 1) +
         "|ramp_change_rpm=" + SpacedNumber(value(CTRL_ramp_change_rpm)) +
         "|ramp_change_slope=" + SpacedNumber(value(CTRL_ramp_change_slope));
}

QString FormatSlipTable(int test) {
  const auto number = [test](int item) { return PlainNumber(TestValue(test, item)); };
  return number(TD_Slip_min_power) + ';' + number(TD_Slip_min_value) + '|' + number(TD_Slip_max_power) + ';' +
         number(TD_Slip_max_value);
}

void ParseSlipTable(int test, QString text) {
  // From "10;0.5|200;1.2" this takes "10;0.5" and leaves "200;1.2", which the last two lines split
  // in turn.
  QString least = PopToken(text, '|');
  EngineControl->Test(test, TD_Slip_min_power, TextValue(PopToken(least, ';')));
  EngineControl->Test(test, TD_Slip_min_value, TextValue(least));
  EngineControl->Test(test, TD_Slip_max_power, TextValue(PopToken(text, ';')));
  EngineControl->Test(test, TD_Slip_max_value, TextValue(text));
}

QString FormatLossesData(int test) {
  return (TestValue(test, TD_RecalculateCoast) != 0 ? "" : "K") + SpacedNumber(TestValue(test, TD_Losses_A)) + ';' +
         SpacedNumber(TestValue(test, TD_Losses_B));
}

void ParseLossesData(int test, QString text) {
  const bool isKept = text.startsWith('K');
  // The mark has to go before the first number is read: "K1.5;0.02" gives 0 for
  // TD_RecalculateCoast, then 1.5 and 0.02.
  if (isKept) text.remove(0, 1);
  EngineControl->Test(test, TD_RecalculateCoast, isKept ? 0 : 1);
  EngineControl->Test(test, TD_Losses_A, TextValue(PopToken(text, ';')));
  EngineControl->Test(test, TD_Losses_B, TextValue(text));
}

static bool IsPair(const QString& text, const Plausible& second) {
  // The second part is everything after the first ';', so a surplus number is not silently dropped
  // before the check.
  return TypedNumber(text.section(';', 0, 0), {}) && TypedNumber(text.section(';', 1), second);
}

bool IsSlipTable(const QString& text) {
  constexpr Plausible slip{0, 1.5};
  return IsPair(text.section('|', 0, 0), slip) && IsPair(text.section('|', 1), slip);
}

bool IsLossesData(const QString& text) {
  return IsPair(text.startsWith('K') ? text.mid(1) : text, {});
}

bool TellsLosses(QString text) {
  // An A of -100 or less counts as no result, and so do two zeros: "-100;0" and "0;0" tell
  // nothing, "K0;0.02" does.
  constexpr double noFit = -100;
  text.remove('K');
  const double a = TextValue(PopToken(text, ';')), b = TextValue(text);
  return a > noFit && (a != 0 || b != 0);
}

void KeepLossesData(const QString& text) {
  if (!Config.KeepLastCoastingData && TellsLosses(text)) Config.LastCoastingData = text;
}

std::array<float, 16>& FormulaConstants(int test) {
  // The reference leads into the engine's own test: writing through it changes that test, and it
  // must not outlive it. The number has to be that of a loaded test.
  return EngineControl->Core().Test(test)->header.constants;
}

bool& CountsShortHolds(int test) {
  return EngineControl->Core().Test(test)->header.countsShortHolds;
}

bool& IsOfSequence(int test) {
  return EngineControl->Core().Test(test)->header.isOfSequence;
}

QString FormatConstants(int test) {
  QStringList texts;
  for (const float constant : FormulaConstants(test)) texts += PlainNumber(constant, 9);
  return texts.join(';');
}

void ParseConstants(int test, QString text) {
  // Runs over all 16 constants and not over the tokens, so a short text sets the remaining ones
  // too.
  for (float& constant : FormulaConstants(test)) constant = float(TextValue(PopToken(text, ';')));
}

constexpr int lossesPoints = 20;

QString FormatStaticLosses(int test) {
  // Gives two whole lines with their keys, where the other Format functions give a bare value.
  QString text = "static_losses_info=";
  for (int i = 0; i < lossesPoints; ++i) {
    text += SpacedNumber(EngineControl->LossesRpmArray(test, i)) + '|' +
            SpacedNumber(EngineControl->LossesValueArray(test, i)) + '|';
  }
  return text + "\r\nstatic_losses_enabled=" + PlainNumber(TestValue(test, TD_Static_Loss_Enabled)) + "\r\n";
}

void ParseStaticLosses(int test, QString text) {
  // Stops where the text ends; the points after that keep what they had.
  for (int i = 0; i < lossesPoints && !text.isEmpty(); ++i) {
    EngineControl->LossesRpmArray(test, i, float(TextValue(PopToken(text, '|'))));
    EngineControl->LossesValueArray(test, i, float(TextValue(PopToken(text, '|'))));
  }
}

QString EncodeCommentText(QString text) {
  // The pair "\r\n" has to be replaced first, else one line break would become "||".
  return text.replace("\r\n", "|").replace('\n', '|').replace('\r', '|').replace('#', "[]");
}

QString DecodeCommentText(QString text) {
  // Each break comes back as "\r\n", whichever kind it was before.
  return text.replace('|', "\r\n").replace("[]", "#");
}

QString WithoutStepResults(const QString& comment) {
  // Works on the encoded text, where '|' ends a line. It matches the title with its dashes, and
  // each line of target and actual speed up to the next '|' or the end.
  static const QRegularExpression results(
      R"((Automatic|Manual) Step Test\|-+\||\s*Target: \d+ RPM\s+Actual: [^|]*(\||$))");
  QString own = comment;
  own.remove(results);
  // "note|Manual Step Test|---|" becomes "note|" and then "note". A comment without results keeps
  // a '|' at its end.
  if (own != comment && own.endsWith('|')) own.chop(1);  // they begin on a new line
  return own;
}

}  // namespace app
