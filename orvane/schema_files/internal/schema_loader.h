#pragma once

#include <deque>
#include <map>
#include <memory>
#include <vector>

#include "orvane/documents/adapter.h"
#include "orvane/documents/internal/plugins/permission.h"
#include "orvane/schema_files/internal/schema_definitions.h"

namespace orvane_api {

class CarriedFile;

/// Reads a schema and all that it imports, each file once, even if several names lead to it.
class SchemaLoader {
 public:
  /// The adapter's place is that of the schema. Both arguments must outlive this instance.
  SchemaLoader(Adapter& adapter, PluginProcessData const& operation);

  /// Loads the schema at the adapter's place. Null when this or one that it imports can't be read: the result
  /// tells why. Throws `Exception` for a schema that the library can't use.
  SchemaDocument const* Load(Result& result);
  /// The same for one that was read already.
  SchemaDocument const* Load(std::unique_ptr<SchemaElement> root, Result& result);

  /// The files whose types become classes with a schema: first the included ones without a namespace of their
  /// own, since they can't be loaded by themselves, then the schema itself.
  std::vector<SchemaDocument const*> CollectParts(SchemaDocument const& schema) const;
  /// The definitions of all files that were loaded.
  SchemaDefinitions const& GetDefinitions() const { return definitions_; }

 private:
  using Import = SchemaDocument::Import;

  bool LoadImports(SchemaDocument& first, Result& result);
  SchemaDocument* Find(Import const& import, SchemaDocument const& user, Result& result);
  /// These return null when there is no such file, and also when it can't be read, which is an error. `namer`
  /// is the place of the file that names the location, or empty if an option names it.
  SchemaDocument* FindAt(Pointer location, Adapter* folder, Import const& import, Pointer const& namer,
                         Result& result);
  SchemaDocument* FindInContext(Import const& import, Result& result);
  SchemaDocument* FindCarried(Import const& import, Result& result);
  SchemaDocument* Read(Adapter& reader, Import const& import, Result& result);
  SchemaDocument& Add(std::shared_ptr<SchemaElement const> root, Pointer const& place, Import const& import);

  Adapter& adapter_;
  PluginProcessData const& operation_;
  URIResolverRef const resolver_;
  Permission const permission_;
  std::deque<SchemaDocument> documents_;
  std::vector<SchemaDocument const*> parts_;  // without a namespace of their own
  std::map<String, SchemaDocument*> places_;
  std::map<CarriedFile const*, SchemaDocument*> carried_;
  SchemaDefinitions definitions_;
};

}  // namespace orvane_api
