#pragma once

#include <algorithm>
#include <string_view>

#include "orvane/core/pointer.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/encoding/value_text.h"
#include "orvane/model/internal/objects/stored_id.h"

namespace orvane_api {

struct SavedCopy;
class Object;

/// The name of the library's own document format in locators.
inline constexpr char kNativeFormat[] = "ORVANE";
/// The format of files that describe classes.
inline constexpr char kSchemaFormat[] = "XSD";
/// The format of packages, which hold several documents.
inline constexpr char kPackageFormat[] = "VLB";
/// The name of a package's root document, and its name in older packages.
inline constexpr char kRootDocument[] = "RootDef";
inline constexpr char kFormerRootDocument[] = "qZVDef";
/// Appended to a place: tells that a whole document of the library's own format lies there.
inline constexpr char kWholeDocument[] = "#ORVANE(ORVANE-doc)";

/// Whether an id can be a locator as it stands: none of its characters has a special meaning there.
bool IsPlainId(std::u16string_view id);

/// Whether the document comes from a server.
bool IsOnWeb(Pointer const& pointer);
bool IsFile(Pointer const& pointer);
/// Whether the document is of the library's own format.
bool IsNative(Pointer const& pointer);
/// Whether the document is a member of a package.
bool IsInPackage(Pointer const& pointer);
/// The package of a member, and the member's place in it. `GetPlaceWithin` returns other places unchanged.
Pointer GetPackage(Pointer const& member);
Pointer GetPlaceWithin(Pointer const& member);
/// The name of the document that an adapter of the chain gives out: `kRootDocument` for both its names.
String GetDocumentName(Pointer const& pointer, int adapter);

/// The extension that tells a document's format. In a file's name, "?" is a plain character.
String GetExtension(Pointer const& pointer);

/// The path of a file for the operating system. Unless the pointer has a scheme, "?" is a plain character.
String GetFilePath(Pointer const& pointer);
/// Whether there is anything at the path of a file.
bool Exists(Pointer const& file);
/// The file's path with all symbolic links resolved, the same for all locators of the file.
String GetRealPath(Pointer const& pointer);

/// The same place in a form that doesn't depend on the current folder.
Pointer MakeAbsolute(Pointer const& pointer);

/// The place of a document's home, or of a saved copy, with its chain of adapters. Invalid without a home.
Pointer GetHomePointer(Object* document);
Pointer GetPlacePointer(SavedCopy const& copy);
/// The same, but also invalid when the home is lost: another document may lie there.
Pointer GetOwnPlace(Object* document);
/// Whether a document has a copy in a file, or as a member of that package. Its home may be elsewhere.
bool LiesInFile(Object* document, Pointer const& file);

/// The text of a document's place, always with its format.
String GetFullText(Pointer const& document);

/// The same document, with the locator of an element.
Pointer AddLocator(Pointer document, String const& locator);

/// The shortest text by which `referrer` refers to `document`, without the locator of an element. Both places
/// must be absolute; `referrer` may be empty.
String GetRelativeText(Pointer const& document, Pointer const& referrer);

/// Whether the text of a reference may need escapes in a document. This test saves time: documents can have
/// as many references as elements, and hardly any needs escapes.
template <class Unit>
bool MayNeedEscape(std::basic_string_view<Unit> text) {
  text.remove_prefix(text.starts_with('#'));
  return std::ranges::any_of(
      text, [](char16_t unit) { return unit <= u' ' || unit == u'%' || unit == u'?' || unit == u'#'; });
}
/// The text with its escapes, as documents hold it.
String EscapeLocator(String text);
/// Appends "#" and the id with its escapes.
void AppendFragment(StoredId id, TextBuffer& out);

/// The id in a locator, without an "id=" before it. The caller must release the id.
StoredId GetIdOfLocator(String const& locator);

}  // namespace orvane_api
