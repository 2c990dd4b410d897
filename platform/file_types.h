#pragma once

#include <QString>
#include <vector>

namespace platform {

struct FileType {
  QString ending;  // ".qvx"
  QString name;    // "QVx_file", unique among all programs
  QString description;
  QString icon;  // an SVG file; none when empty
};

// Makes this program open these files for this user, from the desktop too, which shows it with the SVG file
// `programIcon`. Does nothing when all is in place already.
bool RegisterFileTypes(const QString& programIcon, const std::vector<FileType>& types);

}  // namespace platform
