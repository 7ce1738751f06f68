#pragma once

#include <jni.h>

#include <vector>

namespace orvane_api {

/// The Java objects that stand, or stood, for one object. They may be collected all the same.
class Peers {
 public:
  bool IsEmpty() const { return peers_.empty(); }
  std::size_t GetCount() const { return peers_.size(); }

  /// A reference for `Add`, which takes it over. To make one takes long.
  static jweak Refer(JNIEnv* env, jobject peer);
  void Add(jweak peer) { peers_.push_back({peer, true}); }
  /// Has a peer hold the object no longer. Answers false when it didn't.
  bool Release(JNIEnv* env, jobject peer);
  /// Has all forget the object: none may keep the address, whatever its class does.
  void Reset(JNIEnv* env);
  /// Removes those that the collector has taken, and answers how many of them held the object.
  int RemoveCollected(JNIEnv* env);

 private:
  struct Peer {
    jweak reference;
    bool isHolding;
  };

  std::vector<Peer> peers_;
};

}  // namespace orvane_api
