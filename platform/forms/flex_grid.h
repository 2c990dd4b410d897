#pragma once

#include <QAbstractScrollArea>
#include <QIcon>
#include <vector>

namespace platform {

// A table of texts. Its first rows and columns are headings that stay in sight. Widths, heights and positions are in
// twips, 0 hides a row or column. A property is read without and written with a value.
class FlexGrid : public QAbstractScrollArea {
  Q_OBJECT
 public:
  explicit FlexGrid(QWidget* parent = nullptr);

  int Rows() const { return int(rows.size()); }
  void Rows(int count);
  int Cols() const { return cols; }
  void Cols(int count);
  int FixedRows() const { return vertical.fixed; }
  void FixedRows(int count);
  int FixedCols() const { return horizontal.fixed; }
  void FixedCols(int count);
  void AddRow(const QStringList& texts = {}, int at = -1);  // at the end, or before row `at`
  void RemoveRow(int row);
  void Clear();  // all texts, colours and pictures

  // Of one cell. Colours are 0x00BBGGRR, 0 for none of its own. Reading outside the table gives the empty value.
  const QString& Text(int row, int col) const { return At(row, col).text; }
  void Text(int row, int col, const QString& text);
  void RowTexts(int row, const QStringList& texts);  // from column 0 on
  int CellBack(int row, int col) const { return At(row, col).back; }
  void CellBack(int row, int col, int colour);
  int CellFore(int row, int col) const { return At(row, col).fore; }
  void CellFore(int row, int col, int colour);
  bool CellBold(int row, int col) const { return At(row, col).bold; }
  void CellBold(int row, int col, bool bold);
  QIcon CellPicture(int row, int col) const { return At(row, col).picture; }
  void CellPicture(int row, int col, const QIcon& picture);  // centred; beside the text when there is one

  double ColWidth(int col) const { return horizontal.Size(col); }
  void ColWidth(int col, double width);
  void ColWidths(std::initializer_list<double> widths);  // from column 0 on
  double RowHeight(int row) const { return vertical.Size(row); }
  void RowHeight(int row, double height);
  void ColAlignment(int col, Qt::Alignment alignment);
  int RowData(int row) const;  // a number that goes with the row
  void RowData(int row, int data);

  // The current cell, and the cell where the selection that starts there ends. A change raises LeaveCell and EnterCell.
  int Row() const { return row; }
  void Row(int row) { Current(row, col); }
  int Col() const { return col; }
  void Col(int col) { Current(row, col); }
  void Current(int row, int col);
  int NextRow(int row, int by) const { return vertical.Next(row, by); }  // over hidden ones; the same at the end
  int NextCol(int col, int by) const { return horizontal.Next(col, by); }
  int RowSel() const { return rowSel; }
  void Select(int row, int col, int rowSel, int colSel);
  const QString& Text() const { return Text(row, col); }
  void Text(const QString& text) { Text(row, col, text); }

  // What is in sight.
  int TopRow() const { return vertical.first; }
  void TopRow(int row);
  int LeftCol() const { return horizontal.first; }
  void LeftCol(int col);
  double ColPos(int col) const { return horizontal.Start(col) * 15.0; }
  double RowPos(int row) const { return vertical.Start(row) * 15.0; }
  void ShowCell(int row, int col);                         // scrolls as little as needed
  int MouseRow() const { return vertical.At(mouse.y()); }  // under the pointer; the nearest one outside the table
  int MouseCol() const { return horizontal.At(mouse.x()); }

  bool Redraw() const { return redraw; }
  void Redraw(bool on);  // off while many cells change

  bool wholeRows = false;     // the selection marks whole rows
  bool wordWrap = false;      // long texts go on in the next line of their cell
  int nameCol = -1;           // a text too long for it loses its middle: names differ at their end
  bool resizableCols = true;  // by dragging the edge of a heading

 Q_SIGNALS:
  void EnterCell();
  void LeaveCell();
  void Clicked();
  void DoubleClicked();
  // Button: 1 left, 2 right, 4 middle; shift as in Form::KeyDown; x and y in twips.
  void MouseDown(int button, int shift, double x, double y);
  void MouseMoved(int buttons, int shift, double x, double y);
  void MouseUp(int button, int shift, double x, double y);
  void Scrolled();
  void ColResized(int col);  // by the user
  void KeyDown(int key, int shift);

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void changeEvent(QEvent* event) override;
  void scrollContentsBy(int dx, int dy) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  QSize sizeHint() const override { return {400, 200}; }

 private:
  struct Cell {
    QString text;
    int back = 0, fore = 0;
    bool bold = false;
    QIcon picture;
  };
  struct Line {
    std::vector<Cell> cells;
    int data = 0;
  };

  // Rows and columns are measured alike: twips outside, pixels within.
  struct Axis {
    std::vector<double> sizes;  // twips; below 0 the default
    int fixed = 1, first = 1;   // headings; the first of the others in sight
    int defaultSize = 64;       // pixels
    double Size(int index) const;
    int End(int index) const;    // of line `index` from the start of the table; 0 for -1
    int Offset() const;          // what is scrolled away
    int Start(int index) const;  // in the view; before the headings' end for a line that is scrolled away
    int Length(int index) const { return End(index) - End(index - 1); }
    int At(int position) const;     // the line at a place in the view
    int Below(int distance) const;  // the line at a distance from the start of the table
    int Next(int line, int by) const;
    int LastFirst(int room) const;  // as far as a view of this length can be scrolled
    mutable std::vector<int> ends;  // empty until measured
  };

  const Cell& At(int row, int col) const;
  Cell* Change(int row, int col);
  void UpdateCell(int row, int col);
  void Measure();      // after a size or a count changed
  void HoldCurrent();  // within the table
  void Scroll(Axis& axis, int first);
  void PutScrollBars();
  void PaintCell(QPainter& painter, int row, int col, const QRect& rect) const;
  bool IsSelected(int row, int col) const;
  int EdgeAt(QPoint position) const;  // the column whose heading ends here, or -1

  std::vector<Line> rows;
  std::vector<Qt::Alignment> alignments;
  Axis vertical, horizontal;
  int cols = 0;
  int row = 0, col = 0, rowSel = 0, colSel = 0;
  QPoint mouse;
  int dragCol = -1;
  bool pressed = false, redraw = true, puttingBars = false;
};

}  // namespace platform
