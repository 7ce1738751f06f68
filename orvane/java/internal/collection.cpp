#include "orvane/java/internal/collection.h"

#include <mutex>
#include <utility>

#include "orvane/java/internal/activations.h"
#include "orvane/java/internal/java_lock.h"
#include "orvane/java/internal/virtual_machine.h"
#include "orvane/java/jnu.h"
#include "orvane/model/internal/objects/document_network.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/services.h"

namespace orvane_api {
namespace {

/// The calls of the thread that has the lock, one within the other: Java's code may call natives in its turn.
struct {
  int depth = 0;
  HeldObjects::Time start = 0;  // of the innermost native, before it waited for the lock
} calls;

/// Needs the lock. Within a call, what Java has let go of may still be in use, and nothing is destroyed for
/// it.
class OpenCall {
 public:
  OpenCall() { ++calls.depth; }
  OpenCall(OpenCall const&) = delete;
  OpenCall& operator=(OpenCall const&) = delete;
  ~OpenCall() { --calls.depth; }
};

/// Needs the lock.
void DestroyAbandoned() {
  HeldObjects& objects = HeldObjects::Get();
  if (calls.depth > 0 || !objects.HasAbandoned()) return;
  OpenCall const call;
  while (objects.HasAbandoned()) {
    try {
      ReleaseByJava(objects.TakeAbandoned());
    } catch (...) {  // There is no memory to search what they reach: they stay.
    }
  }
}

/// For what was abandoned while another thread had the lock: that may have looked for it too early.
void DestroyAbandonedIfFree() {
  while (HeldObjects::Get().HasAbandoned()) {
    std::unique_lock const lock(GetJavaLock(), std::try_to_lock);
    if (!lock || calls.depth > 0) return;
    DestroyAbandoned();
  }
}

// --- What the objects tell ---

void ChangeRoot(Object* object, Object* formerRoot) {
  if (!ObjectAccessGuard(formerRoot)->IsHeldByJava()) return;
  std::lock_guard const lock(GetJavaLock());
  HeldObjects::Get().ChangeRoot(object, formerRoot);
}

/// Has the peers of an object forget it, whatever exception is pending.
void ResetPeers(Peers peers) {
  JNIEnv* const env = peers.GetCount() == 0 ? nullptr : UseEnvironment();
  if (!env) return;
  jthrowable const pending = env->ExceptionOccurred();
  if (pending) env->ExceptionClear();
  peers.Reset(env);
  if (!pending) return;
  env->Throw(pending);
  env->DeleteLocalRef(pending);
}

void Reset(Object* object) {
  std::lock_guard const lock(GetJavaLock());
  OpenCall const call;
  EndActivations(object);
  HeldObjects& objects = HeldObjects::Get();
  ResetPeers(objects.TakePeers(object));
  objects.Remove(object);
}

[[maybe_unused]] bool const servesObjects = [] {
  GetJavaServices() = {
      .collectsDocuments = [] { return JNU_IsObjectGC() && JNU_IsJavaActive(); },
      .changeRoot = ChangeRoot,
      .reset = Reset,
  };
  return true;
}();

}  // namespace

CollectionLock::CollectionLock() {
  HeldObjects::Time const start = HeldObjects::Get().GetTime();
  GetJavaLock().lock();
  ++calls.depth;
  formerStart_ = std::exchange(calls.start, start);
}

CollectionLock::~CollectionLock() {
  calls.start = formerStart_;
  --calls.depth;
  DestroyAbandoned();
  GetJavaLock().unlock();
  DestroyAbandonedIfFree();
}

Object* CollectionLock::FindObject(jlong address) {
  auto* const object = reinterpret_cast<Object*>(address);
  return HeldObjects::Get().Contains(object, calls.start) ? object : nullptr;
}

void ReleasePeer(JNIEnv* env, jobject peer, jlong address) {
  HeldObjects::Get().ReleasePeer(env, peer, address);
  DestroyAbandonedIfFree();
}

bool ReleaseCollectedPeers(JNIEnv* env) {
  bool const isAnyLeft = HeldObjects::Get().ReleaseCollectedPeers(env);
  DestroyAbandonedIfFree();
  return isAnyLeft;
}

}  // namespace orvane_api
