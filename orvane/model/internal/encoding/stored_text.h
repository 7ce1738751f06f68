#pragma once

#include <atomic>
#include <bit>
#include <cstdint>
#include <string_view>

#include "orvane/core/string.h"

namespace orvane_api {

class StoreImage;

/// A text as the field store holds it, in eight bytes: up to seven bytes of UTF-8 lie in them, longer texts
/// in a block with a reference count, which equal texts can share. A text is never changed, only replaced.
///
/// Trivially copyable: each holder calls `Release` in the end, and `Share` for a further holder. Unpaired
/// surrogates survive.
class [[gsl::Pointer]] StoredText {
 public:
  StoredText() = default;
  static StoredText FromUTF8(std::string_view text);
  static StoredText FromUTF16(std::u16string_view text);

  bool IsEmpty() const { return !bits_; }
  /// The bytes, which may lie in this very instance. They are valid until it is destroyed or released.
  std::string_view GetUTF8() const ORVANE_LENT {
    if (bits_ & kInline) return {reinterpret_cast<char const*>(this) + 1, (bits_ & 0xff) >> 1};
    return bits_ ? std::string_view(GetBlock()->text, GetBlock()->length) : std::string_view();
  }
  String ToString() const;
  /// Counts this holder's part of a shared block.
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
  friend class StoredId;  // keeps further forms of ids in `bits_`
  friend class RecentTexts;

  struct Block {
    std::atomic<std::uint32_t> uses;
    std::uint32_t length;
    char text[];
  };

  static constexpr std::uint64_t kInline = 1;  // the lowest bit; the length follows in the same byte
  static constexpr std::size_t kLongestInline = 7;
  static constexpr std::uint64_t kMoved = 4;  // the block is in an image; the bits above are its length
  static_assert(std::endian::native == std::endian::little);

  explicit StoredText(std::uint64_t bits) : bits_(bits) {}
  bool HasBlock() const { return bits_ && !(bits_ & kInline); }
  bool IsMoved() const { return (bits_ & 7) == kMoved; }
  static Block* MakeBlock(std::size_t length);
  Block* GetBlock() const { return reinterpret_cast<Block*>(bits_); }
  void ReleaseBlock() const;

  std::uint64_t bits_ = 0;
};

/// The latest texts of a load. Documents repeat names and units, so equal ones share a block.
class RecentTexts {
 public:
  RecentTexts() = default;
  RecentTexts(RecentTexts const&) = delete;
  RecentTexts& operator=(RecentTexts const&) = delete;
  ~RecentTexts();

  /// Returns the text, which the caller must release.
  StoredText Get(std::u16string_view text);

 private:
  /// `text` is only set when a text comes for the second time: most never do.
  struct Entry {
    std::uint32_t hash = 0;
    StoredText text;
  };

  static constexpr std::size_t kLongest = 64;  // in bytes; longer ones hardly repeat

  Entry entries_[1024];
};

}  // namespace orvane_api
