#include "app/config/link/config_exchange.h"

#include <cmath>
#include <random>

#include "app/config/config_values.h"
#include "app/config/hooks.h"
#include "app/config/link/connection.h"
#include "app/config/link/frm_connecting.h"
#include "app/config/link/unit_parameters.h"
#include "app/config/number_text.h"
#include "app/config/profile_tuning.h"
#include "app/services/services.h"
#include "engine/link/unit_param_store.h"
#include "platform/wait.h"
#include "shared/bench.h"
#include "shared/config_exchange.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

using namespace shared;

namespace app {

bool ConfigAccepted = false;
int ConfigAskCount = 0, ConfigFrameCount = 0;

static constexpr int mostAsks = 3;
static const QString endOfFrame(26, '-');

static float OfUnit(int key) {
  return EngineControl->ReadConfig(CFG_TEMP_VALUE, key);
}
static float OfPc(int key) {
  return EngineControl->ReadConfig(CFG_CURR_VALUE, key);
}
// How far the unit's value is from the PC's, or from what the PC's value becomes on its way: it travels in steps.
static float DistanceOfUnit(int key) {
  using Store = engine::UnitParamStore;
  const float sent = Store::FromRaw(key, Store::ToRaw(key, OfPc(key)));
  return std::min(std::abs(OfPc(key) - OfUnit(key)), std::abs(sent - OfUnit(key)));
}
static bool WasReceived(int key) {
  return EngineControl->ReadConfig(CFG_GET_IS_AVAIL, key) != 0;
}

static QString Quoted(int key) {
  return HexText(key) + " '" + EngineControl->GetConfigName(key) + '\'';
}
static QString Padded(const QString& text, int width) {
  return text.leftJustified(width, ' ', true);
}

void RequestUnitConfig() {
  ConfigAccepted = false;
  TellUnit('&');
}

// `asModel` is the unit's model, or the one that it counts as.
static bool TakesPart(int key, int asModel) {
  // Every speed depends on teeth and prescaler, also on models older than those for which the table lists them.
  const int model = UnitModel();
  if (key == CMD_TEETH && (model == DEVICE_QV1 || model == DEVICE_QV1_PLUS)) return true;
  if (key == CMD_PRESCALER && model == DEVICE_QV1_PLUS) return true;
  const float lowestModel = EngineControl->ReadConfig(CFG_GET_IS_CONFIG, key);
  return lowestModel > 0 && lowestModel <= float(asModel);
}

// Whole numbers and option words step by 1: a tooth more is another wheel.
static bool AreEqual(float difference, float tolerance) {
  return tolerance == 1 ? difference < 1 : difference <= tolerance;
}

int CompareUnitConfig() {
  for (int key = CMD_MIN_KEY; key <= CMD_MAX_KEY; ++key) {
    if (!TakesPart(key, UnitModel())) continue;
    if (!WasReceived(key)) {
      Trace("Not Avail: " + Quoted(key));
      continue;
    }
    const float tolerance = EngineControl->ReadConfig(CFG_GET_ACCURACY, key);
    const float difference = DistanceOfUnit(key);
    if (AreEqual(difference, tolerance)) continue;
    Trace("Compare: " + Quoted(key) + '\t' + PlainNumber(OfPc(key)) + " != " + PlainNumber(OfUnit(key)) + '\t' +
          PlainNumber(difference) + '\t' + PlainNumber(tolerance));
    Trace("\r\nQVx DOES NOT MATCH PC config!");
    return key;
  }
  Trace("\r\nQVx and PC config ARE EQUAL\r\n");
  return 0;
}

void LetSlowUnitFollow() {
  if (RecCtrlInt(CTRL_has_LPC) == 0) platform::Wait(0.05);
}

void ResendUnitConfig(bool onlyDiffering) {
  if (!EngineControl) return;
  if (!onlyDiffering) Trace("Resend: ALL");
  Trace(QString(10, ' ') + '\t' + QString(25, ' ') + '\t' + Padded(" QVx", 9) + '\t' + Padded(" PC", 9) + "\tDiff");
  const int model = UnitModel();
  std::vector<int> keys;  // all are chosen before any event runs
  for (int key = CMD_MIN_KEY; key <= CMD_MAX_KEY; ++key) {
    if (!TakesPart(key, model == DEVICE_QV1_PLUS ? int(DEVICE_QV5) : model) || !HasUnitParameter(key)) continue;
    const float difference = OfUnit(key) - OfPc(key);
    const float tolerance = EngineControl->ReadConfig(CFG_GET_ACCURACY, key);
    if (onlyDiffering && (!WasReceived(key) || std::abs(difference) < tolerance)) continue;
    keys.push_back(key);
    if (onlyDiffering) {
      QString line = ">Resend: " + HexText(key) + '\t' + Padded(EngineControl->GetConfigName(key), 25) + '\t' +
                     Padded(PlainNumber(OfUnit(key)), 9) + '\t' + Padded(PlainNumber(OfPc(key)), 9);
      for (const QString& number : {SpacedNumber(difference), PlainNumber(tolerance)}) {
        line = line.leftJustified((line.size() / 14 + 1) * 14) + number;
      }
      Trace(line);
    }
  }
  for (const int key : keys) {
    if (!EngineControl) return;
    float value = OfPc(key);
    EngineControl->SendCommand(key, value);
    ApplyUnitParameter(key, value);  // the windows may have shown the unit's, and its echo may be ignored
    LetSlowUnitFollow();
  }
}

void NewConfigId() {
  static std::minstd_rand random;
  const int id = std::uniform_int_distribution(1, 10000)(random);
  SetUnitParameter(CMD_CONFIG_ID, float(id));
  Trace("New ID: " + QString::number(id));
}

void PrepareParametersForModel() {
  const auto setBit = [](int key, int bit) { SetUnitParameter(key, float(int(OfPc(key)) | bit)); };
  const auto useNewScales = [&] {
    if (Config.new_scales && WasReceived(CMD_QVX_OPTIONS2)) setBit(CMD_QVX_OPTIONS2, 1);
  };
  int model = UnitModel();
  if (model == DEVICE_QV3 && RecCtrlInt(CTRL_vFW) >= 5) model = DEVICE_QV1_PLUS;
  switch (model) {
    case DEVICE_QV1_PLUS:
      SetUnitParameter(CMD_PRESCALER, 1);
      SetUnitParameter(CMD_DRIVE_MODE, WD_FRONT);
      useNewScales();
      break;
    case DEVICE_QV4: {
      int teeth = int(OfUnit(CMD_TEETH));
      SetUnitParameter(CMD_PRESCALER, float(EffectivePrescaler(teeth)));
      for (const int key : {CMD_KP, CMD_TI, CMD_TD}) SetUnitParameter(key, std::min(OfPc(key), 10.f));
      break;
    }
    case DEVICE_QV5:
      SetUnitParameter(CMD_PRESCALER, 1);
      for (const int key : {CMD_AWD_TD, CMD_THR2_MIN, CMD_THR2_MAX}) SetUnitParameter(key, 0);
      setBit(CMD_QVX_OPTIONS, 1024);
      useNewScales();
      break;
    default:
      // What a unit without this limit works with.
      if (!WasReceived(CMD_ABS_MIN_ROLLER)) EngineControl->SetConfig(CFG_TEMP_VALUE, CMD_ABS_MIN_ROLLER, 100);
      return;
  }
  SetUnitParameter(CMD_APPROX, 0);
  for (int key = CMD_CONFIG_ID; key <= CMD_MAX_KEY; ++key) {
    const float least = EngineControl->ReadConfig(CFG_GET_MIN, key);
    float value = std::min(OfPc(key), EngineControl->ReadConfig(CFG_GET_MAX, key));
    if (least > 0) value = std::max(value, least);
    if (value != OfPc(key)) SetUnitParameter(key, value);
  }
}

// The unit may hold a driver with its brake, maybe since the program was killed. The brake stays until he is slow.
static void LeaveBrakeToUnit() {
  if (ConnectionState >= LINK_STOPPED || OfUnit(CMD_MODE) <= float(TM_INERTIAL)) return;
  std::vector<int> keys = {CMD_MODE, CMD_RATIO, CMD_MIN_RPM, CMD_MAX_RPM};
  keys.insert(keys.end(), BrakesInUse().begin(), BrakesInUse().end());
  for (const int key : keys) {
    if (WasReceived(key)) SetUnitParameter(key, OfUnit(key));
  }
  hooks::FreeBrakeWhenSlow();
}

// A PC that was never told a parameter learns it from the unit, instead of setting it to 0 there.
static void LearnFromUnit() {
  if (!HasUnitParameter(CMD_CONFIG_ID)) LearnTuningFromUnit();  // no unit has been here before
  for (int key = CMD_MIN_KEY; key <= CMD_MAX_KEY; ++key) {
    if (WasReceived(key) && !HasUnitParameter(key)) SetUnitParameter(key, OfUnit(key));
  }
  if (HasUnitParameter(CMD_TEETH2)) SetUnitParameter(CMD_TEETH2, PlausibleTeeth2(OfPc(CMD_TEETH2), OfPc(CMD_TEETH)));
}

static void AcceptFrame() {
  Trace("Accept Frame. (CFG_ID = " + PlainNumber(OfUnit(CMD_CONFIG_ID)) + ')');
  ShowConnectionStep(ConnectionStep::Configuration, "OK");
  // The engine takes over the whole set and clears what this unit does not have; a bigger unit will need that again.
  std::vector<std::pair<int, float>> kept;
  for (int key = CMD_MIN_KEY; key <= CMD_MAX_KEY; ++key) {
    if (!WasReceived(key) && HasUnitParameter(key)) kept.emplace_back(key, OfPc(key));
  }
  EngineControl->SetConfig(CFG_END_OF_FRAME_OK, 0, 0);
  for (const auto& [key, value] : kept) SetUnitParameter(key, value);
  ConfigAccepted = true;
}

// False when the unit has been asked too often.
static bool SendNewerData() {
  ShowConnectionStep(ConnectionStep::Configuration, "Send Newer Data");
  Trace("\r\nPC sends config");
  ShowConnectionStep(ConnectionStep::Configuration, "Resend Frame. New ID=" + PlainNumber(OfPc(CMD_CONFIG_ID)));
  ResendUnitConfig(true);
  platform::Wait(0.3);
  if (!EngineControl) return false;
  if (RecCtrlInt(CTRL_has_commands) == 0) return true;
  if (++ConfigAskCount > mostAsks) {
    ShowConnectionStep(ConnectionStep::GivenUp, "MAX TRIES exceeded!");
    Trace("MAX TRIES exceeded!");
    return false;
  }
  ShowConnectionStep(ConnectionStep::Configuration, "Ask Config Again. Try=" + QString::number(ConfigAskCount));
  RequestUnitConfig();
  return true;
}

void OnUnitConfigFrame() {
  if (!EngineControl) return;
  if (ConfigFrameCount < 32000) ++ConfigFrameCount;
  if (ConfigAccepted) return;
  Trace("\r\nFrame OK 0");
  if (ConfigAskCount > mostAsks) return;

  bool agreed = false;
  if (OfUnit(CMD_CONFIG_ID) != 0) {
    Trace("\r\nQVx: its config is OK");
    ShowConnectionStep(ConnectionStep::Configuration, "Frame OK");
    LeaveBrakeToUnit();
    LearnFromUnit();
    PrepareParametersForModel();
    agreed = CompareUnitConfig() == 0;
    ConfigAccepted = true;
  } else {
    Trace("QVx: BAD CONTENTS!");
    NewConfigId();
    ShowConnectionStep(ConnectionStep::Configuration, "Bad Config Contents");
  }
  if (agreed) AcceptFrame();
  // The unit's values are taken over before anything is sent again, for the echoes of that are newer.
  for (int key = CMD_MIN_KEY; key <= CMD_MAX_KEY; ++key) {
    if (!WasReceived(key)) continue;
    float value = OfUnit(key);
    ApplyUnitParameter(key, value);
  }
  if (agreed || SendNewerData()) Trace(endOfFrame);
}

void OnUnitConfigFrameBad() {
  ConfigAccepted = true;
  Trace("\r\nFrame BAD! 0 0");
  Trace(endOfFrame);
  ShowConnectionStep(ConnectionStep::AnyText, "InquiryConfig (1)");
  RequestUnitConfig();
  ShowConnectionStep(ConnectionStep::Configuration, "NOK");
}

}  // namespace app
