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
/// 8-bit texts are UTF-8. If one isn't, each of its bytes becomes a unit, but `SetUTF8` refuses it. Null
/// pointers count as empty texts. Any number of threads may read one string, as long as none changes it.
class ORVANE_EXPORT String {
 public:
  /// The encoding of the data for `Set`. Its length counts units with `kUtf16`, and bytes with the others.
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
  /// to it. Its length is counted only here.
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

  /// Returns 1. Invalid UTF-8, an unknown encoding or a wrong length doesn't change the string: if it holds a
  /// text, the call returns 0, otherwise it throws an `int`, which is 528, 19 or 16. UTF-16 with the length
  /// -1 is adopted by a string that holds no text.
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
  /// unit ends the text, if it is written before the next call of `[]`. Through the address of the first
  /// unit, as through `GetData`, callers may write anywhere in the text.
  char16_t& operator[](int index) ORVANE_LENT;
  char16_t const& operator[](int index) const ORVANE_LENT;

  /// UTF-8, but with the two surrogates of a character beyond U+FFFF encoded one by one. For real UTF-8, use
  /// `std::filesystem::path(View()).string()`. Null for an empty string. Valid until the string changes.
  operator char const*() const ORVANE_LENT;
  operator char16_t const*() const ORVANE_LENT { return record_ ? record_->GetText() : nullptr; }
  /// For callers that write into the text; valid until something is appended to it. To read only, use the
  /// conversion above: after `GetData`, each call that needs the text's length has to count it.
  char16_t* GetData() const ORVANE_LENT;

  void GetUTF8String(String& out) const { out = *this; }
  String GetUTF8String() const { return *this; }
  /// The text with "&", "<" and the double quote escaped.
  void GetUTF8XMLString(String& out) const;
  String GetUTF8XMLString() const;

  static String const& EmptyString();

  /// Both add the memory that a text takes; without the object itself if its owner has counted that already.
  Result GetMemoryUsage(MemoryUsage* usage, int countedByOwner) const;
  static Result GetMemoryUsage(char16_t const* text, MemoryUsage* usage, int countedByOwner);

  /// These two return an index, or -1. In a string that never held a text, not even an empty text is found.
  int Find(String const& needle) const;
  int FindLast(String const& needle) const;
  int StartsWith(String const& prefix) const;
  int EndsWith(String const& suffix) const;
  /// The difference of the first units that differ; if one text is empty, that of the lengths.
  int Compare(String const& other) const;
  /// -1, 0 or 1.
  int Compare(char const* text) const;

  /// Formats like printf, with the calling thread's locale for numbers.
  static String Format(char const* format, ...) __attribute__((format(printf, 1, 2)));
  /// Both throw `Exception` 16 if the range exceeds the text.
  String Substring(int start) const;
  String Substring(int start, int count) const;
  String LowerCase() const;
  String UpperCase() const;
  /// Without the white space at both ends.
  String Trim() const;

  /// These return the number of replacements.
  int Replace(String const& from, String const& to);
  int Replace(char const* from, char const* to) { return Replace(String(from), String(to)); }
  int Replace(char16_t from, char16_t to);

  /// Appends the parts between separators to `out`, except empty ones. An empty text empties `out`.
  void Split(String const& separators, Array<String>& out) const;
  /// The part behind the last separator, or the whole text if there is none.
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

  /// Copies the text over the one in `buffer`, which is null or a text from `Allocator`. A longer text gets a
  /// new block, and an empty one makes `buffer` null: both free the former block.
  static char16_t* CopyText(char16_t const* text, char16_t*& buffer);
  /// The caller frees the copy with `Allocator::deallocate`.
  static char16_t* CopyText(String const& text);
  /// Frees `previous` and hands the text itself to the caller, who frees it with `Allocator::deallocate`.
  char16_t* Detach(char16_t* previous);

  /// The characters that `ToUTF8` escapes, as a sum of flags. The last two only work together with the first.
  enum Escapes : char { kEscapeMarkup = 2, kEscapeGreater = 4, kEscapeLineBreaks = 8 };
  /// Writes to `out`, or else to a block that the caller frees with `Allocator::deallocate`. The length 0
  /// stands for the whole text.
  static char* ToUTF8(char16_t const* text, unsigned int length, char escapes, Array<char>* out = nullptr);

 private:
  friend ORVANE_EXPORT String operator+(String const& a, String const& b);

  struct NarrowCopy;

  /// The header in front of the text, in the same block. For an adopted text, its address follows instead.
  /// Even functions that only read a string may set the first two members, so they access them atomically.
  struct Record {
    NarrowCopy* narrow;
    int length;  // if negative, it must be found by `FindLength`
    int capacity;
    int givenOut = 0;  // the index in the last call of `[]`, if the length is negative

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

  /// The value of `Record::length` if callers may write anywhere in the text. After `[]` gave access to one
  /// unit, it is the complement (`~`) of the length before.
  static constexpr int kCounted = -1;

  static Record* NewRecord(int capacity, std::size_t textSize);
  static void Free(Record* record) noexcept;

  /// A string that holds no text doesn't allocate for an empty one.
  void SetText(std::u16string_view text);
  int SetBytes(std::string_view bytes, int encoding);
  void Adopt(char16_t const* text);
  /// Keeps the first `kept` units. `write` puts the added ones behind them, and can still read the old text.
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
/// Both return code 520 if XML forbids a unit of the text. A 0 ends the text in the first form, and is
/// forbidden in the second.
ORVANE_EXPORT Result ValidateXMLText(char16_t const* text);
ORVANE_EXPORT Result ValidateXMLText(std::u16string_view text);

}  // namespace orvane_api
