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

/// Every class of the process, by name, by value and in order.
///
/// Look-ups register the classes that are announced but not yet described, and otherwise take no lock (a
/// prefix in a name takes that of the namespaces for a moment). All changes, of the classes too, take one
/// mutex. Classes of the library and of loaded ones last as long as the process: `Terminate` and the
/// unloading of a library hide them, and describing them again brings them back with their values. A class
/// made at run time ends when it is hidden and its last object is gone.
class ClassRegistry {
 public:
  enum Search : unsigned {
    kAllNamespaces = 1,  // for a name without a prefix
    kUnchangedName = 2,  // also find a class without a namespace by the bare name
    kBareFirst = 4,      // of classes with the bare name, one made at run time goes before the library's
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
  /// How many fields the classes have that schemas of documents describe.
  std::size_t CountFieldsOfDocuments();
  /// A class to describe and then to register, or to release. Throws `Exception` 2 when all class values are
  /// in use.
  ClassDescriptorImpl* Create();
  /// The registered class that has the name of a described one; null when there is none.
  ClassDescriptorImpl* FindNamesake(ClassDescriptorImpl const& described) const;
  /// Answers the class that is registered then: the given one, or an older one of the same name, which takes
  /// over the fields unless its version is higher. The given one is gone in that case.
  ClassDescriptorImpl* Register(ClassDescriptorImpl* described);
  /// Gives a registered class another name. The classes that schemas made of types go on to refer to it.
  void Rename(ClassDescriptorImpl& renamed, String const& name);
  /// One reference more. Answers the class.
  ClassDescriptorImpl* Share(ClassDescriptorImpl& shared);
  /// One reference less to a run-time class, which is hidden with the last. Answers the references left.
  int Release(ClassDescriptorImpl* released);

  void RegisterAll() {
    if (announced_.load(std::memory_order_acquire) != registered_.load(std::memory_order_acquire))
      RegisterPending();
  }
  /// Both release the run-time classes once: all, or those of a namespace, or else the one of a name.
  Result Reset();
  Result Reset(String const& uriOrName);
  void Terminate();

  void Announce(ModuleNode& module);
  /// There is a new node in the list.
  void Announce(LinkNode& node);
  /// A node goes, and its class with it.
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
  /// Into the tables, and out of them.
  void Enter(ClassDescriptorImpl& shown);
  void Leave(ClassDescriptorImpl& hidden);
  void Show(ClassDescriptorImpl& shown);
  void Hide(ClassDescriptorImpl& hidden);
  void Retire(ClassDescriptorImpl& hidden);
  void Free(ClassDescriptorImpl* freed);
  /// A class's fields or base changed: forgets what classes below it made of them.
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
  std::atomic<bool> missesBase_ = false;  // a class looked for its base in vain
  DequeOf<ClassDescriptorImpl*> retired_;
};

}  // namespace orvane_api
