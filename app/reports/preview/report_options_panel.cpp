#include "app/reports/preview/report_options_panel.h"

#include "app/config/config.h"
#include "app/reports/page/report_page.h"
#include "app/reports/page/report_pictures.h"
#include "app/reports/preview/frm_print_columns.h"
#include "shared/channel_fields.h"
#include "shared/test_fields.h"

namespace app {

using namespace platform;
using namespace shared;

static constexpr size_t firstAdditionalColumn = 4;

static int32_t& GradientColour(int index) {
  return index == 0 ? Config.print_bg_col0 : Config.print_bg_col1;
}

static QComboBox* ChannelChoice(const QString& name) {
  QComboBox* list = Combo(name);
  list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
  list->setMinimumContentsLength(18);
  return list;
}

ReportOptionsPanel::ReportOptionsPanel(std::function<void()> accepted) {
  const auto accept = [this, accepted] {
    ReadOptionsPanel();
    accepted();
  };
  const Item types = optReportType.Options(
      "optReportType", {{"Screenshot Type", 606}, {"Standard Chart (HP, TQ vs Engine RPM)", 607}, {"Standard Type 2"}},
      [this](int) { ApplyPanelRules(); });
  const Column options{Row{Column{Frame(At("fraPrinter", 1), "Report Type", 605, Column{types}), PrintFrame()},
                           Column{BackgroundFrame(), DataTableFrame()}, ChartFrame()},
                       Row{"Operator's email", txtOperatorsEmail = Text("txtOperatorsEmail", Chars{36}), Spring,
                           Button("cmdAceptar", "&OK", 79, Confirms, accept),
                           Button("cmdCloseConfig", "X", Tip{"Apply and close"}, accept)}};
  Give(this, Column{Spring, Row{Spring, options, Spring}, Spring});
}

QCheckBox* ReportOptionsPanel::Flag(const char* name, const QString& caption, const Tag& tag, int16_t& option) {
  return flags.emplace_back(Check(name, caption, tag, [this] { ApplyPanelRules(); }), &option).first;
}

QWidget* ReportOptionsPanel::PrintFrame() {
  return Frame(
      At("fraPrinter", 0), "Print", 117,
      Column{Row{Flag("chkLogo", "Print logo", 119, Config.logo), Spring,
                 Button("cmdUploadLogo", "Choose Logo...", [] { UploadLogo(); })},
             Flag("chkPrintDynoDetails", "Print Dyno Details", 420, Config.print_dyno_details),
             Flag("chkApaisado", "Force Landscape", 118, Config.landscape),
             Flag("chkDark", "Dark colors when printing", 258, Config.dark_print),
             Flag("chkGroupPrint", "Group Tests in one sheet", 608, Config.group_tests),
             Flag("chkTorqueDash", "Draw Torque as Dash line", 744, Config.torque_dash),
             Flag("chkRPMstart0", "RPM axis starts at 0", 769, Config.rpm_starts_0),
             Fields{{Caption("Line Thickness", 721),
                     txtReportLineThickness = Text("txtReportLineThickness", Chars{4}, RightAligned)},
                    {Caption("Test Info Columns", 421), Button("cmdColumns", "...", Tip{"Choose the columns"},
                                                               [] { ShowFormSafe<frmPrintColumns>(true); })}}});
}

QWidget* ReportOptionsPanel::BackgroundFrame() {
  const auto swatch = [this](int i) {
    return lblbackground[size_t(i)] = Button(At("lblbackground", i), i == 0 ? "Edges" : "Middle", [this, i] {
             const QPointer<QWidget> self = this;
             GradientColour(i) = PickColour(GradientColour(i)) & 0xFFFFFF;
             if (self) ShowSwatches();
           });
  };
  const Item kinds = optBackground.Options("optBackground", {{"None"}, {"Show Water Mark"}, {"Background Gradient"}},
                                           [](int kind) { Config.print_bg_type = int16_t(kind); });
  return Frame("fraBackground", "Background",
               Column{kinds, Row{Many(2, swatch)},
                      Row{Flag("chkStretchWaterMark", "Stretch Water Mark", {}, Config.print_StretchWaterMark), Spring,
                          Button("cmdUploadWaterMark", "Choose...", [] { UploadWatermark(); })},
                      Flag("chkScalesShadow", "Shadow Scales Background", 777, Config.report_scales_shadow)});
}

QWidget* ReportOptionsPanel::DataTableFrame() {
  return Frame("fraDataTable", "Data Table", 424,
               Column{Fields{{Caption("Data at Page", 422), cmbDataTable = Combo("cmbDataTable", Chars{16})},
                             {Caption("RPM step", 206),
                              cmbSalto = Combo("cmbSalto", Chars{16}, Entries{{"100", "250", "500", "1000"}})}},
                      Caption("Additional Columns:", 70),
                      Many(4, [this](int i) { return cmbColumns[size_t(i)] = ChannelChoice(At("cmbColumns", i)); })});
}

QWidget* ReportOptionsPanel::ChartFrame() {
  const Column curves{Flag("chkShowWheelHPchart", "Show Wheel Power", {}, Config.show_wheel_hp_chart),
                      Flag("chkShowTQchart", "Show Torque", {}, Config.show_tq_chart),
                      Flag("chkShowEngineHPchart", "Show Engine Power", {}, Config.show_engine_hp_chart),
                      Flag("chkShowLossesChart", "Show Friction Losses", 770, Config.show_losses_chart),
                      Flag("chkShowAuxTqGraph", "Show Aux Torque", {}, Config.show_aux_tq_chart),
                      Flag("chkShowHP_KW", "Show Power in HP and KW", {}, Config.report_show_hp_kw)};
  const Column marks{Flag("chkReportShowPeak", "Show Peak Values", {}, Config.report_show_peak_Values),
                     Flag("chkInvertSides", "Invert TQ and HP sides", 776, Config.report_invert_hp_tq_sides),
                     Flag("chk5252RPMchart", "5252 RPM Crossing (HP + FT*LB)", 610, Config.print_5252_rpm),
                     Flag("chkReportThickLine", "Highlight selected test (thick line)", 611, Config.thick_line),
                     Flag("chkColorfulText", "Colorful Text", {}, Config.report_colorful_text),
                     Flag("chkShowLegend", "Show \"Legend\" box", {}, Config.report_show_legend)};
  const auto channel = [this](int i) { return cmbChannels[size_t(i)] = ChannelChoice(At("cmbChannels", i)); };
  const Column options{
      Row{curves, marks}, Row{Spring, "Position (X%,Y%)", txtLegendPosition = Text("txtLegendPosition", Chars{8})},
      Flag("chkEnableSecondChart", "Enable Second Chart (typically for Lambda)", 612, Config.enable_second_chart)};
  return Panel(
      "fraChartOptions",
      Column{Frame("fraCurves", "Chart Options", options),
             Frame("fraSecondChart", "2nd Graph, Channels", 616,
                   Column{Flag("chkShowAtFirstGraph", "Show also at first graph", {}, Config.show_also_at_first_graph),
                          Fields{{channel(0), channel(1)}, {channel(2), channel(3)}}}),
             Frame("fraMinValues", "HP && TQ Starting Values", 613,
                   Column{optStartingValues.Options("optStartingValues", {{"HP && TQ Start at Min Values", 614},
                                                                          {"HP && TQ Start at Zero", 615}})})});
}

void ReportOptionsPanel::ShowSwatches() {
  for (int i = 0; i < 2; ++i) {
    QPixmap sample(16, 16);
    sample.fill(Qt::gray);
    QPainter(&sample).fillRect(1, 1, 14, 14, Colour(GradientColour(i)));
    lblbackground[size_t(i)]->setIcon(sample);
  }
}

void ReportOptionsPanel::LoadOptionsPanel() {
  isFilling = true;  // the rules would judge what the last opening left
  for (const auto& [box, option] : flags) box->setChecked(*option != 0);
  const int channels = EngineControl->Test(TEST_GRD, TD_Channels).toInt();
  for (size_t i = 0; i < 4; ++i) {
    for (QComboBox* list : {cmbColumns[i], cmbChannels[i]}) {
      list->clear();
      list->addItem(" ", 0);
    }
    cmbColumns[i]->addItem("01-" + LangText(texts::Time), 1);
    for (int channel = 0; channel < channels; ++channel) {
      const int key = EngineControl->Gch(channel, ch_key).toInt();
      const QString name = EngineControl->Gch(channel, ch_name).toString();
      cmbColumns[i]->addItem(HexText(key) + '-' + name, key);
      cmbChannels[i]->addItem(name, key);
    }
    cmbColumns[i]->setCurrentIndex(std::max(0, cmbColumns[i]->findData(Config.column[firstAdditionalColumn + i])));
    cmbChannels[i]->setCurrentIndex(std::max(0, cmbChannels[i]->findData(Config.report_channel[i])));
  }
  cmbDataTable->clear();
  cmbDataTable->addItems({LangText(texts::None), LangText(texts::FirstPage), LangText(texts::SecondPage)});
  cmbDataTable->setCurrentIndex(Config.print_data_page);
  cmbSalto->setCurrentIndex(Config.rpm_step);
  optBackground.Index(Config.print_bg_type);
  ShowSwatches();
  optReportType.Index(Config.report_type);
  optStartingValues.Index(Config.min_Values_zero != 0);
  txtReportLineThickness->setText(QString::number(Config.report_line_thickness));
  txtLegendPosition->setText(Config.report_legend_position);
  txtOperatorsEmail->setText(Config.operators_email);
  isFilling = false;
  ApplyPanelRules();
}

void ReportOptionsPanel::ApplyPanelRules() {
  if (isFilling) return;
  const int type = optReportType.Index();
  const auto enable = [this](const QString& names, bool enabled) {
    for (const QString& name : names.split(' ')) findChild<QWidget*>(name)->setEnabled(enabled);
  };
  enable("fraChartOptions", type != ScreenshotReport);
  enable("chkShowTQchart chkShowEngineHPchart chkShowLossesChart", !Config.show_only_whp);
  enable("chkShowHP_KW chkShowLegend chkColorfulText", type == SummaryReport);
  enable("fraDataTable cmdColumns", type != SummaryReport);
  enable("chkShowAtFirstGraph", type == StandardReport);
  if (Config.show_only_whp) {
    for (const char* name : {"chkShowTQchart", "chkShowEngineHPchart", "chkShowLossesChart"})
      Box(name)->setChecked(false);
  }
  const bool showsLosses = Box("chkShowLossesChart")->isChecked();
  if (showsLosses) optStartingValues.Index(1);
  enable("fraMinValues", !showsLosses && !Box("chk5252RPMchart")->isChecked());
  if (type == ScreenshotReport) Box("chkEnableSecondChart")->setChecked(false);
  Config.enable_second_chart = Box("chkEnableSecondChart")->isChecked();
  enable("fraSecondChart", Config.enable_second_chart);
}

void ReportOptionsPanel::ReadOptionsPanel() {
  for (const auto& [box, option] : flags) *option = box->isChecked();
  for (size_t i = 0; i < 4; ++i) {
    Config.column[firstAdditionalColumn + i] = cmbColumns[i]->currentData().toInt();
    Config.report_channel[i] = cmbChannels[i]->currentData().toInt();
  }
  Config.rpm_step = int16_t(cmbSalto->currentIndex());
  Config.print_data_page = int16_t(cmbDataTable->currentIndex());
  if (optReportType.Index() >= 0) Config.report_type = optReportType.Index();
  Config.min_Values_zero = optStartingValues.Index() == 1;
  Config.report_line_thickness = ToInteger(ParseDecimal(txtReportLineThickness->text()));
  Config.report_legend_position = txtLegendPosition->text();
  Config.operators_email = txtOperatorsEmail->text();
}

}  // namespace app
