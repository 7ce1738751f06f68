#pragma once

#include <atomic>
#include <mutex>
#include <string_view>

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/classes/class_descriptor_impl.h"
#include "orvane/model/internal/classes/lasting.h"

namespace orvane_api {

class LinkNode;
class ModuleNode;
struct ModuleTable;
class Namespace;

/// All classes of the process, by name, by value and in the order of their registration.
///
/// A look-up first registers the classes that were announced since the last one. Otherwise it takes no lock,
/// except that a name with a prefix locks the namespaces for a moment. Every change, also of a class itself,
/// takes one mutex. Classes of this library and of loaded ones last as long as the process: `Terminate` and
/// unloading a library hide them, and describing them again brings them back with their values. A run-time
/// class is freed when it is hidden and its last object is gone.
class ClassRegistry {
 public:
  enum Search : unsigned {
    kAllNamespaces = 1,  // look for a name without a prefix in all namespaces
    kUnchangedName = 2,  // also find a class without a namespace by the bare name
    kBareFirst = 4,      // prefer a run-time class without a namespace to the library's
  };

  static ClassRegistry& Get();
  std::recursive_mutex& GetMutex() { return mutex_; }

  /// Null when no class has the name.
  ClassDescriptorImpl* Find(String const& name, unsigned search = 0);
  ClassDescriptorImpl* Find(std::u16string_view name, Namespace const& space, unsigned search = 0);
  /// Null for a class that is hidden, too.
  ClassDescriptorImpl* FindByClass(short value);
  int GetCount();
  ClassDescriptorImpl* GetAt(int index);

  /// How many more classes there can be.
  int CountFreeValues();
  /// How many fields there are in classes that the schemas of documents describe.
  std::size_t CountFieldsOfDocuments();
  /// A class to describe and then to register, or to release. Throws `Exception` 2 when all class values are
  /// in use.
  ClassDescriptorImpl* Create();
  /// The registered class that has the name of a described one; null when there is none.
  ClassDescriptorImpl* FindNamesake(ClassDescriptorImpl const& described) const;
  /// Returns the class that is registered now: `described`, or an older one of the same name. The older one
  /// takes over the fields unless its version is higher, and `described` is deleted.
  ClassDescriptorImpl* Register(ClassDescriptorImpl* described);
  /// Renames a registered class, also in the run-time classes that refer to it.
  void Rename(ClassDescriptorImpl& renamed, String const& name);
  /// Adds a reference, and returns the class.
  ClassDescriptorImpl* Share(ClassDescriptorImpl& shared);
  /// Removes a reference, and returns how many are left. The last one hides a run-time class, or deletes one
  /// that isn't registered yet.
  int Release(ClassDescriptorImpl* released);

  void RegisterAll() {
    if (announced_.load(std::memory_order_acquire) != registered_.load(std::memory_order_acquire))
      RegisterPending();
  }
  /// Both release run-time classes once: the first all, the second those of a namespace or, if no class has
  /// that namespace, the one of that name. A class with further references stays.
  Result Reset();
  Result Reset(String const& uriOrName);
  void Terminate();

  void Announce(ModuleNode& module);
  /// Must be called when a node has joined the list of `LinkNode`.
  void Announce(LinkNode& node);
  /// Must be called before a node is destroyed. Hides its class unless another library describes it, too.
  void Withdraw(LinkNode& node);

 private:
  friend class ClassDescriptorImpl;

  struct Key;
  class NameTable;

  ClassRegistry();

  ClassDescriptorImpl* Look(Key const& key, bool isGeneric) const;
  ClassDescriptorImpl* Find(Key const& key, Key const* unchanged, unsigned search) const;
  ClassDescriptorImpl* FindInAllNamespaces(std::u16string_view name);
  ClassDescriptorImpl* FindHidden(ClassDescriptorImpl const& described) const;

  void RegisterPending();
  void RegisterNamespaces();
  void RegisterModule(ModuleTable const& module);
  void RegisterNode(LinkNode& node);

  template <class Visit>
  static void VisitNames(ClassDescriptorImpl const& named, Visit visit);
  /// Adds a class to the tables, or removes it.
  void Enter(ClassDescriptorImpl& shown);
  void Leave(ClassDescriptorImpl& hidden);
  void Show(ClassDescriptorImpl& shown);
  void Hide(ClassDescriptorImpl& hidden);
  void Retire(ClassDescriptorImpl& hidden);
  void Free(ClassDescriptorImpl* freed);
  /// Clears the caches of all classes derived from one whose fields or base have changed.
  void ForgetBelow(ClassDescriptorImpl const& changed);
  void ForgetAll();

  std::recursive_mutex mutex_;
  std::atomic<unsigned> announced_ = 0;
  std::atomic<unsigned> registered_;
  bool isRegistering_ = false;
  ModuleNode* modules_ = nullptr;

  Lasting<NameTable> names_;
  VectorOf<ClassDescriptorImpl*> classes_;  // in the order of their registration
  VectorOf<ClassDescriptorImpl*> hidden_;   // of libraries
  short lastValue_ = 0;
  short highestValue_ = 0;
  std::atomic<bool> missesBase_ = false;  // whether a class hasn't found its base
  DequeOf<ClassDescriptorImpl*> retired_;
};

}  // namespace orvane_api
