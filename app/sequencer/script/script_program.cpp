#include "app/sequencer/script/script_program.h"

#include <QRegularExpression>
#include <cmath>

#include "app/services/services.h"
#include "platform/text.h"
#include "shared/channel_keys.h"

namespace app {

ScriptProgram ReadScriptProgram(const QByteArray& file) {
  constexpr size_t mostLines = 32767;
  QList<QByteArray> lines = (file.startsWith("\xEF\xBB\xBF") ? file.mid(3) : file).split('\n');
  if (lines.last().isEmpty()) lines.removeLast();

  ScriptProgram program;
  for (QByteArray& bytes : lines) {
    if (program.Lines.size() == mostLines) {
      // Shown in part, it could be saved in part.
      return {{}, {}, QStringLiteral("Line %1: the script is too long").arg(mostLines + 1)};
    }
    if (bytes.endsWith('\r')) bytes.chop(1);
    for (char& byte : bytes) byte = char(byte & 0x7F);
    QString rest = QString::fromLatin1(bytes).replace('\t', ' ').replace("//", ";");
    const QString code = PopToken(rest, ';');
    program.Lines.push_back({code, rest.trimmed()});

    if (!code.contains(':')) continue;
    const int number = int(program.Lines.size());
    const QString label = code.section(':', 0, 0);
    const int first = program.Labels.value(label.toUpper());
    if (first == 0) {
      program.Labels.insert(label.toUpper(), number);
    } else if (program.error.isEmpty()) {
      program.error =
          QStringLiteral("Line %1: the label \"%3\" is in line %2 already").arg(number).arg(first).arg(label);
    }
  }
  return program;
}

ScriptStatement SplitStatement(const QString& code) {
  QString arguments = code;
  QString keyword = PopToken(arguments, code.contains('=') ? '=' : ' ').trimmed();
  if (arguments.trimmed().isEmpty()) {
    arguments = keyword;
    keyword = PopToken(arguments, ' ');
  }
  // Or "start:" would crank the engine.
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
    result = token.startsWith('$') ? variables.value(token.mid(1).toUpper()) : float(TextValue(token));
    rest = rest.trimmed();
    if (rest.isEmpty() || !operators.contains(rest[0])) break;
    terms.emplace_back(result, rest[0]);
    rest = rest.mid(1).trimmed();
  }
  constexpr float smallestDivisor = 0.001F;
  for (; !terms.empty(); terms.pop_back()) {
    const auto [value, sign] = terms.back();
    if (sign == '+') result = value + result;
    if (sign == '-') result = value - result;
    if (sign == '*') result = value * result;
    if (sign == '/') result = value / (std::abs(result) < smallestDivisor ? smallestDivisor : result);
  }
  return result;
}

bool ChannelCondition::Holds(float channel, float limit) const {
  return (comparison == "<" && channel < limit) || (comparison == ">" && channel > limit) ||
         (comparison == "=" && channel == limit);
}

ChannelCondition ReadChannelCondition(const QString& arguments) {
  QString rest = arguments.simplified();
  QString channel = PopToken(rest, ' ');
  ChannelCondition condition;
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

ProgramRow RowOfLine(const ScriptLine& line) {
  static const QRegularExpression sign("[=<>]");
  const QString code = line.code.trimmed();
  const qsizetype at = code.indexOf(sign);
  if (at < 0) return {code, {}, line.comment};
  return {code.left(at + 1), code.mid(at + 1).trimmed(), line.comment};
}

QByteArray WriteScriptProgram(std::vector<ProgramRow> rows, bool binary) {
  while (rows.size() > 1 && !rows.back().HasCode()) rows.pop_back();
  QByteArray file;
  for (const ProgramRow& row : rows) {
    const bool hasComment = !row.comment.trimmed().isEmpty();
    if (!row.HasCode() && !hasComment) continue;
    QByteArray line =
        platform::ToBytes(row.command + ' ' + row.value.trimmed() + (hasComment ? " ; " + row.comment : ""));
    for (char& byte : line) byte = char(binary ? byte | 0x80 : byte);
    file += line + "\r\n";
  }
  return file;
}

}  // namespace app
