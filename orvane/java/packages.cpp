/*
 * Finds the Java class for a class of objects, and the class of objects for the name of a Java
 * class. The link between them is a list of Java packages, each with the uri of a namespace, that
 * AddPackage fills and SetVersion reorders. FindPeerClass starts at the class itself, tries the
 * packages of its namespace in list order and goes on to the base classes; the answer is cached
 * until the list or the classes change. The PackageManager methods take the Java lock themselves,
 * the two Find functions don't.
 */
#include <algorithm>
#include <string>
#include <unordered_map>
#include <vector>

#include "orvane/java/internal/conversions.h"
#include "orvane/java/internal/java_lock.h"
#include "orvane/java/internal/java_members.h"
#include "orvane/java/internal/peer_classes.h"
#include "orvane/java/jnu.h"
#include "orvane/model/internal/classes/class_link.h"

namespace orvane_api {
namespace {

struct Package {
  String name;
  String uri;
};

struct Packages {
  std::vector<Package> all;  // in the order in which they are searched
  // Must go up with each change to the list, or KnownPeerClasses goes on giving classes found with
  // the old one.
  unsigned changes = 0;
};

/// Never destroyed, since Java may look for a class until the process ends.
Packages& GetPackages() {
  static auto& packages = *new Packages;
  return packages;
}

std::u16string_view GetVersion(String const& package) {
  std::u16string_view const name = package.View();
  // The digits at the end of the name: level3v12 gives 12. Without any, the start is the end of
  // the name and the view is empty; for digits alone npos + 1 is 0, which gives the whole name.
  // The view points into package and must not outlive it.
  return name.substr(name.find_last_not_of(u"0123456789") + 1);
}

// --- The Java class of a class ---

bool IsAbstract(JNIEnv* env, jclass found) {
  constexpr jint kAbstract = 0x400;
  return java::getModifiers.Call<jint>(env, found) & kAbstract;
}

/// Null, and no exception, when there is none that derives from `ObjectBase`.
jclass Look(JNIEnv* env, String const& package, String const& name) {
  String path = package;
  path.Replace(u'.', u'/');
  path += "/" + name;
  Local found(env, env->FindClass(path));
  // A failed FindClass leaves a Java exception pending, which would upset the next JNI call. A
  // missing class is normal here, as the search goes on elsewhere.
  if (!found) env->ExceptionClear();
  return found && env->IsAssignableFrom(found, java::peerClass.Get(env)) ? found.Detach() : nullptr;
}

jclass FindOwnPeerClass(JNIEnv* env, ClassDescriptor const& objectClass, bool needsPeers) {
  for (Package const& package : GetPackages().all) {
    if (!(package.uri == objectClass.GetNamespace())) continue;
    Local found(env, Look(env, package.name, objectClass.GetName()));
    // An abstract class can't be instantiated, so it is passed over when peers are to be made, and
    // the next package gets its turn.
    if (found && !(needsPeers && IsAbstract(env, found))) return found.Detach();
  }
  return nullptr;
}

jclass SearchPeerClass(JNIEnv* env, ClassDescriptor& objectClass, bool isGeneric) {
  for (ClassDescriptor* each = &objectClass; each;
       each = const_cast<ClassDescriptor*>(each->GetBaseClass())) {
    if (each->GetClass() == orvaneClassObject)
      return JNU_GetClass(env, isGeneric ? "GenericObject" : "ObjectBase");
    if (jclass const found = FindOwnPeerClass(env, *each, isGeneric)) return found;
  }
  String const message = "Unable to find Java class for: " + objectClass.GetQualifiedName() + ".";
  Throw(env, JNU_Exception::SdkException, &message);
  return nullptr;
}

/// Caches the classes found until packages or classes change: the search for a missing class takes long.
class KnownPeerClasses {
 public:
  PeerClass Get(JNIEnv* env, ClassDescriptor& objectClass, bool isGeneric) {
    ForgetOld(env);
    // The answers for one class need two keys: class 7 has 14 when isGeneric is false and 15 when
    // it is true.
    int const key = objectClass.GetClass() * 2 + isGeneric;
    auto const known = classes_.find(key);
    if (known != classes_.end()) return known->second;

    Local const found(env, SearchPeerClass(env, objectClass, isGeneric));
    ThrowPending(env);
    // (J)V is a constructor that takes a long, the object's address. It is looked up for peers
    // that are to be made; otherwise make stays null.
    PeerClass made{nullptr, isGeneric ? env->GetMethodID(found, "<init>", "(J)V") : nullptr};
    ThrowPending(env);
    // The local reference ends with this call, so the cache keeps a weak global one, which doesn't
    // stop Java from unloading the class.
    made.type = static_cast<jclass>(env->NewWeakGlobalRef(found));
    ThrowPending(env);
    return classes_.emplace(key, made).first->second;
  }

