/*
 * Lists channels in a grid and refreshes their raw value, value and unit from EngineControl every
 * 100 ms. LoadChannelsGrid builds the rows and stores each channel's key as row data, so
 * ShowValues and SwitchChannel look channels up by key and not by position. The raw value column
 * doubles as the state of a row: text there means that the channel is being received. On the one
 * unit model that allows switching, a click in the mark column or the space bar sends the unit the
 * opposite of that state.
 */
#include "app/analysis/analysis.h"
#include "app/analysis/tool_windows.h"
#include "app/channels/channels.h"
#include "app/config/config.h"
#include "shared/bench.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"

namespace app {

using namespace platform;
using namespace shared;

// Every channel of the unit as it reads now. Each row holds its key as data.
class frmRealTime : public ProgramWindow, public UnitWindow, public LiveWindow {
 public:
  frmRealTime() : ProgramWindow("frmRealTime", "Real Time Data", 536, Translated | Placed | EscCloses) {
    const GridColumns columns{{{"#", 500, Qt::AlignLeft},
                               {LangText(texts::Data), 700, Qt::AlignHCenter},
                               {LangText(texts::Channel), 2500, Qt::AlignHCenter},
                               {LangText(texts::RawValue), 1300},
                               {LangText(texts::Value), 1300},
                               {LangText(texts::Units), 1100, Qt::AlignLeft}}};
    Content(Column{
        grd = Grid("grd", columns),
        ButtonRow{cmdChannels = Button("cmdChannels", "Update Channels", 53, [this] { AskForChannels(); }),
                  Button("cmdAceptar", "Ok", 79, Confirms, [this] { close(); })},
    });
    resize(560, 520);
    grd->FixedCols(1);
    grd->RowHeight(0, 500);
    // RowPos of the row count is the lower edge of the last row. A press in the empty space below
    // it is kept as 0, the heading, which SwitchChannel refuses.
    connect(grd, &FlexGrid::MouseDown, this,
            [this](int, int, double, double y) { pressedRow = y < grd->RowPos(grd->Rows()) ? grd->MouseRow() : 0; });
    connect(grd, &FlexGrid::Clicked, this, [this] {
      if (grd->MouseCol() == DataMark) SwitchChannel(pressedRow);
    });
    connect(grd, &FlexGrid::KeyDown, this, [this](int key) {
      if (key == ' ') SwitchChannel(grd->Row());
    });
  }

  void Load() override {
    LoadChannelsGrid();
    DecideOnLiveData();
    Timer1.start();
  }
  void Unload() override { DecideOnLiveData(); }
  void ChannelListChanged() override { LoadChannelsGrid(); }

 private:
  // Grid columns in the order of the constructor's headings; a column that is moved there must
  // move here too.
  enum { Key, DataMark, Name, Raw, Value, Unit };

  static bool SwitchesChannels() { return UnitModel() == DEVICE_QV4; }

  void LoadChannelsGrid() {
    // Red is in the low byte: 0x00FFFF is red 255 and green 255, with no blue.
    constexpr int yellow = 0x00FFFF;
    grd->Redraw(false);
    grd->Rows(1);
    for (int live = 0; live < ChannelCount(); ++live) {
      const auto number = [live](int item) { return EngineControl->Gch(live, item).toInt(); };
      // A channel below AVAIL_HW is left out unless ch_add_calc is set.
      if (number(ch_available) < AVAIL_HW && !number(ch_add_calc)) continue;
      // Read before AddRow, so the count is the index of the row to come: with the heading alone
      // it is 1.
      const int key = number(ch_key), row = grd->Rows();
      const bool isInput = (key >= CH_TERMO1 && key <= CH_TERMO8) || (key >= CH_ANA1 && key <= CH_ANA8);
      grd->AddRow({HexText(key), QString(), EngineControl->Gch(live, ch_name).toString()});
      grd->RowData(row, key);
      grd->CellBack(row, DataMark, isInput && SwitchesChannels() ? yellow : colours::white);
      // An internal channel keeps its row at height 0, so ShowValues needs no special case for it.
      if (number(ch_IsInternal) && !Config.show_internal_channels) grd->RowHeight(row, 0);
    }
    grd->Redraw(true);
    grd->Current(1, DataMark);
    ShowValues();
  }

  void ShowValues() {
    if (!EngineControl) return;
    cmdChannels->setEnabled(UnitConnected);
    for (int row = 1; row < grd->Rows(); ++row) {
      const int key = grd->RowData(row);
      const bool receives = EngineControl->ChTimeout(key) > 0;
      // Receives still reads the text of the previous pass here, so this must come before Raw is
      // written. The picture is then touched only on a change: when a channel goes quiet its old
      // text is still there, the mark is removed, and only then is the text blanked.
      if (receives != Receives(row)) grd->CellPicture(row, DataMark, receives ? mark : QIcon());
      const auto show = [&](int col, float value, int decimals) {
        grd->Text(row, col, receives ? NumberOrDash(value, decimals) : QString());
      };
      show(Raw, EngineControl->ChRaw(key), key == CH_LCELL1 || key == CH_LCELL2 ? 1 : 0);
      show(Value, EngineControl->ChValue(key), EngineControl->GchKey(key, ch_decs).toInt());
      // A channel that goes quiet loses its numbers but keeps its unit.
      if (receives) grd->Text(row, Unit, EngineControl->GchKey(key, ch_unit).toString());
    }
  }

  bool Receives(int row) const { return !grd->Text(row, Raw).isEmpty(); }

  void SwitchChannel(int row) {
    if (row < 1 || row >= grd->Rows() || !SwitchesChannels()) return;
    const int key = grd->RowData(row);
    // The last argument is true only for a row that shows no raw value and whose key FindGch
    // knows; a row that is receiving sends false.
    SendChannelFrequency(key, 1, !Receives(row) && EngineControl->FindGch(key) >= 0);
  }

  // Empties the grid down to its heading; ChannelListChanged fills it again.
  void AskForChannels() {
    grd->Rows(1);
    AskChannelList();
  }

  FlexGrid* grd;
  QPushButton* cmdChannels;
  int pressedRow = 0;
  const QIcon mark = Icon("ok");
  Timer Timer1{this, 100, [this] { ShowValues(); }};
};

void ShowRealTime() {
  ShowFormSafe<frmRealTime>();
}

}  // namespace app
