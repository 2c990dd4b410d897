#include "app/config/main_window_layout.h"

#include "app/config/config_values.h"
#include "app/config/hooks.h"
#include "app/config/link/connection.h"
#include "app/config/whole_configuration.h"
#include "app/services/services.h"
#include "gauge/config.h"
#include "shared/bench.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"

namespace app {

using namespace shared;

static const QString section = QStringLiteral("frmMain");

static QString WidthKey(int column) {
  return "grd_colwidth" + QString::number(column);
}

void LoadGridColumnWidths() {
  platform::FlexGrid* grd = MainWindow.grd;
  if (!grd) return;
  hooks::LoadDefaultColWidths();
  for (int i = 0; i < grd->Cols(); ++i) {
    const QString current = QString::number(grd->ColWidth(i));
    const double width = TextValue(GetSettingValue(settingsOwner, section, WidthKey(i), current));
    grd->ColWidth(i, width < 30 ? 0 : platform::BoundedTwips(width));
  }
  grd->ColWidth(74, 0);
  grd->ColWidth(76, 950);
  grd->ColWidth(83, 0);
  UpdateRollerColumns();
}

void SaveGridColumnWidths() {
  platform::FlexGrid* grd = MainWindow.grd;
  for (int i = 0; grd && i < grd->Cols(); ++i) {
    SaveSettingValue(settingsOwner, section, WidthKey(i), ToLong(grd->ColWidth(i)));
  }
}

void UpdateRollerColumns() {
  platform::FlexGrid* grd = MainWindow.grd;
  if (!grd || Config.DynoType < DT_CAR_AWD_4_SENSORS) return;
  for (const auto& [roller, name] : {std::pair{3, " (F2)"}, {4, " (R2)"}}) {
    grd->Text(0, 54 + roller - 1, LangText(texts::Teeth) + QString::number(roller) + name);
    grd->Text(0, 59 + roller - 1, LangText(texts::Inertia) + QString::number(roller) + name);
    grd->Text(0, 48 + roller - 1, LangText(texts::Diameter) + QString::number(roller) + name);
  }
}

static QString GaugeKey(size_t index) {
  return "gauge" + QString::number(index);
}

static QString StoredGauge(size_t index) {
  return platform::Settings().Get(settingsOwner, section, GaugeKey(index), "0");
}

void LoadMainWindowGauges(int visible) {
  // What the number gauges show until the operator chooses.
  static constexpr int firstKeys[] = {0,         0,         CH_ROLLER_M, CH_ENGINE,
                                      CH_LCELL1, CH_BRAKE1, CH_LCELL2,   CH_OBD_ENGINE_TEMP};
  const bool isNew = HexToLong(StoredGauge(2)) == 0;
  const auto& gauges = MainWindow.gauge;
  for (size_t i = 0; i < gauges.size(); ++i) {
    gauge::Dialix41* gauge = gauges[i];
    if (!gauge) continue;
    gauge->Type(i > 1 ? gauge::E_NUMBER : gauge::E_GAUGE);
    gauge->Subtype(Config.subtype);
    // The key of the channel, and for rollers "|" and whether it shows revolutions or speed.
    QString stored = StoredGauge(i);
    const int key = HexToLong(PopToken(stored, '|'));
    hooks::BindGaugeChannel(gauge, 0, isNew && i > 1 && i < std::size(firstKeys) ? firstKeys[i] : key);
    if (!stored.isEmpty()) gauge->Option(ToInteger(TextValue(stored)));
    const int channel = EngineControl->FindGch(gauge->Key());
    if (channel < 0) continue;
    gauge->Caption(EngineControl->Gch(channel, ch_name).toString());
    gauge->decs(EngineControl->Gch(channel, ch_decs).toInt());
    if (EngineControl->Gch(channel, ch_IsRoller).toInt()) hooks::ConfigureRollerGauge(gauge);
  }
  if (visible && MainWindow.window) MainWindow.window->setVisible(true);
  hooks::updateMyGaugesStyle();
  DecideOnLiveData();
}

void SaveMainWindowGauges() {
  for (size_t i = 0; i < MainWindow.gauge.size(); ++i) {
    const gauge::Dialix41* gauge = MainWindow.gauge[i];
    if (!gauge) continue;
    QString stored = HexText(gauge->Key());
    if (EngineControl->GchKey(gauge->Key(), ch_IsRoller).toInt()) stored += '|' + QString::number(gauge->Option());
    platform::Settings().Set(settingsOwner, section, GaugeKey(i), stored);
  }
}

void ReleaseMainWindowGauges() {
  for (gauge::Dialix41* gauge : MainWindow.gauge) {
    if (!gauge) continue;
    gauge->PeekAddr(0, 0, nullptr);
    gauge->PeekAddr(0, 1, nullptr);
    gauge->enabled(false);
  }
}

void RefreshOutputDisplays() {
  hooks::ResetControllerFields();
  const bool before = std::exchange(MainWindowLoading(), true);
  hooks::ShowRelaysOff();
  MainWindowLoading() = before;
  hooks::ResetThrottleSlider();
}

}  // namespace app
