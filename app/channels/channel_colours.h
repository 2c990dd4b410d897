#pragma once

#include <QString>
#include <array>
#include <cstdint>

namespace app {

// Colours are 0x00BBGGRR.
extern uint32_t GridColour;                  // of the charts
extern uint32_t HighlightColour;             // of the gauges
extern std::array<uint32_t, 8> UserColours;  // of the gauges' user style, by ID_COLOR_ENUM

void LoadChannelColours();  // of channels, tests and chart, into the engine
void SaveChannelColours();  // of all channels, and shows them in the open windows
void SetChannelColour(int key, uint32_t colour);
void SetTestColour(int test, uint32_t colour);  // stored test 0 to 7
void DeleteChannelColours();                    // the next load gives new ones
void LoadUserColours();

// As colours are stored: "FF" becomes "0000FF".
void PadToSixDigits(QString& text);

}  // namespace app
