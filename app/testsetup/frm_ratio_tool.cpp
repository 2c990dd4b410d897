/*
 * Works out a total gear ratio from three tooth pairs and a tyre description, and hands it to
 * TakeFixedRatio on Apply. The controls themselves hold the input: UpdateTotalRatio reads them all
 * afresh and fills every result label. Drive and tyre texts are stored one by one, the gears as a
 * single string with the chosen one marked. SelectedGear ties the gear list together, since
 * StoreGear writes the typed text to that row.
 */
#include "app/testsetup/frm_ratio_tool.h"

#include "app/config/config.h"
#include "app/testsetup/gear_ratios.h"

namespace app {

using namespace platform;

static QString RatioToolSetting(const char* key, const char* standard) {
  return GetSettingValue(settingsOwner, "ratio_tool", key, standard);
}

frmRatioTool::frmRatioTool() : ProgramWindow("frmRatioTool", "Ratio Tool", {}, KeepsFontSizes | Placed | EscCloses) {
  constexpr FontSize large{12};
  const auto box = [this, large](const char* name, const char* key, const char* standard) {
    QLineEdit* text = Text(name, large, Chars{12});
    text->setText(RatioToolSetting(key, standard));
    // Attached after setText, so filling in the stored text does not run it. UpdateTotalRatio
    // reads all the fields and labels, which do not exist yet at that point.
    platform::Give(text, [this, text, key] {
      SaveSettingValue(settingsOwner, "ratio_tool", key, text->text());
      UpdateTotalRatio();
    });
    return text;
  };
  const auto result = [large](const char* name) { return Label(name, "-", large, RightAligned, Chars{6}); };
  const auto chooseGear = [this] {
    // An index change while cargando is set leaves SelectedGear and the stored list alone.
    if (cargando) return;
    SelectedGear = cmbGear->currentIndex();
    SaveGearList();
  };
  Content(Column{
      Fields{{"Primary Drive", txtPrimary = box("txtPrimary", "primary_drive", "82:45"), Item(),
              lblPrimaryRatio = result("lblPrimaryRatio")},
             {"Gearbox",
              cmbGear = Combo("cmbGear", Editable, large, Chars{10}, chooseGear, Validate{[this] { StoreGear(); }}),
              IconButton("picDel", "delete", Tip{"Clear List"}, [this] { ClearGearList(); }),
              lblGearBoxRatio = result("lblGearBoxRatio")},
             {"Final Drive", txtFinalTrans = box("txtFinalTrans", "final_drive", "46:16"), Item(),
              lblFinalTrans = result("lblFinalTrans")}},
      Label(
          "lblFormat",
          "Ratio Format: \"Driven Gear : Drive Gear\", for instance 30:15 means a front gear of 15T and a rear gear of "
          "30T, ratio = 2 (RPM is divided by 2)",
          Wrapped),
      Frame("fraTire", "Tire to Roller Ratio",
            Fields{{"Tire Description", txtTireSize = box("txtTireSize", "tire_size", "120/80/17")},
                   {"Tire Diameter", lblTireDiam = result("lblTireDiam"), "mm"},
                   {"Roller", lblRollerDiam = result("lblRollerDiam"), "mm"},
                   {"Ratio", lblTireToRollerRatio = result("lblTireToRollerRatio")}}),
      Row{"Total Ratio", lblTotalRatio = Label("lblTotalRatio", "1.000", FontSize{22}, Bold), Spring,
          Button("cmdAceptar", "&Apply", Confirms, [this] { Apply(); })},
  });
  for (QLabel* label : {lblTireDiam, lblRollerDiam, lblTireToRollerRatio}) platform::Give(label, Chars{12});
  // StoreGear puts typed text into the list. Without NoInsert, Qt would add a row of its own on
  // Enter.
  cmbGear->setInsertPolicy(QComboBox::NoInsert);
  // Qt's default completer would fill in an existing entry while a similar one is being typed.
  cmbGear->setCompleter(nullptr);
  platform::Give(cmbGear->lineEdit(), [this] { UpdateTotalRatio(); });
}

void frmRatioTool::Load() {
  LoadGearList();
  UpdateTotalRatio();
}

void frmRatioTool::LoadGearList() {
  const Loading loading(this);
  int selected = -1;
  // The asterisk marks the chosen gear and is cut off for display: with the standard list, "*#6
  // 27:23" becomes row 5, counted from 0, and reads "#6 27:23".
  QString list = RatioToolSetting("gears", "#1 34:12|#2 33:16|#3 28:17|#4 27:19|#5 28:22|*#6 27:23|");
  while (!list.isEmpty()) {
    const QString entry = PopToken(list, '|');
    if (entry.startsWith('*')) selected = SelectedGear = cmbGear->count();
    cmbGear->addItem(entry.mid(entry.startsWith('*')));
  }
  // Qt makes the first added row current by itself, so -1 is set too when no entry was marked.
  cmbGear->setCurrentIndex(selected);
}

void frmRatioTool::SaveGearList() {
  QString list;
  for (int i = 0; i < cmbGear->count(); ++i)
    list += (i == cmbGear->currentIndex() ? "*" : "") + cmbGear->itemText(i) + '|';
  SaveSettingValue(settingsOwner, "ratio_tool", "gears", list);
}

// The empty entry at the end is there for one more gear.
void frmRatioTool::StoreGear() {
  const Loading loading(this);
  // Both characters have a meaning in the stored list and would split or mark an entry when it is
  // loaded again.
  const QString text = cmbGear->currentText().remove('|').remove('*');
  if (text.isEmpty() && cmbGear->currentIndex() < 0) return;
  // After ClearGearList there is no row to write to, so one is added for SelectedGear, which is 0
  // then.
  if (cmbGear->count() == 0) cmbGear->addItem(text);
  cmbGear->setItemText(SelectedGear, text);
  if (!cmbGear->itemText(cmbGear->count() - 1).isEmpty()) cmbGear->addItem({});
  cmbGear->setCurrentIndex(SelectedGear);
  SaveGearList();
}

void frmRatioTool::ClearGearList() {
  // The window can be gone by the time the question is answered.
  const QPointer<frmRatioTool> self = this;
  if (!AskBeforeDestroying("Do you want to clear the gears list? (it cannot be undone)") || !self) return;
  cmbGear->clear();
  SelectedGear = 0;
  SaveGearList();
}

void frmRatioTool::UpdateTotalRatio() {
  const Drivetrain drivetrain(txtPrimary->text(), cmbGear->currentText(), txtFinalTrans->text(), txtTireSize->text(),
                              MainRollerDiameter());
  lblPrimaryRatio->setText(FormatDecimals(drivetrain.primary, 3));
  lblGearBoxRatio->setText(FormatDecimals(drivetrain.gearbox, 3));
  lblFinalTrans->setText(FormatDecimals(drivetrain.final, 3));
  lblTireDiam->setText(QString::number(drivetrain.tyreDiameter));
  lblRollerDiam->setText(PlainNumber(MainRollerDiameter()));
  lblTireToRollerRatio->setText(FormatDecimals(drivetrain.tyreToRoller, 3));
  lblTotalRatio->setText(FormatDecimals(drivetrain.total, 3));
  // Apply is offered only above unknownRatio and up to highestRatio, that limit included.
  Find("cmdAceptar")->setEnabled(drivetrain.total > unknownRatio && drivetrain.total <= highestRatio);
}

void frmRatioTool::Apply() {
  if (!IsBenchFreeFor("another ratio")) return;
  // Takes the ratio from the label, so the value used is the one shown, with its three decimals.
  TakeFixedRatio(float(TextValue(lblTotalRatio->text())));
  close();
}

}  // namespace app
