#include "app/corrections/frm_weather_station.h"

#include "app/config/config.h"

namespace app {

using namespace platform;

constexpr int ticksPerPort = 7, ticksOfResult = 13;

frmWeatherStation::frmWeatherStation()
    : ProgramWindow("frmWeatherStation", "Weather Station", 303, Translated | EscCloses, Border::Fixed) {
  Content(Column{
      Row{StationColumn(0), StationColumn(1)},
      ButtonRow{Button("cmdAceptar", "&Ok", 79, Confirms, [this] { close(); })},
  });
}

Layout frmWeatherStation::StationColumn(int s) {
  Station& c = stations.at(s);
  const auto offset = [this, s](const char* name) {
    return Text(At(name, s), Chars{8}, RightAligned, [this, s] { ApplyOffsets(s); });
  };
  const auto reading = [s](const char* name) {
    QLineEdit* box = Text(At(name, s), Chars{8}, RightAligned, ReadOnly);
    box->setPlaceholderText(NumberOrDash(missingNumber, 0));
    box->setFocusPolicy(Qt::NoFocus);
    return box;
  };
  const auto unit = [](const QString& text) { return Caption(text, "*"); };
  c.cmbCOM = Combo(At("cmbCOM", s), Chars{24}, [this, s] {
    if (cargando) return;
    StopSearch(s);
    ApplyPort(s);
  });
  c.cmdSearch = IconButton(At("cmdSearch", s), "search", Tip{"Search COM"},
                           [this, s] { stations.at(s).searching ? StopSearch(s) : StartSearch(s); });
  c.cmdSearch->setCheckable(true);
  c.lblSearching = Label(At("lblSearching", s), " ", "*");
  return Column{
      Frame(At("fraCOM", s), s == 0 ? "WS1 (MAIN)" : "WS2 (optional, only logging)", "*",
            Column{Row{c.cmbCOM, c.cmdSearch}, c.lblSearching}),
      Frame(
          At("fraCorrection", s), "Correction (add or subs)", 548,
          Fields{{Caption("Temperature", 66), c.txtTempComp = offset("txtTempComp"), unit(Units().TemperatureUnitText)},
                 {Caption("Humidity", 10), c.txtHumedadComp = offset("txtHumedadComp"), "%"},
                 {Caption("Pressure", 67), c.txtPresionComp = offset("txtPresionComp"), "mbar"}}),
      Frame(
          At("fraData", s), "Current Data", 651,
          Fields{
              {Caption("Temperature", 66), c.txtTemp = reading("txtTemp"), unit(MeasurementUnits.TemperatureUnitText)},
              {Caption("Humidity", 10), c.txtHumedad = reading("txtHumedad"), "%"},
              {Caption("Pressure", 67), c.txtPresion = reading("txtPresion"), unit(MeasurementUnits.PressureUnitText)},
              {"ID", c.txtID = reading("txtID")}}),
  };
}

void frmWeatherStation::Load() {
  for (int s = 0; s < weatherStationCount; ++s) {
    {
      const Loading loading(this);
      const Weather& offsets = WeatherSetup.stations.at(s).offsets;
      stations.at(s).txtTempComp->setText(PlainNumber(offsets.temperature));
      stations.at(s).txtHumedadComp->setText(PlainNumber(offsets.humidity));
      stations.at(s).txtPresionComp->setText(PlainNumber(offsets.pressure));
    }
    FillPorts(s);
  }
  LockWhileRecording();
  tmrRecording.start();
  tmrBuscar.start();
}

void frmWeatherStation::LockWhileRecording() {
  for (int s = 0; s < weatherStationCount; ++s) {
    for (const char* frame : {"fraCOM", "fraCorrection"}) Find(frame, s)->setEnabled(!IsRecording());
  }
}

void frmWeatherStation::FillPorts(int s) {
  {
    const Loading loading(this);
    stations.at(s).cmbCOM->clear();
    // The names of ports have no folder before them here.
    FillPortCombo(stations.at(s).cmbCOM, WeatherSetup.com_filter.section('\\', -1), WeatherSetup.stations.at(s).port,
                  WeatherSetup.show_simulation != 0, true, false);
  }
  IsRecording() ? ShowWeatherValues(s) : ApplyPort(s);  // which opens the station anew
}

void frmWeatherStation::ApplyPort(int s) {
  ChooseWeatherPort(s, PortNameToNumber(stations.at(s).cmbCOM->currentText()));
  ShowWeatherValues(s);
}

void frmWeatherStation::ApplyOffsets(int s) {
  if (cargando) return;
  const Station& c = stations.at(s);
  const auto typed = [](const QLineEdit* box) { return float(std::clamp(ParseDecimal(box->text()), -9999.0, 9999.0)); };
  WeatherSetup.stations.at(s).offsets = {typed(c.txtTempComp), typed(c.txtPresionComp), typed(c.txtHumedadComp)};
  SendWeatherOffsets(s);
}

void frmWeatherStation::ShowWeatherValues(int s) {
  const Station& c = stations.at(s);
  const StationReadings now = WeatherReadings(s);
  const int colour = now.port == 0 ? colours::paleWaiting : now.IsValid() ? colours::paleReady : colours::paleWarning;
  const std::pair<QLineEdit*, QString> boxes[] = {{c.txtTemp, FormatTemperature(now.weather.temperature)},
                                                  {c.txtHumedad, FormatDecimals(now.weather.humidity, 1)},
                                                  {c.txtPresion, FormatPressure(now.weather.pressure)},
                                                  {c.txtID, now.id}};
  for (const auto& [box, text] : boxes) {
    box->setText(now.IsValid() ? text : QString());
    BackColour(box, colour);
  }
}

// --- Search ----------------------------------------------------------------------------------------------------------

void frmWeatherStation::Say(int s, const QString& text, int colour) {
  stations.at(s).lblSearching->setText(text);
  ForeColour(stations.at(s).lblSearching, colour);
  stations.at(s).ticks = 0;
}

void frmWeatherStation::StartSearch(int s) {
  Station& c = stations.at(s);
  Say(s, LangText(texts::Searching));
  FillPorts(s);
  if (c.cmbCOM->count() < 2) return StopSearch(s);
  c.searching = true;
  const Loading loading(this);
  c.cmbCOM->setCurrentIndex(0);
  TryNextPort(s);
}

void frmWeatherStation::StopSearch(int s) {
  stations.at(s).searching = false;
  stations.at(s).cmdSearch->setChecked(false);
}

void frmWeatherStation::TryNextPort(int s) {
  QComboBox* ports = stations.at(s).cmbCOM;
  const int next = (ports->currentIndex() + 1) % ports->count();
  const Loading loading(this);
  ports->setCurrentIndex(next);
  ApplyPort(s);
  if (next > 0) return Say(s, LangText(texts::Searching) + ports->currentText());
  Say(s, "Not Found...", colours::warning);
  StopSearch(s);
}

void frmWeatherStation::Tick(int s) {
  Station& c = stations.at(s);
  ShowWeatherValues(s);
  if (c.searching && IsRecording()) return;  // it goes on after the run
  const StationReadings now = WeatherReadings(s);
  if (!c.searching) {
    if (++c.ticks >= ticksOfResult) Say(s, " ");
  } else if (now.weather.pressure != 0) {
    Say(s, LangText(texts::FoundAt) + ' ' + PortNumberToText(now.port), colours::ready);
    StopSearch(s);
  } else {
    c.cmdSearch->setChecked(c.ticks % 2 != 0);  // it blinks
    if (++c.ticks >= ticksPerPort) TryNextPort(s);
  }
}

}  // namespace app
