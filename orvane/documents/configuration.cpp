/*
 * Implements the tree of named values and the choice of the active configuration. Tables describe
 * a node as an object with a name, a value and children, and the accessors reach these fields
 * through `places`. Calls with a path go down the tree name by name, and `Set` adds the nodes that
 * it misses. Instances of `ConfigurationRef` form a stack by their links; the innermost one
 * determines `active`, which other calls read. One option of the active configuration is cached,
 * because each change of an attribute asks for it.
 */
#include "orvane/documents/configuration.h"

#include <atomic>
#include <mutex>
#include <utility>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/memory.h"
#include "orvane/documents/internal/document_services.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/serialisation_options.h"
#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/internal/classes/class_table.h"
#include "orvane/model/internal/idle/idle_stores.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/trees/open_children.h"
#include "orvane/model/internal/values/values.h"

namespace orvane_api {

// Stays 0 until the class is registered, so code in this namespace that needs it early goes
// through `GetConfigurationClass`.
short orvaneClassConfiguration = 0;

namespace {

// --- The class ---

enum Field { kName, kValue, kChildren, kFieldCount };

// Must keep the order of `Field`, whose values are the indexes into `places`.
constexpr FieldTable kFields[] = {
    {.name = "name", .kind = kStringField},
    {.name = "value", .kind = kStringField},
    {.name = "Configuration",
     .kind = kElementsField,
     .length = 0,
     .classes = "Configuration",
     .classNamespace = &kMainNamespace},
};
// Not to be used before the class is registered. The constructor sees to that, so whoever has a
// node can use them.
FieldPlace places[kFieldCount];

constexpr ClassTable kClasses[] = {{.name = "Configuration",
                                    .classValue = &orvaneClassConfiguration,
                                    .make = []() -> Object* { return New<Configuration>(); },
                                    .fields = kFields,
                                    .places = places}};
constexpr ModuleTable kModule = {"", &kMainNamespace, kClasses};
ModuleNode const registration(kModule);

/// Registers all classes first: a program may create a configuration before anything else has done so.
short GetConfigurationClass() {
  ClassRegistry::Get().RegisterAll();
  return orvaneClassConfiguration;
}

FieldDescriptor* GetField(Field field) { return places[field]; }

// The guard is a temporary that lives until the end of the statement, and so covers the whole
// access. Without a value the text stays empty.
String GetText(Configuration const& node, Field field) {
  String text;
  GetValue(*ObjectAccessGuard(&node), GetField(field), text);
  return text;
}

int HasText(Configuration const& node, Field field) {
  int hasValue = 0;
  HasValue(*ObjectAccessGuard(&node), GetField(field), hasValue);
  return hasValue;
}

OpenChildren GetChildren(Configuration const& node) { return OpenChildren(node, GetField(kChildren)); }

/// Calls `visit` with each name of a path until it returns false.
template <class Visit>
void ForEachName(std::u16string_view path, Visit visit) {
  // Empty names are skipped, so "a//b" and "/a/b/" both yield "a" and "b".
  while (!path.empty()) {
    std::u16string_view name = path.substr(0, path.find(u'/'));
    // The last name has no slash behind it; `min` keeps the step from going past the end.
    path.remove_prefix(std::min(name.size() + 1, path.size()));
    if (!name.empty() && !visit(name)) return;
  }
}

}  // namespace

Configuration::Configuration() { InitData(GetConfigurationClass()); }

// The other constructor has finished by the time the owner refuses, so the exception still runs
// the destructor and the data is released.
Configuration::Configuration(Object* owner) : Configuration() {
  Result result = SetOwner(owner);
  if (!result.Ok()) throw Exception(kFailure, result.GetMessage());
}

// --- Values by path ---

Configuration* Configuration::FindChild(std::u16string_view name) const {
  // If several children have the same name, the first one is found and the others can't be reached
  // by path.
  for (Object* child : GetChildren(*this)) {
    auto* configuration = static_cast<Configuration*>(child);
    if (GetText(*configuration, kName).View() == name) return configuration;
  }
  return nullptr;
}

Configuration* Configuration::Find(String const& path) const {
  // The search starts at this node, hence the cast. The first missing name makes `found` null and
  // ends the walk.
  auto* found = const_cast<Configuration*>(this);
  ForEachName(path.View(),
              [&](std::u16string_view name) { return (found = found->FindChild(name)) != nullptr; });
  // A path without any name, such as "" or "/", never leaves this node, and counts as not found.
  return found == this ? nullptr : found;
}

Configuration* Configuration::Get(String const& path, String& value) const {
  Configuration* found = Find(path);
  // Needs the namespace, because the member `GetValue` hides the function of that name.
  if (found) orvane_api::GetValue(*ObjectAccessGuard(found), GetField(kValue), value);
  return found;
}

Configuration* Configuration::Get(String const& path, String& value, void*& pointer) const {
  Configuration* found = Get(path, value);
  if (found) pointer = found->GetUserPointer();
  return found;
}

// For "a/b" in an empty tree, adds "a" to this node and "b" to "a", and gives the value to "b"
// alone. If a node can't be added, the walk ends with null, but those added before it remain.
Configuration* Configuration::Set(String const& path, String const& value) {
  Configuration* node = this;
  ForEachName(path.View(), [&](std::u16string_view name) {
    Configuration* child = node->FindChild(name);
    // Only a new child is named here; one that was found has its name already.
    if (!child && (child = node->AddConfiguration())) child->SetName(String(name));
    node = child;
    return child != nullptr;
  });
  if (!node || node == this) return nullptr;
  node->SetValue(value);
  return node;
}

Configuration* Configuration::Set(String const& path, String const& value, void* pointer) {
  Configuration* node = Set(path, value);
  if (node) node->SetUserPointer(pointer);
  return node;
}

// --- Children ---

Result Configuration::AddConfiguration(Configuration* child) {
  return child ? child->SetOwner(this, "Configuration") : Result(kFailure);
}

Configuration* Configuration::AddConfiguration() {
  // Null is what the caller gets if `AddElement` sets no child, and `Set` relies on that to stop.
  Object* child = nullptr;
  AddElement(orvaneClassConfiguration, "Configuration", child);
  return static_cast<Configuration*>(child);
}

Configuration* Configuration::GetConfiguration(int index) const {
  return static_cast<Configuration*>(GetChildren(*this).GetAt(index));
}

void Configuration::GetConfigurations(Array<Configuration*>& children) const {
  children.RemoveAll();
  for (Object* child : GetChildren(*this)) children.Add(static_cast<Configuration*>(child));
}

int Configuration::NumberOfConfigurations() const { return GetChildren(*this).GetSize(); }

// Gets the child first, since `GetConfiguration` answers a wrong index with null, which becomes
// the exception here.
void Configuration::DeleteConfiguration(int index) {
  Configuration* child = GetConfiguration(index);
  if (!child) throw Exception(Exception::kOutOfRange);
  DeleteElement(child);
}

void Configuration::DeleteConfigurations() { DeleteElementsByField("Configuration"); }

// --- Attributes ---

String Configuration::GetName() const { return GetText(*this, kName); }
int Configuration::HasName() const { return HasText(*this, kName); }
Result Configuration::SetName(String const& name) {
  return orvane_api::SetValue(*ObjectAccessGuard(this), GetField(kName), name);
}
Result Configuration::UnsetName() {
  return orvane_api::ResetValue(*ObjectAccessGuard(this), GetField(kName));
}
String Configuration::GetValue() const { return GetText(*this, kValue); }
int Configuration::HasValue() const { return HasText(*this, kValue); }
Result Configuration::SetValue(String const& value) {
  return orvane_api::SetValue(*ObjectAccessGuard(this), GetField(kValue), value);
}
Result Configuration::UnsetValue() {
  return orvane_api::ResetValue(*ObjectAccessGuard(this), GetField(kValue));
}

// --- The active configuration ---

namespace {

// Repeats the configuration of `innermost`, so that readers in other threads need only one atomic
// load and don't touch the stack.
std::atomic<Configuration*> active = nullptr;
// The top of the stack. The instances themselves are the links, so each must stay where it is
// until `End` has taken it off.
ConfigurationRef* innermost = nullptr;

/// Whether empty attributes count as set. Every change of an attribute needs to know, so the option's value
/// is cached until another configuration becomes active, or the active one changes.
class EmptyAttributesMode {
 public:
  void Forget() { isKnown_ = false; }

