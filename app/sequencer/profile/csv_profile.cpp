/*
 * Turns the bytes of a CSV file into rows of floats for the replay. Each line is eaten from the
 * front: the dialect, learned from the first line with a separator, tells how to cut a field, and
 * the line shrinks with every cut. Lines that don't begin with a number are skipped, while a fault
 * ends the reading with a profile that has an error and no rows. A second pass moves the places to
 * their start and derives length and frequency; it needs `places` and `rows` to be of equal
 * length.
 */
#include "app/sequencer/profile/csv_profile.h"

#include <charconv>
#include <cmath>
#include <optional>
#include <string_view>

#include "app/services/services.h"
#include "platform/text.h"

namespace app {

namespace {

// Takes the text before `end` off the line, and `end` with it: "12;34" gives "12" and leaves "34".
// Without an `end` the whole line is taken and an empty one is left.
std::string_view PopCsvText(std::string_view& line, char end) {
  const size_t at = std::min(line.find(end), line.size());
  const std::string_view text = line.substr(0, at);
  line.remove_prefix(std::min(at + 1, line.size()));
  return text;
}

// How the file writes its numbers, as its first line with a separator shows.
struct CsvDialect {
  char csv_sepparator = 0;
  bool quoted = false;

  void Learn(std::string_view line) {
    if (csv_sepparator) return;
    const auto has = [line](char sign) { return line.find(sign) != line.npos; };
    // The semicolon goes first, because a file that has it may write decimal commas: "1,5;2000" is
    // 1.5 and 2000.
    csv_sepparator = has(';') ? ';' : has(',') ? ',' : '\0';
    quoted = quoted || has('"');
  }
  std::string_view NextCsvField(std::string_view& line) const {
    if (!quoted) return PopCsvText(line, csv_sepparator);
    // Drops up to the opening quote, takes the field, then drops up to the next separator, so
    // "1,5","2000" isn't cut at its decimal comma.
    PopCsvText(line, '"');
    const std::string_view field = PopCsvText(line, '"');
    PopCsvText(line, csv_sepparator);
    return field;
  }
};

bool IsBlankField(std::string_view text) {
  return text.find_first_not_of(" \t") == text.npos;
}

// Blanks or tabs part the columns when they stand between two numbers.
bool HasColumnsPartedBy(std::string_view gaps, std::string_view line) {
  const auto isNumber = [line](size_t at) {
    return at < line.size() && std::string_view("+-.0123456789").find(line[at]) != line.npos;
  };
  for (size_t at = line.find_first_of(gaps); at != line.npos; at = line.find_first_of(gaps, at)) {
    const size_t next = line.find_first_not_of(" \t", at), last = line.find_last_not_of(" \t", at);
    if (last != line.npos && isNumber(last) && isNumber(next)) return true;
    if (next == line.npos) return false;
    at = next;
  }
  return false;
}

// The fast way for fields that hold a number and nothing else, as nearly all do; others are parsed.
std::optional<double> WholeCsvNumber(std::string_view field) {
  std::string text;
  for (const char sign : field) {
    // from_chars takes neither a leading plus nor a decimal comma, so "+1,5" becomes "1.5".
    if (sign != ' ' && sign != '\t' && (sign != '+' || !text.empty())) text += sign == ',' ? '.' : sign;
  }
  double value = 0;
  const auto [end, failure] = std::from_chars(text.data(), text.data() + text.size(), value);
  // Text left over, as in "12 rpm", makes it no plain number; from_chars also accepts "inf", which
  // is refused here.
  if (failure != std::errc() || end != text.data() + text.size() || !std::isfinite(value)) return {};
  return value;
}

double CsvFieldValue(std::string_view field, int column) {
  if (field.empty()) return 0;
  const auto text = [field] { return platform::FromBytes(QByteArrayView(field.data(), qsizetype(field.size()))); };
  const std::optional<double> number = WholeCsvNumber(field);
  if (column == CsvProfile::Relays) return number ? ToLong(*number) : ParseIntegerLiteral(text());
  return number ? *number : ParseDecimal(text());
}

CsvProfile FailedProfile(int line, const char* why) {
  CsvProfile none;
  none.error = QStringLiteral("Line %1: %2").arg(line).arg(why);
  return none;
}

}  // namespace

CsvProfile ReadCsvProfile(const QByteArray& file, const std::function<void(int row, int lines)>& progress) {
  constexpr size_t mostRows = 1'000'000, progressRows = 500;
  const int lines = int(file.count('\n')) + 1;
  std::string_view rest(file.constData(), size_t(file.size()));
  if (rest.starts_with("\xEF\xBB\xBF")) rest.remove_prefix(3);

  CsvProfile profile;
  CsvDialect dialect;
  std::vector<double> places;  // as double: a time of day needs more digits than a float has
  std::string text;
  for (int number = 1; !rest.empty(); ++number) {
    std::erase(text = PopCsvText(rest, '\n'), '\r');
    std::string_view line = text;
    if (line.starts_with("//")) {
      if (QByteArray(line.data(), qsizetype(line.size())).toUpper().contains("TYPE=SPACE")) profile.byDistance = true;
      continue;
    }
    dialect.Learn(line);
    const std::optional<double> place = WholeCsvNumber(dialect.NextCsvField(line));
    if (!place) continue;
    // WholeCsvNumber drops blanks, so without this test "1 2000" would pass as the place 12000.
    if (HasColumnsPartedBy(dialect.csv_sepparator ? "\t" : "\t ", text))
      return FailedProfile(number, "the columns are parted by blanks; they need ; or , between them");
    if (places.size() == mostRows) return FailedProfile(number, "the profile is too long");
    places.push_back(*place);
    auto& row = profile.rows.emplace_back();
    row[CsvProfile::Place] = float(*place);
    // Columns the line lacks stay 0, and `columns` grows past its first value only for relays and
    // gear.
    for (int column = CsvProfile::Target; column < CsvProfile::ColumnCount && !IsBlankField(line); ++column) {
      const std::string_view field = dialect.NextCsvField(line);
      row[size_t(column)] = float(CsvFieldValue(field, column));
      if (column == CsvProfile::Longitude && !field.empty()) profile.hasGps = true;
      profile.columns = std::max(profile.columns, column + 1);
    }
    // "1e300" is finite as a double but not as a float.
    if (!std::ranges::all_of(row, [](float value) { return std::isfinite(value); })) {
      return FailedProfile(number, "a number is too large");
    }
    if (progress && places.size() % progressRows == 0) progress(int(places.size()), lines);
  }
  if (places.empty()) profile.error = "No line begins with a time or a distance";

  // Several lines at 0 are those of a recorder that had no time yet; a single one is the begin.
  const bool beginsAtZero = places.size() > 1 && places[0] == 0 && places[1] > 0;
  double start = 0, last = 0;
  int positive = 0;
  // Rows at 0 or below take the place reached so far. Times 0, 0, 10, 12 begin at 10 and become 0,
  // 0, 0, 2, with length 2 and two positive rows, so a frequency of 1; 0, 1, 2 stay as they are.
  for (size_t i = 0; i < places.size(); ++i) {
    if (places[i] > 0) {
      last = places[i];
      if (positive++ == 0 && !profile.byDistance && !beginsAtZero) start = last;
    }
    profile.rows[i][CsvProfile::Place] = float(last - start);
  }
  // A single place would give a length of 0, by which the frequency is divided.
  profile.length = last == start ? 1 : float(last - start);
  profile.frequency = float(std::max(positive, 1)) / profile.length;
  return profile;
}

}  // namespace app
