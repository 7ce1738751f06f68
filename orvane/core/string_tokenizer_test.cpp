/*
 * Checks the tokens of several texts in order, and what the tokenizer returns after the last one.
 */
#include "orvane/core/string_tokenizer.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace orvane_api {
namespace {

TEST(StringTokenizerTest, SkipsRunsOfDelimiters) {
  struct {
    char16_t const* text;
    char16_t const* delimiters;
    std::vector<std::u16string> tokens;
  } const cases[] = {
      {u"a, b", u" ,", {u"a", u"b"}}, {u",one,", u",", {u"one"}}, {u"", u",", {}}, {u",,", u",", {}},
      {u"a,b", u"", {u"a,b"}},        {nullptr, nullptr, {}},
  };
  for (auto const& [text, delimiters, expected] : cases) {
    StringTokenizer tokenizer(text, delimiters);
    for (std::u16string const& token : expected) {
      // Asking must not advance the position, or the next line would miss a token.
      EXPECT_TRUE(tokenizer.HasMoreTokens());
      EXPECT_EQ(tokenizer.NextToken(), token);
    }
    EXPECT_FALSE(tokenizer.HasMoreTokens());
    EXPECT_EQ(tokenizer.NextToken(), nullptr);
    // Asked twice, since the end must be a lasting state.
    EXPECT_EQ(tokenizer.NextToken(), nullptr);
  }
}

}  // namespace
}  // namespace orvane_api
