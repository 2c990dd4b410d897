// The third page: the air of the next run, and the correction of its power.
#include "app/corrections/corrections.h"
#include "app/devices/devices.h"
#include "app/testsetup/frm_test_data.h"
#include "app/testsetup/testsetup.h"

namespace app {

using namespace platform;

// Each begins with the key of its channel.
static QStringList IntakeChannels() {
  QStringList entries = {"00-OFF", "41-TC1", "42-TC2", "43-TC3", "44-TC4", "4A-AN1", "4B-AN2", "4C-AN3", "4D-AN4"};
  // CAN channels 8 to 15 have the keys 0x68 to 0x6F, so i = 10 gives "6A-CAN 10".
  for (int i = 8; i <= 15; ++i) entries << QString::asprintf("%02X-CAN %02d", 0x60 + i, i);
  return entries << "95-OBDII";
}

Layout frmTestData::WeatherPage() {
  // Limits are checked in the unit in which the value is stored, so callers convert first: a
  // temperature to Celsius, a pressure to mbar. The refresh runs for a refused value too; the
  // header then keeps its former value.
  const auto take = [this](double value, const Plausible& limits, const std::function<void(float)>& store) {
    if (limits.Allow(value)) store(float(value));
    tmrWeather_Timer();
  };
  const auto box = [](const char* name, int station, const auto&... rest) {
    return NumberBox(At(name, station), NumberDecimals{1}, rest...);
  };
  const auto typed = [](std::function<void(double)> store) { return NumberBinding{{}, std::move(store)}; };
  const auto temperature = typed([take](double shown) {
    take(TemperatureToCelsius(float(shown)), roomTemperature,
         [](float celsius) { Config.CurrentTestHeader.room_temperature = celsius; });
  });
  const auto humidity = typed([take](double shown) {
    take(shown, humidityLimits, [](float percent) { Config.CurrentTestHeader.room_humidity = percent; });
  });
  // Undoes the factor that ShowWeatherValues applies: at a factor of 0.75, 750 typed in the box is
  // checked and stored as 1000 mbar.
  const auto pressure = typed([take](double shown) {
    take(shown / MeasurementUnits.pressureFactor, pressureLimits,
         [](float mbar) { Config.CurrentTestHeader.pressure = mbar; });
  });
  const auto chooseStandard = [this] {
    Config.correction = cmbWSCorrection->currentText();
    UpdateCorrectionFactor();
  };
  const auto chooseIntake = [this] {
    // The key is in the two hex digits before the dash: "4A-AN1" gives 0x4A, or 74, and "00-OFF"
    // gives 0, which hides the temperature box in UpdateCorrectionFactor.
    weather.use_intake_temp(HexToLong(cmbAirIntake->currentText(), 2));
    UpdateCorrectionFactor();
  };

  QGroupBox* first = Frame(
      "fraWeather", "Weather Station", 303,
      Fields{
          {Caption("Temperature", 66), txtTemp[0] = box("txtTemp", 0, temperature),
           lblCelsius = Label("lblCelsius", "")},
          {Caption("Humidity", 10), txtHumedad[0] = box("txtHumedad", 0, humidity), "%"},
          {Caption("Pressure", 11), txtPresion[0] = box("txtPresion", 0, pressure), lblmbar = Label("lblmbar", "mbar")},
          {Item(), txtID[0] = Text(At("txtID", 0), ReadOnly, Chars{7}, Tip{"Station ID"})},
          {ToEnd(Panel("picStation", Row{lblCOM = Button("lblCOM", "---", [] { ShowWeatherStation(); }),
                                         Button("cmdWeatherConfig", "Config", [] { ShowWeatherStation(); })}))}});
  fraWS2 = Frame("fraWS2", "WS2",
                 Column{txtTemp[1] = box("txtTemp", 1, ReadOnly), txtHumedad[1] = box("txtHumedad", 1, ReadOnly),
                        txtPresion[1] = box("txtPresion", 1, ReadOnly),
                        txtID[1] = Text(At("txtID", 1), ReadOnly, Chars{7}, Tip{"Station ID"})});
  QGroupBox* correction = Frame(
      "fraCorrection", "Correction Type", 236,
      Fields{{Caption("Standard", 280), cmbWSCorrection = Combo("cmbWSCorrection", OnEdit(chooseStandard)),
              HelpButton(65)},
             {Caption("Correction Factor", 43),
              txtCorrFact = Text("txtCorrFact", RightAligned, Chars{9}, Validate{[this] { StoreCorrectionFactor(); }},
                                 Tip{"A + says that the weather lies outside of what the standard allows"})},
             {Caption("Air Density", 458), Row{txtAirDensity = NumberBox("txtAirDensity", NumberDecimals{3}, ReadOnly,
                                                                         Back{derivedColour}, Chars{9}),
                                               Gap(6), Caption(QStringLiteral("kg/m\u00B3"), {}), Spring}},
             {"Air Intake", cmbAirIntake = Combo("cmbAirIntake", Entries{IntakeChannels()}, OnEdit(chooseIntake)),
              txtTempForCorrection = NumberBox("txtTempForCorrection", NumberDecimals{1}, ReadOnly, Back{derivedColour},
                                               Tip{"Temperature of the intake air"})}});
  return Row{first, fraWS2, correction, Spring};
}

void frmTestData::LoadWeatherFields() {
  const Loading loading(this);
  if (cmbWSCorrection->count() == 0) FillCorrectionStandards(cmbWSCorrection);
  cmbWSCorrection->setCurrentIndex(0);
  SelectComboPrefix(cmbWSCorrection, Config.correction, 3);
  // The reverse of chooseIntake: the key goes back to two capital hex digits, 74 to "4A" and 0 to
  // "00", as the entries begin.
  SelectComboByCode(cmbAirIntake, QString::asprintf("%02X", WeatherSetup.use_intake_temp));
}

// Also called directly, by TakeWeather and after a typed value, so that factor, boxes and port
// change together without waiting for a tick.
void frmTestData::tmrWeather_Timer() {
  lblCelsius->setText(Bench.unit_temp ? "Farenheit" : QStringLiteral("\u00BAC"));
  lblmbar->setText(MeasurementUnits.PressureUnitText);
  UpdateCorrectionFactor();
  ShowWeatherValues(0);
  ShowWeatherValues(1);
  ShowWeatherPort();
  const std::optional<QString> analyser = EgaStatusText();
  picEGA->setVisible(analyser.has_value());
  lblEGAStatus->setText(analyser.value_or("").trimmed());
}

// Without a station the boxes of the first one hold what was typed; those of a station that is silent are empty.
void frmTestData::ShowWeatherValues(int station) {
  const StationReadings readings = WeatherReadings(station);
  // Three cases follow from the port and the readings: port 0 shows the typed room weather, a port
  // with valid readings shows those, and a port without them shows missing numbers on red.
  const bool isTyped = readings.port == 0, isRead = readings.IsValid();
  const Weather shown = isTyped ? weather.Room() : readings.weather;
  const auto i = size_t(station);
  const std::pair<NumberField*, double> boxes[] = {{txtTemp[i], ShownTemperature(shown.temperature)},
                                                   {txtHumedad[i], shown.humidity},
                                                   {txtPresion[i], shown.pressure * MeasurementUnits.pressureFactor}};
  const int colour = isTyped ? typedColour : isRead ? goodColour : red;
  for (const auto& [box, value] : boxes) {
    box->Echo(isTyped || isRead ? value : missingNumber);
    BackColour(box, colour);
  }
  txtID[i]->setVisible(!isTyped);
  txtID[i]->setText(isRead ? readings.id : QString());
  BackColour(txtID[i], colour);
  // Only the second group disappears at port 0; the first stays, as its boxes then take the typed
  // weather.
  if (station == 1) fraWS2->setVisible(!isTyped);
}

void frmTestData::ShowWeatherPort() {
  const StationReadings readings = WeatherReadings(0);
  // With the unit connected, a silent station still shows its port, on red. The text for "not
  // connected" appears only when a port is set and neither station nor unit is connected.
  const bool namesPort = readings.connected || readings.port == 0 || UnitConnected;
  lblCOM->setText(namesPort ? PortNumberToText(readings.port) : LangText(texts::NotConnected));
  BackColour(lblCOM, readings.connected ? 0x00FF00 : readings.port == 0 ? windowColour : red);
}

void frmTestData::TakeWeather() {
  tmrWeather_Timer();
}

void frmTestData::UpdateWeatherCon(bool connected) {
  stab->setTabIcon(WeatherTab, Icon(connected ? "connected" : "disconnected"));
}

void frmTestData::UpdateCorrectionFactor() {
  const AirCorrection correction = weather.Update();
  // The factor is rounded before use and read back from its text, so the number on show is the one
  // applied: 1.02349 becomes "1.023" and applies as 1.023. The plus sign goes into the box only,
  // not into the text that is parsed.
  const QString factor = FormatDecimals(correction.factor, 3);
  // Text the operator is still editing is left alone until StoreCorrectionFactor clears the mark.
  // The calculated factor is applied meanwhile all the same.
  if (!txtCorrFact->isModified()) txtCorrFact->setText(correction.limited ? '+' + factor : factor);
  ApplyCorrectionFactor(float(TextValue(factor)));
  txtAirDensity->Show(correction.density > 0 ? correction.density : missingNumber);
  txtTempForCorrection->setVisible(WeatherSetup.use_intake_temp != 0);
  // A chosen channel may still have no temperature to give; the box then stays visible but shows a
  // missing number.
  const std::optional<float> intake = weather.IntakeTemperature();
  txtTempForCorrection->Show(intake ? ShownTemperature(*intake) : missingNumber);
}

// A typed factor holds until the weather gives the next one.
void frmTestData::StoreCorrectionFactor() {
  // Cleared before the check, so a refused text does not block the box: the next
  // UpdateCorrectionFactor may overwrite it. The applied factor stays as it was when the text does
  // not pass typedCorrection.
  txtCorrFact->setModified(false);
  if (const auto factor = TypedNumber(txtCorrFact->text(), typedCorrection)) ApplyCorrectionFactor(*factor);
}

}  // namespace app
