#pragma once

#include <atomic>
#include <bit>
#include <cstdint>
#include <string_view>

#include "orvane/core/string.h"

namespace orvane_api {

class StoreImage;

/// A text as the field store holds it: eight bytes, in which up to seven bytes of UTF-8 lie themselves,
/// longer ones in a block that equal values share by a use count. It is never changed, only replaced.
///
/// It is plain memory: whoever holds one calls `Release` in the end, and `Share` for each further holder.
/// Surrogates without their partner survive.
class [[gsl::Pointer]] StoredText {
 public:
  StoredText() = default;
  static StoredText FromUTF8(std::string_view text);
  static StoredText FromUTF16(std::u16string_view text);

  bool IsEmpty() const { return !bits_; }
  /// The bytes, valid while this very instance and what it holds live.
  std::string_view GetUTF8() const ORVANE_LENT {
    if (bits_ & kInline) return {reinterpret_cast<char const*>(this) + 1, (bits_ & 0xff) >> 1};
    return bits_ ? std::string_view(GetBlock()->text, GetBlock()->length) : std::string_view();
  }
  String ToString() const;
  /// Of a text that several share, this one's part.
  void GetMemoryUsage(MemoryUsage& usage) const;

  StoredText Share() const {
    if (HasBlock()) GetBlock()->uses.fetch_add(1, std::memory_order_relaxed);
    return *this;
  }
  void Release() const {
    if (HasBlock()) ReleaseBlock();
  }

  void MoveTo(StoreImage& image);
  void MoveFrom(StoreImage& image);

 private:
  friend class StoredId;  // has forms of its own besides these
  friend class RecentTexts;

  struct Block {
    std::atomic<std::uint32_t> uses;
    std::uint32_t length;
    char text[];
  };

  static constexpr std::uint64_t kInline = 1;  // with the length above it in the lowest byte
  static constexpr std::size_t kLongestInline = 7;
  static constexpr std::uint64_t kMoved = 4;  // with the length above it, while the block is in an image
  static_assert(std::endian::native == std::endian::little);

  explicit StoredText(std::uint64_t bits) : bits_(bits) {}
  bool HasBlock() const { return bits_ && !(bits_ & kInline); }
  bool IsMoved() const { return (bits_ & 7) == kMoved; }
  static Block* MakeBlock(std::size_t length);
  Block* GetBlock() const { return reinterpret_cast<Block*>(bits_); }
  void ReleaseBlock() const;

  std::uint64_t bits_ = 0;
};

/// The texts of a load that came last. Documents repeat names and units, so equal ones share a block.
class RecentTexts {
 public:
  RecentTexts() = default;
  RecentTexts(RecentTexts const&) = delete;
  RecentTexts& operator=(RecentTexts const&) = delete;
  ~RecentTexts();

  /// The text, with a use for the caller.
  StoredText Get(std::u16string_view text);

 private:
  /// A text is kept when it comes for the second time: most never do.
  struct Entry {
    std::uint32_t hash = 0;
    StoredText text;
  };

  static constexpr std::size_t kLongest = 64;  // in bytes; longer ones hardly repeat

  Entry entries_[1024];
};

}  // namespace orvane_api
