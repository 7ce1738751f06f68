#pragma once

#include "orvane/core/export.h"

/// The XML parser and the XSLT processor that the library uses. They get their memory from `Allocator`.
namespace orvane_parser {

/// Starts both if they don't run yet. Returns 1 when they run. Call it before using them, from any thread.
ORVANE_EXPORT int InitialisePlatform();

/// Stops both. Returns 0 on failure. None of their objects may be in use.
ORVANE_EXPORT int TerminatePlatform();

/// Converts `length` bytes of UTF-8 and appends a 0: `out` needs room for `length` + 1 units. If the bytes
/// aren't UTF-8, each becomes a unit. Returns 1.
ORVANE_EXPORT int TranscodeToUTF16(char const* text, unsigned length, char16_t* out);

}  // namespace orvane_parser
