#pragma once

#include <jni.h>

#include "orvane/java/internal/held_objects.h"

/// When the objects go that Java holds: a tree with the last peer of any of its objects, a document once no
/// other that somebody has reaches it either.
namespace orvane_api {

/// Holds the lock of the natives. When a thread lets go of it, the trees go that Java has no object of any
/// more.
class CollectionLock {
 public:
  CollectionLock();
  CollectionLock(CollectionLock const&) = delete;
  CollectionLock& operator=(CollectionLock const&) = delete;
  ~CollectionLock();
};

/// Holds an object, as a peer does, while it is on its way to Java. Needs the lock.
class Hold {
 public:
  explicit Hold(Object* object) : object_(object) { HeldObjects::Get().Hold(object); }
  Hold(Hold const&) = delete;
  Hold& operator=(Hold const&) = delete;
  ~Hold() {
    if (object_) HeldObjects::Get().Release(object_);
  }

  /// From now on the peer holds it.
  void HandTo(JNIEnv* env, jobject peer) {
    HeldObjects::Get().AddPeer(env, object_, peer);
    object_ = nullptr;
  }

 private:
  Object* object_;
};

// Neither of these waits for the lock: whoever has it destroys what is abandoned by them.

/// A program lets go of a peer that had this address.
void ReleasePeer(JNIEnv* env, jobject peer, jlong address);
/// Releases the peers that the collector has taken. Answers whether Java holds anything still.
bool ReleaseCollectedPeers(JNIEnv* env);

}  // namespace orvane_api
