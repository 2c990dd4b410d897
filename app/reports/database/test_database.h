#pragma once

#include <QStringList>
#include <vector>

// One text file with a line for every recording: who and what was tested, the results, and where its file lies.
namespace app {

constexpr int databaseFields = 20, databasePathField = 18;

// A number field takes "100", ">100" or "<100"; any other a text that it must contain. Case does not count.
struct FieldFilter {
  QString field, text;
};

struct DatabaseRecords {
  QStringList fieldNames;  // empty when there is no file
  std::vector<QStringList> records;
};

QString DatabasePath();
// The first records that pass every filter. Of two filters for one field the first one holds.
DatabaseRecords ReadDatabase(const std::vector<FieldFilter>& filters, int most);
bool LeadsToAnotherTest(const QStringList& record);  // which has got the name since

}  // namespace app
