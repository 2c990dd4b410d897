#pragma once

#include <QByteArray>
#include <QString>
#include <QVariant>

namespace app {

// What a test file says of the test's channels: one line "channel_info=..." for each.
QString BuildChannelInfoHeader(int test);
// Takes in what stands behind the "=", blanks included. A channel that the bench does not know becomes a hidden one.
int ParseChannelInfoEntry(int test, QString value);  // answers the size that it names, 0 for none

QByteArray GetTestChannelString(int test);  // the keys of its channels, one byte each

// Gives the test's channel the attributes of the live one of that key. Answers its index, -1 when the test lacks it.
int CopyChannelToTest(int test, int key);

// The filtered sample in display units, as a number or with the channel's decimals as text; empty when there is none.
QVariant ScaledChannelValue(int test, int key, int position, bool formatted);

int EnginePowerKey(int test);  // the channel of the power at the engine: that at the wheels where nothing else is known

// From a coast-down, or from losses of the vehicle that the operator has entered. Else only that at the wheels is.
bool IsEnginePowerKnown(int test);

// The maximum of a channel and where on the X axis (GRAPH_MODE) it stands: "85.3 (92.1) / 6500".
QString FormatChannelValueText(int test, int mode, int channel, float x);

void SetTestRollersArray(int test);    // the rollers that its unit had
void AddStaticLossesToTest(int test);  // of the dyno profile, when they are on

}  // namespace app
