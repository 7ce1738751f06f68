/*
 * Computes boxes and spheres that grow to enclose points and other bounds. A point is treated as a
 * bound of zero size, so each class has one function that does the merging. That function first
 * handles unset bounds, whose zero coordinates must not count as a point at the origin.
 */
#include "orvane/core/bound.h"

#include <algorithm>
#include <cmath>

namespace orvane_api {

BoxBound::BoxBound(Vector const& centre, Vector const& halfWidths)
    : isSet_(true), low_(centre - halfWidths), high_(centre + halfWidths) {}

Vector BoxBound::GetCentre() const { return (low_ + high_) / 2; }

Vector BoxBound::GetHalfWidths() const { return (high_ - low_) / 2; }

int BoxBound::Contains(Vector const& point) const {
  if (!isSet_) return 1;
  for (int i = 0; i < 3; ++i) {
    // Written as a negation so that a NaN coordinate counts as outside.
    if (!(low_[i] <= point[i] && point[i] <= high_[i])) return 0;
  }
  return 1;
}

void BoxBound::Expand(Vector const& point) { Expand(BoxBound(point, Vector())); }

void BoxBound::Expand(BoxBound const& other) {
  if (!other.isSet_) return;
  if (!isSet_) {
    *this = other;
    return;
  }
  for (int i = 0; i < 3; ++i) {
    low_[i] = std::min(low_[i], other.low_[i]);
    high_[i] = std::max(high_[i], other.high_[i]);
  }
}

SphereBound::SphereBound(Vector const& centre, double radius)
    : isSet_(true), centre_(centre), radius_(radius) {}

int SphereBound::Contains(Vector const& point) const {
  return !isSet_ || (point - centre_).Length() <= std::abs(radius_);
}

void SphereBound::Expand(Vector const& point) { Expand(SphereBound(point, 0)); }

void SphereBound::Expand(SphereBound const& other) {
  if (!other.isSet_) return;
  Vector const way = other.centre_ - centre_;
  double const distance = way.Length();
  if (isSet_ && distance + other.radius_ <= radius_) return;
  if (!isSet_ || distance + radius_ <= other.radius_) {
    *this = other;
    return;
  }
  // The new sphere spans both from end to end: radius 1 at 0 and radius 2 at 4 give (1 + 4 + 2) /
  // 2 = 3.5, and the centre moves by 2.5. The distance can't be 0 here, since one of two
  // concentric spheres contains the other.
  double const radius = (radius_ + distance + other.radius_) / 2;
  centre_ += way * ((radius - radius_) / distance);
  // Measured anew, since rounding may have moved the centre away from the other sphere.
  radius_ = (other.centre_ - centre_).Length() + other.radius_;
}

}  // namespace orvane_api
