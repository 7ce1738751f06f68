/*
 * Finds and attaches plug-ins that travel with an object. A configuration keeps bare pointers
 * under option paths, and attaching another resolver there deletes nothing, while a different kind
 * of object owns one resolver in an extension slot. Lookups give null where nothing is attached.
 */
#include "orvane/documents/internal/plugins/attached_plugins.h"

#include "orvane/documents/adapter.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {
namespace {

constexpr char kResolverPath[] = "uri_resolver/instance";

Configuration* AsConfiguration(Object* holder) {
  return holder && holder->Is(orvaneClassConfiguration) ? static_cast<Configuration*>(holder) : nullptr;
}

void* FindPointer(Configuration const& configuration, String const& path) {
  String value;
  void* pointer = nullptr;
  configuration.Get(path, value, pointer);
  return pointer;
}

}  // namespace

void AttachResolver(Object& holder, URIResolver* resolver) {
  if (Configuration* configuration = AsConfiguration(&holder)) {
    configuration->Set(kResolverPath, "", resolver);
    return;
  }
  URIResolver* old = FindAttachedResolver(&holder);
  // Attaching the same resolver again has to stop here, or the one in use would be deleted.
  if (old == resolver) return;
  // The new resolver is in place before the old one goes, so the holder doesn't refer to a deleted
  // one.
  ObjectAccessGuard(&holder)->SetExtension(ClassData::kPluginInstances, resolver);
  delete old;
}

URIResolver* FindAttachedResolver(Object* holder) {
  if (!holder) return nullptr;
  Configuration* configuration = AsConfiguration(holder);
  return static_cast<URIResolver*>(
      configuration ? FindPointer(*configuration, kResolverPath)
                    : ObjectAccessGuard(holder)->GetExtension(ClassData::kPluginInstances));
}

Adapter* FindAttachedAdapter(Object* holder, String const& format) {
  // Only configurations can hold adapters; for "ORVANE" the path is "adapters/ORVANE/instance".
  Configuration* configuration = AsConfiguration(holder);
  if (!configuration) return nullptr;
  String path = "adapters/";
  path += format;
  path += "/instance";
  return static_cast<Adapter*>(FindPointer(*configuration, path));
}

}  // namespace orvane_api
