#pragma once

#include <QString>
#include <QVariant>
#include <cstdint>

namespace app {

double FrequencyOfTest(int test);  // samples per second

// The value on the chart's X axis at a sample of a test.
double SecondsAt(int test, int position);  // since its start
float XAxisValueAt(int test, int position);

// What a test keeps of a channel of its own (CH_ENUM). The live one tells it where the test lacks it: it may measure
// something else by now.
QVariant ChannelItem(int test, int key, int item);

// Name and unit, on two lines; empty when there is no such channel.
QString ChannelLabelText(int test, int key);

// The colour of a channel, or of the test when the chart colours by test. `colourIndex` counts tests from the oldest.
uint32_t ChannelColour(int colourIndex, int key);
uint32_t ChannelColourByIndex(int colourIndex, int channel);

// What a filter constant does, for reports.
QString FilterReportText(int filter);

}  // namespace app
