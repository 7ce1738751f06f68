#pragma once

#include "orvane/core/array.h"
#include "orvane/core/string.h"

namespace orvane_api {

class Configuration;
class PluginDescriptorImpl;

enum PluginType : int { kAdapterPlugin = 1, kParserPlugin = 2, kURIResolverPlugin = 3, kRepresentationPlugin = 4 };

/// Describes one plug-in. A `LinkNode` of the kind `kPlugin` hands an empty descriptor to its function, which fills it.
/// The registry keeps it until the node goes.
class ORVANE_EXPORT PluginDescriptor {
 public:
  PluginDescriptor(PluginDescriptor const&) = delete;
  PluginDescriptor& operator=(PluginDescriptor const&) = delete;

  int GetType() const;
  void SetType(int type);
  String const& GetName() const;
  /// The name of a format for an adapter; a plug-in without a name only serves as the base of others.
  void SetName(String const& name);
  PluginDescriptor* GetBase() const;
  /// Of several plug-ins with one name the most derived serves.
  void SetBase(PluginDescriptor* base);
  void SetInstanceFunction(void* (*make)());
  /// The function writes "FORMAT", "DESCRIPTION", "FILE_EXTENSIONS" and "THREADING" ("MULTIPLE" when calls may run at
  /// the same time).
  void SetPropertiesFunction(void (*properties)(PluginDescriptor*, Configuration*));
  void GetProperties(Configuration& properties) const;
  PluginDescriptorImpl* GetImplementation() const;
  /// Every plug-in's destructor calls it, so that the registry forgets the instance.
  void RemoveInstance(void* instance);

  /// Both append the plug-ins that can be made, in the order of their registration.
  static void GetDescriptors(Array<PluginDescriptor*>& descriptors);
  static void GetDescriptors(int const& type, Array<PluginDescriptor*>& descriptors);
  static void* GetInstance(int const& type);
  static void* GetInstance(int const& type, String const& name);
  static void RegisterCallback(class PluginDescriptorCallback* callback);

 private:
  friend class PluginRegistry;
  PluginDescriptor();
  virtual ~PluginDescriptor();

  PluginDescriptorImpl* impl_;
};

/// Is asked for a plug-in that nobody registered, and may load a library that registers it.
class ORVANE_EXPORT PluginDescriptorCallback {
 public:
  virtual ~PluginDescriptorCallback();
  /// Answers nonzero when the search is worth repeating.
  virtual int RequestPlugin(int const& type, String const& name) = 0;
};

/// The arguments of one call of a plug-in: an operation and values by key. What each key holds is the operation's
/// affair; 0 is always the `Result` that takes the errors, or null.
class ORVANE_EXPORT PluginProcessData {
 public:
  PluginProcessData() = default;
  explicit PluginProcessData(int operation) : operation(operation) {}

  /// Keys run from 0 to 16, with -1 and -2 beside them; others are ignored.
  void Set(int key, void* value);
  void Get(int key, void*& value) const;

  int operation = 0;

 private:
  void* values_[19] = {};
};

}  // namespace orvane_api
