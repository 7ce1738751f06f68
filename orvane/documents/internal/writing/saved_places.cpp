#include "orvane/documents/internal/writing/saved_places.h"

#include <climits>
#include <string>
#include <utility>

#include "orvane/core/internal/unicode.h"
#include "orvane/documents/adapter.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/package_adapter.h"
#include "orvane/documents/internal/plugins/plugin_registry.h"
#include "orvane/documents/internal/references/referred_files.h"
#include "orvane/documents/uri_resolver.h"

namespace orvane_api {
namespace {

/// A file's name. It is cut where it would be too long for the system.
String FitFileName(String const& name, String const& suffix, PluginDescriptor const& format) {
  std::string const end = ToUtf8(PluginRegistry::AddExtension(format, suffix).View());
  std::string const start = ToUtf8(name.View());
  std::size_t length = NAME_MAX - end.size();
  while (length < start.size() && (start[length] & 0xC0) == 0x80) --length;  // not within a character
  return (start.substr(0, length) + end).c_str();
}

/// The place to which a name leads: another one for each number of tries.
Pointer FindPlace(Adapter& adapter, String const& name, int tries = 0) {
  if (PackageAdapter::Cast(adapter.GetPrevious())) {
    adapter.SetContext(MakeMemberName(name, tries));
  } else {
    constexpr int kLongestSeries = 10;  // or names become too long
    String suffix;
    for (int i = tries > kLongestSeries ? tries - 1 : 0; i < tries; ++i) suffix += String::Format("_%d", i);
    adapter.SetContext(FitFileName(name, suffix, *adapter.GetPluginDescriptor()));
  }
  Pointer place;
  adapter.ConstructPointer(place);
  return place;
}

}  // namespace

SavedPlaces::SavedPlaces(Pointer const& first, Adapter* transport, URIResolver& resolver,
                         std::set<String> const& refusedFiles)
    : package_(PackageAdapter::Cast(transport)), resolver_(resolver), refusedFiles_(refusedFiles) {
  if (!transport || !first.IsValid()) return;
  first_ = GetRealFile(first);
  Reserve(first_);  // even if that fails: the caller has named this file
  Hold(first_);
  if (IsFile(first) && !(package_ && package_->KeepsMembers())) whole_ = GetRealPath(first);
}

bool SavedPlaces::Reserve(String const& file) {
  if (refusedFiles_.count(file) != 0 || IsReserved(file)) return false;
  OccupiedFile::Reservation reservation = OccupiedFile::Reserve(file);
  return reservation && reserved_.emplace(file, std::move(reservation)).second;
}

bool SavedPlaces::IsReplaced(Pointer const& place, String const& file) const {
  if (file.IsEmpty()) return false;
  return file == first_ || file == whole_ || (IsInPackage(place) && GetRealPath(place) == whole_);
}

bool SavedPlaces::ReserveFormer(Adapter& adapter, String const& name, String const& formerFile) {
  if (!(GetRealFile(FindPlace(adapter, name)) == formerFile) || !Reserve(formerFile)) return false;
  Hold(formerFile);
  return true;
}

SavedPlaces::Choice SavedPlaces::Choose(Adapter& adapter, String const& name) {
  for (int& tries = tries_[adapter.GetFormat() + name];;) {
    Pointer const place = FindPlace(adapter, name, tries++);
    String const file = GetRealFile(place);
    if (!IsFree(place, file)) continue;
    bool const isNew = package_ || !IsFile(place) || !Exists(place);
    if ((!isNew && !WasExported(file)) || !Reserve(file)) continue;
    if (!isNew) ReplaceNeighboursOf(place);
    Hold(file);
    return {place, isNew};
  }
}

/// Whether no document and no member is known to lie there.
bool SavedPlaces::IsFree(Pointer const& place, String const& file) const {
  if (usedFiles_.count(file.LowerCase()) != 0) return false;
  if (package_ && package_->HasMember(GetDocumentName(place, 0))) return false;
  Array<Handle> others;
  return !resolver_.FindObjects(place, others);
}

/// Whether a former export wrote a file beside a document that is replaced now, and no document in memory
/// lies there. If such files stayed, an export that is repeated would leave more and more of them behind.
bool SavedPlaces::WasExported(String const& file) {
  for (Pointer const& document : std::exchange(replaced_, {})) exported_.merge(ReadReferredFiles(document));
  return exported_.count(file) != 0 && !OccupiedFile::IsKnown(file);
}

}  // namespace orvane_api
