/*
 * Lets the operator pick channels and a text format for the raw export, and hands the answer back
 * in `chosen`. The constructor builds the controls, Load fills them from the settings and the
 * selected test, and Accept copies their state when OK is pressed. Choices of format are stored as
 * they are made, so they outlast a cancelled window; the ticked channels are not stored. The
 * caller reads `chosen` after the window has closed, and only when `abort` is false.
 */
#include "app/reports/export/frm_export.h"

#include "app/reports/ticked_list.h"
#include "shared/channel_fields.h"
#include "shared/test_fields.h"

namespace app {

using namespace platform;
using namespace shared;

frmExport::frmExport() : ProgramWindow("frmExport", "Export Data", {}, Translated | EscCloses) {
  const auto stored = [this](const char* key) { return [this, key](int index) { Store(key, index); }; };
  // The setting holds -1 for all tests and 0 for the current one, the reverse of the option's
  // index. Load turns it back.
  const auto chooseTests = [this](int index) {
    lblTest->setEnabled(index != 0);
    Store("all_tests", index == 0 ? -1 : 0);
  };
  const Column channels{Label("lblEtiqueta", "Please choose the channels to export:", 370),
                        lstCanales = List("lstCanales"),
                        Row{Button("chkSelectAll", "Select All", [this] { TickAll(lstCanales, true); }),
                            Button("chkUnselectAll", "Unselect All", [this] { TickAll(lstCanales, false); })}};
  const Column options{
      Frame("Frame1", "Test",
            Column{optTests.Options("optTests", {{"All Tests"}, {"Current Test"}}, chooseTests),
                   lblTest = Text("lblTest", ReadOnly, Chars{40}),
                   chkFileHeader = Check("chkFileHeader", "Include File Header",
                                         [this] { Store("file_header", chkFileHeader->isChecked()); })}),
      Frame("fraSeparator", "Separator",
            Column{optSeparator.Options("optSeparator", {{"Semicolon ( ; ) (for Excel)"}, {"Tab (for Log Viewer)"}},
                                        stored("separator"))}),
      Frame("fraDecimals", "Decimals",
            Column{optDecimals.Options("optDecimals", {{"DOT"}, {"Comma"}}, stored("decimals"))}),
      Frame("fraChannels", "Channels",
            Column{optChannels.Options("optChannels", {{"RAW (power = watt)"}, {"Scaled (power = HP, KW, etc)"}},
                                       stored("ch_scales"))})};
  Content(Column{Row{channels, options}, ButtonRow{Button("cmdAceptar", "OK", 79, Confirms, [this] { Accept(); }),
                                                   Button("cmdCancel", "Cancel", Cancels, [this] { close(); })}});
}

void frmExport::Store(const char* key, int value) const {
  // Filling the controls in Load must not write the settings back, hence the check.
  if (!cargando) SaveSettingValue(settingsOwner, objectName(), key, value);
}

void frmExport::Load() {
  const auto stored = [this](const char* key, const char* usual = "0") {
    return ToLong(TextValue(GetSettingValue(settingsOwner, objectName(), key, usual)));
  };
  // Any number but 0 means all tests, so a stored -1 selects index 0.
  optTests.Index(stored("all_tests") != 0 ? 0 : 1);
  const Loading loading(this);
  chkFileHeader->setChecked(stored("file_header") != 0);
  // A stored number outside the two options is pulled to the nearer one: 7 gives 1 and -1 gives 0.
  optSeparator.Index(std::clamp(stored("separator"), 0, 1));
  optDecimals.Index(std::clamp(stored("decimals"), 0, 1));
  optChannels.Index(std::clamp(stored("ch_scales", "1"), 0, 1));

  const int test = EngineControl->TestSelCUR();
  lblTest->setText(EngineControl->Test(test, TD_Full_Path).toString());
  // The time is no channel of the test. It gets a key of its own, which ExportTestText looks for
  // among the chosen ones.
  AddTickable(lstCanales, LangText(texts::Time), timeColumnKey, true);
  for (int channel = 0; channel < EngineControl->Test(test, TD_Channels).toInt(); ++channel) {
    const auto info = [&](int item) { return EngineControl->Info(test, channel, item); };
    // The channels visible in the chart start out ticked.
    AddTickable(lstCanales, info(ch_name).toString(), info(ch_key).toInt(), info(ch_visible).toBool());
  }
}

void frmExport::Accept() {
  // Closing by Cancel or Esc does not come through here, so `abort` then keeps its initial true.
  abort = false;
  chosen = {.canales = TickedNumbers(lstCanales),
            .include_file_header = chkFileHeader->isChecked(),
            .separator = optSeparator.Index() == 0 ? ';' : '\t',
            .decimals = optDecimals.Index() == 0 ? '.' : ',',
            .ch_scales = optChannels.Index() == 1,
            .all_tests = optTests.Index() == 0};
  close();
}

}  // namespace app
