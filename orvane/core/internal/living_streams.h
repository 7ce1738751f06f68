#pragma once

namespace orvane_api {

class Stream;

/// The streams that exist now, the callers' own included. Every `Stream` enters and leaves by itself. Safe to
/// call from every thread; who asks must see to it that the stream isn't deleted meanwhile.
class LivingStreams {
 public:
  static void Add(Stream const* stream);
  static void Remove(Stream const* stream);
  /// Tells whether a `Stream` lives at an address that need not be one.
  static bool Contains(void const* address);
};

}  // namespace orvane_api
