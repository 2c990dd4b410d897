#pragma once

#include <QRectF>

namespace app {

// Where the panels of the main window stand. All in twips, within the area between the menus and its lower edge.
struct MainPanels {
  // What there is to place.
  double width = 0, height = 0, statusHeight = 0;
  bool listBesideChart = true;  // else the chart takes the whole width
  bool gaugesShown = false, relaysShown = false, groupsShown = false;
  QSizeF gauges, relays;
  double groupsHeight = 0;
  double lampWidth = 3000;

  // The two bars, which the operator drags. Arrange keeps them within their limits.
  double verticalBarLeft = 0, horizontalBarTop = 0;
  double leastLeft = 900, leastTop = 1730;

  void Arrange();

  // The answer.
  QRectF toolbar, lamp, list, grid, viewTabs, chart, groupTabs, gaugePanel, relayPanel, verticalBar, horizontalBar,
      status;
};

}  // namespace app
