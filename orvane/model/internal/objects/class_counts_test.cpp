/*
 * Checks that remembered counts never change what a search by class returns, and that they do save
 * work. The first test changes two boxes at random and compares searches with a filtered list of
 * all children. The second gives one `ClassCounts` two different lists, so that a repeated walk
 * would show in the result.
 */
#include "orvane/model/internal/objects/class_counts.h"

#include <gtest/gtest.h>

#include <memory>
#include <random>
#include <vector>

#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/trees/children.h"
#include "orvane/model/internal/values/values.h"
#include "orvane/model/testing/test_classes.h"

namespace orvane_api {
namespace {

/// The children of a class, found one by one.
std::vector<Object*> Step(Object const& owner, ClassFilter filter, bool isBackward) {
  std::vector<Object*> found(CountElements(&owner, filter));
  for (std::size_t i = 0; i < found.size(); ++i) {
    std::size_t const index = isBackward ? found.size() - 1 - i : i;
    // Asking by number, upwards or downwards, makes the counts move in both directions.
    found[index] = GetElementAt(&owner, filter, static_cast<int>(index));
  }
  EXPECT_EQ(GetElementAt(&owner, filter, static_cast<int>(found.size())), nullptr);
  return found;
}

TEST(ClassCountsTest, FindsTheSameChildrenWhateverChanged) {
  // The fixed seed lets a failure be repeated; the step number in the message tells where it
  // happened.
  std::mt19937 random(1);
  test::Box boxes[2];
  ClassFilter const filters[] = {{test::classItem}, {test::classTool}, {test::classItem, false}};
  for (int step = 0; step < 5000; ++step) {
    test::Box& box = boxes[random() % 2];
    Array<Object*> children;
    GetElements(&box, children);
    // Boxes mostly grow in steps 0 to 999, mostly shrink in the next 1000, and so on. An empty box
    // always gets a child.
    bool const isGrowing = step / 1000 % 2 == 0;
    if (children.GetSize() == 0 || random() % 4 < (isGrowing ? 3 : 1)) {
      Object* child = nullptr;
      AddElement(&box, random() % 2 ? test::classItem : test::classTool,
                 String(random() % 4 ? "Item" : "Spare"), child);
    } else {
      // Half of the deletions take the last child, the others one from anywhere, so children go
      // both before and behind the place where a count stands.
      delete children[random() % 2 ? children.GetSize() - 1 : random() % children.GetSize()];
    }

    // Asks sometimes for all children, sometimes for one: the counts of earlier searches must still be right.
    ClassFilter const filter = filters[random() % 3];
    std::vector<Object*> expected;
    children.RemoveAll();
    GetElements(&box, children);
    for (Object* child : children) {
      if (filter.Takes(*child)) expected.push_back(child);
    }
    if (step % 10 == 0) {
      ASSERT_EQ(Step(box, filter, random() % 2), expected) << step;
    } else if (!expected.empty()) {
      std::size_t const index = random() % expected.size();
      ASSERT_EQ(GetElementAt(&box, filter, static_cast<int>(index)), expected[index]) << step;
    }
  }
}

TEST(ClassCountsTest, LooksOnlyOnceForWhatAListLacks) {
  test::Box items, tools;
  // Both calls share the counts. The pointer also lets the constant lambda call `Find`, which
  // changes them.
  auto const find = [counts = std::make_unique<ClassCounts>()](test::Box& box, short childClass) {
    Object* child = nullptr;
    AddElement(&box, childClass, String("Item"), child);
    ObjectAccessGuard const store(&box);
    std::uint32_t number = 0;
    return counts->Find(store->FindValue(FindField(*store, String("Item"), kElements))->GetElements(),
                        ClassFilter{test::classTool}, number);
  };
  // This search passes the one item and keeps a count with 1 child covered and 0 taken. The next
  // one also seeks number 0, so it starts behind the only child of `tools` and finds nothing.
  EXPECT_EQ(find(items, test::classItem), nullptr);
  // `counts` doesn't go through the list again, so it doesn't see that this is another list.
  EXPECT_EQ(find(tools, test::classTool), nullptr);
}

}  // namespace
}  // namespace orvane_api
