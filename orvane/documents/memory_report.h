#pragma once

#include "orvane/core/export.h"
#include "orvane/core/result.h"

namespace orvane_api {

class Configuration;
class Object;
class Stream;

/// Writes an XML report of the memory that an object takes with all below it: the sum, the sums of the kinds
/// of fields, and, unless the option "orvane/debug/memory_summary_only" is "TRUE", an element for each object
/// and each value. "Allocated" is what the heap gave out for them, "used" what they fill of it; a text that
/// several values share counts for each with its part.
///
/// A missing object or stream is an error of code 19. A stream that takes no more ends the report with an
/// `Exception` 258.
ORVANE_EXPORT Result MemoryUsageStats(Object* object, Stream* stream, Configuration* configuration);

}  // namespace orvane_api
