/*
 * Counts how often Java holds each object and adds the counts up per tree, so that a tree without
 * holds can be found and deleted. A hold starts in `Hold`, may pass to a peer in `AddPeer`, and
 * ends with a release, with the collection of the peer or in `Remove`. A tree whose sum falls to 0
 * goes on a list, from which `TakeAbandoned` hands out one tree per call. The public functions
 * take `lock_`, which isn't recursive, so the private ones expect it to be taken already and must
 * not call the public ones.
 */
#include "orvane/java/internal/held_objects.h"

#include <algorithm>
#include <utility>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/java/internal/java_members.h"
#include "orvane/java/internal/virtual_machine.h"
#include "orvane/model/internal/objects/document_network.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/tree_walker.h"

namespace orvane_api {

HeldObjects& HeldObjects::Get() {
  static auto& objects = *new HeldObjects;  // never destroyed: Java goes on while the process ends
  return objects;
}

// --- Holds ---

void HeldObjects::Hold(Object* object) {
  std::lock_guard const lock(lock_);
  Entry& entry = objects_[object];
  // An entry may outlive its holds while it still has released peers. It has no tree then, so the
  // first new hold looks the tree up again.
  if (entry.holds == 0) {
    ObjectAccessGuard(object)->SetKnownToJava();
    entry.tree = UseTree(object->GetRoot());
  }
  ++entry.holds;
  ++entry.tree->holds;
}

void HeldObjects::Release(Object* object) {
  std::lock_guard const lock(lock_);
  auto const entry = objects_.find(object);
  if (entry != objects_.end() && entry->second.holds > 0) Release(entry, 1);
}

/// Releases holds of an object. Removes its entry when there are neither holds nor peers any more.
void HeldObjects::Release(Entries::iterator known, int holds) {
  // `holds` may be 0: `ReleaseCollected` and `Remove` also come here just to drop an entry that
  // has become empty. `entry.tree` may be null in that case, so it is used only for a positive
  // number.
  Entry& entry = known->second;
  entry.holds -= holds;
  if (holds > 0) {
    entry.tree->holds -= holds;
    MarkIfAbandoned(entry.tree);
    if (entry.holds == 0) entry.tree.reset();
  }
  if (entry.holds > 0 || !entry.peers.IsEmpty()) return;
  // The object was deleted while peers still had its address. The last of them is gone, so the
  // address may be used again.
  if (entry.hasBlock) Allocator::deallocate(known->first);
  objects_.erase(known);
}

void HeldObjects::AddPeer(JNIEnv* env, Object* object, jobject peer) {
  jweak const reference = Peers::Refer(env, peer);
  std::lock_guard const lock(lock_);
  auto const entry = objects_.find(object);
  if (entry == objects_.end() || entry->second.holds == 0) {
    env->DeleteWeakGlobalRef(reference);
    throw Exception(kFailure, "The object went while its peer was made.");
  }
  // The number of holds stays as it is, since the peer takes over the caller's hold.
  entry->second.peers.Add(reference);
  if (--peersBeforeRelease_ == 0) ReleaseCollected(env);
}

void HeldObjects::ReleasePeer(JNIEnv* env, jobject peer, jlong address) {
  std::lock_guard const lock(lock_);
  auto const entry = objects_.find(reinterpret_cast<Object*>(address));
  if (entry != objects_.end() && entry->second.holds > 0) {
    if (entry->second.peers.Release(env, peer)) Release(entry, 1);
  } else if (env->GetLongField(peer, java::peerHandle.Get(env)) == address) {
    throw Exception(kStoreFailure, "-ve Java interfaceRefCount");
  }
}

bool HeldObjects::ReleaseCollectedPeers(JNIEnv* env) {
  std::lock_guard const lock(lock_);
  ReleaseCollected(env);
  // Released peers don't count: programs may keep them for ever, and the caller's class with them.
  return std::ranges::any_of(objects_, [](auto const& entry) { return entry.second.holds > 0; });
}

void HeldObjects::ReleaseCollected(JNIEnv* env) {
  std::size_t left = 0;
  for (auto next = objects_.begin(); next != objects_.end();) {
    // The iterator moves on first because `Release` may erase this entry. The peers are counted
    // before that call for the same reason.
    auto const entry = next++;
    int const collected = entry->second.peers.RemoveCollected(env);
    left += entry->second.peers.GetCount();
    Release(entry, collected);
  }
  // With 100 peers left, the next sweep comes after 4096 new ones; with 10000 left, after 10000.
  // This spreads the cost of a long sweep over many new peers.
  peersBeforeRelease_ = std::max(kFewPeers, left);
}

Object* HeldObjects::Find(jlong address) const {
  // The address may be out of date, so it is just looked up as a key and not dereferenced.
  auto* const object = reinterpret_cast<Object*>(address);
  return Count(object) > 0 ? object : nullptr;
}

bool HeldObjects::KeepBlock(void* block) {
  std::lock_guard const lock(lock_);
  auto const entry = objects_.find(static_cast<Object*>(block));
  if (entry == objects_.end()) return false;
  return entry->second.hasBlock = true;
}

int HeldObjects::Count(Object* object) const {
  std::lock_guard const lock(lock_);
  auto const entry = objects_.find(object);
  return entry == objects_.end() ? 0 : entry->second.holds;
}

int HeldObjects::CountInTree(Object* root) const {
  std::lock_guard const lock(lock_);
  auto const tree = trees_.find(root);
  return tree == trees_.end() ? 0 : tree->second->holds;
}

// --- Trees ---

void HeldObjects::Join(std::vector<Object*> const& roots) {
  std::lock_guard const lock(lock_);
  auto const tree = std::make_shared<Tree>();
  for (Object* root : roots) AddRoot(tree, root);
  // The new unit has no holds, so it is listed at once. `TakeAbandoned` skips it if it is held by
  // then.
  MarkIfAbandoned(tree);
}

void HeldObjects::ChangeRoot(Object* object, Object* formerRoot) {
  std::lock_guard const lock(lock_);
  auto const known = trees_.find(formerRoot);
  if (known == trees_.end()) return;
  // This must be a copy, since `RemoveRoot` below erases the pointer in the map.
  std::shared_ptr<Tree> const former = known->second;
  std::shared_ptr<Tree> tree;
  TreeWalker walker;
  for (Object* each = object; each && former->holds > 0; each = walker.Next()) {
    auto const entry = objects_.find(each);
    if (entry != objects_.end() && entry->second.tree == former) {
      // The new tree is looked up at the first held object, so a part without holds creates no
      // record. If 2 of 5 holds belong to moved objects, the former tree keeps 3 and the new one
      // gains 2. The walk ends early once the former tree has none left to move.
      if (!tree) tree = UseTree(object->GetRoot());
      former->holds -= entry->second.holds;
      tree->holds += entry->second.holds;
      entry->second.tree = tree;
    }
    walker.Enter(each);
  }
  if (object == formerRoot) {
    RemoveRoot(object);
    ObjectAccessGuard(object)->SetHeldByJava(false);
  }
  MarkIfAbandoned(former);
}

Peers HeldObjects::TakePeers(Object* object) {
  std::lock_guard const lock(lock_);
  auto const entry = objects_.find(object);
  return entry == objects_.end() ? Peers() : std::exchange(entry->second.peers, Peers());
}

void HeldObjects::Remove(Object* object, Peers peers) {
  std::lock_guard const lock(lock_);
  RemoveRoot(object);
  auto const entry = objects_.find(object);
  if (entry == objects_.end()) return;
  entry->second.peers = std::move(peers);
  Release(entry, entry->second.holds);
}

std::vector<Object*> HeldObjects::TakeAbandoned() {
  std::lock_guard const lock(lock_);
  while (std::shared_ptr<Tree> const tree = abandoned_) {
    abandoned_ = std::exchange(tree->nextAbandoned, nullptr);
    hasAbandoned_ = abandoned_ != nullptr;
    tree->isAbandoned = false;
    // The tree may have been held again since it was marked, or have lost its roots. Its flag is
    // already cleared, so it can be marked again later.
    if (tree->holds > 0 || tree->roots.empty()) continue;
    std::vector<Object*> roots(tree->roots.begin(), tree->roots.end());
    for (Object* root : roots) trees_.erase(root);
    return roots;
  }
  return {};
}

std::shared_ptr<HeldObjects::Tree> const& HeldObjects::UseTree(Object* root) {
  auto const known = trees_.find(root);
  if (known != trees_.end()) return known->second;
  AddRoot(std::make_shared<Tree>(), root);
  return trees_.at(root);
}

void HeldObjects::AddRoot(std::shared_ptr<Tree> const& tree, Object* root) {
  tree->roots.insert(root);
  trees_[root] = tree;
  HoldByJava(root);
}

void HeldObjects::RemoveRoot(Object* root) {
  auto const known = trees_.find(root);
  if (known == trees_.end()) return;
  known->second->roots.erase(root);
  trees_.erase(known);
}

/// Marks a tree without holds as abandoned. Never allocates, since it also runs when an object is deleted.
void HeldObjects::MarkIfAbandoned(std::shared_ptr<Tree> const& tree) {
  if (tree->holds > 0 || tree->isAbandoned) return;
  // The flag keeps a tree from being linked twice, which would break the list. The list shares
  // ownership, so the tree outlives its last entry.
  tree->isAbandoned = true;
  tree->nextAbandoned = std::exchange(abandoned_, tree);
  hasAbandoned_ = true;
}

}  // namespace orvane_api
