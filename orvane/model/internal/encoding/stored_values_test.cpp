/*
 * Checks that texts, ids, numbers and lists come back from their compact stored forms exactly as
 * they went in. The inputs sit at the borders between those forms, where an encoding is most
 * likely to lose something. The stored values don't free themselves, so the tests release or free
 * what they keep, and some read a copy or share after the original is gone.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <limits>
#include <numeric>
#include <set>
#include <vector>

#include "orvane/model/internal/encoding/stored_list.h"
#include "orvane/model/internal/encoding/stored_numbers.h"
#include "orvane/model/internal/encoding/stored_text.h"
#include "orvane/model/internal/objects/stored_id.h"

namespace orvane_api {
namespace {

using ::testing::ElementsAre;

// "seven_b" and the five letters of "Größe" both take exactly seven bytes and stay inline, while
// "eight_by" is the shortest kind that needs a block. The last text takes 15000 bytes and so
// outgrows the stack buffer used for encoding.
TEST(StoredTextTest, KeepsAnyTextWhateverItsLength) {
  std::u16string const texts[] = {
      u"",
      u"a",
      u"seven_b",
      u"eight_by",
      u"Größe",
      u"\xD83D\xDE00 smile",
      u"lone \xD83D surrogate",
      u"\xDE00",
      std::u16string(5000, u'\x20AC'),
  };
  for (std::u16string const& text : texts) {
    StoredText const stored = StoredText::FromUTF16(text);
    EXPECT_EQ(stored.ToString().View(), text);
    EXPECT_EQ(stored.IsEmpty(), text.empty());
    stored.Release();
  }
}

TEST(StoredTextTest, LivesAsLongAsItsLastHolder) {
  StoredText const first = StoredText::FromUTF8("longer than a slot");
  StoredText const second = first.Share();
  first.Release();
  EXPECT_EQ(second.GetUTF8(), "longer than a slot");
  second.Release();
}

// The first call leaves only a hash in the table and the second puts its block there, so only the
// third and fourth texts are sure to share one. The inner scope ends the table early: the texts
// must outlive it through their own shares.
TEST(RecentTextsTest, SharesWhatComesAgain) {
  StoredText texts[4];
  {
    RecentTexts recent;
    for (StoredText& text : texts) text = recent.Get(u"a repeated title");
    EXPECT_EQ(texts[2].GetUTF8().data(), texts[3].GetUTF8().data());
  }
  for (StoredText const& text : texts) {
    EXPECT_EQ(text.GetUTF8(), "a repeated title");
    text.Release();
  }
}

// "id05" must keep its zero, which a bare number 5 would lose, and "id1234567890" has more digits
// than the nine of the id before it. An id made from an empty text is empty but not unset; only
// the default one is unset.
TEST(StoredIdTest, ReadsBackTheTextOfEveryForm) {
  for (char16_t const* text :
       {u"", u"id5", u"id999999999", u"id1234567890", u"id05", u"id0", u"p1", u"a.longer-id"}) {
    StoredId const id = StoredId::FromUTF16(text);
    EXPECT_EQ(id.ToString().View(), text);
    EXPECT_EQ(id.IsEmpty(), *text == 0);
    EXPECT_FALSE(id.IsUnset());
    StoredId const again = StoredId::FromId(id.ToId());
    EXPECT_TRUE(again.Equals(id));
    EXPECT_EQ(again.Hash(), id.Hash());
    again.Release();
    id.Release();
  }
  EXPECT_TRUE(StoredId().IsUnset());
  EXPECT_TRUE(StoredId().ToId().IsUnset());
}

// Each prefix gives 900 ids, of which at most nine may lose their hash to another. "part100" has
// seven bytes and "a longer part 100" seventeen, so short and long texts both take part.
TEST(StoredIdTest, IdsThatBeginAlikeHaveDifferentHashes) {
  std::set<std::uint32_t> hashes;
  for (char const* prefix : {"part", "pa", "a longer part "}) {
    hashes.clear();
    for (int i = 100; i < 1000; ++i) {
      StoredId const id = StoredId::FromUTF16(String::Format("%s%d", prefix, i).View());
      hashes.insert(id.Hash());
      id.Release();
    }
    EXPECT_GT(hashes.size(), 890u) << prefix;
  }
}

TEST(StoredIdTest, ANumberIsTheIdOfItsText) {
  EXPECT_TRUE(StoredId::FromNumber(5, true).Equals(StoredId::FromUTF16(u"id5")));
  EXPECT_FALSE(StoredId::FromNumber(5, false).Equals(StoredId::FromUTF16(u"id50")));
  // The mark of a generated id must survive the way through `ToId` and back.
  EXPECT_TRUE(StoredId::FromId(StoredId::FromNumber(7, true).ToId()).IsGenerated());
}

TEST(StoredNumbersTest, ReadsBackEveryDoubleBitByBit) {
  using Limits = std::numeric_limits<double>;
  // 2147.483647 is the largest 32-bit integer in millionths, and 2147.483648 is one step beyond
  // it.
  std::vector<double> values = {0,
                                -0.0,
                                1,
                                -1,
                                0.1,
                                2.5,
                                -1.234567,
                                2147.483647,
                                2147.483648,
                                1e-7,
                                1.0 / 3,
                                5e-7,
                                1e300,
                                -1e-300,
                                M_PI,
                                1e6,
                                123456.789,
                                Limits::min(),
                                Limits::denorm_min(),
                                Limits::infinity(),
                                -Limits::infinity(),
                                Limits::quiet_NaN()};
  StoredNumbers stored = StoredNumbers::From(std::span<double const>(values));
  std::vector<double> read(values.size());
  stored.Read(read);
  // Compares bytes because == would take -0.0 for 0 and would never accept the NaN.
  EXPECT_EQ(std::memcmp(read.data(), values.data(), values.size() * sizeof(double)), 0);

  StoredNumbers copy = stored.Copy();
  stored.Free();
  // Room for three of the 22 numbers: `Read` must stop there. The copy is read after the original
  // was freed, so it can't lean on the same block.
  std::vector<double> first(3);
  copy.Read(first);
  EXPECT_THAT(first, ElementsAre(0, 0, 1));
  copy.Free();
}

TEST(StoredNumbersTest, ReadsBackIntegersAndEmptyLists) {
  std::vector<int> const values = {
      0, 1, -1, 2, std::numeric_limits<int>::max(), std::numeric_limits<int>::min()};
  StoredNumbers stored = StoredNumbers::From(std::span<int const>(values));
  std::vector<int> read(stored.GetSize());
  stored.Read(read);
  EXPECT_EQ(read, values);
  stored.Free();

  StoredNumbers none = StoredNumbers::From(std::span<int const>());
  EXPECT_EQ(none.GetSize(), 0);
  // An empty list has no block, and both `Copy` and `Free` must cope with that.
  none.Copy().Free();
  none.Free();
}

TEST(StoredListTest, GrowsAndLosesItems) {
  StoredList<long> list;
  EXPECT_TRUE(list.GetAll().empty());
  for (int i = 0; i < 1000; ++i) list.Append(i);
  list.RemoveAt(999);
  list.RemoveAt(0);
  std::vector<int> expected(998);
  std::iota(expected.begin(), expected.end(), 1);
  EXPECT_TRUE(std::ranges::equal(list.GetAll(), expected));
  // Removes items near the start while it appends others.
  for (int i = 0; i < 5000; ++i) {
    list.Append(1000 + i);
    expected.push_back(1000 + i);
    // Only even steps remove, and they remove two items, so the length swings between 997 and 998
    // while the content moves on. At i = 0 both indexes are 0, and the second removal takes the
    // item that has just moved up.
    for (std::size_t const index : {i % 3, i % 7}) {
      if (i % 2 || index >= expected.size()) continue;
      list.RemoveAt(index);
      expected.erase(expected.begin() + index);
    }
    // Asks for ever more room, at i = 4000 for 997 + 1000 = 1997 items. The content must stay as
    // it is.
    if (i % 1000 == 0) list.Reserve(expected.size() + i / 4);
    ASSERT_TRUE(std::ranges::equal(list.GetAll(), expected)) << i;
  }
  list.Free();
}

}  // namespace
}  // namespace orvane_api
