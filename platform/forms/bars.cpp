/*
 * Builds a status bar from tool buttons and gives toolbar actions their keys. The key is the
 * object name in both cases, and the bar keeps no list of its own: the child buttons are the only
 * record, and Panel searches them at each call. A click on a panel first asks CommitField and goes
 * out as PanelClick only when that agrees.
 */
#include "platform/forms/bars.h"

#include <QAction>
#include <QHBoxLayout>

#include "platform/forms/form.h"

namespace platform {

StatusBar::StatusBar(QWidget* parent) : QWidget(parent) {
  auto* row = new QHBoxLayout(this);
  row->setContentsMargins(2, 1, 2, 1);
  row->setSpacing(1);
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

QToolButton* StatusBar::Panel(const QString& key) const {
  return findChild<QToolButton*>(key, Qt::FindDirectChildrenOnly);
}

void StatusBar::Add(const QString& key, int widthTwips, int at) {
  if (Has(key)) return;
  auto* panel = new QToolButton(this);
  panel->setObjectName(key);
  panel->setProperty("panel", true);
  // A click leaves the keyboard where it was, so no focus change comes before the click is
  // handled.
  panel->setFocusPolicy(Qt::NoFocus);
  panel->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
  panel->setIconSize({16, 16});
  if (widthTwips) panel->setFixedWidth(widthTwips / twipsPerPixel);
  panel->setSizePolicy(widthTwips ? QSizePolicy::Fixed : QSizePolicy::Expanding, QSizePolicy::Preferred);
  panel->setMinimumHeight(22);
  static_cast<QHBoxLayout*>(layout())->insertWidget(at, panel);
  connect(panel, &QToolButton::clicked, this, [this, key] {
    if (CommitField()) Q_EMIT PanelClick(key);
  });
}

void StatusBar::Remove(const QString& key) {
  // An unknown key deletes null, which does nothing; the layout lets go of a deleted panel by
  // itself.
  delete Panel(key);
}

// A button takes a single "&" for the mark of an Alt key.
QString StatusBar::Text(const QString& key) const {
  return Has(key) ? Panel(key)->text().replace("&&", "&") : QString();
}

// "R&D" is kept on the button as "R&&D" and shown with one "&"; the reader above turns it back.
void StatusBar::Text(const QString& key, const QString& text) {
  if (Has(key)) Panel(key)->setText(QString(text).replace('&', "&&"));
}

void StatusBar::Picture(const QString& key, const QIcon& picture) {
  if (Has(key)) Panel(key)->setIcon(picture);
}

void StatusBar::Visible(const QString& key, bool visible) {
  if (Has(key)) Panel(key)->setVisible(visible);
}

void StatusBar::Tip(const QString& key, const QString& text) {
  if (Has(key)) Panel(key)->setToolTip(text);
}

QAction* AddToolButton(QToolBar* bar, const QString& key, const QIcon& icon, const QString& tip) {
  QAction* button = bar->addAction(icon, {});
  button->setObjectName(key);
  button->setToolTip(tip);
  return button;
}

void MixedLook(QToolBar* bar, const QString& key, bool mixed) {
  QWidget* button = bar->widgetForAction(bar->findChild<QAction*>(key));
  // A property never set reads as false, so a new button that is not mixed is left alone.
  if (!button || button->property("mixed").toBool() == mixed) return;
  button->setProperty("mixed", mixed);
  // A changed dynamic property does not repaint a widget by itself.
  button->update();
}

}  // namespace platform
