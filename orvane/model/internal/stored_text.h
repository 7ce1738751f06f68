#pragma once

#include <cstdint>
#include <string_view>

#include "orvane/core/string.h"

namespace orvane_api {

/// A text as the field store holds it: eight bytes, in which up to seven bytes of UTF-8 lie themselves, longer
/// ones in a block that equal values share by a use count. It is never changed, only replaced.
///
/// It is plain memory: whoever holds one calls `Release` in the end, and `Share` for each further holder.
class StoredText {
 public:
  StoredText() = default;
  static StoredText FromUTF8(std::string_view text);
  static StoredText FromUTF16(std::u16string_view text);

  bool IsEmpty() const;
  /// The bytes, valid while this very instance and what it holds live.
  std::string_view GetUTF8() const;
  String ToString() const;

  StoredText Share() const;
  void Release();

 private:
  std::uint64_t bits_ = 0;
};

}  // namespace orvane_api
