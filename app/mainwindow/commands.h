#pragma once

#include <QAction>

namespace app {

class frmMain;

bool CanUseCommand(const QString& name);  // now, also when the access level hides it

// The menus and the toolbar. One table says when a command is there and when it can be used.
class Commands {
 public:
  explicit Commands(frmMain& window) : window(window) {}

  void BuildMenus();
  void BuildToolbar();
  void SetToolbarTexts();  // tips and view tabs in the current language

  void Update();               // after anything that the table asks about: settings, tests, unit, run
  void ShowStates();           // which of them are checked or pressed
  void UpdateLossesSetting();  // menu entry and button show whether the losses are added

 private:
  QAction* AddButton(const char* key, int text, const char* entry);
  QAction* AddButton(const char* key, int text, std::function<void()> action);
  void TidySeparators();
  void ToggleLosses();
  void ToggleLossesFromToolbar();  // also shows or hides the engine's power
  void Configure();
  void ConfigureChannels();

  frmMain& window;
  struct ToolTip {
    QAction* button;
    int text;
    QString keys;
  };
  std::vector<ToolTip> tips;
};

}  // namespace app
