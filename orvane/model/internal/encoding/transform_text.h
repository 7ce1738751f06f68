#pragma once

#include <span>
#include <string_view>

#include "orvane/model/internal/encoding/value_text.h"

/// A "Transform" element holds the sixteen numbers of a matrix, column by column. Its text has only those
/// that its type doesn't fix.
namespace orvane_api {

inline constexpr int kTransformSize = 16;

struct TransformForm {
  std::u16string_view type;
  std::span<unsigned char const> places;  // the index in the matrix of each number in the text
  bool isInverse = false;                 // the text holds 1 / the matrix's number
};

/// The form of a type: the general one for an empty type, null for an unknown one.
TransformForm const* FindTransformForm(std::u16string_view type);

/// Sets all sixteen numbers; those that the text lacks are the identity's. Returns false for a scale of 0.
bool ParseTransform(std::u16string_view text, TransformForm const& form,
                    std::span<double, kTransformSize> values);
/// The same for numbers that are parsed already.
bool PlaceNumbers(std::span<double const> numbers, TransformForm const& form,
                  std::span<double, kTransformSize> values);
void AppendTransform(std::span<double const> values, TransformForm const& form, TextBuffer& out);

/// Whether the matrix reads back the same once `AppendTransform` has written it in this form.
bool CanExpress(TransformForm const& form, std::span<double const, kTransformSize> values);

}  // namespace orvane_api
