#include "orvane/java/internal/peers.h"

#include <algorithm>
#include <new>

#include "orvane/java/internal/java_members.h"

namespace orvane_api {

jweak Peers::Refer(JNIEnv* env, jobject peer) {
  // The thread that resets it may not find Java's classes.
  java::resetPeer.Get(env);
  java::peerHandle.Get(env);
  if (jweak const reference = env->NewWeakGlobalRef(peer)) return reference;
  ThrowPending(env);
  throw std::bad_alloc();
}

bool Peers::Remove(JNIEnv* env, jobject peer) {
  // Programs mostly let go of what they got last.
  auto const found = std::find_if(peers_.rbegin(), peers_.rend(),
                                  [&](jweak known) { return env->IsSameObject(known, peer); });
  if (found == peers_.rend()) return false;
  env->DeleteWeakGlobalRef(*found);
  peers_.erase(std::next(found).base());
  return true;
}

int Peers::RemoveCollected(JNIEnv* env) {
  return static_cast<int>(std::erase_if(peers_, [&](jweak known) {
    bool const isCollected = env->IsSameObject(known, nullptr);
    if (isCollected) env->DeleteWeakGlobalRef(known);
    return isCollected;
  }));
}

void Peers::Reset(JNIEnv* env) {
  for (jweak known : peers_) {
    if (jobject const peer = env->NewLocalRef(known)) {
      env->CallVoidMethod(peer, java::resetPeer.Get(env));
      if (env->ExceptionCheck()) env->ExceptionDescribe();
      env->SetLongField(peer, java::peerHandle.Get(env), 0);
      env->DeleteLocalRef(peer);
    }
    env->DeleteWeakGlobalRef(known);
  }
  peers_.clear();
}

}  // namespace orvane_api
