#pragma once

#include <cstdint>
#include <cstring>
#include <string_view>

namespace orvane_api {

/// A fast hash for short texts like names: it reads four units at a time.
inline std::uint32_t HashText(std::u16string_view text) {
  constexpr std::uint64_t kFactor = 0x9e3779b97f4a7c15;
  std::uint64_t hash = text.size() * kFactor;
  char16_t const* unit = text.data();
  std::size_t left = text.size();
  for (; left >= 4; left -= 4, unit += 4) {
    std::uint64_t four;
    std::memcpy(&four, unit, sizeof four);
    hash = (hash ^ four) * kFactor;
    hash ^= hash >> 32;
  }
  std::uint64_t rest = 0;
  for (; left > 0; --left) rest = rest << 16 | *unit++;
  hash = (hash ^ rest) * kFactor;
  return static_cast<std::uint32_t>(hash >> 32);
}

/// The same as `==`, but faster: that compares units of 16 bits one by one.
inline bool EqualText(std::u16string_view a, std::u16string_view b) {
  if (a.size() != b.size()) return false;
  return a.empty() || std::memcmp(a.data(), b.data(), a.size() * sizeof(char16_t)) == 0;
}

}  // namespace orvane_api
