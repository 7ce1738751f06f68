#pragma once

#include <concepts>
#include <mutex>

#include "orvane/core/containers.h"
#include "orvane/documents/adapter.h"
#include "orvane/documents/plugin.h"

namespace orvane_api {

/// Held while a plug-in is called. It locks only plug-ins that take one call at a time. One thread may hold
/// several locks on the same plug-in.
class PluginLock {
 public:
  /// Locks one plug-in.
  explicit PluginLock(PluginDescriptor const* descriptor) { Add(descriptor); }
  /// Locks a parser or a resolver; an adapter with all that stand below it.
  template <class Plugin>
  requires requires(Plugin const& plugin) { plugin.GetPluginDescriptor(); }
  explicit PluginLock(Plugin const* plugin) {
    if constexpr (std::derived_from<Plugin, Adapter>) {
      for (Adapter const* step = plugin; step; step = step->GetPrevious()) Add(step->GetPluginDescriptor());
    } else {
      Add(plugin->GetPluginDescriptor());
    }
  }

 private:
  void Add(PluginDescriptor const* descriptor);

  using Lock = std::unique_lock<std::recursive_mutex>;
  VectorOf<Lock> locks_;
};

/// Calls a plug-in under its lock.
template <class Plugin>
void Send(Plugin& plugin, PluginProcessData& data) {
  PluginLock lock(&plugin);
  plugin.Process(&data);
}

}  // namespace orvane_api
