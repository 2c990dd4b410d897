#include "app/mainwindow/bench_lamp.h"

#include <QPainter>

#include "app/config/config.h"
#include "app/services/services.h"
#include "platform/forms/colours.h"
#include "shared/rec_ctrl.h"

namespace app {

using namespace shared;

namespace colours = platform::colours;

BenchLamp::BenchLamp(QWidget* parent) : QWidget(parent) {
  timer.start();
}

BenchLamp::State BenchLamp::CurrentState() {
  if (!UnitConnected) return {LangText(texts::Disconnected), colours::offline};
  const int run = RunState();
  switch (run) {
    case WM_RATIO:
      return {LangText(texts::RatioCalibration), colours::waiting};
    case WM_STEADY:
      return {LangText(texts::Stabilization), colours::waiting};
    case WM_START:
    case WM_RED:
    case WM_GREEN:
      return {LangText(texts::StartOfTest), colours::waiting};
    case WM_START_PAUSE:
    case WM_RECORD:
      return {LangText(texts::Recording), colours::warning};
    case WM_COASTING:
      return {LangText(texts::Coasting), colours::warning};
    default:
      break;
  }
  if (ConnectionState < LINK_STOPPED) return {LangText(texts::Connecting), colours::waiting};
  return run == WM_GAUGES ? State{LangText(texts::ReadyToStart), colours::ready}
                          : State{LangText(texts::Connected), colours::selected};
}

void BenchLamp::ShowState() {
  const State now = CurrentState();
  if (now == state) return;
  state = now;
  update();
}

void BenchLamp::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(platform::Colour(state.colour));
  painter.drawRoundedRect(rect(), 4, 4);
  painter.setPen(Qt::white);
  QFont large = font();
  large.setBold(true);
  large.setPixelSize(height() * 3 / 5);
  const int room = width() - 16, needed = QFontMetrics(large).horizontalAdvance(state.text);
  if (needed > room) large.setPixelSize(large.pixelSize() * room / needed);
  painter.setFont(large);
  painter.drawText(rect(), Qt::AlignCenter, state.text);
}

}  // namespace app
