/*
 * Collects the tests and channels that go into an averaged test and hands them to
 * BuildAveragedTest as one AverageRequest. On loading the tests are listed first, because the
 * channels offered are worked out from the ticks in that list. Rows carry TestIds rather than
 * indexes, so ticks survive a change in the order of the tests. The X axis and the losses option
 * are stored as soon as they change, but not while the window is loading.
 */
#include "app/analysis/analysis.h"
#include "app/analysis/tool_windows.h"
#include "app/channels/channels.h"
#include "app/config/config.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace app {

using namespace platform;
using namespace shared;

// Chooses the tests and channels of an averaged test.
class frmAverageTests : public ProgramWindow, public FollowingWindow {
 public:
  frmAverageTests() : ProgramWindow("frmAverageTests", "Average Tests", 101, Translated | EscCloses) {
    const auto saveAxis = [this](int axis) { Save("x_axis", axis); };
    // clang-format off
    Content(Column{
        Label("Label1", "Tick the tests to average:", 249),
        lstTests = Named(new QTreeWidget, "lstTests"),
        Label("Label2", "Channels to Average:"),
        Row{lstChannels = List("lstChannels", Growing),
            Column{Button("cmdSelectAll", "Select All", [this] { TickChannels(Qt::Checked); }),
                   Button("cmdUnselectAll", "Unselect All", [this] { TickChannels(Qt::Unchecked); }), Spring}},
        Row{Frame("Frame1", "New test X axis", Row{optX.Options("optX", {{"Engine RPM"}, {"Time"}}, saveAxis)}),
            Frame("Frame2", "Show Friction Losses", 770, Row{
                chkAddLosses = Check("chkAddLosses", "Show Friction Losses", 770, [this] {
                  Save("add_losses", chkAddLosses->isChecked());
                })})},
        ButtonRow{Button("cmdAceptar", "OK", 79, Confirms, [this] { Build(); }),
                  Button("cmdCancel", "Cancel", Cancels, [this] { close(); })},
    });
    // clang-format on
    resize(500, 520);
    lstTests->setRootIsDecorated(false);
    lstTests->setColumnCount(3);
    lstTests->header()->setStretchLastSection(false);
    lstTests->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    connect(lstChannels, &QListWidget::itemChanged, this, [](QListWidgetItem* item) {
      // Power and torque cannot be left out: a tick taken away, by hand or by "Unselect All", is
      // put back at once. Setting a state that the item already has reports no change, so the
      // handler does not call itself again and again.
      if (item->data(Qt::UserRole).toInt() <= CH_TORQUE) item->setCheckState(Qt::Checked);
    });
  }

  void Load() override {
    // Both Save and FillTests look at cargando. Setting the controls here must not write the
    // settings back, and the first ticks have to come from the chart.
    const Loading loading(this);
    optX.Index(Setting("x_axis") == 1 ? 1 : 0);
    chkAddLosses->setChecked(Setting("add_losses") != 0);
    // Must come before FillAverageChannelList, which reads the ticks made here.
    FillTests();
    FillAverageChannelList();
    DisableWhileRecording(Find("cmdAceptar"));
  }

  // The channel list stays as it was at loading. That does no harm to the means: Average skips a
  // test that lacks a channel.
  void TestsChanged() override { FillTests(); }

 private:
  double Setting(const char* key) const { return TextValue(GetSettingValue(settingsOwner, objectName(), key, "0")); }
  void Save(const char* key, int value) const {
    if (!cargando) SaveSettingValue(settingsOwner, objectName(), key, value);
  }

  // Ids, not indexes: a new test is put in at 0 and moves the others on by one.
  std::vector<TestId> Ticked() const {
    std::vector<TestId> ticked;
    for (int i = 0; i < lstTests->topLevelItemCount(); ++i) {
      const QTreeWidgetItem* item = lstTests->topLevelItem(i);
      if (item->checkState(0) == Qt::Checked) ticked.push_back(TestId(item->data(0, Qt::UserRole).toInt()));
    }
    return ticked;
  }

