#pragma once

#include <string_view>

#include "orvane/core/containers.h"
#include "orvane/model/internal/objects/saved_copies.h"

namespace orvane_api {

/// The path of a file or folder up to its last "/"; empty when it has none.
std::u16string_view GetFolder(std::u16string_view file);

/// The folders with copies of a document, each perhaps with all files to which it refers. Callers save copies
/// as backups, to hand them out, or as new versions: a save in one folder must not change files in another.
class SavedFolders {
 public:
  SavedFolders() = default;
  /// The folders as seen from `here`: the copy in `file` or, if that is new, the one on which it is modelled.
  SavedFolders(SavedCopies const& copies, SavedCopy const& here, String const& file);

  /// The copy to which a file belongs, as its folder tells: none, `here`, one that is older than `here`, or a
  /// later one, which may be removed at any time. A save may change files of the first two.
  enum class Side { kNone, kOwn, kOlder, kLater };
  Side Find(std::u16string_view file) const;

  /// Whether the document went back to an older place after it came to `here`, which is a backup since.
  bool HasGoneBack() const { return hasGoneBack_; }
  /// Whether the document lay in the same folder before, under another name.
  bool IsVariant() const { return isVariant_; }

 private:
  MapOf<TextOf<char16_t>, Side> sides_;  // by folder
  bool hasGoneBack_ = false;
  bool isVariant_ = false;
};

}  // namespace orvane_api
