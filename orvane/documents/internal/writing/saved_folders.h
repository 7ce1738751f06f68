#pragma once

#include <string_view>

#include "orvane/core/containers.h"
#include "orvane/model/internal/objects/document_place.h"

namespace orvane_api {

/// The folder in which a file lies; empty for what lies in none, like the scheme of an address.
std::u16string_view GetFolder(std::u16string_view file);

/// The folders in which a document lies, each perhaps with all that it refers to: callers save it to others
/// as a backup, to hand it out, or as a new version. Who saves it in one of them expects nothing to change in
/// the others.
class SavedFolders {
 public:
  SavedFolders() = default;
  /// As seen from one of the document's copies, which goes to a file.
  SavedFolders(DocumentPlace const& document, DocumentCopy const& here, String const& file);

  /// Where a file belongs: to no copy, to the one from which it is seen, to an older one, or to a later one,
  /// which may be removed at any time. A save may change the first two.
  enum class Side { kNone, kOwn, kOlder, kLater };
  Side Find(std::u16string_view file) const;

  /// Whether the document has gone back to an older place since it came here: this is a mere copy then.
  bool IsCopy() const { return isCopy_; }
  /// Whether the document lay in the same folder before, under another name.
  bool IsVariant() const { return isVariant_; }

 private:
  MapOf<TextOf<char16_t>, Side> sides_;  // by folder
  bool isCopy_ = false;
  bool isVariant_ = false;
};

}  // namespace orvane_api
