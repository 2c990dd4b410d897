#pragma once

#include <array>

#include "app/services/services.h"

// The two weather stations. Station 0 gives the air for the correction; station 1 is only recorded.
namespace app {

constexpr int weatherStationCount = 2;

struct WeatherSettings {
  struct Station {
    int port = 0;     // 0 for none
    Weather offsets;  // added to every reading
  };
  std::array<Station, weatherStationCount> stations;
  int use_intake_temp = 0;  // key of the channel that measures the intake air; 0 for none
  QString com_filter;       // part of the name of the ports that are offered
  int show_simulation = 0;
};
extern WeatherSettings WeatherSetup;

struct StationReadings {
  int port = 0;
  bool connected = false;
  Weather weather;  // the last good reading; its pressure is 0 until there is one
  QString id;
  bool IsValid() const { return connected && weather.pressure != 0; }
};
StationReadings WeatherReadings(int station);

void LoadWeatherSettings();  // opens the stations that have a port
void SaveWeatherSettings();

bool OpenWeatherStation(int station, int port);  // anew, also when it is connected; answers whether it is now
void CloseWeatherStation(int station);           // it keeps its port number
void ChooseWeatherPort(int station, int port);   // opens it there, or closes it for 0, and saves the choice
int GetWeatherStationStatus(int station);        // not 0 while it is connected
void SendWeatherOffsets(int station);

void ReadWeatherStation(int station);
void PollWeatherStation(int station);   // twice a second
void UpdateWeatherStatus(int station);  // in the main window and the set-up window; only station 0 is shown

float TemperatureToCelsius(float shown);  // from the operator's unit

// The channels of both stations are there while station 0 is connected: the live ones below 0, else those of a test.
void RegisterWeatherChannels(int test);

}  // namespace app
