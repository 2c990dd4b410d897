#pragma once

#include <QLayout>
#include <QString>
#include <vector>

#include "platform/forms/form.h"

namespace platform {

class Layout;

// One place in a row, a column or a line of fields: a control, a caption, an arrangement of its own, or nothing.
class Item {
 public:
  Item() = default;
  Item(QWidget* control) : control(control) {}
  Item(const char* caption) : text(caption) {}
  Item(const Layout& layout);
  Item(std::vector<Item> several) : several(std::move(several)) {}

  QWidget* control = nullptr;
  QString text;
  QLayout* layout = nullptr;
  std::vector<Item> several;
  int gap = 0;         // pixels; below 0 it takes all room that is left
  bool toEnd = false;  // in a line of fields: up to its end
};

inline const Item Spring = [] {
  Item item;
  item.gap = -1;
  return item;
}();
inline Item Gap(int pixels) {
  Item item;
  item.gap = pixels;
  return item;
}
inline Item ToEnd(Item item) {
  item.toEnd = true;
  return item;
}

// As many places as `make` fills: Many(8, [&](int i) { return txtRPM[i] = Text(At("txtRPM", i)); })
template <class F>
Item Many(int count, F make) {
  std::vector<Item> items;
  for (int i = 0; i < count; ++i) items.push_back(make(i));
  return items;
}

// Spacing, margins and alignment are the same in all windows: nothing sets them but this file and the style.
// What has room to spare stays together at the left or top, unless a control or a Spring takes the room.
class Layout {
 public:
  QLayout* layout;

 protected:
  explicit Layout(QLayout* layout) : layout(layout) {}
};

class Row : public Layout {
 public:
  Row(std::initializer_list<Item> items);
};

class Column : public Layout {
 public:
  Column(std::initializer_list<Item> items);
};

// The last line of a window: its buttons at the right, in the order OK, Cancel, the others before them.
//   ButtonRow{Button("cmdOk", "OK", 79, Confirms, [this] { Store(); }), Button("cmdCancel", "Cancel", Cancels, ...)}
class ButtonRow : public Row {
 public:
  ButtonRow(std::initializer_list<Item> buttons) : Row{Spring, std::vector<Item>(buttons)} {}
};

// Lines of caption, field, unit or whatever else, each below its like.
class Fields : public Layout {
 public:
  Fields(std::initializer_list<std::vector<Item>> lines) : Fields(std::vector(lines)) {}
  explicit Fields(const std::vector<std::vector<Item>>& lines);
};

// Controls are placed by position, in twips, as TwipRect does. The size is the least the container may have.
class Absolute : public Layout {
 public:
  struct Place {
    QWidget* control;
    double left, top, width, height;
  };
  Absolute(double width, double height, std::initializer_list<Place> places);
};

// Whether a control stays where it is put, or a layout places it.
bool IsPlacedByPosition(const QWidget* control);

}  // namespace platform
