#pragma once

#include <QDebug>
#include <algorithm>
#include <ostream>

// How a failed check shows texts, and bytes: as text or else in hex. Every test is compiled with this header.
inline void PrintTo(const QString& text, std::ostream* out) {
  QString quoted;
  QDebug(&quoted).nospace() << text;
  *out << quoted.toStdString();
}

inline void PrintTo(const QByteArray& bytes, std::ostream* out) {
  const auto isOfText = [](char c) { return (c >= ' ' && c <= '~') || c == '\r' || c == '\n'; };
  if (std::all_of(bytes.begin(), bytes.end(), isOfText)) return PrintTo(QString(bytes), out);
  *out << bytes.toHex(' ').toStdString();
}
