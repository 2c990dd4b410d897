#include "app/gauges/frm_box_properties.h"

#include <QWindow>

#include "app/gauges/frm_gauge.h"
#include "platform/forms/final_size.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"

namespace app {

using namespace platform;
using namespace shared;
using namespace gauge;

frmBoxProperties::frmBoxProperties()
    : ProgramWindow("frmBoxProperties", "Box properties", {}, Translated | Placed | EscCloses, Border::Fixed) {
  const Loading loading(this);
  Content(Column{
      Row{Column{Frame("fraCombos", "", ChannelFields()), Frame("fraLimits", "", LimitFields()), Spring},
          Frame("fraColours", "All colours are shared by all gauges", LooksFields())},
      ButtonRow{Button("cmdAceptar", "&OK", 79, Confirms, [this] { close(); })},
  });
}

Layout frmBoxProperties::ChannelFields() {
  QStringList sizes;
  for (int i = 1; i <= 14; ++i) sizes << 'x' + QString::number(i);
  lblBox = Label("lblBox", "0", Bold);
  cmbType = Combo("cmbType", Entries{{"Gauge", "Number", "Termo", "Scroller"}}, [this] {
    if (!IsEditing()) return;
    SetBoxKind(edit_ctl, cmbType->currentIndex());
    LayoutChannelRows();
  });
  cmbSize = Combo("cmbSize", Entries{sizes}, [this] {
    if (!IsEditing()) return;
    const int side = (cmbSize->currentIndex() + 1) * size_step;
    edit_ctl->resize(side, edit_ctl->Type() == E_NUMBER ? side / 2 : side);
  });
  const auto row = [this](int i) -> std::vector<Item> {
    lblAssignedChannel[size_t(i)] = Label(At("lblAssignedChannel", i), "Assigned channel");
    cmbChannel[size_t(i)] = Combo(At("cmbChannel", i), [this, i] { ChooseChannel(i); });
    cmbChannel[size_t(i)]->setMaxVisibleItems(25);
    return {lblAssignedChannel[size_t(i)], cmbChannel[size_t(i)]};
  };
  const Fields rows{row(0), row(1), row(2), row(3), row(4), row(5)};
  chkShowAllCh = Check("chkShowAllCh", "Show All", [this] {
    if (cargando) return;
    SaveSettingValue(settingsOwner, objectName(), "ShowAllCh", chkShowAllCh->isChecked());
    FillChannelLists();
  });
  return Column{Row{"Box", lblBox, Spring, cmbType, cmbSize}, rows,
                Row{chkShowAllCh, Spring, Button("cmdChannels", "Update Channels", 53, [this] { UpdateChannels(); })}};
}

Layout frmBoxProperties::LimitFields() {
  const auto field = [this](const char* name, std::function<void(float)> store) {
    QLineEdit* text = Text(name, Chars{9}, RightAligned);
    text->setText("0");
    Give(text, Validate{[this, text, store] {
           if (IsEditing()) store(float(std::clamp(ParseDecimal(text->text()), -1e9, 1e9)));
         }});
    return text;
  };
  const auto storeUpper = [this](float value) {
    edit_ctl->Max(value);
    ApplyRangeToSharedMaxima();
  };
  return Column{Fields{
      {Caption("Speed", 260), cmbOptions = Combo("cmbOptions", Disabled, [this] { ChooseOption(); })},
      {Caption("Upper Bound", 187), txtUppB = field("txtUppB", storeUpper)},
      {Caption("Lower Bound", 254), txtLowB = field("txtLowB", [this](float value) { edit_ctl->Min(value); })},
      {Caption("Decimals", 204), txtDecimals = field("txtDecimals", [this](float value) { StoreDecimals(value); })},
      {Caption("Warning Max", 700),
       txtWarningMax = field("txtWarningMax", [this](float value) { StoreWarning(ch_alarm_max, value); }),
       "(0 = NO WARNING)"},
      {Caption("Warning Min", 701),
       txtWarningMin = field("txtWarningMin", [this](float value) { StoreWarning(ch_alarm_min, value); })},
      {"Warning Time", txtWarningTime = field("txtWarningTime", [this](float value) { edit_ctl->WarningTime(value); }),
       "s"},
  }};
}

void frmBoxProperties::Load() {
  const Loading loading(this);
  chkShowAllCh->setChecked(TextValue(GetSettingValue(settingsOwner, objectName(), "ShowAllCh", "1")) != 0);
  cmbOptions->addItems({LangText(texts::Rpm), LangText(texts::Speed)});
  for (size_t i = 0; i < cmbChannel.size(); ++i)
    lblAssignedChannel[i]->setText(LangText(texts::AssignedChannel) + ' ' + QString::number(i + 1));
  FillChannelLists();
  LayoutChannelRows();
  DrawColourChart();
}

void frmBoxProperties::Activate() {
  ShowPickerColour(*this, BackColour(picColor[size_t(sel_colour)]));  // another window may have had the charts
}

void frmBoxProperties::Unload() {
  if (Timer1.isActive()) Spread();  // OK came sooner than the timer
  ReleaseColourChart();
}

// It may stay open during a run.
void frmBoxProperties::KeyDown(int& key, int shift) {
  if (key == keys::F5 && shift == 0 && !keys::IsRepeat()) hooks::NextRunState(0);
}

void frmBoxProperties::OfferOnlyChannel() {
  CommitField();
  only_channel = true;
  for (const char* name :
       {"cmbType", "cmbSize", "chkShowAllCh", "cmdChannels", "txtUppB", "txtLowB", "txtWarningTime", "fraColours"}) {
    Find(name)->setEnabled(false);
  }
}

void frmBoxProperties::ShowFor(Dialix41* box) {
  UpdateProp(box);
  if (!windowHandle()) TakeFinalSize(this);
  create();
  QWindow* owner = box->window()->windowHandle();
  if (windowHandle()->transientParent() != owner) hide();  // the desktop learns of an owner when a window is shown
  SetOwner(windowHandle(), owner);
  ShowForm(this, false);
}

void frmBoxProperties::UpdateProp(Dialix41* box) {
  CommitField();  // what was typed is for the last box
  edit_ctl = box->Type() == E_STATUS ? nullptr : box;
  if (!edit_ctl) return;
  const Loading loading(this);
  lblBox->setText(BoxNumber(box));
  cmbType->setCurrentIndex(box->Type());
  size_step = box->Type() == E_NUMBER ? 80 : box->Type() == E_TERMO ? 13 : 60;
  if (box->Type() == E_SCROLLER && box->Speed() < 1) box->Speed(1);
  LayoutChannelRows();
  const int size = box->width() / size_step - 1;
  if (!only_channel && size < cmbSize->count()) cmbSize->setCurrentIndex(size);
  channel_index = EngineControl->FindGch(box->Key());
  SelectChannelRows();
  UpdateOptionList(box->Key());
  ShowLimits();
  ShowLooks();
}

// --- Channels --------------------------------------------------------------------------------------------------------

void frmBoxProperties::FillChannelLists() {
  const Loading loading(this);
  for (QComboBox* list : cmbChannel) {
    list->clear();
    list->addItem(" ", 0);
  }
  for (int channel = 0; channel < ChannelCount(); ++channel) {
    const auto of = [channel](int item) { return EngineControl->Gch(channel, item); };
    if (!chkShowAllCh->isChecked() && of(ch_available).toInt() <= 1 && !of(ch_add_calc).toInt()) continue;
    const int key = of(ch_key).toInt();
    const QString text = HexText(key) + '-' + of(ch_name).toString();
    for (QComboBox* list : cmbChannel) list->addItem(text, key);
  }
  SelectChannelRows();
}

void frmBoxProperties::SelectChannelRows() {
  for (int row = 0; row < boxValues; ++row) {
    QComboBox* list = cmbChannel[size_t(row)];
    list->setCurrentIndex(edit_ctl && edit_ctl->Keys(row) > 0 ? list->findData(edit_ctl->Keys(row)) : -1);
  }
}

void frmBoxProperties::LayoutChannelRows() {
  const int kind = edit_ctl ? edit_ctl->Type() : E_NUMBER;
  const size_t channel_rows = kind == E_GAUGE ? 2 : kind == E_SCROLLER ? boxValues : 1;
  for (size_t row = 0; row < cmbChannel.size(); ++row) {
    cmbChannel[row]->setVisible(row < channel_rows);
    lblAssignedChannel[row]->setVisible(row < channel_rows);
  }
}

void frmBoxProperties::ChooseChannel(int row) {
  if (!IsEditing()) return;
  const int key = cmbChannel[size_t(row)]->currentData().toInt();
  BindGaugeChannel(edit_ctl, row, key);
  TakeChannelWarnings(edit_ctl);
  channel_index = EngineControl->FindGch(edit_ctl->Key());
  if (only_channel) {
    edit_ctl->enabled(edit_ctl->Key() > 0);
    edit_ctl->Caption(EngineControl->GchKey(edit_ctl->Key(), ch_name).toString());
    edit_ctl->decs(EngineControl->GchKey(edit_ctl->Key(), ch_decs).toInt());
    ConfigureRollerGauge(edit_ctl);
    KeepMainWindowGauge();
  } else {
    TakeChannelDefaults();
  }
  UpdateOptionList(edit_ctl->Key());
  ShowLimits();  // or the next field that is left would give the new channel the limits of the last one
  if (!only_channel && edit_ctl->Key() == CH_ROLLER_M && edit_ctl->Option() == 0) {
    if (Config.max_roller == 0) Config.max_roller = ToLong(EngineControl->GchKey(CH_ROLLER_M, ch_uppb).toFloat());
    txtUppB->setText(QString::number(MaxSingle(edit_ctl->Max(), float(Config.max_roller))));
  }
}

void frmBoxProperties::TakeChannelDefaults() {
  if (channel_index < 0) {
    edit_ctl->Caption({});
    edit_ctl->Units({});
  }
  DefaultControlConfig(edit_ctl);
  ApplyBoxChannelSettings(edit_ctl);  // the engine's end is that of its other gauges
  TakeTraceColours(edit_ctl);
  if (edit_ctl->Option() == 1) ConfigureRollerGauge(edit_ctl);  // it goes on showing the speed
  if (auto* dashboard = Loaded<frmGauge>()) dashboard->UpdateGaugeValues();
}

void frmBoxProperties::KeepMainWindowGauge() {
  if (!MainWindow.window || !MainWindow.window->isAncestorOf(edit_ctl)) return;
  SaveMainWindowGauges();
  DecideOnLiveData();
  hooks::updateMyGaugesStyle();
}

void frmBoxProperties::UpdateOptionList(int key) {
  const Loading loading(this);
  cmbOptions->setEnabled(EngineControl->GchKey(key, ch_IsRoller).toInt());
  cmbOptions->setCurrentIndex(cmbOptions->isEnabled() ? edit_ctl->Option() : -1);
}

void frmBoxProperties::ChooseOption() {
  if (!IsEditing()) return;
  edit_ctl->Option(cmbOptions->currentIndex());
  ConfigureRollerGauge(edit_ctl);
  KeepMainWindowGauge();
  ShowLimits();
}

void frmBoxProperties::UpdateChannels() {
  setCursor(Qt::WaitCursor);
  ChannelListDeadline.Set(60);
  TellUnit('C');
  Timer::singleShot(1000, this, [this] {  // its answer comes in meanwhile
    if (EngineControl) FillChannelLists();
    unsetCursor();
  });
}

// --- Limits ----------------------------------------------------------------------------------------------------------

void frmBoxProperties::ShowLimits() {
  if (!edit_ctl) return;
  const auto show = [](QLineEdit* field, float value) { field->setText(QString::number(value, 'g', 7)); };
  const auto of = [this](int item, float own) {
    return channel_index < 0 ? own : EngineControl->Gch(channel_index, item).toFloat();
  };
  show(txtUppB, edit_ctl->Max() != 0 ? edit_ctl->Max() : of(ch_uppb, 0));
  show(txtLowB, edit_ctl->Min() != 0 ? edit_ctl->Min() : of(ch_lowb, 0));
  show(txtDecimals, of(ch_decs, float(edit_ctl->decs())));
  show(txtWarningMax, of(ch_alarm_max, 0) * PerChannelUnit());
  show(txtWarningMin, of(ch_alarm_min, 0) * PerChannelUnit());
  show(txtWarningTime, edit_ctl->WarningTime());
}

void frmBoxProperties::StoreDecimals(float decimals) {
  edit_ctl->decs(std::max<int>(ToInteger(decimals), 0));
  if (channel_index < 0) return;
  EngineControl->Gch(channel_index, ch_decs, edit_ctl->decs());
  EngineControl->Gch(channel_index, ch_changed, 1);
}

// Limits are kept in the channel's unit; a box of a roller may show the speed instead of its revolutions.
float frmBoxProperties::PerChannelUnit() const {
  return EngineControl->GchKey(edit_ctl->Key(), ch_IsRoller).toInt() ? edit_ctl->ControlScale() : 1;
}

void frmBoxProperties::StoreWarning(int item, float limit) {
  if (channel_index < 0) return;
  EngineControl->Gch(channel_index, item, limit / PerChannelUnit());
  EngineControl->Gch(channel_index, ch_changed, 1);
  TakeChannelWarnings(edit_ctl);
}

// All gauges of the rollers have one scale, and so have those of the engine. A channel with a bound of its own gets the
// new one, or its gauge would return to the former.
void frmBoxProperties::ApplyRangeToSharedMaxima() {
  auto* dashboard = Loaded<frmGauge>();
  const bool isRoller = EngineControl->GchKey(edit_ctl->Key(), ch_IsRoller).toInt();
  if (!dashboard || (!isRoller && !EngineControl->GchKey(edit_ctl->Key(), ch_IsEngine).toInt())) return;
  if (isRoller && EngineControl->GchKey(edit_ctl->Key(), ch_uppb).toFloat() != 0) {
    EngineControl->GchKey(edit_ctl->Key(), ch_uppb, edit_ctl->Max() / PerChannelUnit());
    EngineControl->GchKey(edit_ctl->Key(), ch_changed, 1);
  }
  if (isRoller && edit_ctl->Option() == 1) {
    Config.max_speed = float(ToLong(edit_ctl->Max()));
  } else if (!isRoller || edit_ctl->Option() == 0) {
    (isRoller ? Config.max_roller : Config.max_engine_rpm) = ToLong(edit_ctl->Max());
  }
  dashboard->UpdateGaugesSettings();
}

}  // namespace app
