/*
 * Plots live torque against a chosen channel in a gauge slot and shows the point where torque was
 * highest, beside five numeric gauges. Load reads the channel and the axis limits from the
 * settings, binds the slot to the picture and calls ApplySetup, which hands the limits and
 * channels to the plot and the gauges. After that Tick feeds the slot every 30 ms and reads the
 * peak back, since the slot and not this window keeps it. Typed limits act at once but are saved
 * only with OK.
 */
#include "app/analysis/analysis.h"
#include "app/analysis/tool_windows.h"
#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/configwindows/configwindows.h"
#include "gauge/dialix50/dialix50.h"
#include "platform/text.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"

namespace app {

using namespace platform;
using namespace shared;

// The live torque over another live channel, such as the ignition advance, and where it has been highest.
class frmTQpeak : public ProgramWindow, public LiveWindow {
 public:
  frmTQpeak()
      : ProgramWindow("frmTQpeak", "Torque Peak Detection", 814, KeepsFontSizes | Placed | BenchKeys | EscCloses) {
    Content(Row{
        Column{Many(5, [this](int i) { return NewGauge(i); }), Spring,
               Button("cmdRestart", "Restart", 817, [this] { Restart(); })},
        Column{picGraph = Picture("picGraph"), lblResult = Label("lblResult", "-", FontSize{28}, Centred)},
    });
    Menus({Menu("mnOptions", "Options", 42,
                {Entry("mnSetup", "Setup", 816, [this] { ShowSetup(); }),
                 Entry("mnSavePicture", "Save Image", 243, [this] { SavePicture(); })})});
    resize(920, 620);
    picGraph->setMinimumSize(460, 320);
    picGraph->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    lblResult->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);  // another size would restart the peak
    connect(picGraph, &PictureBox::MouseDown, this, [this](int, int, double x, double y) {
      constexpr int axisBand = 1000;
      // A press on the left edge or along the bottom, where the axes are, opens the setup.
      if (x < axisBand || y > picGraph->ScaleHeight() - axisBand) ShowSetup();
    });

    const auto limit = [this](const char* name) {
      return NumberBox(name, NumberLimits{-1e6, 1e6}, [this] { ApplySetup(); });
    };
    // clang-format off
    fraSetup = Frame("fraSetup", "Setup", 816, Hidden, Column{
        Row{Frame("Frame1", "Y Axis", Fields{{"Min TQ", txtMinTQ = limit("txtMinTQ")}, {"Max TQ", txtMaxTQ = limit("txtMaxTQ")}}),
            Frame("Frame2", "X Axis", Fields{{"Channel", cmbChannel = Combo("cmbChannel", [this] { ApplySetup(); })},
                                             {"Min val", txtMinX = limit("txtMinX")}, {"Max val", txtMaxX = limit("txtMaxX")}})},
        ButtonRow{Button("cmdAceptar", "OK", 79, Confirms, [this] { AcceptSetup(); })}});
    // clang-format on
    fraSetup->setParent(this);
    // The frame floats over the gauges and the graph, outside their layout, so it has to paint its
    // own background.
    fraSetup->setAutoFillBackground(true);
    fraSetup->hide();
  }

