#pragma once

#include <span>
#include <string_view>

#include "orvane/model/internal/encoding/value_text.h"

/// A "Transform" element holds the sixteen numbers of a matrix, column by column, but its text only those
/// that its type leaves open.
namespace orvane_api {

inline constexpr int kTransformSize = 16;

struct TransformForm {
  std::u16string_view type;
  std::span<unsigned char const> places;  // of the text's numbers in the matrix
  bool isInverse = false;                 // the text holds 1 / the number
};

/// The form of a type, the general one for no type; null for a word that is none.
TransformForm const* FindTransformForm(std::u16string_view type);

/// Gives sixteen numbers; those that the text lacks are the identity's. Answers false for a scale of 0.
bool ParseTransform(std::u16string_view text, TransformForm const& form,
                    std::span<double, kTransformSize> values);
/// The same for the numbers themselves.
bool PlaceNumbers(std::span<double const> numbers, TransformForm const& form,
                  std::span<double, kTransformSize> values);
void AppendTransform(std::span<double const> values, TransformForm const& form, TextBuffer& out);

/// Whether the numbers survive being written in a form.
bool CanExpress(TransformForm const& form, std::span<double const, kTransformSize> values);

}  // namespace orvane_api
