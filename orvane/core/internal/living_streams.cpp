#include "orvane/core/internal/living_streams.h"

#include <mutex>

#include "orvane/core/containers.h"

namespace orvane_api {
namespace {

struct Registry {
  std::mutex mutex;
  HashSetOf<void const*> streams;
};

// Never destroyed: a caller's static stream may be destroyed after the library's static objects.
Registry& TheRegistry() {
  static Registry& registry = *new Registry;
  return registry;
}

}  // namespace

void LivingStreams::Add(Stream const* stream) {
  Registry& registry = TheRegistry();
  std::lock_guard lock(registry.mutex);
  registry.streams.insert(stream);
}

void LivingStreams::Remove(Stream const* stream) {
  Registry& registry = TheRegistry();
  std::lock_guard lock(registry.mutex);
  registry.streams.erase(stream);
}

bool LivingStreams::Contains(void const* address) {
  Registry& registry = TheRegistry();
  std::lock_guard lock(registry.mutex);
  return registry.streams.contains(address);
}

}  // namespace orvane_api
