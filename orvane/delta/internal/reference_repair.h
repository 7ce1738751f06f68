#pragma once

#include <functional>
#include <string>

#include "orvane/core/containers.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/objects/id_table.h"
#include "orvane/model/object.h"

/// How references follow when elements get other ids, or go.
namespace orvane_api {

using ElementSet = HashSetOf<Object*>;

/// By what other ids the references of a delta lead to their targets, once these lie in the document that it
/// is applied to.
class IdChanges {
 public:
  void Add(String const& former, String const& id) { changes_[std::u16string(former.View())] = id; }
  /// Adds changes of the ids that elements have got by these.
  void Follow(IdChanges const& later);

  /// The text of a reference, or of several, with the ids that they have now.
  String Translate(String const& text) const;
  /// Has the references of an element follow.
  void Apply(Object* element) const;

 private:
  HashMapOf<std::u16string, String> changes_;
};

/// Enters an element that has an id.
void EnterId(Object* element, IdTable& ids);

/// An attribute that had one reference, and has none left.
struct EmptiedAttribute {
  Object* owner;
  FieldDescriptor* field;
  String reference;
};

/// Drops the references in a tree that lead to deleted elements. These are the tops of trees of their own by
/// now. A reference stays when another element has its id; for a new one, the function says of the deleted
/// one whether it does. So do all of new elements: they mean what they say. The answer leaves out lists,
/// which are meant to lose what is deleted.
VectorOf<EmptiedAttribute> DropLostReferences(Object* root, ElementSet const& deleted,
                                              ElementSet const& newElements,
                                              std::function<bool(Object* deleted)> const& hasHeir);

}  // namespace orvane_api
