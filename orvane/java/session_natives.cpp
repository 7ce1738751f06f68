/*
 * Serves the Java session class: it starts and ends the native library, sets and reads options by
 * name, and deletes trees of objects. The natives convert their texts inside Call, and setOption
 * picks a helper by the option's name. Bad arguments leave through Refuse and steps that didn't
 * work through Fail, both as a JavaException. The settings themselves are kept elsewhere, such as
 * the package list in PackageManager.
 */
#include <memory>
#include <vector>

#include "orvane/documents/library.h"
#include "orvane/java/internal/load_options.h"
#include "orvane/java/internal/native_call.h"
#include "orvane_sdk_orvane_ORVANESession.h"

using namespace orvane_api;

namespace {

[[noreturn]] void Refuse(char const* message) {
  throw JavaException(JNU_Exception::IllegalArgument, message);
}
[[noreturn]] void Fail(char const* message) { throw JavaException(JNU_Exception::SdkException, message); }

/// The texts as `Initialise` takes them: valid as long as the strings.
std::vector<char*> GetArguments(Array<String> const& texts) {
  std::vector<char*> arguments;
  for (String const& text : texts) {
    char const* const narrow = text;
    // An empty string stands in for a null one, so that no argument is a null pointer.
    arguments.push_back(const_cast<char*>(narrow ? narrow : ""));
  }
  return arguments;
}

void SetPackage(String const& name, String const& value) {
  // Cuts the prefix off: package/version leaves version, which sets the preferred version. Any
  // other rest, such as a.b, is the name of a Java package and value is its uri.
  String const package = name.Substring(String("package/").GetLength());
  if (package == "version") {
    if (value.IsEmpty()) Refuse("Unsupported option value.");
    PackageManager::SetVersion(value);
  } else {
    if (package.IsEmpty()) Refuse("Default Package is not supported.");
    // Naming a known package again changes nothing and raises no exception.
    PackageManager::AddPackage(package, value);
  }
}

void SetObjectCollection(String const& value) {
  bool const isOn = value == "true";
  if (!isOn && !(value == "false")) Refuse("Invalid object_gc value.");
  JNU_SetObjectGC(isOn);
}

void SetCaching(String const& value) {
  bool const isOn = value == "on";
  if (!isOn && !(value == "off")) Refuse("Invalid uri_caching value.");
  // Turning caching on twice or off twice is an error, so callers can't repeat a setting just to
  // be sure of it.
  if (isOn && IsCaching()) Fail("Uri caching is already turned on.");
  if (!isOn && !IsCaching()) Fail("Uri caching is not turned on.");
  // The qualified name means the library's function that takes a bool, not this one.
  orvane_api::SetCaching(isOn);
}

String GetPackageList() {
  Array<String> packages;
  PackageManager::GetPackages(packages);
  String list;
  for (String const& package : packages) {
    if (!list.IsEmpty()) list += ";";
    list += package;
  }
  return list;
}

}  // namespace

extern "C" {

void Java_orvane_sdk_orvane_ORVANESession_JNI_1initialise(JNIEnv* env, jclass, jobjectArray libraries,
                                                          jobjectArray options) {
  Call(env, [&] {
    // These arrays own the characters that the argument vectors point to, so they have to live
    // until Initialise returns.
    auto const libraryTexts = Convert<Array<String>>(env, libraries);
    auto const optionTexts = Convert<Array<String>>(env, options);
    std::vector<char*> libraryArguments = GetArguments(libraryTexts);
    std::vector<char*> optionArguments = GetArguments(optionTexts);
    int const status = Initialise(libraryTexts.GetSize(), libraryArguments.data(), optionTexts.GetSize(),
                                  optionArguments.data(), nullptr, nullptr);
    if (status != kLibraryReady) Fail("Initialise failed.");
  });
}

void Java_orvane_sdk_orvane_ORVANESession_JNI_1terminate(JNIEnv* env, jclass) {
  Call(env, [&] {
    if (Terminate() != kLibraryReady) Fail("Terminate failed.");
  });
}

void Java_orvane_sdk_orvane_ORVANESession_JNI_1setOption(JNIEnv* env, jclass, jstring name, jstring value) {
  Call(env, [&] {
    String const option = Convert<String>(env, name);
    String const text = Convert<String>(env, value);
    if (option.StartsWith("package/")) {
      SetPackage(option, text);
    } else if (option == "object_gc") {
      SetObjectCollection(text);
    } else if (option == "uri_caching") {
      SetCaching(text);
    } else {
      Refuse("Unsupported option name.");
    }
  });
}

jstring Java_orvane_sdk_orvane_ORVANESession_JNI_1getOption(JNIEnv* env, jclass, jstring name) {
  return Call(env, [&] {
    String const option = Convert<String>(env, name);
    if (option == "uri_caching") return ToJava(env, String(IsCaching() ? "on" : "off"));
    if (option == "package") return ToJava(env, GetPackageList());
    // Refuse doesn't return, so the lambda needs no value here.
    Refuse("Unknown option.");
  });
}

void Java_orvane_sdk_orvane_ORVANESession_JNI_1delete(JNIEnv* env, jclass, jlong handle) {
  Call(env, [&] {
    Object& root = GetObject(handle);
    // An object with an owner is part of a larger tree, so it is refused. After the delete below
    // the handle must not be used again.
    if (root.GetOwner()) Fail("Invalid attempt to delete a non root Object.");
    delete &root;
  });
}

}  // extern "C"
