#pragma once

#include <jni.h>

#include <vector>

namespace orvane_api {

/// The Java objects that stand for one object. They may be collected all the same.
class Peers {
 public:
  std::size_t GetCount() const { return peers_.size(); }

  /// A reference for `Add`, which takes it over. To make one takes long.
  static jweak Refer(JNIEnv* env, jobject peer);
  void Add(jweak peer) { peers_.push_back(peer); }
  /// Answers false when it isn't among these.
  bool Remove(JNIEnv* env, jobject peer);
  /// Removes those that the collector has taken, and answers how many they were.
  int RemoveCollected(JNIEnv* env);
  /// Has all forget the object, and removes them. None may keep the address, whatever its class does.
  void Reset(JNIEnv* env);

 private:
  std::vector<jweak> peers_;
};

}  // namespace orvane_api
