#include "orvane/model/internal/objects/document_network.h"

#include <atomic>
#include <memory>
#include <unordered_set>
#include <vector>

#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/loaded_documents.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/saved_copies.h"
#include "orvane/model/internal/objects/tree_observer.h"
#include "orvane/model/internal/objects/tree_walker.h"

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

/// Notes in both documents that references lead from one to the other, so that searches can go either way.
void Tie(Object* referrer, Object* target) {
  if (referrer == target) return;
  UseLoadedDocuments(referrer).targets.Add(target);
  UseLoadedDocuments(target).referrers.Add(referrer);
}

/// Whether a caller owns the document, or a Java program holds it.
bool IsKept(Object* document) {
  ObjectAccessGuard const store(document);
  return !store->IsLoadedForReference() || store->IsHeldByJava();
}

/// Whether the library owns the document, or will own it once a Java program has got it.
bool MayGoByItself(Object* document) {
  ObjectAccessGuard const store(document);
  return store->IsLoadedForReference() || store->IsCollectable();
}

/// A document may have been attached to another one meanwhile.
Object* GetRoot(Object* document) { return ObjectAccessGuard(document)->GetRoot(); }

/// Tells the observers of the referrer's tree when a reference leads out of it.
void TellObservers(Object* referrer, Object* target) {
  ObjectAccessGuard const root(GetRoot(referrer));
  if (root->GetObservers() && GetRoot(target) != root->GetObject())
    root->TellObservers(&TreeObserver::LeadTo, target);
}

/// A set of documents, in the order in which they were found.
class Network {
 public:
  Network() = default;
  explicit Network(std::vector<Object*> const& documents) {
    for (Object* document : documents) Add(document);
  }

  bool Contains(Object* document) const { return known_.count(document) != 0; }
  std::vector<Object*> const& GetAll() const { return documents_; }

  void Add(Object* document) {
    if (known_.insert(document).second) documents_.push_back(document);
  }
  /// Adds all documents that are tied to one of these.
  void CloseLoaded() {
    Close([&](LoadedDocuments const& loaded) {
      AddRoots(loaded.targets);
      AddRoots(loaded.referrers);
    });
  }
  /// Adds all documents that these reach, except those for which `IsKept` is true.
  void CloseUnkept() {
    Close([&](LoadedDocuments const& loaded) {
      loaded.targets.ForEach([&](Object* target) {
        Object* const document = GetRoot(target);
        if (!IsKept(document)) Add(document);
      });
    });
  }
  /// Whether a document for which `IsKept` is true reaches one of these. Adds the documents on the way.
  bool FindReferrer() {
    bool isFound = false;
    Close([&](LoadedDocuments& loaded) {
      isFound = isFound || loaded.referrers.Has([](Object* referrer) { return IsKept(GetRoot(referrer)); });
      if (!isFound) AddRoots(loaded.referrers);
    });
    return isFound;
  }

 private:
  void AddRoots(DocumentList const& documents) {
    documents.ForEach([&](Object* document) { Add(GetRoot(document)); });
  }
  /// Calls the function for each document that has ties, also for those that it adds.
  template <class Function>
  void Close(Function addNeighbours) {
    for (std::size_t next = 0; next < documents_.size(); ++next) {
      if (LoadedDocuments* const loaded = GetLoadedDocuments(documents_[next])) addNeighbours(*loaded);
    }
  }

  std::unordered_set<Object*> known_;
  std::vector<Object*> documents_;
};

bool IsReached(Object* document) { return Network({document}).FindReferrer(); }

/// The documents that only `going` keeps alive.
std::vector<Object*> FindUnneeded(std::vector<Object*> const& going) {
  Network reached(going);
  reached.CloseUnkept();
  std::vector<Object*> const others(reached.GetAll().begin() + going.size(), reached.GetAll().end());

  Network needed;
  for (Object* other : others) {
    auto const isElsewhere = [&](Object* referrer) { return !reached.Contains(GetRoot(referrer)); };
    LoadedDocuments* const loaded = GetLoadedDocuments(other);
    if (loaded && loaded->referrers.Has(isElsewhere)) needed.Add(other);
  }
  needed.CloseUnkept();

  std::vector<Object*> left;
  for (Object* other : others) {
    if (!needed.Contains(other)) left.push_back(other);
  }
  return left;
}

/// Deletes documents without searching again for those that they reach.
void DeleteAll(std::vector<Object*> const& documents) {
  for (Object* document : documents) {
    GiveToCaller(document);
    ObjectAccessGuard(document)->SetNetworkGoes();
  }
  for (Object* document : documents) delete document;
}

}  // namespace

void AddDocumentOfSameFile(Object* first, Object* further) {
  HoldTarget(first, further, true);
  Tie(further, first);
}

void JoinLoadedDocuments(Object* child, Object* root) {
  if (!IsSearchNeeded()) return;
  GiveToCaller(child);
  LoadedDocuments* const documents = GetLoadedDocuments(child);
  if (!documents) return;
  documents->targets.ForEach([&](Object* target) { Tie(root, GetRoot(target)); });
  documents->referrers.ForEach([&](Object* referrer) { Tie(GetRoot(referrer), root); });
}

void HoldTarget(Object* referrer, Object* target, bool isLoadedForIt) {
  TellObservers(referrer, target);
  if (isLoadedForIt) SetLoadedForReference(target, true);
  if (!IsSearchNeeded()) return;
  Object* const document = GetRoot(target);
  if (isLoadedForIt || MayGoByItself(document)) Tie(GetRoot(referrer), document);
}

void HoldTargets(Object* root) {
  if (!IsSearchNeeded()) return;
  TreeWalker walker(TreeWalker::Targets::kAll);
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

void GiveToCaller(Object* document) { SetLoadedForReference(document, false); }

void MakeCollectable(Object* document) {
  ObjectAccessGuard(document)->SetCollectable();
  areSomeCollectable = true;
}

void HoldByJava(Object* root) {
  ObjectAccessGuard(root)->SetHeldByJava(true);
  if (ObjectAccessGuard(root)->IsCollectable()) SetLoadedForReference(root, true);
}

void ReleaseByJava(std::vector<Object*> const& roots) {
  for (Object* root : roots) ObjectAccessGuard(root)->SetHeldByJava(false);
  std::vector<Object*> going;
  for (Object* root : roots) {
    bool const isSomebodys = IsKept(root) && IsDocument(root);
    if (!isSomebodys && !IsReached(root)) going.push_back(root);
  }
  std::vector<Object*> const left = FindUnneeded(going);
  going.insert(going.end(), left.begin(), left.end());
  DeleteAll(going);
}

void DeleteDocumentNetwork(Object* document) {
  if (!IsSearchNeeded()) return;
  GiveToCaller(document);
  if (!GetLoadedDocuments(document)) return;
  std::vector<Object*> left;
  try {
    left = FindUnneeded({document});
  } catch (std::bad_alloc const&) {
    return;  // they stay, since nobody knows which ones are still needed
  }
  DeleteAll(left);
}

}  // namespace orvane_api
