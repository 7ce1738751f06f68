/*
 * Holds UTF-16 text in one heap block, a `Record` with the text behind it, and makes a UTF-8 copy
 * when asked. A string without a record is empty. A record either owns its text or has adopted the
 * address of a caller's text, which is copied before the string is changed. Assigning, appending
 * and replacing go through `Rewrite`, which ends the text and drops the 8-bit copy. The stored
 * length is either known, known except for one unit given out by `[]`, or to be counted anew after
 * `GetData`. Threads may read a string together, but a change needs it alone.
 */
#include "orvane/core/string.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <climits>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <cwctype>
#include <new>
#include <string>

#include "orvane/core/allocator.h"
#include "orvane/core/array.h"
#include "orvane/core/containers.h"
#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/memory.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/core/result.h"
#include "orvane/core/string_tokenizer.h"

namespace orvane_api {
namespace {

constexpr int kInvalidUtf8 = 528;
constexpr std::u16string_view kWhiteSpace = u" \n\r\t";

// Initialised at compile time, so static constructors elsewhere can already use it.
constinit String const kEmptyString;

/// For members that several threads may set at the same time, although they only read the string.
template <class T>
std::atomic_ref<T> Shared(T& value) {
  return std::atomic_ref<T>(value);
}

using Units = TextOf<char16_t>;
using Bytes = TextOf<char>;

std::u16string_view ViewOf(char16_t const* text) {
  return {text, std::size_t(String::GetStringLength(text))};
}
std::string_view ViewOf(char const* text) { return {text, std::size_t(String::GetStringLength(text))}; }

template <class Unit>
std::basic_string_view<Unit> UpToTerminator(Unit const* text, int length) {
  // The length is an upper limit: the text ends at the first terminator, or at `length` if there
  // is none.
  std::basic_string_view<Unit> view(text, length);
  return view.substr(0, view.find(Unit()));
}

/// Bytes compare with units by their signed value.
int ValueOf(char16_t unit) { return unit; }
// The byte 0xE9 becomes -23, which no unit can equal, since units are 0 or more. So bytes from
// 0x80 up differ from every unit here.
int ValueOf(char byte) { return static_cast<signed char>(byte); }

template <class A, class B>
int CompareTexts(A const* a, B const* b) {
  // Null counts as an empty text: null against "abc" gives -3, and null against "" gives 0.
  if (!a || !b) return String::GetStringLength(a) - String::GetStringLength(b);
  while (*a && ValueOf(*a) == ValueOf(*b)) ++a, ++b;
  return ValueOf(*a) - ValueOf(*b);
}

template <class A, class B>
bool HavePrefix(A const* text, B const* prefix, std::size_t length) {
  // The text must have at least `length` units, so callers compare the lengths first.
  return std::equal(prefix, prefix + length, text, [](B b, A a) { return ValueOf(a) == ValueOf(b); });
}

int IndexOrNone(std::size_t position) {
  return position == std::u16string_view::npos ? -1 : static_cast<int>(position);
}

struct Escape {
  char16_t unit;
  char option;
  std::string_view entity;
};

constexpr Escape kEscapes[] = {
    {u'&', String::kEscapeMarkup, "&amp;"},      {u'<', String::kEscapeMarkup, "&lt;"},
    {u'"', String::kEscapeMarkup, "&quot;"},     {u'>', String::kEscapeGreater, "&gt;"},
    {u'\t', String::kEscapeLineBreaks, "&#x9;"}, {u'\n', String::kEscapeLineBreaks, "&#xA;"},
    {u'\r', String::kEscapeLineBreaks, "&#xD;"},
};

/// For each unit, the option that escapes it, or 0.
constexpr auto kEscapedBy = [] {
  // The table ends at '>', the highest unit in `kEscapes`. An entry with a higher unit would index
  // past the end, which does not compile in a constant expression.
  std::array<char, u'>' + 1> options{};
  for (Escape const& escape : kEscapes) options[escape.unit] = escape.option;
  return options;
}();

Escape const* FindEscape(char16_t unit, char options) {
  // The size check comes first, because it keeps letters and other high units from indexing past
  // the table.
  if (unit >= kEscapedBy.size() || !(kEscapedBy[unit] & options)) return nullptr;
  return std::find_if(std::begin(kEscapes), std::end(kEscapes),
                      [unit](Escape const& e) { return e.unit == unit; });
}

/// Calls `onText` for the runs of plain text and `onEntity` for the entities between them, in order.
template <class OnText, class OnEntity>
void VisitEscaped(std::u16string_view text, char options, OnText onText, OnEntity onEntity) {
  std::size_t start = 0;
  // Without `kEscapeMarkup` the other options have no effect, and the whole text is a single run.
  if (options & String::kEscapeMarkup) {
    for (std::size_t i = 0; i < text.size(); ++i) {
      Escape const* escape = FindEscape(text[i], options);
      if (!escape) continue;
      // The run can be empty: "<<" gives an empty run, "&lt;", an empty run, "&lt;" and a last
      // empty run.
      onText(text.substr(start, i - start));
      onEntity(escape->entity);
      start = i + 1;
    }
  }
  onText(text.substr(start));
}

template <class IsCase, class ToCase>
String MapCase(String const& text, IsCase isCase, ToCase toCase) {
  // Works unit by unit, so the length stays the same and the halves of a surrogate pair are looked
  // up separately. The `isw` and `tow` functions follow the current C locale.
  Units mapped(text.View());
  for (char16_t& unit : mapped) {
    if (isCase(unit)) unit = static_cast<char16_t>(toCase(unit));
  }
  return String(mapped);
}

}  // namespace

/// The header in front of the 8-bit text, in the same block.
struct String::NarrowCopy {
  static NarrowCopy* Make(std::u16string_view text, NarrowCopy* former) {
    // Each half of a surrogate pair is encoded on its own. `IsOf` relies on this, as it encodes
    // one unit at a time and must get the same bytes.
    std::size_t const size = GetUtf8Length(text, SurrogatePairs::kSeparate);
    if (size >= INT_MAX) throw std::bad_alloc();
    std::size_t const plainLength = size == text.size() ? size : 0;
    auto* const made = new (AllocateOrThrow(sizeof(NarrowCopy) + size + 1)) NarrowCopy{former, plainLength};
    *EncodeUtf8(text, SurrogatePairs::kSeparate, made->GetText()) = '\0';
    return made;
  }
  static void Free(NarrowCopy* copy) {
    while (copy) Allocator::deallocate(std::exchange(copy, copy->former));
  }

