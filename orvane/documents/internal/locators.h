#pragma once

#include <algorithm>
#include <string_view>

#include "orvane/core/pointer.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/encoding/value_text.h"
#include "orvane/model/internal/objects/stored_id.h"

namespace orvane_api {

struct DocumentCopy;
class Object;

/// What locators call the format of the library's own documents.
inline constexpr char kNativeFormat[] = "ORVANE";
/// The format of files that describe classes.
inline constexpr char kSchemaFormat[] = "XSD";
/// The format of packages, which hold several documents.
inline constexpr char kPackageFormat[] = "VLB";
/// What packages call their root document, and what older ones do.
inline constexpr char kRootDocument[] = "RootDef";
inline constexpr char kFormerRootDocument[] = "qZVDef";
/// Behind a document's place, says that it is of the library's own format, and meant as a whole.
inline constexpr char kWholeDocument[] = "#ORVANE(ORVANE-doc)";

/// Whether an id can be a locator as it stands: none of its characters means anything else there.
bool IsPlainId(std::u16string_view id);

/// Whether the document comes from a server.
bool IsOnWeb(Pointer const& pointer);
bool IsFile(Pointer const& pointer);
/// Whether the document is of the library's own format.
bool IsNative(Pointer const& pointer);
/// Whether the document is a member of a package.
bool IsInPackage(Pointer const& pointer);
/// The package of a member, and the member's place within it. Any other place has no package, and is whole.
Pointer GetPackage(Pointer const& member);
Pointer GetPlaceWithin(Pointer const& member);
/// Which document an adapter of the pointer's chain gives out. The root document of a package has two names.
String GetDocumentName(Pointer const& pointer, int adapter);

/// The extension that tells a document's format. In the name of a file a "?" separates nothing.
String GetExtension(Pointer const& pointer);

/// The path by which the system knows a file. A "?" is a part of it, other than in an address.
String GetFilePath(Pointer const& pointer);
/// Whether there is anything at the path of a file.
bool Exists(Pointer const& file);
/// The one path that all locators of a file have in common, also those that take links.
String GetRealPath(Pointer const& pointer);

/// The same place in a form that doesn't depend on the current folder.
Pointer MakeAbsolute(Pointer const& pointer);

/// Where a document was last read from or written to, as adapters know it; an invalid pointer when it has no
/// such place.
Pointer GetPlacePointer(Object* document);
Pointer GetPlacePointer(DocumentCopy const& copy);
/// The same, but also invalid when another document has replaced it there.
Pointer GetOwnPlace(Object* document);
/// Whether a document lies in a file, or is a member of the package there, wherever else it belongs.
bool LiesInFile(Object* document, Pointer const& file);

/// The text of a document's place that tells its format in any case.
String GetFullText(Pointer const& document);

/// The same document, with the locator of an element.
Pointer AddLocator(Pointer document, String const& locator);

/// The shortest text by which one document finds another, without the locator of an element. Both places are
/// absolute; that of the referrer may be empty.
String GetRelativeText(Pointer const& document, Pointer const& referrer);

/// Whether documents may hold the text of a reference otherwise. They can have as many as elements, and
/// hardly any needs that.
template <class Unit>
bool MayNeedEscape(std::basic_string_view<Unit> text) {
  text.remove_prefix(text.starts_with('#'));
  return std::ranges::any_of(
      text, [](char16_t unit) { return unit <= u' ' || unit == u'%' || unit == u'?' || unit == u'#'; });
}
/// The text as documents hold it.
String EscapeLocator(String text);
/// Appends "#" and the id, as documents hold them.
void AppendFragment(StoredId id, TextBuffer& out);

/// The id that a locator means, also behind "id=". The caller releases it.
StoredId GetIdOfLocator(String const& locator);

}  // namespace orvane_api
