#pragma once

#include "orvane/model/object.h"

namespace orvane_api {

/// A tree of named values: the options of loads, saves and other calls. A value is addressed by the names on
/// the way to it, separated by "/": "adapters/ORVANE/export/mode".
///
/// As with every `Object`, a C++ copy is without class and values: `Copy` copies the tree.
class ORVANE_EXPORT Configuration : public Object {
 public:
  Configuration();
  /// Throws `Exception` 2 when the owner refuses it.
  explicit Configuration(Object* owner);

  /// Answers the node at a path and its value, which is empty for a node without one. Where there is no node
  /// it answers null and leaves `value` as it was, so a caller puts the default there first.
  Configuration* Get(String const& path, String& value) const;
  Configuration* Get(String const& path, String& value, void*& pointer) const;
  /// Makes what is missing on the way; null for an empty path.
  Configuration* Set(String const& path, String const& value);
  Configuration* Set(String const& path, String const& value, void* pointer);

  Result AddConfiguration(Configuration* child);
  Configuration* AddConfiguration();
  /// Null for an index out of range.
  Configuration* GetConfiguration(int index) const;
  /// Replaces what the array holds.
  void GetConfigurations(Array<Configuration*>& children) const;
  int NumberOfConfigurations() const;
  /// Throws `Exception` 16 for an index out of range.
  void DeleteConfiguration(int index);
  void DeleteConfigurations();

  String GetName() const;
  int HasName() const;
  Result SetName(String const& name);
  Result UnsetName();
  String GetValue() const;
  int HasValue() const;
  Result SetValue(String const& value);
  Result UnsetValue();

 private:
  /// The node at a path, null when there is none.
  Configuration* Find(String const& path) const;
  Configuration* FindChild(std::u16string_view name) const;
};

/// Makes a configuration the active one, which serves every call that is given none, for as long as the
/// instance lives. Instances end in the reverse order of their making; the configuration outlives its
/// instance. It serves all threads, so none may load or save while another makes or ends an instance, or
/// changes the configuration.
class ORVANE_EXPORT ConfigurationRef {
 public:
  /// With the option "serialise", idle objects leave memory until the instance ends; after that none does,
  /// also if an outer instance asked for it. Throws `Exception` 19 for a wrong number among the options below
  /// it, and 527 when there is no file for the objects. Then the configuration that was active stays so.
  explicit ConfigurationRef(Configuration* configuration);
  ConfigurationRef(ConfigurationRef const&) = delete;
  ConfigurationRef& operator=(ConfigurationRef const&) = delete;
  ~ConfigurationRef();

  Configuration* operator->() const { return configuration_; }

  /// Null when there is none.
  static Configuration* GetActiveConfiguration();
  /// The `SerialisationCallback` that the option "serialise/callbacks" carries, in the innermost
  /// configuration that has one; null when none has.
  static void* GetSerialisationCallback();

 private:
  void End();

  Configuration* configuration_;
  ConfigurationRef* outer_;
  bool hasObjectsLeave_ = false;  // the configuration may be about to go when this ends
};

/// The class value of `Configuration`.
extern ORVANE_EXPORT short orvaneClassConfiguration;

}  // namespace orvane_api
