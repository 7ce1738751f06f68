/*
 * Ties an adapter class to the plug-in registry through one static descriptor for each class. The
 * registry calls the node with a fresh descriptor, `Describe` fills it with the name, the factory
 * and the function for the properties, and the instances refer to it from then on.
 */
#pragma once

#include "orvane/core/internal/memory.h"
#include "orvane/documents/adapter.h"
#include "orvane/documents/configuration.h"
#include "orvane/model/link_node.h"

namespace orvane_api {

struct AdapterProperties {
  char const* format;
  char const* description;
  char const* extensions = nullptr;  // of files, with ";" between them
  bool isSerial = false;             // serves one thread at a time
};

/// The base of the library's own adapters. Each has `AdapterProperties` as its `kProperties`, and one global
/// `Registration`.
template <class Own>
class OwnAdapter : public Adapter {
 public:
  ~OwnAdapter() override { descriptor->RemoveInstance(this); }
  PluginDescriptor* GetPluginDescriptor() const override { return descriptor; }

  struct Registration : LinkNode {
    Registration() : LinkNode(Describe, kPlugin) {}
  };

 private:
  static int Describe(void* argument) {
    // A call without a descriptor changes nothing. The 0 makes the registry drop the node's
    // descriptor.
    if (!argument) return 0;
    descriptor = static_cast<PluginDescriptor*>(argument);
    descriptor->SetType(kAdapterPlugin);
    descriptor->SetName(Own::kProperties.format);
    descriptor->SetBase(Adapter::GetStaticPluginDescriptor());
    // The lambdas capture nothing, so they convert to the plain function pointers that a
    // descriptor stores.
    descriptor->SetInstanceFunction([]() -> void* { return New<Own>(); });
    descriptor->SetPropertiesFunction([](PluginDescriptor*, Configuration* properties) {
      AdapterProperties const& own = Own::kProperties;
      properties->Set("FORMAT", own.format);
      properties->Set("DESCRIPTION", own.description);
      if (own.extensions) properties->Set("FILE_EXTENSIONS", own.extensions);
      // A serial adapter is told by the lack of this entry.
      if (!own.isSerial) properties->Set("THREADING", "MULTIPLE");
    });
    return 1;
  }

  static inline PluginDescriptor* descriptor = nullptr;
};

}  // namespace orvane_api
