#include "orvane/documents/internal/references/referred_files.h"

#include <filesystem>

#include "orvane/core/file_stream.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/reading/load_driver.h"
#include "orvane/model/internal/objects/external_rep.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/saved_copies.h"

namespace orvane_api {
namespace {

String GetRealMember(Pointer const& package, String const& name) {
  return GetRealPath(package) + "#" + name.LowerCase();
}

}  // namespace

String GetReferredFile(String const& reference, Pointer const& document) {
  Pointer named(reference);
  if (!IsFile(document)) return String();
  if (IsInPackage(document) && !named.HasPath()) {
    String const& name = IsInPackage(named) ? GetDocumentName(named, 0) : named.GetFileName();
    return name.IsEmpty() ? String() : GetRealMember(document, name);
  }
  if (!IsFile(named)) return String();
  std::filesystem::path const place = ToUtf8(GetFilePath(document).View());
  std::filesystem::path const path = place.parent_path() / ToUtf8(GetFilePath(named).View());
  Pointer const file(path.c_str());
  return IsInPackage(named) ? GetRealMember(file, GetDocumentName(named, 0)) : GetRealPath(file);
}

String GetRealFile(Pointer const& document) {
  if (!IsFile(document)) return document.GetString();
  return IsInPackage(document) ? GetRealMember(document, GetDocumentName(document, 0))
                               : GetRealPath(document);
}

std::set<String> ReadReferredFiles(Pointer const& document) {
  std::set<String> files;
  try {
    FileStream stream(GetFilePath(document), kReadMode);
    Configuration defaults;
    Array<Object*> roots;
    UnclaimedDocuments const owner(roots);
    ReferenceList references;
    Result ignored;
    LoadStream(&stream, &defaults, roots, references, ignored);
    for (ReferenceData const& reference : references) {
      ReferenceData::Value const value = reference.FindValue();
      if (value) files.insert(GetReferredFile(value->GetString(reference.owner), document));
    }
  } catch (...) {
    // The file is missing, or of another format.
  }
  return files;
}

Pointer FindSchema(Object* element) {
  ObjectAccessGuard store(element);
  if (!store->GetClass()->HoldsSchemas()) return Pointer();
  SavedCopies const* const copies = GetSavedCopies(store->GetRoot());
  String reference, name;
  element->GetAttributeValue("schemaRef", reference);
  Pointer::UnescapeString(reference, name, Pointer::kLocator);
  if (!copies || !copies->GetHome() || name.IsEmpty()) return Pointer();
  // Saves elsewhere leave the text as it is, so it can still mean the folder where the document lay first.
  for (SavedCopy const* copy : {copies->GetHome(), copies->GetOldest()}) {
    Pointer const document = MakeAbsolute(GetPlacePointer(*copy));
    std::filesystem::path const folder = ToUtf8(document.GetBasePath().View());
    Pointer const schema((folder / ToUtf8(name.View())).c_str());
    if (IsFile(document) && Exists(schema)) return schema;
  }
  return Pointer();
}

}  // namespace orvane_api
