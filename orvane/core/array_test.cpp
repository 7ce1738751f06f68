/*
 * Tests `Array` with element types that take different paths through it: plain numbers, which may
 * be copied in bulk, strings and nested arrays, whose new slots are constructed, and `Row`, whose
 * new slots are zero bits. Small starting capacities make some calls reallocate and others not,
 * since elements that are hidden or belong to the array itself need care in both cases. Derived
 * classes at the end check which calls reach their overrides.
 */
#include "orvane/core/array.h"

#include <gtest/gtest.h>

#include <vector>

#include "orvane/core/string.h"
#include "orvane/core/testing/print_text.h"

namespace orvane_api {
namespace {

template <class T>
std::vector<T> Elements(Array<T> const& array) {
  return {array.begin(), array.end()};
}

TEST(ArrayTest, KeepsElementsAcrossGrowthAndShifts) {
  Array<String> texts;
  for (char const* text : {"a", "b", "c"}) texts.Add(text);
  texts.InsertAt(1, "x");
  // Index 4 equals the size here, so this appends; 6 and -1 lie outside.
  texts.InsertAt(4, "z");
  texts.InsertAt(6, "never");
  texts.InsertAt(-1, "never");
  EXPECT_EQ(Elements(texts), (std::vector<String>{"a", "x", "b", "c", "z"}));
  texts.RemoveAt(0);
  texts.RemoveAt(4);
  texts.RemoveAt(-1);
  EXPECT_EQ(Elements(texts), (std::vector<String>{"x", "b", "c", "z"}));
  texts.Reverse();
  EXPECT_EQ(Elements(texts), (std::vector<String>{"z", "c", "b", "x"}));
  texts.SetAt(1, "y");
  EXPECT_EQ(texts.Lookup("y"), 1);
  EXPECT_EQ(texts.Lookup("c"), -1);
}

TEST(ArrayTest, ShrinkingHidesElementsUntilTheArrayGrowsAgain) {
  int const numbers[] = {1, 2, 3, 4, 5};
  Array<int> array(5, numbers);
  array.SetSize(3);
  EXPECT_EQ(Elements(array), (std::vector<int>{1, 2, 3}));
  // The capacity still suffices, so nothing is reallocated and 4 and 5 come back.
  array.SetSize(5);
  EXPECT_EQ(Elements(array), (std::vector<int>{1, 2, 3, 4, 5}));
  array.SetSize(-1);
  EXPECT_EQ(array.GetSize(), 5);

  // The array destroys hidden elements when it reuses their slots or reallocates.
  Array<String> texts(2);
  texts.Add("a");
  texts.Add("b");
  texts.SetSize(1);
  // The hidden "b" still occupies the second slot. It has to be destroyed before "a" is moved
  // there bit by bit.
  texts.InsertAt(0, "c");
  EXPECT_EQ(Elements(texts), (std::vector<String>{"c", "a"}));
  texts.SetSize(1);
  // Goes beyond the capacity of 2, so only the visible "c" moves to the new block and the hidden
  // "a" is destroyed with the old one.
  texts.SetSize(9);
  EXPECT_EQ(texts[1], "");
}

TEST(ArrayTest, AddsItsOwnElements) {
  Array<String> texts(1);
  texts.Add("a");
  // The capacity of 1 is used up, so the item's own block is replaced during the call. The next
  // line fits into the new capacity of 4, and the one after it reallocates again.
  texts.Add(texts[0]);
  texts.Add(texts.GetSize(), texts.GetData());
  texts.Add(texts.GetSize(), texts.GetData());
  EXPECT_EQ(Elements(texts), std::vector<String>(8, "a"));
  texts.Add("b");
  // Shifting the elements changes what this reference points to, so `InsertAt` has to copy the
  // item first.
  texts.InsertAt(0, texts[8]);
  EXPECT_EQ(texts[0], "b");
  EXPECT_EQ(texts[9], "b");
}

TEST(ArrayTest, CopiesAreTheirOwnAndMovesLeaveNothing) {
  // The first three are all zero bits, but the others still must not be copied bit by bit.
  String const source[] = {"", "", "", "d", "e"};
  Array<String> texts(5, source);
  Array<String> copy(texts);
  copy = texts;
  Array<String>& itself = copy;
  // Without the check for self-assignment, `RemoveAll` would empty the source before it is copied.
  copy = itself;
  EXPECT_EQ(Elements(copy), Elements(texts));
  texts = std::move(copy);
  EXPECT_EQ(texts.GetSize(), 5);
  EXPECT_EQ(copy.GetSize(), 0);
  EXPECT_EQ(copy.Add("usable"), 1);
}

/// Its default constructor isn't `noexcept`.
struct Row {
  // New slots for this type are therefore zero bits, not objects. `SetAt` must swap a finished
  // copy into them, since assigning would call a virtual function of `cells` without a virtual
  // table.
  Row() {}
  explicit Row(int cell) { cells.Add(cell); }
  Array<int> cells;
};

TEST(ArrayTest, HoldsArrays) {
  Array<Array<int>> table;
  table.SetSize(2);
  table[1].Add(5);
  table.Add(table[1]);
  // The table goes from {}, {5}, {5} to {5}, {}, {5}, {5}, and the removal then takes out the
  // empty one.
  table.InsertAt(0, table[2]);
  table.RemoveAt(1);
  ASSERT_EQ(table.GetSize(), 3);
  EXPECT_EQ(Elements(table[0]), std::vector<int>{5});
  EXPECT_EQ(table[0].Add(6), 2);
  EXPECT_EQ(Elements(table[2]), std::vector<int>{5});

  Array<Row> rows(3);
  for (int i = 0; i < 5; ++i) rows.Add(Row(i));
  // The rows become 0, 4, 1, 2, 3, 4. `SetAt` then puts the 2 from index 3 at the front, and the
  // last 4 is removed.
  rows.InsertAt(1, rows[4]);
  rows.SetAt(0, rows[3]);
  rows.RemoveAt(5);
  std::vector<int> cells;
  for (Row const& row : rows) cells.push_back(row.cells.GetAt(0));
  EXPECT_EQ(cells, (std::vector<int>{2, 4, 1, 2, 3}));
}

/// Stores each number doubled.
struct Doubling : Array<int> {
  void SetAt(int index, int const& item) override { Array::SetAt(index, 2 * item); }
};

TEST(ArrayTest, StoresThroughTheDerivedClass) {
  int const numbers[] = {1, 2, 3, 4, 5};
  Doubling array;
  // The first three are stored as 2, 4, 6, which differ from their source, so `Add` sends 4 and 5
  // through `SetAt` too and doesn't copy them in bulk.
  array.Add(5, numbers);
  array.Add(6);
  EXPECT_EQ(Elements(array), (std::vector<int>{2, 4, 6, 8, 10, 12}));
}

/// Keeps its numbers sorted.
struct Sorted : Array<int> {
  int Add(int const& item) override {
    int index = 0;
    while (index < GetSize() && GetData()[index] < item) ++index;
    InsertAt(index, item);
    return GetSize();
  }
};

TEST(ArrayTest, InsertsForTheDerivedClass) {
  Sorted array;
  // 3 and 4 go to the end, where `InsertAt` itself has to add them. If it called the overridden
  // `Add`, the two would call each other endlessly.
  for (int number : {3, 1, 2, 4}) array.Add(number);
  EXPECT_EQ(Elements(array), (std::vector<int>{1, 2, 3, 4}));
}

}  // namespace
}  // namespace orvane_api
