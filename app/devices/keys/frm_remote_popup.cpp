/*
 * Shows a menu in a list whose rows follow remoteOptions, so the current row is the index into
 * that table. Double clicks, keys and console buttons all lead to SelectOption: stepping the air
 * speed leaves the window open, while any other choice closes it before it acts. Load starts the
 * timer that closes a window left alone.
 */
#include "app/devices/keys/frm_remote_popup.h"

#include <QScreen>

#include "app/devices/keys/function_keys.h"
#include "app/devices/keys/remote_options.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

namespace {

struct RemoteOption {
  int text;
  const char* caption;
  enum { Ratio, TestType, AirSpeed, Close } does;
  int16_t type = 0;
};

constexpr RemoteOption remoteOptions[] = {
    {35, "Ratio Calibration", RemoteOption::Ratio},
    {386, "Inertial Test", RemoteOption::TestType, TM_INERTIAL},
    {387, "Steady Test", RemoteOption::TestType, TM_STEADY},
    {388, "Ramp Test", RemoteOption::TestType, TM_RAMP},
    {343, "Fixed Brake", RemoteOption::TestType, TM_BRAKE},
    {411, "Air Speed ", RemoteOption::AirSpeed},
    {857, "Torque Mode", RemoteOption::TestType, TM_TORQUE},
    {858, "(Close)", RemoteOption::Close},
};
// The row of Air Speed in remoteOptions, counted from 0; it must move with that entry, for
// RefreshAirSpeedItem writes to this row.
constexpr int airSpeedOption = 5;

QString RemoteCaption(const RemoteOption& option) {
  return LangText(option.text).isEmpty() ? option.caption : LangText(option.text);
}

}  // namespace

void ShowRemoteOptions() {
  ShowFormSafe<frmRemotePopup>();
}

frmRemotePopup::frmRemotePopup() : ProgramWindow("frmRemotePopup", "Remote Options", 856, Translated | EscCloses) {
  Content(Column{lstOptions = List("lstOptions")});
  connect(lstOptions, &QListWidget::itemDoubleClicked, this, &frmRemotePopup::SelectOption);
}

void frmRemotePopup::Load() {
  Topmost(true);
  Give(lstOptions, FontSize{36});
  for (const RemoteOption& option : remoteOptions) lstOptions->addItem(RemoteCaption(option));
  // Before the measuring below, for the speed makes this row wider.
  RefreshAirSpeedItem();
  lstOptions->setCurrentRow(0);

  // All options are in sight, the fan's also at 100%.
  const QSize options(lstOptions->sizeHintForColumn(0) + lstOptions->fontMetrics().horizontalAdvance("000"),
                      lstOptions->count() * lstOptions->sizeHintForRow(0) + 4 * lstOptions->frameWidth());
  resize(options.grownBy(layout()->contentsMargins()).boundedTo(screen()->availableSize()));
  move(screen()->availableGeometry().center() - rect().center());
  tmrClose.start();
}

void frmRemotePopup::KeyDown(int& key, int shift) {
  if (key == platform::keys::Enter) {
    SelectOption();
  } else if (key == platform::keys::F9 && (shift & platform::keys::WithShift)) {
    NextOption();
  } else {
    return;
  }
  key = 0;
}

void frmRemotePopup::Press(ConsoleButton button) {
  if (button == ConsoleButton::Minus) return NextOption();
  if (button == ConsoleButton::Plus) return PrevOption();
  SelectOption();
}

void frmRemotePopup::PrevOption() {
  // Adding count - 1 keeps the left side of % from going negative: of 8 rows, row 0 leads to (0 +
  // 7) % 8 = 7.
  lstOptions->setCurrentRow((lstOptions->currentRow() + lstOptions->count() - 1) % lstOptions->count());
}

void frmRemotePopup::NextOption() {
  tmrClose.start();
  lstOptions->setCurrentRow((lstOptions->currentRow() + 1) % lstOptions->count());
}

void frmRemotePopup::SelectOption() {
  if (lstOptions->currentRow() < 0) return;
  const RemoteOption& option = remoteOptions[lstOptions->currentRow()];
  if (option.does == RemoteOption::AirSpeed) return StepAirSpeed();
  // Nothing after this uses a member, and option lies in the constant table, so the window may be
  // gone by then.
  close();
  if (option.does == RemoteOption::Ratio) ChooseMenuEntry(MainWindow.mnRatio);
  if (option.does != RemoteOption::TestType || RunHasBench()) return;  // the set-up is locked then, too
  TestSetupWindow* setup = OpenTestSetup();
  // Without a set-up window the type is set directly.
  if (!setup) return SetTestType(option.type);
  ChooseInSetup(*setup, option.type);
  setup->ShowTestTypeTab();
}

static float AirSpeedOfUnit() {
  return std::max(GetUnitParameter(CMD_AIR_SPEED_TEST), 0.f);
}

void frmRemotePopup::StepAirSpeed() {
  // A step of 0 would leave the speed where it is.
  if (Config.air_speed_step <= 0) Config.air_speed_step = 10;
  // The unit's echo is coarser than a percent: 80 may come back as 80.1.
  float speed = std::round(AirSpeedOfUnit()) + Config.air_speed_step;
  // Past 100% it goes round to off: with a step of 30 the speeds are 0, 30, 60, 90 and 0 again.
  if (speed > 100) speed = 0;
  SendUnitParameter(CMD_AIR_SPEED_TEST, speed);
  // Only speeds above 0 are kept: a fan relay that is switched on sends this one again
  // (FollowFanRelays).
  if (speed > 0) Config.last_air_speed = speed;
  RefreshAirSpeedItem();
}

void frmRemotePopup::RefreshAirSpeedItem() {
  const QString caption = RemoteCaption(remoteOptions[airSpeedOption]);
  lstOptions->item(airSpeedOption)->setText(caption + ">>>" + NumberOrDash(AirSpeedOfUnit(), 0) + '%');
}

}  // namespace app
