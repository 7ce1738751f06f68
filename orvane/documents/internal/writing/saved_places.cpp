#include "orvane/documents/internal/writing/saved_places.h"

#include <climits>
#include <string>

#include "orvane/core/internal/unicode.h"
#include "orvane/documents/adapter.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/package_adapter.h"
#include "orvane/documents/internal/plugins/plugin_registry.h"
#include "orvane/documents/internal/references/referred_files.h"
#include "orvane/documents/internal/references/taken_files.h"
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

/// The place that a name stands for; for one more try, another one.
Pointer FindPlace(Adapter& adapter, String const& name, int tries = 0) {
  if (PackageAdapter::Find(adapter.GetPrevious())) {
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

SavedPlaces::SavedPlaces(Pointer const& first, Pointer const& former, Adapter* transport,
                         URIResolver& resolver)
    : package_(PackageAdapter::Find(transport)), resolver_(resolver) {
  if (!transport || !first.IsValid()) return;
  first_ = GetRealFile(first);
  reserved_.Add(first_);  // whoever else may have it, the caller has named it
  if (!IsFile(first) || (package_ && package_->KeepsMembers())) return;
  whole_ = GetRealPath(first);
  takesFile_ = !(former.IsValid() && GetRealFile(former) == first_);
  replacesAnother_ = takesFile_ && Exists(first);
}

bool SavedPlaces::IsFirst(Pointer const& place) const { return GetRealFile(place) == first_; }

bool SavedPlaces::IsReplaced(Pointer const& place) const {
  return IsFirst(place) || (!whole_.IsEmpty() && IsFile(place) && GetRealPath(place) == whole_);
}

void SavedPlaces::Restart() {
  held_.clear();
  tries_.clear();
  std::erase_if(given_, [](auto const& given) { return given.second == Kind::kDocument; });
  given_.emplace(first_, Kind::kDocument);
}

bool SavedPlaces::GiveBack(Adapter& adapter, String const& name, String const& formerFile, Kind kind) {
  if (!(GetRealFile(FindPlace(adapter, name)) == formerFile)) return false;
  return given_.emplace(formerFile, kind).second;
}

SavedPlaces::Choice SavedPlaces::Choose(Adapter& adapter, String const& name, Pointer const& referrer,
                                        Kind kind) {
  for (int& tries = tries_[adapter.GetFormat() + name];;) {
    Pointer const place = FindPlace(adapter, name, tries++);
    String const file = GetRealFile(place);
    if (!IsFree(place, file)) continue;
    bool const isNew = !BelongsToReplaced(place, file, referrer);
    if (isNew && !package_ && IsFile(place) && (Exists(place) || !reserved_.Add(file))) continue;
    given_.emplace(file, kind);
    return {place, isNew};
  }
}

/// Whether nothing is known to lie there.
bool SavedPlaces::IsFree(Pointer const& place, String const& file) const {
  if (held_.count(file) != 0 || given_.count(file) != 0) return false;
  if (package_ && package_->HasMember(GetDocumentName(place, 0))) return false;
  Array<Handle> others;
  return !resolver_.FindObjects(place, others);
}

/// Whether the file that lies there was written beside the one that the first document takes: so an export
/// that is repeated writes over its own files.
bool SavedPlaces::BelongsToReplaced(Pointer const& place, String const& file, Pointer const& referrer) {
  if (!replacesAnother_ || TakenFiles::WasNamed(place)) return false;
  auto const [known, isNew] = formerNeighbours_.try_emplace(GetRealFile(referrer));
  if (isNew) known->second = ReadReferredFiles(referrer);
  return known->second.count(file) != 0;
}

}  // namespace orvane_api