  // At first those on the chart are ticked; later each keeps its tick.
  void FillTests() {
    // Read before the clear, which deletes the rows and their ticks with them.
    const std::vector<TestId> ticked = Ticked();
    lstTests->clear();
    lstTests->setHeaderLabels({LangText(texts::Name), MeasurementUnits.PowerUnitText, MeasurementUnits.TorqueUnitText});
    for (int test = 0; test < Tests.Count(); ++test) {
      // The highest value of the channel in the unit shown for it. A test without the channel
      // passes missingNumber instead of a 0 that could be taken for a measurement.
      const auto peak = [test](int key) {
        const int channel = EngineControl->FindCh(test, key);
        return NumberOrDash(channel < 0
                                ? missingNumber
                                : UnitOf(test, channel).Shown(EngineControl->Info(test, channel, ch_max).toFloat()),
                            EngineControl->GchKey(key, ch_decs).toInt());
      };
      auto* item = new QTreeWidgetItem(lstTests, {Tests.Text(test, column::Name), peak(CH_POWER), peak(CH_TORQUE)});
      // After loading, a test that was not in the list before has no id among the ticked ones and
      // so starts without a tick.
      const bool ticks = cargando ? TestValue(test, TD_Visible) != 0 : std::ranges::count(ticked, Tests.Id(test)) > 0;
      item->setCheckState(0, ticks ? Qt::Checked : Qt::Unchecked);
      item->setData(0, Qt::UserRole, int(Tests.Id(test)));
      for (const int number : {1, 2}) {
        for (auto* line : {item, lstTests->headerItem()})
          line->setTextAlignment(number, Qt::AlignRight | Qt::AlignVCenter);
      }
    }
  }

  // Power and torque, and what all ticked tests have.
  void FillAverageChannelList() {
    constexpr int lastKey = 127;
    const std::vector<TestId> ticked = Ticked();
    // Starting at power puts it first in the list and so first in channelKeys, where the first key
    // decides which points the new test has.
    for (int live = EngineControl->FindGch(CH_POWER); live < ChannelCount(); ++live) {
      const int key = EngineControl->Gch(live, ch_key).toInt();
      // Ends the whole loop, so nothing that stands behind the first key above 127 is offered,
      // whatever its own key.
      if (key > lastKey) break;
      const auto has = [key](TestId id) { return EngineControl->FindCh(Tests.IndexOf(id), key) >= 0; };
      // all_of is true for an empty list, so without the check for empty every channel would be
      // offered when no test is ticked.
      if (key > CH_TORQUE && (ticked.empty() || !std::ranges::all_of(ticked, has))) continue;
      auto* item = new QListWidgetItem(EngineControl->Gch(live, ch_name).toString());
      // Key and tick are set before the item joins the list, so itemChanged is not raised for
      // them.
      item->setData(Qt::UserRole, key);
      item->setCheckState(Qt::Checked);
      if (key <= CH_TORQUE) {
        QFont bold = font();
        bold.setBold(true);
        item->setFont(bold);
        item->setForeground(Colour(colours::offline));
      }
      lstChannels->addItem(item);
    }
  }

  void TickChannels(Qt::CheckState state) {
    for (int i = 0; i < lstChannels->count(); ++i) lstChannels->item(i)->setCheckState(state);
  }

  void Build() {
    // Index 1 of optX is "Time", the same number that is stored as x_axis.
    AverageRequest request{Ticked(), {}, optX.Index() == 1, chkAddLosses->isChecked()};
    for (int i = 0; i < lstChannels->count(); ++i) {
      const QListWidgetItem* item = lstChannels->item(i);
      if (item->checkState() == Qt::Checked) request.channelKeys.push_back(item->data(Qt::UserRole).toInt());
    }
    // BuildAveragedTest updates the other windows before it returns. Should this one be deleted
    // meanwhile, self becomes null and close is not called on it.
    const QPointer<Form> self = this;
    // False means that nothing has changed, so the window stays open with its ticks for another
    // try.
    if (!BuildAveragedTest(request)) {
      return ShowMessage("Tick at least one test that has a power curve.", MessageIcon::Warning,
                         LangText(texts::MakeAverage));
    }
    if (self) close();
  }

  QTreeWidget* lstTests;
  QListWidget* lstChannels;
  OptionGroup optX;
  QCheckBox* chkAddLosses;
};

void ShowAverageTests() {
  // Counts the open tests, not the ticked ones: BuildAveragedTest itself is content with one.
  if (Tests.Count() < 2)
    return ShowMessage(LangText(texts::AverageNeedsTwoTests), MessageIcon::Warning, LangText(texts::MakeAverage));
  ShowFormSafe<frmAverageTests>();
}

}  // namespace app
