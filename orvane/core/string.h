#pragma once

#include <cstring>
#include <string_view>
#include <utility>

#include "orvane/core/export.h"

namespace orvane_api {

template <class T>
class Array;
class MemoryUsage;
class Result;

/// A text of UTF-16 units, with an 8-bit copy made on demand.
///
/// 8-bit texts are UTF-8; bytes that aren't are taken as a unit each, except by `SetUTF8`. Null pointers
/// count as empty texts. Any number of threads may read one string, as long as none changes it.
class ORVANE_EXPORT String {
 public:
  /// How the data given to `Set` is written. Its length counts units of UTF-16, or else bytes.
  enum Encoding { kUtf16, kLocalCodePage, kUtf8 };

  constexpr String() noexcept = default;
  String(String const& other) {
    if (other.record_) SetText(other.View());
  }
  String(String&& other) noexcept : record_(std::exchange(other.record_, nullptr)) {}
  String(char16_t unit, int count);
  String(char const* text) : String(text, GetStringLength(text)) {}
  String(char const* text, int length);
  String(char16_t const* text) : String(std::u16string_view(text, GetStringLength(text))) {}
  /// With the length -1 the text is adopted: it isn't copied, and must outlive the string, which never writes
  /// to it. Its length is counted once.
  String(char16_t const* text, int length);
  explicit String(std::u16string_view text) { SetText(text); }
  /// Throws what `Set` throws.
  String(void const* data, int length, int encoding);
  ~String() {
    if (record_) Free(record_);
  }

  String& operator=(String const& other);
  String& operator=(String&& other) noexcept {
    String taken(std::move(other));
    std::swap(record_, taken.record_);
    return *this;
  }
  String& operator=(char const* text) {
    SetBytes(std::string_view(text, GetStringLength(text)), kLocalCodePage);
    return *this;
  }
  String& operator=(char16_t const* text) {
    SetText(std::u16string_view(text, GetStringLength(text)));
    return *this;
  }

  /// Answers 1. Invalid UTF-8, an unknown encoding or a wrong length leave the text as it is: then a string
  /// that holds a text answers 0, and one that holds none throws an `int`, which is 528, 19 or 16.
  /// UTF-16 with the length -1 is adopted by a string that holds no text.
  int Set(void const* data, int length, int encoding);
  int Set(char const* text, int length) { return Set(text, length, kLocalCodePage); }
  int Set(char16_t const* text, int length) { return Set(text, length, kUtf16); }
  int SetUTF8(char const* text) { return SetUTF8(text, GetStringLength(text)); }
  int SetUTF8(char const* text, int length) { return Set(text, length, kUtf8); }
  void Empty();

  String& operator+=(String const& text);
  String& operator+=(char const* text);
  String& operator+=(char16_t unit);

  int GetLength() const { return record_ ? record_->GetLength() : 0; }
  int IsEmpty() const { return !record_ || *record_->GetText() == 0; }
  std::u16string_view View() const ORVANE_LENT {
    return record_ ? std::u16string_view(record_->GetText(), record_->GetLength()) : std::u16string_view();
  }

  /// Neither checks the index. On a string that never held a text both throw `Exception` 16. A 0 written to a
  /// unit ends the text, if it is written before the next call of `[]`; the reference to the first unit, like
  /// `GetData`, gives leave to write anywhere in the text.
  char16_t& operator[](int index) ORVANE_LENT;
  char16_t const& operator[](int index) const ORVANE_LENT;

  /// UTF-8 in which the halves of a character beyond U+FFFF stand by themselves; a `std::filesystem::path` of
  /// `View()` gives the whole character. Null for an empty string. Valid until the string changes.
  operator char const*() const ORVANE_LENT;
  operator char16_t const*() const ORVANE_LENT { return record_ ? record_->GetText() : nullptr; }
  /// For callers that write into the text, until something is appended to it. Whoever only reads does better
  /// with the conversion: as long as a text can be written to from outside, its length is counted anew each
  /// time.
  char16_t* GetData() const ORVANE_LENT;

  void GetUTF8String(String& out) const { out = *this; }
  String GetUTF8String() const { return *this; }
  /// The text with "&", "<" and the double quote escaped.
  void GetUTF8XMLString(String& out) const;
  String GetUTF8XMLString() const;

  static String const& EmptyString();

  /// Both add the memory that a text takes, and itself unless whoever holds it has counted that.
  Result GetMemoryUsage(MemoryUsage* usage, int countedByOwner) const;
  static Result GetMemoryUsage(char16_t const* text, MemoryUsage* usage, int countedByOwner);

  /// These two answer an index, or -1. A string that never held a text holds no empty text either.
  int Find(String const& needle) const;
  int FindLast(String const& needle) const;
  int StartsWith(String const& prefix) const;
  int EndsWith(String const& suffix) const;
  /// The difference of the first units that differ; against an empty text, the length of the other.
  int Compare(String const& other) const;
  /// -1, 0 or 1.
  int Compare(char const* text) const;

  /// Printf's formats and, for numbers, the locale of the calling thread.
  static String Format(char const* format, ...) __attribute__((format(printf, 1, 2)));
  /// Both throw `Exception` 16 for what lies outside the text.
  String Substring(int start) const;
  String Substring(int start, int count) const;
  String LowerCase() const;
  String UpperCase() const;
  /// Without the white space at both ends.
  String Trim() const;

