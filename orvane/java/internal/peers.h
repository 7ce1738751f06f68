#pragma once

#include <jni.h>

#include <vector>

namespace orvane_api {

/// The Java objects that stand, or stood, for one object. The references are weak, so Java can collect them.
class Peers {
 public:
  bool IsEmpty() const { return peers_.empty(); }
  std::size_t GetCount() const { return peers_.size(); }

  /// Makes a reference for `Add`, which takes it over. This takes long, so do it without holding a lock.
  static jweak Refer(JNIEnv* env, jobject peer);
  void Add(jweak peer) { peers_.push_back({peer, true}); }
  /// Ends a peer's hold on the object. Returns false if it had none.
  bool Release(JNIEnv* env, jobject peer);
  /// Makes all peers forget the object. None keeps the address, even if its own `reset` fails.
  void Reset(JNIEnv* env);
  /// Removes the peers that Java has collected, and returns how many of them held the object.
  int RemoveCollected(JNIEnv* env);

 private:
  struct Peer {
    jweak reference;
    bool isHolding;
  };

  std::vector<Peer> peers_;
};

}  // namespace orvane_api
