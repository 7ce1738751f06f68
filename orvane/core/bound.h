#pragma once

#include "orvane/core/export.h"
#include "orvane/core/vector.h"

namespace orvane_api {

/// An axis-aligned box. An unset box contains every point; the first point or set box that expands it
/// becomes its bounds.
class ORVANE_EXPORT BoxBound {
 public:
  BoxBound() = default;
  BoxBound(Vector const& centre, Vector const& halfWidths);

  int IsSet() const { return isSet_; }

  /// All four are (0, 0, 0) for an unset box.
  Vector const& GetLow() const { return low_; }
  Vector const& GetHigh() const { return high_; }
  Vector GetCentre() const;
  Vector GetHalfWidths() const;

  /// The faces belong to the box.
  int Contains(Vector const& point) const;

  void Expand(Vector const& point);
  void Expand(BoxBound const& other);

 private:
  bool isSet_ = false;
  Vector low_, high_;
};

/// A sphere. An unset one behaves like an unset `BoxBound`.
class ORVANE_EXPORT SphereBound {
 public:
  SphereBound() = default;
  SphereBound(Vector const& centre, double radius);

  int IsSet() const { return isSet_; }

  /// Both are 0 for an unset sphere.
  Vector const& GetCentre() const { return centre_; }
  double GetRadius() const { return radius_; }

  /// The surface belongs to the sphere.
  int Contains(Vector const& point) const;

  /// Both make this the smallest sphere that contains both this one and the argument.
  void Expand(Vector const& point);
  void Expand(SphereBound const& other);

 private:
  bool isSet_ = false;
  Vector centre_;
  double radius_ = 0;
};

}  // namespace orvane_api
