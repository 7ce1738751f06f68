#pragma once

#include <jni.h>

#include "orvane/java/internal/held_objects.h"

/// Deletes the objects that Java doesn't use any more: a tree when it has no peers left, a document only when
/// no other document that is still in use leads to it either.
namespace orvane_api {

/// Holds the lock of the native methods. When a thread releases it, the trees without peers are deleted.
class CollectionLock {
 public:
  CollectionLock();
  CollectionLock(CollectionLock const&) = delete;
  CollectionLock& operator=(CollectionLock const&) = delete;
  ~CollectionLock();
};

/// Keeps an object alive, as a peer does, until it has a peer. Needs the lock.
class Hold {
 public:
  explicit Hold(Object* object) : object_(object) { HeldObjects::Get().Hold(object); }
  Hold(Hold const&) = delete;
  Hold& operator=(Hold const&) = delete;
  ~Hold() {
    if (object_) HeldObjects::Get().Release(object_);
  }

  /// Hands the hold over to a peer.
  void HandTo(JNIEnv* env, jobject peer) {
    HeldObjects::Get().AddPeer(env, object_, peer);
    object_ = nullptr;
  }

 private:
  Object* object_;
};

// Neither function waits for the lock. If another thread has it, that thread deletes the abandoned trees.

/// Releases a peer whose handle was `address`.
void ReleasePeer(JNIEnv* env, jobject peer, jlong address);
/// Releases the peers that Java has collected. Returns whether Java still holds any object.
bool ReleaseCollectedPeers(JNIEnv* env);

}  // namespace orvane_api
