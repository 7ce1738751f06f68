#pragma once

#include <string_view>

#include "orvane/core/string.h"

namespace orvane_api {

/// What some file system takes in no name of a file.
inline constexpr std::u16string_view kNotInFileNames = u"\\/:*?\"<>|";
/// What the names of documents don't take over from the locators after which they are made.
inline constexpr std::u16string_view kNotInDocumentNames = u"\"\\:*?<>|'@ []{}()=/.";

/// A name with "_" in the place of each of the characters.
inline String ReplaceEach(std::u16string_view characters, String name) {
  for (char16_t const character : characters) name.Replace(character, u'_');
  return name;
}

}  // namespace orvane_api
