#pragma once

#include <QString>
#include <array>

// The text at the start of a test file, and the texts that travel in it.
namespace app {

QString BuildTestHeader(int test);

QString FormatInertiaDetails();  // of the next run
QString FormatRampDetails();

QString FormatSlipTable(int test);  // "power;slip|power;slip"
void ParseSlipTable(int test, QString text);
QString FormatLossesData(int test);  // "A;B", after a "K" when the losses are kept
void ParseLossesData(int test, QString text);
bool IsSlipTable(const QString& text);  // with all its numbers
bool IsLossesData(const QString& text);
bool TellsLosses(QString text);  // not that of a test without a coast-down
// For runs that will use the last coasting data. What tells nothing changes nothing, nor does any while they use it.
void KeepLossesData(const QString& text);
std::array<float, 16>& FormulaConstants(int test);  // K0 to K15
QString FormatConstants(int test);                  // "K0;K1;..."
bool& CountsShortHolds(int test);                   // of a steady test, beside longer ones
bool& IsOfSequence(int test);                       // recorded by a script or a profile
void ParseConstants(int test, QString text);
QString FormatStaticLosses(int test);
void ParseStaticLosses(int test, QString text);

// Comments are stored in one line, with "|" for a new line and "[]" for "#".
QString EncodeCommentText(QString text);
QString DecodeCommentText(QString text);
QString WithoutStepResults(const QString& comment);  // what the operator has written

}  // namespace app
