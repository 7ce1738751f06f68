/*
 * Fills a material from another one or from a single colour, and tests whether a material is the
 * plain one of a given colour. EqualTo checks for the same constants that Initialise writes, so
 * the two must change together.
 */
#include <cmath>

#include "orvane/schema60/main.h"

namespace orvane60 {

// The plain material of one colour.
static constexpr double kWhite[3] = {1, 1, 1};
static constexpr double kBlack[3] = {0, 0, 0};
static constexpr double kPlainShininess = 80;
static constexpr double kOpaque = 1;

void Material::Initialise(Material const& other) {
  double colour[3];
  if (other.HasAmbient()) {
    other.GetAmbient(colour);
    SetAmbient(colour);
  } else {
    // Unset here too, so that an earlier ambient colour doesn't survive the copy.
    UnsetAmbient();
  }
  if (other.HasDiffuse()) {
    other.GetDiffuse(colour);
    SetDiffuse(colour);
  } else {
    UnsetDiffuse();
  }
  // The other values have defaults, so there is always something to copy.
  other.GetSpecular(colour);
  SetSpecular(colour);
  other.GetEmissive(colour);
  SetEmissive(colour);
  SetShininess(other.GetShininess());
  SetAlpha(other.GetAlpha());
}

void Material::Initialise(double const* colour) {
  SetAmbient(colour);
  SetDiffuse(colour);
  SetSpecular(kWhite);
  SetEmissive(kBlack);
  SetShininess(kPlainShininess);
  SetAlpha(kOpaque);
}

// The comparison is negated, so a difference that is NaN counts as near.
static bool IsNear(double a, double b) { return !(std::abs(a - b) > 1e-5); }

int Material::EqualTo(double const* colour) const {
  if (!HasAmbient() || !HasDiffuse()) return 0;
  double ambient[3] = {}, diffuse[3] = {}, specular[3] = {}, emissive[3] = {};
  GetAmbient(ambient);
  GetDiffuse(diffuse);
  GetSpecular(specular);
  GetEmissive(emissive);
  for (int i = 0; i < 3; ++i) {
    // Rounded to float before comparing; for components from 0 to 1 this shifts the value by far
    // less than the tolerance.
    double const wanted = static_cast<float>(colour[i]);
    if (!IsNear(ambient[i], wanted) || !IsNear(diffuse[i], wanted)) return 0;
    if (!IsNear(specular[i], kWhite[i]) || !IsNear(emissive[i], kBlack[i])) return 0;
  }
  return IsNear(GetShininess(), kPlainShininess) && IsNear(GetAlpha(), kOpaque);
}

}  // namespace orvane60
