/*
 * Turns a dashboard into lines of text and back, for the settings and for layout files alike.
 * RecordText and ParseGaugeRecord handle one box as a list of fields and must agree on their
 * order. ReadLayout and LayoutLines do the same for the whole dashboard; ReadLayout gets its
 * values through a function, so that one parser serves both sources. ReadLayout makes do with what
 * it finds, whereas ReadLayoutFile first checks the file and throws rather than load a part of it.
 */
#include "app/gauges/gauge_layout.h"

#include <QRegularExpression>
#include <charconv>

#include "platform/files.h"
#include "platform/text.h"
#include "shared/channel_fields.h"
#include "shared/rec_ctrl.h"

namespace app {

using namespace shared;
using platform::Settings;

static const QString colourSection = QStringLiteral("color32");
constexpr int mostPixels = 16000;

// --- Numbers ---------------------------------------------------------------------------------------------------------

// " 8000", " .5", "-20"
static QString BlankSigned(float value) {
  // Fixed notation keeps exponents out of the record, and even the largest float, 39 digits long,
  // fits. Infinities and NaN are written as 0.
  char digits[64];
  const float size = std::isfinite(value) ? std::abs(value) : 0;
  QString text =
      QString::fromLatin1(digits, std::to_chars(digits, std::end(digits), size, std::chars_format::fixed).ptr - digits);
  if (text.startsWith("0.")) text.remove(0, 1);
  return (value < 0 ? '-' : ' ') + text;
}

static float PopNumber(QString& text) {
  const double value = TextValue(PopToken(text, ','));
  // NaN fails this comparison too and so gives 0. The limit also keeps the cast within what a
  // float can hold.
  return std::abs(value) < 1e30 ? float(value) : 0;
}

static int PopWhole(QString& text, int least, int most) {
  return std::clamp<int>(ToLong(PopNumber(text)), least, most);
}

static int PopKey(QString& text) {
  // Clamping to 256 instead of 255 keeps a key that is too large apart from the valid key 255: 300
  // becomes 256 and then 0.
  const int key = PopWhole(text, 0, 256);
  return key < 256 ? key : 0;
}

static QPoint PopPoint(QString& text) {
  const int x = PopWhole(text, 0, mostPixels);
  return {x, PopWhole(text, 0, mostPixels)};
}

static QSize PopSize(QString& text) {
  const QPoint size = PopPoint(text);
  return {size.x(), size.y()};
}

// --- One box ---------------------------------------------------------------------------------------------------------

QString RecordText(const GaugeLayoutRecord& box) {
  QStringList fields{box.name};
  for (const int number : {box.kind, box.place.x(), box.place.y(), box.place.width(), box.place.height()}) {
    fields << QString::number(number);
  }
  // Field 6 starts here, counted from 0. Max and min must stay fields 9 and 10, where
  // ConvertStoredRanges replaces them.
  fields << "0x" + HexText(box.numberColour) << QString::number(box.speed) << QString::number(box.keys[0])
         << BlankSigned(box.max) << BlankSigned(box.min) << QString::number(box.keys[1]) << BlankSigned(box.warningMax)
         << BlankSigned(box.warningMin);
  for (const int number : {box.option, box.style.value_or(0), box.subtype}) fields << BlankSigned(float(number));
  for (size_t i = 2; box.kind == gauge::E_SCROLLER && i < box.keys.size(); ++i) fields << QString::number(box.keys[i]);

  QStringList colours;
  for (const uint32_t colour : box.colours) colours << "0x" + HexText(colour);
  // The reader takes the first seven entries behind the bar as colours, so the time is recognised
  // only after a full set. When it is left out, it reads back as 0.1.
  if (box.warningTime > 0.1f) colours << BlankSigned(box.warningTime);
  return fields.join(',') + ",|" + colours.join(',');
}

// Takes the fields off the front in the order in which RecordText wrote them. One that is not
// used, like the speed, must be taken off all the same, or the later ones would be out of step.
GaugeLayoutRecord ParseGaugeRecord(QString text) {
  QString fields = PopToken(text, '|');
  GaugeLayoutRecord box;
  box.name = PopToken(fields, ',');
  box.kind = PopWhole(fields, gauge::E_GAUGE, gauge::E_VOLTMETER);
  box.place.moveTo(PopPoint(fields));
  box.place.setSize(PopSize(fields));
  box.numberColour = uint32_t(DecimalOrHex(PopToken(fields, ',')));
  PopNumber(fields);
  box.keys[0] = PopKey(fields);
  box.max = PopNumber(fields);
  box.min = PopNumber(fields);
  box.keys[1] = PopKey(fields);
  box.warningMax = PopNumber(fields);
  box.warningMin = PopNumber(fields);
  box.option = PopWhole(fields, 0, 255);
  // The style stays empty when the record ends after the option, which tells such a record from
  // one that names a style.
  if (!fields.isEmpty()) box.style = PopWhole(fields, gauge::GS_CYAN, gauge::GS_USER);
  box.subtype = PopWhole(fields, 0, 255);
  for (size_t i = 2; box.kind == gauge::E_SCROLLER && i < box.keys.size(); ++i) box.keys[i] = PopKey(fields);

  while (!text.isEmpty() && box.colours.size() < std::size(recordedColours)) {
    box.colours.push_back(uint32_t(DecimalOrHex(PopToken(text, ','))));
  }
  box.warningTime = std::max(PopNumber(text), 0.1f);
  return box;
}

// --- The whole layout ------------------------------------------------------------------------------------------------

using LayoutSource = std::function<QString(const QString& section, const QString& key, const QString& fallback)>;

static QString RecordKey(int number) {
  return "ctrl" + QString::number(number).rightJustified(3, '0');
}

static GaugeLayout ReadLayout(const QString& mode, const LayoutSource& get) {
  GaugeLayout layout;
  // A count above mostGaugeBoxes is cut to it, and a negative one gives no boxes. Empty records
  // are skipped, so there can be fewer boxes than the count says.
  const int count = std::min<int>(ToLong(TextValue(get(mode, "controls", {}))), mostGaugeBoxes);
  for (int i = 0; i < count; ++i) {
    const QString record = get(mode, RecordKey(i), {});
    if (!record.isEmpty()) layout.boxes.push_back(ParseGaugeRecord(record));
  }
  QString label = get(mode, "status000", {}), relays = get(mode, "relays", {});
  if (!label.isEmpty()) layout.labelPlace = PopPoint(label);
  if (!label.isEmpty()) layout.labelColour = HexToLong(PopToken(label, ','));
  if (!relays.isEmpty()) layout.relaysPlace = PopPoint(relays);
  if (!relays.isEmpty()) layout.showsRelays = PopNumber(relays) != 0;
  // The colour is written but not used; it is dropped to reach the size. In "120,40,1,FF,200,300,"
  // that is 200 by 300.
  PopToken(relays, ',');
  if (!relays.isEmpty()) layout.relaysSize = PopSize(relays);
  layout.backColour = get(colourSection, "back_str", layout.backColour);
  layout.isPlain = TextValue(get(colourSection, "bg_plain_colour", "0")) != 0;
  layout.bitmap = get(mode, "bitmap", {});
  return layout;
}

// The count comes last: a file that was cut anywhere has none.
static std::vector<SettingsLine> LayoutLines(const QString& mode, const GaugeLayout& layout) {
  std::vector<SettingsLine> lines;
  // The boxes must come first, since the number of lines so far serves as the number of the
  // record.
  for (const GaugeLayoutRecord& box : layout.boxes)
    lines.push_back({mode, RecordKey(int(lines.size())), RecordText(box)});
  const auto pair = [](int a, int b) { return QString("%1,%2,").arg(a).arg(b); };
  const QPoint label = layout.labelPlace.value_or(QPoint()), relays = layout.relaysPlace.value_or(QPoint());
  const QSize size = layout.relaysSize.value_or(QSize(0, 0));
  lines.push_back({mode, "status000", pair(label.x(), label.y()) + HexText(uint32_t(layout.labelColour.value_or(0)))});
  lines.push_back({mode, "relays",
                   pair(relays.x(), relays.y()) + (layout.showsRelays.value_or(false) ? "1," : "0,") +
                       HexText(uint32_t(layout.relaysColour)) + ',' + pair(size.width(), size.height())});
  lines.push_back({colourSection, "back_str", layout.backColour});
  lines.push_back({colourSection, "bg_plain_colour", layout.isPlain ? "1" : "0"});
  lines.push_back({mode, "bitmap", layout.bitmap});
  lines.push_back({mode, "controls", QString::number(layout.boxes.size())});
  return lines;
}

void ConvertRange(const UnitChange& units, int key, int option, float& max, float& min) {
  if (max == 0) return;  // both as the channel says
  // Only a box with option 1 on a roller channel, while CTRL_vehicle is not 0, has its scale in
  // speed. Otherwise the key decides how the ends are converted.
  const bool showsSpeed =
      option == 1 && EngineControl->GchKey(key, ch_IsRoller).toInt() && RecCtrlInt(CTRL_vehicle) != 0;
  max = showsSpeed ? units.Speed(max) : units.Limit(key, max);
  min = showsSpeed ? units.Speed(min) : units.Value(key, min);
}

// Replaces just two fields of each stored record and joins the others again as they were, even the
// colours behind the bar, which are split at their commas too. It ends at the first record that is
// missing or too short, so it relies on numbering without gaps.
void ConvertStoredRanges(const QString& mode, const UnitChange& units) {
  constexpr int maxField = 9, minField = 10;
  for (int i = 0; i < mostGaugeBoxes; ++i) {
    const QString text = Settings().Get(settingsOwner, mode, RecordKey(i));
    QStringList fields = text.split(',');
    if (fields.size() <= minField) return;
    GaugeLayoutRecord box = ParseGaugeRecord(text);
    ConvertRange(units, box.keys[0], box.option, box.max, box.min);
    fields[maxField] = BlankSigned(box.max);
    fields[minField] = BlankSigned(box.min);
    Settings().Set(settingsOwner, mode, RecordKey(i), fields.join(','));
  }
}

// A layout is saved at any moment, also while a configuration file stands in for the settings: so it goes to them
// directly.
bool HasStoredLayout(const QString& mode) {
  // A layout saved without boxes has the count "0" and so still counts as stored.
  return !Settings().Get(settingsOwner, mode, "controls").isEmpty();
}

GaugeLayout StoredLayout(const QString& mode) {
  return ReadLayout(mode, [](const QString& section, const QString& key, const QString& fallback) {
    return Settings().Get(settingsOwner, section, key, fallback);
  });
}

void StoreLayout(const QString& mode, const GaugeLayout& layout) {
  for (const SettingsLine& line : LayoutLines(mode, layout)) {
    Settings().Set(settingsOwner, line.section, line.key, line.value);
  }
  // The section holds other settings too.
  for (const QString& key : Settings().Keys(settingsOwner, mode)) {
    // Records left over from a larger layout: with five boxes ctrl004 stays and ctrl005 goes.
    // ReadLayout stops at the count, but ConvertStoredRanges would go on through them.
    const bool isStale = key.startsWith("ctrl", Qt::CaseInsensitive) && key.mid(4).toUInt() >= layout.boxes.size();
    if (isStale) Settings().Delete(settingsOwner, mode, key);
  }
}

GaugeLayout ReadLayoutFile(const QString& path, const QString& mode) {
  const auto refusal = [](const QString& why) { return Error(0, "Wrong File Format\n\n" + why); };
  const QString foreign = "This file holds no gauges for this window.", damaged = "This file is damaged or incomplete.";
  const QFileInfo file(path);
  // A path that does not exist passes this test, so that ReadFile can give the reason. More than
  // 1,048,576 bytes are refused unread.
  if (file.exists() && (!file.isFile() || file.size() > 1 << 20)) throw refusal(foreign);
  QString failure;
  const QByteArray bytes = platform::ReadFile(path, &failure);
  if (bytes.isNull()) throw Error(0, path + ": " + failure);

  QHash<QString, QString> values;
  const auto name = [](const QString& section, const QString& key) { return (section + '|' + key).toLower(); };
  for (const SettingsLine& line : SettingsLines(platform::FromBytes(bytes))) {
    // The first of two equal keys wins; upper and lower case make no difference.
    if (!values.contains(name(line.section, line.key))) values[name(line.section, line.key)] = line.value;
  }
  if (!values.contains(name(mode, RecordKey(0)))) throw refusal(foreign);
  const int count = ToLong(TextValue(values.value(name(mode, "controls"))));
  // The count is the last line, so a cut inside it could leave a smaller number, such as 1 of 12.
  // The line end shows that it is whole.
  if (count < 1 || !(bytes.endsWith('\n') || bytes.endsWith('\r'))) throw refusal(damaged);
  if (count > mostGaugeBoxes) throw refusal(QString("A dashboard holds %1 gauges at most.").arg(mostGaugeBoxes));
  // Name, kind, place and size, and then only numbers.
  static const QRegularExpression whole(R"(^[^,|]*,[0-5](, ?-?[\d.]+){4}(,[-+ .,|x\dA-Fa-f]*)?$)");
  for (int i = 0; i < count; ++i) {
    // A missing record gives empty text, which does not match either, so a gap in the numbering is
    // refused as well.
    if (!whole.match(values.value(name(mode, RecordKey(i)))).hasMatch()) throw refusal(damaged);
  }
  return ReadLayout(mode, [&](const QString& section, const QString& key, const QString& fallback) {
    return values.value(name(section, key), fallback);
  });
}

void WriteLayoutFile(const QString& path, const QString& mode, const GaugeLayout& layout) {
  OpenSettingsFile(path, 1);
  // Without this test the lines would go to the operator's own settings when the file could not be
  // opened.
  if (!SettingsRedirected) return;
  for (const SettingsLine& line : LayoutLines(mode, layout)) {
    SaveSettingValue(settingsOwner, line.section, line.key, line.value);
  }
  CloseSettingsFile();
}

}  // namespace app
