/*
 * Lets the operator mark a first and a second test in a grid and has CreateDifferenceTest compare
 * them. The choice is kept as two TestIds, and the marks in the grid are redrawn from them after
 * each click and each change of the tests. Only Compare turns the ids into indexes, just before
 * they are used.
 */
#include "app/analysis/analysis.h"
#include "app/analysis/tool_windows.h"
#include "app/config/config.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace app {

using namespace platform;
using namespace shared;

// Picks two tests; the second gets its differences to the first as channels.
class frmCompareChTests : public ProgramWindow, public FollowingWindow {
 public:
  frmCompareChTests()
      : ProgramWindow("frmCompareChTests", "Compare Channel between Tests", {}, Translated | Placed | EscCloses) {
    Content(Column{
        Label("Label1",
              "Click on the first column for the first test to compare, and on the second column to select the second "
              "test to compare. The second test will have the comparison channels added",
              Wrapped),
        grd = Grid("grd", GridColumns{{{"Test 1", 960, Qt::AlignHCenter},
                                       {"Test 2", 960, Qt::AlignHCenter},
                                       {"Test Name", 5000, Qt::AlignLeft}}}),
        ButtonRow{Button("cmdAceptar", "&Ok", 79, Confirms, [this] { Compare(); }),
                  Button("cmdCancel", "Cancel", Cancels, [this] { close(); })},
    });
    resize(520, 320);
    grd->FixedCols(0);
    connect(grd, &FlexGrid::Clicked, this, [this] { Mark(grd->MouseRow(), grd->MouseCol()); });
    connect(grd, &FlexGrid::KeyDown, this, [this](int key) {
      if (key == ' ') Mark(grd->Row(), grd->Col());
    });
  }

  void Load() override {
    chosen = {Tests.Id(0), Tests.Id(1)};
    TestsChanged();
    grd->Current(1, 0);
    DisableWhileRecording(Find("cmdAceptar"));
  }

  void TestsChanged() override {
    // One row for the header and at least one below it, even without tests, so that there is a row
    // for Current to select.
    grd->Rows(std::max(Tests.Count(), 1) + 1);
    for (int test = 0; test < grd->Rows() - 1; ++test) {
      const auto mark = [&](size_t which) {
        // A chosen test that has been closed matches no row, so its mark simply disappears.
        return Tests.IndexOf(chosen[which]) == test ? QString::number(which + 1) : "";
      };
      grd->RowTexts(test + 1, {mark(0), mark(1), Tests.Text(test, column::Name)});
      grd->RowData(test + 1, int(Tests.Id(test)));
    }
  }

 private:
  void Mark(int row, int col) {
    // Row 0 is the header and column 2 the name; neither chooses anything. Columns 0 and 1 serve
    // directly as the index into chosen.
    if (row < 1 || col > 1) return;
    chosen[size_t(col)] = TestId(grd->RowData(row));
    TestsChanged();
  }

  void Compare() {
    const int first = Tests.IndexOf(chosen[0]), second = Tests.IndexOf(chosen[1]);
    // An index below 0 stands for a test that is no longer open. It has to be ruled out first,
    // before FindCh is asked about it.
    const auto hasCurve = [](int test) {
      return test >= 0 && EngineControl->FindCh(test, CH_ROLLER_M) >= 0 && EngineControl->FindCh(test, CH_POWER) >= 0;
    };
    if (IsRecording()) return;
    if (Tests.Count() < 2 || !hasCurve(first) || !hasCurve(second)) {
      return ShowMessage("Choose two tests that have a power curve.", MessageIcon::Warning, windowTitle());
    }
    // From here on only the two local indexes are used and no member of the window.
    close();
    CreateDifferenceTest(first, second);
    // Only the second test has been given channels; the first is just read.
    MarkTestEdited(second);
    hooks::UpdateAll(HPC_NONE, -1);
  }

  FlexGrid* grd;
  std::array<TestId, 2> chosen{};
};

void ShowCompareChTests() {
  ShowFormSafe<frmCompareChTests>();
}

}  // namespace app
