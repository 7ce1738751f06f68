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

/// The objects that Java holds, by peers or otherwise, and the trees that they belong to. A tree is abandoned
/// when Java holds none of its objects any more.
///
/// Functions that change or search trees also need the lock of the native methods. Those that release peers
/// don't, since they mustn't wait while other threads load documents.
class HeldObjects {
 public:
  static HeldObjects& Get();

  /// Each hold is released once. When an object is deleted, all its holds end.
  void Hold(Object* object);
  void Release(Object* object);
  /// Hands a hold over to a peer. Throws `Exception` 2 when the object isn't held any more.
  void AddPeer(JNIEnv* env, Object* object, jobject peer);
  /// Releases a peer whose handle was `address`. Does nothing for a peer without a hold: it was reset before,
  /// or a program has made it from an address. Throws `Exception` 527 for an object that isn't held.
  void ReleasePeer(JNIEnv* env, jobject peer, jlong address);
  /// Releases the peers that Java has collected. Returns whether Java still holds any object.
  bool ReleaseCollectedPeers(JNIEnv* env);

  /// The object at the address that a peer has; null when Java doesn't hold it. No other object gets this
  /// address as long as Java has a peer with it, even a released one.
  Object* Find(jlong address) const;
  /// Keeps a deleted object's memory as long as Java has a peer of it. Returns false if there is none.
  bool KeepBlock(void* block);
  int Count(Object* object) const;
  int CountInTree(Object* root) const;

  /// Makes several trees one unit, which is abandoned as a whole. None of them may be held yet.
  void Join(std::vector<Object*> const& roots);
  /// Must be called when an object has left the tree of `formerRoot`, or was that root and has joined a tree.
  void ChangeRoot(Object* object, Object* formerRoot);
  /// For an object that is being deleted: it stays held until `Remove`, which gets its peers back.
  Peers TakePeers(Object* object);
  void Remove(Object* object, Peers peers);

  bool HasAbandoned() const { return hasAbandoned_; }
  /// Returns the roots of one abandoned tree, and forgets it. Returns none when there is no such tree.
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
  void MarkIfAbandoned(std::shared_ptr<Tree> const& tree);

  mutable std::mutex lock_;  // none of these calls keeps it for long
  Entries objects_;
  std::size_t peersBeforeRelease_ = kFewPeers;  // how many peers may come until collected ones are released
  std::unordered_map<Object*, std::shared_ptr<Tree>> trees_;  // by their roots
  std::shared_ptr<Tree> abandoned_;                           // the first of a linked list
  std::atomic<bool> hasAbandoned_ = false;
};

}  // namespace orvane_api
