#pragma once

/// Marks what the shared library exports; everything else is hidden.
#define ORVANE_EXPORT __attribute__((visibility("default")))

/// Marks functions whose result is valid only as long as their object, and parameters that have to live as
/// long as the function's result. Clang warns where a result is used longer.
#ifdef __clang__
#define ORVANE_LENT [[clang::lifetimebound]]
#else
#define ORVANE_LENT
#endif
