/*
 * Keeps the list of plug-ins that announce themselves through link nodes, and finds or makes
 * instances of them. The first search fills the list from the nodes; later nodes are added at
 * once. A search for an instance prefers a current or attached plug-in to a registered one, and
 * asks the callback only if nothing was found. A recursive mutex guards the list, and searches
 * work on a copy taken under it.
 */
#include "orvane/documents/internal/plugins/plugin_registry.h"

#include "orvane/core/containers.h"
#include "orvane/core/internal/memory.h"
#include "orvane/documents/adapter.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/adapter_record.h"
#include "orvane/documents/internal/plugins/attached_plugins.h"
#include "orvane/documents/internal/plugins/plugin_descriptor_impl.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/class_descriptor.h"
#include "orvane/model/link_node.h"

namespace orvane_api {
namespace {

struct RegistryState {
  std::recursive_mutex mutex;  // a function that describes a plug-in may search for others
  bool isFilled = false;
  VectorOf<PluginDescriptor*> plugins;
  // Atomic because it is set and read without the mutex.
  std::atomic<PluginDescriptorCallback*> callback = nullptr;
};

/// Never destroyed: dynamic libraries with plug-ins may be unloaded after the destruction of globals.
RegistryState& GetState() {
  static RegistryState& state = *new RegistryState;
  return state;
}

// Measures how far a plug-in is derived. One whose base has no base itself counts 1, a plug-in
// derived from it counts 2 and is preferred under the same name.
int CountBases(PluginDescriptor const* plugin) {
  int count = 0;
  while ((plugin = plugin->GetBase())) ++count;
  return count;
}

/// The most derived plug-in of a type and name; of several the one registered first.
PluginDescriptor* FindPlugin(int type, String const& name) {
  // An empty name finds any parser or resolver, but an adapter only if its own name is empty.
  bool isAnyName = name.IsEmpty() && (type == kParserPlugin || type == kURIResolverPlugin);
  Array<PluginDescriptor*> plugins;
  PluginDescriptor::GetDescriptors(type, plugins);
  PluginDescriptor* best = nullptr;
  for (PluginDescriptor* plugin : plugins) {
    if (!isAnyName && plugin->GetName().View() != name.View()) continue;
    if (!best || CountBases(plugin) > CountBases(best)) best = plugin;
  }
  return best;
}

Object* MakeRepresentation() {
  ClassDescriptor* representation = ClassDescriptor::FindByName("Representation");
  return representation ? representation->MakeObject() : nullptr;
}

// Null if the adapter doesn't answer the operation. The caller owns the clone.
Adapter* CloneAdapter(Adapter& adapter) {
  Adapter* clone = nullptr;
  PluginProcessData data(ORVANE_OP_ADAPTER_CLONE);
  data.Set(kCloneKey, &clone);
  PluginLock lock(adapter.GetPluginDescriptor());  // not the adapters below, which another thread may use
  adapter.Process(&data);
  return clone;
}

Array<String> GetExtensions(PluginDescriptor const& adapter) {
  Configuration properties;
  adapter.GetProperties(properties);
  String text;
  Array<String> extensions;
  properties.Get("FILE_EXTENSIONS", text);
  // "vlb;ovxvlb" gives "vlb" and "ovxvlb". Without the property the text stays empty.
  text.Split(";:, ", extensions);
  return extensions;
}

}  // namespace

// --- Registration ---

PluginDescriptor* PluginRegistry::MakeDescriptor(int type) {
  auto* made = new PluginDescriptor(type);
  if (!made) throw std::bad_alloc();
  return made;
}

void PluginRegistry::Register(LinkNode& node) {
  if (node.GetKind() != LinkNode::kPlugin) return;
  auto const destroy = [](PluginDescriptor* plugin) { delete plugin; };
  std::unique_ptr<PluginDescriptor, decltype(destroy)> plugin(MakeDescriptor(), destroy);
  if (!node.Call(plugin.get())) return;
  // The list gets the descriptor before `release`, so it is still freed if `push_back` throws.
  GetState().plugins.push_back(plugin.get());
  node.SetObject(plugin.release());
}

void PluginRegistry::Fill() {
  RegistryState& state = GetState();
  // Set before the loop: a plug-in that searches for others while it is described would otherwise
  // start the filling again, without end. Such a search sees the plug-ins registered so far.
  state.isFilled = true;
  try {
    for (LinkNode* node = LinkNode::GetHeadNode(); node; node = node->GetNext()) Register(*node);
  } catch (...) {  // the next search begins anew
    for (LinkNode* node = LinkNode::GetHeadNode(); node; node = node->GetNext()) {
      // The nodes must forget their descriptors, which are deleted next.
      if (node->GetKind() == LinkNode::kPlugin) node->SetObject(nullptr);
    }
    while (!state.plugins.empty()) Remove(state.plugins.back());
    state.isFilled = false;
    throw;
  }
}

void PluginRegistry::Add(LinkNode& node) {
  RegistryState& state = GetState();
  std::lock_guard lock(state.mutex);
  if (state.isFilled) Register(node);  // else the first search finds it
}

void PluginRegistry::Remove(void* descriptor) {
  auto* plugin = static_cast<PluginDescriptor*>(descriptor);
  {
    RegistryState& state = GetState();
    std::lock_guard lock(state.mutex);
    std::erase(state.plugins, plugin);
  }
  // An adapter that was never terminated is deleted before its descriptor, which its destructor
  // may still use. Both deletions happen after this method has released its lock.
  delete plugin->GetImplementation()->initialised.load();
  delete plugin;
}

PluginDescriptor* PluginRegistry::GetBaseDescriptor(PluginType type) {
  static PluginDescriptor* const bases[] = {MakeDescriptor(kAdapterPlugin), MakeDescriptor(kParserPlugin),
                                            MakeDescriptor(kURIResolverPlugin)};
  // The three types must have consecutive values that start with `kAdapterPlugin`. Other types
  // have no base here. The base descriptors aren't in the registry's list.
  return bases[type - kAdapterPlugin];
}

void PluginRegistry::GetDescriptors(int type, Array<PluginDescriptor*>& plugins) {
  RegistryState& state = GetState();
  std::lock_guard lock(state.mutex);
  if (!state.isFilled) Fill();
  for (PluginDescriptor* plugin : state.plugins) {
    bool isWanted = type == 0 || type == plugin->GetType();
    // A plug-in without a factory is left out, so callers can use `make` unchecked.
    if (isWanted && plugin->GetImplementation()->make) plugins.Add(plugin);
  }
}

// --- Search ---

void* PluginRegistry::FindInstance(int type, String const& name, Object* holder, bool* created) {
  void* instance = Lookup(type, name, holder, created);
  // The callback may have registered the plug-in, so one more search follows. `created` isn't
  // passed again: the first search left it true when it found nothing, which also fits an instance
  // that is made now.
  if (!instance && CallCallback(type, name)) instance = Lookup(type, name);
  return instance;
}

void* PluginRegistry::Lookup(int type, String const& name, Object* holder, bool* created) {
  bool ignored;
  bool& isNew = created ? *created : ignored;
  // False tells the caller that the instance belongs to someone else.
  isNew = false;
  if (type == kURIResolverPlugin) {
    if (URIResolver* current = URIResolverRef::GetURIResolver()) return current;
    if (URIResolver* attached = FindAttachedResolver(holder)) return attached;
  }
  if (Adapter* attached = type == kAdapterPlugin ? FindAttachedAdapter(holder, name) : nullptr) {
    // An attached adapter serves one borrower at a time, until `ReturnAdapter`. While it is lent,
    // others get a clone, which is theirs.
    if (AdapterRecord::Of(*attached).Borrow()) return attached;
    isNew = true;
    return CloneAdapter(*attached);
  }

  isNew = true;
  if (PluginDescriptor* plugin = FindPlugin(type, name)) return plugin->GetImplementation()->make();
  if (type == kURIResolverPlugin) return New<URIResolver>();
  return type == kRepresentationPlugin ? MakeRepresentation() : nullptr;
}

void PluginRegistry::ReturnAdapter(Adapter& adapter) {
  AdapterRecord& record = AdapterRecord::Of(adapter);
  record.currentDocument = nullptr;
  record.references = nullptr;
  // Comes last, since the adapter can be borrowed again from here on.
  record.isBorrowed = false;
}

int PluginRegistry::CallCallback(int type, String const& name) {
  PluginDescriptorCallback* callback = GetState().callback;
  return callback ? callback->RequestPlugin(type, name) : 0;
}

bool PluginRegistry::FindFormat(String const& extension, String& format) {
  Array<PluginDescriptor*> adapters;
  GetDescriptors(kAdapterPlugin, adapters);
  String wanted = extension.LowerCase();
  adapters.Reverse();  // the last one registered serves
  for (PluginDescriptor* adapter : adapters) {
    // The wanted extension is in lower case, so a plug-in has to list its own that way to be
    // found.
    if (GetExtensions(*adapter).Lookup(wanted) < 0) continue;
    format = adapter->GetName();
    return true;
  }
  return false;
}

String PluginRegistry::AddExtension(PluginDescriptor const& adapter, String const& name) {
  Array<String> const extensions = GetExtensions(adapter);
  // The first extension listed is the one used: with "vlb;ovxvlb", "plan" becomes "plan.vlb".
  return extensions.GetSize() > 0 ? name + "." + extensions[0] : name;
}

void PluginDescriptor::RegisterCallback(PluginDescriptorCallback* callback) {
  GetState().callback = callback;
}

PluginDescriptorCallback::~PluginDescriptorCallback() {
  PluginDescriptorCallback* self = this;
  // Clears the callback only if it is still this one; another that was registered since stays. The
  // exchange overwrites `self` on a mismatch, hence the local copy.
  GetState().callback.compare_exchange_strong(self, nullptr);
}

// --- Start and end ---

void PluginRegistry::SetUpLocks() {
  Array<PluginDescriptor*> plugins;
  GetDescriptors(0, plugins);
  // Settles at the start whether each plug-in needs a mutex, which would otherwise happen on its
  // first call.
  for (PluginDescriptor* plugin : plugins) plugin->GetImplementation()->GetMutex(*plugin);
}

bool PluginRegistry::InitialiseAdapters(Configuration& configuration) {
  Array<PluginDescriptor*> plugins;
  GetDescriptors(kAdapterPlugin, plugins);
  bool succeeded = true;
  for (PluginDescriptor* plugin : plugins) {
    PluginDescriptorImpl& implementation = *plugin->GetImplementation();
    // A repeated call reaches only adapters that haven't been initialised yet.
    if (implementation.initialised) continue;
    auto* adapter = static_cast<Adapter*>(implementation.make());
    if (!adapter) continue;
    // Stored before the call, so an adapter that reports a failure is still sent TERMINATE later.
    implementation.initialised = adapter;
    Result result;
    PluginProcessData data(ORVANE_OP_ADAPTER_INITALISE);
    data.Set(kResultKey, &result);
    data.Set(kConfigurationKey, &configuration);
    Send(*adapter, data);
    succeeded &= result.Ok();
  }
  return succeeded;
}

void PluginRegistry::TerminateAdapters() {
  Array<PluginDescriptor*> plugins;
  GetDescriptors(kAdapterPlugin, plugins);
  for (PluginDescriptor* plugin : plugins) {
    // Taking the pointer out ensures that each adapter is terminated once, and lets
    // `InitialiseAdapters` start afresh.
    std::unique_ptr<Adapter> adapter(plugin->GetImplementation()->initialised.exchange(nullptr));
    if (!adapter) continue;
    Result ignored;
    PluginProcessData data(ORVANE_OP_ADAPTER_TERMINATE);
    data.Set(kResultKey, &ignored);
    Send(*adapter, data);
  }
}

bool TellsFormat(Pointer const& pointer) {
  String format;
  // False if no adapter lists the extension, and also if a plug-in registered later has taken it
  // over for another format.
  return PluginRegistry::FindFormat(GetExtension(pointer), format) && format == pointer.GetFormat();
}

}  // namespace orvane_api
