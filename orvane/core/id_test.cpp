/*
 * The tests take ids through texts and numbers, hashing, sorting, a source object and a record.
 * They need no real object: a source is just an address that the id passes on, and a replaced
 * `objectServices.getId` answers for it. That variable is global, so the test that changes it puts
 * the former functions back at its end.
 */
#include "orvane/core/id.h"

#include <gtest/gtest.h>

#include "orvane/core/exception.h"
#include "orvane/core/internal/object_services.h"
#include "orvane/core/memory_stream.h"

namespace orvane_api {
namespace {

String TextOf(Id id) {
  String text;
  id.GetString(text);
  return text;
}

TEST(Id, TakesUsualTextsAsNumbersAndGivesEveryTextBack) {
  struct {
    char16_t const* text;
    unsigned int parsed;  // 0 if the id stays a text
    unsigned int number;  // 0 if the id has none
  } const cases[] = {
      {u"id1", 1, 1},          {u"id42", 42, 42}, {u"id999999999", 999999999, 999999999},
      {u"id0", 0, 0},          {u"id01", 0, 1},   {u"id007", 0, 7},
      {u"id4294967303", 0, 7}, {u"id", 0, 0},     {u"ID5", 0, 0},
      {u"id1a", 0, 0},         {u"xid1", 0, 0},   {u"", 0, 0},
  };
  for (auto const& [text, parsed, expected] : cases) {
    SCOPED_TRACE(testing::PrintToString(std::u16string(text)));
    Id const id(text);
    unsigned int number = 0;
    EXPECT_EQ(ParseNumericId(std::u16string_view(text)), parsed);
    // For a text that stays a text, `Id(parsed)` is `Id(0)`, which is still of the number kind.
    // The two differ even if the text is empty.
    EXPECT_EQ(id == Id(parsed), parsed != 0);
    // "id0" is the one case whose number really is 0, which `expected` can't tell from a failure.
    EXPECT_EQ(id.GetNumber(number), expected != 0 || Equal(text, u"id0"));
    EXPECT_EQ(number, expected);
    EXPECT_EQ(TextOf(id), text);
  }
  EXPECT_EQ(ParseNumericId(std::string_view("id42")), 42u);
  EXPECT_EQ(TextOf(Id(4294967295u)), "id4294967295");
}

TEST(Id, Hashes) {
  // 7 + 155420 = 155427, and the remainder by 10 is 7.
  EXPECT_EQ(Id(7).Hash(10), 7);
  EXPECT_EQ(Id(u"ab").Hash(997), 3784 % 997);
  // Long enough for the hash to reach the bits beyond the 24th, which are added to the lowest ones.
  EXPECT_EQ(Id(u"assembly").Hash(99991), 96256);
  EXPECT_EQ(Id(7).Hash(0), -1);
  EXPECT_EQ(Id().Hash(10), -1);
}

TEST(Id, Orders) {
  Id unset;
  unset.SetUnset();
  EXPECT_EQ(unset, Id());
  Id const ascending[] = {unset, Id(u"abc"), Id(2), Id(3), Id(10), Id(u"id2x"), Id(u"x")};
  for (Id const& a : ascending) {
    // The place in the array is the expected order. Each pair is tried both ways round, and each
    // id also against itself, where `<` must be false.
    for (Id const& b : ascending) EXPECT_EQ(a < b, &a < &b) << &a - ascending << " < " << &b - ascending;
  }
}

TEST(Id, SettingForgetsMarks) {
  Id id;
  id.SetGenerated(1);
  EXPECT_TRUE(id.IsGenerated());
  id.Set(5);
  EXPECT_FALSE(id.IsGenerated());
  id.SetUnset();
  EXPECT_TRUE(id.IsUnset());
  EXPECT_TRUE(id.IsEmpty());
  id.Set(u"name");
  EXPECT_FALSE(id.IsUnset());
  EXPECT_FALSE(id.IsEmpty());
}

TEST(Id, FollowsItsSourceObject) {
  // `getId` is a plain function pointer, so the lambda can't capture anything and needs a static
  // variable.
  static Id objectId;
  objectId = Id(8);
  ObjectServices const before = objectServices;
  objectServices.getId = [](Object*, Id& id) {
    id = objectId;
    return true;
  };
  Id reference;
  reference.SetSource(reinterpret_cast<Object*>(&objectId));
  EXPECT_FALSE(reference.IsEmpty());

  unsigned int number = 0;
  EXPECT_TRUE(reference.GetNumber(number));
  EXPECT_EQ(number, 8u);
  EXPECT_EQ(reference.Hash(1000), Id(8).Hash(1000));

  String text;
  reference.GetString(text);
  EXPECT_EQ(text, "id8");
  // `==` doesn't ask the source, so this holds only because `GetString` has stored the value in
  // `reference`.
  EXPECT_EQ(reference, Id(8));
  objectId = Id(u"renamed");
  reference.GetString(text);
  EXPECT_EQ(text, "renamed");

  objectServices.getId = [](Object*, Id&) { return false; };
  EXPECT_EQ(TextOf(reference), "renamed") << "the last one known";
  objectServices = before;
}

TEST(Id, ComesBackFromItsRecord) {
  Id unset, generated(7), following(u"a text");
  unset.SetUnset();
  generated.SetGenerated(1);
  following.SetSource(reinterpret_cast<Object*>(&unset));
  for (Id const& id : {Id(), unset, generated, following}) {
    MemoryStream stream;
    id.Serialise(&stream);
    stream.Seek(0);
    // It starts with another value, which mustn't show through in what is read.
    Id read(3);
    read.Deserialise(&stream);
    EXPECT_EQ(read, id);
    // `==` takes empty and unset ids for equal, so this has to tell them apart.
    EXPECT_EQ(read.IsUnset(), id.IsUnset());
    EXPECT_EQ(read.IsGenerated(), id.IsGenerated());
    EXPECT_EQ(read.GetSource(), id.GetSource());
    EXPECT_THROW(read.Deserialise(&stream), Exception) << "the record has ended";
  }
}

}  // namespace
}  // namespace orvane_api
