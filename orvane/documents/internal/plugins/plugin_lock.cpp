/*
 * Adds one plug-in's lock to those held, passing over a missing descriptor and plug-ins that need
 * no mutex.
 */
#include "orvane/documents/internal/plugins/plugin_lock.h"

#include "orvane/documents/internal/plugins/plugin_descriptor_impl.h"

namespace orvane_api {

void PluginLock::Add(PluginDescriptor const* descriptor) {
  std::recursive_mutex* mutex = descriptor ? descriptor->GetImplementation()->GetMutex(*descriptor) : nullptr;
  if (mutex) locks_.emplace_back(*mutex);
}

}  // namespace orvane_api