  void Load() override {
    {
      // Filling the list and the boxes can call ApplySetup, which returns while cargando is set.
      // The block ends the guard before the real call further down, which would otherwise do
      // nothing as well.
      const Loading loading(this);
      xKey = HexToLong(GetSettingValue(settingsOwner, section, "channel", HexText(CH_OBD_ADV_TIME_1)));
      for (int live = 0; live < ChannelCount(); ++live) {
        const int key = EngineControl->Gch(live, ch_key).toInt();
        cmbChannel->addItem(ChannelEntry(key, EngineControl->Gch(live, ch_name).toString()), key);
      }
      // A saved channel that the unit does not list gives -1: the list shows no choice, and xKey
      // keeps the saved key.
      cmbChannel->setCurrentIndex(cmbChannel->findData(xKey));
      for (const Limit& limit : Limits()) limit.box->Show(BoundToSetting(section, limit.key, limit.fallback).get());
    }
    // The slot lets go of a picture box that is deleted.
    DD_Set_HWND(slot, picGraph, gauge::DD_XY_PLOT);
    constexpr int red = 255, plotStyle = 7;
    DD_Set_Prop(slot, gauge::DD_LOCK, 1);
    // Offset 1 addresses the torque curve; offset 0 is the X channel, which ApplySetup sets. Tick
    // passes the same numbers with the values.
    DD_Set_Prop(slot, gauge::DD_KEY + 1, CH_TORQUE);
    DD_Set_Prop(slot, gauge::DD_MASK, 1);
    DD_Set_Prop(slot, gauge::DD_COLOUR + 1, red);
    DD_Set_Prop(slot, gauge::DD_STYLE, plotStyle);
    ApplySetup();
    DecideOnLiveData();
    Timer1.start();
  }

  void Resize() override {
    // No layout places the frame, so it is fitted to its contents and centred by hand.
    fraSetup->adjustSize();
    fraSetup->move(rect().center() - fraSetup->rect().center());
  }

  void Unload() override { DecideOnLiveData(); }

 private:
  static constexpr int16_t slot = 0;
  static constexpr const char* section = "TQ_peak";

  // Joins a number box with its setting, its default and the plot property it drives, so that
  // loading, applying and saving all walk one table.
  struct Limit {
    NumberField* box;
    const char* key;
    double fallback;
    int16_t property;
  };
  // Copies the box pointers on each call, so it may be used only after the constructor has made
  // the boxes.
  std::array<Limit, 4> Limits() const {
    return {{{txtMinTQ, "min_tq", 100, gauge::DD_MIN},
             {txtMaxTQ, "max_tq", 400, gauge::DD_MAX},
             {txtMinX, "min_x", 10, gauge::DD_X_MIN},
             {txtMaxX, "max_x", 40, gauge::DD_X_MAX}}};
  }

  // Also enters the gauge in gauges, whose order decides which channel ApplySetup gives it.
  QWidget* NewGauge(int index) {
    auto* number = gauges[size_t(index)] = Named(new gauge::Dialix41, At("gauge", index));
    number->DoNotMove(1);
    number->Type(gauge::E_NUMBER);
    number->Style(gauge::GS_BLUE_SHORT);
    number->decs(1);
    number->Max(1000);
    number->setFixedSize(160, 80);
    return number;
  }

  void ShowSetup() {
    Resize();
    fraSetup->show();
    fraSetup->raise();
    txtMinTQ->setFocus();
  }

  // Restarts the peak.
  void ApplySetup() {
    if (cargando) return;
    constexpr double leastSpan = 10;
    if (txtMinTQ->Value() < 1) txtMinTQ->Show(1);
    // The top of the torque axis is pushed up to stay at least 10 above the bottom: 395 and 400
    // become 395 and 405.
    if (txtMinTQ->Value() + leastSpan > txtMaxTQ->Value()) txtMaxTQ->Show(txtMinTQ->Value() + leastSpan);
    DD_Set_Prop(slot, gauge::DD_KEY, float(xKey));
    for (const Limit& limit : Limits()) DD_Set_Prop(slot, limit.property, float(limit.box->Value()));
    const auto torque = [](int item) { return ToBytes(EngineControl->GchKey(CH_TORQUE, item).toString()); };
    DD_Set_Text(slot, torque(ch_name), torque(ch_unit));
    // One key for each gauge, from the top down; it must have as many entries as gauges.
    const int shown[] = {CH_TORQUE, xKey, CH_OBD_ENGINE, CH_OBD_THROTTLE, CH_OBD_ENGINE_TEMP};
    for (size_t i = 0; i < gauges.size(); ++i) {
      gauges[i]->Key(shown[i]);
      gauges[i]->Caption(EngineControl->GchKey(shown[i], ch_name).toString());
      gauges[i]->Units(EngineControl->GchKey(shown[i], ch_unit).toString());
    }
  }

