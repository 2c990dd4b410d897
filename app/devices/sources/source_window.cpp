/*
 * Builds the controls through which the windows of the outside sources show and change `Sources`.
 * An input control is bound to one value by reference; it gets a function in `live` that copies
 * the value to the screen and an entry in `locked` that decides whether it can be used. Refresh
 * runs both lists on loading, at each beat of the timer and after a change. Input goes the other
 * way: the handler sets the value and calls Changed, which stores and applies the settings.
 * Handlers leave at once while `cargando` is set, so that filling a control does not count as
 * input.
 */
#include "app/devices/sources/source_window.h"

#include <QHostAddress>

#include "app/config/config.h"
#include "app/devices/sources/source_channels.h"
#include "app/devices/sources/source_links.h"
#include "app/devices/sources/sources.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"

namespace app {

using namespace platform;

SourceWindow::SourceWindow(const QString& name, const QString& caption, const Tag& tag)
    : ProgramWindow(name, caption, tag, Translated | Placed | BenchKeys | EscCloses) {}

// The first refresh comes before the timer starts, or the controls would stay unfilled for its
// first 250 ms.
void SourceWindow::Load() {
  Refresh();
  tmrLive.start();
}

void SourceWindow::Refresh() {
  const Loading loading(this);
  for (const auto& show : live) show();
  // A run locks the control whatever its own condition says; a control without a condition depends
  // on the run alone.
  for (const auto& [control, usable] : locked) control->setEnabled(!RunIsOn() && (!usable || usable()));
}

// The display comes second because applying the settings may open or close a source, and the
// states shown should be those after it.
void SourceWindow::Changed() {
  SourceSettingsChanged();
  Refresh();
}

QComboBox* SourceWindow::ChoiceBox(const QString& name, int& value, const QStringList& texts,
                                   const QList<int>& values) {
  QComboBox* combo = Combo(name);
  for (int i = 0; i < texts.size(); ++i) combo->addItem(texts[i], values.value(i, i));
  // A text without a value of its own gets its index: two texts and no values store 0 and 1.
  live.push_back([combo, &value] {
    // While the list is open the selection is left alone, or the timer would move it under the
    // operator's hand.
    if (!combo->view()->isVisible()) combo->setCurrentIndex(combo->findData(value));
  });
  platform::Give(combo, std::function<void()>([this, combo, &value] {
                   // The index is -1 when the stored value is not among the items. Going on would
                   // turn the empty data into 0 and overwrite that value.
                   if (cargando || combo->currentIndex() < 0) return;
                   value = combo->currentData().toInt();
                   Changed();
                 }));
  return Locked(combo);
}

QComboBox* SourceWindow::PortBox(const QString& name, int source, int choices) {
  int& port = Sources.links.at(size_t(source)).port;
  // Adding the first item to an empty combo selects it, which must not be taken for a choice of
  // the operator.
  const Loading loading(this);
  QComboBox* combo = ChoiceBox(name, port, {});
  FillPortCombo(combo, {}, port, choices & Simulation, true, choices & UsbCable);
  if (choices & Network) combo->addItem("WIFI", PortNameToNumber("WIFI"));
  // KLN stores -1 for no port, so the first item has to carry -1 to be found and saved as such.
  if (source == klnSource) combo->setItemData(0, -1);
  // A stored port that the computer does not have at present stays visible, 7 as "COM7
  // (missing)", instead of leaving the box blank.
  if (combo->findData(port) < 0 && port > 0) combo->addItem(QString("COM%1  (missing)").arg(port), port);
  return combo;
}

QCheckBox* SourceWindow::FlagBox(const QString& name, const QString& caption, int& value) {
  QCheckBox* box = Check(name, caption);
  live.push_back([box, &value] { box->setChecked(value != 0); });
  platform::Give(box, std::function<void()>([this, box, &value] {
                   if (cargando) return;
                   value = box->isChecked();
                   Changed();
                 }));
  return Locked(box);
}

// The binding sets the value, so the handler is left with storing and applying it.
NumberField* SourceWindow::WholeBox(const QString& name, int& value, int least, int most) {
  NumberField* field = NumberBox(name, BoundTo(value), NumberLimits{double(least), double(most)}, NumberDecimals{0},
                                 Chars{7}, [this] { Changed(); });
  live.push_back([field] { field->Refresh(); });
  return Locked(field);
}

QLineEdit* SourceWindow::AddressBox(const QString& name, int source) {
  QString& address = Sources.links.at(size_t(source)).address;
  QLineEdit* box = Text(name, Chars{16}, Tip{"IP address, such as 192.168.1.200"});
  live.push_back([box, &address] {
    // Text that is being typed must not be replaced by the timer.
    if (!box->hasFocus()) box->setText(address);
  });
  OnValidate(box, [this, box, &address] {
    const QString typed = box->text().trimmed();
    // An empty text is accepted and clears the address. Other text has to be a numeric address, so
    // a host name is refused.
    if (typed != address && (typed.isEmpty() || !QHostAddress(typed).isNull())) {
      address = typed;
      Changed();
    }
    // Shows the trimmed form, or puts the last accepted address back after a refused one.
    box->setText(address);
    return true;
  });
  return Locked(box);
}

QLineEdit* SourceWindow::IdentifierBox(const QString& name, int& value) {
  QLineEdit* box = Text(name, Chars{9}, RightAligned, Tip{"Hexadecimal; 0 accepts all identifiers"});
  live.push_back([box, &value] {
    if (!box->hasFocus()) box->setText(HexText(value));
  });
  OnValidate(box, [this, box, &value] {
    bool isNumber = false;
    const int typed = box->text().toInt(&isNumber, 16);
    // The first CAN field is the ID, which gives the limits 0 to 1FFFFFFF. A refused text leaves
    // the value unchanged, and the next refresh without focus shows the stored one again.
    if (isNumber && typed != value && CanRuleFields().front().Accepts(typed)) {
      value = typed;
      Changed();
    }
    return true;
  });
  return Locked(box);
}

QLabel* SourceWindow::LiveLabel(const QString& name, int chars, std::function<QString()> text) {
  QLabel* label = Label(name, {});
  label->setTextFormat(Qt::PlainText);  // some come from a device
  live.push_back([label, chars, text = std::move(text)] {
    label->setText(text());
    const QFontMetrics font = label->fontMetrics();
    // The minimum follows the text at every refresh, so a long state is not cut off, and `chars`
    // keeps short ones from making the layout jump.
    label->setMinimumWidth(std::max(font.averageCharWidth() * chars, font.horizontalAdvance(label->text() + ' ')));
  });
  return label;
}

QLabel* SourceWindow::StatusLabel(const QString& name, int source) {
  QLabel* label = LiveLabel(name, 20, [source] { return StatusOfSource(source).text; });
  live.push_back([label, source] {
    // Indexed by SourceStatus::Level, so the order must be Off, Ready, Waiting, Failed, and a new
    // level needs a colour here.
    constexpr int ofLevel[] = {colours::offline, colours::ready, colours::waiting, colours::warning};
    const int colour = ofLevel[StatusOfSource(source).level];
    if (ForeColour(label) != colour) ForeColour(label, colour);
  });
  return label;
}

QLabel* SourceWindow::EcuNotice(int source) {
  QLabel* label = LiveLabel(At("lblEcuNotice", source), 0, [source] {
    const auto owner = EcuSource();
    // An open CAN source competes for the ECU channels only while the ECU listener is on; for
    // other sources being open is enough.
    const bool isWanted = IsSourceOpen(source) && (source != devicelib::DEV_CAN || EcuListenerState());
    return isWanted && owner && owner != source ? "Not recorded: " + SourceName(*owner) + " has the ECU channels."
                                                : QString();
  });
  ForeColour(label, colours::waiting);
  return label;
}

QPushButton* SourceWindow::CloseButton() {
  return Button("cmdClose", "Close", Closes, [this] { close(); });
}

// An exact 0 means that the slot has no value yet and gives a dash. A measured 0 is held as a tiny
// positive number and still prints as zero.
QString SourceWindow::ReadingText(float reading, int decimals) {
  return NumberOrDash(reading == 0 ? missingNumber : reading, decimals);
}

QString SourceWindow::ChannelText(int key, bool asMeasured) {
  const auto bound = SourceChannels().find(key);
  // Three things are needed: the key is bound, the binding has a slot, and the channel has not
  // timed out. Otherwise a dash replaces the last value.
  const bool isFed = bound != SourceChannels().end() && bound->second.slot && EngineControl->ChTimeout(key) > 0;
  const float shown = EngineControl->ChValue(key);
  return NumberOrDash(!isFed       ? missingNumber
                      : asMeasured ? LiveUnitOf(key).Stored(shown)
                                   : shown,
                      EngineControl->GchKey(key, shared::ch_decs).toInt());
}

}  // namespace app
