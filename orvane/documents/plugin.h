#pragma once

#include <memory>

#include "orvane/core/allocator.h"
#include "orvane/core/array.h"
#include "orvane/core/export.h"
#include "orvane/core/string.h"

namespace orvane_api {

class Configuration;
class PluginDescriptorImpl;

enum PluginType : int {
  kAdapterPlugin = 1,
  kParserPlugin = 2,
  kURIResolverPlugin = 3,
  kRepresentationPlugin = 4,
};

/// Is asked for a plug-in that nobody registered, and may load a library that registers it.
class ORVANE_EXPORT PluginDescriptorCallback {
 public:
  /// Takes the callback back if it is the registered one.
  virtual ~PluginDescriptorCallback();
  /// Answers nonzero when the search is worth repeating.
  virtual int RequestPlugin(int const& type, String const& name) = 0;
};

/// Describes one plug-in. A `LinkNode` of the kind `kPlugin` hands an empty descriptor to its function, which
/// fills it and answers 1. The registry keeps it until the node goes.
class ORVANE_EXPORT PluginDescriptor : public Allocator {
 public:
  PluginDescriptor(PluginDescriptor const&) = delete;
  PluginDescriptor& operator=(PluginDescriptor const&) = delete;

  int GetType() const;
  void SetType(int type);
  /// The name of an adapter's format. Of several plug-ins with one name the most derived serves.
  String const& GetName() const;
  void SetName(String const& name);
  /// The plug-in from which this one derives; `GetStaticPluginDescriptor` of its base class for most.
  PluginDescriptor* GetBase() const;
  void SetBase(PluginDescriptor* base);
  /// The function answers a new `Adapter`, `Parser`, `URIResolver` or `Object`, whatever the type says; the
  /// library deletes it. Without a function the plug-in only serves as the base of others.
  void SetInstanceFunction(void* (*make)());
  /// The function writes "FORMAT", "DESCRIPTION", "FILE_EXTENSIONS" and "THREADING" ("MULTIPLE" when calls
  /// may run at the same time; any other plug-in gets one call at a time).
  void SetPropertiesFunction(void (*properties)(PluginDescriptor*, Configuration*));
  void GetProperties(Configuration& properties) const;
  PluginDescriptorImpl* GetImplementation() const { return impl_.get(); }
  /// An adapter's destructor calls it, so that nothing is sent to an instance that is gone.
  void RemoveInstance(void* instance);

  /// Both append the plug-ins that can be made, in the order of their registration.
  static void GetDescriptors(Array<PluginDescriptor*>& descriptors);
  static void GetDescriptors(int const& type, Array<PluginDescriptor*>& descriptors);
  /// Both answer a new instance, the caller's own, or null. A resolver can also be the one that serves the
  /// load which is going on in this thread.
  static void* GetInstance(int const& type);
  static void* GetInstance(int const& type, String const& name);
  /// Replaces the callback; null takes it back.
  static void RegisterCallback(PluginDescriptorCallback* callback);

 private:
  friend class PluginRegistry;
  explicit PluginDescriptor(int type = 0);
  virtual ~PluginDescriptor();

  std::unique_ptr<PluginDescriptorImpl> impl_;
};

/// The arguments of one call of a plug-in: an operation and values by key. What each key holds is the
/// operation's affair; 0 is always the `Result` that takes the errors, or null.
class ORVANE_EXPORT PluginProcessData {
 public:
  explicit PluginProcessData(int code = 0) : operation(code) {}

  /// Keys run from 0 to 16, with -1 and -2 beside them; others are ignored.
  void Set(int key, void* value);
  void Get(int key, void*& value) const;
  /// The value as what the operation says that it is; null when there is none.
  template <class T>
  T* Get(int key) const {
    void* value = nullptr;
    Get(key, value);
    return static_cast<T*>(value);
  }

  int operation;

 private:
  void* values_[19] = {};
};

}  // namespace orvane_api
