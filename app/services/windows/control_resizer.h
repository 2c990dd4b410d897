#pragma once

#include <QPointer>
#include <vector>

#include "platform/forms/form.h"

namespace app {

// Setting of section "menu", which the configuration loads and saves: controls grow with their window.
extern int16_t allow_resize_controls;

// Scales the controls of a window and their texts with its size, and keeps the result until it opens again. Does
// nothing while the setting is off. Controls that a layout places are scaled through their font only.
class Resize {
 public:
  void Init(platform::Form* window);  // in its load step, before its size is restored
  void resize(bool force);            // lays the controls out when the size has changed
  void LoadControls();
  void SaveControls();

 private:
  struct Control {
    QPointer<QWidget> widget;
    QString key;
    QRectF design;  // twips, as TwipRect
    double fontSize;
  };
  void Place(const Control& control, const QRectF& place, double fontSize) const;
  QString Get(const QString& key, const QString& fallback = {}) const;
  void Set(const QString& key, const QString& value) const;

  QPointer<platform::Form> form;
  QSizeF designSize;
  std::vector<Control> controls;
  int lastWidth = 0, lastHeight = 0;
  float scale = 1;
};

}  // namespace app
