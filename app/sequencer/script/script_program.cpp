/*
 * Turns the bytes of a script file into lines, labels and an error text, and the editor's rows
 * back into bytes. ReadScriptProgram decodes each line, cuts off its comment, checks it with
 * FaultOfLine and notes its label, and it reads on after a fault so that the lines can still be
 * shown. Statements, relay orders and conditions are not stored: their functions work from the
 * line's code each time.
 */
#include "app/sequencer/script/script_program.h"

#include <QRegularExpression>
#include <algorithm>
#include <cmath>
#include <tuple>

#include "app/services/services.h"
#include "platform/text.h"
#include "shared/channel_keys.h"

namespace app {

// A line of the binary copy has bit 7 set in every character; in a plain one that is a letter of a comment.
static QByteArray PlainLine(QByteArray line) {
  if (std::ranges::any_of(line, [](char byte) { return !(byte & 0x80); })) return line;
  for (char& byte : line) byte = char(byte & 0x7F);
  return line;
}

static ScriptLine ReadScriptLine(const QByteArray& source) {
  // Both comment signs become ";" before the split, so "MODE S // hold" has the comment "hold".
  // The source passed on has already lost its bit 7.
  QString rest = platform::FromBytes(source).replace('\t', ' ').replace("//", ";");
  const QString code = PopToken(rest, ';');
  return {code, rest.trimmed(), source};
}

// A condition that can never hold would wait, or crank the engine, for ever, and a guess would switch the wrong relay.
static QString FaultOfLine(const QString& code) {
  const ScriptStatement line = SplitStatement(code);
  const auto condition = ConditionOfLine(code);
  QString fault;
  if (condition && !condition->CanBeRead()) fault = "has no condition such as \"31 > 800\", with blanks";
  if (IsRelayKeyword(line.keyword) && !ReadRelayStatement(code))
    fault = "names no relay from 0 to 7, as \"RELAY (7) = ON\" does";
  return fault.isEmpty() ? fault : QStringLiteral("\"%1\" ").arg(code.trimmed()) + fault;
}

ScriptProgram ReadScriptProgram(const QByteArray& file) {
  constexpr size_t mostLines = 32767;
  QList<QByteArray> lines = (file.startsWith("\xEF\xBB\xBF") ? file.mid(3) : file).split('\n');
  if (lines.last().isEmpty()) lines.removeLast();

  ScriptProgram program;
  for (QByteArray& bytes : lines) {
    if (program.Lines.size() == mostLines) {
      // No part of a script is shown: saving that would cut off the rest.
      return {{}, {}, QStringLiteral("Line %1: the script is too long").arg(mostLines + 1)};
    }
    // The line break is plain in the binary copy too: a "\r" left here would make PlainLine take
    // the whole line for a plain one and keep its bit 7.
    if (bytes.endsWith('\r')) bytes.chop(1);
    const QString& code = program.Lines.emplace_back(ReadScriptLine(PlainLine(bytes))).code;

    const int number = int(program.Lines.size());
    const QString fault = FaultOfLine(code);
    if (program.error.isEmpty() && !fault.isEmpty()) program.error = QStringLiteral("Line %1: ").arg(number) + fault;

    if (!code.contains(':')) continue;
    const QString label = code.section(':', 0, 0);
    // Lines count from 1, so the 0 that QHash gives for an unknown label means a new one. Of two
    // equal labels the first keeps its line.
    const int first = program.Labels.value(label.toUpper());
    if (first == 0) {
      program.Labels.insert(label.toUpper(), number);
    } else if (program.error.isEmpty()) {
      // The label is filled in last, for a "%1" in its name would otherwise be taken for a place
      // to fill.
      program.error =
          QStringLiteral("Line %1: the label \"%3\" is in line %2 already").arg(number).arg(first).arg(label);
    }
  }
  return program;
}

// With a "=" the keyword is all that stands before the first one: "RELAY (7) = ON" gives "RELAY
// (7)" and "ON". Without it, the first blank ends the keyword.
ScriptStatement SplitStatement(const QString& code) {
  QString arguments = code;
  QString keyword = PopToken(arguments, code.contains('=') ? '=' : ' ').trimmed();
  // Nothing follows the separator in "WAIT 5 =", so the supposed keyword is split again at its
  // blank, into "WAIT" and "5".
  if (arguments.trimmed().isEmpty()) {
    arguments = keyword;
    keyword = PopToken(arguments, ' ');
  }
  // A label is no command: "start:" would crank the engine.
  if (keyword.contains(':') || (!code.contains('=') && code.trimmed().endsWith(':'))) return {};
  return {keyword.toUpper(), arguments.trimmed()};
}

float EvaluateExpression(const QString& text, const ScriptVariables& variables) {
  static const QString operators = "+-*/";
  QString rest = text;
  for (const QChar sign : operators) rest.replace(sign, QStringLiteral(" %1 ").arg(sign));

  std::vector<std::pair<float, QChar>> terms;  // each with the operator after it
  float result = 0;
  for (bool isFirst = true;; isFirst = false) {
    // A sign has an empty token before it.
    const bool isSigned = !isFirst && !rest.isEmpty() && operators.contains(rest[0]);
    const QString token = isSigned ? QString() : PopToken(rest, ' ');
    // A variable that was never set counts as 0.
    result = token.startsWith('$') ? variables.value(token.mid(1).toUpper()) : float(ParseDecimal(token));
    rest = rest.trimmed();
    // The first token without an operator behind it ends the expression, and further text is
    // ignored: "5 6" is 5.
    if (rest.isEmpty() || !operators.contains(rest[0])) break;
    terms.emplace_back(result, rest[0]);
    rest = rest.mid(1).trimmed();
  }
  constexpr float smallestDivisor = 0.001F;
  // Worked off from the back: "2*3+4" leaves 4 as the result and gives 3 + 4 = 7, then 2 * 7 = 14.
  // Likewise "10-2-3" is 10 - (2 - 3) = 11.
  for (; !terms.empty(); terms.pop_back()) {
    const auto [value, sign] = terms.back();
    if (sign == '+') result = value + result;
    if (sign == '-') result = value - result;
    if (sign == '*') result = value * result;
    // A divisor closer to 0 than 0.001, even a negative one, is replaced by 0.001: "6/0" gives
    // about 6000 and not infinity.
    if (sign == '/') result = value / (std::abs(result) < smallestDivisor ? smallestDivisor : result);
  }
  return result;
}

bool IsRelayKeyword(const QString& keyword) {
  return keyword.startsWith("REL");
}

std::optional<RelayStatement> ReadRelayStatement(const QString& code) {
  // The name goes up to the "=". Without one, it ends with the word or the bracket that holds the number.
  static const QRegularExpression order("^\\s*REL[^\\d=]*0*([0-7])(?!\\d)(?:[^=]*=|[^\\s=]*\\s*[)\\]]?)(.*)$",
                                        QRegularExpression::CaseInsensitiveOption);
  // The name cannot run past a "=", so the 7 in "RELAY = 7" is not taken for the relay. Leading
  // zeros are skipped and no further digit may follow: "REL 07 1" is relay 7, "REL 12" matches
  // nothing.
  const auto match = order.match(code);
  if (!match.hasMatch()) return {};
  return RelayStatement{match.captured(1).toInt(), match.captured(2).trimmed()};
}

bool IsStarterKeyword(const QString& keyword) {
  return keyword.startsWith("START") && !keyword.startsWith("START_");
}

bool ChannelCondition::CanBeRead() const {
  // The length counts because contains() would also accept an empty string and ">=", for which
  // Holds is never true.
  return key != 0 && comparison.size() == 1 && QStringLiteral("<>=").contains(comparison);
}

bool ChannelCondition::Holds(float channel, float limit) const {
  return (comparison == "<" && channel < limit) || (comparison == ">" && channel > limit) ||
         (comparison == "=" && channel == limit);
}

ChannelCondition ReadChannelCondition(const QString& arguments) {
  QString rest = arguments.simplified();
  QString channel = PopToken(rest, ' ');
  ChannelCondition condition;
  // The sign may stick to the channel, as in "31> 800", but not to the value: "31 >800" has the
  // comparison ">800", which CanBeRead refuses.
  if (!channel.isEmpty() && QStringLiteral("<>=").contains(channel.back())) {
    condition.comparison = channel.back();
    channel.chop(1);
  } else {
    condition.comparison = PopToken(rest, ' ');
  }
  if (channel.startsWith("0x", Qt::CaseInsensitive)) channel.remove(0, 2);
  condition.key = channel == "@" ? shared::CH_ODOMETER_M : HexToLong(channel);
  condition.value = rest;
  return condition;
}

std::optional<ChannelCondition> ConditionOfLine(const QString& code) {
  const auto [keyword, arguments] = SplitStatement(code);
  const QString word = keyword.section(' ', 0, 0);  // in "WAIT_CH 31 = 800" the keyword goes up to the "="
  // A starter line counts even without arguments, so that FaultOfLine refuses one that has no
  // condition.
  if (word != "WAIT_CH" && word != "SKIP_IF" && !IsStarterKeyword(keyword)) return {};
  return ReadChannelCondition(arguments);
}

bool NeedsKnownRatio(const ScriptProgram& program) {
  for (const ScriptLine& line : program.Lines) {
    const auto [keyword, arguments] = SplitStatement(line.code);
    // Lines are taken in the order of the file, whatever the jumps: a RATIO line settles the
    // matter only if no line before it needed the ratio.
    if (keyword == "RATIO") return false;
    const bool holdsSpeed = keyword == "MODE" && QStringLiteral("SR").contains(arguments.left(1).toUpper());
    const auto condition = ConditionOfLine(line.code);
    if (holdsSpeed || (condition && condition->key == shared::CH_CALC_RPM)) return true;
  }
  return false;
}

bool CranksByEngineSpeed(const ScriptProgram& program) {
  return std::ranges::any_of(program.Lines, [](const ScriptLine& line) {
    const auto condition = ConditionOfLine(line.code);
    return condition && condition->key == shared::CH_ENGINE && IsStarterKeyword(SplitStatement(line.code).keyword);
  });
}

// Blanks before a command stay: they can make a line do nothing.
ProgramRow RowOfLine(const ScriptLine& line) {
  static const QRegularExpression sign("[=<>]"), blanksBehind("\\s+$");
  const qsizetype at = line.code.indexOf(sign);
  if (at < 0) return {QString(line.code).remove(blanksBehind), {}, line.comment, line.source};
  return {line.code.left(at + 1), line.code.mid(at + 1).trimmed(), line.comment, line.source};
}

bool ProgramRow::IsBlank() const {
  return (command + value + comment).trimmed().isEmpty();
}

static QByteArray LineOfRow(const ProgramRow& row) {
  // The source is read again to see what the row was before editing. If nothing differs, its bytes
  // keep their tabs and comment sign, which a rewritten line loses.
  const ProgramRow before = RowOfLine(ReadScriptLine(row.source));
  if (std::tie(row.command, row.value, row.comment) == std::tie(before.command, before.value, before.comment))
    return row.source;
  if (row.IsBlank()) return {};
  const QString comment = row.comment.trimmed().isEmpty() ? QString() : " ; " + row.comment;
  return platform::ToBytes(row.command + ' ' + row.value.trimmed() + comment);
}

QByteArray WriteScriptProgram(std::vector<ProgramRow> rows, bool binary) {
  while (!rows.empty() && rows.back().IsBlank()) rows.pop_back();
  QByteArray file;
  for (const ProgramRow& row : rows) {
    QByteArray line = LineOfRow(row);
    // Only the text gets bit 7, not the line break added below: the reader splits at "\n" and
    // takes off "\r" before it decodes.
    for (char& byte : line) byte = char(binary ? byte | 0x80 : byte);
    file += line + "\r\n";
  }
  return file;
}

}  // namespace app
