#pragma once

#include <string_view>

#include "orvane/core/result.h"

namespace orvane_api {

class Object;

/// Documents of older versions have "BoxBound" and "SphereBound" elements with a child element for each
/// corner, centre or radius. They are read into a "Bound" with its one list of values.
struct BoundForm {
  char16_t const* element;
  char const* type;
};
/// Null for any other element.
BoundForm const* FindBoundForm(std::u16string_view element);

/// The numbers that one of those child elements holds.
struct BoundPart {
  char16_t const* element;
  int first;  // among the bound's values
  int count;
  int size;  // of the whole list
};
BoundPart const* FindBoundPart(std::u16string_view element);

void SetBoundPart(Object* bound, BoundPart const& part, std::u16string_view text, Result& result);
/// Gives a bound its type once all of its values are there, and turns the corners of a box into its centre
/// and half of its extents.
void CompleteBound(Object* bound, BoundForm const& form, Result& result);

}  // namespace orvane_api
