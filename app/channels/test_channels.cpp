/*
 * Carries the channels of a test between the engine, the header of test files and the texts on
 * screen. BuildChannelInfoHeader writes one entry per channel and ParseChannelInfoEntry reads one
 * back, so both must keep the same order of fields. Reading also creates a live channel for a key
 * the engine does not know yet. The remaining functions copy live settings into a test, format its
 * values in the units shown, and set its roller and loss properties.
 */
#include "app/channels/test_channels.h"

#include "app/config/config.h"
#include "app/services/services.h"
#include "engine/data/channel_series.h"
#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "platform/text.h"
#include "shared/bench.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/chart_options.h"
#include "shared/test_fields.h"

namespace app {

using namespace shared;

static int Channels(int test) {
  return EngineControl->Test(test, TD_Channels).toInt();
}

// --- Test files ------------------------------------------------------------------------------------------------------

// "#" ends the header of a test file: in the texts of the header this character stands for it.
static const QChar hashInFiles(0xFF);

static QString ChannelInfoEntry(int test, int channel) {
  // The separator is removed from the texts, since one inside a name would shift all fields after
  // it.
  const auto text = [&](int item) { return EngineControl->Info(test, channel, item).toString().remove('|') + '|'; };
  const auto number = [&](int item) { return SpacedNumber(EngineControl->Info(test, channel, item).toFloat()) + '|'; };
  const int key = EngineControl->Info(test, channel, ch_key).toInt();
  const char byte = char(key);
  return "channel_info=" + platform::FromBytes({&byte, 1}) + ' ' + HexText(key) + '|' + text(ch_name) + text(ch_unit) +
         number(ch_maxv) + number(ch_raw_scale) + number(ch_freq) + number(ch_size) + text(ch_formula) +
         '|' +  // reserved
         text(ch_decs) + "\r\n";
}

QString BuildChannelInfoHeader(int test) {
  // Files before version 4 list the measured channels first.
  const bool isOrdered = EngineControl->Test(test, TD_Version).toFloat() >= 4;
  QString header;
  for (int pass = 0; pass < (isOrdered ? 1 : 2); ++pass) {
    for (int channel = 0; channel < Channels(test); ++channel) {
      // In old files pass 0 takes the measured channels and pass 1 the calculated ones: measured
      // A, calculated B, measured C become A, C, an empty line, B and an empty line.
      if (isOrdered || EngineControl->Info(test, channel, ch_IsCalculated).toInt() == pass) {
        header += ChannelInfoEntry(test, channel);
      }
    }
    header += "\r\n";
  }
  return header;
}

// "1 31" or, in old files, "1": the character of the key and the key in hexadecimal.
static int KeyOf(const QString& field) {
  if (field.size() > 2) {
    // The digits go first, as they survive where the character does not: "1 31" gives 0x31. A lone
    // "1" has no digits and gives the same key by its character code.
    if (const int key = HexToLong(field.right(2)); key > 0) return key;
  }
  return uint8_t(platform::ToBytes(field.left(1)).at(0));
}

// Returns the size given in the entry, or 0 when the entry is empty or has none. A size is
// returned even if the engine did not add the channel, so it is no sign of success.
int ParseChannelInfoEntry(int test, QString value) {
  // Has to come before the next test, which would take the leading separator for an empty key and
  // drop the channel.
  if (value.startsWith("| 7C|")) value.replace(0, 1, ' ');  // channel 7C has the separator as its character
  if (value.isEmpty() || value.startsWith('|')) return 0;
  value.replace(hashInFiles, '#');
  const auto number = [&] { return TextValue(PopToken(value, '|')); };
  // Each call takes the next field off `value`, so these lines must stay in the order of the file.
  // Two fields in one declaration are fine, because its variables are initialised from left to
  // right.
  const int key = KeyOf(PopToken(value, '|'));
  const QString name = PopToken(value, '|'), unit = PopToken(value, '|');
  const auto maximum = float(number()), rawScale = float(number());
  const int frequency = ToLong(number()), size = ToLong(number());
  const QString formula = PopToken(value, '|');
  PopToken(value, '|');  // reserved
  const QString decimals = PopToken(value, '|').trimmed();
  if (size <= 0) return 0;

  const int channel = EngineControl->AddCh(test, key, size);
  if (channel < 0) return size;
  EngineControl->Info(test, channel, ch_name, name);
  EngineControl->Info(test, channel, ch_unit, unit);
  EngineControl->Info(test, channel, ch_maxv, maximum);
  EngineControl->Info(test, channel, ch_raw_scale, rawScale);
  // Without a frequency in the entry the channel keeps the one it got when it was added.
  if (frequency > 0) EngineControl->Info(test, channel, ch_freq, frequency);
  if (!formula.isEmpty()) EngineControl->Info(test, channel, ch_formula, formula);

  // A live channel that exists already keeps its settings, apart from the name of a difference.
  // The test takes its decimals from the file, or from the live channel when the entry has none.
  if (const int known = EngineControl->FindGch(key); known >= 0) {
    const bool isDifference = EngineControl->Core().Test(test)->channels[size_t(channel)]->IsDifference();
    if (isDifference) EngineControl->Gch(known, ch_name, name);  // as the comparison named it
    EngineControl->Info(test, channel, ch_decs,
                        decimals.isEmpty() ? EngineControl->Gch(known, ch_decs) : ToInteger(TextValue(decimals)));
    return size;
  }
  // An unknown key gets a live channel of its own, described by the file and hidden at first, so
  // that opening a test does not put new curves on the chart.
  const int added = EngineControl->AddCh(TEST_GRD, key, 0);
  EngineControl->Gch(added, ch_visible, 0);
  EngineControl->Gch(added, ch_name, name);
  EngineControl->Gch(added, ch_unit, unit);
  EngineControl->Gch(added, ch_maxv, maximum);
  EngineControl->Gch(added, ch_raw_scale, rawScale);
  EngineControl->Gch(added, ch_chtype, CT_UCC);
  return size;
}

// Byte n of the result is the key of channel n of the test.
QByteArray GetTestChannelString(int test) {
  QByteArray keys;
  for (int channel = 0; channel < Channels(test); ++channel) {
    keys += char(EngineControl->Info(test, channel, ch_key).toInt());
  }
  return keys;
}

int CopyChannelToTest(int test, int key) {
  const int channel = EngineControl->FindCh(test, key), live = EngineControl->FindGch(key);
  // The negative index goes back to the caller, who can tell by it that the test lacks the
  // channel.
  if (channel < 0) return channel;
  if (live < 0) {
    EngineControl->Info(test, channel, ch_name, "CH " + HexText(key));
    return channel;
  }
  for (const int item :
       {ch_name, ch_unit, ch_freq, ch_maxv, ch_uppb, ch_lowb, ch_minzv, ch_filter, ch_hide, ch_formula}) {
    // Overwrites what the test had, so its channel is described as the live one is at this moment.
    EngineControl->Info(test, channel, item, EngineControl->Gch(live, item));
  }
  return channel;
}

// --- Values as text --------------------------------------------------------------------------------------------------

QVariant ScaledChannelValue(int test, int key, int position, bool formatted) {
  const int channel = EngineControl->FindCh(test, key);
  // An empty QVariant tells a missing channel from a value of 0.
  if (channel < 0) return {};
  const float value = UnitOf(test, channel).Shown(EngineControl->DataMatrixF(test, position, channel));
  return formatted ? QVariant(FormatDecimals(value, EngineControl->Info(test, channel, ch_decs).toInt()))
                   : QVariant(value);
}

int EnginePowerKey(int test) {
  const float most = EngineControl->Info(test, EngineControl->FindCh(test, CH_ENGINE_HP), ch_max).toFloat();
  // Engine power needs both a maximum above 0 and a test that knows it; otherwise callers get the
  // key of CH_POWER.
  return most > 0 && IsEnginePowerKnown(test) ? CH_ENGINE_HP : CH_POWER;
}

bool IsEnginePowerKnown(int test) {
  const engine::DynoTest* of = EngineControl->Core().Test(test);
  return of && of->IsEnginePowerKnown();
}

QString FormatChannelValueText(int test, int mode, int channel, float x) {
  const auto maximum = [&](int index) {
    return UnitOf(test, index).Shown(EngineControl->Info(test, index, ch_max).toFloat());
  };
  const int key = EngineControl->Info(test, channel, ch_key).toInt(), live = EngineControl->FindGch(key);
  // The live channel's decimals go first, so a change by the operator also shows in old tests; the
  // test's own serve for keys that are not live.
  const int decimals =
      (live >= 0 ? EngineControl->Gch(live, ch_decs) : EngineControl->Info(test, channel, ch_decs)).toInt();
  const int decimalsOfX = mode == GM_MODE_TIME    ? 2
                          : mode == GM_MODE_SPEED ? 1
                          : mode == GM_MODE_RPM   ? EngineControl->GchKey(CH_ENGINE, ch_decs).toInt()
                                                  : 0;
  const QString where = " / " + NumberOrDash(x, decimalsOfX);
  const float value = maximum(channel);
  if (!EngineControl->Info(test, channel, ch_IsPower).toInt()) return NumberOrDash(value, decimals) + where;

  // If engine power is not known, this is the maximum of CH_POWER.
  const float atEngine = maximum(EngineControl->FindCh(test, EnginePowerKey(test)));
  // With losses added, engine power alone is shown, and this goes before show_only_whp. Without
  // either, both appear: maxima of 200.4 and 230.1 at 5500 rpm give "200.4 (230.1) / 5500" with
  // one decimal for power and none for engine speed.
  if (EngineControl->AddLosses() && IsEnginePowerKnown(test)) return NumberOrDash(atEngine, decimals) + where;
  if (Config.show_only_whp) return NumberOrDash(value, decimals) + where;
  return NumberOrDash(value, decimals) + " (" + NumberOrDash(atEngine, decimals) + ')' + where;
}

// --- Properties of tests ---------------------------------------------------------------------------------------------

void SetTestRollersArray(int test) {
  constexpr int main = 0x001, frontAndRear = 0x111;
  const int model = EngineControl->Test(test, TD_QVx_device).toInt();
  // A test from any other device keeps the roller array it has. The comparison relies on the
  // device constants from DEVICE_QV1 to DEVICE_QV5 being in ascending order.
  if (model < DEVICE_QV1 || model > DEVICE_QV5) return;
  // Both axles count only for a DEVICE_QV5 test that was made in an AWD mode; all others in the
  // range get the main roller.
  const bool isAwd = model == DEVICE_QV5 && EngineControl->Test(test, TD_AWD_mode).toInt() != AWD_NO;
  EngineControl->Test(test, TD_rollers_array, isAwd ? frontAndRear : main);
}

void AddStaticLossesToTest(int test) {
  // The settings are loaded only when static losses are wanted, but the flag below is written
  // either way, so a test that had them on is switched off as well.
  if (EngineControl->AddStaticLosses()) LoadLossesSettings(test);
  EngineControl->Test(test, TD_Static_Loss_Enabled, EngineControl->AddStaticLosses());
}

}  // namespace app
