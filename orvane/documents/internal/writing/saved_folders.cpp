#include "orvane/documents/internal/writing/saved_folders.h"

namespace orvane_api {
namespace {

std::u16string_view GetName(std::u16string_view file) { return file.substr(file.rfind(u'/') + 1); }

}  // namespace

std::u16string_view GetFolder(std::u16string_view file) {
  std::size_t const end = file.rfind(u'/');
  return file.substr(0, end == file.npos ? 0 : end);
}

SavedFolders::SavedFolders(DocumentPlace const& document, DocumentCopy const& here) {
  std::u16string_view const folder = GetFolder(here.file.View());
  for (auto const& copy : document.GetCopies()) {
    if (copy.get() == &here || copy->isLeft || copy->IsLost()) continue;
    bool const isOlder = copy->firstTime < here.firstTime;
    isCopy_ |= isOlder && copy->time > here.firstTime;
    std::u16string_view other = GetFolder(copy->file.View()), own = folder;
    if (other == own) continue;
    // What lies in folders that are called alike was copied with them.
    while (GetName(other) == GetName(own) && !GetFolder(other).empty() && !GetFolder(own).empty()) {
      other = GetFolder(other);
      own = GetFolder(own);
    }
    Side& side = sides_.try_emplace(TextOf<char16_t>(other), Side::kLater).first->second;
    if (isOlder && side == Side::kLater) side = Side::kOlder;
    sides_.insert_or_assign(TextOf<char16_t>(own), Side::kOwn);
  }
}

SavedFolders::Side SavedFolders::Find(std::u16string_view file) const {
  for (std::u16string_view folder = GetFolder(file); !folder.empty(); folder = GetFolder(folder)) {
    auto const side = sides_.find(folder);
    if (side != sides_.end()) return side->second;
  }
  return Side::kNone;
}

}  // namespace orvane_api
