#pragma once

#include <QListWidget>
#include <vector>

// A list whose entries have a check box and stand for a number.
namespace app {

inline void AddTickable(QListWidget* list, const QString& text, int number, bool ticked) {
  auto* item = new QListWidgetItem(text, list);
  item->setData(Qt::UserRole, number);
  item->setCheckState(ticked ? Qt::Checked : Qt::Unchecked);
}

inline void TickAll(QListWidget* list, bool ticked) {
  for (int row = 0; row < list->count(); ++row) list->item(row)->setCheckState(ticked ? Qt::Checked : Qt::Unchecked);
}

inline std::vector<int> TickedNumbers(const QListWidget* list) {
  std::vector<int> numbers;
  for (int row = 0; row < list->count(); ++row) {
    if (list->item(row)->checkState() == Qt::Checked) numbers.push_back(list->item(row)->data(Qt::UserRole).toInt());
  }
  return numbers;
}

}  // namespace app
