#pragma once

#include <cstddef>
#include <initializer_list>
#include <optional>
#include <utility>

#include "orvane/core/containers.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/objects/tree_observer.h"

namespace orvane_api {

/// Knows the structures of a document by their ids, and the revisions by their names and structures. So
/// whoever makes many of them doesn't search the document for each.
class StructureIndex final : public TreeObserver {
 public:
  /// Says what an object is looked for by. Others may have the same.
  using Key = std::size_t;
  static Key OfStructure(String const& id);
  /// Null stands for a structure that isn't known yet.
  static Key OfRevision(String const& name, Object const* structure);

  /// The structures and revisions of a document that have one of the keys, in no order. Nothing for a
  /// document that refers to others: what is sought may lie there, too, and only a search tells.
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
  /// Moves what no longer has the key to the one that it has.
  void PutRight(Key key);
  /// It is made anew when it is asked again.
  void Drop();

  SetOf<std::pair<Key, Object*>> objects_;  // also by keys that they no longer have
  HashMapOf<short, Kind> kinds_;            // of classes
  bool isComplete_ = false;
  bool leadsAway_ = false;         // to another document
  bool leadsAstray_ = false;       // to what lies in no document, and may soon be in any
  Object const* stray_ = nullptr;  // the root of that, if it is a single tree
};

}  // namespace orvane_api
