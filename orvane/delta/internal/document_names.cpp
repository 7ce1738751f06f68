#include "orvane/delta/internal/document_names.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "orvane/core/internal/unicode.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/adapter_operation.h"
#include "orvane/documents/internal/plugins/stream_adapter.h"
#include "orvane/documents/internal/references/referred_files.h"

namespace orvane_api {
namespace {

String GetSchemaText(Object* element) {
  String text;
  if (element) element->GetAttributeValue("schemaRef", text);
  return EscapeLocator(text);
}

bool HaveSameContent(Pointer const& a, Pointer const& b) {
  std::filesystem::path const pathA = ToUtf8(GetFilePath(a).View()), pathB = ToUtf8(GetFilePath(b).View());
  std::error_code hasNoSize;  // a device or a pipe, which may have no end
  std::uintmax_t const size = std::filesystem::file_size(pathA, hasNoSize);
  if (hasNoSize || std::filesystem::file_size(pathB, hasNoSize) != size) return false;
  std::ifstream fileA(pathA, std::ios::binary), fileB(pathB, std::ios::binary);
  using Bytes = std::istreambuf_iterator<char>;
  return std::equal(Bytes(fileA), Bytes(), Bytes(fileB), Bytes());
}

}  // namespace

DocumentNames::DocumentNames(Object* master, Object* modified)
    : master_{master, GetHomePointer(master)}, modified_{modified, GetHomePointer(modified)} {}

String const& DocumentNames::Version::GetName(Object* document) {
  auto const [known, isNew] = names.try_emplace(document);
  if (!isNew || document == root) return known->second;
  Pointer const other = GetHomePointer(document);
  bool const liesSomewhere = other.IsValid() && !IsStreamLocator(other);
  if (liesSomewhere) known->second = GetRelativeText(other, place);
  return known->second;
}

bool DocumentNames::Version::Finds(String const& name) {
  Pointer const pointer(name);
  if (IsInPackage(pointer) && !IsFile(pointer)) {  // a member of the version's own package
    if (!chain) chain.emplace(place, nullptr);
    AdapterRef const member(pointer, chain->IsValid() ? chain->GetAdapter()->GetPrevious() : nullptr);
    return member.IsValid() && TryFetchStream(*member.GetAdapter(), PluginProcessData(ORVANE_OP_ADAPTER_GET));
  }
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

String DocumentNames::GetSchemaForMaster(Object* ofModified, Object* partner) {
  String const text = GetSchemaText(ofModified), former = GetSchemaText(partner);
  Pointer const schema = FindSchema(ofModified);
  if (text == former || !schema.IsValid()) return text;  // each may have such a file beside it
  Pointer const known = partner ? FindSchema(partner) : Pointer();
  if (known.IsValid() && HaveSameContent(known, schema)) return former;
  String const name = GetRelativeText(schema, modified_.place);
  return EscapeLocator(master_.Finds(name) ? name : GetRelativeText(schema, master_.place));
}

}  // namespace orvane_api
