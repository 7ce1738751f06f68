#pragma once

#include <jni.h>

#include <vector>

#include "orvane/core/array.h"
#include "orvane/core/handle.h"

/// Which objects Java holds, and when they go. A tree goes with the last peer of any of its objects, a
/// document once no other that somebody has reaches it either.
namespace orvane_api {

class Object;

/// Holds the lock of the natives. When a thread lets go of it, the trees go that Java has no object of any
/// more.
class CollectionLock {
 public:
  CollectionLock();
  CollectionLock(CollectionLock const&) = delete;
  CollectionLock& operator=(CollectionLock const&) = delete;
  ~CollectionLock();
};

// To be called with the lock held.

/// Counts a new peer of an object.
void AddPeer(JNIEnv* env, Object* object, jobject peer);
/// Java lets go of a peer that had this address. Does nothing for one that was reset before, even if another
/// object lies there by now. Throws `Exception` 527 for an object without peers.
void ReleasePeer(JNIEnv* env, jobject peer, jlong address);

/// The same for something else that holds an object.
void AddHold(Object* object);
void ReleaseHold(Object* object);

/// Trees of which none has peers yet go together from now on, with the last peer of all.
void JoinTrees(std::vector<Object*> const& roots);

/// Holds what a native has loaded until Java has it.
class Holds {
 public:
  /// Handles that aren't of objects count for nothing.
  explicit Holds(Array<Handle> const& targets);
  Holds(Holds const&) = delete;
  Holds& operator=(Holds const&) = delete;
  ~Holds();

 private:
  Array<Handle> const& targets_;
};

/// The numbers of peers and holds.
int CountPeers(Object* object);
int CountPeersOfTree(Object* root);

}  // namespace orvane_api
