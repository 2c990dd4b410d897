#pragma once

#include <QString>
#include <QVariant>

#include "app/channels/channels.h"
#include "app/configwindows/configwindows.h"
#include "app/services/services.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"

// The live channels as the table of the channel editor shows and edits them. A channel is known by its index.
namespace app {

inline int ChannelNumber(int channel, shared::CH_ENUM item) {
  return EngineControl->Gch(channel, item).toInt();
}
inline QString ChannelText(int channel, shared::CH_ENUM item) {
  return EngineControl->Gch(channel, item).toString();
}
void EditChannel(int channel, shared::CH_ENUM item, const QVariant& value);  // and marks it to be saved
void RenameChannel(int channel, QString name);  // stored at once; empty gives the default name back
QString WithoutSeparators(QString text);        // of the records that hold names and units

enum ChannelColumn : int {
  COL_KEY,
  COL_SOURCE,
  COL_HIDDEN,
  COL_NAME,
  COL_COLOUR,
  COL_UNIT,
  COL_MAX_VALUE,
  COL_LOWER_BOUND,
  COL_UPPER_BOUND,
  COL_MIN_SCALE,
  COL_DECIMALS,
  COL_USER_SCALE,
  COL_FILTER,
  COL_GROUP,
  COL_TIME_OFFSET,
  COL_SIDE,
  COL_REF_LINE,
  COL_COUNT
};

QString ChannelColumnHeading(int col);
double ChannelColumnWidth(int col);  // twips
QString ChannelCellText(int channel, int col);
int ChannelCellColour(int channel, int col);  // of its background
bool IsChannelCellTyped(int channel, int col);
void StoreChannelCell(int channel, int col, const QString& text);
bool IsOfferedByUnit(int channel);

// Which rows the table shows.
struct ChannelView {
  enum Group { All, Device, Can, Analogue, Calculated, Ecu, Supplies, Gas, Weather, External, GroupCount };
  bool Shows(int channel) const;

  bool onlyActive = true, internal = false, debug = false;
  int group = All;
};

// Firmware up to 3 sends no channel faster than its frames. True when one had to be slowed down.
bool LimitChannelRates();
void RequestChannelList();  // of a connected unit

}  // namespace app
