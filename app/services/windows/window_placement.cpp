/*
 * Keeps the place of a window as one settings text, "left,top,width,height,state" in twips, under
 * its object name plus suffix, and puts it back within the screens of the moment. Restoring takes
 * the fields off the front one by one, so both sides must agree on their order. The screen bounds
 * are read afresh at each restore and stay in VirtualScreenBounds. The tab has a record of its
 * own.
 */
#include "app/services/windows/window_placement.h"

#include "app/services/settings/settings.h"
#include "app/services/text/numbers.h"
#include "gauge/dialix50/dialix50.h"

namespace app {

static const QString section = QStringLiteral("forms");

ScreenBounds VirtualScreenBounds;

void ReadVirtualScreenBounds() {
  int32_t bounds[5] = {};
  DD_GetVirtualScreenBounds(bounds, platform::twipsPerPixel);
  VirtualScreenBounds = {bounds[0], bounds[1], bounds[2], bounds[3], bounds[4]};
}

bool RestoreWindowPlacement(platform::Form* window, const QString& suffix) {
  ReadVirtualScreenBounds();
  const ScreenBounds& screen = VirtualScreenBounds;
  QString record = platform::Settings().Get(settingsOwner, section, window->objectName() + suffix + "_window");
  if (record.isEmpty()) return false;

  QRectF place = platform::TwipRect(window);
  place.moveLeft(std::max<double>(platform::BoundedTwips(TextValue(PopToken(record, ','))), screen.left));
  place.moveTop(std::max<double>(platform::BoundedTwips(TextValue(PopToken(record, ','))), screen.top));
  const bool sizable = window->BorderStyle() == platform::Border::Sizable;
  if (sizable) {
    place.setWidth(std::max(platform::BoundedTwips(TextValue(PopToken(record, ','))), 3000.0));
    place.setHeight(
        std::min<double>(std::max(platform::BoundedTwips(TextValue(PopToken(record, ','))), 2300.0), screen.height));
  }
  if (platform::WindowState(window) == 0) {  // half of it stays on the screen
    // On a screen from 0 to 28800 a window 6000 wide with a stored left of 30000 comes to 25800,
    // so 3000 twips of it still show.
    place.moveLeft(std::min(place.left(), screen.left + screen.width - place.width() / 2));
    place.moveTop(std::min(place.top(), screen.top + screen.height - place.height() / 2));
  }
  platform::TwipRect(window, place);
  if (sizable) {
    // The four numbers are gone from the record by now and the state is left. With a fixed size,
    // width and height would still stand before it.
    const double state = TextValue(record);
    if (state == 0 || state == 2) platform::WindowState(window, int(state));
  }
  return true;
}

static QString Fields(const QRectF& place) {
  QStringList fields;
  for (const double value : {place.left(), place.top(), place.width(), place.height()}) {
    fields << QString::number(float(value), 'g', 7);
  }
  return fields.join(',') + ',';
}

void SaveWindowPlacement(platform::Form* window, const QString& suffix) {
  const int state = platform::WindowState(window);
  if (state == 1) return;
  const QString key = window->objectName() + suffix + "_window";
  QString fields = Fields(platform::TwipRect(window));
  if (state == 2 && window->normalGeometry().isValid()) {  // where it goes when it is no longer maximised
    constexpr int scale = platform::twipsPerPixel;
    const QRect normal = window->normalGeometry();
    const QRectF place(QPointF(normal.topLeft()) * scale, QSizeF(normal.size()) * scale);
    fields = Fields(place);
    // That is the place of its content, but for a window that opened maximised: it still has the stored one.
    const QPointF frame = window->geometry().topLeft() - window->pos();
    // Content at pixel 108,131 in a frame of 8,31 is stored as 100,100. Numbers that equal the
    // stored ones are already those of the frame: moving them again would shift the window at each
    // save.
    if (!platform::Settings().Get(settingsOwner, section, key).startsWith(fields)) {
      fields = Fields(place.translated(-frame * scale));
    }
  }
  platform::Settings().Set(settingsOwner, section, key, fields + QString::number(state));
}

void RestoreTab(platform::Form* window, QTabWidget* tabs) {
  const int tab = ToInteger(TextValue(platform::Settings().Get(settingsOwner, section, window->objectName() + "_tab")));
  // With three tabs a stored 5 gives the last, 2. The lower bound is applied last, so without tabs
  // the index is 0 and not -1.
  tabs->setCurrentIndex(std::max(0, std::min(tab, tabs->count() - 1)));
}

void SaveTab(platform::Form* window, QTabWidget* tabs) {
  platform::Settings().Set(settingsOwner, section, window->objectName() + "_tab",
                           QString::number(tabs->currentIndex()));
}

}  // namespace app
