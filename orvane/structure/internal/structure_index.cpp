/*
 * Answers lookups of structures by id and of revisions by name and structure from an ordered set
 * of pairs of key and object. `Find` gets the index through `Use`, which fills it with one walk
 * over the tree if it isn't complete, and corrects old entries under the wanted keys before it
 * reads them. The notifications in between add entries, note references out of the tree, or empty
 * the index until `Use` fills it again.
 */
#include "orvane/structure/internal/structure_index.h"

#include <functional>
#include <string_view>

#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/structure/internal/steps.h"

namespace orvane_api {
namespace {

std::size_t Hash(String const& text) { return std::hash<std::u16string_view>()(text.View()); }

String GetText(Object const* object, char const* attribute) {
  String text;
  object->GetAttributeValue(attribute, text);
  return text;
}

}  // namespace

// --- Finding ---

StructureIndex::Key StructureIndex::OfStructure(String const& id) { return Hash(id); }

StructureIndex::Key StructureIndex::OfRevision(String const& name, Object const* structure) {
  return Hash(name) * 31 + std::hash<Object const*>()(structure);
}

std::optional<VectorOf<Object*>> StructureIndex::Find(Object* document, std::initializer_list<Key> keys) {
  if (document->GetOwner()) return std::nullopt;  // the index is that of the whole tree
  StructureIndex& index = Use(document);
  if (index.refersToOtherDocument_ || index.refersToLooseTree_) return std::nullopt;
  // An object may have changed from one of these keys to another, so update all of them before reading any.
  for (Key const key : keys) index.UpdateEntries(key);
  VectorOf<Object*> found;
  for (Key const key : keys) {
    auto const first = index.objects_.lower_bound({key, nullptr});
    // Pairs are sorted by key first, so the objects of one key are neighbours. Different values
    // with equal hashes end up here too, so a caller has to compare the values itself.
    for (auto next = first; next != index.objects_.end() && next->first == key; ++next)
      found.push_back(next->second);
  }
  return found;
}

void StructureIndex::UpdateEntries(Key key) {
  auto next = objects_.lower_bound({key, nullptr});
  while (next != objects_.end() && next->first == key) {
    // Step on first, because `extract` takes this entry out of the set. If the object already has
    // an entry with its present key, `insert` keeps that one and the old entry vanishes.
    auto const entry = next++;
    Key const current = GetKey(entry->second, GetKind(entry->second));
    if (current == key) continue;
    auto moved = objects_.extract(entry);
    moved.value().first = current;
    objects_.insert(std::move(moved));
  }
}

StructureIndex& StructureIndex::Use(Object* root) {
  auto& index = UseObserver<StructureIndex>(root);
  if (index.isComplete_) return index;
  index.Drop();
  // Reset before the walk, because `AddTree` may set them again through `LeadTo`. If the walk
  // throws, `isComplete_` stays false and the next call starts over.
  index.refersToOtherDocument_ = index.refersToLooseTree_ = false;
  index.AddTree(root);
  index.isComplete_ = true;
  return index;
}

// --- The index ---

StructureIndex::Kind StructureIndex::GetKind(Object const* object) {
  auto const known = kinds_.find(object->Is());
  if (known != kinds_.end()) return known->second;
  Kind kind = Kind::kOther;
  if (IsKindOf(object, u"Structure")) kind = Kind::kStructure;
  if (IsKindOf(object, u"StructureRevision")) kind = Kind::kRevision;
  kinds_.emplace(object->Is(), kind);
  return kind;
}

StructureIndex::Key StructureIndex::GetKey(Object* object, Kind kind) const {
  if (kind == Kind::kStructure) {
    return OfStructure(GetText(object, Is(object, u"Product") ? "productId" : "catalogueId"));
  }
  Targets masters;
  ReadTargets(object, u"masterRef", masters);
  return OfRevision(GetText(object, "revision"), masters.empty() ? nullptr : masters[0].object);
}

void StructureIndex::Add(Object* object) {
  Kind const kind = GetKind(object);
  if (kind != Kind::kOther) objects_.emplace(GetKey(object, kind), object);
}

void StructureIndex::AddTree(Object* top) {
  TreeWalker walker(TreeWalker::Targets::kAll);
  Add(top);
  walker.Enter(top);
  while (Object* const object = walker.Next()) {
    if (walker.IsReferenceTarget()) {
      if (object->GetRoot() != top->GetRoot()) LeadTo(object);
    } else {
      Add(object);
      walker.Enter(object);
    }
  }
}

void StructureIndex::Drop() {
  isComplete_ = false;
  objects_.clear();
}

// --- Changes in the tree ---

void StructureIndex::Join(Object* object) noexcept {
  if (!isComplete_) return;
  if (refersToLooseTree_ && object != looseRoot_) return Drop();
  refersToLooseTree_ = false;  // the tree of that object has joined
  try {
    AddTree(object);
  } catch (...) {
    Drop();
  }
}

void StructureIndex::Leave(Object* object) noexcept {
  if (!isComplete_) return;
  // An entry may still have an old key, so removing a leaving object by its present key could miss
  // a pointer to it. One structure or revision in the leaving tree therefore empties the whole
  // index.
  try {
    ForEachInTree(object, [&](Object* each) {
      if (GetKind(each) != Kind::kOther) isComplete_ = false;
    });
  } catch (...) {
    isComplete_ = false;
  }
  if (!isComplete_) Drop();
}

void StructureIndex::Change(Object* object) noexcept {
  if (!isComplete_) return;
  try {
    // The entry with the former key stays until `UpdateEntries` meets it. If the key is the same,
    // the set doesn't change.
    Add(object);
  } catch (...) {
    Drop();
  }
}

void StructureIndex::LeadTo(Object* target) noexcept {
  try {
    if (target->GetDocumentBase()) {
      refersToOtherDocument_ = true;
      return;
    }
    Object const* const root = target->GetRoot();
    // Roots A, A, B give A, A, null, and null then stays, as no root equals it. With null, `Join`
    // drops the index whichever object joins.
    looseRoot_ = !refersToLooseTree_ || looseRoot_ == root ? root : nullptr;
    refersToLooseTree_ = true;
  } catch (...) {
    refersToOtherDocument_ = true;
  }
}

}  // namespace orvane_api
