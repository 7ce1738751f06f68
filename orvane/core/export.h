#pragma once

/// Marks what the shared library offers to its callers; everything else stays hidden inside it.
#define ORVANE_EXPORT __attribute__((visibility("default")))

/// Marks functions that give out what lasts as long as their object, and parameters that have to last as long
/// as what the function gives out. Clang warns of what is used longer.
#ifdef __clang__
#define ORVANE_LENT [[clang::lifetimebound]]
#else
#define ORVANE_LENT
#endif
