#pragma once

#include <cstdint>
#include <utility>

#include "orvane/core/id.h"
#include "orvane/model/internal/encoding/stored_text.h"
#include "orvane/model/internal/encoding/value_text.h"
#include "orvane/model/internal/objects/object_link.h"

namespace orvane_api {

/// An id as the field store holds it, in eight bytes: unset, empty, a number, a text, or a link to an object
/// whose current id it stands for. Trivially copyable like `StoredText`.
class [[gsl::Pointer]] StoredId {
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

  std::uint64_t GetBits() const { return text_.bits_; }
  bool IsUnset() const { return !GetBits(); }
  bool IsEmpty() const { return !GetBits() || GetBits() == kEmpty; }
  bool IsGenerated() const { return IsNumber() && (GetBits() & kGenerated); }
  bool IsNumber() const { return (GetBits() & 0xff) == kNumber; }
  bool IsLink() const { return (GetBits() & 3) == kLink; }
  std::uint32_t GetNumber() const { return GetBits() >> 32; }  // of a number only
  ObjectLink* GetLink() const {
    return reinterpret_cast<ObjectLink*>(GetBits() & ~std::uint64_t{kLink});
  }  // of a link only
  Object* GetObject() const { return IsLink() ? GetLink()->GetObject() : nullptr; }

  Id ToId() const;
  /// The text of what it stands for: "id5" for the number 5.
  String ToString() const;
  void AppendTo(TextBuffer& out) const;
  /// The text's bytes. They lie in `buffer`, in this very instance, or in its block. Empty for a link: see
  /// `IdValue`.
  std::string_view GetUTF8(char (&buffer ORVANE_LENT)[16]) const ORVANE_LENT;

  std::uint32_t Hash() const;
  bool IsEmptyInValue() const;
  /// Compares what they stand for; links to different objects are never equal.
  bool Equals(StoredId other) const {
    if (GetBits() == other.GetBits()) return true;
    if (IsNumber() && other.IsNumber()) return GetNumber() == other.GetNumber();
    bool const areInBits = GetBits() & other.GetBits() & 1;  // neither has a block or a link
    return !areInBits && EqualsInValue(other);
  }

  /// A link is counted with the object that it leads to.
  void GetMemoryUsage(MemoryUsage& usage) const {
    if (IsText()) text_.GetMemoryUsage(usage);
  }

  StoredId Share() const;
  void Release() const;
  /// Takes over another one, and releases this.
  void Replace(StoredId other) { std::exchange(*this, other).Release(); }

  // A link stays where it is.
  void MoveTo(StoreImage& image) {
    if (IsText()) text_.MoveTo(image);
  }
  void MoveFrom(StoreImage& image) {
    if (IsText()) text_.MoveFrom(image);
  }

 private:
  // Further forms beside the two of `StoredText`. The lowest byte tells them apart.
  static constexpr std::uint64_t kLink = 2;
  static constexpr std::uint64_t kEmpty = 0x11;
  static constexpr std::uint64_t kNumber = 0x21;
  static constexpr std::uint64_t kGenerated = 0x100;

  explicit StoredId(std::uint64_t bits) : text_(bits) {}
  bool EqualsInValue(StoredId other) const;
  bool IsText() const { return GetBits() && (GetBits() & 1 ? (GetBits() & 0xff) < kEmpty : !IsLink()); }

  StoredText text_;  // or the bits of another form
};

/// An id that is released at the end of the scope.
class OwnId {
 public:
  explicit OwnId(StoredId id) : id_(id) {}
  OwnId(OwnId const&) = delete;
  OwnId& operator=(OwnId const&) = delete;
  ~OwnId() { id_.Release(); }

  StoredId operator*() const ORVANE_LENT { return id_; }
  StoredId const* operator->() const ORVANE_LENT { return &id_; }

 private:
  StoredId id_;
};

}  // namespace orvane_api
