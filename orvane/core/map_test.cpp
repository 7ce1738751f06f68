#include "orvane/core/map.h"

#include <gtest/gtest.h>

#include "orvane/core/string.h"
#include "orvane/core/testing/print_text.h"

namespace orvane_api {
namespace {

TEST(MapTest, KeepsEqualKeysInTheOrderOfTheSearch) {
  Map<String, int> map;
  map.Add("b", 1);
  map.Add("a", 2);
  map.Add("b", 3);
  EXPECT_EQ(map.GetSize(), 3);
  EXPECT_EQ(map.GetKey(0), "b");
  EXPECT_EQ(map.LookupIndex("a"), 1);

  map.Remove("b");
  ASSERT_EQ(map.GetSize(), 2);
  EXPECT_EQ(map.GetValue(0), 1);
  EXPECT_EQ(map.GetValue(1), 2);
  EXPECT_EQ(map.LookupIndex("b"), 0);
}

TEST(MapTest, FindsEveryKeyAfterRemovals) {
  Map<int, int> map;
  for (int i = 0; i < 100; ++i) map.Add(i * 37 % 100, i);
  for (int key = 0; key < 100; key += 3) map.Remove(key);
  map.Remove(1000);
  for (int key = 0; key < 100; ++key) {
    int value = -1;
    EXPECT_EQ(map.Lookup(key, value), key % 3 != 0);
    EXPECT_EQ(value < 0 ? -1 : value * 37 % 100, key % 3 ? key : -1);
  }
}

TEST(MapTest, RemembersTheLastKey) {
  Map<String, int> map;
  map.Add("a", 1);
  map.Add(map.GetKey(0), 2);
  map.RemoveAll();
  EXPECT_EQ(map.GetSize(), 0);
  EXPECT_EQ(map.GetLastKey(), "a");
}

}  // namespace
}  // namespace orvane_api
