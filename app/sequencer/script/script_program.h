#pragma once

#include <QHash>
#include <QString>
#include <optional>
#include <vector>

// The text of a sequence script: its lines, labels, statements and expressions.
namespace app {

struct ScriptLine {
  QString code;  // untrimmed: an indented line without "=" does nothing
  QString comment;
  QByteArray source;  // as it stands in the file
};

struct ScriptProgram {
  std::vector<ScriptLine> Lines;
  QHash<QString, int> Labels;  // in capitals; the first line is 1
  QString error;               // why the script cannot run; its lines can still be shown and mended
};
ScriptProgram ReadScriptProgram(const QByteArray& file);  // plain, or the binary copy

struct ScriptStatement {
  QString keyword;  // in capitals; empty for a label
  QString arguments;
};
ScriptStatement SplitStatement(const QString& code);

// "RELAY (7) = ON", "REL7 1": the number belongs to the name, with or without "=".
struct RelayStatement {
  int relay = 0;
  QString state;  // on for "ON" or an expression that is 1, else off
};
bool IsRelayKeyword(const QString& keyword);                            // "REL", with whatever follows it
std::optional<RelayStatement> ReadRelayStatement(const QString& code);  // nothing when it names no relay from 0 to 7

bool IsStarterKeyword(const QString& keyword);  // "START", with whatever follows it but "_"

// Operators have no precedence and group from the right: stored scripts rely on it.
using ScriptVariables = QHash<QString, float>;  // in capitals, without "$"
float EvaluateExpression(const QString& text, const ScriptVariables& variables);

// "31 > 3000": a channel key in hexadecimal, a comparison, and what it is compared with.
struct ChannelCondition {
  int key = 0;
  QString comparison, value;
  bool CanBeRead() const;
  bool Holds(float channel, float limit) const;  // never with a channel that is missing
};
ChannelCondition ReadChannelCondition(const QString& arguments);
std::optional<ChannelCondition> ConditionOfLine(const QString& code);  // nothing for a line that has none

bool NeedsKnownRatio(const ScriptProgram& program);      // for an engine speed that the brake holds or a line waits for
bool CranksByEngineSpeed(const ScriptProgram& program);  // until it is high enough

// A line as the editor has it.
struct ProgramRow {
  QString command, value, comment;
  QByteArray source;  // the line that the row was read from, empty for a new one
  bool IsBlank() const;
};
ProgramRow RowOfLine(const ScriptLine& line);

// Rows that were not changed are written as they were read, and blank ones stay: GOTO goes by the line's number.
QByteArray WriteScriptProgram(std::vector<ProgramRow> rows, bool binary);

}  // namespace app
