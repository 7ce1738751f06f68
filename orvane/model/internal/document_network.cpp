#include "orvane/model/internal/document_network.h"

#include <atomic>
#include <memory>
#include <unordered_set>
#include <vector>

#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/class_data.h"
#include "orvane/model/internal/document_place.h"
#include "orvane/model/internal/loaded_documents.h"
#include "orvane/model/internal/object_access_guard.h"
#include "orvane/model/internal/tree_walker.h"

namespace orvane_api {

namespace {

/// How many documents there are that were loaded for references. Without any, nothing has to be searched,
/// unless Java programs may get documents.
std::atomic<int> loadedCount = 0;
std::atomic<bool> areSomeCollectable = false;

bool IsSearchNeeded() { return loadedCount != 0 || areSomeCollectable; }

LoadedDocuments* GetLoadedDocuments(Object* root) {
  return static_cast<LoadedDocuments*>(ObjectAccessGuard(root)->GetExtension(ClassData::kLoadedDocuments));
}

void SetLoadedForReference(Object* document, bool isLoaded) {
  ObjectAccessGuard store(document);
  if (store->IsLoadedForReference() == isLoaded) return;
  store->SetLoadedForReference(isLoaded);
  loadedCount += isLoaded ? 1 : -1;
}

LoadedDocuments& UseLoadedDocuments(Object* root) {
  if (LoadedDocuments* documents = GetLoadedDocuments(root)) return *documents;
  std::unique_ptr<LoadedDocuments> documents(New<LoadedDocuments>());
  return *ObjectAccessGuard(root)->AddExtension(ClassData::kLoadedDocuments, std::move(documents));
}

/// References lead from one document to the other. Each knows, so that the one is found to be in use when
/// another referrer goes.
void Tie(Object* referrer, Object* target) {
  if (referrer == target) return;
  UseLoadedDocuments(referrer).Add(target, false);
  UseLoadedDocuments(target).Add(referrer, true);
}

/// Without binding the class, which takes memory: the object may be about to go.
/// Whether somebody has the document, or may get it in his turn.
bool IsKept(Object* document) {
  ObjectAccessGuard const store(document);
  return !store->IsLoadedForReference() || store->IsHeldByJava();
}

/// A set of documents, in the order in which they were found.
class Network {
 public:
  bool Contains(Object* document) const { return known_.count(document) != 0; }
  std::vector<Object*> const& GetAll() const { return documents_; }

  void Add(Object* document) {
    if (known_.insert(document).second) documents_.push_back(document);
  }
  /// Adds all documents that are tied to one of these by a load.
  void CloseLoaded() {
    for (std::size_t next = 0; next < documents_.size(); ++next) AddLoaded(documents_[next], kBoth);
  }
  /// Adds all that have references to one of these, until somebody has one of them. Answers whether it is so.
  bool CloseReferrers() {
    for (std::size_t next = 0; next < documents_.size(); ++next) {
      if (next > 0 && IsKept(documents_[next])) return true;
      AddLoaded(documents_[next], kReferrers);
    }
    return false;
  }
  /// Adds all documents that are reached from the first, and their neighbours, up to those that are kept.
  void CloseUnkept() {
    for (std::size_t next = 0; next < documents_.size(); ++next) {
      if (next == 0 || !IsKept(documents_[next])) AddNeighbours(documents_[next], kBoth);
    }
  }
  /// Adds all documents that are reached from the ones behind the first.
  void CloseKept() {
    for (std::size_t next = 1; next < documents_.size(); ++next) AddNeighbours(documents_[next], kTargets);
  }

 private:
  enum Direction : unsigned { kTargets = 1, kReferrers = 2, kBoth = 3 };

  void AddLoaded(Object* document, Direction direction) {
    LoadedDocuments* const loaded = GetLoadedDocuments(document);
    if (!loaded) return;
    loaded->ForEach([&](Object* further, bool isReferrer) {
      // A document may lie within another by now.
      if (direction & (isReferrer ? kReferrers : kTargets)) Add(ObjectAccessGuard(further)->GetRoot());
    });
  }

