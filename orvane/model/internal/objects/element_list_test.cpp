/*
 * Checks the list under changes, first against a vector that undergoes the same random steps, then
 * during a walk that removes and appends children as it goes. Both tests free the list by hand at
 * the end, since it has no destructor that would do so.
 */
#include "orvane/model/internal/objects/element_list.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "orvane/model/testing/test_classes.h"

namespace orvane_api {
namespace {

TEST(ElementListTest, ChangesLikeAnArray) {
  std::vector<test::Item> items(300);
  std::vector<Object*> expected;
  ElementList list;
  std::mt19937 random(1);
  // Phases of 1000 steps alternate: in steps 0 to 999 an item not in the list is appended and one
  // in it is removed with a chance of one in four, in steps 1000 to 1999 the other way round.
  for (int step = 0; step < 50'000; ++step) {
    // Sometimes more children are added than removed, sometimes fewer.
    Object* item = &items[random() % items.size()];
    auto found = std::find(expected.begin(), expected.end(), item);
    bool const isGrowing = step / 1000 % 2 == 0;
    if (found == expected.end() && (isGrowing || random() % 4 == 0)) {
      list.Append(item);
      expected.push_back(item);
    } else if (found != expected.end() && (!isGrowing || random() % 4 == 0)) {
      ASSERT_TRUE(list.Remove(item));
      expected.erase(found);
    } else if (step % 7 == 0) {
      ASSERT_EQ(list.TakeFirst(), expected.empty() ? nullptr : expected.front());
      if (!expected.empty()) expected.erase(expected.begin());
    }
    ASSERT_EQ(list.GetSize(), expected.size());
    ASSERT_EQ(list.GetFirst(), expected.empty() ? nullptr : expected.front());
    ASSERT_EQ(list.Contains(item), std::find(expected.begin(), expected.end(), item) != expected.end());
    // The index runs up to 299 whatever the size, so null beyond the end is checked too.
    std::size_t const index = random() % items.size();
    ASSERT_EQ(list.GetAt(index), index < expected.size() ? expected[index] : nullptr);
    if (step % 25 > 0) continue;
    std::vector<Object*> children;
    for (Object* child : list) children.push_back(child);
    ASSERT_EQ(children, expected);
    // `Previous` looks below `end`, so the walk has to start one behind the last number.
    std::uint32_t end = children.empty() ? 0 : list.GetNumber(children.back()) + 1;
    while (!children.empty()) {
      ASSERT_EQ(list.Previous(end), children.back());
      ASSERT_EQ(end, list.GetNumber(children.back()));
      children.pop_back();
    }
    ASSERT_EQ(list.Previous(end), nullptr);
  }
  list.Free();
}

TEST(ElementListTest, StepsToEachChildOnceWhateverGoesMeanwhile) {
  std::vector<test::Item> items(2000);
  ElementList list;
  for (int i = 0; i < 1000; ++i) list.Append(&items[i]);
  std::size_t added = 1000;
  std::uint32_t next = 0;
  std::vector<Object*> seen;
  while (Object* child = list.Next(next)) {
    // Removes nine of ten children, here and further on, so that the others move into another block, and
    // again when more are added.
    std::size_t const i = seen.size();
    seen.push_back(child);
    // `next` already lies behind this child's number, so removing it doesn't disturb the walk.
    if (i % 10 > 0) list.Remove(child);
    if (i == 300) {
      for (int gone = 500; gone < 900; ++gone) list.Remove(&items[gone]);
    }
    if (added < items.size()) list.Append(&items[added++]);
  }
  ASSERT_EQ(seen.size(), items.size() - 400);
  std::size_t expected = 0;
  for (Object* child : seen) {
    // Items 500 to 899 went at step 300, before the walk came there, so `seen[500]` is item 900.
    if (expected == 500) expected = 900;
    ASSERT_EQ(child, &items[expected++]);
  }
  list.Free();
}

}  // namespace
}  // namespace orvane_api
