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
  if (!UnitConnected) return {LangText(173), colours::offline};
  const int run = EngineControl ? int(EngineControl->RecCtrl(CTRL_waiting)) : int(WM_IDLE);
  switch (run) {
    case WM_RATIO:
      return {LangText(35), colours::waiting};
    case WM_STEADY:
      return {LangText(285), colours::waiting};
    case WM_START:
    case WM_RED:
    case WM_GREEN:
      return {LangText(32), colours::waiting};
    case WM_START_PAUSE:
    case WM_RECORD:
      return {LangText(176), colours::warning};
    case WM_COASTING:
      return {LangText(33), colours::warning};
    default:
      break;
  }
  if (ConnectionState < LINK_STOPPED) return {LangText(469), colours::waiting};
  return run == WM_GAUGES ? State{LangText(154), colours::ready} : State{LangText(172), colours::selected};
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
