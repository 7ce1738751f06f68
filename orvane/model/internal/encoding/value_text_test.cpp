/*
 * Checks how numbers, logicals and transforms are written as text and read back. Writing is held
 * against printf's digits, both for chosen values and for many random ones. Reading is tried with
 * odd separators, missing numbers and values out of range, because the parser forgives most of
 * them. The transform cases go from text to matrix and back to the same text.
 */
#include "orvane/model/internal/encoding/value_text.h"

#include <gmock/gmock.h>

#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <random>

#include "orvane/model/internal/encoding/transform_text.h"

namespace orvane_api {
namespace {

using ::testing::ElementsAre;
using ::testing::Pointwise;

std::string ToText(double value) {
  TextBuffer text;
  AppendNumber(value, text);
  return std::string(text);
}

TEST(ValueTextTest, WritesNumbersAsDocumentsHoldThem) {
  EXPECT_EQ(ToText(0), "0");
  // Equal to the integer 0, so only the check of the sign bit keeps it off the integer path, which
  // would drop the minus.
  EXPECT_EQ(ToText(-0.0), "-0");
  EXPECT_EQ(ToText(3), "3");
  EXPECT_EQ(ToText(0.1), "0.1");
  EXPECT_EQ(ToText(1.0 / 3), "0.3333333333333333");
  EXPECT_EQ(ToText(100000), "100000");
  EXPECT_EQ(ToText(1e15), "1000000000000000");
  // Sixteen digits can't hold the seventeen of this number, so the form with an exponent begins
  // here.
  EXPECT_EQ(ToText(1e16), "1e+16");
  EXPECT_EQ(ToText(0.0001), "0.0001");
  EXPECT_EQ(ToText(0.00001), "1e-05");
  EXPECT_EQ(ToText(-1.5e-7), "-1.5e-07");
}

TEST(ValueTextTest, WritesSixteenDigitsOrAsManyAsReadBackTheSame) {
  // The shortest text would be 9.2, but the sixteen digits already read back the same and are
  // kept.
  EXPECT_EQ(ToText(9.2), "9.199999999999999");
  // Sixteen digits would give 0.3, which is another double, so a 17th is needed.
  EXPECT_EQ(ToText(0.1 + 0.2), "0.30000000000000004");
  EXPECT_EQ(ToText(1e-11), "9.999999999999999e-12");
  // Lies just below 5e-4, where the shortest digits may differ from the sixteen, even though the
  // first digit is below 5.
  EXPECT_EQ(ToText(0.00049333549766042), "0.0004933354976604201");
  std::mt19937_64 random(1);
  std::uniform_real_distribution<double> usual(-100, 100);
  for (int i = 0; i < 20000; ++i) {
    // Odd steps give everyday sizes, even ones random bits and so exponents of the whole range.
    // The fixed seed makes each run the same.
    double const value = i % 2 ? usual(random) : std::bit_cast<double>(random());
    if (std::isnan(value)) continue;
    char expected[32];
    std::snprintf(expected, sizeof(expected), "%.16g", value);
    if (std::strtod(expected, nullptr) != value) std::snprintf(expected, sizeof(expected), "%.17g", value);
    EXPECT_EQ(ToText(value), expected);
  }
}

template <class Number>
std::vector<Number> ParseList(std::u16string_view text, bool expected = true) {
  NumberList<Number> values;
  EXPECT_EQ(ParseNumberList(text, values), expected);
  return {values.begin(), values.end()};
}

TEST(ValueTextTest, ReadsListsOfDoublesWithOneCharacterBetween) {
  EXPECT_THAT(ParseList<double>(u"1 2.5 -3e2"), ElementsAre(1, 2.5, -300));
  EXPECT_THAT(ParseList<double>(u"1, 2, +3 "), ElementsAre(1, 2, 3));
  // One comma is skipped as the separator; the second is no number and ends the list.
  EXPECT_THAT(ParseList<double>(u"1,,2"), ElementsAre(1));
  EXPECT_THAT(ParseList<double>(u"\n 1\t\n2"), ElementsAre(1, 2));
  // The thin space is beyond ASCII, becomes a "?" and is skipped like a comma. The literal is
  // split because the 2 would otherwise belong to the escape.
  EXPECT_THAT(ParseList<double>(u"1\x2009"
                                u"2"),
              ElementsAre(1, 2));
  EXPECT_THAT(ParseList<double>(u""), ElementsAre());
  EXPECT_THAT(ParseList<double>(u"1e999 -1e999 1e-999"), ElementsAre(HUGE_VAL, -HUGE_VAL, 0));
  // These 4000 units exceed the reader's buffer of 256 bytes, so it has to use its long one.
  std::u16string many;
  for (int i = 0; i < 1000; ++i) many += u"0.5 ";
  EXPECT_THAT(ParseList<double>(many), Pointwise(testing::Eq(), std::vector<double>(1000, 0.5)));
}

TEST(ValueTextTest, ReadsListsOfIntegersBetweenWhiteSpace) {
  EXPECT_THAT(ParseList<int>(u"1\t2\n3"), ElementsAre(1, 2, 3));
  // Without white space this is a single token, whose number ends at the comma.
  EXPECT_THAT(ParseList<int>(u"1,2"), ElementsAre(1));
  EXPECT_THAT(ParseList<int>(u"12px x"), ElementsAre(12, 0));
  ParseList<int>(u"1 99999999999", false);
}

TEST(ValueTextTest, FillsPlacesWithoutNumber) {
  double reals[3] = {7, 7, 7};
  EXPECT_TRUE(ParseNumbers(u"1 2", reals));
  EXPECT_THAT(reals, ElementsAre(1, 2, 0));
  int integers[2] = {7, 7};
  // Reads 12 and skips the "a" as a separator; "bc" then gives 0 for the second place.
  EXPECT_TRUE(ParseNumbers(u"12abc", integers));
  EXPECT_THAT(integers, ElementsAre(12, 0));
  EXPECT_FALSE(ParseNumbers(u"-99999999999", integers));
}

TEST(ValueTextTest, AnyWordButFalseAndZeroIsTrue) {
  int values[6] = {5, 5, 5, 5, 5, 5};
  EXPECT_EQ(ParseLogicals(u"true,false 0 1,00", values), 5u);
  // "00" is not the word "0" and so counts as true. The sixth place has no word and keeps its 5.
  EXPECT_THAT(values, ElementsAre(1, 0, 0, 1, 1, 5));
}

struct TransformCase {
  char16_t const* type;
  char16_t const* text;
  std::vector<double> values;
};

// `values` is the whole matrix, so the cases also show which places the identity fills. A scale of
// 49 must be written as 49 again, although 1 / (1 / 49.0) is slightly more.
TEST(TransformTextTest, EachTypeReadsAndWritesItsOwnNumbers) {
  TransformCase const cases[] = {
      {u"",
       u"1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16",
       {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}},
      {u"rotate", u"0 1 0 -1 0 0 0 0 1", {0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}},
      {u"translate", u"1 2 3", {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 1, 2, 3, 1}},
      {u"scale", u"2", {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0.5}},
      {u"scale", u"49", {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1 / 49.0}},
  };
  for (TransformCase const& each : cases) {
    TransformForm const& form = *FindTransformForm(each.type);
    double values[kTransformSize];
    ASSERT_TRUE(ParseTransform(each.text, form, values));
    EXPECT_THAT(values, testing::ElementsAreArray(each.values));
    EXPECT_TRUE(CanExpress(form, values));
    TextBuffer text;
    AppendTransform(values, form, text);
    EXPECT_EQ(std::u16string(text.begin(), text.end()), each.text);
  }
}

TEST(TransformTextTest, KnowsWhatATypeCannotExpress) {
  double values[kTransformSize];
  EXPECT_FALSE(ParseTransform(u"0", *FindTransformForm(u"scale"), values));
  ParseTransform(u"0 1 0 -1 0 0 0 0 1", *FindTransformForm(u"rotate"), values);
  // The rotation puts a 1 at place 1, where a translation leaves the identity's 0.
  EXPECT_FALSE(CanExpress(*FindTransformForm(u"translate"), values));
  EXPECT_EQ(FindTransformForm(u"shear"), nullptr);
}

}  // namespace
}  // namespace orvane_api
