/*
 * Translates the older bound elements by two tables, one for the forms and one for their child
 * elements. SetBoundPart writes the numbers of each child into its own range of the list, and
 * CompleteBound must follow once, after the last child. A second call would take centre and
 * extents for corners and convert them again.
 */
#include "orvane/documents/internal/reading/element_bounds.h"

#include <algorithm>

#include "orvane/model/internal/encoding/value_text.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/object.h"

namespace orvane_api {
namespace {

constexpr BoundForm kForms[] = {{u"BoxBound", "box"}, {u"SphereBound", "sphere"}};
// The numbers are first, count and size: "HighCorner" fills values 3 to 5 of 6, "Radius" value 3
// of 4.
constexpr BoundPart kParts[] = {
    {u"LowCorner", 0, 3, 6}, {u"HighCorner", 3, 3, 6}, {u"Centre", 0, 3, 4}, {u"Radius", 3, 1, 4}};

template <class Entry, std::size_t size>
Entry const* Find(Entry const (&table)[size], std::u16string_view element) {
  auto found = std::find_if(std::begin(table), std::end(table),
                            [&](Entry const& entry) { return element == entry.element; });
  return found == std::end(table) ? nullptr : found;
}

Array<double> GetValues(Object* bound, int size) {
  Array<double> values;
  bound->GetAttributeValue("values", values);
  // Fills up with zeros, so the parts may come in any order and a missing corner counts as 0, 0,
  // 0.
  if (values.GetSize() < size) values.SetSizeEx(size, 0);
  return values;
}

}  // namespace

BoundForm const* FindBoundForm(std::u16string_view element) { return Find(kForms, element); }
BoundPart const* FindBoundPart(std::u16string_view element) { return Find(kParts, element); }

void SetBoundPart(Object* bound, BoundPart const& part, std::u16string_view text, Result& result) {
  Array<double> values = GetValues(bound, part.size);
  ParseNumbers(text, std::span<double>(values.GetData() + part.first, part.count));
  result.Merge(bound->SetAttributeValue("values", values));
}

void CompleteBound(Object* bound, BoundForm const& form, Result& result) {
  // Compares addresses, so `form` has to be the table entry that FindBoundForm returned, not a
  // copy of it.
  if (&form == FindBoundForm(u"BoxBound")) {
    Array<double> values = GetValues(bound, 6);
    for (int i = 0; i < 3; ++i) {
      // Both corners are read before either is overwritten. Low 2 and high 6 become centre 4 and
      // half extent 2.
      double low = values[i], high = values[i + 3];
      values[i] = (low + high) * 0.5;
      values[i + 3] = (high - low) * 0.5;
    }
    result.Merge(bound->SetAttributeValue("values", values));
  }
  result.Merge(bound->SetAttributeValue("type", String(form.type)));
}

}  // namespace orvane_api
