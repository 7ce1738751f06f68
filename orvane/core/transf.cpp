/*
 * Builds, multiplies and inverts 4x4 transforms and applies them to points. The parts of the
 * matrix live in separate members, so the product and the general inverse copy them out with
 * ToMatrix4x4, compute on plain arrays and store the result with FromMatrix4x4. Inverse picks one
 * of two ways by the perspective, and a singular matrix leads to the identity in both.
 */
#include "orvane/core/transf.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace orvane_api {
namespace {

/// Gauss-Jordan elimination with scaled partial pivoting. Returns false for a singular matrix.
bool InvertMatrix4x4(double matrix[4][4], double inverse[4][4]) {
  // The reciprocal of the largest entry in each row. Pivots are compared after this scaling, so a
  // row doesn't win just because all its numbers are big.
  double weights[4];
  for (int row = 0; row < 4; ++row) {
    double largest = 0;
    for (int column = 0; column < 4; ++column) {
      largest = std::max(largest, std::abs(matrix[row][column]));
      inverse[row][column] = row == column;
    }
    if (largest == 0) return false;
    weights[row] = 1 / largest;
  }
  for (int column = 0; column < 4; ++column) {
    int pivot = column;
    for (int row = column + 1; row < 4; ++row) {
      // For the rows {0, 2, 0, 1}, {1, 0, 0, 2}, {0, 0, 3, 3} and {0.5, 0, 0, 4} the scaled
      // entries of column 0 are 0, 0.5, 0 and 0.125, so the second row is chosen.
      if (weights[row] * std::abs(matrix[row][column]) > weights[pivot] * std::abs(matrix[pivot][column])) {
        pivot = row;
      }
    }
    std::swap(weights[pivot], weights[column]);
    std::swap_ranges(matrix[pivot], matrix[pivot] + 4, matrix[column]);
    std::swap_ranges(inverse[pivot], inverse[pivot] + 4, inverse[column]);

    // Copied first, because the loop overwrites this entry when i equals column.
    double const divisor = matrix[column][column];
    if (divisor == 0) return false;
    for (int i = 0; i < 4; ++i) {
      matrix[column][i] /= divisor;
      inverse[column][i] /= divisor;
    }
    for (int row = 0; row < 4; ++row) {
      if (row == column) continue;
      double const factor = matrix[row][column];
      for (int i = 0; i < 4; ++i) {
        matrix[row][i] -= factor * matrix[column][i];
        inverse[row][i] -= factor * inverse[column][i];
      }
    }
  }
  return true;
}

}  // namespace

Transf::Transf(Vector const& translation) : translation_(translation) {}

Transf::Transf(double factor) : scale_(1 / factor) {}

// Rodrigues' formula. For the z axis and a quarter turn, c is about 0 and s is 1, so
// rotation_[1][0] is 1 and (1, 0, 0) goes to (0, 1, 0).
Transf::Transf(UnitVector const& axis, double angle) {
  double const c = std::cos(angle), s = std::sin(angle);
  double const x = axis.x(), y = axis.y(), z = axis.z();
  double const cross[3][3] = {{0, -z, y}, {z, 0, -x}, {-y, x, 0}};
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) {
      rotation_[i][j] = axis[i] * axis[j] * (1 - c) + (i == j ? c : cross[i][j] * s);
    }
  }
}

Transf::Transf(Vector const& origin, UnitVector const& xAxis, UnitVector const& yAxis)
    : translation_(origin) {
  // The cross product of unit vectors is as long as the sine of their angle, so it needs scaling;
  // for parallel axes it is 0 and Normalise throws.
  UnitVector const zAxis = orvane_api::Normalise(xAxis * yAxis);
  for (int i = 0; i < 3; ++i) {
    rotation_[i][0] = xAxis[i];
    rotation_[i][1] = yAxis[i];
    rotation_[i][2] = zAxis[i];
  }
}

void Transf::Initialise() { *this = Transf(); }

void Transf::GetRotation(double rotation[3][3]) const { std::copy_n(&rotation_[0][0], 9, &rotation[0][0]); }

void Transf::FromMatrix4x4(double const matrix[4][4]) {
  for (int i = 0; i < 3; ++i) {
    std::copy_n(matrix[i], 3, rotation_[i]);
    translation_[i] = matrix[i][3];
    perspective_[i] = matrix[3][i];
  }
  scale_ = matrix[3][3];
}

void Transf::ToMatrix4x4(double matrix[4][4]) const {
  for (int i = 0; i < 3; ++i) {
    std::copy_n(rotation_[i], 3, matrix[i]);
    matrix[i][3] = translation_[i];
    matrix[3][i] = perspective_[i];
  }
  matrix[3][3] = scale_;
}

Transf& Transf::operator*=(Transf const& other) {
  // Both factors are copied before anything is stored, so a transform can be multiplied by itself.
  double a[4][4], b[4][4], product[4][4] = {};
  ToMatrix4x4(a);
  other.ToMatrix4x4(b);
  for (int i = 0; i < 4; ++i) {
    for (int j = 0; j < 4; ++j) {
      for (int k = 0; k < 4; ++k) product[i][j] += a[i][k] * b[k][j];
    }
  }
  FromMatrix4x4(product);
  return *this;
}

Transf Transf::Inverse() const {
  bool const isAffine = perspective_.x() == 0 && perspective_.y() == 0 && perspective_.z() == 0;
  return isAffine ? AffineInverse() : GeneralInverse();
}

Transf Transf::AffineInverse() const {
  // Cyclic indexes give the cofactor its sign: cofactor(0, 1) is r12 * r20 - r10 * r22, without a
  // factor of -1. The inverse takes them with i and j exchanged.
  auto const cofactor = [this](int i, int j) {
    int const i1 = (i + 1) % 3, i2 = (i + 2) % 3, j1 = (j + 1) % 3, j2 = (j + 2) % 3;
    return rotation_[i1][j1] * rotation_[i2][j2] - rotation_[i1][j2] * rotation_[i2][j1];
  };
  double determinant = 0;
  for (int j = 0; j < 3; ++j) determinant += rotation_[0][j] * cofactor(0, j);
  if (determinant == 0 || scale_ == 0) return Transf();

  Transf inverse;
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) {
      inverse.rotation_[i][j] = cofactor(j, i) / determinant;
      inverse.translation_[i] += inverse.rotation_[i][j] * translation_[j];
    }
  }
  // With no rotation, translation (1, 0, 0) and scale 0.5, x goes to 2x + 2; the inverse gets
  // translation -2 and scale 2, thus (x - 2) / 2. The unary minus limits its result, which also
  // turns -0 into 0.
  inverse.translation_ = -inverse.translation_ / scale_;
  inverse.scale_ = 1 / scale_;
  return inverse;
}

Transf Transf::GeneralInverse() const {
  double matrix[4][4], inverse[4][4];
  ToMatrix4x4(matrix);
  Transf result;
  if (InvertMatrix4x4(matrix, inverse)) result.FromMatrix4x4(inverse);
  return result;
}

Transf operator*(Transf const& a, Transf const& b) { return Transf(a) *= b; }

Vector operator*(Transf const& transf, Vector const& point) {
  double image[3];
  double const w = transf.perspective_ % point + transf.scale_;
  for (int i = 0; i < 3; ++i) {
    double const* const row = transf.rotation_[i];
    image[i] = (row[0] * point.x() + row[1] * point.y() + row[2] * point.z() + transf.translation_[i]) / w;
  }
  return Vector(image);
}

}  // namespace orvane_api
