#pragma once

#include "orvane/core/export.h"
#include "orvane/core/result.h"
#include "orvane/core/stream.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// Stores the records of idle objects for a program that doesn't want them in the library's own file. The
/// option "serialise/callbacks" takes its address. It must live until `Terminate`, which reads back the
/// records that are left.
///
/// The library makes only one call at a time. The functions must not use the library's objects. Once a record
/// has been read, the library no longer needs it.
class ORVANE_EXPORT SerialisationCallback {
 public:
  virtual ~SerialisationCallback() = default;

  /// Sets `stream` to one that takes the record of `key`, which replaces a former record of that key.
  virtual Result BeginSerialise(String const& key, Stream*& stream) = 0;
  /// Takes the stream back. If `status` or the returned result has an error, the object stays in memory.
  virtual Result EndSerialise(String const& key, Stream* stream, Result const& status) = 0;
  /// Sets `stream` to one that begins with the record of `key`.
  virtual Result BeginDeserialise(String const& key, Stream*& stream) = 0;
  virtual Result EndDeserialise(String const& key, Stream* stream, Result const& status) = 0;
};

}  // namespace orvane_api
