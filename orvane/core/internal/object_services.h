#pragma once

namespace orvane_api {

class Handle;
class Id;
class Object;
class Vector;

/// What the value types need to know about objects, which live above them. The object model and the
/// documents put their own functions here when the library starts; until then no object answers.
struct ObjectServices {
  /// Sets `id` to the id that the object has now; false when there is none to tell.
  bool (*getId)(Object* object, Id& id) = [](Object*, Id&) { return false; };
  /// Sets `vector` to the content of an object that holds a vector; false for any other object.
  bool (*getVector)(Object* object, Vector& vector) = [](Object*, Vector&) { return false; };
  /// Has the adapter for the handle's format destroy what the handle designates.
  void (*destroy)(Handle const& handle) = [](Handle const&) {};
};

inline constinit ObjectServices objectServices;

}  // namespace orvane_api