  void AcceptSetup() {
    // The chosen channel takes effect only here. With nothing selected the former one stays.
    if (cmbChannel->currentIndex() >= 0) xKey = cmbChannel->currentData().toInt();
    // Comes before saving, because it may correct the torque limits, and the corrected text is
    // what should be stored.
    ApplySetup();
    SaveSettingValue(settingsOwner, section, "channel", HexText(xKey));
    for (const Limit& limit : Limits()) SaveSettingValue(settingsOwner, section, limit.key, limit.box->text());
    fraSetup->hide();
  }

  void Restart() {
    lblResult->clear();
    DD_Set_Value(slot, 0, gauge::DD_RESTART);
  }

  // A channel that has timed out gives missingNumber, which Tick recognises as not finite.
  static float Live(int key) {
    return EngineControl->ChTimeout(key) > 0 ? EngineControl->ChValue(key) : float(missingNumber);
  }

  void Tick() {
    if (!EngineControl) return;
    for (gauge::Dialix41* number : gauges) {
      const float value = Live(number->Key());
      // Changed only when the state differs, not on each tick. A disabled gauge gets no new value.
      if (number->enabled() != std::isfinite(value)) number->enabled(std::isfinite(value));
      if (number->enabled()) number->Value(0, value);
    }
    // Torque goes first, because setting the X value draws the point; the other way round, a new X
    // would be paired with the torque of the previous tick.
    DD_Set_Value(slot, Live(CH_TORQUE), 1);
    DD_Set_Value(slot, Live(xKey), 0);  // this one draws
    const auto text = [](float value, int key) {
      return NumberOrDash(value, EngineControl->GchKey(key, ch_decs).toInt()) + ' ' +
             EngineControl->GchKey(key, ch_unit).toString();
    };
    // Both being 0 is read as no peak yet, as after a restart, and shows a dash.
    const float torque = DD_Get_Prop(slot, gauge::DD_PEAK_Y), x = DD_Get_Prop(slot, gauge::DD_PEAK_X);
    lblResult->setText(torque == 0 && x == 0 ? "-" : text(torque, CH_TORQUE) + " @ " + text(x, xKey));
  }

  // As it was when the operator asked for it.
  void SavePicture() {
    // Drawn before the file dialog opens, since the timer may go on changing the plot while the
    // operator picks a name.
    QImage picture(picGraph->size(), QImage::Format_RGB32);
    picture.fill(Qt::black);
    DD_Render(slot, &picture);
    {
      // The block ends the painter before the image is saved, as an image should not be used while
      // it is being painted on.
      QPainter painter(&picture);
      QFont large = font();
      large.setPointSize(30);
      painter.setFont(large);
      painter.setPen(Qt::green);
      painter.drawText(picture.rect(), Qt::AlignHCenter | Qt::AlignTop, lblResult->text());
    }
    const QString path = AskSaveFile(LangText(texts::SaveImage), LangText(texts::ImageFileTypes), "Image", "*.png");
    if (path.isEmpty()) return;
    const QString failure = Failure([&] { PicSave().mySavePicture(picture, path, 70); });
    if (!failure.isEmpty()) ShowMessage(failure, MessageIcon::Warning, LangText(texts::SaveImage));
  }

  std::array<gauge::Dialix41*, 5> gauges{};
  PictureBox* picGraph;
  QLabel* lblResult;
  QGroupBox* fraSetup;
  QComboBox* cmbChannel;
  NumberField *txtMinTQ, *txtMaxTQ, *txtMinX, *txtMaxX;
  int xKey = CH_OBD_ADV_TIME_1;
  Timer Timer1{this, 30, [this] { Tick(); }};
};

void ShowTQpeak() {
  ShowFormSafe<frmTQpeak>();
}

}  // namespace app
