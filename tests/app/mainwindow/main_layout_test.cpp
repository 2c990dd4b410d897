/*
 * Checks the arithmetic that places the main window's panels, without opening a window. Panels
 * fills a MainPanels with fixed sizes, a test changes some fields, and Arrange then computes the
 * rectangles and corrects the bar positions in place. Arrange has to run again after a field
 * changes, as the rectangles are read straight from the same object.
 */
#include "app/mainwindow/main_layout.h"

#include <gtest/gtest.h>

#include <QRectF>

using app::MainPanels;

namespace {

MainPanels Panels(double width, double height) {
  MainPanels panels;
  panels.width = width;
  panels.height = height;
  panels.statusHeight = 360;
  panels.gauges = {3700, 2800};
  panels.relays = {3000, 2400};
  panels.groupsHeight = 400;
  panels.groupsShown = true;
  panels.verticalBarLeft = 3800;
  panels.horizontalBarTop = 3000;
  return panels;
}

TEST(MainLayout, NothingCoversAnythingElse) {
  for (const auto& [width, height] : {std::pair{20490, 11100}, {57600, 32000}, {12000, 9000}}) {
    for (const bool beside : {true, false}) {
      MainPanels panels = Panels(width, height);
      panels.listBesideChart = beside;
      panels.gaugesShown = beside;
      panels.relaysShown = !beside;
      panels.Arrange();
      std::vector<QRectF> shown = {panels.toolbar, panels.lamp,     panels.list,   panels.grid,
                                   panels.chart,   panels.viewTabs, panels.status, panels.verticalBar};
      if (beside) {
        shown.push_back(panels.groupTabs);
        shown.push_back(panels.gaugePanel);
      } else {
        shown.push_back(panels.relayPanel);
      }
      for (size_t i = 0; i < shown.size(); ++i) {
        EXPECT_TRUE(QRectF(0, 0, width, height).contains(shown[i])) << width << " panel " << i;
        for (size_t k = 0; k < i; ++k) {
          const QRectF common = shown[i] & shown[k];
          // Two panels clash only when their common part is at least 15 both wide and high, so a
          // thinner strip along an edge passes. Panels that don't meet give an empty rectangle.
          EXPECT_LT(std::min(common.width(), common.height()), 15)
              << width << ' ' << beside << ": " << i << " on " << k;
        }
      }
    }
  }
}

TEST(MainLayout, BarsStayWhereThePanelsHaveRoom) {
  MainPanels panels = Panels(20490, 11100);
  panels.verticalBarLeft = 500;
  panels.horizontalBarTop = 100;
  panels.Arrange();
  // Arrange writes the corrected position back: 500 was too far left and becomes 900, as 100
  // becomes 1730 below.
  EXPECT_EQ(panels.verticalBarLeft, 900);
  EXPECT_EQ(panels.horizontalBarTop, 1730);
  panels.gaugesShown = true;  // pushes the bar aside
  panels.Arrange();
  EXPECT_EQ(panels.verticalBarLeft, 3700);
}

TEST(MainLayout, KeepsLeastSizesInATinyWindow) {
  MainPanels panels = Panels(3000, 2000);
  panels.gaugesShown = true;
  panels.Arrange();
  EXPECT_EQ(panels.grid.width(), 1000);
  EXPECT_EQ(panels.chart.height(), 500);
}

}  // namespace
