#pragma once

#include <string_view>

#include "orvane/core/string.h"

namespace orvane_api {

/// Characters that some file system refuses in file names.
inline constexpr std::u16string_view kNotInFileNames = u"\\/:*?\"<>|";
/// Characters that are replaced when a document's name is made of a locator.
inline constexpr std::u16string_view kNotInDocumentNames = u"\"\\:*?<>|'@ []{}()=/.";

/// A name with "_" in the place of each of the characters.
inline String ReplaceEach(std::u16string_view characters, String name) {
  for (char16_t const character : characters) name.Replace(character, u'_');
  return name;
}

}  // namespace orvane_api