  // Reads the option again only after `Forget` or a change in the tree; otherwise the cached
  // answer is enough.
  bool Get(Configuration const& configuration) {
    ObjectAccessGuard store(&configuration);
    if (!isKnown_ || store->IsRootChanged()) Read(configuration, *store);
    return countsAsSet_;
  }

 private:
  void Read(Configuration const& configuration, ClassData& store) {
    // Several threads may find the cache out of date at once. They then read the option one after
    // the other, with the same outcome.
    std::lock_guard lock(mutex_);
    // Cleared before the option is read, so that a change noted during the reading isn't lost.
    store.ForgetRootChange();
    countsAsSet_ = GetOption(&configuration, "adapters/ORVANE/empty_attributes") == "treat_as_set";
    // Set last: a thread that sees it as true must also find the new answer in `countsAsSet_`.
    isKnown_ = true;
  }

  std::mutex mutex_;
  std::atomic<bool> isKnown_ = false;
  std::atomic<bool> countsAsSet_ = false;
};
EmptyAttributesMode emptyAttributes;

}  // namespace

// Loads `active` once, so that the test and the use concern the same configuration. Without one,
// empty attributes don't count as set.
bool CountsEmptyAttributes() {
  Configuration const* const configuration = active;
  return configuration && emptyAttributes.Get(*configuration);
}

// Puts the instance on the stack at once, as the calls below already rely on the active
// configuration. A null configuration is allowed and hides the outer one until this instance ends.
ConfigurationRef::ConfigurationRef(Configuration* configuration)
    : configuration_(configuration), outer_(std::exchange(innermost, this)) {
  active = configuration;
  emptyAttributes.Forget();
  if (!configuration) return;
  try {
    // These two write to the configuration at their first call. Later calls, of any thread, only read it.
    ObjectAccessGuard(configuration)->BindClass();
    CountsEmptyAttributes();
    ApplySerialisationOptions(*configuration);
    hasObjectsLeave_ = IsOn(configuration, "serialise");
  } catch (...) {
    // No destructor runs for a constructor that throws. Without this call `innermost` would go on
    // pointing to an instance that no longer exists.
    End();
    throw;
  }
}

// Uses the flag kept by the constructor instead of asking the configuration, and stops the idle
// stores before the outer configuration becomes active again.
ConfigurationRef::~ConfigurationRef() {
  if (hasObjectsLeave_) IdleStores::Stop();
  End();
}

// Takes the instance off the stack: when B ends inside A, A's configuration is active again. Were
// A to end first, B would keep a link to a destroyed instance. The cache is emptied because it
// holds the answer of the former configuration.
void ConfigurationRef::End() {
  innermost = outer_;
  active = outer_ ? outer_->configuration_ : nullptr;
  emptyAttributes.Forget();
}

void* ConfigurationRef::GetSerialisationCallback() {
  // Passes over instances that have no configuration or no callback, so an inner one without this
  // option doesn't hide the callback of an outer one.
  for (ConfigurationRef const* each = innermost; each; each = each->outer_) {
    String value;
    void* callback = nullptr;
    if (each->configuration_) each->configuration_->Get("serialise/callbacks", value, callback);
    if (callback) return callback;
  }
  return nullptr;
}

Configuration* ConfigurationRef::GetActiveConfiguration() { return active; }

}  // namespace orvane_api
