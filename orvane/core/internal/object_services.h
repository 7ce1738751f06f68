#pragma once

namespace orvane_api {

class Handle;
class Id;
class Object;
class Vector;

/// Functions by which value types use objects, which belong to a higher layer. `model/` and `documents/` set
/// them when the library starts; the defaults do nothing.
struct ObjectServices {
  /// Sets `id` to the object's current id; false if it has none.
  bool (*getId)(Object* object, Id& id) = [](Object*, Id&) { return false; };
  /// Sets `vector` to the content of an object that holds a vector; false for any other object.
  bool (*getVector)(Object* object, Vector& vector) = [](Object*, Vector&) { return false; };
  /// Lets the adapter for the handle's format destroy the data that the handle refers to.
  void (*destroy)(Handle const& handle) = [](Handle const&) {};
};

inline constinit ObjectServices objectServices;

}  // namespace orvane_api
