#include "app/mainwindow/bench_lamp.h"

#include <QPainter>

#include "app/config/config.h"
#include "app/services/services.h"
#include "shared/rec_ctrl.h"

namespace app {

using namespace shared;

constexpr QRgb grey = 0x7A7F99, amber = 0xC77700, green = 0x1E8E3E, blue = 0x2F6FBF, red = 0xC62828;

BenchLamp::BenchLamp(QWidget* parent) : QWidget(parent) {
  timer.start();
}

BenchLamp::State BenchLamp::CurrentState() {
  if (!UnitConnected) return {LangText(173), grey};
  const int run = EngineControl ? int(EngineControl->RecCtrl(CTRL_waiting)) : int(WM_IDLE);
  switch (run) {
    case WM_RATIO:
      return {LangText(35), blue};
    case WM_STEADY:
      return {LangText(285), blue};
    case WM_START:
    case WM_RED:
    case WM_GREEN:
      return {LangText(32), amber};
    case WM_START_PAUSE:
    case WM_RECORD:
      return {LangText(176), red};
    case WM_COASTING:
      return {LangText(33), red};
    default:
      break;
  }
  if (ConnectionState < LINK_STOPPED) return {LangText(469), amber};
  return run == WM_GAUGES ? State{LangText(154), green} : State{LangText(172), green};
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
  painter.setBrush(QColor(state.colour));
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
