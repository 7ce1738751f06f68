/*
 * Pins down how a result weighs severity against code, joins the messages of its errors by line,
 * and holds errors of its own that survive changes to the result they came from.
 */
#include "orvane/core/result.h"

#include <gtest/gtest.h>

#include "orvane/core/testing/print_text.h"

namespace orvane_api {
namespace {

TEST(ResultTest, SeverityDecidesOverFailure) {
  // The code stays at 515 throughout, yet severities 1 and 2 count as Ok, while 0 and 3 to 6 are
  // errors.
  for (int severity = 0; severity <= 6; ++severity) {
    Result result(515, ErrorSeverity(severity), "text");
    bool isMild = severity == 1 || severity == 2;
    EXPECT_EQ(result.Ok(), isMild);
    EXPECT_EQ(result.HasError(), !isMild);
    EXPECT_EQ(result.GetCode(), 515);
  }
  EXPECT_EQ(Error().GetCode(), 1);
  EXPECT_EQ(Error().GetSeverity(), 3);
}

TEST(ResultTest, CodeZeroIsNoError) {
  Result result(0, "text");
  result.AddError(0, "x");
  EXPECT_TRUE(result.Ok());
  EXPECT_EQ(result.GetCode(), 0);
  EXPECT_EQ(result.GetMessage(), "");
  EXPECT_EQ(result.NumberOfErrors(), 0);
}

TEST(ResultTest, JoinsMessagesByLine) {
  Result result(4, "a");
  EXPECT_EQ(result.GetMessage(), "a");
  result.AddError(4, "");
  // Two errors give code 7, although each of them has code 4.
  EXPECT_EQ(result.GetCode(), 7);
  EXPECT_EQ(result.GetMessage(), "a\n");
  result.GetError(1)->AddMessage("b");
  String const& joined = result.GetMessage();
  char16_t const* text = joined;
  EXPECT_EQ(joined, "a\nb");
  // A second call must return the same buffer, since a rebuilt text would leave earlier readers
  // with a dangling pointer.
  EXPECT_EQ(static_cast<char16_t const*>(result.GetMessage()), text) << "others may be reading it";
  EXPECT_EQ(result.GetError(-1), nullptr);
  EXPECT_EQ(result.GetError(2), nullptr);
}

TEST(ResultTest, OwnsItsErrors) {
  Result two(1, "a");
  two.AddError(2, "b");
  Result merged(two);
  merged.Merge(two);
  // Merging two errors into two gives four, and merging the result into itself adds none.
  merged.Merge(merged);
  two = Result();
  EXPECT_EQ(merged.GetMessage(), "a\nb\na\nb");

  Result& itself = merged;
  merged = itself;
  EXPECT_EQ(merged.NumberOfErrors(), 4);
  Result moved(std::move(merged));
  EXPECT_EQ(moved.NumberOfErrors(), 4);
  EXPECT_TRUE(merged.Ok());
}

}  // namespace
}  // namespace orvane_api
