/*
 * Shows one relay as a button and turns presses into calls of SetRelay. It keeps no state of the
 * relay: paintEvent reads name, colour and state afresh, and FollowRelays has it repainted after a
 * change.
 */
#include "app/devices/relays/relay_button.h"

#include "app/devices/relays/relays.h"
#include "app/services/services.h"

namespace app {

using namespace platform;

RelayButton::RelayButton(int relay, QWidget* parent) : QAbstractButton(parent), relay(relay) {
  setObjectName(At("picRelay", relay));
  // Matches PressOutputKey, where F8 works relay 0 and F1 relay 7.
  setToolTip("Shift + F" + QString::number(RELAY_COUNT - relay));
  setFocusPolicy(Qt::NoFocus);  // it has its own key; a stray Space must not start an engine
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
  connect(this, &QAbstractButton::pressed, [relay] { SetRelay(relay, 1); });
  // clicked comes only if the mouse is let go over the button; let go elsewhere, a held relay is
  // released by the board's PressWatch. For a relay that toggles, the 0 does nothing.
  connect(this, &QAbstractButton::clicked, [relay] { SetRelay(relay, 0); });
  Give(this, RightClick{PopupMenu(this, "mnfunc", {Entry("mnRename", "Change Name", 582, [this] { Rename(); })})});
  FollowRelays(this, [this] { update(); });
}

QSize RelayButton::sizeHint() const {
  return {fontMetrics().horizontalAdvance("Bed Out") + 12, 3 * fontMetrics().height() + 4};
}

void RelayButton::paintEvent(QPaintEvent*) {
  const bool on = IsRelayShownOn(relay);
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(isEnabled() ? Colour(RelayColor(relay, on)) : palette().color(QPalette::Mid));
  const int inset = isDown() ? 2 : 0;
  painter.drawRoundedRect(rect().adjusted(inset, inset, -inset, -inset), 4, 4);

  QStringList lines = RelayCaption(relay).split('\r');
  for (QString& line : lines) line = fontMetrics().elidedText(line, Qt::ElideRight, width() - 4);
  lines << (on ? "ON" : "off");
  painter.setPen(on || !isEnabled() ? Qt::black : Qt::white);
  painter.drawText(rect(), Qt::AlignCenter, lines.join('\n'));
}

void RelayButton::hideEvent(QHideEvent*) {
  // A hidden button gets no click, so a relay still pressed is let go here.
  if (isDown()) SetRelay(relay, 0);
  setDown(false);
}

void RelayButton::Rename() {
  const int renamed = relay;  // the window may close meanwhile
  const QString which = RelayDefaultName(renamed) + " (" + QString::number(renamed) + ')';
  const QString prompt = QString(LangText(texts::AskRelayName)).replace("%s", which);
  // An empty answer brings the default name back.
  RelayUserName(renamed, AskText(prompt, "Function Name", RelayUserName(renamed)).value_or("").trimmed());
}

}  // namespace app
