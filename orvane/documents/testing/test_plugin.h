/*
 * Lets a test register a class of its own as an adapter or a URI resolver. The constructor stores
 * the properties, hands Describe to a link node and has the registry filled; Describe then
 * configures the descriptor that TestAdapter returns.
 */
#pragma once

#include <concepts>

#include "orvane/documents/adapter.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/link_node.h"

namespace orvane_api {

struct TestProperties {
  char const* name;
  char const* extensions = nullptr;
  char const* threading = "MULTIPLE";
  PluginDescriptor* base = nullptr;
};

/// Registers a plug-in for as long as it lives.
template <class Plugin>
class TestPlugin {
 public:
  // The comma expression stores the properties before the node receives Describe, which reads
  // them.
  explicit TestPlugin(TestProperties const& properties)
      : node_((properties_ = properties, Describe), LinkNode::kPlugin) {
    Array<PluginDescriptor*> ignored;
    PluginDescriptor::GetDescriptors(ignored);  // fills the registry
  }
  ~TestPlugin() { descriptor = nullptr; }

  static inline PluginDescriptor* descriptor = nullptr;

 private:
  static int Describe(void* argument) {
    descriptor = static_cast<PluginDescriptor*>(argument);
    // Anything that doesn't derive from Adapter is registered as a URI resolver.
    descriptor->SetType(std::derived_from<Plugin, Adapter> ? kAdapterPlugin : kURIResolverPlugin);
    descriptor->SetName(properties_.name);
    descriptor->SetBase(properties_.base);
    descriptor->SetInstanceFunction([]() -> void* { return new Plugin; });
    descriptor->SetPropertiesFunction([](PluginDescriptor*, Configuration* properties) {
      properties->Set("THREADING", properties_.threading);
      if (properties_.extensions) properties->Set("FILE_EXTENSIONS", properties_.extensions);
    });
    return 1;
  }

  // Static because Describe and the lambdas capture nothing. Instances for the same Plugin share
  // it, and a later one overwrites it.
  static inline TestProperties properties_;
  LinkNode node_;
};

/// The base of an adapter for `TestPlugin`.
template <class Self>
class TestAdapter : public Adapter {
 public:
  PluginDescriptor* GetPluginDescriptor() const override { return TestPlugin<Self>::descriptor; }
};

}  // namespace orvane_api
