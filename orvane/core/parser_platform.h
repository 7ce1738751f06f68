#pragma once

#include "orvane/core/export.h"

/// The XML parser and the XSLT processor beneath the library, which take their memory from `Allocator`.
namespace orvane_parser {

/// Starts both, once; answers 1 when they run. Whoever needs them calls this first: any thread, at any time.
ORVANE_EXPORT int InitialisePlatform();

/// Stops both; answers 0 when that failed. Nothing of theirs may be in use.
ORVANE_EXPORT int TerminatePlatform();

/// Converts `length` bytes of 8-bit text and ends them with a 0: `out` has room for `length` + 1 units. Bytes
/// that aren't UTF-8 become a unit each. Answers 1.
ORVANE_EXPORT int TranscodeToUTF16(char const* text, unsigned length, char16_t* out);

}  // namespace orvane_parser
