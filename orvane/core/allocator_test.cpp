#include "orvane/core/allocator.h"

#include <gtest/gtest.h>

namespace orvane_api {
namespace {

TEST(Allocator, ComparesBytesAsUnsigned) {
  unsigned char const high[] = {0x80}, low[] = {0x01};
  EXPECT_GT(Allocator::compare(high, low, 1), 0);
}

}  // namespace
}  // namespace orvane_api
