/*
 * Keeps the texts, colours and traits of the loaded tests, one row for each test and one cell for
 * each column. Setters of texts, colours and captions compare first and signal only a real change,
 * so a listener that writes the same value back starts no loop. The Number overloads all end in
 * the one that writes the engine and then the text. Row numbers shift with Insert and Remove; a
 * TestId does not.
 */
#include "app/testfiles/test_list.h"

#include "app/config/config.h"
#include "app/testfiles/test_numbers.h"

namespace app {

TestList Tests;

const TestList::Cell& TestList::At(int test, int column) const {
  // One shared empty cell answers reads outside the list, so the returned reference is valid there
  // too.
  static const Cell none;
  return Has(test, column) ? rows[size_t(test)].cells[size_t(column)] : none;
}

const QString& TestList::Text(int test, int column) const {
  return At(test, column).text;
}

void TestList::Text(int test, int column, const QString& text) {
  if (!Has(test, column) || At(test, column).text == text) return;
  rows[size_t(test)].cells[size_t(column)].text = text;
  Q_EMIT Changed(test, column);
}

void TestList::Number(int test, int column, double number, const QString& text) {
  if (!Has(test, column)) return;
  // The engine comes first, so that a listener to Changed finds the new number there. It is
  // written even when the text stays the same, since a rounded text can hide a difference.
  if (const int item = ItemOf(column); item != inListAlone) EngineControl->Test(test, item, number);
  Text(test, column, text);
}

void TestList::Number(int test, int column, double number) {
  const TestNumber* found = FindTestNumber(column);
  const bool isSwitch = found && found->cell == TestNumber::YesOrNo;
  // For a switch, 1 gives "Y" and 0 gives "N", while the engine gets the number itself.
  Number(test, column, number, isSwitch ? QString(number != 0 ? "Y" : "N") : PlainNumber(number));
}

void TestList::Number(int test, int column, const QString& text) {
  Number(test, column, TextValue(text), text);
}

int TestList::BackColour(int test, int column) const {
  return At(test, column).back;
}

int TestList::TextColour(int test, int column) const {
  return At(test, column).fore;
}

void TestList::Colours(int test, int column, int back, int text) {
  if (!Has(test, column)) return;
  Cell& cell = rows[size_t(test)].cells[size_t(column)];
  if (cell.back == back && cell.fore == text) return;
  cell.back = back;
  cell.fore = text;
  Q_EMIT Changed(test, column);
}

const QString& TestList::Caption(int column) const {
  static const QString none;
  return column >= 0 && column < column::Count ? captions[size_t(column)] : none;
}

void TestList::Caption(int column, const QString& caption) {
  if (column < 0 || column >= column::Count || captions[size_t(column)] == caption) return;
  captions[size_t(column)] = caption;
  Q_EMIT CaptionChanged(column);
}

bool TestList::Is(int test, Trait trait) const {
  return Has(test, 0) && rows[size_t(test)].traits[trait];
}

void TestList::Set(int test, Trait trait, bool on) {
  // Traits change without a signal.
  if (Has(test, 0)) rows[size_t(test)].traits[trait] = on;
}

int TestList::IndexOf(TestId id) const {
  const auto found = std::find_if(rows.begin(), rows.end(), [id](const Row& row) { return row.id == id; });
  return found == rows.end() ? -1 : int(found - rows.begin());
}

void TestList::Insert() {
  // The first id is 1, because 0 is TestId::None, and no id is given twice.
  rows.emplace(rows.begin())->id = TestId(++lastId);
  Q_EMIT Inserted();
}

void TestList::Remove(int test) {
  if (!Has(test, 0)) return;
  rows.erase(rows.begin() + test);
  // Sent after the row is gone: the number now belongs to the next older test, if there is one.
  Q_EMIT Removed(test);
}

}  // namespace app
