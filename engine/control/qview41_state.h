#pragma once

#include <QFont>
#include <QPoint>
#include <QRegion>
#include <QSize>
#include <algorithm>
#include <cmath>

#include "engine/chart/chart_view.h"
#include "engine/control/qview41.h"
#include "engine/link/numbers.h"
#include "platform/timer.h"

namespace engine {

// What the control keeps beside the engine: its charts, and what the host and the mouse did to them.
struct QVView41::State {
  explicit State(Engine& engine)
      : main(engine, cursor, ChartView::Main),
        report(engine, cursor, ChartView::Report),
        bottom(engine, cursor, ChartView::Bottom),
        simulation(engine, cursor, ChartView::Simulation) {}

  ChartView& View(int view);  // VIEW_ITEM; every other number is the main view

  ChartCursor cursor;
  ChartView main, report, bottom, simulation;
  ChartView* tracked = &main;   // where the cursor is
  ChartView* scaled = nullptr;  // whose scales the channels hold now

  bool IsManualX() const { return !(autoScale & 1); }

  int toldSelection = 0;
  int autoScale = 0;
  float scrollX = 0, scrollY = 0, bottomScrollY = 0, offsetY = 0;
  int simulationInterval = 5000;
  uint32_t backColour = 0xFFFFFF, foreColour = 0;
  QFont font;

  int splitter = 0;  // height of the main chart while there is a second one
  bool dirty = true, painting = false;
  QSize renderedSize;
  double renderedAt = 0, renderTime = 0;  // in seconds
  platform::Timer tick, redraw;
  QRegion cursorRegion;

  QPoint pressPoint, lastPoint;
  bool dragging = false, splitting = false;
};

}  // namespace engine
