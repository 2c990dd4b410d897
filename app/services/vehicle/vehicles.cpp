#include "app/services/vehicle/vehicles.h"

#include <QRegularExpression>

#include "app/services/program.h"
#include "app/services/text/language.h"
#include "app/services/text/numbers.h"
#include "app/services/windows/messages.h"
#include "platform/files.h"
#include "platform/places.h"
#include "platform/text.h"
#include "shared/test_fields.h"

namespace app {

QStringList VehicleList, VehicleMakes;
std::vector<EngineInertia> InertiaTable;

constexpr size_t largestTable = 41;

// A record ends at a line end or at a comma outside double quotes; quotes around it and blanks before it are dropped.
static QStringList Records(const QString& text) {
  QStringList records;
  QString record;
  bool quoted = false;
  const auto end = [&] {
    if (!record.isEmpty()) records += record;
    record.clear();
    quoted = false;
  };
  for (const QChar c : text) {
    if (c == '\r' || c == '\n' || (c == ',' && !quoted)) {
      end();
    } else if (c == '"' && (quoted || record.isEmpty())) {
      quoted = !quoted;
    } else if (c != ' ' || quoted || !record.isEmpty()) {
      record += c;
    }
  }
  end();
  return records;
}

static std::optional<QStringList> ReadRecords(const QString& name) {
  const QByteArray bytes = platform::ReadFile(platform::FindFile(name));
  if (!bytes.isNull()) return Records(platform::FromBytes(bytes));
  // The lists are read before the language is.
  QString text = LangText(texts::FileNotFound).isEmpty() ? "File '%s' not found!" : LangText(texts::FileNotFound);
  ShowMessage(text.replace("%s", name.toUpper()), MessageIcon::Warning);
  return std::nullopt;
}

void LoadVehicles() {
  const auto records = ReadRecords("vehicles.csv");
  if (!records) return;
  VehicleList = *records;
  VehicleMakes.clear();
  QString previous;
  for (QString record : *records) {
    const QString make = PopToken(record, ';');
    if (make != previous && !VehicleMakes.contains(make, Qt::CaseInsensitive)) VehicleMakes += make;
    previous = make;
  }
}

void LoadInertiaTable() {
  const auto records = ReadRecords("inertia.ini");
  if (!records) return;
  InertiaTable.clear();
  QStringList faulty;
  for (const QString& record : *records) {
    if (InertiaTable.size() == largestTable) break;
    QString inertia = record;
    bool isNumber;
    const float displacement = PopToken(inertia, '|').toFloat(&isNumber);
    if (isNumber) {
      InertiaTable.push_back({displacement, float(TextValue(inertia))});
    } else {
      faulty += record;
    }
  }
  if (!faulty.isEmpty()) {
    ShowMessage("INERTIA.INI: these lines do not start with a displacement and are left out:\n\n" + faulty.join('\n'),
                MessageIcon::Warning);
  }
}

float InertiaLookup(int32_t displacement) {
  for (const EngineInertia& row : InertiaTable) {
    if (row.displacement >= float(displacement)) return row.inertia;
  }
  return 0;
}

int16_t TyreDiameter(const QString& size) {
  // As it stands on the tyre, with its load and speed: "185/55 R14 82V", "130/70-17 M/C 62H".
  static const QRegularExpression form(R"(^\s*([\d.]+)\s*/\s*([\d.]+)[^\d.]+([\d.]+))");
  const QRegularExpressionMatch found = form.match(size);
  const double width = TextValue(found.captured(1)), aspect = TextValue(found.captured(2));
  if (width <= 0 || aspect <= 0) return 0;
  const float rim = float(TextValue(found.captured(3)) * 25.4);
  return ToInteger(width * aspect / 100 * 2 + rim + 0.5);
}

float ComputeTestInertia(int test, float rollerInertia, bool addDrivetrain, float drivetrainInertia, bool engineFlag,
                         float engineInertia) {
  EngineControl->Test(test, shared::TD_Enable_EngInertia, engineFlag);
  EngineControl->Test(test, shared::TD_EngineInertia, engineInertia);
  return addDrivetrain ? rollerInertia + drivetrainInertia : rollerInertia;
}

}  // namespace app
