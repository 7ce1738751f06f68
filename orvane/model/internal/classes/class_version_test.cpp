/*
 * Checks the order of versions by comparing every pair of a sorted list, in both directions and
 * with itself.
 */
#include "orvane/model/internal/classes/class_version.h"

#include <gtest/gtest.h>

namespace orvane_api {
namespace {

TEST(ClassVersion, NumbersCountByTheirValues) {
  std::u16string_view const fromOldToNew[] = {u"",     u"1",     u"1.0", u"1.2",     u"1.9",
                                              u"1.10", u"1.10a", u"9.0", u"010.0.1", u"99999999999999999999"};
  for (std::size_t i = 0; i < std::size(fromOldToNew); ++i) {
    for (std::size_t k = 0; k < std::size(fromOldToNew); ++k) {
      int const order = CompareVersions(fromOldToNew[i], fromOldToNew[k]);
      // Only the sign counts, so both sides are reduced to -1, 0 or 1.
      EXPECT_EQ((order > 0) - (order < 0), (i > k) - (i < k)) << i << " and " << k;
    }
  }
  EXPECT_EQ(CompareVersions(u"1.01", u"1.1"), 0);
}

}  // namespace
}  // namespace orvane_api
