#pragma once

#include <cstdint>
#include <string_view>

#include "orvane/core/export.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"

namespace orvane_api {

class MemoryUsage;
class Object;
class Stream;

/// The number of an id of the usual form, "id" and 1 to 9 digits of which the first isn't 0. Any other text
/// gives 0: only its text can stand for it.
template <class Char>
constexpr std::uint32_t ParseNumericId(std::basic_string_view<Char> text) {
  if (text.size() < 3 || text.size() > 11 || text[0] != 'i' || text[1] != 'd' || text[2] == '0') return 0;
  std::uint32_t number = 0;
  for (Char unit : text.substr(2)) {
    if (unit < '0' || unit > '9') return 0;
    number = number * 10 + (unit - '0');
  }
  return number;
}

/// The value of an element's "id" attribute or of a reference to one. It is a number for the usual "id123", a
/// text for anything else, or unset where the element has no id.
///
/// An id can also have a source object, and then follows whatever id that object has at the time.
class ORVANE_EXPORT Id {
 public:
  /// Empty, which is neither a number nor unset.
  Id() = default;
  Id(unsigned int number) { Set(number); }
  Id(String const& text) { Set(text); }
  Id(char16_t const* text) { Set(text); }

  /// Each forgets what the id was before, its source object and marks included.
  void Set(String const& text);
  void Set(char16_t const* text);
  void Set(unsigned int number);
  void SetUnset();
  void Clear();

  /// Marks an id that the library gave by itself.
  void SetGenerated(int on) { isGenerated_ = on != 0; }
  /// The object isn't owned. Null ends the following.
  void SetSource(Object* source) { source_ = source; }

  int IsEmpty() const { return !HasValue() && !source_; }
  int IsUnset() const { return kind_ == Kind::kUnset; }
  int IsGenerated() const { return isGenerated_; }
  Object* GetSource() const { return source_; }

  /// Gives the number of an id whose text is "id" and digits, of any length, modulo 2^32. Answers 0 and
  /// leaves `number` alone for any other id. Only an id without a value asks its source object.
  int GetNumber(unsigned int& number) const;

  /// Gives the text that documents hold. An id with a source object first takes over that object's id.
  void GetString(String& text);
  void GetString(String& text) const;

  /// A place among `buckets`, or -1 for no buckets and for an id without a value.
  int Hash(unsigned int buckets) const;

  /// Adds the memory that the id takes, itself excepted when whoever holds it has counted that.
  Result GetMemoryUsage(MemoryUsage* usage, int countedByOwner) const;

  /// Writes the id, and takes over one that was written by this process: a source object is known by its
  /// address. Both throw `Exception` 527 when the stream refuses or ends.
  void Serialise(Stream* stream) const;
  void Deserialise(Stream* stream);

  /// Both compare values alone, not marks and source objects.
  friend ORVANE_EXPORT bool operator==(Id const& a, Id const& b);
  /// Ids without a value come first. Numbers are in order among themselves, and stand among the texts where
  /// "id1" would.
  friend ORVANE_EXPORT bool operator<(Id const& a, Id const& b);

 private:
  enum class Kind : std::uint8_t { kText, kNumber, kUnset };

  bool HasValue() const { return kind_ == Kind::kNumber ? number_ != 0 : !text_.IsEmpty(); }
  /// This id with the value that its source object gives it now.
  Id Current() const;

  String text_;
  Object* source_ = nullptr;
  std::uint32_t number_ = 0;
  Kind kind_ = Kind::kText;
  bool isGenerated_ = false;
};

}  // namespace orvane_api
