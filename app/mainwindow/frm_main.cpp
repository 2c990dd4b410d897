#include "app/mainwindow/frm_main.h"

#include <QMenuBar>
#include <QVBoxLayout>

#include "app/channels/channels.h"
#include "app/services/services.h"

namespace app {

using namespace platform;

// The operator drags it; it is out of sight meanwhile, since what it parts moves with it.
class SplitterBar : public QWidget {
 public:
  SplitterBar(const QString& name, Qt::Orientation orientation, std::function<void(double)> drag)
      : drag(std::move(drag)), orientation(orientation) {
    setObjectName(name);
    setCursor(orientation == Qt::Vertical ? Qt::SplitHCursor : Qt::SplitVCursor);
  }

 protected:
  void mouseMoveEvent(QMouseEvent* event) override {
    if (!(event->buttons() & Qt::LeftButton)) return;
    dragged = true;
    update();
    const QPointF position = event->position() * twipsPerPixel;
    drag(orientation == Qt::Vertical ? position.x() : position.y());
  }
  void mouseReleaseEvent(QMouseEvent*) override {
    dragged = false;
    update();
  }
  void paintEvent(QPaintEvent*) override {
    if (dragged) return;
    QRect line = rect();
    if (orientation == Qt::Vertical)
      line.setWidth(1), line.moveCenter(rect().center());
    else
      line.setHeight(1), line.moveCenter(rect().center());
    QPainter(this).fillRect(line, palette().color(QPalette::Mid));
  }

 private:
  std::function<void(double)> drag;
  Qt::Orientation orientation;
  bool dragged = false;
};

frmMain::frmMain() : Form("frmMain", "Torvane") {
  resize(1280, 760);
  auto* all = new QVBoxLayout(this);
  all->setContentsMargins({});
  all->addWidget(client);
  BuildMenus();
  BuildGauges();
  MainWindow = {this, optX, tbr, Find<QMenu>("mnRecent"), Find<QAction>("mnRestoreBackup"), estado, txtComments};
  AboveConfig.grd = grd;
  AboveConfig.gauge.assign(gauge.begin(), gauge.end());
  AboveChannels.optGroups = optGroups;

  fraSplitterH = new SplitterBar("fraSplitterH", Qt::Vertical, [this](double x) {
    const double left = panels.verticalBarLeft + x;
    if (left < panels.width - 1000 && left >= panels.leastLeft) LayoutMainWindow(x, 0);
  });
  fraSplitterV = new SplitterBar("fraSplitterV", Qt::Horizontal, [this](double y) {
    const double top = panels.horizontalBarTop + y;
    if (top < panels.height - 2000 && top >= panels.leastTop) LayoutMainWindow(0, y);
  });
  for (QWidget* panel :
       std::initializer_list<QWidget*>{tbr, lamp, grd, lstChannels, optX, oGraphs, txtComments, optGroups, picGauges,
                                       fraRealTime, fraRelay, picGPS, fraSplitterH, fraSplitterV, estado, picREC}) {
    panel->setParent(client);
  }
  picAUX->setParent(picGPS);
  lblREC->setParent(picREC);

  for (const auto& [key, width] : {std::pair{"tests", 1500},
                                   {"name", 0},
                                   {"channel", 0},
                                   {"x_val", 2000},
                                   {"comment", 0},
                                   {"sequencer", 1500},
                                   {"warning", 450},
                                   {"connect", 2800},
                                   {"PID_stat", 2200}}) {
    estado->Add(key, width);
  }
  panels.verticalBarLeft = 3600;
  panels.horizontalBarTop = 2900;
}

frmMain::~frmMain() = default;

void frmMain::BuildGauges() {
  for (size_t i = 0; i < gauge.size(); ++i) {
    gauge[i] = Named(new gauge::Dialix41, At("gauge", int(i)));
    gauge[i]->DoNotMove(1);
  }
  const auto both = [this](size_t left) { return Row{gauge[left], gauge[left + 1]}; };
  fraRealTime = Frame("fraRealTime", "Real Time Data", 358, Column{both(2), both(4), both(6)});
  for (const size_t i : {0, 1}) gauge[i]->setParent(picGauges);
}

// --- Layout ----------------------------------------------------------------------------------------------------------

static void Place(QWidget* panel, const QRectF& twips) {
  panel->setGeometry(QRectF(twips.topLeft() / twipsPerPixel, twips.size() / twipsPerPixel).toRect());
}

void frmMain::LayoutMainWindow(double dx, double dy) {
  panels.width = client->width() * twipsPerPixel;
  panels.height = client->height() * twipsPerPixel;
  panels.statusHeight = estado->sizeHint().height() * twipsPerPixel;
  panels.listBesideChart = Config.arrange;
  panels.verticalBarLeft += dx;
  panels.horizontalBarTop += dy;
  panels.Arrange();

  Place(tbr, panels.toolbar);
  Place(grd, panels.grid);
  Place(lstChannels, panels.list);
  Place(optX, panels.viewTabs);
  Place(oGraphs, panels.chart);
  Place(estado, panels.status);
  Place(fraSplitterH, panels.verticalBar);
  Place(fraSplitterV, panels.horizontalBar);
}

void frmMain::Resize() {
  if (isMinimized() || frameGeometry().width() < 7000 / twipsPerPixel ||
      frameGeometry().height() < 6000 / twipsPerPixel) {
    return;
  }
  LayoutMainWindow();
}

}  // namespace app
