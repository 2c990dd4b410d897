/*
 * Finds a form's controls by name and works them as an operator would. Control throws when the
 * name is missing, and both Shown and Reach look controls up through it. Reach also turns the tab
 * pages first, while ClickCell scrolls the cell into view before it sends a mouse click.
 */
#pragma once

#include <gtest/gtest.h>

#include <QTabWidget>
#include <QTest>

#include "platform/forms/flex_grid.h"
#include "platform/forms/form.h"

// What the tests of the whole program do alike with a window and its controls.
namespace hands {

template <class T = QWidget>
T& Control(const platform::Form& window, const QString& name) {
  T* control = window.Find<T>(name);
  if (!control) throw std::runtime_error("no control " + name.toStdString());
  return *control;
}

inline std::string Shown(const platform::Form& window, const QString& name) {
  return Control(window, name).property("text").toString().toStdString();
}

// On its tab, and fit to be used.
template <class T = QWidget>
T* Reach(const platform::Form& window, const QString& name) {
  T* control = &Control<T>(window, name);
  for (QTabWidget* tabs : window.findChildren<QTabWidget*>()) {
    for (int page = 0; page < tabs->count(); ++page) {
      if (tabs->widget(page)->isAncestorOf(control)) tabs->setCurrentIndex(page);
    }
  }
  EXPECT_TRUE(control->isEnabled() && control->isVisible()) << name.toStdString();
  return control;
}

inline void ClickCell(platform::FlexGrid* grid, int row, int col) {
  grid->ShowCell(row, col);
  // Taken after ShowCell, since scrolling can move the cell. This is its middle in twips, which
  // the division below turns into viewport pixels.
  const QPointF twips(grid->ColPos(col) + grid->ColWidth(col) / 2, grid->RowPos(row) + grid->RowHeight(row) / 2);
  QTest::mouseClick(grid->viewport(), Qt::LeftButton, {}, (twips / platform::twipsPerPixel).toPoint());
}

}  // namespace hands
