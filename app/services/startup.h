#pragma once

#include <QString>
#include <array>
#include <cstdint>

#include "platform/forms/surface.h"

namespace app {

inline const QString ProgramVersion = QStringLiteral("4.1.85"), ProgramDate = QStringLiteral("9-NOV-2026");
QString VersionString();  // both, for the user

// Ends the program at once, with nothing saved, when it runs already and the settings allow one instance only.
void CheckSingleInstance();

void RegisterFileTypes();  // of the test files, at every start

// An installation whose program file bears another name shows its own logo.
void LoadBrandLogo(platform::PictureBox& picture);

// The columns of the test list that reports print.
extern std::array<int16_t, 98> PrintColumns;
void LoadPrintColumns();

}  // namespace app
