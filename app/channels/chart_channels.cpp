/*
 * Copies chart settings from the configuration into the engine and moves the channel selection.
 * Nothing is kept here: each function reads Config and the engine's channels anew, so a changed
 * setting shows only after the matching function has run again.
 */
#include "app/channels/chart_channels.h"

#include "app/channels/channel_colours.h"
#include "app/channels/channel_settings.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"

namespace app {

using namespace shared;

void ApplyChartViewOptions() {
  const std::pair<int, QVariant> options[] = {
      {VO_GRID_COLOR, GridColour},
      {VO_GRID_FONT_SIZE, Config.grid_font_size},
      {VO_LABEL_COLOR, Config.label_color},
      {VO_LABEL_FONT_SIZE, Config.label_font_size},
      {VO_LINE_THICKNESS, Config.line_thickness},
      {VO_MAX_SCALES_SIDE, Config.max_scales_side},
  };
  for (const int view : {VI_MAIN, VI_REPORT, VI_BOTTOM}) {
    for (const auto& [option, value] : options) EngineControl->SetViewOptions(view, option, value);
  }
}

void ApplyPowerTorqueSides() {
  for (int channel = 0; channel < ChannelCount(); ++channel) {
    if (EngineControl->Gch(channel, ch_IsPower).toInt()) {
      EngineControl->Gch(channel, ch_graph_side, Config.HP_right_side);
    }
    if (EngineControl->Gch(channel, ch_IsTorque).toInt()) {
      EngineControl->Gch(channel, ch_graph_side, Config.TQ_right_side);
    }
  }
}

// Channels with the same ch_group share a scale. With graphs_5252_rpm set, torque joins power in
// group 2; otherwise it gets group 3 of its own.
void ApplyPowerTorqueScaleGroups() {
  constexpr int powerGroup = 2;
  const int torqueGroup = Config.graphs_5252_rpm ? powerGroup : 3;
  for (int key = 0; key < 256; ++key) {
    if (IsPowerKey(key) || key == CH_WHP_DIF || key == CH_EHP_DIF) EngineControl->GchKey(key, ch_group, powerGroup);
    if (IsTorqueKey(key) || key == CH_AUX_TQ || key == CH_TQ_DIF) EngineControl->GchKey(key, ch_group, torqueGroup);
  }
}

void ResetChartZoom() {
  EngineControl->zoomX(1);
  EngineControl->scrollX(0);
  EngineControl->ScrollY(0);
}

void SelectNextVisibleChannel(int step) {
  const int count = ChannelCount();
  int channel = EngineControl->SelCh();
  for (int tried = 1; tried < count; ++tried) {
    // The second modulo keeps the index in range for a negative step: with 5 channels, step -1
    // from channel 0 gives -1, then 4.
    channel = ((channel + step) % count + count) % count;
    if (EngineControl->Gch(channel, ch_visible).toInt()) return EngineControl->SelCh(channel);
    // Step 0 tests the selected channel itself first; from then on the search must move, so it
    // goes forward one by one.
    if (step == 0) step = 1;
  }
  EngineControl->SelKey(CH_POWER);
}

void HideAllChannels() {
  for (int channel = 0; channel < ChannelCount(); ++channel) EngineControl->Gch(channel, ch_visible, 0);
}

}  // namespace app
