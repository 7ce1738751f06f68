#pragma once

#include <jni.h>

#include <vector>

namespace orvane_api {

/// The Java objects that stand for one object. They may be collected all the same.
class Peers {
 public:
  bool IsEmpty() const { return peers_.empty(); }

  /// A reference for `Add`, which takes it over. To make one takes long.
  static jweak Refer(JNIEnv* env, jobject peer);
  void Add(JNIEnv* env, jweak peer);
  /// Answers false when it isn't among these.
  bool Remove(JNIEnv* env, jobject peer);
  void RemoveAll(JNIEnv* env);
  /// Has all forget the object, and removes them. None may keep the address, whatever its class does.
  void Reset(JNIEnv* env);

 private:
  void DropCollected(JNIEnv* env);

  static constexpr std::size_t kFirstLimit = 16;

  std::vector<jweak> peers_;
  std::size_t limit_ = kFirstLimit;  // those that were collected are dropped when there are so many
};

}  // namespace orvane_api
