#pragma once

#include <cstdint>

#include "orvane/core/id.h"
#include "orvane/model/internal/object_link.h"
#include "orvane/model/internal/stored_text.h"

namespace orvane_api {

/// An id as the field store holds it, in eight bytes: unset, empty, a number, a text, or an object whose
/// current id it stands for. Plain memory like `StoredText`.
class StoredId {
 public:
  StoredId() = default;  // unset
  static StoredId Empty() { return StoredId(kEmpty); }
  static StoredId FromId(Id const& id);
  static StoredId FromNumber(std::uint32_t number, bool generated) {
    return StoredId(kNumber | (generated ? kGenerated : 0) | std::uint64_t{number} << 32);
  }
  static StoredId FromUTF16(std::u16string_view text);
  /// Takes over one use of the link.
  static StoredId FromLink(ObjectLink* link) {
    return StoredId(reinterpret_cast<std::uint64_t>(link) | kLink);
  }
  static StoredId FromBits(std::uint64_t bits) { return StoredId(bits); }

  std::uint64_t GetBits() const { return bits_; }
  bool IsUnset() const { return !bits_; }
  bool IsEmpty() const { return !bits_ || bits_ == kEmpty; }
  bool IsGenerated() const { return IsNumber() && (bits_ & kGenerated); }
  bool IsNumber() const { return (bits_ & 0xff) == kNumber; }
  bool IsLink() const { return (bits_ & 3) == kLink; }
  std::uint32_t GetNumber() const { return bits_ >> 32; }  // of a number only
  ObjectLink* GetLink() const {
    return reinterpret_cast<ObjectLink*>(bits_ & ~std::uint64_t{kLink});
  }  // of a link only
  Object* GetObject() const { return IsLink() ? GetLink()->GetObject() : nullptr; }

  /// What it stands for: the id that a link's object has, or had in the end; any other id itself. Not a use
  /// of its own.
  StoredId GetValue() const;
  Id ToId() const;
  /// The id's own text: "id5" for the number 5.
  String ToString() const;
  template <class Buffer>
  void AppendTo(Buffer& out) const {
    char digits[16];
    out.append(GetUTF8(digits));
  }
  /// The text's bytes, which lie in the buffer, or in the id itself or what it holds.
  std::string_view GetUTF8(char (&buffer)[16]) const;

  std::uint32_t Hash() const;
  /// Compares what they stand for; links to different objects are never equal.
  bool Equals(StoredId other) const;

  StoredId Share() const;
  void Release() const;

 private:
  // The forms beside `StoredText`'s own two, told by the lowest byte.
  static constexpr std::uint64_t kLink = 2;
  static constexpr std::uint64_t kEmpty = 0x11;
  static constexpr std::uint64_t kNumber = 0x21;
  static constexpr std::uint64_t kGenerated = 0x100;

  explicit StoredId(std::uint64_t bits) : bits_(bits) {}
  bool IsText() const { return bits_ && (bits_ & 1 ? (bits_ & 0xff) < kEmpty : !IsLink()); }
  StoredText const& AsText() const { return reinterpret_cast<StoredText const&>(*this); }

  std::uint64_t bits_ = 0;
};

}  // namespace orvane_api
