#pragma once

#include <functional>
#include <string>

#include "orvane/core/containers.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/objects/id_table.h"
#include "orvane/model/object.h"

/// Updates references when elements get other ids or are deleted.
namespace orvane_api {

using ElementSet = HashSetOf<Object*>;

/// Maps the ids in a delta's references to the ids that their targets have in the document that the delta is
/// applied to.
class IdChanges {
 public:
  void Add(String const& former, String const& id) { changes_[std::u16string(former.View())] = id; }
  /// Adds changes that were made after these, also of ids that these have given.
  void AddLater(IdChanges const& later);

  /// Returns the text of one or more references with the changed ids.
  String Translate(String const& text) const;
  /// Changes the ids in the references of an element.
  void Apply(Object* element) const;

 private:
  HashMapOf<std::u16string, String> changes_;
};

/// Adds the element to the table if it has an id.
void EnterId(Object* element, IdTable& ids);

/// An attribute that means something else, or nothing, without its references to deleted elements.
struct AttributeWithLoss {
  Object* owner;
  FieldDescriptor* field;
  String lost;
  String left;
};

/// Drops the references in a tree that lead to deleted elements. `deleted` holds the roots of their trees,
/// which are detached by now. A reference stays if another element has its id; if that is a new one, only if
/// `hasHeir` returns true for the deleted one. All references of new elements stay. Returns the attributes
/// that have lost some, except lists, which are meant to lose deleted elements. But a path of instances is
/// returned: it leads to another part without one of them.
VectorOf<AttributeWithLoss> DropLostReferences(Object* root, ElementSet const& deleted,
                                               ElementSet const& newElements,
                                               std::function<bool(Object* deleted)> const& hasHeir);

}  // namespace orvane_api
