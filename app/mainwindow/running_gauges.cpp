#include "app/mainwindow/running_gauges.h"

#include "app/channels/channels.h"
#include "app/gauges/gauges.h"
#include "app/mainwindow/frm_main.h"
#include "app/runcontrol/runcontrol.h"
#include "app/services/services.h"
#include "gauge/config.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"

namespace app {

using namespace shared;
using gauge::Dialix41;

RunningGauges::RunningGauges(frmMain& window) : window(window) {
  for (size_t i = 0; i < window.gauge.size(); ++i) {
    connect(window.gauge[i], &Dialix41::DblClick, this, [this, i] { ShowProperties(i); });
    connect(window.gauge[i], &Dialix41::MouseDown, this, [this, i](int button) {
      if (button == Qt::RightButton) ShowProperties(i);
    });
  }
  connect(window.oGraphs, &engine::QVView41::OnDataFrame, this, &RunningGauges::Feed);
}

// The whole width of the channel list, one above the other, to be read from the driver's seat.
void RunningGauges::PlaceDials() {
  const QRect list = window.lstChannels->geometry();
  const int side = std::min(list.width(), list.height() / 2);
  window.picGauges->setGeometry(list.left(), list.top(), list.width(), 2 * side);
  for (int i = 0; i < 2; ++i) window.gauge[size_t(i)]->setGeometry((list.width() - side) / 2, i * side, side, side);
  const int centre = ToLong(TextValue(GetSettingValue(settingsOwner, "color", "back_str", "&H500000&")));
  PaintGradient(*window.picGauges, 0, list.width(), 2 * side, 0, centre);
}

void RunningGauges::ShowGaugesRunning(bool visible) {
  if (Config.keep_gauges_open) visible = false;
  updateMyGaugesStyle();
  const std::pair<float, int> dials[] = {{float(Config.max_roller), CH_ROLLER_M},
                                         {float(Config.max_engine_rpm), CH_CALC_RPM}};
  for (size_t i = 0; i < 2; ++i) {
    Dialix41* dial = window.gauge[i];
    dial->Max(dials[i].first);
    const int key = dial->Key() ? dial->Key() : dials[i].second;
    BindGaugeChannel(dial, 0, key);
    dial->Caption(EngineControl->GchKey(key, ch_name).toString());
    dial->Units(EngineControl->GchKey(key, ch_unit).toString());
    dial->decs(0);
    if (visible) dial->enabled(true);  // a connection does that only while the panel is shown
  }
  ConfigureRollerGauges(window.gauge);
  if (visible) PlaceDials();
  window.picGauges->setVisible(visible && !window.IsChartOnly());
  window.lstChannels->setVisible(!visible && !window.IsChartOnly());
}

void RunningGauges::HideGauges() {
  if (!IsGaugeFrameOpen()) return;
  if (Config.keep_gauges_open == 1) {
    if (TestSetupWindow* setup = OpenTestSetup()) setup->SetEnable(false);
  } else {
    CloseGaugeFrame();
  }
}

void RunningGauges::updateMyGaugesStyle() {
  for (Dialix41* one : window.gauge) {
    one->Style(Config.style);
    for (int i = 0; one->Style() == gauge::GS_USER && i < int(UserColours.size()); ++i) {
      one->color(i, UserColours[size_t(i)]);
    }
    one->color(gauge::IDC_HIGHLIGHT, HighlightColour);
  }
}

void RunningGauges::ShowPanel(bool visible) {
  Config.gauge_box_visible = visible;
  window.fraRealTime->setVisible(visible);
  window.commands.ShowStates();
  window.Resize();
  DecideOnLiveData();
}

// Gauges that do not read the live values themselves.
void RunningGauges::Feed() {
  if (ProgramClosing || Config.gauges_self_update) return;
  for (Dialix41* one : window.gauge) {
    one->enabled(EngineControl->ChTimeout(one->Key()) > 0);
    one->Value(0, EngineControl->ChValue(one->Key()));
  }
}

void RunningGauges::ShowProperties(size_t index) {
  ShowGaugeProperties(window.gauge[index]);
  window.gauge[index]->Style(Config.style);
}

}  // namespace app