  char* GetText() { return reinterpret_cast<char*>(this + 1); }
  bool IsOf(char16_t const* text);

  NarrowCopy* former;       // the outdated copy before this one: other threads may still be reading it
  std::size_t plainLength;  // the length, if each unit is one byte; else 0
};

bool String::NarrowCopy::IsOf(char16_t const* text) {
  char const* rest = GetText();
  // If each unit is one byte, the text is compared in large pieces: that is much faster than unit by unit.
  constexpr std::size_t kPiece = 32;
  // With a plain length of 70, two pieces of 32 are compared here and the last 6 units below. The
  // copy has no 0 before its end, so a text that now ends inside a piece shows a difference as
  // well.
  for (char const* const end = rest + plainLength; std::size_t(end - rest) >= kPiece; rest += kPiece) {
    int difference = 0;
    for (std::size_t i = 0; i < kPiece; ++i) difference |= text[i] ^ rest[i];
    if (difference) return false;
    text += kPiece;
  }
  for (; *text; ++text) {
    // Bytes of longer sequences are negative as signed values and so match no unit; such units go
    // to the encoder below.
    if (*text == ValueOf(*rest)) {
      ++rest;
      continue;
    }
    char encoded[3];
    std::size_t const size = EncodeUtf8({text, 1}, SurrogatePairs::kSeparate, encoded) - encoded;
    // `strncmp` stops at the terminator, so a copy that is shorter than the text is not read past
    // its end.
    if (std::strncmp(rest, encoded, size) != 0) return false;
    rest += size;
  }
  // The copy must end here too, or else the text is just the start of it.
  return !*rest;
}

String::String(char16_t unit, int count) {
  if (unit && count > 0) SetText(Units(count, unit));
}

String::String(char const* text, int length) {
  if (length > 0) Set(text, length);
}

String::String(char16_t const* text, int length) {
  if (length > 0 || length == -1) Set(text, length);
}

String::String(void const* data, int length, int encoding) {
  if (length > 0) Set(data, length, encoding);
}

String& String::operator=(String const& other) {
  // The new text is copied even if the other string adopted its own, so the two do not depend on
  // each other. Assigning a string to itself leaves an adopted text adopted.
  if (this != &other) SetText(other.View());
  return *this;
}

// Replaces the text by up to `length` units or bytes. A string without a record can instead adopt
// a UTF-16 text by the length -1. Null data with a positive length makes the string empty.
int String::Set(void const* data, int length, int encoding) {
  if (!record_ && length == -1 && encoding == kUtf16) {
    Adopt(static_cast<char16_t const*>(data));
    return 1;
  }
  // This comes before the check of the encoding, so a string without a record accepts these
  // lengths with any encoding.
  if (!record_ && (length == 0 || length < -1)) return 1;

  int fault = 0;
  if (encoding < kUtf16 || encoding > kUtf8) {
    fault = kWrongArgument;
  } else if (length < 0) {
    fault = Exception::kOutOfRange;
  } else if (!data) {
    SetText({});
  } else if (encoding == kUtf16) {
    SetText(UpToTerminator(static_cast<char16_t const*>(data), length));
  } else {
    fault = SetBytes(UpToTerminator(static_cast<char const*>(data), length), encoding);
  }
  // The code is thrown as an `int` if the string has no record, as during construction, where no
  // result can be returned. A string with a record keeps its text and returns 0.
  if (fault && !record_) throw fault;
  return fault == 0;
}

void String::Empty() { SetText({}); }

String& String::operator+=(String const& text) {
  if (text.IsEmpty()) return *this;
  std::u16string_view added = text.View();
  // Works for `s += s`: the view's size is fixed beforehand, the units go behind the text they
  // come from, and `Rewrite` frees a former block only after the copying.
  Rewrite(GetLength(), added.size(), [added](char16_t* to) { added.copy(to, added.size()); });
  return *this;
}

String& String::operator+=(char const* text) { return *this += String(text); }

String& String::operator+=(char16_t unit) {
  if (unit) Rewrite(GetLength(), 1, [unit](char16_t* to) { *to = unit; });
  return *this;
}

char16_t& String::operator[](int index) {
  if (!record_) throw Exception(Exception::kOutOfRange);
  // The caller may write through the reference, and an adopted text belongs to someone else, so
  // the string first takes a copy.
  if (record_->IsAdopted()) Rewrite(GetLength(), 0, [](char16_t*) {});
  if (record_->length != kCounted) {
    // The complement marks the length as open to change: 5 is stored as -6. `GetLength` has to run
    // before `givenOut` is replaced, so that a terminator written through the former reference
    // still counts.
    record_->length = ~GetLength();
    record_->givenOut = index;
  }
  return record_->GetText()[index];
}

char16_t const& String::operator[](int index) const {
  if (!record_) throw Exception(Exception::kOutOfRange);
  return record_->GetText()[index];
}

String::operator char const*() const {
  if (IsEmpty()) return nullptr;
  auto narrow = Shared(record_->narrow);
  // Acquiring pairs with the exchange below: a thread that sees the pointer also sees the bytes
  // behind it.
  NarrowCopy* known = narrow.load(std::memory_order_acquire);
  // Callers may have written into the text since its copy was made.
  bool const canDiffer = record_->IsAdopted() || Shared(record_->length).load(std::memory_order_relaxed) < 0;
  char16_t const* const text = record_->GetText();
  if (known && (!canDiffer || known->IsOf(text))) return known->GetText();

  // The outdated copy stays alive behind the new one. If the text changes twice, making the third
  // copy frees the first, while the second remains. A `Rewrite` frees all of them.
  NarrowCopy* const made = NarrowCopy::Make(text, known);
  // On failure, `known` receives the other thread's copy. The loser frees just its own block,
  // because `NarrowCopy::Free` would follow `former` to copies that are still in use.
  if (!narrow.compare_exchange_strong(known, made, std::memory_order_acq_rel)) {
    Allocator::deallocate(made);  // another thread was faster
    return known->GetText();
  }
  // The text has changed since `known` was made, and nobody may read a string while it changes. So no thread
  // can still be reading copies that are older than `known`.
  if (known) NarrowCopy::Free(std::exchange(known->former, nullptr));
  return made->GetText();
}

char16_t* String::GetData() const {
  if (!record_) return nullptr;
  auto length = Shared(record_->length);
  // The caller can write through the address at any later time, so a stored length can no longer
  // be relied on. Threads may call this together, hence the atomic access, and the store is
  // skipped if the mark is already there.
  if (length.load(std::memory_order_relaxed) != kCounted) length.store(kCounted, std::memory_order_relaxed);
  return record_->GetText();
}

void String::GetUTF8XMLString(String& out) const {
  Array<char> bytes;
  // Escapes '&', '<' and '"' but neither '>' nor line breaks, which need options of their own.
  if (!IsEmpty()) ToUTF8(*this, GetLength(), kEscapeMarkup, &bytes);
  out = bytes.GetData();
}

String String::GetUTF8XMLString() const {
  String out;
  GetUTF8XMLString(out);
  return out;
}

String const& String::EmptyString() { return kEmptyString; }

Result String::GetMemoryUsage(MemoryUsage* usage, int countedByOwner) const {
  if (!countedByOwner) usage->AddMemory(sizeof *this, sizeof *this);
  if (!record_) return Result();
  if (record_->IsAdopted()) {
    // The adopted text belongs to the caller, so just the header and the stored address count.
    AddBlock(*usage, sizeof(Record) + sizeof(char16_t*), sizeof(Record) + sizeof(char16_t*));
  } else {
    // The first size covers the room in the block, the second the part in use. With a capacity of
    // 15 and a length of 10, that is 32 and 22 bytes besides the header.
    AddBlock(*usage, sizeof(Record) + (record_->capacity + 1) * sizeof(char16_t),
             sizeof(Record) + (GetLength() + 1) * sizeof(char16_t));
  }
  if (NarrowCopy* const copy = Shared(record_->narrow).load(std::memory_order_acquire)) {
    std::size_t const size = sizeof *copy + std::strlen(copy->GetText()) + 1;
    AddBlock(*usage, size, size);
  }
  return Result();
}

Result String::GetMemoryUsage(char16_t const* text, MemoryUsage* usage, int countedByOwner) {
  if (!countedByOwner) usage->AddMemory(sizeof *text, sizeof *text);
  std::size_t const size = IsEmpty(text) ? 0 : (GetStringLength(text) + 1) * sizeof *text;
  usage->AddMemory(size, size);
  return Result();
}

int String::Find(String const& needle) const {
  // Without a record even an empty needle gives -1; with one, it is found at 0.
  return record_ ? IndexOrNone(View().find(needle.View())) : -1;
}

int String::FindLast(String const& needle) const {
  return record_ ? IndexOrNone(View().rfind(needle.View())) : -1;
}

int String::StartsWith(String const& prefix) const { return View().starts_with(prefix.View()); }
int String::EndsWith(String const& suffix) const { return View().ends_with(suffix.View()); }

int String::Compare(String const& other) const {
  // Either record may be missing here, so the lengths decide: an empty string against "abc" gives
  // -3.
  if (IsEmpty() || other.IsEmpty()) return GetLength() - other.GetLength();
  return Compare(record_->GetText(), other.record_->GetText());
}

int String::Compare(char const* text) const {
  if (IsEmpty()) return IsEmpty(text) ? 0 : -1;
  if (IsEmpty(text)) return 1;
  char16_t const* unit = record_->GetText();
  // Here the byte 0xE9 widens to the unit 0xFFE9 and can equal it, unlike in `CompareTexts`, which
  // compares the values as `int`.
  auto widen = [](char byte) { return static_cast<char16_t>(ValueOf(byte)); };
  while (*unit && *unit == widen(*text)) ++unit, ++text;
  return (*unit > widen(*text)) - (*unit < widen(*text));
}

String String::Format(char const* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  va_list again;
  // The first `vsnprintf` uses up its argument list, so the second needs a copy made before it.
  va_copy(again, arguments);
  int size = std::vsnprintf(nullptr, 0, format, arguments);
  va_end(arguments);
  Bytes text(std::max(size, 0), '\0');
  // The size includes the terminator, for which the string keeps room behind its last character.
  if (size > 0) std::vsnprintf(text.data(), text.size() + 1, format, again);
  va_end(again);
  return String(text.c_str());
}

String String::Substring(int start) const {
  // A start outside the text is not corrected here; the other form throws for it.
  return Substring(start, std::max(GetLength() - std::max(start, 0), 0));
}

String String::Substring(int start, int count) const {
  int length = GetLength();
  // Subtracting avoids the overflow that `start + count` could have. The start may equal the
  // length, which gives an empty text if the count is 0.
  if (start < 0 || count < 0 || start > length || count > length - start)
    throw Exception(Exception::kOutOfRange);
  return String(View().substr(start, count));
}

String String::LowerCase() const { return MapCase(*this, std::iswupper, std::towlower); }
String String::UpperCase() const { return MapCase(*this, std::iswlower, std::towupper); }

String String::Trim() const {
  std::u16string_view text = View();
  std::size_t start = text.find_first_not_of(kWhiteSpace);
  if (start == text.npos) return String();
  return String(text.substr(start, text.find_last_not_of(kWhiteSpace) + 1 - start));
}

int String::Replace(String const& from, String const& to) {
  std::u16string_view text = View();
  std::u16string_view old = from.View();
  if (old.empty()) return 0;

  int count = 0;
  Units replaced;
  std::size_t rest = 0;
  // The search goes on behind each match, so matches do not overlap and inserted text is not
  // searched: replacing "aa" by "b" turns "aaa" into "ba" and returns 1.
  for (std::size_t at; (at = text.find(old, rest)) != text.npos; rest = at + old.size()) {
    replaced.append(text, rest, at - rest).append(to.View());
    ++count;
  }
  // The string changes only now, because the views may refer to its own text, also through `from`
  // or `to`. Without a match it is left untouched.
  if (count > 0) SetText(replaced.append(text, rest));
  return count;
}

int String::Replace(char16_t from, char16_t to) {
  Units replaced(View());
  int count = static_cast<int>(std::count(replaced.begin(), replaced.end(), from));
  if (count == 0) return 0;
  std::replace(replaced.begin(), replaced.end(), from, to);
  // Replacing by 0 ends the text at the first match: "a-b-c" becomes "a", though the result is
  // still 2.
  SetText(UpToTerminator(replaced.data(), static_cast<int>(replaced.size())));
  return count;
}

void String::Split(String const& separators, Array<String>& out) const {
  if (IsEmpty()) {
    out.RemoveAll();
    return;
  }
  StringTokenizer tokenizer(*this, separators);
  while (char16_t const* token = tokenizer.NextToken()) out.Add(String(token));
}

String String::GetLastToken(String const& separators) const {
  std::u16string_view text = View();
  // If no separator is found, `npos + 1` wraps to 0 and the whole text is returned. A separator at
  // the end gives an empty token.
  return String(text.substr(text.find_last_of(separators.View()) + 1));
}

int String::GetStringLength(char const* text) { return text ? static_cast<int>(std::strlen(text)) : 0; }

int String::GetStringLength(char16_t const* text) {
  return text ? static_cast<int>(std::char_traits<char16_t>::length(text)) : 0;
}

int String::Compare(char16_t const* a, char16_t const* b) { return CompareTexts(a, b); }
int String::Compare(char const* a, char16_t const* b) { return CompareTexts(a, b); }
int String::Compare(char16_t const* a, char const* b) { return CompareTexts(a, b); }

int String::Find(char16_t const* text, char16_t unit) { return IndexOrNone(ViewOf(text).find(unit)); }

int String::Find(char16_t const* text, char const* needle) {
  if (!text) return -1;
  Units units;
  // Widens bytes as `Compare` with a `char const*` does, by their signed value.
  for (char byte : ViewOf(needle)) units += static_cast<char16_t>(ValueOf(byte));
  return IndexOrNone(ViewOf(text).find(units));
}

int String::FindLast(char16_t const* text, char16_t unit) { return IndexOrNone(ViewOf(text).rfind(unit)); }

int String::StartsWith(char16_t const* text, char16_t const* prefix) {
  return ViewOf(text).starts_with(ViewOf(prefix));
}

int String::StartsWith(char16_t const* text, char const* prefix) {
  int length = GetStringLength(prefix);
  return length <= GetStringLength(text) && HavePrefix(text, prefix, length);
}

int String::EndsWith(char16_t const* text, char const* suffix) {
  // For "a.xml" and ".xml" this is 1, the index where the suffix must start. A negative value
  // means that the suffix is longer than the text.
  int behind = GetStringLength(text) - GetStringLength(suffix);
  return behind >= 0 && HavePrefix(text + behind, suffix, GetStringLength(suffix));
}

// Copies the text into `buffer`, which owns its block, and returns it. An empty text frees the
// block and leaves null.
char16_t* String::CopyText(char16_t const* text, char16_t*& buffer) {
  std::size_t length = GetStringLength(text);
  char16_t* old = buffer;
  if (length == 0) {
    buffer = nullptr;
  } else {
    // The block's size is unknown, so the present text's length stands for its room. After
    // "abcdef" is replaced by "ab", copying "abcd" allocates again.
    if (GetStringLength(old) < static_cast<int>(length)) {
      buffer = static_cast<char16_t*>(AllocateOrThrow((length + 1) * sizeof(char16_t)));
    }
    // The text may lie inside the old buffer, so the ranges may overlap, and the old block is
    // freed only afterwards.
    std::memmove(buffer, text, (length + 1) * sizeof(char16_t));
  }
  if (old && old != buffer) Allocator::deallocate(old);
  return buffer;
}

char16_t* String::CopyText(String const& text) {
  char16_t* copy = nullptr;
  return CopyText(text, copy);
}

// Hands the text over to the caller, who frees it by `Allocator::deallocate`, and leaves the
// string without a record. A string that has a record but no text still gives a block with a
// terminator, not null.
char16_t* String::Detach(char16_t* previous) {
  if (previous) Allocator::deallocate(previous);
  if (!record_) return nullptr;
  if (record_->IsAdopted()) Rewrite(GetLength(), 0, [](char16_t*) {});

  // The text moves to the start of its block, so that the caller can free the block by the text's address.
  std::size_t size = (GetLength() + 1) * sizeof(char16_t);
  char16_t* text = record_->GetText();
  // This must come before the move, which overwrites the header and the pointer in it.
  NarrowCopy::Free(record_->narrow);
  void* block = std::exchange(record_, nullptr);
  return static_cast<char16_t*>(std::memmove(block, text, size));
}

char* String::ToUTF8(char16_t const* text, unsigned int length, char escapes, Array<char>* out) {
  if (!text) return nullptr;
  // A length of 0 means up to the terminator. With any other length, zeros inside the text are
  // kept.
  std::u16string_view view = length ? std::u16string_view(text, length) : std::u16string_view(text);
  std::size_t size = 0;
  // The first pass measures and the second writes. Both take the same view and options, so the
  // bytes fit exactly.
  VisitEscaped(
      view, escapes,
      [&size](std::u16string_view run) { size += GetUtf8Length(run, SurrogatePairs::kSeparate); },
      [&size](std::string_view entity) { size += entity.size(); });

  if (size >= INT_MAX) throw std::bad_alloc();
  if (out) out->SetSize(static_cast<int>(size) + 1);
  // With `out`, the array owns the bytes; otherwise the caller has to free them.
  char* bytes = out ? out->GetData() : static_cast<char*>(AllocateOrThrow(size + 1));
  char* end = bytes;
  VisitEscaped(
      view, escapes,
      [&end](std::u16string_view run) { end = EncodeUtf8(run, SurrogatePairs::kSeparate, end); },
      [&end](std::string_view entity) { end = std::copy(entity.begin(), entity.end(), end); });
  *end = '\0';
  return bytes;
}

/// Callers that loop over a text by `[]` ask for its length in each iteration, so this checks only the one
/// unit that they can have changed. Through the address of the first unit, they can have changed any.
int String::Record::FindLength(int known) const {
  int const before = ~known;
  char16_t const* text = GetText();
  // `kCounted` is tested first, as its complement is no index into the text. A unit other than 0
  // at `before` means that the terminator was overwritten.
  if (known == kCounted || givenOut == 0 || text[before] != 0) return CountUnits();
  // With a known length of 5 and unit 2 given out, the result is 2 if that unit is now 0, else 5.
  return givenOut < before && text[givenOut] == 0 ? givenOut : before;
}

/// Callers that write into a text ask for its length in each iteration of a loop over it, so this checks many
/// units at once. Compilers vectorise `hasEnd` only if all its variables are as wide as a unit.
int String::Record::CountUnits() const {
  constexpr int kStep = 32;
  auto hasEnd = [](char16_t const* units) {
    char16_t found = 0;
    for (int i = 0; i < kStep; ++i) found |= units[i] == 0 ? 1 : 0;
    return found != 0;
  };
  char16_t const* text = GetText();
  // A step is taken only where 32 units fit in the capacity, so it stays inside the block. An
  // adopted text has a capacity of 0, so it is counted by `GetStringLength` alone.
  int count = 0;
  while (count <= capacity - kStep && !hasEnd(text + count)) count += kStep;
  return count + GetStringLength(text + count);
}

// The capacity counts units without the terminator; `textSize` is in bytes and covers whatever
// follows the header.
String::Record* String::NewRecord(int capacity, std::size_t textSize) {
  return new (AllocateOrThrow(sizeof(Record) + textSize)) Record{nullptr, 0, capacity};
}

void String::Free(Record* record) noexcept {
  NarrowCopy::Free(record->narrow);
  Allocator::deallocate(record);
}

void String::SetText(std::u16string_view text) {
  if (!record_ && text.empty()) return;
  // The view may be part of this string's own text, so the units are moved rather than copied.
  Rewrite(0, text.size(),
          [text](char16_t* to) { std::char_traits<char16_t>::move(to, text.data(), text.size()); });
}

int String::SetBytes(std::string_view bytes, int encoding) {
  std::optional<std::size_t> length = GetUtf16Length(bytes);
  // Checked before anything is written, so a refused text leaves the string as it was.
  if (!length && encoding == kUtf8) return kInvalidUtf8;
  if (!record_ && bytes.empty()) return 0;
  if (length) {
    Rewrite(0, *length, [bytes](char16_t* to) { DecodeUtf8(bytes, to); });
  } else {
    // In the other encodings, bytes that are not valid UTF-8 become one unit each: a lone 0xE9
    // becomes U+00E9.
    Rewrite(0, bytes.size(), [bytes](char16_t* to) {
      std::transform(bytes.begin(), bytes.end(), to,
                     [](char byte) { return static_cast<unsigned char>(byte); });
    });
  }
  return 0;
}

// Stores the address behind the header in place of a text. The caller keeps the ownership, and the
// text must outlive its use here. The string must not have a record yet, since it would be lost.
void String::Adopt(char16_t const* text) {
  if (!text) return;
  record_ = NewRecord(0, sizeof(text));
  record_->length = GetStringLength(text);
  std::memcpy(static_cast<void*>(record_ + 1), &text, sizeof(text));
}

template <class Write>
void String::Rewrite(int kept, std::size_t added, Write write) {
  std::size_t length = kept + added;
  // The limit leaves room for the growth by half below, which still fits in an `int`.
  if (length > INT_MAX / 2) throw std::bad_alloc();
  Record* old = nullptr;
  if (!record_ || record_->IsAdopted() || length > static_cast<std::size_t>(record_->capacity)) {
    // A text that grows at its end is likely to grow again.
    std::size_t room = kept && added ? length + length / 2 : std::max<std::size_t>(length, 1);
    // Appending one unit to a full text of 10 gives a length of 11 and room for 16.
    Record* grown = NewRecord(static_cast<int>(room), (room + 1) * sizeof(char16_t));
    if (record_) std::memcpy(grown->GetText(), record_->GetText(), kept * sizeof(char16_t));
    old = std::exchange(record_, grown);
  }
  char16_t* text = record_->GetText();
  write(text + kept);
  text[length] = 0;
  // A caller that has the text's address may go on writing there, unless something was appended.
  if (record_->length != kCounted || (kept && added)) record_->length = static_cast<int>(length);
  // Freed last, because `write` may read from the former text or from its 8-bit copy.
  NarrowCopy::Free(std::exchange(record_->narrow, nullptr));
  if (old) Free(old);
}

bool operator==(String const& a, char const* b) { return Equal(static_cast<char16_t const*>(a), b); }

String operator+(String const& a, String const& b) {
  std::u16string_view first = a.View();
  std::u16string_view second = b.View();
  String joined;
  if (first.empty() && second.empty()) return joined;
  // Nothing is kept, so the block gets exactly the room for both texts and is allocated once.
  joined.Rewrite(0, first.size() + second.size(), [first, second](char16_t* to) {
    to += first.copy(to, first.size());
    second.copy(to, second.size());
  });
  return joined;
}

String operator+(String const& a, char const* b) { return a + String(b); }
String operator+(char const* a, String const& b) { return String(a) + b; }

int Equal(char const* a, char const* b) { return ViewOf(a) == ViewOf(b); }
int Equal(char16_t const* a, char16_t const* b) { return ViewOf(a) == ViewOf(b); }
// Bytes from 0x80 up match no unit, so text outside ASCII is unequal to its UTF-8 form.
int Equal(char16_t const* a, char const* b) { return CompareTexts(a, b) == 0; }

int IsValidXMLCharacter(char16_t unit) {
  // 0 passes as the terminator. Units are judged one by one, so surrogates pass without a check of
  // their pairs.
  return unit == 0 || unit >= 0x20 || unit == u'\t' || unit == u'\n' || unit == u'\r';
}

Result ValidateXMLText(char16_t const* text) { return ValidateXMLText(ViewOf(text)); }

Result ValidateXMLText(std::u16string_view text) {
  // Inside a view, 0 is content and not the end, so it is refused here.
  auto isInvalid = [](char16_t unit) { return unit == 0 || !IsValidXMLCharacter(unit); };
  auto invalid = std::find_if(text.begin(), text.end(), isInvalid);
  if (invalid == text.end()) return Result();
  // The index counts units from 0: for the units 'a', 1, 'b' the message has 0x1 and 1.
  return Result(kUnfitContent, String::Format("Invalid Unicode character: ( %#x ) index: ( %d )", *invalid,
                                              static_cast<int>(invalid - text.begin())));
}

}  // namespace orvane_api
