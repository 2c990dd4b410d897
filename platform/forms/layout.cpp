/*
 * Turns nested lists of items into Qt layouts. Row and Column pass their items through Box and Add
 * into a box layout, Fields spreads its lines over a grid, and Absolute fills a layout that leaves
 * controls at fixed pixels. Arguments are built first, so inner layouts exist before the outer one
 * takes them in. A Layout or Item merely carries raw pointers: the QLayout outlives it and belongs
 * to the layout or widget it is put into, so an arrangement can be used in one place only.
 */
#include "platform/forms/layout.h"

#include <QApplication>
#include <QBoxLayout>
#include <QGridLayout>
#include <QLabel>
#include <QStyle>

namespace platform {

Item::Item(const Layout& layout) : layout(layout.layout) {}

// One that grows stands beside a caption at its top.
static QWidget* Words(const QString& text, bool top = false) {
  auto* label = new QLabel(text);
  if (top) {
    label->setAlignment(Qt::AlignTop);
    label->setContentsMargins(0, 5, 0, 0);
  }
  return label;
}

static void Add(QBoxLayout* box, const Item& item) {
  if (item.control) {
    // In a column Qt would centre a control of limited width in the spare room, so it is held at
    // the left. Other controls get no alignment, which lets them fill the width.
    const bool narrow = box->direction() == QBoxLayout::TopToBottom && item.control->maximumWidth() < QWIDGETSIZE_MAX;
    box->addWidget(item.control, 0, narrow ? Qt::AlignLeft : Qt::Alignment());
  }
  if (item.layout) box->addLayout(item.layout);
  if (item.gap > 0) box->addSpacing(item.gap);
  if (item.gap < 0) box->addStretch(1);
  if (!item.text.isEmpty()) box->addWidget(Words(item.text));
  for (const Item& one : item.several) Add(box, one);
}

static QBoxLayout* Box(QBoxLayout::Direction direction, std::initializer_list<Item> items) {
  auto* box = new QBoxLayout(direction);
  for (const Item& item : items) Add(box, item);
  box->setAlignment(direction == QBoxLayout::LeftToRight ? Qt::AlignLeft : Qt::AlignTop);
  return box;
}

Row::Row(std::initializer_list<Item> items) : Layout(Box(QBoxLayout::LeftToRight, items)) {
  // Frames side by side share the width, so that they end where those above and below them do.
  const auto isFrame = [](const Item& item) { return item.control && item.control->inherits("QGroupBox"); };
  // Without an alignment the row fills its width. A Gap between the frames has no control, so such
  // a row keeps to the left.
  if (items.size() > 1 && std::all_of(items.begin(), items.end(), isFrame)) layout->setAlignment(Qt::Alignment());
}

Column::Column(std::initializer_list<Item> items) : Layout(Box(QBoxLayout::TopToBottom, items)) {}

// Works in two passes, because ToEnd needs the column count of the longest line. With lines of 3
// and 5 items, a ToEnd item in column 1 spans 5 - 1 = 4 columns; it has to be the last of its
// line. An empty Item, a Gap or a Spring leaves its column free.
Fields::Fields(const std::vector<std::vector<Item>>& lines) : Layout(new QGridLayout) {
  auto* grid = static_cast<QGridLayout*>(layout);
  grid->setAlignment(Qt::AlignLeft | Qt::AlignTop);
  std::vector<std::vector<Item>> all;
  size_t columns = 0;
  for (const auto& line : lines) {
    std::vector<Item> items;
    for (const Item& item : line) {
      if (item.several.empty()) items.push_back(item);
      items.insert(items.end(), item.several.begin(), item.several.end());
    }
    columns = std::max(columns, items.size());
    all.push_back(items);
  }
  for (int row = 0; row < int(all.size()); ++row) {
    const bool tall = std::any_of(all[row].begin(), all[row].end(), [](const Item& item) {
      return item.control && item.control->sizePolicy().verticalPolicy() == QSizePolicy::Expanding;
    });
    int column = 0;
    for (const Item& item : all[row]) {
      const int span = item.toEnd ? int(columns) - column : 1;
      QWidget* control = item.text.isEmpty() ? item.control : Words(item.text, tall);
      if (control) grid->addWidget(control, row, column, 1, span);
      if (item.layout) grid->addLayout(item.layout, row, column, 1, span);
      // A grid has two spacings, and hands neither down.
      if (auto* box = qobject_cast<QBoxLayout*>(item.layout)) {
        const bool isRow = box->direction() == QBoxLayout::LeftToRight;
        box->setSpacing(QApplication::style()->pixelMetric(isRow ? QStyle::PM_LayoutHorizontalSpacing
                                                                 : QStyle::PM_LayoutVerticalSpacing));
      }
      column += span;
    }
  }
}

// Keeps each control where it was put.
class AbsoluteLayout : public QLayout {
 public:
  explicit AbsoluteLayout(QSize size) : size(size) {}
  // Deletes the layout items, not the controls, which belong to their parent widget.
  ~AbsoluteLayout() override { qDeleteAll(items); }
  void Put(QWidget* control, const QRect& rect) {
    addChildWidget(control);
    control->setGeometry(rect);
    items << new QWidgetItem(control);
  }
  void addItem(QLayoutItem* item) override { items << item; }
  QLayoutItem* itemAt(int index) const override { return items.value(index); }
  QLayoutItem* takeAt(int index) override { return index < items.size() ? items.takeAt(index) : nullptr; }
  int count() const override { return int(items.size()); }
  QSize sizeHint() const override { return size; }
  QSize minimumSize() const override { return size; }

 private:
  QSize size;
  QList<QLayoutItem*> items;
};

// Twips become whole pixels: 4500 by 3010 gives 300 by 201.
Absolute::Absolute(double width, double height, std::initializer_list<Place> places)
    : Layout(new AbsoluteLayout(QSizeF(width / twipsPerPixel, height / twipsPerPixel).toSize())) {
  for (const Place& place : places) {
    const QRectF rect(place.left / twipsPerPixel, place.top / twipsPerPixel, place.width / twipsPerPixel,
                      place.height / twipsPerPixel);
    static_cast<AbsoluteLayout*>(layout)->Put(place.control, rect.toRect());
  }
}

// Looks at the container's outermost layout: a control in an Absolute nested in a Column counts as
// placed by a layout. Without a parent the answer is false.
bool IsPlacedByPosition(const QWidget* control) {
  const QWidget* container = control->parentWidget();
  return container && (!container->layout() || dynamic_cast<const AbsoluteLayout*>(container->layout()));
}

}  // namespace platform
