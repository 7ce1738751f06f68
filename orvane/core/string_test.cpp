/*
 * Exercises strings through their public interface: ownership, conversion between 8-bit and 16-bit
 * texts, searching, cutting, formatting and XML. Much of it concerns state that a string keeps
 * about its text, namely the length and the 8-bit copy, which must stay right when callers write
 * through references or pointers they were given. Other tests pass a string's own text back to it,
 * or adopt a text that the string doesn't own. `CodeThrownBy` turns both kinds of thrown faults
 * into a number that can be compared.
 */
#include "orvane/core/string.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "orvane/core/allocator.h"
#include "orvane/core/array.h"
#include "orvane/core/exception.h"
#include "orvane/core/result.h"
#include "orvane/core/testing/print_text.h"

namespace orvane_api {
namespace {

/// A string that held a text and was emptied.
String Emptied() {
  // Not the same as `String()`: the empty text is found in this one at 0, but in one that never
  // held a text it isn't found.
  String text("x");
  text.Empty();
  return text;
}

// Returns 0 if nothing was thrown. `Set` throws a bare `int`, while `Substring` and `[]` throw an
// `Exception`, so both are caught.
template <class Call>
int CodeThrownBy(Call call) {
  try {
    call();
  } catch (Exception const& exception) {
    return exception.GetCode();
  } catch (int code) {
    return code;
  }
  return 0;
}

TEST(StringTest, CopiesAreTheirOwnAndMovesLeaveNothing) {
  String first("abc");
  String copy(first);
  // If the two shared a block, this write would show in `first` too.
  copy[0] = u'x';
  EXPECT_EQ(first, "abc");
  String moved(std::move(first));
  EXPECT_TRUE(first.IsEmpty());
  first = std::move(moved);
  EXPECT_EQ(first, "abc");
  String& itself = first;
  first = itself;
  EXPECT_EQ(first, "abc");
  // The move assignment first takes the record into a temporary, which leaves this string null,
  // and then swaps it back.
  first = std::move(itself);
  EXPECT_EQ(first, "abc");
}

TEST(StringTest, AdoptedTextIsSharedUntilTheFirstChange) {
  char16_t text[] = u"abc";
  // All the changes below use the same array, so one that wrote to it would also spoil the cases
  // after it.
  auto expectUntouched = [&text](auto change, char16_t const* expected) {
    String adopted(text, -1);
    // The same address shows that nothing was copied.
    EXPECT_EQ(static_cast<char16_t const*>(adopted), text);
    change(adopted);
    EXPECT_EQ(adopted, expected);
    EXPECT_EQ(String(text), "abc");
  };
  expectUntouched([](String& adopted) { adopted += "def"; }, u"abcdef");
  expectUntouched([](String& adopted) { adopted[1] = u'x'; }, u"axc");
  expectUntouched([](String& adopted) { adopted.Empty(); }, u"");
  expectUntouched([](String& adopted) { adopted.Replace(u'a', u'x'); }, u"xbc");
  // The caller frees what `Detach` returns, which can't be done with a local array, so the string
  // has to hand out a copy.
  expectUntouched([](String& adopted) { Allocator::deallocate(adopted.Detach(nullptr)); }, u"");
}

TEST(StringTest, SetReportsFaultsByThrowingOnlyWhenThereIsNoTextToKeep) {
  struct {
    void const* data;
    int length;
    int encoding;
    int thrown;
  } const cases[] = {
      {"abc", -1, String::kLocalCodePage, 16},
      {"abc", -1, String::kUtf8, 16},
      {"abc", 3, 7, 19},
      {"\x80", 1, String::kUtf8, 528},
  };
  // Each fault meets a string without a text, which throws, and one holding "x", which returns 0
  // and keeps its text.
  for (auto const& fault : cases) {
    EXPECT_EQ(CodeThrownBy([&] { String().Set(fault.data, fault.length, fault.encoding); }), fault.thrown);
    String text("x");
    EXPECT_EQ(text.Set(fault.data, fault.length, fault.encoding), 0);
    EXPECT_EQ(text, "x");
  }
  EXPECT_EQ(CodeThrownBy([] { String("\x80", 1, String::kUtf8); }), 528);

  // A text can only be adopted where there is none yet.
  char16_t const abc[] = u"abc";
  String text;
  EXPECT_EQ(text.Set(abc, -1), 1);
  EXPECT_EQ(static_cast<char16_t const*>(text), abc);
  // The string now holds a text, so the length -1 is refused.
  EXPECT_EQ(text.Set(abc, -1), 0);
  // Unlike `Set`, this constructor doesn't adopt the text: the string stays empty, and nothing is
  // thrown.
  EXPECT_TRUE(String(abc, -1, String::kUtf16).IsEmpty());
}

TEST(StringTest, EightBitTextIsWidenedWhenItIsNotUtf8) {
  EXPECT_EQ(String("\xC3\xA9"), u"\u00E9");
  // 0xE9 would open a sequence of three bytes in UTF-8, but "z" can't continue it, so each byte
  // becomes one unit.
  EXPECT_EQ(String("a\xE9z"), u"a\u00E9z");
  String text("a");
  text += "\xE9";
  EXPECT_EQ(text, u"a\u00E9");
}

TEST(StringTest, EightBitCopyHoldsSurrogatesSeparately) {
  String text;
  text.SetUTF8("\xF0\x9F\x98\x80");
  EXPECT_EQ(text, u"\U0001F600");
  // U+1F600 is the pair D83D DE00. Each half takes three bytes here, where real UTF-8 has four for
  // the whole character.
  EXPECT_STREQ(text, "\xED\xA0\xBD\xED\xB8\x80");
  // The string must accept its own 8-bit form. Treated as invalid, the six bytes would become six
  // units instead of two.
  EXPECT_EQ(String(static_cast<char const*>(text)), text);
  EXPECT_EQ(static_cast<char const*>(Emptied()), nullptr);
}

TEST(StringTest, AcceptsItsOwnTextAsSource) {
  String text("abc");
  text += text;
  EXPECT_EQ(text, "abcabc");
  // The source lies in the string's 8-bit copy, so it must be read before that copy is discarded.
  text = static_cast<char const*>(text) + 1;
  EXPECT_EQ(text, "bcabc");
  // Source and target overlap here, shifted by one unit.
  text = static_cast<char16_t const*>(text) + 1;
  EXPECT_EQ(text, "cabc");
  EXPECT_EQ(text.Replace(text, text + "d"), 1);
  EXPECT_EQ(text, "cabcd");
  text.GetUTF8XMLString(text);
  EXPECT_EQ(text, "cabcd");
}

TEST(StringTest, NoticesWhatCallersWriteIntoTheText) {
  String text("abcdef");
  EXPECT_STREQ(text, "abcdef");
  char16_t& kept = text[4];
  EXPECT_STREQ(text, "abcdef");
  // Written after the 8-bit copy was read again, so the string can't rely on that copy once it has
  // given out a reference.
  kept = u'x';
  EXPECT_STREQ(text, "abcdxf");
  text.GetData()[0] = u'y';
  EXPECT_STREQ(text, "ybcdxf");
  text[2] = 0;
  EXPECT_EQ(text.GetLength(), 2);
  EXPECT_STREQ(text, "yb");
  // The added text goes where the 0 stands, at index 2, and not behind the former six units.
  text += "!";
  EXPECT_EQ(text, "yb!");
  text = String(u'x', 200);
  // The ends descend because each 0 stays in the text: a later one behind it wouldn't change the
  // length.
  for (int end : {199, 150, 64, 63, 1}) {
    text[end] = 0;
    EXPECT_EQ(text.GetLength(), end);
    EXPECT_STREQ(text, std::string(end, 'x').c_str());
  }
  text = "1234";
  char16_t* const units = text.GetData();
  units[3] = 0;
  EXPECT_EQ(text.GetLength(), 3);
  text = "56";
  // The pointer dates from before the assignment, but stays valid because nothing was appended.
  // The length must therefore still be counted: 1, not the 2 of "56".
  units[1] = 0;
  EXPECT_EQ(text.GetLength(), 1);
  text += "7";
  EXPECT_EQ(text, "57");
}

TEST(StringTest, KnowsItsLengthWhereverUnitsWereWritten) {
  String text("abcdef");
  text[4] = 0;
  text[5] = u'x';  // behind the end
  EXPECT_EQ(text, "abcd");
  // Overwriting the 0 joins the text again with the "x" behind it, so units after an end must not
  // be lost.
  text[4] = u'e';
  EXPECT_EQ(text, "abcdex");
  // The address of the first unit opens the whole text, so the 0 written at index 3 must be
  // noticed although `[]` was called with 0.
  char16_t* units = &text[0];
  units[3] = 0;
  EXPECT_EQ(text, "abc");
  text[1] = u'y';
  text += "!";
  EXPECT_EQ(text, "ayc!");
  text[3] = 0;
  EXPECT_EQ(String(text), "ayc");
  EXPECT_EQ(std::move(text), "ayc");
}

TEST(StringTest, NoticesWhatCallersWriteIntoAnAdoptedText) {
  char16_t text[] = u"abc\u00E9";
  String const adopted(text, -1);
  EXPECT_EQ(adopted.GetLength(), 4);
  EXPECT_STREQ(adopted, "abc\xC3\xA9");
  // The owner of the array writes without calling the string, so neither the length nor the 8-bit
  // copy of an adopted text can be taken as settled.
  text[0] = u'x';
  EXPECT_STREQ(adopted, "xbc\xC3\xA9");
  adopted.GetData()[3] = 0;
  EXPECT_EQ(adopted.GetLength(), 3);
  EXPECT_STREQ(adopted, "xbc");
}

TEST(StringTest, ManyThreadsReadOneString) {
  String written("text");
  EXPECT_STREQ(written, "text");
  // Makes the 8-bit copy stale and the length unknown, so the threads meet both while reading.
  // `untouched` has no 8-bit copy yet, and the threads may all try to make it at once.
  written.GetData()[0] = u'n';
  String const untouched("next");
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&] {
      for (int round = 0; round < 1000; ++round) {
        ASSERT_STREQ(written, "next");
        ASSERT_STREQ(untouched, "next");
        ASSERT_EQ(written.GetLength(), 4);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
}

TEST(StringTest, FindsTextsInsideTexts) {
  struct {
    char const* text;
    char const* needle;
    int first;
    int last;
    int starts;
    int ends;
  } const cases[] = {
      {"aaa", "aa", 0, 1, 1, 1},     {"abcab", "ab", 0, 3, 1, 1}, {"abc", "bc", 1, 1, 0, 1},
      {"abc", "abcd", -1, -1, 0, 0}, {"abc", "", 0, 3, 1, 1},     {"", "a", -1, -1, 0, 0},
      {"", "", -1, -1, 1, 1},
  };
  // Matches may overlap: "aa" is last found in "aaa" at 1. An empty needle is last found at the
  // text's length, 3 for "abc".
  for (auto const& [text, needle, first, last, starts, ends] : cases) {
    SCOPED_TRACE(std::string(text) + " / " + needle);
    EXPECT_EQ(String(text).Find(needle), first);
    EXPECT_EQ(String(text).FindLast(needle), last);
    EXPECT_EQ(String(text).StartsWith(String(needle)), starts);
    EXPECT_EQ(String(text).EndsWith(String(needle)), ends);
  }
  EXPECT_EQ(Emptied().Find(""), 0);
}

TEST(StringTest, ComparesByUnit) {
  EXPECT_EQ(String("a").Compare(String()), 1);
  EXPECT_EQ(String().Compare(String("abc")), -3);
  EXPECT_EQ(String("abd").Compare(String("abb")), 2);
  // The shorter text counts as having a 0 behind its end, so the result is 0 - 'c'.
  EXPECT_EQ(String("ab").Compare(String("abc")), -'c');
  EXPECT_EQ(String("abc").Compare("abc"), 0);
  EXPECT_EQ(String("ab").Compare("abc"), -1);
  EXPECT_EQ(String("abc").Compare("ab"), 1);
  EXPECT_EQ(String(u"\u00E9").Compare("\xE9"), -1);

  EXPECT_EQ(String(), Emptied());
  EXPECT_EQ("", String());
  EXPECT_NE(String(u"\u00E9"), "\xE9");
  // 0xFFE9 is what the byte 0xE9 becomes if a signed `char` is widened with its sign.
  EXPECT_NE(String(u"\uFFE9"), "\xE9");
  EXPECT_NE(String("ab"), "abc");
  EXPECT_LT(String(), String("a"));
  // Units compare as unsigned numbers; as a signed one, 0xFFFF would be -1 and come first.
  EXPECT_LT(String(u"a\u0100"), String(u"a\uFFFF"));
  EXPECT_FALSE(String() < Emptied());
}

TEST(StringTest, CutsTextsWithinTheirBounds) {
  String const text("abc");
  EXPECT_EQ(text.Substring(3), "");
  EXPECT_EQ(text.Substring(1), "bc");
  EXPECT_EQ(text.Substring(1, 2), "bc");
  EXPECT_EQ(text.Substring(1, 0), "");
  // With 2 and `INT_MAX`, the sum of start and count overflows an `int`. A start of 4 is out of
  // range even for no units, while 3, the length, is allowed above.
  for (auto [start, count] : {std::pair(2, 2), {-1, 1}, {1, -1}, {2, INT_MAX}, {4, 0}}) {
    EXPECT_EQ(CodeThrownBy([&, start = start, count = count] { text.Substring(start, count); }), 16);
  }
  EXPECT_EQ(CodeThrownBy([&] { text.Substring(4); }), 16);
  EXPECT_EQ(CodeThrownBy([&] { text.Substring(-1); }), 16);
  EXPECT_EQ(CodeThrownBy([] { String()[0] = u'a'; }), 16);

  EXPECT_EQ(String(" \t a b \r\n").Trim(), "a b");
  EXPECT_EQ(String("\n\n").Trim(), "");
}

TEST(StringTest, ReplacesFromLeftToRightWithoutOverlap) {
  struct {
    char const* text;
    char const* from;
    char const* to;
    int count;
    char const* result;
  } const cases[] = {
      {"aaaa", "aa", "a", 2, "aa"}, {"aaa", "aa", "b", 1, "ba"}, {"a/b/c", "/", "//", 2, "a//b//c"},
      {"abc", "", "x", 0, "abc"},   {"abc", "x", "y", 0, "abc"}, {"", "a", "b", 0, ""},
      {"abc", "abc", "", 1, ""},
  };
  for (auto const& [text, from, to, count, result] : cases) {
    String changed(text);
    EXPECT_EQ(changed.Replace(from, to), count);
    EXPECT_EQ(changed, result);
  }
  String units("a-b-c");
  EXPECT_EQ(units.Replace(u'-', u'+'), 2);
  EXPECT_EQ(units, "a+b+c");
}

TEST(StringTest, SplitsAtSeparators) {
  Array<String> tokens;
  String(",a,,b,").Split(",", tokens);
  // Separators are single units, not a sequence: this text is cut at the space and at the
  // semicolon.
  String("c d;e").Split("; ", tokens);
  String("f,g").Split("", tokens);
  char const* const expected[] = {"a", "b", "c", "d", "e", "f,g"};
  ASSERT_EQ(tokens.GetSize(), 6);
  for (int i = 0; i < 6; ++i) EXPECT_EQ(tokens[i], expected[i]);
  // The calls above added to `tokens`, two, three and one; an empty text clears them instead.
  String().Split(",", tokens);
  EXPECT_EQ(tokens.GetSize(), 0);

  EXPECT_EQ(String("a/b/c").GetLastToken("/"), "c");
  EXPECT_EQ(String("abc").GetLastToken("/"), "abc");
  EXPECT_EQ(String("a/").GetLastToken("/"), "");
  EXPECT_EQ(String("a/b").GetLastToken(""), "a/b");
}

TEST(StringTest, FormatsTextsOfAnyLength) {
  std::string const filler(600, 'x');
  EXPECT_EQ(String::Format("%s", ""), "");
  // The result has 602 units.
  EXPECT_EQ(String::Format("%s-%d", filler.c_str(), 7), (filler + "-7").c_str());
}

TEST(StringTest, EscapesMarkup) {
  char16_t const text[] = u"a<b>&\"\n\u00E9";
  EXPECT_EQ(String(text).GetUTF8XMLString(), u"a&lt;b>&amp;&quot;\n\u00E9");

  Array<char> bytes;
  String::ToUTF8(text, 0, String::kEscapeMarkup | String::kEscapeGreater | String::kEscapeLineBreaks, &bytes);
  EXPECT_STREQ(bytes.GetData(), "a&lt;b&gt;&amp;&quot;&#xA;\xC3\xA9");
  // 1 + 4 + 1 + 4 + 5 + 6 + 5 + 2 bytes make 28, and the closing 0 is counted too.
  EXPECT_EQ(bytes.GetSize(), 29);
  // Without `kEscapeMarkup` the other flag has no effect, and the length 3 stops before the ">".
  char* block = String::ToUTF8(text, 3, String::kEscapeGreater);
  EXPECT_STREQ(block, "a<b");
  Allocator::deallocate(block);
}

TEST(StringTest, ChecksTextsForXml) {
  EXPECT_TRUE(ValidateXMLText(nullptr).Ok());
  EXPECT_TRUE(ValidateXMLText(u"\t\n\r a\uFFFF").Ok());
  // The view's length of 3 takes in the 0, which would end the text in the pointer form.
  EXPECT_TRUE(ValidateXMLText(std::u16string_view(u"a\0b", 3)).HasError());
  Result result = ValidateXMLText(u"ab\x1F");
  EXPECT_EQ(result.GetCode(), 520);
  EXPECT_EQ(result.GetMessage(), "Invalid Unicode character: ( 0x1f ) index: ( 2 )");
}

TEST(StringTest, RawTextsNeedNoString) {
  // Typed, because a bare `nullptr` would fit several overloads equally well.
  char16_t const* const none = nullptr;
  EXPECT_EQ(String::Compare(none, u"abc"), -3);
  EXPECT_EQ(String::Compare(u"ab", "aa"), 1);
  EXPECT_TRUE(Equal(none, u""));
  EXPECT_TRUE(Equal(none, ""));
  EXPECT_FALSE(Equal(u"a", ""));
  EXPECT_EQ(String::Find(u"abcabc", "ca"), 2);
  EXPECT_EQ(String::Find(u"abc", ""), 0);
  // An empty needle is found at 0 in a text, but not in a null one.
  EXPECT_EQ(String::Find(none, ""), -1);
  EXPECT_EQ(String::FindLast(u"abca", u'a'), 3);
  EXPECT_FALSE(String::StartsWith(u"abcd", u"abxy"));
  EXPECT_TRUE(String::StartsWith(u"abcd", "ab"));
  EXPECT_FALSE(String::StartsWith(u"ab", "abc"));
  EXPECT_TRUE(String::EndsWith(u"abcd", "cd"));
  EXPECT_FALSE(String::EndsWith(u"cd", "bcd"));
}

TEST(StringTest, HandsOutTextsThatTheCallerFrees) {
  char16_t* buffer = nullptr;
  String::CopyText(u"long text", buffer);
  char16_t* first = buffer;
  // The shorter text fits into the block of "long text", so the address stays the same.
  EXPECT_EQ(String::CopyText(u"text", buffer), first);
  EXPECT_EQ(String(buffer), "text");
  // This text is longer than the one in the buffer and gets a new block, so `first` must not be
  // used from here on.
  String::CopyText(u"longer", buffer);
  EXPECT_EQ(String(buffer), "longer");
  EXPECT_EQ(String::CopyText(u"", buffer), nullptr);
  EXPECT_EQ(buffer, nullptr);

  String text("detached");
  // `Detach` frees the copy of "previous", which leaves only `detached` to free.
  char16_t* detached = text.Detach(String::CopyText(String("previous")));
  EXPECT_EQ(String(detached), "detached");
  EXPECT_TRUE(text.IsEmpty());
  Allocator::deallocate(detached);
}

}  // namespace
}  // namespace orvane_api
