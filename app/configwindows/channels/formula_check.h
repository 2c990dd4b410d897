#pragma once

#include <QString>
#include <functional>
#include <optional>

namespace app {

struct FormulaFault {
  QString Text() const { return QString("At character %1: %2").arg(position + 1).arg(reason); }

  int position;  // from 0
  QString reason;
};

// The first place where the engine, which takes any text, would not compute what is written. An empty formula is none.
std::optional<FormulaFault> CheckFormula(const QString& formula, const std::function<bool(int key)>& hasChannel);

}  // namespace app
