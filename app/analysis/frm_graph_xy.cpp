/*
 * Draws the tests over a channel chosen in a box at the top right, with a legend of peaks on top.
 * The engine control renders the chart into a pixmap, which is kept until the size, the channel or
 * the tests change; then Update discards it and the next paint draws it anew. The chosen channel
 * is held as a key and not as an index, since the same channel can have another index in another
 * test.
 */
#include "app/analysis/analysis.h"
#include "app/analysis/tool_windows.h"
#include "app/configwindows/configwindows.h"
#include "app/gauges/gauges.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/test_fields.h"

namespace app {

using namespace platform;
using namespace shared;

// Power and torque of the tests over a channel of the operator's choice.
class frmGraphXY : public ProgramWindow, public FollowingWindow {
 public:
  frmGraphXY() : ProgramWindow("frmGraphXY", "GraphXY", {}, Translated | Placed | EscCloses) {
    cmbChannel = Combo("cmbChannel", Width{197}, [this] { Choose(); });
    // The box lies over the chart without a layout, so Resize has to place it.
    cmbChannel->setParent(this);
    setMinimumSize(520, 300);
    resize(900, 600);
  }

  void Load() override {
    // The key is stored as hexadecimal text, in the form that Choose saves.
    xKey = HexToLong(GetSettingValue(settingsOwner, objectName(), "sel_key", HexText(CH_TORQUE)));
    FillChannels();
  }
  void Resize() override {
    cmbChannel->adjustSize();
    cmbChannel->move(width() - cmbChannel->width(), 0);
    Update();
  }
  void TestsChanged() override {
    // An empty box means that there were no channels to list so far, as when the window was opened
    // before any test.
    if (cmbChannel->count() == 0) FillChannels();
    Update();
  }

 private:
  static QVariant Info(int channel, int item) {
    return EngineControl->Info(EngineControl->TestSelCUR(), channel, item);
  }
  // Gives 0 without tests, so the loops over the channels do not ask for a selected test that does
  // not exist.
  static int Channels() { return HasTests() ? ToLong(TestValue(EngineControl->TestSelCUR(), TD_Channels)) : 0; }

  void FillChannels() {
    // The first entry added to an empty box becomes the current one. While loading, Choose ignores
    // this; otherwise it would replace xKey and the stored key by that entry.
    const Loading loading(this);
    for (int channel = 0; channel < Channels(); ++channel) {
      const int key = Info(channel, ch_key).toInt();
      cmbChannel->addItem(ChannelEntry(key, Info(channel, ch_name).toString()), key);
    }
    // If the test lacks the channel, findData gives -1 and the box shows no choice, but xKey is
    // kept.
    cmbChannel->setCurrentIndex(cmbChannel->findData(xKey));
  }

  void Choose() {
    if (cargando) return;
    xKey = cmbChannel->currentData().toInt();
    // Takes the first two characters of the entry, which Load reads back as a hexadecimal number.
    SaveSettingValue(settingsOwner, objectName(), "sel_key", cmbChannel->currentText().left(2));
    Update();
  }

  // Drawn when it is seen, once for many changes.
  void Update() {
    // A null pixmap is the sign that the chart is out of date.
    chart = {};
    update();
  }

  void paintEvent(QPaintEvent*) override {
    if (chart.isNull() && EngineControl) {
      // Sized in device pixels to stay sharp: at a ratio of 2, a window of 900 by 600 gets 1800 by
      // 1200. Drawing still goes by the window's own coordinates.
      chart = QPixmap(size() * devicePixelRatioF());
      chart.setDevicePixelRatio(devicePixelRatioF());
      chart.fill(Qt::black);
      QPainter painter(&chart);
      DrawChart(painter);
    }
    QPainter(this).drawPixmap(0, 0, chart);
  }

  void DrawChart(QPainter& painter) const {
    if (!HasTests()) {
      painter.setPen(Qt::green);
      return painter.drawText(rect(), Qt::AlignCenter, "Open or record a test to see it here.");
    }
    // The reports share this view.
    const std::pair<int, QVariant> options[] = {{VO_CHART_MODE, 1},
                                                {VO_FILTER, "23"},
                                                {VO_SCALES_QUEUE, "23"},
                                                {VO_PRINT_PAGE, -1},
                                                {VO_ANTIALIASING, 1},
                                                {VO_PRINT_MODE, xKey},
                                                {VO_BACKCOLOR, ToLong(TextValue(back_str))}};
    for (const auto& [option, value] : options) EngineControl->SetViewOptions(VI_REPORT, option, value);
    // Whatever Render changes in the painter is undone before the legend is drawn.
    painter.save();
    EngineControl->Render(0, &painter, width(), height(), 0);
    painter.restore();
    DrawLegend(painter);
  }

  // Each visible channel of the selected test: its name, its peak, and where that lies on the X axis.
  std::vector<QStringList> LegendLines() const {
    // Without the chosen channel in this test x is -1, and the cells of the last column stay
    // empty.
    const int test = EngineControl->TestSelCUR(), x = EngineControl->FindCh(test, xKey);
    const auto text = [test](int channel, int at) {
      if (channel < 0) return QString();
      const ShownUnit unit = UnitOf(test, channel);
      return NumberOrDash(unit.Shown(EngineControl->DataMatrixF(test, at, channel)), Info(channel, ch_decs).toInt()) +
             ' ' + unit.text;
    };
    std::vector<QStringList> lines{{QString(), QString(), x < 0 ? QString() : Info(x, ch_name).toString()}};
    for (int channel = 0; channel < Channels(); ++channel) {
      if (!Info(channel, ch_visible).toInt()) continue;
      // The sample at which the channel peaks. Reading the X channel at the same sample gives the
      // place of the peak on the axis.
      const int at = Info(channel, ch_maxAT).toInt();
      lines.push_back({Info(channel, ch_name).toString(), text(channel, at), text(x, at)});
    }
    return lines;
  }

  void DrawLegend(QPainter& painter) const {
    QFont large = font();
    large.setPointSizeF(large.pointSizeF() * 1.5);
    painter.setFont(large);
    const std::vector<QStringList> lines = LegendLines();
    const QFontMetrics metrics = painter.fontMetrics();
    const int lineHeight = std::max(22, metrics.height());
    int edges[] = {110, 220, 340, 500};  // a long name moves them on
    // Goes from left to right, since each column starts from the final edge of the one before. A
    // name 150 wide moves the second column from 220 to 110 + 150 + 12 = 272; a value 60 wide
    // there then moves the third from 340 to 344.
    for (int col = 0; col < 3; ++col) {
      for (const QStringList& line : lines) {
        edges[col + 1] = std::max(edges[col + 1], edges[col] + metrics.horizontalAdvance(line[col]) + 12);
      }
    }
    painter.setPen(Qt::green);
    painter.setBrush(Qt::black);
    painter.drawRect(QRect(QPoint(100, 20), QPoint(edges[3], 38 + lineHeight * int(lines.size()))));
    // drawText takes the baseline, so the ascent is added to the top of the first line.
    int y = 30 + metrics.ascent();
    for (const QStringList& line : lines) {
      for (int col = 0; col < 3; ++col) painter.drawText(edges[col], y, line[col]);
      y += lineHeight;
    }
  }

  QComboBox* cmbChannel;
  int xKey = CH_TORQUE;
  QPixmap chart;
};

void ShowGraphXY() {
  ShowFormSafe<frmGraphXY>();
}

}  // namespace app
