#pragma once

#include <cstddef>

namespace orvane_api {

/// A list with at least so many entries is worth a cache of what it holds. The number is small in the build
/// for sanitizers, so that all tests use these caches.
#ifdef ORVANE_SANITIZE
inline constexpr std::size_t kLongList = 2;
#else
inline constexpr std::size_t kLongList = 64;
#endif

}  // namespace orvane_api
