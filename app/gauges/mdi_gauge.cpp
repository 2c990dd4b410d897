/*
 * Holds the dashboard and, in the mode "gauges", the test set-up below it. Load adopts the set-up
 * first, because its size decides what room is left, and Resize then divides the height. Where the
 * set-up may hide, the dashboard takes the full height behind it: tmrInit waits, then tmr2 has
 * Slide push the set-up down until it is out of sight. RestorefrmData puts it back at data_top,
 * which Resize has worked out.
 */
#include "app/gauges/mdi_gauge.h"

#include <QScreen>

#include "app/config/config.h"
#include "app/gauges/frm_gauge.h"
#include "app/gauges/gauges.h"

namespace app {

using namespace platform;

constexpr QSize frameBorder(4, 32);  // about what a desktop puts around a window
constexpr QSize lamp(210, 84);       // of the main window, top right: it stays in sight
constexpr int leastSide = 1000 / twipsPerPixel;

MDIgauge::MDIgauge()
    : Form("MDIgauge", "Gauge"),
      tmrInit(this, 5000,
              [this] {
                tmrInit.stop();
                if (Config.allow_hide_dataframe && setup && !setup->isHidden()) tmr2.start();
              }),
      tmr2(this, 20, [this] { Slide(); }) {}

void MDIgauge::Load() {
  // The frame keeps the mode for itself too, since its placement is saved under that name and
  // Unload clears GaugeFrameMode.
  mode = GaugeFrameMode = GaugeFrameMode.isEmpty() ? "gauges" : GaugeFrameMode;
  if (MainWindow.window) setWindowIcon(MainWindow.window->windowIcon());
  const bool isPlaced = RestoreWindowPlacement(this, '_' + mode);

  // First, for the first dashboard must fit into what it leaves.
  if (mode == "gauges") Quietly([this] { setup = hooks::LoadTestSetup(); });
  if (setup) {
    dataSize = setup->layout() ? setup->sizeHint() : setup->size();
    Adopt(setup.data())->resize(dataSize);
    // The minimum size set next can widen a restored window; the old width tells whether it did.
    const int placedWidth = width();
    setMinimumSize(QSize(setup->minimumSizeHint().width(), dataSize.height() + leastSide)
                       .boundedTo(screen()->availableSize() - frameBorder)
                       .expandedTo({0, 0}));
    // A set-up that has gained a panel must not push Start off the screen.
    const QRect desk = screen()->availableVirtualGeometry();
    if (isPlaced && width() > placedWidth) {
      // On a desktop from 0 to 1919, a window 1500 wide at 600 moves to 1919 - 4 - 1500 = 415.
      move(std::max(desk.left(), std::min(x(), desk.right() - frameBorder.width() - width())), y());
    }
  }
  gauges = Adopt(Get<frmGauge>());
  setWindowTitle(gauges->windowTitle());
  Topmost(Config.gauges_always_on_top);
  // Queued, so that the dashboard can finish unloading before its frame closes.
  connect(gauges, &Form::Unloaded, this, &QWidget::close, Qt::QueuedConnection);
  if (!isPlaced) FitToContent();

  gauges->show();
  gauges->setFocus();
  if (!setup) return;
  setup->show();
  setup->raise();
  setup->Activate();
  FocusSetup();
}

// Beside the lamp, or below it where the set-up takes the whole width.
QRect MDIgauge::Room() const {
  QRect room = screen()->availableGeometry();
  const int widest = room.width() - frameBorder.width();
  // On a screen 1920 wide, widest is 1916. A set-up of 1800 leaves 116, less than the lamp's 210,
  // so the room begins 84 lower.
  if (widest >= lowDashboardWidth && widest - dataSize.width() < lamp.width()) room.setTop(room.top() + lamp.height());
  return room;
}

QSize MDIgauge::DashboardRoom() const {
  return Room().size() - frameBorder - QSize(0, dataSize.height());
}

void MDIgauge::FitToContent() {
  const QRect room = Room();
  const int below = Config.allow_hide_dataframe && gauges->WasPlaced() ? 0 : dataSize.height();
  resize(QSize(std::max(gauges->width(), dataSize.width()), gauges->height() + below)
             .boundedTo(room.size() - frameBorder));
  const QSize spare = room.size() - frameBorder - size();
  // Centred, but with the lamp's width left free on the right: of 300 spare pixels 90 lie to the
  // left, not 150.
  move(room.topLeft() +
       QPoint(std::max(std::min(spare.width() / 2, spare.width() - lamp.width()), 0), spare.height() / 2));
}

void MDIgauge::Activate() {
  Resize();
  if (setup && setup->IsLoaded()) setup->Activate();
  if (gauges && gauges->IsLoaded()) gauges->Activate();
}

void MDIgauge::Deactivate() {
  if (setup && setup->IsLoaded()) setup->Deactivate();
}

void MDIgauge::Resize() {
  if (!IsLoaded()) return;
  // A new size or an activation begins the wait anew and breaks off a slide.
  tmrInit.start();
  tmr2.stop();
  int above = height();
  if (setup && setup->IsLoaded()) {
    int below = dataSize.height();
    if (allow_resize_controls && width() > dataSize.width()) {
      // A set-up designed as 1000 by 200 gets 0.9 * 200 * 1500 / 1000 = 270 in a window 1500 wide.
      below = ToLong(0.9 * below * width() / std::max(dataSize.width(), leastSide));
    }
    below = std::max(below, setup->minimumSizeHint().height());
    data_top = height() - below;
    setup->setGeometry(0, data_top, width() > 13000 / twipsPerPixel ? width() : setup->width(), below);
    if (!Config.allow_hide_dataframe) {
      above = data_top;
      setup->show();
    }
  }
  if (gauges && width() >= leastSide && above >= leastSide) gauges->setGeometry(0, 0, width(), above);
}

void MDIgauge::Unload() {
  SavePlacement();
  GaugeFrameMode.clear();
}

void MDIgauge::SavePlacement() {
  SaveWindowPlacement(this, '_' + mode);
}

void MDIgauge::KeyDown(int& key, int shift) {
  if (gauges) gauges->KeyDown(key, shift);
}

void MDIgauge::KeyUp(int& key, int shift) {
  if (gauges) gauges->KeyUp(key, shift);
}

void MDIgauge::FocusSetup() {
  if (!setup || setup->isHidden()) return;
  (setup->focusWidget() ? setup->focusWidget() : setup.data())->setFocus();
}

void MDIgauge::Slide() {
  if (!setup) return tmr2.stop();
  // From 600 in a window 800 high, 19 steps of 11 lead to 809, and the next tick hides the set-up.
  if (setup->y() < height()) return setup->move(0, setup->y() + 11);
  tmr2.stop();
  if (gauges) gauges->setFocus();  // keys go on working
  setup->hide();
  setup->move(0, data_top);
}

void MDIgauge::RestorefrmData() {
  if (!Config.allow_hide_dataframe || !setup || !setup->IsLoaded()) return;
  // With both timers stopped the set-up stays until HideSetupSoon or Resize starts the wait again.
  tmrInit.stop();
  tmr2.stop();
  setup->move(0, data_top);
  setup->show();
  setup->raise();
}

void MDIgauge::HideSetupSoon() {
  // A wait that is already running is not prolonged, however often this is called.
  if (!tmrInit.isActive()) tmrInit.start();
}

}  // namespace app
