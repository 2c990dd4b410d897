#include "app/mainwindow/main_layout.h"

#include <algorithm>

namespace app {

constexpr double edge = 45, top = 700, barWidth = 30, barHeight = 45, tabHeight = 400, least = 1000;

void MainPanels::Arrange() {
  leastLeft = gaugesShown || relaysShown ? gauges.width() : 900;
  leastTop = std::max(1730., relaysShown && !listBesideChart ? top + 30 + relays.height() : 0);
  horizontalBarTop = std::max(horizontalBarTop, leastTop);
  verticalBarLeft = std::max(verticalBarLeft, leastLeft);

  const double upperHeight = std::max(horizontalBarTop - top - 30, least);
  const double lowerTop = horizontalBarTop + barHeight;
  double lowerHeight = std::max(height - statusHeight - lowerTop, least);
  const double usable = std::max(height - statusHeight - edge, least);
  const double listWidth = std::max(verticalBarLeft - 75, leastLeft);
  const double right = verticalBarLeft + edge;
  double rightWidth = std::max(width - right, least);
  const double fullWidth = std::max(width - 2 * edge, least);

  toolbar = {0, 0, width - lampWidth - 2 * edge, top};
  lamp = {width - lampWidth - edge, edge, lampWidth, top - 2 * edge};
  status = {0, height - statusHeight, width, statusHeight};
  if (listBesideChart) {
    verticalBar = {verticalBarLeft, top - 10, barWidth, usable - top};
    horizontalBar = {listWidth + 2 * edge, horizontalBarTop, fullWidth, barHeight};
    if (relaysShown) {
      relayPanel = {edge, lowerHeight + lowerTop - relays.height(), listWidth, relays.height()};
      lowerHeight = std::max(lowerHeight - relays.height(), least);
    }
    if (gaugesShown) {
      lowerHeight = std::max(lowerHeight - gauges.height(), least);
      gaugePanel = {edge, lowerHeight + lowerTop, listWidth, gauges.height()};
    }
    list = {edge, top, listWidth, lowerHeight + lowerTop - top};
    viewTabs = {right, horizontalBarTop + 90, rightWidth, tabHeight};
    const double chartTop = horizontalBarTop + 90 + tabHeight, groups = groupsShown ? groupsHeight : 0;
    chart = {right, chartTop, rightWidth, std::max(usable - chartTop - groups, 500.0)};
    groupTabs = {right, height - groupsHeight - statusHeight, rightWidth, groupsHeight};
  } else {
    verticalBar = {verticalBarLeft, top - 10, barWidth, upperHeight};
    horizontalBar = {0, horizontalBarTop, fullWidth, barHeight};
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
