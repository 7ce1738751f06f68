#pragma once

#include <string_view>

#include "orvane/core/allocator.h"
#include "orvane/core/auto_ptr.h"
#include "orvane/core/containers.h"
#include "orvane/core/export.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// The location of a document, or of an element in it: a path or URI, then "#" and the element's id, or the
/// chain of adapters that load the document:
///
///     lib/bolt.xml#id5
///     http://host:8080/top.vlb#ORVANE(VLB-doc/RootDef/ORVANE-doc/id5)
///
/// Each adapter of the chain has a type, which is the name of a format, and a control string. The last type
/// is the document's format, the last control string the locator of an element in it. If the text behind a
/// "#" has a "." or a "/", but is no chain, the "#" belongs to the name of a file or folder, unless the whole
/// text begins with it.
///
/// Only one thread at a time may use a pointer, even for reading.
class ORVANE_EXPORT Pointer : public Allocator {
 public:
  Pointer() = default;
  Pointer(String const& text) { Parse(text); }

  /// Fails with code 517 when a chain isn't closed; then the pointer has the text's parts, but no adapters.
  Result Parse(String const& text);
  /// Makes the whole text from the parts. `Parse` turns it into the same pointer again, unless it leads to a
  /// folder: the text of "a/b/" is "a/b", which means a file.
  Result Construct(String& out);
  void Reset() { *this = Pointer(); }

  /// Appends an adapter.
  Result Add(String const& type, String const& control);
  /// With `GetAdapterCount()` as the index, it appends. An invalid index changes nothing, here and below.
  void Insert(int index, String const& type, String const& control);
  void Remove(int index);
  /// Removes all adapters, but doesn't update the text.
  void RemoveAll() { adapters_.clear(); }
  void SetAdapterType(int index, String const& type);
  void SetControlString(int index, String const& control);
  /// Sets the last control string.
  void SetLocatorString(String const& locator) { SetControlString(GetAdapterCount() - 1, locator); }
  /// Makes `format` the document's format. An empty one, or "unset", removes the format of a pointer that has
  /// nothing else.
  void EnsureFormat(String const& format);

  /// Sets file and extension, but doesn't update the text.
  void SetFileName(String const& name);
  /// Replaces the adapters by those in the fragment, which may begin with "#".
  void SetFragment(String const& fragment);

  /// The normalised text.
  String const& GetString() const ORVANE_LENT { return text_; }

  String const& GetScheme() const ORVANE_LENT { return scheme_; }
  String const& GetHost() const ORVANE_LENT { return host_; }
  /// 80 when the text names none.
  int GetPort() const { return port_; }
  /// The folder, without a "/" at its end.
  String const& GetPath() const ORVANE_LENT { return path_; }
  /// The file's name without its extension.
  String const& GetFile() const ORVANE_LENT { return file_; }
  String const& GetExtension() const ORVANE_LENT { return extension_; }
  String const& GetQuery() const ORVANE_LENT { return query_; }
  String const& GetFragment() const ORVANE_LENT { return fragment_; }

  String const& GetFileName() const ORVANE_LENT;
  /// Host and folder.
  String const& GetBasePath() const ORVANE_LENT;
  /// Host, folder and file name: the path with which a file is opened.
  String const& GetFullPath() const ORVANE_LENT;
  /// The scheme, then the full path.
  String const& GetAbsolutePath() const ORVANE_LENT;
  /// The scheme, then the base path, with at least two slashes between them.
  String const& GetNetPath() const ORVANE_LENT;

  int GetAdapterCount() const { return static_cast<int>(adapters_.size()); }
  /// These return an empty text if there is no such adapter.
  String const& GetAdapterType(int index) const ORVANE_LENT;
  String const& GetControlString(int index) const ORVANE_LENT;
  String const& GetFormat() const ORVANE_LENT { return GetAdapterType(GetAdapterCount() - 1); }
  String const& GetLocatorString() const ORVANE_LENT { return GetControlString(GetAdapterCount() - 1); }

  int HasFragment() const { return hasFragment_; }
  int HasPath() const { return !path_.IsEmpty(); }
  int HasPtrFragment() const { return !adapters_.empty(); }
  int IsRelative() const;
  int IsValid() const;

  /// The characters that `EscapeString` and `UnescapeString` convert, as a sum of flags. `kLocator` converts
  /// a whole locator to or from its form in documents, and overrides the others.
  enum Escapes : unsigned long { kSpaces = 1, kHashes = 2, kPercents = 4, kLocator = 8 };

  /// Both return 1.
  static int EscapeString(String const& text, String& out, unsigned long escapes);
  static int UnescapeString(String const& text, String& out, unsigned long escapes);

  /// Whether both have the same location and adapters. The locator string isn't compared, so pointers to two
  /// elements of a document are equal.
  friend ORVANE_EXPORT bool operator==(Pointer const& a, Pointer const& b);
  friend bool operator<(Pointer const& a, Pointer const& b) { return a.text_ < b.text_; }

 private:
  struct Adapter {
    String type;
    String control;
  };

  void SetLocation(std::u16string_view location);
  void SetPath(std::u16string_view path);
  bool ReadChain();
  void ReadAdapter(std::u16string_view adapter);
  String MakeLocation() const;
  void UpdateFragment(bool standsAlone);
  void UpdateText() { Construct(text_); }
  bool HasAdapter(int index) const { return index >= 0 && index < GetAdapterCount(); }

  String scheme_;
  String host_;
  String path_;
  String file_;
  String extension_;
  String query_;
  String fragment_;
  int port_ = 80;
  bool hasNetPath_ = false;
  bool hasQuery_ = false;
  bool hasFragment_ = false;
  String text_;
  VectorOf<Adapter> adapters_;

  // Caches for the getters, filled by their first call.
  mutable String fileName_;
  mutable String basePath_;
  mutable String fullPath_;
  mutable String absolutePath_;
  mutable String netPath_;
};

/// Owns a new `Pointer`.
class ORVANE_EXPORT PointerRef : public AutoPtr<Pointer> {
 public:
  PointerRef();
  explicit PointerRef(String const& text);
  explicit PointerRef(char16_t const* text) : PointerRef(String(text, -1)) {}
};

}  // namespace orvane_api
