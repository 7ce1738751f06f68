#include "orvane/documents/internal/locators.h"

#include <algorithm>
#include <filesystem>

#include "orvane/core/internal/unicode.h"
#include "orvane/model/internal/objects/id_value.h"
#include "orvane/model/internal/objects/saved_copies.h"

namespace orvane_api {
namespace {

namespace fs = std::filesystem;

bool IsPlainIdUnit(char16_t unit) {
  return (unit >= u'0' && unit <= u'9') || ((unit | 0x20) >= u'a' && (unit | 0x20) <= u'z') || unit == u'_' ||
         unit == u'-';
}

fs::path GetAbsolutePath(Pointer const& pointer) {
  return fs::absolute(ToUtf8(GetFilePath(pointer).View())).lexically_normal();
}

String ToString(fs::path const& path) { return path.string().c_str(); }

/// Whether a ":" in a file's name, or its folder's, would be read as the end of a scheme or a drive.
bool StartsWithScheme(std::u16string_view path) {
  return path.substr(0, path.find(u'/')).find(u':') != path.npos;
}

/// A pointer to another location, with the same chain of adapters.
Pointer MakePointer(String const& location, Pointer const& pointer) {
  Pointer made(location);
  for (int i = 0; i < pointer.GetAdapterCount(); ++i) {
    made.Add(pointer.GetAdapterType(i), GetDocumentName(pointer, i));
  }
  return made;
}

/// Whether both lie in the same file, or have the same URL.
bool LieTogether(Pointer const& a, Pointer const& b) {
  return IsFile(a) && IsFile(b) ? GetRealPath(a) == GetRealPath(b)
                                : a.GetAbsolutePath() == b.GetAbsolutePath();
}

/// The path from a folder to a file. To resolve symbolic links takes longer than all the rest.
fs::path GetPathFrom(fs::path const& folder, fs::path const& file, bool looksForLinks) {
  fs::path const path = file.lexically_relative(folder);
  if (*path.begin() != "..") return path;
  if (looksForLinks) {
    // A folder with symbolic links has several paths. By its real one, the file may lie below `folder`.
    std::error_code isUnreachable;  // if set, the path is empty
    fs::path const real = fs::weakly_canonical(file.parent_path(), isUnreachable) / file.filename();
    fs::path const realPath = real.lexically_relative(fs::weakly_canonical(folder, isUnreachable));
    if (!realPath.empty() && *realPath.begin() != "..") return realPath;
  }
  // Files in different top-level folders are hardly moved together: an absolute path is safer.
  bool const areFar = *std::next(file.begin()) != *std::next(folder.begin());
  return areFar ? file : path;
}

}  // namespace

bool IsPlainId(std::u16string_view id) { return !id.empty() && std::ranges::all_of(id, IsPlainIdUnit); }

bool IsOnWeb(Pointer const& pointer) {
  if (pointer.GetScheme().IsEmpty()) return false;  // almost always
  String const scheme = pointer.GetScheme().LowerCase();
  return scheme == "http" || scheme == "https";
}

bool IsFile(Pointer const& pointer) {
  String const scheme = pointer.GetScheme().LowerCase();
  return (scheme.IsEmpty() || scheme == "file") && !pointer.GetFullPath().IsEmpty();
}

bool IsNative(Pointer const& pointer) { return pointer.GetFormat() == kNativeFormat; }

bool IsInPackage(Pointer const& pointer) {
  return pointer.GetAdapterCount() > 1 && pointer.GetAdapterType(0) == kPackageFormat;
}

Pointer GetPackage(Pointer const& member) {
  Pointer package = member;
  for (int i = member.GetAdapterCount(); --i > 0;) package.Remove(i);
  package.SetLocatorString(String());
  return package;
}

Pointer GetPlaceWithin(Pointer const& member) {
  return IsInPackage(member) ? MakePointer(String(), member) : member;
}

String GetDocumentName(Pointer const& pointer, int adapter) {
  String const& name = pointer.GetControlString(adapter);
  bool const isFormer = name == kFormerRootDocument && pointer.GetAdapterType(adapter) == kPackageFormat;
  return isFormer ? String(kRootDocument) : name;
}

String GetExtension(Pointer const& pointer) {
  if (pointer.GetQuery().IsEmpty() || !IsFile(pointer)) return pointer.GetExtension();
  Pointer file;
  file.SetFileName(pointer.GetFileName() + "?" + pointer.GetQuery());
  return file.GetExtension();
}

String GetFilePath(Pointer const& pointer) {
  bool const isAddress = !pointer.GetScheme().IsEmpty() || pointer.GetQuery().IsEmpty();
  return isAddress ? pointer.GetFullPath() : pointer.GetFullPath() + "?" + pointer.GetQuery();
}

bool Exists(Pointer const& file) {
  std::error_code isUnreachable;
  return fs::exists(ToUtf8(GetFilePath(file).View()), isUnreachable);
}

Pointer MakeAbsolute(Pointer const& pointer) {
  return IsFile(pointer) ? MakePointer(ToString(GetAbsolutePath(pointer)), pointer) : pointer;
}

String GetRealPath(Pointer const& pointer) {
  fs::path const path = GetAbsolutePath(pointer);
  std::error_code isUnreachable;
  fs::path const real = fs::weakly_canonical(path, isUnreachable);
  return ToString(isUnreachable ? path : real);
}

Pointer GetHomePointer(Object* document) {
  SavedCopy const* const home = GetHome(document);
  return home ? GetPlacePointer(*home) : Pointer();
}

Pointer GetPlacePointer(SavedCopy const& copy) {
  Pointer pointer(copy.locator);
  if (pointer.IsValid() && pointer.GetFormat().IsEmpty()) pointer.EnsureFormat(kNativeFormat);
  if (!copy.occupied || GetFilePath(pointer).View().starts_with(u'/')) return pointer;
  // Once the program has changed its current folder, a relative path names another file.
  Pointer const former = MakePointer(copy.occupied->GetPath(), pointer);
  return GetRealPath(pointer) == copy.occupied->GetPath() || !Exists(former) ? pointer : former;
}

Pointer GetOwnPlace(Object* document) {
  SavedCopy const* const home = GetHome(document);
  return home && !home->IsLost() ? GetPlacePointer(*home) : Pointer();
}

bool LiesInFile(Object* document, Pointer const& file) {
  SavedCopies const* const copies = GetSavedCopies(document);
  return copies && IsFile(file) && copies->LiesAt(GetRealPath(file), file.GetFormat() == kPackageFormat);
}

String GetFullText(Pointer const& document) {
  bool const isTold = document.GetAdapterCount() != 1 || !document.GetLocatorString().IsEmpty();
  return isTold ? document.GetString() : document.GetString() + "#ORVANE(" + document.GetFormat() + "-doc)";
}

Pointer AddLocator(Pointer document, String const& locator) {
  if (locator.IsEmpty()) return document;
  if (document.GetAdapterCount() == 0) document.EnsureFormat(kNativeFormat);
  document.SetLocatorString(locator);
  return document;
}

String GetRelativeText(Pointer const& document, Pointer const& referrer) {
  Pointer plain = document;
  plain.SetLocatorString(String());
  // Without the package's own name, so that it may be renamed.
  if (IsInPackage(document) && IsInPackage(referrer) && LieTogether(document, referrer)) {
    return MakePointer(String(), plain).GetString();
  }
  if (!IsFile(document) || !IsFile(referrer)) {
    bool const isNeighbour = !referrer.GetFileName().IsEmpty() && document.GetPort() == referrer.GetPort() &&
                             document.GetNetPath() == referrer.GetNetPath();
    return isNeighbour && document.GetQuery().IsEmpty()
               ? MakePointer(document.GetFileName(), plain).GetString()
               : plain.GetString();
  }
  // Data of other formats may have a file for each element, so it would take too long to resolve links.
  String text = ToString(
      GetPathFrom(GetAbsolutePath(referrer).parent_path(), GetAbsolutePath(document), IsNative(document)));
  // Without "./", it would be read as the id of an element, a URL, or a member of the package.
  bool const seemsOther = text.StartsWith("#") || StartsWithScheme(text.View());
  if (seemsOther || (IsInPackage(referrer) && text.Find("/") < 0)) text = "./" + text;
  return MakePointer(text, plain).GetString();
}

String EscapeLocator(String text) {
  if (!MayNeedEscape(text.View())) return text;
  String escaped;
  Pointer::EscapeString(text, escaped, Pointer::kLocator);
  return escaped;
}

void AppendFragment(StoredId id, TextBuffer& out) {
  constexpr char digits[] = "0123456789abcdef";
  out += '#';
  if (id.IsNumber()) return id.AppendTo(out);
  char buffer[16];
  IdValue const value(id);
  for (char const byte : value->GetUTF8(buffer)) {
    if (byte == '%' || byte == '#' || (byte >= 0 && byte <= ' ')) {
      out += {'%', digits[byte / 16], digits[byte % 16]};
    } else {
      out += byte;
    }
  }
}

StoredId GetIdOfLocator(String const& locator) {
  std::u16string_view id = locator.View();
  if (id.starts_with(u"id=")) id.remove_prefix(3);
  return StoredId::FromUTF16(id);
}

}  // namespace orvane_api
