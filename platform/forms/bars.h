#pragma once

#include <QIcon>
#include <QToolBar>
#include <QToolButton>
#include <QWidget>

namespace platform {

// A row of panels at the bottom of a window, each known by its key.
class StatusBar : public QWidget {
  Q_OBJECT
 public:
  explicit StatusBar(QWidget* parent = nullptr);

  // A panel without a width shares the room that is left. An existing key changes nothing.
  void Add(const QString& key, int widthTwips = 0, int at = -1);
  void Remove(const QString& key);
  bool Has(const QString& key) const { return Panel(key); }
  // Reading an unknown panel gives the empty text, writing it does nothing.
  QString Text(const QString& key) const;
  void Text(const QString& key, const QString& text);
  void Picture(const QString& key, const QIcon& picture);
  void Visible(const QString& key, bool visible);
  void Tip(const QString& key, const QString& text);

 Q_SIGNALS:
  void PanelClick(const QString& key);

 private:
  QToolButton* Panel(const QString& key) const;
};

// The buttons of a toolbar are actions found by their key: bar->findChild<QAction*>("save"). One that can stay pressed
// is checked; one whose state is neither on nor off shows that by its mixed look.
QAction* AddToolButton(QToolBar* bar, const QString& key, const QIcon& icon, const QString& tip);
void MixedLook(QToolBar* bar, const QString& key, bool mixed);

}  // namespace platform
