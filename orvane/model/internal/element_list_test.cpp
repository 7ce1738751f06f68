/*
 * Takes a list and a vector through the same 50,000 random steps and compares size, first child,
 * access by number and walks. The fixed seed makes each run alike.
 */
#include "orvane/model/internal/element_list.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <optional>
#include <random>
#include <vector>

#include "orvane/model/internal/test_classes.h"

namespace orvane_api {
namespace {

TEST(ElementListTest, ChangesLikeAnArray) {
  std::vector<test::Item> items(300);
  std::vector<Object*> expected;
  ElementList list;
  std::mt19937 random(1);
  for (int step = 0; step < 50'000; ++step) {
    // Now more children come than go, now fewer.
    Object* item = &items[random() % items.size()];
    auto found = std::find(expected.begin(), expected.end(), item);
    bool const isGrowing = step / 1000 % 2 == 0;
    // In phases of 1000 steps, an absent item is always appended and a present one removed one
    // time in four, then the other way round, so the list both grows into larger blocks and gets
    // many gaps.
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
    std::size_t const index = random() % items.size();
    std::optional<ElementList::PlaceKeeper> keeper;
    // `GetAt` is thus tested both while places are kept and while it may close gaps.
    if (step % 3 == 0) keeper.emplace();
    if (step % 5 > 0) continue;
    ASSERT_EQ(list.GetAt(index), index < expected.size() ? expected[index] : nullptr);
    if (step % 25 > 0) continue;
    std::vector<Object*> children;
    for (Object* child : list) children.push_back(child);
    ASSERT_EQ(children, expected);
  }
  list.Free();
}

}  // namespace
}  // namespace orvane_api
