#include "orvane/java/internal/load_options.h"

#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/plugins/attached_plugins.h"
#include "orvane/documents/uri_resolver.h"

namespace orvane_api {
namespace {

/// Null while caching is off. Never destroyed, since Java may load until the process ends.
std::unique_ptr<URIResolver>& GetResolver() {
  static auto& resolver = *new std::unique_ptr<URIResolver>;
  return resolver;
}

}  // namespace

bool IsCaching() { return GetResolver() != nullptr; }

void SetCaching(bool isOn) { GetResolver() = isOn ? std::make_unique<URIResolver>() : nullptr; }

std::unique_ptr<Configuration> MakeLoadOptions(Configuration const* given) {
  std::unique_ptr<Configuration> options = CopyOptions(given);
  if (IsCaching()) AttachResolver(*options, GetResolver().get());
  return options;
}

}  // namespace orvane_api
