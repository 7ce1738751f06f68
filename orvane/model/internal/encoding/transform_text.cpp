/*
 * Converts between the text of a transform and its sixteen numbers. A table tells for each type
 * which places of the matrix the text gives, and whether it gives their inverses. Reading starts
 * from the identity and overwrites those places; writing picks the same places out again.
 * `CanExpress` plays both steps through without text, so that a caller can learn beforehand
 * whether a form would lose anything.
 */
#include "orvane/model/internal/encoding/transform_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>

namespace orvane_api {
namespace {

constexpr double kIdentity[kTransformSize] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

constexpr unsigned char kAll[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};
constexpr unsigned char kRotation[] = {0, 1, 2, 4, 5, 6, 8, 9, 10};
constexpr unsigned char kTranslation[] = {12, 13, 14};
constexpr unsigned char kScale[] = {15};

// The general form must stay first, because `FindTransformForm` returns the first entry for an
// empty type.
constexpr TransformForm kForms[] = {
    {u"general", kAll},           {u"unset", kAll},         {u"general3", kRotation}, {u"rotate", kRotation},
    {u"translate", kTranslation}, {u"scale", kScale, true},
};

bool IsComplete(TransformForm const& form) { return form.places.size() == kTransformSize; }

/// The number that has this inverse. Of several, the one that people write: 49, not 49.00000000000001.
double Invert(double inverse) {
  double const exact = 1 / inverse;
  char digits[32];
  char* const end = std::to_chars(digits, std::end(digits), exact, std::chars_format::general, 15).ptr;
  double written = exact;
  std::from_chars(digits, end, written);
  // The rounded number counts only if it leads back to the very same inverse. Otherwise the exact
  // quotient is used, though even that may miss by a bit, which `CanExpress` then notices.
  return 1 / written == inverse ? written : exact;
}

}  // namespace

TransformForm const* FindTransformForm(std::u16string_view type) {
  if (type.empty()) return &kForms[0];
  auto const found = std::ranges::find(kForms, type, &TransformForm::type);
  return found == std::end(kForms) ? nullptr : found;
}

bool ParseTransform(std::u16string_view text, TransformForm const& form,
                    std::span<double, kTransformSize> values) {
  NumberList<double> numbers;
  numbers.reserve(kTransformSize);
  ParseNumberList(text, numbers);
  return PlaceNumbers(numbers, form, values);
}

bool PlaceNumbers(std::span<double const> numbers, TransformForm const& form,
                  std::span<double, kTransformSize> values) {
  std::ranges::copy(kIdentity, values.begin());
  for (std::size_t i = 0; i < std::min(numbers.size(), form.places.size()); ++i) {
    // A scale of 2 is stored as 0.5. A scale of 0 becomes infinity, by which the return below
    // recognizes it; without any number the identity's 1 stays.
    values[form.places[i]] = form.isInverse ? 1 / numbers[i] : numbers[i];
  }
  return !form.isInverse || !std::isinf(values[form.places[0]]);
}

void AppendTransform(std::span<double const> values, TransformForm const& form, TextBuffer& out) {
  // A list shorter than a matrix is written as it is, since picking numbers by place would read
  // past its end.
  if (IsComplete(form) || values.size() < kTransformSize) return AppendNumbers(values, out);
  double open[kTransformSize];
  for (std::size_t i = 0; i < form.places.size(); ++i) {
    double const value = values[form.places[i]];
    open[i] = form.isInverse ? Invert(value) : value;
  }
  AppendNumbers(std::span<double const>(open, form.places.size()), out);
}

bool CanExpress(TransformForm const& form, std::span<double const, kTransformSize> values) {
  if (IsComplete(form)) return true;
  double expressed[kTransformSize];
  std::ranges::copy(kIdentity, expressed);
  for (unsigned char const place : form.places) {
    // Takes the same way through `Invert` as `AppendTransform`, so the comparison sees the
    // rounding that the text would bring. Places outside the form keep the identity's number: a
    // matrix with a translation fails for "rotate".
    expressed[place] = form.isInverse ? 1 / Invert(values[place]) : values[place];
  }
  return std::ranges::equal(expressed, values);
}

}  // namespace orvane_api
