#pragma once

#include <QHash>
#include <QString>
#include <algorithm>
#include <utility>
#include <vector>

namespace platform {

// A text that is compared without case.
struct Name {
  QString text;
  bool operator==(const Name& other) const { return text.compare(other.text, Qt::CaseInsensitive) == 0; }
};

inline size_t qHash(const Name& name, size_t seed = 0) {
  for (const QChar c : name.text) seed = seed * 31 + c.toCaseFolded().unicode();
  return seed;
}

// Values by name, found without regard to case and listed in the order in which they were added.
template <class T>
class NamedList {
 public:
  const T* Find(const QString& name) const {
    const auto found = index.find(Name{name});
    return found == index.end() ? nullptr : &items[*found].second;
  }

  // The value of that name, added when there is none.
  T& operator[](const QString& name) {
    const auto found = index.find(Name{name});
    if (found != index.end()) return items[*found].second;
    index.insert(Name{name}, items.size());
    return items.emplace_back(name, T()).second;
  }

  bool Remove(const QString& name) {
    const auto found = index.find(Name{name});
    if (found == index.end()) return false;
    const size_t removed = *found;
    items.erase(items.begin() + static_cast<std::ptrdiff_t>(removed));
    index.erase(found);
    for (size_t& position : index) position -= position > removed;
    return true;
  }

  void Clear() {
    items.clear();
    index.clear();
  }

  size_t Count() const { return items.size(); }
  auto begin() const { return items.begin(); }
  auto end() const { return items.end(); }

 private:
  std::vector<std::pair<QString, T>> items;
  QHash<Name, size_t> index;
};

}  // namespace platform
