#include "orvane/documents/internal/references/named_schemas.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

#include "orvane/core/internal/unicode.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/saved_copies.h"

namespace orvane_api {
namespace {

/// The content of a file; empty for anything that isn't a file, like a folder or a pipe.
std::string ReadFile(std::filesystem::path const& file) {
  std::error_code hasNoSize;
  std::uintmax_t const size = std::filesystem::file_size(file, hasNoSize);
  if (hasNoSize) return "";  // to open a pipe would wait for its writer
  std::string text(size, ' ');
  if (!std::ifstream(file, std::ios::binary).read(text.data(), text.size())) text.clear();
  return text;
}

/// Whether a schema needs files that aren't the library's, and may differ in another folder.
bool NeedsOthers(std::string_view schema) {
  constexpr std::string_view kLocation = "schemaLocation";
  for (std::size_t at = schema.find(kLocation); at != schema.npos; at = schema.find(kLocation, at)) {
    at = std::min(schema.find_first_not_of("= \"'", at + kLocation.size()), schema.size());
    if (!schema.substr(at).starts_with("ORVANE")) return true;
  }
  return schema.find('\0') != schema.npos;  // in UTF-16, the search finds nothing
}

}  // namespace

Pointer FindSchema(Object* element, Pointer const* home) {
  ObjectAccessGuard store(element);
  if (!store->GetClass()->HoldsSchemas()) return Pointer();
  SavedCopies const* const copies = GetSavedCopies(store->GetRoot());
  String reference, name;
  element->GetAttributeValue("schemaRef", reference);
  Pointer::UnescapeString(reference, name, Pointer::kLocator);
  if (!copies || !copies->GetHome() || name.IsEmpty()) return Pointer();
  Pointer const present = home ? *home : GetPlacePointer(*copies->GetHome());
  // Saves elsewhere leave the text as it is, so it can still mean the folder where the document lay first.
  for (Pointer const& place : {present, GetPlacePointer(*copies->GetOldest())}) {
    Pointer const document = MakeAbsolute(place);
    std::filesystem::path const folder = ToUtf8(document.GetBasePath().View());
    Pointer const schema((folder / ToUtf8(name.View())).c_str());
    if (IsFile(document) && Exists(schema)) return schema;
  }
  return Pointer();
}

bool AreSameSchema(Pointer const& a, Pointer const& b) {
  if (a == b) return true;
  std::string const text = ReadFile(ToUtf8(GetFilePath(a).View()));
  return !text.empty() && !NeedsOthers(text) && text == ReadFile(ToUtf8(GetFilePath(b).View()));
}

}  // namespace orvane_api
