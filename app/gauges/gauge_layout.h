#pragma once

#include <QRect>
#include <array>
#include <optional>
#include <vector>

#include "app/services/services.h"
#include "gauge/config.h"

// A dashboard as the settings and ".gcfg" files hold it. Places are in pixels, colours 0x00BBGGRR.
namespace app {

constexpr int mostGaugeBoxes = 200;

struct GaugeLayoutRecord {
  QString name;  // "gauge7"; written only, like the speed and the warning limits
  int kind = gauge::E_GAUGE;
  QRect place;
  uint32_t numberColour = 0;
  int speed = 0;
  std::array<int, 6> keys{};
  float max = 0, min = 0;  // 0: as the channel says
  float warningMax = 0, warningMin = 0;
  int option = 0;
  std::optional<int> style;  // with the subtype
  int subtype = 0;
  std::vector<uint32_t> colours;  // as many of recordedColours as it has
  float warningTime = 0.1f;
};
constexpr int recordedColours[] = {gauge::IDC_BG_CONTROL, gauge::IDC_BG_CONTROL2, gauge::IDC_BRIGHT_COL,
                                   gauge::IDC_SHADOW,     gauge::IDC_BG_NUMBER,   gauge::IDC_TEXT,
                                   gauge::IDC_NEEDLE};

QString RecordText(const GaugeLayoutRecord& record);
GaugeLayoutRecord ParseGaugeRecord(QString text);  // whatever it says, the numbers are within bounds

struct GaugeLayout {
  std::vector<GaugeLayoutRecord> boxes;  // the topmost first
  std::optional<QPoint> labelPlace;
  std::optional<int> labelColour;
  std::optional<QPoint> relaysPlace;
  std::optional<bool> showsRelays;
  std::optional<QSize> relaysSize;
  int relaysColour = 0;  // written only
  QString backColour = "&H500000&";
  bool isPlain = false;
  QString bitmap;
};

// The ends of a box's scale, which are in shown units.
void ConvertRange(const UnitChange& units, int key, int option, float& max, float& min);
void ConvertStoredRanges(const QString& mode, const UnitChange& units);

bool HasStoredLayout(const QString& mode);
GaugeLayout StoredLayout(const QString& mode);
void StoreLayout(const QString& mode, const GaugeLayout& layout);

GaugeLayout ReadLayoutFile(const QString& path, const QString& mode);  // throws Error unless it is whole and has boxes
void WriteLayoutFile(const QString& path, const QString& mode, const GaugeLayout& layout);  // a failure is shown

}  // namespace app
