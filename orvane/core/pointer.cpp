/*
 * Takes a reference text apart into a location and a chain of adapters, and puts it together
 * again. Parse cuts off the fragment, SetLocation and SetPath split what is left, and ReadChain
 * turns the fragment into adapters. Construct goes the other way through MakeLocation and
 * UpdateFragment. The methods that edit adapters finish with UpdateText. Getters for joined paths
 * keep their results in members that SetFileName clears, which is why SetPath calls it last.
 */
#include "orvane/core/pointer.h"

#include <algorithm>
#include <string>

#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/memory.h"
#include "orvane/core/string_constant.h"

namespace orvane_api {
namespace {

using std::u16string_view;
constexpr auto npos = u16string_view::npos;

using Text = TextOf<char16_t>;

constexpr u16string_view kFormat = u"ORVANE";
constexpr u16string_view kLegacyFormat = u"qZV";
constexpr u16string_view kChain = u"ORVANE(";
constexpr u16string_view kChainFragment = u"#ORVANE(";
constexpr u16string_view kTypeEnd = u"-doc";

/// The length of the prefix of a chain of adapters, like "ORVANE("; 0 if the fragment is no chain.
std::size_t GetChainOpening(u16string_view fragment) {
  for (u16string_view opening : {kChain, u16string_view(u"orvane("), u16string_view(u"qZV(")}) {
    if (fragment.starts_with(opening)) return opening.size();
  }
  return 0;
}

// Both views point into the text that was split, which must outlive them. The flag tells a lone
// "#", whose fragment is empty, from a text without any.
struct SplitText {
  u16string_view location;
  u16string_view fragment;
  bool hasFragment;
};

/// Finds the "#" that starts the fragment: names of files and control strings may hold others.
SplitText SplitAtFragment(u16string_view text) {
  auto splitAt = [text](std::size_t hash) {
    return SplitText{text.substr(0, hash), text.substr(hash + 1), true};
  };
  std::size_t hash = text.rfind(u'#');
  if (hash == npos) return {text, {}, false};

  SplitText split = splitAt(hash);
  // With nothing before the last "#", or a chain right after it, there is no doubt about the
  // split.
  if (split.location.empty() || split.fragment.starts_with(kChain)) return split;

  // The last "#" may lie inside a control string: "a.prt#ORVANE(X-doc/b#c)" has to be split before
  // "ORVANE(", not before "c)". A text that itself starts with a chain is split there only if it
  // also ends with ")".
  std::size_t chain = text.rfind(kChainFragment);
  bool startsWithChain = split.location.starts_with(kChain) || split.location.starts_with(kChainFragment);
  if (chain != npos && (!startsWithChain || split.fragment.ends_with(u')'))) return splitAt(chain);
  // In "part#2.prt" the "." after the "#" shows that it belongs to the file's name, so the text
  // has no fragment. "part.prt#12" is split.
  bool isName = split.fragment.empty() ||
                (split.fragment.find_first_of(u"./") != npos && !GetChainOpening(split.fragment));
  if (!startsWithChain && isName) return {text, {}, false};
  return split;
}

struct SplitLocation {
  u16string_view path;
  u16string_view query;
  bool hasQuery;
};

// Splits at the first "?", so later ones stay in the query. The flag keeps "a?" apart from "a".
SplitLocation SplitAtQuery(u16string_view location) {
  std::size_t mark = location.find(u'?');
  if (mark == npos) return {location, {}, false};
  return {location.substr(0, mark), location.substr(mark + 1), true};
}

bool IsLetter(char16_t unit) { return (unit | 0x20) >= u'a' && (unit | 0x20) <= u'z'; }
bool IsDigit(char16_t unit) { return unit >= u'0' && unit <= u'9'; }

/// The length of the scheme, or 0. A single letter is a drive.
std::size_t GetSchemeLength(u16string_view text) {
  std::size_t length = 0;
  auto belongs = [](char16_t unit) {
    return IsLetter(unit) || IsDigit(unit) || unit == u'+' || unit == u'-' || unit == u'.';
  };
  while (length < text.size() && belongs(text[length])) ++length;
  bool ends = length > 1 && length < text.size() && text[length] == u':';
  return ends && IsLetter(text[0]) ? length : 0;
}

bool StartsWithDrive(u16string_view path) { return path.size() > 1 && path[1] == u':'; }

/// Returns 80 for a text that is no number.
int ReadPort(u16string_view text) {
  // At most nine digits, so that the largest value, 999999999, still fits an int.
  if (text.empty() || text.size() > 9 || !std::all_of(text.begin(), text.end(), IsDigit)) return 80;
  int port = 0;
  for (char16_t digit : text) port = port * 10 + (digit - u'0');
  return port;
}

/// Resolves "." and ".." in the path. A ".." that leads out of the path stays, and so does a "." at its
/// start. The root becomes an empty text.
Text FoldDots(u16string_view path) {
  VectorOf<u16string_view> segments;
  bool isAbsolute = path.starts_with(u'/');
  bool isNetwork = path.starts_with(u"//");
  // The first segment of a network path or a drive path can't be removed by "..": "C:/.." stays as
  // it is, while "/a/b/../c" becomes "/a/c".
  std::size_t fixed = isNetwork || StartsWithDrive(path) ? 1 : 0;
  for (std::size_t at = 0, end; at <= path.size(); at = end + 1) {
    end = std::min(path.find(u'/', at), path.size());
    u16string_view segment = path.substr(at, end - at);
    // Empty segments come from doubled slashes or one at the start. Dropping them makes "a//./b"
    // into "a/b"; the slashes at the start are put back below.
    if (segment.empty() || (segment == u"." && (isAbsolute || !segments.empty()))) continue;
    if (segment == u".." && segments.size() > fixed && segments.back() != u".." && segments.back() != u".") {
      segments.pop_back();
    } else {
      segments.push_back(segment);
    }
  }
  Text folded(isNetwork ? u"/" : u"");
  for (u16string_view segment : segments) {
    if (isAbsolute || !folded.empty()) folded += u'/';
    folded += segment;
  }
  return folded;
}

/// The path without a "." at its start.
u16string_view SkipCurrentFolder(u16string_view path) {
  if (path == u".") return {};
  return path.starts_with(u"./") ? path.substr(2) : path;
}

/// Where the next type of a chain ends, or npos. An id may contain "-doc", too.
std::size_t FindTypeEnd(u16string_view chain, std::size_t from) {
  std::size_t at = chain.find(kTypeEnd, from);
  // A "-doc" ends a type only before a slash or at the end of the chain. In "A-doc/x-docs/B-doc"
  // the one in "x-docs" is passed over.
  while (at != npos && at + kTypeEnd.size() < chain.size() && chain[at + kTypeEnd.size()] != u'/') {
    at = chain.find(kTypeEnd, at + 1);
  }
  return at;
}

String Join(std::initializer_list<u16string_view> parts) {
  Text text;
  for (u16string_view part : parts) text += part;
  return String(text);
}

/// Appends the text, with each of `units` as "%" and two digits. Control characters can be escaped, too: XML
/// would turn them into blanks, or lose them.
void AppendEscaped(Text& out, u16string_view text, u16string_view units, bool escapesControls) {
  constexpr char16_t digits[] = u"0123456789abcdef";
  for (char16_t unit : text) {
    if (units.find(unit) == npos && !(escapesControls && unit < u' ')) {
      out += unit;
    } else {
      // Two digits are enough, because the units escaped here are ASCII: "#" is 35, or 2 * 16 + 3,
      // and becomes "%23".
      out += {u'%', digits[unit / 16], digits[unit % 16]};
    }
  }
}

int ReadHexDigit(char16_t unit) {
  if (IsDigit(unit)) return unit - u'0';
  char16_t lower = unit | 0x20;
  return lower >= u'a' && lower <= u'f' ? lower - u'a' + 10 : -1;
}

/// The byte that an escape at the text's start stands for, or 0 when there is none.
int ReadEscape(u16string_view text) {
  if (text.size() < 2 || text[0] != u'%') return 0;
  int high = ReadHexDigit(text[1]);
  int low = text.size() > 2 ? ReadHexDigit(text[2]) : 0;  // the second digit may be missing at the end
  // A lone "%2" at the end reads as 2 * 16 + 0, a space. "%00" gives 0 just like a text without an
  // escape, so callers leave it as it stands.
  return high < 0 || low < 0 ? 0 : high * 16 + low;
}

}  // namespace

Result Pointer::Parse(String const& text) {
  SplitText split = SplitAtFragment(text.View());
  hasFragment_ = split.hasFragment;
  fragment_ = String(split.fragment);
  SetLocation(split.location);
  // An unclosed chain, as in "a#ORVANE(X-doc", leaves the new location and fragment in place, but
  // no adapters, and UpdateText isn't called.
  if (!ReadChain())
    return Result(kUnresolvedReference, String("Orvane Pointer error, missing \")\":") + text);
  UpdateText();
  return Result();
}

void Pointer::SetLocation(u16string_view location) {
  auto [path, query, hasQuery] = SplitAtQuery(location);
  query_ = String(query);
  hasQuery_ = hasQuery;

  // The path becomes a view of this text, so it must live until SetPath has copied the parts. Only
  // the path gets new slashes; a query keeps its backslashes.
  Text slashed;
  if (path.find(u'\\') != npos) {
    slashed = path;
    std::replace(slashed.begin(), slashed.end(), u'\\', u'/');
    // With the added slashes, "\\server\dir\a" becomes "////server/dir/a". The first two are taken
    // off as the start of a net path, the host comes out empty, and "//server/dir/a" is left as
    // the path.
    if (slashed.starts_with(u"//")) slashed.insert(0, u"//");  // it names a computer, not a URI's host
    path = slashed;
  }

  std::size_t schemeLength = GetSchemeLength(path);
  scheme_ = String(path.substr(0, schemeLength));
  if (schemeLength > 0) path.remove_prefix(schemeLength + 1);

  u16string_view host;
  hasNetPath_ = path.starts_with(u"//");
  if (hasNetPath_) {
    path.remove_prefix(2);
    if (!StartsWithDrive(path)) {
      std::size_t end = std::min(path.find(u'/'), path.size());
      host = path.substr(0, end);
      path.remove_prefix(end);
      if (path == u"/" || StartsWithDrive(path.substr(!path.empty()))) path.remove_prefix(1);
    }
  }
  // "host:8080" gives the host "host" and port 8080. Without a colon, both cuts fall at the end,
  // and the empty port text reads as 80.
  std::size_t colon = std::min(host.find(u':'), host.size());
  host_ = String(host.substr(0, colon));
  port_ = ReadPort(host.substr(std::min(colon + 1, host.size())));
  SetPath(path);
}

void Pointer::SetPath(u16string_view path) {
  bool isAbsolute = path.starts_with(u'/');
  u16string_view name;
  std::size_t slash = path.rfind(u'/');
  if (slash != npos) {
    name = path.substr(slash + 1);
    // Also drops the slashes that end the folder: "a/b//c.prt" gives the folder "a/b" and the name
    // "c.prt". For "/x" nothing is found, and npos + 1 wraps to 0, which leaves an empty path.
    path = path.substr(0, path.find_last_not_of(u'/', slash) + 1);
  } else if (!StartsWithDrive(path) && path != u"." && path != u"..") {
    // Without a slash the whole text is a name, except for ".", ".." and anything that starts with
    // a drive: "C:a.prt" stays in the path.
    name = std::exchange(path, {});
  }
  // Declared out here because the path may go on as a view of it.
  Text folded;
  if (path.find(u"/.") != npos) path = folded = FoldDots(path);
  // An empty path would lose the root, so it is stored as "/". With both a scheme and a host it
  // stays empty, as MakeLocation writes a slash after the host anyway.
  bool isRoot = isAbsolute && path.empty() && (scheme_.IsEmpty() || host_.IsEmpty());
  path_ = String(isRoot ? u"/" : path);
  SetFileName(String(name));
}

void Pointer::SetFileName(String const& name) {
  u16string_view text = name.View();
  std::size_t dot = text.rfind(u'.');
  // For an empty name, too, this holds: npos + 1 wraps to 0, which is its size.
  if (dot + 1 == text.size()) dot = npos;  // a "." at the end separates nothing
  // Copied before any member changes, since the name may be a reference to the file name held
  // here, and the view would then change with it.
  String extension(dot == npos ? u16string_view() : text.substr(dot + 1));
  file_ = String(text.substr(0, dot));
  extension_ = std::move(extension);
  for (String* derived : {&fileName_, &basePath_, &fullPath_, &absolutePath_, &netPath_}) *derived = String();
}

// An empty text leaves the old fragment as it was. A "#" at the start is optional.
void Pointer::SetFragment(String const& fragment) {
  u16string_view text = fragment.View();
  if (!text.empty()) {
    hasFragment_ = true;
    fragment_ = String(text.starts_with(u'#') ? text.substr(1) : text);
  }
  if (ReadChain()) UpdateText();
}

/// Makes the adapters from the fragment. Returns false if the chain isn't closed.
bool Pointer::ReadChain() {
  adapters_.clear();
  if (!hasFragment_) return true;
  u16string_view chain = fragment_.View();
  std::size_t opening = GetChainOpening(chain);
  if (opening == 0) {
    // A fragment without a chain is short for one adapter of the default type: "#12" gives the
    // type "ORVANE" with the control string "12".
    adapters_.push_back({String(kFormat), fragment_});
    return true;
  }
  chain.remove_prefix(opening);
  // The last ")" closes the chain, as control strings may contain others. What follows it is
  // ignored.
  std::size_t end = chain.rfind(u')');
  if (end == npos) return false;
  chain = chain.substr(0, end);

  // The chain may become a view of this text, so it has to outlive the loop below.
  String renamed;
  if (chain.find(kLegacyFormat) != npos || chain.find(u"ORVANE-doc/ORVANE-doc") != npos) {
    renamed = String(chain);
    renamed.Replace("qZV-doc", "ORVANE-doc");
    renamed.Replace("/qZVDef/", "/qZVDef/ORVANE-doc/");
    // Comes last, because the step before can double a type that was there already:
    // "/qZVDef/ORVANE-doc/x" turns into "/qZVDef/ORVANE-doc/ORVANE-doc/x", and is folded again
    // here.
    renamed.Replace("ORVANE-doc/ORVANE-doc", "ORVANE-doc");
    chain = renamed.View();
  }

  // The slash before a type ends the adapter before it; any other belongs to a control string.
  std::size_t from = 0;
  for (std::size_t typeEnd; (typeEnd = FindTypeEnd(chain, from)) != npos; from = typeEnd + kTypeEnd.size()) {
    // In "A-doc/x/B-doc/y" the first type has no slash before it and is skipped. The second has
    // one at 7, so "A-doc/x" is read and "B-doc/y" remains for the call after the loop.
    std::size_t slash = chain.rfind(u'/', typeEnd);
    if (slash == npos || slash == 0) continue;
    ReadAdapter(chain.substr(0, slash));
    chain.remove_prefix(slash + 1);
    // The chain has lost its front, so the position must move with it, or the next search would
    // start too far on.
    typeEnd -= slash + 1;
  }
  ReadAdapter(chain);
  return true;
}

// Only the first slash separates: "A-doc/x/y" gives the type "A" and the control string "x/y".
// Without a slash the control string is empty.
void Pointer::ReadAdapter(u16string_view adapter) {
  std::size_t slash = std::min(adapter.find(u'/'), adapter.size());
  u16string_view type = adapter.substr(0, slash);
  if (type.ends_with(kTypeEnd)) type.remove_suffix(kTypeEnd.size());
  if (type == kLegacyFormat) type = kFormat;
  adapters_.push_back({String(type), String(adapter.substr(std::min(slash + 1, adapter.size())))});
}

Result Pointer::Construct(String& out) {
  String location = MakeLocation();
  // The location is made first, since the form of the fragment depends on whether anything stands
  // before it.
  UpdateFragment(location.IsEmpty());
  out = hasFragment_ || !fragment_.IsEmpty() ? Join({location.View(), u"#", fragment_.View()}) : location;
  return Result();
}

String Pointer::MakeLocation() const {
  Text text;
  if (!scheme_.IsEmpty()) text.append(scheme_.View()).append(u":");
  if (hasNetPath_) text.append(u"//").append(host_.View());
  // Port 80 is left out, and ReadPort gives 80 again when there is none.
  if (port_ != 80) text.append(u":").append(String::Format("%d", port_).View());
  if (hasNetPath_) text += u'/';
  u16string_view path = path_.View();
  // The slash after the host is already written. For an empty host and the path "//server/dir"
  // this gives "////server/dir", which SetLocation splits into the same parts again.
  if (text.ends_with(u'/') && path.starts_with(u'/')) path.remove_prefix(1);
  text += path;
  u16string_view name = GetFileName().View();
  // A query can belong to a folder, as in "/parts/?id=5".
  bool const endsFolder = !name.empty() || (hasQuery_ && !StartsWithDrive(path));
  if (endsFolder && !path.empty() && !text.ends_with(u'/')) text += u'/';
  text += name;
  if (hasQuery_) text.append(u"?").append(query_.View());
  return String(text);
}

/// Makes the fragment from the adapters, if there are any. The id of an element needs no chain, unless a "#"
/// or a "." in it would be parsed as a part of the file's name, or the whole id as a chain.
void Pointer::UpdateFragment(bool standsAlone) {
  if (adapters_.empty()) return;
  Adapter const& first = adapters_.front();
  bool isSingle = adapters_.size() == 1;
  // A single adapter without a control string says nothing but its type, so it gets no fragment.
  hasFragment_ = !isSingle || !first.control.IsEmpty();
  if (!hasFragment_) {
    fragment_ = String();
    return;
  }
  // After a location, "a.prt#12.5" would be parsed as one file name, so such an id needs a chain.
  // Alone, "#12.5" is split correctly because its location is empty.
  u16string_view notInIds = standsAlone ? u"/[*@#" : u"/[*@#.";
  u16string_view const id = first.control.View();
  bool const isPlain = id.find_first_of(notInIds) == npos && GetChainOpening(id) == 0;
  if (isSingle && first.type.View() == kFormat && isPlain) {
    fragment_ = first.control;
    return;
  }
  // An adapter without a control string adds only its type: "A" with "x" and then "B" with none
  // give "ORVANE(A-doc/x/B-doc)".
  Text chain(kChain);
  for (Adapter const& adapter : adapters_) {
    if (&adapter != &first) chain += u'/';
    chain.append(adapter.type.View()).append(kTypeEnd);
    if (!adapter.control.IsEmpty()) chain.append(u"/").append(adapter.control.View());
  }
  chain += u')';
  fragment_ = String(chain);
}

Result Pointer::Add(String const& type, String const& control) {
  Insert(GetAdapterCount(), type, control);
  return Result();
}

// An index equal to the count appends; one outside the range changes nothing.
void Pointer::Insert(int index, String const& type, String const& control) {
  if (index < 0 || index > GetAdapterCount()) return;
  bool isLegacy = type.View() == kLegacyFormat;
  adapters_.insert(adapters_.begin() + index, {isLegacy ? String(kFormat) : type, control});
  UpdateText();
}

void Pointer::Remove(int index) {
  if (!HasAdapter(index)) return;
  adapters_.erase(adapters_.begin() + index);
  UpdateText();
}

void Pointer::SetAdapterType(int index, String const& type) {
  if (!HasAdapter(index)) return;
  adapters_[index].type = type;
  UpdateText();
}

void Pointer::SetControlString(int index, String const& control) {
  if (!HasAdapter(index)) return;
  adapters_[index].control = control;
  UpdateText();
}

// The reference points into the adapter, so it may not outlast a change to the adapters.
String const& Pointer::GetAdapterType(int index) const {
  return HasAdapter(index) ? adapters_[index].type : String::EmptyString();
}

String const& Pointer::GetControlString(int index) const {
  return HasAdapter(index) ? adapters_[index].control : String::EmptyString();
}

void Pointer::EnsureFormat(String const& format) {
  bool isUnset = format.IsEmpty() || format == "unset";
  if (HasPtrFragment() && GetFormat() == format) return;
  // A sole adapter with neither a locator string nor a path is replaced by the new format, or
  // removed for an unset one. In other cases the format is added at the end, and an unset one
  // changes nothing.
  bool standsAlone = GetAdapterCount() == 1 && GetLocatorString().IsEmpty() && GetAbsolutePath().IsEmpty();
  if (!standsAlone) {
    if (!isUnset) Add(format, String());
  } else if (isUnset) {
    Remove(0);
  } else {
    SetAdapterType(0, format);
  }
}

String const& Pointer::GetFileName() const {
  if (extension_.IsEmpty()) return file_;
  // An empty text means that the name hasn't been joined yet. That is enough as a mark, since a
  // joined one holds at least the "."; the other kept paths work alike.
  if (!fileName_.IsEmpty()) return fileName_;
  return fileName_ = Join({file_.View(), u".", extension_.View()});
}

String const& Pointer::GetBasePath() const {
  if (host_.IsEmpty()) return path_;
  if (!basePath_.IsEmpty()) return basePath_;
  u16string_view path = path_.View();
  return basePath_ = Join({u"//", host_.View(), path.starts_with(u'/') ? u"" : u"/", path});
}

String const& Pointer::GetFullPath() const {
  // The view stays valid during the call of GetFileName below, which changes no path.
  u16string_view base = GetBasePath().View();
  if (base.empty()) return GetFileName();
  if (!fullPath_.IsEmpty()) return fullPath_;
  return fullPath_ = Join({base, base.ends_with(u'/') ? u"" : u"/", GetFileName().View()});
}

String const& Pointer::GetAbsolutePath() const {
  if (scheme_.IsEmpty()) return GetFullPath();
  if (!absolutePath_.IsEmpty()) return absolutePath_;
  return absolutePath_ = Join({scheme_.View(), u":", GetFullPath().View()});
}

String const& Pointer::GetNetPath() const {
  if (scheme_.IsEmpty()) return GetBasePath();
  if (!netPath_.IsEmpty()) return netPath_;
  u16string_view slashes = !host_.IsEmpty() ? u"" : path_.View().starts_with(u'/') ? u"//" : u"///";
  return netPath_ = Join({scheme_.View(), u":", slashes, GetBasePath().View()});
}

int Pointer::IsRelative() const {
  if (path_.IsEmpty()) return host_.IsEmpty();
  return !path_.View().starts_with(u'/') && !StartsWithDrive(path_.View());
}

int Pointer::IsValid() const {
  return !GetAbsolutePath().IsEmpty() || GetAdapterCount() > 1 || !GetLocatorString().IsEmpty();
}

// A missing scheme counts as "file", and "./a" as "a".
bool operator==(Pointer const& a, Pointer const& b) {
  auto getScheme = [](Pointer const& pointer) {
    return pointer.scheme_.IsEmpty() ? u16string_view(u"file") : pointer.scheme_.View();
  };
  if (getScheme(a) != getScheme(b) || a.host_ != b.host_ || a.port_ != b.port_) return false;
  if (SkipCurrentFolder(a.path_.View()) != SkipCurrentFolder(b.path_.View())) return false;
  if (a.file_ != b.file_ || a.extension_ != b.extension_ || a.query_ != b.query_) return false;
  int count = a.GetAdapterCount();
  if (count != b.GetAdapterCount()) return false;
  for (int i = 0; i < count; ++i) {
    if (a.adapters_[i].type != b.adapters_[i].type) return false;
    // The control string of the last adapter isn't compared: "a.prt#1" equals "a.prt#2", but
    // "a.prt" without an adapter equals neither.
    if (i < count - 1 && a.adapters_[i].control != b.adapters_[i].control) return false;
  }
  return true;
}

int Pointer::EscapeString(String const& text, String& out, unsigned long escapes) {
  Text escaped;
  if (escapes & kLocator) {
    // Split first, so that the separators themselves stay: "a b?x=1/2#c d" becomes
    // "a%20b?x=1%2f2#c%20d". The other flags have no effect in this mode.
    SplitText split = SplitAtFragment(text.View());
    SplitLocation location = SplitAtQuery(split.location);
    AppendEscaped(escaped, location.path, u"% #", true);
    if (location.hasQuery) escaped += u'?';
    AppendEscaped(escaped, location.query, u"% #/?:@,$", true);
    if (split.hasFragment) escaped += u'#';
    AppendEscaped(escaped, split.fragment, u"% #", true);
  } else {
    Text units;
    if (escapes & kSpaces) units += u' ';
    if (escapes & kHashes) units += u'#';
    if (escapes & kPercents) units += u'%';
    AppendEscaped(escaped, text.View(), units, false);
  }
  out = String(escaped);
  return 1;
}

int Pointer::UnescapeString(String const& text, String& out, unsigned long escapes) {
  // For a locator, any escape but 0 is converted, even one cut short at the end. Otherwise it
  // takes all three units and a flag for that character.
  auto isWanted = [escapes](int byte, std::size_t length) {
    if (escapes & kLocator) return byte != 0;  // a 0 would end the text
    return length >= 3 && ((byte == ' ' && escapes & kSpaces) || (byte == '#' && escapes & kHashes) ||
                           (byte == '%' && escapes & kPercents));
  };
  Text unescaped;
  std::string bytes;  // a character may take several escapes
  // Neighbouring escapes are converted together: "%c3%a9" is one character in UTF-8, while each
  // byte alone would become a unit of its own.
  auto convertBytes = [&] {
    unescaped += String(bytes.data(), static_cast<int>(bytes.size())).View();
    bytes.clear();
  };
  for (u16string_view rest = text.View(); !rest.empty();) {
    int byte = ReadEscape(rest);
    if (isWanted(byte, rest.size())) {
      bytes += static_cast<char>(byte);
      rest.remove_prefix(std::min<std::size_t>(3, rest.size()));
    } else {
      // The collected bytes stand before this unit in the text, so they must be written first.
      if (!bytes.empty()) convertBytes();
      unescaped += rest.front();
      rest.remove_prefix(1);
    }
  }
  // Escapes at the very end have no plain unit after them that would have set off the conversion.
  if (!bytes.empty()) convertBytes();
  out = String(unescaped);
  return 1;
}

PointerRef::PointerRef() : AutoPtr(New<Pointer>()) {}
PointerRef::PointerRef(String const& text) : AutoPtr(New<Pointer>(text)) {}

}  // namespace orvane_api
