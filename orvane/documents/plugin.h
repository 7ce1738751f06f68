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

/// Is called when a plug-in isn't registered, and may load a dynamic library that registers it.
class ORVANE_EXPORT PluginDescriptorCallback {
 public:
  /// Unregisters the callback if it is the registered one.
  virtual ~PluginDescriptorCallback();
  /// Returns nonzero if the library shall search for the plug-in again.
  virtual int RequestPlugin(int const& type, String const& name) = 0;
};

/// Describes one plug-in. A `LinkNode` of the kind `kPlugin` registers it: its function gets an empty
/// descriptor, fills it in and returns 1. The descriptor lives until the node is destroyed.
class ORVANE_EXPORT PluginDescriptor : public Allocator {
 public:
  PluginDescriptor(PluginDescriptor const&) = delete;
  PluginDescriptor& operator=(PluginDescriptor const&) = delete;

  int GetType() const;
  void SetType(int type);
  /// For an adapter, the name of its format. Of several plug-ins with one name, the most derived is used.
  String const& GetName() const;
  void SetName(String const& name);
  /// The plug-in from which this one derives: for most, `GetStaticPluginDescriptor()` of their base class.
  PluginDescriptor* GetBase() const;
  void SetBase(PluginDescriptor* base);
  /// The function returns a new `Adapter`, `Parser`, `URIResolver` or `Object`, according to the plug-in's
  /// type; the library deletes it. Without a function, the plug-in is only a base for others.
  void SetInstanceFunction(void* (*make)());
  /// The function sets "FORMAT", "DESCRIPTION", "FILE_EXTENSIONS" and "THREADING" in the configuration.
  /// "MULTIPLE" allows simultaneous calls; any other plug-in gets one call at a time. But loads in several
  /// threads always call parsers at the same time, each an instance of its own.
  void SetPropertiesFunction(void (*properties)(PluginDescriptor*, Configuration*));
  void GetProperties(Configuration& properties) const;
  PluginDescriptorImpl* GetImplementation() const { return impl_.get(); }
  /// To be called by an adapter's destructor, so that the library sends nothing to a deleted instance.
  void RemoveInstance(void* instance);

  /// Both append the plug-ins that have an instance function, in the order of their registration.
  static void GetDescriptors(Array<PluginDescriptor*>& descriptors);
  static void GetDescriptors(int const& type, Array<PluginDescriptor*>& descriptors);
  /// Both return a new instance, which the caller owns, or null. For a resolver, they return the one that
  /// this thread uses already, if there is one: that isn't the caller's.
  static void* GetInstance(int const& type);
  static void* GetInstance(int const& type, String const& name);
  /// Replaces the callback; null removes it.
  static void RegisterCallback(PluginDescriptorCallback* callback);

 private:
  friend class PluginRegistry;
  explicit PluginDescriptor(int type = 0);
  virtual ~PluginDescriptor();

  std::unique_ptr<PluginDescriptorImpl> impl_;
};

/// The arguments of one call of a plug-in: an operation and values by key. The operation determines what each
/// key holds. Key 0 always holds the `Result` that takes the errors, or null.
class ORVANE_EXPORT PluginProcessData {
 public:
  explicit PluginProcessData(int code = 0) : operation(code) {}

  /// Keys run from -2 to 16; others are ignored.
  void Set(int key, void* value);
  void Get(int key, void*& value) const;
  /// The value as a `T`, which must be its type in this operation; null when there is none.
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
