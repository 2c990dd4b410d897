#include "app/sequencer/alarms/frm_alarms.h"

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/sequencer/alarms/alarms.h"
#include "shared/channel_fields.h"

namespace app {

using namespace platform;

namespace {

constexpr int alarmYellow = 0x80FFFF, alarmRed = 0x8080FF, alarmGrey = 0xC0C0C0, alarmGreen = 0x00FF00;

struct AlarmColumn {
  int text;
  const char* heading;
  double twips;
  int back = 0;
  Qt::AlignmentFlag alignment = Qt::AlignLeft;
};

constexpr AlarmColumn alarmColumns[] = {
    {0, "", 150},
    {185, "", 900, 0, Qt::AlignHCenter},
    {14, "", 2000, alarmYellow},
    {0, "Warning OFF", 1300, alarmYellow, Qt::AlignRight},
    {0, "Warning ON", 1300, alarmYellow, Qt::AlignRight},
    {276, "", 2300, alarmRed},
    {465, "", 1100, alarmRed},
    {466, "", 1200, alarmRed, Qt::AlignRight},
    {276, "", 2300, alarmRed},
    {0, "Only if Running", 1500, alarmYellow},
    {822, "", 1000, alarmYellow, Qt::AlignRight},
    {212, "", 1000, alarmGrey, Qt::AlignRight},
    {0, "Use as Trigger", 0},
    {467, "", 500},
};

}  // namespace

void ShowAlarmEditor() {
  ShowFormSafe<frmAlarms>();
}

frmAlarms::frmAlarms() : ProgramWindow("frmAlarms", "Alarms", 359, Translated | Placed | EscCloses) {
  QCheckBox* enabled = Switch("chkAlarmEnabled", "Enable Alarms", 461, "alarm_enabled", Alarms.alarm_enabled);
  connect(enabled, &QCheckBox::toggled, BeginAlarmsAnew);
  Content(Column{
      grd = oGrd.Table(this, "grd", "txtGrd"),
      Row{Column{enabled,
                 Switch("chkDisplayWarning", "Display messages for Warning Levels", 463, "display_warning",
                        Alarms.display_warning),
                 Switch("chkEmStopRelaysOFF", "On \"Em. Stop\" EVENT turn Relays OFF", {}, "em_stop_relays_off",
                        Alarms.em_stop_relays_off)},
          Spring,
          Label("lblNote",
                "Note: the alarms are not updated automatically for safety reasons. Press the update button everytime "
                "you want to update the internal alarms list",
                Wrapped, Chars{50}),
          Button("cmdUpdate", "&Update", [this] { UpdateAlarms(); })},
  });
  for (const auto& [list, name] :
       {std::pair{&cmbChannel, "cmbChannel"}, {&cmbHL, "cmbHL"}, {&cmbAction, "cmbAction"}}) {
    QComboBox* box = *list = Combo(name);
    box->setParent(grd->viewport());
    box->hide();
    connect(box, &QComboBox::activated, this, [this, box] { TakeChoice(box); });
  }
  oGrd.EnterCell = [this](int row, int col, const QString&, bool& Cancel) { Cancel = !EnterCell(row, col); };
  oGrd.ValidateCell = [this](int col, QString& valor, bool&) {
    valor.replace(',', col == Name ? ' ' : '.');  // a comma would move every later field of the record
    MarkChanged(grd->Row());
  };
  connect(grd, &FlexGrid::Clicked, this, [this] {
    if (grd->MouseRow() == grd->Row()) PressCell(grd->Row(), grd->Col());
  });
}

QCheckBox* frmAlarms::Switch(const char* name, const char* caption, const Tag& tag, const char* key, int16_t& value) {
  QCheckBox* box = Check(name, caption, tag);
  box->setChecked(value != 0);
  connect(box, &QCheckBox::toggled, [key, &value](bool on) {
    value = on;
    Settings().Set(settingsOwner, "alarms", key, QString::number(value));
  });
  return box;
}

void frmAlarms::Load() {
  const Loading loading(this);
  FillComboFromList(cmbHL, LangText(texts::HigherOrLower));
  FillComboFromList(cmbAction, LangText(texts::AlarmActions));
  FillChannelList();
  FillAlarmGrid();
  RefreshAlarmValues();
  if (!WasPlaced()) resize(1150, 420);
  tmrUpdate.start();
}

bool frmAlarms::QueryUnload() {
  if (!changed) return true;
  const Answer answer = AskYesNoCancel("Alarm list has changed. Do you want to update the changes in the Alarm list?");
  if (answer == Answer::Yes) UpdateAlarms();
  return answer != Answer::Cancel;
}

void frmAlarms::Unload() {
  Timer::singleShot(0, qApp, WarnOfIdleAlarms);  // when the window below has the keyboard again
}

// --- The list --------------------------------------------------------------------------------------------------------

void frmAlarms::FillChannelList() {
  for (int channel = 0; channel < ChannelCount(); ++channel) {
    const int key = EngineControl->Gch(channel, shared::ch_key).toInt();
    if (key < 1 || key > 255) continue;  // it has no live value
    cmbChannel->addItem(HexText(key) + '-' + EngineControl->Gch(channel, shared::ch_name).toString());
  }
  cmbChannel->setMaxVisibleItems(20);
}

void frmAlarms::FillAlarmGrid() {
  grd->Rows(1);
  grd->Cols(int(std::size(alarmColumns)));
  for (int col = 0; col < grd->Cols(); ++col) {
    const AlarmColumn& column = alarmColumns[col];
    grd->Text(0, col, column.text ? LangText(column.text) : column.heading);
    grd->ColWidth(col, column.twips);
    grd->ColAlignment(col, column.alignment | Qt::AlignVCenter);
  }
  for (int slot = 0; slot < AlarmTable::size; ++slot) {
    const QString text = Settings().Get(settingsOwner, "alarms", AlarmSettingKey(slot));
    if (text.isEmpty()) break;
    AddStoredRow(text);
  }
  grd->AddRow();
  for (int col = Key; col <= Delete; ++col) grd->CellBack(AddRow(), col, alarmGreen);
  grd->CellPicture(AddRow(), Key, Icon("add"));
  grd->Text(AddRow(), Name, LangText(texts::AddAlarm));
  ShowAddRow();
}

void frmAlarms::AddStoredRow(const QString& text) {
  const int row = grd->Rows();
  grd->AddRow(QStringList{QString()} + text.split(',').mid(0, Tenth));
  FormatAlarmRow(row);
  if (TextValue(grd->Text(row, OnlyIfRunning)) != 0) grd->CellPicture(row, OnlyIfRunning, Icon("ok"));
  grd->Text(row, OnlyIfRunning, {});
  if (!ReadAlarmRecord(text)) {
    damagedTexts << text;
    return grd->RowData(row, int(damagedTexts.size()));
  }
  for (const int col : {WarningOff, WarningOn}) {
    if (const QString level = grd->Text(row, col); !level.isEmpty()) {
      grd->Text(row, col, SpacedNumber(float(TextValue(level))));
    }
  }
}

void frmAlarms::FormatAlarmRow(int row) {
  for (int col = Key; col <= Delete; ++col) grd->CellBack(row, col, alarmColumns[col].back);
  grd->CellFore(row, Live, colours::text);  // Enter passes a cell that has a colour of its own
  grd->CellFore(row, Delete, 0x808080);
  grd->CellPicture(row, Delete, Icon("delete"));
}

void frmAlarms::ShowAddRow() {
  grd->RowHeight(AddRow(), AddRow() > AlarmTable::size ? 0 : grd->RowHeight(0));
}

void frmAlarms::RefreshAlarmValues() {
  for (int row = 1; row < AddRow(); ++row) {
    const int key = ReadAlarmKey(grd->Text(row, Key));
    const bool isLive = key != 0 && EngineControl && EngineControl->ChTimeout(key) > 0;
    grd->Text(row, Live, grd->RowData(row) ? "damaged" : isLive ? NumberOrDash(EngineControl->ChValue(key), 1) : "-");
  }
}

void frmAlarms::TakeUnits(const UnitChange& units) {
  const Loading loading(this);
  for (int row = 1; row < AddRow(); ++row) {
    const QStringList fields = InOtherUnits(RowRecord(row), units).split(',');
    for (const int col : {WarningOff, WarningOn, Level}) grd->Text(row, col, fields.value(col - Key));
  }
}

// --- Editing ---------------------------------------------------------------------------------------------------------

bool frmAlarms::IsAlarmRowEmpty(int row) const {
  return row > 0 && grd->Text(row, Key).isEmpty() && grd->RowData(row) == 0;
}

bool frmAlarms::EnterCell(int row, int col) {
  if (row < 1 || row >= AddRow() || IsAlarmRowEmpty(row - 1)) return false;
  if (col == Key) {
    oGrd.EditCombo(cmbChannel, 2700);
    const QString key = QString::number(ReadAlarmKey(grd->Text()), 16) + '-';
    cmbChannel->setCurrentIndex(cmbChannel->findText(key, Qt::MatchStartsWith));
  }
  if (col == Direction) oGrd.EditCombo(cmbHL);
  if (col == WarningAction || col == Action) oGrd.EditCombo(cmbAction);
  return col == Name || col == WarningOff || col == WarningOn || col == Level || col == Tenth;
}

void frmAlarms::TakeChoice(QComboBox* list) {
  if (cargando || list->currentIndex() < 0) return;
  const QString entry = list->currentText().replace(',', ' ');
  grd->Text(list == cmbChannel ? entry.left(2) : entry);
  if (list == cmbChannel) grd->Text(grd->Row(), Name, entry.mid(entry.indexOf('-') + 1));
  MarkChanged(grd->Row());
}

void frmAlarms::MarkChanged(int row) {
  changed = true;
  grd->RowData(row, 0);
}

bool frmAlarms::PressCell(int row, int col) {
  if (row < 1) return false;
  if (row == AddRow()) {
    InsertAlarmRow();
  } else if (col == Delete) {
    DeleteAlarmRow(row);
  } else if (col == OnlyIfRunning) {
    grd->CellPicture(row, col, grd->CellPicture(row, col).isNull() ? Icon("ok") : QIcon());
    MarkChanged(row);
  } else {
    return false;
  }
  return true;
}

void frmAlarms::KeyDown(int& key, int) {
  if (focusWidget() != grd) return;
  if (key != platform::keys::Space && key != platform::keys::Enter) return;
  key = 0;
  if (!PressCell(grd->Row(), grd->Col())) oGrd.DoEnterCell();
}

void frmAlarms::InsertAlarmRow() {
  const int row = AddRow();
  if (row > AlarmTable::size || IsAlarmRowEmpty(row - 1)) return;
  {
    const Loading loading(this);
    grd->AddRow({}, row);
    FormatAlarmRow(row);
    grd->Text(row, Direction, cmbHL->itemText(0));  // "Higher": most alarms guard an upper limit
    grd->Current(row, Key);
  }
  MarkChanged(row);
  ShowAddRow();
  oGrd.DoEnterCell();
}

void frmAlarms::DeleteAlarmRow(int row) {
  const QPointer<frmAlarms> self = this;
  if (!IsAlarmRowEmpty(row) && (!AskBeforeDestroying(LangText(texts::AskToDeleteAlarm)) || !self)) return;
  const Loading loading(this);
  grd->RemoveRow(row);
  changed = true;
  ShowAddRow();
}

// --- Saving ----------------------------------------------------------------------------------------------------------

QString frmAlarms::RowRecord(int row) const {
  if (grd->RowData(row) != 0) return damagedTexts.value(grd->RowData(row) - 1);
  QString record;
  for (int col = Key; col <= Tenth; ++col) {
    record += col != OnlyIfRunning ? grd->Text(row, col) : grd->CellPicture(row, col).isNull() ? "" : "1";
    record += ',';
  }
  return record;
}

void frmAlarms::UpdateAlarms() {
  QStringList records;
  for (int row = 1; row < AddRow(); ++row) {
    if (!IsAlarmRowEmpty(row)) records << RowRecord(row);
  }
  for (int slot = 0; slot < AlarmTable::size; ++slot) Alarms.slot[size_t(slot)].text = records.value(slot);
  SaveAlarms();
  changed = false;
  LoadAlarms();
}

}  // namespace app
