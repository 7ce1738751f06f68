/*
 * Checks limits, exceptions, arithmetic and comparisons of vectors with fixed numbers, many of
 * them at the edge where a result changes.
 */
#include "orvane/core/vector.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "orvane/core/exception.h"

namespace orvane_api {
namespace {

// Returns 0 when the action throws nothing; another type of exception isn't caught here and fails
// the test.
int ThrownCode(auto const& action) {
  try {
    action();
  } catch (Exception const& exception) {
    return exception.GetCode();
  }
  return 0;
}

TEST(Vector, LimitsComponentsItIsMadeFrom) {
  Vector const limited(1e-40, -2e40, 5);
  EXPECT_EQ(limited.x(), 0);
  EXPECT_EQ(limited.y(), -1e36);
  EXPECT_EQ(limited.z(), 5);
  EXPECT_TRUE(std::isnan(Vector(std::nan(""), 0, 0).x()));

  // Writing through x() skips the limit, and so does +=, which + uses; unary minus builds a new
  // vector and cuts -1e40 to -1e36.
  Vector beyond;
  beyond.x() = 1e40;
  EXPECT_EQ(Vector(beyond).x(), 1e40) << "copies stay exact";
  EXPECT_EQ((beyond + beyond).x(), 2e40);
  EXPECT_EQ((-beyond).x(), -1e36);
}

TEST(Vector, RefusesWrongIndexesAndDivisionByZero) {
  Vector vector(1, 2, 3);
  EXPECT_EQ(vector[2], 3);
  EXPECT_EQ(ThrownCode([&] { vector[-1]; }), 16);
  EXPECT_EQ(ThrownCode([&] { vector.Component(3); }), 16);
  EXPECT_EQ(ThrownCode([&] { vector /= 0; }), 18);
  EXPECT_EQ(ThrownCode([] { Vector().Normalise(); }), 18);
  EXPECT_EQ(ThrownCode([] { UnitVector(0, 0, 0); }), 18);
  EXPECT_EQ(UnitVector().Length(), 0);
}

TEST(Vector, Computes) {
  Vector const a(1, 2, 3), b(4, 5, 6);
  EXPECT_EQ(a * b, Vector(-3, 6, -3));
  EXPECT_EQ(a % b, 32);
  EXPECT_EQ(2 * a - b / 2, Vector(0, 1.5, 3));
  EXPECT_EQ(Normalise(Vector(0, 3, -4)), Vector(0, 0.6, -0.8));
}

TEST(Vector, ComparesWithinTheToleranceInclusive) {
  Vector const one(1, 0, 0);
  EXPECT_TRUE(one == Vector(1 + 1e-8, 0, 0));
  EXPECT_TRUE(one != Vector(1 + 2e-8, 0, 0));
  // The differences are exactly 0.5, which a double holds, so this tests the equal case of <=.
  EXPECT_TRUE(Equal(one, Vector(1.5, 0, 0.5), 0.5));
  EXPECT_FALSE(Equal(one, Vector(1, 0, std::nan("")), 0.5));
}

TEST(Vector, ComparesDirections) {
  Vector const x(1, 0, 0), longX(1e36, 0, 0), longY(0, 1e36, 0);
  EXPECT_EQ(ParallelSign(x, Vector(2, 0, 0)), 1);
  EXPECT_EQ(ParallelSign(x, Vector(-2, 0, 0)), -1);
  EXPECT_EQ(ParallelSign(x, Vector()), -1);
  EXPECT_EQ(ParallelSign(x, Vector(1, 1e-6, 0)), 0);
  EXPECT_EQ(Parallel(x, Vector(1, 1e-6, 0), 1e-5), 1);
  EXPECT_EQ(Perpendicular(x, Vector(0, 3, 0)), 1);
  EXPECT_EQ(Perpendicular(x, Vector(1e-6, 3, 0)), 0);
  // The uncut product is 1e72 long. Cut to 1e36, its square 1e72 would lie below 1e144 * 1e-22 =
  // 1e122 and pass as parallel.
  EXPECT_EQ(Parallel(longX, longY), 0) << "the product of long vectors isn't cut";
}

}  // namespace
}  // namespace orvane_api
