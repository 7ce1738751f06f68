/*
 * Fills the tables through which the model and the core call document functions, during static
 * initialisation. The option functions among them use the active configuration when the caller
 * gives none.
 */
#include "orvane/documents/internal/document_services.h"

#include "orvane/core/internal/object_services.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/plugins/plugin_registry.h"
#include "orvane/documents/internal/references/document_uses.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/internal/services.h"

namespace orvane_api {
namespace {

Configuration* ChooseOptions(Configuration* given) {
  return given ? given : ConfigurationRef::GetActiveConfiguration();
}

bool GetOptionValue(Configuration* given, char const* path, String& value) {
  Configuration* const options = ChooseOptions(given);
  // When there is no configuration or no such path, `value` keeps what the caller put there.
  return options && options->Get(path, value);
}

void SetOptionValue(Configuration* given, char const* path, char const* value) {
  // Without a given or an active configuration, the setting is dropped silently.
  if (Configuration* const options = ChooseOptions(given)) options->Set(path, value);
}

void DestroyResolver(void* resolver) { delete static_cast<URIResolver*>(resolver); }

// Exists only to have the lambda run. Static initialisers in other files can't count on filled
// tables, since the order between files isn't fixed.
[[maybe_unused]] bool const servesObjects = [] {
  GetDocumentServices() = {
      .resolve = ResolveReference,
      .release = ReleaseDocuments,
      .save = SaveObject,
      .getXML = GetXMLOfObject,
      .select = SelectFromObject,
      .getOption = GetOptionValue,
      .setOption = SetOptionValue,
      .keepsEmptyAttributes = CountsEmptyAttributes,
      .addPlugin = PluginRegistry::Add,
      .removePlugin = PluginRegistry::Remove,
      .destroyPluginInstances = DestroyResolver,
  };
  objectServices.destroy = DestroyDesignated;
  return true;
}();

}  // namespace
}  // namespace orvane_api
