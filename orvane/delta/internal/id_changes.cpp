/*
 * Exchanges ids in references for those that their targets have now. `Add` fills the map,
 * `Translate` uses it on written text and `Apply` on the values stored in an element. An empty new
 * id means that the reference is to go.
 */
#include "orvane/delta/internal/id_changes.h"

#include "orvane/model/internal/object_access_guard.h"
#include "orvane/model/internal/reference_values.h"
#include "orvane/model/internal/value_text.h"
#include "orvane/model/internal/values.h"

namespace orvane_api {
namespace {

/// Replaces one entry of a field; an empty text takes it out.
void SetReference(ClassData& store, FieldDescriptor* field, int index, String const& text) {
  bool const isList =
      field->GetValueForm() == ValueForm::kIdRefs || field->GetValueForm() == ValueForm::kUris;
  if (isList) {
    text.IsEmpty() ? RemoveReferenceAt(store, field, index)
                   : SetReferenceAt(store, field, index, Reference(text));
  } else {
    text.IsEmpty() ? ResetValue(store, field) : SetValue(store, field, Reference(text));
  }
}

}  // namespace

// Handles ids and fragments alike, separated by white space. With "a" changed to "b" and "c" to an
// empty text, "#a c d" becomes "#b d".
String IdChanges::Translate(String const& text) const {
  if (changes_.empty()) return text;
  String translated;
  ForEachToken(text.View(), kWhiteSpace, [&](std::u16string_view token) {
    bool const isFragment = token.starts_with(u'#');
    // `isFragment` counts as 0 or 1 here, so the "#" is cut off for the search. An unchanged token
    // is later copied whole and still has it.
    auto const change = changes_.find(std::u16string(token.substr(isFragment)));
    bool const isChanged = change != changes_.end();
    if (isChanged && change->second.IsEmpty()) return;
    if (!translated.IsEmpty()) translated += u' ';
    if (isChanged && isFragment) translated += u'#';
    translated += isChanged ? change->second : String(token);
  });
  return translated;
}

void IdChanges::Apply(Object* element) const {
  if (changes_.empty()) return;
  auto const find = [&](StoredId id) {
    auto const change = id.IsUnset() ? changes_.end() : changes_.find(std::u16string(id.ToString().View()));
    return change == changes_.end() ? nullptr : &change->second;
  };
  ObjectAccessGuard store(element);
  for (FieldData& value : store->GetValues()) {
    FieldDescriptor* const field = value.GetField();
    if (value.HoldsIds()) {
      // Goes from the last entry to the first, since an empty id removes its entry and moves the
      // later ones down. With three entries the order is 2, 1, 0, and those still to come keep
      // their index.
      for (std::size_t i = value.GetIds().size(); i-- > 0;) {
        String const* const changed = find(value.GetIds()[i]);
        if (changed) SetReference(*store, field, static_cast<int>(i), *changed);
      }
    } else if (value.HoldsURIs()) {
      for (std::size_t i = value.GetURIs().size(); i-- > 0;) {
        String const* const changed = find(value.GetURIs()[i]->GetFragment());
        // An empty id is passed on without "#", because only an empty text makes `SetReference`
        // remove the entry.
        if (changed)
          SetReference(*store, field, static_cast<int>(i), changed->IsEmpty() ? *changed : "#" + *changed);
      }
    }
  }
}

}  // namespace orvane_api
