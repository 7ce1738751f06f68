#include "orvane/java/internal/collection.h"

#include <algorithm>
#include <iterator>
#include <list>
#include <new>
#include <unordered_map>
#include <utility>
#include <vector>

#include "orvane/core/exception.h"
#include "orvane/java/internal/activations.h"
#include "orvane/java/internal/java_members.h"
#include "orvane/java/internal/virtual_machine.h"
#include "orvane/java/jnu.h"
#include "orvane/model/internal/objects/document_network.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/model/internal/services.h"

namespace orvane_api {
namespace {

/// What Java holds of one tree, or of several that go together.
struct HeldTree {
  std::list<Object*> roots;  // none once the tree is being destroyed
  int count = 0;
  bool isAbandoned = false;
  HeldTree* nextAbandoned = nullptr;
};

/// The peers of one object.
class Peers {
 public:
  /// Those that the collector has taken are dropped only now and then, all at once.
  void Add(JNIEnv* env, jobject peer) {
    if (peers_.size() >= limit_) DropCollected(env);
    peers_.push_back(nullptr);
    peers_.back() = env->NewWeakGlobalRef(peer);
    if (peers_.back()) return;
    peers_.pop_back();
    ThrowPending(env);
    throw std::bad_alloc();
  }

  /// Answers false when it isn't among these.
  bool Remove(JNIEnv* env, jobject peer) {
    auto const found =
        std::ranges::find_if(peers_, [&](jweak known) { return env->IsSameObject(known, peer); });
    if (found == peers_.end()) return false;
    env->DeleteWeakGlobalRef(*found);
    peers_.erase(found);
    return true;
  }

  void RemoveAll(JNIEnv* env) {
    for (jweak peer : peers_) env->DeleteWeakGlobalRef(peer);
    peers_.clear();
  }

  /// Has all forget the object. None may keep the address, whatever its class does.
  void Reset(JNIEnv* env) {
    for (jweak known : peers_) {
      if (jobject const peer = env->NewLocalRef(known)) {
        env->CallVoidMethod(peer, java::resetPeer.Get(env));
        if (env->ExceptionCheck()) {
          env->ExceptionDescribe();
          env->SetLongField(peer, java::peerHandle.Get(env), 0);
        }
        env->DeleteLocalRef(peer);
      }
    }
    RemoveAll(env);
  }

 private:
  void DropCollected(JNIEnv* env) {
    std::erase_if(peers_, [&](jweak known) {
      bool const isCollected = env->IsSameObject(known, nullptr);
      if (isCollected) env->DeleteWeakGlobalRef(known);
      return isCollected;
    });
    limit_ = std::max(kFirstLimit, 2 * peers_.size());
  }

  static constexpr std::size_t kFirstLimit = 16;

  std::vector<jweak> peers_;
  std::size_t limit_ = kFirstLimit;
};

struct HeldObject {
  HeldTree* tree = nullptr;
  int count = 0;
  Peers peers;
};

class Collection {
 public:
  static Collection& Get() {
    static auto& collection = *new Collection;  // the finaliser goes on while the process ends
    return collection;
  }

  HeldObject* Find(Object* object) {
    auto const found = objects_.find(object);
    return found == objects_.end() ? nullptr : &found->second;
  }
  HeldTree* FindTree(Object* root) {
    auto const found = trees_.find(root);
    return found == trees_.end() ? nullptr : found->second.tree;
  }

  void Join(std::vector<Object*> const& roots) {
    auto* const tree = new HeldTree;
    for (Object* root : roots) AddRoot(*tree, root);
    Settle(*tree);
  }

  HeldObject& Hold(Object* object) {
    HeldObject* held = Find(object);
    if (!held) {
      HeldTree& tree = UseTree(object->GetRoot());
      held = &objects_[object];
      held->tree = &tree;
      ObjectAccessGuard(object)->SetHasJavaPeers(true);
    }
    ++held->count;
    ++held->tree->count;
    return *held;
  }

  void Release(JNIEnv* env, Object* object, HeldObject& held) {
    HeldTree& tree = *held.tree;
    --tree.count;
    if (--held.count == 0) {
      held.peers.RemoveAll(env);
      objects_.erase(object);
      ObjectAccessGuard(object)->SetHasJavaPeers(false);
    }
    Settle(tree);
  }

  void ChangeRoot(Object* object, Object* formerRoot) {
    HeldTree* const former = FindTree(formerRoot);
    if (!former) return;
    HeldTree* tree = nullptr;
    TreeWalker walker;
    for (Object* each = object; each && former->count > 0; each = walker.Next()) {
      HeldObject* const held = Find(each);
      if (held && held->tree == former) {
        if (!tree) tree = &UseTree(object->GetRoot());
        former->count -= held->count;
        tree->count += held->count;
        held->tree = tree;
      }
      walker.Enter(each);
    }
    if (object == formerRoot) {
      RemoveRoot(object);
      ObjectAccessGuard(object)->SetHeldByJava(false);
    }
    Settle(*former);
  }

  void Reset(JNIEnv* env, Object* object) {
    RemoveRoot(object);
    auto const found = objects_.find(object);
    if (found == objects_.end()) return;
    HeldTree& tree = *found->second.tree;
    tree.count -= found->second.count;
    if (env) found->second.peers.Reset(env);
    objects_.erase(object);
    Settle(tree);
  }

