#include "orvane/java/internal/peers.h"

#include <algorithm>
#include <new>

#include "orvane/java/internal/java_members.h"

namespace orvane_api {

jweak Peers::Refer(JNIEnv* env, jobject peer) {
  // Cache both members now: the thread that resets the peer may not find Java's classes.
  java::resetPeer.Get(env);
  java::peerHandle.Get(env);
  if (jweak const reference = env->NewWeakGlobalRef(peer)) return reference;
  ThrowPending(env);
  throw std::bad_alloc();
}

bool Peers::Release(JNIEnv* env, jobject peer) {
  // Search from the end, since programs mostly release the peers that they got last.
  auto const found = std::find_if(peers_.rbegin(), peers_.rend(), [&](Peer const& known) {
    return known.isHolding && env->IsSameObject(known.reference, peer);
  });
  if (found == peers_.rend()) return false;
  found->isHolding = false;
  return true;
}

void Peers::Reset(JNIEnv* env) {
  RemoveCollected(env);
  for (Peer& known : peers_) {
    known.isHolding = false;
    jobject const peer = env->NewLocalRef(known.reference);
    if (!peer) continue;
    env->CallVoidMethod(peer, java::resetPeer.Get(env));
    if (env->ExceptionCheck()) env->ExceptionDescribe();
    env->SetLongField(peer, java::peerHandle.Get(env), 0);
    env->DeleteLocalRef(peer);
  }
}

int Peers::RemoveCollected(JNIEnv* env) {
  int holding = 0;
  std::erase_if(peers_, [&](Peer const& known) {
    if (!env->IsSameObject(known.reference, nullptr)) return false;
    env->DeleteWeakGlobalRef(known.reference);
    holding += known.isHolding;
    return true;
  });
  return holding;
}

}  // namespace orvane_api
