#pragma once

#include <cstdint>

#include "orvane/core/id.h"
#include "orvane/model/internal/object_link.h"
#include "orvane/model/internal/stored_text.h"

namespace orvane_api {

/// An id as the field store holds it, in eight bytes: unset, empty, a number, a text, or an object whose current id
/// it stands for. Plain memory like `StoredText`.
class StoredId {
 public:
  StoredId() = default;  // unset
  static StoredId Empty();
  static StoredId FromId(Id const& id);
  static StoredId FromNumber(std::uint32_t number, bool generated);
  static StoredId FromUTF16(std::u16string_view text);
  /// Takes over one use of the link.
  static StoredId FromLink(ObjectLink* link);

  bool IsUnset() const;
  bool IsEmpty() const;  // also when unset
  bool IsGenerated() const;
  bool IsNumber() const;
  std::uint32_t GetNumber() const;  // of a number only
  Object* GetObject() const;        // of a link only, null otherwise
  Id ToId() const;
  /// The id's own text: "id5" for the number 5.
  String ToString() const;
  std::uint32_t Hash() const;
  bool Equals(StoredId other) const;

  StoredId Share() const;
  void Release();

 private:
  std::uint64_t bits_ = 0;
};

}  // namespace orvane_api
