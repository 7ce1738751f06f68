#pragma once

#include "orvane/core/export.h"
#include "orvane/core/vector.h"

namespace orvane_api {

/// A transform of space, as the 4x4 matrix
///
///     [ rotation     translation ]
///     [ perspective  scale       ]
///
/// that acts on column vectors (x, y, z, 1). The scale is homogeneous: 0.5 makes things twice as large.
class ORVANE_EXPORT Transf {
 public:
  /// The identity.
  Transf() = default;
  Transf(Vector const& translation);
  /// Makes things `factor` times as large.
  Transf(double factor);
  /// Turns about an axis through the origin; the angle is in radians.
  Transf(UnitVector const& axis, double angle);
  /// Takes the x and y axes to the given ones and the origin to `origin`. `yAxis` isn't made perpendicular to
  /// `xAxis`; parallel axes throw `Exception` 18.
  Transf(Vector const& origin, UnitVector const& xAxis, UnitVector const& yAxis);

  /// Goes back to the identity.
  void Initialise();

  void GetRotation(double rotation[3][3]) const;
  Vector const& GetTranslation() const { return translation_; }
  Vector const& GetPerspective() const { return perspective_; }
  double GetScale() const { return scale_; }

  void FromMatrix4x4(double const matrix[4][4]);
  void ToMatrix4x4(double matrix[4][4]) const;

  /// The matrix product: the result applies `other` first.
  Transf& operator*=(Transf const& other);

  /// A singular transform has the identity as its inverse.
  Transf Inverse() const;

  /// The image of a point, limited like a new `Vector`.
  friend ORVANE_EXPORT Vector operator*(Transf const& transf, Vector const& point);

 private:
  Transf AffineInverse() const;
  Transf GeneralInverse() const;

  double rotation_[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  Vector translation_;
  double scale_ = 1;
  Vector perspective_;
};

/// Applies `b` first.
ORVANE_EXPORT Transf operator*(Transf const& a, Transf const& b);
ORVANE_EXPORT Vector operator*(Transf const& transf, Vector const& point);

}  // namespace orvane_api