  /// These answer the number of replacements.
  int Replace(String const& from, String const& to);
  int Replace(char const* from, char const* to) { return Replace(String(from), String(to)); }
  int Replace(char16_t from, char16_t to);

  /// Appends the runs of units between separators to `out`; an empty text empties it.
  void Split(String const& separators, Array<String>& out) const;
  /// What follows the last separator, or everything when there is none.
  String GetLastToken(String const& separators) const;

  static int GetStringLength(char const* text);
  static int GetStringLength(char16_t const* text);
  static int IsEmpty(char const* text) { return !text || !*text; }
  static int IsEmpty(char16_t const* text) { return !text || !*text; }
  static int Compare(char16_t const* a, char16_t const* b);
  static int Compare(char const* a, char16_t const* b);
  static int Compare(char16_t const* a, char const* b);
  static int Find(char16_t const* text, char16_t unit);
  static int Find(char16_t const* text, char const* needle);
  static int FindLast(char16_t const* text, char16_t unit);
  static int StartsWith(char16_t const* text, char16_t const* prefix);
  static int StartsWith(char16_t const* text, char const* prefix);
  static int EndsWith(char16_t const* text, char const* suffix);

  /// Copies the text into the buffer, which it takes from `Allocator`, or frees, as the text needs.
  static char16_t* CopyText(char16_t const* text, char16_t*& buffer);
  /// The caller frees the copy with `Allocator::deallocate`.
  static char16_t* CopyText(String const& text);
  /// Frees `previous` and hands the text itself to the caller, who frees it with `Allocator::deallocate`.
  char16_t* Detach(char16_t* previous);

  /// What `ToUTF8` escapes, added up. The latter two only work together with the first.
  enum Escapes : char { kEscapeMarkup = 2, kEscapeGreater = 4, kEscapeLineBreaks = 8 };
  /// Writes to `out`, or else to a block that the caller frees with `Allocator::deallocate`. The length 0
  /// stands for the whole text.
  static char* ToUTF8(char16_t const* text, unsigned int length, char escapes, Array<char>* out = nullptr);

 private:
  friend ORVANE_EXPORT String operator+(String const& a, String const& b);

  struct NarrowCopy;

  /// Stands in front of the text, in the same block. An adopted text has its address there instead. What
  /// reads a string uses the first two members atomically, since it shares them with other readers.
  struct Record {
    NarrowCopy* narrow;
    int length;  // as it is, or what `FindLength` takes it for
    int capacity;
    int givenOut = 0;  // the unit that `[]` gave out last, for a length that isn't certain

    bool IsAdopted() const { return capacity == 0; }
    char16_t* GetText() const {
      void* behind = const_cast<Record*>(this) + 1;
      return IsAdopted() ? *static_cast<char16_t**>(behind) : static_cast<char16_t*>(behind);
    }
    int GetLength() const {
      int known = __atomic_load_n(&length, __ATOMIC_RELAXED);  // without <atomic>: it is costly to include
      return known >= 0 ? known : FindLength(known);
    }
    int FindLength(int known) const;
    int CountUnits() const;
  };

  /// In place of the length of a text that others can write to anywhere. Where `[]` gave out one unit, it is
  /// the complement of the length before.
  static constexpr int kCounted = -1;

  static Record* NewRecord(int capacity, std::size_t textSize);
  static void Free(Record* record) noexcept;

  /// An empty text leaves a string that holds none as it is.
  void SetText(std::u16string_view text);
  int SetBytes(std::string_view bytes, int encoding);
  void Adopt(char16_t const* text);
  /// Keeps the first units, and has `write` put the added ones behind them before anything old is freed.
  template <class Write>
  void Rewrite(int kept, std::size_t added, Write write);

  Record* record_ = nullptr;
};

inline bool operator==(String const& a, String const& b) {
  int length = a.GetLength();
  if (length != b.GetLength()) return false;
  return length == 0 || std::memcmp(static_cast<char16_t const*>(a), static_cast<char16_t const*>(b),
                                    length * sizeof(char16_t)) == 0;
}
ORVANE_EXPORT bool operator==(String const& a, char const* b);
inline bool operator==(String const& a, char16_t const* b) {
  return a.View() == std::u16string_view(b, String::GetStringLength(b));
}
inline bool operator<(String const& a, String const& b) { return a.View() < b.View(); }

ORVANE_EXPORT String operator+(String const& a, String const& b);
ORVANE_EXPORT String operator+(String const& a, char const* b);
ORVANE_EXPORT String operator+(char const* a, String const& b);

/// A byte from 0x80 up equals no unit.
ORVANE_EXPORT int Equal(char const* a, char const* b);
ORVANE_EXPORT int Equal(char16_t const* a, char16_t const* b);
ORVANE_EXPORT int Equal(char16_t const* a, char const* b);

ORVANE_EXPORT int IsValidXMLCharacter(char16_t unit);
/// Code 520 for the first unit that XML forbids. A zero ends a text without a length, and is forbidden in
/// others.
ORVANE_EXPORT Result ValidateXMLText(char16_t const* text);
ORVANE_EXPORT Result ValidateXMLText(std::u16string_view text);

}  // namespace orvane_api
