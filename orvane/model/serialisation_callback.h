#pragma once

#include "orvane/core/export.h"
#include "orvane/core/result.h"
#include "orvane/core/stream.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// Keeps the records of idle objects for a program that wants them elsewhere than in the library's own file:
/// the option "serialise/callbacks" carries its address. It must live until `Terminate`, which reads back
/// what it still holds.
///
/// Every call comes from one thread at a time, and must not use the library's objects. A record is read once,
/// and written anew before the next time.
class ORVANE_EXPORT SerialisationCallback {
 public:
  virtual ~SerialisationCallback() = default;

  /// Gives a stream to write the record of a key into, in place of a former one.
  virtual Result BeginSerialise(String const& key, Stream*& stream) = 0;
  /// Takes the stream back. With an error in the status, or in the answer, the object stays in memory.
  virtual Result EndSerialise(String const& key, Stream* stream, Result const& status) = 0;
  /// Gives a stream that begins with the record.
  virtual Result BeginDeserialise(String const& key, Stream*& stream) = 0;
  virtual Result EndDeserialise(String const& key, Stream* stream, Result const& status) = 0;
};

}  // namespace orvane_api
