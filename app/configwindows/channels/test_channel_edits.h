#pragma once

#include <QString>

// Changes of the channels of a stored test. Each marks the test as edited.
namespace app {

struct ChannelDefinition {
  QString name, unit, formula;
  int decimals = 0;
  float maxValue = 0;
  bool isCalculated = false;
};

// As the test has it, or else the live table.
ChannelDefinition DefinitionOfChannel(int test, int key);
void ApplyChannelDefinition(int test, int key, const ChannelDefinition& definition);  // adds one that the test lacks
void RemoveTestChannel(int test, int key);
bool ChangeTestChannelKey(int test, int key, int newKey);  // false when that one is taken
// Replaces the samples by what the formula gives. False, with nothing changed, when that is not always a number.
bool RewriteTestChannel(int test, int key, const QString& formula);

}  // namespace app
