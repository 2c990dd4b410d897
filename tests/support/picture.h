#pragma once

#include <QApplication>
#include <QDir>
#include <QWidget>

// Saves what a window looks like as NAME.png in the folder that TORVANE_PICTURES names; does nothing without it.
inline void SavePicture(QWidget& window, const QString& name) {
  const QString folder = qEnvironmentVariable("TORVANE_PICTURES");
  if (folder.isEmpty() || !QDir().mkpath(folder)) return;
  QApplication::processEvents();
  window.grab().save(folder + '/' + name + ".png");
}
