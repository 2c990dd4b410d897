/*
 * Draws a scrolling table of cells and turns mouse and keyboard input into a current cell, a
 * selection and signals. Rows and columns share one Axis logic: sizes are kept in twips, their
 * running ends are cached in pixels, and painting, hit testing and scrolling all work from those
 * ends. Whatever changes a size or a count goes through Measure, which drops the cache and, while
 * redrawing is on, refits the scroll bars and repaints. Scrolling moves by whole lines, and the
 * fixed lines stay in place. Signals go out synchronously, so several handlers check afterwards
 * that the grid still exists.
 */
#include "platform/forms/flex_grid.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QtMath>

#include "platform/forms/colours.h"
#include "platform/forms/form.h"

namespace platform {

// In twips. A negative entry stands for the default size, which is kept in pixels and so is
// converted here; 0 hides the line.
double FlexGrid::Axis::Size(int index) const {
  if (index < 0 || index >= int(sizes.size())) return 0;
  return sizes[index] < 0 ? defaultSize * twipsPerPixel : sizes[index];
}

// The pixel just past a line, measured as if nothing were scrolled. An index below 0 gives 0 and
// one past the end gives the total, so callers may ask for first - 1 or fixed - 1 without
// checking.
int FlexGrid::Axis::End(int index) const {
  // Notices only a changed number of lines. A line resized in place leaves the counts equal, which
  // is why Measure clears the cache itself.
  if (ends.size() != sizes.size()) {
    ends.clear();
    int end = 0;
    for (size_t i = 0; i < sizes.size(); ++i) ends.push_back(end += qRound(Size(int(i)) / twipsPerPixel));
  }
  return index < 0 || ends.empty() ? 0 : ends[std::min(index, int(ends.size()) - 1)];
}

// The pixels scrolled out of sight between the fixed lines and the first one shown. With lines of
// 20, one fixed and first at 3, that is 60 - 20 = 40.
int FlexGrid::Axis::Offset() const {
  return End(first - 1) - End(fixed - 1);
}

int FlexGrid::Axis::Start(int index) const {
  return End(index - 1) - (index < fixed ? 0 : Offset());
}

int FlexGrid::Axis::Below(int distance) const {
  // Called only to fill the cache that the search below reads.
  End(0);
  const auto line = std::upper_bound(ends.begin(), ends.end(), distance);
  return std::max(0, std::min(int(line - ends.begin()), int(ends.size()) - 1));
}

// A position inside the fixed band is taken as it is, anything beyond it is shifted by what is
// scrolled away. Negative positions, as in a drag that leaves the grid, count as 0.
int FlexGrid::Axis::At(int position) const {
  return Below(position < End(fixed - 1) ? std::max(0, position) : position + Offset());
}

int FlexGrid::Axis::LastFirst(int room) const {
  const int last = int(sizes.size()) - 1;
  int first = std::max(fixed, last);
  while (first > fixed && End(last) - End(first - 2) <= room - End(fixed - 1)) --first;
  return first;
}

// Steps over hidden lines. When no visible line is left in that direction it returns the line it
// was given.
int FlexGrid::Axis::Next(int line, int by) const {
  int next = line + by;
  while (next >= fixed && next < int(sizes.size()) && Length(next) == 0) next += by;
  return next >= fixed && next < int(sizes.size()) ? next : line;
}

FlexGrid::FlexGrid(QWidget* parent) : QAbstractScrollArea(parent) {
  vertical.defaultSize = fontMetrics().height() + 5;
  setFocusPolicy(Qt::StrongFocus);
  // Moves must arrive without a button held, so that the cursor can change over a column edge.
  viewport()->setMouseTracking(true);
  viewport()->setAutoFillBackground(false);
  Cols(2);
  Rows(2);
}

void FlexGrid::Rows(int count) {
  rows.resize(std::max(0, count));
  vertical.sizes.resize(rows.size(), -1);
  Measure();
  // After Measure, because this may emit LeaveCell and EnterCell, and their handlers should find
  // the new measurements.
  HoldCurrent();
}

void FlexGrid::Cols(int count) {
  cols = std::max(0, count);
  // A row holds cells only once something has been written to it, so only rows longer than the new
  // width need cutting. Cells cut off do not return when the grid is widened again.
  for (Line& line : rows) {
    if (int(line.cells.size()) > cols) line.cells.resize(cols);
  }
  horizontal.sizes.resize(cols, -1);
  alignments.resize(cols, Qt::AlignLeft);
  Measure();
  HoldCurrent();
}

void FlexGrid::FixedRows(int count) {
  // Also scrolls back to the start, since first may not lie inside the fixed lines.
  vertical.fixed = vertical.first = count;
  Measure();
}

void FlexGrid::FixedCols(int count) {
  horizontal.fixed = horizontal.first = count;
  Measure();
}

// A position outside the grid, such as a negative one, appends. Texts beyond the last column are
// dropped, because Change returns null there.
void FlexGrid::AddRow(const QStringList& texts, int at) {
  if (at < 0 || at > Rows()) at = Rows();
  rows.emplace(rows.begin() + at);
  vertical.sizes.insert(vertical.sizes.begin() + at, -1);
  Measure();
  RowTexts(at, texts);
}

void FlexGrid::RemoveRow(int at) {
  if (at < 0 || at >= Rows()) return;
  rows.erase(rows.begin() + at);
  // rows and sizes run in parallel, so both must lose the same index.
  vertical.sizes.erase(vertical.sizes.begin() + at);
  Measure();
  HoldCurrent();
}

// Empties headings too, with their colours and pictures, but keeps row data, heights and the
// selection.
void FlexGrid::Clear() {
  for (Line& line : rows) line.cells.clear();
  if (redraw) viewport()->update();
}

// Cells outside the grid or never written read as one shared blank cell, so callers need no check.
// The reference lasts only until the row's cells are resized.
const FlexGrid::Cell& FlexGrid::At(int row, int col) const {
  static const Cell none;
  if (row < 0 || row >= Rows() || col < 0 || col >= int(rows[row].cells.size())) return none;
  return rows[row].cells[col];
}

// Null outside the grid. The first write to a row gives it cells for all columns. The repaint can
// be requested before the caller stores the new value because update() only schedules it.
FlexGrid::Cell* FlexGrid::Change(int row, int col) {
  if (row < 0 || row >= Rows() || col < 0 || col >= cols) return nullptr;
  auto& cells = rows[row].cells;
  if (col >= int(cells.size())) cells.resize(cols);
  if (redraw) UpdateCell(row, col);
  return &cells[col];
}

void FlexGrid::UpdateCell(int row, int col) {
  // A line scrolled out of sight would be placed over the fixed band by Start, so it is left
  // alone.
  if ((row >= vertical.fixed && row < vertical.first) || (col >= horizontal.fixed && col < horizontal.first)) return;
  viewport()->update(horizontal.Start(col), vertical.Start(row), horizontal.Length(col), vertical.Length(row));
}

void FlexGrid::Text(int row, int col, const QString& text) {
  // An unwritten cell compares as empty, so clearing it neither allocates cells nor repaints.
  if (At(row, col).text == text) return;
  if (Cell* cell = Change(row, col)) cell->text = text;
}

void FlexGrid::RowTexts(int row, const QStringList& texts) {
  for (int i = 0; i < texts.size(); ++i) Text(row, i, texts[i]);
}

void FlexGrid::CellBack(int row, int col, int colour) {
  if (At(row, col).back == colour) return;
  if (Cell* cell = Change(row, col)) cell->back = colour;
}

void FlexGrid::CellFore(int row, int col, int colour) {
  if (At(row, col).fore == colour) return;
  if (Cell* cell = Change(row, col)) cell->fore = colour;
}

void FlexGrid::CellBold(int row, int col, bool bold) {
  if (At(row, col).bold == bold) return;
  if (Cell* cell = Change(row, col)) cell->bold = bold;
}

void FlexGrid::CellPicture(int row, int col, const QIcon& picture) {
  // QIcon has no comparison, so each call repaints the cell.
  if (Cell* cell = Change(row, col)) cell->picture = picture;
}

void FlexGrid::ColWidth(int col, double width) {
  if (col < 0 || col >= cols || horizontal.sizes[col] == width) return;
  horizontal.sizes[col] = width;
  Measure();
}

void FlexGrid::ColWidths(std::initializer_list<double> widths) {
  int col = 0;
  for (const double width : widths) ColWidth(col++, width);
}

void FlexGrid::RowHeight(int row, double height) {
  if (row < 0 || row >= Rows() || vertical.sizes[row] == height) return;
  vertical.sizes[row] = height;
  Measure();
}

void FlexGrid::ColAlignment(int col, Qt::Alignment alignment) {
  if (col < 0 || col >= cols) return;
  alignments[col] = alignment;
  if (redraw) viewport()->update();
}

int FlexGrid::RowData(int row) const {
  return row < 0 || row >= Rows() ? 0 : rows[row].data;
}

void FlexGrid::RowData(int row, int data) {
  if (row >= 0 && row < Rows()) rows[row].data = data;
}

// Clamps to the whole grid, headings included, so code can make a heading current where the mouse
// cannot. Choosing the cell that is already current only collapses the selection and emits
// nothing.
void FlexGrid::Current(int newRow, int newCol) {
  newRow = std::max(0, std::min(newRow, Rows() - 1));
  newCol = std::max(0, std::min(newCol, cols - 1));
  if (newRow == row && newCol == col) {
    Select(row, col, row, col);
    return;
  }
  // Sent while row and col still name the old cell, so that a handler can store what was entered
  // there; EnterCell follows once they name the new one.
  Q_EMIT LeaveCell();
  row = rowSel = newRow;
  col = colSel = newCol;
  if (redraw) viewport()->update();
  Q_EMIT EnterCell();
}

// Needed after rows or columns are taken away. The far corner of the selection is clamped
// separately, as it can lie outside while the current cell does not.
void FlexGrid::HoldCurrent() {
  if (row >= Rows() || col >= cols) Current(row, col);
  rowSel = std::max(0, std::min(rowSel, Rows() - 1));
  colSel = std::max(0, std::min(colSel, cols - 1));
}

// The current cell is the anchor and the other pair the opposite corner, on either side of it.
// Current calls back into this only with the cell that is already current, so the two do not
// recurse further.
void FlexGrid::Select(int newRow, int newCol, int newRowSel, int newColSel) {
  if (newRow != row || newCol != col) Current(newRow, newCol);
  if (rowSel == newRowSel && colSel == newColSel) return;
  rowSel = std::max(0, std::min(newRowSel, Rows() - 1));
  colSel = std::max(0, std::min(newColSel, cols - 1));
  if (redraw) viewport()->update();
}

void FlexGrid::Scroll(Axis& axis, int first) {
  const int room = &axis == &vertical ? viewport()->height() : viewport()->width();
  first = std::max(axis.fixed, std::min(first, axis.LastFirst(room)));
  if (first == axis.first) return;
  axis.first = first;
  // Moves the bars under the puttingBars guard, so scrollContentsBy stays quiet and Scrolled is
  // emitted once, below.
  PutScrollBars();
  if (redraw) viewport()->update();
  Q_EMIT Scrolled();
}

void FlexGrid::TopRow(int row) {
  Scroll(vertical, row);
}

void FlexGrid::LeftCol(int col) {
  Scroll(horizontal, col);
}

void FlexGrid::ShowCell(int row, int col) {
  const auto show = [this](Axis& axis, int line, int room) {
    if (line < axis.fixed) return;
    int first = std::min(axis.first, line);
    while (first < line && axis.End(line) - axis.End(first - 1) > room - axis.End(axis.fixed - 1)) ++first;
    Scroll(axis, first);
  };
  show(vertical, row, viewport()->height());
  show(horizontal, col, viewport()->width());
}

// Turn it off around many changes; turning it on again measures and repaints once for all of them.
void FlexGrid::Redraw(bool on) {
  redraw = on;
  if (on) Measure();
}

void FlexGrid::Measure() {
  vertical.ends.clear();
  horizontal.ends.clear();
  // The cache is dropped even while redrawing is off, because positions may still be asked for.
  if (!redraw) return;
  PutScrollBars();
  viewport()->update();
}

void FlexGrid::PutScrollBars() {
  // setRange and setValue call scrollContentsBy at once, which would take the half-set bars for
  // scrolling by the user. The rollback restores the former value, so a nested call does not lift
  // the guard early.
  const QScopedValueRollback putting(puttingBars, true);
  const auto put = [](QScrollBar* bar, Axis& axis, int room) {
    axis.first = std::max(axis.fixed, std::min(axis.first, axis.LastFirst(room)));
    const int last = axis.LastFirst(room);
    // The bars count pixels, not lines. The range must be set before the value, or the value would
    // be cut to the old range.
    bar->setRange(0, axis.End(last - 1) - axis.End(axis.fixed - 1));
    bar->setPageStep(std::max(1, room - axis.End(axis.fixed - 1)));
    bar->setSingleStep(axis.defaultSize);
    bar->setValue(axis.Offset());
  };
  put(verticalScrollBar(), vertical, viewport()->height());
  put(horizontalScrollBar(), horizontal, viewport()->width());
}

void FlexGrid::scrollContentsBy(int, int) {
  if (puttingBars) return;
  const auto line = [](const QScrollBar* bar, const Axis& axis) {
    return axis.Below(bar->value() + axis.End(axis.fixed - 1));
  };
  const int top = line(verticalScrollBar(), vertical), left = line(horizontalScrollBar(), horizontal);
  if (top == vertical.first && left == horizontal.first) return;
  vertical.first = top;
  horizontal.first = left;
  viewport()->update();
  Q_EMIT Scrolled();
}

void FlexGrid::resizeEvent(QResizeEvent*) {
  PutScrollBars();
}

void FlexGrid::changeEvent(QEvent* event) {
  if (event->type() == QEvent::FontChange) {
    vertical.defaultSize = fontMetrics().height() + 5;
    Measure();
  }
  QAbstractScrollArea::changeEvent(event);
}

bool FlexGrid::IsSelected(int r, int c) const {
  if (r < vertical.fixed || c < horizontal.fixed) return false;
  // minmax returns references. They hold here because they refer to members; temporaries as
  // arguments would leave them dangling.
  const auto [top, bottom] = std::minmax(row, rowSel);
  const auto [left, right] = std::minmax(col, colSel);
  return r >= top && r <= bottom && (wholeRows || (c >= left && c <= right));
}

void FlexGrid::paintEvent(QPaintEvent* event) {
  QPainter painter(viewport());
  const QRect dirty = event->rect();
  painter.fillRect(dirty, palette().color(QPalette::Base));
  // Collects the visible lines that touch the dirty stretch, jumping from the last fixed line
  // straight to the first scrolled one.
  const auto inSight = [](const Axis& axis, int from, int to) {
    std::vector<int> lines;
    for (int i = 0; i < int(axis.sizes.size()); ++i) {
      if (i == axis.fixed) i = std::max(i, axis.first);
      if (i >= int(axis.sizes.size()) || axis.Start(i) > to) break;
      if (axis.Length(i) > 0 && axis.Start(i) + axis.Length(i) > from) lines.push_back(i);
    }
    return lines;
  };
  const std::vector<int> columns = inSight(horizontal, dirty.left(), dirty.right());
  for (const int r : inSight(vertical, dirty.top(), dirty.bottom())) {
    if (r < vertical.fixed) {  // the band of headings runs on past the last column
      painter.fillRect(dirty.left(), vertical.Start(r), dirty.width(), vertical.Length(r),
                       palette().color(QPalette::AlternateBase));
    }
    for (const int c : columns) {
      PaintCell(painter, r, c, {horizontal.Start(c), vertical.Start(r), horizontal.Length(c), vertical.Length(r)});
    }
  }
  // The frame around the current cell is drawn last, over its neighbours' grid lines. Whole-row
  // selection does without it, and so do headings and cells scrolled away under them.
  if (row < vertical.fixed || col < horizontal.fixed || wholeRows || row < vertical.first || col < horizontal.first) {
    return;
  }
  const QRect current(horizontal.Start(col), vertical.Start(row), horizontal.Length(col), vertical.Length(row));
  painter.setPen(QPen(palette().color(QPalette::Highlight), 2));
  if (current.width() > 2 && current.height() > 2) painter.drawRect(current.adjusted(1, 1, -2, -2));
}

void FlexGrid::PaintCell(QPainter& painter, int r, int c, const QRect& rect) const {
  const Cell& cell = At(r, c);
  const bool heading = r < vertical.fixed || c < horizontal.fixed;
  // A colour of 0 means none was set, here and for the text.
  if (cell.back)
    painter.fillRect(rect, Colour(cell.back));
  else if (heading)
    painter.fillRect(rect, palette().color(QPalette::AlternateBase));
  if (IsSelected(r, c)) {
    QColor mark = palette().color(QPalette::Highlight);
    // Translucent, so that a cell's own colour still shows through the selection.
    mark.setAlpha(wholeRows ? 60 : 36);
    painter.fillRect(rect, mark);
  }
  const QColor line = palette().color(QPalette::Midlight);
  painter.fillRect(rect.right(), rect.top(), 1, rect.height(), line);
  painter.fillRect(rect.left(), rect.bottom(), rect.width(), 1, line);

  QRect inside = rect.adjusted(4, 0, -4, -1);
  if (!cell.picture.isNull()) {
    const int side = std::min({16, rect.width() - 1, rect.height() - 1});
    QRect picture(0, 0, side, side);
    picture.moveCenter(rect.center());
    // A picture alone is centred. With text it moves to the left and the text starts after it: in
    // a cell at 0 a picture of 16 covers 4 to 19, and the text begins at 23.
    if (!cell.text.isEmpty()) {
      picture.moveLeft(inside.left());
      inside.setLeft(picture.right() + 4);
    }
    cell.picture.paint(&painter, picture);
  }
  if (cell.text.isEmpty()) return;
  // The painter keeps its font from cell to cell, so this has to switch bold off as well as on.
  if (cell.bold != painter.font().bold()) {
    QFont font = painter.font();
    font.setBold(cell.bold);
    painter.setFont(font);
  }
  painter.setPen(cell.fore ? Colour(cell.fore)
                           : palette().color(isEnabled() ? QPalette::Active : QPalette::Disabled, QPalette::Text));
  const Qt::Alignment alignment = alignments[c];
  int flags = int(alignment) | (alignment & Qt::AlignVertical_Mask ? 0 : Qt::AlignVCenter);
  // Headings more than two text lines high wrap even without wordWrap.
  const bool isHighHeading = r < vertical.fixed && rect.height() > 2 * painter.fontMetrics().height();
  flags |= wordWrap || isHighHeading ? Qt::TextWordWrap : Qt::TextSingleLine;
  QString text = cell.text;
  if (c == nameCol && !heading) text = painter.fontMetrics().elidedText(text, Qt::ElideMiddle, inside.width());
  painter.drawText(inside, flags, text);
}

// The column whose right edge is near the pointer, or -1 outside the heading rows. Probing to the
// left as well lets an edge be caught from the next column: for a column from 0 to 100, a pointer
// at 103 probes 99 and finds it.
int FlexGrid::EdgeAt(QPoint position) const {
  if (!resizableCols || position.y() >= vertical.End(vertical.fixed - 1)) return -1;
  for (const int c : {horizontal.At(position.x() - 4), horizontal.At(position.x() + 3)}) {
    if (std::abs(horizontal.Start(c) + horizontal.Length(c) - position.x()) <= 4) return c;
  }
  return -1;
}

void FlexGrid::mousePressEvent(QMouseEvent* event) {
  mouse = event->position().toPoint();
  // Grabbing an edge starts a resize and sends no MouseDown. dragCol stays at 0 or above until the
  // button is released.
  if (event->button() == Qt::LeftButton && (dragCol = EdgeAt(mouse)) >= 0) return;
  const QPointer<FlexGrid> self = this;
  Q_EMIT MouseDown(ButtonBits(event->button()), ShiftBits(event->modifiers()), mouse.x() * twipsPerPixel,
                   mouse.y() * twipsPerPixel);
  if (!self || event->button() != Qt::LeftButton) return;
  // Set before the headings are turned away, so a click on a heading still emits Clicked, though
  // it does not move the current cell.
  pressed = true;
  if (MouseRow() < vertical.fixed || MouseCol() < horizontal.fixed) return;
  if (event->modifiers() & Qt::ShiftModifier)
    Select(row, col, MouseRow(), MouseCol());
  else
    Current(MouseRow(), MouseCol());
}

void FlexGrid::mouseMoveEvent(QMouseEvent* event) {
  mouse = event->position().toPoint();
  if (dragCol >= 0) {
    // At least 8 pixels, so that dragging cannot hide a column. ColResized waits for the release.
    ColWidth(dragCol, std::max(8, mouse.x() - horizontal.Start(dragCol)) * twipsPerPixel);
    return;
  }
  viewport()->setCursor(EdgeAt(mouse) >= 0 ? Qt::SplitHCursor : Qt::ArrowCursor);
  if (pressed && MouseRow() >= vertical.fixed && MouseCol() >= horizontal.fixed) {
    Select(row, col, MouseRow(), MouseCol());
  }
  Q_EMIT MouseMoved(ButtonBits(event->buttons()), ShiftBits(event->modifiers()), mouse.x() * twipsPerPixel,
                    mouse.y() * twipsPerPixel);
}

void FlexGrid::mouseReleaseEvent(QMouseEvent* event) {
  mouse = event->position().toPoint();
  if (dragCol >= 0) {
    // exchange ends the drag before the handler runs.
    Q_EMIT ColResized(std::exchange(dragCol, -1));
    return;
  }
  const QPointer<FlexGrid> self = this;
  Q_EMIT MouseUp(ButtonBits(event->button()), ShiftBits(event->modifiers()), mouse.x() * twipsPerPixel,
                 mouse.y() * twipsPerPixel);
  if (self && std::exchange(pressed, false)) Q_EMIT Clicked();
}

// Qt delivers the second press here instead of to mousePressEvent. pressed therefore stays false,
// and the release that follows emits MouseUp but no second Clicked.
void FlexGrid::mouseDoubleClickEvent(QMouseEvent* event) {
  mouse = event->position().toPoint();
  if (event->button() == Qt::LeftButton && EdgeAt(mouse) < 0) Q_EMIT DoubleClicked();
}

void FlexGrid::keyPressEvent(QKeyEvent* event) {
  const QPointer<FlexGrid> self = this;
  Q_EMIT KeyDown(KeyCode(*event), ShiftBits(event->modifiers()));
  if (!self) return;
  const bool extend = event->modifiers() & Qt::ShiftModifier, far = event->modifiers() & Qt::ControlModifier;
  // With Shift the keys move the far corner of the selection and the current cell stays as its
  // anchor.
  int r = extend ? rowSel : row, c = extend ? colSel : col;
  // One row less than fits, so that a page overlaps the last one: 500 pixels with a heading of 20
  // and rows of 20 give 24 - 1 = 23. The steps are taken singly, so hidden rows do not count.
  const int page = std::max(1, (viewport()->height() - vertical.End(vertical.fixed - 1)) / vertical.defaultSize - 1);
  const auto many = [&](int by) {
    for (int i = 0; i < page; ++i) r = NextRow(r, by);
  };
  switch (event->key()) {
    case Qt::Key_Up:
      r = NextRow(r, -1);
      break;
    case Qt::Key_Down:
      r = NextRow(r, 1);
      break;
    case Qt::Key_Left:
      c = NextCol(c, -1);
      break;
    case Qt::Key_Right:
      c = NextCol(c, 1);
      break;
    case Qt::Key_PageUp:
      many(-1);
      break;
    case Qt::Key_PageDown:
      many(1);
      break;
    case Qt::Key_Home:
      // Starts just outside the scrolling lines, so that the first step lands on the nearest
      // visible one. Ctrl goes to the first row, Home alone to the first column.
      far ? r = NextRow(vertical.fixed - 1, 1) : c = NextCol(horizontal.fixed - 1, 1);
      break;
    case Qt::Key_End:
      far ? r = NextRow(Rows(), -1) : c = NextCol(cols, -1);
      break;
    default:
      // Lets the parent widget have keys that the grid does not use.
      event->ignore();
      return;
  }
  if (extend)
    Select(row, col, r, c);
  else
    Current(r, c);
  // The signals sent by the move may have deleted the grid.
  if (self) ShowCell(r, c);
}

}  // namespace platform
