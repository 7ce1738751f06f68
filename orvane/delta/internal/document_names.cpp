/*
 * Works out the name by which each of the two versions refers to a document, and chooses the one
 * to use for the master. Each `Version` measures names from its own place and remembers them by
 * document, so that a name is computed once. `AreSame` compares these names, while `GetForMaster`
 * also searches the master's package or directory before it settles on one.
 */
#include "orvane/delta/internal/document_names.h"

#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/adapter_operation.h"
#include "orvane/documents/internal/plugins/stream_adapter.h"

namespace orvane_api {

DocumentNames::DocumentNames(Object* master, Object* modified)
    : master_{master, GetHomePointer(master)}, modified_{modified, GetHomePointer(modified)} {}

String const& DocumentNames::Version::GetName(Object* document) {
  auto const [known, isNew] = names.try_emplace(document);
  // The entry starts as an empty text and stays so for the version's own root, a document without
  // a valid location or one with a stream locator.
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
  // Only a relative name can lead to a copy beside the version, so an absolute one isn't found
  // here even if its file exists.
  return IsFile(place) && IsFile(pointer) && pointer.IsRelative() &&
         Exists(Pointer(MakeAbsolute(place).GetBasePath() + "/" + name));
}

bool DocumentNames::AreSame(Object* ofMaster, Object* ofModified) {
  String const& name = master_.GetName(ofMaster);
  // The second comparison is for versions in different directories that refer to one shared
  // document: their own names for it differ, but measured from the master both are equal.
  return name == modified_.GetName(ofModified) || name == master_.GetName(ofModified);
}

String const& DocumentNames::GetForMaster(Object* ofModified) {
  auto const [known, isNew] = forMaster_.try_emplace(ofModified);
  if (!isNew) return known->second;
  String const& name = modified_.GetName(ofModified);
  return known->second = master_.Finds(name) ? name : master_.GetName(ofModified);
}

}  // namespace orvane_api
