/*
 * Lets Java read and set entries of a configuration, and activate or end it. Each method first
 * turns its handle into a Configuration, so a wrong handle is reported before any text is
 * converted or any state changes.
 */
#include "orvane/documents/configuration.h"
#include "orvane/java/internal/activations.h"
#include "orvane/java/internal/native_call.h"
#include "orvane_sdk_orvane_Configuration.h"
#include "orvane_sdk_orvane_ConfigurationRef.h"

using namespace orvane_api;

namespace {

Configuration& GetConfiguration(jlong handle) {
  // The pointer form of the cast gives null for an object of another class, which becomes an
  // IllegalArgument exception instead of a std::bad_cast.
  auto* const configuration = dynamic_cast<Configuration*>(&GetObject(handle, kNoMessage));
  if (!configuration) throw JavaException(JNU_Exception::IllegalArgument);
  return *configuration;
}

}  // namespace

extern "C" {

jobject Java_orvane_sdk_orvane_Configuration_JNI_1getConfiguration(JNIEnv* env, jobject, jlong node,
                                                                   jstring key) {
  return Call(env, [&] {
    String value;
    return ToJava(env, GetConfiguration(node).Get(Convert<String>(env, key), value));
  });
}

jobject Java_orvane_sdk_orvane_Configuration_JNI_1setConfiguration(JNIEnv* env, jobject, jlong node,
                                                                   jstring key, jstring value) {
  return Call(env, [&] {
    Configuration& configuration = GetConfiguration(node);
    String const path = Convert<String>(env, key);
    Configuration* const changed = configuration.Set(path, Convert<String>(env, value));
    // A null from Set is the only sign of failure that is looked at; otherwise Java gets the
    // Configuration that Set returned.
    if (!changed) throw JavaException(JNU_Exception::SdkException, "Unable to set Configuration");
    return ToJava(env, changed);
  });
}

void Java_orvane_sdk_orvane_ConfigurationRef_JNI_1setActiveConfiguration(JNIEnv* env, jclass, jlong handle,
                                                                         jboolean isActive) {
  // Activations are counted, not switched: after A, B, A, one deactivation of A ends the latest,
  // and B is active again. Ending a configuration that has no activation left is the mismatch
  // reported below.
  Call(env, [&] {
    Configuration& configuration = GetConfiguration(handle);
    if (isActive) {
      Activate(&configuration);
    } else if (!Deactivate(&configuration)) {
      throw JavaException(JNU_Exception::SdkException, "Configuration mismatch.");
    }
  });
}

}  // extern "C"
