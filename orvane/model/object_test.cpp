#include "orvane/model/object.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>

#include "orvane/model/internal/test_classes.h"

namespace orvane_api {
namespace {

using namespace test;

TEST(ObjectTest, First) {
  Shelf shelf;
  EXPECT_EQ(shelf.GetClassName(), "Shelf");
  Object* box = nullptr;
  Result result = shelf.AddElement("test:Box", "", box);
  EXPECT_TRUE(result.Ok()) << (char const*)result.GetMessage();
  ASSERT_TRUE(box);
  EXPECT_EQ(box->GetId(), "id1");
  EXPECT_EQ(shelf.ResolveId("id1"), box);
}

}  // namespace
}  // namespace orvane_api
