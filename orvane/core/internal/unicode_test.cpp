/*
 * Tests the UTF-8 conversions in both directions, with the limits of each sequence length, pairs
 * in both forms and lone surrogates, and then with malformed input. The two helpers size their
 * buffers with the measuring functions, so each conversion also tests that the measured and the
 * written lengths agree.
 */
#include "orvane/core/internal/unicode.h"

#include <gtest/gtest.h>

namespace orvane_api {
namespace {

std::optional<std::u16string> Decode(std::string_view bytes) {
  std::optional<std::size_t> length = GetUtf16Length(bytes);
  if (!length) return std::nullopt;
  std::u16string text(*length, u'\0');
  // The end must match exactly, or the measured length was wrong.
  EXPECT_EQ(DecodeUtf8(bytes, text.data()), text.data() + text.size());
  return text;
}

std::string Encode(std::u16string_view text, SurrogatePairs pairs) {
  std::string bytes(GetUtf8Length(text, pairs), '\0');
  EXPECT_EQ(EncodeUtf8(text, pairs, bytes.data()), bytes.data() + bytes.size());
  return bytes;
}

TEST(UnicodeTest, EncodesBothFormsOfAPairAndReadsThemBack) {
  // Some literals are split before the letter b, which would otherwise be read as another digit of
  // the hex escape.
  struct {
    std::u16string_view text;
    std::string_view combined;
    std::string_view separate;
  } const cases[] = {
      {u"", "", ""},
      {u"more than a word of ASCII\x7F", "more than a word of ASCII\x7F", "more than a word of ASCII\x7F"},
      {u"\u0080\u07FF\u0800\uFFFF", "\xC2\x80\xDF\xBF\xE0\xA0\x80\xEF\xBF\xBF",
       "\xC2\x80\xDF\xBF\xE0\xA0\x80\xEF\xBF\xBF"},
      {u"a\U00010000b",
       "a\xF0\x90\x80\x80"
       "b",
       "a\xED\xA0\x80\xED\xB0\x80"
       "b"},
      {u"\U0010FFFF", "\xF4\x8F\xBF\xBF", "\xED\xAF\xBF\xED\xBF\xBF"},
      {u"\xD800", "\xED\xA0\x80", "\xED\xA0\x80"},
      {u"\xDC00\xD800", "\xED\xB0\x80\xED\xA0\x80", "\xED\xB0\x80\xED\xA0\x80"},
  };
  for (auto const& [text, combined, separate] : cases) {
    EXPECT_EQ(Encode(text, SurrogatePairs::kCombined), combined);
    EXPECT_EQ(Encode(text, SurrogatePairs::kSeparate), separate);
    // Both forms must decode to the same text, though their bytes differ.
    EXPECT_EQ(Decode(combined), text);
    EXPECT_EQ(Decode(separate), text);
  }
}

TEST(UnicodeTest, RefusesWhatIsNotUtf8) {
  // The eight letters in one case fill a whole word, so the bad sequence comes right after the
  // fast ASCII check.
  std::string_view const cases[] = {
      "\x80",              // no lead byte
      "\xC1\xBF",          // two bytes where one is enough
      "\xE0\x9F\xBF",      // three where two are enough
      "\xF0\x8F\xBF\xBF",  // four where three are enough
      "\xF4\x90\x80\x80",  // beyond the last character
      "\xF8\x88\x80\x80\x80",
      "\xC3",  // cut off
      "abcdefgh\xE2\x82",
      "\xE2\x82g",
      "\xF0\x9F\x98",
  };
  // The bytes aren't valid text, so a failure prints them escaped.
  for (std::string_view bytes : cases) EXPECT_FALSE(GetUtf16Length(bytes)) << testing::PrintToString(bytes);
}

}  // namespace
}  // namespace orvane_api
