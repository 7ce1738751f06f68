#include "orvane/java/internal/peers.h"

#include <algorithm>
#include <new>

#include "orvane/java/internal/java_members.h"

namespace orvane_api {

jweak Peers::Refer(JNIEnv* env, jobject peer) {
  // The thread that resets it may not find Java's classes.
  java::resetPeer.Get(env);
  java::peerHandle.Get(env);
  java::isPeerCounted.Get(env);
  if (jweak const reference = env->NewWeakGlobalRef(peer)) return reference;
  ThrowPending(env);
  throw std::bad_alloc();
}

void Peers::Add(JNIEnv* env, jweak peer) {
  if (peers_.size() >= limit_) DropCollected(env);
  peers_.push_back(peer);
}

bool Peers::Remove(JNIEnv* env, jobject peer) {
  auto const found =
      std::ranges::find_if(peers_, [&](jweak known) { return env->IsSameObject(known, peer); });
  if (found == peers_.end()) return false;
  env->DeleteWeakGlobalRef(*found);
  peers_.erase(found);
  return true;
}

void Peers::RemoveAll(JNIEnv* env) {
  for (jweak peer : peers_) env->DeleteWeakGlobalRef(peer);
  peers_.clear();
}

void Peers::Reset(JNIEnv* env) {
  for (jweak known : peers_) {
    jobject const peer = env->NewLocalRef(known);
    if (!peer) continue;
    env->CallVoidMethod(peer, java::resetPeer.Get(env));
    if (env->ExceptionCheck()) env->ExceptionDescribe();
    env->SetLongField(peer, java::peerHandle.Get(env), 0);
    env->DeleteLocalRef(peer);
  }
  RemoveAll(env);
}

void Peers::DropCollected(JNIEnv* env) {
  std::erase_if(peers_, [&](jweak known) {
    bool const isCollected = env->IsSameObject(known, nullptr);
    if (isCollected) env->DeleteWeakGlobalRef(known);
    return isCollected;
  });
  limit_ = std::max(kFirstLimit, 2 * peers_.size());
}

}  // namespace orvane_api
