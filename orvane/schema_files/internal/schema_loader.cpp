/*
 * Loads a schema and what it imports into one set of documents that share their definitions.
 * `Load` reads the first schema, then `LoadImports` follows the imports with a stack of its own
 * instead of recursion. `Find` tries one place after another for an import, and whatever is new
 * ends in `Add`, which keeps the document and notes the keys to find it again. On the way, null
 * with a result that is still fine means "not here, search on", while null with an error ends the
 * search.
 */
#include "orvane/schema_files/internal/schema_loader.h"

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <vector>

#include "orvane/core/internal/unicode.h"
#include "orvane/core/string_constant.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/plugins/adapter_operation.h"
#include "orvane/documents/internal/plugins/adapter_record.h"
#include "orvane/documents/internal/plugins/adapter_ref.h"
#include "orvane/documents/internal/references/referred_files.h"
#include "orvane/schema_files/internal/carried_file.h"

namespace orvane_api {
namespace {

/// The key in `places_`. It has the namespace, as an included file takes that of the file that includes it.
String MakeKey(Pointer const& place, String const& namespaceURI) {
  return GetRealFile(place) + " " + namespaceURI;
}

/// A file without a namespace of its own takes that of its importer. Returns whether it is now a part of it.
bool TakeNamespace(SchemaElement& root, SchemaDocument::Import const& import) {
  // Returns true only if the import also has a prefix. Without one the root still gets the
  // namespace, but the file doesn't count as a part.
  if (!root.Get(u"targetNamespace").IsEmpty() || import.namespaceURI.IsEmpty()) return false;
  root.attributes.push_back({"targetNamespace", import.namespaceURI});
  if (!import.prefix.IsEmpty()) root.attributes.push_back({"xmlns:" + import.prefix, import.namespaceURI});
  return !import.prefix.IsEmpty();
}

bool IsFolder(String const& path) {
  // With an error code `is_directory` doesn't throw, and a path that doesn't exist is simply no
  // folder. A "/" at the end decides without a look at the disk.
  std::error_code isMissing;
  return path.EndsWith("/") || std::filesystem::is_directory(ToUtf8(path.View()), isMissing);
}

void ReportMissing(String const& location, Result& result) {
  result.AddError(kUnfitContent, "Unable to load schema: \"" + location + "\".");
}

}  // namespace

// `permission_` uses the resolver, so `resolver_` must stay declared before it in the class:
// members are initialized in that order.
SchemaLoader::SchemaLoader(Adapter& adapter, PluginProcessData const& operation)
    : adapter_(adapter),
      operation_(operation),
      resolver_(FindResolver(operation)),
      permission_(*resolver_.Get(), operation.Get<Configuration>(kConfigurationKey)) {}

SchemaDocument const* SchemaLoader::Load(Result& result) {
  Import const asked = {adapter_.GetContext(), {}, {}};
  // A result of its own, as errors that the caller's result may hold already would otherwise stop
  // the search in the context.
  Result read;
  SchemaDocument* found = Read(adapter_, asked, read);
  if (!found && read.Ok()) found = FindInContext(asked, read);
  result.Merge(read);
  if (!found) ReportMissing(asked.location, result);
  return found && LoadImports(*found, result) ? found : nullptr;
}

SchemaDocument const* SchemaLoader::Load(std::unique_ptr<SchemaElement> root, Result& result) {
  // The root isn't read again. If the adapter gives no valid place, the imports are searched in
  // the library only.
  Pointer place;
  adapter_.ConstructPointer(place);
  SchemaDocument& document = Add(std::move(root), place, {});
  return LoadImports(document, result) ? &document : nullptr;
}

std::vector<SchemaDocument const*> SchemaLoader::CollectParts(SchemaDocument const& schema) const {
  std::vector<SchemaDocument const*> collected;
  // `parts_` has the order of loading. The schema may be a part itself, so it is skipped here and
  // added once at the end.
  std::ranges::copy_if(parts_, std::back_inserter(collected), [&](SchemaDocument const* part) {
    return part != &schema && part->GetNamespace() == schema.GetNamespace();
  });
  collected.push_back(&schema);
  return collected;
}

/// Loads the files that the first schema imports, and those that these import.
bool SchemaLoader::LoadImports(SchemaDocument& first, Result& result) {
  struct Importing {
    SchemaDocument* document;
    std::size_t next;
  };
  std::vector<Importing> open = {{&first, 0}};
  while (!open.empty()) {
    // Both names refer into the last entry of `open`, so they are void as soon as the vector
    // changes.
    auto& [document, next] = open.back();
    if (next == document->GetImports().size()) {
      open.pop_back();
      continue;
    }
    Import const& import = document->GetImports()[next++];
    std::size_t const known = documents_.size();
    SchemaDocument* const found = Find(import, *document, result);
    if (!found) return false;
    found->AddUser(*document);
    // Only a document that `Find` has just added needs its own imports followed. If A imports B
    // and B imports A, the second step finds the known A, the count stays the same and the loop
    // ends. The push must stay the last statement, as it may move the entry that `document` and
    // `next` refer to.
    if (documents_.size() > known) open.push_back({found, 0});
  }
  return true;
}

/// Searches beside the file that imports it, beside the first schema, where the option says, and at last in
/// the library. Files from the library import only others from there.
SchemaDocument* SchemaLoader::Find(Import const& import, SchemaDocument const& user, Result& result) {
  String location;
  Pointer::UnescapeString(import.location, location, Pointer::kLocator);
  Result read;
  // Without a valid place there is no folder to start from, as for files from the library.
  if (!user.GetPlace().IsValid()) return FindCarried(import, result);
  AdapterRef const place(user.GetPlace(), nullptr, operation_.Get<Configuration>(kConfigurationKey));
  Adapter* const folder = place.IsValid() ? place.GetAdapter()->GetPrevious() : nullptr;
  SchemaDocument* found = folder ? FindAt(location, folder, import, user.GetPlace(), read) : nullptr;
  // Each further place is tried only while `read` has no error. A broken file beside the importer
  // is thus reported, and not replaced by one of the same name elsewhere.
  if (!found && read.Ok()) found = FindAt(location, adapter_.GetPrevious(), import, user.GetPlace(), read);
  if (!found && read.Ok()) found = FindInContext(import, read);
  if (!found && read.Ok()) found = FindCarried(import, read);
  result.Merge(read);
  if (!found) ReportMissing(import.location, result);
  return found;
}

SchemaDocument* SchemaLoader::FindAt(Pointer location, Adapter* folder, Import const& import,
                                     Pointer const& namer, Result& result) {
  location.EnsureFormat(adapter_.GetFormat());
  AdapterRef const chain(location, folder, operation_.Get<Configuration>(kConfigurationKey));
  if (!chain.IsValid()) return nullptr;
  Pointer place;
  chain->ConstructPointer(place);
  Object* const document = AdapterRecord::Of(adapter_).currentDocument;
  auto const getPlace = [&] { return place; };
  Result ignored;  // the file may lie elsewhere
  // Must come before `Read`, which fetches the stream. A refusal returns null without an error, so
  // `Find` goes on to the next place.
  if (!permission_.MayOpen(namer, {document}, getPlace, ignored)) return nullptr;
  AdapterRecord::Of(*chain.GetAdapter()).currentDocument = document;
  return Read(*chain.GetAdapter(), import, result);
}

/// The option names the file itself, or the folder with the missing files.
SchemaDocument* SchemaLoader::FindInContext(Import const& import, Result& result) {
  String context =
      GetOption(operation_.Get<Configuration>(kConfigurationKey), "adapters/XSD/import/schema_context");
  if (context.IsEmpty()) return nullptr;
  // Only the file name of the import is kept: with the option "/schemas", "lib/types.xsd" is
  // searched as "/schemas/types.xsd". An option that names a file is used as it is, whatever the
  // import asks for.
  if (IsFolder(context)) context += "/" + Pointer(import.location).GetFileName();
  return FindAt(context, nullptr, import, Pointer(), result);
}

SchemaDocument* SchemaLoader::FindCarried(Import const& import, Result& result) {
  std::string const name = ToUtf8(Pointer(import.location).GetFileName().View());
  CarriedFile const* const file = CarriedFile::Find(name);
  // The file name alone isn't enough, since a foreign schema may have the same one. The namespace
  // must be one of the library's too.
  if (!file || !import.namespaceURI.StartsWith(ORVANE_SCHEMAS)) return nullptr;
  auto const known = carried_.find(file);
  if (known != carried_.end()) return known->second;
  std::shared_ptr<SchemaElement const> root = file->GetRoot(result);
  // A null is kept as well, so a file that failed isn't parsed again.
  return carried_[file] = root ? &Add(std::move(root), Pointer(), import) : nullptr;
}

SchemaDocument* SchemaLoader::Read(Adapter& reader, Import const& import, Result& result) {
  Pointer place;
  reader.ConstructPointer(place);
  auto const known = places_.find(MakeKey(place, import.namespaceURI));
  if (known != places_.end()) return known->second;
  // Without a stream `result` stays as it was, which lets the callers search on.
  std::unique_ptr<Stream> const stream = TryFetchStream(reader, operation_);
  if (!stream) return nullptr;
  // For a copy of a carried file, take the library's own, which is parsed only once.
  CarriedFile const* const carried = CarriedFile::Find(ToUtf8(place.GetFileName().View()));
  if (carried && carried->IsIn(*stream)) {
    std::shared_ptr<SchemaElement const> root = carried->GetRoot(result);
    return root ? &Add(std::move(root), place, import) : nullptr;
  }
  std::unique_ptr<SchemaElement> root = ReadSchemaFile(*stream, result);
  if (!root) return nullptr;
  // Must come before `Add`, which takes the namespace for the key and hands the document to the
  // definitions. From then on the root is const.
  bool const isPart = TakeNamespace(*root, import);
  SchemaDocument& added = Add(std::move(root), place, import);
  if (isPart) parts_.push_back(&added);
  return &added;
}

SchemaDocument& SchemaLoader::Add(std::shared_ptr<SchemaElement const> root, Pointer const& place,
                                  Import const& import) {
  // A deque doesn't move its elements when it grows at the end, so the pointers in `places_`,
  // `carried_` and `parts_` stay valid.
  SchemaDocument& added = documents_.emplace_back(std::move(root), place);
  if (place.IsValid()) {
    // Two keys, as a file may be asked for without its namespace. The first schema is asked for
    // with none: if it declares "urn:a", it is found later under both, also by an import that
    // names "urn:a". `emplace` keeps an entry that exists.
    places_.emplace(MakeKey(place, added.GetNamespace()), &added);
    places_.emplace(MakeKey(place, import.namespaceURI), &added);
  }
  definitions_.Add(added);
  return added;
}

}  // namespace orvane_api
