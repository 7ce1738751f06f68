#include "orvane/documents/internal/writing/saved_folders.h"

namespace orvane_api {
namespace {

std::u16string_view GetName(std::u16string_view file) { return file.substr(file.rfind(u'/') + 1); }

/// Goes up from both folders while their names are equal, and neither lies in the other: "v1/parts" and
/// "v2/parts" belong to the copies "v1" and "v2".
void LeaveFoldersCalledAlike(std::u16string_view& one, std::u16string_view& other) {
  while (GetName(one) == GetName(other) && GetFolder(one) != other && GetFolder(other) != one) {
    if (GetFolder(one).empty() || GetFolder(other).empty()) return;
    one = GetFolder(one);
    other = GetFolder(other);
  }
}

}  // namespace

std::u16string_view GetFolder(std::u16string_view file) {
  std::size_t const end = file.rfind(u'/');
  return file.substr(0, end == file.npos ? 0 : end);
}

SavedFolders::SavedFolders(SavedCopies const& copies, SavedCopy const& here, String const& file) {
  std::u16string_view const folder = GetFolder(here.file.View());
  for (auto const& copy : copies.GetAll()) {
    if (copy.get() == &here || copy->isLeft || copy->IsLost()) continue;
    bool const isOlder = copy->firstTime < here.firstTime;
    hasGoneBack_ |= isOlder && copy->time > here.firstTime;
    std::u16string_view other = GetFolder(copy->file.View()), own = folder;
    isVariant_ |= isOlder && other == own;
    if (other == own) continue;
    LeaveFoldersCalledAlike(other, own);
    Side& side = sides_.try_emplace(TextOf<char16_t>(other), Side::kLater).first->second;
    if (side != Side::kOlder) side = isOlder ? Side::kOlder : Side::kLater;
    sides_.try_emplace(TextOf<char16_t>(own), Side::kOwn);
  }
  // The new file may lie below the folder of another copy. Its own folders up to `next` belong to this one.
  std::u16string_view next = GetFolder(file.View()), own = folder;
  if (next == own) return;
  std::u16string_view below = next;
  LeaveFoldersCalledAlike(next, own);
  for (; below != next; below = GetFolder(below)) sides_.try_emplace(TextOf<char16_t>(below), Side::kOwn);
  sides_.insert_or_assign(TextOf<char16_t>(next), Side::kOwn);
}

SavedFolders::Side SavedFolders::Find(std::u16string_view file) const {
  for (std::u16string_view folder = GetFolder(file); !folder.empty(); folder = GetFolder(folder)) {
    auto const side = sides_.find(folder);
    if (side != sides_.end()) return side->second;
  }
  return Side::kNone;
}

}  // namespace orvane_api
