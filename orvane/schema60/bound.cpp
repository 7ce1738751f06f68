#include "orvane/core/bound.h"

#include "orvane/core/array.h"
#include "orvane/schema60/main.h"

namespace orvane60 {

using orvane_api::Array;
using orvane_api::BoxBound;
using orvane_api::SphereBound;
using orvane_api::Vector;

// The values are the centre and then the half-widths of a box, or the radius of a sphere.
static constexpr int kHalfWidths = 3;
static constexpr int kRadius = 3;
static constexpr int kBoxSize = 6;
static constexpr int kSphereSize = 4;

static Vector GetVector(Array<double> const& values, int from) { return Vector(values.GetData() + from); }

static void SetVector(Array<double>& values, int from, Vector const& vector) {
  for (int i = 0; i < 3; ++i) values[from + i] = vector[i];
}

/// The values of a bound, at least so many: missing ones are 0.
static Array<double> ReadValues(Bound const& bound, int size) {
  Array<double> values;
  bound.GetValues(values);
  while (values.GetSize() < size) values.Add(0);
  return values;
}

int Bound::GetBound(BoxBound& box) const {
  Array<double> values;
  GetValues(values);
  if (GetType() != eBoundingTypeBox || values.GetSize() < kBoxSize) return 0;
  box = BoxBound(GetVector(values, 0), GetVector(values, kHalfWidths));
  return 1;
}

int Bound::GetBound(SphereBound& sphere) const {
  Array<double> values;
  GetValues(values);
  if (GetType() != eBoundingTypeSphere || values.GetSize() < kSphereSize) return 0;
  sphere = SphereBound(GetVector(values, 0), values[kRadius]);
  return 1;
}

void Bound::SetBound(BoxBound const& box) {
  Array<double> values = Array<double>(kBoxSize);
  values.SetSize(kBoxSize);
  SetVector(values, 0, box.GetCentre());
  SetVector(values, kHalfWidths, box.GetHalfWidths());
  SetValues(values);
  eBoundingType const type = GetType();
  if (type != eBoundingTypeBox && type != eBoundingTypeCompound) SetType(eBoundingTypeBox);
}

void Bound::SetBound(SphereBound const& sphere) {
  Vector const& centre = sphere.GetCentre();
  double const values[kSphereSize] = {centre.x(), centre.y(), centre.z(), sphere.GetRadius()};
  SetValues(Array<double>(kSphereSize, values));
  SetType(eBoundingTypeSphere);
}

void Bound::SetCentre(double const* centre) {
  Array<double> values = ReadValues(*this, kSphereSize);
  for (int i = 0; i < 3; ++i) values[i] = centre[i];
  SetValues(values);
}

void Bound::SetRadius(double radius) {
  Array<double> values = ReadValues(*this, kSphereSize);
  values[kRadius] = radius;
  SetValues(values);
}

/// Moves one corner of a box and leaves the opposite one: `side` is -1 for the low corner, 1 for the high
/// one.
static void SetCorner(Bound& bound, int side, double const* corner) {
  Array<double> values = ReadValues(bound, kBoxSize);
  for (int i = 0; i < 3; ++i) {
    double const opposite = values[i] - side * values[kHalfWidths + i];
    values[i] = (corner[i] + opposite) / 2;
    values[kHalfWidths + i] = (side * corner[i] - side * opposite) / 2;  // 0 for a flat box, never -0
  }
  bound.SetValues(values);
}

void Bound::SetLowCorner(double const* corner) { SetCorner(*this, -1, corner); }
void Bound::SetHighCorner(double const* corner) { SetCorner(*this, 1, corner); }

}  // namespace orvane60
