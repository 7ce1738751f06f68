#pragma once

#include "orvane/core/string.h"

namespace orvane_api {

class Adapter;
class Object;
class URIResolver;

// Plug-in instances that are attached to an object, to be used instead of others. In a configuration, they
// are the user pointers of the nodes "uri_resolver/instance" and "adapters/FORMAT/instance", and the caller
// owns them. A document owns the resolver that is attached to it.

void AttachResolver(Object& holder, URIResolver* resolver);
/// Both return null when `holder` is null or has none.
URIResolver* FindAttachedResolver(Object* holder);
Adapter* FindAttachedAdapter(Object* holder, String const& format);

}  // namespace orvane_api
