#include "app/config/link/borrowed.h"

#include <QScopedValueRollback>
#include <algorithm>
#include <cmath>
#include <map>

#include "app/config/hooks.h"
#include "app/config/link/connection.h"
#include "app/config/link/unit_parameters.h"
#include "app/config/link/ways_out.h"
#include "app/services/services.h"
#include "platform/timer.h"
#include "shared/rec_ctrl.h"
#include "shared/unit_commands.h"

namespace app {

using namespace shared;

namespace {

struct Loan {
  float own;            // the operator's value
  bool isBack = false;  // given back, though perhaps into a dead link
};
std::map<int, Loan> loans;  // of the unit's parameters
int parameterBeingSent = 0;

struct {
  float own = 0, lent = 0;
} lentRatio;

}  // namespace

// Kept in the settings: a program that is killed gives the parameters back at its next start.
static void StoreLoans() {
  QStringList lent;
  for (const auto& [key, loan] : loans) lent << QString("%1 %2").arg(key).arg(loan.own);
  platform::Settings().Set(settingsOwner, "unit", "lent", lent.join('|'));
}

static void RecallLoans() {
  loans.clear();
  for (const QString& lent : platform::Settings().Get(settingsOwner, "unit", "lent").split('|', Qt::SkipEmptyParts)) {
    bool isNumber = false;
    const float own = lent.section(' ', 1).toFloat(&isNumber);
    const int key = lent.section(' ', 0, 0).toInt();
    if (isNumber && std::isfinite(own) && key >= CMD_MIN_KEY && key <= CMD_MAX_KEY) loans[key] = {own, true};
  }
}

static void SendLoan(int key, float value) {
  const QScopedValueRollback sending(parameterBeingSent, key);
  SendByProgram(key, value);
}

static void Return(int key) {
  loans[key].isBack = true;
  SendLoan(key, loans[key].own);
}

static void ReturnAll(WayOut way) {
  if (IsOfRun(way)) return;  // a sequence outlasts its runs
  const std::map<int, Loan> all = loans;
  for (const auto& [key, loan] : all) {
    if (loan.isBack == (way == WayOut::LinkBack)) Return(key);
  }
  if (way == WayOut::LinkBack || (way == WayOut::ProgramEnds && UnitConnected)) {
    std::erase_if(loans, [](const auto& one) { return one.second.isBack; });
    StoreLoans();
  }
}

void WatchLoans() {
  static QPointer<QObject> owner;
  if (owner == EngineControl) return;
  owner = EngineControl;
  RecallLoans();
  OnWayOut(EngineControl, ReturnAll);
}

static bool IsLent(int parameter) {
  const auto loan = loans.find(parameter);
  return loan != loans.end() && !loan->second.isBack;
}

void EndLoan(int parameter) {
  if (parameter != parameterBeingSent && loans.erase(parameter) > 0) StoreLoans();
}

void Borrowed::Parameter(int key, float value) {
  WatchLoans();
  if (HasUnitParameter(key)) {
    const auto [loan, isNew] = loans.try_emplace(key, Loan{GetUnitParameter(key)});
    loan->second.isBack = false;
    if (isNew) {
      StoreLoans();
      platform::Settings().Save();  // before the unit has it: the program may be killed the next moment
    }
    if (std::ranges::find(parameters, key) == parameters.end()) parameters.push_back(key);
  }
  SendLoan(key, value);
}

float OwnRatio() {
  return Bench.GearRatio == lentRatio.lent ? lentRatio.own : Bench.GearRatio;
}

// A dead link loses no ratio, as it may lose a parameter: at every connection the unit gets that of the program.
static void ReturnRatio(float own, float lent) {
  const auto isLent = [lent] { return Bench.GearRatio == lent; };
  if (isLent() && hooks::HoldsDriver() && !hooks::HoldByRatio(own))
    return platform::Timer::singleShot(500, EngineControl, [own, lent] { ReturnRatio(own, lent); });
  if (lentRatio.lent == lent) lentRatio = {};
  if (isLent()) own > unknownRatio ? SendByProgram(CMD_RATIO, own) : void(Bench.GearRatio = own);
}

void Borrowed::Ratio(float ratio) {
  lentRatio = {OwnRatio(), ratio};
  settings.push_back([own = lentRatio.own, ratio] { ReturnRatio(own, ratio); });
  SendByProgram(CMD_RATIO, ratio);
}

void Borrowed::Item(int item) {
  const auto isItem = [item](const LentItem& one) { return one.item == item; };
  if (std::ranges::none_of(items, isItem)) items.push_back({item, RecCtrl(item), {}});
}

void Borrowed::Item(int item, float value) {
  if (item == CTRL_ramp_rpm_mode) {  // the kind of speed in which the limits are set: the others are computed from it
    for (const int limit : {CTRL_auto_speed_ini, CTRL_auto_speed_end, CTRL_auto_rol_ini, CTRL_auto_rol_end})
      Item(limit);
  }
  Item(item);
  RecCtrl(item, value);
  std::ranges::find(items, item, &LentItem::item)->lent = RecCtrl(item);
}

void Borrowed::Keep() {
  lentRatio = {};
  for (const int key : parameters) loans.erase(key);
  StoreLoans();
  *this = {};
}

void Borrowed::GiveBack() {
  const auto lentSettings = std::exchange(settings, {});
  for (auto giveBack = lentSettings.rbegin(); giveBack != lentSettings.rend(); ++giveBack) (*giveBack)();
  for (const int key : std::exchange(parameters, {})) {
    if (IsLent(key)) Return(key);
  }
  // The last first: the kind of speed in which the limits are set (CTRL_ramp_rpm_mode) comes before the limits.
  const std::vector<LentItem> lentItems = std::exchange(items, {});
  for (auto lent = lentItems.rbegin(); lent != lentItems.rend(); ++lent) {
    if (!lent->lent || RecCtrl(lent->item) == *lent->lent) RecCtrl(lent->item, lent->own);
  }
}

}  // namespace app
