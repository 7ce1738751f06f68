/*
 * Tests which object an id leads to when several have it, and what remains known of an id after
 * its object is removed. The table reads ids from the objects themselves, so an object gets its id
 * before it is entered and keeps it until it is removed. Two of the tests work on the fixture's
 * objects, which the fixed seed gives the same ids in each run; the other two make their own.
 */
#include "orvane/model/internal/objects/id_table.h"

#include <gtest/gtest.h>

#include <map>
#include <memory>
#include <random>
#include <vector>

#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/testing/test_classes.h"

namespace orvane_api {
namespace {

using namespace test;

/// Objects whose ids are numbers below a few hundred, so that many are equal.
class IdTableTest : public ::testing::Test {
 protected:
  IdTableTest() {
    for (int i = 0; i < 2000; ++i) {
      items_.push_back(std::make_unique<Item>());
      // The ids run from 1 to 500, so about four of the 2000 objects share one.
      ObjectAccessGuard(items_.back().get())->SetIdAlone(StoredId::FromNumber(1 + random_() % 500, false));
    }
  }

  static StoredId GetId(Object const* object) {
    return StoredId::FromNumber(ObjectAccessGuard(object)->GetStoredId().GetNumber(), false);
  }

  std::mt19937 random_{1};
  std::vector<std::unique_ptr<Item>> items_;
};

TEST_F(IdTableTest, AnswersTheFirstEnteredOfThoseThatAreLeft) {
  IdTable table;
  // The model lists the objects of an id in the order of entry, so its front is what `Find` has to
  // return.
  std::map<std::uint32_t, std::vector<Object*>> expected;
  for (int step = 0; step < 20'000; ++step) {
    Object* item = items_[random_() % items_.size()].get();
    std::vector<Object*>& equal = expected[GetId(item).GetNumber()];
    auto entered = std::find(equal.begin(), equal.end(), item);
    // An object drawn again is taken out, and later enters again behind its twins. With 20,000
    // steps, each is drawn about ten times.
    if (entered == equal.end()) {
      table.Insert(GetId(item), item);
      equal.push_back(item);
    } else {
      table.Remove(GetId(item), item);
      equal.erase(entered);
    }
    ASSERT_EQ(table.Find(GetId(item)), equal.empty() ? nullptr : equal.front());
  }
}

TEST_F(IdTableTest, KnowsWhichIdsWereGivenUp) {
  Item item;
  auto const getId = [](int number) { return StoredId::FromNumber(number, false); };
  auto const giveUp = [&](IdTable& table, int number) {
    ObjectAccessGuard(&item)->SetIdAlone(getId(number));
    table.Insert(getId(number), &item);
    EXPECT_FALSE(table.IsLost(getId(number)));
    table.Remove(getId(number), &item);
  };
  IdTable first, second;
  giveUp(first, 1);
  giveUp(second, 2);
  first.Absorb(second);
  // Id 2 was given up in the second table, so `Absorb` has to pass that on; 3 was never entered.
  for (int id : {1, 2, 3}) EXPECT_EQ(first.IsLost(getId(id)), id != 3) << id;

  // Of two objects with one id, the second has it now.
  Item other;
  ObjectAccessGuard(&other)->SetIdAlone(getId(7));
  IdTable third, fourth;
  ObjectAccessGuard(&item)->SetIdAlone(getId(7));
  third.Insert(getId(7), &item);
  third.Insert(getId(7), &other);
  third.Remove(getId(7), &item);
  EXPECT_TRUE(third.WasGivenUp(getId(7)) && !third.IsLost(getId(7)));
  // An object of the other table has given up an id that one of this table still has.
  fourth.Insert(getId(7), &other);
  fourth.Absorb(third);
  // `IsLost` would prove nothing here: it is false as long as `Find` returns an object for 7.
  EXPECT_FALSE(fourth.WasGivenUp(getId(7)));

  int id = 4;
  for (; id < 100'000; ++id) giveUp(first, id);
  // The 99,996 ids given up so far outnumber `kMostGivenUp`, 65,536, yet the next one must still
  // be told apart from them.
  EXPECT_FALSE(first.IsLost(getId(id)));
  // An entry of `givenUp_` has 16 bits, so steps of 16 spread these 118,750 ids thinly.
  for (; id < 2'000'000; id += 16) giveUp(first, id);
  EXPECT_TRUE(first.IsLost(getId(id - 16))) << "though there are too many to remember";
}

TEST_F(IdTableTest, EntriesOfAnAbsorbedTableComeLast) {
  // The absorbing table is the smaller one at 10 and the larger one at 1900; its entries must come
  // first either way.
  for (int firstCount : {10, 1000, 1900}) {
    IdTable first, second;
    for (int i = 0; i < static_cast<int>(items_.size()); ++i) {
      Object* item = items_[i].get();
      (i < firstCount ? first : second).Insert(GetId(item), item);
    }
    first.Absorb(second);
    EXPECT_EQ(first.GetSize(), items_.size());
    EXPECT_EQ(second.GetSize(), 0u);
    // All others follow in the same order.
    for (auto const& item : items_) {
      ASSERT_EQ(first.Find(GetId(item.get())), item.get());
      first.Remove(GetId(item.get()), item.get());
    }
    EXPECT_EQ(first.GetSize(), 0u);
  }
}

TEST_F(IdTableTest, TakesOneIdAnyNumberOfTimes) {
  std::vector<Item> items(100'000);
  IdTable table;
  for (Item& item : items) {
    ObjectAccessGuard(&item)->SetIdAlone(StoredId::FromNumber(7, false));
    table.Insert(GetId(&item), &item);
  }
  // If removing the first of the twins took a pass over the rest, this loop would need about five
  // billion steps.
  for (Item& item : items) {
    ASSERT_EQ(table.Find(GetId(&item)), &item);
    table.Remove(GetId(&item), &item);
  }
}

}  // namespace
}  // namespace orvane_api
