#include "orvane/model/internal/document_network.h"

#include <atomic>
#include <unordered_set>
#include <vector>

#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/class_data.h"
#include "orvane/model/internal/loaded_documents.h"
#include "orvane/model/internal/object_access_guard.h"
#include "orvane/model/internal/tree_walker.h"

namespace orvane_api {

namespace {

/// How many documents there are that were loaded for references. Without any, nothing has to be searched.
std::atomic<int> loadedCount = 0;

LoadedDocuments* GetLoadedDocuments(Object* root) {
  return static_cast<LoadedDocuments*>(ObjectAccessGuard(root)->GetExtension(ClassData::kLoadedDocuments));
}

void SetLoadedForReference(Object* document, bool isLoaded) {
  ObjectAccessGuard store(document);
  if (store->IsLoadedForReference() == isLoaded) return;
  store->SetLoadedForReference(isLoaded);
  loadedCount += isLoaded ? 1 : -1;
}

void Tie(Object* from, Object* to) {
  LoadedDocuments* documents = GetLoadedDocuments(from);
  if (!documents) {
    ObjectAccessGuard(from)->SetExtension(ClassData::kLoadedDocuments, documents = New<LoadedDocuments>());
  }
  documents->Add(to);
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
    for (std::size_t next = 0; next < documents_.size(); ++next) AddLoaded(documents_[next]);
  }
  /// Adds all documents that are reached from the ones behind the first so many.
  void Close(std::size_t first) {
    for (std::size_t next = first; next < documents_.size(); ++next) AddNeighbours(documents_[next]);
  }

 private:
  void AddLoaded(Object* document) {
    if (LoadedDocuments* loaded = GetLoadedDocuments(document)) {
      // A document may lie within another by now.
      loaded->ForEach([&](Object* further) { Add(ObjectAccessGuard(further)->GetRoot()); });
    }
  }

  void AddNeighbours(Object* document) {
    AddLoaded(document);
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

}  // namespace

void AddLoadedDocument(Object* referrer, Object* loaded) {
  SetLoadedForReference(loaded, true);
  Object* root = ObjectAccessGuard(referrer)->GetRoot();
  Tie(root, loaded);
  Tie(loaded, root);  // so that it is found to be in use when another referrer goes
}

void JoinLoadedDocuments(Object* child, Object* root) {
  if (loadedCount == 0) return;
  KeepDocument(child);
  LoadedDocuments* const documents = GetLoadedDocuments(child);
  if (documents) documents->ForEach([&](Object* document) { Tie(root, document); });
}

void HoldTarget(Object* referrer, Object* target) {
  if (loadedCount == 0) return;
  Object* const document = ObjectAccessGuard(target)->GetRoot();
  Object* const root = ObjectAccessGuard(referrer)->GetRoot();
  if (root == document || !ObjectAccessGuard(document)->IsLoadedForReference()) return;
  Tie(root, document);
  Tie(document, root);
}

void HoldTargets(Object* root) {
  if (loadedCount == 0) return;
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

void DeleteDocumentNetwork(Object* document) {
  if (loadedCount == 0) return;
  KeepDocument(document);
  ClassDescriptorImpl* documentClass = ObjectAccessGuard(document)->GetClass();
  bool const isDocument = documentClass && documentClass->IsDocumentBase();
  if (!isDocument && !GetLoadedDocuments(document)) return;
  Network reached;
  reached.Add(document);
  reached.Close(0);

  Network kept;
  kept.Add(document);
  for (Object* other : reached.GetAll()) {
    if (!ObjectAccessGuard(other)->IsLoadedForReference()) kept.Add(other);
  }
  kept.Close(1);

  std::vector<Object*> left;
  for (Object* other : reached.GetAll()) {
    if (!kept.Contains(other)) left.push_back(other);
  }
  // They form one network, which has been searched by now.
  for (Object* other : left) KeepDocument(other);
  for (Object* other : left) ObjectAccessGuard(other)->SetNetworkGoes();
  for (Object* other : left) delete other;
}

}  // namespace orvane_api
