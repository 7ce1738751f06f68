#include "orvane/java/internal/virtual_machine.h"

#include <atomic>

#include "orvane/java/internal/java_members.h"
#include "orvane/java/jnu.h"

namespace orvane_api {
namespace {

std::atomic<JavaVM*> recordedMachine = nullptr;
std::atomic<bool> collectsDocuments = true;

}  // namespace

JNIEnv* GetEnvironment() {
  JavaVM* const machine = recordedMachine;
  void* env = nullptr;
  return machine && machine->GetEnv(&env, JNI_VERSION_1_2) == JNI_OK ? static_cast<JNIEnv*>(env) : nullptr;
}

JNIEnv* UseEnvironment() {
  struct Attachment {
    ~Attachment() {
      if (machine) machine->DetachCurrentThread();
    }
    JavaVM* machine = nullptr;
  };
  thread_local Attachment attachment;

  JNIEnv* const known = GetEnvironment();
  JavaVM* const machine = recordedMachine;
  if (known || !machine) return known;
  void* env = nullptr;
  if (machine->AttachCurrentThreadAsDaemon(&env, nullptr) != JNI_OK) return nullptr;
  attachment.machine = machine;
  return static_cast<JNIEnv*>(env);
}

void JNU_setJVM(void* virtualMachine) { recordedMachine = static_cast<JavaVM*>(virtualMachine); }
int JNU_IsJavaActive() { return GetEnvironment() != nullptr; }
void JNU_setGCInterface(JNIEnv*) {}
int JNU_IsObjectGC() { return collectsDocuments; }
void JNU_SetObjectGC(int isOn) { collectsDocuments = isOn != 0; }

}  // namespace orvane_api

extern "C" {

JNIEXPORT jint JNICALL JNI_OnLoad(JavaVM* machine, void*) {
  void* env = nullptr;
  if (machine->GetEnv(&env, JNI_VERSION_1_2) != JNI_OK) return -1;
  orvane_api::JNU_setJVM(machine);
  return JNI_VERSION_1_2;
}

JNIEXPORT void JNICALL JNI_OnUnload(JavaVM*, void*) { orvane_api::ForgetJavaMembers(); }

}  // extern "C"
