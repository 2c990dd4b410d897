/*
 * Writes and reads two kinds of text file, the channel list and the CAN definitions, with fields
 * parted by ';' and comments after "//". An import first reads and checks the file and changes
 * channels only after that, so a refused file leaves them as they were. Lines of the channel list
 * go into the settings under the key of their channel. CAN lines carry no key: their place after
 * the last comment line is the number of the channel, so they are edited one by one in that order
 * and saved at the end.
 */
#include "app/configwindows/channels/channel_files.h"

#include "app/config/config.h"
#include "app/configwindows/channels/channel_table.h"
#include "app/configwindows/refused_file.h"
#include "app/configwindows/typed_numbers.h"
#include "platform/files.h"
#include "platform/settings_store.h"
#include "platform/text.h"
#include "platform/wait.h"
#include "shared/config_exchange.h"

namespace app {

using namespace shared;

static const QString channelListTitle = "//Channels Export. '", canRateLine = "//KBAUD";
// Both ends belong to the range, hence the 1.
constexpr int canChannelCount = CH_CAN_LAST - CH_CAN_BASE + 1;

static bool WriteLines(const QString& path, const QStringList& lines) {
  QString error;
  // The last line gets a line end too. ImportChannelList depends on it to tell a whole file from a
  // cut one.
  if (platform::WriteFile(path, platform::ToBytes(lines.join("\r\n") + "\r\n"), &error)) return true;
  ShowMessage(path + "\n\n" + error, MessageIcon::Warning);
  return false;
}

static bool RefuseLine(const QString& path, qsizetype index, const QString& what) {
  // The index counts from 0, the message from 1.
  return RefuseFile(path, QString("Line %1 is no %2, or it is damaged or cut.").arg(index + 1).arg(what));
}

static std::optional<QStringList> ReadLines(const QString& path) {
  QString error;
  const QByteArray bytes = platform::ReadFile(path, &error);
  // The comma operator shows the message and then returns nothing. The error text decides, not the
  // bytes: an empty file is read as one empty line.
  if (!error.isEmpty()) return RefuseFile(path, error), std::nullopt;
  return platform::FromBytes(bytes).remove('\r').split('\n');  // the last one is what follows the last line end
}

// "0x1F" or "31".
static std::optional<uint32_t> Identifier(const QString& field) {
  const QString text = field.trimmed();
  bool isNumber = false;
  // Digits above 9 need the "0x": "1F" is no number. Neither is an empty field, a negative number
  // or one that does not fit into 32 bits.
  const uint32_t value = text.toUInt(&isNumber, text.startsWith("0x", Qt::CaseInsensitive) ? 16 : 10);
  return isNumber ? std::optional(value) : std::nullopt;
}

// --- Channel list ----------------------------------------------------------------------------------------------------

static QString ChannelSettingKey(int key, const char* what) {
  return HexText(key) + what;
}

static QString ExportedLine(int channel) {
  // The line is put together from the stored settings, so what the engine holds has to be stored
  // first.
  SaveChannelRecord(channel);
  const int key = ChannelNumber(channel, ch_key);
  const auto stored = [key](const char* what) {
    // Semicolons go before the '|' of the record become field ends, or one inside a name would
    // shift all fields after it.
    return platform::Settings().Get(settingsOwner, "channels", ChannelSettingKey(key, what)).remove(';');
  };
  // Key, add mark and colour are fields 0 to 2, and the record starts at field 3;
  // ImportChannelLine counts on that. A record "Power|kW" becomes the two fields "Power;kW". Table
  // and formula carry a mark, as their position depends on the length of the record.
  return QStringList{"0x" + HexText(key),
                     stored("_add_calc"),
                     " 0x" + HexText(EngineControl->Gch(channel, ch_color).toUInt()) + ' ',
                     stored("_cfg").replace('|', ';'),
                     ChannelNumber(channel, ch_interpolate) ? "#INTERP#" + stored("_table") : QString(),
                     ChannelNumber(channel, ch_chtype) == CT_UCC ? "#FORMULA#" + stored("_formula") : QString()}
      .join(';');
}

void ExportChannelList(const std::vector<int>& channels, const QString& viewCaption, const QString& path) {
  QStringList lines = {channelListTitle + viewCaption + '\'',
                       "//Key; Add To New Tests; Colour; Name; Unit; Max Val; Upper Bound; Lower Bound; Min Value "
                       "Scale; User Scale; Decs; User Type; Filter; Formula; Group; User Offset; ch_alarm_max; "
                       "ch_alarm_min; Interpolate; Hide; Time Offset; Ref Line; Signed; Interpolation; Formula; "};
  for (const int channel : channels) lines << ExportedLine(channel);
  // WriteLines has already shown its error.
  if (!WriteLines(path, lines)) return;
  ShowMessage(LangText(texts::Export) + "\r\n'" + viewCaption + "'\r\n" + LangText(texts::Done),
              MessageIcon::Information, LangText(texts::Export));
}

// Expects fields that ImportChannelList has checked: it reads fields 0 and 2 as identifiers
// without asking whether they are any.
static void ImportChannelLine(const QStringList& fields) {
  const int key = int(*Identifier(fields[0]));
  const auto store = [key](const char* what, const QString& value) {
    platform::Settings().Set(settingsOwner, "channels", ChannelSettingKey(key, what), value);
  };
  SetChannelColour(key, *Identifier(fields[2]) & 0xFFFFFF);
  // Table and formula follow the record, whatever the length that it had in its version.
  QStringList record = fields.mid(3);
  while (!record.isEmpty() && (record.last().isEmpty() || record.last().startsWith('#'))) record.removeLast();
  // Empty and marked fields were taken off the end, so "A;B;;#INTERP#x;" is stored as "A|B". Empty
  // fields between others stay, or the later ones would move up.
  store("_cfg", record.join('|'));
  store("_name", fields[3]);
  // An empty field leaves the stored value as it is.
  if (!fields[1].trimmed().isEmpty()) store("_add_calc", QString::number(ToInteger(TextValue(fields[1]))));
  for (const QString& field : fields) {
    // Takes everything after the second '#', including any '#' in the table itself.
    if (field.startsWith("#INTERP#")) store("_table", field.section('#', 2));
    if (field.startsWith("#FORMULA#")) store("_formula", field.section('#', 2));
  }
  EngineControl->GchKey(key, ch_changed, 1);
}

bool ImportChannelList(const QString& path) {
  constexpr int fewestFields = 22;  // of the first versions
  const std::optional<QStringList> lines = ReadLines(path);
  if (!lines) return false;
  // Collected first and stored after the loop, so that a bad line near the end does not leave half
  // a list imported.
  std::vector<QStringList> channels;
  for (qsizetype i = 0; i < lines->size(); ++i) {
    const QString& line = lines->at(i);
    // A whole file ends with a line end, so its last piece is empty. Any text there means that the
    // end is missing, and the file is refused even if that line looks complete or is a comment.
    const bool isCut = i == lines->size() - 1 && !line.isEmpty();
    // Lines with nothing after the first ';' are skipped, blank ones among them.
    if (!isCut && (line.startsWith("//") || line.section(';', 1).isEmpty())) continue;
    const QStringList fields = line.split(';');
    // The count is tested before field 2 is touched, which a short line does not have.
    if (isCut || fields.size() < fewestFields || !Identifier(fields[0]) || !Identifier(fields[2])) {
      return RefuseLine(path, i, "channel");
    }
    const uint32_t key = *Identifier(fields[0]);
    // Other keys are passed over without a message; the file is refused only if no channel
    // remains.
    if (key >= 1 && key <= 255) channels.push_back(fields);
  }
  if (channels.empty()) return RefuseFile(path, "The file holds no channels.");
  SaveChangedChannels(nullptr);  // or the load that follows would undo them
  for (const QStringList& fields : channels) ImportChannelLine(fields);
  return true;
}

// --- CAN definitions -------------------------------------------------------------------------------------------------

enum CanFileField {
  // Positions of the columns, counted from 0, as ExportCanDefinitions writes them. The jumps pass
  // over columns that the import does not read: 3, and 8 to 10.
  CAN_FILE_ID,
  CAN_FILE_POSITION,
  CAN_FILE_SIZE,
  CAN_FILE_NAME = 4,
  CAN_FILE_UNIT,
  CAN_FILE_SCALE,
  CAN_FILE_OFFSET,
  CAN_FILE_BIG_ENDIAN = 11,
  CAN_FILE_DECIMALS,
  CAN_FILE_ENABLED
};

void ExportCanDefinitions(const QString& path) {
  QStringList lines;
  // Gives lines such as "//KBAUD0=500". They start like comments, and the import looks for them
  // before it treats a line as one.
  for (const int bus : {0, 1}) lines << canRateLine + QString("%1=%2").arg(bus).arg(EngineControl->GetCANdata(-1, bus));
  lines << "//CAN ID; Pos; Bytes; Signed; Name; Unit; Scale; Offset; Description; Mode; Key; Big Endian; Decs; Enabled";
  // Every channel gets its line, enabled or not, because the import numbers channels by counting
  // lines.
  for (int n = 0; n < canChannelCount; ++n) {
    const auto field = [n](int item) { return QString::number(EngineControl->GetCANdata(n, item)); };
    const auto text = [n](int item) { return EngineControl->GchKey(CH_CAN_BASE + n, item).toString().remove(';'); };
    const auto number = [n](int item) { return SpacedNumber(EngineControl->GchKey(CH_CAN_BASE + n, item).toFloat()); };
    lines << QStringList{"0x" + HexText(uint32_t(EngineControl->GetCANdata(n, CAN_ID))),
                         field(CAN_Data_Position),
                         field(CAN_DataSize),
                         "",
                         ' ' + text(ch_name),
                         text(ch_unit),
                         number(ch_raw_scale),
                         number(ch_raw_offset),
                         "",
                         " ",
                         " ",
                         ' ' + field(CAN_BigEndian),
                         number(ch_decs),
                         field(CAN_Ch_Enabled),
                         ""}
                 .join(';');
  }
  WriteLines(path, lines);
}

static bool IsCanLine(const QStringList& fields) {
  const auto isUpTo = [&fields](int index, uint32_t most) {
    const QString text = fields.value(index).trimmed();
    // A missing or empty field passes. Text that is no number is taken as one more than the limit
    // and so fails: with a limit of 7, "x" counts as 8.
    return text.isEmpty() || Identifier(text).value_or(most + 1) <= most;
  };
  return Identifier(fields[CAN_FILE_ID]) && isUpTo(CAN_FILE_POSITION, 7) && isUpTo(CAN_FILE_SIZE, 3) &&
         !fields.value(CAN_FILE_ENABLED).trimmed().isEmpty() && isUpTo(CAN_FILE_ENABLED, 1);
}

static void ImportCanLine(int n, const QStringList& fields) {
  const auto number = [&fields](int index) { return TextValue(fields.value(index)); };
  // An empty line arrives as one empty field: the ID becomes 0, and value() gives an empty text
  // for each column that is not there.
  EditCan(n, CAN_ID, int32_t(Identifier(fields[CAN_FILE_ID]).value_or(0)));
  EditCan(n, CAN_Data_Position, ToInteger(number(CAN_FILE_POSITION)));
  EditCan(n, CAN_DataSize, ToInteger(number(CAN_FILE_SIZE)));
  EditCan(n, CAN_BigEndian, ToInteger(number(CAN_FILE_BIG_ENDIAN)));
  EditCan(n, CAN_Ch_Enabled, ToInteger(number(CAN_FILE_ENABLED)));
  const int channel = EngineControl->FindGch(CH_CAN_BASE + n);
  // Name, unit, decimals and scaling belong to the channel in the engine's list; when it is not
  // there, only the CAN table is changed.
  if (channel < 0) return;
  // The export puts a space before the name.
  RenameChannel(channel, fields.value(CAN_FILE_NAME).trimmed());
  StoreChannelCell(channel, COL_UNIT, fields.value(CAN_FILE_UNIT));
  StoreChannelCell(channel, COL_DECIMALS, fields.value(CAN_FILE_DECIMALS));
  EditChannel(channel, ch_raw_scale, float(number(CAN_FILE_SCALE)));
  EditChannel(channel, ch_raw_offset, float(number(CAN_FILE_OFFSET)));
}

bool ImportCanDefinitions(const QString& path) {
  constexpr int fastestBus = 1000;  // kbit/s
  std::optional<QStringList> lines = ReadLines(path);
  if (!lines) return false;
  // What follows the last line end is no channel. Left in, it would count as an empty line and
  // clear the channel of that number.
  if (lines->last().isEmpty()) lines->removeLast();

  std::vector<std::pair<int, int>> rates;
  std::vector<std::pair<int, QStringList>> channels;
  bool hasDefinition = false;
  int n = 0;
  for (qsizetype i = 0; i < lines->size(); ++i) {
    const QString& line = lines->at(i);
    if (line.startsWith(canRateLine)) {
      const int rate = ToInteger(TextValue(line.section('=', 1)));
      if (rate < 1 || rate > fastestBus) return RefuseLine(path, i, "bit rate");
      // For "//KBAUD1=500" the text after the mark is "1=500", whose leading number is the bus,
      // and 500 is the rate. The line then goes on to the next test, which restarts the count as
      // for any comment.
      rates.emplace_back(ToInteger(TextValue(line.mid(canRateLine.size()))), rate);
    }
    if (line.startsWith("//")) {
      n = 0;
    } else if (n < canChannelCount) {
      // Lines beyond the last CAN channel are ignored, without a check.
      const QStringList fields = line.split(';');
      if (!line.isEmpty() && !IsCanLine(fields)) return RefuseLine(path, i, "CAN channel");
      hasDefinition = hasDefinition || !line.isEmpty();
      // Empty lines are kept and counted: they clear their channel and hold the numbers of those
      // after them.
      channels.emplace_back(n++, fields);
    }
  }
  // Without this, a file of blank lines would clear channels.
  if (!hasDefinition) return RefuseFile(path, "The file holds no CAN channels.");

  for (const auto& [bus, rate] : rates) EditCan(-1, bus, rate);
  for (const auto& [number, fields] : channels) {
    ImportCanLine(number, fields);
    if (UnitConnected) platform::Wait(0.1);  // for the unit to take it
    // The engine can be gone after the wait. The import then stops before the next line, with
    // nothing saved by the call below.
    if (!EngineControl) return false;
  }
  SaveChangedChannels(nullptr);  // with the CAN table
  return true;
}

}  // namespace app
