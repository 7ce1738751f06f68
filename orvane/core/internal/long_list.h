#pragma once

#include <cstddef>

namespace orvane_api {

/// From so many entries on, it pays to remember what a list holds. The tests that run with sanitizers have
/// all that is remembered set in at once.
#ifdef ORVANE_SANITIZE
inline constexpr std::size_t kLongList = 2;
#else
inline constexpr std::size_t kLongList = 64;
#endif

}  // namespace orvane_api
