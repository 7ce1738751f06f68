/*
 * Chooses the resolver for a load or save and keeps track of the one that serves the thread.
 */
#include "orvane/documents/internal/uri_resolver_ref.h"

#include "orvane/documents/internal/plugin_registry.h"
#include "orvane/documents/library.h"

namespace orvane_api {
namespace {

thread_local URIResolver* current = nullptr;

}  // namespace

URIResolverRef::URIResolverRef(URIResolver* given) : resolver_(given ? given : current), outer_(current) {
  if (!resolver_) {
    bool isNew;
    resolver_ = static_cast<URIResolver*>(
        PluginRegistry::FindInstance(kURIResolverPlugin, String(), nullptr, &isNew));
    own_.reset(resolver_);
  }
  if (!Multithreading()) current = resolver_;
}

// Puts back what was there before, so instances must end in the reverse order of their making, on
// the same thread.
URIResolverRef::~URIResolverRef() { current = outer_; }

URIResolver* URIResolverRef::GetURIResolver() { return current; }

}  // namespace orvane_api