  /// Destroys the trees that Java has no object of any more.
  void DestroyAbandoned() {
    while (HeldTree* const tree = abandoned_) {
      abandoned_ = tree->nextAbandoned;
      tree->isAbandoned = false;
      if (tree->count > 0) continue;
      std::vector<Object*> const roots(tree->roots.begin(), tree->roots.end());
      for (Object* root : roots) trees_.erase(root);
      delete tree;
      ReleaseByJava(roots);
    }
  }

 private:
  struct Root {
    HeldTree* tree;
    std::list<Object*>::iterator place;
  };

  HeldTree& UseTree(Object* root) {
    if (HeldTree* const known = FindTree(root)) return *known;
    auto* const tree = new HeldTree;
    AddRoot(*tree, root);
    return *tree;
  }

  void AddRoot(HeldTree& tree, Object* root) {
    tree.roots.push_back(root);
    trees_[root] = {&tree, std::prev(tree.roots.end())};
    HoldByJava(root);
  }

  void RemoveRoot(Object* root) {
    auto const found = trees_.find(root);
    if (found == trees_.end()) return;
    found->second.tree->roots.erase(found->second.place);
    trees_.erase(found);
  }

  /// Takes no memory: it may be because an object goes.
  void Settle(HeldTree& tree) {
    if (tree.count > 0 || tree.isAbandoned) return;
    if (tree.roots.empty()) {
      delete &tree;
    } else {
      tree.isAbandoned = true;
      tree.nextAbandoned = std::exchange(abandoned_, &tree);
    }
  }

  std::unordered_map<Object*, HeldObject> objects_;
  std::unordered_map<Object*, Root> trees_;
  HeldTree* abandoned_ = nullptr;  // the first of those that Java has no object of any more
};

int lockDepth = 0;

// --- What the objects tell ---

void ChangeRoot(Object* object, Object* formerRoot) {
  if (!ObjectAccessGuard(formerRoot)->IsHeldByJava()) return;
  std::lock_guard const lock(GetJavaLock());
  Collection::Get().ChangeRoot(object, formerRoot);
}

void Reset(Object* object) {
  std::lock_guard const lock(GetJavaLock());
  EndActivations(object);
  JNIEnv* const env = UseEnvironment();
  jthrowable const pending = env ? env->ExceptionOccurred() : nullptr;
  if (pending) env->ExceptionClear();
  Collection::Get().Reset(env, object);
  if (!pending) return;
  env->Throw(pending);
  env->DeleteLocalRef(pending);
}

[[maybe_unused]] bool const servesObjects = [] {
  GetJavaServices() = {
      .collectsDocuments = [] { return JNU_IsObjectGC() && JNU_IsJavaActive(); },
      .changeRoot = ChangeRoot,
      .reset = Reset,
  };
  return true;
}();

}  // namespace

CollectionLock::CollectionLock() {
  GetJavaLock().lock();
  ++lockDepth;
}

CollectionLock::~CollectionLock() {
  // What the search for the reach of documents has no memory for goes another time.
  if (lockDepth == 1) {
    try {
      Collection::Get().DestroyAbandoned();
    } catch (...) {
    }
  }
  --lockDepth;
  GetJavaLock().unlock();
}

void AddPeer(JNIEnv* env, Object* object, jobject peer) {
  java::resetPeer.Get(env);  // a thread that destroys objects may not find Java's classes
  Collection& collection = Collection::Get();
  HeldObject& held = collection.Hold(object);
  try {
    held.peers.Add(env, peer);
  } catch (...) {
    collection.Release(env, object, held);
    throw;
  }
}

void ReleasePeer(JNIEnv* env, jobject peer, jlong address) {
  Collection& collection = Collection::Get();
  auto* const object = reinterpret_cast<Object*>(address);
  HeldObject* const held = collection.Find(object);
  bool const isCurrent = env->GetLongField(peer, java::peerHandle.Get(env)) == address;
  // It was reset, or its class has cleared the address before. Only in the latter case the object knows it.
  if (!isCurrent && !(held && held->peers.Remove(env, peer))) return;
  if (!held) throw Exception(527, "-ve Java interfaceRefCount");
  collection.Release(env, object, *held);
}

void AddHold(Object* object) { Collection::Get().Hold(object); }

void ReleaseHold(Object* object) {
  Collection& collection = Collection::Get();
  if (HeldObject* const held = collection.Find(object)) collection.Release(GetEnvironment(), object, *held);
}

Holds::Holds(Array<Handle> const& targets) : targets_(targets) {
  for (Handle const& target : targets) {
    if (!target.IsObject()) continue;
    AddHold(target);
    HoldByJava(target->GetRoot());  // once more: a load takes what is there already for its caller's own
  }
}
Holds::~Holds() {
  for (Handle const& target : targets_) {
    if (target.IsObject()) ReleaseHold(target);
  }
}

void JoinTrees(std::vector<Object*> const& roots) { Collection::Get().Join(roots); }

int CountPeers(Object* object) {
  HeldObject const* const held = Collection::Get().Find(object);
  return held ? held->count : 0;
}

int CountPeersOfTree(Object* root) {
  HeldTree const* const tree = Collection::Get().FindTree(root);
  return tree ? tree->count : 0;
}

}  // namespace orvane_api
