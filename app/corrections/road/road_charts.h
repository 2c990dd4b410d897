#pragma once

#include <QLabel>

#include "app/corrections/road/road_cycle.h"
#include "platform/forms/plot.h"

namespace app {

// The road that the engine holds, at a speed of the first roller.
double RollerSurfaceSpeed(double rpm);  // m/s
double RoadLoadTorque(double rpm);      // N·m
void DrawRoadLoadChart(platform::Plot* chart);

// The whole of the loaded cycle, in the colours of its gears.
class CyclePreview : public platform::Plot {
 public:
  void DrawCyclePreview();

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  std::vector<std::pair<QPointF, int>> gearChanges;
};

// What the driver looks at: the band of the loaded cycle comes towards him, and a mark shows his speed.
class CycleTrace : public QWidget {
 public:
  CycleTrace();
  void Restart();
  void Show(double time, double speed);  // for every frame; the view follows the band
  void UpdateSpeedLabel(int colour);

  QLabel* lblSpeed;

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  double TraceWidth() const;
  double TraceHeight() const;
  double X(double time) const;
  double Y(double speed) const;
  double MarkY() const;
  void DrawGrid(QPainter& painter) const;
  void DrawBand(QPainter& painter) const;

  double now = 0, actualSpeed = 0;
  double SpeedWindowBase = 0;  // the speed at the lower edge
};

}  // namespace app
