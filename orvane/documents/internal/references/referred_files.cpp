#include "orvane/documents/internal/references/referred_files.h"

#include <filesystem>

#include "orvane/core/internal/unicode.h"
#include "orvane/documents/internal/locators.h"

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

}  // namespace orvane_api
