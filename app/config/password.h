#pragma once

#include <QString>

// The configuration password is kept as a salted hash: it can be checked, but not read.
namespace app {

QString ProtectPassword(const QString& password);  // the record to keep; empty for an empty password
bool PasswordMatches(const QString& typed, const QString& record);

}  // namespace app
