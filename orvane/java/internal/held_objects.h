#pragma once

#include <jni.h>

#include <atomic>
#include <memory>
#include <mutex>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "orvane/java/internal/peers.h"

namespace orvane_api {

class Object;

/// Which objects Java holds, by peers or otherwise, and the trees that they belong to. A tree is abandoned
/// when it has no such object left.
///
/// What changes or searches trees needs the lock of the natives as well. What releases peers doesn't: that
/// mustn't wait until other threads have loaded their documents.
class HeldObjects {
 public:
  static HeldObjects& Get();

  /// Each hold is released once. An object that goes ends all of its own.
  void Hold(Object* object);
  void Release(Object* object);
  /// Hands a hold over to a peer. Throws `Exception` 2 when the object isn't held any more.
  void AddPeer(JNIEnv* env, Object* object, jobject peer);
  /// A program lets go of a peer that had this address. Does nothing for one that holds nothing: it was reset
  /// before, or a program has made it of an address. Throws `Exception` 527 for an object that isn't held.
  void ReleasePeer(JNIEnv* env, jobject peer, jlong address);
  /// Releases the peers that the collector has taken. Answers whether Java holds anything still.
  bool ReleaseCollectedPeers(JNIEnv* env);

  /// The object that a peer names by its address; null when Java doesn't hold it. An address that Java was
  /// told stands for no other object as long as it has a peer with it, even one that has let go.
  Object* Find(jlong address) const;
  /// Keeps the memory of an object that is gone for that long. Answers false when Java has no such peer.
  bool KeepBlock(void* block);
  int Count(Object* object) const;
  int CountInTree(Object* root) const;

  /// Trees of which none is held yet belong together from now on.
  void Join(std::vector<Object*> const& roots);
  /// The object, which may hold others, has left the tree of that root, or was the root of its own.
  void ChangeRoot(Object* object, Object* formerRoot);
  /// For an object that goes: it stays held until it is removed, with its peers.
  Peers TakePeers(Object* object);
  void Remove(Object* object, Peers peers);

  bool HasAbandoned() const { return hasAbandoned_; }
  /// The roots of one abandoned tree, which is forgotten; none when there isn't any.
  std::vector<Object*> TakeAbandoned();

 private:
  /// One tree, or several that belong together.
  struct Tree {
    std::unordered_set<Object*> roots;
    int holds = 0;
    bool isAbandoned = false;
    std::shared_ptr<Tree> nextAbandoned;
  };
  struct Entry {
    std::shared_ptr<Tree> tree;  // null while nothing holds the object
    int holds = 0;
    bool hasBlock = false;  // the object is gone, but its memory is still there
    Peers peers;
  };
  using Entries = std::unordered_map<Object*, Entry>;
  static constexpr std::size_t kFewPeers = 4096;

  std::shared_ptr<Tree> const& UseTree(Object* root);
  void AddRoot(std::shared_ptr<Tree> const& tree, Object* root);
  void RemoveRoot(Object* root);
  void Release(Entries::iterator entry, int holds);
  void ReleaseCollected(JNIEnv* env);
  void Settle(std::shared_ptr<Tree> const& tree);

  mutable std::mutex lock_;  // none of these calls keeps it for long
  Entries objects_;
  std::size_t peersBeforeRelease_ = kFewPeers;  // how many may come until the collected ones are released
  std::unordered_map<Object*, std::shared_ptr<Tree>> trees_;  // by their roots
  std::shared_ptr<Tree> abandoned_;                           // the first of them
  std::atomic<bool> hasAbandoned_ = false;
};

}  // namespace orvane_api
