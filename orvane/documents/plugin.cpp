/*
 * Keeps what a plug-in tells about itself in a `PluginDescriptorImpl`, and passes searches for
 * plug-ins and instances on to `PluginRegistry`. It also decides from the plug-in's own properties
 * whether its calls need a mutex, and keeps the arguments of a call by key. The functions of a
 * descriptor must be set before its mutex is first asked for, since that answer is kept.
 */
#include "orvane/documents/plugin.h"

#include "orvane/core/internal/memory.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/plugins/plugin_descriptor_impl.h"
#include "orvane/documents/internal/plugins/plugin_registry.h"

namespace orvane_api {

PluginDescriptor::PluginDescriptor(int type) : impl_(New<PluginDescriptorImpl>()) { impl_->type = type; }
PluginDescriptor::~PluginDescriptor() = default;

int PluginDescriptor::GetType() const { return impl_->type; }
void PluginDescriptor::SetType(int type) { impl_->type = type; }
String const& PluginDescriptor::GetName() const { return impl_->name; }
void PluginDescriptor::SetName(String const& name) { impl_->name = name; }
PluginDescriptor* PluginDescriptor::GetBase() const { return impl_->base; }
void PluginDescriptor::SetBase(PluginDescriptor* base) { impl_->base = base; }
void PluginDescriptor::SetInstanceFunction(void* (*make)()) { impl_->make = make; }
void PluginDescriptor::SetPropertiesFunction(void (*properties)(PluginDescriptor*, Configuration*)) {
  impl_->properties = properties;
}

void PluginDescriptor::GetProperties(Configuration& properties) const {
  if (impl_->properties) impl_->properties(const_cast<PluginDescriptor*>(this), &properties);
}

std::recursive_mutex* PluginDescriptorImpl::GetMutex(PluginDescriptor const& descriptor) {
  // Threads that come while the first one asks the plug-in wait here for the answer. The mutex
  // stays null for a plug-in without an instance function, and for one whose "THREADING" is
  // exactly "MULTIPLE".
  std::call_once(threadingIsKnown_, [&] {
    Configuration options;
    descriptor.GetProperties(options);
    if (make && GetOption(&options, "THREADING") != "MULTIPLE")
      mutex_ = std::make_unique<std::recursive_mutex>();
  });
  return mutex_.get();
}

void PluginDescriptor::RemoveInstance(void* instance) {
  Adapter* adapter = static_cast<Adapter*>(instance);
  // Clears the pointer only if it still leads to this instance, so that another one that has taken
  // its place stays.
  impl_->initialised.compare_exchange_strong(adapter, nullptr);
}

void PluginDescriptor::GetDescriptors(Array<PluginDescriptor*>& descriptors) {
  PluginRegistry::GetDescriptors(0, descriptors);
}
void PluginDescriptor::GetDescriptors(int const& type, Array<PluginDescriptor*>& descriptors) {
  // 0 is what the overload above passes for plug-ins of every type, so here it adds nothing.
  if (type != 0) PluginRegistry::GetDescriptors(type, descriptors);
}
void* PluginDescriptor::GetInstance(int const& type) { return PluginRegistry::FindInstance(type, String()); }
void* PluginDescriptor::GetInstance(int const& type, String const& name) {
  return PluginRegistry::FindInstance(type, name);
}

namespace {

constexpr int kKeys = 17;  // without the two negative ones

/// The index of a key's value, -1 for an invalid key.
int FindSlot(int key) {
  // The negative keys follow the others: -1 gets slot 17 and -2 slot 18, the last of the 19 in
  // `values_`.
  if (key == -1 || key == -2) return kKeys - 1 - key;
  return key >= 0 && key < kKeys ? key : -1;
}

}  // namespace

void PluginProcessData::Set(int key, void* value) {
  int slot = FindSlot(key);
  if (slot >= 0) values_[slot] = value;
}

void PluginProcessData::Get(int key, void*& value) const {
  int slot = FindSlot(key);
  // With an invalid key, the caller's variable stays as it was. The template `Get` therefore
  // starts with null.
  if (slot >= 0) value = values_[slot];
}

}  // namespace orvane_api