 private:
  void ForgetOld(JNIEnv* env) {
    std::uint64_t const changes = ClassValues::changes + GetPackages().changes + GetCurrentLoad();
    if (changes == changes_) return;
    // Java doesn't free global references by itself, so this has to come before the entries are
    // dropped.
    for (auto const& [key, known] : classes_) env->DeleteWeakGlobalRef(known.type);
    classes_.clear();
    changes_ = changes;
  }

  std::unordered_map<int, PeerClass> classes_;
  std::uint64_t changes_ = 0;
};

}  // namespace

PeerClass FindPeerClass(JNIEnv* env, ClassDescriptor& objectClass, bool isGeneric) {
  static auto& known = *new KnownPeerClasses;
  // The type in the answer belongs to the cache: callers must not delete it, and a later call may
  // do so.
  return known.Get(env, objectClass, isGeneric);
}

ClassDescriptor* FindClassOfPeer(String const& javaClassName) {
  int const dot = javaClassName.FindLast(".");
  if (dot < 0) return nullptr;
  String const package = javaClassName.Substring(0, dot);
  String const name = javaClassName.Substring(dot + 1);
  if (package == "orvane.sdk.orvane") {
    bool const areOptions = name == "LoadOptions" || name == "SaveOptions";
    return ClassDescriptor::FindByName(areOptions ? "Configuration" : name);
  }
  std::vector<Package> const& all = GetPackages().all;
  auto const known = std::ranges::find(all, package, &Package::name);
  // For a package a.b with the uri urn:x, the Java class a.b.Item is looked up as urn:x:Item.
  return known == all.end() ? nullptr : ClassDescriptor::FindByName(known->uri + ":" + name);
}

// --- Packages ---

int PackageManager::AddPackage(String const& package, String const& uri) {
  std::lock_guard const lock(GetJavaLock());
  Packages& packages = orvane_api::GetPackages();
  // Package names stay unique: a second call returns 0 and leaves the first uri in place.
  if (std::ranges::count(packages.all, package, &Package::name) > 0) return 0;
  packages.all.push_back({package, uri});
  ++packages.changes;
  return 1;
}

void PackageManager::SetVersion(String const& version) {
  std::lock_guard const lock(GetJavaLock());
  Packages& packages = orvane_api::GetPackages();
  // Packages of this version or of none move to the front, and the rest stay behind them as a
  // fallback, both in their old order. With version 3, the list p2, q, p3 becomes q, p3, p2.
  std::stable_partition(packages.all.begin(), packages.all.end(), [&](Package const& package) {
    std::u16string_view const own = orvane_api::GetVersion(package.name);
    return own.empty() || own == version.View();
  });
  ++packages.changes;
}

void PackageManager::GetPackages(Array<String>& packages) {
  std::lock_guard const lock(GetJavaLock());
  for (Package const& package : orvane_api::GetPackages().all) packages.Add(package.name);
}

}  // namespace orvane_api
