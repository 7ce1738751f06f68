#pragma once

#include "orvane/core/string.h"

namespace orvane_api {

class Adapter;
class Object;
class URIResolver;

// Plug-in instances that somebody hangs on an object, to have them used in place of others. A configuration
// carries them as the pointers of its nodes "uri_resolver/instance" and "adapters/FORMAT/instance", and they
// stay the caller's. A document owns the resolver that it carries.

void AttachResolver(Object& holder, URIResolver* resolver);
/// Both answer null when the holder is null or carries none.
URIResolver* FindAttachedResolver(Object* holder);
Adapter* FindAttachedAdapter(Object* holder, String const& format);

}  // namespace orvane_api
