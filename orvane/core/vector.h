#pragma once

#include "orvane/core/export.h"

namespace orvane_api {

class Object;
class Transf;
class UnitVector;

/// Three doubles: a point, a direction or an extent.
///
/// Vectors made from components, and some results below, are limited: a component between -1e-36 and 1e-36
/// becomes 0, one beyond 1e36 or -1e36 becomes that limit.
class ORVANE_EXPORT Vector {
 public:
  Vector() = default;
  Vector(double x, double y, double z);
  /// Three components; null gives (0, 0, 0).
  Vector(double const* xyz);
  /// The content of an object of the class `VectorField`; any other object gives (0, 0, 0).
  Vector(Object* object);

  double& x() { return xyz_[0]; }
  double& y() { return xyz_[1]; }
  double& z() { return xyz_[2]; }
  double x() const { return xyz_[0]; }
  double y() const { return xyz_[1]; }
  double z() const { return xyz_[2]; }

  /// An index other than 0, 1 and 2 throws `Exception` 16.
  double& Component(int index);
  double Component(int index) const;
  double& operator[](int index) { return Component(index); }
  double operator[](int index) const { return Component(index); }

  double Length() const;
  /// Throws `Exception` 18 when the length is 0.
  UnitVector Normalise() const;

  Vector& operator+=(Vector const& other);
  Vector& operator-=(Vector const& other);
  Vector& operator*=(double factor);
  /// Throws `Exception` 18 when the divisor is 0.
  Vector& operator/=(double divisor);
  /// Transforms this as a point; the result is limited.
  Vector& operator*=(Transf const& transf);

 private:
  void Limit();

  double xyz_[3] = {0, 0, 0};
};

/// A vector of length 1, save for the default one, which is (0, 0, 0).
class ORVANE_EXPORT UnitVector : public Vector {
 public:
  UnitVector() = default;
  /// Each scales its components to length 1, and throws `Exception` 18 when their length is 0.
  UnitVector(double x, double y, double z);
  UnitVector(double const* xyz);
};

ORVANE_EXPORT UnitVector Normalise(Vector const& vector);

ORVANE_EXPORT Vector operator+(Vector const& a, Vector const& b);
ORVANE_EXPORT Vector operator-(Vector const& a, Vector const& b);
ORVANE_EXPORT Vector operator*(Vector const& a, double factor);
ORVANE_EXPORT Vector operator*(double factor, Vector const& a);
/// Throws `Exception` 18 when the divisor is 0.
ORVANE_EXPORT Vector operator/(Vector const& a, double divisor);
/// Limited.
ORVANE_EXPORT Vector operator-(Vector const& a);
/// The cross product, limited.
ORVANE_EXPORT Vector operator*(Vector const& a, Vector const& b);
/// The dot product.
ORVANE_EXPORT double operator%(Vector const& a, Vector const& b);

/// Vectors are equal when no component differs by more than the tolerance.
ORVANE_EXPORT int Equal(Vector const& a, Vector const& b, double tolerance = 1e-8);
ORVANE_EXPORT bool operator==(Vector const& a, Vector const& b);
ORVANE_EXPORT bool operator!=(Vector const& a, Vector const& b);

/// The tolerance is the sine of the largest angle by which the directions may deviate. A zero vector is
/// parallel and perpendicular to every vector.
ORVANE_EXPORT int Parallel(Vector const& a, Vector const& b, double tolerance = 1e-11);
ORVANE_EXPORT int Perpendicular(Vector const& a, Vector const& b, double tolerance = 1e-11);
/// 1 for parallel vectors that point the same way, -1 for other parallel ones, else 0.
ORVANE_EXPORT int ParallelSign(Vector const& a, Vector const& b, double tolerance = 1e-11);

}  // namespace orvane_api
