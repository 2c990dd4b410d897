/*
 * Converts between colour numbers and Qt colours, and reads or sets the background and text colour
 * of a control through its palette. BackRole picks the palette entry by the kind of control and
 * ForeRole derives the text entry from it; reading and writing share both, so they address the
 * same entry. Icon loads pictures by name and keeps them.
 */
#include "platform/forms/colours.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QCheckBox>
#include <QComboBox>
#include <QFile>
#include <QHash>
#include <QLineEdit>
#include <QRadioButton>

#include "platform/places.h"

namespace platform {

// 0xB3662A gives red 0x2A, green 0x66 and blue 0xB3. 0x80000005 is negative as an int and ends in
// 5: white. Other negative numbers give the one grey-blue.
QColor Colour(int colour) {
  // System colours are stored as their number with the highest bit set.
  if (colour < 0) return (colour & 0xFF) == 5 ? QColor(Qt::white) : QColor(0x80, 0x84, 0xA0);
  return QColor(colour & 0xFF, colour >> 8 & 0xFF, colour >> 16 & 0xFF);
}

// Not a full inverse: a system colour comes back as the plain colour it was shown in.
int ColourNumber(const QColor& colour) {
  return colour.red() | colour.green() << 8 | colour.blue() << 16;
}

// Which part of the palette is the background of a kind of control.
static QPalette::ColorRole BackRole(const QWidget* control) {
  // These two are abstract buttons as well, so they must be tested before the next line.
  if (qobject_cast<const QCheckBox*>(control) || qobject_cast<const QRadioButton*>(control)) return QPalette::Window;
  if (qobject_cast<const QAbstractButton*>(control)) return QPalette::Button;
  if (qobject_cast<const QLineEdit*>(control) || qobject_cast<const QComboBox*>(control) ||
      qobject_cast<const QAbstractScrollArea*>(control)) {
    return QPalette::Base;
  }
  return QPalette::Window;
}

static QPalette::ColorRole ForeRole(const QWidget* control) {
  switch (BackRole(control)) {
    case QPalette::Button:
      return QPalette::ButtonText;
    case QPalette::Base:
      return QPalette::Text;
    default:
      return QPalette::WindowText;
  }
}

static void SetRole(QWidget* control, QPalette::ColorRole role, int colour) {
  QPalette palette = control->palette();
  if (palette.color(QPalette::Active, role) == Colour(colour)) return;
  // The disabled group is left out, so a disabled control keeps its greyed colours.
  for (const auto group : {QPalette::Active, QPalette::Inactive}) palette.setColor(group, role, Colour(colour));
  control->setPalette(palette);
}

int BackColour(const QWidget* control) {
  return ColourNumber(control->palette().color(BackRole(control)));
}

void BackColour(QWidget* control, int colour) {
  const auto role = BackRole(control);
  if (role == QPalette::Window) {
    control->setBackgroundRole(role);  // a check box would fill itself like a button
    control->setAutoFillBackground(true);
  }
  SetRole(control, role, colour);
}

int ForeColour(const QWidget* control) {
  return ColourNumber(control->palette().color(ForeRole(control)));
}

void ForeColour(QWidget* control, int colour) {
  SetRole(control, ForeRole(control), colour);
}

QIcon Icon(const QString& name) {
  static QHash<QString, QIcon> icons;
  if (!icons.contains(name)) {
    const QString path = FindFile((name.contains('/') ? name : "icons/" + name) + ".svg");
    // A missing picture is kept as a null icon, so each name is searched for only once.
    icons[name] = path.isEmpty() ? QIcon() : QIcon(path);
  }
  return icons[name];
}

}  // namespace platform
