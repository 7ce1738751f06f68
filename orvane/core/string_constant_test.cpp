/*
 * Checks the table of constants at chosen indexes, and the helpers that compare a constant with a
 * text.
 */
#include "orvane/core/string_constant.h"

#include <gtest/gtest.h>

#include "orvane/core/testing/print_text.h"

namespace orvane_api {
namespace {

TEST(StringConstantTest, TextsStandAtTheirIndexAndOutliveTheLibrary) {
  String const& format = StringConstant::Get(18);
  StringConstant::Terminate();
  EXPECT_EQ(format, "ORVANE");
  // A text missing from the table would shift these.
  EXPECT_EQ(StringConstant::Get(21), "http://www.orvane.example/Schemas/ORVANESchema:IdObject");
  EXPECT_EQ(StringConstant::Get(48), "/qZVDef/");
  EXPECT_EQ(StringConstant::Get(67), "");
  EXPECT_EQ(StringConstant::Get(93), "\\");
  EXPECT_EQ(StringConstant::Get(94), "");
}

TEST(StringConstantTest, ComparesWithTexts) {
  EXPECT_EQ(StringConstant::Find(15, "a#b"), 1);
  // `String::Find` finds an empty needle at 0, so the -1 for constant 67 comes from the helper's
  // own check.
  EXPECT_EQ(StringConstant::Find(67, "abc"), -1);
  EXPECT_TRUE(StringConstant::Equals(67, static_cast<char16_t const*>(nullptr)));
  EXPECT_TRUE(StringConstant::StartsWith(26, "#ORVANE(STREAM-doc)"));
  // Constant 67 is empty and begins any text, but the helper refuses an empty text before
  // comparing.
  EXPECT_TRUE(StringConstant::StartsWith(67, "a"));
  EXPECT_FALSE(StringConstant::StartsWith(67, ""));
  EXPECT_FALSE(StringConstant::EndsWith(51, "doc"));
  String text("a%23b%23");
  // "%23" becomes "#" twice.
  EXPECT_EQ(StringConstant::Replace(14, text, 15), 2);
  EXPECT_EQ(text, "a#b#");
}

}  // namespace
}  // namespace orvane_api
