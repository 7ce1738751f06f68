#pragma once

#include <cstddef>

namespace orvane_api {

/// The number of entries from which on it pays to cache what a list holds. It is small in the build for
/// sanitizers, so that all tests use these caches.
#ifdef ORVANE_SANITIZE
inline constexpr std::size_t kLongList = 2;
#else
inline constexpr std::size_t kLongList = 64;
#endif

}  // namespace orvane_api
