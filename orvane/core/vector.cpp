/*
 * Does the arithmetic and comparisons of vectors. Constructors from components pass through Limit,
 * while copies and the compound operators with numbers or vectors don't; an operator that must
 * limit its result therefore builds a new Vector from the components. Unit vectors are divided by
 * their Length, and the zero case ends in the exception of /=.
 */
#include "orvane/core/vector.h"

#include <cmath>

#include "orvane/core/exception.h"
#include "orvane/core/internal/object_services.h"
#include "orvane/core/transf.h"

namespace orvane_api {
namespace {

double Square(double value) { return value * value; }

// Fills the product through references, which skips Limit, so that Parallel can use its uncut
// size.
Vector CrossProduct(Vector const& a, Vector const& b) {
  Vector product;
  product.x() = a.y() * b.z() - a.z() * b.y();
  product.y() = a.z() * b.x() - a.x() * b.z();
  product.z() = a.x() * b.y() - a.y() * b.x();
  return product;
}

}  // namespace

Vector::Vector(double x, double y, double z) : xyz_{x, y, z} { Limit(); }

Vector::Vector(double const* xyz) {
  if (xyz) *this = Vector(xyz[0], xyz[1], xyz[2]);
}

Vector::Vector(Object* object) {
  if (object) objectServices.getVector(object, *this);
}

// NaN fails both comparisons and stays as it is, while infinity becomes 1e36 with its sign.
// Assigning 0 also clears the sign of -0.
void Vector::Limit() {
  for (double& component : xyz_) {
    if (std::abs(component) < 1e-36) component = 0;
    if (std::abs(component) > 1e36) component = std::copysign(1e36, component);
  }
}

double& Vector::Component(int index) {
  if (index < 0 || index > 2) throw Exception(Exception::kOutOfRange);
  return xyz_[index];
}

double Vector::Component(int index) const { return const_cast<Vector*>(this)->Component(index); }

double Vector::Length() const { return std::sqrt(*this % *this); }

UnitVector Vector::Normalise() const { return UnitVector(xyz_); }

Vector& Vector::operator+=(Vector const& other) {
  for (int i = 0; i < 3; ++i) xyz_[i] += other.xyz_[i];
  return *this;
}

Vector& Vector::operator-=(Vector const& other) {
  for (int i = 0; i < 3; ++i) xyz_[i] -= other.xyz_[i];
  return *this;
}

Vector& Vector::operator*=(double factor) {
  for (double& component : xyz_) component *= factor;
  return *this;
}

Vector& Vector::operator/=(double divisor) {
  if (divisor == 0) throw Exception(Exception::kDivisionByZero);
  for (double& component : xyz_) component /= divisor;
  return *this;
}

Vector& Vector::operator*=(Transf const& transf) { return *this = transf * *this; }

// A component that Limit keeps is at least 1e-36 in size, and its square 1e-72 doesn't underflow,
// so the length is 0 only for three zeros.
UnitVector::UnitVector(double x, double y, double z) : Vector(x, y, z) { *this /= Length(); }

UnitVector::UnitVector(double const* xyz) : Vector(xyz) { *this /= Length(); }

UnitVector Normalise(Vector const& vector) { return vector.Normalise(); }

Vector operator+(Vector const& a, Vector const& b) { return Vector(a) += b; }

Vector operator-(Vector const& a, Vector const& b) { return Vector(a) -= b; }

Vector operator*(Vector const& a, double factor) { return Vector(a) *= factor; }

Vector operator*(double factor, Vector const& a) { return a * factor; }

Vector operator/(Vector const& a, double divisor) { return Vector(a) /= divisor; }

Vector operator-(Vector const& a) { return Vector(-a.x(), -a.y(), -a.z()); }

Vector operator*(Vector const& a, Vector const& b) {
  Vector const product = CrossProduct(a, b);
  return Vector(product.x(), product.y(), product.z());
}

double operator%(Vector const& a, Vector const& b) { return a.x() * b.x() + a.y() * b.y() + a.z() * b.z(); }

// NaN fails <=, so a vector that contains it equals nothing, not even itself.
int Equal(Vector const& a, Vector const& b, double tolerance) {
  return std::abs(a.x() - b.x()) <= tolerance && std::abs(a.y() - b.y()) <= tolerance &&
         std::abs(a.z() - b.z()) <= tolerance;
}

bool operator==(Vector const& a, Vector const& b) { return Equal(a, b); }

bool operator!=(Vector const& a, Vector const& b) { return !Equal(a, b); }

int Parallel(Vector const& a, Vector const& b, double tolerance) {
  // With the limits of `operator*`, very long or short perpendicular vectors would seem to be parallel.
  Vector const product = CrossProduct(a, b);
  // The product is as long as both lengths times the sine of the angle, and squares spare the
  // roots. For (1, 0, 0) and (1, 1e-6, 0) the default tolerance asks whether 1e-12 <= 1e-22, which
  // is false.
  return product % product <= (a % a) * (b % b) * Square(tolerance);
}

int Perpendicular(Vector const& a, Vector const& b, double tolerance) {
  // The dot product holds the cosine, which is the sine of the deviation from a right angle.
  return Square(a % b) <= (a % a) * (b % b) * Square(tolerance);
}

int ParallelSign(Vector const& a, Vector const& b, double tolerance) {
  if (!Parallel(a, b, tolerance)) return 0;
  // A zero vector passes Parallel and has the dot product 0, so it gives -1.
  return a % b > 0 ? 1 : -1;
}

}  // namespace orvane_api
