/*
 * Checks how boxes and spheres grow from the unset state, by points and by other bounds. The
 * sphere tests cover both uneven coordinates, where rounding matters, and simple cases with exact
 * results.
 */
#include "orvane/core/bound.h"

#include <gtest/gtest.h>

namespace orvane_api {
namespace {

TEST(BoxBound, GrowsFromUnset) {
  BoxBound box;
  EXPECT_TRUE(box.Contains(Vector(1e9, 0, 0)));
  box.Expand(BoxBound());
  EXPECT_FALSE(box.IsSet());

  box.Expand(Vector(1, 2, 3));
  EXPECT_EQ(box.GetLow(), Vector(1, 2, 3));
  EXPECT_EQ(box.GetHalfWidths(), Vector());

  // This box reaches from -1 to 1 on each axis, so it lowers all three minima but raises no
  // maximum.
  box.Expand(BoxBound(Vector(0, 0, 0), Vector(1, 1, 1)));
  EXPECT_EQ(box.GetLow(), Vector(-1, -1, -1));
  EXPECT_EQ(box.GetHigh(), Vector(1, 2, 3));
  EXPECT_EQ(box.GetCentre(), Vector(0, 0.5, 1));
  EXPECT_TRUE(box.Contains(Vector(1, 2, 3))) << "the faces belong to it";
  EXPECT_FALSE(box.Contains(Vector(1, 2, 3.1)));

  box = BoxBound();
  EXPECT_FALSE(box.IsSet());
}

TEST(SphereBound, GrowsFromUnsetByPoints) {
  SphereBound sphere;
  EXPECT_TRUE(sphere.Contains(Vector(1e9, 0, 0)));
  sphere.Expand(Vector(1, 2, 3));
  EXPECT_TRUE(sphere.IsSet());
  EXPECT_EQ(sphere.GetCentre(), Vector(1, 2, 3));
  EXPECT_EQ(sphere.GetRadius(), 0);

  // The coordinates differ widely in magnitude, so the centre gets rounded. The point just added
  // must still count as inside, without a tolerance.
  for (Vector const& point : {Vector(0.1, 0.7, 0), Vector(-1.3, 7, 1e-3), Vector(1e-30, 0, 123.4)}) {
    sphere.Expand(point);
    EXPECT_TRUE(sphere.Contains(point));
  }
}

TEST(SphereBound, SpansBothAndNeverShrinks) {
  // In order: a point outside, a separate sphere, a second sphere inside the first, a first inside
  // the second, a shared centre, and an unset second sphere.
  struct {
    SphereBound first, second;
    Vector centre;
    double radius;
  } const cases[] = {
      {{{0, 0, 0}, 1}, {{3, 0, 0}, 0}, {1, 0, 0}, 2}, {{{0, 0, 0}, 1}, {{4, 0, 0}, 2}, {2.5, 0, 0}, 3.5},
      {{{0, 0, 0}, 5}, {{1, 0, 0}, 1}, {0, 0, 0}, 5}, {{{1, 0, 0}, 1}, {{0, 0, 0}, 5}, {0, 0, 0}, 5},
      {{{2, 0, 0}, 1}, {{2, 0, 0}, 3}, {2, 0, 0}, 3}, {{{2, 0, 0}, 1}, {}, {2, 0, 0}, 1},
  };
  for (auto const& each : cases) {
    SphereBound sphere = each.first;
    sphere.Expand(each.second);
    EXPECT_EQ(sphere.GetCentre(), each.centre);
    EXPECT_DOUBLE_EQ(sphere.GetRadius(), each.radius);
  }
}

}  // namespace
}  // namespace orvane_api
