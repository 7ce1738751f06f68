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

/// The number in an id of the usual form: "id" and 1 to 9 digits of which the first isn't 0. It is 0 for any
/// other id, which can't be stored as a number.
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
/// An id can also have a source object, and then takes over that object's current id.
class ORVANE_EXPORT Id {
 public:
  /// Empty, which is neither a number nor unset.
  Id() = default;
  Id(unsigned int number) { Set(number); }
  Id(String const& text) { Set(text); }
  Id(char16_t const* text) { Set(text); }

  /// Each replaces the whole id, including its source object and marks.
  void Set(String const& text);
  void Set(char16_t const* text);
  void Set(unsigned int number);
  void SetUnset();
  void Clear();

  /// Marks an id that the library generated.
  void SetGenerated(int on) { isGenerated_ = on != 0; }
  /// The object isn't owned. Null removes the source object.
  void SetSource(Object* source) { source_ = source; }

  int IsEmpty() const { return !HasValue() && !source_; }
  int IsUnset() const { return kind_ == Kind::kUnset; }
  int IsGenerated() const { return isGenerated_; }
  Object* GetSource() const { return source_; }

  /// Gives the number of an id whose text is "id" and any number of digits, modulo 2^32. For any other id, it
  /// returns 0 and doesn't change `number`. It asks the source object only if the id has no value itself.
  int GetNumber(unsigned int& number) const;

  /// Gives the text that documents hold. An id with a source object first takes over that object's id.
  void GetString(String& text);
  void GetString(String& text) const;

  /// The index of one of `buckets` hash buckets; -1 if there are none, or if the id has no value.
  int Hash(unsigned int buckets) const;

  /// Adds the memory that the id takes; without the `Id` itself if its owner has counted that already.
  Result GetMemoryUsage(MemoryUsage* usage, int countedByOwner) const;

  /// Write the id, and read one that this same process wrote: a record holds the address of the source
  /// object. Both throw `Exception` 527 when the stream fails or ends.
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
  /// This id with the current value of its source object's id.
  Id Current() const;

  String text_;
  Object* source_ = nullptr;
  std::uint32_t number_ = 0;
  Kind kind_ = Kind::kText;
  bool isGenerated_ = false;
};

}  // namespace orvane_api
