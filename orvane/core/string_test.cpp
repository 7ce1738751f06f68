#include "orvane/core/string.h"

#include <gtest/gtest.h>

#include "orvane/core/exception.h"

namespace orvane_api {
namespace {

TEST(StringTest, AdoptedTextIsSharedUntilTheFirstChange) {
  char16_t text[] = u"abc";
  String adopted(text, -1);
  EXPECT_EQ(adopted.GetData(), text);
  adopted += u"def";
  EXPECT_TRUE(adopted == u"abcdef");
  EXPECT_TRUE(String(text) == "abc");
}

TEST(StringTest, CharactersBeyondTheBasicPlaneKeepTheirUnits) {
  String text;
  EXPECT_EQ(text.SetUTF8("\xF0\x9F\x98\x80"), 1);
  EXPECT_TRUE(text == u"\xD83D\xDE00");
  EXPECT_STREQ(text, "\xED\xA0\xBD\xED\xB8\x80");
  EXPECT_TRUE(String(static_cast<char const*>(text)) == text);
}

}  // namespace
}  // namespace orvane_api
