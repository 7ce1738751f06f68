#include "orvane/delta/internal/document_names.h"

#include "orvane/core/file_stream.h"
#include "orvane/core/storage.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/stream_adapter.h"

namespace orvane_api {
namespace {

/// Whether the package of a document has the member that a reference names.
bool HasMember(Pointer const& document, Pointer const& reference) {
  FileStream file;
  Storage package;
  Array<String> names;
  bool const isOpen = IsFile(document) && file.Open(GetFilePath(document), kReadMode);
  if (!isOpen || !package.Open(&file).Ok()) return false;
  package.GetStreamNames(names);
  return names.Lookup(GetDocumentName(reference, 0)) >= 0;
}

}  // namespace

DocumentNames::DocumentNames(Object* master, Object* modified)
    : master_{master, GetPlacePointer(master)}, modified_{modified, GetPlacePointer(modified)} {}

String const& DocumentNames::Version::GetName(Object* document) {
  auto const [known, isNew] = names.try_emplace(document);
  if (!isNew || document == root) return known->second;
  Pointer const other = GetPlacePointer(document);
  bool const liesSomewhere = other.IsValid() && !IsStreamLocator(other);
  if (liesSomewhere) known->second = GetRelativeText(other, place);
  return known->second;
}

bool DocumentNames::Version::Finds(String const& name) const {
  Pointer const pointer(name);
  if (IsInPackage(place) && IsInPackage(pointer) && !IsFile(pointer)) return HasMember(place, pointer);
  return IsFile(place) && IsFile(pointer) && pointer.IsRelative() &&
         Exists(Pointer(MakeAbsolute(place).GetBasePath() + "/" + name));
}

bool DocumentNames::AreSame(Object* ofMaster, Object* ofModified) {
  String const& name = master_.GetName(ofMaster);
  return name == modified_.GetName(ofModified) || name == master_.GetName(ofModified);
}

String const& DocumentNames::GetForMaster(Object* ofModified) {
  auto const [known, isNew] = forMaster_.try_emplace(ofModified);
  if (!isNew) return known->second;
  String const& name = modified_.GetName(ofModified);
  return known->second = master_.Finds(name) ? name : master_.GetName(ofModified);
}

}  // namespace orvane_api
