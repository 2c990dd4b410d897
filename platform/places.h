#pragma once

#include <QString>

namespace platform {

// All paths are given with "/" and folders end with it.

// Where what comes with the program lies (language files, icons, default lists): read only.
QString ProgramFolder();

// Where the program writes what is the user's own. TORVANE_HOME moves it.
QString DataFolder();

// Where the user keeps what he makes himself. TORVANE_HOME moves it too.
QString HomeFolder();

// A file by name: the user's own if there is one, else the program's; empty when there is neither.
// Names are compared without case, and the name found on disk is the one returned.
QString FindFile(const QString& name);

// The path with "/" for "\", and every part of it that exists under another case spelled as on disk.
QString FindPath(const QString& path);

bool IsSameFile(const QString& path, const QString& other);  // also through a linked folder

// The running program's file name without its ending and without the digits at its end, such as "Torvane".
QString ProgramName();

}  // namespace platform
