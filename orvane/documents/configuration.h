#pragma once

#include "orvane/model/object.h"

namespace orvane_api {

/// A tree of named values: the options of loads, saves and other calls. A value is addressed by the names on
/// the way to it, separated by "/": "adapters/ORVANE/export/mode".
///
/// As with every `Object`, the C++ copy constructor copies neither class nor values, and the copy can't take
/// any. Use `Copy` to copy the tree.
class ORVANE_EXPORT Configuration : public Object {
 public:
  Configuration();
  /// Throws `Exception` 2 when the owner refuses it.
  explicit Configuration(Object* owner);

  /// Returns the node at `path`, and sets `value` to its value, or to an empty text if it has none. Without
  /// such a node, returns null and leaves `value` as it was: a caller puts the default there first.
  Configuration* Get(String const& path, String& value) const;
  Configuration* Get(String const& path, String& value, void*& pointer) const;
  /// Creates the nodes of the path that are missing. Returns null for an empty path.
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

/// Makes a configuration the active one as long as the instance lives: calls that are given no configuration
/// use it. Destroy instances in the reverse order of their construction, and the configuration after its
/// instance. All threads share the active configuration: none may load or save while another constructs or
/// destroys an instance, or changes the configuration.
class ORVANE_EXPORT ConfigurationRef {
 public:
  /// With the option "serialise", idle objects leave memory until the instance is destroyed. After that none
  /// does, even if an outer instance has the option. Throws `Exception` 19 for a wrong number below
  /// "serialise", and 527 when there is no file for the objects; the former configuration then stays active.
  explicit ConfigurationRef(Configuration* configuration);
  ConfigurationRef(ConfigurationRef const&) = delete;
  ConfigurationRef& operator=(ConfigurationRef const&) = delete;
  ~ConfigurationRef();

  Configuration* operator->() const { return configuration_; }

  /// Null when there is none.
  static Configuration* GetActiveConfiguration();
  /// The user pointer of the option "serialise/callbacks", a `SerialisationCallback`: that of the innermost
  /// instance that has one, else null.
  static void* GetSerialisationCallback();

 private:
  void End();

  Configuration* configuration_;
  ConfigurationRef* outer_;
  bool hasObjectsLeave_ = false;  // for the destructor: the configuration may be half destroyed by then
};

/// The class value of `Configuration`.
extern ORVANE_EXPORT short orvaneClassConfiguration;

}  // namespace orvane_api
