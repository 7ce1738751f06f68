#pragma once

#include "orvane/core/export.h"
#include "orvane/core/result.h"

namespace orvane_api {

class Configuration;
class Object;
class Stream;

/// Writes an XML report of the memory that an object and all objects below it take: the total, a total for
/// each kind of field, and, unless the option "orvane/debug/memory_summary_only" is "TRUE", an element for
/// each object and each value. "Allocated" is the size of their heap blocks, "used" the part that holds data.
/// The size of a text that several values share is divided among them.
///
/// Returns error 19 when the object or the stream is null. Throws `Exception` 258 when the stream can't be
/// written.
ORVANE_EXPORT Result MemoryUsageStats(Object* object, Stream* stream, Configuration* configuration);

}  // namespace orvane_api
