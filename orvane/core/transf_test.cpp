/*
 * Checks transforms against points worked out by hand, and inverses by multiplying back to the
 * identity. Points are compared by the tolerant == of Vector, so rounding in sine and cosine
 * doesn't matter.
 */
#include "orvane/core/transf.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "orvane/core/exception.h"

namespace orvane_api {
namespace {

Transf FromRows(double const (&rows)[4][4]) {
  Transf transf;
  transf.FromMatrix4x4(rows);
  return transf;
}

void ExpectIdentity(Transf const& transf) {
  double matrix[4][4];
  transf.ToMatrix4x4(matrix);
  for (int i = 0; i < 4; ++i) {
    for (int j = 0; j < 4; ++j) EXPECT_NEAR(matrix[i][j], i == j, 1e-12) << i << ", " << j;
  }
}

TEST(Transf, MovesScalesAndTurnsPoints) {
  Vector const point(1, 2, 3);
  EXPECT_EQ(Transf(Vector(1, 1, 1)) * point, Vector(2, 3, 4));
  EXPECT_EQ(Transf(2.0).GetScale(), 0.5);
  EXPECT_EQ(Transf(2.0) * point, Vector(2, 4, 6));
  EXPECT_EQ(Transf(UnitVector(0, 0, 1), std::numbers::pi / 2) * point, Vector(-2, 1, 3));
  EXPECT_EQ(Transf(UnitVector(1, 0, 0), std::numbers::pi / 2) * point, Vector(1, -3, 2));
  EXPECT_EQ(Transf(UnitVector(0, 1, 0), std::numbers::pi / 2) * point, Vector(3, 2, -1));
  // The columns are (0, 1, 0), (0, 0, 1) and their cross product (1, 0, 0), so the point gives (3,
  // 1, 2) before the shift by 5.
  EXPECT_EQ(Transf(Vector(5, 0, 0), UnitVector(0, 1, 0), UnitVector(0, 0, 1)) * point, Vector(8, 1, 2));
  EXPECT_THROW(Transf(point, UnitVector(0, 1, 0), UnitVector(0, -1, 0)), Exception);
}

TEST(Transf, ProductAppliesTheRightOneFirst) {
  Transf const turn(UnitVector(0, 0, 1), std::numbers::pi / 2), move(Vector(1, 0, 0));
  EXPECT_EQ((turn * move) * Vector(), Vector(0, 1, 0));
  EXPECT_EQ((move * turn) * Vector(), Vector(1, 0, 0));
}

TEST(Transf, DividesByThePerspective) {
  // Perspective (0, 0, 1) makes w = 1 + 1 = 2 for the point below.
  Transf const transf = FromRows({{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 1, 1}});
  EXPECT_EQ(transf * Vector(2, 4, 1), Vector(1, 2, 0.5));
}

TEST(Transf, InverseUndoes) {
  // This product has no perspective, so it goes through AffineInverse, and the next one through
  // GeneralInverse.
  Transf const affine = Transf(Vector(1, 2, 3)) * Transf(UnitVector(1, 1, 0), 0.3) * Transf(4.0);
  ExpectIdentity(affine * affine.Inverse());
  // The first pivot is 0, so that rows must be exchanged.
  Transf const projective = FromRows({{0, 2, 0, 1}, {1, 0, 0, 2}, {0, 0, 3, 3}, {0.5, 0, 0, 4}});
  ExpectIdentity(projective * projective.Inverse());
}

TEST(Transf, InverseHasNoNegativeZeros) {
  // A comparison with == takes -0 and 0 as equal, so the sign bit is read.
  Vector const translation = Transf(2.0).Inverse().GetTranslation();
  for (int i = 0; i < 3; ++i) EXPECT_FALSE(std::signbit(translation[i]));
}

TEST(Transf, SingularOnesHaveTheIdentityAsInverse) {
  // The first two have no perspective and a determinant of 0. The third has a row of zeros, and in
  // the fourth two equal rows leave 0 as the last pivot.
  ExpectIdentity(FromRows({{0, 0, 0, 5}, {0, 0, 0, 5}, {0, 0, 0, 5}, {0, 0, 0, 1}}).Inverse());
  ExpectIdentity(FromRows({{1, 2, 3, 0}, {4, 5, 6, 0}, {7, 8, 9, 0}, {0, 0, 0, 1}}).Inverse());
  ExpectIdentity(FromRows({{0, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {1, 0, 0, 1}}).Inverse());
  ExpectIdentity(FromRows({{1, 0, 0, 1}, {0, 1, 0, 0}, {0, 0, 1, 0}, {1, 0, 0, 1}}).Inverse());
}

}  // namespace
}  // namespace orvane_api
