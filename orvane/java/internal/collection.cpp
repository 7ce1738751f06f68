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

/// How many native calls the thread with the lock is in, one within the other: a native method may call Java
/// code, which calls further native methods.
int openCalls = 0;

/// Needs the lock. Nothing is deleted during a call, since it may still use objects that Java has released.
class OpenCall {
 public:
  OpenCall() { ++openCalls; }
  OpenCall(OpenCall const&) = delete;
  OpenCall& operator=(OpenCall const&) = delete;
  ~OpenCall() { --openCalls; }
};

/// Deletes the trees that Java holds no object of. Needs the lock.
void DestroyAbandoned() {
  HeldObjects& objects = HeldObjects::Get();
  if (openCalls > 0 || !objects.HasAbandoned()) return;
  OpenCall const call;
  while (objects.HasAbandoned()) {
    try {
      ReleaseByJava(objects.TakeAbandoned());
    } catch (...) {  // They stay: there is no memory to search the documents that they lead to.
    }
  }
}

/// Deletes trees that were abandoned after the thread with the lock had looked for them.
void DestroyAbandonedIfFree() {
  while (HeldObjects::Get().HasAbandoned()) {
    std::unique_lock const lock(GetJavaLock(), std::try_to_lock);
    if (!lock || openCalls > 0) return;
    DestroyAbandoned();
  }
}

// --- Called by the objects ---

void OnRootChange(Object* object, Object* formerRoot) {
  if (!ObjectAccessGuard(formerRoot)->IsHeldByJava()) return;
  std::lock_guard const lock(GetJavaLock());
  HeldObjects::Get().ChangeRoot(object, formerRoot);
}

/// Makes the peers of an object forget it, even while a Java exception is pending.
void ResetPeers(Peers& peers) {
  JNIEnv* const env = peers.IsEmpty() ? nullptr : UseEnvironment();
  if (!env) return;
  jthrowable const pending = env->ExceptionOccurred();
  if (pending) env->ExceptionClear();
  peers.Reset(env);
  if (!pending) return;
  env->Throw(pending);
  env->DeleteLocalRef(pending);
}

void OnDestroy(Object* object) {
  std::lock_guard const lock(GetJavaLock());
  OpenCall const call;
  EndActivations(object);
  HeldObjects& objects = HeldObjects::Get();
  Peers peers = objects.TakePeers(object);
  ResetPeers(peers);
  objects.Remove(object, std::move(peers));
}

void FreeBlock(void* block) {
  if (!HeldObjects::Get().KeepBlock(block)) Allocator::deallocate(block);
}

[[maybe_unused]] bool const servesObjects = [] {
  GetJavaServices() = {
      .collectsDocuments = [] { return JNU_IsObjectGC() && JNU_IsJavaActive(); },
      .onRootChange = OnRootChange,
      .onDestroy = OnDestroy,
      .freeBlock = FreeBlock,
  };
  return true;
}();

}  // namespace

CollectionLock::CollectionLock() {
  GetJavaLock().lock();
  ++openCalls;
}

CollectionLock::~CollectionLock() {
  --openCalls;
  DestroyAbandoned();
  GetJavaLock().unlock();
  DestroyAbandonedIfFree();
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
