#pragma once

namespace orvane_api {

class Stream;

/// The addresses of all streams that exist, including the callers' own. The constructor and the destructor of
/// `Stream` maintain them. Thread-safe; the caller ensures that the stream isn't deleted meanwhile.
class LivingStreams {
 public:
  static void Add(Stream const* stream);
  static void Remove(Stream const* stream);
  /// Whether there is a `Stream` at `address`, which may be any address.
  static bool Contains(void const* address);
};

}  // namespace orvane_api
