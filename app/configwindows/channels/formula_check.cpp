#include "app/configwindows/channels/formula_check.h"

#include <QRegularExpression>
#include <vector>

namespace app {

// What the engine has room for.
constexpr int mostFormulaTokens = 100, mostFormulaNumbers = 32;

// Of a number or a name; empty when it is sound.
static QString OperandFault(const QString& token, const std::function<bool(int)>& hasChannel) {
  static const QRegularExpression number("^(\\d+\\.?\\d*|\\.\\d+)$"), channel("^[Cc]([0-9A-F]{2}|.)$"),
      constant("^[Kk][0-9J-O]$"), twoDigits("^[Kk]1[0-5]$"), variable("^[IJtDERTWFAVSw][A-Za-z]*$");
  if (number.match(token).hasMatch() || variable.match(token).hasMatch()) return {};
  if (channel.match(token).hasMatch()) {
    const int key = token.size() == 2 ? token[1].unicode() : token.mid(1).toInt(nullptr, 16);
    return hasChannel(key) ? QString() : "there is no channel " + token + '.';
  }
  if (channel.match(token.toUpper()).hasMatch()) return "a channel is written in capitals: " + token.toUpper() + '.';
  if (constant.match(token).hasMatch()) return {};
  if (twoDigits.match(token).hasMatch()) {
    return "constant " + token.mid(1) + " is written K" + QChar('J' + token[2].digitValue()) + '.';
  }
  return '\'' + token + "' is no number, channel, constant or variable. A channel is C and its number, such as C4C.";
}

std::optional<FormulaFault> CheckFormula(const QString& formula, const std::function<bool(int)>& hasChannel) {
  // As the engine parts them: a number, a name, or any other character.
  static const QRegularExpression tokens(R"([0-9.]+|[A-\]_-\x7F][0-9.A-\]_-\x7F]*|\S)"), function("^[dsliam][a-z]*$");
  enum { Start, Operator, Operand } last = Start;
  std::vector<int> open;
  int count = 0, numbers = 0;
  for (auto found = tokens.globalMatch(formula); found.hasNext();) {
    const QRegularExpressionMatch match = found.next();
    const QString token = match.captured();
    const auto fault = [&match](const QString& reason) { return FormulaFault{int(match.capturedStart()), reason}; };
    if (token[0].isDigit() || token[0] == '.') ++numbers;
    if (++count > mostFormulaTokens || numbers > mostFormulaNumbers)
      return fault("the formula is too long from here on.");

    if (token == ")") {
      if (open.empty()) return fault("this parenthesis was never opened.");
      if (last != Operand) return fault("a value is missing.");
      open.pop_back();
    } else if (QString("+-*/%^<>?:").contains(token[0]) || function.match(token).hasMatch()) {
      if (last == Operator) return fault("two operators follow each other. Put the second one in parentheses.");
      if (last == Start && !QString("+-dslia").contains(token[0])) return fault("a value is missing.");
      last = Operator;
    } else if (token == "(") {
      if (last == Operand) return fault("an operator is missing.");
      open.push_back(int(match.capturedStart()));
      last = Start;
    } else {
      if (const QString reason = OperandFault(token, hasChannel); !reason.isEmpty()) return fault(reason);
      if (last == Operand) return fault("an operator is missing.");
      last = Operand;
    }
  }
  if (last == Operator) return FormulaFault{int(formula.size()), "a value is missing."};
  if (!open.empty()) return FormulaFault{open.back(), "this parenthesis is never closed."};
  return {};
}

}  // namespace app
