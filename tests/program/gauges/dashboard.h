#pragma once

#include "app/gauges/frm_box_properties.h"
#include "app/gauges/frm_gauge.h"
#include "app/gauges/gauges.h"
#include "app/gauges/mdi_gauge.h"
#include "tests/app/mainwindow/whole_program.h"

// The program on its bench, with the dashboard open after the first Start.
class Dashboard : public testing::Test, public WholeProgram {
 protected:
  using Box = gauge::Dialix41;

  Dashboard() { platform::ApplyLooks(*qApp); }

  void Open() {
    if (!platform::Loaded<app::frmMain>()) Start();
    ASSERT_TRUE(AwaitConnection());
    Pass(1);
    Press(Qt::Key_F5);
    ASSERT_TRUE(Await(app::IsGaugeFrameOpen, 2));
    Pass(0.1);
  }
  static app::frmGauge& Gauges() { return *platform::Loaded<app::frmGauge>(); }
  static app::MDIgauge& Frame() { return *platform::Loaded<app::MDIgauge>(); }
  static Box* BoxOf(int key) {
    for (Box* box : Gauges().ShownBoxes()) {
      if (box->Key() == key) return box;
    }
    return nullptr;
  }
  static void Click(Box* box) { QTest::mouseClick(box, Qt::LeftButton); }
  static void Command(const QString& entry) {
    Gauges().Find<QAction>(entry)->trigger();
    Pass(0.1);
  }
  // All that a layout keeps of the boxes but their numbers, the topmost first.
  static QStringList Boxes() {
    QStringList records;
    for (Box* box : Gauges().ShownBoxes()) records << app::RecordText(app::SaveGaugeBox(box)).section(',', 1);
    return records;
  }
};
