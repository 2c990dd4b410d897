#include "app/mainwindow/main_layout.h"

#include <algorithm>

namespace app {

constexpr double edge = 45, top = 700, barWidth = 30, barHeight = 45, tabHeight = 400, least = 1000;

void MainPanels::Arrange() {
  leastLeft = gaugesShown || relaysShown ? gauges.width() : 900;
  leastTop = std::max(1730., relaysShown && !listBesideChart ? top + 30 + relays.height() : 0);
  horizontalBarTop = std::max(horizontalBarTop, leastTop);
  verticalBarLeft = std::max(verticalBarLeft, leastLeft);
  // A window that is too small for them shows the bars within reach; they keep their places for a larger one.
  const double barTop = std::max(std::min(horizontalBarTop, height - 2 * least), leastTop);
  const double barLeft = std::max(std::min(verticalBarLeft, width - least), leastLeft);

  const double upperHeight = std::max(barTop - top - 30, least);
  const double lowerTop = barTop + barHeight;
  double lowerHeight = std::max(height - statusHeight - lowerTop, least);
  const double usable = std::max(height - statusHeight - edge, least);
  const double listWidth = std::max(barLeft - 75, leastLeft);
  const double right = barLeft + edge;
  double rightWidth = std::max(width - right, least);
  const double fullWidth = std::max(width - 2 * edge, least);

  toolbar = {0, 0, width - lampWidth - 2 * edge, top};
  lamp = {width - lampWidth - edge, edge, lampWidth, top - 2 * edge};
  status = {0, height - statusHeight, width, statusHeight};
  if (listBesideChart) {
    verticalBar = {barLeft, top - 10, barWidth, usable - top};
    horizontalBar = {listWidth + 2 * edge, barTop, fullWidth, barHeight};
    if (relaysShown) {
      relayPanel = {edge, lowerHeight + lowerTop - relays.height(), listWidth, relays.height()};
      lowerHeight = std::max(lowerHeight - relays.height(), least);
    }
    if (gaugesShown) {
      lowerHeight = std::max(lowerHeight - gauges.height(), least);
      gaugePanel = {edge, lowerHeight + lowerTop, listWidth, gauges.height()};
    }
    list = {edge, top, listWidth, lowerHeight + lowerTop - top};
    viewTabs = {right, barTop + 90, rightWidth, tabHeight};
    const double chartTop = barTop + 90 + tabHeight, groups = groupsShown ? groupsHeight : 0;
    chart = {right, chartTop, rightWidth, std::max(usable - chartTop - groups, 500.0)};
    groupTabs = {right, height - groupsHeight - statusHeight, rightWidth, groupsHeight};
  } else {
    verticalBar = {barLeft, top - 10, barWidth, upperHeight};
    horizontalBar = {0, barTop, fullWidth, barHeight};
    list = {edge, top, listWidth, upperHeight};
    if (relaysShown) {
      rightWidth = std::max(rightWidth - relays.width(), least);
      relayPanel = {QPointF(right + rightWidth, top), relays};
    }
    viewTabs = {edge, lowerTop, fullWidth, tabHeight};
    chart = {edge, lowerTop + tabHeight, fullWidth, lowerHeight - tabHeight - 50};
  }
  grid = {right, top, rightWidth, upperHeight};
}

}  // namespace app
