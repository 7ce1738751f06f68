#pragma once

#include <cstddef>
#include <initializer_list>
#include <optional>
#include <utility>

#include "orvane/core/containers.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/objects/tree_observer.h"

namespace orvane_api {

/// Indexes the structures of a document by id, and the revisions by name and structure, so that a program
/// that makes many of them doesn't search the document for each.
class StructureIndex final : public TreeObserver {
 public:
  /// A hash of the values by which an object is found. Different objects may have the same key.
  using Key = std::size_t;
  static Key OfStructure(String const& id);
  /// `structure` is null for a revision whose "masterRef" isn't resolved yet.
  static Key OfRevision(String const& name, Object const* structure);

  /// The structures and revisions of a document that have one of the keys, in no order. No value when other
  /// documents may have some, too: then only a search finds them all.
  static std::optional<VectorOf<Object*>> Find(Object* document, std::initializer_list<Key> keys);

  void Join(Object* object) noexcept override;
  void Leave(Object* object) noexcept override;
  void Change(Object* object) noexcept override;
  void LeadTo(Object* target) noexcept override;

 private:
  enum class Kind { kOther, kStructure, kRevision };

  static StructureIndex& Use(Object* root);

  Kind GetKind(Object const* object);
  Key GetKey(Object* object, Kind kind) const;
  void Add(Object* object);
  void AddTree(Object* top);
  /// Moves the objects that no longer have this key to their present keys.
  void UpdateEntries(Key key);
  /// Empties the index. The next `Use` fills it again.
  void Drop();

  SetOf<std::pair<Key, Object*>> objects_;  // some by keys that they no longer have
  HashMapOf<short, Kind> kinds_;            // of classes
  bool isComplete_ = false;
  bool refersToOtherDocument_ = false;
  bool refersToLooseTree_ = false;     // to an object without a document, which may soon join one
  Object const* looseRoot_ = nullptr;  // the root of that object; null if there are several
};

}  // namespace orvane_api
