#pragma once

#include "app/devices/sources/source_settings.h"
#include "app/services/services.h"

namespace app {

// What the windows of the outside sources share: a choice takes effect at once, states and values are live, and
// nothing can be changed during a run.
class SourceWindow : public ProgramWindow {
 public:
  SourceWindow(const QString& name, const QString& caption, const platform::Tag& tag);
  void Load() override;

 protected:
  enum PortChoices { SerialOnly = 0, Simulation = 1, UsbCable = 2, Network = 4 };

  // Each shows a value of `Sources`.
  QComboBox* PortBox(const QString& name, int source, int choices);
  QComboBox* ChoiceBox(const QString& name, int& value, const QStringList& texts, const QList<int>& values = {});
  QCheckBox* FlagBox(const QString& name, const QString& caption, int& value);
  NumberField* WholeBox(const QString& name, int& value, int least, int most);
  QLineEdit* AddressBox(const QString& name, int source);
  QLineEdit* IdentifierBox(const QString& name, int& value);

  QLabel* StatusLabel(const QString& name, int source);
  QLabel* LiveLabel(const QString& name, int chars, std::function<QString()> text);
  QLabel* EcuNotice(int source);  // says so when another source has the ECU channels
  QPushButton* CloseButton();

  template <class Control>
  Control* Locked(Control* control, std::function<bool()> usable = {}) {
    locked.emplace_back(control, std::move(usable));
    return control;
  }
  static QString ReadingText(float reading, int decimals);  // of a slot
  // Its value while a source feeds it, in the unit of the channel or in that of the source.
  static QString ChannelText(int key, bool asMeasured = false);
  void Changed();

  std::vector<std::function<void()>> live;  // run a few times a second

 private:
  void Refresh();

  std::vector<std::pair<QWidget*, std::function<bool()>>> locked;
  platform::Timer tmrLive{this, 250, [this] { Refresh(); }};
};

}  // namespace app
