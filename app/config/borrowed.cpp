/*
 * Lends other values to the unit's parameters, the engine's items and the program's settings for a
 * while, and puts the operator's own back. Parameter, Item and Setting note the own value at the
 * first change; GiveBack restores it, while Keep lets the lent one stand. Loans of unit parameters
 * also stand in one map that the borrowers share, so that ReturnAll can send them back on a way
 * out.
 */
#include "app/config/borrowed.h"

#include <QScopedValueRollback>
#include <algorithm>
#include <map>

#include "app/config/connection.h"
#include "app/config/unit_parameters.h"
#include "app/config/ways_out.h"
#include "app/config/whole_configuration.h"
#include "app/services/services.h"
#include "shared/rec_ctrl.h"

namespace app {

using namespace shared;

namespace {

struct Loan {
  float own;            // the operator's value
  bool isBack = false;  // but the unit may not have heard of it
};
std::map<int, Loan> loans;  // of the unit's parameters
// EndLoan spares this key: a value that is sent from here must not end its own loan.
int parameterBeingSent = 0;

}  // namespace

static void SendLoan(int key, float value) {
  const QScopedValueRollback sending(parameterBeingSent, key);
  const SafetyOrders goOut;
  SendUnitParameter(key, value);
}

static void Return(int key) {
  loans[key].isBack = true;
  SendLoan(key, loans[key].own);
}

// Returns what is still lent. Once the link is back, it sends again what had been returned before,
// and forgets those loans.
static void ReturnAll(WayOut way) {
  if (way == WayOut::RunEnded || way == WayOut::RunCalledOff) return;  // a sequence goes on
  // A copy, since EndLoan may erase from loans while a value is being sent.
  const std::map<int, Loan> all = loans;
  for (const auto& [key, loan] : all) {
    if (loan.isBack == (way == WayOut::LinkBack)) Return(key);
  }
  if (way == WayOut::LinkBack) std::erase_if(loans, [](const auto& one) { return one.second.isBack; });
}

// Loans belong to one engine object: with a new one they are dropped, and ReturnAll is registered
// anew.
static void FollowEngine() {
  static QPointer<QObject> owner;
  if (owner == EngineControl) return;
  owner = EngineControl;
  loans.clear();
  OnWayOut(EngineControl, ReturnAll);
}

static bool IsLent(int parameter) {
  const auto loan = loans.find(parameter);
  return loan != loans.end() && !loan->second.isBack;
}

void EndLoan(int parameter) {
  if (parameter != parameterBeingSent) loans.erase(parameter);
}

void Borrowed::Parameter(int key, float value) {
  FollowEngine();
  if (HasUnitParameter(key)) {
    // try_emplace keeps the first own value: a 3 lent as 5 and then as 7 still goes back as 3.
    loans.try_emplace(key, Loan{GetUnitParameter(key)}).first->second.isBack = false;
    if (std::ranges::find(parameters, key) == parameters.end()) parameters.push_back(key);
  }
  SendLoan(key, value);
}

void Borrowed::Item(int item) {
  const auto isItem = [item](const LentItem& one) { return one.item == item; };
  if (std::ranges::none_of(items, isItem)) items.push_back({item, RecCtrl(item), {}});
}

void Borrowed::Item(int item, float value) {
  if (item == CTRL_ramp_rpm_mode) {  // the limits in the other units follow those in the one that leads
    for (const int limit : {CTRL_auto_speed_ini, CTRL_auto_speed_end, CTRL_auto_rol_ini, CTRL_auto_rol_end})
      Item(limit);
  }
  Item(item);
  RecCtrl(item, value);
  // Read back, because GiveBack compares with what the engine really holds.
  std::ranges::find(items, item, &LentItem::item)->lent = RecCtrl(item);
}

void Borrowed::Setting(float& setting, float value) {
  const auto known = std::ranges::find(settings, &setting, &LentSetting::setting);
  if (known != settings.end()) {
    known->lent = value;
  } else {
    settings.push_back({&setting, setting, value});
  }
  setting = value;
}

void Borrowed::Keep() {
  for (const int key : parameters) loans.erase(key);
  *this = {};
}

// A setting or item that no longer equals the lent value was changed meanwhile and stays. The
// lists are emptied first, so a second call returns nothing twice.
void Borrowed::GiveBack() {
  for (const LentSetting& lent : std::exchange(settings, {})) {
    if (*lent.setting == lent.lent) *lent.setting = lent.own;
  }
  for (const int key : std::exchange(parameters, {})) {
    if (IsLent(key)) Return(key);
  }
  // The last first: the unit that leads comes before the limits that follow it.
  const std::vector<LentItem> lentItems = std::exchange(items, {});
  for (auto lent = lentItems.rbegin(); lent != lentItems.rend(); ++lent) {
    if (!lent->lent || RecCtrl(lent->item) == *lent->lent) RecCtrl(lent->item, lent->own);
  }
}

}  // namespace app