  void AddNeighbours(Object* document, Direction direction) {
    AddLoaded(document, direction);
    TreeWalker walker(true);
    walker.Enter(document);
    while (Object* object = walker.Next()) {
      if (walker.IsReferenceTarget()) {
        Add(ObjectAccessGuard(object)->GetRoot());
      } else {
        walker.Enter(object);
      }
    }
  }

  std::unordered_set<Object*> known_;
  std::vector<Object*> documents_;
};

/// The documents that nobody needs any more once this one goes.
std::vector<Object*> FindUnneeded(Object* document) {
  std::vector<Object*> left;
  if (!IsDocument(document) && !GetLoadedDocuments(document)) return left;
  Network reached;
  reached.Add(document);
  reached.CloseUnkept();

  Network kept;
  kept.Add(document);
  for (Object* other : reached.GetAll()) {
    if (IsKept(other)) kept.Add(other);
  }
  if (kept.GetAll().size() == reached.GetAll().size()) return left;
  kept.CloseKept();

  for (Object* other : reached.GetAll()) {
    if (!kept.Contains(other)) left.push_back(other);
  }
  return left;
}

}  // namespace

void AddLoadedDocument(Object* referrer, Object* loaded) {
  SetLoadedForReference(loaded, true);
  Tie(ObjectAccessGuard(referrer)->GetRoot(), loaded);
}

void AddDocumentOfSameFile(Object* first, Object* further) {
  AddLoadedDocument(first, further);
  Tie(further, first);
}

void JoinLoadedDocuments(Object* child, Object* root) {
  if (!IsSearchNeeded()) return;
  KeepDocument(child);
  LoadedDocuments* const documents = GetLoadedDocuments(child);
  if (!documents) return;
  documents->ForEach([&](Object* document, bool isReferrer) {
    Object* const other = ObjectAccessGuard(document)->GetRoot();
    isReferrer ? Tie(other, root) : Tie(root, other);
  });
}

void HoldTarget(Object* referrer, Object* target) {
  if (!IsSearchNeeded()) return;
  Object* const document = ObjectAccessGuard(target)->GetRoot();
  ObjectAccessGuard const store(document);
  if (store->IsLoadedForReference() || store->IsCollectable()) {
    Tie(ObjectAccessGuard(referrer)->GetRoot(), document);
  }
}

void HoldTargets(Object* root) {
  if (!IsSearchNeeded()) return;
  TreeWalker walker(true);
  walker.Enter(root);
  while (Object* next = walker.Next()) {
    if (walker.IsReferenceTarget()) {
      HoldTarget(root, next);
    } else {
      walker.Enter(next);
    }
  }
}

std::vector<Object*> GetLoadedNetwork(Object* document) {
  Network network;
  network.Add(document);
  network.CloseLoaded();
  return network.GetAll();
}

void KeepDocument(Object* document) { SetLoadedForReference(document, false); }

void MakeCollectable(Object* document) {
  ObjectAccessGuard(document)->SetCollectable();
  areSomeCollectable = true;
}

void HoldByJava(Object* root) {
  ObjectAccessGuard store(root);
  store->SetHeldByJava(true);
  if (store->IsCollectable()) SetLoadedForReference(root, true);
}

void ReleaseByJava(Object* root) {
  ObjectAccessGuard(root)->SetHeldByJava(false);
  if (IsKept(root) && IsDocument(root)) return;
  Network referrers;
  referrers.Add(root);
  if (!referrers.CloseReferrers()) delete root;
}

void DeleteDocumentNetwork(Object* document) {
  if (!IsSearchNeeded()) return;
  KeepDocument(document);
  std::vector<Object*> left;
  try {
    left = FindUnneeded(document);
  } catch (std::bad_alloc const&) {
    return;  // they stay, since nobody knows which ones are still needed
  }
  // They form one network, which has been searched by now.
  for (Object* other : left) KeepDocument(other);
  for (Object* other : left) ObjectAccessGuard(other)->SetNetworkGoes();
  for (Object* other : left) delete other;
}

}  // namespace orvane_api
